// What two texts don't have in common, line by line.

/** Texts that differ in more lines are shown as one piece, so that no card waits for them. */
const CHANGED_MAX = 2_000;

export interface Piece {
  /** Where it begins in the first text. */
  readonly at: number;
  readonly go: string[];
  readonly come: string[];
}

/** A command may change a file's first line and its last: what stands between them stays, and is not shown. */
export function changedPieces(before: readonly string[], after: readonly string[]): Piece[] {
  const shorter = Math.min(before.length, after.length);
  let start = 0;
  while (start < shorter && before[start] === after[start]) start += 1;
  let end = 0;
  while (end < shorter - start && before.at(-1 - end) === after.at(-1 - end)) end += 1;
  const go = before.slice(start, before.length - end);
  const come = after.slice(start, after.length - end);
  const common = commonRuns(go, come);
  if (!common) return [{ at: start, go, come }];

  const pieces: Piece[] = [];
  let [one, other] = [0, 0];
  for (const run of [...common, { one: go.length, other: come.length, length: 0 }]) {
    if (run.one > one || run.other > other)
      pieces.push({ at: start + one, go: go.slice(one, run.one), come: come.slice(other, run.other) });
    [one, other] = [run.one + run.length, run.other + run.length];
  }
  return pieces;
}

interface Run {
  readonly one: number;
  readonly other: number;
  readonly length: number;
}

/**
 * The lines that both texts have, in order, where as few as possible go and come (Myers' search): `reached` tells how
 * far into the first text one gets with so many changes, for each lead that the first text may have over the second.
 */
function commonRuns(first: readonly string[], second: readonly string[]): Run[] | undefined {
  const most = Math.min(first.length + second.length, CHANGED_MAX);
  const reached = new Int32Array(2 * most + 3);
  const at = (lead: number) => reached[most + 1 + lead] ?? 0;
  /** The runs of common lines by which each place was reached, the latest first. */
  const ways: (Way | undefined)[] = [];
  for (let changes = 0; changes <= most; changes++)
    for (let lead = -changes; lead <= changes; lead += 2) {
      const comes = lead === -changes || (lead !== changes && at(lead - 1) < at(lead + 1));
      const from = comes ? at(lead + 1) : at(lead - 1) + 1;
      let one = from;
      while (one < first.length && one - lead < second.length && first[one] === second[one - lead]) one += 1;
      const before = ways[most + 1 + (comes ? lead + 1 : lead - 1)];
      const way = one > from ? { one: from, other: from - lead, length: one - from, before } : before;
      if (one >= first.length && one - lead >= second.length) return runsOf(way);
      reached[most + 1 + lead] = one;
      ways[most + 1 + lead] = way;
    }
  return undefined;
}

interface Way extends Run {
  readonly before: Way | undefined;
}

function runsOf(last: Way | undefined): Run[] {
  const runs: Run[] = [];
  for (let way = last; way; way = way.before) runs.push(way);
  return runs.reverse();
}
