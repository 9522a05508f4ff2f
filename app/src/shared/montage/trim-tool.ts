// The trim tool: ripple and roll at a clip's edges, slip and slide in its middle. Every call counts from
// copies taken at the press, so the result depends on the whole travel alone.
import { clamp } from '../video/numbers.ts';
import { cutRate, cutSrcLen, cutTo } from './layout.ts';
import { CUT_MIN_SEC, CUT_PHOTO_MAX } from './limits.ts';
import { type ClipBefore, cutTrimKeep } from './place.ts';
import type { Clip, CutFiles } from './record.ts';

const TRIM_MIN = CUT_MIN_SEC;
export type DragMode = 'move' | 'left' | 'right';
type Edge = Exclude<DragMode, 'move'>;

/** A pressed clip; under the trim tool also whether Alt was held, and copies of its neighbours. */
export type PressedClip = ClipBefore & { trims?: boolean; alt?: boolean; next?: Clip };

/** How much source a clip may show. */
const trimSrc = (film: CutFiles, c: Clip): number =>
  Math.max(cutTo(film, c), c.image ? CUT_PHOTO_MAX : cutSrcLen(film, c));

const playsBackwards = (c: Clip) => c.fx.rev && !c.image;

/** How far an edge of a clip can move on the timeline, to the left and to the right. */
function reachOf(film: CutFiles, o: Clip, edge: Edge): [least: number, most: number] {
  const rate = cutRate(o);
  const end = cutTo(film, o);
  const inwards = Math.max(0, end - TRIM_MIN - o.from) / rate;
  const outwards = ((edge === 'left') !== playsBackwards(o) ? o.from : trimSrc(film, o) - end) / rate;
  return edge === 'left' ? [-outwards, inwards] : [-inwards, outwards];
}

/** Moves one edge by `d` timeline seconds, as far as the source allows. */
function trimEdge(film: CutFiles, c: Clip, o: Clip, edge: Edge, d: number): void {
  const shift = clamp(d, ...reachOf(film, o, edge)) * cutRate(o) * (playsBackwards(o) ? -1 : 1);
  Object.assign(c, { from: o.from, to: o.to });
  if (Math.abs(shift) < 1e-9) return;
  if ((edge === 'left') !== playsBackwards(o))
    Object.assign(c, { from: Math.max(0, o.from + shift), to: cutTo(film, o) });
  else c.to = cutTo(film, o) + shift;
}

export function vtlApplyPlainTrim(film: CutFiles, c: Clip, o: PressedClip, edge: Edge, d: number): void {
  trimEdge(film, c, o, edge, d);
  cutTrimKeep(film, c, o, edge);
}

/** The neighbour on one side, now and at the press, when it butts onto the clip. */
function butted(film: CutFiles, c: Clip, o: PressedClip, side: Edge) {
  const now = film.cut.clips[film.cut.clips.indexOf(c) + (side === 'left' ? -1 : 1)];
  const [was, gap] = side === 'left' ? [o.previous, o.gap] : [o.next, o.gapBehind];
  const edge: Edge = side === 'left' ? 'right' : 'left';
  return now && was && gap <= 0 ? { now, was, edge, reach: reachOf(film, was, edge) } : undefined;
}

function roll(film: CutFiles, c: Clip, o: PressedClip, edge: Edge, travel: number): void {
  const other = butted(film, c, o, edge);
  if (other) {
    const d = clamp(clamp(travel, ...reachOf(film, o, edge)), ...other.reach);
    trimEdge(film, c, o, edge, d);
    trimEdge(film, other.now, other.was, other.edge, d);
  } else vtlApplyPlainTrim(film, c, o, edge, travel);
}

function slip(film: CutFiles, c: Clip, o: Clip, d: number): void {
  const len = cutTo(film, o) - o.from;
  const from = clamp(o.from - d * cutRate(o), 0, trimSrc(film, o) - len);
  Object.assign(c, Math.abs(from - o.from) < 1e-9 ? { from: o.from, to: o.to } : { from, to: from + len });
}

function vtlSlide(film: CutFiles, c: Clip, o: PressedClip, travel: number): void {
  const [left, right] = [butted(film, c, o, 'left'), butted(film, c, o, 'right')];
  const next = film.cut.clips[film.cut.clips.indexOf(c) + 1];
  let d = left ? clamp(travel, ...left.reach) : Math.max(travel, -o.gap);
  if (right) d = clamp(d, ...right.reach);
  else if (next) d = Math.min(d, o.gapBehind);
  if (left) trimEdge(film, left.now, left.was, left.edge, d);
  else c.gap = o.gap + d;
  if (right) trimEdge(film, right.now, right.was, right.edge, d);
  else if (next) next.gap = o.gapBehind - d;
}

export function vtlTrimApply(film: CutFiles, c: Clip, o: PressedClip, mode: DragMode, d: number): void {
  if (mode === 'move') (o.alt ? vtlSlide : slip)(film, c, o, d);
  else (o.alt ? roll : trimEdge)(film, c, o, mode, d);
}
