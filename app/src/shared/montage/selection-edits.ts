// Edits of all that is selected, each one undo step. They pass by the items of locked lanes.
import { cutRemoveInStep } from './edits.ts';
import { cutRefuse, cutStep, LOCKED } from './history.ts';
import { cutListOf, cutLocked, cutShow, cutTrackKey, cutTrackOf } from './lanes.ts';
import { cutItemLen } from './layout.ts';
import { cutCopy, cutId } from './normalize.ts';
import { cutPlaceMany } from './place.ts';
import { type Clip, type CutItem, type CutState, isAudio, isCaption, isClip, isOver } from './record.ts';
import { cutSelect, cutSelectLast, type Listed, selectedItems, startsOf } from './selection.ts';
import { cutRelink, cutTrackNew, cutUnlink } from './tracks.ts';

function editable(film: CutState): Listed[] {
  const all = selectedItems(film);
  const open = all.filter(({ sel }) => !cutLocked(film.cut, sel.track));
  if (open.length === 0 && all.length > 0) cutRefuse(film, LOCKED);
  return open;
}

export function cutRemoveSel(film: CutState, ripple = false): boolean {
  const done = cutStep(film, () => {
    for (const { sel } of editable(film)) cutRemoveInStep(film, sel, ripple);
    if (film.sel?.track === 'tr') cutRemoveInStep(film, film.sel);
  });
  if (done) cutSelect(film);
  return done;
}

/** Ties the selected items into a group, or unties them. Answers how many they are; 0 when nothing changed. */
export function cutGroupSel(film: CutState, on: boolean): number {
  let items: Listed[] = [];
  const done = cutStep(film, () => {
    items = editable(film);
    const tag = on ? cutId() : '';
    if (items.length > 1 || !on) for (const { item } of items) item.grp = tag;
  });
  return done ? items.length : 0;
}

/** Switches all off, or on when all are off. */
export const cutOffSel = (film: CutState): boolean =>
  cutStep(film, () => {
    const items = editable(film).flatMap(({ item }) => (isCaption(item) ? [] : item));
    const off = !items.every((item) => item.off);
    for (const item of items) item.off = off;
  });

/** Unlinks the sound of the selected clips, or links it back when all are unlinked. */
export const cutLinkSel = (film: CutState): boolean =>
  cutStep(film, () => {
    const clips = selectedItems(film).flatMap(({ item }) => (isClip(item) ? item : []));
    if (clips.length === 0) return cutRefuse(film, 'mvideo.tk.pickClip');
    const linked = clips.filter((c) => !c.alink);
    if (linked.length === 0) for (const c of clips) if (c.alink) cutRelink(film, c);
    for (const c of linked) {
      const answer = cutUnlink(film, c);
      if (answer !== true) cutRefuse(film, answer);
    }
    return true;
  });

export interface Copied {
  track: string;
  /** The id of the own track that it lay on: a track's key changes when one above it goes. */
  own: string | undefined;
  /** Seconds after the earliest of the copied items. */
  off: number;
  data: CutItem;
}

export function cutCopySel(film: CutState): Copied[] {
  const items = selectedItems(film);
  const startOf = startsOf(film);
  const first = Math.min(...items.map(({ item }) => startOf(item)));
  return items.map(({ sel: { track }, item }) => ({
    track,
    own: cutTrackOf(film.cut, track)?.id,
    off: startOf(item) - first,
    data: cutCopy(item),
  }));
}

/** The lane for a copy. An own track that has gone since is made again; nothing when there is no room for it. */
function laneFor(film: CutState, { track, own }: Copied): string | undefined {
  if (!own) return track;
  const found = film.cut.tracks.find(({ id }) => id === own) ?? cutTrackNew(film);
  if (found) found.id = own;
  return found && cutTrackKey(film.cut.tracks.indexOf(found));
}

/** Pastes from second `time` on, and selects the copies. */
export function cutPaste(film: CutState, clipboard: readonly Copied[], time: number): boolean {
  const pasted: Listed['sel'][] = [];
  const done = cutStep(film, () => {
    const moves: { item: Clip; start: number }[] = [];
    for (const copied of clipboard) {
      const track = laneFor(film, copied);
      if (!track) return cutRefuse(film, 'mvideo.tk.full');
      const item = { ...cutCopy(copied.data), id: cutId(), grp: '' };
      if (isClip(item)) {
        Object.assign(item, { gap: 0 }, item.alink && { alink: '', vol: 100 });
        moves.push({ item, start: time + copied.off });
      } else item.at = time + copied.off;
      if (isAudio(item)) item.link = '';
      if (isOver(item)) film.cut.vn = Math.max(film.cut.vn, item.ln + 1);
      if (!isClip(item)) cutListOf(film, track).push(item);
      cutShow(film.cut, track);
      pasted.push({ track, id: item.id });
    }
    return moves.length === 0 || cutPlaceMany(film, moves);
  });
  if (done) cutSelectLast(film, pasted);
  return done;
}

/** Pastes a copy of the selection where the selection ends. */
export function cutDuplicate(film: CutState): boolean {
  const startOf = startsOf(film);
  const ends = selectedItems(film).map(({ item }) => startOf(item) + cutItemLen(film, item));
  return cutPaste(film, cutCopySel(film), Math.max(...ends));
}
