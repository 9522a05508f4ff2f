// A press on a block: what each tool makes of it, and the drag that moves or trims the item.
import { vtlApply, vtlGroupShift, vtlPlace, vtlPressed } from '../../shared/montage/drag.ts';
import { cutItemSplit, cutSplit } from '../../shared/montage/edits.ts';
import { cutHold, LOCKED } from '../../shared/montage/history.ts';
import { cutFind, cutIsOver, cutLocked } from '../../shared/montage/lanes.ts';
import { cutItemLen, cutStart } from '../../shared/montage/layout.ts';
import { cutSnap } from '../../shared/montage/place.ts';
import {
  type CutItem,
  isCaption,
  isClip,
  isOver,
  type OverClip,
  type Selection,
} from '../../shared/montage/record.ts';
import { cutSelPress, cutSelToggle } from '../../shared/montage/selection.ts';
import type { DragMode } from '../../shared/montage/trim-tool.ts';
import { vtlSelForward } from './actions.ts';
import type { TimelineHost } from './host.ts';
import { vtlTipText } from './names.ts';
import { follow, pointerSecond, pointerTime, zoomOf } from './pointer.ts';
import { picked, repaint, say, selectionChanged, settle, viewOf } from './view.ts';

/**
 * Turns a press on a timeline block into a split, a change of selection or a drag, depending on
 * the film's tool and the keys held. A drag keeps one edit open from press to release: each move
 * past the dead zone applies the whole way since the press, and the end either lands or cancels
 * it. The view's `carried` and `clickedAt` tell the rest of the timeline what is on its way and
 * where a plain click fell.
 */
const DEAD_PX = { across: 3, down: 6 };

/** Carries an overlay clip onto the overlay lane under the pointer, unless that is locked. */
function vtlOverLane(host: TimelineHost, x: OverClip, { clientY }: PointerEvent): void {
  for (const lane of viewOf(host).parts?.rows.children ?? []) {
    const track = lane.getAttribute('data-lane') ?? '';
    const { top, bottom } = lane.getBoundingClientRect();
    // The bottom edge is excluded, so a pointer on the line between two adjoining lanes belongs to
    // the lower one only.
    if (clientY < top || clientY >= bottom || !cutIsOver(track) || cutLocked(host.film.cut, track)) continue;
    // A lane with 3 as the second character of its name gives `ln` 1.
    x.ln = Number(track[1]) - 2;
    host.film.sel = { track, id: x.id };
  }
}

function vtlDrag(
  host: TimelineHost,
  press: PointerEvent,
  sel: Selection,
  item: CutItem,
  mode: DragMode,
): void {
  const { film } = host;
  const view = viewOf(host);
  const time = pointerSecond(host, press);
  const trims = film.tool === 'trim';
  const edit = cutHold(film, () => ({
    start: cutStart(film, item),
    len: cutItemLen(film, item),
    orig: vtlPressed(film, item, trims, press.altKey),
  }));
  // A carried clip is previewed through `view.carried` and placed by `land`; other items already
  // change in the record while the pointer moves.
  const carries = isClip(item) && mode === 'move' && !('trims' in edit.goOn().orig);
  const group = film.multi ?? [];
  // Stays undefined until the dead zone is left, which is how `end` tells a click from a drag.
  let last: PointerEvent | undefined;

  function leftDeadZone(event: PointerEvent): boolean {
    const zoom = zoomOf(host);
    const [across, down] = [Math.abs(event.clientX - press.clientX), Math.abs(event.clientY - press.clientY)];
    // Screen pixels are divided by the zoom: at 2, a press must go 6 px across. The way down
    // counts only for overlay clips, which can change lanes.
    return across / zoom >= DEAD_PX.across || (isOver(item) && down / zoom >= DEAD_PX.down);
  }

  /** Shows the drag in the record. A clip that is carried moves only at the release. */
  function show(event: PointerEvent) {
    const from = edit.goOn();
    const dt = pointerSecond(host, event) - time;
    if (isOver(item) && mode === 'move') vtlOverLane(host, item, event);
    vtlApply(film, sel.track, item, from.orig, mode, dt);
    return { ...from, dt };
  }

  function move(event: PointerEvent): string | undefined {
    // Another edit may have removed it.
    if (!cutFind(film, sel)) return void view.cancelDrag?.();
    // Once the drag has begun, coming back near the press doesn't stop it.
    if (!last && !leftDeadZone(event)) return undefined;
    last = event;
    const { start, len, dt } = show(event);
    // The preview can't go before the film's start: a clip at 4 s dragged 6 s to the left gets -4,
    // not -6.
    if (carries) view.carried = { sel, dt: Math.max(dt, -start) };
    view.draw();
    if (mode !== 'move' && !isCaption(item)) host.vtlEdgeLook(sel, item, mode);
    return vtlTipText(
      film,
      item,
      mode,
      carries ? Math.max(0, cutSnap(film, start + dt, len, item)) : undefined,
    );
  }

  function land(event: PointerEvent): void {
    const { start, len, dt } = show(event);
    // For other items the group follows by the way the item really went, not by `dt`: from 4 s to
    // 6 s, the others shift by 2.
    if (isClip(item)) {
      if (carries && dt) vtlPlace(film, item, cutSnap(film, start + dt, len, item), start, group);
    } else if (mode === 'move' && item.at !== start) vtlGroupShift(film, group, item.at - start);
  }

  function end(cancelled: boolean): void {
    view.carried = null;
    host.progTwoUpOff();
    // The item may have been removed during the drag, and then nothing lands.
    const lands = !cancelled && !!cutFind(film, sel);
    if (lands && last) land(last);
    else if (lands) {
      // A press that never left the dead zone is a click: the playhead goes to the pressed second.
      host.progSeek(Math.max(0, time));
      view.clickedAt = film.prog.T;
    }
    const changed = edit.end(lands);
    // vtlOverLane may have pointed the selection at another lane, so an edit that came to nothing
    // gets the pressed one back.
    if (!changed) film.sel = sel;
    // `select` announces nothing, so without this a plain click would change the selection
    // unannounced.
    if (!settle(host, changed)) selectionChanged(host);
  }

  follow(host, press, { move, end });
}

/**
 * Leaves the announcement to its callers: blockClick makes it at once, a drag at its end.
 */
function select(host: TimelineHost, sel: Selection, item: CutItem): void {
  cutSelPress(host.film, sel);
  viewOf(host).pickedWith = host.film.range;
  if (isCaption(item)) host.film.tab = 'text';
  // Else what its Properties change would not be seen.
  host.videoLeaveSource();
}

/** A click that something above the block has caught. */
export function blockClick(host: TimelineHost, sel: Selection): void {
  const item = cutFind(host.film, sel);
  if (cutLocked(host.film.cut, sel.track)) say(host, LOCKED);
  else if (item) {
    select(host, sel, item);
    viewOf(host).clickedAt = host.film.prog.T;
    selectionChanged(host);
  }
}

/**
 * The lock is checked before the tools, so none of them acts on a locked lane. A blade on a
 * caption falls through to the selection branches.
 */
export function blockPress(host: TimelineHost, press: PointerEvent, sel: Selection, mode: DragMode): void {
  const { film } = host;
  if (cutLocked(film.cut, sel.track)) {
    say(host, LOCKED);
    return;
  }
  host.progPause();
  const time = pointerTime(host, press);
  const item = cutFind(film, sel);
  if (!item) return;
  if (film.tool === 'fwd' || film.tool === 'fwd1')
    vtlSelForward(host, time, film.tool === 'fwd1' ? sel.track : null);
  else if (film.tool === 'blade' && !isCaption(item)) {
    // The blade serves for one press, even if nothing could be split; the repaint then shows the
    // changed tool.
    film.tool = 'select';
    if (!settle(host, isClip(item) ? cutSplit(film, time) : cutItemSplit(film, sel, time))) repaint(host);
  } else if (press.ctrlKey || press.metaKey) {
    cutSelToggle(film, sel);
    picked(host);
  } else {
    // Must come before vtlDrag, which reads `film.multi` once, at its start, as the group that
    // moves along.
    select(host, sel, item);
    vtlDrag(host, press, sel, item, mode);
    viewOf(host).draw();
  }
}
