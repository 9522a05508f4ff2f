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
import { cutAudioLen, cutItemLen, cutLayout, type LaidClip, type Layout } from './layout.ts';
import { CUT_MIN_SEC, CUT_TEXT_DUR } from './limits.ts';
import {
  type AudioPiece,
  type Caption,
  type Clip,
  type Cut,
  type CutState,
  isCaption,
  type TimedItem,
  type TimeRange,
} from './record.ts';
import { insertAfter, splitPiece } from './split.ts';

/** How far what lies at these seconds moves, or what belongs to the scene with this id. */
type SceneShift = (at: number, end?: number, id?: string) => number;

/** A time belongs to a scene's start also when it was rounded. */
const NEAR = 0.01;
const isNear = (one: number, other: number) => Math.abs(one - other) < NEAR;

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

/** Of two titles in a row the first makes room for the second, and gets back what a transition had taken. */
function moveTitles(
  texts: readonly Caption[],
  shift: (at: number, end: number) => number,
  before: Layout,
  now: Layout,
): void {
  const eatenNow = new Map(now.clips.map(({ c, cut }) => [c.id, cut]));
  const old = texts.map((x) => ({ x, at: x.at, end: x.at + x.dur }));
  for (const { x, at, end } of old) x.at = Math.max(0, at + shift(at, end));
  for (const { x, at, end } of old) {
    const next = old.find((other) => isNear(other.at, end));
    if (!next || next.x.at <= x.at) continue;
    const between = before.clips.filter(({ start }) => start > at + NEAR && start < end + NEAR);
    const given = between.reduce((sum, { c, cut }) => sum + cut - (eatenNow.get(c.id) ?? cut), 0);
    x.dur = Math.max(CUT_TEXT_DUR.min, Math.min(next.x.at - x.at, x.dur + Math.max(0, given)));
  }
}

/** Songs or sentences in a row stay so, and none begins before the one ahead of it has ended. */
function moveSound(
  film: CutState,
  pieces: readonly AudioPiece[],
  shiftOf: (at: number, end: number) => number,
  beginsScene: (at: number) => boolean,
): void {
  const rows: { at: number; end: number; by: number; pieces: AudioPiece[] }[] = [];
  for (const x of [...pieces].sort((one, other) => one.at - other.at)) {
    const end = x.at + cutAudioLen(film, x);
    const last = rows.at(-1);
    if (last && isNear(x.at, last.end) && !beginsScene(x.at)) {
      last.pieces.push(x);
      last.end = end;
    } else rows.push({ at: x.at, end, by: shiftOf(x.at, end), pieces: [x] });
  }
  let ahead: (typeof rows)[number] | undefined;
  for (const row of rows.sort((one, other) => one.at + one.by - other.at - other.by)) {
    const overlapped = ahead && ahead.at < row.end - NEAR && row.at < ahead.end - NEAR;
    if (ahead && !overlapped) row.by = Math.max(row.by, ahead.end + ahead.by - row.at);
    for (const x of row.pieces) x.at = Math.max(0, x.at + row.by);
    ahead = row;
  }
}

/**
 * Whether an item lies wholly in time that the film no longer has. The title and the music that the film begins with
 * go on, and so do a song that was split and a scene's unlinked sound.
 */
function isLeftOver(film: CutState, key: string, x: TimedItem, went: readonly TimeRange[]): boolean {
  const end = x.at + cutItemLen(film, x);
  if ('link' in x && x.link) return false;
  if ((key === 't' || key === 'a2') && x.at < NEAR) return false;
  const isSplitFrom = (y: AudioPiece) =>
    'name' in x && x.name === y.name && (isNear(y.at, end) || isNear(y.at + cutAudioLen(film, y), x.at));
  if (key === 'a2' && film.cut.music.some(isSplitFrom)) return false;
  return liesIn(went, x.at, end);
}

/** The songs that were split only to be quieter, or louder, for a while. */
function songsIn(film: CutState, pieces: readonly AudioPiece[]): AudioPiece[][] {
  const songs: AudioPiece[][] = [];
  for (const x of [...pieces].sort((one, other) => one.at - other.at)) {
    const last = songs.at(-1)?.at(-1);
    const len = last ? cutAudioLen(film, last) : 0;
    const goesOn = last?.name === x.name && isNear(last.at + len, x.at) && isNear(last.from + len, x.from);
    const isSame = !last?.fo && !x.fi && last?.off === x.off && last?.vol !== x.vol;
    if (goesOn && isSame) songs.at(-1)?.push(x);
    else songs.push([x]);
  }
  return songs.filter(({ length }) => length > 1);
}

/**
 * Makes such a song one piece, which plays on whatever the scenes do. The answer splits it again once it has its place:
 * what was quieter under a scene is so where that scene is now, and nowhere else.
 */
function joinSong(
  film: CutState,
  song: readonly AudioPiece[],
  shift: SceneShift,
  old: readonly LaidClip[],
): () => void {
  const { music } = film.cut;
  const { clips: now, total } = cutLayout(film);
  const parts = old
    .flatMap(({ c, start, len }, n) => {
      const place = now.findIndex((laid) => laid.c.id === c.id);
      // The black behind a scene belongs to it. One that is gone has no place.
      const [from = Infinity, to = Infinity] = [now[place]?.start, now[place + 1]?.start];
      const until = old[n + 1]?.start ?? Infinity;
      return song.flatMap((x) => {
        const a = Math.max(x.at, start);
        const b = Math.min(x.at + cutAudioLen(film, x), until);
        const by = shift((a + Math.min(b, start + len)) / 2);
        // What lasted to the scene's end does so when that is later now.
        const part = { a: Math.max(a + by, from), b: b === until ? to : Math.min(b + by, to), vol: x.vol };
        return b > a && part.b - part.a >= CUT_MIN_SEC ? part : [];
      });
    })
    .sort((one, other) => one.a - other.a);
  const lasts = ({ vol }: AudioPiece) =>
    parts.reduce((sum, part) => sum + (part.vol === vol ? Math.min(part.b, total) - part.a : 0), 0);
  const usual = song.reduce((one, other) => (lasts(other) > lasts(one) ? other : one)).vol;
  /** Under a new scene it is as loud as for most of the film, or as beside that scene if it is louder there. */
  const volAt = (time: number) => {
    const index = parts.findLastIndex(({ a }) => a < time + NEAR);
    const [last, next] = [parts[index], parts[index + 1]];
    return last && last.b > time + NEAR ? last.vol : Math.max(usual, last?.vol ?? 0, next?.vol ?? 0);
  };
  let x = song[0] as AudioPiece;
  const { to, fo } = song.at(-1) as AudioPiece;
  Object.assign(x, { to, fo });
  for (const other of song.slice(1)) music.splice(music.indexOf(other), 1);
  return () => {
    const end = x.at + cutAudioLen(film, x);
    x.vol = volAt(x.at);
    for (const time of parts.flatMap(({ a, b }) => [a, b]).sort((one, other) => one - other)) {
      const vol = volAt(time);
      if (vol === x.vol || time > end - CUT_MIN_SEC) continue;
      if (time >= x.at + CUT_MIN_SEC) {
        const right = splitPiece(x, time);
        insertAfter(music, x, right);
        x = right;
      }
      x.vol = vol;
    }
  };
}

/** Moves the sound of a lane with its scenes, which lay as `old` before. The time in `went` is gone. */
export function carrySound(
  film: CutState,
  key: string,
  pieces: readonly AudioPiece[],
  shift: SceneShift,
  old: readonly LaidClip[],
  went: readonly TimeRange[],
): void {
  for (const x of pieces) if (x.link) x.at = Math.max(0, x.at + shift(x.at, x.at, x.link));
  const loose = pieces.filter((x) => !x.link);
  const songs = key === 'a2' ? songsIn(film, loose) : [];
  const splits = songs.map((song) => joinSong(film, song, shift, old));
  const joined = new Set(songs.flatMap((song) => song.slice(1)));
  moveSound(
    film,
    loose.filter((x) => !joined.has(x) && !isLeftOver(film, key, x, went)),
    // Music that begins with the film goes on doing so.
    (at, end) => (key === 'a2' && at < NEAR ? 0 : shift(at, end)),
    (at) => old.some(({ start }) => isNear(start, at)),
  );
  for (const split of splits) split();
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
    const times = new Map(cutLaneItems({ cut: before }, key).map(({ id, at }) => [id, at]));
    const moved = ({ id, at }: TimedItem) => times.has(id) && times.get(id) !== at;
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

/** Moves what an edit of the scenes left where it was in `before`, on every lane that isn't locked. */
export function cutCarry(film: CutState, before: Cut): void {
  if (!film.link) return;
  const { cut } = film;
  const [old, now] = [cutLayout({ ...film, cut: before }), cutLayout(film)];
  const shift = sceneShift(old, now);
  const stays = ({ c, start, len }: LaidClip) =>
    shift(start, start, c.id) === 0 && shift(start + len / 2) === 0;
  if (old.clips.every(stays)) return;

  const went = old.clips
    .filter(({ c }) => !now.clips.some((laid) => laid.c.id === c.id))
    .map(({ start, len }) => ({ a: start, b: start + len }));
  const left = <T extends { id: string; at: number }>(items: readonly T[], were: readonly T[]): T[] => {
    const times = new Map(were.map(({ id, at }) => [id, at]));
    return items.filter(({ id, at }) => at === times.get(id));
  };
  // What showed only over a beginning that was cut off stays, until something else moves there.
  const cutOff = cutOffIn(old, now);
  const pictureShift = (at: number, end: number) =>
    cutOff.find((gone) => liesIn([gone], at, end))?.by ?? shift(at, end);
  if (!cutLocked(cut, 't')) moveTitles(left(cut.texts, before.texts), pictureShift, old, now);
  for (const x of left(cut.over, before.over))
    if (!cutLocked(cut, cutOverKey(x)))
      x.at = Math.max(0, x.at + pictureShift(x.at, x.at + cutItemLen(film, x)));
  for (const key of cutAudioKeys(cut)) {
    const pieces = left(cutAudioOf(cut, key), cutAudioOf(before, key));
    if (!cutLocked(cut, key)) carrySound(film, key, pieces, shift, old.clips, went);
  }
  cutMakeRoom(film, went, before, cutOff);
  for (const mark of left(cut.marks, before.marks)) mark.at = Math.max(0, mark.at + shift(mark.at));
  cut.marks.sort((one, other) => one.at - other.at);
}
