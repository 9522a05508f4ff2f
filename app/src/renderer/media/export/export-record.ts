// One opening of the export window, and how its state shows on the head's download button.
import type { Exported } from '../../../shared/video/video-library.ts';
import { named } from '../../base/buttons.ts';
import { t } from '../../base/i18n.ts';
import { mediaMenuClose } from '../../media-kit/menu.ts';
import { mediaRing, mediaRingSet } from '../../media-kit/ring.ts';
import { projectBaseName } from '../../state/projects.ts';
import { type StudioState, studioLive } from '../../studio/studio-state.ts';
import { mediaState } from '../media-state.ts';
import { type ExportSource, loadedSections } from '../section-table.ts';
import { type ExportPlan, exportMb } from './export-choices.ts';

export interface ExportRecord extends ExportPlan {
  readonly src: ExportSource;
  dest: string;
  /** The id of the export while it runs. */
  busy: string | null;
  done: Exported | null;
  error: string;
  pct: number;
  /** The film written in one pass, the film being assembled first, or a file being converted. */
  stage: 'once' | 'film' | 'file';
  /** What the section had open when this was saved last, as `openNow` gives it. */
  openThen?: string;
  /** The film that this record assembled, and from which montage. */
  built?: { readonly key: string; readonly file: string };
}

declare module '../media-state.ts' {
  interface MediaState {
    /** The record that the export window shows. */
    exp?: ExportRecord | null;
    /** The record of the export that runs or has just ended. */
    expRun?: ExportRecord | null;
  }
}

/** Names what the section shows: a file, or the film as it is cut now. For a photo the moment counts, too. */
export function openNow(studio: StudioState, { tab }: ExportRecord): string {
  const open = loadedSections.get(mediaState(studio).section)?.exportSource?.(studio);
  return JSON.stringify([open?.path, open?.film?.key(), tab === 'photo' && open?.at]);
}

export const exportDoneText = ({ path, size }: Exported): string =>
  t('mexport.done', { name: projectBaseName(path), size: exportMb(size) });

/** Empty for a record that neither runs nor is done. */
export function exportStateText({ busy, stage, pct, done }: ExportRecord): string {
  if (done) return exportDoneText(done);
  if (!busy) return '';
  return (
    t(stage === 'film' ? 'mexport.busyFilm' : 'mexport.busy') +
    (pct >= 0.01 ? ` ${Math.round(pct * 100)} %` : '')
  );
}

export const exportButtonOf = (studio: StudioState) =>
  mediaState(studio).el?.head.querySelector<HTMLElement>('.media-export');

/** What is being saved, and the studio that shows it. */
export const exportsAtWork = new Map<ExportRecord, StudioState>();

/** Whoever closes a studio and opens it again finds there what is still being saved. */
function takeOver(studio: StudioState): void {
  const media = mediaState(studio);
  for (const [record, shown] of exportsAtWork)
    if (!media.expRun && shown.folder === studio.folder && !studioLive(shown) && studioLive(studio)) {
      exportsAtWork.set(record, studio);
      media.expRun = record;
    }
}

export function exportMark(studio: StudioState): void {
  takeOver(studio);
  const { exp, expRun: run } = mediaState(studio);
  const text = run ? exportStateText(run) : '';
  if (run?.busy && run === exp) studio.sheet.querySelector('.export-summary')?.replaceChildren(text);
  const button = exportButtonOf(studio);
  if (!button) return;
  named(button, text || `${t('mexport.title')} — ${t('mexport.hint')}`);
  button.classList.toggle('is-running', Boolean(run?.busy));
  button.classList.toggle('is-done', Boolean(run?.done));
  const ring = button.querySelector<HTMLElement>('.media-ring');
  if (run?.busy) mediaRingSet(ring ?? button.appendChild(mediaRing()), run.pct);
  else ring?.remove();
}

/** A running export goes on. */
export function exportClose(studio: StudioState): void {
  const media = mediaState(studio);
  if (!media.exp) return;
  if (media.exp === media.expRun && !media.exp.busy) media.expRun = null;
  media.exp = null;
  mediaMenuClose(studio);
  studio.sheet.querySelector('.export-layer')?.remove();
  if (media.el) media.el.body.inert = false;
  exportButtonOf(studio)?.focus();
  exportMark(studio);
}
