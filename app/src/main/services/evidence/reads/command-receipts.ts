// Which file or folder the output of a finished command is a receipt of. The read map compares each once more.
import { isAbsolute, resolve } from 'node:path';
import { cmdParse, cmdSimpleForm } from '../../../../shared/cmd-parse.ts';
import { recordOf, textOf } from '../../../../shared/values.ts';
import { asOnDisk } from '../../../core/disk-names.ts';
import { isThere, resolveSafe, toAbsolute } from '../../../core/safe/index.ts';
import type { ReadMap } from './agent-read-map.ts';
import { trimmedLikeClaude, withoutLeadingEmptyLines } from './claude-blocks.ts';
import { printedPath, quotedWords, type ReadPart, type ReadParts, readParts } from './command-read-parts.ts';
import { fileSnapshot } from './disk-snapshots.ts';
import { looksInto } from './file-looks.ts';
import { containedFiles, maskedFiles } from './printed-files.ts';
import { lineEndOffset } from './read-records.ts';

export interface OutputReader {
  noteReadOutput(target: string, content: string): void;
  noteListingOutput(dir: string, content: string): unknown;
  partIsEnough?(target: string): void;
}

type Command = string | readonly string[];
/** A piece of the output that is expected; a header belongs to no file. */
type Piece = { readonly file?: string; readonly text: string };

/** In bytes. Codex cuts the middle out of whatever is longer before its model gets it; Claude's ceiling is higher. */
export const TOOL_OUTPUT_READ_LIMIT = 40_000;
const TOOL_SHELL = /^(?:\/(?:usr\/)?bin\/)?(?:sh|dash|bash|zsh)$/;
const PRINTERS = ['cat', 'head', 'tail'];
const LINE_NUMBER = /^ *\d+\t/;
const ASKS_FOR_PART = /(?<![\w./-])(?:sed|head|tail|awk)\s/;

/** The real path of what an agent wrote; null when it names nothing, or is relative to nothing. */
export function claudeReadPath(value: unknown, cwd: unknown): string | null {
  const [path, base] = [textOf(value), textOf(cwd)];
  return path.trim() && (isAbsolute(path) || isAbsolute(base))
    ? resolveSafe(asOnDisk(toAbsolute(path, base)))
    : null;
}

function printedText({ whole, from, to }: ReadPart, text: string): string {
  return whole ? text : text.slice(lineEndOffset(text, from - 1), lineEndOffset(text, Math.max(from, to)));
}

/** What the reads would print now; null as soon as that can't be told, or is longer than `maxChars`. */
function expectedPieces(reads: ReadParts, cwd: string, maxChars: number): Piece[] | null {
  const pieces: Piece[] = [];
  let length = 0;
  for (const read of reads) {
    const base = read.dir ? claudeReadPath(read.dir, cwd) : cwd;
    if (base === null || read.from < 1) return null;
    const isMask = read.file.includes('*') && !isThere(resolve(base, read.file));
    for (const name of isMask ? maskedFiles(base, read.file) : [read.file]) {
      const file = claudeReadPath(name, base);
      const snapshot = file && fileSnapshot(file);
      if (!file || !snapshot) return null;
      if (read.header) pieces.push({ text: `${read.header.pre}${name}${read.header.post}\n` });
      const text = printedText(read, snapshot.text);
      pieces.push({ file, text });
      length += text.trim().length;
      if (length > maxChars) return null;
    }
  }
  return pieces;
}

function noteCompoundReads(reader: OutputReader, reads: ReadParts, cwd: string, output: string): void {
  const pieces = expectedPieces(reads, cwd, output.length) ?? [];
  const expected = pieces.map(({ text }) => text).join('');
  const matches = (text: string) =>
    text === output || (reads.listed && text !== '' && output.endsWith(`\n${text}`));
  const isExact = matches(expected);
  if (!isExact && !matches(reads.listed ? expected.trimEnd() : trimmedLikeClaude(expected))) return;
  for (const [index, { file, text }] of pieces.entries()) {
    let seen = text;
    if (!isExact && index === 0 && !reads.listed) seen = withoutLeadingEmptyLines(seen);
    if (!isExact && index === pieces.length - 1) seen = seen.trimEnd();
    if (file && seen) reader.noteReadOutput(file, seen);
  }
}

function withoutLineNumbers(output: string): string | null {
  const lines = output.split(/(?<=\n)/);
  return lines.every((line) => LINE_NUMBER.test(line))
    ? lines.map((line) => line.replace(LINE_NUMBER, '')).join('')
    : null;
}

function noteSingleCommand(reader: OutputReader, command: Command, cwd: string, output: string): void {
  const isSimple = cmdSimpleForm(command);
  // Parsing a line folds the blanks inside a quoted path; its words keep them.
  const form =
    isSimple && (typeof command !== 'string' || !/["']/.test(command)) ? command : quotedWords(command);
  const { code, links } = cmdParse(cmdSimpleForm(form) ? form : null);
  const [first, ...filters] = links ?? [];
  if (!first || first.paths.length > 1) return;
  if (code === 'list' && isSimple && filters.length === 0) {
    const dir = claudeReadPath(first.paths[0] ?? cwd, cwd);
    if (dir) reader.noteListingOutput(dir, output);
  }
  const onlyPrints =
    PRINTERS.includes(first.prog) &&
    filters.every(({ prog, paths }) => PRINTERS.includes(prog) && paths.length === 0);
  if (code !== 'read' || !onlyPrints) return;
  const file = claudeReadPath(first.paths[0], cwd);
  const shown = first.prog === 'cat' && first.flags.includes('n') ? withoutLineNumbers(output) : output;
  if (file && shown !== null) reader.noteReadOutput(file, shown);
}

function noteParsedOutput(reader: OutputReader, command: Command, cwd: string, output: string): void {
  const reads = readParts(command);
  const printed = claudeReadPath(printedPath(command), cwd);
  if (reads) noteCompoundReads(reader, reads, cwd, output);
  else if (printed) reader.noteReadOutput(printed, output);
  else noteSingleCommand(reader, command, cwd, output);
}

/** Another command of the line may have asked for a part, while this file came whole. */
const notingParts = (reader: OutputReader): OutputReader => ({
  noteListingOutput: (dir, content) => reader.noteListingOutput(dir, content),
  noteReadOutput(target, content) {
    reader.noteReadOutput(target, content);
    const whole = fileSnapshot(target)?.text ?? '';
    if (trimmedLikeClaude(whole) !== trimmedLikeClaude(content)) reader.partIsEnough?.(target);
  },
});

/** Never raises: what can't be proven is not counted. */
export function noteCommandOutput(given: OutputReader, command: Command, cwd: string, output: string): void {
  try {
    const line = typeof command === 'string' ? command : command.join(' ');
    const reader = ASKS_FOR_PART.test(line) ? notingParts(given) : given;
    for (const [file, piece] of containedFiles(line, cwd, output, (word) => claudeReadPath(word, cwd))) {
      reader.noteReadOutput(file, piece);
    }
    noteParsedOutput(reader, command, cwd, output);
  } catch {
    // The folder of a mask is gone.
  }
}

/** A file that came in part at first, such as a long table, has been looked into after all. Ask before its output is noted. */
export function noteLooks(
  readMap: Partial<Pick<ReadMap, 'partialReads' | 'partIsEnough'>>,
  command: Command,
  cwd: string,
): void {
  const args = JSON.stringify({ command: typeof command === 'string' ? command : command.join(' '), cwd });
  for (const { path } of readMap.partialReads?.() ?? [])
    if (looksInto(path, args)) readMap.partIsEnough?.(path);
}

/** What a Codex model gets of an output: all of it, or only its two ends. Half a character at a cut is left out. */
export function deliveredByCodex(output: string): string[] {
  const bytes = Buffer.from(output);
  if (bytes.length <= TOOL_OUTPUT_READ_LIMIT) return [output];
  const end = TOOL_OUTPUT_READ_LIMIT / 2;
  return [
    bytes.toString('utf8', 0, end).replace(/\uFFFD$/, ''),
    bytes.toString('utf8', bytes.length - end).replace(/^\uFFFD{1,3}/, ''),
  ];
}

/** The result of the workspace's own command tool. */
export function noteToolCommandOutput(
  readMap: Partial<OutputReader & Pick<ReadMap, 'partialReads'>> | null | undefined,
  input: unknown,
  result: unknown,
): void {
  const { executable, argv, cwd } = recordOf(input);
  const { ok, outcome, value } = recordOf(result);
  const { stdout } = recordOf(value);
  if (!readMap?.noteReadOutput || !readMap.noteListingOutput || ok !== true || outcome !== 'SUCCEEDED')
    return;
  if (typeof stdout !== 'string' || !Array.isArray(argv)) return;
  const words: unknown[] = [executable, ...argv];
  if (!words.every((word) => typeof word === 'string')) return;
  const [program = '', flag = '', line = ''] = words;
  const isShellLine = words.length === 3 && TOOL_SHELL.test(program) && ['-c', '-lc'].includes(flag);
  const command = isShellLine ? line : words;
  noteLooks(readMap, command, textOf(cwd));
  // The agent gets the output within the whole result.
  const isDelivered = Buffer.byteLength(JSON.stringify(result)) <= TOOL_OUTPUT_READ_LIMIT;
  if (isDelivered) noteCommandOutput(readMap as OutputReader, command, textOf(cwd), stdout);
}
