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

/** Sorted, and no two ranges touch. */
export function mergeRanges(previous: readonly Range[], start: number, end: number): [number, number][] {
  const all: Range[] = end > start ? [...previous, [start, end]] : [...previous];
  const merged: [number, number][] = [];
  for (const [from, to] of all.sort((a, b) => a[0] - b[0] || a[1] - b[1])) {
    const last = merged.at(-1);
    if (last && from <= last[1]) last[1] = Math.max(last[1], to);
    else merged.push([from, to]);
  }
  return merged;
}

/** The parts of `wanted` outside the sorted `read`. */
export function gapsIn(wanted: readonly Range[], read: readonly Range[]): Range[] {
  return wanted.flatMap(([start, end]) => {
    const gaps: [number, number][] = [];
    let at = start;
    for (const [from, to] of read) {
      if (from > at && at < end) gaps.push([at, Math.min(from, end)]);
      at = Math.max(at, to);
    }
    return at < end ? [...gaps, [at, end] as const] : gaps;
  });
}

/** How far the ranges cover the file from its start without a gap. */
export const prefixEnd = ([first]: readonly Range[]): number => (first?.[0] === 0 ? first[1] : 0);

/** A portion of another revision throws away all that was known of the file. */
export function mergeRead(previous: ReadRecord | undefined, portion: Portion): ReadRecord {
  const { start, end, total, revision } = portion;
  const same = revision !== null && previous?.revision === revision ? previous : undefined;
  const isProven = revision !== null && portion.delivered === true;
  const confirmed = mergeRanges(same?.confirmed ?? [], start, isProven ? end : start);
  const isCovered = total !== null && total > 0 && prefixEnd(confirmed) >= total;
  return {
    fullFile: (isProven && portion.fullFile === true) || same?.fullFile === true || isCovered,
    revision,
    ranges: mergeRanges(same?.ranges ?? [], start, end),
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
