// Cuts one clip or piece in two. These change the item and answer its right part; the caller lists it.
import { type KfKey, type KfParam, kfAt } from '../video/video-kf.ts';
import { speedNow, speedNum, speedRamp } from '../video/video-speed.ts';
import { cutMoving, cutSrcAt, cutTo } from './layout.ts';
import { cutCopy, cutId } from './normalize.ts';
import { type Clip, type CutFiles, isAudio, isOver, type OverClip, type Piece } from './record.ts';

/** A picture lost its first `rel` seconds: its keys count from the new start, and every moment keeps its values. */
export function cutKeysFrom({ fx }: Clip | OverClip, rel: number): void {
  for (const [name, keys] of Object.entries(fx.kf) as [KfParam, KfKey[]][]) {
    const later = keys.flatMap(([time, value]): KfKey[] => (time < rel ? [] : [[time - rel, value]]));
    const lacksStart = later.length < keys.length && !(later[0] && later[0][0] <= 0.001);
    fx.kf[name] = lacksStart ? [[0, kfAt(keys, rel)], ...later] : later;
  }
}

/** Cuts a clip at its second `rel`, unless a part would keep less than `least` seconds of source. */
export function splitClip(film: CutFiles, left: Clip, rel: number, least: number): Clip | undefined {
  const local = cutSrcAt(film, left, rel);
  if (Math.min(local - left.from, cutTo(film, left) - local) < least - 1e-9) return undefined;
  const right = { ...cutCopy(left), id: cutId(), gap: 0 };
  cutKeysFrom(right, rel);
  if (left.ramp && !left.image) {
    right.speed = speedNum(speedNow(left, rel, cutMoving(film, left)));
    right.ramp = speedRamp(left.ramp, right.speed);
    left.ramp = speedRamp(right.speed, left.speed);
  }
  // A clip that plays backwards shows the end of its source first.
  const [early, late] = left.fx.rev && !left.image ? [right, left] : [left, right];
  early.to = local;
  late.from = local;
  left.fx.hold = 0;
  left.fx.fadeOut = 0;
  left.tr.type = '';
  right.fx.fadeIn = 0;
  return right;
}

function cutFadeSplit(left: Piece, right: Piece): void {
  if (isAudio(left)) left.fo = 0;
  if (isAudio(right)) right.fi = 0;
}

/** Cuts an overlay clip or a sound piece at timeline second `time`. An open end stays open. */
export function splitPiece<Kind extends Piece>(left: Kind, time: number): Kind {
  const right: Kind = { ...cutCopy(left), id: cutId(), at: time, from: left.from + (time - left.at) };
  if (isAudio(right)) right.link = '';
  if (isOver(right)) cutKeysFrom(right, time - left.at);
  left.to = right.from;
  cutFadeSplit(left, right);
  return right;
}

export function insertAfter<T>(list: T[], item: T, added: T): void {
  list.splice(list.indexOf(item) + 1, 0, added);
}
