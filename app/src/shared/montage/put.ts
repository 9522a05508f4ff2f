// Puts a file of the studio on a lane: one undo step, after which the new item is selected.
import { cutAddClip, cutAppend, cutFreeAt } from './edits.ts';
import { cutStep } from './history.ts';
import { cutIsOver, cutLaneItems, cutTrackOf } from './lanes.ts';
import { newAudio, newOver } from './normalize.ts';
import { cutOverwrite, cutPlaceClip } from './place.ts';
import { type CutItem, type CutState, isAudio, isClip } from './record.ts';
import { cutSelect } from './selection.ts';
import { cutUnlink } from './tracks.ts';

/** A file as the bin hands it over; `kind` is `video`, `image` or `audio`. */
export interface BinItem {
  kind: string;
  name: string;
  /** Somebody speaks in it: a voice-over, or a recording of the person. */
  voice?: boolean;
  /** The second of a sound at which it begins. */
  from?: number;
}

type Time = number | null | undefined;

function put(film: CutState, { kind, name, voice }: BinItem, lane: string, time: Time, overwrite: boolean) {
  const own = cutTrackOf(film.cut, lane);
  if (/^a[3-8]$/.test(lane)) {
    if (!own || kind === 'image') return undefined;
    const x = newAudio({ name, src: kind });
    x.at = time ?? cutFreeAt(film, x, own.items);
    return { track: lane, item: cutAppend(film, lane, x) };
  }
  if (cutIsOver(lane)) {
    if (kind === 'audio') return undefined;
    const x = newOver({ name, image: kind === 'image', ln: Number(lane[1]) - 2 });
    x.at = time ?? cutFreeAt(film, x, cutLaneItems(film, lane));
    return { track: lane, item: cutAppend(film, lane, x) };
  }
  const spoken = lane === 'a1' || (lane === 'auto' && voice);
  const item = cutAddClip(film, { name }, kind === 'audio' && spoken ? 'voice' : kind);
  if (item && typeof time === 'number') {
    if (!isClip(item)) item.at = time;
    else if (lane === 'v') (overwrite ? cutOverwrite : cutPlaceClip)(film, item, time);
  }
  // Who records themselves wants to be heard, also where the clips' own sound is muted.
  if (item && isClip(item) && voice && film.cut.mute.v) cutUnlink(film, item);
  return { track: item && isClip(item) ? 'v' : spoken ? 'a1' : 'a2', item };
}

/** `lane` is a lane key, `v-end` or `auto`. Without a time the item goes behind the last one of V1 or A2, and elsewhere to the playhead, or behind what lies there. */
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
    if (src.from && placed?.item && isAudio(placed.item)) placed.item.from = src.from;
    return !!placed?.item;
  });
  if (!done || !placed?.item) return undefined;
  const sel = { track: placed.track, id: placed.item.id };
  if (['v', 'a1', 'a2'].includes(sel.track)) film.sel = sel;
  else cutSelect(film, sel);
  return placed.item;
}
