// What a command asked for and could not see. Without a word the agent would take it for missing.
import { homedir } from 'node:os';
import { basename, dirname, join, relative, resolve, sep } from 'node:path';
import { withoutQuoted } from '../../../../control-core/commands/shell-quoting.ts';
import { textOf } from '../../../../shared/values.ts';
import { orElse } from '../../../core/attempt.ts';
import { namesIn } from '../../../core/look-up.ts';
import { disk, isThere, isWithin, resolveSafe } from '../../../core/safe/index.ts';
import { linePlaces } from '../../access/line-places.ts';
import { isKeptCopy } from '../../edits/provider-edits.ts';
import { isCode } from '../../evidence/project/project-snapshot-facts.ts';
import { isData, realRoots } from '../../files/index.ts';
import { isPersonsPlace } from '../../task-policy/outside-writes.ts';
import { commandLine } from '../command-network.ts';
import { type CommandRequest, type CommandRunResult, SYSTEM_READ_ROOTS } from '../sandbox/job-types.ts';
import { personPrograms } from '../sandbox/person-programs.ts';

/** In quotes with its spaces. The rest of `word/media/1.jpg` is none, and neither is a comment: `// Monday`. */
const FULL_PATH = /(?<=(['"`]))\/(?!\/).+?(?=\1)|(?<![\p{L}\p{N}_.}~*/-])\/(?!\/)[^\s'"`\\:;,()]+/gu;

/** Also in what a program says of a file that it has missed. */
const CLIMBS = /(?<=(['"`]))(?:\.\.\/)+.+?(?=\1)|(?<=['"\s])(?:\.\.\/)+[^\s'"`;:|&<>()]+/g;

const wordsIn = (said: string) => new Set(said.split(/[\s'"`:;,()=]+/));

/** The person's other open projects that a command named or missed. Its agent reads them with tools of its own. */
function otherProjectsIn(said: string, cwd: string, above: readonly string[], { root, linked }: Sight) {
  const named = [...wordsIn(said), ...[FULL_PATH, CLIMBS].flatMap((form) => said.match(form) ?? [])];
  const paths = [...named.filter((word) => /^(?:\.\.)?\//.test(word)), ...above]
    .map((word) => resolveSafe(resolve(cwd, word)))
    .filter((path) => !linked.some((seen) => isWithin(path, seen)));
  return realRoots().filter(
    (other) =>
      !isWithin(other, root) && !isWithin(root, other) && paths.some((path) => isWithin(path, other)),
  );
}

const MISSES_FILE = /no such file or directory/i;
const SYSTEM =
  /^\/(?:Applications|Library|System|bin|boot|dev|etc|lib\w*|nix|private|proc|root|run|sbin|snap|sys|tmp|usr|var)(?:\/|$)/;

/** Another disk or a share, such as /srv/reports. What is to be written there isn't there yet. */
const isOnOtherDisk = (path: string): boolean =>
  !SYSTEM.test(path) &&
  !path.includes('/.') &&
  (isThere(path) || (dirname(path) !== '/' && isThere(dirname(path))));

/** The person's files outside the project, which a command that asked for them called missing, whether or not they are. */
function personFilesIn(said: string, root: string, shown: readonly string[]): string[] {
  if (!MISSES_FILE.test(said)) return [];
  const seen = [root, ...shown, ...realRoots(), ...personPrograms().readable];
  // Without quotes only the beginning of a name with spaces is found, also of the project's own.
  const found = [...new Set(said.match(FULL_PATH))].filter(
    (path) =>
      (isPersonsPlace(path) || isOnOtherDisk(path)) &&
      !seen.some((place) => place.startsWith(path) || isWithin(resolveSafe(path), place)),
  );
  return found.filter((path) => !found.some((other) => other !== path && other.startsWith(path)));
}

/** `~/Downloads`, or a first name behind the home folder, as programs write it. */
const IN_HOME =
  /~\/([^\s'"`*?{}()[\]$,;:|&<>]+)|(?:expanduser\(["']~["']\)|Path\.home\(\)|homedir\(\)|Dir\.home|\bHOME["'\]})]*)[\s,/+"']*([\p{L}\p{N}][\p{L}\p{N} _-]*)/gu;

/**
 * Places of the person that a command's own code looks into. It finds an empty home there, and "nothing new" may be all
 * that it prints.
 */
function homePlacesIn(code: string, root: string, { shown, toldClosed }: Sight): string[] {
  const seen = [root, ...shown, ...realRoots()];
  const places = [...code.matchAll(IN_HOME)].map(([, path = '', name = path]) =>
    join(resolveSafe(homedir()), name.trim().replace(/\/+$/, '')),
  );
  return [...new Set(places)].filter(
    (path) =>
      isPersonsPlace(path) &&
      !toldClosed.has(path) &&
      !seen.some((place) => isWithin(place, path) || isWithin(path, place)) &&
      isThere(path),
  );
}

const HOME_ITSELF = /(?<![^\s"'])(?:\$HOME|\$\{HOME\})\/?(?![^\s"';&|)])|(["'])~\/?\1/;
/** Within a longer quotation it is none: `awk '$2 ~ /Castle/'`. */
const TILDE = /(?<!\S)~\/?(?![^\s;&|)])/;
const goesHome = (line: string) => HOME_ITSELF.test(line) || TILDE.test(withoutQuoted(line));
/**
 * What a command looked for above the project, as by `cat ../notes.txt`, `ls ..` or `ls ~`: it finds only the project there,
 * and an agent would say that there is nothing else.
 */
function placesAboveIn(
  line: string,
  printed: string,
  cwd: string,
  named: readonly string[],
  { root, shown, toldClosed }: Sight,
) {
  const home = resolveSafe(homedir());
  const seen = [root, ...shown, ...realRoots()];
  const places = [
    ...named,
    ...(goesHome(line) ? [home] : []),
    ...(MISSES_FILE.test(printed) ? (printed.match(CLIMBS) ?? []).map((name) => resolve(cwd, name)) : []),
  ];
  return [...new Set(places)].filter(
    (path) =>
      path !== '/' &&
      (path === home || isPersonsPlace(path) || isOnOtherDisk(path)) &&
      !toldClosed.has(path) &&
      !seen.some((place) => isWithin(path, place)) &&
      isThere(path),
  );
}

/** Links of the project that a command named, and behind which it finds nothing: data often lies on another disk. */
function linkedAwayIn(said: string, root: string, cwd: string, shown: readonly string[]): string[] {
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

/** `os.path.join("data", "field")` and `Path("data") / "field"` as one path. */
const withJoinedPaths = (code: string): string => code.replace(/["']\)?\s*[,/]\s*["']/g, '/');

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

/** How many files of each kind the agent is told. */
export const NAMED_MAX = 30;
/** Where programs have their settings and keys. */
const SETTINGS = /^\.env(?:\.|$)/;

interface Sight {
  readonly root: string;
  /** All folders of the person that the command saw. */
  readonly shown: readonly string[];
  /** What links, manifests and settings of the project lead to: also single files. */
  readonly linked: readonly string[];
  /** The names in the project that didn't exist for it. */
  readonly hidden: ReadonlySet<string>;
  /** The closed files of which the agent has heard. */
  readonly toldClosed: Set<string>;
  /** Whether it did more than look, and so may have wanted its settings. */
  readonly isLong: boolean;
  readonly startedMs: number;
}

/** A program that misses its settings rarely names their file, so the first one that prints something tells of them, too. */
function closedFilesIn(said: string, hasPrinted: boolean, { root, hidden, toldClosed, isLong }: Sight) {
  const words = new Set(said.split(/[^\w.-]+/));
  const mayMiss = (name: string) =>
    isLong && hasPrinted && SETTINGS.test(basename(name)) && !toldClosed.has(name);
  return [...hidden]
    .filter((name) => (words.has(basename(name)) || mayMiss(name)) && isThere(join(root, name)))
    .slice(0, NAMED_MAX);
}

/** Data and programs that a command or its scripts name and somebody has changed since it began: it may have read the old ones. */
function changedMeanwhile(said: string, root: string, cwd: string, startedMs: number): string[] {
  const named = [...wordsIn(`${said} ${withJoinedPaths(said)}`)].filter(
    (name) => isData(name) || isCode(name),
  );
  const changedAt = (path: string) => orElse(() => disk().stat(path)?.mtimeMs, 0) ?? 0;
  const places = new Set(named.flatMap((name) => [resolve(cwd, name), resolve(root, name)]));
  return [...places]
    .filter((path) => isWithin(path, root) && changedAt(path) > startedMs)
    .map((path) => relative(root, path));
}

/** What a command could not see, each kind under the name by which the agent is told. */
export function unseenFiles(
  command: CommandRequest,
  { value }: CommandRunResult,
  sight: Sight,
  /** The texts of the scripts that it ran. */
  scripts: string,
): Record<string, readonly string[]> {
  const { executable, argv, cwd } = command;
  const { root, shown, toldClosed } = sight;
  const printed = `${textOf(value?.stdout)} ${textOf(value?.stderr)}`;
  const typed = argv.map((word) => (/^(?:\.\.)?\/[^'"\n]* /.test(word) ? `'${word}'` : word));
  const said = [...typed, printed].join(' ');
  const closedFiles = closedFilesIn(said, printed !== ' ', sight);
  const missed = personFilesIn(said, root, shown);
  const line = commandLine(command);
  const named = line.includes('..') ? linePlaces(line, cwd) : [];
  const above = placesAboveIn(line, printed, cwd, named, sight);
  const personFiles =
    missed.length + above.length > 0
      ? [...new Set([...missed, ...above])]
      : homePlacesIn(`${typed.join(' ')}\n${scripts}`, root, sight);
  const seen = [...shown, ...SYSTEM_READ_ROOTS];
  // A script that finds nothing there ends as well as one for which nothing is there.
  const inScript = linkedAwayIn(withJoinedPaths(scripts), root, cwd, seen).filter(
    (name) => !toldClosed.has(name),
  );
  for (const name of [...closedFiles, ...personFiles, ...inScript]) toldClosed.add(name);
  return {
    closedFiles,
    otherProjects: otherProjectsIn(said, cwd, named, sight),
    linkedAway: [...new Set([...linkedAwayIn(said, root, cwd, seen), ...inScript])],
    personFiles: personFiles.slice(0, NAMED_MAX),
    keptCopies: [...new Set(typed.join(' ').match(FULL_PATH))].filter(
      (path) => isKeptCopy(path) && !seen.some((place) => place.startsWith(path.replace(/[*?[$].*$/, ''))),
    ),
    ownPython: ownPythonFor(`${executable} ${said}`, root),
    changedMeanwhile: changedMeanwhile(`${typed.join(' ')}\n${scripts}`, root, cwd, sight.startedMs),
  };
}
