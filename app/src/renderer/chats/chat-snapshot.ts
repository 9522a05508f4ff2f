import type { ChatIndexEntry, ChatMessage, ChatSnapshot } from '../../shared/chat-records.ts';
import type { Chat } from '../state/chats.ts';

/** The chat's fields as the window knows them: `null` clears one. `cwd` belongs to the phone and is never named. */
export function chatMetaOf(chat: Chat): ChatSnapshot {
  return {
    title: chat.title || '',
    customTitle: chat.customTitle ?? null,
    archived: Boolean(chat.archived),
    createdAt: chat.createdAt || null,
    updatedAt: chat.updatedAt || null,
    sessionId: chat.sessionId ?? null,
    threadId: chat.threadId ?? null,
    acct: chat.acct ?? null,
    forkPending: chat.forkPending ? true : null,
    contextSummary: chat.contextSummary ?? null,
    contextSummaryThrough: chat.contextSummaryThrough ?? null,
    project: chat.project || null,
    color: chat.color || null,
    icon: chat.icon || null,
    studio: chat.studio || null,
    ...(chat.workFolder && { workFolder: chat.workFolder }),
  };
}

const stored = new WeakMap<Chat, ChatSnapshot>();

/** The store holds these fields of the chat now. */
export function rememberStored(chat: Chat, snapshot: ChatSnapshot): void {
  stored.set(chat, snapshot);
}

/**
 * Only what the window changed since: a field that isn't named stays. The main process writes some of them too, and
 * an old session id sent along with a new name would cut the chat's thread.
 */
export function changedMetaOf(chat: Chat): ChatSnapshot {
  const known = stored.get(chat) ?? {};
  const changed = Object.entries(chatMetaOf(chat)).filter(
    ([field, value]) => (known[field as keyof ChatSnapshot] ?? null) !== value,
  );
  return Object.fromEntries(changed);
}

/** The fields of a message that change after it is stored. */
export function patchOf(msg: ChatMessage): Partial<ChatMessage> {
  return {
    rating: msg.rating ?? null,
    comment: msg.comment ?? null,
    ...(typeof msg.work === 'object' && msg.work && { work: msg.work }),
    ...(Number.isFinite(msg.dur) && { dur: msg.dur as number }),
    ...(Array.isArray(msg.shots) && { shots: msg.shots }),
    ...(typeof msg.planId === 'string' && { planId: msg.planId }),
    ...(msg.refused && { refused: msg.refused }),
    ...(msg.rescued === false && { rescued: false }),
    ...('reaction' in msg && { reaction: msg.reaction ?? null }),
  };
}

const OPTIONAL = [
  'customTitle',
  'sessionId',
  'threadId',
  'acct',
  'contextSummary',
  'contextSummaryThrough',
  'preview',
  'project',
  'color',
  'icon',
  'studio',
  'workFolder',
  'cwd',
] as const;

/** A chat of the window from what the store, or an earlier life of the page, keeps of it. */
export function chatFromStore(
  entry: Pick<ChatIndexEntry, 'id'> & Partial<ChatIndexEntry>,
  messages: ChatMessage[] = [],
): Chat {
  const kept = OPTIONAL.filter((field) => (entry[field] ?? null) !== null);
  return {
    id: entry.id,
    title: entry.title || '',
    messages,
    createdAt: entry.createdAt || 0,
    updatedAt: entry.updatedAt || 0,
    archived: Boolean(entry.archived),
    ...Object.fromEntries(kept.map((field) => [field, entry[field]])),
    ...(entry.forkPending && { forkPending: true }),
  };
}
