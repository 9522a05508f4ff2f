// Which words and figures of a letter are others now in lines that stay. Whoever has "12" replaced by "15" in ten letters means a
// day, and changes a sum and an address as well.
import { placesNow, without } from './changed-words.ts';

const TOLD_MAX = 12;

/** The empty box of a list, "[ ]", is one, as a ticked one is. */
const wordsOf = (line: string): string[] => line.split(/[.,;:!?]*(?:\s+(?!\])|$)/).filter(Boolean);

/**
 * Words that have gone while others came: python-docx leaves out what stands in a link, so that an order for the hour may take a
 * name along. Who only takes words out means that.
 */
function goneWith(old: readonly string[], now: readonly string[]): string[] {
  const [gone, come] = [without(old, now), without(now, old)];
  const isBeside = come.length > 0 && gone.length > come.length && gone.length * 2 <= old.length;
  return isBeside ? [`${gone.join(' ')} → ${come.join(' ')}`] : [];
}

/**
 * Each word with that in its place. To a figure belongs the next one, since "14 days" is something else than "14 May". None
 * for a line that is written anew.
 */
function othersIn(old: readonly string[], now: readonly string[]): string[] {
  if (now.length < old.length) return goneWith(old, now);
  const phrase = (words: readonly string[], at: number) =>
    words.slice(at, at + (/\d/.test(old[at] ?? '') ? 2 : 1)).join(' ');
  const others = old.flatMap((word, at) =>
    word === now[at] ? [] : [`${phrase(old, at)} → ${phrase(now, at)}`],
  );
  return old.length === now.length && others.length * 2 <= old.length ? others : [];
}

/** "12 May → 15 May (3)". None where all changes are the same, as by most orders. `beside`: how many others are told already. */
export function otherWords(old: readonly string[], now: readonly string[], beside = 0): string[] {
  const counts = new Map<string, number>();
  // An empty line between two paragraphs would part each from its neighbours.
  const [lines = [], newLines = []] = [old, now].map((each) => each.filter((line) => line.trim()));
  for (const [at, place] of placesNow(lines, newLines).entries())
    for (const other of othersIn(wordsOf(lines[at] ?? ''), wordsOf(newLines[place ?? -1] ?? '')))
      counts.set(other, (counts.get(other) ?? 0) + 1);
  const isMore = [...counts.keys()].some((other) => {
    const [gone = '', come = ''] = other.split(' → ');
    return wordsOf(gone).length > wordsOf(come).length;
  });
  if (counts.size + beside < 2 && !isMore) return [];
  const told = [...counts].map(([other, count]) => (count > 1 ? `${other} (${count})` : other));
  return told.length > TOLD_MAX ? [...told.slice(0, TOLD_MAX), `and ${told.length - TOLD_MAX} more`] : told;
}
