// A provider's paid output becomes a video of the library.
import { rm, writeFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { isNoSpace } from '../../../../shared/errors.ts';
import type { RunFailure } from '../../../../shared/media/runs.ts';
import { cutFxNorm } from '../../../../shared/montage/normalize.ts';
import { even } from '../../../../shared/video/numbers.ts';
import type { SubtitleLine } from '../../../../shared/video/video-jobs.ts';
import type { MediaInfo, VideoEntry } from '../../../../shared/video/video-library.ts';
import { t } from '../../../core/i18n.ts';
import { whyNotSaved } from '../../../core/not-saved.ts';
import { sniffAudio } from '../../media/file-types.ts';
import { type FfResult, mp4Seconds, mux, probe, whenComplete } from '../../media/media-ffmpeg.ts';
import { newPath, saveFile } from '../../media/media-files.ts';
import { failure, STOPPED } from '../../media/media-net.ts';
import { labelOf, videoMeta } from '../../media/media-video-models.ts';
import type { PaidFile } from '../../media/paid-files.ts';
import type { Run } from '../../media/paid-runs.ts';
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
  readonly run: Pick<Run<VideoPlan>, 'plan' | 'ac' | 'keep'>;
  readonly paid: number;
  /** The run's temporary folder, and in it a singing portrait's piece of the song. */
  readonly folder: string;
  readonly part: string;
}

type Stored = { readonly ok: true; readonly file: string } | RunFailure;

function entryOf({ run, paid }: Finishing): VideoEntry {
  const { job, src, song } = run.plan;
  const made = { ...videoMeta(job, labelOf(job)), price: paid };
  if (src) return { ...made, source: basename(src), title: job.title || titleOf(src) };
  return song ? { ...made, source: basename(song), title: job.title || stemOf(song) } : made;
}

const datedEntry = (finishing: Finishing): VideoEntry => ({ ...entryOf(finishing), at: Date.now() });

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
async function joinExtension({ run }: Finishing, piece: string, out: string): Promise<FfResult> {
  const { plan, ac } = run;
  const added = plan.job.kind === 'extend' ? plan.job.duration : 0;
  const seconds = mp4Seconds(piece);
  if (!seconds || seconds > added + plan.seconds / 2) return NO;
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
): RunFailure | undefined {
  const { d, job } = finishing.run.plan;
  const { title = '', model = '' } = entryOf(finishing);
  const kind = job.kind === 'dub' ? 'speech' : 'sfx';
  const meta = { kind, title, model, price: finishing.paid, at: Date.now() } as const;
  if (!saveSound({ ...d, index: soundIndexOf(d) }, sound, meta)) return undefined;
  return { ...failed, error: `${t('main.mvideo.soundKept', { title })} ${failed.error ?? ''}`.trim() };
}

/** Makes a file of the library from the output's bytes. Nothing while none can be written. */
async function store(finishing: Finishing, bytes: Buffer): Promise<Stored | undefined> {
  const { run, folder, part } = finishing;
  const { plan, ac } = run;
  const { kind } = plan.job;
  const file = newName(plan.d);
  if (!file) return undefined;
  const made = { ok: true, file } as const;
  const output = join(folder, 'output');
  const worked = (work: () => Promise<FfResult>): Promise<FfResult> =>
    writeFile(output, bytes)
      .then(work, (error) => ({ ok: false, unwritten: isNoSpace(error), error: whyNotSaved(error) }))
      .finally(() => rm(output, { force: true }));

  // A dub may come back as sound alone.
  if (kind === 'sound' || (kind === 'dub' && sniffAudio(bytes))) {
    const type = sniffAudio(bytes);
    if (!type) return failure('main.ws.notAudio');
    const laid = await worked(() => mux(plan.src, output, file, ac.signal));
    if (laid.ok) return made;
    return laid.unwritten ? undefined : keepSound(finishing, { buf: bytes, ext: type.ext }, ffFailure(laid));
  }
  if (!sniffVideo(bytes)) return failure('main.mvideo.badFile');
  const finished: FfResult =
    (kind === 'talk' && (await worked(() => mux(output, part, file, ac.signal)))) ||
    (kind === 'extend' && (await worked(() => joinExtension(finishing, output, file)))) ||
    NO;
  if (finished.ok) return made;
  // The video is paid for: when the song or the source can't be added, it is saved as it came.
  return !finished.unwritten && saveFile(file, bytes) ? made : undefined;
}

/** The output as it came: a sound among the library's sounds, anything else as a video. */
function paidFile(finishing: Finishing, bytes: Buffer): PaidFile {
  const { d, job } = finishing.run.plan;
  const sound = (job.kind === 'sound' || job.kind === 'dub') && sniffAudio(bytes);
  const entry = datedEntry(finishing);
  if (sound)
    return {
      file: newPath(d.sound, `.${sound.ext}`),
      bytes,
      index: soundIndexOf(d),
      entry: { ...entry, kind: 'sfx' },
    };
  return { file: newPath(d.video, '.mp4'), bytes, index: d.index, entry };
}

export async function finish(finishing: Finishing, output: unknown): Promise<VideoMade | RunFailure> {
  const { run, paid } = finishing;
  const got = await wsOutputBytes(output, run.ac, undefined, VIDEO_MAX_BYTES);
  if (!got.ok) return got;
  const stored =
    (await run.keep(
      () => store(finishing, got.buf),
      () => paidFile(finishing, got.buf),
    )) ?? STOPPED;
  if (!stored.ok) return stored;
  const { d } = run.plan;
  await run.keep(
    () => enter(d, stored.file, entryOf(finishing)),
    () => ({ file: stored.file, index: d.index, entry: datedEntry(finishing) }),
  );
  return { ...stored, paid };
}
