// What the timeline of one studio remembers beside the section's state, and how an edit ends.
import { cutRefusal, cutStep } from '../../shared/montage/history.ts';
import { CUT_MARKS_MAX } from '../../shared/montage/limits.ts';
import type { Selection, TimeRange, VideoFile } from '../../shared/montage/record.ts';
import type { Copied } from '../../shared/montage/selection-edits.ts';
import type { Params } from '../../shared/strings/entry.ts';
import { t } from '../base/i18n.ts';
import { flashStatus } from '../base/toast.ts';
import type { TimelineHost } from './host.ts';

/** The empty margin left of time 0, in pixels. */
export const VTL_PAD = 12;
export const VTL_ZOOM = { min: 8, max: 240 } as const;
export const VTL_DRAG_TYPE = 'application/x-vnt-media';
export const VTL_LENGTHS: readonly number[] = [5, 6, 7, 8, 9, 10, 15, 20, 30, 60, 120, 180];

export const vtlLenLabel = (seconds: number): string =>
  seconds >= 60 ? t('mvideo.min', { n: seconds / 60 }) : t('mvideo.sec', { n: seconds });

type PartName = 'tools' | 'bar' | 'body' | 'heads' | 'code' | 'scroll' | 'lanes' | 'ruler' | 'rows';
export type Parts = Readonly<Record<PartName | 'band' | 'playhead' | 'hover' | 'ghost', HTMLElement>>;

/** `n` frames side by side, of a video that is `w` by `h`. */
export interface Strip {
  url: string;
  n: number;
  w: number;
  h: number;
}

/** The pixels of the lanes that are drawn: those in view, and some to either side. */
export interface Drawing {
  from: number;
  to: number;
  pps: number;
}

interface TimelineView {
  parts?: Parts;
  /** Painting imports the handlers, so they reach it through these: everything, the lanes, the red lines, the Source bar. */
  paint(): void;
  draw(scrollTo?: number): void;
  paintRange(): void;
  paintSource(): void;
  /** The film's end and the lanes' length in seconds, and the visible pixels, as of the last drawing. */
  end: number;
  length: number;
  left: number;
  width: number;
  /** Ends the drag under way as if its pointer was cancelled. */
  cancelDrag: (() => void) | null;
  /** A V1 clip that is being moved is only drawn `dt` seconds away until its release. */
  carried: { sel: Selection; dt: number } | null;
  /** Where the last click on a block has left the playhead. */
  clickedAt?: number;
  /** The red lines that were there when an item was selected last. */
  pickedWith?: TimeRange | null | undefined;
  /** Keeps the caption that is being typed on its lane. */
  endTyping?: (() => void) | null;
  hoverAt: number | null;
  /** The words about the range that the agent has not got yet: a look at the film must not cost them. */
  question?: string;
  clipboard: Copied[];
  /** By file path; null while asked for, and after a failure. */
  readonly strips: Map<string, Strip | null>;
  readonly stills: Map<string, Strip | null>;
  readonly peaks: Map<string, Float32Array | null>;
  sourceBar?: { bar: HTMLElement; item: VideoFile };
  aiSyncTimer?: ReturnType<typeof setTimeout>;
}

const views = new WeakMap<object, TimelineView>();

export function viewOf({ film }: TimelineHost): TimelineView {
  const view = views.get(film) ?? {
    paint() {},
    draw() {},
    paintRange() {},
    paintSource() {},
    end: 0,
    length: 0,
    left: 0,
    width: 0,
    cancelDrag: null,
    carried: null,
    hoverAt: null,
    clipboard: [],
    strips: new Map(),
    stills: new Map(),
    peaks: new Map(),
  };
  views.set(film, view);
  return view;
}

export const repaint = (host: TimelineHost): void => viewOf(host).paint();

/** After the selection or the red lines changed: the Properties and the agents' snapshot show them too. */
export function selectionChanged(host: TimelineHost): void {
  repaint(host);
  host.videoPaintPanel();
}

/** After the person has selected something on the lanes. */
export function picked(host: TimelineHost): void {
  viewOf(host).pickedWith = host.film.range;
  selectionChanged(host);
}

export const say = (host: TimelineHost, key: string, params?: Params): void =>
  flashStatus(t(key, params), host.studio.sheet);

/**
 * Ends an edit of the record: says why it, or a part of it, was refused, and shows what changed. A video that stands
 * in the monitor, such as the film as it was built before, gives way unless it `stays`.
 */
export function settle(host: TimelineHost, changed: unknown, stays = false): boolean {
  const refusal = cutRefusal(host.film);
  if (changed && !stays) host.videoLeaveSource();
  if (changed) host.videoCutChanged();
  // A refusal may have put an earlier record back.
  else if (refusal) selectionChanged(host);
  if (refusal) say(host, refusal, { n: CUT_MARKS_MAX });
  return !!changed;
}

/** One undo step of the person's, with all that follows it. */
export const vtlEdit = (host: TimelineHost, action: () => unknown): boolean =>
  settle(host, cutStep(host.film, action));

export function seek(host: TimelineHost, time: number): void {
  host.progPause();
  host.progSeek(time);
}
