// A workspace that is killed in the moment in which an agent's program starts, on a machine that is busy with others.
import { spawn } from 'node:child_process';
import { writeSync } from 'node:fs';
import type { Readable } from 'node:stream';
import { spawnEngine } from '../engine-process-cage.ts';

const BEFORE = `while kill -0 ${process.pid}; do sleep 0.05; done 2>/dev/null; exec "$@"`;
/** Holds bubblewrap where its other half waits for a word from it: it waits itself, for a pipe that never ends. */
const WHILE = `
  pipe=$(mktemp -u) && mkfifo "$pipe" && exec 9<>"$pipe" && rm "$pipe" && cage=$1 && shift
  exec "$cage" --unshare-user --info-fd 1 --userns-block-fd 9 "$@"`;

const isBefore = process.argv[2] === 'before';
const { pid, stdout } = spawnEngine(
  'claude',
  '/bin/sleep',
  ['600'],
  { env: process.env },
  (program, args, options) =>
    spawn('/bin/sh', ['-c', isBefore ? BEFORE : WHILE, 'sh', program, ...args], options),
);
function die(): void {
  writeSync(1, `${pid}`);
  process.kill(process.pid, 'SIGKILL');
}
if (isBefore) die();
else (stdout as Readable).once('data', die);
