// What two texts don't have in common, line by line.

/** Two texts of a thousand lines each. Longer ones are shown as one piece, so that no card waits for them. */
const COMPARED_MAX = 1_000_000;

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
  if (go.length * come.length > COMPARED_MAX) return [{ at: start, go, come }];

  const common = commonLines(go, come);
  const pieces: Piece[] = [];
  let isOpen = false;
  for (let [one, other] = [0, 0]; one < go.length || other < come.length; ) {
    if (one < go.length && other < come.length && go[one] === come[other]) {
      isOpen = false;
      one += 1;
      other += 1;
      continue;
    }
    if (!isOpen) pieces.push({ at: start + one, go: [], come: [] });
    isOpen = true;
    const piece = pieces.at(-1) as Piece;
    const isGone =
      other === come.length || (one < go.length && common(one + 1, other) >= common(one, other + 1));
    if (isGone) piece.go.push(go[one++] ?? '');
    else piece.come.push(come[other++] ?? '');
  }
  return pieces;
}

/** How many lines two texts have in common, in order, from these lines on. */
function commonLines(one: readonly string[], other: readonly string[]): (from: number, to: number) => number {
  const width = other.length + 1;
  const counts = new Uint32Array((one.length + 1) * width);
  const at = (row: number, column: number) => counts[row * width + column] ?? 0;
  for (let row = one.length - 1; row >= 0; row--)
    for (let column = other.length - 1; column >= 0; column--)
      counts[row * width + column] =
        one[row] === other[column]
          ? at(row + 1, column + 1) + 1
          : Math.max(at(row + 1, column), at(row, column + 1));
  return at;
}
