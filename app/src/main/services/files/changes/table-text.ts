// Tables that are texts, such as a CSV file: which sign parts their cells, and what a cell says in whatever form a program writes it.
import { columnName } from '../documents/cell-names.ts';
import { readableText } from '../text-file.ts';

export const EMPTY = /^(?:#?n\/?a|<na>|nan|null|none)$/i;
const DAY = /^(\d{1,4})[-./](\d{1,2})[-./](\d{1,4})(?:[ T]00:00(?::00)?)?$/;
export const isDay = (cell: string): boolean => DAY.test(cell);
const SIGNS = ['\t', ';', '|', ','];

/** "1 240", "1'240.50" and "1.240,50", but "1.240" may be little more than one. */
const GROUPED = /^-?\d{1,3}(?:(?:[\s'’]\d{3})+|(?:\.\d{3})+(?=,)|(?:,\d{3})+(?=\.))(?:[.,]\d+)?$/;
export const ungrouped = (cell: string): string =>
  GROUPED.test(cell) ? cell.replace(/[\s'’]|[.,](?=.*[.,])/g, '') : cell;

/** One text for all forms of it. */
export function meaningOf(cell: string): string {
  const text = ungrouped(cell.trim());
  if (EMPTY.test(text)) return '';
  if (/^(?:true|false)$/i.test(text)) return text.toLowerCase();
  const [, ...day] = DAY.exec(text) ?? [];
  if (day.length > 0)
    return day
      .map((part) => Number(part) % 100)
      .sort()
      .join('.');
  const number = Number(text.replace(',', '.'));
  return text && !Number.isNaN(number) ? String(number) : cell;
}

/** The sign that most rows have: a title may stand above them. A table of one column needs none. */
export function partedBy(table: string): string {
  const rows = table.split('\n', 30).filter((row) => row.trim());
  const counts = SIGNS.map((sign) => rows.filter((row) => row.includes(sign)).length);
  const most = Math.max(...counts);
  return (most * 2 > rows.length && SIGNS[counts.indexOf(most)]) || '\n';
}

/** A comma within quotes parts nothing. */
export function cellsOf(row: string, sign: string): string[] {
  if (!row.includes('"')) return row.split(sign);
  const open = row.replace(/"[^"]*"/g, (quoted) => quoted.slice(1, -1).replaceAll(sign, '\0'));
  return open.split(sign).map((cell) => cell.replaceAll('\0', sign));
}

/** Each row has as many cells as the first: Excel's "Unicode text" and other old exports are called `.txt`. */
export function hasColumns(text: Buffer): boolean {
  const table = readableText(text);
  const sign = partedBy(table);
  const rows = table.split('\n', 30).filter((row) => row.trim());
  const [first = 1, ...widths] = rows.map((row) => cellsOf(row, sign).length);
  return first > 1 && widths.filter((width) => width === first).length * 2 > widths.length;
}

/** The same table, its cells parted by tabs. */
export function tableText(table: string): string {
  const sign = partedBy(table);
  const rows = table.replace(/^\ufeff/, '').split(/\r?\n/);
  return rows.map((row) => cellsOf(row, sign).join('\t')).join('\n');
}

/**
 * Where the head of a table stands: above it may be a title, or the number of an account. A single row may be far longer than the
 * others.
 */
export function headAt(rows: readonly (readonly string[])[]): number {
  const filled = rows.map((row) => row.filter((cell) => cell.trim()).length);
  const [, width = 0] = filled.toSorted((one, other) => other - one);
  return Math.max(
    0,
    filled.findIndex((count) => count * 2 > width),
  );
}

/** So many rows tell the form of a column. */
const LOOKED_AT = 100;
/** "0" for each bare number, but a year is none: "2026" stands above amounts. */
function formOf(cell = ''): string {
  const text = cell.trim();
  if (/^(?:19|20)\d\d$/.test(text)) return 'year';
  return /^-?\d[\d.,\s'’]*$/.test(text) && !isDay(text) ? '0' : text.replace(/\d+/g, '0');
}

/** Some lists begin with their first row, such as "Möwe;4;4200". The days of a month, "Name;1;2;3", are a head. */
export function hasHead([first = [], ...others]: readonly (readonly string[])[]): boolean {
  const rows = others.slice(0, LOOKED_AT);
  const values = first.filter((cell, at) => {
    const below = rows.flatMap((row) => (row[at]?.trim() ? formOf(row[at]) : []));
    return /\d/.test(cell) && below.filter((form) => form === formOf(cell)).length * 2 > below.length;
  });
  const isCounted = values.length > 2 && values.every((cell, at) => Number(cell) === Number(values[0]) + at);
  return values.length === 0 || isCounted;
}

/** Where there is no head, the columns are named as in a workbook. */
export const withHead = (rows: readonly (readonly string[])[]): readonly (readonly string[])[] =>
  hasHead(rows) ? rows : [(rows[0] ?? []).map((_, column) => columnName(column)), ...rows];
