import { existsSync } from 'node:fs';

const SETPRIV = '/usr/bin/setpriv';

/** On Linux the system kills such a program with its parent, even after `kill -9`. Asked politely, ffmpeg may hang for ever. */
export const tiedToParent = (program: string, args: readonly string[]): [string, string[]] =>
  existsSync(SETPRIV) ? [SETPRIV, ['--pdeathsig', 'KILL', program, ...args]] : [program, [...args]];
