// The signs of a shell line that only the guard of the protected asks for. Names and paths enter no record.
import lists from '../../../data/control/step-effect-words.json' with { type: 'json' };
import { carriesMark, tableOf } from './flags.ts';
import { installedWords, subcommandOf } from './installers.ts';
import {
  ASSIGNMENT,
  type LinePart,
  programName,
  scanLooseSegments,
  scanSubCommands,
} from './line-scanner.ts';
import { type ProgramCall, programCallsOf } from './program-walk.ts';
import { subCommandReads } from './proven-readers.ts';

export interface InstallRequest {
  /** FETCH runs a package that may have to be downloaded; MANIFEST installs into the project's manifest. */
  readonly kind: 'FETCH' | 'MANIFEST' | 'OTHER';
  readonly names: readonly string[];
}

export interface G07StepSigns {
  readonly destroyingSubcommands: number;
  /** Null when the line can't be cut at all. */
  readonly installRequests: readonly InstallRequest[] | null;
  /** Proves no read; it only says that the agent can put the same thing plainly. */
  readonly readersBehindSyntax: boolean;
  readonly shellWriteSigns: number;
  readonly truncatedTargets: readonly string[];
}

/** For a step that is no shell line: a tool's input is data. */
export const NO_STEP_SIGNS: G07StepSigns = Object.freeze({
  destroyingSubcommands: 0,
  installRequests: Object.freeze([]),
  readersBehindSyntax: false,
  shellWriteSigns: 0,
  truncatedTargets: Object.freeze([]),
});

const DESTRUCTIVE_SUBCOMMANDS = tableOf<Record<string, string[]>>(lists.destructiveSubcommands);
const FILE_WRITERS = tableOf<string[]>(lists.fileWriters);
const PACKAGE_FETCHERS = tableOf(lists.packageFetchers);
const CLUSTER_VALUE_LETTERS = tableOf(lists.clusterValueLetters);

const NOT_READING_SYNTAX = /\$\(|`|<|>\(/;
const DISCARDING = /^(?:&\d+|&-|\/dev\/null)$/;

export function readG07StepSigns(text: string): G07StepSigns {
  const calls = programCallsOf(text);
  const parts = scanLooseSegments(text) ?? [];
  const files = parts
    .flatMap((part) => part.redirects)
    .filter(({ target }) => target && !DISCARDING.test(target));
  return Object.freeze({
    destroyingSubcommands: calls?.filter(destroys).length ?? 0,
    installRequests: calls && Object.freeze(calls.flatMap((call) => installRequest(call) ?? [])),
    readersBehindSyntax:
      !NOT_READING_SYNTAX.test(text) && readersOnly(parts) && scanSubCommands(text) === null,
    shellWriteSigns:
      files.length + parts.filter(({ words }) => writesInPlace(withoutAssignments(words))).length,
    // `>&name` writes the file "name".
    truncatedTargets: Object.freeze(
      files.filter(({ truncates }) => truncates).map(({ target }) => target.replace(/^&/, '')),
    ),
  });
}

function withoutAssignments(words: readonly string[]): string[] {
  const start = words.findIndex((word) => !ASSIGNMENT.test(word));
  return start < 0 ? [] : words.slice(start);
}

const anyCarries = (program: string, words: readonly string[], marks: readonly string[]) =>
  words.some((word) => marks.some((mark) => carriesMark(word, mark, CLUSTER_VALUE_LETTERS.get(program))));

function destroys({ program, rest }: ProgramCall): boolean {
  const table = DESTRUCTIVE_SUBCOMMANDS.get(program);
  if (!table) return false;
  const [word = '', ...later] = subcommandOf(rest);
  const marks = Object.hasOwn(table, word) ? table[word] : undefined;
  return marks !== undefined && (marks.length === 0 || anyCarries(program, later, marks));
}

function installRequest({ program, rest }: ProgramCall): InstallRequest | null {
  const fetchWords = PACKAGE_FETCHERS.get(program) ?? [];
  if (fetchWords.includes('')) return fetchRequest(rest);
  if (fetchWords.includes(rest[0] ?? '')) return fetchRequest(rest.slice(1));
  const installed = installedWords(program, rest);
  if (!installed) return null;
  const intoManifest =
    lists.packageManifestManagers.includes(program) &&
    !rest.some((word) => lists.globalInstallFlags.includes(word));
  return requestOf(
    intoManifest ? 'MANIFEST' : 'OTHER',
    installed.filter((word) => !word.startsWith('-')),
  );
}

/** A fetcher that is told which packages to fetch fetches exactly those, whatever it then runs. */
function fetchRequest(words: readonly string[]): InstallRequest | null {
  const packages: string[] = [];
  for (let at = 0; at < words.length; at++) {
    const word = words[at] ?? '';
    if (word.startsWith('--package=')) packages.push(word.slice('--package='.length));
    else if (word === '-p' || word === '--package') packages.push(...words.slice(++at, at + 1));
    else if (!word.startsWith('-')) return requestOf('FETCH', packages.length > 0 ? packages : [word]);
  }
  return packages.length > 0 ? requestOf('FETCH', packages) : null;
}

const requestOf = (kind: InstallRequest['kind'], packages: string[]): InstallRequest =>
  Object.freeze({ kind, names: Object.freeze(packages.map(packageName)) });

function packageName(word: string): string {
  const version = word.indexOf('@', 1);
  return version < 0 ? word : word.slice(0, version);
}

/** `sed -i`, `tee notes.md` */
export function writesInPlace([first = '', ...rest]: readonly string[]): boolean {
  const program = programName(first);
  const marks = FILE_WRITERS.get(program);
  if (!marks) return false;
  if (marks.length > 0) return anyCarries(program, rest, marks);
  return rest.some((word) => !word.startsWith('-') && !DISCARDING.test(word));
}

// `if`, `while` and their like are no readers, so a line with one of them answers false.
function readersOnly(parts: readonly LinePart[]): boolean {
  let readers = 0;
  for (const part of parts) {
    if (part.redirects.length > 0) return false;
    const written = withoutAssignments(part.words);
    const words = written[0] === 'do' ? written.slice(1) : written;
    const [first] = words;
    const loopWords = (first === 'for' && words[2] === 'in') || (first === 'done' && words.length === 1);
    if (first === undefined || loopWords) continue;
    if (first.includes('$') || !subCommandReads(words)) return false;
    readers++;
  }
  return readers > 0;
}
