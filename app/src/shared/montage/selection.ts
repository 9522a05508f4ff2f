// What is selected: the main item `sel` and the others in `multi`. Selecting makes no undo step.
import { cutAudioKeys, cutAudioOf, cutFind, cutOverKey } from './lanes.ts';
import { cutAt, cutItemLen, cutLayout } from './layout.ts';
import { type CutFiles, type CutItem, type CutState, isClip, type Selection } from './record.ts';

type Maybe = Selection | null | undefined;

export const vtlSame = (one: Maybe, other: Maybe): boolean =>
  !!one && !!other && one.track === other.track && one.id === other.id;

export const vtlIsSel = (film: CutState, entry: Selection): boolean =>
  vtlSame(film.sel, entry) || !!film.multi?.some((other) => vtlSame(other, entry));

export const selKey = ({ track, id }: Selection): string => `${track}:${id}`;

export interface Listed {
  sel: Selection;
  item: CutItem;
}

/** Every item of the timeline: V1, overlays, captions, then the sound lanes. */
function everyItem({ cut }: Pick<CutFiles, 'cut'>): Listed[] {
  const on = (track: string) => (item: CutItem) => ({ sel: { track, id: item.id }, item });
  return [
    ...cut.clips.map(on('v')),
    ...cut.over.map((x) => on(cutOverKey(x))(x)),
    ...cut.texts.map(on('t')),
    ...cutAudioKeys(cut).flatMap((key) => cutAudioOf(cut, key).map(on(key))),
  ];
}

export const vtlEverySel = (film: CutFiles): Selection[] => everyItem(film).map(({ sel }) => sel);

/** The selected items that still exist, the main one first; never a transition. */
export function selectedItems(film: CutState): Listed[] {
  const all = new Map(everyItem(film).map((entry) => [selKey(entry.sel), entry]));
  const keys = new Set([film.sel, ...(film.multi ?? [])].flatMap((sel) => (sel ? selKey(sel) : [])));
  return [...keys].flatMap((key) => all.get(key) ?? []);
}

export const vtlSelAll = (film: CutState): Selection[] => selectedItems(film).map(({ sel }) => sel);

/** The first entry becomes the main one. */
export function cutSelect(film: CutState, ...entries: Selection[]): void {
  film.sel = entries[0] ?? null;
  film.multi = entries.slice(1);
}

export const cutSelectLast = (film: CutState, entries: readonly Selection[]): void =>
  cutSelect(film, ...entries.slice(-1), ...entries.slice(0, -1));

export function cutSelToggle(film: CutState, entry: Selection): void {
  const all = vtlSelAll(film);
  const others = all.filter((other) => !vtlSame(other, entry));
  cutSelectLast(film, others.length < all.length ? others : [...all, entry]);
}

function vtlGroupMates(film: CutFiles, entry: Selection): Selection[] {
  const item = cutFind(film, entry);
  if (!item?.grp) return [];
  return everyItem(film).flatMap((other) =>
    other.item !== item && other.item.grp === item.grp ? other.sel : [],
  );
}

/** A pressed item keeps a selection that it is part of; otherwise it is selected with its group. */
export function cutSelPress(film: CutState, entry: Selection): void {
  const others = vtlIsSel(film, entry)
    ? vtlSelAll(film).filter((other) => !vtlSame(other, entry))
    : vtlGroupMates(film, entry);
  cutSelect(film, entry, ...others);
}

/** Reads the starts of many items from one layout. */
export function startsOf(film: CutFiles): (item: CutItem) => number {
  const starts = new Map(cutLayout(film).clips.map(({ c, start }) => [c, start]));
  return (item) => (isClip(item) ? (starts.get(item) ?? 0) : item.at);
}

/** Selects all that ends after `time`, on one lane or on all. */
export function cutSelForward(film: CutState, time: number, lane?: string | null): void {
  const startOf = startsOf(film);
  const later = ({ sel, item }: Listed) =>
    (!lane || sel.track === lane) && startOf(item) + cutItemLen(film, item) > time + 0.001;
  cutSelect(film, ...everyItem(film).flatMap((entry) => (later(entry) ? entry.sel : [])));
}

export function vtlUnderHead(film: CutState): Selection | null {
  const layout = cutLayout(film);
  const under = layout.clips[cutAt(layout, film.prog.T)];
  return under ? { track: 'v', id: under.c.id } : null;
}
