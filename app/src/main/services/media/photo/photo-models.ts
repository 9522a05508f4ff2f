// The photo models and edits at WaveSpeed: a clean job, its price before the run, its request.
import tables from '../../../../../data/media/photos.json' with { type: 'json' };
import {
  COUNT_MAX,
  GARMENTS_MAX,
  type PhotoCatalog,
  type PhotoJob,
  type PriceByQuality,
  QUALITIES,
  type Quality,
  RATIOS,
  TOOL_KINDS,
  type ToolKind,
} from '../../../../shared/media/photo.ts';
import type { Quote } from '../../../../shared/media/runs.ts';
import { listOf, recordOf, textOf } from '../../../../shared/values.ts';
import { MIB } from '../media-net.ts';
import { money, num, own, str } from '../media-util.ts';
import type { WaveSpeedStep } from '../wavespeed.ts';

/** A model refuses every field that is not its own. */
interface PhotoModel {
  readonly label: string;
  readonly t2i: string;
  /** The path that takes pictures. */
  readonly edit?: string;
  /**
   * A quality that is absent here is one that the model does not draw. `upscaled` relies on that
   * for 4K.
   */
  readonly res: PriceByQuality;
  /** In place of `res` when it is given pictures. */
  readonly editRes?: PriceByQuality;
  /** For each input picture, and for each after the first. */
  readonly perImg?: number;
  readonly extra?: number;
  /**
   * Fields that go into each request of the model. They are spread after the prompt and the ratio
   * and before the resolution, so they can replace the former but not the latter.
   */
  readonly always?: object;
  /** Takes a switch `hd` in place of `resolution`. */
  readonly hd?: boolean;
  readonly noFormat?: boolean;
  /**
   * Leaves out `aspect_ratio` when pictures are given; without pictures it is still sent.
   */
  readonly noEditRatio?: boolean;
  readonly ratios?: readonly string[];
  readonly best: string;
}

const PHOTO_MODELS: Readonly<Record<string, PhotoModel>> = tables.models;
const { tools: PHOTO_TOOLS, colorStyles: COLOR_STYLES, words } = tables;
/**
 * Stands in for unknown models, and for models without `edit` when a job has a source or a face.
 * So it must be in the tables and have an `edit` path.
 */
const PHOTO_DEFAULT = 'seedream';
const EXPAND_RATIOS = RATIOS.filter((ratio) => ratio !== '21:9');
const PROMPT_MAX = 4000;
const TITLE_MAX = 160;
/**
 * Checks the form only; whether the bytes are a picture shows when they are uploaded.
 */
const MASK_RE = /^data:image\/(png|jpeg);base64,[A-Za-z0-9+/=]+$/;
/**
 * Measured on the text of the data URL. Base64 takes four characters for three bytes, so the mask
 * itself can have about 6 MiB.
 */
const MASK_MAX = 8 * MIB;

/**
 * This lookup would also find inherited names such as `constructor`. An id from outside must pass
 * `own` first, as it does in `normalizeJob`.
 */
const modelOf = (id: string): PhotoModel => PHOTO_MODELS[id] ?? tables.models[PHOTO_DEFAULT];

function ratioOf(kind: PhotoJob['kind'], model: string, asked: readonly unknown[]): string {
  const allowed = kind === 'expand' ? EXPAND_RATIOS : (kind === 'create' && modelOf(model).ratios) || RATIOS;
  // The first allowed value wins: what was asked, then the default, then the model's own list. An
  // expand to 21:9 ends as 9:16, and a 4:5 that the model does not offer as 1:1.
  const wanted = [...asked.map(textOf), kind === 'expand' ? '9:16' : '1:1', ...allowed];
  return wanted.find((ratio) => allowed.includes(ratio)) ?? '';
}

/** `shapeOf`: the ratio of a picture in the library. A change that names none keeps it. */
export function normalizeJob(given: unknown, shapeOf?: (source: string) => unknown): PhotoJob {
  // Nothing is refused here: a field that does not fit gets its default. Whether the source exists
  // is for `planPhoto` to find out.
  const raw = recordOf(given);
  const kind = TOOL_KINDS.find((tool) => tool === raw.kind) ?? 'create';
  const source = textOf(raw.source);
  const face = raw.face === true;
  const named = own(PHOTO_MODELS, raw.model) ? raw.model : PHOTO_DEFAULT;
  // A text-only model cannot take a source or a face, so the job moves to the default model.
  // `face` counts even before it is known whether there are references.
  const model = (source || face) && !modelOf(named).edit ? PHOTO_DEFAULT : named;
  const mask = textOf(raw.mask);
  const title = str(raw.title, TITLE_MAX);
  // A count of '7' becomes 4 and 'many' becomes 1; tools make one picture. A mask stays only on a
  // create job with a source, and one that is too long or malformed is dropped without an error.
  return {
    kind,
    model,
    prompt: str(raw.prompt, PROMPT_MAX),
    ...(title && { title }),
    quality: QUALITIES.find((quality) => quality === raw.quality) ?? '2k',
    count: kind === 'create' ? Math.min(COUNT_MAX, Math.max(1, Math.round(num(raw.count)))) : 1,
    face,
    source,
    mask: kind === 'create' && source && mask.length <= MASK_MAX && MASK_RE.test(mask) ? mask : '',
    color: own(COLOR_STYLES, raw.color) ? raw.color : 'modern',
    garments: kind === 'tryon' ? listOf(raw.garments).map(textOf).filter(Boolean).slice(0, GARMENTS_MAX) : [],
    // Windows send `ratio`, agents write `format`.
    ratio: ratioOf(kind, model, [raw.ratio, raw.format, kind === 'create' && source && shapeOf?.(source)]),
  };
}

/** A model without 4K of its own draws at 2K, and the picture is enlarged. */
export const upscaled = (job: PhotoJob): boolean =>
  job.kind === 'create' && job.quality === '4k' && modelOf(job.model).res['4k'] === undefined;

/**
 * The quality that the model is asked for and that its price is looked up by, so request and price
 * cannot differ.
 */
const resOf = (job: PhotoJob): Quality => (upscaled(job) ? '2k' : job.quality);

/**
 * A tool has one flat price, whatever the pictures. For a drawing the parts add up: `seedream` in
 * 4K costs 0.09 for its 2K picture and 0.04 for the enlarging, 0.13 together.
 */
function priceOfOne(job: PhotoJob, images: number): number {
  if (job.kind !== 'create') return PHOTO_TOOLS[job.kind].price;
  const { res, editRes, perImg = 0, extra = 0 } = modelOf(job.model);
  // `editRes` counts once there is a picture, and `res` otherwise. A quality without a price gives
  // NaN, which stays NaN in the sum, so it cannot pass for a free picture.
  const drawing = ((images > 0 && editRes) || res)[resOf(job)] ?? Number.NaN;
  return (
    drawing +
    images * perImg +
    Math.max(0, images - 1) * extra +
    (upscaled(job) ? PHOTO_TOOLS.upscale.price : 0)
  );
}

/** `images`: how many pictures the model is given. */
export function quoteJob(job: PhotoJob, images: number): Quote {
  const each = priceOfOne(job, Math.max(0, num(images)));
  // The total is multiplied from the price before `money` is applied to it, so nothing that
  // `money` changes is counted several times. Four at 0.09 make 0.36.
  return { each: money(each), total: money(each * job.count), count: job.count };
}

/**
 * The first image is the one to work on. The others matter only for tryon, where they are the
 * garments.
 */
function toolBody(kind: ToolKind, job: PhotoJob, [image, ...others]: readonly string[]): object {
  if (kind === 'upscale') return { image, desired_increase: 2 };
  if (kind === 'expand') return { image, aspect_ratio: job.ratio };
  if (kind === 'colorize')
    return { image, style: COLOR_STYLES[own(COLOR_STYLES, job.color) ? job.color : 'modern'] };
  if (kind === 'tryon') return { image, reference_images: others, output_format: 'jpeg' };
  // Kinds without a branch of their own, such as cutout, need nothing but the picture.
  if (kind !== 'idphoto') return { image };
  return {
    prompt: words.idPhoto,
    images: [image],
    aspect_ratio: '3:4',
    resolution: '1k',
    output_format: 'jpeg',
  };
}

/** One variant. `images` are addresses: the source, the mask, then the references or garments. */
export function buildStep(job: PhotoJob, prompt: string, images: readonly string[]): WaveSpeedStep {
  if (job.kind !== 'create')
    return { model: PHOTO_TOOLS[job.kind].model, body: toolBody(job.kind, job, images) };
  const model = modelOf(job.model);
  // Decided by the pictures and not by `job.source`: a job with face references alone also takes
  // the `edit` path.
  const edits = images.length > 0;
  // The model refuses foreign fields, so each one is spread in only where it applies. `hd` is true
  // at 2K, which includes a 4K job that is drawn at 2K and enlarged later.
  const body = {
    prompt,
    ...(!(edits && model.noEditRatio) && { aspect_ratio: job.ratio }),
    ...model.always,
    ...(model.hd ? { hd: resOf(job) === '2k' } : { resolution: resOf(job) }),
    ...(!model.noFormat && { output_format: 'jpeg' }),
    ...(edits && { images }),
  };
  return { model: (edits && model.edit) || model.t2i, body };
}

export const labelOf = (job: PhotoJob): string =>
  (job.kind === 'create' ? modelOf(job.model) : PHOTO_TOOLS[job.kind]).label;

/**
 * The models as a window shows them. Prices are the provider's own here; the markup comes later,
 * in `sellCatalog`. A model without its own ratios is listed with all of them.
 */
export const photoCatalog = (): PhotoCatalog => ({
  models: Object.entries(PHOTO_MODELS).map(([id, { label, t2i, res, edit, ratios = RATIOS }]) => ({
    id,
    label,
    vendor: t2i.slice(0, t2i.indexOf('/')),
    res,
    edit: edit !== undefined,
    ratios,
  })),
  tools: Object.fromEntries(
    TOOL_KINDS.map((kind) => [kind, PHOTO_TOOLS[kind].price]),
  ) as PhotoCatalog['tools'],
});

/**
 * One line for each model and a last one for all tools, as text for an order in words. `mul`
 * multiplies the prices: a picture at 0.045 is told as 0.09 when it is 2.
 */
export function photoGuide(mul = 1): string[] {
  const models = Object.entries(PHOTO_MODELS).map(([id, { label, res, edit, best }]) => {
    const prices = Object.entries(res).map(([quality, price]) => `$${money(price * mul)} ${quality}`);
    return `${id} (${label}) — ${prices.join(', ')}${edit ? '' : ', text only'} — ${best}`;
  });
  const tools = TOOL_KINDS.map((kind) => `${kind} $${money(PHOTO_TOOLS[kind].price * mul)}`).join(', ');
  const head = 'Tools for a picture in the media folder ("kind" instead of a model, "source" = the file)';
  return [...models, `${head}: ${tools}. ${words.toolsGuide}`];
}

/** What a model is told of a new picture. It names the input pictures by their order. */
export function composePrompt(job: PhotoJob, hasReferences: boolean): string {
  // Must match the order in which `inputPictures` sends the pictures. The text is used only with
  // references; without them the rules alone speak of the source and the mask.
  const roles = job.source
    ? ` The first image is the picture to edit${job.mask ? ', the second one marks the area' : ''}; the other images are the face reference.`
    : ' The images are the face reference.';
  const rules = [
    job.source && words.keep,
    job.mask && words.mask,
    hasReferences && words.face + roles,
  ].filter(Boolean);
  // With no rules the prompt goes out unchanged. With rules each gets its own line, and `Request:`
  // sets the person's words apart from them.
  return [...rules, rules.length > 0 ? `Request: ${job.prompt}` : job.prompt].join('\n');
}
