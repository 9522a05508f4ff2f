// One film has one state for all the windows that show it: what an edit in one of them changes is there in each.
// It ends with the last of them, and the next opening reads the film from disk: kept longer, it would write over
// a newer file.
import type { MediaState } from '../media/media-state.ts';
import { openStudios, type StudioState } from '../studio/studio-state.ts';

type VideoState = NonNullable<MediaState['vid']>;

const SHARED = [
  ...['cut', 'hist', 'redo', 'held', 'listen'],
  ...['cutLocal', 'cutOnDisk', 'cutChanged', 'cutRead', 'cutSaved', 'cutFile', 'cutTimer', 'cutWarned'],
  ...['textDraft', 'jobs', 'seenJobs', 'unfinished', 'scenesBusy', 'lastFilm'],
];

const records = new WeakMap<VideoState, object>();

/** The open studios that show the same film, in other windows. */
export const othersOn = (studio: StudioState): StudioState[] =>
  openStudios().filter((other) => other !== studio && other.folder === studio.folder && other.media?.vid);

/** Puts the film's own fields behind the window's state. */
export function shareFilm(studio: StudioState, film: VideoState): VideoState {
  const known = othersOn(studio)[0]?.media?.vid;
  const record =
    (known && records.get(known)) ?? Object.fromEntries(SHARED.map((key) => [key, Reflect.get(film, key)]));
  records.set(film, record);
  for (const key of SHARED)
    Object.defineProperty(film, key, {
      enumerable: true,
      get: () => Reflect.get(record, key),
      set: (value) => Reflect.set(record, key, value),
    });
  return film;
}

/** An open studio that shows the film as this state has it: its own window before the others. */
export function filmStudio(film: VideoState): StudioState | undefined {
  const open = openStudios().filter(
    ({ media }) => media?.vid && records.get(media.vid) === records.get(film),
  );
  return open.find(({ media }) => media?.vid === film) ?? open[0];
}
