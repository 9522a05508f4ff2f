// What cargo or turbo builds for an agent outlives its command: else each run of the tests would begin with all that has
// changed since the person's own last build, or with every library. Until the next command it waits where none can reach it.
import { execFile } from 'node:child_process';
import { constants, copyFileSync, lstatSync, mkdirSync, mkdtempSync, renameSync, rmSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { promisify } from 'node:util';
import { messageOf } from '../../../../shared/errors.ts';
import { attempt, orElse } from '../../../core/attempt.ts';
import { warn } from '../../../core/log.ts';
import { isFolder, namesIn } from '../../../core/look-up.ts';
import { isSecretFile, isThere, redactSecrets, resolveSafe } from '../../../core/safe/index.ts';
import { removeFolder } from '../../evidence/runs/native-run-check.ts';
import { showAs } from './masks.ts';

const KEPT = 'kept-build-';
/** The tools' folders, each with the file that stands beside it. */
const STORES = new Map([
  ['target', 'Cargo.toml'],
  ['.turbo', 'turbo.json'],
]);

/** As `target/wasm32-wasip1/release/app`. */
const PROGRAM_DEPTH = 3;
/** What cargo compares with the sources at its next run. */
const NOTES = /^(?:\.fingerprint|build|deps|incremental)$/;

export function isBuildStore(root: string, name: string): boolean {
  const beside = STORES.get(basename(name));
  return beside !== undefined && isThere(join(root, dirname(name), beside));
}

const newestIn = (builds: string): string | undefined =>
  namesIn(builds)
    .filter((name) => name.startsWith(KEPT))
    .sort()
    .at(-1);

/** When it came to lie there: a program that cargo has built before, and lays there again, keeps the time of its making. */
const laidMs = (path: string): number => orElse(() => lstatSync(path).ctimeMs, 0);
const isNewer = (one: string, other: string): boolean => laidMs(one) > laidMs(other);

/** Those that cargo has made for use, by their places in its folder. */
export function programsIn(store: string): string[] {
  const places = namesIn(join(store, 'release')).map((name) => join('release', name));
  return places.filter((place) => {
    const stat = lstatSync(join(store, place));
    return stat.isFile() && (stat.mode & 0o100) > 0;
  });
}

/**
 * The programs that cargo has made for use, by their places in the project, unless those there are newer. All else is for
 * its next run.
 */
export function releasesIn(root: string, builds: string): Map<string, string> {
  const kept = join(builds, newestIn(builds) ?? KEPT);
  const found = namesIn(kept).flatMap((name) => {
    const own = decodeURIComponent(name);
    return programsIn(join(kept, name)).map(
      (program) => [join(own, program), join(kept, name, program)] as const,
    );
  });
  return new Map(found.filter(([program, made]) => isNewer(made, join(root, program))));
}

/**
 * Lays it where the command will look for it. It is moved, so two commands at the same time never share one.
 * `isLayer`: there the command sees the project's own programs, too. A copy leaves them out.
 */
export function bringBuild(root: string, builds: string, changes: string, isLayer: boolean): void {
  const newest = newestIn(builds);
  if (!newest) return;
  const kept = join(builds, newest);
  attempt('[commands] an earlier build stays unused', () => {
    for (const name of namesIn(kept)) {
      const target = decodeURIComponent(name);
      if (!isBuildStore(root, target)) continue;
      makeWay(root, changes, dirname(target));
      lay(root, join(kept, name), changes, target, isLayer);
    }
  });
  rmSync(kept, { recursive: true, force: true });
}

/** A program that the person has built since comes before the agent's. Cargo's notes stay together: it sees which are old. */
function lay(root: string, made: string, changes: string, name: string, isLayer: boolean, depth = 0): void {
  const [own, kind] = [join(root, name), lstatSync(made)];
  const isShared = depth < PROGRAM_DEPTH && !NOTES.test(basename(name)) && isFolder(own);
  if (kind.isDirectory() && isShared) {
    makeWay(root, changes, name);
    for (const inner of namesIn(made))
      lay(root, join(made, inner), changes, join(name, inner), isLayer, depth + 1);
  } else if (!kind.isFile() || !isNewer(own, made)) renameSync(made, join(changes, name));
  else if (!isLayer && resolveSafe(own) === own && !isSecretFile(own))
    copyFileSync(own, join(changes, name), constants.COPYFILE_FICLONE);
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
