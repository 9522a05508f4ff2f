// Whoever only looks around finds a blank file in the place of a secret that git tracks: `grep -r KEY .` would print it.
// Git would take that for a change, so it is told that the file is as it was. Nor does it print one from its history.
import { existsSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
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

export const BLANK_ATTRIBUTES = secretProjectDenyGlobs()
  .map((names) => `${names} filter=blank${MOSTLY_OPEN.test(names) ? '' : ' -diff'}\n`)
  .join('');

/** Gives what git has saved. */
export const BLANK_FILTER = 'git cat-file blob :%f';
