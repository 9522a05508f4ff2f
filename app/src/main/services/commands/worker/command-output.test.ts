/*
 * Feeds `collectOutput` by hand, far below its limit, so that nothing is cut and only the drawing
 * over shows.
 */
import { expect, test } from 'vitest';
import { collectOutput } from './command-output.ts';

test('of a progress bar only the last state is told, and a table with old line ends stays whole', () => {
  const output = collectOutput(65_536);
  const table = 'name;share\rAnna;5\rBoris;7\r\n';
  output.add('stdout', Buffer.from(table));
  for (let done = 0; done <= 100; done += 1)
    output.add('stderr', Buffer.from(`\r${done}%|${'█'.repeat(done / 10)}| ${done}/100`));
  output.add('stderr', Buffer.from('\nReady\n'));
  // The `\r` in front remains because the empty piece before `0%` is no bar.
  expect(output.texts()).toEqual({ stdout: table, stderr: `\r100%|${'█'.repeat(10)}| 100/100\nReady\n` });
});
