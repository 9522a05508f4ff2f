import type { ChatMessage } from '../../shared/chat-records.ts';
import { dropWaiting } from '../send/follow-up-store.ts';
import { calls } from '../state/calls/index.ts';
import { newCid } from '../state/chat-record.ts';
import type { Chat } from '../state/chats.ts';
import { chatIdOf, needsMessages, storeOf, type Write } from './agent-store.ts';
import { chatStoreEnsureLoaded } from './chat-loading.ts';
import { flush, wait } from './chat-sending.ts';
import { updateSafetyCopy } from './safety-copy.ts';

// The only ways in which the rest of the window changes a stored chat. None fails towards its caller.

/** One new message was added to the chat. */
export function persistChatMessage(agent: string, chat: Chat, msg: ChatMessage): void {
  // The store knows a repeated line by its id.
  msg.cid ||= newCid();
  write(agent, { kind: 'append', chat, msg });
}

/** Fields of the chat changed. */
export const persistChatMeta = (agent: string, chat: Chat): void => write(agent, { kind: 'meta', chat });

/** Fields of a stored message changed that may change: its rating, its work log. */
export const persistMessagePatch = (agent: string, chat: Chat, msg: ChatMessage): void =>
  write(agent, { kind: 'patch', chat, msg, attempts: 0 });

/** A chat that must be on disk as a whole, such as a new branch. */
export const persistChatReplace = (agent: string, chat: Chat): void =>
  write(agent, { kind: 'replace', chat });

export function persistChatDelete(agent: string, id: string): void {
  dropWaiting(({ chatId }) => chatId === id);
  const store = storeOf(agent);
  store.deleted.add(id);
  store.unloaded.delete(id);
  store.waiting = store.waiting.filter((other) => chatIdOf(other) !== id);
  write(agent, { kind: 'delete', id });
}

function write(agent: string, change: Write): void {
  const store = storeOf(agent);
  calls.refreshProjectChats();
  if (store.mode !== 'local') wait(store, change);
  if (store.mode !== 'ipc') {
    updateSafetyCopy(agent, store);
    return;
  }
  flush(agent);
  if (change.kind !== 'delete' && needsMessages(change)) void chatStoreEnsureLoaded(agent, change.chat);
}
