// Which cells of a table are others now in the rows that were there before. A program that reads days, prices or letters with
// accents in its own way changes far more of them than was ordered, and only the agent knows what was.
import type { DocumentRead } from './document-looks.ts';
import { tableText } from './new-forms.ts';
import { NAMES, nameOf } from './sheet-text.ts';
import { readableText } from './text-file.ts';

type Rows = readonly (readonly string[])[];
type Sheets = NonNullable<DocumentRead['cells']>;

const rowsOf = (table: Buffer): Rows =>
  tableText(readableText(table))
    .split('\n')
    .filter((row) => row.trim())
    .map((row) => row.split('\t'));

/** By what stands there in one row only. */
function placesOf(rows: Rows, column: number): Map<string, number> {
  const places = new Map<string, number>();
  const again = new Set<string>();
  for (const [row, cells] of rows.entries()) {
    const cell = cells[column] ?? '';
    if (places.has(cell)) again.add(cell);
    places.set(cell, row);
  }
  for (const cell of ['', ...again]) places.delete(cell);
  return places;
}

/** Each old row and what it is now. It is known by the column that tells most of them apart, such as a number or a name. */
function pairsOf(old: Rows, now: Rows, columns: readonly (readonly [number, number])[]) {
  const found = columns.map(([from, to]) => {
    const places = placesOf(now, to);
    return [...placesOf(old, from)].flatMap(([cell, row]) => {
      const place = places.get(cell);
      return place === undefined ? [] : [[old[row] ?? [], now[place] ?? []] as const];
    });
  });
  return found.sort((one, other) => other.length - one.length)[0] ?? [];
}

/** "rows: 1241 → 831". None where a single one is gone, as by most orders. */
const goneIn = ({ length: old }: Rows, { length: now }: Rows): string[] =>
  old - now > 1 ? [`rows: ${old} → ${now}`] : [];
export const goneRows = (before: Buffer, after: Buffer): string[] => goneIn(rowsOf(before), rowsOf(after));

/** For each column how many, and an example: "Name: Zoë → Zoe (165)". */
export const changedCells = (before: Buffer, after: Buffer): string[] =>
  changedIn(rowsOf(before), rowsOf(after));

function changedIn([names = [], ...old]: Rows, [newNames = [], ...now]: Rows): string[] {
  const gone: string[] = [];
  const columns = names.flatMap((name, at) => {
    const isRenamed = !newNames.includes(name) && at in newNames && !names.includes(newNames[at] ?? '');
    const place = newNames[at] === name || isRenamed ? at : newNames.indexOf(name);
    if (place >= 0) return [[at, place] as const];
    const filled = old.filter((cells) => cells[at]?.trim()).length;
    if (filled > 0) gone.push(`${name}: gone (${filled})`);
    return [];
  });
  const pairs = pairsOf(old, now, columns);
  const found = columns.flatMap(([from, to]) => {
    const others = pairs.filter(([mine, theirs]) => (mine[from] ?? '') !== (theirs[to] ?? ''));
    // Of prices that are all new one tells best what has become of their form.
    const first = others.find(([mine, theirs]) => mine[from]?.length !== theirs[to]?.length) ?? others[0];
    return first ? { name: names[from], was: first[0][from], is: first[1][to], count: others.length } : [];
  });
  // Most orders change a single cell.
  if (gone.length === 0 && found.reduce((sum, { count }) => sum + count, 0) < 2) return [];
  const changed = found.map(
    ({ name, was, is, count }) => `${name}: ${was || '""'} → ${is || '""'} (${count})`,
  );
  return [...gone, ...changed];
}

/** From the head of its table on, below a title. A formula is the same, whatever it works out. */
function rowsOfSheet(sheet: Rows): Rows {
  const rows = sheet.flatMap((row) => [Array.from(row, (cell = '') => (cell.startsWith('=') ? '=…' : cell))]);
  const filled = rows.map((row) => row.filter(Boolean).length);
  const widest = filled.reduce((most, count) => Math.max(most, count), 0);
  const [head = [], ...others] = rows.slice(filled.findIndex((count) => count * 2 > widest));
  return [head.map((name, column) => name || nameOf(column + 1)), ...others];
}

/** The same of a workbook, and the sheets that are gone: "Prices!Name: Zoë → Zoe (165)". */
export function changedInSheets(old: Sheets, now: Sheets): string[] {
  const names = [...now.keys()];
  return [...old].flatMap(([name, rows], at) => {
    const inPlace = names[at] ?? '';
    const other = now.get(name) ?? (old.has(inPlace) ? undefined : now.get(inPlace));
    if (name === NAMES) return [];
    if (!other) return `${name}: gone`;
    const states = [rowsOfSheet(rows), rowsOfSheet(other)] as const;
    return [...goneIn(...states), ...changedIn(...states)].map((cells) => `${name}!${cells}`);
  });
}
