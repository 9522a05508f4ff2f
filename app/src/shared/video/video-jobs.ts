// What can be asked of the outside video models, as both the window and the services see it.

type Prices = Readonly<Record<string, number>>;

/** The fields of a model that its price per second is made of. */
export interface VideoRates {
  /** Dollars a second by resolution; 0 for a model priced per clip. */
  readonly res: Prices;
  readonly audio: 'always' | 'toggle' | 'none';
  readonly audioRes?: Prices | null;
  readonly audioMul?: number;
  readonly audioAdd?: number;
}

/** Dollars a clip by its length, from a text and from a photo. */
export type FlatPrices = { readonly t2v: Prices; readonly i2v: Prices };

export interface VideoCatalogModel extends Required<VideoRates> {
  readonly id: string;
  readonly label: string;
  readonly vendor: string;
  /** False for a model that works from a photo only. */
  readonly t2v: boolean;
  readonly durations: readonly number[];
  readonly ratios: readonly string[];
  readonly imageAdd: number;
  readonly negative: boolean;
  readonly flat: FlatPrices | null;
  /** The one length that the model makes at 1080p; 0 when it makes all. */
  readonly longOnly1080: number;
}

/** Prices stand only under `res`, `flat`, `audioAdd`, `audioRes`, `imageAdd` and `perSec`: the markup goes by these names. */
export interface VideoCatalog {
  readonly models: readonly VideoCatalogModel[];
  readonly edits: {
    readonly extend: { readonly perSec: number; readonly durations: readonly number[] };
    readonly upscale: { readonly perSec: Prices };
    readonly restyle: { readonly perSec: number; readonly max: number };
    readonly sound: { readonly perSec: number };
    readonly subs: { readonly perSec: number };
    readonly nobg: { readonly perSec: number; readonly max: number };
    readonly dub: { readonly perSec: number; readonly langs: readonly string[] };
  };
  readonly talk: {
    readonly perSec: { readonly std: Prices; readonly fast: Prices };
    readonly min: number;
    readonly max: number;
    readonly def: number;
  };
}

export type EditKind = keyof VideoCatalog['edits'];

/** A clip from a text, or from the photo `image`. */
export interface ClipJob {
  kind: 'video';
  model: string;
  prompt: string;
  image: string;
  ratio: string;
  duration: number;
  resolution: string;
  audio: boolean;
  negative: string;
  title: string;
  /** An agent only wants the settings shown; the person starts the run. */
  draft: boolean;
}

/** The person in the photo `image` sings or speaks a piece of the song `audio`. */
export interface TalkJob {
  kind: 'talk';
  image: string;
  audio: string;
  from: number;
  to: number;
  fast: boolean;
  resolution: '480p' | '720p';
  prompt: string;
  title: string;
  draft: boolean;
}

/** An outside model works on the clip `video`. */
export interface EditJob {
  kind: EditKind;
  video: string;
  prompt: string;
  /** Of the new part of `extend`. */
  duration: number;
  target: '1080p' | '4k';
  lang: string;
  /** The caller's hint of the clip's length; no price goes by it. */
  seconds: number;
  title: string;
}

/** An agent's whole montage. The window checks its items when it takes it in. */
export interface WholeMontageJob {
  kind: 'montage';
  cut: Record<'clips' | 'texts' | 'voice' | 'music', unknown[]> & {
    ratio: string;
    res: string;
    fps: number;
    duck: boolean;
    title: string;
  };
  title: string;
}

/** An agent's edits of the timeline, step by step. */
export interface TimelineJob {
  kind: 'timeline';
  ops: Record<string, unknown>[];
  render: boolean;
  title: string;
}

export type VideoJob = ClipJob | TalkJob | EditJob | WholeMontageJob | TimelineJob;

export interface SubtitleLine {
  readonly start: number;
  readonly end: number;
  readonly text: string;
}

/** The price of one second, not rounded. */
export function perSec(model: VideoRates, res: string, audio: boolean): number {
  const silent = model.res[res] ?? 0;
  if (!audio || model.audio !== 'toggle') return silent;
  if (model.audioRes) return model.audioRes[res] ?? silent;
  return model.audioMul ? silent * model.audioMul : silent + (model.audioAdd ?? 0);
}
