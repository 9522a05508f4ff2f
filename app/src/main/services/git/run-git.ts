// Every git command of the workspace. What only reads runs by itself in any enabled project, also a stranger's,
// so it starts no program that the repository names.
import { execFileSync } from 'node:child_process';
import { readdirSync, rmSync, statSync } from 'node:fs';
import { homedir, uptime } from 'node:os';
import { join } from 'node:path';
import { attempt, orElse } from '../../core/attempt.ts';
import { isFar } from '../../core/mounts.ts';
import { buildEnv, isThere } from '../../core/safe/index.ts';
import { lockIn } from './refusals.ts';
import { type GitRunResult, spawnGit } from './spawn-git.ts';

export type GitRunner = (
  args: readonly string[],
  cwd: string,
  extraEnv?: Readonly<Record<string, string | number>>,
) => Promise<GitRunResult>;

/** What the person asks for with a button: these keep the repository's hooks and filters. */
const WRITES = new Set(['init', 'add', 'commit', 'stash', 'revert', 'reset', 'restore', 'checkout', 'push']);
/** By itself git leaves that to the system, and a power cut soon after a save empties the version and what leads to it. */
export const ON_DISK = ['-c', 'core.fsync=added,reference', '-c', 'core.fsyncMethod=batch'];
/**
 * Git puts a file of more than half a gigabyte into a pack of its own. Begun after a small file, that pack is lost in `batch`,
 * and the save fails.
 */
const NO_OWN_PACKS = ['-c', 'core.bigFileThreshold=1024g'];
const STORES_FILES = new Set(['add', 'stash']);
/** These never look into a file of the work tree, so no filter can start. */
const NO_CONTENT = new Set([
  'rev-parse',
  'rev-list',
  'merge-base',
  'symbolic-ref',
  'remote',
  'config',
  'check-ignore',
  'ls-tree',
]);

const NO_SUBMODULES = '--ignore-submodules=dirty';
const NO_DIFF_PROGRAMS = ['--no-ext-diff', '--no-textconv'];
const READ_FLAGS: Readonly<Record<string, readonly string[]>> = {
  status: [NO_SUBMODULES],
  diff: [NO_SUBMODULES, ...NO_DIFF_PROGRAMS],
  log: [...NO_DIFF_PROGRAMS, '--no-show-signature'],
  show: [...NO_DIFF_PROGRAMS, '--no-show-signature'],
};

type Setting = readonly [key: string, value: string];

/**
 * Whether a repository of the whole home folder has saved something of this one. If not, a project doesn't belong to it: a
 * version would take along all that lies in the home, and a push would publish it.
 */
export const isSavedAtHome = async (dir: string): Promise<boolean> =>
  isThere(join(homedir(), '.git')) &&
  (await spawnGit(['rev-parse', '-q', '--verify', 'HEAD:./'], dir, buildEnv())).code === 0;

/** Callers match git's words in English. */
const gitEnv = async (dir: string): Promise<Record<string, string>> => ({
  ...{ ...buildEnv(), LC_ALL: 'C' },
  ...(!(await isSavedAtHome(dir)) && { GIT_CEILING_DIRECTORIES: homedir() }),
});

export const runGit: GitRunner = async (args, cwd, extraEnv = {}) => {
  const env = await gitEnv(cwd);
  for (const [name, value] of Object.entries(extraEnv)) env[name] = String(value);
  const place = args.findIndex((word, index) => !word.startsWith('-') && args[index - 1] !== '-c');
  const command = args[place] ?? '';
  // With an index that we made, all of them only read.
  if (WRITES.has(command) && !extraEnv.GIT_INDEX_FILE) {
    const storing = STORES_FILES.has(command) ? NO_OWN_PACKS : [];
    const write = () => spawnGit([...ON_DISK, ...storing, ...args], cwd, env, { runsOn: true });
    let done = await write();
    while (removeDeadLock(done)) {
      await removeHalfWritten(cwd);
      done = await write();
    }
    return done;
  }

  const settings: Setting[] = [['core.hooksPath', '/dev/null']];
  if (!NO_CONTENT.has(command)) {
    const listed = await spawnGit(
      ['config', '-z', '--show-scope', '--name-only', '--get-regexp', '^filter\\.'],
      cwd,
      env,
    );
    if (listed.code !== 0 && listed.code !== 1) return listed;
    settings.push(...filtersOff(listed.stdout));
  }
  const flagged = args.toSpliced(place + 1, 0, ...(READ_FLAGS[command] ?? []));
  // A partial clone would fetch what it lacks, through a program that its configuration names. A status would lock
  // the index, and the person's own `git add` would fail on that.
  const quiet = { GIT_NO_LAZY_FETCH: '1', GIT_OPTIONAL_LOCKS: '0' };
  return spawnGit(flagged, cwd, { ...env, ...asEnvironment(settings), ...quiet });
};

const computerStarted = () => Date.now() - uptime() * 1000;

/** Some programs work on versions without git, and none of them needs its lock for so long. */
const OTHERS_LOCK_MS = 2 * 60_000;

const runsAnyGit = (): boolean =>
  orElse(() => /^(?:.*\/)?git(?:-.*)?$/m.test(execFileSync('ps', ['-axo', 'comm=']).toString()), true);

/**
 * A power cut in the middle of a save leaves git's lock, which would refuse every later one, and so does a git that was
 * killed. Its owner can't run any more.
 */
export const isDeadLock = (lock: string): boolean =>
  !isFar(lock) &&
  orElse(() => {
    const { mtimeMs } = statSync(lock);
    return mtimeMs < computerStarted() || (Date.now() - mtimeMs > OTHERS_LOCK_MS && !runsAnyGit());
  }, false);

function removeDeadLock({ code, stderr }: GitRunResult): boolean {
  const lock = code === 0 ? undefined : lockIn(stderr);
  // A hook or the server of a push may name any file.
  if (!lock?.includes('/.git/') || !isDeadLock(lock)) return false;
  return orElse(() => {
    rmSync(lock);
    return true;
  }, false);
}

/** When the power fails, git leaves what it had written of the files: each further save that is cut off would add to that. */
async function removeHalfWritten(dir: string): Promise<void> {
  if (isFar(dir)) return;
  const { stdout } = await runGit(['rev-parse', '--path-format=absolute', '--git-path', 'objects'], dir);
  const objects = stdout.trimEnd();
  if (!objects) return;
  attempt('[git] half-written files', () => {
    for (const folder of [objects, join(objects, 'pack')])
      for (const name of readdirSync(folder).filter((each) => each.startsWith('tmp_'))) {
        const path = join(folder, name);
        if (statSync(path).mtimeMs < computerStarted()) rmSync(path, { recursive: true });
      }
  });
}

/** `listing` holds a scope and a key in turn. The person's own filters, set outside the repository, stay. */
function filtersOff(listing: string): Setting[] {
  const words = listing.split('\0');
  const filters = words
    .filter((_key, index) => index % 2 === 1 && !['global', 'system'].includes(words[index - 1] ?? ''))
    .map((key) => key.slice(0, key.lastIndexOf('.')));
  return [...new Set(filters)].flatMap((filter): Setting[] => [
    [`${filter}.clean`, ''],
    [`${filter}.smudge`, ''],
    [`${filter}.process`, ''],
    [`${filter}.required`, 'false'],
  ]);
}

/** Not by "-c": a filter's name may hold "=". */
const asEnvironment = (settings: readonly Setting[]): Record<string, string> =>
  Object.fromEntries([
    ['GIT_CONFIG_COUNT', String(settings.length)],
    ...settings.flatMap(([key, value], index) => [
      [`GIT_CONFIG_KEY_${index}`, key],
      [`GIT_CONFIG_VALUE_${index}`, value],
    ]),
  ]);
