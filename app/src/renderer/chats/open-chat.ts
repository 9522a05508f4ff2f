// The ways from the left drawer into a window.
import { t } from '../base/i18n.ts';
import { flashStatus } from '../base/toast.ts';
import { selectFoldersProject } from '../frame/side-drawers.ts';
import type { Chat } from '../state/chats.ts';
import {
  birthProjects,
  chatProjectPath,
  type ProjectEntry,
  projectAt,
  projectTitle,
} from '../state/projects.ts';
import { restoreChatInWindow } from '../windows/layout.ts';
import { allGroups, focusInput, openWindowsOf, winsInGroup } from '../windows/lookups.ts';
import { openAgentWindow } from '../windows/open-window.ts';
import { frontOf, setActiveTab } from '../windows/tabs.ts';
import { findPoolChat } from './chat-pool.ts';
import { openChatInWindow, startNewChatInWindow } from './window-chat.ts';

function markChatProject(chat: Chat): void {
  const project = projectAt(chatProjectPath(chat));
  if (project) selectFoldersProject(project.path);
}

export function openChatFromProject(agent: string, chat: Chat): void {
  const col = openAgentWindow(agent);
  openChatInWindow(agent, col.dataset.instanceId ?? '', chat);
  markChatProject(chat);
  focusInput(col);
}

/** Opens a chat on that screen: in the agent's window there, else in a new one, if the agent may have more. */
export function openChatInGroup(agent: string, chatId: string, screen: HTMLElement): void {
  const found = findPoolChat(agent, chatId);
  if (!found) return;
  const col =
    winsInGroup(screen).find(({ dataset }) => dataset.agent === agent) ??
    openAgentWindow(agent, screen, openWindowsOf(agent).length > 0);
  const { instanceId } = col?.dataset ?? {};
  if (!instanceId) return;
  restoreChatInWindow(agent, instanceId, chatId);
  setActiveTab(screen, instanceId);
  markChatProject(found.chat);
}

function startNewChatIn(col: HTMLElement): string {
  const { agent = '', instanceId = '' } = col.dataset;
  startNewChatInWindow(agent, instanceId);
  focusInput(col);
  return instanceId;
}

/** A chat without a project: in the window in front, or in Claude's when none is open. */
export const newLooseChat = (): void =>
  void startNewChatIn(frontOf(allGroups()[0]) ?? openAgentWindow('claude'));

export function newChatInProject(agent: string, project: ProjectEntry): void {
  birthProjects.set(startNewChatIn(openAgentWindow(agent)), project.path);
  selectFoldersProject(project.path);
  flashStatus(t('projChats.newIn', { name: projectTitle(project) }));
}
