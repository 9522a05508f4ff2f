// The one list of video models and their purchase prices: picker, quote, request and guide all read it.
import data from '../../../../../data/video-models.json' with { type: 'json' };
import type { EditKind, FlatPrices, VideoRates } from '../../../../shared/video/video-jobs.ts';
import { own } from '../media-util.ts';

interface VideoModel extends VideoRates {
  /** For agents: what the model is good at. */
  readonly best: string;
  readonly label: string;
  /** The provider's paths for a clip from a text (empty when it makes none) and from a photo. */
  readonly t2v: string;
  readonly i2v: string;
  /** The first length and the first ratio are the defaults. */
  readonly durations: readonly number[];
  readonly ratios: readonly string[];
  /** The request field of the sound switch. */
  readonly audioKey?: string;
  readonly negative?: boolean;
  readonly longOnly1080?: number;
  readonly flat?: FlatPrices;
  /** The ratio is sent as a size in pixels. */
  readonly sizeKey?: boolean;
  /** The request field of the ratio, which is then sent for a photo too. */
  readonly ratioKey?: string;
  readonly imageAdd?: number;
}

export const VIDEO_MODELS = data.models as Readonly<Record<string, VideoModel>>;
export const VIDEO_DEFAULT = 'veo-lite';
export const EDITS = data.edits;
export const EDIT_KINDS = Object.keys(EDITS) as readonly EditKind[];
export const DUB_LANGS: readonly string[] = data.dubLangs;
export const TALK = data.talk;
export const TALK_SEC = data.talkSeconds;
/** The lip-sync model listens to the bare voice, so this step runs before every singing portrait. */
export const VOCALS = data.vocals;

export const modelOf = (id: unknown): VideoModel =>
  VIDEO_MODELS[own(VIDEO_MODELS, id) ? id : VIDEO_DEFAULT] as VideoModel;
