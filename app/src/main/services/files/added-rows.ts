// Rows that a command has put at the end of a table, or lines at that of another text. `>>` knows neither whether the last line
// has an end, nor the encoding of the others.
import { isAscii, isUtf8 } from 'node:buffer';
import { encodingOf, readableText, utf16Of, withPlainSigns } from './text-file.ts';

/** The neighbours tell the encoding: a list may hold lines of several. */
const NEIGHBOURS_BYTES = 64 * 1024;
const SHOWN_CHARS = 24;

function encodingAtEnd(text: Buffer): string | undefined {
  if (utf16Of(text)) return encodingOf(text);
  const lines = text.subarray(-NEIGHBOURS_BYTES).toString('latin1').split('\n');
  const last = lines.findLast((line) => /[^\0-\x7f]/.test(line)) ?? '';
  return last && encodingOf(Buffer.from(last, 'latin1'));
}

const encodingOfRows = (rows: Buffer, isIn16: boolean): string | undefined => {
  if (isIn16) return rows.includes(0) ? 'UTF-16' : 'UTF-8';
  return isAscii(rows) ? undefined : isUtf8(rows) ? 'UTF-8' : 'ANSI';
};

/** What is wrong with them. Empty where they fit, or stand between others. */
export function unfitRows(old: Buffer, now: Buffer): string[] {
  const rows = now.subarray(old.length);
  if (old.length === 0 || rows.length === 0 || !now.subarray(0, old.length).equals(old)) return [];
  const [was, is] = [encodingAtEnd(old), encodingOfRows(rows, utf16Of(old) !== undefined)];
  const faults = was && is && !was.startsWith(is) ? [`${was} → ${is} in the new rows`] : [];
  const plain = withPlainSigns(old);
  if (plain.at(-1) !== 10 && !/^\0?[\r\n]/.test(rows.toString('latin1', 0, 2))) {
    const [end, begin] = [plain, rows].map(readableText) as [string, string];
    const last = end.slice(end.lastIndexOf('\n') + 1).slice(-SHOWN_CHARS);
    faults.push(
      `the last line has no end: "${last}" → "${last}${begin.split(/\r?\n/, 1)[0]?.slice(0, SHOWN_CHARS)}"`,
    );
  }
  return faults;
}
