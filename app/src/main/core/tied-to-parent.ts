import { existsSync } from 'node:fs';

const SETPRIV = '/usr/bin/setpriv';

/** On Linux the system ends such a program with its parent, even after `kill -9`. */
export const tiedToParent = (program: string, args: readonly string[]): [string, string[]] =>
  existsSync(SETPRIV) ? [SETPRIV, ['--pdeathsig', 'TERM', program, ...args]] : [program, [...args]];
