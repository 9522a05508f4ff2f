/*
 * Checks, for a project that itself lies in /tmp, that only its own folder in a command line makes
 * docs/notes.md program output, and not a neighbour such as /tmp/shop-old.
 */
import { expect, test } from 'vitest';
import { outputOf } from '../../../control-core/commands/program-output.ts';
import { writtenLine } from './written-line.ts';

test.each([
  ['cp /tmp/shop/a.txt docs && make', true],
  ['cd /tmp/shop && make', true],
  ['cd /tmp && cp -r own /tmp/shop/docs; make', false],
  ['cp -r /tmp/shop-old/docs .; make', false],
])('in a project in /tmp the notes are what a program wrote after `%s`: %s', (line, isOutput) => {
  const written = writtenLine({ executable: '/bin/sh', argv: ['-c', line], cwd: '/tmp/shop' });
  expect(outputOf(written)('docs/notes.md')).toBe(isOutput);
});
