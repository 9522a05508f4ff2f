// Where in a file the thing lies that an agent received. What can't be proven gives no portion.
import { isDigest } from '../../../../control-core/records/digests.ts';
import { claudeLinesOf } from './claude-blocks.ts';
import type { FileSnapshot } from './disk-snapshots.ts';
import { isLongLine, lineEndOffset, merged, type Portion, type Range } from './read-records.ts';

type Fields<Name extends string> = { readonly [Key in Name]?: unknown };
export type SliceMetadata = Fields<
  'revision' | 'contentMatchesSource' | 'totalChars' | 'sourcePrefixEnd' | 'sourceTotalChars'
>;
export type Slice = Fields<'offset' | 'requestedOffset' | 'end' | 'truncated' | 'nextOffset'>;
export type ReadResult = Fields<'content' | 'startLine' | 'numLines' | 'totalLines'>;

export const isAtLeast = (value: unknown, least: number): value is number =>
  Number.isInteger(value) && Number(value) >= least;

/** A portion of the workspace's own reader: false when it is malformed, null when it proves nothing. */
export function slicePortion(metadata: SliceMetadata, slice: Slice): Portion | null | false {
  const { revision, totalChars, sourcePrefixEnd, sourceTotalChars } = metadata;
  const { offset, end, truncated } = slice;
  if (
    !isAtLeast(offset, 0) ||
    !isAtLeast(slice.requestedOffset, 0) ||
    !isAtLeast(end, offset) ||
    !isDigest(revision)
  )
    return false;
  const delivered = { start: offset, revision, delivered: true };
  if (metadata.contentMatchesSource === true && isAtLeast(totalChars, end)) {
    const isConsistent = truncated ? slice.nextOffset === end && end < totalChars : end === totalChars;
    return isConsistent
      ? { ...delivered, end, total: totalChars, fullFile: !truncated && offset === 0 }
      : null;
  }
  // Secrets were masked: behind the first of them no position maps to the file any more.
  if (
    metadata.contentMatchesSource !== false ||
    offset !== slice.requestedOffset ||
    !isAtLeast(sourcePrefixEnd, 0)
  )
    return false;
  if (!isAtLeast(totalChars, sourcePrefixEnd) || !isAtLeast(sourceTotalChars, sourcePrefixEnd + 1))
    return false;
  const unchangedEnd = Math.min(end, sourcePrefixEnd);
  return unchangedEnd > offset ? { ...delivered, end: unchangedEnd, total: sourceTotalChars } : null;
}

/** Lines that were asked for; nothing says that they arrived. */
export const linesPortion = ({ text, revision }: FileSnapshot, first: number, last: number): Portion => ({
  start: lineEndOffset(text, first - 1),
  end: lineEndOffset(text, last),
  total: text.length,
  revision,
});

/** A result of Claude's `Read`, when its lines are the file's own. */
export function contentPortion(
  file: FileSnapshot,
  { content, startLine, numLines, totalLines }: ReadResult,
): Portion | null {
  if (!isAtLeast(startLine, 1) || !isAtLeast(numLines, 1)) return null;
  const lines = claudeLinesOf(file.text);
  const endLine = startLine + numLines - 1;
  if (totalLines !== lines.length || endLine > lines.length) return null;
  if (lines.slice(startLine - 1, endLine).join('\n') !== content) return null;
  return { ...linesPortion(file, startLine, endLine), fullFile: numLines === totalLines, delivered: true };
}

/**
 * The output of a command, when it stands in the file exactly once: a repeated fragment has no position. Only of what
 * lies between lines too long to be read, where no neighbour tells the place, all its like is known at once.
 */
export function outputPortions({ text, revision }: FileSnapshot, output: string): Portion[] {
  const known = { total: text.length, revision, delivered: true };
  if (output === text) return [{ ...known, start: 0, end: text.length, fullFile: true }];
  const at = text.indexOf(output);
  if (at < 0 || !output.trim()) return [];
  const ranges = text.includes(output, at + 1)
    ? blocksOf(text).filter(([start, end]) => text.slice(start, end).trim() === output.trim())
    : [[at, at + output.length] as const];
  return ranges.map(([start, end]) => ({ ...known, start, end }));
}

/** The lines of a file that a search has shown. Of its hits it shows all of the same text, and what is around them only there. */
export function hitPortions({ text, revision }: FileSnapshot, lines: ReadonlySet<string>): Portion[] {
  const ranges: Range[] = [];
  let end = 0;
  for (const [at, line] of text.split(/(?<=\n)/).entries()) {
    const start = end;
    end += line.length;
    const shown = line.replace(/\r?\n$/, '');
    if (line.trim() && (lines.has(shown) || lines.has(`${at + 1}-${shown}`))) ranges.push([start, end]);
  }
  return merged(ranges).map(([start, to]) => ({
    start,
    end: to,
    total: text.length,
    revision,
    delivered: true,
  }));
}

/** Whether nothing else stands in the lines of such a part. */
export function isWholeLines(text: string, [start, end]: Range): boolean {
  const part = text.slice(start, end);
  const from = end - part.trimStart().length;
  const to = start + part.trimEnd().length;
  const [before = ''] = text.slice(0, from).split('\n').slice(-1);
  const [after = ''] = text.slice(to).split('\n', 1);
  return part.trim() !== '' && (before + after).trim() === '';
}

/** The lines between those too long to be read, and each of these. */
function blocksOf(text: string): Range[] {
  const blocks: { start: number; end: number; isLong: boolean }[] = [];
  let start = 0;
  for (const line of text.split(/(?<=\n)/)) {
    const [last, isLong, end] = [blocks.at(-1), isLongLine(line), start + line.length];
    if (last && !last.isLong && !isLong) last.end = end;
    else blocks.push({ start, end, isLong });
    start = end;
  }
  return blocks.map((block) => [block.start, block.end]);
}
