import type { ChatMessage } from '../../shared/chat-records.ts';
import { t } from '../base/i18n.ts';
import { readStored, writeStored } from '../base/stored.ts';
import { sundrel } from '../base/sundrel.ts';
import { flashStatus } from '../base/toast.ts';
import { calls } from '../state/calls/index.ts';
import { normalizeChats } from '../state/chat-record.ts';
import { type Chat, chatsOf } from '../state/chats.ts';
import { type AgentStore, storeOf } from './agent-store.ts';
import { flush } from './chat-sending.ts';
import { chatFromStore, chatMetaOf, rememberStored } from './chat-snapshot.ts';
import { copyKey, leftDeleted, updateSafetyCopy } from './safety-copy.ts';
import { warn } from './warn.ts';

const migratedKey = (agent: string): string => `sundrel.chatsMigrated.${agent}`;

let toldOfFailure = false;

/** Fills the agent's list from the store, once for each life of the page. Never fails: then the page keeps the chats. */
export function chatStoreInit(agent: string): Promise<void> {
  const store = storeOf(agent);
  store.start ??= startStore(agent, store);
  return store.start;
}

async function startStore(agent: string, store: AgentStore): Promise<void> {
  // Read before any waiting: what this life of the page writes there is not for the migration.
  readLegacy(agent, store);
  if (!sundrel()?.chatsList) return workWithoutStore(agent, store);
  let failure = 'chat.migrateFail';
  try {
    if (readStored(copyKey(agent)) !== null) {
      const moved = await sundrel().chatsMigrate(agent, store.legacy);
      if (!moved.ok) throw new Error(moved.error || 'миграция не подтверждена');
      writeStored(migratedKey(agent), '1');
    }
    failure = 'chat.storeFail';
    const listed = await sundrel().chatsList(agent);
    if (!listed.ok) throw new Error(listed.error || 'список чатов недоступен');
    const chats = chatsOf(agent);
    const known = new Set([...store.deleted, ...chats.map(({ id }) => id)]);
    for (const entry of listed.chats) {
      if (known.has(entry.id)) continue;
      const chat = chatFromStore(entry);
      rememberStored(chat, chatMetaOf(chat));
      chats.push(chat);
      store.unloaded.set(entry.id, undefined);
    }
  } catch (error) {
    warn(`Хранилище чатов ${agent} недоступно:`, error);
    if (!toldOfFailure) flashStatus(t(failure));
    toldOfFailure = true;
    return workWithoutStore(agent, store);
  }
  store.mode = 'ipc';
  store.legacy = [];
  flush(agent);
  calls.refreshProjectChats();
}

function readLegacy(agent: string, store: AgentStore): void {
  for (const id of leftDeleted(agent)) {
    store.deleted.add(id);
    store.waiting.push({ kind: 'delete', id });
  }
  const raw = readStored(copyKey(agent));
  if (raw === null) return;
  try {
    store.legacy = normalizeChats(JSON.parse(raw));
  } catch {
    store.corrupt = raw;
  }
}

/** The chats of earlier lives join those made in this one, and the page's own storage keeps them all. */
function workWithoutStore(agent: string, store: AgentStore): void {
  const chats = chatsOf(agent);
  for (const kept of store.legacy as Partial<Chat>[]) {
    const { id, messages } = kept ?? {};
    if (typeof id !== 'string' || chats.some((chat) => chat.id === id) || store.deleted.has(id)) continue;
    chats.push(chatFromStore({ ...(kept as object), id }, normalizeChats(messages) as ChatMessage[]));
  }
  store.mode = 'local';
  store.waiting = [];
  if (chats.length > 0) updateSafetyCopy(agent, store);
  calls.refreshProjectChats();
}

/** True while the chat's older messages aren't in the window: a copy of it now would pass for the whole. */
export const chatStoreUnloaded = (agent: string, chat: Chat): boolean => storeOf(agent).unloaded.has(chat.id);

/** Brings a listed chat's messages in when it is first used. True when that has just changed the chat. */
export function chatStoreEnsureLoaded(agent: string, chat: Chat | null | undefined): Promise<boolean> {
  const { unloaded } = storeOf(agent);
  if (!chat || !unloaded.has(chat.id)) return Promise.resolve(false);
  const running = unloaded.get(chat.id) ?? load(agent, chat);
  unloaded.set(chat.id, running);
  return running;
}

/** Loads the chat, and says whether all of it is here: only then may it be copied or written out. */
export async function isWholeChat(agent: string, chat: Chat): Promise<boolean> {
  await chatStoreEnsureLoaded(agent, chat);
  return !chatStoreUnloaded(agent, chat);
}

async function load(agent: string, chat: Chat): Promise<boolean> {
  const { unloaded } = storeOf(agent);
  try {
    const loaded = await sundrel().chatsLoad(agent, chat.id);
    if (!loaded.ok) throw new Error(loaded.error || 'чат не прочитался');
    if (!unloaded.delete(chat.id)) return false;
    merge(chat, loaded.messages);
    flush(agent);
    return true;
  } catch (error) {
    if (unloaded.has(chat.id)) unloaded.set(chat.id, undefined);
    warn(`Чат ${agent} не прочитался:`, error);
    return false;
  }
}

/** The journal's order, with the window's own records where it has them: ratings hold on to those. */
function merge(chat: Chat, journal: readonly ChatMessage[]): void {
  const own = new Map(chat.messages.map((msg) => [msg.cid ?? msg, msg]));
  const merged = journal.map((stored) => {
    const mine = stored.cid ? own.get(stored.cid) : undefined;
    if (mine) own.delete(stored.cid as string);
    return mine ?? stored;
  });
  chat.messages.length = 0;
  for (const msg of [...merged, ...own.values()]) chat.messages.push(msg);
}
