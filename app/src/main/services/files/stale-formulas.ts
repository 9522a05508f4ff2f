// Formulas of a workbook that have stayed as they were while rows came, went or moved. An office program changes them with the
// rows; openpyxl leaves each as it was, so a sum may lack the new row. Only the agent can say whether that is meant. Nor does a
// sum count what has been written as text.
import { placesNow } from './changed-words.ts';
import type { DocumentRead } from './document-looks.ts';
import { columnOf, NAMES, nameOf } from './sheet-text.ts';

/** Whoever has left so many hears enough. */
const TOLD_MAX = 12;

type Rows = readonly (readonly string[] | undefined)[];

/** One cell or several, maybe of another sheet. */
const CELLS =
  /(?:('(?:[^']|'')+'|[\p{L}\p{N}_.]+)!)?\$?\b([A-Z]{1,3})\$?(\d+)\b(?!\()(?::\$?([A-Z]{1,3})\$?(\d+))?/gu;
const isFormula = (cell = ''): boolean => cell.startsWith('=');
const isNumber = (cell = ''): boolean => /\d/.test(cell) && !Number.isNaN(Number(cell));

/** As it stands in its cell: there it names others by their places, and here by how far away they are. */
const written = (formula: string, row: number, column: number): string =>
  formula.replace(
    /\[(\$?)(-?\d+),(\$?)(-?\d+)\]/g,
    (_, holdsColumn, across, holdsRow, down) =>
      `${holdsColumn}${nameOf(Number(across) + (holdsColumn ? 1 : column + 1))}${holdsRow}${Number(down) + (holdsRow ? 0 : row)}`,
  );

/** What a row says, whatever its formulas work out. */
const wordsOf = (row: readonly string[] = []): string =>
  Array.from(row, (cell) => (isFormula(cell) ? '=' : cell))
    .join('\t')
    .trimEnd();

interface Sheet {
  readonly rows: Rows;
  readonly rowsNow: Rows;
  /** For each old row where it stands now, and the other way round. */
  readonly places: readonly (number | undefined)[];
  readonly before: ReadonlyMap<number | undefined, number>;
}

/** The cells that a formula names. */
interface Range {
  readonly first: number;
  readonly last: number;
  readonly columns: readonly number[];
}

const isIn = ({ first, last }: Range, row = first): boolean => row >= first && row <= last;

function lastFilled(rows: Rows, { first, last, columns }: Range, stays: (row: number) => boolean): number {
  for (let row = Math.min(last, rows.length - 1); row >= first; row--)
    if (stays(row) && columns.some((column) => rows[row]?.[column])) return row;
  return first;
}

/** The first row below is new, and one more like those that are counted. */
function isFollowed({ rowsNow, before }: Sheet, { last, columns }: Range): boolean {
  const [counted = [], next = []] = rowsNow.slice(last, last + 2);
  const isLike = (column: number) =>
    isFormula(next[column]) ? next[column] === counted[column] : isNumber(next[column]);
  return !before.has(last + 1) && columns.some(isLike);
}

/** What the range leaves out now, or counts besides. Its ends tell, since what lies between moves with them. */
function otherRow(sheet: Sheet, range: Range, mayGrow: boolean): string {
  const { rows, rowsNow, places, before } = sheet;
  const end = lastFilled(rows, range, (row) => places[row] !== undefined);
  const out = [end, range.first].find((row) => !isIn(range, places[row]));
  if (out !== undefined) return `leaves out row ${places[out]}`;
  const endNow = lastFilled(rowsNow, range, (row) => before.has(row));
  if (!isIn(range, before.get(endNow))) return `counts row ${endNow}`;
  return mayGrow && isFollowed(sheet, range) ? `leaves out row ${range.last + 1}` : '';
}

/** Numbers that stand there as text, where one was before or stands above: "Costs!D10 is text: 300 000,50". */
const textNumbers = (name: string, { rows, rowsNow, before }: Sheet): string[] =>
  rowsNow.flatMap((cells = [], row) =>
    cells.flatMap((cell, column) => {
      if (!cell.startsWith("'")) return [];
      const old = rows[before.get(row) ?? -1]?.[column];
      return isNumber(old || rowsNow[row - 1]?.[column])
        ? `${name}!${nameOf(column + 1)}${row} is text: ${cell.slice(1)}`
        : [];
    }),
  );

/** Each with its place and a row that it leaves out or counts besides: "Costs!C14 =SUM(C2:C12) leaves out row 13". */
export function staleFormulas({ cells: old }: DocumentRead, { cells: now }: DocumentRead): string[] {
  const sheets = new Map<string, Sheet>();
  for (const [name, rows] of old ?? []) {
    const rowsNow = now?.get(name);
    const places = rowsNow && placesNow(Array.from(rows, wordsOf), Array.from(rowsNow, wordsOf));
    if (places)
      sheets.set(name, { rows, rowsNow, places, before: new Map(places.map((place, row) => [place, row])) });
  }

  const otherIn = (formula: string, own: string, row: number): string | undefined => {
    for (const [, named, left = '', top, right = left, bottom] of formula.matchAll(CELLS)) {
      const name = named?.replace(/^'|'$/g, '').replaceAll("''", "'") ?? own;
      const sheet = sheets.get(name);
      const columns = Array.from(
        { length: columnOf(right) - columnOf(left) + 1 },
        (_, at) => columnOf(left) + at,
      );
      const range = { first: Number(top), last: Number(bottom ?? top), columns };
      // The sum of a row, or a balance so far, counts no row below its own.
      const mayGrow = bottom !== undefined && !(range.last === row && name === own);
      const other = sheet && otherRow(sheet, range, mayGrow);
      if (other) return other;
    }
    return undefined;
  };

  const found = [...sheets].flatMap(([name, { rows, rowsNow, places }]) =>
    rows.flatMap((cells = [], row) =>
      cells.flatMap((cell, column) => {
        const place = places[row];
        if (!isFormula(cell) || place === undefined) return [];
        const formula = written(cell, row, column);
        if (written(rowsNow[place]?.[column] ?? '', place, column) !== formula) return [];
        const other = otherIn(formula, name, row);
        const label = name === NAMES ? cells[0] : `${name}!${nameOf(column + 1)}${place}`;
        return other ? `${label} ${formula} ${other}` : [];
      }),
    ),
  );
  found.push(...[...sheets].flatMap(([name, sheet]) => textNumbers(name, sheet)));
  const more = found.length - TOLD_MAX;
  return more > 0 ? [...found.slice(0, TOLD_MAX), `and ${more} more`] : found;
}
