// The Video section's files, runs and exports, as they cross between the services and the window.
import type { LibraryFile, MediaJobCard, MediaSpendState, RunFailure, RunProgress } from '../media/runs.ts';
import type { SubtitleLine, VideoCatalog, VideoJob } from './video-jobs.ts';

export const VIDEO_RE = /\.(mp4|mov|m4v)$/i;

export const FIX_MODES = ['stab', 'denoise', 'voice'] as const;
export type FixMode = (typeof FIX_MODES)[number];

export interface MediaInfo {
  /** Seconds by which the picture starts after the sound, as in a camera's recording; negative when before. */
  readonly lead: number;
  readonly duration: number;
  /** As the picture is shown: a phone stores an upright video lying on its side. */
  readonly width: number;
  readonly height: number;
  /** How its colours are coded, in ffmpeg's words; a video that doesn't say is taken as a player takes it. */
  readonly matrix: 'bt709' | 'bt601' | 'bt2020';
  readonly video: boolean;
  readonly audio: boolean;
}

/** What the index says of a video. */
export interface VideoEntry {
  /** A job's kind, or `montage`, `import`, `shoot`, `fix`. */
  kind?: string;
  title?: string;
  /** The model's label; empty for work done on this computer. */
  model?: string;
  prompt?: string;
  ratio?: string;
  resolution?: string;
  /** False when the model made no sound. */
  audio?: boolean;
  price?: number;
  at?: number;
  /** The file name of an edit's source, or of a singing portrait's song. */
  source?: string;
  duration?: number;
  /** The picture's width for each unit of its height. */
  shape?: number;
  /** The file's size when its length was measured. */
  measured?: string;
  /** Name and content of the person's file that was copied in. */
  origin?: string;
  /** How many clips a montage has. */
  clips?: number;
  /** The frames of each second of a montage. */
  fps?: number;
  /** Whether its captions stand in its picture. */
  captions?: boolean;
  subs?: readonly SubtitleLine[];
  fix?: FixMode;
  fixOf?: string;
  /** The chats whose films are still to get it, or its subtitles: the names of their folders, with a slash between them. */
  joins?: string | undefined;
}

export const chatsAwaiting = ({ joins }: VideoEntry = {}): string[] => joins?.split('/') ?? [];

/** A video for the film's end, or the subtitles of one. */
export interface Joining {
  readonly name: string;
  readonly subs: readonly SubtitleLine[] | undefined;
}

export interface VideoListItem extends LibraryFile {
  readonly meta: VideoEntry;
}

/** A file of the Sound folder, as the timeline is offered it. */
export interface MusicItem {
  readonly name: string;
  readonly path: string;
  readonly title: string;
  duration: number;
  readonly kind: string;
  readonly own: boolean;
  readonly voice: string;
  readonly voiceName: string;
}

/** A film or an export that was being made when the workspace ended, or a film that could not be built. */
export interface CutOffFilm {
  readonly id: string;
  readonly title: string;
  /** Not an export of one video of the library. */
  readonly isFilm: boolean;
  /** Of a download: the size of its picture, "1280×720", where it has one. */
  readonly download?: string | undefined;
  /** Why it could not be built. */
  readonly why?: string | undefined;
}

export interface VideoListing {
  readonly dir: string;
  readonly jobsDir: string;
  /** Where a film's sounds and photos lie. */
  readonly soundDir: string;
  readonly photoDir: string;
  /** Oldest first. */
  readonly items: readonly VideoListItem[];
  /** A file is still being written: ask again in a few seconds. */
  readonly pending: boolean;
  readonly jobs: readonly MediaJobCard<VideoJob>[];
  readonly cutOff: readonly CutOffFilm[];
  readonly music: readonly MusicItem[];
  /** What the person reads of the videos that are on their way into the library. */
  readonly coming: readonly string[];
  /** Others were being copied in when the workspace ended: `videoImportRest` goes on with them. */
  readonly rest: boolean;
  /** What the person calls the videos and sounds that are away, by file name. */
  readonly awayTitles: Readonly<Record<string, string>>;
  readonly catalog: VideoCatalog;
  readonly spend: MediaSpendState;
  readonly key: boolean;
  readonly ffmpeg: boolean;
}

export type VideoRunResult =
  | RunFailure
  | {
      readonly ok: true;
      /** The new video; after subtitles their source. */
      readonly file: string;
      readonly subs?: readonly SubtitleLine[];
      readonly paid: number;
      readonly spend: MediaSpendState;
    };

/** `pct` is the done share, 0 to 1, of a render, an export or a recording's conversion. */
export type VideoProgress = (RunProgress | { readonly type: 'pct'; readonly pct: number }) & {
  readonly id: string;
};

/** Work of ffmpeg that gave nothing. A stop has no text, and neither has a refused argument. */
export interface WorkFailure {
  readonly ok: false;
  readonly stopped?: boolean;
  /** The disk is full, or its folder is gone. */
  readonly unwritten?: boolean | undefined;
  readonly error?: string;
}

export const EXPORT_FORMATS = {
  video: ['mp4', 'mov', 'webm', 'gif'],
  photo: ['jpg', 'png'],
  audio: ['mp3', 'm4a', 'wav'],
} as const;
export const EXPORT_FITS = ['cover', 'contain', 'blur'] as const;
export const EXPORT_QUALITY = ['normal', 'high', 'max'] as const;
export const EXPORT_SIDE_MAX = 4096;

export interface ExportRequest {
  readonly tab?: keyof typeof EXPORT_FORMATS;
  readonly src?: string;
  /** The second of a still frame. */
  readonly at?: number;
  readonly name?: string;
  readonly w?: number;
  readonly h?: number;
  readonly fit?: string;
  readonly fps?: number;
  readonly quality?: string;
  readonly format?: string;
  readonly audio?: boolean;
  /** `burn` burns in the subtitle file that lies beside the source. */
  readonly subs?: string;
  /** A folder that the person picked in the export's own dialog. */
  readonly dest?: string;
}

export interface ExportInfo extends MediaInfo {
  /** `srtFile`: a subtitle file lies beside the source; `srt`: and this ffmpeg can burn it in. */
  readonly srt: boolean;
  readonly srtFile: boolean;
  readonly dest: string;
  /** Of a film that was built here. */
  readonly built?: { readonly fps: number; readonly bytes: number };
}

type Choices = Required<Pick<ExportRequest, 'tab' | 'format' | 'quality' | 'audio' | 'w' | 'h' | 'fps'>>;

/** Whether this is the form in which a film was built: then it is copied. The library's own are a little better than `high`. */
export const isLibraryForm = (
  { tab, format, quality, audio, w, h, fps }: Choices,
  film: { readonly w: number; readonly h: number; readonly fps: number },
): boolean =>
  [tab, format].join() === 'video,mp4' &&
  quality !== 'max' &&
  audio &&
  [w, h, fps].join() === [film.w, film.h, film.fps].join();

export interface Exported {
  readonly ok: true;
  readonly path: string;
  readonly size: number;
}
