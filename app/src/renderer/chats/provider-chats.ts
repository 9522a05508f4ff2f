import { showChatFill } from '../composer/ring/feed-ring.ts';
import { noteCutProviderWork } from '../send/cut-work.ts';
import { restoreFollowupQueue } from '../send/flush-follow-ups.ts';
import { runsOnCodex } from '../state/agents.ts';
import type { Chat } from '../state/chats.ts';
import { codexPending } from '../state/turns.ts';
import { xInst } from '../state/windows.ts';
import { chatStoreInit } from './chat-loading.ts';
import { entriesOf, trimProviderHistory } from './provider-history.ts';
import { recordProviderAnswer } from './provider-records.ts';
import { keepAnswer, markedTurn } from './running-turns.ts';
import { showChat, showNewChat } from './show-chat.ts';

/** Fills the agent's list of chats, once for each life of the page. */
export const initProviderChats = (agent: string): Promise<void> => chatStoreInit(agent);

/** Shows a saved chat in a window of an agent by key, and gives the model its memory of it back. */
export function openProviderChat(agent: string, instanceId: string, chat: Chat): void {
  xInst(instanceId).threadId = chat.threadId ?? null;
  saveCutAnswer(agent, chat);
  const feed = showChat(agent, instanceId, chat, () => openProviderChat(agent, instanceId, chat));
  remember(agent, instanceId, chat);
  const sent = xInst(instanceId).history.map(({ content }) => ({ text: content }));
  showChatFill(agent, instanceId, chat, runsOnCodex(agent) ? chat.messages : sent);
  if (!feed) return;
  restoreFollowupQueue(agent, instanceId);
  noteCutProviderWork(agent, instanceId, chat, feed);
}

/** A reload or a restart cut the answer off: what the person has read of it stays in the chat, and so do its steps. */
function saveCutAnswer(agent: string, chat: Chat): void {
  const turn = chat.messages.at(-1)?.role === 'user' ? markedTurn(chat.id) : undefined;
  if (!turn || codexPending.has(turn.id)) return;
  const { text = '', ...extras } = turn.answer;
  if (!text && !extras.work) return;
  recordProviderAnswer(agent, { chat }, text, { ...extras, cut: turn.isSameRun ? 'reloaded' : 'died' });
  keepAnswer(turn.id, null);
}

function remember(agent: string, instanceId: string, { messages, ...chat }: Chat): void {
  const inst = xInst(instanceId);
  const through = chat.contextSummaryThrough;
  const isKnown = Number.isSafeInteger(through) && (through as number) >= 0;
  // Of an older chat nobody knows how much its summary covers: it is made anew, once the messages are here.
  const isKept = isKnown || messages.length === 0;
  inst.contextSummary = isKept ? (chat.contextSummary ?? '') : '';
  inst.contextSummaryThrough =
    isKnown && messages.length > 0 ? Math.min(through as number, messages.length) : 0;
  const from = inst.contextSummary ? inst.contextSummaryThrough : 0;
  inst.history = messages.flatMap((msg, index) => (index < from || msg.refused ? [] : entriesOf(msg, index)));
  trimProviderHistory(inst, agent);
}

/** Empties the window for a new chat. The old thread goes too, or a subscription would continue it. */
export function startNewProviderChat(agent: string, instanceId: string): void {
  Object.assign(xInst(instanceId), {
    chat: null,
    threadId: null,
    history: [],
    contextSummary: '',
    contextSummaryThrough: 0,
  });
  showNewChat(agent, instanceId);
}
