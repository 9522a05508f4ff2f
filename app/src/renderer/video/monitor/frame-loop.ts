// The one loop of a studio's monitor, for playback or the shuttle.
import { docOf } from '../../base/size-watch.ts';
import type { VideoHost } from '../video-state.ts';

/** A window that is minimised, or was closed under the studio, draws no frames. The sound must still follow. */
const UNSEEN_MS = 100;

const loops = new WeakMap<VideoHost, () => void>();

export function stopLoop(host: VideoHost): void {
  loops.get(host)?.();
  loops.delete(host);
}

/** Runs `step` at the next frame of the studio's own window, and so on until `stopLoop`. */
export function startLoop(host: VideoHost, step: () => void): void {
  stopLoop(host);
  const view = docOf(host.studio.sheet).defaultView ?? window;
  const run = () => {
    if (loops.get(host) !== cancel) return;
    if (!host.live()) return host.progPause();
    startLoop(host, step);
    step();
  };
  const frame = view.requestAnimationFrame(run);
  const timer = window.setTimeout(run, UNSEEN_MS);
  const cancel = () => {
    window.clearTimeout(timer);
    if (!view.closed) view.cancelAnimationFrame(frame);
  };
  loops.set(host, cancel);
}
