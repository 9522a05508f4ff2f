import type { ChatMessage } from '../../shared/chat-records.ts';
import { readStored, readStoredList, writeStored, writeWithRoom } from '../base/stored.ts';
import { type Chat, chatsOf } from '../state/chats.ts';
import type { AgentStore, Write } from './agent-store.ts';
import { changedMetaOf } from './chat-snapshot.ts';
import { warnPerson } from './warn.ts';

export const copyKey = (agent: string): string => `sundrel.chats.${agent}`;
const deletedKey = (agent: string): string => `sundrel.chatsDeleted.${agent}`;
const corruptKey = (agent: string): string => `sundrel.chatsCorrupt.${agent}`;

/**
 * Keeps in the page's own storage what the store hasn't confirmed, so that a crash loses none of it: the next start
 * hands it over. Without the store it keeps all chats.
 */
export function updateSafetyCopy(agent: string, store: AgentStore): void {
  keepDeleted(agent, store);
  if (!setCorruptAside(agent, store)) return;
  const unconfirmed = [...store.inflight, ...store.waiting];
  const refused = unconfirmed.filter((write) => store.refused.has(write));
  try {
    keepCopy(agent, store, unconfirmed, (key, chats) => localStorage.setItem(key, chats));
  } catch {
    // The disk has the others in a moment. What it refused has no other place, and may cost the oldest plans.
    try {
      keepCopy(agent, store, refused, writeWithRoom);
    } catch (error) {
      warnChatSaveFailed(agent, error);
    }
  }
}

/** The chats that an earlier life of the page was still deleting, as on a full disk. */
export const leftDeleted = (agent: string): string[] =>
  readStoredList(deletedKey(agent)).filter((id) => typeof id === 'string');

function keepDeleted(agent: string, { mode, inflight, waiting }: AgentStore): void {
  if (mode === 'local') return;
  const ids = [...inflight, ...waiting].flatMap((write) => (write.kind === 'delete' ? write.id : []));
  const kept = ids.length > 0 ? JSON.stringify(ids) : null;
  if (kept !== readStored(deletedKey(agent))) writeStored(deletedKey(agent), kept);
}

function keepCopy(
  agent: string,
  store: AgentStore,
  writes: readonly Write[],
  save: (key: string, chats: string) => void,
): void {
  const isAll = store.mode === 'local';
  const chats = isAll ? chatsOf(agent) : [...store.legacy, ...chatsIn(writes)];
  if (chats.length > 0 || isAll) save(copyKey(agent), JSON.stringify(chats));
  else localStorage.removeItem(copyKey(agent));
}

/** Unreadable text is the last trace of somebody's chats: nothing is written over it before it has its own place. */
function setCorruptAside(agent: string, store: AgentStore): boolean {
  if (store.corrupt === undefined) return true;
  try {
    writeWithRoom(corruptKey(agent), store.corrupt);
    store.corrupt = undefined;
    return true;
  } catch {
    return false;
  }
}

/** Each chat with its changes and only the messages under way: the store adds what it lacks and removes nothing. */
function chatsIn(writes: readonly Write[]): object[] {
  const copies = new Map<Chat, Set<ChatMessage>>();
  for (const write of writes) {
    if (write.kind === 'delete') continue;
    const messages = copies.get(write.chat) ?? new Set();
    copies.set(write.chat, messages);
    if (write.kind === 'append') messages.add(write.msg);
    if (write.kind === 'replace') for (const msg of write.chat.messages) messages.add(msg);
  }
  return [...copies].map(([chat, messages]) => ({
    id: chat.id,
    updatedAt: chat.updatedAt,
    ...changedMetaOf(chat),
    messages: [...messages],
  }));
}

const warnChatSaveFailed = (what: string, error: unknown): void =>
  warnPerson(`Чаты не сохранились в хранилище окна (${what}):`, error, 'chat.saveQuotaFull');
