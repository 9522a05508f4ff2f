// Which cells of a table are others now in the rows that were there before. A program that reads days, prices or letters with
// accents in its own way changes far more of them than was ordered, and only the agent knows what was.
import { breathe } from '../../core/breathe.ts';
import { columnName } from './cell-names.ts';
import { without } from './changed-words.ts';
import type { DocumentRead } from './document-looks.ts';
import { NAMES } from './named-cells.ts';
import { tableText } from './table-text.ts';
import { readableText, withPlainSigns } from './text-file.ts';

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

type Pairs = readonly (readonly [mine: readonly string[], theirs: readonly string[]])[];

const changesIn = (pairs: Pairs): number =>
  pairs.reduce((sum, [mine, theirs]) => sum + mine.filter((cell, at) => cell !== theirs[at]).length, 0);

/**
 * Each changed row and what it is now. It is known by the column that tells most of them apart, such as a number or a name, and of
 * several such by the one that leaves the fewest changes.
 */
function pairsOf(all: Rows, allNow: Rows): Pairs {
  const keyOf = (row: readonly string[]) => row.join('\t');
  const [old, now] = [without(all, allNow, keyOf), without(allNow, all, keyOf)];
  const found = (old[0] ?? []).map((_, column) => {
    const places = placesOf(now, column);
    return [...placesOf(old, column)].flatMap(([cell, row]) => {
      const place = places.get(cell);
      return place === undefined ? [] : [[old[row] ?? [], now[place] ?? []] as const];
    });
  });
  const most = found.reduce((length, pairs) => Math.max(length, pairs.length), 0);
  const best = found.filter(({ length }) => length === most);
  const known = best.sort((one, other) => changesIn(one) - changesIn(other))[0] ?? [];
  if (most * 2 >= old.length || old.length !== now.length) return known;
  // Where only numbers tell the rows apart, a program that takes the zeros off these leaves all else in its place.
  const inPlace = old.map((mine, at) => [mine, now[at] ?? []] as const);
  const width = old[0]?.length ?? 0;
  const changed = Array.from({ length: width }, (_, column) =>
    inPlace.some(([mine, theirs]) => mine[column] !== theirs[column]),
  );
  return changed.filter(Boolean).length * 2 <= width ? inPlace : known;
}

/** "rows: 1241 → 831". None where a single one is gone, as by most orders. */
const goneIn = ({ length: old }: readonly unknown[], { length: now }: readonly unknown[]): string[] =>
  old - now > 1 ? [`rows: ${old} → ${now}`] : [];

/** For each column an example: "Name: Zoë → Zoe (165)", "Pay: 56 → 57 (Ott, +1)". */
export function changedCells(before: Buffer, after: Buffer): string[] {
  const states = [rowsOf(before), rowsOf(after)] as const;
  return [...goneIn(...states), ...changedIn(...states)];
}

const SLICE_ROWS = 2_000;
const SLICE_BYTES = 256 * 1024;
/** So far a row is looked for, and of so many that have no partner. */
const AHEAD = 50;
const ALONE_MAX = 5_000;

/** Both stand in the same order. Where some are gone or new, a neighbour may look much like one of them. */
function pairsInOrder(old: Rows, now: Rows): Pairs {
  const width = old[0]?.length ?? 0;
  const changed = old.length === now.length ? width / 2 : width / 4;
  const isAlike = (mine: readonly string[], theirs: readonly string[] = []) =>
    changesIn([[mine, theirs]]) <= changed;
  let [next, alone] = [0, 0];
  return old.flatMap((mine) => {
    const ahead = now.slice(next, next + (alone < ALONE_MAX ? AHEAD : 1));
    const found = ahead.findIndex((theirs) => isAlike(mine, theirs));
    if (found < 0) alone += 1;
    else next += found + 1;
    return found < 0 ? [] : [[mine, ahead[found] ?? []] as const];
  });
}

/** In whatever encoding: equal rows have equal bytes. */
async function linesOf(table: Buffer): Promise<string[]> {
  const bytes = withPlainSigns(table);
  const lines: string[] = [];
  for (let [at, end] = [0, 0]; at < bytes.length; at = end) {
    await breathe();
    end = bytes.indexOf('\n', at + SLICE_BYTES) + 1 || bytes.length;
    for (const line of bytes.toString('latin1', at, end).split('\n'))
      if (line) lines.push(line.replace('\r', ''));
  }
  return lines;
}

/** Those that the others lack, in their cells. */
async function differing(rows: readonly string[], others: readonly string[]): Promise<Rows> {
  const counts = new Map<string, number>();
  for (const [at, row] of others.entries()) {
    if (at % SLICE_ROWS === 0) await breathe();
    counts.set(row, (counts.get(row) ?? 0) + 1);
  }
  const found: (readonly string[])[] = [];
  let slice: string[] = [];
  for (const [at, row] of rows.entries()) {
    const count = counts.get(row) ?? 0;
    if (count > 0) counts.set(row, count - 1);
    else slice.push(row);
    if (at % SLICE_ROWS > 0 && at < rows.length - 1) continue;
    await breathe();
    for (const cells of rowsOf(Buffer.from(slice.join('\n'), 'latin1'))) found.push(cells);
    slice = [];
  }
  return found;
}

/** The same of a table that is too long for all else to wait until it has been looked through. */
export async function changedCellsOfLong(before: Buffer, after: Buffer): Promise<string[]> {
  const [[head = '', ...old], [newHead = '', ...now]] = [await linesOf(before), await linesOf(after)];
  const [names = [], newNames = []] = rowsOf(Buffer.from(`${head}\n${newHead}`, 'latin1'));
  const [go, come] = [await differing(old, now), await differing(now, old)];
  return [
    ...goneIn([head, ...old], [newHead, ...now]),
    ...changedIn([names, ...go], [newNames, ...come], pairsInOrder),
  ];
}

/** What lies on a cell stands behind its words: "Vaalkop [3 × 1 cells]". */
const wordsOf = (cell = ''): string => cell.replace(/(?: \[[^\]]*\])+$/, '');

/** "Bloemendal, +3": whose row that is, best by a name that no other has, and how many more there are with other values. */
function placesIn(rows: Rows, row: readonly string[], changed: number, count: number): string {
  const names = row.filter((cell, at) => at !== changed && /\p{L}{2}/u.test(cell));
  const isOnce = (name: string) => {
    const isThere = (cells: readonly string[]) => cells.includes(name);
    return rows.findIndex(isThere) === rows.findLastIndex(isThere);
  };
  const name = names.find(isOnce) ?? names[0];
  return name ? [wordsOf(name), ...(count > 1 ? [`+${count - 1}`] : [])].join(', ') : String(count);
}

function changedIn(
  [names = [], ...old]: Rows,
  [newNames = [], ...now]: Rows,
  pairsBetween: typeof pairsOf = pairsOf,
): string[] {
  const gone: string[] = [];
  const columns = names.flatMap((name, at) => {
    const isRenamed = !newNames.includes(name) && at in newNames && !names.includes(newNames[at] ?? '');
    const place = newNames[at] === name || isRenamed ? at : newNames.indexOf(name);
    if (place >= 0) return [[at, place] as const];
    const filled = old.filter((cells) => cells[at]?.trim()).length;
    if (filled > 0) gone.push(`${name}: gone (${filled})`);
    return [];
  });
  const [before, after] = [
    old.map((cells) => columns.map(([from]) => cells[from] ?? '')),
    now.map((cells) => columns.map(([, to]) => cells[to] ?? '')),
  ];
  const all = pairsBetween(before, after);
  const lost = all.length > 0 ? 0 : without(before, after, (row) => row.join('\t')).length;
  // Nobody can tell which of them has become which. How many rows there are fewer is told already.
  if (lost > 1 && lost * 2 > before.length && before.length - after.length < 2)
    gone.push(`rows: others (${lost})`);
  const pairs = all.filter((pair) => changesIn([pair]) > 0);
  const emptied = pairs.flatMap(([was, is]) => was.filter((cell, at) => cell && !is[at]));
  // Most orders change a single row, and few of them empty it.
  if (pairs.length < 2 && emptied.length < 2) return gone;
  const found = columns.flatMap(([from], at) => {
    const others = pairs.filter(([mine, theirs]) => mine[at] !== theirs[at]);
    // Of prices that are all new one tells best what has become of their form.
    const first = others.find(([mine, theirs]) => mine[at]?.length !== theirs[at]?.length) ?? others[0];
    if (!first) return [];
    const [was, is] = [first[0][at], first[1][at]];
    const isSame = others.every(([mine, theirs]) => mine[at] === was && theirs[at] === is);
    const where = isSame && others.length > 1 ? others.length : placesIn(old, first[0], at, others.length);
    return `${wordsOf(names[from])}: ${was || '""'} → ${is || '""'} (${where})`;
  });
  return [...gone, ...found];
}

/** As people see it: a formula is the same, whatever it works out, and a sign in front only says that a number is text. */
const shown = (cell = ''): string => (cell.startsWith('=') ? '=…' : cell.replace(/^'/, ''));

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

export function changedInLetter(old: string, now: string): string[] {
  const tables = tablesIn(now);
  return tablesIn(old).flatMap((table, at) => changedIn(table, tables[at] ?? table));
}

/** From the head of its table on, below a title. */
function rowsOfSheet(sheet: Rows): Rows {
  const rows = sheet.flatMap((row) => [Array.from(row, shown)]);
  const filled = rows.map((row) => row.filter(Boolean).length);
  const widest = filled.reduce((most, count) => Math.max(most, count), 0);
  const [head = [], ...others] = rows.slice(filled.findIndex((count) => count * 2 > widest));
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
    const states = [rowsOfSheet(rows), rowsOfSheet(other)] as const;
    return [...goneIn(...states), ...changedIn(...states)].map((cells) =>
      isOne ? cells : `${name}!${cells}`,
    );
  });
}
