import { parseRecord } from '../../shared/values.ts';
import type { Attachment } from '../state/windows.ts';

/** A queue survives a reload of the page, but not the end of the workspace. */
const FUQ_PREFIX = 'sundrel.fuq.';
const FUQ_LOAD = `${Date.now().toString(36)}-${Math.random().toString(36).slice(2, 8).padEnd(6, '0')}`;

export interface StoredFollowUp {
  readonly seq?: number;
  readonly text?: string;
  readonly quotes?: readonly string[];
  readonly atts?: readonly Attachment[];
  readonly extraProfiles?: readonly string[];
}

interface Entry {
  /** The life of the page that wrote it: that one has the messages itself. */
  readonly ld: string;
  readonly items: readonly StoredFollowUp[];
}

type QueueMap = Record<string, Entry>;

function fuqLoad(agent: string): QueueMap {
  try {
    return (parseRecord(sessionStorage.getItem(FUQ_PREFIX + agent) ?? '') ?? {}) as QueueMap;
  } catch {
    return {};
  }
}

function fuqSave(agent: string, map: QueueMap): void {
  try {
    if (Object.keys(map).length === 0) sessionStorage.removeItem(FUQ_PREFIX + agent);
    else sessionStorage.setItem(FUQ_PREFIX + agent, JSON.stringify(map));
  } catch {}
}

/** Writes what waits in each of these chats; nothing removes the chat's entry. */
export function fuqPut(agent: string, queues: ReadonlyMap<string, readonly StoredFollowUp[]>): void {
  const map = fuqLoad(agent);
  for (const [chatId, items] of queues) {
    if (items.length > 0) map[chatId] = { ld: FUQ_LOAD, items };
    else delete map[chatId];
  }
  fuqSave(agent, map);
}

/** What an earlier life of the page left waiting in the chat, once. */
export function fuqTake(agent: string, chatId: string): readonly StoredFollowUp[] {
  const { [chatId]: entry, ...others } = fuqLoad(agent);
  if (!entry || entry.ld === FUQ_LOAD || !Array.isArray(entry.items) || entry.items.length === 0) return [];
  fuqSave(agent, others);
  return entry.items;
}
