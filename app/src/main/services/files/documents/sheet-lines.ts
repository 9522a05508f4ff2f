import { DOC_TEXT_MAX_CHARS } from './doc-limits.ts';

const EMPTY_ROWS = 50;

/** The rows of a sheet as lines. Whoever counts these finds the row that the person means. */
export function sheetLines(rows: Iterable<readonly [number: number, line: string]>): string[] {
  const lines: string[] = [];
  let [last, length] = [0, 0];
  for (const [number, line] of rows) {
    const empty = Math.max(number - last - 1, 0);
    last = number;
    if (empty > EMPTY_ROWS) lines.push(`(Row ${number}:)`, line);
    else lines.push(...Array<string>(empty).fill(''), line);
    length += line.length;
    // It will be refused, and the rest would take long.
    if (length > DOC_TEXT_MAX_CHARS) break;
  }
  return lines;
}
