// The frame and the sound follow the hand: on the ruler, on a clip's edge, and with the keys J, K and L.
import { cutItemLen, cutSpan } from '../../../shared/montage/layout.ts';
import { shuttleNext } from '../../../shared/montage/preview.ts';
import { type AudioPiece, type Clip, isClip, type OverClip } from '../../../shared/montage/record.ts';
import { t } from '../../base/i18n.ts';
import { flashStatus } from '../../base/toast.ts';
import { videoTimelineHead, vtlSourceVideo } from '../../timeline/index.ts';
import type { VideoHost } from '../video-state.ts';
import { startLoop } from './frame-loop.ts';
import { progPause, progPlay, progSeek, progShow } from './playback.ts';
import { scrubSound } from './scrub-engine.ts';

/** A right edge sounds from this much before it. */
const EDGE_SEC = 0.04;

export function progScrub(H: VideoHost, T: number): void {
  const { V } = H;
  // The live view of a recording covers the frame.
  if (V.shoot) {
    V.prog.T = Math.max(0, T);
    videoTimelineHead(H);
  } else progSeek(H, T);
  void scrubSound(V, Math.max(0, T));
}

export function vtlEdgeLook(H: VideoHost, item: Clip | OverClip | AudioPiece, mode: 'left' | 'right'): void {
  if (isClip(item)) {
    H.V.twoUp = { id: item.id, mode };
    progShow(H);
  } else progScrub(H, item.at + (mode === 'left' ? 0 : cutItemLen(H.V, item) - EDGE_SEC));
}

export function progTwoUpOff(H: VideoHost): void {
  H.V.twoUp = null;
  progShow(H);
}

function shuttleSource(video: HTMLVideoElement, dir: -1 | 0 | 1): void {
  if (dir < 0) {
    video.currentTime = Math.max(0, video.currentTime - 1);
    return;
  }
  video.playbackRate = shuttleNext(video.paused ? 0 : video.playbackRate, dir) || 1;
  if (dir) video.play().catch(() => {});
  else video.pause();
}

function shuttleFilm(H: VideoHost, dir: -1 | 0 | 1): void {
  const { prog } = H.V;
  const rate = shuttleNext(prog.shuttle || Number(prog.playing), dir);
  progPause(H);
  if (rate === 1) progPlay(H);
  if (rate === 0 || rate === 1) return;
  prog.shuttle = rate;
  flashStatus(t('mvideo.shuttle', { n: `${rate < 0 ? '−' : ''}${Math.abs(rate)}` }), H.S.sheet);
  const [{ end }, from, began] = [cutSpan(H.V), prog.T, performance.now()];
  startLoop(H, () => {
    const T = from + (rate * (performance.now() - began)) / 1000;
    if (rate < 0 ? T > 0 : T < end) return progScrub(H, T);
    progPause(H);
    progSeek(H, T);
  });
}

export function vtlShuttle(H: VideoHost, dir: -1 | 0 | 1): void {
  const video = vtlSourceVideo(H);
  if (video) shuttleSource(video, dir);
  else shuttleFilm(H, dir);
}
