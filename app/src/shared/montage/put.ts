// Puts a file of the studio on a lane: one undo step, after which the new item is selected.
import { cutAddClip, cutAppend, cutLaneEnd } from './edits.ts';
import { cutStep } from './history.ts';
import { cutIsOver, cutTrackOf } from './lanes.ts';
import { newAudio, newOver } from './normalize.ts';
import { cutOverwrite, cutPlaceClip } from './place.ts';
import { type CutItem, type CutState, isClip } from './record.ts';
import { cutSelect } from './selection.ts';

/** A file as the bin hands it over; `kind` is `video`, `image` or `audio`. */
export interface BinItem {
  kind: string;
  name: string;
  voice?: boolean;
}

type Time = number | null | undefined;

function put(film: CutState, { kind, name, voice }: BinItem, lane: string, time: Time, overwrite: boolean) {
  const own = cutTrackOf(film.cut, lane);
  if (/^a[3-8]$/.test(lane)) {
    if (!own || kind === 'image') return undefined;
    const at = time ?? cutLaneEnd(film, own.items);
    return { track: lane, item: cutAppend(film, lane, newAudio({ name, at, src: kind })) };
  }
  if (cutIsOver(lane)) {
    if (kind === 'audio') return undefined;
    const x = newOver({ name, image: kind === 'image', at: time, ln: Number(lane[1]) - 2 });
    return { track: lane, item: cutAppend(film, lane, x) };
  }
  const spoken = lane === 'a1' || (lane === 'auto' && voice);
  const item = cutAddClip(film, { name }, kind === 'audio' && spoken ? 'voice' : kind);
  if (item && typeof time === 'number') {
    if (!isClip(item)) item.at = time;
    else if (lane === 'v') (overwrite ? cutOverwrite : cutPlaceClip)(film, item, time);
  }
  return { track: item && isClip(item) ? 'v' : spoken ? 'a1' : 'a2', item };
}

/** `lane` is a lane key, `v-end` or `auto`. Without a time the item goes behind the lane's last one. */
export function cutPut(
  film: CutState,
  src: BinItem,
  lane: string,
  time?: Time,
  overwrite = false,
): CutItem | undefined {
  let placed: { track: string; item: CutItem | undefined } | undefined;
  const done = cutStep(film, () => {
    placed = src.name ? put(film, src, lane, time, overwrite) : undefined;
    return !!placed?.item;
  });
  if (!done || !placed?.item) return undefined;
  const sel = { track: placed.track, id: placed.item.id };
  if (['v', 'a1', 'a2'].includes(sel.track)) film.sel = sel;
  else cutSelect(film, sel);
  return placed.item;
}
