// All presses and drops on the lanes come here, and go on by what lies under the pointer.
import { LOCKED } from '../../shared/montage/history.ts';
import { cutFind, cutIsAudio, cutLocked } from '../../shared/montage/lanes.ts';
import { cutLen } from '../../shared/montage/layout.ts';
import { newClip } from '../../shared/montage/normalize.ts';
import { cutSnap } from '../../shared/montage/place.ts';
import type { BinItem } from '../../shared/montage/put.ts';
import { isAudio, type Selection } from '../../shared/montage/record.ts';
import { cutSelect, vtlIsSel } from '../../shared/montage/selection.ts';
import { progCode } from '../../shared/montage/timecode.ts';
import { parseRecord, textOf } from '../../shared/values.ts';
import { vtlPut, vtlSelForward, vtlSoundImport } from './actions.ts';
import { blockClick, blockPress } from './block-drag.ts';
import { vtlTextEdit, vtlTextNew } from './caption-field.ts';
import { fadeDrag } from './fades.ts';
import type { TimelineHost } from './host.ts';
import { vtlCtxMenu, vtlReplace } from './menus.ts';
import { follow, pointerTime } from './pointer.ts';
import { vtlRangeDrag, vtlRangeGrip } from './range-marks.ts';
import { repaint, say, VTL_DRAG_TYPE, viewOf } from './view.ts';

const CLICK_PX = 3;

const onPlayhead = ({ target }: Event) => (target as Element).matches('.tl-playhead');

/** Looks through the playhead, which every click brings under the pointer. */
function under(event: MouseEvent, selector: string): HTMLElement | null {
  const target = event.target as Element;
  // A click that began beside the playhead and ended on it has all the lanes as its target.
  const hits = target.matches('.tl-playhead, .tl-lanes')
    ? target.ownerDocument.elementsFromPoint(event.clientX, event.clientY)
    : [target];
  return hits.find((hit) => !hit.matches('.tl-playhead'))?.closest<HTMLElement>(selector) ?? null;
}

function selectionOf(tag: string | undefined): Selection | undefined {
  const colon = tag?.indexOf(':') ?? -1;
  return tag && colon > 0 ? { track: tag.slice(0, colon), id: tag.slice(colon + 1) } : undefined;
}

const blockUnder = (event: MouseEvent) => selectionOf(under(event, '[data-sel]')?.dataset.sel);

/**
 * The playhead follows the pointer, with its frame and a short piece of its sound. Without a move the press was a
 * click on what lies below: the playhead lies over the place of every earlier click.
 */
function scrub(host: TimelineHost, press: PointerEvent, withTip: boolean, click?: (() => void) | null): void {
  let isClick = true;
  host.progPause();
  if (!withTip) host.progScrub(pointerTime(host, press));
  follow(host, press, {
    move(event) {
      isClick &&= Math.abs(event.clientX - press.clientX) < CLICK_PX;
      const time = pointerTime(host, event);
      host.progScrub(time);
      return withTip ? progCode(time, host.film.cut.fps) : undefined;
    },
    // The panels show the clip, and the values of its keys, at the new place.
    end(cancelled) {
      if (click && isClick && !cancelled) click();
      else host.videoPaintPanel();
    },
  });
}

function emptyPress(host: TimelineHost, press: PointerEvent): void {
  const { film } = host;
  if (film.tool === 'fwd' || film.tool === 'fwd1') {
    vtlSelForward(host, pointerTime(host, press));
    return;
  }
  if (film.sel || film.multi?.length) {
    cutSelect(film);
    repaint(host);
  }
  scrub(host, press, false);
}

/** Under the trim tool each half of a joint is the edge of the clip on its side. */
function jointPress(host: TimelineHost, press: PointerEvent, joint: HTMLElement): void {
  const { clips } = host.film.cut;
  const { left, width } = joint.getBoundingClientRect();
  const onLeft = press.clientX < left + width / 2;
  const c = clips[clips.findIndex(({ id }) => id === selectionOf(joint.dataset.act)?.id) + (onLeft ? 0 : 1)];
  if (c) blockPress(host, press, { track: 'v', id: c.id }, onLeft ? 'right' : 'left');
}

/** The volume line lies across the middle of its block: a drag to the side is meant for the block. */
function volumePress(host: TimelineHost, press: PointerEvent, sel: Selection, takeLine: () => void): void {
  follow(host, press, {
    move({ clientX, clientY }) {
      const [across, down] = [Math.abs(clientX - press.clientX), Math.abs(clientY - press.clientY)];
      if (Math.max(across, down) < CLICK_PX) return;
      if (across > down) blockPress(host, press, sel, 'move');
      else takeLine();
    },
  });
}

function onPress(host: TimelineHost, press: PointerEvent): void {
  const { film } = host;
  const joint = under(press, '.tl-joint');
  const gap = under(press, '.tl-gap');
  const handle = under(press, '.tl-handle');
  const sel = blockUnder(press);
  const part = under(press, '[data-part]')?.dataset.part;
  const item = cutFind(film, sel);
  // A click brings the playhead to the block that it selects. While it stands there, the block is what is dragged.
  const isWhereClicked = sel && vtlIsSel(film, sel) && viewOf(host).clickedAt === film.prog.T;
  const takesPlayhead = onPlayhead(press) && !isWhereClicked;
  const onControl = !onPlayhead(press) && under(press, 'button, textarea, .tl-ghost');
  if (press.button !== 0 || (onControl && !(joint && film.tool === 'trim'))) return;
  if (joint && onPlayhead(press)) joint.click();
  else if (under(press, '.tl-range-grip')) vtlRangeGrip(host, press, part);
  else if (film.tool === 'range' || press.shiftKey) vtlRangeDrag(host, press);
  else if (takesPlayhead && !press.ctrlKey && !press.metaKey)
    scrub(host, press, true, sel ? () => blockClick(host, sel) : gap && (() => gap.click()));
  else if (joint) jointPress(host, press, joint);
  else if (handle && sel && item && isAudio(item)) {
    const take = () => fadeDrag(host, press, item, handle);
    if (part === 'vol') volumePress(host, press, sel, take);
    else take();
  } else if (sel) blockPress(host, press, sel, part === 'left' || part === 'right' ? part : 'move');
  else emptyPress(host, press);
}

/** The magnet takes a new clip as it takes one that is moved. */
function snapped({ film }: TimelineHost, { kind, name }: BinItem, time: number): number {
  return cutSnap(film, time, cutLen(film, newClip({ name, image: kind === 'image' })));
}

function onDrop(host: TimelineHost, event: DragEvent, data: DataTransfer, lane: string): void {
  if (cutLocked(host.film.cut, lane)) {
    say(host, LOCKED);
    return;
  }
  const time = pointerTime(host, event);
  if (!data.types.includes(VTL_DRAG_TYPE)) {
    if (cutIsAudio(lane)) void vtlSoundImport(host, [...data.files], lane, time);
    else void host.videoImport([...data.files], true);
    return;
  }
  const { kind, name, voice } = parseRecord(data.getData(VTL_DRAG_TYPE)) ?? {};
  if (kind !== 'video' && kind !== 'image' && kind !== 'audio') return;
  const src = { kind, name: textOf(name), voice: voice === true };
  const block = blockUnder(event);
  if (event.altKey && block?.track === 'v' && kind !== 'audio' && src.name) vtlReplace(host, block, src);
  else if (event.ctrlKey || event.metaKey) vtlPut(host, src, lane, time, true);
  else vtlPut(host, src, lane, lane === 'v' && kind !== 'audio' ? snapped(host, src, time) : time);
}

function takeDrops(host: TimelineHost, lanes: HTMLElement): void {
  for (const type of ['dragenter', 'dragover', 'dragleave', 'drop'] as const)
    lanes.addEventListener(type, (event) => {
      const data = event.dataTransfer;
      if (!data?.types.some((offered) => offered === VTL_DRAG_TYPE || offered === 'Files')) return;
      // By height, since the playhead or a red line may lie between the pointer and the lane.
      const all = [...lanes.querySelectorAll<HTMLElement>('.tl-lane')];
      const lane = all.find((row) => event.clientY < row.getBoundingClientRect().bottom);
      // The window would take dropped files for attachments of the chat.
      event.preventDefault();
      event.stopPropagation();
      data.dropEffect = 'copy';
      for (const row of all)
        row.classList.toggle('is-drop', row === lane && type !== 'dragleave' && type !== 'drop');
      if (type === 'drop' && lane?.dataset.lane) onDrop(host, event, data, lane.dataset.lane);
    });
}

export function listenToLanes(host: TimelineHost, lanes: HTMLElement): void {
  lanes.addEventListener('pointerdown', (press) => onPress(host, press));
  lanes.addEventListener('contextmenu', (event) => {
    const sel = blockUnder(event);
    if (sel) vtlCtxMenu(host, event, sel);
  });
  lanes.addEventListener('dblclick', (event) => {
    const sel = blockUnder(event);
    if (!under(event, '[data-lane="t"]') || host.film.tool === 'range' || lanes.querySelector('textarea'))
      return;
    if (sel) vtlTextEdit(host, sel.id);
    else vtlTextNew(host, pointerTime(host, event));
  });
  takeDrops(host, lanes);
}
