// The old bytes of edited files. They lie outside the projects, so no tree, status or watcher sees them.
import { lstatSync, mkdirSync, readdirSync, unlinkSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { attempt } from '../../core/attempt.ts';
import { safeName } from '../files/index.ts';

const BACKUP_KEEP_MS = 7 * 24 * 60 * 60 * 1000;
const BACKUP_MAX = 200;

export const retention = () => ({ cutoff: Date.now() - BACKUP_KEEP_MS, maxCount: BACKUP_MAX });

/** A backup that can't be written stops the edit; pruning never does. */
export function backupFile(folder: string, number: number, target: string, bytes: Uint8Array): void {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const name = `${Date.now()}_${number}_${safeName(basename(target))}`;
  writeFileSync(join(folder, name), bytes, { flag: 'wx', mode: 0o600, flush: true });
  attempt('[edits] old backups stay', () => pruneBackups(folder));
}

function pruneBackups(folder: string): void {
  const { cutoff, maxCount } = retention();
  const newestFirst = readdirSync(folder)
    .flatMap((name) => {
      const stat = lstatSync(join(folder, name), { throwIfNoEntry: false });
      return stat?.isFile() ? [{ name, time: stat.mtimeMs }] : [];
    })
    .sort((one, other) => other.time - one.time);
  for (const [place, { name, time }] of newestFirst.entries()) {
    if (time < cutoff || place >= maxCount)
      attempt('[edits] an old backup stays', () => unlinkSync(join(folder, name)));
  }
}
