// The one loop of a studio's monitor, for playback or the shuttle.
import { docOf } from '../../base/size-watch.ts';
import type { VideoHost } from '../video-state.ts';

/** A window that is minimised, or was closed under the studio, draws no frames. The sound must still follow. */
const UNSEEN_MS = 100;

const loops = new WeakMap<VideoHost, () => void>();

export function stopLoop(H: VideoHost): void {
  loops.get(H)?.();
  loops.delete(H);
}

/** Runs `step` at the next frame of the studio's own window, and so on until `stopLoop`. */
export function startLoop(H: VideoHost, step: () => void): void {
  stopLoop(H);
  const view = docOf(H.S.sheet).defaultView ?? window;
  const run = () => {
    if (loops.get(H) !== cancel) return;
    if (!H.live()) return H.progPause();
    startLoop(H, step);
    step();
  };
  const [frame, timer] = [view.requestAnimationFrame(run), window.setTimeout(run, UNSEEN_MS)];
  const cancel = () => {
    window.clearTimeout(timer);
    if (!view.closed) view.cancelAnimationFrame(frame);
  };
  loops.set(H, cancel);
}
