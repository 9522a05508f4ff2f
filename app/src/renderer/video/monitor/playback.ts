// The monitor mixes and renders nothing itself. A clock says which second it is, and every player follows.
import { cutLayout, cutSpan, type Layout } from '../../../shared/montage/layout.ts';
import { progAudioList } from '../../../shared/montage/tracks.ts';
import { clamp } from '../../../shared/video/numbers.ts';
import { videoPaintTimeline, videoTimelineHead, vtlPaintTools, vtlScroller } from '../../timeline/index.ts';
import { VID_METER, vidMeterHook } from '../video-meter.ts';
import type { VideoHost } from '../video-state.ts';
import { paintBar } from './bar.ts';
import { progTexts } from './captions.ts';
import { layersOf, type Playback, progEls } from './elements.ts';
import { startLoop, stopLoop } from './frame-loop.ts';
import { hasFailed } from './layer.ts';
import { progMainLane, progTwoUp } from './main-lane.ts';
import { progOver } from './overlays.ts';
import { scrubStopAll } from './scrub-engine.ts';
import { progAudio, progAudioPause } from './sound.ts';

/** Play from this near the end starts from the beginning. */
const RESTART_SEC = 0.05;

const REST_MS = 300;

const restTimers = new WeakMap<VideoHost, number>();

/** A song takes a while to read. It is read once the playhead rests, so that play sounds at once. */
function readySounds(host: VideoHost): void {
  const ready = () =>
    progEls(host) && !host.film.prog.playing && progAudio(host.film, progAudioList(host.film), false);
  window.clearTimeout(restTimers.get(host));
  restTimers.set(host, window.setTimeout(ready, REST_MS));
}

function draw(host: VideoHost, layout: Layout, jump: boolean): void {
  const els = progEls(host);
  if (!els) return;
  progMainLane(host, els, layout, jump);
  progOver(host, els, jump);
  progTwoUp(host, els, layout);
  progTexts(host);
  paintBar(host, els.bar, layout);
  if (!host.film.prog.playing) readySounds(host);
}

/** Brings the frame up to date without moving the playhead. A playing film does that at its next frame. */
export function progShow(host: VideoHost): void {
  const { film } = host;
  if (film.playback) Object.assign(film.playback, { layout: cutLayout(film), sounds: progAudioList(film) });
  else if (progEls(host)) draw(host, cutLayout(film), false);
}

/** The playhead may stand over voice and music past the last clip. */
export function progSeek(host: VideoHost, time: number): void {
  const { film } = host;
  const { layout, end } = cutSpan(film);
  film.prog.T = clamp(time, 0, film.listen?.end ?? end);
  videoTimelineHead(host);
  // A file that could not be read is tried again.
  for (const layer of film.progEl ? layersOf(film.progEl) : []) if (hasFailed(layer)) layer.path = '';
  draw(host, layout, true);
  if (!film.playback) return;
  Object.assign(film.playback, {
    layout,
    sounds: progAudioList(film),
    t0: performance.now() - 1000 * film.prog.T,
  });
  progAudio(film, film.playback.sounds, true);
}

function playFrame(host: VideoHost, { t0, layout, sounds, playScroll }: Playback): void {
  const { film } = host;
  const time = (performance.now() - t0) / 1000;
  const stop = film.listen?.end ?? layout.total;
  if (time >= stop) {
    progPause(host);
    progSeek(host, stop);
    vtlScroller(host)?.scrollTo({ left: playScroll ?? 0 });
    return;
  }
  film.prog.T = time;
  progAudio(film, sounds, false);
  draw(host, layout, false);
  videoTimelineHead(host);
}

export function progPlay(host: VideoHost): void {
  const { film } = host;
  const layout = cutLayout(film);
  if (film.playback || (layout.clips.length === 0 && !film.listen)) return;
  if (film.source && layout.clips.length > 0) {
    film.source = false;
    host.videoPaintMain();
  }
  scrubStopAll();
  vidMeterHook();
  const playback = { layout, sounds: [], t0: 0, playScroll: vtlScroller(host)?.scrollLeft };
  film.playback = playback;
  Object.assign(film.prog, { playing: true, shuttle: 0 });
  progSeek(host, !film.listen && film.prog.T >= layout.total - RESTART_SEC ? 0 : film.prog.T);
  startLoop(host, () => playFrame(host, playback));
  vtlPaintTools(host);
}

/** Also ends the shuttle, and the listening to one lane. */
export function progPause(host: VideoHost): void {
  const { film } = host;
  const { listen } = film;
  if (!film.prog.playing && !film.prog.shuttle && !listen) return;
  stopLoop(host);
  Object.assign(film, { playback: null, listen: null });
  Object.assign(film.prog, { playing: false, shuttle: 0 });
  progAudioPause(film);
  for (const { video } of film.progEl ? layersOf(film.progEl) : []) video.pause();
  VID_METER.lvl = 0;
  if (listen) {
    film.cut.solo = listen.solo;
    // The lane may be played in another window.
    for (const other of host.windows()) if (other !== host) progPause(other);
  }
  progShow(host);
  videoTimelineHead(host);
  if (listen) videoPaintTimeline(host);
  else vtlPaintTools(host);
}
