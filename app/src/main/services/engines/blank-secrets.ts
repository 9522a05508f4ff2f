// Whoever only looks around finds a blank file in the place of a secret that git tracks: `grep -r KEY .` would print it.
// Git would take that for a change, so it is told that the file is as it was. Nor does it print one from its history.
import { existsSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { disk, secretProjectDenyGlobs } from '../../core/safe/index.ts';
import { secretTemp } from '../../core/secret-temp.ts';

/** Where such a file lies, and the secret that it covers. */
export interface Blank {
  readonly from: string;
  readonly at: string;
}

/** As long as the secrets: at another length git wouldn't ask any further. */
export const blanksFor = (secrets: readonly string[]): Blank[] =>
  secrets.map((at) => {
    const size = disk().stat(at)?.size ?? 0;
    const from = join(secretTemp(), `blank-${size}`);
    if (!existsSync(from)) writeFileSync(from, '\n'.repeat(size));
    return { from, at };
  });

/** These mostly hold no secret, and a change in them may matter. */
const MOSTLY_OPEN = /(?:asc|auth\.json|npmrc)$/;
const UNSHOWN = secretProjectDenyGlobs()
  .filter((names) => !MOSTLY_OPEN.test(names))
  .map((names) => `${names} -diff\n`);

/** What git is told of its files: which ones it doesn't print, and which of them are blank. */
export function blankAttributes(secrets: readonly string[]): string {
  const names = new Set(secrets.map((path) => basename(path).replace(/[\\*?[]/g, '\\$&')));
  return [...UNSHOWN, ...[...names].map((name) => `${JSON.stringify(name)} -diff filter=blank\n`)].join('');
}

/** Gives what git has saved. */
export const BLANK_FILTER = 'git cat-file blob :%f';
