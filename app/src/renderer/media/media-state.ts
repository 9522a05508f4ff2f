// The Media view of one studio, and the person's choices that outlive it.
import { COUNT_MAX, QUALITIES, type Quality, RATIOS } from '../../shared/media/photo.ts';
import type { MediaSpendState } from '../../shared/media/runs.ts';
import { textOf } from '../../shared/values.ts';
import { readStoredRecord, writeStored } from '../base/stored.ts';
import { type StudioFile, type StudioState, studioLive } from '../studio/studio-state.ts';

const PREFS_KEY = 'vnt.mediaPrefs';

export const MEDIA_SECTIONS = ['docs', 'design', 'arch', 'photo', 'video', 'sound', 'dev'] as const;
export type SectionName = (typeof MEDIA_SECTIONS)[number];

export const COUNTS = Array.from({ length: COUNT_MAX }, (_, at) => at + 1);

export interface MediaPrefs {
  section: SectionName;
  /** Of new pictures. An empty `model` leaves the choice to the service. */
  ratio: string;
  quality: Quality;
  count: number;
  face: boolean;
  model: string;
}

/** `lib`, `main` and `side` are panes of `row`, `tl` is one below it. An empty pane takes no room. */
export type MediaParts = Readonly<
  Record<'head' | 'body' | 'row' | 'lib' | 'main' | 'side' | 'tl', HTMLElement>
>;

/** A section adds its own state with `declare module '../media/media-state.ts' { interface MediaState { … } }`. */
export interface MediaState extends MediaPrefs {
  /** None after entering and after every switch of section, until the next paint. */
  el: MediaParts | null;
  /** The document from which the person has come, until Development has shown it. */
  from?: StudioFile | null;
  spend: MediaSpendState | null;
  fsTimer?: number;
}

declare module '../studio/studio-state.ts' {
  interface StudioState {
    media?: MediaState;
  }
}

/** The stored value when the list has it. */
export const listed = <Value>(list: readonly Value[], value: unknown, otherwise: Value): Value =>
  list.find((each) => each === value) ?? otherwise;

export function mediaPrefs(): MediaPrefs {
  const stored = readStoredRecord(PREFS_KEY);
  return {
    section: listed(MEDIA_SECTIONS, stored.section, 'photo'),
    ratio: listed(RATIOS, stored.ratio, '9:16'),
    quality: listed(QUALITIES, stored.quality, '2k'),
    count: listed(COUNTS, stored.count, 2),
    face: stored.face !== false,
    model: textOf(stored.model).slice(0, 40),
  };
}

/** False until the person has gone to a section or set something there. */
export const hasChosenSection = (): boolean => readStoredRecord(PREFS_KEY).section !== undefined;

export function mediaSavePrefs({ section, ratio, quality, count, face, model }: MediaPrefs): void {
  writeStored(PREFS_KEY, JSON.stringify({ section, ratio, quality, count, face, model }));
}

export function mediaState(studio: StudioState): MediaState {
  studio.media ??= { ...mediaPrefs(), el: null, spend: null };
  return studio.media;
}

/** The test after every wait: the studio is live and shows the Media view, at that section if one is named. */
export const mediaShows = (studio: StudioState, section?: SectionName): boolean =>
  studioLive(studio) && studio.view === 'media' && (!section || mediaState(studio).section === section);
