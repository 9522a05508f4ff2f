// Takes the colour of a chroma key from the Program's frame.
import { cutFind } from '../../../shared/montage/lanes.ts';
import type { Selection } from '../../../shared/montage/record.ts';
import { el } from '../../base/el.ts';
import { progEls } from '../monitor/elements.ts';
import type { Layer } from '../monitor/layer.ts';
import type { VideoHost } from '../video-state.ts';
import { changeOf } from './rows.ts';

declare module '../video-state.ts' {
  interface VideoState {
    /** The clip whose key takes the colour under the next press on the frame. */
    pickKey?: Selection | null;
  }
}

/**
 * Frames that already have the listener, so that repeated calls of progPickMode add it once.
 */
const wired = new WeakSet<HTMLElement>();

/** The file's own colour, before the clip's grade and key; nothing beside the picture. */
function progPickColor({ image, img, video }: Layer, { clientX, clientY }: PointerEvent): string | undefined {
  const source = image ? img : video;
  const [w, h] = image ? [img.naturalWidth, img.naturalHeight] : [video.videoWidth, video.videoHeight];
  const box = source.getBoundingClientRect();
  // The picture is fitted whole and centred in its box. A 1600 by 800 video in an 800 by 600 box
  // gives k = 0.5 and bars of 100 above and below, so a press 20 from the left and 150 from the
  // top is pixel 40, 100.
  const k = Math.min(box.width / w, box.height / h);
  const x = Math.floor((clientX - box.left - (box.width - w * k) / 2) / k);
  const y = Math.floor((clientY - box.top - (box.height - h * k) / 2) / k);
  // Written as a negation so that NaN, which a source without a size yet produces, is turned away
  // too.
  if (!(x >= 0 && x < w && y >= 0 && y < h)) return undefined;
  try {
    const pen = Object.assign(el('canvas', ''), { width: 1, height: 1 }).getContext('2d');
    pen?.drawImage(source, x, y, 1, 1, 0, 0, 1, 1);
    const pixel = pen?.getImageData(0, 0, 1, 1).data.slice(0, 3);
    return pixel && `#${[...pixel].map((part) => part.toString(16).padStart(2, '0')).join('')}`;
  } catch {
    // Reading pixels throws when the canvas may not be read, as with a picture from another
    // origin.
    return undefined;
  }
}

function pick(host: VideoHost, event: PointerEvent): void {
  const sel = host.film.pickKey;
  const els = progEls(host);
  if (!sel || !els) return;
  event.preventDefault();
  event.stopImmediatePropagation();
  // Overlay tracks count from v2, so v2 is overs[0] and v4 is overs[2].
  const layer = sel.track === 'v' ? els.main : els.overs[Number(sel.track[1]) - 2];
  const color = layer && progPickColor(layer, event);
  const clip = cutFind(host.film, sel);
  // One press ends the picking, even beside the picture. It must be cleared before progPickMode,
  // which reads it to set the class.
  host.film.pickKey = null;
  progPickMode(host);
  const key = clip && 'fx' in clip ? clip.fx.key : null;
  if (color && key) changeOf(host)(() => Object.assign(key, { color }));
  host.videoPaintSide();
}

export function progPickMode(host: VideoHost): void {
  const frame = progEls(host)?.frame;
  if (!frame) return;
  frame.classList.toggle('is-picking', !!host.film.pickKey);
  if (!wired.has(frame)) frame.addEventListener('pointerdown', (event) => pick(host, event), true);
  wired.add(frame);
}
