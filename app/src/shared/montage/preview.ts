// What the monitor shows and plays at a moment of the montage, as plain numbers and style texts.
import { clamp, printed } from '../video/numbers.ts';
import { kfValue } from '../video/video-kf.ts';
import { frameCss } from '../video/video-motion.ts';
import { speedNow } from '../video/video-speed.ts';
import { cutFadeAt } from './keyframes.ts';
import { cutHears, cutOverKey } from './lanes.ts';
import { cutMoving, cutOverLen, type LaidClip, type Layout } from './layout.ts';
import { musicTail } from './music-tail.ts';
import { type Clip, type CutFiles, isClip, type OverClip } from './record.ts';
import type { SoundingPiece } from './tracks.ts';

/** The share of its volume that the music keeps under a voice. */
const PROG_DUCK = 0.3;
/** The soft edge of `smoothleft`, in per cent of the frame. */
const TRANS_SOFT = 12;
/** At this radius the circle just passes the corners. */
const CIRCLE_REACH = 71;

const n = (value: number) => printed(value, 3);

/** The clip's speed at its second `rel`, as far as a player can go. */
export const progRate = (film: CutFiles, c: Clip, rel: number): number =>
  clamp(speedNow(c, rel, cutMoving(film, c)), 0.0625, 16);

/** No player runs backwards: a reversed clip and a freeze frame are shown frame by frame, without sound. */
export const progStillAt = (film: CutFiles, c: Clip, rel: number): boolean =>
  !c.image && (c.fx.rev || rel > cutMoving(film, c));

/** A picture's place, opacity and volume at its second `rel`. Only the clips of V1 fade. */
export function pictureAt(c: Clip | OverClip, rel: number, len: number) {
  const zoom = kfValue(c, 'zoom', rel);
  const px = kfValue(c, 'px', rel);
  const py = kfValue(c, 'py', rel);
  const rot = kfValue(c, 'rot', rel);
  const fade = isClip(c) ? cutFadeAt({ fi: c.fx.fadeIn, fo: c.fx.fadeOut }, rel, len) : 1;
  return {
    transform: frameCss({ ...c.fx, zoom, px, py, rot }, rel / len),
    fade,
    opacity: (kfValue(c, 'opacity', rel) / 100) * fade,
    volume: (kfValue(c, 'vol', rel) / 100) * fade,
  };
}

/** The clip that an overlay lane shows at `time`: of several, the last in the list. */
export const overAt = (film: CutFiles, lane: number, time: number): OverClip | undefined =>
  film.cut.mute[cutOverKey({ ln: lane })]
    ? undefined
    : film.cut.over.findLast(
        (x) => x.ln === lane && !x.off && time >= x.at && time < x.at + cutOverLen(film, x),
      );

interface Transition {
  readonly inc: LaidClip;
  readonly out: LaidClip;
  /** From 0 at its start to 1 at its end. */
  readonly p: number;
  readonly type: string;
}

export function transAt({ clips }: Layout, time: number): Transition | undefined {
  const index = clips.findIndex(({ start, cut }) => time >= start && time < start + cut);
  const out = clips[index - 1];
  const inc = clips[index];
  return out && inc && { inc, out, p: (time - inc.start) / inc.cut, type: out.c.tr.type };
}

export const TRANS_NONE = { opacity: 1, clipPath: '', transform: '', mask: '', veil: 0, white: false };
export type TransLook = typeof TRANS_NONE;

function transChange(type: string, p: number): Partial<TransLook> {
  const q = n((1 - p) * 100);
  const edge = p * (100 + TRANS_SOFT);
  switch (type) {
    case 'fadeblack':
    case 'fadewhite':
      return { opacity: p < 0.5 ? 0 : 1, veil: 1 - Math.abs(1 - 2 * p), white: type === 'fadewhite' };
    case 'slideleft':
      return { transform: `translateX(${q}%)` };
    case 'slideright':
      return { transform: `translateX(-${q}%)` };
    case 'wipeleft':
      return { clipPath: `inset(0 0 0 ${q}%)` };
    case 'wiperight':
      return { clipPath: `inset(0 ${q}% 0 0)` };
    case 'circleopen':
      return { clipPath: `circle(${n(p * CIRCLE_REACH)}% at 50% 50%)` };
    case 'smoothleft':
      return { mask: `linear-gradient(to left, black ${n(edge - TRANS_SOFT)}%, transparent ${n(edge)}%)` };
    case 'radial':
      return { mask: `conic-gradient(black ${n(p * 360)}deg, transparent 0)` };
    default:
      return { opacity: p };
  }
}

/** The look of the incoming clip at the share `p` of a transition. */
export const transCss = (type: string, p: number): TransLook => ({ ...TRANS_NONE, ...transChange(type, p) });

export interface DuePiece extends SoundingPiece {
  /** The second of its file; for a piece that is yet to start, its first. */
  readonly second: number;
  readonly inside: boolean;
  readonly volume: number;
}

const playing = ({ x, len }: SoundingPiece) => ({ file: x.name, at: x.at, from: x.from, len, fi: x.fi });

/** The heard pieces that sound at `time`, or start within `ahead` seconds. */
export function soundsAt(
  film: CutFiles,
  list: readonly SoundingPiece[],
  time: number,
  ahead: number,
): DuePiece[] {
  const due = list.filter(
    ({ x, track, len }) => !x.off && time + ahead >= x.at && time < x.at + len && cutHears(film.cut, track),
  );
  const songs = list.filter(({ x, track }) => track === 'a2' && !x.off && x.vol > 0).map(playing);
  const isDucked = film.cut.duck && due.some(({ x, track }) => track === 'a1' && time >= x.at);
  return due.map((piece) => {
    const { x, track, gain, len } = piece;
    const isMusic = track === 'a2';
    const rel = Math.max(0, time - x.at);
    const fades = { fi: x.fi, fo: x.fo || (isMusic ? musicTail(playing(piece), songs) : 0) };
    const share = cutFadeAt(fades, rel, len) * (isDucked && isMusic ? PROG_DUCK : 1);
    return { ...piece, second: x.from + rel, inside: time >= x.at, volume: (x.vol / 100) * gain * share };
  });
}

const SHUTTLE_MAX = 4;

/** The rate after J (-1), K (0) or L (1): a key in the running direction doubles it. */
export const shuttleNext = (rate: number, dir: -1 | 0 | 1): number =>
  rate * dir > 0 ? clamp(rate * 2, -SHUTTLE_MAX, SHUTTLE_MAX) : dir;
