import type { ChatMessage } from '../../shared/chat-records.ts';
import type { Chat } from '../state/chats.ts';

/** One change on its way to the store. It holds the live records: what is sent is their state at that moment. */
export type Write =
  | { readonly kind: 'append'; readonly chat: Chat; readonly msg: ChatMessage }
  | { readonly kind: 'patch'; readonly chat: Chat; readonly msg: ChatMessage; attempts: number }
  | { readonly kind: 'meta' | 'replace'; readonly chat: Chat }
  | { readonly kind: 'delete'; readonly id: string };

export interface AgentStore {
  /** `pending` until the store has answered; `local` when it can't be used in this life of the page. */
  mode: 'pending' | 'ipc' | 'local';
  start: Promise<void> | undefined;
  inflight: Set<Write>;
  /** Made before the store answered, or refused and to be sent again. */
  waiting: Write[];
  /** Those of the waiting ones, and of those sent again, that the disk didn't take. */
  readonly refused: WeakSet<Write>;
  retryTimer: number | undefined;
  /** Never emptied: a list on its way must not bring a deleted chat back. */
  readonly deleted: Set<string>;
  /** Listed chats whose messages aren't merged yet, with the load that runs. */
  readonly unloaded: Map<string, Promise<boolean> | undefined>;
  /** What an earlier life of the page left in its own storage and the store hasn't taken over yet. */
  legacy: readonly unknown[];
  /** A left-over that is no JSON, until it is set aside. */
  corrupt: string | undefined;
}

const stores = new Map<string, AgentStore>();

export function storeOf(agent: string): AgentStore {
  const known = stores.get(agent);
  if (known) return known;
  const made: AgentStore = {
    mode: 'pending',
    start: undefined,
    inflight: new Set(),
    waiting: [],
    refused: new WeakSet(),
    retryTimer: undefined,
    deleted: new Set(),
    unloaded: new Map(),
    legacy: [],
    corrupt: undefined,
  };
  stores.set(agent, made);
  return made;
}

/** A reloaded page knows nothing. */
export const forgetStores = (): void => stores.clear();

export const chatIdOf = (write: Write): string => (write.kind === 'delete' ? write.id : write.chat.id);

/** Whether a waiting write carries what this one would: a whole chat carries every change of it. */
export function carries(waiting: Write, write: Write): boolean {
  if (chatIdOf(waiting) !== chatIdOf(write)) return false;
  if (waiting.kind === 'replace') return write.kind !== 'delete';
  if (waiting.kind !== write.kind) return false;
  return !('msg' in waiting && 'msg' in write) || waiting.msg === write.msg;
}

/** Written over a chat that isn't merged, the window's part of it would replace the whole. */
export const needsMessages = ({ kind }: Write): boolean => kind === 'replace' || kind === 'patch';
