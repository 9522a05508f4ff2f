// Word, Excel and LibreOffice lay a small file beside each one that is open there, and take it away when it is closed.
// A crash leaves it, so it holds nothing up.
import { basename, dirname, join } from 'node:path';
import { isThere } from '../../core/safe/index.ts';

/** Their names, as rules for git. */
export const OPEN_SIGNS = ['.~lock.*#', '~$*'] as const;

export const isOpenSign = (name: string): boolean => /^(?:\.~lock\..*#|~\$.*)$/.test(name);

/** Word puts its sign in the place of the first two letters, and of a short name before them. */
const LETTERS_TAKEN = [0, 1, 2];

/** Whether the person seems to have the file open there. That program goes on showing what it held before. */
export function isOpenElsewhere(path: string): boolean {
  const name = basename(path);
  const signs = [`.~lock.${name}#`, ...LETTERS_TAKEN.map((taken) => `~$${name.slice(taken)}`)];
  return signs.some((sign) => isThere(join(dirname(path), sign)));
}
