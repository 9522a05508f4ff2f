// Undo. A step is the record's text from before an action, and one action is one step or none.
import { isRecord, recordOf } from '../values.ts';
import { KF_MAX } from '../video/video-kf.ts';
import { cutAllAudio, cutLaneItems, cutTrackOf } from './lanes.ts';
import { cutCloseEnds, cutSpan } from './layout.ts';
import { CUT_HISTORY, CUT_MARKS_MAX, CUT_MAX, CUT_TIME_MAX } from './limits.ts';
import { tieSounds } from './own-sound.ts';
import type { Cut, CutState } from './record.ts';
import { cutCarry } from './scene-shift.ts';

export const FULL = 'mvideo.tl.full';
export const LOCKED = 'mvideo.tk.locked';

/** Notes why an edit can't be made, for the view to say. */
export function cutRefuse(film: CutState, key: string): false {
  film.refusal = key;
  return false;
}

/** The dictionary key of the last refusal, once; empty when there is nothing to say. */
export function cutRefusal(film: CutState): string {
  const key = film.refusal ?? '';
  film.refusal = '';
  return key;
}

export const cutText = (film: { cut: Cut }): string => JSON.stringify(film.cut);

export function cutPush(film: CutState, before = cutText(film)): void {
  film.hist.push(before);
  film.redo.length = 0;
}

/** Gives `now` the values of `next`. An item that both hold stays the same object, so whoever found it goes on with it. */
function adopt(now: unknown, next: unknown): unknown {
  if (Array.isArray(now) && Array.isArray(next)) {
    const known = new Map(now.map((item) => [recordOf(item).id, item]));
    const items = next.map((item) => (recordOf(item).id ? adopt(known.get(item.id), item) : item));
    now.splice(0, now.length, ...items);
    return now;
  }
  if (!isRecord(now) || !isRecord(next)) return next;
  const old = { ...now };
  // Two records count as the same by their text, so the order of the names matters.
  if (Object.keys(now).join() !== Object.keys(next).join())
    for (const name of Object.keys(now)) Reflect.deleteProperty(now, name);
  for (const [name, value] of Object.entries(next)) Reflect.set(now, name, adopt(old[name], value));
  return now;
}

/** Makes another montage the record. */
export const cutBecome = (film: CutState, next: Cut): unknown => adopt(film.cut, next);

function cutRestore(film: CutState, text: string): void {
  const { lh, solo, jobs } = film.cut;
  cutBecome(film, { ...(JSON.parse(text) as Cut), lh, solo, jobs });
}

/** Takes out what a drag under way shows in the record. Any other edit begins with this, and the drag then goes on. */
export function cutLetGo(film: CutState): void {
  const { held } = film;
  film.held = null;
  if (held) cutRestore(film, held.before);
}

/**
 * An edit that the record shows before it is made, such as a drag. `begin` gives what it counts from: at once, and
 * anew after each edit that came in between.
 */
export function cutHold<From>(film: CutState, begin: () => From) {
  const start = () => {
    cutLetGo(film);
    const held = { before: cutText(film) };
    film.held = held;
    return { held, from: begin() };
  };
  let now = start();
  return {
    /** Before each change of the record. */
    goOn(): From {
      if (film.held !== now.held) now = start();
      return now.from;
    },
    /** Makes it an undo step; without `keep` the record is as if it had never begun. */
    end(keep: boolean): boolean {
      if (film.held !== now.held) return false;
      film.held = null;
      if (keep) return cutCommit(film, now.held.before);
      cutRestore(film, now.held.before);
      return false;
    },
  };
}

function travel(film: CutState, from: string[], to: string[]): boolean {
  cutLetGo(film);
  const step = from.pop();
  if (step === undefined) return false;
  to.push(cutText(film));
  cutRestore(film, step);
  return true;
}

export const cutUndo = (film: CutState): boolean => travel(film, film.hist, film.redo);
export const cutRedo = (film: CutState): boolean => travel(film, film.redo, film.hist);

/** Drops the oldest steps. Never inside an action, which may count its steps. */
export function cutTrimHistory(film: CutState): void {
  film.hist.splice(0, film.hist.length - CUT_HISTORY);
}

/** Whether the next load would drop or move something, or the film has grown past its longest. */
function overflows(film: CutState, before: string): boolean {
  const { cut } = film;
  const pictures = [...cut.clips, ...cut.over];
  const audio = cutAllAudio(cut);
  if (
    Object.entries(CUT_MAX).some(([list, max]) => cut[list as keyof typeof CUT_MAX].length > max) ||
    cut.tracks.some(({ items }) => items.length > CUT_MAX.voice) ||
    cut.marks.length > CUT_MARKS_MAX ||
    pictures.some(({ fx }) => Object.values(fx.kf).some((keys) => keys.length > KF_MAX)) ||
    [...pictures, ...audio].some(({ from, to }) => Math.max(from, to) > CUT_TIME_MAX) ||
    [...cut.over, ...cut.texts, ...audio].some(({ at }) => at > CUT_TIME_MAX)
  )
    return true;
  // A film that came from outside too long may still be edited, as long as it doesn't grow.
  const end = cutSpan(film).end - 0.001;
  return (
    end > CUT_TIME_MAX && end > cutSpan({ cut: JSON.parse(before), items: film.items, music: film.music }).end
  );
}

function changesLockedLane(film: CutState, before: string): boolean {
  if (!/"lock":\{"/.test(before)) return false;
  const old: Cut = JSON.parse(before);
  const itemsOf = (cut: Cut, key: string) => {
    const own = cutTrackOf(old, key);
    if (own) return cut.tracks.find(({ id }) => id === own.id)?.items ?? [];
    return key === 'v' ? cut.clips : cutLaneItems({ cut }, key);
  };
  return Object.keys(old.lock).some(
    (key) => old.lock[key] && JSON.stringify(itemsOf(old, key)) !== JSON.stringify(itemsOf(film.cut, key)),
  );
}

interface StepOptions {
  /** Agents' operations pass locks by. */
  readonly locks?: boolean;
  /** What goes along with the scenes. */
  readonly carries?: 'all' | 'music' | 'allButMusic' | 'none';
}

/**
 * Ends an action that changed the record in place since `before`: true when that made a step. An action
 * that passes a limit or changes a locked lane is taken back whole.
 */
export function cutCommit(
  film: CutState,
  before: string,
  { locks = true, carries = 'all' }: StepOptions = {},
): boolean {
  if (cutText(film) === before) return false;
  cutCloseEnds(film);
  tieSounds(film);
  if (carries !== 'none') cutCarry(film, JSON.parse(before), carries, !locks);
  const refusal = locks && changesLockedLane(film, before) ? LOCKED : overflows(film, before) && FULL;
  if (refusal) {
    cutRestore(film, before);
    return cutRefuse(film, refusal);
  }
  cutPush(film, before);
  return true;
}

const acting = new WeakSet<CutState>();

/**
 * Runs an action as one step (see `cutCommit`); the edits that it calls make none of their own. When
 * it answers false or throws, the record is as before.
 */
export function cutStep(film: CutState, action: () => unknown, options?: StepOptions): boolean {
  if (acting.has(film)) return action() !== false;
  cutLetGo(film);
  cutCloseEnds(film);
  const before = cutText(film);
  let done = false;
  film.refusal = '';
  acting.add(film);
  try {
    done = action() !== false;
  } finally {
    acting.delete(film);
    if (!done && cutText(film) !== before) cutRestore(film, before);
  }
  return done && cutCommit(film, before, options);
}
