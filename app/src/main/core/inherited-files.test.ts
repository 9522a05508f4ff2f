import { execFileSync } from 'node:child_process';
import { expect, test } from 'vitest';
import { buildChild } from '../../../test/child-program.ts';

test('what the workspace was handed at its start goes to no program that it starts', async () => {
  const script = await buildChild(import.meta.dirname, 'testing/handing-on-child.ts');
  const handing = `exec 45<>/dev/null; exec "$0" "$1"`;
  const told = execFileSync('/bin/bash', ['-c', handing, process.execPath, script], { encoding: 'utf8' });
  expect(told.split('\n')).toContain('2');
  expect(told.split('\n')).not.toContain('45');
});
