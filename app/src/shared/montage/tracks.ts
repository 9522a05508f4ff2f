// Own sound tracks, a clip's sound as a piece of its own, and putting another file into a clip.
// These make no undo step: their callers do.
import { clamp } from '../video/numbers.ts';
import { kfHas } from '../video/video-kf.ts';
import { cutAudioKeys, cutAudioOf, cutLocked, cutTrackKey, cutTrackOf } from './lanes.ts';
import {
  cutAudioLen,
  cutFreeFrom,
  cutLayout,
  cutLen,
  cutRate,
  cutSrcLen,
  cutTo,
  fileNamed,
} from './layout.ts';
import { CUT_MAX, CUT_MIN_SEC, CUT_PHOTO_MAX } from './limits.ts';
import { cutCopy, cutLocks, newAudio, newTrack } from './normalize.ts';
import { isOwnSound, soundsOf } from './own-sound.ts';
import { cutTrimKeep } from './place.ts';
import type { AudioPiece, Clip, CutFiles, OwnTrack } from './record.ts';

export function cutTrackNew({ cut }: CutFiles): OwnTrack | undefined {
  if (cut.tracks.length >= CUT_MAX.tracks) return undefined;
  cut.tracks.push(newTrack({}));
  return cut.tracks.at(-1);
}

/** Clips whose sound lay on the track get it back, and the tracks below move up with their locks. */
export function cutTrackRemove(film: CutFiles, track: OwnTrack): void {
  const { cut } = film;
  for (const c of cut.clips) {
    const piece = track.items.find(({ id }) => id === c.alink);
    if (piece) Object.assign(c, { alink: '', vol: piece.vol });
  }
  const locked = new Set(cut.tracks.filter((_, index) => cutLocked(cut, cutTrackKey(index))));
  cut.tracks = cut.tracks.filter((other) => other !== track);
  cut.lock = cutLocks((key) =>
    /^a[3-8]$/.test(key) ? locked.has(cutTrackOf(cut, key) ?? newTrack({})) : cutLocked(cut, key),
  );
}

/** Moves a clip's sound onto the first own track that is free there. True, or the dictionary key of why not. */
export function cutUnlink(film: CutFiles, c: Clip): true | string {
  if (c.image) return 'mvideo.tk.noAudio';
  if (c.speed !== 1 || c.ramp || c.fx.rev || kfHas(c, 'vol')) return 'mvideo.tk.noSpeed';
  const at = cutLayout(film).clips.find((laid) => laid.c === c)?.start;
  if (at === undefined) return 'mvideo.tk.noAudio';
  const to = cutTo(film, c);
  const isFree = ({ items }: OwnTrack, index: number) =>
    !cutLocked(film.cut, cutTrackKey(index)) &&
    items.length < CUT_MAX.voice &&
    cutFreeFrom(film, items, at, to - c.from) === at;
  const track = film.cut.tracks.find(isFree) ?? cutTrackNew(film);
  if (!track) return 'mvideo.tk.full';
  const piece = newAudio({
    name: c.name,
    src: 'video',
    at,
    from: c.from,
    to,
    vol: c.vol,
    off: c.off,
    link: c.id,
  });
  track.items.push(piece);
  Object.assign(c, { alink: piece.id, vol: 0 });
  return true;
}

/** Puts a clip's sound back into it, and into the other parts of a split clip that the same pieces played. */
export function cutRelink(film: CutFiles, c: Clip, vol = 100): true {
  const { clips, tracks } = film.cut;
  const pieces = soundsOf(film, c);
  const own = pieces.find((x) => isOwnSound(film, x, c));
  const isShared = (x: AudioPiece) => pieces.includes(x);
  const others = clips.filter((other) => other !== c && other.alink && soundsOf(film, other).some(isShared));
  for (const track of tracks) track.items = track.items.filter((x) => !pieces.includes(x));
  Object.assign(c, { alink: '', vol: own?.vol ?? vol });
  for (const other of others) if (other.alink) cutRelink(film, other, c.vol);
  return true;
}

/** Another file at the same place and, as far as the file allows, with the same length. */
export function cutReplace(film: CutFiles, c: Clip, src: { name: string; image?: boolean }): true {
  const old = { ...cutCopy(c), gapBehind: film.cut.clips[film.cut.clips.indexOf(c) + 1]?.gap ?? 0 };
  const len = cutLen(film, c);
  if (c.alink) cutRelink(film, c);
  Object.assign(c, {
    name: src.name,
    image: !!src.image,
    from: 0,
    vol: old.image || old.alink ? 100 : old.vol,
  });
  if (c.image) {
    Object.assign(c, { to: clamp(len, 0.5, CUT_PHOTO_MAX), speed: 1, ramp: 0 });
    Object.assign(c.fx, { rev: false, hold: 0 });
  } else {
    const wanted = Math.max(CUT_MIN_SEC, (len - c.fx.hold) * cutRate(c));
    c.to = Math.min(wanted, cutSrcLen(film, c) || wanted);
  }
  cutTrimKeep(film, c, old, 'right');
  return true;
}

export interface SoundingPiece {
  track: string;
  x: AudioPiece;
  path: string;
  kind: 'video' | 'audio';
  gain: number;
  /** How long it sounds: no longer than the film, unless its lane is listened to alone. */
  len: number;
}

/** Everything that sounds in the monitor beside the pictures' own sound. */
export function progAudioList(film: CutFiles): SoundingPiece[] {
  const end = film.cut.solo ? Number.POSITIVE_INFINITY : cutLayout(film).total;
  return cutAudioKeys(film.cut).flatMap((track) => {
    const gain = (cutTrackOf(film.cut, track)?.vol ?? 100) / 100;
    return cutAudioOf(film.cut, track).flatMap((x): SoundingPiece[] => {
      const kind = x.src === 'video' ? 'video' : 'audio';
      const file = kind === 'video' ? fileNamed(film.items, x.name) : fileNamed(film.music, x.name);
      const len = Math.min(cutAudioLen(film, x), Math.max(0, end - x.at));
      return file ? [{ track, x, path: file.path, kind, gain, len }] : [];
    });
  });
}
