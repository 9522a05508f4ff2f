// What APIMart offers of the sections' models: its names, its prices and its requests.
import tables from '../../../../data/media/apimart.json' with { type: 'json' };
import type { PhotoCatalog, PhotoJob, PriceByQuality, Quality } from '../../../shared/media/photo.ts';
import type { Quote } from '../../../shared/media/runs.ts';
import { sniffImage } from './file-types.ts';
import { money, own } from './media-util.ts';

/** Where songs are ordered. Their tasks have a path of their own too. */
export const SONGS = 'music/generations';

/**
 * One task ready to send: the path and the JSON body. `submit` compares the path with `SONGS` to
 * decide where the task is asked about later, so both must come from the same step.
 */
export interface ApimartStep {
  readonly am: true;
  readonly path: string;
  readonly body: object;
}

/**
 * `res` holds the price of one picture by quality. A quality absent there counts as not offered,
 * and `imagesMax` caps the pictures sent along with the prompt.
 */
interface PhotoRow {
  readonly model: string;
  readonly res: PriceByQuality;
  readonly imagesMax: number;
}

/**
 * How one model's request differs from the rest. `resKey` renames the resolution field and
 * `resVal` translates its value; without them the field is `resolution` and the value goes out as
 * the job has it.
 */
interface VideoRow {
  readonly model: string;
  readonly resKey?: string;
  readonly resVal?: Readonly<Record<string, string>>;
  readonly ratioKey: string;
  readonly noRatioWithImg?: boolean;
  readonly audioKey?: string;
  readonly negative?: boolean;
  /** The field of the photo's address; "list" is a list under `image_urls`. */
  readonly img: string;
  /**
   * Prices of a second by resolution, as a pair: index 0 is without sound, index 1 with it.
   */
  readonly sec: Readonly<Record<string, readonly number[]>>;
}

/** What this provider reads of a video job. */
interface ClipOrder {
  readonly model: string;
  readonly prompt: string;
  readonly ratio: string;
  readonly duration: number;
  readonly resolution: string;
  readonly audio: boolean;
  readonly negative: string;
}

const PHOTO: Readonly<Record<string, PhotoRow>> = tables.photo;
const VIDEO: Readonly<Record<string, VideoRow>> = tables.video;
const SUNO: Readonly<Record<string, { version: string }>> = tables.suno;
const SUNO_SECONDS = { min: 10, max: 360 };
const PHOTO_TO_LIFE = 'Bring this picture to life with natural, gentle motion.';

/**
 * Ids come from jobs and catalogues, so the row is read only after `own` confirms the id. Callers
 * get undefined for an unknown one and must handle it.
 */
const rowOf = <Row>(table: Readonly<Record<string, Row>>, id: string): Row | undefined =>
  own(table, id) ? table[id] : undefined;

export const photoPrice = (modelId: string, quality: Quality): number | undefined =>
  rowOf(PHOTO, modelId)?.res[quality];

/**
 * Tells whether `quote` and `buildBody` may be used for the job. Edits and masks are turned away,
 * and so is a quality without a price. Zero pictures pass for a known model, while one above
 * `imagesMax` does not.
 */
export const supports = (job: PhotoJob, images: number): boolean =>
  job.kind === 'create' &&
  !job.mask &&
  photoPrice(job.model, job.quality) !== undefined &&
  images <= (rowOf(PHOTO, job.model)?.imagesMax ?? 0);

/** Of a job that it supports; for any other the gate refuses the price. */
export function quote({ model, quality, count }: PhotoJob): Quote {
  // A missing price enters the sums as NaN, not 0, so that an unknown model can't pass for a free
  // one.
  const each = photoPrice(model, quality) ?? Number.NaN;
  return { each: money(each), total: money(each * count), count };
}

/** The photo catalogue with the cheaper provider's price everywhere. */
export function priced(catalog: PhotoCatalog): PhotoCatalog {
  const models = catalog.models.map((model) => {
    const prices = Object.entries(model.res) as [Quality, number][];
    // The catalogue decides which qualities exist; this provider can only lower their prices. With
    // 0.04 there and 0.03 here the result is 0.03, and a quality that is unknown here keeps its
    // 0.04.
    const lower = prices.map(([quality, price]) => [
      quality,
      Math.min(price, photoPrice(model.id, quality) ?? price),
    ]);
    return { ...model, res: Object.fromEntries(lower) };
  });
  return { ...catalog, models };
}

/**
 * One body asks for one picture, whatever the job's `count`, while `quote` multiplies by that
 * count. The quality goes out in capitals, so '1k' would be sent as '1K'.
 */
export const buildBody = (job: PhotoJob, prompt: string, pictures: readonly string[]): object => ({
  model: rowOf(PHOTO, job.model)?.model,
  prompt,
  size: job.ratio,
  resolution: job.quality.toUpperCase(),
  n: 1,
  ...(pictures.length > 0 && { image_urls: pictures }),
});

/** The empty text for bytes that are no picture. */
export function dataUri(bytes: Buffer): string {
  // The type is read from the bytes themselves, so a wrong file name or a claimed type has no
  // effect.
  const type = sniffImage(bytes);
  return type ? `data:${type.mime};base64,${bytes.toString('base64')}` : '';
}

/** The price of one second. */
export const videoPrice = (modelId: string, resolution: string, withSound: boolean): number | undefined =>
  rowOf(rowOf(VIDEO, modelId)?.sec ?? {}, resolution)?.[withSound ? 1 : 0];

/**
 * Null means that no price is known, which callers must keep apart from a cost of 0. At 0.05 a
 * second, 8 seconds come to 0.4.
 */
export function videoCost(job: ClipOrder): number | null {
  const perSecond = videoPrice(job.model, job.resolution, job.audio);
  return perSecond === undefined ? null : money(perSecond * job.duration);
}

/** Nothing for a model that it lacks. A photo is taken only by a public address. */
export function videoStep(job: ClipOrder, imageUrl: string): ApimartStep | undefined {
  const row = rowOf(VIDEO, job.model);
  if (!row) return undefined;
  // Field names are taken from the row, and optional fields are left out rather than sent empty.
  // The ratio is dropped when it is empty, or when there is a photo and the model takes no ratio
  // beside one. The sound field is sent even when false, provided the row names it.
  const body = {
    model: row.model,
    prompt: job.prompt || PHOTO_TO_LIFE,
    duration: job.duration,
    [row.resKey ?? 'resolution']: row.resVal?.[job.resolution] ?? job.resolution,
    ...(job.ratio && !(imageUrl && row.noRatioWithImg) && { [row.ratioKey]: job.ratio }),
    ...(row.audioKey && { [row.audioKey]: job.audio }),
    ...(row.negative && job.negative && { negative_prompt: job.negative }),
    ...(imageUrl && (row.img === 'list' ? { image_urls: [imageUrl] } : { [row.img]: imageUrl })),
  };
  return { am: true, path: 'videos/generations', body };
}

interface PricedClip {
  readonly id: string;
  readonly audio: string;
  readonly res: Readonly<Record<string, number>>;
  readonly flat?: unknown;
}

/** The video catalogue's models with the cheaper provider's price of a second; `wsSec` gives WaveSpeed's. */
export function pricedVideo<Model extends PricedClip>(
  models: readonly Model[],
  wsSec: (model: Model, resolution: string, withSound: boolean) => number,
): Model[] {
  return models.map((model) => {
    // Models without a row here, and those with a flat price, go back as the same object: the
    // table of prices per second doesn't apply to them.
    if (!own(VIDEO, model.id) || model.flat) return model;
    const resolutions = Object.keys(model.res);
    // Infinity lets the other provider's price win where this one has none: min(0.06, Infinity) is
    // 0.06.
    const lower = (resolution: string, withSound: boolean) =>
      Math.min(wsSec(model, resolution, withSound), videoPrice(model.id, resolution, withSound) ?? Infinity);
    const table = (withSound: boolean) =>
      Object.fromEntries(resolutions.map((at) => [at, lower(at, withSound)]));
    // Sound gets a table of its own only if the person can switch it and at least one resolution
    // then costs a different amount.
    const soundCosts =
      model.audio === 'toggle' && resolutions.some((at) => lower(at, true) !== lower(at, false));
    // The surcharges are set to zero because the tables already hold full prices: `res` without
    // sound, `audioRes` with it. Keeping the old surcharges would add the cost of sound a second
    // time.
    return {
      ...model,
      res: table(false),
      audioAdd: 0,
      audioMul: 0,
      audioRes: soundCosts ? table(true) : null,
    };
  });
}

/**
 * `length` is in seconds, and 0 leaves the duration to the provider. An empty `title`, `lyrics` or
 * `gender` counts as not given.
 */
interface SunoOrder {
  /** The style. */
  readonly prompt: string;
  readonly lyrics: string;
  readonly title: string;
  readonly instrumental: boolean;
  readonly gender: string;
  readonly length: number;
}

/** One task gives two songs. */
export function sunoStep(
  modelId: string,
  { prompt, lyrics, title, instrumental, gender, length }: SunoOrder,
): ApimartStep {
  // The style goes under `style`, since `prompt` carries the lyrics here. A song with a voice but
  // no lyrics asks for automatic ones; an instrumental gets neither field. Long texts are cut
  // instead of refused. A length of 5 becomes 10, 400 becomes 360, and 0 sends no duration.
  const body = {
    model: 'suno',
    version: rowOf(SUNO, modelId)?.version,
    custom: true,
    instrumental,
    style: prompt.slice(0, 1000),
    audio_format: 'mp3',
    ...(title && { title: title.slice(0, 80) }),
    ...(!instrumental && (lyrics ? { prompt: lyrics.slice(0, 5000) } : { auto_lyrics: true })),
    ...(gender && { vocal_gender: gender === 'male' ? 'Male' : 'Female' }),
    ...(length > 0 && {
      duration: Math.min(SUNO_SECONDS.max, Math.max(SUNO_SECONDS.min, Math.round(length))),
    }),
  };
  return { am: true, path: SONGS, body };
}
