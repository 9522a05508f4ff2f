// What the bin, the Properties and a video's details all do with one file of the studio.
import type { Trashed } from '../../shared/media/runs.ts';
import type { PhotoFile, Selection, VideoFile } from '../../shared/montage/record.ts';
import type { EditKind } from '../../shared/video/video-jobs.ts';
import { trashedWords } from '../media-kit/warn.ts';
import { mapByPath } from '../studio/studio-notes.ts';
import { videoWhyKept } from './kept-files.ts';
import { say } from './properties/rows.ts';
import type { OpenEdit, VideoHost } from './video-state.ts';

export type Trash = (studio: string, path: string) => Promise<Trashed>;

export const newEdit = (kind: EditKind, clip?: Selection): OpenEdit => ({
  kind,
  clip,
  prompt: '',
  duration: 5,
  target: '1080p',
  lang: kind === 'dub' ? 'en' : '',
});

/** New words wait here, by the video's path and the kind of change, while the person looks at something else. */
export const typedWords = mapByPath<string>();

/** Shows a video unedited in the middle, with the form of an AI edit or without. */
export function videoShowSource(host: VideoHost, item: VideoFile, edit: OpenEdit | null = null): void {
  host.progPause();
  Object.assign(host.film, { cur: item.path, source: true, edit });
  host.videoPaintMain();
  host.videoPaintPanel();
}

export function videoLeaveSource(host: VideoHost): void {
  const { film } = host;
  if (!film.source || film.edit?.prompt) return;
  film.source = false;
  host.videoPaintMain();
}

/** Into the system's trash, and never a file that a film uses. */
export async function videoTrash(
  host: VideoHost,
  item: Omit<PhotoFile, 'meta'>,
  trash: Trash,
): Promise<void> {
  const { film } = host;
  const reason = await videoWhyKept(film, item.name);
  if (reason) return say(host, reason);
  const answer = await trash(film.studio, item.path);
  if (!host.live()) return;
  if (!answer.ok) return void (answer.error && say(host, answer.error));
  say(host, trashedWords(answer, item.name));
  if (film.cur === item.path) Object.assign(film, { cur: '', source: false, edit: null });
  await host.videoReload();
}
