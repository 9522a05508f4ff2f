// A video run's own work: its inputs are uploaded, the task is carried to a provider, the result is saved.
import { join } from 'node:path';
import type { RunFailure } from '../../../../shared/media/runs.ts';
import type { TalkJob } from '../../../../shared/video/video-jobs.ts';
import { type FileType, sniffAudio, sniffImage } from '../../media/file-types.ts';
import { cutAudio, info, inWorkFolder } from '../../media/media-ffmpeg.ts';
import { type FileBytes, readChosen, readInput } from '../../media/media-files.ts';
import { failure, isHttps, MIB, type Result } from '../../media/media-net.ts';
import { pictureSize } from '../../media/media-picture.ts';
import { sell } from '../../media/media-prices.ts';
import { order, run as runRoute, videoSteps, wsKey } from '../../media/media-route.ts';
import { money } from '../../media/media-util.ts';
import { buildVideo, talkSeconds, VOCALS, vocalsStep } from '../../media/media-video-models.ts';
import type { Run } from '../../media/paid-runs.ts';
import { NOT_SENT, onlyFetches } from '../../media/taken-tasks.ts';
import { wsUpload } from '../../media/wavespeed.ts';
import { ffFailure } from '../progress.ts';
import { sniffVideo } from '../video-folders.ts';
import { giveAgain, saveSubs } from './subtitles.ts';
import { finish, type VideoMade } from './video-finish.ts';
import { measure, secondsOf, type VideoPlan } from './video-plan.ts';

const UPLOAD_MAX_BYTES = 100 * MIB;
const VIDEO_WAIT_MS = 15 * 60_000;

type VideoRun = Run<VideoPlan>;
type Address = Result<{ url: string }>;

/**
 * An `ok` answer with an empty address lets a job without a photo or source pass the same checks
 * as one whose file was uploaded.
 */
const NO_ADDRESS: Address = { ok: true, url: '' };

async function upload(
  { ac }: VideoRun,
  bytes: FileBytes,
  sniff: (bytes: Buffer) => FileType | null,
): Promise<Address> {
  // This comes before the bytes are looked at, so a missing or oversized file doesn't decide the
  // answer of a run that only fetches.
  if (onlyFetches(ac)) return NOT_SENT;
  if (bytes === 'missing') return failure('main.mvideo.noVideo');
  // A file over the limit leaves `type` false, so it ends in the same `badFile` answer as one
  // whose kind isn't recognized.
  const type = bytes !== 'tooBig' && sniff(bytes);
  return type ? wsUpload(wsKey('video'), bytes, type, ac) : failure('main.mvideo.badFile');
}

async function sourceAddress(run: VideoRun): Promise<Address> {
  const { src, seconds } = run.plan;
  if (!src) return NO_ADDRESS;
  // A file that is longer than it was priced is not sent. The next try is priced by what was measured here.
  await measure(src);
  // `seconds` is the length that the plan was priced by, and `secondsOf` takes the larger of the
  // header's length and the measured one. Half a second is let through: priced at 10 seconds, a
  // file of 10.4 is sent and one of 10.6 is refused.
  if (secondsOf(src) > seconds + 0.5) return failure('main.mvideo.badFile');
  return upload(run, readInput(src, UPLOAD_MAX_BYTES), sniffVideo);
}

const vocalsCost = (job: TalkJob) => money(VOCALS.perSec * talkSeconds(job));

/** Cuts the song's piece into `part`, and answers the address of its bare voice, which the lip model hears. */
async function voiceAddress(run: VideoRun, job: TalkJob, part: string): Promise<Address> {
  const { plan, ac } = run;
  // The piece ends where the song does, if that is before `job.to`. From 20 to 50 in a song of 42
  // seconds gives 22 seconds. When the length can't be read, `job.to` stands. A start at or behind
  // the song's end gives zero or less, which the next line refuses.
  const seconds = Math.min(job.to, (await info(plan.song, ac.signal))?.duration || job.to) - job.from;
  if (seconds < 1) return failure('main.mvideo.noAudio');
  const cut = await cutAudio(plan.song, job.from, seconds, part, ac.signal);
  // A run that only fetches goes on after a failed cut, because `upload` then answers without
  // looking at the piece.
  if (!cut.ok && !onlyFetches(ac)) return ffFailure(cut);
  const piece = await upload(run, readChosen(part, UPLOAD_MAX_BYTES), sniffAudio);
  if (!piece.ok) return piece;
  const steps = order([{ step: vocalsStep(piece.url), key: wsKey('video'), cost: vocalsCost(job) }]);
  // The voice is a paid order of its own, ahead of the lip model's. Its cost goes to `run.pay`
  // here, and `makeVideo` counts the same `vocalsCost` into the final price.
  const isolated = await runRoute(
    steps,
    ac,
    ({ cost }) => run.pay(cost),
    () => {},
    VIDEO_WAIT_MS,
    run.hold.widen,
  );
  if (!isolated.ok) return isolated;
  const [url] = isolated.outputs;
  return isHttps(url) ? { ok: true, url } : failure('main.mvideo.noAudio');
}

export function makeVideo(run: VideoRun): Promise<VideoMade | RunFailure> {
  const { plan } = run;
  const { job, img, src, known } = plan;
  if (known) return giveAgain(run, known);
  // The result is also saved inside this callback: for a talk job `finish` still needs `part`, and
  // it writes the provider's output into the same folder.
  return inWorkFolder(async (folder) => {
    const part = join(folder, 'part.mp3');
    if (img || src) run.tell({ type: 'stage', stage: 'upload' });
    const image = img ? await upload(run, readInput(img, UPLOAD_MAX_BYTES), sniffImage) : NO_ADDRESS;
    if (!image.ok) return image;
    // For a talk job this is the address of a voice, not of a video. A job without a source gets
    // the empty address.
    const video = await (job.kind === 'talk' ? voiceAddress(run, job, part) : sourceAddress(run));
    if (!video.ok) return video;
    const size = img ? await pictureSize(img) : null;
    // Its files may be gone, and nothing is ordered.
    const step = onlyFetches(run.ac)
      ? { model: '', body: {} }
      : buildVideo(job, image.url, video.url, plan.seconds, size);
    if ('errorKey' in step) return failure(step.errorKey);

    run.tell({ type: 'stage', stage: 'make' });
    // The plan's total includes the voice, which is ordered separately. With a total of 1.00 and a
    // voice of 0.10, the lip model's step is ordered at 0.90, and the 0.10 is added again when
    // `paid` is worked out.
    const paidBefore = job.kind === 'talk' ? vocalsCost(job) : 0;
    const steps =
      job.kind === 'video'
        ? videoSteps(job, step, plan.ws.total, image.url)
        : order([{ step, key: wsKey('video'), cost: money(plan.cost.total - paidBefore) }]);
    const made = await run.carry(steps, VIDEO_WAIT_MS);
    if (!made.ok) return made;

    run.tell({ type: 'stage', stage: 'save' });
    // The price follows the cost that `carry` reports, not the plan's.
    const paid = sell('video', made.cost + paidBefore);
    const [output] = made.outputs;
    return job.kind === 'subs' ? saveSubs(run, output, paid) : finish({ run, paid, folder, part }, output);
  });
}
