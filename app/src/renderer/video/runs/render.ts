// The montage becomes one file: among the studio's videos, or by way of the export window.
import { cutText } from '../../../shared/montage/history.ts';
import { cutJob } from '../../../shared/montage/job.ts';
import { cutFrame, cutLayout, fileNamed } from '../../../shared/montage/layout.ts';
import type { TimeRange } from '../../../shared/montage/record.ts';
import type { ExportRequest } from '../../../shared/video/video-library.ts';
import { t } from '../../base/i18n.ts';
import { sundrel } from '../../base/sundrel.ts';
import type { ExportSource } from '../../media/section-table.ts';
import { captionFonts, captionPainter } from '../monitor/caption-picture.ts';
import { say } from '../properties/rows.ts';
import { type VideoHost, videoItem, videoTitleOf } from '../video-state.ts';
import { sayFailure, whileRunning } from './run.ts';

async function render(H: VideoHost, id: string, range?: TimeRange, exp?: ExportRequest) {
  H.progPause();
  await captionFonts(H.V.cut.texts);
  return sundrel().videoMontage(id, H.V.studio, {
    ...cutJob(H.V, range, captionPainter),
    ...(exp && { exp }),
  });
}

/** One at a time, and none during a generation. */
export async function videoMontage(H: VideoHost, range?: TimeRange): Promise<void> {
  const { V } = H;
  if (V.cut.clips.length === 0 || V.running.size > 0) return;
  const answer = await whileRunning(H, { kind: 'montage' }, 'montage', (id) => render(H, id, range));
  if (!H.live()) return;
  if (!answer.ok) sayFailure(H, answer);
  else if ('file' in answer) {
    Object.assign(V, { cur: answer.file, source: true, edit: null });
    say(H, t('mvideo.cut.done'));
  }
  await H.videoReload();
}

function filmSource(H: VideoHost): ExportSource | undefined {
  const { V } = H;
  const first = V.cut.clips.map(({ name, image }) => !image && fileNamed(V.items, name)).find(Boolean);
  if (!first) return undefined;
  const [width, height] = cutFrame(V.cut);
  return {
    path: first.path,
    at: V.prog.T,
    name: V.cut.title || t('mexport.filmName'),
    film: {
      dur: cutLayout(V).total,
      width,
      height,
      key: () => cutText(V),
      render: (id, exp) => render(H, id, undefined, exp),
    },
  };
}

/** Without a choice it is what the middle shows. */
export function videoExportSource(H: VideoHost, choice?: 'film' | 'clip'): ExportSource | undefined {
  const [item, film] = [videoItem(H.V, H.V.cur), filmSource(H)];
  const clip = item && { path: item.path, at: H.sourcePlayer()?.currentTime ?? 0, name: videoTitleOf(item) };
  const [chosen, other] = (choice ? choice === 'clip' : H.V.source) ? [clip, film] : [film, clip];
  return chosen ? { ...chosen, alt: other } : other;
}
