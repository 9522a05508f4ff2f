// Where a player finds a file of the studio. A video is streamed from disk; only sound files lie in memory.
import type { VideoCopy } from '../../../shared/channels/video.ts';
import { fmtBytes } from '../../../shared/utils-text.ts';
import { ask } from '../../base/ask.ts';
import { t } from '../../base/i18n.ts';
import { sundrel } from '../../base/sundrel.ts';
import { flashStatus } from '../../base/toast.ts';
import { progBytes } from '../../media-kit/sound-wav.ts';
import type { VideoState } from '../video-state.ts';

const AGAIN_MS = 10_000;

type FileKind = 'video' | 'image' | 'audio';

declare module '../video-state.ts' {
  interface VideoState {
    /** By path: the addresses of videos, and of the sounds in memory, oldest first. */
    urls?: Map<string, string>;
    blobs?: Map<string, Promise<string>>;
    /** The videos that this player can't show or sound well: whether a copy is being made for it, there, or not to be had. */
    copies?: Map<string, Copy>;
  }
}

interface Copy {
  state: 'making' | 'there' | 'none';
  /** How many bytes must be freed before it can be made. */
  lacking: number;
  readonly made: Promise<void>;
}

/** Empty when the file can't be had. */
export async function videoAddress(film: VideoState, path: string, isAhead = false): Promise<string> {
  film.urls ??= new Map();
  const known = film.urls.get(path);
  if (known) return known;
  const answer = await ask(() => sundrel().videoUrl(path));
  if (!answer.ok) return '';
  film.urls.set(path, answer.url);
  if (answer.badly) void copyMade(film, path, isAhead);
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

/**
 * Has a copy made that the player can show. The film's monitor and the video's own view share it. It is asked for once,
 * and anew only when the disk had no room for it.
 */
export function copyMade(film: VideoState, path: string, isAhead = false): Promise<void> {
  film.copies ??= new Map();
  const { copies } = film;
  const known = copies.get(path);
  if (known && !known.lacking) return known.made;
  const asked = sundrel().videoCopy(path, isAhead);
  const made = asked
    .catch((): VideoCopy => ({ ok: false }))
    .then((answer) => {
      copy.state = answer.ok ? 'there' : 'none';
      if (!answer.ok) copy.lacking = answer.lacking ?? 0;
      else if (copies.get(path) === copy) film.urls?.set(path, answer.url);
    });
  const copy: Copy = { state: 'making', lacking: 0, made };
  copies.set(path, copy);
  return made;
}

/** What stands in place of a picture that the player can't show. */
export function noPictureText({ copies }: VideoState, path: string): string {
  const { state, lacking } = copies?.get(path) ?? {};
  if (lacking) return t('mvideo.prog.noRoom', { size: fmtBytes(lacking) });
  return t(state === 'none' ? 'mvideo.prog.noPreview' : 'mvideo.prog.copying');
}

/** Calls `again` in a while, if the disk had no room for the copy. `waiting` is its last call's timer. */
export function whenRoom(film: VideoState, path: string, again: () => void, waiting?: number) {
  window.clearTimeout(waiting);
  return film.copies?.get(path)?.lacking ? window.setTimeout(again, AGAIN_MS) : 0;
}

export function releaseBlob(film: VideoState, path: string): void {
  film.blobs?.get(path)?.then(URL.revokeObjectURL, () => {});
  film.blobs?.delete(path);
}
