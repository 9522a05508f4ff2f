import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { tempFolder } from '../../../../../test/temp-folder.ts';
import { createReadMap } from './agent-read-map.ts';

test('after a restart an agent that goes on with its conversation still knows what it had read, and no other does', async () => {
  const folder = tempFolder();
  vi.stubEnv('VARNOLT_USER_DATA', folder);
  const [page, other] = ['page.html', 'other.html'].map((name) => join(folder, name)) as [string, string];
  for (const path of [page, other]) writeFileSync(path, '<title>Old</title>\n');
  const first = createReadMap();
  first.noteReadOutput(page, '<title>Old</title>\n');
  const { keepSeen } = await import('./seen-earlier.ts');
  for (const agent of ['claude', 'deepseek']) keepSeen(`${agent} chat`, agent, first);

  vi.resetModules();
  const { recallSeen } = await import('./seen-earlier.ts');
  const reads = ['claude', 'deepseek'].map((agent) => {
    const next = createReadMap();
    recallSeen(`${agent} chat`, agent, next);
    return [page, other].map((path) => next.readStateOf(path).read?.fullFile);
  });
  expect(reads).toEqual([
    [true, undefined],
    [undefined, undefined],
  ]);
});
