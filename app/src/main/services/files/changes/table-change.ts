// What has become of the old rows of a table. A program that reads days, prices or letters with accents in its own way changes far
// more of them than was ordered, and only the agent knows what was.
import { unfitCells } from './added-rows.ts';
import { placesNow, without } from './changed-words.ts';
import { meaningOf } from './table-text.ts';

export type Row = readonly string[];
export type Rows = readonly Row[];

/** Of a column that both states have the cells that are others now. */
export interface ColumnChange {
  readonly name: string;
  readonly count: number;
  /** The first of them. */
  readonly cells: readonly (readonly [was: string, is: string, row: Row])[];
}

export interface TableChange {
  readonly names: readonly [old: Row, now: Row];
  /** How many rows there were, and are, with the head. */
  readonly counts: readonly [old: number, now: number];
  /** Old rows of which nobody can tell what they are now. */
  readonly lost: number;
  /** The columns that are no longer there, each with how many of its cells were filled. */
  readonly gone: ReadonlyMap<string, number>;
  readonly columns: readonly ColumnChange[];
  /** The first rows, with the cells of these columns. */
  readonly first: readonly [old: Rows, now: Rows];
  /** The new rows, with the same cells. */
  readonly added: Rows;
}

/** So many changed cells are looked at, and so many rows wait for a partner. */
const KEPT_MAX = 20_000;

/** Each row by what stands there in no other one. */
function knownBy(rows: Rows, keyOf: (row: Row) => string): Map<string, Row> {
  const known = new Map<string, Row>();
  const again = new Set(['']);
  for (const row of rows) {
    const key = keyOf(row);
    if (known.has(key)) again.add(key);
    known.set(key, row);
  }
  for (const key of again) known.delete(key);
  return known;
}

type Pair = readonly [mine: Row, theirs: Row];

const changesBetween = ([mine, theirs]: Pair): number =>
  mine.reduce((count, cell, at) => count + Number(cell !== theirs[at]), 0);
const changesIn = (pairs: readonly Pair[]): number =>
  pairs.reduce((sum, pair) => sum + changesBetween(pair), 0);

/**
 * Each row with what it is now. It is known by its values, in whatever form they are written, or by the column that tells most of
 * the others apart, such as a name: of several such by the one that leaves the fewest changes. What no column tells apart is known
 * by its neighbours.
 */
function pairsOf(all: Rows, allNow: Rows): Pair[] {
  const texts = new Map([...all, ...allNow].map((row) => [row, row.join('\t')]));
  const textOf = (row: Row) => texts.get(row) ?? '';
  const [old, now] = [without(all, allNow, textOf), without(allNow, all, textOf)];
  const was = new Map<Row, Row>();
  const pairsBy = (keyOf: (row: Row) => string): Pair[] => {
    const theirs = knownBy(now, keyOf);
    return [...knownBy(old, keyOf)].flatMap(([key, mine]) => {
      const other = theirs.get(key);
      return other && !was.has(other) ? [[mine, other]] : [];
    });
  };
  for (const [mine, theirs] of pairsBy((row) => row.map(meaningOf).join('\t'))) was.set(theirs, mine);
  const columns = (old[0] ?? []).map((_, column) => pairsBy((row) => meaningOf(row[column] ?? '')));
  const most = columns.reduce((length, pairs) => Math.max(length, pairs.length), 0);
  const best = columns.filter(({ length }) => length === most);
  const fewest = best.length > 1 ? best.map(changesIn) : [0];
  for (const [mine, theirs] of best[fewest.indexOf(Math.min(...fewest))] ?? []) was.set(theirs, mine);
  const places = placesNow(
    all.map(textOf),
    allNow.map((row) => textOf(was.get(row) ?? row)),
  );
  return all.flatMap((mine, at): Pair[] => {
    const theirs = allNow[places[at] ?? -1] ?? [];
    const isKnown = was.get(theirs) === mine || changesBetween([mine, theirs]) * 2 <= mine.length;
    return isKnown ? [[mine, theirs]] : [];
  });
}

/** `pieces`: the rows below these heads. Of a long table those of one piece may have their partners in the next. */
export function tableChange(
  heads: readonly [old: Row, now: Row],
  pieces: Iterable<readonly [Rows, Rows]>,
): Omit<TableChange, 'counts'> {
  const [names, newNames] = heads;
  const places = names.map((name, at) => {
    const isRenamed = !newNames.includes(name) && at in newNames && !names.includes(newNames[at] ?? '');
    return newNames[at] === name || isRenamed ? at : newNames.indexOf(name);
  });
  const shared = places.flatMap((to, from) => (to < 0 ? [] : [[from, to] as const]));
  const columns = shared.map(([from]) => ({
    name: names[from] ?? '',
    count: 0,
    cells: [] as [string, string, Row][],
  }));
  const gone = new Map<string, number>();
  let first: TableChange['first'] | undefined;
  let [alone, aloneNow]: [Rows, Rows] = [[], []];
  let lost = 0;
  for (const [old, now] of pieces) {
    for (const [at, name] of names.entries())
      if (places[at] === -1)
        gone.set(name, (gone.get(name) ?? 0) + old.filter((row) => row[at]?.trim()).length);
    const before = [...alone, ...old.map((row) => shared.map(([from]) => row[from] ?? ''))];
    const after = [...aloneNow, ...now.map((row) => shared.map(([, to]) => row[to] ?? ''))];
    first ??= [before, after];
    const pairs = pairsOf(before, after);
    lost += old.length - pairs.length;
    for (const [mine, theirs] of pairs)
      for (const [at, column] of columns.entries()) {
        const [was = '', is = ''] = [mine[at], theirs[at]];
        if (was === is) continue;
        column.count += 1;
        if (column.count <= KEPT_MAX) column.cells.push([was, is, mine]);
      }
    const known = new Set(pairs.flat());
    const waiting = (rows: Rows): Rows => rows.filter((row) => !known.has(row)).slice(-KEPT_MAX);
    [alone, aloneNow] = [waiting(before), waiting(after)];
  }
  return { names: heads, lost, gone, columns, first: first ?? [[], []], added: aloneNow };
}

/** What lies on a cell stands behind its words: "Vaalkop [3 × 1 cells]". */
const wordsOf = (cell = ''): string => cell.replace(/(?: \[[^\]]*\])+$/, '');

/** "14 times" or "2.5 kg" is no name. */
const isName = (cell: string): boolean => /\p{L}{2}/u.test(cell) && !/^[\d.,]+ ?\p{L}+\.?$/u.test(cell);

/**
 * "Bloemendal, +3": whose row that is, and how many more there are with other values. Best by its first names, or else as "Run 07"
 * by its first column. `head`: of that.
 */
function whose(rows: Rows, row: Row, cell: string, count: number, head: string): string {
  const isOnly = (...texts: string[]) => {
    const isThere = (cells: Row) => texts.every((text) => cells.includes(text));
    return rows.findIndex(isThere) === rows.findLastIndex(isThere);
  };
  const names = row.filter((each) => each !== cell && isName(each));
  const [first = '', second = first] = names;
  const own = [first, second].find((name) => isOnly(name)) ?? (isOnly(first, second) && `${first} ${second}`);
  const [number = ''] = row;
  // A name that has changed itself says enough.
  const isNumbered = number && number !== cell && isOnly(number) && !(isName(cell) && isOnly(cell));
  const name =
    own || (isNumbered && `${head} ${number}`.trim()) || names.find((each) => isOnly(each)) || first;
  return name ? [wordsOf(name), ...(count > 1 ? [`+${count - 1}`] : [])].join(', ') : String(count);
}

/** Nobody needs more of a note in a cell. */
const CELL_CHARS = 80;
const inShort = (cell: string): string =>
  cell.length > CELL_CHARS ? `${cell.slice(0, CELL_CHARS)}…` : cell || '""';

/** Of more kinds of changes in a column one stands for all. */
const KINDS_MAX = 3;

type Cell = ColumnChange['cells'][number];

/** All new prices are one kind of change, but "yes → no" is the opposite of "no → yes". */
const kindOf = ([was, is]: Cell): string =>
  JSON.stringify([was, is].map((text) => (isName(text) ? wordsOf(text) : Boolean(text))));

/** "yes → no (2)" or "56 → 57 (Ott, +1)". Of prices that are all new one tells best what has become of their form. */
function kindInWords(cells: readonly Cell[], count: number, rows: Rows, firstHead: string): string {
  const example = cells.find(([was, is]) => was.length !== is.length) ?? cells[0];
  if (!example) return '';
  const [was, is, row] = example;
  const isSame = count > 1 && cells.every((each) => each[0] === was && each[1] === is);
  const where = isSame ? String(count) : whose(rows, row, was, count, firstHead);
  return `${inShort(was)} → ${inShort(is)}${where === '1' ? '' : ` (${where})`}`;
}

/** "Paid: yes → no (Ott), no → yes (2)", and of many kinds "Name: Zoë → Zoe, +164". */
function inWords({ name, cells, count }: ColumnChange, rows: Rows, firstHead: string): string[] {
  const kinds = new Map<string, Cell[]>();
  for (const cell of cells) {
    const alike = kinds.get(kindOf(cell));
    if (alike) alike.push(cell);
    else kinds.set(kindOf(cell), [cell]);
  }
  const all = [...kinds.values()];
  const told =
    all.length > KINDS_MAX
      ? [kindInWords(cells.slice(0, 1), 1, rows, firstHead), `+${count - 1}`]
      : all.map((some) => kindInWords(some, all.length > 1 ? some.length : count, rows, firstHead));
  return cells.length > 0 ? [`${wordsOf(name)}: ${told.join(', ')}`] : [];
}

/** An example for each column, and how many rows are gone. Nothing of a single old row: most orders change one. */
export function cellsInWords({ counts, lost, gone, columns, first, added }: TableChange): string[] {
  const [length, lengthNow] = counts;
  const isLess = length - lengthNow > 1;
  const isOther = !isLess && lost > 1 && lost * 2 >= length;
  const names = columns.map(({ name }) => wordsOf(name));
  const told = [
    ...(isLess ? [`rows: ${length} → ${lengthNow}`] : []),
    ...[...gone].flatMap(([name, filled]) => (filled > 0 ? `${name}: gone (${filled})` : [])),
    // Nobody can tell which of them has become which.
    ...(isOther ? [`rows: others (${lost})`] : unfitCells(names, first[0], added)),
  ];
  const changed = columns.flatMap(({ cells }) => cells);
  const emptied = changed.filter(([was, is]) => was && !is);
  const isOne = new Set(changed.map(([, , row]) => row)).size < 2 && emptied.length < 2;
  return isOne ? told : [...told, ...columns.flatMap((column) => inWords(column, first[0], names[0] ?? ''))];
}
