// What changes along an item: the keys of a picture's properties, and the fades of a sound piece.
import { clamp } from '../video/numbers.ts';
import { KF_MAX, type KfKey, type KfParam, kfValue } from '../video/video-kf.ts';
import { cutRefuse, cutStep } from './history.ts';
import { cutLayout, cutOverLen } from './layout.ts';
import { type AudioPiece, type Clip, type CutFiles, type CutState, isOver, type OverClip } from './record.ts';

type Picture = Clip | OverClip;

/** A key this near the playhead lies under it. */
export const KF_EPS = 1 / 60;
export const FADE_STEPS: readonly number[] = [0, 0.3, 0.5, 1, 1.5, 2, 3, 5];

export const kfSpan = (film: CutFiles, c: Picture): { start: number; len: number } | undefined =>
  isOver(c) ? { start: c.at, len: cutOverLen(film, c) } : cutLayout(film).clips.find((laid) => laid.c === c);

export const kfStart = (film: CutFiles, c: Picture): number => kfSpan(film, c)?.start ?? 0;

/** The playhead's second inside the item; null when it stands elsewhere. */
export function kfHere(film: CutState, c: Picture): number | null {
  const span = kfSpan(film, c);
  if (!span) return null;
  const t = film.prog.T - span.start;
  return t >= -1e-6 && t <= span.len + 1e-6 ? clamp(t, 0, span.len) : null;
}

export const kfNear = (c: Picture, k: KfParam, t: number): KfKey | undefined =>
  c.fx.kf[k]?.find(([time]) => Math.abs(time - t) < KF_EPS);

function setConstant(c: Picture, k: KfParam, value: number): void {
  if (k === 'vol') c.vol = value;
  else c.fx[k] = value;
}

function addKey(film: CutState, c: Picture, k: KfParam, key: KfKey): boolean {
  const keys = c.fx.kf[k] ?? [];
  if (keys.length >= KF_MAX) return cutRefuse(film, 'mvideo.kf.full');
  c.fx.kf[k] = [...keys, key].sort(([one], [other]) => one - other);
  return true;
}

/** Writes the constant, or the key at the playhead when the property has keys. The caller takes the step. */
export function kfSet(film: CutState, c: Picture, k: KfParam, value: number): void {
  const t = kfHere(film, c);
  if (!c.fx.kf[k]?.length) setConstant(c, k, value);
  else if (t !== null) {
    const key = kfNear(c, k, t);
    if (key) key[1] = value;
    else addKey(film, c, k, [t, value]);
  }
}

/** Sets or removes the key at the playhead; neither changes what is seen there. */
export const kfToggle = (film: CutState, c: Picture, k: KfParam): boolean =>
  cutStep(film, () => {
    const t = kfHere(film, c);
    if (t === null) return false;
    const key = kfNear(c, k, t);
    if (!key) return addKey(film, c, k, [t, kfValue(c, k, t)]);
    const rest = c.fx.kf[k]?.filter((other) => other !== key) ?? [];
    if (rest.length > 0) c.fx.kf[k] = rest;
    else {
      delete c.fx.kf[k];
      setConstant(c, k, key[1]);
    }
    return true;
  });

type Fades = Pick<AudioPiece, 'fi' | 'fo'>;

/** Each fade takes at most half the piece. */
export const cutFade = (x: Fades, len: number): Fades => ({
  fi: Math.min(x.fi, len / 2),
  fo: Math.min(x.fo, len / 2),
});

/** The share of its volume that a piece has at its second `rel`. */
export function cutFadeAt(x: Fades, rel: number, len: number): number {
  const { fi, fo } = cutFade(x, len);
  return Math.max(0, Math.min(1, fi > 0 ? rel / fi : 1, fo > 0 ? (len - rel) / fo : 1));
}
