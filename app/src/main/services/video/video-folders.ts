// Where the Video section's files lie, and which of them a window may name.
import { basename, extname, join } from 'node:path';
import { MEDIA_FOLDERS } from '../../../shared/media/names.ts';
import type { RunFailure } from '../../../shared/media/runs.ts';
import { textOf } from '../../../shared/values.ts';
import { VIDEO_RE } from '../../../shared/video/video-library.ts';
import { isExistingFile } from '../../core/look-up.ts';
import { closedByName, isAllowedPath, writeDenyReason } from '../files/path-belt.ts';
import type { FileType } from '../media/file-types.ts';
import { newPath } from '../media/media-files.ts';
import { libraryFolder, okStudioFile } from '../media/media-home.ts';

export interface VideoDirs {
  /** The project's photos, videos and sounds, which all its chats share. */
  readonly media: string;
  readonly video: string;
  readonly sound: string;
  readonly index: string;
  /** The chat's own: its montage, and its agents' jobs. */
  readonly cut: string;
  readonly jobs: string;
}

/** The folders of a chat's studio; null for any other folder, and where nothing may be written. */
export interface Studios {
  check(dir: string): VideoDirs | null;
  /** Makes the folders too. */
  ensure(dir: string): VideoDirs | null;
  /** Why there are none. */
  refusal(dir: string): RunFailure;
}

export const NO = { ok: false } as const;

export const indexIn = (video: string): string => join(video, '.video.json');

export function dirsOf(dir: string): VideoDirs {
  const video = libraryFolder(dir, MEDIA_FOLDERS.video);
  const cut = join(dir, MEDIA_FOLDERS.media, MEDIA_FOLDERS.video);
  return {
    media: libraryFolder(dir),
    video,
    sound: libraryFolder(dir, MEDIA_FOLDERS.sound),
    index: indexIn(video),
    cut,
    jobs: join(cut, MEDIA_FOLDERS.jobs),
  };
}

/** A file that is there, and is no link out of the projects or to a secret. */
export const isReadable = (file: string): boolean =>
  isExistingFile(file) && isAllowedPath(file) && !closedByName(file);

export const okVideo = (file: unknown): file is string =>
  okStudioFile(file, VIDEO_RE, [MEDIA_FOLDERS.video]) && isReadable(file);

/** The file of this type in this folder, by the last part of `name`; the empty text when there is none. */
export function fileIn(folder: string, name: unknown, type: RegExp): string {
  const file = join(folder, basename(textOf(name)));
  return type.test(file) && isReadable(file) ? file : '';
}

/** The path for a new video; the empty text when none may be written. */
export function newName(d: VideoDirs, ext = 'mp4'): string {
  const file = newPath(d.video, `.${ext}`);
  return writeDenyReason(file) ? '' : file;
}

export const stemOf = (file: string): string => basename(file, extname(file));

export const sniffVideo = (bytes: Uint8Array): FileType | null =>
  bytes.length > 12 && Buffer.from(bytes.subarray(4, 8)).toString('latin1') === 'ftyp'
    ? { mime: 'video/mp4', ext: 'mp4' }
    : null;
