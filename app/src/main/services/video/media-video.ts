// The Video section of a studio on its channels: the library, the paid runs, the montage, and its smaller services.

import { basename } from 'node:path';
import { type VideoQuote, videoBridge } from '../../../shared/channels/video.ts';
import type { MediaAnswer } from '../../../shared/media/runs.ts';
import { listOf, recordOf, textOf } from '../../../shared/values.ts';
import { VIDEO_RE, type VideoListing } from '../../../shared/video/video-library.ts';
import type { Devices, MediaAddresses } from '../../core/device-types.ts';
import { type Registry, serve } from '../../core/serve.ts';
import { trashFromLibrary } from '../media/library-trash.ts';
import type { Desk } from '../media/media-desk.ts';
import { has } from '../media/media-ffmpeg.ts';
import { closedStudio, inDir, okStudio } from '../media/media-home.ts';
import { isFailed, jobFiles } from '../media/media-job-files.ts';
import { failure } from '../media/media-net.ts';
import { sellCatalog } from '../media/media-prices.ts';
import { amKey, videoCatalog, wsKey } from '../media/media-route.ts';
import { offer, overLimit, spendState } from '../media/media-spend.ts';
import { money, num } from '../media/media-util.ts';
import { labelOf } from '../media/media-video-models.ts';
import { inOneLook } from '../media/one-look.ts';
import { createRuns } from '../media/paid-runs.ts';
import { createCutOffFilms } from './cut-off-films.ts';
import { registerExport } from './media-export.ts';
import { registerStream } from './media-stream.ts';
import { registerMontageFiles } from './media-video-ai.ts';
import { registerFixes } from './media-video-fix.ts';
import { registerLuts } from './media-video-grade.ts';
import { type RecorderEvent, registerRecording } from './media-video-rec.ts';
import { registerSound } from './media-video-sound.ts';
import { buildMontage } from './montage-job.ts';
import { registerCopies } from './playable-copy.ts';
import { shareTeller, stoppable } from './progress.ts';
import type { VideoMade } from './runs/video-finish.ts';
import { hasKey, measure, planVideo, type VideoPlan } from './runs/video-plan.ts';
import { makeVideo } from './runs/video-run.ts';
import { createVideoCache } from './video-cache.ts';
import { dirsOf, fileIn, NO, okVideo, type Studios, type VideoDirs } from './video-folders.ts';
import { createImport, videosComing } from './video-import.ts';
import { takeJoining, titleOf } from './video-index.ts';
import { listMusic, listVideos, titlesOfAway } from './video-listing.ts';

/** The most scenes that one permit covers. */
const SCENES_MAX = 20;
/** Agents read it while a film is being built, and when the workspace ended before it was. */
const NOT_DONE =
  'still being built. If the app was closed since, it is not: the user has to press "Try again" in Media, Video';
/**
 * The only statuses that the window may set through videoJobMark; it answers any other with NO.
 */
const JOB_MARKS = ['canceled', 'applied', 'failed'];

interface VideoPorts {
  readonly desk: Desk;
  readonly shell: Devices & {
    readonly media: MediaAddresses;
    showItemInFolder(path: string): Promise<void>;
  };
}

/** A long video of several scenes gets one price card, and one permit for them all. */
async function quote(dir: string, job: unknown, wanted: unknown): Promise<MediaAnswer<VideoQuote>> {
  // The plan below is made in one go, without waiting, so the measuring of the job's video has to
  // be finished before it.
  await measure(fileIn(dirsOf(dir).video, recordOf(job).video, VIDEO_RE));
  const plan = inOneLook(() => planVideo(dir, job));
  if (isFailed(plan)) return { ok: false, error: plan.error };
  const scenes = Math.max(1, Math.round(num(wanted, 1)));
  // The offer covers at most 20 scenes, while the limit is checked against all that were asked
  // for. For 25 scenes the card offers the price of 20, and overLimit tells whether 25 would go
  // over.
  const priceOf = (count: number) => money(plan.cost.total * count);
  const card = scenes > 1 && {
    ...offer('video', priceOf(Math.min(scenes, SCENES_MAX))),
    overLimit: overLimit('video', priceOf(scenes)),
  };
  // For a single scene card is false and spreads to nothing, so the plan's own quote stands. For
  // more, the fields of the card replace those of the same name in the quote.
  return { ok: true, ...plan.quote, ...card, spend: spendState() };
}

export function registerVideo<Event extends RecorderEvent>(
  registry: Registry<Event>,
  { desk, shell }: VideoPorts,
) {
  const jobs = jobFiles<VideoPlan, VideoDirs>({ section: 'video', dirsOf, plan: planVideo, labelOf });
  // The folder is tested before the job files are touched, and both methods give null for one that
  // isn't a studio. The handlers below use check where they only look, and ensure where they are
  // about to write.
  const studios: Studios = {
    check: (dir) => (okStudio(dir) ? jobs.check(dir) : null),
    ensure: (dir) => (okStudio(dir) ? jobs.ensure(dir) : null),
    refusal: jobs.refusal,
  };
  // Its runs.runs is shared: exports, fixes and montages get the same collection as the paid runs,
  // so ids must differ between all of them.
  const runs = createRuns<VideoPlan, VideoMade>({
    channel: videoBridge.onVideoProgress.channel,
    jobs,
    hasKey,
    work: makeVideo,
    // A run that made subtitles reports the srt file in place of the video, and only by its base
    // name.
    outcome: ({ file, srt, paid, text }) => ({
      files: [basename(srt ?? file)],
      price: paid,
      ...(text && { text }),
    }),
  });
  const cache = createVideoCache();
  const recordings = registerRecording(registry, studios, shell);
  // The callback runs when a film has an outcome, and passes it on to the agents' jobs that the
  // film's orders name. noteFilm is a function declaration, so it can be used here ahead of its
  // place.
  const films = createCutOffFilms(({ dir, film }, made) => noteFilm(dir, recordOf(film).orders, made));
  // Aborted only in abortAll. The imports get its signal, and videoJobFilm reads it to tell a quit
  // from a film that really ended.
  const ending = new AbortController();
  const imports = createImport(desk, films, ending.signal);
  const exports = registerExport(registry, desk, films, runs.runs, (path) => shell.showItemInFolder(path));
  // One Set, shared with the exports: montage copies it into each order, and videoAgain puts an
  // order's folders back into it.
  const { filmPlan, picked } = exports;

  /** Says in the files of the agents' jobs that asked for a film what became of it; without an outcome, that it is being built. */
  function noteFilm(dir: string, orders: unknown, outcome?: unknown): void {
    // A file wins over an error: an outcome with the file /a/b.mp4 gives files ['b.mp4'], and one
    // without a file gives its error text. Both pass film as undefined, where a call without an
    // outcome passes NOT_DONE.
    const { file, error } = recordOf(outcome);
    const fields = file ? { files: [basename(textOf(file))] } : { error: textOf(error) };
    // Without a status it holds another edit by now.
    for (const path of listOf(orders).map(textOf))
      if (jobs.read(dir, path)?.status)
        jobs.end(path, outcome ? { ...fields, film: undefined } : { film: NOT_DONE });
  }

  /** Nothing when the studio's project is off. */
  function montage({ sender }: Event, id: string, dir: string, film: unknown, isAgain = false) {
    const d = studios.ensure(dir);
    if (!d) return undefined;
    const tell = shareTeller(sender, id);
    const { title, orders } = recordOf(film);
    // The picked folders are copied, so one picked later doesn't change an order that is already
    // noted. The order holds all that videoAgain needs to build the film once more.
    const order = { dir, film, title: textOf(title), picked: [...picked] };
    // The jobs are marked as being built before the work starts. The outcome replaces that through
    // the callback given to createCutOffFilms.
    noteFilm(dir, orders);
    return stoppable(runs.runs, id, (stop) =>
      films.noted(order, () => buildMontage(film, { dir, d, stop, filmPlan, tell }), isAgain),
    );
  }

  // Gathers all that the Video section shows. Listing also starts work: recordings that were cut
  // off begin to be saved here, and pending stays true while any are too fresh, still coming, or
  // films are left to be listed.
  async function listing(dir: string, d: VideoDirs): Promise<MediaAnswer<VideoListing>> {
    const [videos, music] = await Promise.all([listVideos(d), listMusic(d)]);
    const rest = films.list(d.video).length > 0;
    const isFresh = recordings.saveCutOff(d);
    // Has to come after saveCutOff, which enters the recordings it starts on before it returns.
    // Asked earlier, the list would lack them until the next listing.
    const coming = [...videosComing(d), ...recordings.coming(d)];
    return inOneLook(() => ({
      ok: true,
      dir: d.video,
      jobsDir: d.jobs,
      soundDir: d.sound,
      photoDir: d.media,
      items: videos.items,
      pending: isFresh || videos.pending || rest || coming.length > 0,
      coming,
      rest,
      jobs: jobs.list(dir),
      cutOff: films.list(dir),
      music,
      awayTitles: titlesOfAway(d, [...videos.items, ...music]),
      catalog: sellCatalog('video', videoCatalog()),
      spend: spendState(),
      key: !!(wsKey('video') || amKey('video')),
      ffmpeg: has(),
    }));
  }

  serve(registry, videoBridge, {
    videoList(_event, dir) {
      const d = studios.check(dir);
      return d ? listing(dir, d) : closedStudio(dir);
    },
    videoPoster: (_event, file, second) => cache.poster(file, second),
    videoStrip: (_event, file) => cache.strip(file),
    videoQuote: (_event, dir, job, scenes) => (okStudio(dir) ? quote(dir, job, scenes) : NO),
    videoRun: runs.run,
    // montage gives undefined when the folder can't be had. A valid studio then gets the message
    // that its folder is gone, anything else a plain NO.
    videoMontage: (event, id, dir, job) =>
      montage(event, id, dir, job) ?? (okStudio(dir) ? failure('main.files.folderGone') : NO),
    videoAgain(event, id, dir, film, now) {
      // The studio is asked for first, so an order is taken only when there is a folder to build
      // it in.
      const order = studios.ensure(dir) ? films.take(dir, film) : undefined;
      if (!order) return NO;
      // The folders go back before the work begins, since both ways below depend on what exports
      // holds.
      for (const folder of order.picked ?? []) picked.add(folder);
      // Its card stays until the file is back.
      const unread = async () => failure('main.mexport.badFile');
      // An order without a film is an export of a finished edit, kept as order.video. If
      // exports.write gives nothing back, the order is noted again with a failure.
      if (!order.film)
        return exports.write(event, id, dir, order.video, true) ?? films.noted(order, unread, true);
      const { range, exp, orders } = recordOf(order.film);
      // With a newer edit in now, the film is built from that, but range, exp and orders still
      // come from the order, even where they are undefined there. So the jobs that asked for the
      // film still hear of it.
      return montage(event, id, dir, now ? { ...now, range, exp, orders } : order.film, true) ?? NO;
    },
    videoLetGo(_event, dir, film) {
      // The order is taken off first, then its jobs are told by way of an error outcome. The
      // answer is false when there was no such order.
      const order = films.take(dir, film);
      noteFilm(dir, recordOf(order?.film).orders, { error: 'the user no longer wants this film built' });
      return order !== undefined;
    },
    // The id may belong to an import or to a run. The imports are asked first, and the runs only
    // if none of those was stopped.
    videoStop: (_event, id) => imports.stop(id) || runs.stop(id),
    // The checks run from left to right, so jobs.close is reached only for a valid studio and a
    // listed status.
    videoJobMark: (_event, dir, jobPath, status) =>
      okStudio(dir) && JOB_MARKS.includes(status) && jobs.close(dir, jobPath, { status }) ? { ok: true } : NO,
    videoJobFilm(_event, dir, jobPath, film) {
      // What a quit cuts off isn't stopped by the person.
      if (ending.signal.aborted || !okStudio(dir)) return NO;
      // The window's film is used as the outcome, so a call without one marks the job as still
      // being built.
      noteFilm(dir, [jobPath], film);
      return { ok: true };
    },
    videoChoose: imports.choose,
    videoImport(_event, dir, paths, name, toFilm) {
      const d = studios.ensure(dir);
      return d ? imports.take(d, paths, name, toFilm === true ? basename(dir) : '') : jobs.refusal(dir);
    },
    videoImportRest(_event, dir) {
      const d = studios.ensure(dir);
      return d ? imports.takeRest(d) : NO;
    },
    videoJoining(_event, dir) {
      const d = studios.check(dir);
      // Looks under the folder's base name, the same that videoImport passes along when files are
      // meant for the film.
      return d ? takeJoining(d, basename(dir)) : [];
    },
    videoSaveAs: (_event, file) => (okVideo(file) ? desk.saveCopy(file, titleOf(file)) : NO),
    videoTrash: (_event, dir, file) =>
      okStudio(dir) && okVideo(file) && inDir(file, dirsOf(dir).video)
        ? trashFromLibrary(desk, dir, file)
        : NO,
  });
  // The stream is registered first, as its result is an argument of registerCopies.
  registerCopies(registry, cache, registerStream(registry, shell.media));
  registerFixes(registry, studios, runs.runs);
  registerMontageFiles(registry, studios);
  registerSound(registry, cache);
  registerLuts(registry, studios, desk);

  function abortAll(): void {
    // The order matters: the films hear of the quit before anything is aborted, and ending is
    // aborted before the runs. By the time the runs stop, videoJobFilm already refuses, so a film
    // cut off by the quit isn't written down as one that ended.
    films.quit();
    ending.abort();
    runs.abortAll();
  }
  return { abortAll, orderInWords: jobs.inWords };
}
