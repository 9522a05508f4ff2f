// `wc -l $(git ls-files)`: what such a command prints can't be known, only that it becomes words of the line.
import { withListsWrittenOut } from './brace-lists.ts';

/** Stand for what a command prints: any words, or one name. No program's name holds these letters. */
export const ANY_WORDS = '\uE000';
const ONE_NAME = '\uE001';
/** `diff <(sort a) <(sort b)`: what is printed there is compared like a file. A shell would run it. */
const COMPARED = /(?:^|[\s;&|(])(?:diff|comm|join|paste)\s[^;&|\n]*$|[\s;]done\s*<\s*$/;
const COMPARED_LENGTH = 1000;
const EMPTY_FILE = '/dev/null';
const PRINTED = /[\uE000\uE001]/;

/** What these print is one name, which never begins with a dash. */
const PRINTS_NAME =
  /^\s*(?:pwd|git (?:(?:merge-base|describe|rev-list) [^|;&<>\n]+|rev-parse (?:--show-toplevel|(?:--short )?HEAD)|branch --show-current))\s*$/;

/** Names that the line itself gives a value. */
const NAMED = /(?:^|[\s;&|(])(?:read((?: -\w+)*(?: [a-zA-Z_]\w*)+)|([a-zA-Z_]\w*)=)/g;
const LOOPED = /(?:^|[\s;&|(])for ([a-zA-Z_]\w*) in\s+([^;\n]*)/g;
const PLAIN_LIST = /^[^\r|&<>(){}$"'\\`~#\uE000\uE001]+$/;
const MAX_LOOPED = 64;
const VARIABLE = /\$(?:\{([a-zA-Z_]\w*)\}|([a-zA-Z_]\w*))/g;

type Opener = '"' | '(' | '$(';

const isCompared = (text: string, at: number) =>
  text.startsWith('<(', at) && COMPARED.test(text.slice(Math.max(0, at - COMPARED_LENGTH), at));

/** The places of the outermost `$(…)`, and of each `<(…)` that is compared, from the first sign to behind the bracket. */
function placesOf(text: string): { from: number; to: number }[] {
  const places: { from: number; to: number }[] = [];
  const open: Opener[] = [];
  let depth = 0;
  let from = 0;
  for (let at = 0; at < text.length; at++) {
    const char = text.charAt(at);
    const last = open.at(-1);
    if (char === '\\') {
      at++;
    } else if (char === "'" && last !== '"') {
      at = text.indexOf("'", at + 1);
      if (at < 0) break;
    } else if (char === '"') {
      if (last === '"') open.pop();
      else open.push('"');
    } else if (text.startsWith('$(', at) || (last !== '"' && isCompared(text, at))) {
      if (depth++ === 0) from = at;
      open.push('$(');
      at++;
    } else if (char === '(' && last !== '"') {
      open.push('(');
    } else if (char === ')' && (last === '(' || last === '$(')) {
      open.pop();
      if (last === '$(' && --depth === 0) places.push({ from, to: at + 1 });
    }
  }
  return places;
}

/** The first `$(…)` that still stands in a line for which words have been put in place of the others. */
export const leftIn = (printed: string): string | undefined =>
  placesOf(printed)
    .map(({ from, to }) => printed.slice(from, to).replace(/[\uE000\uE001]/g, '…'))
    .at(0);

export const isPrinted = (word: string): boolean => PRINTED.test(word);

/** `while read f; do wc -l "$f"; done`: what the line's own variables hold is known no better than what is printed. */
function withVariables(text: string, names: readonly string[], value = ANY_WORDS): string {
  const own = new Set(names.filter((name) => name && !/path$/i.test(name)));
  return own.size === 0
    ? text
    : text.replace(VARIABLE, (use, braced, bare) => (own.has(braced ?? bare) ? value : use));
}

/** What stands inside `$(…)`, once for each value that the line's loops give the names in it. */
function withLooped(inner: string, loops: readonly RegExpMatchArray[]): string[] {
  let lines = [inner];
  for (const name of new Set(loops.map((loop) => loop[1] ?? ''))) {
    const lists = loops.filter((loop) => loop[1] === name).map((loop) => loop[2] ?? '');
    const words = lists.flatMap((list) => (PLAIN_LIST.test(list) ? list.trim().split(/\s+/) : ANY_WORDS));
    const values = words.length * lines.length > MAX_LOOPED ? [ANY_WORDS] : words;
    if (withVariables(inner, [name]) !== inner)
      lines = lines.flatMap((line) => values.map((value) => withVariables(line, [name], value)));
  }
  return lines;
}

/**
 * The line with its lists written out, words in place of its variables and of each `$(…)` that only reads, and an empty file
 * in place of each such `<(…)` that is compared.
 */
export function withPrintedWords(line: string, reads: (line: string) => boolean): string {
  const given = withListsWrittenOut(line);
  if (!/\$|<\(/.test(given)) return given;
  const named = [...given.matchAll(NAMED)].flatMap(([, read = '', set = '']) => [...read.split(' '), set]);
  const loops = [...given.matchAll(LOOPED)];
  const text = withVariables(given, named);
  let written = '';
  let end = 0;
  for (const { from, to } of placesOf(text)) {
    const inner = withLooped(text.slice(from + 2, to - 1), loops);
    const isFile = text.charAt(from) === '<';
    if (!inner.every((each) => reads(each))) continue;
    const words = inner.every((each) => PRINTS_NAME.test(each)) ? ONE_NAME : ANY_WORDS;
    written += text.slice(end, from) + (isFile ? EMPTY_FILE : words);
    end = to;
  }
  return written + text.slice(end);
}
