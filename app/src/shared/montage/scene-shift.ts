// What was laid over a scene stays with it when an edit moves the scene.
import {
  cutAudioKeys,
  cutAudioOf,
  cutLaneItems,
  cutLanes,
  cutListOf,
  cutLocked,
  cutOverKey,
} from './lanes.ts';
import {
  cutAudioLen,
  cutAudioSrc,
  cutGoesOn,
  cutItemLen,
  cutLayout,
  isNear,
  type LaidClip,
  type Layout,
  NEAR,
} from './layout.ts';
import { CUT_MIN_SEC, CUT_TEXT_DUR } from './limits.ts';
import { carryMusic, heardUnder } from './music-carry.ts';
import { followPicture } from './own-sound.ts';
import {
  type AudioPiece,
  type Caption,
  type Clip,
  type Cut,
  type CutState,
  isAudio,
  isCaption,
  type TimedItem,
  type TimeRange,
} from './record.ts';
import { followVoice, spokenCaptions } from './spoken-captions.ts';

/** How far what lies at these seconds moves, or what belongs to the scene with this id. */
type SceneShift = (at: number, end?: number, id?: string) => number;

/** What stands on both sides takes along only as far as both go. */
function common(one: number, other: number): number {
  if (one * other < 0) return 0;
  return Math.abs(one) < Math.abs(other) ? one : other;
}

/** A video that plays backwards begins with the end of its source. */
const isBegunLater = (before: Clip, now: Clip): boolean =>
  before.fx.rev && !before.image
    ? now.from === before.from && now.to < before.to
    : now.from > before.from && now.to === before.to;

/** The beginnings that scenes lost while they closed up, and how far their starts moved. Where black took the place, nothing went. */
function cutOffIn({ clips }: Layout, now: Layout): (TimeRange & { by: number; byEnd: number })[] {
  const laidNow = new Map(now.clips.map((laid) => [laid.c.id, laid]));
  return clips.flatMap(({ c, start, len }) => {
    const laid = laidNow.get(c.id);
    if (!laid || !isBegunLater(c, laid.c)) return [];
    const by = laid.start - start;
    const byEnd = by + laid.len - len;
    return byEnd < -NEAR ? [{ a: start, b: start + len - laid.len, by, byEnd }] : [];
  });
}

const liesIn = (ranges: readonly TimeRange[], at: number, end: number) =>
  ranges.some(({ a, b }) => at > a - NEAR && end < b + NEAR);

function sceneShift({ clips, total }: Layout, now: Layout): SceneShift {
  const laidNow = new Map(now.clips.map((laid) => [laid.c.id, laid]));
  /** None of one that was only trimmed: what it showed at a second, it mostly shows there still. */
  const shiftOf = ({ c, start, len }: LaidClip) => {
    const laid = laidNow.get(c.id);
    return laid ? common(laid.start - start, laid.start + laid.len - start - len) : 0;
  };
  const cutOff = cutOffIn({ clips, total }, now);
  /** A scene that closed up after its beginning was cut off shows the rest earlier, and its start where it was. */
  const pictureShift = (scene: LaidClip, at: number) => {
    const gone = cutOff.find(({ a }) => a === scene.start);
    if (!gone) return shiftOf(scene);
    return Math.min(0, Math.max(gone.byEnd, gone.by - Math.max(at - scene.start, 0)));
  };
  return (at, end = at, id = '') => {
    const own = clips.find(({ c }) => c.id === id);
    if (own) return shiftOf(own);
    const index = clips.findLastIndex(({ start }) => start < at + NEAR);
    const scene = clips[index];
    if (!scene) return 0;
    const next = clips[index + 1];
    const isOverBlack = at + NEAR >= scene.start + scene.len;
    const beside = isOverBlack ? [next ? shiftOf(next) : now.total - total] : [];
    // A narration belongs to every scene that it covers.
    const covered = clips.slice(index + 1).filter(({ start, len }) => start + len < end + NEAR);
    return [...beside, ...covered.map(shiftOf)].reduce(common, pictureShift(scene, at));
  };
}

/**
 * Of two titles in a row the first makes room for the second, and gets what its scenes grew by or a transition gives back.
 * None stands on over the title of a scene that its own now blends into.
 */
function moveTitles(
  texts: readonly Caption[],
  shift: (at: number, end: number) => number,
  before: Layout,
  now: Layout,
): void {
  const laidNow = new Map(now.clips.map((laid) => [laid.c.id, laid]));
  const old = texts.map((x) => ({ x, at: x.at, end: x.at + x.dur }));
  for (const { x, at, end } of old) x.at = Math.max(0, at + shift(at, end));
  for (const { x, at, end } of old) {
    const next = old.find((other) => isNear(other.at, end));
    if (next && next.x.at > x.at) {
      const given = before.clips.reduce((sum, { c, start, len, cut }) => {
        const laid = laidNow.get(c.id);
        const grown = laid && start > at - NEAR && start < end - NEAR ? laid.len - len : 0;
        const back = laid && start > at + NEAR && start < end + NEAR ? cut - laid.cut : 0;
        return sum + grown + back;
      }, 0);
      x.dur = Math.max(CUT_TEXT_DUR.min, Math.min(next.x.at - x.at, x.dur + Math.max(0, given)));
    }
    const until = x.at + x.dur;
    const blend = now.clips.find(
      ({ start, cut }) => start > x.at + NEAR && start < until - NEAR && until < start + cut + NEAR,
    );
    const isNew = (other: (typeof old)[number]) =>
      isNear(other.x.at, blend?.start ?? -1) &&
      (other.at > end - NEAR || other.end < at + NEAR) &&
      !standApart(other.x, x);
    if (blend && old.some(isNew)) x.dur = Math.max(CUT_TEXT_DUR.min, blend.start - x.at);
  }
}

/** Sounds of a lane that move together; none of one that has moved already. */
interface Row extends TimeRange {
  by: number;
  readonly pieces: AudioPiece[];
}

/** Lets the songs of a row end at this second; the last one also later than before, as far as there is more of it. */
function endSongs(film: CutState, row: Row, end: number): void {
  const { music } = film.cut;
  const last = row.pieces.at(-1);
  for (const x of row.pieces.splice(0)) {
    const len = cutAudioLen(film, x);
    const most = x === last ? Math.max(len, cutAudioSrc(film, x) - x.from) : len;
    x.to = x.from + Math.min(end - x.at, most);
    if (end - x.at < CUT_MIN_SEC) music.splice(music.indexOf(x), 1);
    else row.pieces.push(x);
  }
  row.b = end - row.by;
}

/**
 * Songs or sentences in a row stay so, and none begins before those ahead of it have ended. What begins with its scene
 * begins a row: a sentence, and a song of `cues`. The song ahead of that ends when it begins. What is `moved` stays there.
 */
function moveSound(
  film: CutState,
  pieces: readonly AudioPiece[],
  shiftOf: (at: number, end: number) => number,
  goesOn: (last: TimeRange, x: TimeRange) => boolean,
  cues: ReadonlySet<AudioPiece>,
  moved: readonly Row[],
): void {
  const rows: Row[] = [];
  for (const x of [...pieces].sort((one, other) => one.at - other.at)) {
    const range = { a: x.at, b: x.at + cutAudioLen(film, x) };
    const last = cues.has(x) ? undefined : rows.findLast((row) => goesOn(row, range));
    if (last) {
      last.pieces.push(x);
      last.b = range.b;
    } else rows.push({ ...range, by: 0, pieces: [x] });
  }
  for (const row of rows) row.by = shiftOf(row.a, row.b);
  const ahead: Row[] = [];
  for (const row of [...rows, ...moved].sort((one, other) => one.a + one.by - other.a - other.by)) {
    const isCue = row.pieces.some((x) => cues.has(x));
    for (const last of moved.includes(row) ? [] : ahead) {
      const { a, b, by } = last;
      if (isCue && a < row.a && b < row.b)
        endSongs(film, last, row.a > b + NEAR ? Math.min(b + by, row.a + row.by) : b + row.by);
      else if (a > row.b - NEAR || row.a > b - NEAR) row.by = Math.max(row.by, b + by - row.a);
    }
    for (const x of row.pieces) x.at = Math.max(0, x.at + row.by);
    ahead.push(row);
  }
}

/**
 * Whether an item lies wholly in time that the film no longer has. The title and the music that the film begins with
 * go on, and so do a song that was split and a scene's unlinked sound.
 */
export function isLeftOver(film: CutState, key: string, x: TimedItem, went: readonly TimeRange[]): boolean {
  const end = x.at + cutItemLen(film, x);
  if ('link' in x && x.link) return false;
  if ((key === 't' || key === 'a2') && x.at < NEAR) return false;
  const isSplitFrom = (y: AudioPiece) => isAudio(x) && (cutGoesOn(film, x, y) || cutGoesOn(film, y, x));
  if (key === 'a2' && film.cut.music.some(isSplitFrom)) return false;
  return liesIn(went, x.at, end);
}

/** What became of the scenes: the `old` ones moved by `shift`, and the time in `went` is gone. */
interface SceneMove {
  readonly shift: SceneShift;
  readonly old: Layout;
  readonly went: readonly TimeRange[];
  /** An agent's: it goes on to name the pieces of a song by their ids. */
  readonly keepsPieces?: boolean;
  /** Where scenes began that follow each other as before: a song that was to begin with one stays with it. */
  readonly starts?: readonly number[];
}

/** Moves the sound of a lane with its scenes. */
export function carrySound(
  film: CutState,
  key: string,
  pieces: readonly AudioPiece[],
  { shift, old, went, keepsPieces, starts = [] }: SceneMove,
): void {
  // One that follows its picture may get another one behind it on the lane.
  const followed: Row[] = [];
  const others = [...pieces].filter((x) => {
    const range = { a: x.at, b: x.at + cutAudioLen(film, x) };
    const isFollowing = followPicture(film, cutAudioOf(film.cut, key), x, old);
    if (isFollowing) followed.push({ ...range, by: x.at - range.a, pieces: [] });
    return !isFollowing;
  });
  for (const x of others) if (x.link) x.at = Math.max(0, x.at + shift(x.at, x.at, x.link));
  const loose = others.filter((x) => !x.link);
  const isMusic = key === 'a2';
  const isCue = (x: AudioPiece) =>
    x.at > NEAR &&
    starts.some((start) => isNear(start, x.at)) &&
    !loose.some((last) => cutGoesOn(film, last, x));
  const cues = new Set(loose.filter(isCue));
  const move = (sounds: readonly AudioPiece[]) =>
    moveSound(
      film,
      sounds.filter((x) => !isLeftOver(film, key, x, went)),
      // Music that begins with the film goes on doing so.
      (at, end) => (isMusic && at < NEAR ? 0 : shift(at, end)),
      (last, { a, b }) =>
        isMusic
          ? a < last.b + NEAR && b > last.b
          : isNear(a, last.b) && !old.clips.some(({ start }) => isNear(start, a)),
      cues,
      isMusic ? [] : followed,
    );
  if (isMusic) carryMusic(film, loose, heardUnder(film, loose, shift, old), move, !keepsPieces);
  else move(loose);
}

/** Titles at two places of the picture can be read together. */
const standApart = (x: TimedItem, y: TimedItem) =>
  isCaption(x) && isCaption(y) && (x.x !== y.x || x.y !== y.y);

/**
 * What has moved into time that went takes the place of what had been left there. In time that a scene lost from its
 * beginning, `cutOff`, only titles and pictures give way.
 */
export function cutMakeRoom(
  film: CutState,
  went: readonly TimeRange[],
  before: Cut,
  cutOff: readonly TimeRange[] = [],
): void {
  for (const key of cutLanes(film)) {
    const gone = cutAudioKeys(film.cut).includes(key) ? went : [...went, ...cutOff];
    const items = cutLocked(film.cut, key) ? [] : cutLaneItems(film, key);
    // A song that only gets quieter at another second plays on.
    const begin = (x: TimedItem) => (key === 'a2' && 'from' in x ? x.at - x.from : x.at);
    const begun = new Map(cutLaneItems({ cut: before }, key).map((x) => [x.id, begin(x)]));
    const moved = (x: TimedItem) => !isNear(begun.get(x.id) ?? begin(x), begin(x));
    const endOf = (x: TimedItem) => x.at + cutItemLen(film, x) - NEAR;
    for (const x of items) {
      const isCovered = () =>
        items.some((y) => moved(y) && !standApart(x, y) && y.at < endOf(x) && x.at < endOf(y));
      const list = cutListOf(film, key);
      if (!moved(x) && isLeftOver(film, key, x, gone) && isCovered()) list.splice(list.indexOf(x), 1);
    }
    // The film's own title stays, and the one of the scene that begins the film now is read after it,
    // unless that would carry it over the next one.
    const first = key === 't' && items.find((x) => x.at < NEAR && !moved(x));
    const next = first && items.find((x) => moved(x) && !standApart(first, x) && x.at < endOf(first));
    if (!next) continue;
    const until = endOf(first) + cutItemLen(film, next);
    const jumps = items.some((x) => x.at > next.at && x.at < until && !standApart(next, x));
    if (!jumps) next.at = endOf(first) + NEAR;
  }
}

/**
 * Moves what an edit of the scenes left where it was in `before`, on every lane that isn't locked. Agents move most of it
 * themselves: after most of their operations only the `music` goes on.
 */
export function cutCarry(
  film: CutState,
  before: Cut,
  carries: 'all' | 'music' | 'allButMusic',
  keepsPieces: boolean,
): void {
  if (!film.link) return;
  const { cut } = film;
  const [old, now] = [cutLayout({ ...film, cut: before }), cutLayout(film)];
  const shift = sceneShift(old, now);
  const lengths = new Map(now.clips.map(({ c, len }) => [c.id, len]));
  const stays = ({ c, start, len }: LaidClip) =>
    shift(start, start, c.id) === 0 && shift(start + len / 2) === 0 && isNear(lengths.get(c.id) ?? len, len);
  if (old.clips.every(stays)) return;

  // What lost its beginning to the edit may start at the same second, and has closed up already.
  const left = <T extends { id: string; at: number; from?: number }>(
    items: readonly T[],
    were: readonly T[],
  ): T[] => {
    const known = new Map(were.map((x) => [x.id, x]));
    return items.filter(({ id, at, from }) => at === known.get(id)?.at && from === known.get(id)?.from);
  };
  const carry = (key: string, went: readonly TimeRange[]) => {
    const pieces = left(cutAudioOf(cut, key), cutAudioOf(before, key));
    if (!cutLocked(cut, key)) carrySound(film, key, pieces, { shift, old, went, keepsPieces });
  };
  if (carries === 'music') {
    carry('a2', []);
    return;
  }

  const startNow = new Map(now.clips.map(({ c, start }) => [c.id, start]));
  const went = old.clips.flatMap(({ c, start, len }, n) => {
    if (startNow.has(c.id)) return [];
    const next = old.clips[n + 1];
    // The scene behind may have taken its place, and closed the gap between them.
    const isTaken = next && (startNow.get(next.c.id) ?? Infinity) < start + NEAR;
    return { a: start, b: Math.max(start + len, isTaken ? next.start : 0) };
  });
  // What showed only over a beginning that was cut off stays, until something else moves there.
  const cutOff = cutOffIn(old, now);
  const pictureShift = (at: number, end: number) =>
    cutOff.find((gone) => liesIn([gone], at, end))?.by ?? shift(at, end);
  const texts = cutLocked(cut, 't') ? [] : left(cut.texts, before.texts);
  const spoken = spokenCaptions(film, before, old);
  const titles = texts.filter(({ id }) => !spoken.has(id));
  moveTitles(titles, pictureShift, old, now);
  for (const x of left(cut.over, before.over))
    if (!cutLocked(cut, cutOverKey(x)))
      x.at = Math.max(0, x.at + pictureShift(x.at, x.at + cutItemLen(film, x)));
  for (const key of cutAudioKeys(cut)) if (key !== 'a2' || carries === 'all') carry(key, went);
  followVoice(film, texts, spoken);
  cutMakeRoom(film, went, before, cutOff);
  for (const mark of left(cut.marks, before.marks)) mark.at = Math.max(0, mark.at + shift(mark.at));
  cut.marks.sort((one, other) => one.at - other.at);
}
