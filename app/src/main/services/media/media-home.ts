// Every project has one media library, which all its chats share. A chat keeps only its own jobs and its montage.
import { basename, dirname, isAbsolute, join, resolve, sep } from 'node:path';
import { MEDIA_FOLDERS } from '../../../shared/media/names.ts';
import type { RunFailure } from '../../../shared/media/runs.ts';
import { textOf } from '../../../shared/values.ts';
import { attempt } from '../../core/attempt.ts';
import { isThere } from '../../core/safe/index.ts';
import { hasSkippedSegment, isAllowedPath, missingProject } from '../files/index.ts';
import { moveIntoLibrary } from './library-move.ts';
import { failure } from './media-net.ts';

const SHARED = MEDIA_FOLDERS.shared;

const moved = new Set<string>();

/** The library of a chat's studio folder; any other folder is its own. A project's first call brings older files there. */
export function mediaHome(dir: string): string {
  const studios = dirname(dir);
  if (basename(studios) !== MEDIA_FOLDERS.studio) return dir;
  if (!moved.has(studios)) {
    moved.add(studios);
    attempt('[media] move into the library', () => moveIntoLibrary(studios));
  }
  return join(studios, SHARED);
}

/** The library's folder of pictures, or one of the folders below it. */
export const libraryFolder = (dir: string, ...below: string[]): string =>
  join(mediaHome(dir), MEDIA_FOLDERS.media, ...below);

/** Directly inside, compared as paths. */
export const inDir = (path: unknown, folder: string): path is string =>
  typeof path === 'string' && dirname(resolve(path)) === resolve(folder);

const isOpen = (path: unknown): path is string =>
  typeof path === 'string' &&
  isAbsolute(path) &&
  !path.split(sep).includes('..') &&
  isAllowedPath(path) &&
  !hasSkippedSegment(path);

/** A chat's studio folder in an enabled project. */
export const okStudio = (dir: unknown): dir is string =>
  isOpen(dir) && basename(dirname(dir)) === MEDIA_FOLDERS.studio;

/** Why nothing can be done in this studio: it or its project is not there, or the person has switched that off. */
export function closedStudio(dir: unknown): RunFailure {
  const path = missingProject(textOf(dir)) ?? (okStudio(dir) && !isThere(dir) ? dir : undefined);
  return path ? failure('files.pathMissing', { path }) : failure('studio.projectOff');
}

/** Whether a studio's project is there. Else whatever is saved would bring a moved one back as an almost empty folder. */
export const isProjectThere = (studio: string): boolean => isThere(dirname(dirname(studio)));

/** The studio folder in which a file lies; empty for any other file. */
export function studioOf(path: string): string {
  const parts = path.split(sep);
  const at = parts.lastIndexOf(MEDIA_FOLDERS.studio);
  return at > 0 && at + 2 < parts.length ? parts.slice(0, at + 2).join(sep) : '';
}

/** A file of one type in any studio, lying directly in one of these folders (each given by its last names). */
export const okStudioFile = (file: unknown, type: RegExp, folders: readonly string[]): file is string =>
  isOpen(file) &&
  type.test(file) &&
  file.split(sep).includes(MEDIA_FOLDERS.studio) &&
  folders.some((folder) => dirname(file).endsWith(sep + folder));
