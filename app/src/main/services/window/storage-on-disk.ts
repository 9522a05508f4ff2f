import { type FSWatcher, watch } from 'node:fs';
import { open } from 'node:fs/promises';
import { join } from 'node:path';
import { isMissing, messageOf } from '../../../shared/errors.ts';
import { oneAtATime } from '../../../shared/one-at-a-time.ts';
import { attempt } from '../../core/attempt.ts';
import { warn } from '../../core/log.ts';

/**
 * The browser writes what a page has stored into a log and leaves it to the system when that reaches the disk: a power
 * loss would take the last half minute. So every write to the log is followed by a sync. The answer begins the watch,
 * or begins it anew: the folder is there once a page has loaded, and the browser replaces a damaged one.
 */
export function storageOnDisk(folder: string, sync = syncFile): () => void {
  let watcher: FSWatcher | undefined;
  let log = '';
  const syncLog = oneAtATime(() => sync(join(folder, log)));
  return () => {
    watcher?.close();
    attempt('[storage]', () => {
      watcher = watch(folder, { persistent: false }, (_kind, name) => {
        if (!name?.endsWith('.log')) return;
        log = name;
        void syncLog();
      });
      watcher.on('error', (error) => warn('[storage]', messageOf(error)));
    });
  };
}

async function syncFile(path: string): Promise<void> {
  try {
    const file = await open(path);
    await file.datasync().finally(() => file.close());
  } catch (error) {
    // The browser has just begun another log, and keeps what stood in this one elsewhere.
    if (!isMissing(error)) warn('[storage]', messageOf(error));
  }
}
