import type { ModeNow, OutboxAgent } from '../../shared/outbox-events.ts';
import { sundrel } from '../base/sundrel.ts';
import { chatStoreInit } from '../chats/chat-loading.ts';
import { openChatInWindow } from '../chats/window-chat.ts';
import { liveTurnOf, modeNowOf, takeModeBack } from '../send/submit.ts';
import { bringUnsentBack, giveUnsent, hasUnsent, writeUnsent } from '../send/unsent-text.ts';
import { hasQueue } from '../state/agents.ts';
import { findLoadedChat } from '../state/chats.ts';
import { chatIdOfWindow, knownInst } from '../state/windows.ts';
import { behindThePerson } from './behind.ts';
import { allGroups, feedOf, groupOf, offeredAgents, openWindowsOf, winsInGroup } from './lookups.ts';
import { openAgentWindow } from './open-window.ts';
import { addGroup, tidyScreens } from './screens.ts';
import { byTabOrder, loadTabOrder, resetTabOrder, saveTabOrder } from './tab-order.ts';
import { activeInGroup, setActiveTab } from './tabs.ts';

interface WindowEntry {
  readonly agent: string;
  /** The agents know the window of a running turn by it. */
  readonly instanceId?: string | undefined;
  readonly chatId: string | null;
  /** What its agent may do. */
  readonly mode?: ModeNow | false;
  /** Another chat, in which the window's agent still works. */
  readonly runs?: string | undefined;
}

interface ScreenEntry {
  /** Place of the window in front. */
  readonly active: number;
  readonly windows: readonly WindowEntry[];
}

interface Snapshot {
  readonly v: 1;
  readonly groups: readonly ScreenEntry[];
}

// The window's session storage survives a reload of the page, not a new start of the workspace.
const STORED_AS = 'tabs:layoutSnapshot';

/** A reload of the page brings back the screens, their windows and the chats these showed. */
export function initLayoutPersistence(): void {
  window.addEventListener('beforeunload', saveLayoutSnapshot);
  restoreLayoutSnapshot();
}

function captureLayoutSnapshot(): Snapshot {
  const groups = allGroups().flatMap((screen) => {
    const cols = winsInGroup(screen).sort(byTabOrder);
    if (cols.length === 0) return [];
    const active = cols.findIndex(({ dataset }) => dataset.instanceId === activeInGroup.get(screen));
    const windows = cols.map(windowEntry);
    return { active: Math.max(0, active), windows };
  });
  return { v: 1, groups };
}

function windowEntry(col: HTMLElement): WindowEntry {
  const { agent = '', instanceId } = col.dataset;
  const chatId = chatIdOfWindow(col);
  const running = liveTurnOf(agent, instanceId ?? '')?.chat?.id;
  const mode = hasQueue(agent) && modeNowOf(agent, instanceId ?? '');
  return {
    agent,
    instanceId,
    chatId,
    mode,
    ...(running !== chatId && { runs: running }),
  };
}

function saveLayoutSnapshot(): void {
  writeUnsent();
  saveTabOrder();
  try {
    sessionStorage.setItem(STORED_AS, JSON.stringify(captureLayoutSnapshot()));
  } catch {}
}

function restoreLayoutSnapshot(): void {
  const { groups } = takeSnapshot();
  if (!Array.isArray(groups) || groups.length === 0) return;
  // The windows are opened in the order of their tabs.
  resetTabOrder();
  groups.forEach((entry: Partial<ScreenEntry> | null, index) => {
    if (!Array.isArray(entry?.windows)) return;
    const screen = index === 0 ? allGroups()[0] : addGroup();
    if (screen) restoreScreen(screen, entry as ScreenEntry);
  });
}

/** Read once: a snapshot that breaks the start can't break the next one. */
function takeSnapshot(): Partial<Snapshot> {
  try {
    const text = sessionStorage.getItem(STORED_AS);
    if (text === null) return {};
    loadTabOrder();
    sessionStorage.removeItem(STORED_AS);
    return JSON.parse(text) ?? {};
  } catch {
    return {};
  }
}

function restoreScreen(screen: HTMLElement, { active, windows }: ScreenEntry): void {
  const opened = windows.flatMap((entry) => {
    // An agent that lost its place in the top bar isn't raised. The account's assistant never had one.
    if (![...offeredAgents(), 'varnolt'].includes(entry?.agent)) return [];
    const isFurther = openWindowsOf(entry.agent).length > 0;
    const col = openAgentWindow(entry.agent, screen, isFurther, entry.instanceId);
    const instanceId = col?.dataset.instanceId;
    if (!instanceId) return [];
    giveUnsent(col, entry.instanceId);
    if (entry.chatId) col.dataset.awaitedChat = entry.chatId;
    void showAwaitedChat(col);
    if (hasQueue(entry.agent)) {
      if (entry.mode) takeModeBack(entry.agent, instanceId, entry.mode);
      if (entry.runs) void takeTurnBack(entry.agent, instanceId, entry.runs);
    }
    return instanceId;
  });
  const shown = opened[active] ?? opened[0];
  if (shown) setActiveTab(screen, shown);
  else tidyScreens(screen);
}

/**
 * What a quit or a crash left unsent stands in as many windows of the agent again, each under its own chat. The one in
 * which the person was writing comes to the front.
 */
export function openUnsent(first: HTMLElement): void {
  const { agent = '' } = first.dataset;
  let col: HTMLElement | null = first;
  while (col) {
    const unsent = giveUnsent(col);
    if (!unsent) bringUnsentBack(col);
    else if (unsent.isInFront) setActiveTab(groupOf(col), col.dataset.instanceId ?? '');
    void showAwaitedChat(col);
    col = hasUnsent(agent) ? behindThePerson((screen) => openAgentWindow(agent, screen, true)) : null;
  }
}

/** The chats can be shown when the agent's list has been read. Until then the window doesn't greet as an empty one. */
async function showAwaitedChat(col: HTMLElement): Promise<void> {
  const { dataset } = col;
  const { agent = '', instanceId = '', awaitedChat } = dataset;
  if (!awaitedChat) return;
  feedOf(col)?.setAttribute('aria-busy', 'true');
  await chatStoreInit(agent).catch(() => {});
  // The person may have closed the window or opened another chat meanwhile.
  if (dataset.awaitedChat !== awaitedChat) return;
  feedOf(col)?.removeAttribute('aria-busy');
  if (!knownInst(agent, instanceId)?.chat) restoreChatInWindow(agent, instanceId, awaitedChat);
  delete dataset.awaitedChat;
}

/** A message in the new chat waits for this turn: the window has to look as busy as it is. */
async function takeTurnBack(agent: OutboxAgent, instanceId: string, chatId: string): Promise<void> {
  await chatStoreInit(agent);
  await sundrel()
    .turnsOrphans(agent, chatId, instanceId)
    .catch(() => undefined);
}

/** A chat that was deleted meanwhile leaves the window empty. */
function restoreChatInWindow(agent: string, instanceId: string, chatId: string): void {
  const chat = findLoadedChat(agent, chatId);
  if (chat) openChatInWindow(agent, instanceId, chat);
}
