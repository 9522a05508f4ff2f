// A job from a window or an agent is made clean, priced, and described for the index.
import { TIMELINE_OPS_MAX } from '../../../../shared/montage/limits.ts';
import { listOf, recordOf, textOf } from '../../../../shared/values.ts';
import { clamp, oneOf } from '../../../../shared/video/numbers.ts';
import {
  type ClipJob,
  type EditJob,
  type EditKind,
  perSec,
  type SubtitleLine,
  type TalkJob,
  type TimelineJob,
  type VideoJob,
  type WholeMontageJob,
} from '../../../../shared/video/video-jobs.ts';
import { money, num, own, str } from '../media-util.ts';
import { DUB_LANGS, EDITS, modelOf, TALK, TALK_SEC, VIDEO_DEFAULT, VIDEO_MODELS, VOCALS } from './tables.ts';

/**
 * Values stay unknown until a helper or a strict comparison has narrowed them.
 */
type Raw = Readonly<Record<string, unknown>>;
const PROMPT_MAX = 2500;

/** On a tie the shorter length wins; without a wish, the first. */
const nearest = (lengths: readonly number[], wish: unknown): number =>
  lengths.reduce((best, next) => (Math.abs(next - num(wish)) < Math.abs(best - num(wish)) ? next : best));

/**
 * Spread into clip, talk and edit jobs. Montages and timelines take a title but no prompt.
 */
const words = (raw: Raw) => ({ prompt: str(raw.prompt, PROMPT_MAX), title: str(raw.title, 80) });

function clipJob(raw: Raw): ClipJob {
  // Only the table's own keys count, so an inherited name such as 'constructor' falls back to the
  // default model.
  const id = own(VIDEO_MODELS, raw.model) ? raw.model : VIDEO_DEFAULT;
  const model = modelOf(id);
  const sizes = Object.keys(model.res);
  // An unknown wish becomes 720p where the model has it, otherwise the model's first size. This is
  // settled before the length, because a model with `longOnly1080` has one fixed length at 1080p:
  // veo-lite then gets 8 s, whatever was asked.
  const resolution = oneOf(sizes, raw.resolution, oneOf(sizes, '720p', sizes[0] ?? ''));
  return {
    kind: 'video',
    model: id,
    ...words(raw),
    image: textOf(raw.image),
    ratio: oneOf(model.ratios, raw.ratio, model.ratios[0] ?? ''),
    duration: (resolution === '1080p' && model.longOnly1080) || nearest(model.durations, raw.duration),
    resolution,
    audio: model.audio === 'always' || (model.audio === 'toggle' && raw.audio !== false),
    negative: model.negative ? str(raw.negative, 500) : '',
    draft: raw.draft === true,
  };
}

function talkJob(raw: Raw): TalkJob {
  // `to` is held between the shortest and longest part counted from here, so `from` must be final
  // first. A part from 5 to 6 is stretched to end at 8; a missing or zero end gives the default
  // length.
  const from = Math.max(0, num(raw.from));
  // The fast model is always 480p: `priceOf` reads just that rate, and `talkRequest` sends no
  // resolution for it.
  const fast = raw.fast === true;
  return {
    kind: 'talk',
    image: textOf(raw.image),
    audio: textOf(raw.audio),
    from,
    to: clamp(num(raw.to) || from + TALK_SEC.def, from + TALK_SEC.min, from + TALK_SEC.max),
    fast,
    resolution: !fast && raw.resolution === '720p' ? '720p' : '480p',
    ...words(raw),
    draft: raw.draft === true,
  };
}

/**
 * Every edit gets the same fields, and price and request read the ones their kind needs. An
 * unlisted language becomes 'en' for a dub, which must have a target, and is left empty otherwise.
 * `seconds` is the sender's own claim; `quoteVideo` charges by the measured length it is given
 * instead.
 */
const editJob = (kind: EditKind, raw: Raw): EditJob => ({
  kind,
  video: textOf(raw.video),
  ...words(raw),
  duration: nearest(EDITS.extend.durations, raw.duration),
  target: raw.target === '4k' ? '4k' : '1080p',
  lang: oneOf(DUB_LANGS, raw.lang, kind === 'dub' ? 'en' : ''),
  seconds: Math.max(0, num(raw.seconds)),
});

function montageJob(raw: Raw): WholeMontageJob {
  const title = str(raw.title, 80);
  // Long lists are cut without an error and the items are not checked here: 70 clips become the
  // first 60.
  const first = (list: unknown, max: number) => listOf(list).slice(0, max);
  return {
    kind: 'montage',
    cut: {
      clips: first(raw.clips, 60),
      texts: first(raw.texts, 40),
      voice: first(raw.voice, 20),
      music: first(raw.music, 10),
      ratio: str(raw.ratio, 8),
      res: str(raw.res, 8),
      fps: num(raw.fps) || 30,
      duck: raw.duck !== false,
      title,
    },
    title,
  };
}

function timelineJob(raw: Raw): TimelineJob {
  // Steps without a text `op` are dropped before the limit is applied, so they don't use up
  // places. The JSON round trip then makes a deep copy, which shares nothing with the caller's
  // objects.
  const ops = listOf(raw.ops).filter((step) => typeof recordOf(step).op === 'string');
  return {
    kind: 'timeline',
    ops: JSON.parse(JSON.stringify(ops.slice(0, TIMELINE_OPS_MAX))),
    render: raw.render === true,
    title: str(raw.title, 80),
  };
}

/** Every value comes from the lists of the chosen model or edit. */
export function normalizeVideo(given: unknown): VideoJob {
  const raw = recordOf(given);
  if (own(EDITS, raw.kind)) return editJob(raw.kind, raw);
  if (raw.kind === 'talk') return talkJob(raw);
  if (raw.kind === 'montage') return montageJob(raw);
  // An unknown or missing kind ends as a clip rather than an error, so even null gives a default
  // clip job.
  return raw.kind === 'timeline' ? timelineJob(raw) : clipJob(raw);
}

function clipPrice(job: ClipJob): number {
  const model = modelOf(job.model);
  // A flat price already depends on whether there is a photo, so `imageAdd` is not added to it. A
  // length missing from the table would cost 0.
  if (model.flat) return model.flat[job.image ? 'i2v' : 't2v'][job.duration] ?? 0;
  return perSec(model, job.resolution, job.audio) * job.duration + (job.image ? (model.imageAdd ?? 0) : 0);
}

/** The seconds of a singing portrait that are charged. 13.3 - 3.3 is a little over 10 in binary. */
export const talkSeconds = (job: TalkJob): number =>
  Math.max(TALK_SEC.min, Math.ceil(job.to - job.from - 1e-6));

function priceOf(job: VideoJob, seconds: number): number {
  // Started seconds are charged whole, with at least one: a source of 0.4 s is charged as 1 s.
  const charged = Math.max(1, Math.ceil(seconds));
  switch (job.kind) {
    case 'montage':
    case 'timeline':
      return 0;
    case 'video':
      return clipPrice(job);
    case 'talk': {
      const lips = job.fast ? TALK.fast.perSec['480p'] : TALK.std.perSec[job.resolution];
      return (lips + VOCALS.perSec) * talkSeconds(job);
    }
    // Charged by the new seconds alone; the length of the source plays no part.
    case 'extend':
      return EDITS.extend.perSec * job.duration;
    case 'upscale':
      return EDITS.upscale.perSec[job.target] * charged;
    // A source of 1 s is charged as 2 s, and one of 30 s as the longest part that is restyled, 10
    // s.
    case 'restyle':
      return EDITS.restyle.perSec * clamp(charged, 2, EDITS.restyle.max);
    case 'dub':
      return EDITS.dub.perSec * Math.min(charged, EDITS.dub.max);
    // The remaining edits are charged for the full source, with no upper limit. A new edit kind
    // lands here unless it gets a case of its own.
    default:
      return EDITS[job.kind].perSec * charged;
  }
}

/** The purchase price. `seconds` is the measured length of an edit's source. */
export function quoteVideo(job: VideoJob, seconds = 0): { each: number; total: number; count: number } {
  // Rounding is done once on the whole price, not on the rates.
  const total = money(priceOf(job, seconds));
  return { each: total, total, count: 1 };
}

function resolutionOf(job: VideoJob): string {
  if (job.kind === 'video' || job.kind === 'talk') return job.resolution;
  if (job.kind === 'upscale') return job.target;
  // The 720p must agree with the fixed resolution that `editFields` requests for an extension.
  return job.kind === 'extend' ? '720p' : '';
}

/** What the index says of the made clip. */
export function videoMeta(job: VideoJob, label: string) {
  const prompt = 'prompt' in job ? job.prompt : '';
  // Up to seven words stand in for a missing title, and punctuation left at the end is stripped:
  // "…quiet city street, rain" stops at "street,", which loses its comma.
  const firstWords = prompt.slice(0, 200).split(/\s+/).slice(0, 7).join(' ');
  return {
    kind: job.kind,
    title: job.title || firstWords.replace(/[\s,;:.!?…—–-]+$/, ''),
    model: label,
    prompt,
    ratio: job.kind === 'video' && !job.image ? job.ratio : '',
    resolution: resolutionOf(job),
    ...(job.kind === 'video' && { audio: job.audio }),
  };
}

/** The transcription's answer: timed phrases, a ready subtitle file, and the whole text. */
export function subsOf(output: unknown): { lines: SubtitleLine[]; srt: string; text: string } {
  const answer = recordOf(output);
  const second = (value: unknown) => Math.max(0, num(value));
  // The limit counts phrases before the filter, so dropped ones use up places too. A start of -1
  // is raised to 0 and the phrase kept; one that has no text, or doesn't end after it starts, is
  // dropped.
  const lines = listOf(answer.text_details)
    .slice(0, 1000)
    .map(recordOf)
    .map((phrase) => ({ start: second(phrase.start), end: second(phrase.end), text: str(phrase.text, 300) }))
    .filter(({ start, end, text }) => text && end > start);
  // The subtitle file is the service's own text, not rebuilt from `lines`, so it may still hold
  // phrases dropped above.
  return { lines, srt: textOf(answer.srt).slice(0, 200_000), text: str(answer.text, 20_000) };
}
