// The three sizes that the person can drag: the left column, the right column and the timeline.
import { cutFrame } from '../../shared/montage/layout.ts';
import { clamp } from '../../shared/video/numbers.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { readStoredRecord, writeStored } from '../base/stored.ts';
import type { MediaParts } from '../media/media-state.ts';
import { follow, vtlNeed, zoomOf } from '../timeline/index.ts';
import { type VideoHost, type VideoState, videoParts } from './video-state.ts';

const VIDEO_SPLIT_KEY = 'vnt.videoSplit';
/**
 * Sizes in pixels. `dir` is the sign that turns pointer movement into growth: the left column
 * grows as the pointer goes right, the right column as it goes left, the timeline as it goes up.
 */
const VIDEO_SPLIT = {
  lib: { def: 360, min: 280, max: 480, axis: 'clientX', dir: 1 },
  side: { def: 300, min: 240, max: 480, axis: 'clientX', dir: -1 },
  tl: { def: 292, min: 160, max: 440, axis: 'clientY', dir: -1 },
} as const;
/** An upright film needs the height for its frame, and keeps a timeline height of its own. */
const VIDEO_TL_TALL = 190;

type Size = keyof typeof VIDEO_SPLIT;

/**
 * The name under which a size is stored. A frame of 1080 by 1920 gives `tlV` for the timeline; a
 * square one stays with `tl`, as do films without a shape.
 */
function keyOf(film: VideoState, k: Size): string {
  const [w, h] = cutFrame(film.cut);
  // An empty film has no shape yet, and its timeline must show the lane that takes the first clip.
  const hasShape = film.cut.ratioSet || film.cut.clips.length > 0;
  return k === 'tl' && hasShape && h > w ? 'tlV' : k;
}

/**
 * A stored size is clamped on reading too, so 600 for the left column comes out as 480. Anything
 * but a number falls back to the default.
 */
function sizeOf(film: VideoState, k: Size): number {
  const { def, min, max } = VIDEO_SPLIT[k];
  const key = keyOf(film, k);
  const stored = readStoredRecord(VIDEO_SPLIT_KEY)[key];
  if (typeof stored === 'number') return clamp(stored, min, max);
  return key === 'tlV' ? VIDEO_TL_TALL : def;
}

/**
 * Keeps the timeline from standing higher than its lanes. With a need of 120, the default 292 is
 * shown as 120, even below `min`; until a need has been measured, the size passes unchanged.
 */
const withinNeed = (film: VideoState, k: Size, px: number) =>
  k === 'tl' ? Math.min(px, film.tlNeed ?? px) : px;

/** Also folds the panes that are switched off. */
export function videoSplitApply(host: VideoHost): void {
  const { film } = host;
  const parts = videoParts(host);
  if (!parts) return;
  const folded = { lib: film.libOff, side: film.sideOff || film.side === 'ai', tl: film.tlOff };
  for (const k of ['lib', 'side', 'tl'] as const) {
    parts[k].style.setProperty('--size', folded[k] ? 'auto' : `${withinNeed(film, k, sizeOf(film, k))}px`);
    // An inert handle takes no pointer, so a folded pane can't be dragged.
    parts.body.querySelector(`[data-split="${k}"]`)?.toggleAttribute('inert', folded[k]);
  }
}

export function videoTlFit(host: VideoHost): void {
  // A need of zero is no measurement, and the last one stays in force.
  const need = vtlNeed(host);
  if (need) host.film.tlNeed = need;
  videoSplitApply(host);
}

/**
 * Runs at each move of a drag. The record is read again and only one key replaced, so the other
 * sizes survive.
 */
function save(host: VideoHost, k: Size, px: number): void {
  const { min, max } = VIDEO_SPLIT[k];
  const size = clamp(withinNeed(host.film, k, Math.round(px)), min, max);
  writeStored(
    VIDEO_SPLIT_KEY,
    JSON.stringify({ ...readStoredRecord(VIDEO_SPLIT_KEY), [keyOf(host.film, k)]: size }),
  );
  videoSplitApply(host);
}

function videoSplitHandle(host: VideoHost, k: Size): HTMLElement {
  const { def, min, axis, dir } = VIDEO_SPLIT[k];
  const handle = el('div', k === 'tl' ? 'divider across' : 'divider');
  Object.assign(handle, { role: 'separator', title: t('mvideo.split.hint') });
  handle.ariaOrientation = k === 'tl' ? 'horizontal' : 'vertical';
  handle.dataset.split = k;
  handle.addEventListener('pointerdown', (press) => {
    if (press.button !== 0) return;
    press.preventDefault();
    // The capture keeps the handle's cursor wherever the pointer goes.
    handle.setPointerCapture(press.pointerId);
    handle.classList.add('drag');
    // Starts from the height that is shown, not the stored one. With 400 stored and a need of 250,
    // the edge would otherwise ignore the first 150 pixels of a downward drag.
    const start = withinNeed(host.film, k, sizeOf(host.film, k));
    follow(host, press, {
      // Measured from the press each time, so rounding doesn't add up. At a zoom of 2, pulling the
      // timeline up by 50 turns 292 into 317, before the limits.
      move: (event) => save(host, k, start + ((event[axis] - press[axis]) * dir) / zoomOf(host)),
      end: () => handle.classList.remove('drag'),
    });
  });
  // On the timeline a double click switches between the lowest height and the default; the columns
  // just return to their default.
  handle.addEventListener('dblclick', () =>
    save(host, k, k === 'tl' && sizeOf(host.film, k) > min ? min : def),
  );
  return handle;
}

/**
 * The panes must already stand in the page, as `after` and `before` do nothing without a parent.
 * The sizes come last, because folding looks the handles up by `data-split`.
 */
export function videoArrange(host: VideoHost, { lib, side, tl }: MediaParts): void {
  lib.after(videoSplitHandle(host, 'lib'));
  side.before(videoSplitHandle(host, 'side'));
  tl.before(videoSplitHandle(host, 'tl'));
  videoSplitApply(host);
}
