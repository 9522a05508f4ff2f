import { expect, onTestFinished, test } from 'vitest';
import { tempFolder } from '../../../../../test/temp-folder.ts';
import type { HeldRun } from './held-run.ts';
import { turnPlaces } from './turn-places.ts';

test('of two same calls at once only one gets what the first run has left', async () => {
  const root = tempFolder();
  const { held, open, close } = turnPlaces(root);
  onTestFinished(close);
  const places = await open();
  const now = Date.now() + 1000;
  const run = { key: 'make', asOfMs: now, endedMs: now, dispose: async () => {} } as HeldRun;
  held.keep(run);
  const take = () => held.take('make', root, places);
  expect(await Promise.all([take(), take()])).toEqual([run, undefined]);
});
