/*
 * Checks when a held run is given back and when it is refused, with real folders and a real git
 * repository. A helper keeps one run under a fixed key, and each test takes it with times chosen
 * around the change.
 */
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { tempFolder } from '../../../../../test/temp-folder.ts';
import { repository } from '../../git/testing/repository.ts';
import type { HeldRun } from './held-run.ts';
import { turnPlaces } from './turn-places.ts';

async function heldIn(root: string, asOfMs: number) {
  const { held, open, close } = turnPlaces(root);
  onTestFinished(close);
  const places = await open();
  // The end lies a second ahead, so that what `open` has just made doesn't count as a later
  // change.
  const run = { key: 'make', asOfMs, endedMs: Date.now() + 1000, dispose: async () => {} } as HeldRun;
  held.keep(run);
  return { run, take: () => held.take('make', root, places) };
}

test('of two same calls at once only one gets what the first run has left', async () => {
  const { run, take } = await heldIn(tempFolder(), Date.now() + 1000);
  expect(await Promise.all([take(), take()])).toEqual([run, undefined]);
});

test('a version that was saved since makes a second run necessary, also in a linked work tree', async () => {
  const { git } = repository();
  const tree = join(tempFolder(), 'tree');
  git('worktree', 'add', '-q', tree);
  const before = Date.now() + 1000;
  expect(await (await heldIn(tree, before)).take()).toBeDefined();
  // The commit must be newer than `before`, which lies a second ahead of the tree's making.
  await vi.waitUntil(() => Date.now() > before, 60_000);
  git('-C', tree, 'commit', '-q', '--allow-empty', '-m', 'second');
  expect(await (await heldIn(tree, before)).take()).toBeUndefined();
});
