// The Media view imports no section. Each enters itself here in its room's `start.ts`, and loads when first opened.
import type { MontageResult } from '../../shared/channels/video.ts';
import type { ExportRequest } from '../../shared/video/video-library.ts';
import type { StudioState } from '../studio/studio-state.ts';
import type { MediaParts, SectionName } from './media-state.ts';

/** The film of the montage, which has no file until it is rendered. */
export interface ExportFilm {
  readonly dur: number;
  readonly width: number;
  readonly height: number;
  /** The montage record as text: a film that was assembled is used again while this stays the same. */
  key(): string;
  /** Pauses the monitor and renders: with `exp` straight into the export's file, else among the section's videos. */
  render(id: string, exp?: ExportRequest): Promise<MontageResult>;
}

export interface ExportSource {
  /** For a film, the file of its first video clip. */
  readonly path: string;
  /** The second whose frame a photo is taken from. */
  readonly at: number;
  readonly name: string;
  /** The picture has no background, and a JPG would give it a white one. */
  readonly isCutOut?: boolean;
  /** Words of the film's own stand in the picture, of a built film too. */
  readonly captions?: boolean | undefined;
  readonly film?: ExportFilm | undefined;
  /** The clip beside the film, or the film beside the clip. */
  readonly alt?: ExportSource | undefined;
}

export interface MediaSection {
  /** Reads the section's lists and paints, unless `mediaShows(studio, section)` is false by then. */
  reload(studio: StudioState): Promise<void>;
  /** The skeleton and the head are there. */
  paint(studio: StudioState): void;
  /** Once for each new skeleton: sizes, classes, splitters between the panes. */
  arrange?(studio: StudioState, parts: MediaParts): void;
  /** A change in one of these folders reloads the section. */
  folders?(studio: StudioState): readonly (string | undefined)[];
  /** `start` stands before the spend counter, `end` in place of the widen button. `after` runs when the head is painted. */
  head?(studio: StudioState): { readonly start?: Node; readonly end?: Node; after?(): void } | undefined;
  /** Nothing is there and nothing was begun, so the chat's first document may take its place. */
  isUntouched?(studio: StudioState): boolean;
  /** A section without this has no download button. */
  exportSource?(studio: StudioState, choice?: 'film' | 'clip'): ExportSource | undefined;
  /** Another section or a document is shown, or the studio ends: nothing may play on. */
  leave?(studio: StudioState): void;
  /** The video section: shows the guide to its editor over the sheet. */
  guide?(studio: StudioState): Promise<void>;
  /** The video section: which film has this file in it, as the person is told; the empty text when none has. */
  whyKept?(studio: StudioState, name: string): Promise<string>;
  /** The video section: puts a picture of the library at the end of the montage, and shows itself. */
  takePhoto?(studio: StudioState, photo: { readonly name: string; readonly path: string }): void;
}

const loaders = new Map<SectionName, () => Promise<MediaSection>>();
/** The sections whose code has come. */
export const loadedSections = new Map<SectionName, MediaSection>();

export const addMediaSection = (name: SectionName, load: () => Promise<MediaSection>): void =>
  void loaders.set(name, load);

export async function loadMediaSection(name: SectionName): Promise<MediaSection | undefined> {
  const section = await loaders.get(name)?.();
  if (section) loadedSections.set(name, section);
  return section;
}
