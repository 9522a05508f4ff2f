// How long things last and where they lie. The monitor and the render both count with this.
import { clamp } from '../video/numbers.ts';
import { speedRate, speedSrc } from '../video/video-speed.ts';
import { cutAllAudio } from './lanes.ts';
import { CUT_MIN_SEC, CUT_UNKNOWN_SEC } from './limits.ts';
import {
  type AudioPiece,
  type Clip,
  type Cut,
  type CutFiles,
  type CutItem,
  isCaption,
  isClip,
  isOver,
  type OverClip,
  type TimedItem,
} from './record.ts';

export interface LaidClip<C = Clip> {
  c: C;
  start: number;
  len: number;
  /** The seconds that a transition lays it over the clip before. */
  cut: number;
}

export interface Layout<C = Clip> {
  clips: LaidClip<C>[];
  total: number;
}

/** A time belongs to a scene's start also when it was rounded. */
export const NEAR = 0.01;
export const isNear = (one: number, other: number): boolean => Math.abs(one - other) < NEAR;

const indexes = new WeakMap<object, { size: number; byName: Map<string, unknown> }>();

/** A file of the studio's lists. A drag asks for hundreds at every move, so each list is indexed once. */
export function fileNamed<F extends { name: string }>(files: readonly F[], name: string): F | undefined {
  let index = indexes.get(files);
  if (index?.size !== files.length) {
    index = { size: files.length, byName: new Map(files.map((file) => [file.name, file])) };
    indexes.set(files, index);
  }
  return index.byName.get(name) as F | undefined;
}

export const cutSrcLen = (film: CutFiles, c: { name: string }): number =>
  fileNamed(film.items, c.name)?.meta?.duration || 0;

export const cutAudioSrc = (film: CutFiles, x: AudioPiece): number =>
  x.src === 'video' ? cutSrcLen(film, x) : fileNamed(film.music, x.name)?.duration || 0;

const fileEnd = (from: number, length: number) => (length ? Math.max(from, length) : from + CUT_UNKNOWN_SEC);

export function cutTo(film: CutFiles, c: Clip | OverClip): number {
  if (c.to > c.from) return c.to;
  return c.image ? c.from + CUT_MIN_SEC : fileEnd(c.from, cutSrcLen(film, c));
}

/**
 * Gives every open end the second at which its file ends, as soon as that is known. So a piece keeps its length
 * when its file is away for a while, or is saved anew with another one.
 */
export function cutCloseEnds(film: CutFiles): void {
  const { clips, over } = film.cut;
  const sound = cutAllAudio(film.cut).map((x) => ({ x, length: cutAudioSrc(film, x) }));
  const pictures = [...clips, ...over].filter(({ image }) => !image);
  for (const { x, length } of [...pictures.map((x) => ({ x, length: cutSrcLen(film, x) })), ...sound])
    if (x.to <= x.from && length > x.from) x.to = length;
}

/** Source seconds in one second of the timeline. */
export const cutRate = (c: Clip): number => (c.image ? 1 : speedRate(c));

/** A clip's length without its freeze frame. */
export const cutMoving = (film: CutFiles, c: Clip): number => (cutTo(film, c) - c.from) / cutRate(c);

export const cutLen = (film: CutFiles, c: Clip): number =>
  Math.max(CUT_MIN_SEC, cutMoving(film, c)) + (c.image ? 0 : c.fx.hold);

export const cutOverLen = (film: CutFiles, x: OverClip): number => cutTo(film, x) - x.from;

export const cutAudioLen = (film: CutFiles, x: AudioPiece): number =>
  (x.to > x.from ? x.to : fileEnd(x.from, cutAudioSrc(film, x))) - x.from;

/** Whether a sound plays on in `x`, as if it had never been cut. */
export const cutGoesOn = (film: CutFiles, last: AudioPiece | undefined, x: AudioPiece): boolean =>
  last?.name === x.name &&
  isNear(last.at + cutAudioLen(film, last), x.at) &&
  isNear(last.from + cutAudioLen(film, last), x.from);

export function cutItemLen(film: CutFiles, item: CutItem): number {
  if (isCaption(item)) return item.dur;
  if (isClip(item)) return cutLen(film, item);
  return isOver(item) ? cutOverLen(film, item) : cutAudioLen(film, item);
}

/** The first second from `at` on at which `len` seconds lie over none of the pieces. */
export function cutFreeFrom(film: CutFiles, pieces: readonly TimedItem[], at: number, len: number): number {
  let free = at;
  for (const x of pieces.toSorted((one, other) => one.at - other.at)) {
    const end = x.at + cutItemLen(film, x);
    if (x.at < free + len - 1e-6 && end > free + 1e-6) free = end;
  }
  return free;
}

/** The source second shown at second `rel` of a clip. */
export function cutSrcAt(film: CutFiles, c: Clip, rel: number): number {
  const to = cutTo(film, c);
  if (c.image) return clamp(c.from + rel, c.from, to);
  const moving = cutMoving(film, c);
  const passed = rel >= moving ? to - c.from : speedSrc(c, Math.max(0, rel), moving);
  return clamp(c.fx.rev ? to - passed : c.from + passed, c.from, to);
}

type Joined = { gap: number; tr?: { type: string; dur: number } | null };

/** What the transition of `before` eats when a clip of length `len` butts onto it. */
export const cutOverlap = (before: { c: Joined; len: number } | undefined, len: number): number =>
  before?.c.tr?.type ? Math.min(before.c.tr.dur, before.len / 3, len / 3) : 0;

/** Lays out any clips whose lengths are known, such as those of a job in the render. */
export function layOut<C extends Joined>(list: readonly C[], lengthOf: (c: C) => number): Layout<C> {
  const clips: LaidClip<C>[] = [];
  let total = 0;
  for (const c of list) {
    const len = lengthOf(c);
    const cut = c.gap > 0 ? 0 : cutOverlap(clips.at(-1), len);
    const start = total + c.gap - cut;
    clips.push({ c, start, len, cut });
    total = start + len;
  }
  return { clips, total };
}

export const cutLayout = (film: CutFiles): Layout => layOut(film.cut.clips, (c) => cutLen(film, c));

/** The index of the clip under `time`, inside a transition the outgoing one; -1 over black. */
export const cutAt = (layout: Layout<unknown>, time: number): number =>
  layout.clips.findIndex(({ start, len }) => time >= start && time < start + len);

export const cutStart = (film: CutFiles, item: CutItem): number =>
  isClip(item) ? (cutLayout(film).clips.find(({ c }) => c === item)?.start ?? 0) : item.at;

/** The layout, and the end of the last thing on any lane. */
export function cutSpan(film: CutFiles): { layout: Layout; end: number } {
  const layout = cutLayout(film);
  let end = layout.total;
  for (const item of [...film.cut.over, ...film.cut.texts, ...cutAllAudio(film.cut)])
    end = Math.max(end, item.at + cutItemLen(film, item));
  return { layout, end };
}

const SHORT_SIDE: Record<string, number> = { '720p': 720, '1080p': 1080, '1440p': 1440, '4K': 2160 };

export function cutFrame({ ratio, res }: Pick<Cut, 'ratio' | 'res'>): [width: number, height: number] {
  const short = SHORT_SIDE[res] ?? 1080;
  const [a = 9, b = 16] = ratio.split(':').map(Number);
  const long = Math.round((short * Math.max(a, b)) / Math.min(a, b) / 2) * 2;
  return a >= b ? [long, short] : [short, long];
}
