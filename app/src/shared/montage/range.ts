// The two red lines: one line marks a place, two a range.
import type { TimeRange } from './record.ts';

/** Lines nearer than this are one line. */
const RANGE_MIN = 0.2;

export const ordered = (a: number, b: number): TimeRange => ({ a: Math.min(a, b), b: Math.max(a, b) });
export const isRange = (pair: TimeRange | null | undefined): boolean =>
  !!pair && Math.abs(pair.b - pair.a) >= RANGE_MIN - 1e-9;

/** The lines after the in line, the out line or (without `end`) a click was set at `time`. */
export function vtlMarkSet(
  pair: TimeRange | null | undefined,
  time: number,
  end?: 'in' | 'out',
): TimeRange | null {
  const line = { a: time, b: time };
  if (!pair) return line;
  const { a, b } = ordered(pair.a, pair.b);
  if (end === 'in') return b > time && isRange({ a: time, b }) ? { a: time, b } : line;
  if (!end && isRange(pair)) return line;
  if (isRange({ a, b: time })) return ordered(a, time);
  return end ? line : null;
}
