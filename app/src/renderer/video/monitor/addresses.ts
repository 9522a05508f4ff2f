// Where a player finds a file of the studio. A video is streamed from disk; only sound files lie in memory.
import { ask } from '../../base/ask.ts';
import { t } from '../../base/i18n.ts';
import { sundrel } from '../../base/sundrel.ts';
import { flashStatus } from '../../base/toast.ts';
import { progBytes } from '../../media-kit/sound-wav.ts';
import type { VideoState } from '../video-state.ts';

export type FileKind = 'video' | 'image' | 'audio';

declare module '../video-state.ts' {
  interface VideoState {
    /** By path: the addresses of videos, and of the sounds in memory, oldest first. */
    urls?: Map<string, string>;
    blobs?: Map<string, Promise<string>>;
    /** The videos that this player can't show: whether a copy is being made for it, there, or not to be had. */
    copies?: Map<string, 'making' | 'there' | 'none'>;
  }
}

async function videoAddress(film: VideoState, path: string): Promise<string> {
  film.urls ??= new Map();
  const known = film.urls.get(path);
  if (known) return known;
  const answer = await ask(() => sundrel().videoUrl(path));
  if (!answer.ok) return '';
  film.urls.set(path, answer.url);
  return answer.url;
}

async function readSound(film: VideoState, path: string): Promise<string> {
  const answer = await sundrel().soundAudio(path);
  if (answer.ok) return URL.createObjectURL(new Blob([progBytes(answer.dataBase64)], { type: answer.mime }));
  film.blobs?.delete(path);
  if (answer.error) flashStatus(answer.error);
  return '';
}

async function address(film: VideoState, path: string, kind: FileKind): Promise<string> {
  if (kind === 'video') return videoAddress(film, path);
  if (kind === 'image') return (await sundrel().mediaThumb(path, true))?.url ?? '';
  film.blobs ??= new Map();
  const blob = film.blobs.get(path) ?? readSound(film, path);
  film.blobs.set(path, blob);
  return blob;
}

/** Empty when the file can't be had. */
export const progBlob = (film: VideoState, path: string, kind: FileKind): Promise<string> =>
  address(film, path, kind).catch(() => '');

/** Has a copy made that the player can show, once. True when it has come: then the video has another address. */
export async function askForCopy(film: VideoState, path: string): Promise<boolean> {
  film.copies ??= new Map();
  if (!path || film.copies.has(path)) return false;
  film.copies.set(path, 'making');
  const answer = await ask(() => sundrel().videoCopy(path));
  film.copies.set(path, answer.ok ? 'there' : 'none');
  if (answer.ok) film.urls?.set(path, answer.url);
  return true;
}

/** What stands in place of a picture that the player can't show. */
export const noPictureText = ({ copies }: VideoState, path: string): string =>
  t(copies?.get(path) === 'making' ? 'mvideo.prog.copying' : 'mvideo.prog.noPreview');

export function releaseBlob(film: VideoState, path: string): void {
  film.blobs?.get(path)?.then(URL.revokeObjectURL, () => {});
  film.blobs?.delete(path);
}
