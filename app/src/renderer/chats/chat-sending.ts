import type { ChatWrite } from '../../shared/channels/chats.ts';
import { sundrel } from '../base/sundrel.ts';
import { type AgentStore, carries, chatIdOf, needsMessages, storeOf, type Write } from './agent-store.ts';
import { changedMetaOf, chatMetaOf, patchOf, rememberStored } from './chat-snapshot.ts';
import { updateSafetyCopy } from './safety-copy.ts';
import { warnPerson } from './warn.ts';

const RETRY_MS = 30_000;
const PATCH_ATTEMPTS_MAX = 5;

/** Puts a write among the waiting ones unless one of them carries it already. Answers the one that waits. */
export function wait(store: AgentStore, write: Write): Write {
  const carrier = store.waiting.find((other) => carries(other, write));
  if (!carrier) store.waiting.push(write);
  else if (carrier.kind === 'patch' && write.kind === 'patch')
    carrier.attempts = Math.min(carrier.attempts, write.attempts);
  return carrier ?? write;
}

/** Sends what waits, in order. What needs messages that aren't loaded stays until they are. */
export function flush(agent: string): void {
  const store = storeOf(agent);
  const stays = (write: Write) => needsMessages(write) && store.unloaded.has(chatIdOf(write));
  const due = store.waiting.filter((write) => !stays(write));
  store.waiting = store.waiting.filter(stays);
  for (const write of due) store.inflight.add(write);
  updateSafetyCopy(agent, store);
  for (const write of due) {
    const sent = send(agent, store, write);
    if (write.kind === 'append') appends.set(write.msg, sent);
  }
}

const appends = new WeakMap<object, Promise<void>>();

/** Ends when the store has answered the message's write, whatever it said. */
export const messageSent = async (msg: object | undefined): Promise<void> => msg && appends.get(msg);

async function send(agent: string, store: AgentStore, write: Write): Promise<void> {
  const answer = await call(agent, write).catch(
    (error): ChatWrite => ({ ok: false, error: (error as Error)?.message || 'ошибка вызова' }),
  );
  store.inflight.delete(write);
  if (answer?.ok !== true) sendAgain(agent, store, write, answer);
  updateSafetyCopy(agent, store);
}

async function call(agent: string, write: Write): Promise<ChatWrite> {
  const bridge = sundrel();
  if (write.kind === 'delete') return bridge.chatsDelete(agent, write.id);
  const { chat } = write;
  if (write.kind === 'patch') {
    const { cid } = write.msg;
    const address = cid ? { cid } : chat.messages.indexOf(write.msg);
    return bridge.chatsPatch(agent, chat.id, address, patchOf(write.msg));
  }
  const now = chatMetaOf(chat);
  const changed = changedMetaOf(chat);
  const answer = await (write.kind === 'append'
    ? bridge.chatsAppend(agent, chat.id, write.msg, changed)
    : write.kind === 'meta'
      ? bridge.chatsUpdateMeta(agent, chat.id, changed)
      : bridge.chatsReplace(agent, chat.id, chat.messages, changed));
  // A repeated message changes nothing, its fields neither.
  if (answer?.ok && !answer.duplicate) rememberStored(chat, now);
  return answer;
}

/** Each write goes again as what it is: a whole chat in its place would erase what the main process wrote meanwhile. */
function sendAgain(agent: string, store: AgentStore, write: Write, answer: ChatWrite | undefined): void {
  // A line that isn't there yet, or a chat without its first message, is no fault to tell the person of.
  const isRefused = !(answer && 'missing' in answer);
  if (isRefused) {
    const reason = answer && 'error' in answer && answer.error;
    const toast = answer && 'tooMany' in answer ? 'chat.tooMany' : 'chat.saveFail';
    warnPerson(`Хранилище чатов: не удалось сохранить чат ${agent}:`, reason || 'нет ответа', toast);
  }
  if (write.kind !== 'delete' && store.deleted.has(write.chat.id)) return;
  if (write.kind === 'patch') {
    write.attempts += 1;
    if (write.attempts >= PATCH_ATTEMPTS_MAX) return;
  }
  const waiting = wait(store, write);
  if (isRefused) store.refused.add(waiting);
  store.retryTimer ??= window.setTimeout(() => {
    store.retryTimer = undefined;
    flush(agent);
  }, RETRY_MS);
}
