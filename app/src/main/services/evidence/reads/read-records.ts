// What is known to be read of one file. Positions are UTF-16 code units, ranges are half-open.

export type Range = readonly [from: number, to: number];

export interface ReadRecord {
  readonly fullFile: boolean;
  readonly revision: string | null;
  /** Every part that was delivered or only asked for. */
  readonly ranges: readonly Range[];
  /** The parts whose text is proven to have reached the model. */
  readonly confirmed: readonly Range[];
  readonly total: number | null;
}

export interface Portion {
  readonly start: number;
  readonly end: number;
  readonly total: number | null;
  readonly revision: string | null;
  readonly fullFile?: boolean;
  readonly delivered?: boolean;
}

/** What the guards are told of a file and of those beside it. */
export interface ReadState {
  readonly read: {
    readonly fullFile: boolean;
    readonly readEnd: number;
    readonly revision: string | null;
  } | null;
  readonly confirmedRead: { readonly revision: string | null; readonly ranges: [number, number][] } | null;
  readonly areaBriefServed: boolean;
  readonly readsInTurn: number;
  /** Whether the turn has looked into the file of this real path. */
  hasRead(real: string): boolean;
}

export interface PartialRead {
  readonly path: string;
  readonly covered: number;
  readonly total: number | null;
}

/** Sorted, and no two ranges touch. */
export function merged(ranges: readonly Range[]): [number, number][] {
  const all: [number, number][] = [];
  for (const [from, to] of ranges.filter(([from, to]) => to > from).sort((a, b) => a[0] - b[0])) {
    const last = all.at(-1);
    if (last && from <= last[1]) last[1] = Math.max(last[1], to);
    else all.push([from, to]);
  }
  return all;
}

/** The parts of `wanted` outside the sorted `read`. */
export function gapsIn(wanted: readonly Range[], read: readonly Range[]): Range[] {
  const gaps: Range[] = [];
  let [next, lastStart] = [0, 0];
  for (const [start, end] of wanted) {
    // Most ranges come in order, and then what lies before them is passed only once.
    if (start < lastStart) next = 0;
    lastStart = start;
    while ((read[next]?.[1] ?? Infinity) <= start) next++;
    let at = start;
    for (let index = next; at < end; index++) {
      const [from, to] = read[index] ?? [end, end];
      if (from > at) gaps.push([at, Math.min(from, end)]);
      at = Math.max(at, to);
    }
  }
  return gaps;
}

/** How far the ranges cover the file from its start without a gap. */
export const prefixEnd = ([first]: readonly Range[]): number => (first?.[0] === 0 ? first[1] : 0);

/** A portion of another revision throws away all that was known of the file. */
export function mergeRead(previous: ReadRecord | undefined, portion: Portion): ReadRecord {
  const { start, end, total, revision } = portion;
  const same = revision !== null && previous?.revision === revision ? previous : undefined;
  const isProven = revision !== null && portion.delivered === true;
  const confirmed = merged([...(same?.confirmed ?? []), [start, isProven ? end : start]]);
  const isCovered = total !== null && total > 0 && prefixEnd(confirmed) >= total;
  return {
    fullFile: (isProven && portion.fullFile === true) || same?.fullFile === true || isCovered,
    revision,
    ranges: merged([...(same?.ranges ?? []), [start, end]]),
    confirmed,
    total: total ?? same?.total ?? null,
  };
}

/** An agent program cuts so long a line: a picture in a page, minified code, an output in a notebook. */
export const isLongLine = (line: string | undefined): boolean => (line?.length ?? 0) > 2000;

/** The position just after a line, counted from 1; the end of the text when it has fewer lines. */
export function lineEndOffset(text: string, lineNo: number): number {
  if (!(Number.isInteger(lineNo) || lineNo === Infinity)) return 0;
  let end = 0;
  for (let line = 0; line < lineNo; line++) {
    end = text.indexOf('\n', end) + 1;
    if (end === 0) return text.length;
  }
  return end;
}
