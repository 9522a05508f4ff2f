// Which files a shell line prints, by its form alone. Nothing here grants or proves anything about a command.
import { basename } from 'node:path';
import { isWordList } from '../../../../control-core/commands/command-input.ts';

export interface ReadPart {
  /** As the line names it, or a mask. */
  readonly file: string;
  readonly from: number;
  readonly to: number;
  readonly whole: boolean;
  /** The folder that the line changed into first. */
  readonly dir?: string;
  /** What a loop echoes before and after the name of each file. */
  readonly header?: { readonly pre: string; readonly post: string };
}

/** With `listed` other output stands in front, and the reads are the tail of it all. */
export type ReadParts = ReadPart[] & { listed: boolean };

const SED_PRINT = /^(\d+)(?:,(\d+|\$))?p$/;
const GLOB = /^\*(?:\.[\w-]+)?$/;
const LOOP_HEAD = /^\s*for\s+([A-Za-z_]\w*)\s+in\s([^;]*);\s*do\s/;
const BEFORE_LOOP = /(;|&&)\s*for\s+[A-Za-z_]\w*\s+in\s/;
const ECHO_HEADER = /^echo\s+"([^"$`\\]*)\$(?:\{(\w+)\}|(\w+)(?!\w))([^"$`\\]*)"$/;

/** Without a pipe, a redirection or an escape. */
const PLAIN = /^[^|<>\\]*$/;
const CHANGES_FOLDER = /\b(?:cd|pushd|popd)\b/;

const isProgram = (words: readonly string[], name: string) => basename(words[0] ?? '') === name;
const isOperand = (word: string | undefined): word is string => Boolean(word) && !word?.startsWith('-');

/** The words of a line in which a quotation is always a whole word; null for any other form. */
export function quotedWords(command: unknown): string[] | null {
  if (typeof command !== 'string' || /[\r\n]/.test(command)) return null;
  const text = command.trim();
  const word = /[ \t]*(?:"([^"]*)"|'([^']*)'|([^ \t"']+))(?=[ \t]|$)/y;
  const words: string[] = [];
  while (word.lastIndex < text.length) {
    const found = word.exec(text);
    if (!found) return null;
    words.push(found[1] ?? found[2] ?? found[3] ?? '');
  }
  return words;
}

function withoutEndOfOptions(words: readonly string[]): readonly string[] {
  const at = isProgram(words, 'cat') ? 1 : isProgram(words, 'sed') ? 3 : -1;
  return words[at] === '--' ? words.toSpliced(at, 1) : words;
}

/** The reads of one `cat`, or of one `sed -n` that prints a range of lines. */
function partReads(given: readonly string[]): ReadPart[] | null {
  const words = withoutEndOfOptions(given);
  const print =
    isProgram(words, 'sed') && words.length === 4 && words[1] === '-n'
      ? SED_PRINT.exec(words[2] ?? '')
      : null;
  const files = words.slice(print ? 3 : 1);
  if (!(print || isProgram(words, 'cat')) || files.length === 0 || !files.every(isOperand)) return null;
  const [, first = '1', last = first] = print ?? ['', '1', '$'];
  return files.map((file) => ({
    file,
    from: Number(first),
    to: last === '$' ? Infinity : Number(last),
    whole: !print,
  }));
}

/** The one file of a lone `cat` or `sed -n`, whatever signs its name holds. */
export function printedPath(command: string | readonly string[]): string | null {
  const [read, ...others] =
    partReads((typeof command === 'string' ? quotedWords(command) : command) ?? []) ?? [];
  return read && others.length === 0 ? read.file : null;
}

/** Cuts at `;` and `&&`; null for a substitution, a background job or an open quote. */
function splitParts(line: string): string[] | null {
  const piece = /'[^']*'|"[^"$]*"|[^'"$;&]+|(;|&&)/y;
  const parts = [''];
  while (piece.lastIndex < line.length) {
    const found = piece.exec(line);
    if (!found) return null;
    parts.push(found[1] ? '' : parts.pop() + found[0]);
  }
  return parts;
}

function echoHeader(step: string, name: string): ReadPart['header'] {
  const [, pre = '', braced, bare, post = ''] = ECHO_HEADER.exec(step) ?? [];
  return (braced ?? bare) === name ? { pre, post } : undefined;
}

/** The body is cut by hand: one pattern over the whole loop would try every `;` against every other. */
function loopReads(line: string): ReadPart[] | null {
  const [head, name = '', list = ''] = LOOP_HEAD.exec(line) ?? [];
  if (!head) return null;
  const steps = line
    .slice(head.length)
    .split(';')
    .map((step) => step.trim());
  if (steps.pop() !== 'done') return null;
  const [readStep = '', echoStep, ...more] = steps.toReversed();
  const header = echoStep === undefined ? undefined : echoHeader(echoStep, name);
  const variable = [` "$${name}"`, ` "\${${name}}"`].find((form) => readStep.endsWith(form));
  if (more.length > 0 || (echoStep !== undefined && !header) || !variable) return null;

  if (!GLOB.test(list.trim()) && /[$*?[\]{}~]/.test(list.replace(/'[^']*'/g, ''))) return null;
  const files = quotedWords(list);
  const words = quotedWords(readStep.slice(0, -variable.length));
  if (!files?.length || !files.every(isOperand) || !words || words.some((word) => word.includes('$')))
    return null;
  const [read, ...others] = partReads([...words, name]) ?? [];
  if (!read || others.length > 0) return null;
  return files.map((file) => ({ ...read, file, ...(header && { header }) }));
}

/** The parts before a closing loop, and that loop. */
function cutAtLoop(line: string): readonly [string, string | null] {
  const found = line.trimEnd().endsWith('done') ? BEFORE_LOOP.exec(line) : null;
  return found
    ? [line.slice(0, found.index), line.slice(found.index + String(found[1]).length)]
    : [line, null];
}

/**
 * Null for every other form, and for a lone part that reads a single file. What other commands print before the first
 * read may be anything: the reads are the tail of the output.
 */
export function readParts(command: unknown): ReadParts | null {
  if (isWordList(command)) {
    const reads = partReads(command) ?? [];
    return reads.length > 1 ? Object.assign(reads, { listed: false }) : null;
  }
  if (typeof command !== 'string' || /[\r\n`]/.test(command)) return null;
  const line = command.replaceAll('2>&1', '');
  const [front, loop] = cutAtLoop(line);
  const looped = PLAIN.test(loop ?? line) ? loopReads(loop ?? line) : null;
  if (loop === null && looped) return Object.assign(looped, { listed: false });
  const parts = splitParts(front);
  if (!parts || (loop !== null && !looped)) return null;

  const printed: ReadPart[][] = [];
  let dir: string | undefined;
  let listed = false;
  for (const [index, part] of parts.entries()) {
    const words = (PLAIN.test(part) && quotedWords(part)) || [];
    const mayPrepare = printed.length === 0 && (loop !== null || index < parts.length - 1);
    const reads = partReads(words);
    if (mayPrepare && !dir && words.length === 2 && words[0] === 'cd' && isOperand(words[1])) dir = words[1];
    else if (reads) printed.push(reads);
    else if (mayPrepare && !CHANGES_FOLDER.test(part)) listed = true;
    else return null;
  }
  const reads = [...printed.flat(), ...(looped ?? [])].map((read) => (dir ? { ...read, dir } : read));
  const isLone = parts.length === 1 && loop === null && reads.length === 1 && !reads[0]?.file.includes('*');
  return isLone ? null : Object.assign(reads, { listed });
}
