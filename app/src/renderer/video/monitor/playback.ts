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
function readySounds(H: VideoHost): void {
  const ready = () => progEls(H) && !H.V.prog.playing && progAudio(H.V, progAudioList(H.V), false);
  window.clearTimeout(restTimers.get(H));
  restTimers.set(H, window.setTimeout(ready, REST_MS));
}

function draw(H: VideoHost, L: Layout, jump: boolean): void {
  const els = progEls(H);
  if (!els) return;
  progMainLane(H, els, L, jump);
  progOver(H, els, jump);
  progTwoUp(H, els, L);
  progTexts(H);
  paintBar(H, els.bar, L);
  if (!H.V.prog.playing) readySounds(H);
}

/** Brings the frame up to date without moving the playhead. A playing film does that at its next frame. */
export function progShow(H: VideoHost): void {
  const { V } = H;
  if (V.playback) Object.assign(V.playback, { L: cutLayout(V), sounds: progAudioList(V) });
  else if (progEls(H)) draw(H, cutLayout(V), false);
}

/** The playhead may stand over voice and music past the last clip. */
export function progSeek(H: VideoHost, T: number): void {
  const { V } = H;
  const { L, end } = cutSpan(V);
  V.prog.T = clamp(T, 0, V.listen?.end ?? end);
  videoTimelineHead(H);
  // A file that could not be read is tried again.
  for (const layer of V.progEl ? layersOf(V.progEl) : []) if (hasFailed(layer)) layer.path = '';
  draw(H, L, true);
  if (!V.playback) return;
  Object.assign(V.playback, { L, sounds: progAudioList(V), t0: performance.now() - 1000 * V.prog.T });
  progAudio(V, V.playback.sounds, true);
}

function playFrame(H: VideoHost, { t0, L, sounds, playScroll }: Playback): void {
  const { V } = H;
  const [T, stop] = [(performance.now() - t0) / 1000, V.listen?.end ?? L.total];
  if (T >= stop) {
    progPause(H);
    progSeek(H, stop);
    vtlScroller(H)?.scrollTo({ left: playScroll ?? 0 });
    return;
  }
  V.prog.T = T;
  progAudio(V, sounds, false);
  draw(H, L, false);
  videoTimelineHead(H);
}

export function progPlay(H: VideoHost): void {
  const { V } = H;
  const L = cutLayout(V);
  if (V.playback || (L.clips.length === 0 && !V.listen)) return;
  if (V.source && L.clips.length > 0) {
    V.source = false;
    H.videoPaintMain();
  }
  scrubStopAll();
  vidMeterHook();
  const playback = { L, sounds: [], t0: 0, playScroll: vtlScroller(H)?.scrollLeft };
  V.playback = playback;
  Object.assign(V.prog, { playing: true, shuttle: 0 });
  progSeek(H, !V.listen && V.prog.T >= L.total - RESTART_SEC ? 0 : V.prog.T);
  startLoop(H, () => playFrame(H, playback));
  vtlPaintTools(H);
}

/** Also ends the shuttle, and the listening to one lane. */
export function progPause(H: VideoHost): void {
  const { V } = H;
  const { listen } = V;
  if (!V.prog.playing && !V.prog.shuttle && !listen) return;
  stopLoop(H);
  Object.assign(V, { playback: null, listen: null });
  Object.assign(V.prog, { playing: false, shuttle: 0 });
  progAudioPause(V);
  for (const { video } of V.progEl ? layersOf(V.progEl) : []) video.pause();
  VID_METER.lvl = 0;
  if (listen) V.cut.solo = listen.solo;
  progShow(H);
  videoTimelineHead(H);
  if (listen) videoPaintTimeline(H);
  else vtlPaintTools(H);
}
