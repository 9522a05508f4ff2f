// The ways from the left drawer into a window.
import { t } from '../base/i18n.ts';
import { flashStatus } from '../base/toast.ts';
import { selectFoldersProject } from '../frame/side-drawers.ts';
import { isSendBusy } from '../send/busy.ts';
import { bringUnsentBack } from '../send/unsent-text.ts';
import { calls } from '../state/calls/index.ts';
import type { Chat } from '../state/chats.ts';
import {
  birthProjects,
  chatProjectPath,
  type ProjectEntry,
  projectAt,
  projectTitle,
} from '../state/projects.ts';
import { pendingOf } from '../state/turns.ts';
import { chatIdOfWindow, knownInst } from '../state/windows.ts';
import { allGroups, feedOf, focusInput, groupOf, openWindowsOf, winsInGroup } from '../windows/lookups.ts';
import { openAgentWindow } from '../windows/open-window.ts';
import { frontOf, setActiveTab } from '../windows/tabs.ts';
import { chatStoreUnloaded } from './chat-loading.ts';
import { findPoolChat } from './chat-pool.ts';
import { openChatInWindow, startNewChatInWindow } from './window-chat.ts';

function markChatProject(chat: Chat): void {
  const project = projectAt(chatProjectPath(chat));
  if (project) selectFoldersProject(project.path);
}

/** Drawn anew, a chat would lack what isn't saved with it, such as the reports of what was done. */
function drawIn(col: HTMLElement, chat: Chat): void {
  const { agent = '', instanceId = '' } = col.dataset;
  const isShown = knownInst(agent, instanceId)?.chat === chat && feedOf(col)?.querySelector('.bubble-row');
  if (!isShown || chatStoreUnloaded(agent, chat)) openChatInWindow(agent, instanceId, chat);
}

/**
 * A chat that is open comes to the front: a second window on it would not show the answer that runs in the first.
 * Another chat's turn keeps its window.
 */
export function openChatFromProject(agent: string, chat: Chat): void {
  const shown = openWindowsOf(agent).find(
    ({ dataset }) => knownInst(agent, dataset.instanceId ?? '')?.chat === chat,
  );
  const col = shown ?? freeWindow(agent);
  const { instanceId = '' } = col.dataset;
  setActiveTab(groupOf(col), instanceId);
  drawIn(col, chat);
  markChatProject(chat);
  focusInput(col);
}

/** Opens a chat on that screen: in the agent's window there, else in a new one. A taken window is the last resort. */
export function openChatInGroup(agent: string, chatId: string, screen: HTMLElement): void {
  const found = findPoolChat(agent, chatId);
  if (!found) return;
  const own = winsInGroup(screen).filter(({ dataset }) => dataset.agent === agent);
  const col =
    own.find((each) => chatIdOfWindow(each) === chatId) ??
    own.find((each) => !isTaken(each)) ??
    openAgentWindow(agent, screen, openWindowsOf(agent).length > 0) ??
    own[0];
  if (!col?.dataset.instanceId) return;
  drawIn(col, found.chat);
  setActiveTab(screen, col.dataset.instanceId);
  markChatProject(found.chat);
}

/**
 * With a turn that runs, or a message that is about to begin one. No tag stands on that, and nothing below it but a
 * cut-off answer that is to go on.
 */
export function isAtWork(col: HTMLElement): boolean {
  const { agent = '', instanceId } = col.dataset;
  const begins = feedOf(col)?.querySelector(
    ':scope > .bubble-row.user:is(:last-child, [data-queued]):not(:has(.queue-tag))',
  );
  return (
    isSendBusy(col) ||
    calls.micWillSend(col) ||
    [...pendingOf(agent).values()].some((turn) => turn.instanceId === instanceId) ||
    Boolean(begins)
  );
}

/**
 * A window runs one turn at a time: beside another chat's turn, the next message would wait without a word. And a
 * studio in a separate window shows the chat of this one, and would lose its film to another chat.
 */
const isTaken = (col: HTMLElement): boolean => isAtWork(col) || col.dataset.separate !== undefined;

function freeWindow(agent: string): HTMLElement {
  const first = openAgentWindow(agent);
  if (!isTaken(first)) return first;
  const free = openWindowsOf(agent).find((col) => !isTaken(col));
  if (free) setActiveTab(groupOf(free), free.dataset.instanceId ?? '');
  return free ?? openAgentWindow(agent, groupOf(first), true) ?? first;
}

function startNewChatIn(col: HTMLElement, project?: string): void {
  const { agent = '', instanceId = '' } = col.dataset;
  startNewChatInWindow(agent, instanceId);
  if (project) birthProjects.set(instanceId, project);
  bringUnsentBack(col);
  focusInput(col);
}

/** In the window in front, or in Claude's when none is open. With its first message it joins the open project. */
export function newChatInFront(): void {
  const front = frontOf(allGroups()[0]);
  startNewChatIn(front && !isTaken(front) ? front : freeWindow(front?.dataset.agent ?? 'claude'));
}

export function newChatInProject(agent: string, project: ProjectEntry): void {
  startNewChatIn(freeWindow(agent), project.path);
  selectFoldersProject(project.path);
  flashStatus(t('projChats.newIn', { name: projectTitle(project) }));
}
