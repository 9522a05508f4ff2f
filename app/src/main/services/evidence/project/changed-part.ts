import { gapsIn, isLongLine, merged, type Range } from '../reads/read-records.ts';
import { keptLines } from './kept-lines.ts';

/** The length of the beginning that two texts share. */
function commonStart(one: string, other: string): number {
  let length = 0;
  while (length < one.length && one.charCodeAt(length) === other.charCodeAt(length)) length += 1;
  return length;
}

/** Where two texts differ: from `head` to `beforeEnd` in the first, to `afterEnd` in the second. */
export function changedPart(
  before: string,
  after: string,
): { head: number; beforeEnd: number; afterEnd: number } {
  const head = commonStart(before, after);
  let [beforeEnd, afterEnd] = [before.length, after.length];
  while (beforeEnd > head && afterEnd > head && before[beforeEnd - 1] === after[afterEnd - 1]) {
    beforeEnd -= 1;
    afterEnd -= 1;
  }
  return { head, beforeEnd, afterEnd };
}

/** The lines of a text, each with its line end. */
function linesOf(text: string): string[] {
  const lines: string[] = [];
  for (let at = 0; at < text.length || at === 0; ) {
    const end = text.indexOf('\n', at) + 1 || Math.max(1, text.length);
    lines.push(text.slice(at, end));
    at = end;
  }
  return lines;
}

/**
 * The lines of a text that a change of the whole text touches, as places in it. One that only replaces words here and
 * there leaves the lines between them alone.
 */
export function changedLines(before: string, after: string): [number, number][] {
  const [olds, news] = [linesOf(before), linesOf(after)];
  const isTouched = olds.map(() => true);
  const besideNew: number[] = [];
  let [nextOld, nextNow] = [0, 0];
  for (const [old, now] of [...keptLines(olds, news), [olds.length, news.length] as const]) {
    if (old === nextOld && now > nextNow) besideNew.push(lineBeside(olds, old));
    if (old < olds.length) isTouched[old] = false;
    [nextOld, nextNow] = [old + 1, now + 1];
  }
  for (const old of besideNew) isTouched[old] = true;
  const touched: [number, number][] = [];
  let at = 0;
  for (const [index, line] of olds.entries()) {
    const last = touched.at(-1);
    if (isTouched[index]) {
      if (last?.[1] === at) last[1] += line.length;
      else touched.push([at, at + line.length]);
    }
    at += line.length;
  }
  return touched;
}

/** What was put in between two lines belongs to the one before it, or to the nearest that isn't too long to be read. */
function lineBeside(lines: readonly string[], place: number): number {
  let beside = place - 1;
  while (isLongLine(lines[beside])) beside--;
  if (beside < 0) beside = lines.findIndex((line) => !isLongLine(line));
  return beside < 0 ? Math.max(0, place - 1) : beside;
}

/** The pieces of a text that a change leaves alone, and by how much each moves. */
function keptPieces(before: string, after: string): [from: number, to: number, shift: number][] {
  const [olds, news] = [linesOf(before), linesOf(after)];
  const kept: [number, number, number][] = [];
  let [from, to, nextOld, nextNow] = [0, 0, 0, 0];
  for (const [old, now] of keptLines(olds, news)) {
    while (nextOld < old) from += olds[nextOld++]?.length ?? 0;
    while (nextNow < now) to += news[nextNow++]?.length ?? 0;
    const end = from + (olds[old]?.length ?? 0);
    const last = kept.at(-1);
    if (last?.[1] === from && last[2] === to - from) last[1] = end;
    else kept.push([from, end, to - from]);
  }
  return kept;
}

/** The parts of these sorted ranges that a change leaves alone, where they stand after it. */
export function leftAlone(
  before: string,
  after: string,
  ranges: readonly (readonly [number, number])[],
): [number, number][] {
  const left: [number, number][] = [];
  let next = 0;
  for (const [start, end, shift] of keptPieces(before, after)) {
    while ((ranges[next]?.[1] ?? Infinity) <= start) next++;
    for (let index = next; (ranges[index]?.[0] ?? Infinity) < end; index++) {
      const [from, to] = ranges[index] ?? [end, end];
      left.push([Math.max(from, start) + shift, Math.min(to, end) + shift]);
    }
  }
  return left;
}

const WORD = /[\p{L}\p{N}_$]+/gu;

/**
 * Whether a change only gives names new names, and moves columns as a formatter does. Old twins that get the same new
 * name one after the other are no new twins.
 */
export function isRenaming(before: string | null | undefined, after: string | null | undefined): boolean {
  if (typeof before !== 'string' || typeof after !== 'string') return false;
  const [frame, newFrame] = [before, after].map((text) => text.replace(WORD, 'w').replace(/\s+/g, ' '));
  if (frame !== newFrame) return false;
  const newNames = new Map<string, string>();
  const words = after.match(WORD) ?? [];
  return (before.match(WORD) ?? []).every((old, at) => {
    const now = words[at] ?? '';
    if (now !== old && !newNames.has(old)) newNames.set(old, now);
    return now === old || newNames.get(old) === now;
  });
}

const wordsOf = (text: string): string[] => text.match(WORD) ?? [];
const inOrder = (text: string): string =>
  ` ${wordsOf(text)
    .map((word) => `${word} `)
    .join('')}`;
const sorted = (text: string): string => wordsOf(text).sort().join(' ');

/**
 * Tells of lines of the changed text, counted from 1, whether they are old ones. A formatter breaks them anew, sets
 * other quotes and commas, and sorts imports; but it brings no word that wasn't there. Without `to`, all lines up to the
 * end of the text are meant.
 */
export function oldLines(
  before: string | null | undefined,
  after: string,
): (from: number, to?: number) => boolean {
  if (!before) return () => false;
  let old: { isAll: boolean; words: string; lines: string[] } | undefined;
  return (from, to) => {
    old ??= { isAll: sorted(before) === sorted(after), words: inOrder(before), lines: after.split('\n') };
    return old.isAll || old.words.includes(inOrder(old.lines.slice(from - 1, to).join('\n')));
  };
}

/** The parts of these ranges that somebody else's change leaves alone. Where it takes lines out, the one before them is to be read again. */
export const stillStanding = (before: string, after: string, ranges: readonly Range[]): Range[] =>
  gapsIn(merged(leftAlone(before, after, ranges)), changedLines(after, before));
