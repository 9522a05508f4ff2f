// Where a player finds a file of the studio. A video is streamed from disk; only sound files lie in memory.
import { ask } from '../../base/ask.ts';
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

export function releaseBlob(film: VideoState, path: string): void {
  film.blobs?.get(path)?.then(URL.revokeObjectURL, () => {});
  film.blobs?.delete(path);
}
