// Before a video job runs: are its files there, and what does it cost.
import { basename } from 'node:path';
import { AUDIO_RE, IMG_RE } from '../../../../shared/media/names.ts';
import type { Quote } from '../../../../shared/media/runs.ts';
import { cutNormalize } from '../../../../shared/montage/normalize.ts';
import type { EditJob, SubtitleLine, VideoJob } from '../../../../shared/video/video-jobs.ts';
import { VIDEO_RE } from '../../../../shared/video/video-library.ts';
import { t } from '../../../core/i18n.ts';
import { has, isSilent, knownDuration, mp4Seconds, withDurations } from '../../media/media-ffmpeg.ts';
import type { FailedPlan, ReadyPlan } from '../../media/media-job-files.ts';
import { sellQuote } from '../../media/media-prices.ts';
import { videoQuote, wsKey } from '../../media/media-route.ts';
import { EDITS, hasT2v, normalizeVideo, quoteVideo } from '../../media/media-video-models.ts';
import { isTaken } from '../../media/taken-tasks.ts';
import { dirsOf, fileIn, type VideoDirs } from '../video-folders.ts';
import { knownSubs } from '../video-index.ts';

/** The paths of a job's photo, song and source video; empty where it has none. */
interface Inputs {
  readonly img: string;
  readonly song: string;
  readonly src: string;
  /** The source's length. */
  readonly seconds: number;
}

export interface VideoPlan extends ReadyPlan<VideoJob>, Inputs {
  readonly d: VideoDirs;
  /** The folder name of the chat whose film it is for. */
  readonly chat: string;
  /** The text of a clip that was transcribed before: it costs nothing more. */
  readonly known: readonly SubtitleLine[] | undefined;
  /** WaveSpeed's price; `cost` is this very record when WaveSpeed goes first. */
  readonly ws: Quote;
}

const FREE: Quote = { each: 0, total: 0, count: 1 };
const NONE: Inputs = { img: '', song: '', src: '', seconds: 0 };

/** From the file itself: agents can write the index, and an edit is priced by its length. */
export const secondsOf = (src: string): number => Math.max(mp4Seconds(src), knownDuration(src));

/** Has ffprobe measure a file, so that `secondsOf` knows it even where the header tells nothing, or too little. */
export async function measure(src: string): Promise<void> {
  if (src && has()) await withDurations([{ path: src }]);
}

function editInputs(d: VideoDirs, job: EditJob): Inputs | string {
  const src = fileIn(d.video, job.video, VIDEO_RE);
  if (!src) return 'main.mvideo.noVideo';
  if (job.kind === 'sound' && !has()) return 'main.mvideo.noFfmpeg';
  const seconds = secondsOf(src);
  if (!seconds) return 'main.mvideo.badFile';
  if ((job.kind === 'dub' || job.kind === 'subs') && isSilent(src)) return 'main.mvideo.fixNoAudio';
  return job.kind === 'nobg' && seconds > EDITS.nobg.max + 0.5
    ? 'main.mvideo.nobgLong'
    : { ...NONE, src, seconds };
}

/** A montage replaces the person's film, which one without a usable clip would only empty. */
const hasClips = (d: VideoDirs, cut: unknown): boolean =>
  cutNormalize(cut).clips.some(({ name, image }) =>
    image ? fileIn(d.media, name, IMG_RE) : fileIn(d.video, name, VIDEO_RE),
  );

/** A text is the key of the reason why the job can't run. */
function inputsOf(d: VideoDirs, job: VideoJob): Inputs | string {
  if (job.kind === 'timeline') return NONE;
  if (job.kind === 'montage') return hasClips(d, job.cut) ? NONE : 'main.mvideo.noClips';
  if (job.kind !== 'video' && job.kind !== 'talk') return editInputs(d, job);
  if (job.kind === 'video' && !job.image && hasT2v(job)) return NONE;
  const img = fileIn(d.media, job.image, IMG_RE);
  if (!img) return 'main.mvideo.noImage';
  if (job.kind === 'video') return { ...NONE, img };
  const song = fileIn(d.sound, job.audio, AUDIO_RE);
  if (!song) return 'main.mvideo.noAudio';
  return has() ? { ...NONE, img, song } : 'main.mvideo.noFfmpeg';
}

export function planVideo(dir: string, raw: unknown): VideoPlan | FailedPlan<VideoJob> {
  const job = normalizeVideo(raw);
  const d = dirsOf(dir);
  const found = inputsOf(d, job);
  const isMissing = typeof found === 'string';
  if (isMissing && !(isTaken(raw) && job.kind !== 'subs')) return { job, error: t(found) };
  const inputs = isMissing ? NONE : found;
  // Whoever names the language wants another text.
  const known = job.kind === 'subs' && !job.lang && inputs.src ? knownSubs(d, inputs.src) : undefined;
  const ws = known ? FREE : quoteVideo(job, inputs.seconds);
  const cost = job.kind === 'video' ? videoQuote(job, !!inputs.img, ws) : ws;
  return { job, d, chat: basename(dir), ...inputs, known, ws, cost, quote: sellQuote('video', cost) };
}

/** Uploads go to WaveSpeed only. */
export const hasKey = ({ cost, ws, img }: VideoPlan): boolean => !!wsKey('video') || (cost !== ws && !img);
