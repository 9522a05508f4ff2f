// Posters and thumbnails. Each is asked for once, and only when its tile comes into sight.
import type { PhotoFile } from '../../../shared/montage/record.ts';
import { el } from '../../base/el.ts';
import { sundrel } from '../../base/sundrel.ts';
import { videoPaintTimeline } from '../../timeline/index.ts';
import { type VideoHost, videoParts } from '../video-state.ts';

/**
 * Makes picture boxes for the library and fills them when their picture is known. `picture` takes
 * it from the map at once, or asks for it when the box comes into sight. `load` then stores the
 * address and fills the boxes in the panel that carry the same path. Videos and photos each have
 * their own map, and a new poster also repaints the timeline.
 */
function fill(box: HTMLElement, src: string | undefined): void {
  if (src && !box.querySelector('img'))
    box.prepend(Object.assign(el('img', ''), { src, alt: '', draggable: false }));
}

/** True when a picture came. The panel may have been rebuilt meanwhile, so its tiles are looked up anew. */
async function load(
  host: VideoHost,
  known: Map<string, string>,
  path: string,
  fetchUrl: () => Promise<string | null | undefined>,
): Promise<boolean> {
  if (known.has(path)) return false;
  // Entered before the wait, so that a second call for the same path stops at the check above. A
  // failed path stays entered too and is not asked for again.
  known.set(path, '');
  const url = await fetchUrl().catch(() => null);
  if (!url) return false;
  known.set(path, url);
  // A path may hold quotes or backslashes, which would break the selector unless escaped.
  const boxes = videoParts(host)?.lib.querySelectorAll<HTMLElement>(`[data-picture="${CSS.escape(path)}"]`);
  for (const box of boxes ?? []) fill(box, url);
  return true;
}

export async function videoPosterLoad(host: VideoHost, { path }: PhotoFile): Promise<void> {
  // Without `ffmpeg` the path is not entered in the map, so the poster can still be asked for
  // later.
  if (host.film.ffmpeg && (await load(host, host.film.posters, path, () => sundrel().videoPoster(path))))
    videoPaintTimeline(host);
}

function picture(path: string, known: Map<string, string>, askFor: () => unknown): HTMLElement {
  const box = el('div', 'thumb-pic');
  box.dataset.picture = path;
  fill(box, known.get(path));
  box.addEventListener('contentvisibilityautostatechange', (event) => {
    // The event also comes when the box goes out of sight; then `skipped` is true and nothing is
    // asked for.
    if (!(event as ContentVisibilityAutoStateChangeEvent).skipped) askFor();
  });
  return box;
}

export const posterPicture = (host: VideoHost, item: PhotoFile): HTMLElement =>
  picture(item.path, host.film.posters, () => videoPosterLoad(host, item));

export const photoPicture = (host: VideoHost, { path }: PhotoFile): HTMLElement =>
  picture(path, host.film.thumbs, () =>
    load(host, host.film.thumbs, path, async () => (await sundrel().mediaThumb(path))?.url),
  );
