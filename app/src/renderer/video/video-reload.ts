// Reads the section's lists, and repaints what they changed.
import type { PhotoListing } from '../../shared/media/photo.ts';
import { cutText } from '../../shared/montage/history.ts';
import { cutCloseEnds, cutSpan, fileNamed } from '../../shared/montage/layout.ts';
import type { PhotoFile } from '../../shared/montage/record.ts';
import { cutPhotoNames } from '../../shared/montage/used-files.ts';
import { VIDEO_MODEL_DEFAULT, videoFit } from '../../shared/video/video-draft.ts';
import type { VideoListing } from '../../shared/video/video-library.ts';
import { ask } from '../base/ask.ts';
import { pressOver } from '../base/press-over.ts';
import { docOf } from '../base/size-watch.ts';
import { sundrel } from '../base/sundrel.ts';
import { mediaShows, mediaState } from '../media/media-state.ts';
import { mediaSkeleton } from '../media/media-view.ts';
import { mediaNoteSpend } from '../media-kit/money.ts';
import { libraryRuns } from '../media-kit/progress.ts';
import { noteMediaChat } from '../studio/media-chat.ts';
import { videoPaintTimeline, vtlPut } from '../timeline/index.ts';
import { forgetChanged } from './changed-files.ts';
import { videoCutFollow, videoCutOther, videoCutRead } from './cut-file.ts';
import { videoLastFilm } from './kept-files.ts';
import { videoImportRest, videoJoin } from './runs/import.ts';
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
async function photosOf(film: VideoState, { dir, items }: PhotoListing): Promise<readonly PhotoFile[]> {
  if (items.length < PHOTOS_LISTED) return items;
  const older = [...cutPhotoNames(film.cut)]
    .filter((name) => !fileNamed(items, name))
    .map((name) => ({ name, path: `${dir}/${name}` }));
  const thumbs = await Promise.all(older.map(({ path }) => sundrel().mediaThumb(path)));
  return [...older.filter((_, index) => thumbs[index]), ...items];
}

function takeListing(host: VideoHost, listing: VideoListing): void {
  const { film } = host;
  const { items, music, coming, awayTitles, catalog, cutOff, key, ffmpeg } = listing;
  const { dir, jobsDir, soundDir, photoDir } = listing;
  forgetChanged(host, items);
  Object.assign(film, {
    items,
    music,
    coming,
    awayTitles,
    cutOff,
    cat: catalog,
    dirs: { video: dir, jobs: jobsDir, sound: soundDir, photo: photoDir },
    key,
    ffmpeg,
    error: '',
  });
  mediaState(host.studio).spend = mediaNoteSpend(listing.spend);
  if (!catalog.models.some(({ id }) => id === film.draft.model)) film.draft.model = VIDEO_MODEL_DEFAULT;
  videoFit(film);
  window.clearTimeout(film.pendingTimer);
  if (listing.pending)
    film.pendingTimer = window.setTimeout(() => host.live() && host.videoReload(), PENDING_MS);
}

/** After the next start, Media opens the film that was worked on last. */
export function noteFilm({ studio, film }: VideoHost): void {
  if (film.cut.clips.length > 0 && mediaShows(studio, 'video')) noteMediaChat(studio.col, true);
}

/** A folder changes in bursts (file, poster, index): what looks the same is left alone. */
function paintChanges(host: VideoHost): void {
  const { studio, film } = host;
  if (!mediaShows(studio, 'video')) return;
  noteFilm(host);
  const { lib, main } = mediaSkeleton(studio);
  const isEmpty = !lib.firstChild || !main.firstChild;
  const libSig = JSON.stringify([
    film.items.map(({ name, mtimeMs, meta }) => [name, mtimeMs, meta]),
    film.music.map(({ name, title, duration }) => [name, title, duration]),
    film.photos.map(({ name }) => name),
    film.coming,
    libraryRuns('video', film.studio).map(([id]) => id),
  ]);
  // A rebuilt panel would close its menu, and lose a number that is being typed.
  const panelSig = JSON.stringify([
    libSig,
    film.cat,
    film.luts,
    film.key,
    film.ffmpeg,
    film.cutRead,
    mediaState(studio).spend,
  ]);
  if (isEmpty || panelSig !== film.panelSig) {
    film.panelSig = panelSig;
    host.mediaPaintHead();
    host.videoPaintPanel();
  }
  const mainSig = JSON.stringify([
    film.error,
    film.cur,
    film.source,
    film.cut,
    film.running.size,
    film.cutOff,
    !film.edit,
    !film.confirm,
    film.ffmpeg,
  ]);
  if (!isEmpty && libSig === film.libSig && mainSig === film.mainSig) return;
  Object.assign(film, { libSig, mainSig });
  host.videoPaintMain();
  videoPaintTimeline(host);
}

async function firstRead(film: VideoState): Promise<null> {
  await videoCutRead(film);
  if (film.cutRead) film.lastFilm = cutSpan(film).end === 0 ? await videoLastFilm(film) : '';
  return null;
}

async function reload(host: VideoHost, turn: object): Promise<void> {
  const { film } = host;
  const [listing, pictures, luts, other] = await Promise.all([
    ask(() => sundrel().videoList(film.studio), 'studio.projectOff'),
    ask(() => sundrel().mediaList(film.studio)),
    ask(() => sundrel().videoLuts(film.studio)),
    film.lastFilm === undefined ? firstRead(film) : videoCutOther(film),
  ]);
  const photos = pictures.ok ? await photosOf(film, pictures).catch(() => null) : null;
  await pressOver(docOf(host.studio.sheet));
  if (!host.live()) return;
  // An overtaken answer may lack a file that has entered the montage since. Its caller gets the newer one.
  if (film.reloading !== turn) return film.reloading?.done;
  if (listing.ok) takeListing(host, listing);
  else Object.assign(film, { items: [], error: listing.error });
  Object.assign(film, { photos: photos ?? [], luts: luts.ok ? luts.items : [] });
  film.pending = !listing.ok || listing.pending || !photos;
  if (videoCutFollow(film, other)) host.videoCutChanged();
  const before = cutText(film);
  cutCloseEnds(film);
  if (cutText(film) !== before) host.videoSavePrefs();

  const photo = fileNamed(film.photos, film.toCut);
  film.toCut = '';
  if (film.cur !== '' && !videoItem(film, film.cur))
    Object.assign(film, { cur: film.items.at(-1)?.path ?? null, edit: null });
  paintChanges(host);
  if (photo) vtlPut(host, { kind: 'image', name: photo.name }, 'v-end');
  if (!listing.ok) return;
  await videoJoin(host);
  if (!host.live()) return;
  videoCheckJobs(host, listing.jobs);
  if (listing.rest) void videoImportRest(host);
}

/** Also behind another section, where only the painting is left out: what was paid for or recorded must arrive. */
export function videoReload(host: VideoHost): Promise<void> {
  const turn: { done?: Promise<void> } = {};
  host.film.reloading = turn;
  turn.done = reload(host, turn);
  return turn.done;
}
