// What the timeline needs of the video section. The section imports the timeline, never the reverse: it
// fills one host for each studio and hands it to every timeline function as the first argument.
import type { BinItem } from '../../shared/montage/put.ts';
import type {
  Caption,
  CutItem,
  CutState,
  Selection,
  TimeRange,
  VideoFile,
} from '../../shared/montage/record.ts';
import type { StudioState } from '../studio/studio-state.ts';

export type Tool = 'select' | 'blade' | 'trim' | 'fwd' | 'fwd1' | 'range';

/** The part of the section's state that the timeline reads and writes. */
export interface TimelineState extends CutState {
  studio: string;
  dirs?: { video: string } | null;
  /** The path of the video in the Source view, and whether that view is open. */
  cur?: string | null;
  source: boolean;
  /** What the person calls the files that are away, by file name. */
  awayTitles: Readonly<Record<string, string>>;
  /** Whether the film is known as it lies on the disk, and whether it was empty then. */
  cutRead: boolean;
  isNew?: boolean;
  /** When this film was opened empty: the project's other chat whose film was cut last. */
  lastFilm?: string;
  ffmpeg: boolean;
  running: { readonly size: number };
  /** Pictures by file path; an empty text while one is asked for. */
  posters: Map<string, string>;
  thumbs: Map<string, string>;
  tool: Tool;
  fitNext: boolean;
  tlOff: boolean;
  tab: string;
  srcIO?: (TimeRange & { path: string }) | null;
  listen?: { id: string; end: number; solo: string } | null;
  prog: { T: number; playing: boolean; shuttle?: number };
  /** The running voice recording, the running camera or screen recording, and the wait for a device. */
  rec?: { sec: number; at: number; stop(): void } | null;
  shoot?: { sec: number } | null;
  recWait?: boolean;
  /** What a caption's field holds, for the monitor alone: the film gets the words in one step when they are done. */
  typed?: { id: string; text: string } | null;
  /** Ends the drag of a slider under way. */
  endDrag?: (() => void) | null;
  /** The item whose pauses are being searched. */
  silBusy?: string;
}

export interface TimelineHost {
  readonly studio: StudioState;
  readonly film: TimelineState;
  /** All windows on this film, this one first. */
  windows(): readonly TimelineHost[];
  /** Whether the studio is still open with this state. */
  live(): boolean;
  /** The timeline's container, while the video section is shown. */
  container(): HTMLElement | null | undefined;
  /** The video element of the middle view, while that shows one video by itself. */
  sourcePlayer(): HTMLVideoElement | null | undefined;

  videoCutChanged(): void;
  /** Leaves the Source view, unless a request is being worded there. */
  videoLeaveSource(): void;
  videoSavePrefs(): void;
  videoReload(): Promise<unknown>;
  mediaPaintHead(): void;
  videoPaintPanel(): void;
  videoPaintSide(): void;
  videoSide(side: 'props' | 'ai'): void;
  /** Opens the choice of a picture for the corner of the selected clip, in its Properties. */
  videoPickLayer(): void;
  videoTlFit(): void;
  videoLabel(item: VideoFile): string;
  videoPosterLoad(item: VideoFile): void;
  /** Without files the person picks videos and photos. Answers what came into the studio, in the order of the files. */
  videoImport(files: File[] | null, toCut: boolean): Promise<readonly BinItem[]>;
  videoMontage(range?: TimeRange): unknown;

  progSeek(time: number): unknown;
  progScrub(time: number): unknown;
  progPlay(): unknown;
  progPause(): void;
  progTexts(): void;
  progTwoUpOff(): void;
  scrubWarm(): unknown;
  vtlEdgeLook(sel: Selection, item: Exclude<CutItem, Caption>, mode: 'left' | 'right'): void;
  vtlShuttle(dir: -1 | 0 | 1): void;

  vtlShootMenu(anchor: HTMLElement): void;
  vtlShootStop(): void;
  /** Adds the placeholder of a recording being saved, a `.tl-clip` with `--at` and `--len`, to an empty layer on V1. */
  vtlShootGhost(layer: HTMLElement): void;
}
