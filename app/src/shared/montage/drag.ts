// What a drag does to the record, and trimming to the playhead.
import { clamp } from '../video/numbers.ts';
import { cutRefuse, cutStep, LOCKED } from './history.ts';
import { cutFind, cutLocked } from './lanes.ts';
import { cutAudioSrc, cutItemLen, cutSrcAt, cutSrcLen, cutStart, cutTo } from './layout.ts';
import { CUT_MIN_SEC, CUT_PHOTO_MAX, CUT_TEXT_DUR } from './limits.ts';
import { cutCopy } from './normalize.ts';
import { cutPlaceMany, cutSpans, cutTrimKeep, VTL_SNAP } from './place.ts';
import {
  type Caption,
  type Clip,
  type CutFiles,
  type CutItem,
  type CutState,
  isCaption,
  isClip,
  isOver,
  type Piece,
  type Selection,
  type TimedItem,
} from './record.ts';
import { vtlUnderHead } from './selection.ts';
import { type DragMode, type PressedClip, vtlApplyPlainTrim, vtlTrimApply } from './trim-tool.ts';

type Pressed = PressedClip | TimedItem;

/** The copy that a drag counts from. With `trim`, the trim tool takes a V1 clip that plays forwards. */
export function vtlPressed(film: CutFiles, item: CutItem, trim = false, alt = false): Pressed {
  if (!isClip(item)) return cutCopy(item);
  const index = film.cut.clips.indexOf(item);
  const [previous, next] = [film.cut.clips[index - 1], film.cut.clips[index + 1]];
  const tool = trim && !item.fx.rev && { trims: true, alt, next };
  return cutCopy({ ...item, gapBehind: next?.gap ?? 0, previous, ...tool });
}

/** The first mark within the magnet's reach: 0, the playhead, then the edges of the V1 clips. */
function magnet(film: CutState, time: number): number {
  if (!film.magnet) return time;
  const marks = [0, film.prog.T, ...cutSpans(film).flatMap(({ start, end }) => [start, end])];
  return marks.find((mark) => Math.abs(mark - time) * film.pps < VTL_SNAP) ?? time;
}

/** The whole length of a piece's source; 0 when the lists don't know it. */
export function vtlFullLen(film: CutFiles, x: Piece): number {
  if (!isOver(x)) return cutAudioSrc(film, x);
  return x.image ? CUT_PHOTO_MAX : cutSrcLen(film, x);
}

function dragClip(film: CutState, c: Clip, o: PressedClip, mode: DragMode, dt: number): void {
  if (o.trims) vtlTrimApply(film, c, o, mode, dt);
  else if (mode === 'left' && o.image) {
    c.to = clamp(o.to - dt, Math.min(o.to, o.from + 0.5), Math.max(o.to, CUT_PHOTO_MAX));
    cutTrimKeep(film, c, o, mode);
  } else if (mode !== 'move') vtlApplyPlainTrim(film, c, o, mode, dt);
}

function dragCaptionEdge(film: CutState, x: Caption, o: Caption, mode: DragMode, dt: number): void {
  const { min, max } = CUT_TEXT_DUR;
  const end = o.at + o.dur;
  if (mode === 'right') x.dur = dt ? clamp(magnet(film, end + dt) - o.at, min, max) : o.dur;
  else {
    x.at = Math.max(0, clamp(magnet(film, o.at + dt), end - max, end - min));
    x.dur = clamp(o.dur + (o.at - x.at), min, max);
  }
}

function dragPieceEdge(film: CutState, x: Piece, o: Piece, mode: DragMode, dt: number): void {
  const len = cutItemLen(film, o);
  if (mode === 'right') {
    const now = Math.max(CUT_MIN_SEC, Math.min((vtlFullLen(film, o) || 600) - o.from, len + dt));
    x.to = Math.abs(now - len) < 1e-9 ? o.to : o.from + now;
  } else {
    const d = Math.max(-o.from, -o.at, Math.min(dt, len - CUT_MIN_SEC));
    Object.assign(x, { from: o.from + d, at: o.at + d, to: d && o.to <= o.from ? o.from + len : o.to });
  }
}

/** Applies a drag of `dt` seconds to `item`, counted from its copy `o`. A V1 clip moves only at the release. */
export function vtlApply(
  film: CutState,
  _track: string,
  item: CutItem,
  o: Pressed,
  mode: DragMode,
  dt: number,
): void {
  if (isClip(item)) dragClip(film, item, o as PressedClip, mode, dt);
  else if (mode === 'move') item.at = Math.max(0, magnet(film, (o as TimedItem).at + dt));
  else if (isCaption(item)) dragCaptionEdge(film, item, o as Caption, mode, dt);
  else dragPieceEdge(film, item, o as Piece, mode, dt);
}

const movable = (film: CutState, group: readonly Selection[]): CutItem[] =>
  group.filter(({ track }) => !cutLocked(film.cut, track)).flatMap((sel) => cutFind(film, sel) ?? []);

/** The group's V1 clips, each `dt` later, but so that the first of them stays in the film. */
function movesOf(film: CutState, clips: readonly Clip[], dt: number) {
  const spans = cutSpans(film).filter(({ c }) => clips.includes(c));
  const shift = Math.max(dt, -(spans[0]?.start ?? 0));
  return spans.map(({ c, start }) => ({ item: c, start: start + shift }));
}

function shiftTimed(items: readonly CutItem[], dt: number): void {
  for (const item of items) if (!isClip(item)) item.at = Math.max(0, item.at + dt);
}

/** Moves the items that travel with one that is not on V1. */
export function vtlGroupShift(film: CutState, group: readonly Selection[], dt: number): void {
  const items = movable(film, group);
  if (items.some(isClip)) cutPlaceMany(film, movesOf(film, items.filter(isClip), dt));
  shiftTimed(items, dt);
}

/**
 * Places a dragged V1 clip at `target`, in one go with its group, so that it can't bump into the group's clips.
 * What else lies over a clip goes with it when the step ends.
 */
export function vtlPlace(
  film: CutState,
  item: Clip,
  target: number,
  start: number,
  group: readonly Selection[] = [],
): void {
  const mates = movable(film, group);
  const moves = movesOf(film, [item, ...mates.filter(isClip)], target - start);
  const shift = cutPlaceMany(film, moves, true)[moves.findIndex((move) => move.item === item)] ?? 0;
  if (Math.abs(shift) > 1e-9) shiftTimed(mates, shift);
}

function trimTo(film: CutState, item: CutItem, side: 'l' | 'r', rel: number, len: number): void {
  const left = side === 'l';
  if (isCaption(item)) {
    item.dur = Math.max(CUT_TEXT_DUR.min, left ? len - rel : rel);
    if (left) item.at += len - item.dur;
    item.at = Math.max(0, item.at);
  } else if (!isClip(item)) {
    const local = item.from + rel;
    Object.assign(item, left ? { to: item.from + len, from: local, at: film.prog.T } : { to: local });
  } else if (item.image) item.to = item.from + (left ? len - rel : rel);
  else {
    // In a freeze frame the source second is the clip's last: a clip without any source would read as open.
    const local = cutSrcAt(film, item, rel);
    if (left !== item.fx.rev) item.from = Math.max(item.from, Math.min(local, cutTo(film, item) - 0.05));
    else item.to = Math.max(local, item.from + 0.05);
  }
}

/** Trims the start or the end of the selected item, else of the clip under the playhead, and selects it. */
export function cutTrimToHead(film: CutState, side: 'l' | 'r'): boolean {
  const sel = film.sel && film.sel.track !== 'tr' ? film.sel : vtlUnderHead(film);
  const done = cutStep(film, () => {
    const item = cutFind(film, sel);
    if (!sel || !item) return cutRefuse(film, 'mvideo.tl.trimNone');
    if (cutLocked(film.cut, sel.track)) return cutRefuse(film, LOCKED);
    const rel = film.prog.T - cutStart(film, item);
    const len = cutItemLen(film, item);
    return rel > 0.05 && rel < len - 0.05
      ? trimTo(film, item, side, rel, len)
      : cutRefuse(film, 'mvideo.tl.trimOut');
  });
  if (done) film.sel = sel;
  return done;
}
