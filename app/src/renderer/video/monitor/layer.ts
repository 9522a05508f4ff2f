// One picture of the monitor: a box with a player and a photo, of which one shows a file of the studio.
import { fileNamed } from '../../../shared/montage/layout.ts';
import { pictureAt } from '../../../shared/montage/preview.ts';
import type { Clip, OverClip } from '../../../shared/montage/record.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { type GradeHost, type GradeLayer, type LutCache, progGrade } from '../video-gl.ts';
import { vidMeterHook, vidVolume } from '../video-meter.ts';
import type { VideoHost } from '../video-state.ts';
import { copyMade, noPictureText, progBlob, whenRoom } from './addresses.ts';
import { type Colour, makeColour } from './colour.ts';
import { makeVideo, unload } from './players.ts';

declare module '../video-state.ts' {
  interface VideoState {
    lutCache?: LutCache;
  }
}

export interface Layer extends GradeLayer {
  readonly box: HTMLElement;
  readonly note: HTMLElement;
  readonly colour: Colour;
  /** The clip that it is set for. */
  id: string;
  /** The file that it is to show, and how far that has come. */
  path: string;
  image: boolean;
  state: 'asked' | 'set' | 'missing';
  /** The file for whose copy it waits. */
  awaited?: string;
  askAgain?: number;
}

type Picture = { readonly name: string; readonly image: boolean };

/** Whatever arrives late (an address, a file's head, the end of a seek) has the monitor drawn again. */
export function makeLayer(host: VideoHost, className: string): Layer {
  const video = makeVideo('vid-pic');
  const img = el('img', 'vid-pic');
  Object.assign(img, { alt: '', draggable: false });
  const note = el('span', 'vid-no-preview', t('mvideo.prog.noPreview'));
  const colour = makeColour();
  const box = el('div', `vid-layer ${className}`, video, img, note, colour.svg);
  box.hidden = true;
  for (const event of ['loadedmetadata', 'loadeddata', 'seeked', 'error'])
    video.addEventListener(event, host.progShow);
  for (const event of ['load', 'error']) img.addEventListener(event, host.progShow);
  return { box, video, img, note, colour, id: '', path: '', image: false, state: 'missing' };
}

export const pathOf = ({ film }: VideoHost, { name, image }: Picture): string =>
  fileNamed(image ? film.photos : film.items, name)?.path ?? '';

export const hasFailed = ({ state, image, img, video }: Layer): boolean =>
  state === 'missing' || (state === 'set' && (image ? img.complete && !img.naturalWidth : !!video.error));

/** Whether it shows the frame that was asked of it, or never will. */
export function isSettled(layer: Layer): boolean {
  const { state, image, img, video } = layer;
  if (state === 'asked') return false;
  return (
    hasFailed(layer) || (image ? img.complete : video.readyState >= video.HAVE_CURRENT_DATA && !video.seeking)
  );
}

async function open(host: VideoHost, layer: Layer): Promise<void> {
  const { path, image } = layer;
  const url = await progBlob(host.film, path, image ? 'image' : 'video');
  if (layer.path !== path || !host.live()) return;
  layer.state = url ? 'set' : 'missing';
  if (url) (image ? layer.img : layer.video).src = url;
  else host.progShow();
}

/**
 * A picture that this browser can't decode raises an error only when the file has no sound. Damaged sound raises one
 * where the player comes to it, and ends the picture too.
 */
export const showsNothing = ({ error, readyState, HAVE_METADATA, videoWidth }: HTMLVideoElement): boolean =>
  error ? error.code >= MediaError.MEDIA_ERR_DECODE : readyState >= HAVE_METADATA && !videoWidth;

/** Gives the player the copy that it can show, as soon as there is one. */
function openCopy(host: VideoHost, layer: Layer): void {
  const { film } = host;
  const { video, path } = layer;
  const url = film.copies?.get(path)?.state === 'there' && film.urls?.get(path);
  if (url && video.src !== url) video.src = url;
  if (layer.awaited === path) return;
  layer.awaited = path;
  const again = () => {
    layer.awaited = '';
    if (host.live()) host.progShow();
  };
  void copyMade(film, path).then(() => {
    if (host.live()) host.progShow();
    layer.askAgain = whenRoom(film, path, again, layer.askAgain);
  });
}

/** Gives the layer a file; a file that it has stays loaded. True when its player can be positioned. */
export function layerLoad(host: VideoHost, layer: Layer, picture: Picture): boolean {
  const path = pathOf(host, picture);
  const { video, img, note } = layer;
  if (path !== layer.path) {
    video.pause();
    Object.assign(layer, { path, image: picture.image, state: path ? 'asked' : 'missing' });
    if (path) void open(host, layer);
  }
  const isThere = layer.state === 'set' && !hasFailed(layer);
  const isPlayer = isThere && !layer.image;
  video.toggleAttribute('hidden', !isPlayer);
  img.toggleAttribute('hidden', !isThere || !layer.image);
  // Until the new file is set, the player still tells of the one before.
  const isBlind = layer.state === 'set' && !layer.image && showsNothing(video);
  if (path && (isBlind || host.film.copies?.has(path))) openCopy(host, layer);
  note.toggleAttribute('hidden', !isBlind);
  note.textContent = noPictureText(host.film, path);
  return isPlayer;
}

export function layerHide(layer: Layer): void {
  layer.box.toggleAttribute('hidden', true);
  if (!layer.video.paused) layer.video.pause();
}

export function layerUnload(layer: Layer): void {
  Object.assign(layer, { id: '', path: '', state: 'missing', awaited: '' });
  unload(layer.video);
  layer.img.removeAttribute('src');
}

function gradeHost({ film, progShow }: VideoHost): GradeHost {
  film.lutCache ??= new Map();
  return { dir: film.studio, lutCache: film.lutCache, redraw: progShow };
}

/** Place, colour and volume of a clip at its second `rel`; `share` is its part in a crossfade, or 0 when unheard. */
export function progMove(
  host: VideoHost,
  layer: Layer,
  c: Clip | OverClip,
  rel: number,
  len: number,
  share: number,
) {
  const { transform, opacity, volume } = pictureAt(c, rel, len);
  const { video, img, colour } = layer;
  Object.assign((c.image ? img : video).style, { transform, opacity, filter: colour.filter(c.fx) });
  progGrade(gradeHost(host), layer, layer.state === 'set' && !hasFailed(layer) ? c : null);
  if (host.film.prog.playing) vidMeterHook(video);
  vidVolume(video, volume * share);
}
