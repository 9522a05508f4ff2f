// A call to read is an intention. It becomes a read when the text that reached the model is the file's own.
import { recordOf, textOf } from '../../../../shared/values.ts';
import { orElse } from '../../../core/attempt.ts';
import type { ReadMap } from './agent-read-map.ts';
import { allTextOf, claudeLinesOf, soleTextOf, trimmedLikeClaude } from './claude-blocks.ts';
import {
  claudeReadPath,
  noteCommandOutput,
  noteLooks,
  noteSearch,
  type OutputReader,
} from './command-receipts.ts';
import { fileSnapshot } from './disk-snapshots.ts';

export {
  claudeReadPath,
  deliveredByCodex,
  noteCommandOutput,
  noteLooks,
  noteToolCommandOutput,
  TOOL_OUTPUT_READ_LIMIT,
} from './command-receipts.ts';

type Frame = Readonly<Record<string, unknown>>;
type Reader = OutputReader &
  Pick<ReadMap, 'noteRead' | 'noteReadContent' | 'noteHits' | 'noteCutShort' | 'noteLook' | 'partialReads'>;
export type ClaudeReadTracker = ReturnType<typeof createClaudeReadTracker>;

const NUMBERED_LINE = /^[ \t]*(\d+)[\t:→]/;
const CELL_TAG = /<\/?cell[^>\n]*>/g;
const JSON_TEXT_LINE = /^\s*("(?:[^"\\]|\\.)*"),?\s*$/;
const EMPTY_FILE_WARNING = 'Warning: the file exists but the contents are empty.';
const CHANGES_FOLDER = /(?:^|[;&\n])\s*cd\s+(?:["']([^"']+)["']|([^\s;&|"']+))/g;
const SHELL_FOLDERS_MAX = 3;

/** The run of consecutively numbered lines that begins at `startLine`, or at the first numbered line. */
function numberedLines(delivered: string, startLine?: unknown) {
  const rows = delivered.split('\n').map((row) => {
    const [prefix = '', number] = NUMBERED_LINE.exec(row) ?? [];
    return { number: Number(number), text: row.slice(prefix.length) };
  });
  const from = rows.findIndex(({ number }) => (startLine === undefined ? number > 0 : number === startLine));
  const first = rows[from]?.number ?? 0;
  const run = from < 0 ? [] : rows.slice(from);
  const gap = run.findIndex(({ number }, index) => number !== first + index);
  return { startLine: first, lines: (gap < 0 ? run : run.slice(0, gap)).map(({ text }) => text) };
}

/**
 * Claude shows the cells of a notebook. In the file each line of a cell is a JSON text on a line of its own, and the lines
 * around them are the same in every notebook.
 */
function noteCells(reader: Reader, real: string, delivered: string): void {
  const { text = '', revision = null } = fileSnapshot(real) ?? {};
  const shown = new Set(delivered.replace(CELL_TAG, '\n').split('\n'));
  let [readStart, readEnd] = [0, 0];
  const noteShown = () =>
    reader.noteRead(real, { readStart, readEnd, total: text.length, revision, delivered: true });
  for (const row of text.split(/(?<=\n)/)) {
    const json = JSON_TEXT_LINE.exec(row)?.[1];
    const line = json === undefined ? undefined : textOf(orElse(() => JSON.parse(json), ''));
    if (line !== undefined && !shown.has(line.replace(/\n$/, ''))) {
      noteShown();
      readStart = readEnd + row.length;
    }
    readEnd += row.length;
  }
  noteShown();
}

function noteRead(reader: Reader, real: string, delivered: string, output: unknown, cwd: string): void {
  const { type, file } = recordOf(output);
  const reported = recordOf(type === 'text' ? file : undefined);
  if (output !== undefined && claudeReadPath(reported.filePath, cwd) !== real) return;
  const { startLine, lines } = numberedLines(delivered, reported.startLine);
  if (lines.length === 0) {
    if (delivered.includes(EMPTY_FILE_WARNING)) reader.noteReadOutput(real, '');
  } else if (output === undefined) {
    // The frames of a sub-agent carry no structured result: the numbered lines are all there is.
    const totalLines = claudeLinesOf(fileSnapshot(real)?.text ?? '').length;
    reader.noteReadContent(real, {
      content: lines.join('\n'),
      startLine,
      numLines: lines.length,
      totalLines,
    });
  } else if (
    textOf(reported.content)
      .split('\n')
      .every((line, index) => line.replace(/\r$/, '') === lines[index])
  ) {
    reader.noteReadContent(real, reported);
  }
}

/** What a trimmed output shows of a text, with the line end and the empty lines around it that were left out. */
function untrimmed(text: string, shown: string): string {
  const lines = `\n${text}`;
  const wanted = [`\n${shown}\n`, `\n${shown}\r\n`];
  const places = new Set(wanted.flatMap((each) => [lines.indexOf(each), lines.lastIndexOf(each)]));
  places.delete(-1);
  const [place] = places;
  if (place === undefined || places.size > 1) return shown;
  let [start, end] = [place, place + shown.length];
  while (start > 0) {
    const row = text[start - 2] === '\r' ? start - 2 : start - 1;
    if (row > 0 && text[row - 1] !== '\n') break;
    start = row;
  }
  while (/^\r?\n/.test(text.slice(end, end + 2))) end = text.indexOf('\n', end) + 1;
  return text.slice(start, end);
}

/** Claude trims the output of a command: a file that equals it when trimmed the same way was read whole. */
const forTrimmedOutput = (reader: Reader): OutputReader => ({
  noteHits: reader.noteHits,
  noteReadOutput(target, content) {
    const text = fileSnapshot(target)?.text;
    const isWhole = text !== undefined && trimmedLikeClaude(text) === trimmedLikeClaude(content);
    reader.noteReadOutput(target, isWhole ? text : untrimmed(text ?? '', content));
  },
});

/** Stands in front of what a failed command has printed, which the model has seen all the same. */
const FAILED_COMMAND = /^Exit code \d+\n/;

/** Follows the tool blocks of one run of Claude. A result is used once. */
export function createClaudeReadTracker(reader: Reader, cwd: string) {
  const pending = new Map<string, { readonly name: string; readonly input: Frame }>();

  /** Claude's shell stays where a command went, and a subshell's way there counts for nothing. */
  let shellFolders = [cwd];

  function noteFolders(command: string): void {
    for (const [, quoted, bare] of command.matchAll(CHANGES_FOLDER)) {
      const real = claudeReadPath(quoted ?? bare, shellFolders.at(-1));
      if (real)
        shellFolders = [...shellFolders.filter((folder) => folder !== real), real].slice(-SHELL_FOLDERS_MAX);
    }
  }

  /** `output` is the structured result that the program reports beside the block. */
  function finish(block: Frame | null | undefined, output?: unknown): void {
    const id = textOf(block?.tool_use_id);
    const call = pending.get(id);
    pending.delete(id);
    if (!block || !call) return;
    const { name, input } = call;
    const isError = block.is_error !== undefined && block.is_error !== false;
    const text = soleTextOf(block);
    const ofFailed = name === 'Bash' ? text?.split(FAILED_COMMAND)[1] : undefined;
    if (isError && ofFailed === undefined) return;
    const delivered = isError ? ofFailed : text;
    if (name === 'Read') {
      const real = claudeReadPath(input.file_path, cwd);
      if (real?.endsWith('.ipynb')) noteCells(reader, real, allTextOf(block));
      else if (real) noteRead(reader, real, allTextOf(block), output ?? undefined, cwd);
      const { numLines, totalLines } = recordOf(recordOf(output).file);
      const isCutShort = !input.offset && !input.limit && Number(numLines) < Number(totalLines);
      if (real && isCutShort) reader.noteCutShort(real);
    } else if (delivered !== undefined && name === 'Bash') {
      const command = textOf(input.command);
      for (const folder of shellFolders) {
        if (!isError) noteLooks(reader, command, folder);
        noteCommandOutput(forTrimmedOutput(reader), command, folder, delivered);
      }
      noteFolders(command);
    } else if (delivered !== undefined && name === 'Grep') {
      const path = textOf(input.path);
      const line = `grep ${path.includes('"') ? `'${path}'` : `"${path}"`}`;
      noteLooks(reader, line, cwd);
      noteSearch(reader, line, cwd, delivered);
    }
  }

  return {
    begin(block: Frame | null | undefined): void {
      const [id, name] = [textOf(block?.id), textOf(block?.name)];
      if (id && ['Read', 'Bash', 'Grep'].includes(name))
        pending.set(id, { name, input: recordOf(block?.input) });
    },
    finish,
  };
}
