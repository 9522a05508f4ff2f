// V2 to V4 on the monitor, and the box by which the selected clip is moved and scaled.
import { kfHere, kfSet } from '../../../shared/montage/keyframes.ts';
import { cutHears, cutOverKey } from '../../../shared/montage/lanes.ts';
import { cutOverLen } from '../../../shared/montage/layout.ts';
import { overAt, pictureAt } from '../../../shared/montage/preview.ts';
import type { OverClip } from '../../../shared/montage/record.ts';
import { clamp } from '../../../shared/video/numbers.ts';
import { VIDEO_BLEND_CSS } from '../../../shared/video/video-grade.ts';
import { KF_PARAMS, kfValue } from '../../../shared/video/video-kf.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import type { VideoHost } from '../video-state.ts';
import type { ProgramEls } from './elements.ts';
import { frameDrag } from './frame-drag.ts';
import { type Layer, layerHide, layerLoad, pathOf, progMove } from './layer.ts';
import { progStill, progSync } from './players.ts';

/** The selected clip, when it is on the frame and may be taken there. */
function boxed({ film }: VideoHost): OverClip | undefined {
  const x = film.cut.over.find(({ id }) => id === film.sel?.id);
  // The object that overAt finds at the playhead must be this very clip, so one that is selected
  // but lies elsewhere in time gets no box.
  return x && !film.prog.playing && film.tool === 'select' && overAt(film, x.ln, film.prog.T) === x
    ? x
    : undefined;
}

/**
 * The clip's place and zoom are measured once at the press. Each later pointer position is
 * reckoned from there, so rounding doesn't add up over a long drag.
 */
function overBoxDrag(host: VideoHost, frame: HTMLElement, press: PointerEvent): void {
  const { film } = host;
  const x = boxed(host);
  if (!x || press.button !== 0) return;
  const here = kfHere(film, x) ?? 0;
  const { left, top, width, height } = frame.getBoundingClientRect();
  const z0 = kfValue(x, 'zoom', here) / 100;
  // A place of ±100 puts the clip against the frame's edge: it is a share of the free field.
  const field = (z: number, side: number) => ((1 - z) * side) / 200;
  // In a frame 800 wide at zoom 50, one unit of px is (1 - 0.5) * 800 / 200 = 2 pixels, so px 50
  // puts the centre 100 pixels right of the middle.
  const [cx, cy] = [kfValue(x, 'px', here) * field(z0, width), kfValue(x, 'py', here) * field(z0, height)];
  const fromMiddle = ({ clientX, clientY }: PointerEvent) =>
    Math.hypot(clientX - left - width / 2 - cx, clientY - top - height / 2 - cy);
  // Returns the value as stored, rounded and clamped, so that a corner drag reckons the place from
  // the zoom the clip really has.
  const write = (k: 'zoom' | 'px' | 'py', wish: number) => {
    const value = Math.round(clamp(wish, KF_PARAMS[k].min, KF_PARAMS[k].max));
    kfSet(film, x, k, value);
    return value;
  };
  const place = (z: number, dx: number, dy: number) => {
    // Near zoom 100 the free field shrinks to nothing and the division would blow up, so the place
    // stays as it was. Above 100 the field is negative, which turns the sign of px and py.
    if (Math.abs(1 - z) < 0.005) return;
    write('px', (cx + dx) / field(z, width));
    write('py', (cy + dy) / field(z, height));
  };
  const isCorner = (press.target as Element).matches('[data-corner]');
  frameDrag(host, press, cutOverKey(x), (pointer) => {
    // The zoom grows with the distance from the clip's centre: from zoom 50, a press at 100 pixels
    // and a pointer at 150 give 75. The place is then written anew, because the same pixels are
    // another share of the changed field.
    if (isCorner)
      place(write('zoom', (100 * z0 * fromMiddle(pointer)) / (fromMiddle(press) || 1)) / 100, 0, 0);
    else place(z0, pointer.clientX - press.clientX, pointer.clientY - press.clientY);
  });
}

/** It lies beside the layers: inside one it would be blended with the picture. */
function progOverBox(host: VideoHost, { frame, texts }: ProgramEls): void {
  const x = boxed(host);
  let box = frame.querySelector<HTMLElement>('.vid-over-box');
  if (!x) {
    box?.remove();
    return;
  }
  // The box and its listener stay from one draw to the next. The listener looks up the selected
  // clip at each press, so one box serves whichever clip is selected.
  if (!box) {
    const dots = ['nw', 'ne', 'sw', 'se'].map((corner) => {
      const dot = el('i', '');
      dot.dataset.corner = corner;
      return dot;
    });
    box = el('div', 'vid-over-box', ...dots);
    box.title = t('mvideo.v2.boxHint');
    box.addEventListener('pointerdown', (press) => overBoxDrag(host, frame, press));
    texts.before(box);
  }
  const rel = host.film.prog.T - x.at;
  // The same reckoning as for the picture in progMove, so the box lies exactly over it.
  box.style.transform = pictureAt(x, rel, cutOverLen(host.film, x)).transform;
  // Its line and dots keep their size on the screen.
  box.style.setProperty('--zoom', String(kfValue(x, 'zoom', rel) / 100));
}

function progOverLane(host: VideoHost, layer: Layer, lane: number, jump: boolean): void {
  const { film } = host;
  const x = overAt(film, lane, film.prog.T);
  if (!x || !pathOf(host, x)) {
    layerHide(layer);
    return;
  }
  const rel = film.prog.T - x.at;
  // Must be read before the id is overwritten: a layer that changes clips has its player
  // positioned as after a jump.
  const isNew = layer.id !== x.id;
  layer.id = x.id;
  const isPlayer = layerLoad(host, layer, x);
  progMove(host, layer, x, rel, cutOverLen(film, x), cutHears(film.cut, cutOverKey(x)) ? 1 : 0);
  layer.box.style.mixBlendMode = VIDEO_BLEND_CSS[x.fx.blend];
  layer.box.toggleAttribute('hidden', false);
  // A clip at second 10 of the film with `from` 4 shows second 6 of its file when the playhead is
  // at 12.
  if (isPlayer && film.prog.playing) progSync(layer.video, x.from + rel, jump || isNew);
  else if (isPlayer) progStill(layer.video, x.from + rel);
}

export function progOver(host: VideoHost, els: ProgramEls, jump: boolean): void {
  // A layer's index in `overs` is the lane number that overAt looks for.
  for (const [lane, layer] of els.overs.entries()) progOverLane(host, layer, lane, jump);
  progOverBox(host, els);
}
