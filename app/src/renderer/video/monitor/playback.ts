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
    progEls(host) && !host.V.prog.playing && progAudio(host.V, progAudioList(host.V), false);
  window.clearTimeout(restTimers.get(host));
  restTimers.set(host, window.setTimeout(ready, REST_MS));
}

function draw(host: VideoHost, L: Layout, jump: boolean): void {
  const els = progEls(host);
  if (!els) return;
  progMainLane(host, els, L, jump);
  progOver(host, els, jump);
  progTwoUp(host, els, L);
  progTexts(host);
  paintBar(host, els.bar, L);
  if (!host.V.prog.playing) readySounds(host);
}

/** Brings the frame up to date without moving the playhead. A playing film does that at its next frame. */
export function progShow(host: VideoHost): void {
  const { V } = host;
  if (V.playback) Object.assign(V.playback, { L: cutLayout(V), sounds: progAudioList(V) });
  else if (progEls(host)) draw(host, cutLayout(V), false);
}

/** The playhead may stand over voice and music past the last clip. */
export function progSeek(host: VideoHost, T: number): void {
  const { V } = host;
  const { L, end } = cutSpan(V);
  V.prog.T = clamp(T, 0, V.listen?.end ?? end);
  videoTimelineHead(host);
  // A file that could not be read is tried again.
  for (const layer of V.progEl ? layersOf(V.progEl) : []) if (hasFailed(layer)) layer.path = '';
  draw(host, L, true);
  if (!V.playback) return;
  Object.assign(V.playback, { L, sounds: progAudioList(V), t0: performance.now() - 1000 * V.prog.T });
  progAudio(V, V.playback.sounds, true);
}

function playFrame(host: VideoHost, { t0, L, sounds, playScroll }: Playback): void {
  const { V } = host;
  const [T, stop] = [(performance.now() - t0) / 1000, V.listen?.end ?? L.total];
  if (T >= stop) {
    progPause(host);
    progSeek(host, stop);
    vtlScroller(host)?.scrollTo({ left: playScroll ?? 0 });
    return;
  }
  V.prog.T = T;
  progAudio(V, sounds, false);
  draw(host, L, false);
  videoTimelineHead(host);
}

export function progPlay(host: VideoHost): void {
  const { V } = host;
  const L = cutLayout(V);
  if (V.playback || (L.clips.length === 0 && !V.listen)) return;
  if (V.source && L.clips.length > 0) {
    V.source = false;
    host.videoPaintMain();
  }
  scrubStopAll();
  vidMeterHook();
  const playback = { L, sounds: [], t0: 0, playScroll: vtlScroller(host)?.scrollLeft };
  V.playback = playback;
  Object.assign(V.prog, { playing: true, shuttle: 0 });
  progSeek(host, !V.listen && V.prog.T >= L.total - RESTART_SEC ? 0 : V.prog.T);
  startLoop(host, () => playFrame(host, playback));
  vtlPaintTools(host);
}

/** Also ends the shuttle, and the listening to one lane. */
export function progPause(host: VideoHost): void {
  const { V } = host;
  const { listen } = V;
  if (!V.prog.playing && !V.prog.shuttle && !listen) return;
  stopLoop(host);
  Object.assign(V, { playback: null, listen: null });
  Object.assign(V.prog, { playing: false, shuttle: 0 });
  progAudioPause(V);
  for (const { video } of V.progEl ? layersOf(V.progEl) : []) video.pause();
  VID_METER.lvl = 0;
  if (listen) V.cut.solo = listen.solo;
  progShow(host);
  videoTimelineHead(host);
  if (listen) videoPaintTimeline(host);
  else vtlPaintTools(host);
}
