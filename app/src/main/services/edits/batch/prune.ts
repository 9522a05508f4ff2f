// Finished records age out. Whatever is unfinished or unexpected stays for inspection.
import { existsSync, lstatSync, readdirSync, rmdirSync, type Stats, unlinkSync } from 'node:fs';
import { dirname } from 'node:path';
import { breathe } from '../../../core/breathe.ts';
import { resolveSafe } from '../../../core/safe/index.ts';
import { fail } from '../../../core/task-values.ts';
import { fsyncDirSafe } from '../../files/index.ts';
import {
  isFinished,
  isKnownFinished,
  isUuid,
  readState,
  recordFile,
  transactionsDir,
} from './batch-record.ts';

const DAMAGED = 'TASK_BATCH_STORAGE_DAMAGED';
/**
 * Compared between the scan and the removal: a record rewritten or replaced in between differs in
 * at least one of these.
 */
const SAME_FILE = ['ino', 'dev', 'mtimeMs', 'ctimeMs'] as const;

/**
 * A record goes when it is older than `cutoff` or when `maxCount` newer ones precede it; either is
 * enough. One that fails is counted in `errors` and doesn't stop the others.
 */
export async function pruneCompleted(
  backupDir: string,
  { cutoff, maxCount }: { cutoff: number; maxCount: number },
) {
  if (!Number.isFinite(cutoff) || !Number.isSafeInteger(maxCount) || maxCount < 0)
    fail('TASK_BATCH_RETENTION_INVALID');
  const folder = transactionsDir(backupDir);
  if (!existsSync(folder)) return { removed: 0, retained: 0, errors: 0 };
  if (resolveSafe(folder) !== folder) fail(DAMAGED);

  const names = readdirSync(folder);
  const finished: { id: string; file: string; stat: Stats }[] = [];
  let removed = 0;
  let errors = 0;
  for (const id of names.filter(isUuid)) {
    await breathe();
    try {
      const file = recordFile(backupDir, id);
      const stat = statOfRecord(file);
      if (isKnownFinished(backupDir, id) || isFinished(readState(backupDir, id)))
        finished.push({ id, file, stat });
    } catch {
      errors += 1;
    }
  }
  // Newest first, so that `place` tells how many newer ones there are: with a `maxCount` of 2 the
  // third goes, even if it is younger than `cutoff`.
  finished.sort((one, other) => other.stat.mtimeMs - one.stat.mtimeMs);
  for (const { id, file, stat } of finished.filter(
    ({ stat }, place) => stat.mtimeMs < cutoff || place >= maxCount,
  )) {
    await breathe();
    try {
      // A damaged record stays for inspection.
      readState(backupDir, id);
      remove(file, stat);
      removed += 1;
    } catch {
      errors += 1;
    }
  }
  // `retained` counts whatever is left in the folder, also unfinished batches, failed ones and
  // names that are no UUID.
  return { removed, retained: names.length - removed, errors };
}

function statOfRecord(file: string): Stats {
  const stat = lstatSync(file);
  return resolveSafe(dirname(file)) === dirname(file) && stat.isFile() && stat.nlink === 1
    ? stat
    : fail(DAMAGED);
}

/**
 * Others had their turn since the scan, so the file is looked at again. It must be alone in its
 * folder, or `rmdirSync` would fail with the record already gone.
 */
function remove(file: string, seen: Stats): void {
  const folder = dirname(file);
  const now = statOfRecord(file);
  if (readdirSync(folder).length !== 1 || SAME_FILE.some((field) => now[field] !== seen[field]))
    fail(DAMAGED);
  unlinkSync(file);
  fsyncDirSafe(folder);
  rmdirSync(folder);
  fsyncDirSafe(dirname(folder));
}
