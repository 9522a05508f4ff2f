// The operations of an agent's timeline job. They use the edits of the mouse and the keys, and every value
// passes the normaliser before the next operation counts with it.
import { listOf, recordOf, textOf } from '../values.ts';
import { toNumber } from '../video/numbers.ts';
import { cutRemove, cutSplit } from './edits.ts';
import { cutDeleteRange } from './extract.ts';
import { cutPush, cutStep, cutText } from './history.ts';
import { cutAudioOf, cutLocked, cutTrackOf } from './lanes.ts';
import { cutSrcLen, cutTo, fileNamed } from './layout.ts';
import { CUT_LOCK_KEYS, CUT_TIME_MAX } from './limits.ts';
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
import { cutPlaceClip } from './place.ts';
import type { Clip, ClipFx, CutState } from './record.ts';
import { cutRelink, cutReplace, cutTrackNew, cutTrackRemove, cutUnlink } from './tracks.ts';

export type TimelineOp = Readonly<Record<string, unknown>>;
/** Answers false when it fails. */
type Operation = (V: CutState, o: TimelineOp) => unknown;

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
  (edit: (V: CutState, c: Clip, o: TimelineOp) => unknown): Operation =>
  (V, o) => {
    const c = cutAiClip(V, o.clip);
    return !!c && edit(V, c, o);
  };

const atTime =
  (edit: (V: CutState, at: number) => unknown): Operation =>
  (V, o) => {
    const at = timeOf(o.at);
    return at !== undefined && edit(V, at);
  };

/** Removes, edits or makes the item of a list that `o.id` names. A new one needs the text `needs`. */
function editList<T extends { id: string }>(list: T[], o: TimelineOp, needs: string, make: (old?: T) => T) {
  const old = list.find(({ id }) => id === o.id);
  if (o.remove) return !!old && list.splice(list.indexOf(old), 1);
  if (typeof o[needs] !== 'string' && (!old || isGiven(o[needs]))) return false;
  return old ? Object.assign(old, make(old)) : list.push(make());
}

function trim(V: CutState, c: Clip, o: TimelineOp) {
  const from = isGiven(o.from) ? timeOf(o.from) : c.from;
  const to = isGiven(o.to) ? timeOf(o.to) : cutTo(V, c);
  if (from === undefined || to === undefined || to - from < 0.1 - 1e-9) return false;
  return (
    to <= ((!c.image && cutSrcLen(V, c)) || CUT_TIME_MAX) + 0.05 + 1e-9 && Object.assign(c, { from, to })
  );
}

function track(V: CutState, o: TimelineOp) {
  const { cut } = V;
  const key = textOf(o.track);
  if (o.add) return !!cutTrackNew(V);
  if (isGiven(o.lock) && CUT_LOCK_KEYS.includes(key))
    cut.lock = cutLocks((other) => (other === key ? o.lock === true : cutLocked(cut, other)));
  if (isGiven(o.hide) && (key === 'v' || key === 't')) cut.hide[key] = o.hide === true;
  if (isGiven(o.lock) || isGiven(o.hide)) return true;
  const own = cutTrackOf(cut, key);
  if (!own) return false;
  if (o.remove) return cutTrackRemove(V, own);
  if (isGiven(o.mute)) own.mute = o.mute === true;
  if (isGiven(o.vol)) own.vol = cutNum(o.vol, 0, 200, own.vol);
  return true;
}

const OPERATIONS: Readonly<Record<string, Operation>> = {
  delete(V, o) {
    const [from, to] = [timeOf(o.from), timeOf(o.to)];
    if (from === undefined || to === undefined || to - from < 0.05 - 1e-9) return false;
    return cutDeleteRange(V, from, to, o.ripple !== false);
  },
  split: atTime(cutSplit),
  remove: onClip((V, { id }, o) => cutRemove(V, { track: 'v', id }, o.ripple === true, false)),
  move: onClip((V, c, o) => atTime((_, at) => cutPlaceClip(V, c, at))(V, o)),
  trim: onClip(trim),
  set: onClip((_, c, o) =>
    Object.assign(c, newClip({ ...c, ...given(o, 'speed ramp vol gap'), ...mergedFx(c, o) })),
  ),
  transition: onClip((_, c, o) =>
    Object.assign(c, newClip({ ...c, tr: { type: o.type ?? '', dur: o.dur || 0.5 } })),
  ),
  add(V, o) {
    if (typeof o.name !== 'string') return false;
    const [c, at] = [newClip(given(o, 'name image from to')), timeOf(o.at)];
    return at === undefined ? V.cut.clips.push(c) : cutPlaceClip(V, c, at);
  },
  text: (V, o) =>
    editList(V.cut.texts, o, 'text', (old) =>
      newCaption({ at: V.prog.T, ...old, ...given(o, 'text at dur x y size color plate bold anim out') }),
    ),
  audio(V, o) {
    const own = /^a[3-8]$/.test(textOf(o.track)) ? textOf(o.track) : '';
    if (own && !cutTrackOf(V.cut, own)) return false;
    const list = cutAudioOf(V.cut, own || (o.track === 'music' || o.track === 'a2' ? 'a2' : 'a1'));
    return editList(list, o, 'name', (old) =>
      newAudio({ ...old, ...given(o, 'name src at from to vol off') }),
    );
  },
  over: (V, o) =>
    editList(V.cut.over, o, 'name', (old) =>
      newOver({ ...old, ...given(o, 'name image at from to vol off ln'), ...mergedFx(old, o) }),
    ),
  unlink: onClip((V, c) => !c.alink && cutUnlink(V, c) === true),
  relink: onClip((V, c) => !!c.alink && cutRelink(V, c)),
  enable: onClip((_, c, o) => Object.assign(c, { off: o.on === false })),
  replace: onClip((V, c, o) => {
    const [name, image] = [textOf(o.name), o.image === true];
    return !!fileNamed(image ? V.photos : V.items, name) && cutReplace(V, c, { name, image });
  }),
  track,
  removeText: (V, o) => cutRemove(V, { track: 't', id: textOf(o.id) }, false, false),
  mark: atTime((V, at) => V.cut.marks.push({ id: cutId(), at })),
  format: (V, o) => Object.assign(V.cut, given(o, 'ratio res fps'), isGiven(o.ratio) && { ratioSet: true }),
  playhead: atTime((V, at) => Object.assign(V.prog, { T: at })),
};

/** Applies one operation; false when it failed, and then the record is as before. */
export function cutAiOp(V: CutState, raw: unknown): boolean {
  const o = recordOf(raw);
  const operation = Object.hasOwn(OPERATIONS, textOf(o.op)) ? OPERATIONS[textOf(o.op)] : undefined;
  let done = false;
  const run = () => {
    done = !!operation && operation(V, o) !== false;
    return done;
  };
  cutStep(V, run, { locks: false });
  return done && !V.refusal;
}

/** Applies a timeline job as one step. */
export function cutAiApply(V: CutState, ops: unknown): { changed: boolean; failures: number } {
  const before = cutText(V);
  const normalised = (cut: unknown) => ({ ...cutNormalize(cut), solo: V.cut.solo });
  const { hist, redo } = V;
  Object.assign(V, { hist: [], redo: [] });
  let failures = 0;
  for (const o of listOf(ops)) {
    try {
      if (!cutAiOp(V, o)) failures++;
    } catch {
      failures++;
    }
    V.hist.length = 0;
  }
  Object.assign(V, { hist, redo, refusal: '', cut: normalised(V.cut) });
  const changed = cutText(V) !== JSON.stringify(normalised(JSON.parse(before)));
  if (changed) cutPush(V, before);
  return { changed, failures };
}
