// A photo run's own work: its input pictures, all variants at once, each saved with its caption as it arrives.
import { writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { variantOf } from '../../../../shared/media/names.ts';
import {
  type MediaItemMeta,
  type PhotoOutcome,
  type PhotoProvider,
  photoTitle,
} from '../../../../shared/media/photo.ts';
import type { RunFailure } from '../../../../shared/media/runs.ts';
import { t } from '../../../core/i18n.ts';
import type { TypedBytes } from '../file-types.ts';
import { ownKey } from '../media-account.ts';
import { inWorkFolder } from '../media-ffmpeg.ts';
import { newPath, saveFile } from '../media-files.ts';
import { entryOf, readIndex, setEntry } from '../media-index.ts';
import { MIB } from '../media-net.ts';
import { isTransparent, pictureJpeg } from '../media-picture.ts';
import { sell } from '../media-prices.ts';
import { money } from '../media-util.ts';
import type { Run } from '../paid-runs.ts';
import { inputPictures } from './photo-inputs.ts';
import { composePrompt, labelOf } from './photo-models.ts';
import type { PhotoPlan } from './photo-plan.ts';
import { drawVariant } from './photo-variant.ts';

/**
 * A PNG of exactly this size still stays a PNG; only a bigger one is considered for JPEG.
 */
const LARGE_PNG_BYTES = 8 * MIB;
const JPEG_QUALITY = 92;

export type PhotosMade = PhotoOutcome & { readonly ok: true };
/**
 * A run that fails at its input pictures returns that failure unchanged, so `files`, `errors` and
 * `paid` may be absent.
 */
export type PhotosFailed = RunFailure & Partial<PhotoOutcome>;

/** A large PNG is stored as JPEG, unless it is transparent or can't be decoded. */
export async function toStore(
  picture: TypedBytes,
  { job }: Pick<PhotoPlan, 'job'>,
): Promise<Pick<TypedBytes, 'buf' | 'ext'>> {
  // A cutout leaves here whatever its size, without being decoded.
  if (picture.ext !== 'png' || picture.buf.length <= LARGE_PNG_BYTES || job.kind === 'cutout') return picture;
  // Transparent, undecodable or a failed write all end as null, and the picture is then stored as
  // it was drawn, so a fault here never loses it.
  const jpeg = await inWorkFolder(async (folder) => {
    const file = join(folder, 'large.png');
    writeFileSync(file, picture.buf);
    if (await isTransparent(file)) return null;
    return pictureJpeg(file, Number.MAX_SAFE_INTEGER, JPEG_QUALITY);
  }).catch(() => null);
  return jpeg ? { buf: jpeg, ext: 'jpg' } : picture;
}

/** Only who pays a provider directly is told its name. */
function modelLabel({ job }: PhotoPlan, provider: PhotoProvider): string {
  // `atFal` draws only with an own key, so no key is checked here.
  if (provider === 'fal') return 'FLUX schnell · fal';
  return provider === 'apimart' && ownKey('apimart') ? `${labelOf(job)} · APIMart` : labelOf(job);
}

/** After the picture that was changed, and how: "portrait · Upscale". */
function titleAfter({ d, job, source }: PhotoPlan): string | undefined {
  const change = job.kind === 'create' ? job.title : t(`mstudio.act.${job.kind}`);
  if (!change || !source) return change;
  const name = photoTitle(entryOf(readIndex<MediaItemMeta>(d.index), basename(source)) ?? {});
  // Else the last of many changes would stand out of sight.
  const start = job.kind === 'create' ? name.split(' · ')[0] : name;
  // For a source titled "a · Upscale", a create job titled "b" gives "a · b", while any other kind
  // is added to the whole name. The filter drops an empty start, so no separator is left in front.
  return [start, change].filter(Boolean).join(' · ');
}

function captionOf({ id, plan }: Run<PhotoPlan>, provider: PhotoProvider, price: number): MediaItemMeta {
  const { kind, prompt, ratio, quality, model } = plan.job;
  const title = titleAfter(plan);
  return {
    kind,
    ...(title && { title }),
    prompt,
    ratio,
    quality,
    face: plan.refs.length > 0,
    source: basename(plan.source),
    group: id,
    model: modelLabel(plan, provider),
    modelId: kind === 'create' ? model : '',
    provider,
    price,
    at: Date.now(),
  };
}

/**
 * The variants run at once and share `files`, `errors`, `paid` and `pending`. No await stands
 * between reading and writing one of these, so they can't overwrite each other's changes.
 */
export async function makePhotos(run: Run<PhotoPlan>): Promise<PhotosMade | PhotosFailed> {
  const { job, d, refs, cost } = run.plan;
  const inputs = await inputPictures(run);
  if (!inputs.ok) return inputs;
  const order = {
    run,
    images: inputs.images,
    prompt: job.kind === 'create' ? composePrompt(job, refs.length > 0) : '',
  };
  // Each variant starts here and falls back on its own, so one run may hold pictures of two
  // providers.
  const first = { provider: run.plan.provider || 'wavespeed', cost: cost.each };
  const files: string[] = [];
  const errors: string[] = [];
  let paid = 0;
  let pending = false;

  async function variant(number: number): Promise<void> {
    const drawn = await drawVariant(order, first);
    if (!drawn.ok) {
      pending ||= drawn.pending === true;
      return void (drawn.error && errors.push(drawn.error));
    }
    const price = sell('photo', drawn.cost);
    // Counted before saving: a picture that `run.keep` turns down is still in the sum.
    paid = money(paid + price);
    // Must come before the name is made, as it may change the extension: a large opaque PNG as
    // variant 2 ends in "-2.jpg".
    const { buf, ext } = await toStore(drawn, run.plan);
    const name = basename(newPath(d.media, `-${number}.${ext}`));
    // The project's folder may be found in another place meanwhile.
    const path = () => join(d.media, name);
    const caption = captionOf(run, drawn.provider, price);
    const entry = drawn.small ? { ...caption, quality: '2k' } : caption;
    const tasks = drawn.tasks ?? [];
    const paidFile = () => ({ file: path(), bytes: buf, index: d.index, entry, tasks });
    // The index entry is set only once the file is saved, so it names no file that failed to be
    // written.
    const write = () => saveFile(path(), buf) && setEntry(d.index, name, entry);
    if (!(await run.keep(write, paidFile))) return;
    if (drawn.small) errors.push(t('main.mstudio.notEnlarged'));
    files.push(path());
    run.home(tasks, [path()]);
    run.tell({ type: 'file', path: path(), done: files.length, total: job.count });
  }

  run.tell({ type: 'stage', stage: 'draw', total: job.count });
  await Promise.all(Array.from({ length: job.count }, (_, index) => variant(index + 1)));
  // Pictures were added as they arrived. If 3 came before 1, this puts 1 first again.
  files.sort((a, b) => variantOf(basename(a)) - variantOf(basename(b)));
  // One saved picture makes the run a success; what went wrong with the others stays in `errors`.
  if (files.length > 0) return { ok: true, files, errors, paid, stopped: false, error: '' };
  return { ok: false, files, errors, paid, pending, stopped: run.ac.signal.aborted, error: errors[0] ?? '' };
}
