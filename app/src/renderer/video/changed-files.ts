// What the section holds of a video (pictures, waveform, players) is dropped when its file is saved anew.
import type { VideoListItem } from '../../shared/video/video-library.ts';
import { forgetPictures } from '../timeline/index.ts';
import { layersOf } from './monitor/elements.ts';
import { layerUnload } from './monitor/layer.ts';
import { scrubForget } from './monitor/scrub-sources.ts';
import { closeSound } from './monitor/sound.ts';
import type { VideoHost } from './video-state.ts';

const versionOf = (item: VideoListItem | undefined) => item && `${item.mtimeMs} ${item.size}`;

function forget(host: VideoHost, path: string): void {
  const { film } = host;
  for (const store of [film.posters, film.urls, film.copies, film.tried]) store?.delete(path);
  forgetPictures(host, path);
  scrubForget(path);
  closeSound(film, path);
  for (const layer of film.progEl ? layersOf(film.progEl) : []) if (layer.path === path) layerUnload(layer);
  if (film.player?.path === path) film.player.path = '';
}

/** Called with the new list, before it takes the old one's place. */
export function forgetChanged(host: VideoHost, items: readonly VideoListItem[]): void {
  const before = new Map(host.film.items.map((item) => [item.path, item]));
  for (const item of items) if (versionOf(item) !== versionOf(before.get(item.path))) forget(host, item.path);
}
