// Before a photo job runs: are its pictures there, who makes it, and at what price.
import { basename, join } from 'node:path';
import { IMG_RE, MEDIA_FOLDERS } from '../../../../shared/media/names.ts';
import {
  type MediaItemMeta,
  type PhotoJob,
  type PhotoProvider,
  REFS_MAX,
} from '../../../../shared/media/photo.ts';
import type { LibraryFile, Quote } from '../../../../shared/media/runs.ts';
import { t } from '../../../core/i18n.ts';
import { isExistingFile } from '../../../core/look-up.ts';
import * as apimart from '../apimart.ts';
import { ownKey } from '../media-account.ts';
import { listFiles } from '../media-files.ts';
import { libraryFolder } from '../media-home.ts';
import { entryOf, readIndex } from '../media-index.ts';
import type { FailedPlan, ReadyPlan } from '../media-job-files.ts';
import { sellQuote } from '../media-prices.ts';
import { amKey, on, wsKey } from '../media-route.ts';
import { money } from '../media-util.ts';
import { lookedUp } from '../one-look.ts';
import { isTaken } from '../taken-tasks.ts';
import { normalizeJob, quoteJob } from './photo-models.ts';

/**
 * Flat for each picture at any quality, so three variants cost 0.009.
 */
export const FAL_PRICE = 0.003;

export interface PhotoDirs {
  readonly media: string;
  readonly refs: string;
  readonly index: string;
  /** The chat's own; the others are the library's. */
  readonly jobs: string;
}

type PhotoKeys = Readonly<Record<PhotoProvider, boolean>>;

/** Its pictures are full paths. */
export interface PhotoPlan extends ReadyPlan<PhotoJob> {
  readonly d: PhotoDirs;
  readonly source: string;
  readonly refs: readonly string[];
  readonly garments: readonly string[];
  /**
   * Empty when no key can serve the job. The plan is still complete then and has a quote, so a
   * price can be shown without a key.
   */
  readonly provider: PhotoProvider | '';
  readonly keys: PhotoKeys;
}

/**
 * The pictures and their index lie where `libraryFolder` points, while the jobs stay under `dir`
 * itself.
 */
export function dirsOf(dir: string): PhotoDirs {
  const media = libraryFolder(dir);
  return {
    media,
    refs: join(media, MEDIA_FOLDERS.refs),
    index: join(media, '.media.json'),
    jobs: join(dir, MEDIA_FOLDERS.media, MEDIA_FOLDERS.jobs),
  };
}

/** The newest `max`, oldest first. */
export const listImages = (folder: string, max: number): LibraryFile[] =>
  listFiles(folder, IMG_RE).slice(-max);

export const photoKeys = (): PhotoKeys => ({
  wavespeed: wsKey() !== '',
  fal: on('fal') && ownKey('fal') !== '',
  apimart: amKey() !== '',
});

/**
 * Picks among the providers whose keys are there. APIMart wins a tie in price, and fal is the last
 * resort, for new pictures from text alone.
 */
function providerFor(job: PhotoJob, images: number, keys: PhotoKeys): PhotoPlan['provider'] {
  if (keys.apimart && apimart.supports(job, images)) {
    // Both sides are prices before the markup. Without a WaveSpeed key there is nothing to compare
    // with, and APIMart counts as the cheapest.
    const isCheapest = !keys.wavespeed || apimart.quote(job).each <= quoteJob(job, images).each;
    // Through the relay APIMart gets pictures only as addresses, which WaveSpeed's upload gives.
    const getsPictures = images === 0 || keys.wavespeed || ownKey('apimart') !== '';
    if (isCheapest && getsPictures) return 'apimart';
  }
  if (keys.wavespeed) return 'wavespeed';
  return keys.fal && job.kind === 'create' && images === 0 ? 'fal' : '';
}

function costAt(provider: PhotoPlan['provider'], job: PhotoJob, images: number): Quote {
  if (provider === 'fal') return { each: FAL_PRICE, total: money(FAL_PRICE * job.count), count: job.count };
  return provider === 'apimart' ? apimart.quote(job) : quoteJob(job, images);
}

/**
 * Checks a job before any money is spent, in this order: source, prompt, references, garments. The
 * first one missing ends it with an error beside the normalized job.
 */
export function planPhoto(dir: string, raw: unknown): PhotoPlan | FailedPlan<PhotoJob> {
  const d = dirsOf(dir);
  // A function, so the index is read only if the job needs the shape of its source.
  const index = () => lookedUp(d.index, () => readIndex<MediaItemMeta>(d.index));
  const job = normalizeJob(raw, (source) => entryOf(index(), basename(source))?.ratio);
  // Only the last part of a name counts: `../../a.png` becomes `a.png` in the library.
  const inLibrary = (name: string) => join(d.media, basename(name));
  // A job that a provider has already taken must still be planned to get its result, even if its
  // pictures were deleted since. So the checks of files and references let it pass.
  const isPaid = isTaken(raw);
  const isPicture = (file: string) => isPaid || (IMG_RE.test(file) && isExistingFile(file));

  const source = job.source && inLibrary(job.source);
  // A given source must be a picture that exists; only a create job may go without one.
  if (source ? !isPicture(source) : job.kind !== 'create') return { job, error: t('main.mstudio.noSource') };
  if (job.kind === 'create' && !job.prompt) return { job, error: t('main.mstudio.noPrompt') };
  const keepsFace = job.kind === 'create' && job.face;
  const refs = keepsFace ? listImages(d.refs, REFS_MAX).map(({ path }) => path) : [];
  if (keepsFace && refs.length === 0 && !isPaid) return { job, error: t('main.mstudio.noRefs') };
  const garments = job.garments.map(inLibrary);
  if (job.kind === 'tryon' && (garments.length === 0 || !garments.every(isPicture)))
    return { job, error: t('main.mstudio.noGarment') };

  // The mask is counted because it is sent as a picture of its own: a source, a mask and three
  // references make 5. Garments are not, as tryon has a flat price.
  const images = refs.length + (source ? 1 : 0) + (job.mask ? 1 : 0);
  const keys = photoKeys();
  const provider = providerFor(job, images, keys);
  const cost = costAt(provider, job, images);
  // `cost` is what the provider takes and `quote` what the person is told; with a markup the two
  // differ.
  return { job, d, source, refs, garments, provider, keys, cost, quote: sellQuote('photo', cost) };
}
