// The two red lines: one line marks a place, two a range.
import type { TimeRange } from './record.ts';

/** Lines nearer than this are one line. */
export const RANGE_MIN = 0.2;

export const ordered = (a: number, b: number): TimeRange => ({ a: Math.min(a, b), b: Math.max(a, b) });
export const isRange = (pair: TimeRange | null | undefined): boolean =>
  !!pair && Math.abs(pair.b - pair.a) >= RANGE_MIN - 1e-9;

/** The lines after the in line, the out line or (without `end`) a click was set at T. */
export function vtlMarkSet(
  pair: TimeRange | null | undefined,
  T: number,
  end?: 'in' | 'out',
): TimeRange | null {
  const line = { a: T, b: T };
  if (!pair) return line;
  const { a, b } = ordered(pair.a, pair.b);
  if (end === 'in') return b > T && isRange({ a: T, b }) ? { a: T, b } : line;
  if (!end && isRange(pair)) return line;
  if (isRange({ a, b: T })) return ordered(a, T);
  return end ? line : null;
}
