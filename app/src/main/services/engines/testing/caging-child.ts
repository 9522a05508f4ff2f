// A workspace that is killed in the moment in which an agent's program starts, on a machine that is busy with others.
import { spawn } from 'node:child_process';
import { writeSync } from 'node:fs';
import { spawnEngine } from '../engine-process-cage.ts';

const late = `while kill -0 ${process.pid}; do sleep 0.05; done 2>/dev/null; exec "$@"`;
const { pid } = spawnEngine('claude', '/bin/sleep', ['600'], { env: process.env }, (program, args, options) =>
  spawn('/bin/sh', ['-c', late, 'sh', program, ...args], options),
);
writeSync(1, `${pid}`);
process.kill(process.pid, 'SIGKILL');
