import { answerOf } from '../base/setting-row.ts';
import { sundrel } from '../base/sundrel.ts';
import { hasSomethingToSend } from '../send/send-button.ts';
import { isMediaAgent } from '../state/agents.ts';
import { chatInFrontBefore } from '../state/chat-in-front.ts';
import { byRecency, openedForAway } from '../state/chats.ts';
import { studioChatsOfBefore } from '../state/studio-chats.ts';
import { chatIdOfWindow } from '../state/windows.ts';
import { behindThePerson } from '../windows/behind.ts';
import { allGroups, focusInput, groupOf, openWindowsOf, toggleOf, winsInGroup } from '../windows/lookups.ts';
import { MAX_WINDOWS_PER_AGENT, openAgentWindow } from '../windows/open-window.ts';
import { frontOf, setActiveTab } from '../windows/tabs.ts';
import { chatStoreInit } from './chat-loading.ts';
import { type AgentChat, allAgentChats, chatAgents, everyChat } from './chat-pool.ts';
import { chatsCutByRestart } from './running-turns.ts';
import { noteFate } from './waiting-chats.ts';
import { openChatInWindow } from './window-chat.ts';

/**
 * Where the last end of the workspace cut work off, the person is asked whether it goes on, and whoever is away can
 * write only to a chat that stands open. So these do after the start, and between them those whose studio was open. No
 * list leads to an archived chat: its cut-off work and its studio have only this way back. The first takes the place of
 * an empty new chat in front: behind it the person would think that their work is gone. Where any opens, the one that was in
 * front does, too, and comes before all others, or the next words would go to another agent.
 */
export async function reopenChats(): Promise<void> {
  const wasInFront = chatInFrontBefore();
  // The browser's own mark of it is also set by a script that merely looks at the page.
  let hasActed = false;
  const noteAct = () => {
    hasActed = true;
  };
  for (const act of ['pointerdown', 'keydown'])
    window.addEventListener(act, noteAct, { capture: true, once: true });
  const answer = await sundrel()
    ?.outboxReopened?.()
    .catch(() => undefined);
  const queued = answer?.ok ? answer.chats : [];
  for (const { chatId, isFromAway } of queued) if (isFromAway) openedForAway.add(chatId);
  for (const message of answer?.ok ? answer.open : []) noteFate(message);
  const cut = chatsCutByRestart();
  const withStudio = studioChatsOfBefore();
  const agents = new Set<string>(queued.map(({ agent }) => agent));
  if (cut.length + withStudio.length > 0 || (wasInFront && queued.length > 0))
    for (const agent of chatAgents()) agents.add(agent);
  await Promise.all([...agents].map((agent) => chatStoreInit(agent).catch(() => undefined)));
  // A cut-off answer that is saved late makes its chat look fresher than it is.
  const writtenAt = new Map(queued.map((chat) => [chat.chatId, chat.writtenAt]));
  const timeOf = ({ chat }: AgentChat) => writtenAt.get(chat.id) ?? chat.updatedAt;
  const latestFirst = allAgentChats().sort((a, b) => timeOf(b) - timeOf(a));
  const isCutOff = (id: string) =>
    cut.includes(id) || queued.some((chat) => chat.chatId === id && chat.isCutOff);
  for (const each of latestFirst) if (isCutOff(each.chat.id)) reopen(each);
  // The studio in front stands last.
  for (const id of withStudio.toReversed())
    for (const each of latestFirst) if (each.chat.id === id) reopen(each);
  for (const each of latestFirst) if (writtenAt.has(each.chat.id) && !each.chat.archived) reopen(each);
  const opened = () => winsInGroup(allGroups()[0]).filter(chatIdOfWindow);
  if (opened().length > 0) for (const each of latestFirst) if (each.chat.id === wasInFront) reopen(each);
  const col = opened().find((each) => chatIdOfWindow(each) === wasInFront);
  if (col && !hasActed) bringToFront(col);
}

/**
 * A start begins with Claude's empty window. Who isn't signed in there finds the agent of their latest chat in front,
 * unless they have pressed something meanwhile: it may have been the button for this very window.
 */
export async function showLatestAgent(): Promise<void> {
  const emptyClaude = () => {
    if (navigator.userActivation?.hasBeenActive) return null;
    const front = frontOf(allGroups()[0]);
    return front?.dataset.agent === 'claude' && isUnused(front) ? front : null;
  };
  await Promise.all(chatAgents().map((agent) => chatStoreInit(agent).catch(() => undefined)));
  const [latest] = everyChat().sort((a, b) => byRecency(a.chat, b.chat));
  if (!latest || latest.agent === 'claude' || !toggleOf(latest.agent) || !emptyClaude()) return;
  const logins = await answerOf(() => sundrel().connectionsStatus());
  const front = emptyClaude();
  if (!front || !logins || logins.claude.ok) return;
  const hadKeyboard = front.contains(document.activeElement);
  const col = openAgentWindow(latest.agent);
  if (hadKeyboard) focusInput(col);
}

function reopen({ agent, chat }: AgentChat): void {
  const open = openWindowsOf(agent);
  if (!toggleOf(agent) || open.some((col) => chatIdOfWindow(col) === chat.id)) return;
  const front = frontOf(allGroups()[0]);
  const isFrontFree = front !== null && isUnused(front);
  const openWindow = (on: HTMLElement | undefined) => openAgentWindow(agent, on, open.length > 0);
  const col = open.find(isUnused) ?? (open.length < MAX_WINDOWS_PER_AGENT && behindThePerson(openWindow));
  if (!col) return;
  openChatInWindow(agent, col.dataset.instanceId ?? '', chat);
  if (isFrontFree) bringToFront(col);
}

/** The keyboard goes along. */
function bringToFront(col: HTMLElement): void {
  const screen = groupOf(col);
  const hadKeyboard = frontOf(screen ?? undefined)?.contains(document.activeElement);
  setActiveTab(screen, col.dataset.instanceId ?? '');
  if (hadKeyboard) focusInput(col);
}

const isUnused = (col: HTMLElement): boolean =>
  !isMediaAgent(col.dataset.agent ?? '') && !chatIdOfWindow(col) && !hasSomethingToSend(col);
