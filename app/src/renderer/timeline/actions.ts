// What buttons, menus, drops and keys do to the film.
import { cutTrimToHead } from '../../shared/montage/drag.ts';
import { cutItemSplit, cutMarkToggle, cutSplit } from '../../shared/montage/edits.ts';
import { cutRedo, cutUndo } from '../../shared/montage/history.ts';
import { cutStart } from '../../shared/montage/layout.ts';
import { type BinItem, cutPut } from '../../shared/montage/put.ts';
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
import { sundrel } from '../base/sundrel.ts';
import { flashStatus } from '../base/toast.ts';
import { projectBaseName } from '../state/projects.ts';
import type { TimelineHost, Tool } from './host.ts';
import { repaint, say, selectionChanged, settle, viewOf, vtlEdit } from './view.ts';
import { vtlShow } from './zoom.ts';

export function vtlTool(H: TimelineHost, tool: Tool): void {
  H.V.tool = tool;
  repaint(H);
}

export const vtlUndo = (H: TimelineHost, redo = false) => settle(H, (redo ? cutRedo : cutUndo)(H.V));
export const vtlTrimToHead = (H: TimelineHost, side: 'l' | 'r') => settle(H, cutTrimToHead(H.V, side));
export const vtlMarkToggle = (H: TimelineHost) => settle(H, cutMarkToggle(H.V, H.V.prog.T));
export const vtlRemoveSel = (H: TimelineHost, ripple = false) => settle(H, cutRemoveSel(H.V, ripple));
export const vtlLinkSel = (H: TimelineHost) => settle(H, cutLinkSel(H.V));
export const vtlOffSel = (H: TimelineHost) => settle(H, cutOffSel(H.V));
export const vtlPaste = (H: TimelineHost, T: number) => settle(H, cutPaste(H.V, viewOf(H).clipboard, T));

/** Splits a selected overlay clip or sound piece at the playhead, and otherwise V1. */
export function vtlSplitSel(H: TimelineHost): void {
  const { sel, prog } = H.V;
  const onV1 = !sel || sel.track === 'v' || sel.track === 't';
  settle(H, onV1 ? cutSplit(H.V, prog.T) : cutItemSplit(H.V, sel, prog.T));
}

export function vtlCopy(H: TimelineHost): void {
  const copied = cutCopySel(H.V);
  if (copied.length === 0) return;
  viewOf(H).clipboard = copied;
  say(H, 'mvideo.tl.copied', { n: copied.length });
}

export function vtlDuplicate(H: TimelineHost): void {
  if (settle(H, cutDuplicate(H.V))) say(H, 'mvideo.tl.copied', { n: vtlSelAll(H.V).length });
}

export function vtlGroup(H: TimelineHost, on: boolean): void {
  const n = cutGroupSel(H.V, on);
  if (settle(H, n)) say(H, on ? 'mvideo.grp.on' : 'mvideo.grp.off', { n });
}

export function vtlSelEverything(H: TimelineHost): void {
  cutSelect(H.V, ...vtlEverySel(H.V));
  selectionChanged(H);
}

export function vtlSelForward(H: TimelineHost, T: number, lane?: string | null): void {
  cutSelForward(H.V, T, lane);
  H.V.tool = 'select';
  selectionChanged(H);
}

/** Puts a file of the bin on a lane (`v-end` and `auto` too), at second T or behind the lane's last item. */
export function vtlPut(
  H: TimelineHost,
  src: BinItem,
  lane: string,
  T?: number | null,
  overwrite = false,
): boolean {
  const item = cutPut(H.V, src, lane, T, overwrite);
  if (item) H.V.source = false;
  settle(H, item);
  if (item) vtlShow(H, cutStart(H.V, item));
  return !!item;
}

/** Copies dropped files, or those that the person picks, into the studio's sounds and puts them on a lane. */
export async function vtlSoundImport(
  H: TimelineHost,
  files: File[] | null,
  lane: string,
  T?: number,
): Promise<void> {
  const answer = await sundrel().soundImport(H.V.studio, files ?? undefined);
  if (!H.live()) return;
  if (!answer.ok) return void (answer.error && flashStatus(answer.error, H.S.sheet));
  await H.videoReload();
  if (!H.live()) return;
  const sounds = answer.files.map((path) => ({ kind: 'audio', name: projectBaseName(path) }));
  vtlEdit(H, () => {
    H.V.source = false;
    return sounds.every((sound) => cutPut(H.V, sound, lane, T));
  });
}
