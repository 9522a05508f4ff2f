// Zoom and scroll of the lanes, and the playhead, which moves without a repaint.
import { cutLayout, cutSpan } from '../../shared/montage/layout.ts';
import { progCode } from '../../shared/montage/timecode.ts';
import { clamp } from '../../shared/video/numbers.ts';
import { videoAiSync } from './agent.ts';
import { setVars } from './drawn.ts';
import type { TimelineHost } from './host.ts';
import { zoomOf } from './pointer.ts';
import { repaint, seek, VTL_PAD, VTL_ZOOM, viewOf } from './view.ts';

/** The scrolling area of the lanes, unless the timeline is folded or not painted. */
export const vtlScroller = (host: TimelineHost): HTMLElement | undefined =>
  host.film.tlOff ? undefined : viewOf(host).parts?.scroll;

/** Scrolls so that second `time` is in view. */
export function vtlShow(host: TimelineHost, time: number): void {
  const scroll = vtlScroller(host);
  if (!scroll) return;
  const x = VTL_PAD + time * host.film.pps;
  if (x < scroll.scrollLeft + 20 || x > scroll.scrollLeft + scroll.clientWidth - 40)
    viewOf(host).draw(x - 40);
}

/** Takes the playhead to that second, and the lanes with it. */
export function vtlGo(host: TimelineHost, time: number): void {
  seek(host, Math.max(0, time));
  vtlShow(host, host.film.prog.T);
}

/** What an empty timeline shows: the first clips come into view whole. */
const EMPTY_SEC = 30;

/** A film of some minutes fits only below the usual bound. Above it a whole number keeps the ticks sharp. */
function zoomTo(end: number, width: number): number {
  const pps = (width - 2 * VTL_PAD) / Math.max(5, end || EMPTY_SEC);
  return pps < VTL_ZOOM.min ? pps : Math.min(Math.floor(pps), VTL_ZOOM.max);
}

/** Shows the whole film. A song is mostly longer, and nobody hears its rest. */
export function fittingZoom({ film }: TimelineHost, width: number): number {
  const { total } = cutLayout(film);
  const music = film.cut.music.filter(({ at }) => at >= total);
  return zoomTo(cutSpan({ ...film, cut: { ...film.cut, music } }).end, width);
}

function smallestZoom(host: TimelineHost): number {
  const width = vtlScroller(host)?.clientWidth;
  return width ? Math.min(VTL_ZOOM.min, zoomTo(cutSpan(host.film).end, width)) : VTL_ZOOM.min;
}

export function vtlFit(host: TimelineHost): void {
  host.film.fitNext = true;
  repaint(host);
}

/** Multiplies the zoom; the time at `x` pixels of the visible lanes, else in their middle, stays put. */
export function vtlZoomBy(host: TimelineHost, k: number, x?: number): void {
  const { film } = host;
  const scroll = vtlScroller(host);
  const pps = clamp(film.pps * k, smallestZoom(host), VTL_ZOOM.max);
  if (!scroll || Math.abs(pps - film.pps) < 0.01) return;
  const anchor = x ?? scroll.clientWidth / 2;
  const time = (scroll.scrollLeft + anchor - VTL_PAD) / film.pps;
  film.pps = pps;
  viewOf(host).draw(time * pps + VTL_PAD - anchor);
  showZoom(host);
}

export function showZoom(
  host: TimelineHost,
  slider = viewOf(host).parts?.tools.querySelector('input'),
): void {
  if (!slider) return;
  const min = smallestZoom(host);
  Object.assign(slider, { min: String(min), value: String(host.film.pps) });
  setVars(slider, { part: (host.film.pps - min) / (VTL_ZOOM.max - min) });
}

/** A pinch on a trackpad arrives as a wheel turn with the control key too. */
export function vtlWheelZoom(host: TimelineHost, scroll: HTMLElement): void {
  const onWheel = (event: WheelEvent) => {
    if (!event.ctrlKey && !event.metaKey) return;
    event.preventDefault();
    vtlZoomBy(
      host,
      Math.exp(-0.01 * event.deltaY),
      (event.clientX - scroll.getBoundingClientRect().left) / zoomOf(host),
    );
  };
  scroll.addEventListener('wheel', onWheel, { passive: false });
}

export function placeHead({ film }: TimelineHost, playhead: HTMLElement, code: HTMLElement): void {
  setVars(playhead, { at: film.prog.T });
  const text = progCode(film.prog.T, film.cut.fps);
  if (code.textContent !== text) code.textContent = text;
}

/** Moves the playhead and the timecode, and while the film plays turns the page at the right edge. */
export function videoTimelineHead(host: TimelineHost): void {
  const { film } = host;
  const { parts, left, width, end } = viewOf(host);
  if (!parts) return;
  // An agent that is asked for something "here" reads the playhead in the snapshot. At every frame of a playing
  // film this would put off the writing of an edit.
  if (!film.prog.playing && !film.prog.shuttle) videoAiSync(host);
  placeHead(host, parts.playhead, parts.code);
  const x = VTL_PAD + film.prog.T * film.pps;
  const last = 2 * VTL_PAD + end * film.pps - width;
  if (film.prog.playing && x > left + width - 40 && left < last - 1)
    viewOf(host).draw(Math.min(x - 60, last));
}
