// Rows that a command has added to a table, mostly at its end, or lines at that of another text. `>>` knows neither whether the
// last line has an end, nor the encoding of the others, and no program in which form the others hold a number or a day.
import { isAscii, isUtf8 } from 'node:buffer';
import { encodingOf, readableText, utf16Of, withPlainSigns } from '../text-file.ts';
import { tableText, withHead } from './table-text.ts';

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

/** So many tell the form of a column, and more are not looked at. */
const [FEW, MANY] = [3, 50];
const DIGITS = /^\d+$/;
const DAY = /^\d{1,4}([./-])\d\d?\1\d{2,4}$/;
const WITH_COMMA = /^-?[\d. ]*\d,\d\d?$/;
const WITH_POINT = /^-?[\d, ]*\d\.\d\d?$/;

/** "Y-d-d" or "d.d.Y" */
const orderOf = (day: string): string => day.replace(/\d{4}/, 'Y').replace(/\d+/g, 'd');

/** What a cell of this column would be that stands for the same as the others and is written otherwise. */
function otherForm(cells: readonly string[]): ((cell: string) => boolean) | undefined {
  const all = (form: RegExp) => cells.length >= FEW && cells.every((cell) => form.test(cell));
  const [{ length } = '', ...others] = cells;
  const isPadded = others.every((cell) => cell.length === length) && cells.some((cell) => /^0\d/.test(cell));
  if (all(DIGITS)) return isPadded ? (cell) => DIGITS.test(cell) && cell.length < length : undefined;
  if (all(DAY)) return (cell) => DAY.test(cell) && !cells.some((day) => orderOf(day) === orderOf(cell));
  if (all(WITH_COMMA)) return (cell) => WITH_POINT.test(cell);
  return all(WITH_POINT) ? (cell) => WITH_COMMA.test(cell) : undefined;
}

/** For each column an example: "No: 1700 in a new row, and 001699 above". */
export function unfitCells(
  names: readonly string[],
  old: readonly (readonly string[])[],
  added: readonly (readonly string[])[],
): string[] {
  return names.flatMap((name, at) => {
    const cells = old.slice(-MANY).flatMap((row) => row[at]?.trim() || []);
    const isOther = added.length > 0 && otherForm(cells);
    const cell = isOther && added.map((row) => row[at]?.trim() ?? '').find(isOther);
    return cell ? `${name}: ${cell} in a new row, and ${cells.at(-1)} above` : [];
  });
}

/** The same of rows at the end. */
export function unfitCellsAtEnd(old: Buffer, now: Buffer): string[] {
  if (utf16Of(old)) return [];
  const rowsIn = (table: Buffer) =>
    tableText(readableText(table))
      .split('\n')
      .filter((row) => row.trim())
      .map((row) => row.split('\t'));
  const [names = []] = withHead(rowsIn(old.subarray(0, NEIGHBOURS_BYTES)));
  // The first one may be cut, or the head itself.
  const [, ...rows] = rowsIn(old.subarray(-NEIGHBOURS_BYTES));
  return unfitCells(names, rows, rowsIn(now.subarray(old.length)));
}
