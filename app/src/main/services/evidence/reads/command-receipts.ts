// Which file the output of a finished command is a receipt of. The read map compares each once more.
import { isAbsolute } from 'node:path';
import { recordOf, textOf } from '../../../../shared/values.ts';
import { asOnDisk } from '../../../core/disk-names.ts';
import { resolveSafe, toAbsolute } from '../../../core/safe/index.ts';
import type { ReadMap } from './agent-read-map.ts';
import { diffPieces } from './diff-pieces.ts';
import { fileSnapshot, statOf } from './disk-snapshots.ts';
import { looksInto } from './file-looks.ts';
import { printedPath, searchHits, shownPieces, withLineEnds } from './printed-files.ts';

export interface OutputReader {
  noteReadOutput(target: string, content: string): void;
  noteHits?(target: string, lines: ReadonlySet<string>): void;
  noteCutShort?(real: string): void;
}

type Command = string | readonly string[];

/** In bytes. Codex cuts the middle out of whatever is longer before its model gets it. */
export const TOOL_OUTPUT_READ_LIMIT = 40_000;
/** Claude's program hands on 25,000 tokens, which is more of code or prose. */
const CLAUDE_READ_LIMIT = 60_000;
const TOOL_SHELL = /^(?:\/(?:usr\/)?bin\/)?(?:sh|dash|bash|zsh)$/;

const PATH_MAX_CHARS = 400;
const NAMED_FILES_MAX = 50;

/** The real path of what an agent wrote; null when it names nothing, or is relative to nothing. */
export function claudeReadPath(value: unknown, cwd: unknown): string | null {
  const [path, base] = [textOf(value), textOf(cwd)];
  return path.trim() && (isAbsolute(path) || isAbsolute(base))
    ? resolveSafe(asOnDisk(toAbsolute(path, base)))
    : null;
}

/** `iconv -f cp1252 letter.txt`, `unzip -p letter.docx word/document.xml` */
const filesWithoutText = (line: string, real: (word: string) => string | null): string[] =>
  [...new Set(line.split(/[\s'"|;&<>()]+/))]
    .slice(0, NAMED_FILES_MAX)
    .flatMap((word) => (word.length <= PATH_MAX_CHARS && real(word)) || [])
    .filter((path) => statOf(path)?.isFile() && !fileSnapshot(path));

/** Who changes only lines that a search has shown needs no second look at them. */
export function noteSearch(reader: OutputReader, line: string, cwd: string, output: string): void {
  const { files, lines } = searchHits(line, cwd, output, (word) => claudeReadPath(word, cwd));
  for (const path of files) reader.noteHits?.(path, lines);
}

/** Never raises: what can't be proven is not counted. */
export function noteCommandOutput(
  reader: OutputReader,
  command: Command,
  cwd: string,
  output: string,
  isCutShort = false,
): void {
  try {
    const { file, isPart } = printedPath(command) ?? {};
    const printed = claudeReadPath(file, cwd);
    if (printed && fileSnapshot(printed)?.text.includes(output)) {
      reader.noteReadOutput(printed, output);
      if (isCutShort && !isPart) reader.noteCutShort?.(printed);
      return;
    }
    const line = typeof command === 'string' ? command : command.join(' ');
    const real = (word: string) => claudeReadPath(word, cwd);
    const shown = withLineEnds(line, cwd, output, real);
    for (const [path, piece] of shownPieces(line, cwd, shown, real)) reader.noteReadOutput(path, piece);
    for (const path of output ? filesWithoutText(line, real) : []) reader.noteReadOutput(path, output);
    for (const [path, piece] of diffPieces(cwd, output)) reader.noteReadOutput(path, piece);
    noteSearch(reader, line, cwd, output);
  } catch {
    // The folder of a mask is gone.
  }
}

/** A file that came in part at first, such as a long table, has been looked into after all. Ask before its output is noted. */
export function noteLooks(
  readMap: Partial<Pick<ReadMap, 'partialReads' | 'noteLook'>>,
  command: Command,
  cwd: string,
): void {
  const args = JSON.stringify({ command: typeof command === 'string' ? command : command.join(' '), cwd });
  for (const { path } of readMap.partialReads?.() ?? []) if (looksInto(path, args)) readMap.noteLook?.(path);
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

/**
 * The result of the workspace's own command tool. What a command has shown before it failed, or before its changes were
 * held, the model has seen. Not so before it chose its words: what the same line has `rewritten` it had not read.
 */
export function noteToolCommandOutput(
  readMap: Partial<OutputReader & Pick<ReadMap, 'partialReads' | 'noteLook'>> | null | undefined,
  input: unknown,
  result: unknown,
  engineId = '',
  rewritten: ReadonlySet<string> = new Set(),
): void {
  const { executable, argv, cwd } = recordOf(input);
  const { outcome: settled, value } = recordOf(result);
  const { stdout, commandOutcome: outcome = settled } = recordOf(value);
  const hasEnded = outcome === 'SUCCEEDED' || outcome === 'FAILED';
  if (!readMap?.noteReadOutput || !hasEnded) return;
  if (typeof stdout !== 'string' || !Array.isArray(argv)) return;
  const words: unknown[] = [executable, ...argv];
  if (!words.every((word) => typeof word === 'string')) return;
  const [program = '', flag = '', line = ''] = words;
  const isShellLine = words.length === 3 && TOOL_SHELL.test(program) && ['-c', '-lc'].includes(flag);
  const command = isShellLine ? line : words;
  if (outcome === 'SUCCEEDED') noteLooks(readMap, command, textOf(cwd));
  // The agent gets the output within the whole result.
  const limit = engineId === 'claude' ? CLAUDE_READ_LIMIT : TOOL_OUTPUT_READ_LIMIT;
  const isDelivered = Buffer.byteLength(JSON.stringify(result)) <= limit;
  const reader: OutputReader = {
    ...readMap,
    noteReadOutput: (path, text) => rewritten.has(path) || readMap.noteReadOutput?.(path, text),
    noteHits: (path, lines) => rewritten.has(path) || readMap.noteHits?.(path, lines),
  };
  if (isDelivered) noteCommandOutput(reader, command, textOf(cwd), stdout);
}
