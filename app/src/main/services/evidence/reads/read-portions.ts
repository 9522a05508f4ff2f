// Where in a file the thing lies that an agent received. What can't be proven gives no portion.
import { isDigest } from '../../../../control-core/records/digests.ts';
import { claudeLinesOf } from './claude-blocks.ts';
import type { FileSnapshot } from './disk-snapshots.ts';
import { lineEndOffset, type Portion } from './read-records.ts';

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

/** The output of a command, when it stands in the file exactly once: a repeated fragment has no position. */
export function outputPortion({ text, revision }: FileSnapshot, output: string): Portion | null {
  const start = text.indexOf(output);
  if (output !== text && (start < 0 || text.includes(output, start + 1))) return null;
  return {
    start,
    end: start + output.length,
    total: text.length,
    revision,
    fullFile: output === text,
    delivered: true,
  };
}
