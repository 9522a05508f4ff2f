import { createHash } from 'node:crypto';
import { dropOldest } from '../../core/drop-oldest.ts';
import { createThreadFile } from './codex-thread-file.ts';

const MAX_THREADS = 500;

/** Fingerprints of rules texts; empty when the thread holds none. */
interface Delivered {
  /** What stands in the developer instructions after a compaction, whatever it removed. */
  start: string;
  /** What the thread received last, there or as the text of a turn. */
  last: string;
}

const delivered = createThreadFile<Delivered>('.thread-rules.json');

/** A new thread received the rules in its developer instructions. */
export function started(threadId: string, rules: string): void {
  const version = fingerprint(rules);
  if (threadId) note(threadId, { start: version, last: version });
}

/** The server opened the thread again, with these rules in its developer instructions or without any. */
export function resumed(threadId: string, rules = ''): void {
  const known = delivered.read().get(threadId);
  const start = rules && fingerprint(rules);
  if (known?.start !== start) note(threadId, { start, last: known?.last ?? '' });
}

/** The rules to send with a turn of an existing thread: empty while it holds this version. */
export function forTurn(threadId: string, rules: string): string {
  const version = fingerprint(rules);
  const known = delivered.read().get(threadId);
  if (known?.last === version) return '';
  note(threadId, { start: known?.start ?? '', last: version });
  return rules;
}

/** The turn that carried the rules never began: the next one carries them again. */
export function undelivered(threadId: string): void {
  const known = delivered.read().get(threadId);
  if (known) note(threadId, { ...known, last: '' });
}

/** The thread's history was compacted: what came as the text of a turn may be gone. */
export function compacted(threadId: string): void {
  const known = delivered.read().get(threadId);
  if (known && known.last !== known.start) note(threadId, { ...known, last: known.start });
}

const fingerprint = (rules: string) => createHash('sha256').update(rules).digest('hex').slice(0, 16);

// A dropped thread, or one whose record didn't reach the disk, simply gets the rules once more.
function note(threadId: string, record: Delivered): void {
  const threads = delivered.read().set(threadId, record);
  dropOldest(threads, MAX_THREADS);
  delivered.write();
}
