// Word, Excel and LibreOffice lay a small file beside each one that is open there, and take it away when it is closed.
// A crash leaves it, so it holds nothing up.
import { hostname, uptime } from 'node:os';
import { basename, dirname, join } from 'node:path';
import { disk, isThere } from '../../core/safe/index.ts';

/** Their names, as rules for git. */
export const OPEN_SIGNS = ['.~lock.*#', '~$*'] as const;

export const isOpenSign = (name: string): boolean => /^(?:\.~lock\..*#|~\$.*)$/.test(name);

/** Word puts its sign in the place of the first two letters, and of a short name before them. */
const LETTERS_TAKEN = [0, 1, 2];

const SIGN_MAX_BYTES = 1_000;
/** LibreOffice, which names the computer in it, leaves it at each shutdown, too. */
function isFromBeforeStart(sign: string): boolean {
  const [computer = ''] = hostname().split('.');
  const startedAt = Date.now() - uptime() * 1000;
  return (
    (disk().stat(sign)?.mtimeMs ?? 0) < startedAt &&
    disk().head(sign, SIGN_MAX_BYTES).toString().split(',').includes(computer)
  );
}

/** Whether the person seems to have the file open there. That program goes on showing what it held before. */
export function isOpenElsewhere(path: string): boolean {
  const name = basename(path);
  const signs = [`.~lock.${name}#`, ...LETTERS_TAKEN.map((taken) => `~$${name.slice(taken)}`)];
  return signs
    .map((sign) => join(dirname(path), sign))
    .some((sign) => isThere(sign) && !isFromBeforeStart(sign));
}
