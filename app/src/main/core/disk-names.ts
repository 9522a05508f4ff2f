// A Mac writes "й" and "ё" as two signs each, a model as one. Elsewhere those are two names, and only one is on disk.
import { isAbsolute, sep } from 'node:path';
import { isWordList } from '../../control-core/commands/command-input.ts';
import { scanLooseSegments } from '../../control-core/commands/line-scanner.ts';
import {
  inlineShellScript,
  type ProgramCall,
  programCallsOf,
} from '../../control-core/commands/program-walk.ts';
import { namesIn } from './look-up.ts';
import { disk } from './safe/disk.ts';
import { baseName, toAbsolute } from './safe/real-path.ts';

const PRINTERS = ['echo', 'printf'];
/** The first word behind one of these is the text that it looks for. */
const SEARCHERS = ['grep', 'egrep', 'fgrep', 'rg', 'ag', 'sed', 'awk', 'gawk', 'jq'];
const MOST_PLACES = 8;
const NAME_SIGN = String.raw`[\p{L}\p{M}\p{N}_./\-]`;

type Input = Readonly<Record<string, unknown>>;
const PATH_FIELDS = ['path', 'to', 'dir', 'file_path', 'cwd'];

const hasTwoForms = (text: string) => text.normalize('NFC') !== text.normalize('NFD');

/** An absolute path by the names on disk: a missing one gives way to its only namesake in the other form. */
export function asOnDisk(path: string): string {
  if (!hasTwoForms(path)) return path;
  const [root = '', ...names] = path.split(sep);
  return names.reduce((folder, name) => folder + sep + nameIn(folder + sep, name), root);
}

function nameIn(folder: string, name: string): string {
  if (!hasTwoForms(name) || isThere(folder + name)) return name;
  const namesakes = namesIn(folder).filter((other) => other.normalize() === name.normalize());
  return (namesakes.length === 1 && namesakes[0]) || name;
}

function isThere(path: string): boolean {
  try {
    return disk().lstat(path) !== undefined;
  } catch {
    return false;
  }
}

/** A shell line with the files that it names as they are on disk. The texts that it prints or looks for stay. */
export function lineOnDisk(line: string, cwd: string): string {
  if (!hasTwoForms(line)) return line;
  // What follows is a text that the shell hands on.
  const [command = ''] = line.split('<<', 1);
  const calls = programCallsOf(command) ?? [];
  const places = placesOf(calls, cwd);
  const words = [
    ...calls.flatMap(({ program, rest }) => fileWords(program, rest)),
    ...(scanLooseSegments(command) ?? []).flatMap(({ redirects }) => redirects.map(({ target }) => target)),
  ];
  const renamed = [...new Set(words)].reduce(
    (text, word) => rename(text, word, wordOnDisk(word, places)),
    command,
  );
  return renamed + line.slice(command.length);
}

/** The input of a tool call by the names on disk, before anything judges it. `cwd` is where the agent's own shell stands. */
export function inputOnDisk(input: Input, cwd?: string): Input {
  if (!hasTwoForms(JSON.stringify(input))) return input;
  const { command, executable, argv } = input;
  const named = PATH_FIELDS.flatMap((field) => {
    const path = input[field];
    return typeof path === 'string' && isAbsolute(path) ? [[field, asOnDisk(path)]] : [];
  });
  const found: Input = { ...input, ...Object.fromEntries(named) };
  if (cwd && typeof command === 'string') return { ...found, command: lineOnDisk(command, cwd) };
  return typeof executable === 'string' && isWordList(argv) && typeof found.cwd === 'string'
    ? { ...found, argv: argumentsOnDisk(baseName(executable), argv, found.cwd) }
    : found;
}

function argumentsOnDisk(program: string, argv: readonly string[], cwd: string): string[] {
  if (typeof inlineShellScript(program, argv) === 'string') return argv.map((word) => lineOnDisk(word, cwd));
  const files = fileWords(program, argv);
  return argv.map((word) => (files.includes(word) ? wordOnDisk(word, [cwd]) : word));
}

function fileWords(program: string, rest: readonly string[]): string[] {
  if (PRINTERS.includes(program)) return [];
  const words = rest.filter((word) => !word.startsWith('-') || word.includes('='));
  return SEARCHERS.includes(program) ? words.slice(1) : words;
}

/** The folders in which the line's names may lie: after `cd docs` it goes on in there. */
function placesOf(calls: readonly ProgramCall[], cwd: string): string[] {
  const places = [cwd];
  for (const { program, rest } of calls)
    if (program === 'cd' && places.length < MOST_PLACES)
      places.push(asOnDisk(toAbsolute(rest[0], places.at(-1))));
  return places;
}

function wordOnDisk(word: string, places: readonly string[]): string {
  if (!hasTwoForms(word)) return word;
  // As in `--file=name` and `HEAD:name`.
  const at = Math.max(word.lastIndexOf('='), word.lastIndexOf(':')) + 1;
  const name = word.slice(at);
  for (const place of places) {
    const asked = toAbsolute(name, place);
    const found = asOnDisk(asked);
    if (found !== asked) return word.slice(0, at) + found.slice(asked.length - name.length);
  }
  return word;
}

function rename(line: string, from: string, to: string): string {
  if (from === to) return line;
  const escaped = (name: string) => name.replace(/[^\p{L}\p{M}\p{N}_./-]/gu, '\\$&');
  const forms = [
    [from, to],
    [escaped(from), escaped(to)],
  ] as const;
  return forms.reduce((text, [before, after]) => {
    const exact = before.replace(/[\\^$.*+?()[\]{}|/]/g, '\\$&');
    return text.replace(new RegExp(`(?<!${NAME_SIGN})${exact}(?!${NAME_SIGN})`, 'gu'), () => after);
  }, line);
}
