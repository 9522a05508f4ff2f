// `wc -l $(git ls-files)`: what such a command prints can't be known, only that it becomes words of the line.
import { withListsWrittenOut } from './brace-lists.ts';

/** Stand for what a command prints: any words, or one name. No program's name holds these letters. */
export const ANY_WORDS = '\uE000';
const ONE_NAME = '\uE001';
const PRINTED = /[\uE000\uE001]/;

/** What these print is one name, which never begins with a dash. */
const PRINTS_NAME =
  /^\s*(?:pwd|git (?:(?:merge-base|describe|rev-list) [^|;&<>\n]+|rev-parse (?:--show-toplevel|(?:--short )?HEAD)|branch --show-current))\s*$/;

/** Names that the line itself gives a value. Upper-case ones and `path` steer the shell. */
const NAMED = /(?:^|[\s;&|(])(?:read((?: -\w+)*(?: [a-z_]\w*)+)|([a-z_]\w*)=)/g;
/** A loop's own name is known by its list, but for what stands inside `$(…)`. */
const LOOPED = /(?:^|[\s;&|(])for ([a-z_]\w*) in\s/g;
const VARIABLE = /\$(?:\{([a-z_]\w*)\}|([a-z_]\w*))/g;

type Opener = '"' | '(' | '$(';

/** The places of the outermost `$(…)`, from the "$" to behind the bracket. */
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
    } else if (char === '$' && text.charAt(at + 1) === '(') {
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

export const isPrinted = (word: string): boolean => PRINTED.test(word);

/** `while read f; do wc -l "$f"; done`: what the line's own variables hold is known no better than what is printed. */
function withVariables(text: string, names: readonly string[]): string {
  const own = new Set(names.filter((name) => name && !name.endsWith('path')));
  return own.size === 0
    ? text
    : text.replace(VARIABLE, (use, braced, bare) => (own.has(braced ?? bare) ? ANY_WORDS : use));
}

/** The line with its lists written out, and words in place of its variables and of each `$(…)` that only reads. */
export function withPrintedWords(line: string, reads: (line: string) => boolean): string {
  const given = withListsWrittenOut(line);
  if (!given.includes('$') || PRINTED.test(given)) return given;
  const named = [...given.matchAll(NAMED)].flatMap(([, read = '', set = '']) => [...read.split(' '), set]);
  const looped = [...given.matchAll(LOOPED)].map(([, name = '']) => name);
  const text = withVariables(given, named);
  let written = '';
  let end = 0;
  for (const { from, to } of placesOf(text)) {
    const inner = withVariables(text.slice(from + 2, to - 1), looped);
    if (!reads(inner)) continue;
    written += text.slice(end, from) + (PRINTS_NAME.test(inner) ? ONE_NAME : ANY_WORDS);
    end = to;
  }
  return written + text.slice(end);
}
