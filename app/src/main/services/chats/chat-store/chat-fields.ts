import type { ChatFields } from '../../../../shared/chat-records.ts';
import { isRecord } from '../../../../shared/values.ts';
import { sliceUnicodeChunk } from '../../../core/text.ts';
import { CHAT_MESSAGES_MAX } from './limits.ts';

const FIELD_MAX = 400;
const SUMMARY_MAX = 8_000;

type Clean<T> = (value: unknown) => T | undefined;

const text =
  (max: number): Clean<string> =>
  (value) =>
    typeof value === 'string' ? sliceUnicodeChunk(value, 0, max).content : undefined;
const flag: Clean<boolean> = (value) => (typeof value === 'boolean' ? value : undefined);
const time: Clean<number> = (value) =>
  typeof value === 'number' && Number.isFinite(value) && value > 0 ? value : undefined;
const messageCount: Clean<number> = (value) =>
  typeof value === 'number' && Number.isSafeInteger(value) && value >= 0 && value <= CHAT_MESSAGES_MAX
    ? value
    : undefined;

const CLEAN: { readonly [K in keyof ChatFields]: Clean<ChatFields[K]> } = {
  title: text(FIELD_MAX),
  customTitle: text(FIELD_MAX),
  archived: flag,
  createdAt: time,
  updatedAt: time,
  sessionId: text(FIELD_MAX),
  threadId: text(FIELD_MAX),
  acct: text(FIELD_MAX),
  forkPending: flag,
  contextSummary: text(SUMMARY_MAX),
  contextSummaryThrough: messageCount,
  project: text(FIELD_MAX),
  color: text(FIELD_MAX),
  icon: text(FIELD_MAX),
  studio: text(FIELD_MAX),
  cwd: text(FIELD_MAX),
  workFolder: text(FIELD_MAX),
};
const KEYS = Object.keys(CLEAN) as (keyof ChatFields)[];
/** A message moves `updatedAt`; a journal line for that would say nothing new. */
const JOURNAL_KEYS = KEYS.filter((key) => key !== 'updatedAt');
const FLAGS = new Set<keyof ChatFields>(['archived', 'forkPending']);

type CleanFields = Partial<ChatFields>;
type Fields = Partial<Record<keyof ChatFields, unknown>>;

const clears = (snapshot: unknown, key: string): boolean =>
  isRecord(snapshot) && Object.hasOwn(snapshot, key) && (snapshot[key] ?? null) === null;

/** The chat fields of a snapshot that are what they should be; anything else is dropped without a word. */
export function sanitizeMeta(snapshot: unknown): CleanFields {
  const clean: Fields = {};
  if (!isRecord(snapshot)) return {};
  for (const key of KEYS) {
    const value = Object.hasOwn(snapshot, key) ? CLEAN[key](snapshot[key]) : undefined;
    if (value !== undefined) clean[key] = value;
  }
  return clean as CleanFields;
}

/** What a meta line holds: a cleared field stands as `null`, or a later rebuild would bring it back. */
export function metaForJournal(clean: CleanFields, snapshot: unknown): Record<string, unknown> {
  const meta: Record<string, unknown> = {};
  for (const key of JOURNAL_KEYS) {
    if (clean[key] !== undefined) meta[key] = clean[key];
    else if (clears(snapshot, key)) meta[key] = null;
  }
  return meta;
}

export function metaChanged(entry: CleanFields, clean: CleanFields): boolean {
  return JOURNAL_KEYS.some((key) =>
    FLAGS.has(key) ? Boolean(entry[key]) !== Boolean(clean[key]) : entry[key] !== clean[key],
  );
}

/** Lays a snapshot over a chat's fields: a value sets, `null` clears, what isn't named stays. */
export function applySnapshot(fields: CleanFields, snapshot: unknown): void {
  const clean = sanitizeMeta(snapshot);
  for (const key of KEYS) {
    if (clean[key] === undefined && clears(snapshot, key)) delete fields[key];
  }
  Object.assign(fields, clean);
}
