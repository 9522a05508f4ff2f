// The Video section of a studio. `dir` is a chat's studio folder, `file` a path, `name` a file's bare name.
import type { Imported, MediaAnswer, MediaSpendState, Quote, RunOptions, Trashed } from '../media/runs.ts';
import type {
  Exported,
  FixMode,
  Joining,
  VideoListing,
  VideoProgress,
  VideoRunResult,
  WorkFailure,
} from '../video/video-library.ts';
import { BARE_NO, event, invoke } from './contract.ts';

/** For several scenes one permit covers them all. `overLimit`: why they don't all fit today. */
export type VideoQuote = Quote & {
  readonly needConfirm?: boolean;
  readonly permit?: string;
  readonly overLimit?: string;
  readonly spend: MediaSpendState;
};
export type VideoStrip = { readonly url: string; readonly n: number; readonly w: number; readonly h: number };
/** `data` is base64: one byte for each peak, 255 at the loudest. */
type VideoPeaks = { readonly ok: true; readonly perSec: number; readonly data: string };
/** `data` is mono 16-bit little-endian PCM, at most 30 s. */
type ScrubChunk = { readonly ok: true; readonly rate: number; readonly data: Uint8Array };
/** `lacking`: how many bytes must be freed on the disk first, or 0. */
export type VideoCopy =
  { readonly ok: true; readonly url: string } | { readonly ok: false; readonly lacking?: number };
/** `kept`: the raw recording, which could not be converted. */
export type RecordingSaved =
  { readonly ok: true; readonly file: string } | (WorkFailure & { readonly kept?: string });
/** `again`: the copy was made before. `busy`: it is being made. */
export type Repaired =
  | { readonly ok: true; readonly name: string; readonly again?: true }
  | (WorkFailure & { readonly busy?: true });
/** With export options the film is the export's `path`, else a new `file` of the library. */
export type MontageResult =
  | (({ readonly ok: true; readonly file: string } | Exported) & {
      /** The names of files that are away: the film is black and silent in their place. */
      readonly missing?: readonly string[];
    })
  | WorkFailure;

type Names = { readonly items: readonly string[] };
type Text = { readonly text: string };
type Pauses = { readonly list: readonly (readonly [start: number, end: number])[] };

const NOTHING = { foreign: null };
const NO = { foreign: false };

export const videoBridge = {
  videoList: invoke<[dir: string], MediaAnswer<VideoListing>>('video:list', {
    foreign: (t) => ({ ok: false, error: t('studio.projectOff') }),
  }),
  /** The address under which a player streams the file, until the workspace quits. `badly`: without its sound, or with combs. */
  videoUrl: invoke<[file: string], MediaAnswer<{ readonly url: string; readonly badly?: boolean }>>(
    'video:url',
    BARE_NO,
  ),
  /** The same of a small copy, for a video that the player can't show or sound well. It may take minutes to make. One made ahead leaves more of the disk free. */
  videoCopy: invoke<[file: string, isAhead?: boolean], VideoCopy>('video:copy', BARE_NO),
  /** A JPEG data address. With a whole `second` it shows what the file shows there. */
  videoPoster: invoke<[file: string, second?: number], string | null>('video:poster', NOTHING),
  videoStrip: invoke<[file: string], VideoStrip | null>('video:strip', NOTHING),
  videoQuote: invoke<[dir: string, job: object, scenes?: number], MediaAnswer<VideoQuote>>(
    'video:quote',
    BARE_NO,
  ),
  videoRun: invoke<[id: string, dir: string, job: object, options?: RunOptions], VideoRunResult>(
    'video:run',
    BARE_NO,
  ),
  /** `job` is what `cutJob` makes; with `exp`, an export request, the film goes straight into the export file. */
  videoMontage: invoke<[id: string, dir: string, job: object], MontageResult>('video:montage', BARE_NO),
  /** Makes what an end of the workspace cut off. `film` is from the listing; `now`, a job, is its film as it is by now. */
  videoAgain: invoke<[id: string, dir: string, film: string, now?: object], MontageResult>(
    'video:again',
    BARE_NO,
  ),
  /** The person doesn't want it any more. */
  videoLetGo: invoke<[dir: string, film: string], boolean>('video:letGo', NO),
  /** `id` is a run's, or the folder of the library into which videos are being copied. */
  videoStop: invoke<[id: string], boolean>('video:stop', NO),
  onVideoProgress: event<[progress: VideoProgress]>('video:progress'),
  videoJobMark: invoke<
    [dir: string, jobPath: string, status: 'canceled' | 'applied' | 'failed'],
    MediaAnswer
  >('video:jobMark', BARE_NO),
  /** Notes in the job's file what became of the film that its agent asked for. */
  videoJobFilm: invoke<[dir: string, jobPath: string, film: MontageResult], MediaAnswer>(
    'video:jobFilm',
    BARE_NO,
  ),
  /** The system's dialog asks for videos and photos. Closed without a choice, it answers none. */
  videoChoose: invoke<[], readonly string[]>('video:choose', { foreign: [] }),
  /** `toFilm`: `videoJoining` then names them for this studio's film. */
  videoImport: invoke<[dir: string, paths: readonly string[], name?: string, toFilm?: boolean], Imported>(
    'video:import',
    BARE_NO,
  ),
  /** Goes on with the copying that an end of the workspace cut off. */
  videoImportRest: invoke<[dir: string], Imported>('video:importRest', BARE_NO),
  /** Tells each once, whoever asks. */
  videoJoining: invoke<[dir: string], readonly Joining[]>('video:joining', { foreign: [] }),
  videoSaveAs: invoke<[file: string], MediaAnswer<{ readonly path: string }>>('video:saveAs', BARE_NO),
  videoTrash: invoke<[dir: string, file: string], Trashed>('video:trash', BARE_NO),

  videoCamAccess: invoke<[], 'granted' | 'denied'>('video:camAccess', { foreign: 'denied' }),
  videoOpenPrivacy: invoke<[what: 'screen' | 'mic' | 'camera'], boolean>('video:openPrivacy', NO),
  videoShootAwake: invoke<[on: boolean], boolean>('video:shootAwake', NO),
  videoRecOpen: invoke<[dir: string], MediaAnswer<{ readonly token: string }>>('video:recOpen', BARE_NO),
  /** True when this piece and all before it are on disk. */
  videoRecChunk: invoke<[token: string, bytes: Uint8Array], boolean>('video:recChunk', NO),
  /** What was recorded has been saved in another way. */
  videoRecDrop: invoke<[token: string], boolean>('video:recDrop', NO),
  /** `copy`: the picture is H.264 already. */
  videoSaveRecord: invoke<
    [dir: string, token: string, title: string, sec: number, id: string, copy: boolean],
    RecordingSaved
  >('video:saveRecord', BARE_NO),

  /** `id` is for its progress and `videoStop`. */
  videoFix: invoke<[dir: string, name: string, mode: FixMode, id: string], Repaired>('video:fix', BARE_NO),
  videoSilences: invoke<
    [dir: string, where: 'video' | 'sound', name: string, from?: number, to?: number],
    MediaAnswer<Pauses>
  >('video:silences', BARE_NO),
  videoCleanSound: invoke<[dir: string, name: string, id: string], Repaired>('video:cleanSound', BARE_NO),

  videoSaveCut: invoke<[dir: string, text: string], MediaAnswer>('video:saveCut', BARE_NO),
  /** The text is empty when there is no montage. */
  videoLoadCut: invoke<[dir: string], MediaAnswer<Text>>('video:loadCut', BARE_NO),
  videoSaveTimeline: invoke<[dir: string, text: string], MediaAnswer>('video:saveTimeline', BARE_NO),

  videoPeaks: invoke<[file: string], VideoPeaks | null>('video:peaks', NOTHING),
  videoScrubPcm: invoke<[file: string, second: number], ScrubChunk | null>('video:scrubPcm', NOTHING),

  videoLuts: invoke<[dir: string], MediaAnswer<Names>>('video:luts', BARE_NO),
  videoLutText: invoke<[dir: string, name: string], MediaAnswer<Text>>('video:lutText', BARE_NO),
  videoLutImport: invoke<[dir: string], MediaAnswer<Names>>('video:lutImport', BARE_NO),
};
