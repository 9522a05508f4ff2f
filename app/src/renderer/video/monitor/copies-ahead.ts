// The copies of what the players can't show are made before the playhead comes there. Else a film of a phone's
// videos would be black for most of its first showing.
import { cutLayout } from '../../../shared/montage/layout.ts';
import type { VideoHost, VideoState } from '../video-state.ts';
import { copyMade, videoAddress } from './addresses.ts';
import { isSettled, pathOf, showsNothing } from './layer.ts';
import { makeVideo, unload } from './players.ts';

declare module '../video-state.ts' {
  interface VideoState {
    /** By path: the film's videos that a player has been given, to see whether it shows them. */
    tried?: Set<string>;
  }
}

const atWork = new WeakSet<VideoState>();

/** The film's next video from the playhead on, and then from the start, that was not tried yet. */
function untried(host: VideoHost): string | undefined {
  const { cut, prog, tried } = host.film;
  const { clips } = cutLayout(host.film);
  const ahead = clips.filter(({ start, len }) => start + len > prog.T);
  return [...[...ahead, ...clips].map(({ c }) => c), ...cut.over]
    .map((clip) => (clip.image ? '' : pathOf(host, clip)))
    .find((path) => path && !tried?.has(path));
}

function isShown(url: string): Promise<boolean> {
  const video = Object.assign(makeVideo(''), { preload: 'metadata', src: url });
  return new Promise((resolve) => {
    const look = () => {
      resolve(!showsNothing(video));
      unload(video);
    };
    for (const event of ['loadedmetadata', 'error']) video.addEventListener(event, look, { once: true });
  });
}

/**
 * What the monitor is to show now comes first, and then one after the other, so that a copy for which the person
 * waits never stands in line.
 */
export async function copiesAhead(host: VideoHost): Promise<void> {
  const { film } = host;
  if (atWork.has(film) || !film.progEl || !isSettled(film.progEl.main)) return;
  atWork.add(film);
  film.tried ??= new Set();
  for (let path = untried(host); path && host.live(); path = untried(host)) {
    film.tried.add(path);
    const url = await videoAddress(film, path, true);
    if (url && !film.copies?.has(path) && !(await isShown(url))) void copyMade(film, path, true);
    await film.copies?.get(path)?.made;
  }
  atWork.delete(film);
}
