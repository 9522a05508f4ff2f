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

/**
 * While a recording is on, only the playhead and the timeline's head move, and no seek is made.
 * The sound follows in both cases, with a time below 0 taken as 0.
 */
export function progScrub(host: VideoHost, time: number): void {
  const { film } = host;
  // The live view of a recording covers the frame.
  if (film.shoot) {
    film.prog.T = Math.max(0, time);
    videoTimelineHead(host);
  } else progSeek(host, time);
  void scrubSound(film, Math.max(0, time));
}

/**
 * A clip is shown through `twoUp`, without moving the playhead. Any other item moves it: one at 5
 * that is 3 s long is looked at from 5 for its left edge and from 7.96 for its right.
 */
export function vtlEdgeLook(
  host: VideoHost,
  item: Clip | OverClip | AudioPiece,
  mode: 'left' | 'right',
): void {
  if (isClip(item)) {
    host.film.twoUp = { id: item.id, mode };
    progShow(host);
  } else progScrub(host, item.at + (mode === 'left' ? 0 : cutItemLen(host.film, item) - EDGE_SEC));
}

export function progTwoUpOff(host: VideoHost): void {
  host.film.twoUp = null;
  progShow(host);
}

function shuttleSource(video: HTMLVideoElement, dir: -1 | 0 | 1): void {
  // Backwards there is no playing, just a jump of one second per press that stops at 0.
  if (dir < 0) {
    video.currentTime = Math.max(0, video.currentTime - 1);
    return;
  }
  // A paused player counts as speed 0, whatever rate it still has. When the next rate is 0 the
  // player keeps 1 and is paused below, so a later start runs at normal speed.
  video.playbackRate = shuttleNext(video.paused ? 0 : video.playbackRate, dir) || 1;
  if (dir) video.play().catch(() => {});
  else video.pause();
}

function shuttleFilm(host: VideoHost, dir: -1 | 0 | 1): void {
  const { prog } = host.film;
  // A running shuttle counts with its own rate, otherwise playing is 1 and rest is 0. It is read
  // before the pause, which ends both.
  const rate = shuttleNext(prog.shuttle || Number(prog.playing), dir);
  progPause(host);
  if (rate === 1) progPlay(host);
  // Rest needs no loop, and rate 1 is ordinary playback. The loop below serves the faster and the
  // backward rates.
  if (rate === 0 || rate === 1) return;
  prog.shuttle = rate;
  flashStatus(t('mvideo.shuttle', { n: `${rate < 0 ? '−' : ''}${Math.abs(rate)}` }), host.studio.sheet);
  const { end } = cutSpan(host.film);
  const from = prog.T;
  const began = performance.now();
  startLoop(host, () => {
    // Counted from the start and not from frame to frame, so a late frame loses no time: from 10
    // at rate 2, the playhead is at 13 after 1.5 s.
    const time = from + (rate * (performance.now() - began)) / 1000;
    if (rate < 0 ? time > 0 : time < end) return progScrub(host, time);
    progPause(host);
    progSeek(host, time);
  });
}

export function vtlShuttle(host: VideoHost, dir: -1 | 0 | 1): void {
  const video = vtlSourceVideo(host);
  if (video) shuttleSource(video, dir);
  else shuttleFilm(host, dir);
}
