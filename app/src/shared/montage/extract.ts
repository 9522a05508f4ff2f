// Takes a stretch of time out of the film, or opens one in it, so that picture and sound stay together.
import { cutAddClip } from './edits.ts';
import { cutRefuse, cutStep, cutText, LOCKED } from './history.ts';
import { cutAudioKeys, cutAudioOf, cutFind, cutLaneItems, cutLanes, cutListOf, cutLocked } from './lanes.ts';
import { cutItemLen, cutLayout, cutLen, cutRate, cutStart, type Layout } from './layout.ts';
import { CUT_MIN_SEC, CUT_TEXT_DUR } from './limits.ts';
import { cutCopy, cutId } from './normalize.ts';
import { liesUnderPicture } from './own-sound.ts';
import { carve, cutNearJoint, EDGE_EPS, lineUp } from './place.ts';
import {
  type AudioPiece,
  type Clip,
  type Cut,
  type CutFiles,
  type CutItem,
  type CutState,
  isAudio,
  isCaption,
  isClip,
  isOver,
  type Selection,
  type TimedItem,
  type TimeRange,
} from './record.ts';
import { carrySound, cutMakeRoom, isLeftOver } from './scene-shift.ts';
import { cutKeysFrom, insertAfter, splitPiece } from './split.ts';
import { followVoice, spokenCaptions } from './spoken-captions.ts';

const SILENCE_KEEP = 0.15;

/** Takes [a, b] out of an item of a lane other than V1, and closes up. */
function cutItemCut(film: CutFiles, list: CutItem[], x: TimedItem, a: number, b: number): void {
  const s = x.at;
  const e = x.at + cutItemLen(film, x);
  const keepsStart = s < a - EDGE_EPS;
  const keepsEnd = e > b + EDGE_EPS;
  if (e <= a + EDGE_EPS) return;
  if (s >= b - EDGE_EPS) x.at = Math.max(0, s - (b - a));
  else if (!keepsStart && !keepsEnd) list.splice(list.indexOf(x), 1);
  else if (isCaption(x)) {
    const lasting = (dur: number) => Math.max(CUT_TEXT_DUR.min, dur);
    if (keepsStart && keepsEnd)
      insertAfter(list, x, { ...cutCopy(x), id: cutId(), at: a, dur: lasting(e - b) });
    Object.assign(x, keepsStart ? { dur: lasting(a - s) } : { at: a, dur: lasting(e - b) });
  } else {
    if (keepsStart && keepsEnd) insertAfter(list, x, { ...splitPiece(x, b), at: a });
    if (!keepsStart && isOver(x)) cutKeysFrom(x, b - s);
    Object.assign(x, keepsStart ? { to: x.from + (a - s) } : { at: a, from: x.from + (b - s) });
  }
}

const openLanes = (film: CutFiles) => cutLanes(film).filter((key) => !cutLocked(film.cut, key));

function closeUp(film: CutFiles, a: number, b: number, slack = EDGE_EPS): void {
  const closed = (start: number) => (start >= b - slack ? start - (b - a) : Math.min(start, a));
  lineUp(
    film,
    carve(film, a, b, slack).map(({ c, start }) => ({ c, start: closed(start) })),
  );
}

function moveMarksUp({ cut }: CutFiles, a: number, b: number): void {
  for (const mark of cut.marks) if (mark.at >= b - EDGE_EPS) mark.at = Math.max(a, mark.at - (b - a));
}

/** The range that an extract really takes: its edges are drawn onto joints of V1 that lie near. */
export function cutExtractRange(film: CutFiles, a: number, b: number): TimeRange {
  return cutLocked(film.cut, 'v') ? { a, b } : { a: cutNearJoint(film, a), b: cutNearJoint(film, b) };
}

/** A sound file lies over pictures that don't show who speaks in it. They stay whole when its pauses go. */
export const closesUpAlone = (item: CutItem | undefined): boolean =>
  !!item && isAudio(item) && item.src === 'sound';

/** Songs play on, whatever is cut out of the scenes or put in between them. */
const songsOf = ({ cut }: CutFiles): AudioPiece[] =>
  cutLocked(cut, 'a2') ? [] : cut.music.filter(closesUpAlone);

/** These edits move the music by themselves. */
const MUSIC_CARRIED = { carries: 'allButMusic' } as const;

const startsOf = ({ clips }: Layout) => clips.map(({ start }) => start);

/** Closes V1 up over a range that was carved out. Answers how far whatever began at a second moves. */
function closeScenes(
  film: CutState,
  { a, b }: TimeRange,
  songs: readonly AudioPiece[],
  starts: readonly number[],
  { slack = EDGE_EPS, keepsPieces = false } = {},
): (at: number) => number {
  const old = cutLayout(film);
  closeUp(film, a, b, slack);
  const shift = (at: number) => (at >= b ? a - b : Math.min(a - at, 0));
  carrySound(film, 'a2', songs, { shift, old, went: [], keepsPieces, starts });
  moveMarksUp(film, a, b);
  return shift;
}

/** Takes the range out of every lane that is not locked. Where scenes go, the music plays on. */
export function cutExtract(film: CutState, from: number, to: number): boolean {
  const extract = () => {
    const range = cutExtractRange(film, from, to);
    const { a, b } = range;
    if (b - a <= 0.05) return false;
    const isOpen = !cutLocked(film.cut, 'v');
    const hasScenes = isOpen && a < cutLayout(film).total - EDGE_EPS;
    const songs = hasScenes ? songsOf(film).filter((x) => !isLeftOver(film, 'a2', x, [range])) : [];
    for (const key of openLanes(film))
      for (const x of cutLaneItems(film, key))
        if (!songs.some((song) => song === x)) cutItemCut(film, cutListOf(film, key), x, a, b);
    if (!isOpen) return true;
    const starts = startsOf(cutLayout(film));
    lineUp(film, carve(film, a, b));
    return closeScenes(film, range, songs, starts);
  };
  return cutStep(film, extract, MUSIC_CARRIED);
}

/** The agents' range delete. It cuts V1; with `ripple` also what speaks in these pictures, and all but overlays moves up. */
export function cutDeleteRange(film: CutState, from: number, to: number, ripple: boolean): boolean {
  const { cut } = film;
  const { a, b } = cutExtractRange(film, from, to);
  if (cutLocked(cut, 'v') || b - a < 0.05 - 1e-9) return false;
  const starts = startsOf(cutLayout(film));
  const lanes = [cut.voice, ...cut.tracks.map(({ items }) => items)];
  const spoken = new Set(lanes.flat().filter((x) => liesUnderPicture(film, x)));
  lineUp(film, carve(film, a, b, 0.05));
  // Agents read rounded times, so an item that starts or ends at an edge may lie a little past it.
  cut.texts = cut.texts.filter(({ at, dur }) => at < a - EDGE_EPS || at + dur > b + EDGE_EPS);
  if (!ripple) return true;
  const shift = closeScenes(film, { a, b }, cut.music, starts, { slack: 0.05, keepsPieces: true });
  for (const x of cut.texts) x.at += shift(x.at);
  for (const lane of lanes)
    for (const x of [...lane])
      if (spoken.has(x)) cutItemCut(film, lane, x, a, b);
      else x.at += shift(x.at);
  return true;
}

/**
 * Opens `d` seconds at `time` on every lane but V1 and the locked ones. No piece loses a splinter, and its fade with it.
 * Songs play on over what the `old` scenes made room for.
 */
function cutOpenGap(film: CutState, time: number, d: number, old: Layout): void {
  const songs = songsOf(film);
  for (const key of openLanes(film))
    for (const x of cutLaneItems(film, key)) {
      if (songs.some((song) => song === x)) continue;
      const least = isCaption(x) ? EDGE_EPS : CUT_MIN_SEC;
      if (x.at >= time - least) x.at += d;
      else if (!isCaption(x) && x.at + cutItemLen(film, x) > time + least)
        insertAfter(cutListOf(film, key), x, { ...splitPiece(x, time), at: time + d });
    }
  const shift = (at: number) => (at >= time - CUT_MIN_SEC ? d : 0);
  carrySound(film, 'a2', songs, { shift, old, went: [], starts: startsOf(old) });
  for (const mark of film.cut.marks) if (mark.at >= time - EDGE_EPS) mark.at += d;
}

/** Closes the gap before a clip of V1. All that begins behind it moves up along, so that picture and sound stay together. */
export const cutCloseGap = (film: CutState, c: Clip): boolean => {
  const close = () => {
    if (cutLocked(film.cut, 'v')) return cutRefuse(film, LOCKED);
    const before: Cut = JSON.parse(cutText(film));
    const start = cutStart(film, c);
    const old = cutLayout(film);
    c.gap = 0;
    const by = start - cutStart(film, c);
    const went = [{ a: start - by, b: start }];
    const shift = (at: number) => (at >= start - EDGE_EPS ? -by : 0);
    const spoken = spokenCaptions(film, before, old);
    // A song that still plays keeps the next one behind it.
    for (const key of openLanes(film))
      if (cutAudioKeys(film.cut).includes(key))
        carrySound(film, key, cutAudioOf(film.cut, key), { shift, old, went });
      else for (const x of cutLaneItems(film, key)) if (!spoken.has(x.id)) x.at += shift(x.at);
    if (!cutLocked(film.cut, 't')) followVoice(film, film.cut.texts, spoken);
    // A scene that was taken out before left its title and its sentence in the gap.
    cutMakeRoom(film, went, before);
    // The playhead stays with its picture, or goes to the joint.
    const { prog } = film;
    if (prog.T > start - by) prog.T = Math.max(start, prog.T) - by;
    return by > 0;
  };
  // It has carried everything itself.
  return cutStep(film, close, { carries: 'none' });
};

export interface PictureSource {
  name: string;
  image?: boolean;
}

/** Adds a video or photo, or the `piece` of a video, at the end of V1. */
export function cutAddPiece(film: CutState, src: PictureSource, piece?: TimeRange | null): Clip | undefined {
  let x: Clip | undefined;
  const done = cutStep(film, () => {
    x = cutAddClip(film, src, src.image ? 'image' : 'video');
    if (x && piece) Object.assign(x, { from: piece.a, to: piece.b });
    return !!x;
  });
  return done ? x : undefined;
}

/** Puts a clip in at `time`; all that lies behind, on every lane, moves later. */
export function cutInsertClip(
  film: CutState,
  src: PictureSource,
  time: number,
  piece?: TimeRange | null,
): Clip | undefined {
  let x: Clip | undefined;
  const insert = () => {
    x = cutAddPiece(film, src, piece);
    if (!x) return false;
    film.cut.clips.pop();
    const at = cutNearJoint(film, time);
    const len = cutLen(film, x);
    const spans = carve(film, at, at);
    lineUp(film, spans);
    const old = cutLayout(film);
    const early = spans.filter(({ start }) => start < at - EDGE_EPS);
    const late = spans.slice(early.length).map(({ c, start }) => ({ c, start: start + len }));
    lineUp(film, [...early, { c: x, start: at }, ...late]);
    return cutOpenGap(film, cutStart(film, x), len, old);
  };
  return cutStep(film, insert, MUSIC_CARRIED) ? x : undefined;
}

/** Puts a clip, with its own length, in place of the range. */
export function cutReplaceRange(
  film: CutState,
  src: PictureSource,
  { a, b }: TimeRange,
  piece?: TimeRange | null,
): Clip | undefined {
  let x: Clip | undefined;
  const at = cutExtractRange(film, a, b).a;
  const replace = () => {
    if (cutLocked(film.cut, 'v')) return cutRefuse(film, LOCKED);
    x = cutExtract(film, a, b) ? cutInsertClip(film, src, at, piece) : undefined;
    return !!x;
  };
  return cutStep(film, replace, MUSIC_CARRIED) ? x : undefined;
}

/**
 * Takes the pauses of an item, given in its source seconds, out of the film as one step. Answers how many
 * were long enough to cut, and the seconds that went.
 */
export function cutPauses(
  film: CutState,
  sel: Selection,
  pauses: readonly (readonly number[])[],
): { count: number; seconds: number } {
  const item = cutFind(film, sel);
  if (!item || isCaption(item)) return { count: 0, seconds: 0 };
  const start = cutStart(film, item);
  const rate = isClip(item) ? cutRate(item) : 1;
  const end = start + cutItemLen(film, item);
  const onTimeline = (second: number) => start + (second - item.from) / rate;
  /** A pause at an edge of the item goes whole: what is kept of it would be a silent piece by itself. */
  const toEdge = (time: number) =>
    time - start < CUT_MIN_SEC ? start : end - time < CUT_MIN_SEC ? end : time;
  const ranges = pauses
    .map(([a = 0, b = 0]) => ({
      a: toEdge(onTimeline(a) + SILENCE_KEEP),
      b: toEdge(onTimeline(b) - SILENCE_KEEP),
    }))
    // A scene without a sound is no pause.
    .filter(({ a, b }) => b - a >= CUT_MIN_SEC - 1e-9 && (a > start || b < end));
  const others = new Set(cutListOf(film, sel.track).map(({ id }) => id));
  others.delete(item.id);
  /** Answers the seconds that went. */
  const takeOut = ({ a, b }: TimeRange): number => {
    if (!closesUpAlone(item)) {
      const drawn = cutExtractRange(film, a, b);
      return cutExtract(film, a, b) ? drawn.b - drawn.a : 0;
    }
    const lane = cutListOf(film, sel.track);
    for (const x of lane.filter(isAudio)) if (!others.has(x.id)) cutItemCut(film, lane, x, a, b);
    return b - a;
  };
  let seconds = 0;
  const takeAllOut = () => {
    if (cutLocked(film.cut, sel.track)) return cutRefuse(film, LOCKED);
    // From the last to the first, so that no extract shifts a pause that is still to come.
    for (const range of ranges.toSorted((one, other) => other.a - one.a)) seconds += takeOut(range);
    return true;
  };
  const done = cutStep(film, takeAllOut, MUSIC_CARRIED);
  return { count: ranges.length, seconds: done ? seconds : 0 };
}
