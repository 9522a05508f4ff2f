// Formulas of a workbook that count other cells than before, because a program has put rows in or taken some out. An office
// program changes the formulas with the rows; openpyxl leaves each as it was, so a sum lacks the new row, and nobody sees it.
import type { DocumentRead } from './document-looks.ts';

type Rows = readonly (readonly string[] | undefined)[];

/** The last rows, which stand higher or lower by so many now. `from`: the first of them, in its old place. */
interface Moved {
  readonly by: number;
  readonly from: number;
}

/** One cell or several, maybe of another sheet, in a formula whose rows are `fixed`. */
const PLACES = /(?:('(?:[^']|'')+'|[\p{L}\p{N}_.]+)!)?\[([^,]+),\$(\d+)\](?::\[[^,]+,\$(\d+)\])?/gu;
const isFormula = (cell = ''): boolean => cell.startsWith('=');
const isNumber = (cell = ''): boolean => /\d/.test(cell) && !Number.isNaN(Number(cell));

/** As the formula stands in the cell: it names its rows by their numbers. */
const fixed = (formula: string, row: number): string =>
  formula.replace(/,(-?\d+)\]/g, (_, away) => `,$${row + Number(away)}]`);

function movedRows(old: Rows, now: Rows): Moved {
  const plain = (row: readonly string[] = []) =>
    row
      .map((cell) => (isFormula(cell) ? '=' : cell))
      .join('\t')
      .trimEnd();
  const by = now.length - old.length;
  if (by === 0) return { by, from: old.length };
  const height = Math.min(old.length, now.length);
  // Where all rows are worked out alike, those at the end are the new ones.
  let above = 0;
  while (above < height && old[above]?.join('\t') === now[above]?.join('\t')) above++;
  let same = 0;
  while (above + same < height && plain(old.at(-same - 1)) === plain(now.at(-same - 1))) same++;
  return { by, from: old.length - same };
}

const columnName = (at: number): string =>
  at < 0 ? '' : columnName(Math.floor(at / 26) - 1) + String.fromCharCode(65 + (at % 26));

/** Their places, such as "Prices!C12". */
export function staleFormulas({ cells: old }: DocumentRead, { cells: now }: DocumentRead): string[] {
  if (!old || !now) return [];
  const moved = new Map([...old].map(([name, rows]) => [name, movedRows(rows, now.get(name) ?? [])]));
  if ([...moved.values()].every(({ by }) => by === 0)) return [];

  /** A number, or worked out like the one above it. */
  const isOneMore = (rows: Rows = [], row: number, column: number): boolean => {
    const [above, cell] = [rows[row - 1]?.[column], rows[row]?.[column]];
    return isFormula(cell) ? cell === above : isNumber(cell);
  };

  /** Whether other cells stand there now, or one more right below those that are counted. */
  const isStale = (formula: string, own: string, row: number, at: number): boolean =>
    [...formula.matchAll(PLACES)].some(([, named, column = '', first, last]) => {
      const sheet = named?.replace(/^'|'$/g, '').replaceAll("''", "'") ?? own;
      const { by, from } = moved.get(sheet) ?? { by: 0, from: 0 };
      const end = Number(last ?? first);
      if (by === 0 || end >= (old.get(sheet)?.length ?? 0)) return false;
      const counted = column.startsWith('$') ? Number(column.slice(1)) : at + Number(column);
      const rows = now.get(sheet) ?? [];
      const changed = from + Math.min(by, 0);
      // A balance, or the sum of a row, counts no row below its own.
      const isOfRow = end === row && (sheet === own || first === last);
      if (end < changed)
        return last !== undefined && end === from - 1 && !isOfRow && isOneMore(rows, from, counted);
      // A sum is right, too, where it counts only empty cells too many or too few.
      const isWhole = last !== undefined && Number(first) <= changed;
      const between = rows.slice(Math.min(end, end + by) + 1, Math.max(end, end + by) + 1);
      return !isWhole || between.some((cells) => cells?.[counted]);
    });

  return [...old].flatMap(([name, rows]) => {
    const { by, from } = moved.get(name) as Moved;
    return rows.flatMap((row = [], number) =>
      row.flatMap((cell, at) => {
        const isGone = number < from && number >= from + by;
        if (!isFormula(cell) || isGone) return [];
        const place = number < from ? number : number + by;
        const formula = fixed(cell, number);
        const isUnchanged = fixed(now.get(name)?.[place]?.[at] ?? '', place) === formula;
        return isUnchanged && isStale(formula, name, number, at) ? `${name}!${columnName(at)}${place}` : [];
      }),
    );
  });
}
