// The files on disk behind a command's output: those of a mask, and those whose text stands in it.
import type { Dirent } from 'node:fs';
import { basename, join, resolve } from 'node:path';
import { formOf } from '../../../core/mask-form.ts';
import { entriesOf, fileSnapshot, firstLineOf, isUncounted, statOf } from './disk-snapshots.ts';
import { lineEndOffset } from './read-records.ts';

/** Folders that one mask may go through. */
const MASKED_MAX = 500;
/** Pieces between the stars of one name. */
const FIXED_MAX = 4;
const NEAR = { chars: 20_000, words: 200, dirs: 6, named: 200, files: 60 };
/** Folders that are looked through for the files that a command found itself. */
const BELOW_MAX = 200;
/** Prints files whose names stand nowhere in the line. */
const FINDS_NAMES = /\b(?:xargs|read)\s| -exec|\$\(|`/;
const SAME_LINES_MAX = 20;
/** Fewer lines in a row may be a hit of a search, or chance. */
const LEAST_LINES = 5;
/** A shorter file, such as one that only imports others, may stand in another by chance. */
const LEAST_CHARS = 100;
const SEARCHES = /(?<![\w./-])(?:grep|egrep|rg|ag|ack|awk|git)\s/;
const PRINTS_RANGE = /(?<![\w./-])sed\s+-n\s/;
const PRINTS = /(?<![\w./-])(?:cat|cut|fold|head|nl|tail)\s/;
const SED_PRINT = /^\d+(?:,(?:\d+|\$))?p$/;
/** As `cat -n`, `nl` and `bat` put them in front. */
const LINE_NUMBERS = /^[ \t]*\d+[ \t]*[\t|│]/gm;
/** `grep -n '' a.ts b.ts`, `awk '{print NR": "$0}' a.ts` */
const HIT_NUMBERS = /^(?:[^:\n]+:)??[ \t]*\d+:/gm;

/** `cat -A`, for whoever looks at ends of lines, tabs and letters that look alike. */
const SHOWS_SIGNS = /(?<![\w./-])cat\s+-\w*[AeEtTv]/;
const asPrinted = (signs: string): string =>
  Buffer.from(
    signs
      .replace(/\$$/gm, '')
      .replace(/\^I/g, '\t')
      .replace(/M-(\^?)([ -~])/g, (_, control, sign) =>
        String.fromCharCode(128 + (control ? sign.charCodeAt(0) ^ 64 : sign.charCodeAt(0))),
      ),
    'latin1',
  ).toString();

/** `diff old new`: "< Dear Ada", "> Dear Bo". With `-u`: "-Dear Ada", "+Dear Bo". */
const COMPARES = /(?<![\w./-])diff\s/;

const VARIABLE = /\$(?:\w+|\{\w+\})(\/)?/g;

const isPlainFile = (entry: Dirent) => entry.isFile() && !entry.name.startsWith('.');

const isMask = (word: string) => /[*?[]/.test(word);

// The files of a mask such as `src/**/[a-z]*.go`, in the order in which the shell expands it.
export function maskedFiles(base: string, mask: string): string[] {
  let found = [''];
  for (const part of mask.split('/')) {
    if (found.length > MASKED_MAX || part.split(/\*+/).length > FIXED_MAX) return [];
    const form = isMask(part) ? formOf(part) : undefined;
    // A folder may be called `[id]`.
    const fits = ({ name }: Dirent) => name === part || (!name.startsWith('.') && form?.test(name));
    const namesIn = (folder: string) =>
      form ? (entriesOf(resolve(base, folder)) ?? []).filter(fits).map(({ name }) => name) : [part];
    found =
      part === '**'
        ? withFoldersBelow(found.map((folder) => resolve(base, folder))).map((folder) => `${folder}/`)
        : found.flatMap((folder) => namesIn(folder).map((name) => `${folder}${name}/`));
  }
  return found
    .map((path) => path.slice(0, -1))
    .filter((path) => statOf(resolve(base, path))?.isFile())
    .sort((a, b) => Buffer.compare(Buffer.from(a), Buffer.from(b)));
}

/** The words of a line in which a quotation is always a whole word; none for any other form. */
function quotedWords(line: string): string[] {
  const form = /^(?:[ \t]*(?:"[^"]*"|'[^']*'|[^ \t\r\n"']+)(?=[ \t]|$))+[ \t]*$/;
  return form.test(line)
    ? (line.match(/"[^"]*"|'[^']*'|[^ \t"']+/g) ?? []).map((word) => word.replace(/^(["'])(.*)\1$/, '$2'))
    : [];
}

/** The one file of a lone `cat` or `sed -n`, whatever signs its name holds. */
export function printedPath(command: string | readonly string[]): { file: string; isPart: boolean } | null {
  const words = typeof command === 'string' ? quotedWords(command) : command;
  const [program = '', ...rest] = words.filter((word) => word !== '--');
  const isPart = basename(program) === 'sed' && rest[0] === '-n' && SED_PRINT.test(rest[1] ?? '');
  const [file, ...others] = rest.slice(isPart ? 2 : 0);
  const isPrinted = isPart || basename(program) === 'cat';
  return isPrinted && file && !file.startsWith('-') && others.length === 0 ? { file, isPart } : null;
}

/** Quoted words, bare ones, and the words inside a quotation, such as the line of `bash -c` or a script's `open('a.csv')`. */
function wordsOf(command: string): string[] {
  const words = [...command.matchAll(/'([^']*)'|"([^"]*)"|([^\s;&|()<>'"`]+)/g)].flatMap(
    ([, single, double, bare]) => {
      const quoted = single ?? double;
      return quoted === undefined ? [bare ?? ''] : [quoted, ...quoted.split(/[\s;&|()<>'"`]+/)];
    },
  );
  // What a loop puts in place of its variable is found like a mask.
  const masks = words
    .slice(0, NEAR.words)
    .flatMap(withoutBraces)
    .map((word) => word.replace(VARIABLE, (_, isFolder) => (isFolder ? '**/' : '*')))
    // A mere `$f` says nothing of the file.
    .filter((word) => word !== '*');
  return [...new Set([...words, ...masks])]
    .filter((word) => word && !word.startsWith('-'))
    .slice(0, NEAR.words);
}

/** `{a,b}.ts` as `a.ts` and `b.ts`. Each further pair of braces doubles them, so there is an end to it. */
function withoutBraces(word: string): string[] {
  const words = [word];
  for (let at = 0; at < words.length && words.length < NEAR.words; ) {
    const [whole, before = '', list = '', after = ''] =
      /^([^{]*)(?<!\$)\{([^{}]*,[^{}]*)\}(.*)$/.exec(words[at] ?? '') ?? [];
    if (whole) words.splice(at, 1, ...list.split(',', NEAR.words).map((one) => before + one + after));
    else at += 1;
  }
  return words;
}

type Resolve = (word: string) => string | null;

/** The folder of a command, and those that it names. */
function namedFolders(command: string, cwd: string, resolve: Resolve): string[] {
  const folders = [cwd, ...wordsOf(command.slice(0, NEAR.chars))].flatMap((word) => {
    const real = !word.includes('*') && resolve(word);
    return real && statOf(real)?.isDirectory() ? [real] : [];
  });
  return [...new Set(folders)].slice(0, NEAR.dirs);
}

/** These folders and those below them, the upper ones first. */
function withFoldersBelow(dirs: readonly string[]): string[] {
  const found = new Set(dirs);
  for (const dir of found) {
    if (found.size >= BELOW_MAX) break;
    for (const entry of entriesOf(dir) ?? [])
      if (entry.isDirectory() && !isUncounted(entry.name)) found.add(join(dir, entry.name));
  }
  return [...found].slice(0, BELOW_MAX);
}

/**
 * The files that a command names, also from a folder that it names, and those that lie in such a folder. `masked` are those
 * among the named that only a mask stands for.
 */
function filesNear(command: string, cwd: string, resolve: Resolve) {
  const words = wordsOf(command);
  const dirs = namedFolders(command, cwd, resolve);
  const [named, masked] = [new Set<string>(), new Set<string>()];
  for (const dir of dirs)
    for (const word of words)
      for (const name of isMask(word) ? maskedFiles(dir, word) : [word]) {
        const real = named.size < NEAR.named ? resolve(join(name.startsWith('/') ? '' : dir, name)) : null;
        if (!real || !statOf(real)?.isFile()) continue;
        if (name === word) masked.delete(real);
        else if (!named.has(real)) masked.add(real);
        named.add(real);
      }
  const beside = (FINDS_NAMES.test(command) ? withFoldersBelow(dirs) : dirs).flatMap((dir) =>
    (entriesOf(dir) ?? [])
      .filter(isPlainFile)
      .slice(0, NEAR.files)
      .map(({ name }) => join(dir, name)),
  );
  return { named, masked, beside: beside.filter((path) => !named.has(path)) };
}

const linesOf = (text: string) => text.split('\n').map((line) => line.replace(/\r$/, ''));
/** A line is the same however far it is moved in. */
const trimmedLines = (text: string) => text.split('\n').map((line) => line.trim());

/**
 * The runs of lines that the output and a file have in common, and the whole file if it is there. `leastAt` tells from how
 * many lines on a run counts that begins at this line of the output.
 */
function sharedRuns(shown: readonly string[], text: string, leastAt: (at: number) => number): string[] {
  const lines = trimmedLines(text);
  const first = lines.findIndex(Boolean);
  const last = lines.findLastIndex(Boolean);
  const places = new Map<string, number[]>();
  for (const [at, line] of lines.entries())
    if (line) places.set(line, [...(places.get(line) ?? []).slice(0, SAME_LINES_MAX), at]);

  const runs: string[] = [];
  for (let at = 0; at < shown.length; at++) {
    let [from, to] = [0, 0];
    for (const place of places.get(shown[at] ?? '') ?? []) {
      let end = place + 1;
      while (end <= last && shown[at + end - place] === lines[end]) end++;
      if (end - place > to - from) [from, to] = [place, end];
    }
    if (first >= 0 && from <= first && to > last) return [text];
    if (to > from && to - from >= leastAt(at))
      runs.push(text.slice(lineEndOffset(text, from), lineEndOffset(text, to)));
    at += Math.max(0, to - from - 1);
  }
  return runs;
}

/** What comes after a file whose last line has no end stands right behind it. Here it is a line of its own. */
export function withLineEnds(command: string, cwd: string, output: string, resolve: Resolve): string {
  let ended = output;
  for (const path of filesNear(command.slice(0, NEAR.chars), cwd, resolve).named) {
    const text = fileSnapshot(path)?.text ?? '';
    // Printed last it has its end, and what begins like it is another file's line.
    const isEnded = text.endsWith('\n') || `\n${ended}\n`.includes(`\n${text}\n`);
    const at = isEnded || !text ? -1 : `\n${ended}`.indexOf(`\n${text}`);
    if (at >= 0) ended = `${ended.slice(0, at + text.length)}\n${ended.slice(at + text.length)}`;
  }
  return ended;
}

/** `grep -n -A3` also shows what follows, by its number: `12-let total = 0;`, `src/cart.ts-12-let total = 0;` */
const FILE_AROUND_HIT = /^.*?-(?=\d+-)/;

/** The files in which a search found something, and the lines that it has shown: `src/cart.ts:12:let total = 0;` */
export function searchHits(command: string, cwd: string, output: string, resolve: Resolve) {
  if (!SEARCHES.test(command)) return { files: [], lines: new Set<string>() };
  const line = command.slice(0, NEAR.chars);
  const rows = linesOf(output);
  const names = [...new Set(rows.map((row) => row.split(':', 1)[0] ?? ''))].filter(Boolean);
  const found = namedFolders(line, cwd, resolve).flatMap((dir) =>
    names.slice(0, NEAR.files).map((name) => resolve(join(name.startsWith('/') ? '' : dir, name)) ?? ''),
  );
  const files = new Set([...filesNear(line, cwd, resolve).named, ...found]);
  // In front of a line may stand its number, the name of its file, or both.
  const lines = rows.flatMap((row) => [
    ...[row, row.replace(/^\d+:/, ''), row.replace(/^[^:]+:(?:\d+:)?/, '')],
    row.replace(FILE_AROUND_HIT, ''),
  ]);
  return { files: [...files].filter((path) => statOf(path)?.isFile()), lines: new Set(lines) };
}

/** Whether all that a line prints of a file may be hits of a search: no other part of the line prints that file. */
function isOnlySearched(command: string, path: string): boolean {
  if (!SEARCHES.test(command) || PRINTS_RANGE.test(command)) return false;
  const parts = command.split(/;|&&|\n/);
  return !parts.some((part) => PRINTS.test(part) && !SEARCHES.test(part) && part.includes(basename(path)));
}

/** A path alone on its line, as `git ls-files` prints it. */
const LISTED = /^[\w.@([][^\s'"]*\/[^\s'"]+$/;
/** The name at the end of a heading: `==> src/a.rs <==`, `--- a.rs ---`, `# a.rs:` */
const nameIn = (row = ''): string =>
  (row.split(/[\s/]+/).findLast((word) => /[\w)\]]/.test(word)) ?? '').replace(/:$/, '');

/** Where a text stands right below the name of its file. In a mere list the next name stands there. */
function placesBelow(names: ReadonlySet<string>, shown: readonly string[]): Map<string, Set<number>> {
  const places = new Map<string, Set<number>>();
  for (const [at, row] of shown.entries()) {
    const name = nameIn(row);
    const below = shown[at + 1] ? at + 1 : at + 2;
    if (names.has(name) && !names.has(nameIn(shown[below])) && !LISTED.test(shown[below] ?? ''))
      places.set(name, (places.get(name) ?? new Set()).add(below));
  }
  return places;
}

/**
 * What an output shows of the files near its command, whatever else it holds. A search is no read: its lone hits don't
 * count. Of a file that the command doesn't name itself counts the whole text, and what stands below its name; a short one
 * may stand there by chance. `output` comes from `withLineEnds`.
 */
export function shownPieces(
  command: string,
  cwd: string,
  output: string,
  resolve: Resolve,
): (readonly [path: string, piece: string])[] {
  if (output.trim() === '') return [];
  const line = command.slice(0, NEAR.chars);
  const { named, masked, beside } = filesNear(line, cwd, resolve);
  const files = [...named, ...beside];
  const unnumbered = output.replace(LINE_NUMBERS, '');
  const texts = [
    ...[output, unnumbered],
    ...(SHOWS_SIGNS.test(command) ? [asPrinted(unnumbered)] : []),
    ...(COMPARES.test(command) ? [output.replace(/^(?:[<>] |[-+ ])/gm, '')] : []),
  ];
  const plain = [...new Set(texts)].flatMap(trimmedLines);
  const hits = output.replace(HIT_NUMBERS, '');
  const shown = hits === output ? plain : [...plain, ...trimmedLines(hits)];
  const printed = new Set(shown);
  const below = placesBelow(new Set(files.map((path) => basename(path))), plain);
  // Blanks at the ends of an output may be gone.
  const outputBytes = Buffer.byteLength(output) + 64;
  return files.flatMap((path) => {
    const isNamed = named.has(path);
    const places = below.get(basename(path));
    // Thousands of files may lie there, and of these only whole ones count: one line tells most of them apart.
    const first = isNamed || places ? undefined : firstLineOf(path);
    if (first && !printed.has(first)) return [];
    const text = fileSnapshot(path, isNamed || places ? undefined : outputBytes)?.text ?? '';
    if (!text.trim()) return [];
    const isShort = text.trim().length < LEAST_CHARS && text.trim().split('\n').length < LEAST_LINES;
    if (isShort && !isNamed && !output.includes(basename(path))) return [];
    const isSearched = isOnlySearched(line, path);
    const isChance = isSearched || masked.has(path);
    const leastAt = (at: number) => {
      if (!isSearched && places?.has(at)) return 1;
      if (!isNamed) return Infinity;
      return isChance || at >= plain.length ? LEAST_LINES : 1;
    };
    return sharedRuns(shown, text, leastAt).map((piece) => [path, piece] as const);
  });
}
