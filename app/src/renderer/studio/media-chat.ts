import { currentFoldersProject } from '../frame/side-drawers.ts';
import { planChatOf } from '../plan/plan-stage.ts';
import { calls } from '../state/calls/index.ts';
import { chatProjectPath, projectAt } from '../state/projects.ts';
import { agentLabel } from '../windows/agents.ts';
import { renderAllTabs } from '../windows/tabs.ts';
import { beginChat } from './studio-folder.ts';

/** Titles of chats that were opened for Media alone. */
const MEDIA_TITLES = ['Media', 'Медиа'];

/** Media opens in an empty window too: it gets a chat, in the project that the right drawer shows. */
export function mediaNewChat(col: HTMLElement): void {
  const { agent, chat: known } = planChatOf(col);
  const chat = known ?? beginChat(col);
  if (!chat) return;
  const project = chatProjectPath(chat) ? undefined : projectAt(currentFoldersProject());
  if (project) chat.project = project.path;
  const isOwn = known && !MEDIA_TITLES.includes(known.title);
  if (!isOwn) {
    chat.title = agentLabel(agent);
    renderAllTabs();
  }
  if (known && (project || !isOwn)) calls.persistChatMeta(agent, chat);
  if (project) calls.refreshProjectChats();
}
