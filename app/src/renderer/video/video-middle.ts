// The middle column: the monitor, with the runs and cards above it and the chosen clip's details below.

import { el } from '../base/el.ts';
import { mediaMenuCheck, mediaNote } from '../media-kit/menu.ts';
import { videoInfo } from './clip-info.ts';
import { videoProgram } from './monitor/program.ts';
import { progPickMode } from './properties/eyedropper.ts';
import { repaintPane } from './properties/rows.ts';
import { videoCards } from './runs/jobs.ts';
import { videoRunStrip } from './runs/run-views.ts';
import { type VideoHost, videoItem, videoParts } from './video-state.ts';

export function videoPaintMain(host: VideoHost): void {
  const { film } = host;
  const main = videoParts(host)?.main;
  if (!main) return;
  const runs = el('div', 'vid-stack is-runs');
  runs.append(...[...film.running].map(([id, run]) => videoRunStrip(run, id)));
  if (film.error) {
    host.progPause();
    main.replaceChildren(mediaNote(film.error), runs);
    return;
  }
  // The monitor never leaves its place: a player that is taken off the page stops.
  const monitor = videoProgram(host, main);
  const item = (film.source || film.cut.clips.length === 0) && videoItem(film, film.cur);
  repaintPane(main, () => {
    for (const other of [...main.children]) if (other !== monitor) other.remove();
    monitor.before(runs, el('div', 'vid-stack', ...videoCards(host)));
    if (item) monitor.after(videoInfo(host, item));
  });
  mediaMenuCheck(host.studio);
  progPickMode(host);
}
