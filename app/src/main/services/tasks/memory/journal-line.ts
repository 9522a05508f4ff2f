import { sha256Hex } from '../../../../control-core/records/digests.ts';
import { canonicalizeJson, parseExactJson } from '../../../../control-core/records/exact-json.ts';
import { parseRecord } from '../../../../shared/values.ts';
import { fail, hash, JSON_LIMITS, record, type TaskEvent } from '../contract/task-contract.ts';
import type { JournalEnd } from './journal-marker.ts';

interface JournalLine {
  readonly schemaVersion: 1;
  readonly sequence: number;
  readonly previousHash: string;
  readonly event: TaskEvent;
  /** The digest of the four other members. */
  readonly hash: string;
}

const HASH_MEMBER = ',"hash":"';

/** The line that follows `end`, with its line feed. */
export function nextLine(end: JournalEnd, event: TaskEvent): { text: string; end: JournalEnd } {
  const body = { schemaVersion: 1, sequence: end.sequence + 1, previousHash: end.hash, event };
  const line = { ...body, hash: hash(body) };
  const text = `${canonicalizeJson(line, JSON_LIMITS)}\n`;
  const bytes = end.bytes + Buffer.byteLength(text);
  return { text, end: { sequence: line.sequence, previousHash: end.hash, hash: line.hash, bytes } };
}

/** Reads the line that must follow `last` in the chain. Its event comes back frozen. */
export function readLine(text: string, last: Pick<JournalEnd, 'sequence' | 'hash'>): JournalLine {
  const asWritten = readAsWritten(text);
  const line = asWritten ?? (parseExactJson(text, JSON_LIMITS) as unknown as JournalLine);
  record(line, ['schemaVersion', 'sequence', 'previousHash', 'event', 'hash']);
  const { schemaVersion, sequence, previousHash, event } = line;
  const isChained = schemaVersion === 1 && sequence === last.sequence + 1 && previousHash === last.hash;
  if (!isChained || !(asWritten || line.hash === hash({ schemaVersion, sequence, previousHash, event })))
    fail('TASK_STORE_CHAIN');
  freezeAll(event);
  return line;
}

/** A line that `nextLine` wrote, less its hash member, is the very text that was hashed: no need to render it again. */
function readAsWritten(text: string): JournalLine | undefined {
  const start = text.lastIndexOf(HASH_MEMBER);
  if (start < 0 || text.length > JSON_LIMITS.maxBytes) return undefined;
  const digest = sha256Hex(text.slice(0, start) + text.slice(start + HASH_MEMBER.length + 65));
  const line = parseRecord(text);
  return line?.hash === digest ? (line as unknown as JournalLine) : undefined;
}

function freezeAll(value: unknown): void {
  if (typeof value !== 'object' || value === null) return;
  for (const key in value) freezeAll((value as Record<string, unknown>)[key]);
  Object.freeze(value);
}
