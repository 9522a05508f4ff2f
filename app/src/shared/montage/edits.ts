// Adding, splitting and removing. Each is one undo step, or none when it is refused.
import { cutRefuse, cutStep, FULL, LOCKED } from './history.ts';
import { cutFind, cutListOf, cutLocked, cutShow } from './lanes.ts';
import { cutAt, cutAudioLen, cutFreeFrom, cutItemLen, cutLayout, cutLen, isNear } from './layout.ts';
import { CUT_MARKS_MAX, CUT_MAX, CUT_MIN_SEC, CUT_TEXT_DUR } from './limits.ts';
import { cutId, newAudio, newCaption, newClip } from './normalize.ts';
import {
  type AudioPiece,
  type Caption,
  type Clip,
  type CutFiles,
  type CutItem,
  type CutState,
  isCaption,
  isClip,
  type Selection,
  type TimedItem,
} from './record.ts';
import { insertAfter, splitClip, splitPiece } from './split.ts';
import { cutJoin } from './transitions.ts';

function cutLaneMax(key: string): number {
  if (key.startsWith('v')) return key === 'v' ? CUT_MAX.clips : CUT_MAX.over;
  if (key === 't') return CUT_MAX.texts;
  return key === 'a2' ? CUT_MAX.music : CUT_MAX.voice;
}

/** Appends an item to a lane that is neither locked nor full. */
export function cutAppend<T extends CutItem>(film: CutState, key: string, item: T): T | undefined {
  const added = cutStep(film, () => {
    const list = cutListOf(film, key);
    if (cutLocked(film.cut, key)) return cutRefuse(film, LOCKED);
    if (list.length >= cutLaneMax(key)) return cutRefuse(film, FULL);
    cutShow(film.cut, key);
    return list.push(item);
  });
  return added ? item : undefined;
}

/** Whether the playhead, or `time`, stands behind the last clip or on its last frames, as after watching the film. Nobody would see what begins there. */
function isAtFilmEnd(film: CutState, time = film.prog.T): boolean {
  const { total } = cutLayout(film);
  return total > 0 && time > total - CUT_TEXT_DUR.min;
}

/** For a new item: the playhead, or where `others` make room behind it, unless that is behind the film. */
export function cutFreeAt(film: CutState, item: TimedItem, others: readonly TimedItem[]): number {
  const free = cutFreeFrom(film, others, film.prog.T, cutItemLen(film, item));
  return isAtFilmEnd(film, free) ? film.prog.T : free;
}

const cutLaneEnd = (film: CutFiles, pieces: readonly AudioPiece[]): number =>
  Math.max(0, ...pieces.map((x) => x.at + cutAudioLen(film, x)));

type Named = { name: string };
/** `kind` is `video` or `image` for the end of V1, `voice` for A1; anything else is music. */
export function cutAddClip(film: CutState, src: Named, kind: 'video' | 'image'): Clip | undefined;
export function cutAddClip(film: CutState, src: Named, kind: 'voice' | 'music'): AudioPiece | undefined;
export function cutAddClip(film: CutState, src: Named, kind: string): Clip | AudioPiece | undefined;
export function cutAddClip(film: CutState, { name }: Named, kind: string): Clip | AudioPiece | undefined {
  if (kind === 'video' || kind === 'image')
    return cutAppend(film, 'v', newClip({ name, image: kind === 'image' }));
  if (kind === 'voice') {
    const { voice } = film.cut;
    const x = newAudio({ name });
    x.at = isAtFilmEnd(film)
      ? cutLaneEnd(film, voice)
      : cutFreeFrom(film, voice, film.prog.T, cutAudioLen(film, x));
    return cutAppend(film, 'a1', x);
  }
  return cutAppend(film, 'a2', newAudio({ name, at: cutLaneEnd(film, film.cut.music), vol: 60 }));
}

/** In shares of the picture, as it is drawn. */
const heightOf = ({ text, size }: Caption) => ((1.25 * text.split('\n').length + 0.7) * size) / 100;

/** How far apart the middles of two captions stand, in shares of the picture, if neither lies on the other. */
export const cutTextGap = (one: Caption, other: Caption): number => (heightOf(one) + heightOf(other)) / 2;

/** Whether one would lie on the other at the same time. */
export const cutTextsMeet = (one: Caption, other: Caption): boolean =>
  one.x === other.x && Math.abs(one.y - other.y) < cutTextGap(one, other) - 1e-6;

/**
 * Without a time of its own the caption begins at the playhead, behind one that was just written there in the same place
 * of the picture; at the film's end it stands over the last seconds. The playhead goes with it.
 */
export function cutAddText(film: CutState, text: string, fields: Partial<Caption> = {}): Caption | undefined {
  const caption = newCaption({ at: film.prog.T, ...fields, text });
  if (fields.at !== undefined) return cutAppend(film, 't', caption);
  const isUnder = (x: Caption) => isNear(x.at, film.prog.T) && cutTextsMeet(x, caption);
  caption.at = isAtFilmEnd(film)
    ? Math.max(0, cutLayout(film).total - caption.dur)
    : cutFreeAt(film, caption, film.cut.texts.filter(isUnder));
  const added = cutAppend(film, 't', caption);
  if (added) film.prog.T = added.at;
  return added;
}

/** Splits the V1 clip under `time`. */
export const cutSplit = (film: CutState, time: number): boolean =>
  cutStep(film, () => {
    const layout = cutLayout(film);
    const under = layout.clips[cutAt(layout, time)];
    if (!under) return false;
    if (cutLocked(film.cut, 'v')) return cutRefuse(film, LOCKED);
    const right = splitClip(film, under.c, time - under.start, CUT_MIN_SEC);
    return !!right && insertAfter(film.cut.clips, under.c, right);
  });

/** Splits an overlay clip or a sound piece. */
export const cutItemSplit = (film: CutState, sel: Selection, time: number): boolean =>
  cutStep(film, () => {
    const item = cutFind(film, sel);
    if (!item || isClip(item) || isCaption(item)) return false;
    if (cutLocked(film.cut, sel.track)) return cutRefuse(film, LOCKED);
    if (Math.min(time - item.at, item.at + cutItemLen(film, item) - time) < CUT_MIN_SEC - 1e-9) return false;
    return insertAfter(cutListOf(film, sel.track), item, splitPiece(item, time));
  });

/** With `ripple` the V1 clips behind close up. Without `push` the caller answers for the step and the locks. */
export function cutRemove(film: CutState, sel: Selection, ripple = false, push = true): boolean {
  if (push) return cutStep(film, () => cutRemove(film, sel, ripple, false));
  const list = cutListOf(film, sel.track);
  const item = cutFind(film, sel);
  if (!item) return false;
  if (isClip(item) && sel.track === 'tr') return cutJoin(film, [item], { type: '' });
  const index = list.indexOf(item);
  list.splice(index, 1);
  const next = list[index];
  if (isClip(item) && next && isClip(next))
    next.gap = ripple ? item.gap : next.gap + item.gap + cutLen(film, item);
  return true;
}

/** `cutRemove` as a part of a larger step, whose caller has seen to the locks. */
export const cutRemoveInStep = (film: CutState, sel: Selection, ripple = false): boolean =>
  cutRemove(film, sel, ripple, false);

const CUT_MARK_NEAR = 0.15;

/** Sets a marker, or takes away the one that stands there. */
export const cutMarkToggle = (film: CutState, time: number): boolean =>
  cutStep(film, () => {
    const { marks } = film.cut;
    const near = marks.findIndex(({ at }) => Math.abs(at - time) < CUT_MARK_NEAR);
    if (near >= 0) return marks.splice(near, 1);
    if (marks.length >= CUT_MARKS_MAX) return cutRefuse(film, 'mvideo.mark.full');
    marks.push({ id: cutId(), at: time });
    return marks.sort((one, other) => one.at - other.at);
  });

/** The nearest marker, clip start or end of V1 before or after `time`; `time` itself when there is none. */
export function cutStopNext(film: CutFiles, time: number, dir: number): number {
  const layout = cutLayout(film);
  const stops = [
    0,
    layout.total,
    ...film.cut.marks.map(({ at }) => at),
    ...layout.clips.map(({ start }) => start),
  ].filter((stop) => (stop - time) * dir > 0.01);
  if (stops.length === 0) return time;
  return dir > 0 ? Math.min(...stops) : Math.max(...stops);
}
