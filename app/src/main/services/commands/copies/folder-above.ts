import { homedir } from 'node:os';
import { dirname, join, relative, resolve, sep } from 'node:path';
import { namesIn } from '../../../core/look-up.ts';
import { isThere, isWithin, resolveSafe } from '../../../core/safe/index.ts';
import { realRoots } from '../../files/index.ts';

/** The repository of which the project is only a folder, such as one package of many. */
function repositoryAbove(root: string): string | undefined {
  const home = resolveSafe(homedir());
  for (let folder = root; folder !== dirname(folder) && folder !== home; folder = dirname(folder))
    if (isThere(join(folder, '.git'))) return folder === root ? undefined : folder;
  return undefined;
}

/** What a command lacks that would run in the person's own terminal. */
export function wordOfFolderAbove(root: string): string | undefined {
  const above = repositoryAbove(root);
  return above
    ? `This project is only a folder of the repository ${above}. A command sees nothing outside the project: not the packages installed there, not its other packages, not its git history. They are not missing, so do not suggest to install them. Ask the user to add ${above} as the project, and to go on in a chat there.`
    : undefined;
}

const wordsIn = (said: string) => new Set(said.split(/[\s'"`:;,()=]+/));

/** The person's other open projects that a command named or missed. Its agent reads them with tools of its own. */
export function otherProjectsIn(said: string, root: string): string[] {
  const paths = [...wordsIn(said)]
    .filter((word) => /^(?:\.\.)?\//.test(word))
    .map((word) => resolve(root, word));
  return realRoots().filter(
    (other) =>
      !isWithin(other, root) && !isWithin(root, other) && paths.some((path) => isWithin(path, other)),
  );
}

/** Where people keep files, besides their home. */
const DISKS = ['/media', '/mnt', '/run/media', '/Volumes'];
const MISSES_FILE = /no such file or directory/i;
/** In quotes with its spaces. */
const FULL_PATH = /(?<=(['"`]))\/.+?(?=\1)|\/[^\s'"`\\:;,()]+/g;

/** The person's files outside the project, which a command that asked for them called missing, whether or not they are. */
export function personFilesIn(said: string, root: string, shown: readonly string[]): string[] {
  if (!MISSES_FILE.test(said)) return [];
  const seen = [root, ...shown, ...realRoots()];
  const places = [homedir(), ...DISKS];
  const named = new Set(said.replaceAll(root, '').match(FULL_PATH));
  const isPersons = (path: string) =>
    !path.includes('/.') &&
    places.some((place) => path !== place && isWithin(path, place)) &&
    !seen.some((place) => isWithin(path, place));
  const found = [...named].filter(isPersons);
  // Without quotes only the beginning of a name with spaces was found.
  return found.filter((path) => !found.some((other) => other !== path && other.startsWith(path)));
}

/** Links of the project that a command named, and behind which it finds nothing: data often lies on another disk. */
export function linkedAwayIn(said: string, root: string, cwd: string, shown: readonly string[]): string[] {
  const atTop = new Set(namesIn(root));
  const found = new Set<string>();
  for (const word of wordsIn(said)) {
    const parts = relative(root, resolve(cwd, word)).split(sep);
    if (!atTop.has(parts[0] ?? '')) continue;
    const ways = parts.map((_, index) => join(root, ...parts.slice(0, index + 1)));
    const link = ways.find((path) => !isWithin(resolveSafe(path), root));
    if (link && isThere(link) && !shown.some((place) => isWithin(resolveSafe(link), place)))
      found.add(relative(root, link));
  }
  return [...found];
}

/** In the folder of Python's libraries, whatever its name. */
export const PYTHON_LIBRARIES = 'pyvenv.cfg';

/** Another Python misses a package, or there is none of that name: many systems know only `python3`. */
const MISSES_PYTHON = /No module named|\bpython[\d.]*: (?:command )?not found/;

/** The project's own Python, when the command had none that would do. A list of the project's files may not show it. */
export function ownPythonFor(said: string, root: string): string[] {
  if (!MISSES_PYTHON.test(said)) return [];
  return namesIn(root)
    .filter((name) => isThere(join(root, name, PYTHON_LIBRARIES)))
    .map((name) => `${name}/bin/python`)
    .filter((python) => !said.includes(python));
}
