import type { NewChatOutcome, NewChatRequest } from '../../shared/channels/phone.ts';
import { sundrel } from '../base/sundrel.ts';
import { chatStoreUnloaded } from '../chats/chat-loading.ts';
import { ensureChat } from '../chats/ensure-chat.ts';
import { isAtWork } from '../chats/open-chat.ts';
import { persistChatReplace } from '../chats/persist-chat.ts';
import { startNewChatInWindow } from '../chats/window-chat.ts';
import { planStageOf } from '../plan/plan-stage.ts';
import { outboxAttachChat } from '../send/queue-events.ts';
import { hasSomethingToSend } from '../send/send-button.ts';
import { hasQueue } from '../state/agents.ts';
import { openedForAway } from '../state/chats.ts';
import { chatIdOfWindow, knownInst } from '../state/windows.ts';
import { behindThePerson } from '../windows/behind.ts';
import { openWindowsOf, toggleOf } from '../windows/lookups.ts';
import { openAgentWindow } from '../windows/open-window.ts';

/** Just after the subscription's own second try. */
const SECOND_TRY_MS = 1300;

/** Opens a chat at the phone's request. Every outcome goes back. */
export async function ovrelOpenFreshChat({ token, agent }: NewChatRequest): Promise<void> {
  const outcome = await open(agent).catch((): NewChatOutcome => ({ ok: false, reason: 'window-failed' }));
  sundrel().ovrelNewChatDone({ token, ...outcome });
}

/** It was opened at such a request, and nobody has used it: that was a second press, or a slow line. */
function isUnused(agent: string, { dataset }: HTMLElement): boolean {
  const chat = knownInst(agent, dataset.instanceId ?? '')?.chat;
  const isEmpty = chat?.messages.length === 0 && !chatStoreUnloaded(agent, chat) && !chat.cwd;
  return isEmpty && openedForAway.has(chat.id);
}

/**
 * Whoever is away can only write to a chat that stands in a window. So each new one gets an empty window, or a further
 * one; once the agent has all its windows, that of the chat in which nothing happened for longest, and
 * nobody at the desk is writing.
 */
function freeWindow(agent: string): HTMLElement | undefined {
  if (!toggleOf(agent)) return undefined;
  const open = openWindowsOf(agent);
  const idle = open.filter((col) => !isAtWork(col));
  const isFree = (col: HTMLElement) =>
    !col.classList.contains('is-bg') && !chatIdOfWindow(col) && !hasSomethingToSend(col);
  // An open studio would stand beside another chat.
  const isInUse = (col: HTMLElement) => Number(hasSomethingToSend(col) || planStageOf(col) !== null);
  const lastUsed = ({ dataset }: HTMLElement) =>
    knownInst(agent, dataset.instanceId ?? '')?.chat?.updatedAt ?? 0;
  return (
    idle.find((col) => isUnused(agent, col) && !hasSomethingToSend(col)) ??
    idle.find(isFree) ??
    behindThePerson((screen) => openAgentWindow(agent, screen, open.length > 0)) ??
    idle.sort((a, b) => isInUse(a) - isInUse(b) || lastUsed(a) - lastUsed(b))[0]
  );
}

async function open(agent: string): Promise<NewChatOutcome> {
  if (!hasQueue(agent)) return { ok: false, reason: 'bad-agent' };
  const col = freeWindow(agent);
  const instanceId = col?.dataset.instanceId;
  if (!col || !instanceId) return { ok: false, reason: 'agent-column-missing' };
  if (!isUnused(agent, col)) startNewChatInWindow(agent, instanceId);
  const chat = ensureChat(agent, instanceId);
  openedForAway.add(chat.id);
  // Stored while still empty, or the phone's list would not have it.
  persistChatReplace(agent, chat);
  let attached = await outboxAttachChat(agent, instanceId);
  if (!attached.ok) {
    // Told of the first failure, the person would press again and leave an empty chat behind.
    await new Promise((resolve) => setTimeout(resolve, SECOND_TRY_MS));
    attached = await outboxAttachChat(agent, instanceId);
  }
  return attached.ok ? { ok: true, chatId: chat.id } : attached;
}
