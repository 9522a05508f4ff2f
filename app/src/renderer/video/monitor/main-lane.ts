// V1 on the monitor. While one layer shows a clip the other gets the next one ready, and at the joint they
// change places: no frame of the old clip flashes, and no black one.
import { cutHears } from '../../../shared/montage/lanes.ts';
import {
  cutAt,
  cutFrame,
  cutSrcAt,
  cutTo,
  type LaidClip,
  type Layout,
} from '../../../shared/montage/layout.ts';
import {
  pictureAt,
  progRate,
  progStillAt,
  TRANS_NONE,
  type TransLook,
  transAt,
  transCss,
} from '../../../shared/montage/preview.ts';
import type { Clip } from '../../../shared/montage/record.ts';
import { pipBox } from '../../../shared/video/video-time.ts';
import { pictureSizeOf } from '../grade-shader.ts';
import type { VideoHost, VideoState } from '../video-state.ts';
import type { ProgramEls } from './elements.ts';
import { isSettled, type Layer, layerHide, layerLoad, pathOf, progMove } from './layer.ts';
import { progStill, progSync } from './players.ts';

/** The last picture stays this long at most while the next file loads. */
const LOAD_WAIT_MS = 1500;
const PREPARE_SEC = 1.5;
/** The corner picture stands still this much before its file's end. */
const PIP_END = 0.05;

/** The frame at a clip's `to` is the first that it no longer has. */
const frameSecond = (film: VideoState, c: Clip, rel: number) =>
  Math.min(cutSrcAt(film, c, rel), cutTo(film, c) - 0.005);

/** Sets a layer for a clip at `time`. Before the clip's start it waits on its first frame. */
function drive(
  host: VideoHost,
  layer: Layer,
  { c, start, len }: LaidClip,
  share: number,
  jump: boolean,
): void {
  const { film } = host;
  const rel = Math.max(0, film.prog.T - start);
  const isNew = layer.id !== c.id;
  layer.id = c.id;
  const isPlayer = layerLoad(host, layer, c);
  progMove(host, layer, c, rel, len, cutHears(film.cut, 'v') ? share : 0);
  if (!isPlayer) return;
  if (film.prog.playing && film.prog.T >= start && !progStillAt(film, c, rel)) {
    layer.video.playbackRate = progRate(film, c, rel);
    progSync(layer.video, cutSrcAt(film, c, rel), jump || isNew);
  } else progStill(layer.video, frameSecond(film, c, rel), film.prog.playing);
}

function transPaint({ box }: Layer, { opacity, clipPath, transform, mask }: TransLook, zIndex: number): void {
  Object.assign(box.style, { opacity, clipPath, transform, mask, zIndex });
  box.toggleAttribute('hidden', false);
}

/** Brings the clip into the main layer. False while that still shows the picture before it. */
function takeOver(host: VideoHost, els: ProgramEls, laid: LaidClip): boolean {
  const { main, tr } = els;
  const path = pathOf(host, laid.c);
  const holds = (layer: Layer) => layer.id === laid.c.id && layer.path === path;
  if (holds(main) || (main.path === path && !holds(tr))) return true;
  // Asked before the layer is moved on, or a hand that keeps moving would never find it at rest.
  const isReady = holds(tr) && isSettled(tr);
  els.waitingSince ??= performance.now();
  if (isReady || main.box.hidden || performance.now() - els.waitingSince > LOAD_WAIT_MS) {
    Object.assign(els, { main: tr, tr: main });
    return true;
  }
  main.video.pause();
  drive(host, tr, laid, 1, false);
  return false;
}

/** The next clip, when it is near and the main player can't simply run on into it. */
function upcoming({ film }: VideoHost, layout: Layout, under: LaidClip | undefined): LaidClip | undefined {
  const next = layout.clips.find(({ start, c }) => start > film.prog.T && !c.off);
  if (!film.prog.playing || !next || next.start - film.prog.T > PREPARE_SEC) return undefined;
  const runsOn =
    under?.c.name === next.c.name &&
    !(next.cut || next.c.gap) &&
    Math.abs(cutSrcAt(film, under.c, under.len) - cutSrcAt(film, next.c, 0)) < 0.02;
  return runsOn ? undefined : next;
}

/** The corner picture runs from its own start at normal speed, and stays on its last frame. */
function progPip(host: VideoHost, layer: Layer, laid: LaidClip | undefined): void {
  const { film } = host;
  const { box, video, img } = layer;
  const pip = laid?.c.fx.pip;
  if (!laid || !pip || !pathOf(host, pip)) {
    layerHide(layer);
    return;
  }
  const rel = film.prog.T - laid.start;
  const isPlayer = layerLoad(host, layer, pip);
  const [w, h] = cutFrame(film.cut);
  const [width, height] = pictureSizeOf(pip.image ? img : video);
  const place = pipBox(pip, w, h, width / height);
  box.style.inset = `${(100 * place.y) / h}% auto auto ${(100 * place.x) / w}%`;
  Object.assign(box.style, {
    width: `${(100 * place.w) / w}%`,
    height: `${(100 * place.h) / h}%`,
    filter:
      laid.c.fx.fadeIn || laid.c.fx.fadeOut ? `brightness(${pictureAt(laid.c, rel, laid.len).fade})` : '',
  });
  box.toggleAttribute('hidden', false);
  const end = Math.max(0, video.duration - PIP_END);
  if (isPlayer && film.prog.playing && rel < end) progSync(video, rel, layer.id !== laid.c.id);
  else if (isPlayer && !Number.isNaN(end)) progStill(video, Math.min(rel, end));
  layer.id = laid.c.id;
}

export function progMainLane(host: VideoHost, els: ProgramEls, layout: Layout, jump: boolean): void {
  const { T: time } = host.film.prog;
  const found = layout.clips[cutAt(layout, time)];
  const under = found && !found.c.off && pathOf(host, found.c) ? found : undefined;
  const passing = transAt(layout, time);
  const shown = passing && !passing.inc.c.off && pathOf(host, passing.inc.c) ? passing : undefined;
  const look = shown ? transCss(shown.type, shown.p) : TRANS_NONE;
  Object.assign(els.veil.style, { opacity: look.veil, background: look.white ? '#ffffff' : '#000000' });
  progPip(host, els.pip, under);
  if (under && !takeOver(host, els, under)) return;
  els.waitingSince = null;

  const { main, tr } = els;
  if (under) {
    drive(host, main, under, 1 - (shown?.p ?? 0), jump);
    transPaint(main, TRANS_NONE, 0);
  } else layerHide(main);
  const next = shown?.inc ?? upcoming(host, layout, under);
  if (next) drive(host, tr, next, shown?.p ?? 0, jump);
  if (shown) transPaint(tr, look, 1);
  else layerHide(tr);
}

/** While an edge of a V1 clip is dragged: the last frame before that joint, and the first one after it. */
export function progTwoUp(host: VideoHost, { two }: ProgramEls, layout: Layout): void {
  const { film } = host;
  const index = film.twoUp ? layout.clips.findIndex(({ c }) => c.id === film.twoUp?.id) : -1;
  two.box.toggleAttribute('hidden', index < 0);
  if (index < 0) return;
  const before = film.twoUp?.mode === 'left' ? index - 1 : index;
  const progTwoPane = (half: Layer, laid: LaidClip | undefined, rel: number) => {
    half.box.toggleAttribute('hidden', !laid);
    if (laid && layerLoad(host, half, laid.c))
      progStill(half.video, frameSecond(film, laid.c, Math.max(0, rel)));
  };
  progTwoPane(two.out, layout.clips[before], (layout.clips[before]?.len ?? 0) - 1 / film.cut.fps);
  progTwoPane(two.in, layout.clips[before + 1], 0);
}
