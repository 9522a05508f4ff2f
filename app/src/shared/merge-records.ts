// A person and an agent have changed one JSON text at the same time. Both edits stay; where they meet, the person's counts.
import { isRecord, recordOf, textOf } from './values.ts';

const isSame = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other);
const nameOf = (entry: unknown): string => textOf(recordOf(entry).id) || textOf(recordOf(entry).name);

/** Whether the entries can be told apart by their ids or names. */
function areNamed(list: readonly unknown[]): boolean {
  const names = list.map(nameOf);
  return names.every(Boolean) && new Set(names).size === names.length;
}

const find = (list: readonly unknown[], name: string) => list.find((entry) => nameOf(entry) === name);

/** What either side has removed is gone. */
function mergeNamed(
  base: readonly unknown[],
  mine: readonly unknown[],
  theirs: readonly unknown[],
): unknown[] {
  const kept = theirs.flatMap((their) => {
    const name = nameOf(their);
    const [before, own] = [find(base, name), find(mine, name)];
    return before && !own ? [] : [mergeRecords(before, own ?? their, their)];
  });
  const isAdded = (entry: unknown) => !find(base, nameOf(entry)) && !find(theirs, nameOf(entry));
  return [...kept, ...mine.filter(isAdded)];
}

/** `base`: the values that both sides began from. */
export function mergeRecords(base: unknown, mine: unknown, theirs: unknown): unknown {
  if (isSame(theirs, base)) return mine;
  if (isSame(mine, base)) return theirs;
  if (Array.isArray(base) && Array.isArray(mine) && Array.isArray(theirs)) {
    if ([base, mine, theirs].every(areNamed)) return mergeNamed(base, mine, theirs);
    const isSameLength = base.length === mine.length && base.length === theirs.length;
    return isSameLength ? mine.map((own, index) => mergeRecords(base[index], own, theirs[index])) : mine;
  }
  if (!isRecord(mine) || !isRecord(theirs)) return mine;
  const before = isRecord(base) ? base : {};
  const keys = new Set([...Object.keys(mine), ...Object.keys(theirs)]);
  return Object.fromEntries([...keys].map((key) => [key, mergeRecords(before[key], mine[key], theirs[key])]));
}
