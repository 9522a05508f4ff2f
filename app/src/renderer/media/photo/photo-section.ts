import './photo.css';
import type { PhotoItem } from '../../../shared/media/photo.ts';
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
  const { prompt, model, source, ratio, quality, price = 0 } = item.meta ?? {};
  const texts = [prompt, model, source, ratio, quality];
  const isWhole =
    Number.isFinite(price) && texts.every((text) => text === undefined || typeof text === 'string');
  return isWhole ? item : { ...item, meta: null };
}

async function reload(S: StudioState): Promise<void> {
  const P = photoState(S);
  const asked = ask(() => sundrel().mediaList(S.studio), 'studio.projectOff');
  listings.set(S, asked);
  const listing = await asked;
  await pressOver(docOf(S.sheet));
  if (!mediaShows(S, 'photo') || listings.get(S) !== asked) return;
  if (listing.ok) {
    const items = listing.items.map(checked);
    const { refs, keys, photo, dir, refsDir, jobsDir, spend } = listing;
    Object.assign(P, { items, refs, keys, catalog: photo, dirs: [dir, refsDir, jobsDir], error: '' });
    mediaState(S).spend = mediaNoteSpend(spend);
  } else Object.assign(P, { items: [], refs: [], error: listing.error });
  if (P.cur && !mediaItem(P)) choosePicture(P, null);
  const newest = P.items.at(-1);
  if (!P.cur && newest && !mediaBusy(P) && !P.fresh && !P.composing) choosePicture(P, newest.path);
  P.fresh = false;
  if (listing.ok) mediaCheckJobs(S, listing.jobs);
  mediaPaint(S);
}

export const photoSection: MediaSection = {
  reload,
  paint(S) {
    mediaPaintLibrary(S);
    mediaPaintStage(S);
  },
  arrange(S) {
    photoState(S).wantsFocus = true;
  },
  folders: (S) => photoState(S).dirs,
  leave: (S) => dropView(photoState(S)),
  exportSource(S) {
    const item = mediaItem(photoState(S));
    return item && { path: item.path, at: 0, name: item.name.replace(/\.[^.]+$/, '') };
  },
};
