// The photo section of a studio, on its channels.

import { basename, dirname, join } from 'node:path';
import { mediaBridge } from '../../../../shared/channels/media.ts';
import { IMG_RE, MEDIA_FOLDERS, MEDIA_NAMES } from '../../../../shared/media/names.ts';
import {
  type MediaItemMeta,
  type PhotoListing,
  photoTitle,
  REFS_MAX,
} from '../../../../shared/media/photo.ts';
import type { MediaAnswer, MediaRefusal } from '../../../../shared/media/runs.ts';
import { isRecord } from '../../../../shared/values.ts';
import { attempt } from '../../../core/attempt.ts';
import { type Registry, serve } from '../../../core/serve.ts';
import { onProjectMove, tellProjectMove } from '../../files/index.ts';
import type { PageEvent } from '../../providers/provider-ports.ts';
import * as apimart from '../apimart.ts';
import { answerTo } from '../at-work.ts';
import { trashFromLibrary } from '../library-trash.ts';
import { isOwner } from '../media-account.ts';
import type { Desk } from '../media-desk.ts';
import { inDir, okStudio, okStudioFile } from '../media-home.ts';
import { entryOf, readIndex } from '../media-index.ts';
import { isFailed, jobFiles } from '../media-job-files.ts';
import { sellCatalog } from '../media-prices.ts';
import { spendState, writeLimits } from '../media-spend.ts';
import { inOneLook } from '../one-look.ts';
import { followProject } from '../paid-files.ts';
import { createRuns, madeFiles } from '../paid-runs.ts';
import { addRefs, importPhotos } from './photo-imports.ts';
import { labelOf, photoCatalog } from './photo-models.ts';
import { dirsOf, listImages, type PhotoDirs, type PhotoPlan, photoKeys, planPhoto } from './photo-plan.ts';
import { makePhotos, type PhotosFailed, type PhotosMade } from './photo-run.ts';
import { createThumbnails } from './thumbnails.ts';

/**
 * `listImages` keeps the end of its list, so a library of 620 pictures shows its newest 500.
 */
const LISTED_MAX = 500;
const NO: MediaRefusal = { ok: false };

/**
 * Narrows a value from a window to the path of a picture in the media folder or among the
 * references. It does not tell which of the two, so `trashFrom` checks the folder again.
 */
const okImage = (file: unknown): file is string =>
  okStudioFile(file, IMG_RE, [MEDIA_FOLDERS.media, MEDIA_FOLDERS.refs]);

/**
 * The index is looked for beside the file, because the caller has a path and no studio. No entry,
 * or an empty title, ends as undefined.
 */
const titleOf = (file: string): string | undefined =>
  photoTitle(entryOf(readIndex<MediaItemMeta>(join(dirname(file), '.media.json')), basename(file)) ?? {}) ||
  undefined;

/**
 * Builds the job files and the runs of the photo section once, and lets all handlers share them.
 * The caller gets back two of their functions that no channel here serves.
 */
export function registerPhotos<Event extends PageEvent>(registry: Registry<Event>, desk: Desk) {
  const jobs = jobFiles<PhotoPlan, PhotoDirs>({ section: 'photo', dirsOf, plan: planPhoto, labelOf });
  const runs = createRuns<PhotoPlan, PhotosMade, PhotosFailed>({
    channel: mediaBridge.onMediaProgress.channel,
    jobs,
    // `planPhoto` leaves the provider empty when no key fits the job, so the plan itself tells it.
    // A key that exists but cannot serve this job does not count.
    hasKey: ({ provider }) => provider !== '',
    work: makePhotos,
    outcome: madeFiles,
  });
  onProjectMove(followProject);
  const tile = createThumbnails(360, 84, 400);
  const largeCopy = createThumbnails(1920, 92, 12);

  // Gives `work` the folders of a studio, or answers with the refusal that `jobs` has for it.
  // Reading goes through `jobs.check`; the handlers that copy files in pass `jobs.ensure` as
  // `open`.
  function withDirs<Answer>(
    dir: string,
    work: (d: PhotoDirs) => Answer,
    open = jobs.check,
  ): Answer | MediaRefusal {
    // The order matters: `open` is not called with a `dir` that `okStudio` turns down.
    const d = okStudio(dir) && open(dir);
    return d ? work(d) : jobs.refusal(dir);
  }

  function listing(dir: string, d: PhotoDirs): MediaAnswer<PhotoListing> {
    // Read once for the whole list. A picture without an entry is still listed, with `meta` null.
    const index = readIndex<MediaItemMeta>(d.index);
    // One reading serves both the answer and the catalog, so the prices shown belong to the keys
    // that are told.
    const keys = photoKeys();
    return {
      ok: true,
      dir: d.media,
      refsDir: d.refs,
      jobsDir: d.jobs,
      items: listImages(d.media, LISTED_MAX).map((file) => ({
        ...file,
        meta: entryOf(index, file.name) ?? null,
      })),
      refs: listImages(d.refs, REFS_MAX),
      spend: spendState(),
      keys,
      jobs: jobs.list(dir),
      photo: sellCatalog('photo', keys.apimart ? apimart.priced(photoCatalog()) : photoCatalog()),
    };
  }

  // `okImage` accepts both folders, so the file must also lie in the one that the channel stands
  // for. A request to drop a reference therefore cannot name any other picture of the library.
  const trashFrom = async (dir: string, folder: 'media' | 'refs', file: string): Promise<MediaAnswer> =>
    okStudio(dir) && okImage(file) && inDir(file, dirsOf(dir)[folder])
      ? trashFromLibrary(desk, dir, file)
      : NO;

  serve(registry, mediaBridge, {
    mediaNames: () => MEDIA_NAMES,
    mediaList: (_event, dir) => withDirs(dir, (d) => inOneLook(() => listing(dir, d))),
    // The quote comes from the same `planPhoto` that the runs use, so a job that would fail there
    // is told its error here, before anything is paid.
    mediaQuote(_event, dir, job) {
      if (!okStudio(dir)) return NO;
      const plan = inOneLook(() => planPhoto(dir, job));
      if (isFailed(plan)) return { ok: false, error: plan.error };
      // `plan.quote` is the price as it is sold; `plan.cost`, what the provider takes, is not part
      // of this answer.
      return { ok: true, ...plan.quote, refs: plan.refs.length, spend: spendState() };
    },
    mediaRun: runs.run,
    mediaStop: (_event, id) => runs.stop(id),
    mediaAnswer: (_event, id) => answerTo(id),
    mediaThumb: (_event, file, full) => (okImage(file) ? (full === true ? largeCopy : tile)(file) : null),
    mediaAddRefs: (_event, dir) => withDirs(dir, (d) => addRefs(desk, d), jobs.ensure),
    // After the trash the references are listed anew, so the window needs no second request.
    async mediaDropRef(_event, dir, file) {
      const trashed = await trashFrom(dir, 'refs', file);
      return trashed.ok ? { ok: true, refs: listImages(dirsOf(dir).refs, REFS_MAX) } : trashed;
    },
    mediaImport: (_event, dir, paths) => withDirs(dir, (d) => importPhotos(desk, d, paths), jobs.ensure),
    mediaTrash: (_event, dir, file) => trashFrom(dir, 'media', file),
    mediaSaveAs: (_event, file) => (okImage(file) ? desk.saveCopy(file, titleOf(file)) : NO),
    mediaFollow(_event, from, to) {
      tellProjectMove(from, to);
      return { ok: true };
    },
    mediaJobCancel: (_event, dir, jobPath) =>
      okStudio(dir) && jobs.close(dir, jobPath, { status: 'canceled' }) ? { ok: true } : NO,
    mediaLimits(_event, limits) {
      // After a failed write the answer shows the limits that still hold.
      if (isRecord(limits) && isOwner()) attempt('[media] limits', () => writeLimits(limits));
      return spendState();
    },
  });
  return { abortAll: runs.abortAll, orderInWords: jobs.inWords };
}
