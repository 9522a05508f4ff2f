/*
 * Checks in a real child process that `endProcess` gets rid of a file read that never returns.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { expect, test } from 'vitest';
import { buildChild } from '../../../../test/child-program.ts';
import { canKillDisks, killDisk } from '../../../../test/dead-disk.ts';
import { tempFolder } from '../../../../test/temp-folder.ts';

test.runIf(canKillDisks())('a process ends also while it reads a dead network share', async () => {
  const folder = tempFolder();
  killDisk(folder);
  const child = await buildChild(import.meta.dirname, 'end-process.ts');
  // The read must begin before the exit, so that one of Node's threads already hangs.
  const code = `require('node:fs').readdir(${JSON.stringify(folder)}, () => undefined);
    import(${JSON.stringify(child)}).then(({ endProcess }) => endProcess(0));`;
  const [status, signal] = await once(spawn(process.execPath, ['-e', code], { stdio: 'inherit' }), 'exit');
  // An exit by itself would give status 0 and no signal.
  expect([status, signal]).toEqual([null, 'SIGKILL']);
});
