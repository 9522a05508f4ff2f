/*
 * Reads the photo listing of a studio's project into its state and gives the media view the hooks
 * of this section. A reload stores the checked and sorted listing, then settles which picture is
 * chosen, then lets the job files start or show their cards, and paints last. Painting reads only
 * that shared state, so whatever should appear has to be in it before the paint.
 */
import './photo.css';
import { variantOf } from '../../../shared/media/names.ts';
import { type PhotoItem, pictureName } from '../../../shared/media/photo.ts';
import { ask } from '../../base/ask.ts';
import { pressOver } from '../../base/press-over.ts';
import { docOf } from '../../base/size-watch.ts';
import { sundrel } from '../../base/sundrel.ts';
import { mediaNoteSpend } from '../../media-kit/money.ts';
import type { StudioState } from '../../studio/studio-state.ts';
import { mediaShows, mediaState } from '../media-state.ts';
import { mediaPaint } from '../media-view.ts';
import type { MediaSection } from '../section-table.ts';
import { dropView } from './big-view.ts';
import { mediaPaintLibrary } from './photo-library.ts';
import { mediaCheckJobs } from './photo-runs.ts';
import { mediaPaintStage } from './photo-stage.ts';
import { choosePicture, mediaBusy, mediaItem, photoState } from './photo-state.ts';

/** The latest listing that each studio asked for. An earlier one may lack a picture that was chosen since. */
const listings = new WeakMap<StudioState, unknown>();

/** The captions lie in the project, where anybody may have edited them: one that isn't whole counts as none. */
function checked(item: PhotoItem): PhotoItem {
  // The default covers only an absent price, so a caption without one passes, while null or the
  // text "3" fails the number test and the whole caption is dropped.
  const { prompt, model, source, ratio, quality, price = 0 } = item.meta ?? {};
  const texts = [prompt, model, source, ratio, quality];
  const isWhole =
    Number.isFinite(price) && texts.every((text) => text === undefined || typeof text === 'string');
  return isWhole ? item : { ...item, meta: null };
}

/** The list begins with the newest order, and each order with its first variant, whichever came first. */
function inOrders(items: readonly PhotoItem[]): PhotoItem[] {
  const orderOf = ({ meta, path }: PhotoItem) => meta?.group || path;
  // A map keeps the last value set for a key, so an order stands where its latest file does. With
  // groups A, B, A at 0, 1, 2 the ends are A 2 and B 1, which gives B, A, A. The newest order is
  // last in the array, and its first variant last within it.
  const ends = new Map(items.map((item, at) => [orderOf(item), at]));
  const endOf = (item: PhotoItem) => ends.get(orderOf(item)) ?? 0;
  return items.toSorted((a, b) => endOf(a) - endOf(b) || variantOf(b.name) - variantOf(a.name));
}

async function reload(studio: StudioState): Promise<void> {
  const photo = photoState(studio);
  const asked = ask(() => sundrel().mediaList(studio.folder), 'studio.projectOff');
  // The promise itself marks the request: a later reload overwrites it, and the answer of this one
  // is then dropped below.
  listings.set(studio, asked);
  const listing = await asked;
  await pressOver(docOf(studio.sheet));
  // Checked after both waits, since the section or the latest request may change during either.
  if (!mediaShows(studio, 'photo') || listings.get(studio) !== asked) return;
  if (listing.ok) {
    const items = inOrders(listing.items.map(checked));
    const { refs, keys, photo: catalog, dir, refsDir, jobsDir, spend } = listing;
    Object.assign(photo, { items, refs, keys, catalog, dirs: [dir, refsDir, jobsDir], error: '' });
    mediaState(studio).spend = mediaNoteSpend(spend);
  } else Object.assign(photo, { items: [], refs: [], error: listing.error });
  // Comes before the flags are read, because choosing also clears composing and emptied.
  if (photo.cur && !mediaItem(photo)) choosePicture(photo, null);
  const newest = photo.items.at(-1);
  const staysEmpty = mediaBusy(photo) || photo.fresh || photo.composing || photo.emptied;
  if (!photo.cur && newest && !staysEmpty) choosePicture(photo, newest.path);
  photo.fresh = false;
  // A run started here may set fresh for the next reload, so this has to follow the line that
  // clears it.
  if (listing.ok) mediaCheckJobs(studio, listing.jobs);
  mediaPaint(studio);
}

export const photoSection: MediaSection = {
  reload,
  paint(studio) {
    mediaPaintLibrary(studio);
    mediaPaintStage(studio);
  },
  arrange(studio) {
    photoState(studio).wantsFocus = true;
  },
  folders: (studio) => photoState(studio).dirs,
  isUntouched(studio) {
    const { items, refs, jobs, running, draft, confirm, emptied } = photoState(studio);
    const isEmpty = items.length + refs.length + jobs.length + running.size === 0;
    return isEmpty && !draft && !confirm && !emptied;
  },
  leave: (studio) => dropView(photoState(studio)),
  exportSource(studio) {
    const item = mediaItem(photoState(studio));
    if (!item) return undefined;
    return { path: item.path, at: 0, name: pictureName(item), isCutOut: item.meta?.kind === 'cutout' };
  },
};
