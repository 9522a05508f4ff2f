// What differs between two states of a letter or a workbook, for the person who decides between them.

/** More nobody reads on a card: then the first lines tell what kind of change it is. */
const SHOWN_MAX_CHARS = 16_000;
const FIRST_LINES = 20;
const FIRST_LINE_MAX_CHARS = 500;

export interface ChangedLines {
  readonly go: string;
  readonly come: string;
  /** Where these are only the first: how many more go or come. */
  readonly more?: number;
}

/** Those that the others lack. A row that only moves, as where a script sorts them anew, goes nowhere. */
export function without<Line>(
  lines: readonly Line[],
  others: readonly Line[],
  keyOf: (line: Line) => unknown = (line) => line,
): Line[] {
  const left = new Map<unknown, number>();
  for (const key of others.map(keyOf)) left.set(key, (left.get(key) ?? 0) + 1);
  return lines.filter((line) => {
    const key = keyOf(line);
    const count = left.get(key) ?? 0;
    left.set(key, count - 1);
    return count <= 0;
  });
}

/**
 * Where each old line stands now: none where it is gone, or empty. One whose words are others is known by its neighbours, so
 * that it counts as changed.
 */
export function placesNow(old: readonly string[], now: readonly string[]): readonly (number | undefined)[] {
  const alike = new Map<string, number[]>();
  for (const [at, line] of now.entries()) {
    const lines = alike.get(line) ?? [];
    alike.set(line, lines);
    lines.push(at);
  }
  const places = old.map((line) => (line ? alike.get(line)?.shift() : undefined));
  const taken = new Set(places);
  const follow = (at: number, step: 1 | -1) => {
    const neighbour = at - step;
    const edge = neighbour < 0 ? -1 : neighbour === old.length ? now.length : undefined;
    const place = (edge ?? places[neighbour] ?? Number.NaN) + step;
    if (!old[at] || places[at] !== undefined || !now[place] || taken.has(place)) return;
    places[at] = place;
    taken.add(place);
  };
  for (let at = 0; at < old.length; at++) follow(at, 1);
  for (let at = old.length - 1; at >= 0; at--) follow(at, -1);
  return places;
}

export const joined = (lines: readonly string[]): string => lines.map((line) => `${line}\n`).join('');

/** The lines that go and come: none where all only move. Nothing where they are too long to be read. */
export function changedLines(before: string, after: string): ChangedLines | undefined {
  const [old, now] = [before, after].map((text) => text.split(/\r?\n/)) as [string[], string[]];
  const [go, come] = [without(old, now), without(now, old)].map((lines) =>
    lines.filter((line) => line.trim()),
  ) as [string[], string[]];
  const whole = { go: joined(go), come: joined(come) };
  if (whole.go.length + whole.come.length <= SHOWN_MAX_CHARS) return whole;
  const [first, firstNow] = [go.slice(0, FIRST_LINES), come.slice(0, FIRST_LINES)];
  const isReadable = [...first, ...firstNow].every((line) => line.length <= FIRST_LINE_MAX_CHARS);
  const more = Math.max(go.length, come.length) - FIRST_LINES;
  return isReadable && more > 0 ? { go: joined(first), come: joined(firstNow), more } : undefined;
}

/** What stands in a new document, or how a long one begins. */
export function newLines(text: string): ChangedLines {
  const lines = text.split(/\r?\n/).filter((line) => line.trim());
  let length = 0;
  const shown = lines.filter((line) => {
    length += line.length;
    return length <= SHOWN_MAX_CHARS;
  });
  return { go: '', come: joined(shown), more: lines.length - shown.length };
}

const cellsOf = (line: string): string[] =>
  line.split(/[\t;,]/).flatMap((cell) => (cell.trim() ? [cell.trim()] : []));

/** Of the lines that go those that lose something. Where a column is added, each row comes again with all that it had. */
export function losingLines(go: readonly string[], come: readonly string[]): string[] {
  const left = come.map(cellsOf);
  return go.filter((line) => {
    const cells = cellsOf(line);
    const at = left.findIndex((row) => {
      let found = 0;
      for (const cell of row) if (cell === cells[found]) found += 1;
      return found === cells.length;
    });
    if (at >= 0) left.splice(at, 1);
    return at < 0;
  });
}

const nameOf = (row: string): string | undefined =>
  row.includes('\t') ? row.split('\t').find((cell) => cell.trim()) : undefined;

/** For a person: of a table each new row stands below the old one with the same name, and not below all that go. */
export function signedLines(
  go: readonly string[],
  come: readonly string[],
  [minus, plus]: readonly [string, string],
): string[] {
  const left = [...come];
  const takeNamesake = (row: string): string[] => {
    const name = nameOf(row);
    const at = name === undefined ? -1 : left.findIndex((other) => nameOf(other) === name);
    return at < 0 ? [] : left.splice(at, 1);
  };
  const told = go.flatMap((row) => [minus + row, ...takeNamesake(row).map((other) => plus + other)]);
  return [...told, ...left.map((row) => plus + row)];
}
