// Songs play on whatever the scenes do, and the music stays as loud under each scene as it was there.
import { cutAudioLen, cutGoesOn, cutLayout, isNear, type Layout, NEAR } from './layout.ts';
import { CUT_MAX, CUT_MIN_SEC } from './limits.ts';
import { cutCopy, cutId } from './normalize.ts';
import type { AudioPiece, Clip, CutFiles, TimeRange } from './record.ts';

/** A song that was split only to be quieter, or louder, for a while is still one song. */
function songsIn(film: CutFiles, pieces: readonly AudioPiece[]): AudioPiece[][] {
  const songs: AudioPiece[][] = [];
  for (const x of [...pieces].sort((one, other) => one.at - other.at)) {
    const song = songs.findLast((each) => {
      const last = each.at(-1) as AudioPiece;
      return cutGoesOn(film, last, x) && !last.fo && !x.fi && last.off === x.off && last.vol !== x.vol;
    });
    if (song) song.push(x);
    else songs.push([x]);
  }
  return songs;
}

/** How loud a song is for a while. */
interface Heard extends TimeRange {
  readonly name: string;
  readonly vol: number;
  /** The piece that is heard, while there is one. */
  readonly x?: AudioPiece | undefined;
}

interface Stretch extends TimeRange {
  readonly id: string;
  readonly c?: Clip;
}

/** The scenes, the black behind each, and that before the first. */
const stretchesOf = ({ clips }: Layout): Stretch[] => [
  { id: 'black', a: 0, b: clips[0]?.start ?? Infinity },
  ...clips.flatMap(({ c, start, len }, n) => {
    const next = clips[n + 1]?.start ?? Infinity;
    const end = Math.min(start + len, next);
    return [
      { id: c.id, c, a: start, b: end },
      { id: `${c.id} black`, a: end, b: next },
    ];
  }),
];

/** How loud the music last was under each scene, by the seconds of its file. */
const memories = new WeakMap<CutFiles, Map<string, Heard[]>>();

/** What was `heard` before where a scene has no music for now: it may lie behind the song's end until a gap closes. */
function recall(
  film: CutFiles,
  { id, c, a: start, b: end }: Stretch,
  heard: readonly Heard[],
  pieces: readonly AudioPiece[],
): Heard[] {
  if (!c) return [];
  const memory = memories.get(film) ?? new Map<string, Heard[]>();
  memories.set(film, memory);
  const begin = start - c.from;
  const first = Math.min(end, ...heard.map(({ a }) => a));
  const last = Math.max(first, ...heard.map(({ b }) => b));
  const silent = [
    { a: start, b: first },
    { a: last, b: end },
  ];
  const recalled = silent
    .flatMap(({ a, b }) =>
      (memory.get(id) ?? []).map((part) => ({
        ...part,
        a: Math.max(part.a + begin, a),
        b: Math.min(part.b + begin, b),
      })),
    )
    .filter(({ a, b }) => b - a > NEAR);
  // What was as loud as the music gets is so again, also when that was changed meanwhile.
  const loudest = Math.max(...pieces.map(({ vol }) => vol));
  const now = heard.map(({ x: _, ...part }) => ({ ...part, vol: part.vol < loudest ? part.vol : Infinity }));
  memory.set(
    id,
    [...now, ...recalled].map((part) => ({ ...part, a: part.a - begin, b: part.b - begin })),
  );
  return recalled;
}

/** How loud the music was under each scene of the `old` film, where that scene is now. */
export function heardUnder(
  film: CutFiles,
  pieces: readonly AudioPiece[],
  shift: (at: number) => number,
  old: Layout,
): Heard[] {
  const now = new Map(stretchesOf(cutLayout(film)).map((stretch) => [stretch.id, stretch]));
  return stretchesOf(old).flatMap((was) => {
    const heard = pieces.flatMap((x) => {
      const a = Math.max(x.at, was.a);
      const b = Math.min(x.at + cutAudioLen(film, x), was.b);
      return b > a ? { a, b, x, name: x.name, vol: x.vol } : [];
    });
    const parts = [...heard, ...recall(film, was, heard, pieces)];
    const place = now.get(was.id);
    if (!place) return [];
    const first = Math.min(...parts.map(({ a }) => a));
    const last = Math.max(...parts.map(({ b }) => b));
    return parts
      .map(({ a, b, ...part }) => {
        const by = shift((a + b) / 2);
        return {
          ...part,
          // The scene may be longer now.
          a: a === first ? place.a : Math.max(a + by, place.a),
          b: b === last ? place.b : Math.min(b + by, place.b),
        };
      })
      .filter(({ a, b }) => b - a > NEAR);
  });
}

/** With the piece of this song that was heard there. */
type Loudness = Pick<Heard, 'vol'> & { x?: AudioPiece | undefined };

/** How loud a song is to be at each moment: as the music was under that scene, whichever song that was. */
function loudnessOf(
  name: string,
  pieces: readonly AudioPiece[],
  heard: readonly Heard[],
  total: number,
): (time: number) => Loudness {
  const volumes = (song: string) => pieces.flatMap((x) => (x.name === song ? x.vol : []));
  const isSplit = (song: string) => new Set(volumes(song)).size > 1;
  const known = new Set(pieces.flatMap((x) => (isSplit(x.name) ? x.vol : [])));
  const isAlike = (song: string) => volumes(song).every((vol) => known.has(vol));
  const levels = volumes(name);
  const loudest = Math.max(...(isAlike(name) ? known : levels));
  const parts = heard.flatMap((part): Heard | [] => {
    const song = part.name;
    // Behind the film there is no scene for which another song would get quieter.
    if (song !== name && part.a > total - NEAR) return [];
    if (song === name || (isAlike(song) && isAlike(name)))
      return { ...part, vol: Math.min(part.vol, loudest) };
    // A whole song may have a loudness of its own, for its recording. It only gets quieter where another one was.
    return part.vol < Math.max(...volumes(song)) ? { ...part, vol: Math.min(part.vol, ...levels) } : [];
  });
  const ofSong = parts.filter((part) => part.name === name);
  const lasts = (vol: number) =>
    ofSong.reduce((sum, part) => sum + (part.vol === vol ? Math.min(part.b, total) - part.a : 0), 0);
  const usual = levels.reduce((one, other) => (lasts(other) > lasts(one) ? other : one));
  return (time) => {
    const isHere = ({ a, b }: TimeRange) => a < time + NEAR && b > time + NEAR;
    const own = ofSong.find(isHere);
    const vol = (own ?? parts.find(isHere))?.vol;
    if (vol !== undefined) return { vol, x: own?.x };
    // Under a new scene it is as loud as for most of the film, or as beside that scene if it is louder there.
    const last = parts.filter(({ a }) => a < time + NEAR).sort((one, other) => other.a - one.a)[0];
    const next = parts.filter(({ a }) => a >= time + NEAR).sort((one, other) => one.a - other.a)[0];
    return { vol: Math.max(usual, last?.vol ?? 0, next?.vol ?? 0) };
  };
}

/**
 * The pieces that an agent's job made by moving scenes, and the id of the one that the agent had read in their place. It
 * can't know theirs before the job has ended.
 */
const readAs = new Map<string, string>();
const idRead = ({ id }: AudioPiece) => readAs.get(id) ?? id;

/**
 * What an agent's operation on the piece that it read under this id has to change. Where moving scenes only made that
 * louder or quieter for a while, it is one piece again.
 */
export function piecesReadAs(film: CutFiles, list: AudioPiece[], id: unknown): AudioPiece[] {
  const parts = list.filter((x) => idRead(x) === id).sort((one, other) => one.at - other.at);
  const [first, ...rest] = parts;
  if (!first || rest.some((x, n) => !cutGoesOn(film, parts[n], x))) return parts;
  const { to, fo } = parts.at(-1) as AudioPiece;
  const { vol } = parts.find((x) => x.id === id) ?? first;
  for (const x of rest) list.splice(list.indexOf(x), 1);
  return [Object.assign(first, { id, to, fo, vol })];
}

/**
 * Splits a song, which is one piece, where it gets quieter or louder. What is left of its old pieces keeps their ids.
 * Without `joins` they stay apart also where they are as loud as each other.
 */
function splitSong(
  film: CutFiles,
  whole: AudioPiece,
  old: readonly AudioPiece[],
  times: readonly number[],
  heardAt: (time: number) => Loudness,
  joins: boolean,
): void {
  const { music } = film.cut;
  const { at, from, to, fi, fo } = whole;
  const end = at + cutAudioLen(film, whole);
  /** Another stretch of the same song has pieces of its own. */
  const loudnessAt = (time: number) => {
    const { vol, x } = heardAt(time);
    return { vol, x: old.find((own) => own === x) };
  };
  let last = { a: at, b: end, ...loudnessAt(at) };
  const parts = [last];
  for (const time of times) {
    if (time < at || time > end - CUT_MIN_SEC) continue;
    const now = loudnessAt(time);
    if (now.vol === last.vol && (joins || !now.x || !last.x || now.x === last.x)) last.x ??= now.x;
    else if (time < last.a + CUT_MIN_SEC) Object.assign(last, now);
    // No edit of the scenes may fail because the lane is full.
    else if (music.length + parts.length > CUT_MAX.music) last.vol = Math.min(last.vol, now.vol);
    else {
      last.b = time;
      last = { a: time, b: end, ...now };
      parts.push(last);
    }
  }
  const free = new Set(old);
  const kept = new Map<object, AudioPiece>();
  for (const part of parts.toSorted((one, other) => other.b - other.a - one.b + one.a))
    if (part.x && free.delete(part.x)) kept.set(part, part.x);
  if (kept.size === 0) kept.set(last, whole);
  let read = idRead(parts.find(({ x }) => x)?.x ?? whole);
  const copy = () => {
    const x = { ...cutCopy(whole), id: cutId() };
    if (!joins) readAs.set(x.id, read);
    return x;
  };
  const pieces = parts.map((part) => {
    if (part.x) read = idRead(part.x);
    return Object.assign(kept.get(part) ?? copy(), {
      at: part.a,
      from: from + (part.a - at),
      to: part === last ? to : from + (part.b - at),
      vol: part.vol,
      fi: part === parts[0] ? fi : 0,
      fo: part === last ? fo : 0,
    });
  });
  music.splice(music.indexOf(whole), 1, ...pieces);
}

const isAlike = (film: CutFiles, last: AudioPiece, x: AudioPiece) =>
  cutGoesOn(film, last, x) && last.vol === x.vol && last.off === x.off;

/** Joins neighbours that are as loud as each other, where `joins` says so. */
function joinAlike(film: CutFiles, joins: (last: AudioPiece, x: AudioPiece) => boolean): void {
  const { music } = film.cut;
  for (const x of [...music].sort((one, other) => one.at - other.at)) {
    const last = music.find((piece) => isAlike(film, piece, x));
    if (!last || last.fo || last.link || x.fi || x.link || !joins(last, x)) continue;
    Object.assign(last, { to: x.to, fo: x.fo });
    music.splice(music.indexOf(x), 1);
  }
}

/**
 * Ends an agent's job: what moving scenes split and left as loud as each other is one piece again. What was cut before
 * stays so, and what the job itself begins at those seconds of a song, `begun`.
 */
export function joinMusic(film: CutFiles, before: readonly AudioPiece[], begun: readonly number[]): void {
  const wasCut = ({ name, from }: AudioPiece) =>
    begun.some((second) => isNear(second, from)) ||
    before.some(
      (x) => x.name === name && isNear(x.from, from) && before.some((last) => isAlike(film, last, x)),
    );
  joinAlike(film, (_, x) => !wasCut(x));
  readAs.clear();
}

/** `move` gives the songs, each as one piece, their new places. `heard` tells how loud the music is to be then. */
export function carryMusic(
  film: CutFiles,
  pieces: readonly AudioPiece[],
  heard: readonly Heard[],
  move: (songs: readonly AudioPiece[]) => void,
  joins: boolean,
): void {
  const { music } = film.cut;
  const { total } = cutLayout(film);
  const times = heard.flatMap(({ a, b }) => [a, b]).sort((one, other) => one - other);
  // A long film may play one file a hundred times.
  const names = new Set(pieces.map(({ name }) => name));
  const loudness = new Map([...names].map((name) => [name, loudnessOf(name, pieces, heard, total)]));
  const songs = songsIn(film, pieces).map((song) => ({ song, whole: song[0] as AudioPiece }));
  for (const { song, whole } of songs) {
    const { to, fo } = song.at(-1) as AudioPiece;
    Object.assign(whole, { to, fo });
    for (const x of song.slice(1)) music.splice(music.indexOf(x), 1);
  }
  move(songs.map(({ whole }) => whole));
  for (const { song, whole } of songs) {
    const heardAt = loudness.get(whole.name);
    // One that had lost its scene is gone.
    if (heardAt && music.includes(whole)) splitSong(film, whole, song, times, heardAt, joins);
  }
  // An agent's job may have a hundred operations, and the lane would be full.
  if (!joins) joinAlike(film, (last, x) => readAs.has(x.id) && idRead(last) === idRead(x));
}
