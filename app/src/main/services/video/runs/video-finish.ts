// A provider's paid output becomes a video of the library.
import { writeFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { RunFailure } from '../../../../shared/media/runs.ts';
import { cutFxNorm } from '../../../../shared/montage/normalize.ts';
import { even } from '../../../../shared/video/numbers.ts';
import type { SubtitleLine } from '../../../../shared/video/video-jobs.ts';
import type { MediaInfo, VideoEntry } from '../../../../shared/video/video-library.ts';
import { t } from '../../../core/i18n.ts';
import { sniffAudio } from '../../media/file-types.ts';
import { type FfResult, mp4Seconds, mux, probe, whenComplete } from '../../media/media-ffmpeg.ts';
import { saveFile } from '../../media/media-files.ts';
import { failure } from '../../media/media-net.ts';
import { labelOf, videoMeta } from '../../media/media-video-models.ts';
import { VIDEO_MAX_BYTES } from '../../media/provider-tasks.ts';
import { save as saveSound } from '../../media/sound/sound-folder.ts';
import { wsOutputBytes } from '../../media/wavespeed.ts';
import { renderTimeline } from '../media-montage.ts';
import { ffFailure } from '../progress.ts';
import type { RenderClip } from '../render/render-spec.ts';
import { NO, newName, sniffVideo, stemOf } from '../video-folders.ts';
import { enter, titleOf } from '../video-index.ts';
import { soundIndexOf } from '../video-listing.ts';
import type { VideoPlan } from './video-plan.ts';

export interface VideoMade {
  readonly ok: true;
  /** The new video; after subtitles their source. */
  readonly file: string;
  readonly paid: number;
  readonly subs?: readonly SubtitleLine[];
  readonly srt?: string;
  readonly text?: string;
}

interface Finishing {
  readonly plan: VideoPlan;
  readonly ac: AbortController;
  readonly paid: number;
  /** The run's temporary folder, and in it a singing portrait's piece of the song. */
  readonly folder: string;
  readonly part: string;
}

function entryOf({ plan: { job, d, src, song }, paid }: Finishing): VideoEntry {
  const made = { ...videoMeta(job, labelOf(job)), price: paid };
  if (src) return { ...made, source: basename(src), title: job.title || titleOf(d, src) };
  return song ? { ...made, source: basename(song), title: job.title || stemOf(song) } : made;
}

function wholeClip(file: string, video: MediaInfo): RenderClip {
  return {
    file,
    video,
    from: 0,
    to: video.duration,
    speed: 1,
    ramp: 0,
    vol: 100,
    gap: 0,
    tr: null,
    off: false,
    fx: cutFxNorm({}),
  };
}

/** Some models answer an extension with the whole clip, some with the new piece only: that is put behind its source. */
async function joinExtension({ plan, ac }: Finishing, piece: string, out: string): Promise<FfResult> {
  const seconds = mp4Seconds(piece);
  if (!seconds || seconds >= plan.seconds + 0.5) return NO;
  const [first, second] = await Promise.all([probe(plan.src, ac.signal), probe(piece, ac.signal)]);
  if (!first || !second) return NO;
  const clips = [wholeClip(plan.src, first), wholeClip(piece, second)];
  const spec = { w: even(first.width), h: even(first.height), fps: 30, clips };
  return whenComplete(out, (partial) => renderTimeline(spec, partial, ac.signal));
}

/** The sound is paid for: when it can't be laid under its clip, it goes among the library's sounds. */
function keepSound(
  finishing: Finishing,
  sound: { buf: Buffer; ext: string },
  failed: RunFailure,
): RunFailure {
  const { d, job } = finishing.plan;
  const { title = '', model = '' } = entryOf(finishing);
  const kind = job.kind === 'dub' ? 'speech' : 'sfx';
  const meta = { kind, title, model, price: finishing.paid, at: Date.now() } as const;
  if (!saveSound({ ...d, index: soundIndexOf(d) }, sound, meta)) return failed;
  return { ...failed, error: `${t('main.mvideo.soundKept', { title })} ${failed.error ?? ''}`.trim() };
}

/** Makes `out` of the output's bytes; nothing is answered when that went well. */
async function store(finishing: Finishing, bytes: Buffer, out: string): Promise<RunFailure | undefined> {
  const { plan, ac, folder, part } = finishing;
  const { kind } = plan.job;
  const output = join(folder, 'output');
  const worked = (work: () => Promise<FfResult>): Promise<FfResult> =>
    writeFile(output, bytes).then(work, (error: Error) => ({ ok: false, error: error.message }));

  // A dub may come back as sound alone.
  if (kind === 'sound' || (kind === 'dub' && sniffAudio(bytes))) {
    const type = sniffAudio(bytes);
    if (!type) return failure('main.ws.notAudio');
    const laid = await worked(() => mux(plan.src, output, out, ac.signal));
    return laid.ok ? undefined : keepSound(finishing, { buf: bytes, ext: type.ext }, ffFailure(laid));
  }
  if (!sniffVideo(bytes)) return failure('main.mvideo.badFile');
  // The video is paid for: when the song or the source can't be added, it is saved as it came.
  if (kind === 'talk' && (await worked(() => mux(output, part, out, ac.signal))).ok) return undefined;
  if (kind === 'extend' && (await worked(() => joinExtension(finishing, output, out))).ok) return undefined;
  return saveFile(out, bytes) ? undefined : failure('main.mstudio.saveFail');
}

export async function finish(finishing: Finishing, output: unknown): Promise<VideoMade | RunFailure> {
  const { plan, ac, paid } = finishing;
  const got = await wsOutputBytes(output, ac, undefined, VIDEO_MAX_BYTES);
  if (!got.ok) return got;
  const file = newName(plan.d);
  const failed = file ? await store(finishing, got.buf, file) : failure('main.mstudio.saveFail');
  if (failed) return failed;
  enter(plan.d, file, entryOf(finishing));
  return { ok: true, file, paid };
}
