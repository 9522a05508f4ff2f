// What buttons, menus, drops and keys do to the film.
import { cutTrimToHead } from '../../shared/montage/drag.ts';
import { cutItemSplit, cutMarkToggle, cutSplit } from '../../shared/montage/edits.ts';
import { cutCloseGap, cutExtract, cutExtractRange } from '../../shared/montage/extract.ts';
import { cutRedo, cutUndo } from '../../shared/montage/history.ts';
import { cutFind } from '../../shared/montage/lanes.ts';
import { cutLayout, cutStart, isNear, NEAR } from '../../shared/montage/layout.ts';
import { type BinItem, cutPut } from '../../shared/montage/put.ts';
import { ordered } from '../../shared/montage/range.ts';
import { type Clip, type CutItem, isAudio, isClip } from '../../shared/montage/record.ts';
import { cutSelect, cutSelForward, vtlEverySel, vtlSelAll } from '../../shared/montage/selection.ts';
import {
  cutCopySel,
  cutDuplicate,
  cutGroupSel,
  cutLinkSel,
  cutOffSel,
  cutPaste,
  cutRemoveSel,
} from '../../shared/montage/selection-edits.ts';
import { importSounds } from '../media-kit/sound-import.ts';
import { warnNotTaken } from '../media-kit/warn.ts';
import { projectBaseName } from '../state/projects.ts';
import type { TimelineHost, Tool } from './host.ts';
import { decimals, vtlAudioName } from './names.ts';
import { picked, repaint, say, selectionChanged, settle, viewOf, vtlEdit } from './view.ts';
import { vtlShow } from './zoom.ts';

export function vtlTool(host: TimelineHost, tool: Tool): void {
  host.film.tool = tool;
  repaint(host);
}

export function vtlUndo(host: TimelineHost, redo = false): void {
  const { film } = host;
  const last = cutLayout(film).clips.find(({ start, len }) => isNear(start + len, film.prog.T));
  const done = (redo ? cutRedo : cutUndo)(film);
  // The playhead went behind the clip that was put there: the next one takes its place.
  if (last && !film.cut.clips.includes(last.c)) film.prog.T = last.start;
  const shown = film.items.find(({ path }) => path === film.cur);
  // A piece that was put in from a long video is marked anew there. A film as it was built before gives way.
  settle(host, done, shown?.meta?.kind !== 'montage');
}

export const vtlMarkToggle = (host: TimelineHost) => settle(host, cutMarkToggle(host.film, host.film.prog.T));
export const vtlRemoveSel = (host: TimelineHost, ripple = false) =>
  settle(host, cutRemoveSel(host.film, ripple));
export const vtlCloseGap = (host: TimelineHost, c: Clip) => settle(host, cutCloseGap(host.film, c));
export const vtlLinkSel = (host: TimelineHost) => settle(host, cutLinkSel(host.film));
export const vtlOffSel = (host: TimelineHost) => settle(host, cutOffSel(host.film));
export const vtlPaste = (host: TimelineHost, time: number) =>
  settle(host, cutPaste(host.film, viewOf(host).clipboard, time));

/** A clip of V1 that loses its start moves left, and the playhead goes with the frame on which it stands. */
export function vtlTrimToHead(host: TimelineHost, side: 'l' | 'r'): void {
  const { film } = host;
  if (!settle(host, cutTrimToHead(film, side)) || side === 'r') return;
  const item = cutFind(film, film.sel);
  if (item && isClip(item)) host.progSeek(cutStart(film, item));
}

/** Splits a selected overlay clip or sound piece at the playhead, and otherwise V1. */
export function vtlSplitSel(host: TimelineHost): void {
  const { sel, prog } = host.film;
  const onV1 = !sel || sel.track === 'v' || sel.track === 't';
  settle(host, onV1 ? cutSplit(host.film, prog.T) : cutItemSplit(host.film, sel, prog.T));
}

export function vtlCopy(host: TimelineHost): void {
  const copied = cutCopySel(host.film);
  if (copied.length === 0) return;
  viewOf(host).clipboard = copied;
  say(host, 'mvideo.tl.copied', { n: copied.length });
}

export function vtlDuplicate(host: TimelineHost): void {
  if (settle(host, cutDuplicate(host.film)))
    say(host, 'mvideo.tl.copied', { n: vtlSelAll(host.film).length });
}

export function vtlGroup(host: TimelineHost, on: boolean): void {
  const n = cutGroupSel(host.film, on);
  if (settle(host, n)) say(host, on ? 'mvideo.grp.on' : 'mvideo.grp.off', { n });
}

export function vtlSelEverything(host: TimelineHost): void {
  cutSelect(host.film, ...vtlEverySel(host.film));
  selectionChanged(host);
}

export function vtlSelForward(host: TimelineHost, time: number, lane?: string | null): void {
  cutSelForward(host.film, time, lane);
  host.film.tool = 'select';
  picked(host);
}

export function vtlRangeExtract(host: TimelineHost): void {
  const { film } = host;
  if (!film.range) return;
  const marked = ordered(film.range.a, film.range.b);
  const { a, b } = cutExtractRange(film, marked.a, marked.b);
  const done = cutExtract(film, marked.a, marked.b);
  if (done) {
    film.range = null;
    cutSelect(film);
    host.progSeek(a);
  }
  if (settle(host, done)) say(host, 'mvideo.range.cutDone', { n: decimals(b - a) });
}

/** Brings a new item into view. Without a `time` of its own a sound may have come to where nobody hears it. */
function showNew(host: TimelineHost, item: CutItem, time?: number | null): void {
  const { film } = host;
  const start = cutStart(film, item);
  const { total } = cutLayout(film);
  vtlShow(host, start);
  if (isAudio(item) && typeof time !== 'number' && total > 0 && start > total - NEAR)
    say(host, 'mvideo.tl.unheard', { name: vtlAudioName(host, item) });
}

/** Puts a file of the bin on a lane (`v-end` and `auto` too), at second `time` or behind the lane's last item. */
export function vtlPut(
  host: TimelineHost,
  src: BinItem,
  lane: string,
  time?: number | null,
  overwrite = false,
): boolean {
  const item = cutPut(host.film, src, lane, time, overwrite);
  if (item) host.film.source = false;
  settle(host, item);
  if (item) showNew(host, item, time);
  return !!item;
}

/** Puts files that have just come into the studio on a lane, as one step. */
export function vtlPutAll(host: TimelineHost, files: readonly BinItem[], lane: string, time?: number): void {
  const put = () => files.every((file) => cutPut(host.film, file, lane, time));
  const done = files.length > 0 && vtlEdit(host, put);
  const last = cutFind(host.film, host.film.sel);
  if (done && last) showNew(host, last, time);
}

/** Copies dropped files, or those that the person picks, into the studio's sounds and puts them on a lane. */
export async function vtlSoundImport(
  host: TimelineHost,
  files: File[] | null,
  lane: string,
  time?: number,
): Promise<void> {
  const answer = await importSounds(host.studio, files ?? undefined);
  warnNotTaken(host.studio, answer);
  if (!answer.ok || !host.live()) return;
  await host.videoReload();
  if (!host.live()) return;
  const sounds = answer.files.map((path) => ({ kind: 'audio', name: projectBaseName(path) }));
  vtlPutAll(host, sounds, lane, time);
}
