// What an AI edit brings back into the film.
import { cutSubtitles, cutSwapFile } from '../../../shared/montage/ai-results.ts';
import { cutFind } from '../../../shared/montage/lanes.ts';
import { CUT_MAX } from '../../../shared/montage/limits.ts';
import type { Selection } from '../../../shared/montage/record.ts';
import type { SubtitleLine } from '../../../shared/video/video-jobs.ts';
import { t } from '../../base/i18n.ts';
import { mediaWarn } from '../../media-kit/warn.ts';
import { projectBaseName } from '../../state/projects.ts';
import { settle, vtlEdit } from '../../timeline/index.ts';
import { say } from '../properties/rows.ts';
import type { VideoHost } from '../video-state.ts';

/** The model leaves the background plain green. */
const NOBG_KEY = { color: '#00ff00', sim: 30, soft: 10 };

export function videoSubsToCut(host: VideoHost, name: string, subs: readonly SubtitleLine[]): void {
  const { changed, added, lost, there } = cutSubtitles(host.film, name, subs);
  const none = there ? 'mvideo.subsThere' : 'mvideo.subsNone';
  const isRefused = !!host.film.refusal;
  settle(host, changed, true);
  if (!isRefused)
    say(
      host,
      t(lost ? 'mvideo.subsCut' : added ? 'mvideo.subsDone' : none, { n: added, lost, max: CUT_MAX.texts }),
    );
}

/** `video`: what the background was removed from. */
export function vtlNobgToCut(host: VideoHost, sel: Selection, video: string | undefined, file: string): void {
  const clip = cutFind(host.film, sel);
  const swap = () => {
    if (!clip || !('fx' in clip) || clip.name !== video) return false;
    cutSwapFile(host.film.cut, clip, projectBaseName(file));
    clip.fx.key = { ...NOBG_KEY };
    host.film.source = false;
    return true;
  };
  if (vtlEdit(host, swap)) say(host, t('mvideo.nobg.done'));
  // The clip was deleted or locked meanwhile, or shows another video. Who isn't told where its new video is pays for another.
  else mediaWarn(host.studio, t('mvideo.made'));
}
