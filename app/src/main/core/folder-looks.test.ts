import { setTimeout as after, setImmediate as nextTurn } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { canKillDisks, killDisk } from '../../../test/dead-disk.ts';
import { tempFolder } from '../../../test/temp-folder.ts';
import { lookAtFolder } from './folder-looks.ts';
import { isSilent } from './safe/index.ts';

function standStill(ms: number): void {
  const until = Date.now() + ms;
  while (Date.now() < until);
}

test('a workspace that was busy for seconds still sees its folders', async () => {
  const folder = tempFolder();
  const seen = lookAtFolder(folder);
  standStill(3500);
  expect(await seen).toBe(folder);
});

test.runIf(canKillDisks())('an answer that came while the workspace was busy counts', async () => {
  const folder = tempFolder();
  const disk = killDisk(folder);
  const seen = lookAtFolder(folder);
  // By then the folder that always answers has done so, and the limit runs.
  await after(1000);
  // From here on the limit is looked at before the answer.
  await nextTurn();
  disk.revive();
  standStill(3500);
  await seen;
  expect(isSilent(folder)).toBe(false);
});

test.runIf(canKillDisks())('a disk that was dead only for a moment is there', async () => {
  const folder = tempFolder();
  const disk = killDisk(folder);
  const seen = lookAtFolder(folder);
  // The shell is asked for one after the other, so the first look hangs by now.
  await lookAtFolder(tempFolder());
  disk.revive();
  expect(await seen).toBe(folder);
});
