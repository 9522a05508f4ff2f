// Formulas of a workbook that have stayed as they were while rows or columns came, went or moved. An office program changes them
// with these; openpyxl leaves each as it was, so a sum may lack the new row. Only the agent can say whether that is meant. Numbers
// that are written as text are told here, too, since no sum counts them.
import { byName, columnName, columnOf } from '../documents/cell-names.ts';
import type { DocumentRead } from '../documents/document-read.ts';
import { NAMES } from '../documents/named-cells.ts';
import { placesNow } from './changed-words.ts';

type Rows = readonly (readonly string[] | undefined)[];

/** One cell or several, maybe of another sheet. */
const CELLS =
  /(?:('(?:[^']|'')+'|[\p{L}\p{N}_.]+)!)?\$?\b([A-Z]{1,3})\$?(\d+)\b(?!\()(?::\$?([A-Z]{1,3})\$?(\d+))?/gu;
const sheetNamed = (name = ''): string => name.replace(/^'|'$/g, '').replaceAll("''", "'");
const isFormula = (cell = ''): boolean => cell.startsWith('=');
/** Or a day, which is one, too. */
const isNumber = (cell = ''): boolean => /^-?\d[-+\d.:E ]*$/.test(cell);

/** What a row or a column says, whatever its formulas work out. */
const wordsOf = (line: readonly string[] = []): string =>
  Array.from(line, (cell) => (isFormula(cell) ? '=' : cell))
    .join('\t')
    .trimEnd();

/** The rows of a sheet, or its columns. */
interface Lines {
  readonly old: Rows;
  readonly now: Rows;
  /** For each old one where it stands now, and the other way round. */
  readonly places: readonly (number | undefined)[];
  readonly before: ReadonlyMap<number | undefined, number>;
  readonly isOfRows: boolean;
}

const nameIn = ({ isOfRows }: Lines, line: number): string =>
  isOfRows ? `row ${line}` : `column ${columnName(line)}`;

function linesOf(old: Rows, now: Rows, isOfRows: boolean): Lines {
  const places = placesNow(Array.from(old, wordsOf), Array.from(now, wordsOf));
  const before = new Map(places.map((place, line) => [place, line]));
  return { old, now, places, before, isOfRows };
}

/** Where each row is filled, and nothing more. */
function columnsOf(rows: Rows): Rows {
  const width = rows.reduce((most, row = []) => Math.max(most, row.findLastIndex(Boolean) + 1), 0);
  return Array.from({ length: width }, (_, column) => Array.from(rows, (row) => row?.[column] ?? ''));
}

interface Sheet {
  readonly rows: Lines;
  /** Only where one has come or gone. */
  readonly columns?: Lines;
}

function sheetOf(old: Rows, now: Rows): Sheet {
  const rows = linesOf(old, now, true);
  const [before, after] = [columnsOf(old), columnsOf(now)];
  if (before.length === after.length) return { rows };
  return { rows, columns: linesOf(before, after, false) };
}

/** The cells that a formula names: of these rows what stands in these columns, or the other way round. */
interface Range {
  readonly first: number;
  readonly last: number;
  readonly from: number;
  readonly to: number;
}

const isIn = ({ first, last }: Range, line = first): boolean => line >= first && line <= last;

function holds(line: readonly string[] = [], { from, to }: Range, isMeant: (at: number) => boolean): boolean {
  for (let at = from; at <= Math.min(to, line.length - 1); at++) if (isMeant(at)) return true;
  return false;
}

function lastFilled(lines: Rows, range: Range, stays: (line: number) => boolean): number {
  for (let at = Math.min(range.last, lines.length - 1); at >= range.first; at--)
    if (stays(at) && holds(lines[at], range, (place) => Boolean(lines[at]?.[place]))) return at;
  return range.first;
}

/**
 * The first one behind is new, and one more like those that are counted. A row may also have been put below the total. Only a
 * formula passes over words.
 */
function follower({ now, before, isOfRows }: Lines, range: Range, isFormulas: boolean): number | undefined {
  const counted = now[range.last] ?? [];
  const isTotal = (cell = '', at = 0) => !cell || (isFormula(cell) && cell !== counted[at]);
  let next = range.last + 1;
  while (isOfRows && before.has(next) && !holds(now[next], range, (at) => !isTotal(now[next]?.[at], at)))
    next++;
  const cells = now[next] ?? [];
  const isLike = (at: number) =>
    isFormula(cells[at]) ? cells[at] === counted[at] : isFormulas ? isNumber(cells[at]) : Boolean(cells[at]);
  return !before.has(next) && holds(cells, range, isLike) ? next : undefined;
}

/** What the range leaves out now, or counts besides. Its ends tell, since what lies between moves with them. */
function otherLine(lines: Lines, range: Range, mayGrow: boolean, isFormulas: boolean): string {
  const { old, now, places, before } = lines;
  const end = lastFilled(old, range, (line) => places[line] !== undefined);
  const out = [end, range.first].map((line) => places[line]).find((place) => !isIn(range, place));
  if (out !== undefined) return `leaves out ${nameIn(lines, out)}`;
  const endNow = lastFilled(now, range, (line) => before.has(line));
  if (!isIn(range, before.get(endNow))) return `counts ${nameIn(lines, endNow)}`;
  const next = mayGrow ? follower(lines, range, isFormulas) : undefined;
  return next === undefined ? '' : `leaves out ${nameIn(lines, next)}`;
}

/** A new row whose formulas are those of the row above, word for word: "Costs!E11 =C10-D10 leaves out row 11". */
const copiedFormulas = (name: string, { rows }: Sheet): string[] =>
  rows.now.flatMap((cells = [], row) =>
    cells.flatMap((cell, column) => {
      const above = rows.now[row - 1]?.[column] ?? '';
      if (rows.before.has(row) || !isFormula(cell) || cell === above) return [];
      const formula = byName(cell, row, column);
      const countsOwnRow = new RegExp(`[A-Z]\\$?${row - 1}(?!\\d)`).test(formula);
      return countsOwnRow && formula === byName(above, row - 1, column)
        ? `${name}!${columnName(column)}${row} ${formula} leaves out row ${row}`
        : [];
    }),
  );

const headOf = (rows: Rows, column = -1): string | undefined => rows.find((row) => row?.[column])?.[column];

/** Numbers that stand there as text, where one was before or stands above: "Costs!D10 is text: 300 000,50". */
const textNumbers = (name: string, { rows, columns }: Sheet): string[] =>
  rows.now.flatMap((cells = [], row) =>
    cells.flatMap((cell, column) => {
      if (!cell.startsWith("'")) return [];
      const oldColumn = columns ? columns.before.get(column) : column;
      // Under another heading stands something else.
      if (headOf(rows.old, oldColumn) !== headOf(rows.now, column)) return [];
      const old = rows.old[rows.before.get(row) ?? -1]?.[oldColumn ?? -1];
      return isNumber(old || rows.now[row - 1]?.[column])
        ? `${name}!${columnName(column)}${row} is text: ${cell.slice(1)}`
        : [];
    }),
  );

/** What a sheet has beside its cells, and openpyxl leaves out when it copies one. */
const BESIDE_CELLS = /^(?:A rule for colours|A drop-down list|A chart in .*)$/;

/** A template may have been emptied, and the copy's title is another one. A sum for each name has fewer columns. */
function isCopy(rows: Rows, model: Rows): boolean {
  const words = rows.flatMap((row = [], at) =>
    row.flatMap((cell, column) => (/^\p{L}/u.test(cell) ? [cell === model[at]?.[column]] : [])),
  );
  const isAlike = words.filter(Boolean).length > words.length / 2;
  return isAlike && columnsOf(rows).length === columnsOf(model).length;
}

/** "A drop-down list ='March'!D3:D40 leaves out the sheet April" */
function leftOutOfCopies(old: ReadonlyMap<string, Rows>, now: ReadonlyMap<string, Rows>): string[] {
  const named = (now.get(NAMES) ?? []).flatMap(([name = '', cells = ''] = [], row) => {
    const formula = byName(cells, row, 1);
    const [, sheet = ''] = [...formula.matchAll(CELLS)][0] ?? [];
    return BESIDE_CELLS.test(name) ? { name, formula, sheet: sheetNamed(sheet) } : [];
  });
  return [...now].flatMap(([copy, rows]) => {
    const [model] = old.has(copy)
      ? []
      : ([...now].find(([name, each]) => old.has(name) && isCopy(rows, each)) ?? []);
    const own = named
      .filter(({ sheet }) => sheet === copy)
      .map(({ name }) => name.replace(copy, model ?? ''));
    const left = named.filter(({ name, sheet }) => sheet === model && !own.includes(name));
    return [...new Map(left.map(({ name, formula }) => [name, formula]))].map(
      ([name, formula]) => `${name} ${formula} leaves out the sheet ${copy}`,
    );
  });
}

/** Each with its place and a row or column that it leaves out or counts besides: "Costs!C14 =SUM(C2:C12) leaves out row 13". */
export function staleFormulas({ cells: old }: DocumentRead, { cells: now }: DocumentRead): string[] {
  const sheets = new Map<string, Sheet>();
  for (const [name, rows] of old ?? []) {
    const rowsNow = now?.get(name);
    if (rowsNow) sheets.set(name, sheetOf(rows, rowsNow));
  }

  const otherIn = (formula: string, own: string, row: number, column: number): string | undefined => {
    for (const [, named, start = '', top, end = start, bottom] of formula.matchAll(CELLS)) {
      const name = sheetNamed(named) || own;
      const sheet = sheets.get(name);
      if (!sheet && old?.has(name)) return `counts the sheet ${name}, which is gone`;
      if (!sheet) continue;
      const [left, right] = [columnOf(start), columnOf(end)];
      const down = { first: Number(top), last: Number(bottom ?? top), from: left, to: right };
      const across = { first: left, last: right, from: down.first, to: down.last };
      // The sum of a row, or a balance so far, counts no row below its own.
      const isAtEnd = name === own && down.last === row;
      const isBesideEnd = name === own && right === column;
      const other =
        otherLine(sheet.rows, down, bottom !== undefined && !isAtEnd, own !== NAMES) ||
        (sheet.columns && otherLine(sheet.columns, across, left !== right && !isBesideEnd, own !== NAMES));
      if (other) return other;
    }
    return undefined;
  };

  const found = [...sheets].flatMap(([name, { rows, columns }]) =>
    rows.old.flatMap((cells = [], row) =>
      cells.flatMap((cell, column) => {
        const [place, at] = [rows.places[row], columns ? columns.places[column] : column];
        if (!isFormula(cell) || place === undefined || at === undefined) return [];
        const formula = byName(cell, row, column);
        if (byName(rows.now[place]?.[at] ?? '', place, at) !== formula) return [];
        const other = otherIn(formula, name, row, column);
        const label = name === NAMES ? cells[0] : `${name}!${columnName(at)}${place}`;
        return other ? `${label} ${formula} ${other}` : [];
      }),
    ),
  );
  for (const [name, sheet] of sheets) found.push(...copiedFormulas(name, sheet), ...textNumbers(name, sheet));
  return old && now ? [...found, ...leftOutOfCopies(old, now)] : found;
}
