// The form from which a video is ordered, as it is stored between visits and fitted to its model.
import { recordOf, textOf } from '../values.ts';
import { oneOf, readNumber, toNumber } from './numbers.ts';
import type { VideoCatalog, VideoCatalogModel } from './video-jobs.ts';

export const VIDEO_MODEL_DEFAULT = 'veo-lite';
export const TALK_MIN = 3;
export const TALK_MAX = 600;
export const TALK_RES = ['480p', '720p'] as const;

export interface VideoDraft {
  model: string;
  from: 'text' | 'photo' | 'talk';
  /** The singing portrait's song, its first second, and its length: 0 runs to the song's end. */
  song: string;
  at: number;
  talkLen: number;
  talkRes: (typeof TALK_RES)[number];
  image: string;
  prompt: string;
  ratio: string;
  duration: number;
  /** Of a film made of several scenes; 0 for one clip. */
  length: number;
  resolution: string;
  audio: boolean;
  negative: string;
}

/** No broken or foreign value reaches a run. `lengths` are the film lengths on offer. */
export function cleanDraft(stored: unknown, lengths: readonly number[]): VideoDraft {
  const raw = recordOf(stored);
  const text = (key: string, max: number) => textOf(raw[key]).slice(0, max);
  const isOpenEnded = raw.talkLen === 0 || raw.talkLen === undefined;
  return {
    model: text('model', 40) || VIDEO_MODEL_DEFAULT,
    from: oneOf(['photo', 'talk', 'text'] as const, raw.from, 'text'),
    song: text('song', 260),
    at: readNumber(raw.at, 0, Infinity, 0),
    talkLen: isOpenEnded ? 0 : Math.round(readNumber(raw.talkLen, TALK_MIN, TALK_MAX, TALK_MIN)),
    talkRes: oneOf(TALK_RES, raw.talkRes, '480p'),
    image: text('image', 260),
    prompt: text('prompt', 2500),
    ratio: text('ratio', 8) || '16:9',
    duration: toNumber(raw.duration) || 4,
    length: oneOf(lengths, raw.length, 0),
    resolution: text('resolution', 8) || '720p',
    audio: raw.audio !== false,
    negative: text('negative', 500),
  };
}

type Form = { readonly cat: VideoCatalog | null; readonly draft: VideoDraft };

export const videoModel = ({ cat, draft }: Form): VideoCatalogModel | undefined =>
  cat?.models.find(({ id }) => id === draft.model) ?? cat?.models[0];

/** Brings resolution, duration and ratio to the nearest that the form's model makes. */
export function videoFit(form: Form): void {
  const model = videoModel(form);
  const { draft } = form;
  if (!model) return;
  const sizes = Object.keys(model.res);
  draft.resolution = oneOf(sizes, draft.resolution, oneOf(sizes, '720p', sizes[0] ?? '720p'));
  const off = (seconds: number) => Math.abs(seconds - draft.duration);
  draft.duration = model.durations.toSorted((a, b) => off(a) - off(b))[0] ?? draft.duration;
  if (model.longOnly1080 && draft.resolution === '1080p') draft.duration = model.longOnly1080;
  draft.ratio = oneOf(model.ratios, draft.ratio, model.ratios[0] ?? draft.ratio);
}
