/*
 * With each path reported as far, the background walk has to index the whole project and take in a
 * file rewritten while it runs.
 */
import { expect, test, vi } from 'vitest';
import { consumers, recordFor, relOfPath, walked } from './project-snapshot.ts';
import { enabledProject } from './testing/enabled-project.ts';

vi.mock('../../../core/mounts.ts', () => ({
  isFar: () => true,
  disksIn: () => [],
  farDisksOf: () => [],
  mounts: () => [],
}));

test('a project on a disk that may let one wait is indexed whole, and a change during the walk is not lost', async () => {
  const { at, write } = enabledProject({
    'lib/index.ts': 'export const a = 1;',
    'src/one.ts': "import { a } from '../lib/index.js';",
    'src/two.ts': "import { a } from '../lib/index.js';",
  });
  const indexed = walked();
  // The walk is pending, not awaited; emptying this file drops its import but keeps it among the
  // three files.
  write({ 'src/one.ts': '' });
  await indexed;
  expect(consumers(at('lib/index.ts')).paths.map(relOfPath)).toEqual(['src/two.ts']);
  expect([recordFor(at('x'))?.files.size, recordFor(at('x'))?.failed.size]).toEqual([3, 0]);
});
