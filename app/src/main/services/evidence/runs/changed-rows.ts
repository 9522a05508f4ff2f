// What a script has changed in a long table. Few scripts change more than some rows, and a card can show these.
import { type ChangedLines, changedLines } from '../../files/changes/changed-words.ts';
import { readableText, withPlainSigns } from '../../files/text-file.ts';

const STEP_BYTES = 64 * 1024;
const LINE_END = 10;

/** How many bytes two states have in common; `from` their beginning, or their end. */
function common(one: Buffer, other: Buffer, from: 'START' | 'END', most: number): number {
  const part = (bytes: Buffer, at: number, length: number) => {
    const begin = from === 'START' ? at : bytes.length - at - length;
    return bytes.subarray(begin, begin + length);
  };
  let same = 0;
  for (let step = STEP_BYTES; step >= 1; step = Math.floor(step / 16))
    while (same + step <= most && part(one, same, step).equals(part(other, same, step))) same += step;
  return same;
}

/** Up to here a table is looked through row by row, for which everything else waits: some 50 ms for each megabyte. */
const ROWS_MAX_BYTES = 4 * 1024 * 1024;
/** In whatever encoding. The last entry of a JSON list gets its comma with the next one. */
const rowsOf = (table: Buffer): string[] =>
  table
    .toString('latin1')
    .split('\n')
    .map((row) => row.replace(/,?\r?$/, ''));

/** Whether all that stood there is there still: something was only added, at the end or between. */
export function keepsAll(before: Buffer, after: Buffer): boolean {
  const [old, now] = [withPlainSigns(before), withPlainSigns(after)];
  if (now.length < old.length) return false;
  const start = common(old, now, 'START', old.length);
  if (start + common(old, now, 'END', old.length - start) === old.length) return true;
  if (now.length > ROWS_MAX_BYTES || old.includes(0)) return false;
  const rows = rowsOf(old);
  let found = 0;
  for (const row of rowsOf(now)) if (row === rows[found]) found += 1;
  return found === rows.length;
}

/** The rows that go and come, in whatever encoding. Nothing where they can't be read. */
export function changedRows(before: Buffer, after: Buffer): ChangedLines | undefined {
  const [old, now] = [withPlainSigns(before), withPlainSigns(after)];
  const shorter = Math.min(old.length, now.length);
  const differs = common(old, now, 'START', shorter);
  const start = differs === 0 ? 0 : old.lastIndexOf(LINE_END, differs - 1) + 1;
  const tail = old.length - common(old, now, 'END', shorter - start);
  const end = old.indexOf(LINE_END, tail) + 1 || old.length;
  const [go, come] = [old.subarray(start, end), now.subarray(start, now.length - (old.length - end))];
  const isLookedThrough = [go, come].every((rows) => rows.length <= ROWS_MAX_BYTES && !rows.includes(0));
  return isLookedThrough ? changedLines(readableText(go), readableText(come)) : undefined;
}
