import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { expect, test } from 'vitest';
import { buildChild } from '../../../test/child-program.ts';
import { tiedToParent } from './tied-to-parent.ts';

test('a program that ignores the wish to end goes with its killed parent', async () => {
  const stubborn = tiedToParent('/bin/sh', ['-c', "trap '' TERM; echo ready; exec sleep 60"]);
  const code = `require('node:child_process').spawn(...${JSON.stringify(stubborn)}, { stdio: ['ignore', 'inherit', 'ignore'] })`;
  const parent = spawn(process.execPath, ['-e', code], { stdio: ['ignore', 'pipe', 'inherit'] });
  await once(parent.stdout, 'data');
  parent.kill('SIGKILL');
  // The output closes when the last program that holds it is gone.
  await once(parent, 'close');
  expect(parent.signalCode).toBe('SIGKILL');
});

test('a group goes with its killed parent, also what its first program has started', async () => {
  const parent = spawn(process.execPath, [await buildChild(import.meta.dirname, 'testing/group-child.ts')], {
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  await once(parent.stdout, 'data');
  parent.kill('SIGKILL');
  await once(parent, 'close');
  expect(parent.signalCode).toBe('SIGKILL');
});
