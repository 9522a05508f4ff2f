// The Download window's side here: one file of the library is encoded anew for a size and a format.
import { writeFileSync } from 'node:fs';
import { basename, isAbsolute, join } from 'node:path';
import { exportBridge } from '../../../shared/channels/export.ts';
import { isRecord, recordOf, textOf } from '../../../shared/values.ts';
import {
  type Exported,
  isLibraryForm,
  type MediaInfo,
  type WorkFailure,
} from '../../../shared/video/video-library.ts';
import { t } from '../../core/i18n.ts';
import { disk, isThere } from '../../core/safe/index.ts';
import { statSync } from '../../core/safe/patient-fs.ts';
import { type Registry, serve } from '../../core/serve.ts';
import type { PageHandle } from '../../core/shell-types.ts';
import { CANCELED, type Desk } from '../media/media-desk.ts';
import {
  copyWhole,
  type FfResult,
  has,
  hasFilter,
  info,
  inWorkFolder,
  isSubtitleFile,
  RUN_MS,
  run,
} from '../media/media-ffmpeg.ts';
import { inDir, okStudio } from '../media/media-home.ts';
import { failure, STOPPED } from '../media/media-net.ts';
import type { CutOffFilms } from './cut-off-films.ts';
import {
  audioArgs,
  type ExportOptions,
  filmFinal,
  optsOf,
  paletteArgs,
  photoArgs,
  videoArgs,
} from './export/export-options.ts';
import { type ExportTarget, exportFolder, isExported, targetOf } from './export/export-target.ts';
import { shareTeller, stoppable } from './progress.ts';
import type { FilmFinal, RenderSpec } from './render/render-spec.ts';
import { dirsOf, isReadable, NO } from './video-folders.ts';
import { readEntries } from './video-index.ts';

/**
 * subtitlesBeside swaps the ending matched here for .srt. It relies on isSource having checked the
 * name: without a match the replacement would return the source itself, which would then pass for
 * its own subtitles.
 */
const SRC_RE = /\.(mp4|mov|m4v|png|jpe?g|webp|mp3|wav|flac|m4a)$/i;
const SUBTITLES = 'subtitles.srt';

/** Of a film that goes straight into an export file. */
interface FilmExport {
  /**
   * Goes to the renderer with the film, so that it is encoded once for its final form.
   */
  readonly final: FilmFinal;
  /** Without it nothing can be written. */
  readonly target: ExportTarget | null;
  /** Whether a film of the library is as good, and in the same form. */
  isAsBuilt(film: Pick<RenderSpec, 'w' | 'h' | 'fps'>): boolean;
}
export type FilmPlan = (dir: string, request: unknown) => Promise<FilmExport | null>;

/**
 * The page sends both values, so neither is taken as it comes. The studio folder is checked first
 * because the three allowed folders are derived from it, and reading the file comes last.
 */
function isSource(dir: string, src: unknown): src is string {
  if (!okStudio(dir)) return false;
  const { media, video, sound } = dirsOf(dir);
  return (
    typeof src === 'string' &&
    SRC_RE.test(src) &&
    [media, video, sound].some((folder) => inDir(src, folder)) &&
    isReadable(src)
  );
}

/** Nothing for what was not built here. */
const builtFps = (dir: string, src: string) => readEntries(dirsOf(dir)).get(basename(src))?.fps;

function subtitlesBeside(src: string): string {
  const file = src.replace(SRC_RE, '.srt');
  return isReadable(file) ? file : '';
}

/**
 * No path can be quoted safely inside a filter, so the subtitles are copied under a plain name.
 * Null when what lies there is no subtitle file.
 */
async function argsOf(
  src: string,
  facts: MediaInfo,
  options: ExportOptions,
  folder: string,
): Promise<string[] | null> {
  // Sound and photos return before the subtitles are looked at, so `burn` has no effect on them.
  if (options.tab === 'audio') return audioArgs(src, options);
  if (options.tab === 'photo') return photoArgs(src, facts, options);
  // Falsy when burning wasn't asked for, when this ffmpeg lacks the filter, or when no .srt lies
  // beside the video. In these cases the export goes on without subtitles.
  const subtitles = options.burn && (await hasFilter('subtitles')) && subtitlesBeside(src);
  if (!subtitles) return videoArgs(src, facts, options, '');
  const copy = join(folder, SUBTITLES);
  writeFileSync(copy, disk().bytes(subtitles));
  return (await isSubtitleFile(copy)) ? videoArgs(src, facts, options, SUBTITLES) : null;
}

export function registerExport<Event extends { readonly sender: PageHandle }>(
  registry: Registry<Event>,
  desk: Desk,
  films: Pick<CutOffFilms, 'noted'>,
  runs: Map<string, AbortController>,
  showItemInFolder: (path: string) => Promise<void>,
) {
  // Filled only by the folder dialog, and shared by exports and film plans. A destination named in
  // a request counts just when it is in here; otherwise targetOf takes the library's export
  // folder.
  const picked = new Set<string>();

  async function exportFile(
    dir: string,
    src: string,
    options: ExportOptions,
    stop: AbortSignal,
    tell: (share: number) => void,
  ): Promise<Exported | WorkFailure> {
    if (!has()) return failure('main.mexport.noFfmpeg');
    const facts = await info(src, stop);
    // Has to come before the facts are judged: a probe that was stopped may bring none, and the
    // person's stop would be reported as a bad file.
    if (stop.aborted) return STOPPED;
    // A sound export needs a sound track, the other two a picture, so a music file can give an MP3
    // but no photo.
    if (!facts?.[options.tab === 'audio' ? 'audio' : 'video']) return failure('main.mexport.badFile');
    const target = targetOf(dir, options, picked);
    if (!target) return failure('main.mexport.noWrite');
    // Turns the seconds encoded into a share: 5 of 20 gives 0.25. A photo has no course of time,
    // and a length of 0 would mean dividing by it.
    const onTime =
      options.tab !== 'photo' && facts.duration
        ? (seconds: number) => tell(seconds / facts.duration)
        : undefined;
    // Runs inside a work folder that holds the copied subtitles. ffmpeg gets that folder too,
    // which is why their bare name is enough in the filter.
    const encode = (partial: string): Promise<FfResult> =>
      inWorkFolder(async (folder) => {
        const args = await argsOf(src, facts, options, folder);
        if (!args) return failure('main.mexport.badSubs');
        const work = (more: readonly string[], told = onTime) =>
          run('ffmpeg', ['-y', '-v', 'error', ...more], stop, RUN_MS, told, folder);
        // A GIF takes two runs, the first for its palette. An empty function is passed because
        // undefined would bring back the default onTime, and the progress would run to its end
        // twice.
        const colours =
          options.format === 'gif' ? await work(paletteArgs(src, facts, options), () => {}) : undefined;
        // A failed first run is the result; otherwise the second writes the file under its partial
        // name.
        return colours?.ok === false ? colours : work([...args, partial]);
      });
    const fps = builtFps(dir, src);
    // A film built here that already has the wanted size, rate and form is copied whole, without
    // the loss of another encoding. Subtitles to be burned in rule that out, since they change the
    // picture.
    const isAsBuilt =
      fps !== undefined &&
      isLibraryForm(options, { w: facts.width, h: facts.height, fps }) &&
      !(options.burn && subtitlesBeside(src));
    const result = await target((partial) => (isAsBuilt ? copyWhole(src, partial, stop) : encode(partial)));
    if (isExported(result)) return result;
    const { stopped, unwritten, error } = result;
    // An error without text gets a general one, so the window has something to show.
    return stopped ? STOPPED : { ok: false, unwritten, error: error || t('main.mexport.fail') };
  }

  /** Nothing for a file that isn't the studio's. */
  function write({ sender }: Event, id: string, dir: string, request: unknown, isAgain = false) {
    const { src, name } = recordOf(request);
    if (!isSource(dir, src)) return undefined;
    const options = optsOf(request);
    const make = (stop: AbortSignal) => exportFile(dir, src, options, stop, shareTeller(sender, id));
    // The set is copied, so folders picked later don't alter the stored order.
    const order = { dir, video: request, title: textOf(name), picked: [...picked] };
    // Only video exports are noted with the cut-off films; sound and photos simply run. Both kinds
    // can be stopped by their id.
    return stoppable(runs, id, (stop) =>
      options.tab === 'video' ? films.noted(order, () => make(stop), isAgain) : make(stop),
    );
  }

  serve(registry, exportBridge, {
    async exportInfo(_event, dir, src) {
      if (!isSource(dir, src)) return NO;
      if (!has()) return failure('main.mexport.noFfmpeg');
      const facts = await info(src);
      if (!facts) return failure('main.mexport.badFile');
      const srtFile = !!subtitlesBeside(src);
      const fps = builtFps(dir, src);
      // Tells srtFile and srt apart: the subtitles may exist while this ffmpeg can't burn them in.
      // `built` is there just for films with a known rate.
      return {
        ok: true,
        ...facts,
        srt: srtFile && (await hasFilter('subtitles')),
        srtFile,
        dest: exportFolder(dir),
        ...(fps && { built: { fps, bytes: statSync(src).size } }),
      };
    },
    async exportPickDir(_event, start) {
      const dir = await desk.chooseFolder(textOf(start));
      if (!dir) return CANCELED;
      picked.add(dir);
      return { ok: true, dir };
    },
    exportRun: (event, id, dir, request) => write(event, id, dir, request) ?? NO,
    exportStop(_event, id) {
      // An id without a run stops nothing and answers false.
      runs.get(id)?.abort();
      return runs.has(id);
    },
    // Relative paths and files that have gone answer false, and so does a folder window that fails
    // to open, so the page gets no rejection.
    exportReveal: (_event, file) =>
      typeof file === 'string' &&
      isAbsolute(file) &&
      isThere(file) &&
      showItemInFolder(file).then(
        () => true,
        () => false,
      ),
  });

  // Lets a film be rendered straight into its export file. WebM and GIF get no plan, nor does a
  // request that isn't a record. The target may be null even in a plan, so a caller has to check
  // it.
  const filmPlan: FilmPlan = async (dir, request) => {
    const options = isRecord(request) && optsOf(request);
    if (!options || ['webm', 'gif'].includes(options.format)) return null;
    return {
      final: await filmFinal(options),
      target: targetOf(dir, options, picked),
      isAsBuilt: (film) => isLibraryForm(options, film),
    };
  };
  return { filmPlan, write, picked };
}
