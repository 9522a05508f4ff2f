import { type ChildProcess, spawn } from 'node:child_process';
import { existsSync } from 'node:fs';

const SETPRIV = '/usr/bin/setpriv';

/** On Linux the system kills such a program with its parent, even after `kill -9`. Asked politely, ffmpeg may hang for ever. */
export const tiedToParent = (program: string, args: readonly string[]): [string, string[]] =>
  existsSync(SETPRIV) ? [SETPRIV, ['--pdeathsig', 'KILL', program, ...args]] : [program, [...args]];

/**
 * For a program that starts others, such as a package runner: it was started with `detached`, and its whole group is
 * killed when this process ends, however that happens.
 */
export function tieGroup(leader: ChildProcess): void {
  if (leader.pid === undefined) return;
  // Its input ends with us.
  const guard = spawn('/bin/sh', ['-c', `read -r _; kill -KILL -${leader.pid}`], {
    cwd: '/',
    detached: true,
    stdio: ['pipe', 'ignore', 'ignore'],
  });
  guard.on('error', () => undefined).unref();
  leader.once('exit', () => guard.kill('SIGKILL'));
}
