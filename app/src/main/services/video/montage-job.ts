// The window's montage becomes a new video of the library, or goes straight into an export file.

import { sha256Hex } from '../../../control-core/records/digests.ts';
import type { MontageResult } from '../../../shared/channels/video.ts';
import { recordOf } from '../../../shared/values.ts';
import { t } from '../../core/i18n.ts';
import { disk, isThere } from '../../core/safe/index.ts';
import { copyWhole, has, whenComplete } from '../media/media-ffmpeg.ts';
import { failure, STOPPED } from '../media/media-net.ts';
import { str } from '../media/media-util.ts';
import { isExported } from './export/export-target.ts';
import type { FilmPlan } from './media-export.ts';
import { renderFrame, renderTimeline } from './media-montage.ts';
import { specOf } from './montage-intake.ts';
import { ffFailure } from './progress.ts';
import { filmOf, lengthOf, meets } from './render/film.ts';
import type { RenderSpec } from './render/render-spec.ts';
import { newName, type VideoDirs } from './video-folders.ts';
import { enter, freeTitle } from './video-index.ts';

/** No player takes a longer side. The widest frame that the timeline offers has 5040. */
const SIDE_MAX = 8192;

/** Of each studio the film that was built last, and by what: who saves it then need not wait for it again. */
const lastBuilt = new Map<string, { readonly recipe: string; readonly file: string }>();

/** All that a film is made of, and how its sources are now. */
function recipeOf(spec: RenderSpec): string {
  const { clips, over = [], voice = [], music = [], extra = [] } = spec;
  const sources = [...clips, ...clips.flatMap(({ pip }) => pip ?? []), ...over, ...voice, ...music, ...extra];
  const times = sources.map(({ file }) => disk().stat(file)?.mtimeMs);
  return sha256Hex(JSON.stringify([spec, times]));
}

interface MontageRun {
  readonly dir: string;
  readonly d: VideoDirs;
  readonly stop: AbortSignal;
  readonly filmPlan: FilmPlan;
  tell(share: number): void;
}

export async function buildMontage(
  given: unknown,
  { dir, d, stop, filmPlan, tell }: MontageRun,
): Promise<MontageResult> {
  if (!has()) return failure('main.mvideo.noFfmpeg');
  const job = recordOf(given);
  const spec = await specOf(d, job, stop);
  // A stop makes probes fail, and their clips would seem to be gone.
  if (stop.aborted) return STOPPED;
  const { missing } = spec;
  if (!spec.clips.some(({ file }) => file)) return failure('main.mvideo.noClips');
  if (Math.max(spec.w, spec.h) > SIDE_MAX) return failure('main.mvideo.badRatio');
  const exported = await filmPlan(dir, job.exp);
  const film = { ...spec, final: exported?.final };
  const { clips: placed, captions, wanted } = filmOf(film);
  if (lengthOf(wanted) <= 0) return failure('main.mvideo.emptyRange');
  const render = (partial: string) =>
    film.final?.at === undefined
      ? renderTimeline(film, partial, stop, tell)
      : renderFrame(film, film.final, partial, stop);

  const recipe = recipeOf(spec);
  if (exported) {
    if (!exported.target) return failure('main.mstudio.saveFail');
    const built = lastBuilt.get(dir);
    const isBuilt = built?.recipe === recipe && exported.isAsBuilt(spec) && isThere(built.file);
    const make = (partial: string) => (isBuilt ? copyWhole(built.file, partial, stop) : render(partial));
    const result = await exported.target(make);
    return isExported(result) ? { ...result, missing } : ffFailure(result);
  }
  const file = newName(d);
  if (!file) return failure('main.mstudio.saveFail');
  const result = await whenComplete(file, render);
  if (!result.ok) return ffFailure(result);
  lastBuilt.set(dir, { recipe, file });
  const clips = placed.filter((clip) => meets(clip, wanted)).length;
  enter(d, file, {
    kind: 'montage',
    title: freeTitle(d, str(job.title, 80) || t('main.mvideo.montageTitle', { n: clips })),
    ratio: str(job.ratio, 8) || '16:9',
    resolution: str(job.res, 8) || '1080p',
    clips,
    fps: spec.fps,
    captions: captions.some((caption) => meets(caption, wanted)),
  });
  return { ok: true, file, missing };
}
