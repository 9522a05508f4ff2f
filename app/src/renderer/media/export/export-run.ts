// Writing the export's file: a library file converted, or the film rendered.
import { messageOf } from '../../../shared/errors.ts';
import type { Exported, ExportRequest, WorkFailure } from '../../../shared/video/video-library.ts';
import { el } from '../../base/el.ts';
import { appZoom } from '../../base/elements.ts';
import { t } from '../../base/i18n.ts';
import { svgIcon } from '../../base/icons.ts';
import { docOf } from '../../base/size-watch.ts';
import { sundrel } from '../../base/sundrel.ts';
import { flashStatus } from '../../base/toast.ts';
import { overReload } from '../../media-kit/runs-over-reload.ts';
import { mediaFailed, mediaTriesAgain, mediaWarn } from '../../media-kit/warn.ts';
import { STUDIO_ICON } from '../../studio/studio-icons.ts';
import { type StudioState, studioLive } from '../../studio/studio-state.ts';
import { mediaShows, mediaState } from '../media-state.ts';
import { loadedSections } from '../section-table.ts';
import { exportSize } from './export-choices.ts';
import {
  type ExportRecord,
  exportButtonOf,
  exportClose,
  exportMark,
  exportStateText,
  exportsAtWork,
  openNow,
} from './export-record.ts';

/** The share of the progress that assembling a film takes. */
const FILM_SHARE = 0.6;

/** Shows where the progress is to be seen from now on. */
function flyToHead(studio: StudioState, from: HTMLElement): void {
  // The dot flies on the page of the pressed button, which is the page of `from`. Without a
  // download button in the head, or when the person asked for reduced motion, nothing flies and
  // the export runs all the same.
  const target = exportButtonOf(studio);
  const page = docOf(from);
  if (!target || matchMedia('(prefers-reduced-motion: reduce)').matches) return;
  const frameAt = (element: HTMLElement, scale: number) => {
    // The rectangle is divided by the page's zoom to give the dot's `left` and `top`: at a zoom of
    // 1.25, a centre at 500 becomes 400px.
    const { x, y, width, height } = element.getBoundingClientRect();
    return {
      left: `${(x + width / 2) / appZoom(page)}px`,
      top: `${(y + height / 2) / appZoom(page)}px`,
      scale,
    };
  };
  const dot = page.body.appendChild(el('i', 'export-dot', svgIcon(STUDIO_ICON.download)));
  dot.animate([frameAt(from, 1), frameAt(target, 0.45)], {
    duration: 600,
    easing: 'ease-in-out',
    fill: 'forwards',
  });
  // `fill: 'forwards'` keeps the dot at its target after the 600 ms, so it has to be taken away by
  // hand a little later.
  setTimeout(() => dot.remove(), 700);
}

/**
 * Takes a snapshot of the choices, so a later change of the record doesn't reach a request already
 * made. Captions are asked for only where the source has them, else `subs` is 'none' whatever the
 * record says.
 */
function requestOf(record: ExportRecord): ExportRequest {
  const { tab, src, fit, fps, quality, audio, info, dest } = record;
  const [w, h] = exportSize(record);
  const subs = info.srt ? record.subs : 'none';
  return {
    tab,
    at: src.at,
    name: src.name,
    w,
    h,
    fit,
    fps,
    quality,
    format: record.format[tab],
    audio,
    subs,
    dest,
  };
}

/**
 * A film goes straight to the exporter unless WebM or GIF is wanted. For those two it is assembled
 * into a file first, which is then converted, as a library file is. Both steps run under the same
 * id, so progress and stopping work across them.
 */
async function write(studio: StudioState, record: ExportRecord, id: string): Promise<Exported | WorkFailure> {
  const request = requestOf(record);
  const { film, path } = record.src;
  if (film && !['webm', 'gif'].includes(request.format ?? '')) {
    record.stage = 'once';
    const written = await film.render(id, request);
    // Given a request, `render` should answer with the saved export. An answer with `file` counts
    // as a failure without words, for which `exportRun` puts in the general text.
    return 'file' in written ? { ok: false } : written;
  }
  const key = film?.key() ?? '';
  // The assembled file stays with the record under the key of its montage. A second try after a
  // failed conversion skips this step, and a film cut meanwhile has another key and is assembled
  // anew.
  if (film && record.built?.key !== key) {
    record.stage = 'film';
    const built = await film.render(id);
    if (!('file' in built)) return built;
    Object.assign(record, { pct: FILM_SHARE, built: { key, file: built.file } });
    if (mediaShows(studio, 'video')) void loadedSections.get('video')?.reload(studio);
  }
  record.stage = 'file';
  return sundrel().exportRun(id, studio.folder, { ...request, src: record.built?.file ?? path });
}

/**
 * Maps the progress of one step to the whole. With a film, half of the assembling is 0.5 × 0.6 =
 * 0.3 and half of the conversion 0.6 + 0.5 × 0.4 = 0.8. One pass, or a file without a film, keeps
 * its 0.5.
 */
function shareOf({ stage, src }: ExportRecord, pct: number): number {
  if (stage === 'film') return pct * FILM_SHARE;
  return stage === 'file' && src.film ? FILM_SHARE + pct * (1 - FILM_SHARE) : pct;
}

/**
 * A film may be rendering or converting just now, so both are told to stop. The record stays busy
 * until the answer arrives in `exportRun`, which does the clearing.
 */
export function exportStop({ busy, src }: ExportRecord): void {
  if (!busy) return;
  void sundrel().exportStop(busy);
  if (src.film) void sundrel().videoStop(busy);
}

/** For a studio that was closed meanwhile. The record knows only its closed film, so the next export makes a new one. */
function endElsewhere(shown: StudioState, record: ExportRecord): void {
  // `busy` is null by now, so there are words only for a finished export. A stopped one has
  // neither words nor an error and ends silently.
  const words = exportStateText(record);
  if (words) mediaWarn(shown, words);
  else if (record.error) mediaFailed(shown, record.src.name, record.error);
  const media = mediaState(shown);
  if (media.exp === record) exportClose(shown);
  media.expRun = null;
  exportMark(shown);
}

/** Closes the window and runs. Settles when the record holds the outcome; a failure has then asked for the window again. */
export async function exportRun(
  studio: StudioState,
  record: ExportRecord,
  pressed: HTMLElement,
): Promise<void> {
  const media = mediaState(studio);
  // One export at a time for each studio: a second press, or another record's, does nothing while
  // one runs.
  if (record.busy || media.expRun?.busy) return;
  const id = `mx-${Date.now().toString(36)}`;
  // Noted at the start, not at the end: a film cut during the export then differs from it and can
  // be saved again.
  const openThen = openNow(studio, record);
  media.expRun = Object.assign(record, { busy: id, done: null, error: '', pct: 0, openThen });
  exportsAtWork.set(record, studio);
  // The listener hears the progress of other work, too, hence the check of the id. The studio is
  // looked up at each event, as `takeOver` may have moved the record to a reopened one.
  const unlisten = sundrel().onVideoProgress((event) => {
    if (event.id !== id || event.type !== 'pct') return;
    record.pct = shareOf(record, event.pct);
    exportMark(exportsAtWork.get(record) ?? studio);
  });
  mediaTriesAgain(studio, record.src.name);
  flyToHead(studio, pressed);
  const job = { kind: 'montage', prompt: record.src.name };
  // Pictures and sounds are written at once.
  const order = () => write(studio, record, id);
  const work =
    record.tab === 'video'
      ? overReload({ id, section: 'video', studio: studio.folder, job }, order)
      : order();
  // A thrown error becomes an ordinary failure, so the clearing after the `await` happens in
  // either case.
  const written = work.catch((error): WorkFailure => ({ ok: false, error: messageOf(error) }));
  // Has to come after `busy` is set: `exportClose` drops the record from `expRun` when it isn't
  // running.
  exportClose(studio);
  const answer = await written;
  unlisten();
  record.busy = null;
  // Read before the entry is deleted, since only the map knows which studio has taken the export
  // over.
  const shown = exportsAtWork.get(record) ?? studio;
  exportsAtWork.delete(record);
  if (answer.ok) record.done = answer;
  else if (answer.stopped) media.expRun = null;
  else record.error = answer.error || t('mexport.fail');
  if (!studioLive(studio)) return endElsewhere(shown, record);
  if (answer.ok) flashStatus(exportStateText(record), studio.sheet);
  else if (record.error && media.exp !== record) {
    mediaFailed(studio, record.src.name, record.error);
    // This only asks for the window; the `run` of its Save button paints it once this function has
    // settled.
    if (mediaShows(studio)) media.exp = record;
  }
  exportMark(studio);
}
