// Edits of all that is selected, each one undo step. They pass by the items of locked lanes.
import { cutRemove } from './edits.ts';
import { cutRefuse, cutStep, LOCKED } from './history.ts';
import { cutListOf, cutLocked, cutTrackKey, cutTrackOf } from './lanes.ts';
import { cutItemLen } from './layout.ts';
import { cutCopy, cutId } from './normalize.ts';
import { cutPlaceMany } from './place.ts';
import { type Clip, type CutItem, type CutState, isAudio, isCaption, isClip, isOver } from './record.ts';
import { cutSelect, cutSelectLast, type Listed, selectedItems, startsOf } from './selection.ts';
import { cutRelink, cutTrackNew, cutUnlink } from './tracks.ts';

function editable(V: CutState): Listed[] {
  const all = selectedItems(V);
  const open = all.filter(({ sel }) => !cutLocked(V.cut, sel.track));
  if (open.length === 0 && all.length > 0) cutRefuse(V, LOCKED);
  return open;
}

export function cutRemoveSel(V: CutState, ripple = false): boolean {
  const done = cutStep(V, () => {
    for (const { sel } of editable(V)) cutRemove(V, sel, ripple, false);
    if (V.sel?.track === 'tr') cutRemove(V, V.sel, false, false);
  });
  if (done) cutSelect(V);
  return done;
}

/** Ties the selected items into a group, or unties them. Answers how many they are; 0 when nothing changed. */
export function cutGroupSel(V: CutState, on: boolean): number {
  let items: Listed[] = [];
  const done = cutStep(V, () => {
    items = editable(V);
    const tag = on ? cutId() : '';
    if (items.length > 1 || !on) for (const { item } of items) item.grp = tag;
  });
  return done ? items.length : 0;
}

/** Switches all off, or on when all are off. */
export const cutOffSel = (V: CutState): boolean =>
  cutStep(V, () => {
    const items = editable(V).flatMap(({ item }) => (isCaption(item) ? [] : item));
    const off = !items.every((item) => item.off);
    for (const item of items) item.off = off;
  });

/** Unlinks the sound of the selected clips, or links it back when all are unlinked. */
export const cutLinkSel = (V: CutState): boolean =>
  cutStep(V, () => {
    const clips = selectedItems(V).flatMap(({ item }) => (isClip(item) ? item : []));
    if (clips.length === 0) return cutRefuse(V, 'mvideo.tk.pickClip');
    const linked = clips.filter((c) => !c.alink);
    if (linked.length === 0) for (const c of clips) if (c.alink) cutRelink(V, c);
    for (const c of linked) {
      const answer = cutUnlink(V, c);
      if (answer !== true) cutRefuse(V, answer);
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

export function cutCopySel(V: CutState): Copied[] {
  const [items, startOf] = [selectedItems(V), startsOf(V)];
  const first = Math.min(...items.map(({ item }) => startOf(item)));
  return items.map(({ sel: { track }, item }) => ({
    track,
    own: cutTrackOf(V.cut, track)?.id,
    off: startOf(item) - first,
    data: cutCopy(item),
  }));
}

/** The lane for a copy. An own track that has gone since is made again; nothing when there is no room for it. */
function laneFor(V: CutState, { track, own }: Copied): string | undefined {
  if (!own) return track;
  const found = V.cut.tracks.find(({ id }) => id === own) ?? cutTrackNew(V);
  if (found) found.id = own;
  return found && cutTrackKey(V.cut.tracks.indexOf(found));
}

/** Pastes from second T on, and selects the copies. */
export function cutPaste(V: CutState, clipboard: readonly Copied[], T: number): boolean {
  const pasted: Listed['sel'][] = [];
  const done = cutStep(V, () => {
    const moves: { item: Clip; X: number }[] = [];
    for (const copied of clipboard) {
      const track = laneFor(V, copied);
      if (!track) return cutRefuse(V, 'mvideo.tk.full');
      const item = { ...cutCopy(copied.data), id: cutId(), grp: '' };
      if (isClip(item)) {
        Object.assign(item, { gap: 0 }, item.alink && { alink: '', vol: 100 });
        moves.push({ item, X: T + copied.off });
      } else item.at = T + copied.off;
      if (isAudio(item)) item.link = '';
      if (isOver(item)) V.cut.vn = Math.max(V.cut.vn, item.ln + 1);
      if (!isClip(item)) cutListOf(V, track).push(item);
      pasted.push({ track, id: item.id });
    }
    return moves.length === 0 || cutPlaceMany(V, moves);
  });
  if (done) cutSelectLast(V, pasted);
  return done;
}

/** Pastes a copy of the selection where the selection ends. */
export function cutDuplicate(V: CutState): boolean {
  const startOf = startsOf(V);
  const ends = selectedItems(V).map(({ item }) => startOf(item) + cutItemLen(V, item));
  return cutPaste(V, cutCopySel(V), Math.max(...ends));
}
