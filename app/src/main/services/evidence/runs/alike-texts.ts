// Whether a new text is an old one that has moved, and was changed on the way.
import { isCode } from '../project/project-snapshot-facts.ts';

interface Named {
  /** Its path in the project. */
  readonly name: string;
  readonly text: string;
}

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

/**
 * Code mostly says its own name, and gets the new one in the same line: in both texts that name is left out. A number is no name:
 * the bill for month 4 may ask for 40 instead of 30.
 */
function withoutNames(old: Named, now: Named): string[][] {
  const [folders, newFolders] = [old, now].map(({ name }) => plain(name).split('/')) as [string[], string[]];
  const parts = folders
    .flatMap((folder, at) => unlikeParts(folder, newFolders[at] ?? ''))
    .filter((part) => /\p{L}/u.test(part));
  const longestFirst = parts.sort((one, other) => other.length - one.length);
  const unnamed = (text: string) =>
    longestFirst.reduce((rest, part) => rest.replaceAll(part, ''), plain(text));
  return [old, now].map(({ text }) => unnamed(text).split('\n'));
}

/** As a package is renamed in one line: its files move, and their imports get the new name. Any code has empty lines and braces. */
export function isAlike(old: Named, now: Named, least = isCode(old.name) ? 0.5 : 0.7): boolean {
  const [before = [], after] = withoutNames(old, now);
  const lines = before.filter((line) => /[\p{L}\d]/u.test(line));
  const kept = new Set(after);
  const share = lines.filter((line) => kept.has(line)).length / lines.length;
  return share >= least;
}

/**
 * A file may also get a new name in its own folder, and say that name itself: then nearly all of a program is the same, and all of
 * another text. A longer one that has the only line of a short one is another.
 */
export function isRenamed(old: Named, now: Named): boolean {
  const least = isCode(old.name) ? 0.9 : 1;
  const isSame = isAlike(old, now, least) && isAlike(now, old, least);
  return isSame || (isCode(old.name) && hasOtherWords(old.text, now.text));
}

/** `sed s/OrderLine/Item/` on `line.rs`: only a few words are others, each the same wherever it was replaced. */
function hasOtherWords(old: string, now: string): boolean {
  const [before = [], after = []] = [old, now].map((text) => text.split(/([\p{L}_][\p{L}\d_]*)/u));
  const others = new Map<string, string | undefined>();
  for (let at = 1; at < before.length; at += 2)
    if (before[at] !== after[at]) others.set(before[at] ?? '', after[at]);
  return (
    before.length === after.length &&
    others.size < before.length * 0.1 &&
    before.every((piece, at) => piece === after[at] || others.get(piece) === after[at])
  );
}
