// The photo section of one studio.
import type { PhotoCatalog, PhotoItem, PhotoJob, PhotoListing } from '../../../shared/media/photo.ts';
import type { LibraryFile, MediaJobCard, Quote, RunOptions } from '../../../shared/media/runs.ts';
import { textOf } from '../../../shared/values.ts';
import { readStoredRecord, writeStored } from '../../base/stored.ts';
import { type RunRecord, studioRuns } from '../../media-kit/progress.ts';
import { mapByPath } from '../../studio/studio-notes.ts';
import type { StudioState } from '../../studio/studio-state.ts';
import { mediaState } from '../media-state.ts';
import type { Skin } from './edit-prompts.ts';
import type { Point } from './zoom-math.ts';

/** What the window asks for; the service fills in the rest. */
export type PhotoOrder = Partial<PhotoJob>;

export interface PhotoRun extends RunRecord {
  readonly count: number;
  readonly ratio: string;
  done: number;
  /** Its first picture was put on the canvas. */
  shown?: boolean;
  /** An agent's free job, started while the person described a change: it leaves the canvas alone. */
  readonly isAside: boolean;
}

/** The big picture. It outlives repaints, so that it is decoded once and a drag on it goes on. */
export interface PhotoView {
  /** The file and its version. */
  readonly key: string;
  readonly box: HTMLElement;
  readonly img: HTMLImageElement;
  readonly map: HTMLElement;
  scale: number;
  stop(): void;
}

export interface Brush {
  readonly path: string;
  readonly layer: HTMLCanvasElement;
  drawn: boolean;
}

export interface PhotoState {
  /** Oldest first. */
  items: readonly PhotoItem[];
  refs: readonly LibraryFile[];
  error: string;
  keys: PhotoListing['keys'] | null;
  catalog: PhotoCatalog | null;
  dirs: readonly string[];
  /** The chosen picture. */
  cur: string | null;
  /** The canvas waits for a new picture, so a reload chooses none: for one reload, or while it is being described. */
  fresh: boolean;
  composing: boolean;
  /** The chosen picture was thrown away: a reload puts none in its place, which the next press would hit. */
  emptied: boolean;
  draft: string;
  /** Descriptions whose order failed while another one was being written: they wait until the field is free. */
  readonly unmade: string[];
  /** The description before and after it was improved. */
  improved: { readonly before: string; readonly after: string } | 'busy' | null;
  /** The person asked for a field: the next paint gives it the focus. */
  wantsFocus: boolean;
  readonly running: Map<string, PhotoRun>;
  confirm: {
    readonly job: PhotoOrder;
    readonly quote: Quote | undefined;
    readonly options: RunOptions;
  } | null;
  jobs: MediaJobCard<PhotoJob>[];
  /** Each job file is taken up once; the value is how it read then. */
  readonly seenJobs: Map<string, string>;
  compare: boolean;
  /** None: the picture is fitted. */
  zoom: { readonly scale: number; readonly pan: Point } | null;
  view: PhotoView | null;
  /** The area whose change is being described. */
  ask: { readonly area: string; readonly part: string; readonly label: string; text: string } | null;
  brush: Brush | null;
  readonly skin: Skin;
}

declare module '../media-state.ts' {
  interface MediaState {
    pic?: PhotoState;
  }
}

const DRAFTS_KEY = 'vnt.photoDrafts';

const storedDraft = ({ folder }: StudioState): string => textOf(readStoredRecord(DRAFTS_KEY)[folder]);

/** What is being described outlives the window, by its studio. What was ordered doesn't: it would be ordered again. */
export function setDraft(studio: StudioState, draft: string): void {
  photoState(studio).draft = draft;
  const { [studio.folder]: _, ...others } = readStoredRecord(DRAFTS_KEY);
  writeStored(DRAFTS_KEY, JSON.stringify(draft ? { ...others, [studio.folder]: draft } : others));
}

/** By studio, whose window they outlive. */
const unmade = mapByPath<string[]>();

function unmadeOf({ folder }: StudioState): string[] {
  const words = unmade.get(folder) ?? [];
  unmade.set(folder, words);
  return words;
}

export function photoState(studio: StudioState): PhotoState {
  const media = mediaState(studio);
  media.pic ??= {
    ...{ items: [], refs: [], error: '', keys: null, catalog: null, dirs: [] },
    ...{ cur: null, fresh: false, composing: false, emptied: false, improved: null, wantsFocus: false },
    ...{ draft: storedDraft(studio), unmade: unmadeOf(studio) },
    ...{ running: studioRuns('photo', studio.folder), confirm: null, jobs: [], seenJobs: new Map() },
    ...{
      compare: false,
      zoom: null,
      view: null,
      ask: null,
      brush: null,
      skin: { strength: 'soft', moles: true },
    },
  };
  return media.pic;
}

export const mediaItem = (photo: PhotoState, path = photo.cur): PhotoItem | undefined =>
  photo.items.find((item) => item.path === path);

export const mediaBusy = (photo: PhotoState): boolean => photo.running.size > 0;

export const mediaBrushOn = (photo: PhotoState): boolean =>
  photo.brush !== null && photo.brush.path === photo.cur && !photo.compare;

/** The change that is being described. What was painted waits on its own picture, with its words. */
export const shownAsk = (photo: PhotoState): PhotoState['ask'] =>
  photo.ask?.area === 'brush' && !mediaBrushOn(photo) ? null : photo.ask;

export function choosePicture(photo: PhotoState, path: string | null): void {
  Object.assign(photo, { cur: path, zoom: null, compare: false, composing: false, emptied: false });
}

/** What came in after a while is shown, unless the person describes a picture or a change by now. */
export function showNewPicture(photo: PhotoState, path: string | null): void {
  if (!photo.composing && !shownAsk(photo)) choosePicture(photo, path);
}

/** Without reference photos there is no face to keep, whatever the switch says. */
export const keepsFace = (studio: StudioState): boolean =>
  mediaState(studio).face && photoState(studio).refs.length > 0;
