// Makes a complete, valid record of any value. Every new item is made here too, so that its text
// is the same before and after a reload.
import { isRecord, listOf, recordOf, textOf } from '../values.ts';
import { oneOf, readNumber, toNumber } from '../video/numbers.ts';
import { colourFx } from '../video/video-colour.ts';
import { gradeFx } from '../video/video-grade.ts';
import { kfNorm } from '../video/video-kf.ts';
import { motionName, VIDEO_MOTION_AMT, VIDEO_MOTION_AMTS } from '../video/video-motion.ts';
import { speedNum, speedRamp } from '../video/video-speed.ts';
import { textAnim } from '../video/video-textfx.ts';
import { timeFx } from '../video/video-time.ts';
import {
  CUT_FPS,
  CUT_LOCK_KEYS,
  CUT_MARKS_MAX,
  CUT_MAX,
  CUT_OVER_LANES,
  CUT_PHOTO_SEC,
  CUT_RATIOS,
  CUT_RES,
  CUT_TEXT_DUR,
  CUT_TEXT_PX,
  CUT_TEXT_SIZE,
  CUT_TEXT_Y,
  CUT_TIME_MAX,
  CUT_TRANS,
  FADE_MAX,
  LANE_H,
} from './limits.ts';
import type { AudioPiece, Caption, Clip, ClipFx, Cut, Marker, OverClip, OwnTrack } from './record.ts';

/**
 * Type of the input to the builders below. Its fields are unknown, so each one has to pass a
 * reader before it gets into a record.
 */
type Raw = Readonly<Record<string, unknown>>;

/**
 * `cutNormalize` keeps the last 50 tags of `jobs`, so a longer list loses those at its front.
 */
const JOBS_MAX = 50;

/**
 * The `slice` skips the "0." of the random number and takes up to ten digits, so ids made in the
 * same millisecond still differ. At about 18 characters, an id fits the 30 that `identity` keeps;
 * a longer form would be cut at the next load and no longer match what refers to it.
 */
export const cutId = (): string => Date.now().toString(36) + Math.random().toString(36).slice(2, 12);

export const cutNum = readNumber;

/**
 * A text that is too long is cut, not refused. The limit counts UTF-16 units.
 */
const text = (value: unknown, max: number) => textOf(value).slice(0, max);
const time = (value: unknown, fallback = 0) => cutNum(value, 0, CUT_TIME_MAX, fallback);
const volume = (value: unknown) => cutNum(value, 0, 200, 100);
/**
 * `hasOwn` keeps inherited names such as "toString" from being found. The answer for an unknown
 * name is undefined and not 0, so that callers can go on with `??`.
 */
const named = (table: Readonly<Record<string, number>>, name: unknown) =>
  typeof name === 'string' && Object.hasOwn(table, name) ? table[name] : undefined;
/**
 * An id that is there is kept, so links such as `alink` still hold after a reload. Only an empty
 * one is replaced, while an empty `grp` stays empty.
 */
const identity = (raw: Raw) => ({ id: text(raw.id, 30) || cutId(), grp: text(raw.grp, 30) });

/**
 * Every field has to be present even for an empty record, because `opProblem` takes the names of
 * the known effects from `cutFxNorm({})`. One that is left out when unset would be refused there
 * as unknown.
 */
export function cutFxNorm(value: unknown): ClipFx {
  const raw = recordOf(value);
  // Where names collide, the later entry wins: the fields below override those of `colourFx`, and
  // `timeFx` and `gradeFx` override both.
  return {
    ...colourFx(raw),
    mirror: raw.mirror === true,
    fadeIn: cutNum(raw.fadeIn, 0, 5, 0),
    fadeOut: cutNum(raw.fadeOut, 0, 5, 0),
    move: motionName(raw.move),
    moveAmt: oneOf(VIDEO_MOTION_AMTS, raw.moveAmt, VIDEO_MOTION_AMT),
    zoom: cutNum(raw.zoom, 10, 400, 100),
    px: cutNum(raw.px, -100, 100, 0),
    py: cutNum(raw.py, -100, 100, 0),
    rot: cutNum(raw.rot, -180, 180, 0),
    opacity: cutNum(raw.opacity, 0, 100, 100),
    kf: kfNorm(raw.kf),
    ...timeFx(raw),
    ...gradeFx(raw),
  };
}

function picture(raw: Raw) {
  // Read first, since it chooses the fallback of `to`: `CUT_PHOTO_SEC` for a photo, 0 for anything
  // else.
  const image = raw.image === true;
  return {
    ...identity(raw),
    name: text(raw.name, 260),
    image,
    from: time(raw.from),
    to: time(raw.to, image ? CUT_PHOTO_SEC : 0),
    vol: volume(raw.vol),
    fx: cutFxNorm(raw.fx),
    off: raw.off === true,
  };
}

/** `joint` is the transition of a clip that names no valid one. */
export function newClip(raw: Raw, joint = ''): Clip {
  // The ramp below is read against this speed, so the speed must be settled first.
  const speed = speedNum(raw.speed);
  const { type, dur } = recordOf(raw.tr);
  // An unknown type takes its length down with it: `{ type: 'x', dur: 1.5 }` ends as `joint` with
  // 0.5.
  const known = CUT_TRANS.find((entry) => entry === type);
  return {
    ...picture(raw),
    speed,
    ramp: speedRamp(raw.ramp, speed),
    gap: time(raw.gap),
    alink: text(raw.alink, 30),
    tr: known === undefined ? { type: joint, dur: 0.5 } : { type: known, dur: cutNum(dur, 0.2, 2, 0.5) },
  };
}

/**
 * Lanes count from 0, and `ln` is made whole because `cutNormalize` derives the number of lanes
 * from it.
 */
export const newOver = (raw: Raw): OverClip => ({
  ...picture(raw),
  at: time(raw.at),
  ln: Math.round(cutNum(raw.ln, 0, CUT_OVER_LANES - 1, 0)),
});

/**
 * A number in `y` goes before the named `pos`, but for `size` the name is tried first and then the
 * number. A colour needs "#" and six hex digits, so "#f00" turns white. `bold` is on unless it is
 * exactly false, `plate` off unless it is exactly true.
 */
export const newCaption = (raw: Raw): Caption => ({
  ...identity(raw),
  text: text(raw.text, 300),
  at: time(raw.at),
  dur: cutNum(raw.dur, CUT_TEXT_DUR.min, CUT_TEXT_DUR.max, 3),
  x: cutNum(raw.x, 0, 1, 0.5),
  y: cutNum(raw.y, 0, 1, named(CUT_TEXT_Y, raw.pos) ?? CUT_TEXT_Y.bottom),
  size: named(CUT_TEXT_SIZE, raw.size) ?? cutNum(raw.size, CUT_TEXT_PX.min, CUT_TEXT_PX.max, CUT_TEXT_SIZE.m),
  color: /^#[0-9a-f]{6}$/i.test(textOf(raw.color)) ? textOf(raw.color) : '#ffffff',
  plate: raw.plate === true,
  bold: raw.bold !== false,
  anim: textAnim(raw.anim),
  out: textAnim(raw.out),
});

/**
 * A name alone is enough: `musicOf` passes just that and a volume, and the rest gets its fallback.
 * Any `src` but "video" counts as "sound".
 */
export const newAudio = (raw: Raw): AudioPiece => ({
  ...identity(raw),
  name: text(raw.name, 260),
  at: time(raw.at),
  from: time(raw.from),
  to: time(raw.to),
  vol: volume(raw.vol),
  fi: cutNum(raw.fi, 0, FADE_MAX, 0),
  fo: cutNum(raw.fo, 0, FADE_MAX, 0),
  src: raw.src === 'video' ? 'video' : 'sound',
  off: raw.off === true,
  link: text(raw.link, 30),
});

/** The first `max` entries that hold the text `needs`. */
const entries = (list: unknown, max: number, needs?: string): Raw[] =>
  listOf(list)
    .filter(isRecord)
    .filter((entry) => !needs || typeof entry[needs] === 'string')
    .slice(0, max);

/**
 * A track has no `grp`, so only the id of `identity` is used. Items without a text as `name` are
 * dropped before the limit counts.
 */
export const newTrack = (raw: Raw): OwnTrack => ({
  id: identity(raw).id,
  mute: raw.mute === true,
  vol: volume(raw.vol),
  items: entries(raw.items, CUT_MAX.voice, 'name').map(newAudio),
});

/**
 * Marks without a readable time are dropped first; otherwise `time` would put them at 0. The limit
 * applies before the sort, so it keeps the first marks of the list, not the earliest in time.
 */
const cutMarksNorm = (list: unknown): Marker[] =>
  listOf(list)
    .filter(isRecord)
    .filter((mark) => Number.isFinite(toNumber(mark.at)))
    .slice(0, CUT_MARKS_MAX)
    .map((mark) => ({ id: identity(mark).id, at: time(mark.at) }))
    .sort((one, other) => one.at - other.at);

/** Early montages named one song in `music`, with its `volume` beside it. */
const musicOf = (raw: Raw): AudioPiece[] =>
  textOf(raw.music)
    ? [newAudio({ name: raw.music, vol: cutNum(raw.volume, 0, 100, 60) })]
    : entries(raw.music, CUT_MAX.music, 'name').map(newAudio);

/**
 * A height outside the limits is left out, not drawn to the nearest one. A missing height that
 * reads as NaN fails both comparisons and goes the same way.
 */
const heightsOf = (raw: Raw): Record<string, number> =>
  Object.fromEntries(
    CUT_LOCK_KEYS.map((key) => [key, toNumber(raw[key])] as const)
      .filter(([, height]) => height >= LANE_H.min && height <= LANE_H.max)
      .map(([key, height]) => [key, Math.round(height)]),
  );

/** The lanes that are locked, always in the same order. */
export const cutLocks = (isLocked: (key: string) => boolean): Record<string, boolean> =>
  Object.fromEntries(CUT_LOCK_KEYS.filter(isLocked).map((key) => [key, true]));

export function cutNormalize(value?: unknown): Cut {
  const raw = recordOf(value);
  const [mute, hide, lock] = [recordOf(raw.mute), recordOf(raw.hide), recordOf(raw.lock)];
  // Built before the record because `vn` needs it: with `vn` 1 and an item on `ln` 2, the result
  // is 3, so no item lies on a lane that isn't there.
  const over = entries(raw.over, CUT_MAX.over, 'name').map(newOver);
  // Any ratio but the fallback counts as chosen, so `ratioSet` becomes true even if the record
  // lacks it.
  const ratio = oneOf(CUT_RATIOS, raw.ratio, '9:16');
  // `newClip` is called through an arrow because `map` would hand it the index as `joint`.
  // Whatever the input says, `solo` comes out empty and `a1` and `a2` unmuted.
  return {
    clips: entries(raw.clips, CUT_MAX.clips, 'name').map((c) => newClip(c, raw.fade === true ? 'fade' : '')),
    over,
    texts: entries(raw.texts, CUT_MAX.texts, 'text').map(newCaption),
    voice: entries(raw.voice, CUT_MAX.voice, 'name').map(newAudio),
    music: musicOf(raw),
    tracks: entries(raw.tracks, CUT_MAX.tracks).map(newTrack),
    duck: raw.duck !== false,
    loud: raw.loud === true,
    marks: cutMarksNorm(raw.marks),
    ratio,
    ratioSet: raw.ratioSet === true || ratio !== '9:16',
    res: oneOf(CUT_RES, raw.res, '1080p'),
    fps: oneOf(CUT_FPS, raw.fps, 30),
    mute: {
      ...Object.fromEntries(['v', 'v2', 'v3', 'v4'].map((key) => [key, mute[key] === true])),
      a1: false,
      a2: false,
    },
    solo: '',
    lh: heightsOf(recordOf(raw.lh)),
    jobs: listOf(raw.jobs)
      .filter((tag) => typeof tag === 'string')
      .slice(-JOBS_MAX),
    vn: Math.max(Math.round(cutNum(raw.vn, 1, CUT_OVER_LANES, 1)), ...over.map((x) => x.ln + 1)),
    hide: { v: hide.v === true, t: hide.t === true },
    lock: cutLocks((key) => lock[key] === true),
    title: text(raw.title, 80),
  };
}

/**
 * Only for plain data, such as the records made here: JSON drops undefined fields and turns NaN
 * into null. The copy shares no object with the original, so either can be changed alone.
 */
export const cutCopy = <T>(item: T): T => JSON.parse(JSON.stringify(item));
