// Which cells are others now in the old rows of a table, be it a text, in a letter or in a workbook.
import { columnName } from '../documents/cell-names.ts';
import type { DocumentRead } from '../documents/document-read.ts';
import { NAMES } from '../documents/named-cells.ts';
import { readableText } from '../text-file.ts';
import { without } from './changed-words.ts';
import { newForms } from './new-forms.ts';
import { cellsInWords, type Rows, type TableChange, tableChange } from './table-change.ts';
import { cellsOf, hasHead, headAt, partedBy, withHead } from './table-text.ts';

type Sheets = NonNullable<DocumentRead['cells']>;

/** Of a million rows so many are compared at once. */
const SLICE_ROWS = 20_000;

function linesOf(table: Buffer) {
  const text = readableText(table).replace(/^\ufeff/, '');
  const sign = partedBy(text);
  const cellsIn = (line = '') => cellsOf(line, sign);
  const all = text.split(/\r?\n/).filter((line) => line.trim());
  const first = all.slice(0, 100).map(cellsIn);
  const at = headAt(first);
  const top = first.slice(at);
  const [names = []] = withHead(top);
  return { names, lines: all.slice(hasHead(top) ? at + 1 : at), length: all.length - at, cellsIn };
}
type Lines = ReturnType<typeof linesOf>;

/** Of a long table only the lines that have changed are ever held in memory cell by cell. */
function* pieces(old: Lines, now: Lines): Generator<[Rows, Rows]> {
  const isLong = Math.max(old.lines.length, now.lines.length) > SLICE_ROWS;
  const go = isLong ? without(old.lines, now.lines) : old.lines;
  const come = isLong ? without(now.lines, old.lines) : now.lines;
  for (let at = 0; at < Math.max(go.length, come.length); at += SLICE_ROWS)
    yield [go.slice(at, at + SLICE_ROWS).map(old.cellsIn), come.slice(at, at + SLICE_ROWS).map(now.cellsIn)];
}

function changeOfText(...tables: readonly [before: Buffer, after: Buffer]): TableChange {
  const [old, now] = tables.map(linesOf) as [Lines, Lines];
  const change = tableChange([old.names, now.names], pieces(old, now));
  return { ...change, counts: [old.length, now.length] };
}

/** Of two states of a table that is a text: which of its old cells are others. */
export const changedCells = (before: Buffer, after: Buffer): string[] =>
  cellsInWords(changeOfText(before, after));

/** The same, and which of these have only another form. */
export function changedTable(...tables: readonly [before: Buffer, after: Buffer]) {
  const change = changeOfText(...tables);
  return { cells: cellsInWords(change), forms: newForms(tables, change) };
}

/** The tables of a letter: each row is a line, its cells parted by tabs. */
const tablesIn = (letter: string): Rows[] =>
  letter
    .split('\n')
    .map((line) => (line.includes('\t') ? line : ''))
    .join('\n')
    .split(/\n{2,}/)
    .filter((table) => table.trim())
    // The first cell of the head may well be empty.
    .map((table) => table.split('\n').flatMap((row) => (row ? [row.split('\t')] : [])));

function changedIn(...tables: readonly [old: Rows, now: Rows]): string[] {
  const [[names = [], ...old], [newNames = [], ...now]] = tables.map(withHead) as [Rows, Rows];
  const change = tableChange([names, newNames], [[old, now]]);
  return cellsInWords({ ...change, counts: [tables[0].length, tables[1].length] });
}

export function changedInTables(old: string, now: string): string[] {
  const tables = tablesIn(now);
  return tablesIn(old).flatMap((table, at) => changedIn(table, tables[at] ?? table));
}

/** As people see it: a formula is the same, whatever it works out, and a sign in front only says that a number is text. */
const shown = (cell = ''): string => (cell.startsWith('=') ? '=…' : cell.replace(/^'/, ''));

function rowsOfSheet(sheet: Rows): Rows {
  const rows = sheet.flatMap((row) => [Array.from(row, shown)]);
  const [head = [], ...others] = rows.slice(headAt(rows));
  return [head.map((name, column) => name || columnName(column)), ...others];
}

/** The same of a workbook, and the sheets that are gone: "Prices!Name: Zoë → Zoe (165)". */
export function changedInSheets(old: Sheets, now: Sheets): string[] {
  const names = [...now.keys()];
  const isOne = [...old.keys()].filter((name) => name !== NAMES).length === 1;
  return [...old].flatMap(([name, rows], at) => {
    const inPlace = names[at] ?? '';
    const other = now.get(name) ?? (old.has(inPlace) ? undefined : now.get(inPlace));
    if (name === NAMES) return [];
    if (!other) return `${name}: gone`;
    const told = changedIn(rowsOfSheet(rows), rowsOfSheet(other));
    return isOne ? told : told.map((cells) => `${name}!${cells}`);
  });
}
