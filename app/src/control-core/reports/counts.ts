/** The most steps of one trace, and the ceiling of the counts that the reports share. */
export const MAX_STEPS = 512;

export const isCount = (value: unknown): value is number =>
  typeof value === 'number' && Number.isInteger(value) && value >= 0 && value <= MAX_STEPS;

/** A number beyond the ceiling stays at the ceiling. */
export const capped = (count: number): number => Math.min(count, MAX_STEPS);

export const counted = (list: { readonly length: number }): number => capped(list.length);

/** Both unknown, or two counts of which the second is a part of the first. */
export const pairAgrees = (found: unknown, part: unknown): boolean =>
  (found === null && part === null) || (isCount(found) && isCount(part) && part <= found);

/** How many different paths were found, and how many of those are among the ones read. */
export function countFoundAndRead(paths: readonly string[], readPaths: readonly string[]): [number, number] {
  const found = [...new Set(paths)];
  const read = new Set(readPaths);
  return [counted(found), counted(found.filter((path) => read.has(path)))];
}
