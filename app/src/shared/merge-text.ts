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
 * by side may be one number: "6 500". And what stands in "6,5" and "6&nbsp;500" separates no cells.
 */
const UNITS = [
  { end: /(?<=\n)/, room: 0 },
  { end: /(?=[\t|\n])|(?<=\n)|(?=;)(?<!&#?\w+)|(?=,)(?<!\d)|(?=,(?!\d))/, room: 0 },
  { end: /(?<=\s)(?<!\d.(?=\d{3}))|(?=\n)/, room: 1 },
];

/** Nothing where both have changed the same words. */
export function mergeText(before: string, own: string, other: string): string | undefined {
  // With an end of its own, the last line isn't changed by what is added below it.
  return merge(`${before}\n`, `${own}\n`, `${other}\n`, 0)?.slice(0, -1);
}

function merge(before: string, own: string, other: string, level: number): string | undefined {
  if (own === other || other === before) return own;
  if (own === before) return other;
  // Both have put lines at the same place.
  if (before === '' && level === 1) return own + other;
  const unit = UNITS[level];
  if (!unit) return undefined;
  const { end, room } = unit;
  const units = before.split(end);
  const changes = (text: string) =>
    changedPieces(units, text.split(end)).map((piece, n, all) => atEnd(piece, units, all[n + 1]?.at));

  let merged = '';
  let done = 0;
  for (const region of regionsOf(changes(own), changes(other), room)) {
    const { from, to } = region;
    const stretch = units.slice(from, to).join('');
    const [mine, theirs] = [region.own, region.other].map((pieces) => changed(units, from, to, pieces));
    const joined = merge(stretch, mine ?? '', theirs ?? '', level + 1);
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
