// The middle column: the monitor, with cards above it and the chosen clip's details and the runs below.
import { mediaNote } from '../media-kit/menu.ts';
import { videoProgram } from './monitor/program.ts';
import { type VideoHost, videoParts } from './video-state.ts';

export function videoPaintMain(H: VideoHost): void {
  const main = videoParts(H)?.main;
  if (!main) return;
  if (H.V.error) {
    H.progPause();
    main.replaceChildren(mediaNote(H.V.error));
    return;
  }
  // The monitor never leaves its place: a player that is taken off the page stops.
  const monitor = videoProgram(H, main);
  for (const other of [...main.children]) if (other !== monitor) other.remove();
}
