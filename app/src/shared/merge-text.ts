// A person and an agent have changed one text at the same time. Changes of different places are both kept.
import { changedPieces, type Piece } from './changed-pieces.ts';

/** A stretch of the earlier text, with what each side has changed in it. */
interface Region {
  readonly from: number;
  to: number;
  readonly own: Piece[];
  readonly other: Piece[];
}

/**
 * Line by line, and where both have changed the same lines cell by cell, and at last word by word. There two that stand side
 * by side may be one number: "6 500". And what stands in "6,5" and "6&nbsp;500" separates no cells. A whole page may be one
 * line, where two tags that meet part the cells.
 */
const UNITS = [
  { end: /(?<=\n)/, room: 0 },
  { end: /(?=[\t|\n])|(?<=\n)|(?=;)(?<!&#?\w+)|(?=,)(?<!\d)|(?=,(?!\d))|(?<=>)(?=<)/, room: 0 },
  { end: /(?<=\s)(?<!\d.(?=\d{3}))|(?=\n)/, room: 1 },
];

export type Side = 'own' | 'other';

/** Nothing where both have changed the same words, unless one side is `chosen` for them. */
export function mergeText(before: string, own: string, other: string): string | undefined;
export function mergeText(before: string, own: string, other: string, chosen: Side): string;
export function mergeText(before: string, own: string, other: string, chosen?: Side): string | undefined {
  // With an end of its own, the last line isn't changed by what is added below it.
  return (
    inNewOrder(before, own, other) ?? merge(`${before}\n`, `${own}\n`, `${other}\n`, 0, chosen)?.slice(0, -1)
  );
}

/** Where the other has only sorted the lines, each takes along what was typed in it. */
function inNewOrder(before: string, own: string, other: string): string | undefined {
  const lines = before.split('\n');
  const sorted = other.split('\n');
  const [from, to] = [placesByText(lines), placesByText(sorted)];
  const isSorted = from.length === to.length && from.every((at, n) => lines[at] === sorted[to[n] ?? 0]);
  const typed = own.split('\n');
  if (!isSorted || changedPieces(lines, typed).some(({ go, come }) => go.length !== come.length))
    return undefined;
  for (const [n, at] of from.entries()) sorted[to[n] ?? 0] = typed[at] ?? '';
  return sorted.join('\n');
}

const placesByText = (lines: readonly string[]): number[] =>
  Array.from(lines, (text, at) => ({ text, at }))
    .sort((one, two) => (one.text < two.text ? -1 : one.text > two.text ? 1 : 0))
    .map(({ at }) => at);

function merge(before: string, own: string, other: string, level: number, chosen?: Side): string | undefined {
  if (own === other || other === before) return own;
  if (own === before) return other;
  // Both have put lines at the same place, or one has filled an empty line that the other takes out.
  if (level === 1 && (before === '' || (before === '\n' && !(own && other)))) return own + other;
  const unit = UNITS[level];
  if (!unit) return undefined;
  const { end, room } = unit;
  const units = before.split(end);
  const changes = (text: string) =>
    changedPieces(units, text.split(end)).map((piece, n, all) => atEnd(piece, units, all[n + 1]?.at));

  const [mine, theirs] = [changes(own), changes(other)];
  // Words must not slip into the next line when the other has taken the end of theirs.
  if (level > 0 && [...mine, ...theirs].some(({ go }) => go.includes('\n'))) return undefined;

  let merged = '';
  let done = 0;
  for (const region of regionsOf(mine, theirs, room)) {
    const { from, to } = region;
    const stretch = units.slice(from, to).join('');
    const one = changed(units, from, to, region.own);
    const two = changed(units, from, to, region.other);
    const joined =
      merge(stretch, one, two, level + 1, chosen) ?? (chosen && { own: one, other: two }[chosen]);
    if (joined === undefined) return undefined;
    merged += units.slice(done, from).join('') + joined;
    done = to;
  }
  return merged + units.slice(done).join('');
}

/** Of cells that hold the same, the last is the new one: more columns are added at the end than before it. */
function atEnd(piece: Piece, units: readonly string[], next = units.length): Piece {
  const { at, go, come } = piece;
  if (go.length > 0) return piece;
  let by = 0;
  while (at + by < next && units[at + by] === come[by % come.length]) by += 1;
  const turned = by % come.length;
  return { at: at + by, go, come: [...come.slice(turned), ...come.slice(0, turned)] };
}

function regionsOf(own: readonly Piece[], other: readonly Piece[], room: number): Region[] {
  const regions: Region[] = [];
  // What is put between two units comes before a change of the second.
  const inOrder = [...own, ...other].toSorted((a, b) => a.at - b.at || a.go.length - b.go.length);
  for (const piece of inOrder) {
    const [from, to] = [piece.at, piece.at + piece.go.length];
    const last = regions.at(-1);
    const region =
      last && (from < last.to + room || to === last.from) ? last : { from, to, own: [], other: [] };
    if (region !== last) regions.push(region);
    region.to = Math.max(region.to, to);
    region[own.includes(piece) ? 'own' : 'other'].push(piece);
  }
  return regions;
}

/** The units between the two places, with these changes made. */
function changed(units: readonly string[], from: number, to: number, pieces: readonly Piece[]): string {
  let text = '';
  let at = from;
  for (const { at: start, go, come } of pieces) {
    text += units.slice(at, start).join('') + come.join('');
    at = start + go.length;
  }
  return text + units.slice(at, to).join('');
}
