// The Video section of one studio: what it remembers, and how its modules reach each other.
import type { MontageResult } from '../../shared/channels/video.ts';
import type { MediaJobCard, Quote } from '../../shared/media/runs.ts';
import type { Caption, Selection, TimeRange, VideoFile } from '../../shared/montage/record.ts';
import type { VideoDraft } from '../../shared/video/video-draft.ts';
import type { EditKind, VideoCatalog, VideoJob } from '../../shared/video/video-jobs.ts';
import type { CutOffFilm, MusicItem, VideoListItem } from '../../shared/video/video-library.ts';
import { t } from '../base/i18n.ts';
import { type MediaParts, mediaShows, mediaState } from '../media/media-state.ts';
import { type RunRecord, studioRuns } from '../media-kit/progress.ts';
import type { StudioState } from '../studio/studio-state.ts';
import type { TimelineHost, TimelineState } from '../timeline/index.ts';
import { type SceneSeries, storedFilms } from './runs/unfinished.ts';
import { shareFilm } from './shared-film.ts';
import { type VideoTab, videoPrefs } from './video-prefs.ts';

/** What the window reads of a job. `clip` is the clip of the timeline that is to take the result. */
export interface VideoOrder {
  readonly kind: string;
  readonly prompt?: string;
  /** Of a film that is saved for the person, not among the clips: its size, if one was chosen. */
  readonly download?: string | undefined;
  /** Of an edit. */
  readonly video?: string;
  readonly clip?: Selection | undefined;
}

export interface VideoRun extends RunRecord {
  readonly job: VideoOrder;
}

/** The form of an AI edit of the chosen video. */
export interface OpenEdit {
  readonly kind: EditKind;
  readonly clip?: Selection | undefined;
  prompt: string;
  duration: number;
  target: string;
  lang: string;
}

/** A price that waits for the person's yes. */
export interface PriceCard {
  readonly job: VideoOrder;
  readonly quote: Quote | undefined;
  readonly note?: string;
  run(): unknown;
}

/** A module adds its own fields with `declare module './video-state.ts' { interface VideoState { … } }`. */
export interface VideoState extends TimelineState {
  items: readonly VideoListItem[];
  music: readonly MusicItem[];
  /** The titles of videos that are being copied in. */
  coming: readonly string[];
  luts: readonly string[];
  cat: VideoCatalog | null;
  /** None until the first list has come. */
  dirs: Readonly<Record<'video' | 'jobs' | 'sound' | 'photo', string>> | null;
  /** Whether there is a key for paid runs. */
  key: boolean;
  /** Shown instead of the middle. */
  error: string;
  /** The path of the chosen video. Empty once that was thrown away: the next press would hit one that took its place. */
  cur: string | null;
  /** The name of a photo that the next reload puts at the end of V1. */
  toCut: string;

  /** Agents' jobs that wait for the person, and by path what all that were taken up said. */
  jobs: MediaJobCard<VideoJob>[];
  seenJobs: Map<string, string>;
  running: Map<string, VideoRun>;
  confirm: PriceCard | null;
  /** Films of scenes that ended half-way. Each goes on from its card, whatever else is ordered meanwhile. */
  unfinished: SceneSeries[];
  /** Films and exports that the workspace's last end cut off. */
  cutOff: readonly CutOffFilm[];
  edit: OpenEdit | null;
  promptBusy: boolean;
  scenesBusy: boolean;

  tab: VideoTab;
  side: 'props' | 'ai';
  libOff: boolean;
  sideOff: boolean;
  /** The height in pixels that the timeline's lanes need. */
  tlNeed?: number;
  draft: VideoDraft;
  /** The unfolded blocks of the create panel and the Properties. */
  open: Record<string, boolean>;
  textDraft: Omit<Caption, 'id' | 'grp' | 'at'>;

  /** The window's storage held a montage of this studio, which wins over a file that isn't newer. */
  cutLocal: boolean;
  /** Its file has been there: where that is gone, it may come back. */
  cutOnDisk: boolean;
  /** The montage as last stored, and when it came to differ from the one before. */
  cutChanged: { readonly text: string; readonly at: number };
  cutRead: boolean;
  /** The montage as it was last read from its file or written there, and that file's text. */
  cutSaved?: string;
  cutFile?: string;
  cutTimer?: number;
  cutWarned?: boolean;
}

/**
 * The first argument of the section's functions. Painting imports the handlers, so a handler reaches
 * the painting through this record. `video-section.ts` fills it.
 */
export interface VideoHost extends TimelineHost {
  readonly film: VideoState;
  /** All windows on this film, this one first. */
  windows(): readonly VideoHost[];
  /** Repaints the middle, the timeline and the panels. */
  videoPaint(): void;
  videoPaintMain(): void;
  /** Draws the monitor's frame again after a change of the montage that is no undo step yet. */
  readonly progShow: () => void;
  /** `orders`: the files of the agents' jobs that asked for it. */
  videoMontage(range?: TimeRange, orders?: readonly string[]): Promise<MontageResult>;
}

/** Where the film is open now: during a long wait its studio may have been closed, and opened again. */
export const openHost = (host: VideoHost): VideoHost | undefined =>
  host.windows().find((each) => each.live());

/** The window itself or, once it is closed, another in which the same film has been open all the time. */
export const windowOn = (host: VideoHost): VideoHost | undefined =>
  host.windows().find((each) => each.live() && each.film.cut === host.film.cut);

declare module '../media/media-state.ts' {
  interface MediaState {
    vid?: VideoState;
  }
}

export function videoState(studio: StudioState): VideoState {
  const media = mediaState(studio);
  media.vid ??= shareFilm(studio, {
    ...videoPrefs(studio.folder),
    studio: studio.folder,
    items: [],
    music: [],
    coming: [],
    awayTitles: {},
    photos: [],
    luts: [],
    cat: null,
    dirs: null,
    key: true,
    ffmpeg: true,
    error: '',
    cur: null,
    toCut: '',
    jobs: [],
    seenJobs: new Map(),
    running: studioRuns('video', studio.folder),
    confirm: null,
    unfinished: storedFilms(studio.folder),
    cutOff: [],
    edit: null,
    promptBusy: false,
    scenesBusy: false,
    posters: new Map(),
    thumbs: new Map(),
    source: false,
    tool: 'select',
    magnet: true,
    link: true,
    pps: 60,
    hist: [],
    redo: [],
    fitNext: true,
    prog: { T: 0, playing: false, shuttle: 0 },
    open: { frame: true, talk: true, prompt: true, more: true },
    cutRead: false,
  });
  return media.vid;
}

/** The section's panes while it is shown. Whoever paints asks this first: work may end behind another section. */
export const videoParts = ({ studio }: VideoHost): MediaParts | null =>
  mediaShows(studio, 'video') ? mediaState(studio).el : null;

export const videoItem = (film: VideoState, path: string | null | undefined): VideoListItem | undefined =>
  film.items.find((item) => item.path === path);

export const videoTitleOf = ({ name, meta }: VideoFile): string =>
  meta?.title || name.replace(/\.[^.]+$/, '');

/** With its kind, so that the edited copies of one clip stay apart. */
export function videoLabel(item: VideoFile): string {
  const kind = item.meta?.kind ?? 'video';
  const isPlain = ['video', 'import', 'montage'].includes(kind);
  return isPlain ? videoTitleOf(item) : `${videoTitleOf(item)} · ${t(`mvideo.kind.${kind}`)}`;
}
