// What is selected: the main item `sel` and the others in `multi`. Selecting makes no undo step.
import { cutAudioKeys, cutAudioOf, cutFind, cutOverKey } from './lanes.ts';
import { cutAt, cutItemLen, cutLayout } from './layout.ts';
import { type CutFiles, type CutItem, type CutState, isClip, type Selection } from './record.ts';

type Maybe = Selection | null | undefined;

export const vtlSame = (one: Maybe, other: Maybe): boolean =>
  !!one && !!other && one.track === other.track && one.id === other.id;

export const vtlIsSel = (V: CutState, entry: Selection): boolean =>
  vtlSame(V.sel, entry) || !!V.multi?.some((other) => vtlSame(other, entry));

export const selKey = ({ track, id }: Selection): string => `${track}:${id}`;

export interface Listed {
  sel: Selection;
  item: CutItem;
}

/** Every item of the timeline: V1, overlays, captions, then the sound lanes. */
export function everyItem({ cut }: Pick<CutFiles, 'cut'>): Listed[] {
  const on = (track: string) => (item: CutItem) => ({ sel: { track, id: item.id }, item });
  return [
    ...cut.clips.map(on('v')),
    ...cut.over.map((x) => on(cutOverKey(x))(x)),
    ...cut.texts.map(on('t')),
    ...cutAudioKeys(cut).flatMap((key) => cutAudioOf(cut, key).map(on(key))),
  ];
}

export const vtlEverySel = (V: CutFiles): Selection[] => everyItem(V).map(({ sel }) => sel);

/** The selected items that still exist, the main one first; never a transition. */
export function selectedItems(V: CutState): Listed[] {
  const all = new Map(everyItem(V).map((entry) => [selKey(entry.sel), entry]));
  const keys = new Set([V.sel, ...(V.multi ?? [])].flatMap((sel) => (sel ? selKey(sel) : [])));
  return [...keys].flatMap((key) => all.get(key) ?? []);
}

export const vtlSelAll = (V: CutState): Selection[] => selectedItems(V).map(({ sel }) => sel);

/** The first entry becomes the main one. */
export function cutSelect(V: CutState, ...entries: Selection[]): void {
  V.sel = entries[0] ?? null;
  V.multi = entries.slice(1);
}

export const cutSelectLast = (V: CutState, entries: readonly Selection[]): void =>
  cutSelect(V, ...entries.slice(-1), ...entries.slice(0, -1));

export function cutSelToggle(V: CutState, entry: Selection): void {
  const all = vtlSelAll(V);
  const others = all.filter((other) => !vtlSame(other, entry));
  cutSelectLast(V, others.length < all.length ? others : [...all, entry]);
}

export function vtlGroupMates(V: CutFiles, entry: Selection): Selection[] {
  const item = cutFind(V, entry);
  if (!item?.grp) return [];
  return everyItem(V).flatMap((other) =>
    other.item !== item && other.item.grp === item.grp ? other.sel : [],
  );
}

/** A pressed item keeps a selection that it is part of; otherwise it is selected with its group. */
export function cutSelPress(V: CutState, entry: Selection): void {
  const others = vtlIsSel(V, entry)
    ? vtlSelAll(V).filter((other) => !vtlSame(other, entry))
    : vtlGroupMates(V, entry);
  cutSelect(V, entry, ...others);
}

/** Reads the starts of many items from one layout. */
export function startsOf(V: CutFiles): (item: CutItem) => number {
  const starts = new Map(cutLayout(V).clips.map(({ c, start }) => [c, start]));
  return (item) => (isClip(item) ? (starts.get(item) ?? 0) : item.at);
}

/** Selects all that ends after T, on one lane or on all. */
export function cutSelForward(V: CutState, T: number, lane?: string | null): void {
  const startOf = startsOf(V);
  const later = ({ sel, item }: Listed) =>
    (!lane || sel.track === lane) && startOf(item) + cutItemLen(V, item) > T + 0.001;
  cutSelect(V, ...everyItem(V).flatMap((entry) => (later(entry) ? entry.sel : [])));
}

export function vtlUnderHead(V: CutState): Selection | null {
  const L = cutLayout(V);
  const under = L.clips[cutAt(L, V.prog.T)];
  return under ? { track: 'v', id: under.c.id } : null;
}
