// Reads the section's lists, and repaints what they changed.
import type { PhotoListing } from '../../shared/media/photo.ts';
import { cutAddClip } from '../../shared/montage/edits.ts';
import { fileNamed } from '../../shared/montage/layout.ts';
import type { PhotoFile } from '../../shared/montage/record.ts';
import { cutPhotoNames, cutPrune } from '../../shared/montage/used-files.ts';
import { VIDEO_MODEL_DEFAULT, videoFit } from '../../shared/video/video-draft.ts';
import type { VideoListing } from '../../shared/video/video-library.ts';
import { ask } from '../base/ask.ts';
import { pressOver } from '../base/press-over.ts';
import { docOf } from '../base/size-watch.ts';
import { sundrel } from '../base/sundrel.ts';
import { mediaShows, mediaState } from '../media/media-state.ts';
import { mediaSkeleton } from '../media/media-view.ts';
import { mediaNoteSpend } from '../media-kit/money.ts';
import { settle, videoPaintTimeline } from '../timeline/index.ts';
import { videoCutRead } from './cut-file.ts';
import { videoCheckJobs } from './runs/jobs.ts';
import { type VideoHost, type VideoState, videoItem } from './video-state.ts';

const PENDING_MS = 5500;
/** A picture list of this length may lack the older ones. */
const PHOTOS_LISTED = 500;

declare module './video-state.ts' {
  interface VideoState {
    /** The latest reload, and the one that waits for a file to be complete. */
    reloading?: { done?: Promise<void> };
    pendingTimer?: number;
    /** What the panels, the middle and the timeline showed after the last reload. */
    panelSig?: string;
    mainSig?: string;
    libSig?: string;
  }
}

/** The list, and before it the montage's photos that are too old to be in it. */
async function photosOf(V: VideoState, { dir, items }: PhotoListing): Promise<readonly PhotoFile[]> {
  if (items.length < PHOTOS_LISTED) return items;
  const older = [...cutPhotoNames(V.cut)]
    .filter((name) => !fileNamed(items, name))
    .map((name) => ({ name, path: `${dir}/${name}` }));
  const thumbs = await Promise.all(older.map(({ path }) => sundrel().mediaThumb(path)));
  return [...older.filter((_, index) => thumbs[index]), ...items];
}

function takeListing(host: VideoHost, listing: VideoListing): void {
  const { V } = host;
  const { items, music, catalog, dir, jobsDir, key, ffmpeg } = listing;
  Object.assign(V, {
    items,
    music,
    cat: catalog,
    dirs: { video: dir, jobs: jobsDir },
    key,
    ffmpeg,
    error: '',
  });
  mediaState(host.S).spend = mediaNoteSpend(listing.spend);
  if (!catalog.models.some(({ id }) => id === V.draft.model)) V.draft.model = VIDEO_MODEL_DEFAULT;
  videoFit(V);
  window.clearTimeout(V.pendingTimer);
  if (listing.pending)
    V.pendingTimer = window.setTimeout(() => host.live() && host.videoReload(), PENDING_MS);
}

/** A folder changes in bursts (file, poster, index): what looks the same is left alone. */
function paintChanges(host: VideoHost): void {
  const { S, V } = host;
  if (!mediaShows(S, 'video')) return;
  const { lib, main } = mediaSkeleton(S);
  const isEmpty = !lib.firstChild || !main.firstChild;
  const libSig = JSON.stringify([
    V.items.map(({ name, mtimeMs, meta }) => [name, mtimeMs, meta]),
    V.music.map(({ name, title, duration }) => [name, title, duration]),
    V.photos.map(({ name }) => name),
  ]);
  // A rebuilt panel would close its menu, and lose a number that is being typed.
  const panelSig = JSON.stringify([libSig, V.cat, V.luts, V.key, V.ffmpeg, V.cutRead, mediaState(S).spend]);
  if (isEmpty || panelSig !== V.panelSig) {
    V.panelSig = panelSig;
    host.mediaPaintHead();
    host.videoPaintPanel();
  }
  const mainSig = JSON.stringify([
    V.error,
    V.cur,
    V.source,
    V.cut,
    V.running.size,
    !V.edit,
    !V.confirm,
    V.ffmpeg,
  ]);
  if (!isEmpty && libSig === V.libSig && mainSig === V.mainSig) return;
  Object.assign(V, { libSig, mainSig });
  host.videoPaintMain();
  videoPaintTimeline(host);
}

async function reload(host: VideoHost, turn: object): Promise<void> {
  const { V } = host;
  const [listing, pictures, luts] = await Promise.all([
    ask(() => sundrel().videoList(V.studio), 'studio.projectOff'),
    ask(() => sundrel().mediaList(V.studio)),
    ask(() => sundrel().videoLuts(V.studio)),
    videoCutRead(V),
  ]);
  const photos = pictures.ok ? await photosOf(V, pictures).catch(() => null) : null;
  await pressOver(docOf(host.S.sheet));
  if (!host.live()) return;
  // An overtaken answer may lack a file that has entered the montage since. Its caller gets the newer one.
  if (V.reloading !== turn) return V.reloading?.done;
  if (listing.ok) takeListing(host, listing);
  else Object.assign(V, { items: [], error: listing.error });
  Object.assign(V, { photos: photos ?? [], luts: luts.ok ? luts.items : [] });
  if (listing.ok && !listing.pending && photos) cutPrune(V);

  const photo = fileNamed(V.photos, V.toCut);
  V.toCut = '';
  if (!videoItem(V, V.cur)) Object.assign(V, { cur: V.items.at(-1)?.path ?? null, edit: null });
  paintChanges(host);
  if (photo) settle(host, cutAddClip(V, photo, 'image'));
  if (listing.ok) videoCheckJobs(host, listing.jobs);
}

/** Also behind another section, where only the painting is left out: what was paid for or recorded must arrive. */
export function videoReload(host: VideoHost): Promise<void> {
  const turn: { done?: Promise<void> } = {};
  host.V.reloading = turn;
  turn.done = reload(host, turn);
  return turn.done;
}
