// What differs between two states of a letter or a workbook, for the person who decides between them.

/** More nobody reads on a card. */
const SHOWN_MAX_CHARS = 16_000;

/** Those that the others lack. A row that only moves, as where a script sorts them anew, goes nowhere. */
export function without(lines: readonly string[], others: readonly string[]): string[] {
  const left = new Map<string, number>();
  for (const line of others) left.set(line, (left.get(line) ?? 0) + 1);
  return lines.filter((line) => {
    const count = left.get(line) ?? 0;
    left.set(line, count - 1);
    return count <= 0;
  });
}

const joined = (lines: readonly string[]): string =>
  lines
    .filter((line) => line.trim())
    .map((line) => `${line}\n`)
    .join('');

/** The lines that go and come: none where all only move. Nothing where that is too much to be read. */
export function changedLines(before: string, after: string): { go: string; come: string } | undefined {
  const [old, now] = [before, after].map((text) => text.split(/\r?\n/)) as [string[], string[]];
  const [go, come] = [joined(without(old, now)), joined(without(now, old))];
  return go.length + come.length <= SHOWN_MAX_CHARS ? { go, come } : undefined;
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
