// The pictures on a block: the frames that play there, a photo, or a video's cover until its frames come.

import { cutSrcAt, cutSrcLen, cutTo, fileNamed } from '../../shared/montage/layout.ts';
import { CUT_RATIOS } from '../../shared/montage/limits.ts';
import {
  type Clip,
  isClip,
  type OverClip,
  type PhotoFile,
  type VideoFile,
} from '../../shared/montage/record.ts';
import { clamp } from '../../shared/video/numbers.ts';
import { el } from '../base/el.ts';
import { sundrel } from '../base/sundrel.ts';
import { progBytes } from '../media-kit/sound-wav.ts';
import { type Drawn, drawn, setVars, sync } from './drawn.ts';
import type { TimelineHost } from './host.ts';
import { type Drawing, repaint, type Strip, viewOf } from './view.ts';

const TILE_MIN_PX = 24;

/** A data address is long, and every tile's style would hold a copy; a blob's address is short. */
function shortAddress(host: TimelineHost, dataUrl: string): string {
  const [, type = '', base64 = ''] = /^data:([^;]*);base64,(.*)$/.exec(dataUrl) ?? [];
  const url = URL.createObjectURL(new Blob([progBytes(base64)], { type }));
  host.studio.signal.addEventListener('abort', () => URL.revokeObjectURL(url));
  return url;
}

/** What the store holds for a path. It is asked for once; a failure is not tried again. */
export function askedOnce<T>(
  host: TimelineHost,
  store: Map<string, T | null>,
  path: string,
  ask: () => Promise<T | null>,
): T | null {
  if (!store.has(path)) {
    store.set(path, null);
    void ask()
      .catch(() => null)
      .then((answer) => {
        store.set(path, answer);
        if (answer && host.live()) repaint(host);
      });
  }
  return store.get(path) ?? null;
}

/** A file was saved anew: its frames and its waveform are asked for again. */
export function forgetPictures(host: TimelineHost, path: string): void {
  const { strips, stills, peaks } = viewOf(host);
  for (const store of [strips, stills, peaks]) store.delete(path);
  for (const key of [...stills.keys()]) if (key.startsWith(`${path} `)) stills.delete(key);
}

function videoStripLoad(host: TimelineHost, { path }: VideoFile): Strip | null {
  if (!host.film.ffmpeg) return null;
  return askedOnce(host, viewOf(host).strips, path, async () => {
    const strip = await sundrel().videoStrip(path);
    return strip && { ...strip, url: shortAddress(host, strip.url) };
  });
}

const still = (host: TimelineHost, path: string, address: () => Promise<string | undefined>) =>
  askedOnce(host, viewOf(host).stills, path, async () => {
    const url = await address();
    if (!url) return null;
    const image = Object.assign(new Image(), { src: shortAddress(host, url) });
    await image.decode();
    return { url: image.src, n: 1, w: image.naturalWidth, h: image.naturalHeight };
  });

export const photoAddress = async (
  { film }: TimelineHost,
  { path }: PhotoFile,
): Promise<string | undefined> => film.thumbs.get(path) || (await sundrel().mediaThumb(path))?.url;

/** A short piece of a long video lies between two frames of the strip, and has a picture of its own. */
function pieceOf(host: TimelineHost, c: Clip | OverClip, { path }: VideoFile, { n }: Strip): Strip | null {
  const { film } = host;
  const isShort = cutTo(film, c) - c.from < cutSrcLen(film, c) / n;
  // A drag of its edge would ask for one at every second.
  if (!isShort || film.held) return null;
  const second = Math.floor(c.from);
  const address = async () => (await sundrel().videoPoster(path, second)) ?? undefined;
  return still(host, `${path} ${second}`, address);
}

function pictureOf(host: TimelineHost, c: Clip | OverClip): Strip | null {
  const { film } = host;
  const photo = c.image && fileNamed(film.photos, c.name);
  if (photo) return still(host, photo.path, () => photoAddress(host, photo));
  const video = !c.image && fileNamed(film.items, c.name);
  if (!video) return null;
  const strip = videoStripLoad(host, video);
  if (strip) return pieceOf(host, c, video, strip) ?? strip;
  const poster = film.posters.get(video.path);
  if (poster === undefined) host.videoPosterLoad(video);
  return poster ? still(host, video.path, async () => poster) : null;
}

/** The width for each unit of height; 0 while it isn't known. */
function shapeOf(host: TimelineHost, c: Clip): number {
  const stated = fileNamed(host.film.items, c.name)?.meta?.shape;
  // Of a file that doesn't tell it, the cover comes long before the frames of a long recording.
  const picture = stated ? null : pictureOf(host, c);
  return stated || (picture ? picture.w / picture.h : 0);
}

/** The first clip gives a new film the nearest ratio, once, and without an undo step. */
export function videoRatioFromClip(host: TimelineHost): void {
  const { film } = host;
  const { cut, held } = film;
  const [first] = cut.clips;
  // One of before that begins with a photo keeps the shape in which the person knows it.
  film.isNew ||= film.cutRead && !first;
  const tells = first && (!first.image || film.isNew);
  const shape = tells && !cut.ratioSet && !held && host.live() && shapeOf(host, first);
  if (!shape) return;
  // Of a photo only whether it is wide or upright: no film is meant to have the shape of a scan.
  const ratios: readonly string[] = first.image ? ['9:16', '16:9'] : CUT_RATIOS;
  const distance = (ratio: string) => {
    const [a = 1, b = 1] = ratio.split(':').map(Number);
    return Math.abs(Math.log(a / b) - Math.log(shape));
  };
  const ratio = ratios.reduce((best, next) => (distance(next) < distance(best) ? next : best));
  const changed = ratio !== cut.ratio;
  Object.assign(cut, { ratio, ratioSet: true });
  if (changed) host.videoCutChanged();
  else host.videoSavePrefs();
}

/** The tiles of the `shown` pixels of a block, `height` pixels high. */
export function vtlShot(
  host: TimelineHost,
  c: Clip | OverClip,
  shown: Drawing,
  height: number,
): Drawn | false {
  const strip = height >= 8 && pictureOf(host, c);
  if (!strip) return false;
  const { url, n, w, h } = strip;
  const tile = Math.max(TILE_MIN_PX, Math.round((height * w) / h));
  const first = Math.floor(shown.from / tile);
  const duration = cutSrcLen(host.film, c);
  const frames = Array.from({ length: Math.ceil(shown.to / tile) - first }, (_, index) => {
    const rel = ((first + index + 0.5) * tile) / shown.pps;
    const second = isClip(c) ? cutSrcAt(host.film, c, rel) : c.from + rel;
    return duration ? clamp(Math.floor((second / duration) * n), 0, n - 1) : 0;
  });
  return drawn({
    key: 'film',
    look: url,
    make: () => el('div', 'tl-film'),
    update(film) {
      setVars(film, { strip: `url("${url}")`, n, tile: `${tile}px`, left: `${first * tile}px` });
      const tiles = frames.map((frame, index) =>
        drawn({ key: String(index), make: () => el('i', ''), update: (one) => setVars(one, { frame }) }),
      );
      sync(film, tiles);
    },
  });
}
