// The operations of an agent's timeline job. They use the edits of the mouse and the keys, and every value
// passes the normaliser before the next operation counts with it.
import { listOf, recordOf, textOf } from '../values.ts';
import { toNumber } from '../video/numbers.ts';
import { cutRemoveInStep, cutSplit } from './edits.ts';
import { cutDeleteRange } from './extract.ts';
import { cutBecome, cutLetGo, cutPush, cutStep, cutText } from './history.ts';
import {
  cutAllAudio,
  cutAudioKeys,
  cutAudioOf,
  cutLocked,
  cutOverKey,
  cutShow,
  cutTrackOf,
  isOwnTrack,
} from './lanes.ts';
import { cutAudioLen, cutCloseEnds, cutSrcLen, cutTo, fileNamed, NEAR } from './layout.ts';
import { CUT_LOCK_KEYS, CUT_TIME_MAX } from './limits.ts';
import { joinMusic, piecesReadAs } from './music-carry.ts';
import {
  cutId,
  cutLocks,
  cutNormalize,
  cutNum,
  newAudio,
  newCaption,
  newClip,
  newOver,
} from './normalize.ts';
import { isOpName, type OpName, opProblem } from './op-fields.ts';
import { cutPlaceClip } from './place.ts';
import type { AudioPiece, Clip, ClipFx, Cut, CutState } from './record.ts';
import { cutRelink, cutReplace, cutTrackNew, cutTrackRemove, cutUnlink } from './tracks.ts';
import { cutJoin } from './transitions.ts';
import { cutPrune } from './used-files.ts';

export type TimelineOp = Readonly<Record<string, unknown>>;
/** Answers false when it fails. */
type Operation = (film: CutState, o: TimelineOp) => unknown;

const isGiven = (value: unknown) => value !== undefined && value !== null;

function timeOf(value: unknown): number | undefined {
  const time = typeof value === 'number' || textOf(value).trim() ? toNumber(value) : Number.NaN;
  return time >= 0 && time <= CUT_TIME_MAX ? time : undefined;
}

const given = (o: TimelineOp, fields: string) =>
  Object.fromEntries(fields.split(' ').flatMap((field) => (isGiven(o[field]) ? [[field, o[field]]] : [])));
const mergedFx = (old: { fx: ClipFx } | undefined, o: TimelineOp) => ({
  fx: { ...old?.fx, ...recordOf(o.fx) },
});

/** A V1 clip by its position from 1, or by its id. */
export const cutAiClip = ({ cut }: CutState, ref: unknown): Clip | undefined =>
  typeof ref === 'number' ? cut.clips[ref - 1] : cut.clips.find(({ id }) => id === ref);

const onClip =
  (edit: (film: CutState, c: Clip, o: TimelineOp) => unknown): Operation =>
  (film, o) => {
    const c = cutAiClip(film, o.clip);
    return !!c && edit(film, c, o);
  };

const atTime =
  (edit: (film: CutState, at: number) => unknown): Operation =>
  (film, o) => {
    const at = timeOf(o.at);
    return at !== undefined && edit(film, at);
  };

/** Removes, edits or makes the item of a list that `o.id` names. A new one needs the text `needs`. */
function editList<T extends { id: string }>(list: T[], o: TimelineOp, needs: string, make: (old?: T) => T) {
  const old = list.find(({ id }) => id === o.id);
  if (o.remove) return !!old && list.splice(list.indexOf(old), 1);
  if (typeof o[needs] !== 'string' && (!old || isGiven(o[needs]))) return false;
  return old ? Object.assign(old, make(old)) : list.push(make());
}

function trim(film: CutState, c: Clip, o: TimelineOp) {
  const from = isGiven(o.from) ? timeOf(o.from) : c.from;
  const to = isGiven(o.to) ? timeOf(o.to) : cutTo(film, c);
  if (from === undefined || to === undefined || to - from < 0.1 - 1e-9) return false;
  // A piece may be longer than its file, when that was saved anew.
  const most = (!c.image && cutSrcLen(film, c)) || CUT_TIME_MAX;
  return to <= Math.max(most, cutTo(film, c)) + 0.05 + 1e-9 && Object.assign(c, { from, to });
}

function track(film: CutState, o: TimelineOp) {
  const { cut } = film;
  const key = textOf(o.track);
  if (o.add) return !!cutTrackNew(film);
  if (isGiven(o.lock) && CUT_LOCK_KEYS.includes(key))
    cut.lock = cutLocks((other) => (other === key ? o.lock === true : cutLocked(cut, other)));
  if (isGiven(o.hide) && (key === 'v' || key === 't')) cut.hide[key] = o.hide === true;
  if (isGiven(o.lock) || isGiven(o.hide)) return true;
  const own = cutTrackOf(cut, key);
  if (!own) return false;
  if (o.remove) return cutTrackRemove(film, own);
  if (isGiven(o.mute)) own.mute = o.mute === true;
  if (isGiven(o.vol)) own.vol = cutNum(o.vol, 0, 200, own.vol);
  return true;
}

const OPERATIONS: Readonly<Record<OpName, Operation>> = {
  delete(film, o) {
    const [from, to] = [timeOf(o.from), timeOf(o.to)];
    if (from === undefined || to === undefined || to - from < 0.05 - 1e-9) return false;
    return cutDeleteRange(film, from, to, o.ripple !== false);
  },
  split: atTime(cutSplit),
  remove: onClip((film, { id }, o) => cutRemoveInStep(film, { track: 'v', id }, o.ripple === true)),
  move: onClip((film, c, o) => atTime((_, at) => cutPlaceClip(film, c, at))(film, o)),
  trim: onClip(trim),
  set: onClip((_, c, o) =>
    Object.assign(c, newClip({ ...c, ...given(o, 'speed ramp vol gap'), ...mergedFx(c, o) })),
  ),
  transition: onClip((film, c, o) =>
    cutJoin(film, [c], newClip({ ...c, tr: { type: o.type ?? '', dur: o.dur || 0.5 } }).tr),
  ),
  add(film, o) {
    if (typeof o.name !== 'string') return false;
    const c = newClip(given(o, 'name image from to'));
    const at = timeOf(o.at);
    return at === undefined ? film.cut.clips.push(c) : cutPlaceClip(film, c, at);
  },
  text: (film, o) =>
    editList(film.cut.texts, o, 'text', (old) => {
      if (!old) cutShow(film.cut, 't');
      return newCaption({
        at: film.prog.T,
        ...old,
        ...given(o, 'text at dur x y size color plate bold anim out'),
      });
    }),
  audio(film, o) {
    const { cut } = film;
    const isThere = (key: string) => piecesReadAs(film, cutAudioOf(cut, key), o.id).length > 0;
    const key = textOf(o.track) || cutAudioKeys(cut).find(isThere) || '';
    if (isOwnTrack(key) && !cutTrackOf(cut, key)) return false;
    const lane = isOwnTrack(key) || key === 'a2' ? key : 'a1';
    const list = cutAudioOf(cut, key === 'music' ? 'a2' : lane);
    const edit = (id: unknown) =>
      editList(list, { ...o, id }, 'name', (old) =>
        newAudio({ ...old, ...given(o, 'name src at from to vol off') }),
      );
    const parts = piecesReadAs(film, list, o.id);
    // They lie apart by now, and can't all go to one place.
    if (parts.length > 1 && !o.remove && ['at', 'from', 'to'].some((field) => isGiven(o[field])))
      return false;
    return parts.length > 0 ? parts.every(({ id }) => edit(id)) : edit(o.id);
  },
  over: (film, o) =>
    editList(film.cut.over, o, 'name', (old) => {
      const x = newOver({ ...old, ...given(o, 'name image at from to vol off ln'), ...mergedFx(old, o) });
      if (!old) cutShow(film.cut, cutOverKey(x));
      return x;
    }),
  unlink: onClip((film, c) => !c.alink && cutUnlink(film, c) === true),
  relink: onClip((film, c) => !!c.alink && cutRelink(film, c)),
  enable: onClip((_, c, o) => Object.assign(c, { off: o.on === false })),
  replace: onClip((film, c, o) => {
    const name = textOf(o.name);
    const image = o.image === true;
    return !!fileNamed(image ? film.photos : film.items, name) && cutReplace(film, c, { name, image });
  }),
  track,
  removeText: (film, o) => cutRemoveInStep(film, { track: 't', id: textOf(o.id) }),
  mark: atTime((film, at) => film.cut.marks.push({ id: cutId(), at })),
  format: (film, o) =>
    Object.assign(film.cut, given(o, 'ratio res fps'), isGiven(o.ratio) && { ratioSet: true }),
  playhead: atTime((film, at) => Object.assign(film.prog, { T: at })),
};

/** What goes along when an operation moves scenes. "delete" takes the later lanes up by itself. */
const CARRIES: Readonly<Record<string, 'all' | 'music'>> = {
  transition: 'all',
  remove: 'music',
  move: 'music',
  trim: 'music',
  set: 'music',
  add: 'music',
  replace: 'music',
};

/** Applies one operation; false when it failed, and then the record is as before. */
export function cutAiOp(film: CutState, raw: unknown): boolean {
  const o = recordOf(raw);
  const operation = isOpName(o.op) && !opProblem(o) && OPERATIONS[o.op];
  let done = false;
  const run = () => {
    done = !!operation && operation(film, o) !== false;
    return done;
  };
  cutStep(film, run, { locks: false, carries: CARRIES[textOf(o.op)] ?? 'none' });
  return done && !film.refusal;
}

/**
 * An agent cuts a sound by shortening it and adding the rest anew, mostly to change the volume of a part, and lets it go
 * on by adding more behind it. The fades that the person gave the sound stay at its beginning and at its end, as when it
 * is split by hand.
 */
function keepFades(film: CutState, before: Cut): void {
  const old = cutAllAudio(before);
  const now = cutAllAudio(film.cut).sort((one, other) => one.at - other.at);
  const plays = (x: AudioPiece | undefined, second: number) =>
    !!x && second > x.from - 0.05 && second < x.from + cutAudioLen(film, x) - 0.05;
  /** A song that is played twice is cut in each place by itself. */
  const cutFrom = (part: AudioPiece) => {
    const late = (x: AudioPiece) => Math.abs(x.at - x.from - part.at + part.from);
    const whole = old.filter((x) => x.name === part.name && plays(x, part.from));
    return whole.sort((one, other) => late(one) - late(other))[0];
  };
  /** A song that is too short may play its end once more. */
  const goesOn = (last: AudioPiece | undefined, { name, at }: AudioPiece) =>
    last?.name === name && Math.abs(last.at + cutAudioLen(film, last) - at) < NEAR;
  for (const x of old.filter(({ fi, fo }) => fi || fo)) {
    const kept = now.find(({ id }) => id === x.id);
    const parts: AudioPiece[] = [];
    for (const part of now) {
      const isRest = cutFrom(part) === x && !plays(kept, part.from);
      const isNew = !old.some(({ id }) => id === part.id);
      if (part === kept || (isNew && (isRest || goesOn(parts.at(-1), part)))) parts.push(part);
    }
    // A song that was cut anew under its scenes has its fades at its ends already.
    const fi = !kept || parts.some((part) => part.fi) ? x.fi : 0;
    const fo = !kept || parts.some((part) => part.fo) ? x.fo : 0;
    for (const part of parts) Object.assign(part, { fi: 0, fo: 0 });
    Object.assign(parts[0] ?? {}, { fi });
    Object.assign(parts.at(-1) ?? {}, { fo });
  }
}

interface Applied {
  readonly changed: boolean;
  readonly failures: number;
  /** The operations that could not be done. */
  readonly undone: readonly TimelineOp[];
}

/** Applies a timeline job as one step. A piece that it adds without a file counts as a failure. */
export function cutAiApply(film: CutState, ops: unknown): Applied {
  cutLetGo(film);
  cutCloseEnds(film);
  const before = cutText(film);
  const old: Cut = JSON.parse(before);
  const normalised = (cut: unknown) => ({ ...cutNormalize(cut), solo: film.cut.solo });
  const { hist, redo } = film;
  Object.assign(film, { hist: [], redo: [] });
  /** Clips of which a "delete" left two. The agent goes on to speak of the whole one, and can't know the second's id. */
  const inTwo = new Set<unknown>();
  const isDone = (raw: unknown) => {
    const o = recordOf(raw);
    const known = new Set(film.cut.clips.map(({ id }) => id));
    try {
      return !inTwo.has(o.clip) && cutAiOp(film, o);
    } catch {
      return false;
    } finally {
      film.hist.length = 0;
      const { clips } = film.cut;
      if (o.op === 'delete')
        for (const [n, { id }] of clips.slice(1).entries()) if (!known.has(id)) inTwo.add(clips[n]?.id);
    }
  };
  /** A sound may have gone with its scene. */
  const isGone = ({ id, remove }: TimelineOp) => remove === true && cutAllAudio(old).some((x) => x.id === id);
  const undone = listOf(ops)
    .filter((o) => !isDone(o) && !isGone(recordOf(o)))
    .map(recordOf);
  const failures = undone.length + cutPrune(film, old);
  keepFades(film, old);
  const begun = listOf(ops).flatMap((o) => {
    const { op, from } = recordOf(o);
    return op === 'audio' ? (timeOf(from) ?? []) : [];
  });
  joinMusic(film, old.music, begun);
  Object.assign(film, { hist, redo, refusal: '' });
  cutBecome(film, normalised(film.cut));
  const changed = cutText(film) !== JSON.stringify(normalised(old));
  if (changed) cutPush(film, before);
  return { changed, failures, undone };
}
