import { chatStoreInit } from '../chats/chat-loading.ts';
import { openClaudeChat } from '../chats/claude-chats.ts';
import { openCodexChat } from '../chats/codex-chats.ts';
import { findLoadedChat } from '../state/chats.ts';
import { knownInst } from '../state/windows.ts';
import { allGroups, colOfInstance, toggleOf, winsInGroup } from './lookups.ts';
import { openAgentWindow } from './open-window.ts';
import { setActiveTab } from './tabs.ts';

interface WindowEntry {
  readonly agent: string;
  readonly chatId: string | null;
}

interface Snapshot {
  readonly v: 1;
  readonly groups: readonly { readonly active: number; readonly windows: readonly WindowEntry[] }[];
}

// The window's session storage survives a reload of the page, not a new start of the workspace.
const STORED_AS = 'tabs:layoutSnapshot';

const OPEN_CHAT = { claude: openClaudeChat, codex: openCodexChat };

/** Restored windows whose chat list is still being read, by instance id. */
const pendingChatBind = new Map<string, string>();

/** A reload of the page brings back the windows and the chats they showed. */
export function initLayoutPersistence(): void {
  window.addEventListener('beforeunload', saveLayoutSnapshot);
  restoreLayoutSnapshot();
}

export function captureLayoutSnapshot(): Snapshot {
  const groups = allGroups()
    .map(winsInGroup)
    .filter((cols) => cols.length > 0)
    .map((cols) => ({
      active: Math.max(
        0,
        cols.findIndex((col) => !col.classList.contains('is-bg')),
      ),
      windows: cols.map((col) => ({ agent: col.dataset.agent ?? '', chatId: chatIdOfWindow(col) })),
    }));
  return { v: 1, groups };
}

/** What the window really shows wins over what it still waits for. */
export function chatIdOfWindow({ dataset: { agent = '', instanceId = '' } }: HTMLElement): string | null {
  return knownInst(agent, instanceId)?.chat?.id ?? pendingChatBind.get(instanceId) ?? null;
}

function saveLayoutSnapshot(): void {
  try {
    sessionStorage.setItem(STORED_AS, JSON.stringify(captureLayoutSnapshot()));
  } catch {}
}

export function restoreLayoutSnapshot(): void {
  const { groups } = takeSnapshot();
  if (!Array.isArray(groups) || groups.length === 0) return;
  closeAll();
  groups.forEach((group, index) => {
    const screen = allGroups()[index];
    if (screen && Array.isArray(group?.windows)) restoreScreen(screen, group);
  });
}

/** Read once: a snapshot that breaks the start can't break the next one. */
function takeSnapshot(): Partial<Snapshot> {
  try {
    const text = sessionStorage.getItem(STORED_AS);
    sessionStorage.removeItem(STORED_AS);
    return JSON.parse(text ?? 'null') ?? {};
  } catch {
    return {};
  }
}

function closeAll(): void {
  for (const col of document.querySelectorAll<HTMLElement>('.agent-col')) {
    col.classList.add('is-closed');
    toggleOf(col.dataset.agent ?? '')?.classList.remove('is-on');
  }
}

function restoreScreen(screen: HTMLElement, { active, windows }: Snapshot['groups'][number]): void {
  const opened: string[] = [];
  for (const entry of windows) {
    // An agent that lost its place in the top bar isn't raised.
    if (!entry?.agent || !toggleOf(entry.agent)) continue;
    const before = winsInGroup(screen).length;
    const { instanceId = '' } = openAgentWindow(entry.agent).dataset;
    if (winsInGroup(screen).length === before) continue;
    opened.push(instanceId);
    if (!entry.chatId) continue;
    pendingChatBind.set(instanceId, entry.chatId);
    void bindChatAfterLoad(entry.agent, instanceId, entry.chatId);
  }
  const shown = opened[active] ?? opened[0];
  if (shown) setActiveTab(screen, shown);
}

async function bindChatAfterLoad(agent: string, instanceId: string, chatId: string): Promise<void> {
  await chatStoreInit(agent).catch(() => {});
  if (pendingChatBind.get(instanceId) !== chatId) return;
  pendingChatBind.delete(instanceId);
  // The person may have closed the window or opened another chat meanwhile.
  const isFree = colOfInstance(instanceId) && !knownInst(agent, instanceId)?.chat;
  if (isFree) restoreChatInWindow(agent, instanceId, chatId);
}

/** A chat that was deleted meanwhile leaves the window empty. */
export function restoreChatInWindow(agent: string, instanceId: string, chatId: string): void {
  const chat = findLoadedChat(agent, chatId);
  if (chat && (agent === 'claude' || agent === 'codex')) OPEN_CHAT[agent](instanceId, chat);
}
