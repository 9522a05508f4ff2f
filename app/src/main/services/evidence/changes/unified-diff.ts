// The diff of one file, read strictly: no fuzz and no search for a better place. What doesn't fit gives null.

interface Row {
  readonly sign: string;
  /** With its line feed, unless the diff says that there is none. */
  text: string;
}
interface Hunk {
  readonly oldStart: number;
  readonly oldCount: number;
  readonly rows: Row[];
}

const HUNK_HEADER = /^@@ -(\d+)(?:,(\d+))? \+\d+(?:,(\d+))? @@(?: |$)/;
const FILE_HEADER = /^(?:--- |\+\+\+ |diff --git |index |new file mode |deleted file mode )/;
const NO_LINE_FEED = '\\ No newline at end of file';

function hunksOf(diff: unknown): Hunk[] | null {
  if (typeof diff !== 'string') return null;
  const hunks: Hunk[] = [];
  let [oldLeft, newLeft] = [0, 0];
  for (const line of diff.replace(/\n$/, '').split('\n')) {
    const hunk = hunks.at(-1);
    const last = hunk?.rows.at(-1);
    if (line === NO_LINE_FEED && last?.text.endsWith('\n')) {
      last.text = last.text.slice(0, -1);
    } else if (hunk && oldLeft + newLeft > 0) {
      const sign = line.charAt(0);
      if (sign !== '+') oldLeft--;
      if (sign !== '-') newLeft--;
      if (!['+', '-', ' '].includes(sign) || oldLeft < 0 || newLeft < 0) return null;
      hunk.rows.push({ sign, text: `${line.slice(1)}\n` });
    } else {
      const [header, oldStart, oldCount = '1', newCount = '1'] = HUNK_HEADER.exec(line) ?? [];
      if (header) {
        [oldLeft, newLeft] = [Number(oldCount), Number(newCount)];
        hunks.push({ oldStart: Number(oldStart), oldCount: oldLeft, rows: [] });
      } else if (hunk || !FILE_HEADER.test(line)) return null;
    }
  }
  return hunks.length > 0 && oldLeft + newLeft === 0 ? hunks : null;
}

/** Lines added less lines removed. */
export function diffDelta(diff: unknown): number | null {
  const rows = hunksOf(diff)?.flatMap((hunk) => hunk.rows);
  return rows?.reduce((sum, { sign }) => sum + Number(sign === '+') - Number(sign === '-'), 0) ?? null;
}

/** The farthest line of the old text that the diff reaches. */
export const diffOldLineEnd = (diff: unknown): number | null =>
  hunksOf(diff)?.reduce(
    (end, { oldStart, oldCount }) => Math.max(end, oldStart + Math.max(oldCount - 1, 0)),
    0,
  ) ?? null;

export function patchedText(source: unknown, diff: unknown): string | null {
  const hunks = hunksOf(diff);
  if (typeof source !== 'string' || !hunks) return null;
  const lines = source.match(/[^\n]*\n|[^\n]+/g) ?? [];
  const pieces: string[] = [];
  let at = 0;
  for (const { oldStart, oldCount, rows } of hunks) {
    // A hunk without old lines inserts after the line that it names.
    const start = oldCount === 0 ? oldStart : oldStart - 1;
    if (start < at || start > lines.length) return null;
    pieces.push(lines.slice(at, start).join(''));
    at = start;
    for (const { sign, text } of rows) {
      if (sign !== '+' && lines[at++] !== text) return null;
      if (sign !== '-') pieces.push(text);
    }
  }
  const result = [...pieces, lines.slice(at).join('')].filter(Boolean);
  return result.slice(0, -1).every((piece) => piece.endsWith('\n')) ? result.join('') : null;
}
