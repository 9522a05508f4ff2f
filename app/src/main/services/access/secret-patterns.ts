// `cat .e*` names no secret, but the shell puts one there. On the disk it can be looked up what a pattern stands for;
// inside an archive or in git's history only the pattern itself can tell.
import { homedir } from 'node:os';
import { basename, isAbsolute, join, resolve } from 'node:path';
import { isExistingFile, isFolder, namesIn } from '../../core/look-up.ts';
import { formOf } from '../../core/mask-form.ts';
import { isSecretFile, isSurelySecret, SECRET_FILE } from '../../core/safe/index.ts';
import { wordPlaces } from './word-places.ts';

const PATTERN = /[*?]|\[[^\]]+\]/;
/** How many folders are looked into on each level. */
const FOLDERS_MAX = 200;
/** A folder follows: `git -C keys`, `env --chdir keys`. */
const MOVES = /^(?:cd|pushd|-\w*C|--(?:dir|chd)\w*)$/;
const SECRET_NAMES = ['.env', ...SECRET_FILE.sshKeys, 'credentials', '.netrc', '.pgpass', '.npmrc'];

/** As the shell writes it out: the command leaves the project, though the path doesn't look absolute. */
export const fromHome = (path: string) => path.replace(/^~(?=\/|$)/, homedir());

export const wordsOf = (line: string): string[] => line.split(/[\s;&|<>()'"`=]+/).filter(Boolean);

/** The names that stand behind other signs in one word: `-f.env`, `-bif.env`, `@.env`. */
function namesInside(word: string): string[] {
  const letters = /^-(\w+)/.exec(word)?.[1] ?? '';
  const rests = letters ? [...letters].map((_, at) => word.slice(at + 2)) : [word];
  // The shell fills in no pattern there.
  return rests.map((rest) => rest.replace(/^@/, '')).filter((name) => name && !PATTERN.test(name));
}

/** The places, and the folders to which the words lead from there. */
function foldersFrom(places: readonly string[], words: readonly string[]): string[] {
  const folders = new Set(places.filter((place) => isAbsolute(place) && isFolder(place)));
  for (const [at, word] of words.entries())
    if (MOVES.test(words[at - 1] ?? ''))
      for (const folder of [...folders].slice(0, FOLDERS_MAX)) {
        const moved = resolve(folder, fromHome(word));
        if (isFolder(moved)) folders.add(moved);
      }
  return [...folders].slice(0, FOLDERS_MAX);
}

/** For the relative paths of a command: one that isn't found from its folder is judged by its name. */
export const secretTestAt =
  (folder = '/') =>
  (word: string): boolean => {
    const path = resolve(folder, fromHome(word));
    return isSecretFile(isExistingFile(path) ? path : basename(word));
  };

/** The files of secrets that a command's words stand for in any of these places: by name, by a pattern or by a link. */
export function secretsNamed(given: readonly string[], places: readonly string[]): string[] {
  const folders = foldersFrom(places, given);
  const words = [...new Set([...given, ...given.flatMap(namesInside)])];
  // A long text has many words with a star.
  const known = new Map<string, string[]>();
  function listed(folder: string): string[] {
    const names = known.get(folder) ?? namesIn(folder);
    known.set(folder, names);
    return names;
  }
  /** Where links lead: one to a secret may have any name. Of a long text few words can be names of that folder. */
  function linkedFrom(folder: string, paths: readonly string[]): string[] {
    const names = new Set(listed(folder));
    const isNear = (path: string) =>
      path.startsWith('.') || PATTERN.test(path) || names.has(path.split('/')[0] ?? '');
    // The first word would count as the program.
    return wordPlaces(['', ...paths.filter(isNear)], folder);
  }
  const fromRoot = words.filter((word) => isAbsolute(word)).map((word) => word.slice(1));
  const linked = folders.flatMap((folder) => linkedFrom(folder, words)).concat(linkedFrom('/', fromRoot));
  return [...new Set([...words, ...linked])].flatMap((word) =>
    // The name first: each look at the disk costs time, and a folder may hold thousands of files.
    pathsNamed(word, folders, listed).filter(
      (path) => isSurelySecret(path) && isExistingFile(path) && isSecretFile(path),
    ),
  );
}

function pathsNamed(
  word: string,
  folders: readonly string[],
  listed: (folder: string) => string[],
): string[] {
  const path = fromHome(word);
  let found = isAbsolute(path) ? ['/'] : [...folders];
  for (const part of path.split('/').filter(Boolean)) {
    const form = PATTERN.test(part) ? formOf(part) : undefined;
    // "*" leaves out what is hidden.
    const isMeant = (name: string) => form?.test(name) && (part.startsWith('.') || !name.startsWith('.'));
    found = found
      .slice(0, FOLDERS_MAX)
      .flatMap((folder) =>
        (form ? listed(folder).filter(isMeant) : [part]).map((name) => join(folder, name)),
      );
  }
  return found;
}

/** Whether a name in an archive is a secret's, or a pattern is made for one: `site.ke*`, `.e*`, not `docs/*` or `c*`. */
export function mayBeSecret(word: string): boolean {
  const name = basename(word);
  if (!PATTERN.test(name) || isSurelySecret(name)) return isSurelySecret(name);
  if (!/[\w.]{2}/.test(name)) return false;
  const ending = /\.([^.]*\w[^.]*)$/.exec(name)?.[1];
  const isMeant = (form: string, names: readonly string[]) => names.some((each) => formOf(form).test(each));
  return isMeant(name, SECRET_NAMES) || (ending !== undefined && isMeant(ending, SECRET_FILE.exts));
}
