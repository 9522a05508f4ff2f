/*
 * Runs real watchers on temporary folders: one goes on hearing changes after the disk of another
 * has died, and one is asked for a folder that does not exist. `ready` is awaited before a change
 * is made, since until then nobody hears of it.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { canKillDisks, killDisk } from '../../../../test/dead-disk.ts';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { isSilent } from '../../core/safe/index.ts';
import { watchFar } from './far-watch.ts';

test.runIf(canKillDisks())('folders are watched on when the disk of another one has died', async () => {
  const [folder, share] = [tempFolder(), tempFolder()];
  const heard: (string | null)[] = [];
  const watcher = watchFar(folder, folder, (_kind, name) => heard.push(name));
  onTestFinished(() => watcher.close());
  // Writes anew at each poll, because a change made while the new process is still starting would
  // go unheard.
  const hears = (name: string) =>
    vi.waitUntil(() => {
      writeFileSync(join(folder, name), '');
      return heard.includes(name);
    });
  await watcher.ready;
  writeFileSync(join(folder, 'first'), '');
  await vi.waitUntil(() => heard.includes('first'));
  killDisk(share);
  const hanging = watchFar(share, join(share, 'src'), () => undefined);
  onTestFinished(() => hanging.close());
  await hanging.ready;
  expect(isSilent(share)).toBe(true);
  // Nobody knows what has happened meanwhile.
  expect(heard).toContain(null);
  await hears('second');
});

test('a folder that is not there is told', async () => {
  const folder = tempFolder();
  const watcher = watchFar(folder, join(folder, 'none'), () => undefined);
  // Has to listen before the failure arrives, as an emitter throws an 'error' that nobody listens
  // to.
  const error = new Promise((resolve) => watcher.on('error', resolve));
  await expect(watcher.ready).rejects.toMatchObject({ code: 'ENOENT' });
  expect(await error).toMatchObject({ code: 'ENOENT' });
  watcher.close();
});
