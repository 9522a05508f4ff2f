// The files of secrets that an engine's cage closes inside the projects. The door sees only the names that a line
// spells out: `grep -r TOKEN .` names none.
import { basename, dirname, join, relative } from 'node:path';
import { orElse } from '../../core/attempt.ts';
import { dropOldest } from '../../core/drop-oldest.ts';
import { buildEnv, disk, holdsSecret, isSurelySecret } from '../../core/safe/index.ts';
import { closedNames, enabledRoots, isRepository, repositoryOf } from '../files/index.ts';

/** Each closed file costs the cage a mount. */
const FILES_MAX = 1000;
const GIT_TIMEOUT_MS = 2000;

const LIST_TRACKED = ['-c', 'core.fsmonitor=false', '--literal-pathspecs', 'ls-files', '-z', '--'];

const ANSWERS_MAX = 100;
/** By the repository's folder and the names that were asked about. */
const answers = new Map<string, { readonly state: string; readonly untracked: readonly string[] }>();

/** Changes with every file that git begins or ceases to track; nothing where that can't be told. */
function indexState(repository: string): string {
  const index = orElse(() => disk().stat(join(repository, 'index')), undefined);
  return index ? `${index.ino}:${index.size}:${index.ctimeMs}` : '';
}

/** Git would show a tracked file all the same, and would take a closed one for a change. */
export function untracked(root: string, names: readonly string[]): readonly string[] {
  const inner = closedNames(root).filter(isRepository).map(dirname);
  // The innermost first: each repository knows only its own files.
  inner.sort((one, other) => other.length - one.length);
  const owners = names.map((name) => inner.find((folder) => name.startsWith(`${folder}/`)) ?? '');
  return [...new Set(owners)].flatMap((folder) => {
    const own = names.filter((_name, at) => owners[at] === folder);
    const inside = own.map((name) => relative(folder, name));
    return untrackedIn(join(root, folder), inside).map((name) => join(folder, name));
  });
}

function untrackedIn(folder: string, names: readonly string[]): readonly string[] {
  const repository = repositoryOf(folder);
  if (!repository) return names;
  const state = indexState(repository);
  const asked = [folder, ...names].join('\0');
  const known = answers.get(asked);
  if (state && known?.state === state) return known.untracked;
  const output = orElse(
    () =>
      disk().git(folder, [...LIST_TRACKED, ...names], {
        env: { ...buildEnv(), GIT_NO_LAZY_FETCH: '1' },
        encoding: 'utf8',
        timeout: GIT_TIMEOUT_MS,
      }),
    '',
  );
  const tracked = new Set(output.split('\0'));
  const left = names.filter((name) => !tracked.has(name));
  answers.set(asked, { state, untracked: left });
  dropOldest(answers, ANSWERS_MAX);
  return left;
}

/** Which of these names a cage closes. */
export const keptSecret = (root: string, names: readonly string[]): string[] =>
  untracked(root, names).filter((name) => holdsSecret(join(root, name)));

const secretNames = (root: string): string[] =>
  closedNames(root)
    .filter((name) => !isRepository(name) && isSurelySecret(name))
    .slice(0, FILES_MAX);

export const projectSecrets = (roots: readonly string[]): string[] =>
  roots.flatMap((root) => keptSecret(root, secretNames(root)).map((name) => join(root, name)));

/** Each costs every search a mount, and tests may have hundreds of keys. */
const TRACKED_MAX = 200;
const isKey = (name: string) => !basename(name).startsWith('.env');

/** Those that git tracks. A program of the project may need them, but nobody who only looks around. */
export function trackedSecrets(roots: readonly string[]): string[] {
  return roots.flatMap((root) => {
    const names = secretNames(root);
    const closed = new Set(untracked(root, names));
    return names
      .filter((name) => !closed.has(name))
      .sort((one, other) => Number(isKey(one)) - Number(isKey(other)))
      .slice(0, TRACKED_MAX)
      .map((name) => join(root, name))
      .filter((path) => disk().lstat(path)?.isFile() && holdsSecret(path));
  });
}

/** An agent's own shell only looks around. */
export const closedToShells = (roots: readonly string[]): string[] => [
  ...projectSecrets(roots),
  ...trackedSecrets(roots),
];

/** The names of those that a command spells out: no yes of the person opens them. */
export function secretsIn(command: string, closed = projectSecrets): string {
  const words = new Set(command.split(/[\s'"`;|&<>()=]+/).map((word) => basename(word)));
  if (![...words].some(isSurelySecret)) return '';
  const names = new Set(closed(enabledRoots()).map((path) => basename(path)));
  return [...names].filter((name) => words.has(name)).join(', ');
}
