// Whether a new text is an old one that has moved, and was changed on the way.
import { isCode } from '../project/project-snapshot-facts.ts';

interface Named {
  /** Its path in the project. */
  readonly name: string;
  readonly text: string;
}

/** They go with the code that uses them. A letter or a table that is much like another one may be next month's. */
const BESIDE_CODE = /\.(?:css|scss|sass|less|styl|astro|proto|graphql|snap)$/i;
export const isProgramText = (name: string): boolean => isCode(name) || BESIDE_CODE.test(name);

/** `parcel_list`, `ParcelList` and `parcel-list` are one name. */
const plain = (text: string) => text.toLowerCase().replace(/[-_ \t]/g, '');

/** Where two names differ: `parcel` and `shipment` of `parcels.rs` and `shipments.rs`. */
function unlikeParts(one: string, other: string): string[] {
  const most = Math.min(one.length, other.length);
  let [start, end] = [0, 0];
  while (start < most && one[start] === other[start]) start++;
  while (end < most - start && one.at(-1 - end) === other.at(-1 - end)) end++;
  return [one, other].map((name) => name.slice(start, name.length - end)).filter(Boolean);
}

/** Code mostly says its own name, and gets the new one in the same line: in both texts that name is left out. */
function withoutNames(old: Named, now: Named): string[][] {
  if (!isProgramText(old.name)) return [old, now].map(({ text }) => text.split('\n'));
  const [folders, newFolders] = [old, now].map(({ name }) => plain(name).split('/')) as [string[], string[]];
  const parts = folders.flatMap((folder, at) => unlikeParts(folder, newFolders[at] ?? ''));
  const longestFirst = parts.sort((one, other) => other.length - one.length);
  const unnamed = (text: string) =>
    longestFirst.reduce((rest, part) => rest.replaceAll(part, ''), plain(text));
  return [old, now].map(({ text }) => unnamed(text).split('\n'));
}

/** As a package is renamed in one line: its files move, and their imports get the new name. Any code has empty lines and braces. */
export function isAlike(old: Named, now: Named, least = isProgramText(old.name) ? 0.5 : 0.7): boolean {
  const [before = [], after] = withoutNames(old, now);
  const lines = before.filter((line) => /[\p{L}\d]/u.test(line));
  const kept = new Set(after);
  const share = lines.filter((line) => kept.has(line)).length / lines.length;
  return share >= least;
}

/**
 * A program may also get a new name in its own folder, and say that name itself: then nearly all of it is the same. A longer
 * one that has the only line of a short one is another.
 */
export const isRenamed = (old: Named, now: Named): boolean =>
  isAlike(old, now, 0.9) && isAlike(now, old, 0.9);
