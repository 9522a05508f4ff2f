import { isAbsolute } from 'node:path';
import { programName } from '../../../control-core/commands/step-effect-report.ts';
import { CMD_VERBS, cmdParse } from '../../../shared/cmd-parse.ts';
import { isThere, resolveSafe, toAbsolute } from '../../core/safe/index.ts';
import { gitMessages } from './git-messages.ts';
import { linePlaces, withFolders } from './line-places.ts';
import { searchPatternWords } from './search-patterns.ts';

/** A command as a text, or as the list of words in which the Codex engine hands it over. */
export type RawCommand = string | readonly string[];

const WORD = '/[^\\s"\'`<>|;&)]+';
const ABSOLUTE_WORD = new RegExp(`(?<![^\\s"'\`=(<>])${WORD}`, 'gu');
const QUOTED_PATH = /"(\/[^"$`\\]*)"|'(\/[^']*)'/gu;
const PROGRAM_POSITION = new RegExp(`(?:^|[;&|(\\n])[^\\S\\n]*["']?(${WORD})`, 'gu');
const SHELL_LINE = /[\s;&|(]/;
/** A comment marker or a regular expression inside a script. */
const CODE_WORD = /^\/+$|\\/;
// The system owns these places and no agent can write there: such a path is a program, never a target.
const OS_OWNED_DIRS = ['/bin/', '/sbin/', '/usr/bin/', '/usr/sbin/', '/usr/libexec/', '/System/', '/dev/'];

/** The absolute paths a command names, also those it may not touch. */
export function commandTargets(raw: RawCommand, cwd?: string): string[] {
  const isList = typeof raw !== 'string';
  const tokens = (isList ? [...raw] : [raw]).map((token) => String(token ?? ''));
  const programs = programsOf(tokens, isList);
  const parsed = (cmdParse(raw).links ?? [])
    .flatMap((link) => link.paths)
    .filter((path) => !/^[~$]/.test(path))
    .map((path) => absArg(path, cwd));
  // A drawn word is one path, spaces and all; only an interpreter gets whole lines in a word.
  const wholeWords = isList && CMD_VERBS.get(programName(tokens[0] ?? '')) !== 'script';
  const named = tokens.flatMap((token) => (wholeWords && isAbsolute(token) ? [token] : pathsIn(token)));
  // Each stands for one word alone: `grep /a /a` searches in the second.
  const patterns = searchPatternWords(tokens.join(' '));
  const written = without(named, [...tokens.flatMap(gitMessages).flatMap(pathsIn), ...patterns]);
  const targets = [...parsed, ...written].filter(
    (path) =>
      isAbsolute(path) &&
      !CODE_WORD.test(path) &&
      !programs.has(path) &&
      !OS_OWNED_DIRS.some((folder) => path.startsWith(folder)),
  );
  return [...new Set(targets)];
}

/** The targets that can be a place on this machine: the route "/api/users" in a script is none. */
export function commandPlaces(given: string, cwd?: string): string[] {
  const line = cwd ? withFolders(given, cwd) : given;
  const named = commandTargets(line, cwd).filter((path) => isThere(`/${path.split('/')[1]}`));
  const known = new Set(named.map(resolveSafe));
  return [...named, ...(cwd ? linePlaces(line, cwd) : []).filter((place) => !known.has(place))];
}

/** The target to show for a command: the first outside the belt, else the first. */
export function commandTarget(raw: RawCommand, inBelt?: (path: string) => boolean): string | null {
  const targets = commandTargets(raw);
  return targets.find((path) => inBelt?.(path) === false) ?? targets[0] ?? null;
}

/** Never guesses the workspace's own folder for a relative word. */
export function absArg(word: string, cwd: string | undefined): string {
  if (word === '' || isAbsolute(word)) return word;
  return cwd !== undefined && isAbsolute(cwd) ? toAbsolute(word, cwd) : '';
}

function programsOf(tokens: string[], isList: boolean): ReadonlySet<string> {
  // Later in a list of words an absolute word is a target, unless it stands in a shell line of its own.
  const lines = isList ? tokens.filter((token) => SHELL_LINE.test(token)) : tokens;
  const placed = lines.flatMap((line) => [...line.matchAll(PROGRAM_POSITION)].map((match) => match[1] ?? ''));
  return new Set([...(isList ? tokens.slice(0, 1) : []), ...placed]);
}

/** Each of `gone` takes one away: a path that is also named elsewhere stays. */
function without(paths: readonly string[], gone: readonly string[]): string[] {
  const left = new Map<string, number>();
  for (const path of gone) left.set(path, (left.get(path) ?? 0) + 1);
  return paths.filter((path) => {
    const count = left.get(path) ?? 0;
    left.set(path, count - 1);
    return count <= 0;
  });
}

function pathsIn(text: string): string[] {
  const quoted = [...text.matchAll(QUOTED_PATH)].map((match) => ({
    at: match.index + 1,
    path: match[1] ?? match[2] ?? '',
  }));
  // There a word is only the piece of a quoted path before its first space.
  const covered = new Set(quoted.map(({ at }) => at));
  const words = [...text.matchAll(ABSOLUTE_WORD)].filter(({ index }) => !covered.has(index));
  return [...quoted.map(({ path }) => path), ...words.map(([word]) => word)];
}
