// What cargo or turbo builds for an agent outlives its command: else each run of the tests would begin with all that has
// changed since the person's own last build, or with every library. Until the next command it waits where none can reach it.
import { execFile } from 'node:child_process';
import { lstatSync, mkdirSync, mkdtempSync, renameSync, rmSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { promisify } from 'node:util';
import { messageOf } from '../../../../shared/errors.ts';
import { attempt } from '../../../core/attempt.ts';
import { warn } from '../../../core/log.ts';
import { isFolder, namesIn } from '../../../core/look-up.ts';
import { isThere, redactSecrets } from '../../../core/safe/index.ts';
import { removeFolder } from '../../evidence/runs/native-run-check.ts';
import { showAs } from './masks.ts';

const KEPT = 'kept-build-';
/** The tools' folders, each with the file that stands beside it. */
const STORES = new Map([
  ['target', 'Cargo.toml'],
  ['.turbo', 'turbo.json'],
]);

export function isBuildStore(root: string, name: string): boolean {
  const beside = STORES.get(basename(name));
  return beside !== undefined && isThere(join(root, dirname(name), beside));
}

const newestIn = (builds: string): string | undefined =>
  namesIn(builds)
    .filter((name) => name.startsWith(KEPT))
    .sort()
    .at(-1);

/** The programs that cargo has made for use, by their places in the project. All else there is for its next run. */
export function releasesIn(builds: string): Map<string, string> {
  const kept = join(builds, newestIn(builds) ?? KEPT);
  const found = namesIn(kept).flatMap((name) => {
    const folder = join(kept, name, 'release');
    const programs = namesIn(folder).filter((program) => {
      const stat = lstatSync(join(folder, program));
      return stat.isFile() && (stat.mode & 0o100) > 0;
    });
    return programs.map(
      (program) => [join(decodeURIComponent(name), 'release', program), join(folder, program)] as const,
    );
  });
  return new Map(found);
}

/** Lays it where the command will look for it. It is moved, so two commands at the same time never share one. */
export function bringBuild(root: string, builds: string, changes: string): void {
  const newest = newestIn(builds);
  if (!newest) return;
  const kept = join(builds, newest);
  attempt('[commands] an earlier build stays unused', () => {
    for (const name of namesIn(kept)) {
      const target = decodeURIComponent(name);
      if (!isBuildStore(root, target)) continue;
      makeWay(root, changes, dirname(target));
      renameSync(join(kept, name), join(changes, target));
    }
  });
  rmSync(kept, { recursive: true, force: true });
}

/** A folder of the project must look in the layer as it does there. */
function makeWay(root: string, changes: string, folder: string): void {
  if (isFolder(join(changes, folder))) return;
  makeWay(root, changes, dirname(folder));
  mkdirSync(join(changes, folder));
  showAs(join(root, folder), join(changes, folder));
}

/**
 * `distrustSince`: what was compiled since then may be made of texts that go with the command's copy. Cargo compares
 * times only, and would take it for what the project has.
 */
export async function keepBuild(
  changes: string,
  builds: string,
  names: readonly string[],
  distrustSince?: number,
): Promise<void> {
  if (names.length === 0) return;
  let kept = '';
  try {
    kept = mkdtempSync(join(builds, `${KEPT}${Date.now()}-`));
    for (const name of names) renameSync(join(changes, name), join(kept, encodeURIComponent(name)));
    if (distrustSince === undefined) return;
    const records = ['(', '-name', 'dep-*', '-o', '-name', 'output', ')'];
    const written = ['-type', 'f', '-newermt', `@${distrustSince / 1000}`];
    const age = ['-exec', 'touch', '-d', '@0', '{}', '+'];
    await promisify(execFile)('find', [kept, ...written, ...records, ...age]);
  } catch (error) {
    // The next command compiles anew, and the result of this one stands.
    warn('[commands] a build is not kept:', redactSecrets(messageOf(error)));
    if (kept) await removeFolder(kept);
  }
}
