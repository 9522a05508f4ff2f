/*
 * Checks that what an agent had read outlives a restart, by keeping a read map under the name of a
 * conversation and recalling it into a new map. The user data folder is set before the module is
 * first imported.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { tempFolder } from '../../../../../test/temp-folder.ts';
import { createReadMap } from './agent-read-map.ts';

test('after a restart an agent that goes on with its conversation still knows what it had read, unless that was cut down', async () => {
  const folder = tempFolder();
  vi.stubEnv('VARNOLT_USER_DATA', folder);
  const [page, other] = ['page.html', 'other.html'].map((name) => join(folder, name)) as [string, string];
  for (const path of [page, other]) writeFileSync(path, '<title>Old</title>\n');
  const first = createReadMap();
  first.noteReadOutput(page, '<title>Old</title>\n');
  const before = await import('./seen-earlier.ts');
  for (const conversation of ['going on', 'cut down']) before.keepSeen(conversation, first);
  before.forgetSeen('cut down');

  // The second import gets a fresh module, so nothing that the first one held in memory can help.
  // `other` was never read and stays undefined.
  vi.resetModules();
  const { recallSeen } = await import('./seen-earlier.ts');
  const reads = ['going on', 'cut down'].map((conversation) => {
    const next = createReadMap();
    recallSeen(conversation, next);
    return [page, other].map((path) => next.readStateOf(path).read?.fullFile);
  });
  expect(reads).toEqual([
    [true, undefined],
    [undefined, undefined],
  ]);
});
