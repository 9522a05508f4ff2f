/*
 * Checks that storageOnDisk calls its sync with the log's path after each write, with a mock in
 * place of the real sync.
 */
import { appendFileSync, mkdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { storageOnDisk } from './storage-on-disk.ts';

test('each write to the log is synced, also in a folder that came late or was replaced', async () => {
  const folder = join(tempFolder(), 'leveldb');
  const sync = vi.fn(async (_path: string) => {});
  const begin = storageOnDisk(folder, sync);
  // The folder doesn't exist yet: this failed watch must not throw, nor hinder the later ones.
  begin();
  for (const name of ['000003.log', '000005.log']) {
    rmSync(folder, { recursive: true, force: true });
    mkdirSync(folder);
    begin();
    for (const _write of [1, 2]) {
      // Cleared so that the second write needs a sync of its own.
      sync.mockClear();
      appendFileSync(join(folder, name), 'a project');
      await expect.poll(() => sync.mock.calls).toContainEqual([join(folder, name)]);
    }
  }
});
