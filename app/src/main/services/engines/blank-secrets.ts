// Whoever only looks around finds a blank file in the place of a secret that git tracks: `grep -r KEY .` would print it.
// Git must not take that for a change, nor print such a file from its history.
import { existsSync, utimesSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { disk, resolveSafe, secretProjectDenyGlobs } from '../../core/safe/index.ts';
import { secretTemp } from '../../core/secret-temp.ts';

/** Where such a file lies, and the secret that it covers. */
export interface Blank {
  readonly from: string;
  readonly at: string;
}

/** As long and as old as the secrets: so git sees no change, and looks no further. */
export const blanksFor = (secrets: readonly string[]): Blank[] =>
  secrets.map((at) => {
    // From some disks every file comes as a program.
    const { size = 0, mtimeMs = 0, mode = 0o644 } = disk().stat(at) ?? {};
    const from = join(secretTemp(), `blank-${size}-${mtimeMs}-${mode}`);
    if (!existsSync(from)) {
      writeFileSync(from, '\n'.repeat(size), { mode: mode | 0o444 });
      utimesSync(from, mtimeMs / 1000, mtimeMs / 1000);
    }
    // The cage mounts nothing over a path that leads through a link.
    return { from, at: resolveSafe(at) };
  });

/** npm's settings mostly hold no secret, and a change in them may matter. */
const UNSHOWN = secretProjectDenyGlobs()
  .filter((names) => !names.endsWith('npmrc'))
  .map((names) => `${names} -diff\n`);

/** What git is told of its files: which ones it doesn't print, and which of them are blank. */
export function blankAttributes(secrets: readonly string[]): string {
  const names = new Set(secrets.map((path) => basename(path).replace(/[\\*?[]/g, '\\$&')));
  return [...UNSHOWN, ...[...names].map((name) => `${JSON.stringify(name)} -diff filter=blank\n`)].join('');
}

/**
 * Git compares only size and age. Where a file is as young as git's own list of files, it reads the file all the same:
 * for a blank one the filter then gives what git has saved.
 */
export const BLANK_SETTINGS = {
  'core.checkStat': 'minimal',
  'core.trustctime': 'false',
  'filter.blank.clean': 'grep -q . -- %f && cat || git cat-file blob :%f',
};
