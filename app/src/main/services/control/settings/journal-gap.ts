// A death of the workspace can leave the task journal and its seal one step apart. What can only be the workspace's
// own doing is put right without a question.
import { readdirSync, renameSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { cutDurable, fsyncDir } from '../../files/durable.ts';
import { entryAt, holdsSealedPart, matches, type SealEntry, type SealedFile } from './sealed-files.ts';

/** A start with more than this begins a new journal, so that one run always has room. */
export const LONG_JOURNAL_BYTES = 48 * 1024 * 1024;

/** An append that was under way, by the journal's length before and after it. */
export interface UnfinishedAppend {
  readonly beforeBytes: number;
  readonly afterBytes: number;
}

const stemOf = (path: string) => `${basename(path, '.jsonl')}-`;

/** The old journal stays beside the new one's place, under the time of this moment. */
export function moveAside(path: string): void {
  const time = new Date().toISOString().replace(/[:.]/g, '-');
  renameSync(path, join(dirname(path), `${stemOf(path)}${time}.jsonl`));
  fsyncDir(dirname(path));
}

/** Answers whether the journal is again as it was sealed, or lies whole where `moveAside` puts it. */
export function closeGap(
  path: string,
  file: SealedFile,
  sealed: SealEntry,
  append: UnfinishedAppend | undefined,
): boolean {
  const now = entryAt(path, file);
  // A full disk may leave a new journal without its first line.
  if (isEmpty(now)) return isEmpty(sealed) || wasMovedAside(path, file, sealed);
  const bytes = sealed.bytes ?? 0;
  const isAnnounced = append?.beforeBytes === bytes && (now.bytes ?? Infinity) <= append.afterBytes;
  if (!isAnnounced || !holdsSealedPart(path, now, { ...sealed, bytes })) return false;
  // Nobody was told of that event, and a forged line would look the same: it is never taken over.
  cutDurable(path, bytes);
  return true;
}

const isEmpty = ({ present, bytes }: SealEntry): boolean => !present || bytes === 0;

/** A shorter one was moved by somebody else. */
const wasMovedAside = (path: string, file: SealedFile, sealed: SealEntry): boolean =>
  (sealed.bytes ?? 0) > LONG_JOURNAL_BYTES &&
  readdirSync(dirname(path)).some(
    (name) => name.startsWith(stemOf(path)) && matches(entryAt(join(dirname(path), name), file), sealed),
  );
