// The timeline as agents read it in timeline.json.
import { photoTitle } from '../media/photo.ts';
import { textSum } from '../text-sum.ts';
import { listOf, recordOf, textOf } from '../values.ts';
import { cutIsOver, cutOverKey, cutTrackKey } from './lanes.ts';
import { cutAudioLen, cutLayout, cutOverLen, cutTo } from './layout.ts';
import { cutFxNorm, cutNormalize } from './normalize.ts';
import { ordered } from './range.ts';
import type { AudioPiece, ClipFx, CutState } from './record.ts';

/**
 * Goes out as the snapshot's `about` field, so the units are explained beside the numbers. It is
 * not among the lists that the version sums up, so rewording it leaves versions as they are.
 */
const ABOUT =
  'VARNOLT Video timeline. Times: start/end — seconds on the timeline; from/to — seconds in the source file. Edit with a {"kind": "timeline", "ops": [...]} job.';

/**
 * Rounds to milliseconds: 1.23456 becomes 1235 / 1000 = 1.235. The version is summed from these
 * rounded times, so noise in the far decimals seldom changes it.
 */
const r3 = (seconds: number) => Math.round(seconds * 1000) / 1000;
/** JSON leaves out a field that is undefined. */
const only = <T>(value: T) => value || undefined;
/**
 * The keys whose value is truthy: { a1: true, a2: false } gives ['a1'].
 */
const switchedOn = (lanes: object) => Object.entries(lanes).flatMap(([key, on]) => (on ? key : []));

/** What an agent's edit names or replaces. Colours, effects and the playhead may change while it waits. */
export const EDITED_BY = 'id name text track start end at dur from to items audioUnlinked'.split(' ');

/**
 * Builds everything but the version, and only reads the film.
 */
function filmSeen(film: CutState) {
  const { cut } = film;
  // A V1 clip stores no start of its own, only a gap, so its start and end come from the layout;
  // other items carry `at`.
  const layout = cutLayout(film);
  // The effects of an untouched clip, as JSON text, because nested values such as keyframes must
  // compare by content, not by identity.
  const plain = new Map(Object.entries(cutFxNorm({})).map(([key, value]) => [key, JSON.stringify(value)]));
  // Keeps the effects that differ from the plain ones, so an untouched clip shows an empty `fx`.
  const changed = (fx: ClipFx) =>
    Object.fromEntries(Object.entries(fx).filter(([key, value]) => JSON.stringify(value) !== plain.get(key)));
  // The person calls a file by its title: the name is only a number for most.
  const titles = new Map([
    ...film.items.map(({ name, meta }) => [name, meta?.title] as const),
    ...film.photos.map(({ name, meta }) => [name, photoTitle(meta ?? {})] as const),
    ...film.music.map(({ name, title }) => [name, title] as const),
  ]);
  // A file without a title, or one no longer listed, gets no title field. Where lists share a
  // name, music wins over photos, and photos over videos.
  const called = (name: string) => only(titles.get(name));
  // Shared by voice, music and own tracks. `to` is worked out from the sounding length, since a
  // piece's own end may be open: from 2 with a length of 5 gives 7.
  const audio = (x: AudioPiece) => ({
    id: x.id,
    name: x.name,
    title: called(x.name),
    src: x.src === 'video' ? x.src : undefined,
    at: r3(x.at),
    from: r3(x.from),
    to: r3(x.from + cutAudioLen(film, x)),
    vol: x.vol,
    off: only(x.off),
  });
  // A range whose ends coincide counts as none. The null stays in the JSON, where undefined would
  // drop the key.
  const range = film.range && film.range.a !== film.range.b ? ordered(film.range.a, film.range.b) : null;
  return {
    about: ABOUT,
    fps: cut.fps,
    // An agent that was asked for this shape would take it for done.
    ratio:
      cut.ratioSet || cut.clips.length > 0
        ? cut.ratio
        : `${cut.ratio} until the first clip brings its own; "format" keeps one`,
    res: cut.res,
    total: r3(layout.total),
    playhead: r3(film.prog.T),
    selected: film.sel ? { track: film.sel.track, id: film.sel.id } : null,
    range: range && { from: r3(range.a), to: r3(range.b) },
    clips: layout.clips.map(({ c, start, len, cut: overlap }, index) => ({
      n: index + 1,
      id: c.id,
      name: c.name,
      title: called(c.name),
      image: only(c.image),
      start: r3(start),
      end: r3(start + len),
      from: r3(c.from),
      to: r3(cutTo(film, c)),
      speed: c.speed,
      ramp: only(c.ramp),
      vol: c.vol,
      gap: r3(c.gap),
      off: only(c.off),
      audioUnlinked: only(!!c.alink),
      overlapWithPrev: only(r3(overlap)),
      transitionToNext: c.tr.type ? { ...c.tr } : undefined,
      fx: changed(c.fx),
    })),
    over: cut.over.map((x) => ({
      id: x.id,
      track: cutOverKey(x),
      name: x.name,
      title: called(x.name),
      image: only(x.image),
      at: r3(x.at),
      end: r3(x.at + cutOverLen(film, x)),
      from: r3(x.from),
      to: r3(cutTo(film, x)),
      vol: x.vol,
      off: only(x.off),
      fx: changed(x.fx),
    })),
    texts: cut.texts.map(({ id, text, at, dur, x, y, size, color, plate, bold, anim, out }) => ({
      id,
      text,
      at: r3(at),
      dur: r3(dur),
      x,
      y,
      size,
      color,
      plate: only(plate),
      bold: bold ? undefined : false,
      anim: only(anim),
      out: only(out),
    })),
    voice: cut.voice.map(audio),
    music: cut.music.map(audio),
    tracks: cut.tracks.map(({ mute, vol, items }, index) => ({
      track: cutTrackKey(index),
      mute: only(mute),
      vol,
      items: items.map(audio),
    })),
    marks: cut.marks.map(({ at }) => r3(at)),
    locked: switchedOn(cut.lock),
    // The eye of an overlay lane takes its sound away, too.
    hidden: [...switchedOn(cut.hide), ...switchedOn(cut.mute).filter(cutIsOver)],
    muted: switchedOn(cut.mute).filter((key) => !cutIsOver(key)),
  };
}

export function cutAiSnapshot(film: CutState) {
  const seen = filmSeen(film);
  const { clips, over, texts, voice, music, tracks, locked } = seen;
  // The array given to stringify keeps only those field names, at every depth. `items` must be
  // among them, or the pieces on own tracks would drop out of the sum. Volumes and effects do not
  // count; locking a lane does.
  const sum = textSum(JSON.stringify([clips, over, texts, voice, music, tracks, locked], EDITED_BY));
  // The shift reads the sum as unsigned, so -1 becomes 4294967295 and no version starts with a
  // minus sign.
  return { version: (sum >>> 0).toString(36), ...seen };
}

export type TimelineSnapshot = ReturnType<typeof cutAiSnapshot>;

/** A film on which a job can be tried: it has what the snapshot tells, and whatever files a job names. */
export function filmFrom(seen: Readonly<Record<string, unknown>>, names: readonly string[] = []): CutState {
  const records = (list: unknown) => listOf(list).map(recordOf);
  // The spread comes first, so the fields below replace those that the snapshot names or shapes
  // differently. Overlay track "v3" gives lane 3 - 2 = 1. The snapshot tells only that a clip's
  // sound is unlinked, not which piece holds it, so `alink` gets a word that merely counts as set.
  const cut = cutNormalize({
    ...seen,
    clips: records(seen.clips).map((c) => ({
      ...c,
      tr: c.transitionToNext,
      alink: c.audioUnlinked === true ? 'unlinked' : '',
    })),
    over: records(seen.over).map((x) => ({ ...x, ln: Number(textOf(x.track).slice(1)) - 2 })),
    marks: listOf(seen.marks).map((at) => ({ at })),
    lock: Object.fromEntries(listOf(seen.locked).map((key) => [key, true])),
  });
  // One list serves as both videos and photos, so a job's file is found whichever it is. No
  // durations are known here.
  const files = names.map((name) => ({ name, path: '' }));
  // The trial starts with empty undo lists and the playhead at 0, whatever `playhead` the snapshot
  // gives.
  const view = { hist: [], redo: [], prog: { T: 0 }, magnet: false, link: true, pps: 1 };
  return { ...view, cut, items: files, photos: files, music: [], pending: true };
}
