// Saves what the current section has open as a file for a platform, encoded anew on this computer.
import './export.css';
import type { ExportInfo } from '../../../shared/video/video-library.ts';
import { ask } from '../../base/ask.ts';
import { button, firstPress, iconButton } from '../../base/buttons.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { pressOver } from '../../base/press-over.ts';
import { docOf } from '../../base/size-watch.ts';
import { sundrel } from '../../base/sundrel.ts';
import { flashStatus } from '../../base/toast.ts';
import { focusKey, keepFocus } from '../../media-kit/keep-focus.ts';
import { mediaMenuCheck, mediaMenuClose } from '../../media-kit/menu.ts';
import { lengthTime } from '../../media-kit/sound-wav.ts';
import { soundLine, soundSeg } from '../../media-kit/widgets.ts';
import type { StudioState } from '../../studio/studio-state.ts';
import { mediaShows, mediaState } from '../media-state.ts';
import { loadedSections } from '../section-table.ts';
import {
  EXPORT_TABS,
  type ExportTab,
  exportBytes,
  exportMb,
  exportPrefs,
  exportSavePrefs,
  exportSize,
} from './export-choices.ts';
import { exportPlatforms, exportSettings, type SetChoice } from './export-fields.ts';
import { type ExportRecord, exportClose, exportMark, exportStateText, openNow } from './export-record.ts';
import { exportRun, exportStop } from './export-run.ts';

/**
 * A picture without a duration offers only the photo tab, and a clip of 0.3 s with sound offers
 * photo and audio but not video.
 */
const offers = ({ video, audio, duration }: ExportInfo, tab: ExportTab): boolean =>
  tab === 'audio' ? audio : video && (tab === 'photo' || duration >= 0.5);

/** Without a choice, an export that runs or has just ended is shown again, unless something else is open by now. */
export async function mediaExportOpen(studio: StudioState, choice?: 'film' | 'clip'): Promise<void> {
  const media = mediaState(studio);
  const { section, expRun: run } = media;
  const src = loadedSections.get(section)?.exportSource?.(studio, choice);
  // The comparison uses the tab of the old record, so the moment counts only if that was a photo.
  // A running export is shown even if something else is open, and so is an ended one when nothing
  // is open that could be saved.
  if (!choice && run && (run.busy || !src || run.openThen === openNow(studio, run))) return show(studio, run);
  if (!src) return flashStatus(t('mexport.nothing'), studio.sheet);
  const found = await ask(() => sundrel().exportInfo(studio.folder, src.path), 'mexport.badFile');
  // The person may have gone to another section while the file was examined; the window would then
  // open over the wrong one.
  if (!mediaShows(studio, section)) return;
  if (!found.ok) return flashStatus(found.error, studio.sheet);
  const { film } = src;
  // The film's measures replace those found in the file, while the rest, such as `dest`, stays as
  // found. With `srt` false, `requestOf` asks for no captions of their own.
  const ofFilm = film && {
    width: film.width,
    height: film.height,
    duration: film.dur,
    video: true,
    audio: true,
    srt: false,
    srtFile: false,
  };
  const info = { ...found, ...ofFilm };
  // The section decides first, then what the source can give. A clip of 0.3 s in the video section
  // opens as a photo, and a file without a picture as audio.
  const tab =
    section === 'sound' || !info.video
      ? 'audio'
      : section === 'photo' || !offers(info, 'video')
        ? 'photo'
        : 'video';
  // An ended export gives up the head's button to the new record. A running one keeps it, so `exp`
  // and `expRun` may be two records at once.
  if (!media.expRun?.busy) media.expRun = null;
  const prefs = exportPrefs();
  // PNG holds transparency, which JPG can't. The choice is made for this record alone and isn't
  // stored here.
  if (src.isCutOut) prefs.format = { ...prefs.format, photo: 'png' };
  show(studio, {
    ...prefs,
    src,
    info,
    tab,
    dest: info.dest,
    busy: null,
    done: null,
    error: '',
    pct: 0,
    stage: 'file',
  });
}

/**
 * `exportPaint` reads the record from the state, so it has to be set first.
 */
function show(studio: StudioState, record: ExportRecord): void {
  mediaState(studio).exp = record;
  exportPaint(studio);
  exportMark(studio);
}

/**
 * Audio is described by its type and length, a picture by platform and frame, a video by its frame
 * rate as well. The size is an estimate, hence the "≈".
 */
function summaryOf(record: ExportRecord): string {
  const { tab, info, preset, fps, format } = record;
  const what =
    tab === 'audio'
      ? [t(`mexport.f.${format.audio}`), lengthTime(info.duration)]
      : [t(`mexport.p.${preset}`), exportSize(record).join('×')];
  const rate = tab === 'video' ? [t('mexport.fpsShort', { n: fps })] : [];
  return [...what, ...rate, `≈ ${exportMb(exportBytes(record))}`, t('mexport.free')].join(' · ');
}

/** The film's captions are part of its picture: a frame with another shape would cut them, too. */
function cutsCaptions(record: ExportRecord): boolean {
  const { src, tab, fit, info } = record;
  const [w, h] = exportSize(record);
  // Compares the two shapes by cross-multiplying and allows 2 % for rounded sides. For a film of
  // 1080×1920, a frame of 608×1080 gives about 1.001 and counts as the same shape; 1080×1080 gives
  // 1.78 and cuts.
  const isSameShape = Math.abs((w * info.height) / (h * info.width) - 1) < 0.02;
  return tab === 'video' && Boolean(src.captions) && fit === 'cover' && !isSameShape;
}

function footOf(studio: StudioState, record: ExportRecord): HTMLElement {
  const { busy, done, error } = record;
  // An error goes before the state, and the state before the summary. `exportMark` finds this
  // element by its class and rewrites it as the export proceeds.
  const summary = el(
    'span',
    `export-summary${error ? ' job-error' : ''}`,
    error || exportStateText(record) || summaryOf(record),
  );
  const leave = busy
    ? button(
        'btn quiet',
        firstPress(() => exportStop(record)),
        t('mexport.stop'),
      )
    : button('btn quiet', () => exportClose(studio), t(done ? 'common.close' : 'mexport.cancel'));
  // `exportRun` closes the window at its start. It is painted again only if the record is back in
  // `exp`: after a failure, or because the person opened it meanwhile.
  const run = async () => {
    await exportRun(studio, record, save);
    if (mediaState(studio).exp === record) exportPaint(studio);
  };
  const save: HTMLButtonElement = button('btn primary', run, t(done ? 'mexport.saved' : 'mexport.go'));
  // Once saved, the same choices can't be saved twice. A change made through `set` clears `done`,
  // and the foot painted after it has the button enabled again.
  save.disabled = Boolean(busy || done);
  const reveal = done ? button('btn', () => void sundrel().exportReveal(done.path), t('mexport.reveal')) : '';
  const warning =
    !busy && !done && cutsCaptions(record)
      ? el('p', 'side-note', t('mexport.cutsCaptions', { whole: t('mexport.fit.blur') }))
      : '';
  return el('div', 'export-foot', warning, summary, focusKey(leave, 'leave'), focusKey(save, 'save'), reveal);
}

function headOf(studio: StudioState, record: ExportRecord, set: SetChoice): HTMLElement {
  const tabs = soundSeg(
    EXPORT_TABS,
    record.tab,
    (tab) => t(`mexport.tab.${tab}`),
    (tab) => set({ tab }),
  );
  // Relies on `soundSeg` giving one child per tab in the order of `EXPORT_TABS`.
  for (const [at, tab] of EXPORT_TABS.entries())
    tabs.children[at]?.toggleAttribute('disabled', !offers(record.info, tab));
  const close = iconButton('close', t('common.close'), () => exportClose(studio));
  return el('div', 'pane-head', el('h2', 'pane-title', t('mexport.title')), tabs, close);
}

/** Between the film and the clip, when there are both. */
function sourceSwitch(studio: StudioState, { src, busy }: ExportRecord): HTMLElement | '' {
  if (!src.alt) return '';
  // Either of the two may be the current source. They are sorted here so that the film stands
  // first whichever is shown.
  const [film, clip] = src.film ? [src, src.alt] : [src.alt, src];
  const words = {
    film: t('mexport.src.film', { time: lengthTime(film.film?.dur ?? 0) }),
    clip: t('mexport.src.clip', { name: clip.name }),
  };
  const shown = src.film ? 'film' : 'clip';
  // A choice builds a new record through `mediaExportOpen`, so pressing the shown one again would
  // discard what the window holds, and a running export must not be swapped away.
  const pick = (choice: 'film' | 'clip') => choice !== shown && !busy && void mediaExportOpen(studio, choice);
  return soundLine(
    t('mexport.what'),
    soundSeg(['film', 'clip'] as const, shown, (key) => words[key], pick),
  );
}

function newLayer(studio: StudioState): HTMLElement {
  mediaMenuClose(studio);
  const layer = studio.sheet.appendChild(el('div', 'export-layer'));
  // Only a press on the layer itself counts, not one inside the dialog. While an export runs such
  // a press does nothing; Escape still closes the window then, and the export goes on.
  layer.addEventListener(
    'pointerdown',
    ({ target }) => target === layer && !mediaState(studio).exp?.busy && exportClose(studio),
  );
  layer.addEventListener('keydown', (event) => {
    // The section's own keys rest meanwhile.
    event.stopPropagation();
    if (event.key === 'Escape') exportClose(studio);
  });
  return layer;
}

/**
 * Builds the whole dialog anew from the record but keeps the layer, so the layer's listeners are
 * attached once per opening.
 */
function exportPaint(studio: StudioState): void {
  const { exp: record, el: parts } = mediaState(studio);
  if (!record || !parts) return;
  const layer = studio.sheet.querySelector<HTMLElement>('.export-layer') ?? newLayer(studio);
  // The only way by which the fields change the record. A change makes an earlier outcome void,
  // since the file saved no longer matches the choices.
  const set: SetChoice = (change, keepsFields) => {
    Object.assign(record, change, { done: null, error: '' });
    // The PNG of a cut-out is no choice for other pictures.
    const isChosen = !record.src.isCutOut || 'format' in change;
    // For a cut-out whose type wasn't touched, the stored types are written back: choosing the
    // square platform is remembered, the PNG set by `mediaExportOpen` is not.
    exportSavePrefs(isChosen ? record : { ...record, format: exportPrefs().format });
    exportMark(studio);
    if (!keepsFields) return exportPaint(studio);
    // The change may come from a press on a button of the foot, which must still find it.
    const paintFoot = () => layer.querySelector('.export-foot')?.replaceWith(footOf(studio, record));
    void pressOver(docOf(layer)).then(() => keepFocus(layer, paintFoot));
  };
  const settings = el(
    'div',
    'export-settings',
    sourceSwitch(studio, record),
    ...exportSettings(studio, record, set),
  );
  const body = el('div', 'export-body', record.tab === 'audio' ? '' : exportPlatforms(record, set), settings);
  const dialog = el(
    'div',
    `export-dialog is-${record.tab}`,
    headOf(studio, record, set),
    body,
    footOf(studio, record),
  );
  Object.assign(dialog, { role: 'dialog', ariaLabel: t('mexport.title'), tabIndex: -1 });
  keepFocus(layer, () => layer.replaceChildren(dialog));
  mediaMenuCheck(studio);
  // What lies behind the window takes neither presses nor focus until `exportClose` lifts this.
  parts.body.inert = true;
  // Comes after `keepFocus`: a repaint leaves the focus on the control that had it, and only a
  // window without any focus gets it on the dialog, which `tabIndex` -1 makes focusable.
  if (!layer.contains(docOf(layer).activeElement)) dialog.focus();
}
