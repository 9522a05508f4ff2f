// The Media view of a studio: a head with the sections' tabs, and a body that belongs to the current section.
import '../look/studio-kit.css';
import './media.css';
import type { FsChange } from '../../shared/channels/files.ts';
import type { MediaSpendState } from '../../shared/media/runs.ts';
import { button } from '../base/buttons.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { svgIcon } from '../base/icons.ts';
import { pageSize } from '../base/win-dots.ts';
import { mediaBrand } from '../media-kit/brand.ts';
import { focusKey, keepFocus } from '../media-kit/keep-focus.ts';
import { mediaMenuCheck, mediaMenuClose } from '../media-kit/menu.ts';
import { mediaMoney } from '../media-kit/money.ts';
import { planDetachMedia } from '../plan/plan-detach.ts';
import { planIconBtn } from '../plan/plan-elements.ts';
import { planWinApply, planWinFull } from '../plan/plan-geometry.ts';
import { reopenStudio } from '../studio/own-chat.ts';
import { STUDIO_ICON } from '../studio/studio-icons.ts';
import { openStudios, type StudioState } from '../studio/studio-state.ts';
import type { MediaView } from '../studio/studio-table.ts';
import { studioWide } from '../studio/studio-window.ts';
import { exportClose, exportMark } from './export/export-record.ts';
import { introButton } from './intro.ts';
import {
  MEDIA_SECTIONS,
  type MediaParts,
  mediaSavePrefs,
  mediaShows,
  mediaState,
  type SectionName,
} from './media-state.ts';
import { loadedSections, loadMediaSection } from './section-table.ts';

const CHAT_WIDTH = 372;
/** Below this width the view needs all of the work area. */
const SMALL_PAGE = 1000;
const FS_PAUSE_MS = 250;

/** How the window was divided before the view was entered. */
const splits = new WeakMap<StudioState, string>();

const sectionOf = (S: StudioState) => loadedSections.get(mediaState(S).section);

function mediaEnter(S: StudioState): void {
  const { stage, sheet } = S;
  const [full, now] = [planWinFull(), stage._win._geom];
  if (full.w < SMALL_PAGE) planWinApply(stage._win, full);
  else if (now && (now.w < 0.8 * full.w || now.h < 0.8 * full.h)) {
    const [w, h] = [Math.round(0.94 * full.w), Math.round(0.94 * full.h)];
    planWinApply(stage._win, {
      x: Math.round((pageSize().w - w) / 2),
      y: Math.round(full.y + (full.h - h) / 2),
      w,
      h,
    });
  }
  if (!splits.has(S)) {
    splits.set(S, sheet.style.flexBasis);
    sheet.style.flexBasis = `max(100% - ${CHAT_WIDTH}px, 66%)`;
    sheet.classList.add('is-media');
    mediaState(S).el = null;
  }
  stage._mirror.place();
  void mediaReload(S);
  planDetachMedia(stage);
}

function leaveSection(S: StudioState): void {
  exportClose(S);
  mediaMenuClose(S);
  sectionOf(S)?.leave?.(S);
  mediaState(S).el = null;
}

function mediaLeave(S: StudioState): void {
  leaveSection(S);
  window.clearTimeout(mediaState(S).fsTimer);
  S.sheet.style.flexBasis = splits.get(S) ?? '';
  splits.delete(S);
  S.sheet.classList.remove('is-media');
  S.stage._mirror.place();
}

/** Shows a section, also from a document. */
export async function mediaShow(S: StudioState, section: SectionName): Promise<void> {
  if (mediaShows(S, section)) return;
  if (S.view === 'media') leaveSection(S);
  mediaState(S).section = section;
  mediaSavePrefs(mediaState(S));
  await (S.view === 'media' ? mediaReload(S) : reopenStudio(S, null, 'media'));
}

/** The tab strip; over a document, `at` is that document's section. */
export function mediaSections(S: StudioState, at: SectionName = mediaState(S).section): HTMLElement {
  const tabs = MEDIA_SECTIONS.map((section) => {
    const tab = focusKey(
      button('', () => void mediaShow(S, section), t(`mstudio.sec.${section}`)),
      section,
    );
    tab.role = 'tab';
    tab.title = tab.textContent;
    tab.ariaSelected = String(section === at);
    tab.dataset.section = section;
    return tab;
  });
  const strip = el('div', 'sections', ...tabs);
  strip.role = 'tablist';
  return el('div', 'sections-bar', strip, introButton(S, at));
}

export async function mediaReload(S: StudioState): Promise<void> {
  const { section: name } = mediaState(S);
  const section = loadedSections.get(name) ?? (await loadMediaSection(name));
  if (!mediaShows(S, name)) return;
  if (!mediaState(S).el) mediaPaintHead(S);
  await section?.reload(S);
}

/** A run has ended: the studio may be open in another window too, or again, and show it as running there. */
export function reloadOthers(S: StudioState): void {
  for (const open of openStudios())
    if (open !== S && open.studio === S.studio && mediaShows(open)) void mediaReload(open);
}

/** The parts of the sheet, built when there are none. */
export function mediaSkeleton(S: StudioState): MediaParts {
  const M = mediaState(S);
  if (M.el) return M.el;
  const [lib, main] = [el('div', 'pane sized media-lib'), el('div', 'pane media-main')];
  const [side, tl] = [el('div', 'pane sized media-side'), el('div', 'pane sized media-tl')];
  const row = el('div', 'studio-row', lib, main, side);
  const body = el('div', `studio media-body is-${M.section}`, row, tl);
  M.el = { head: el('div', 'plan-sheet-head media-head'), body, row, lib, main, side, tl };
  S.sheet.replaceChildren(M.el.head, body);
  sectionOf(S)?.arrange?.(S, M.el);
  return M.el;
}

export function mediaPaint(S: StudioState): void {
  if (!mediaShows(S)) return;
  mediaPaintHead(S);
  sectionOf(S)?.paint(S);
  mediaMenuCheck(S);
}

/** What the owner bought today, against the daily limit. */
function spendCounter(spend: MediaSpendState | null): HTMLElement | '' {
  if (!spend?.owner) return '';
  const percent = spend.daily > 0 ? Math.round((spend.today / spend.daily) * 1e6) / 1e4 : 0;
  const [today, daily, threshold] = [spend.today, spend.daily, spend.threshold].map((sum) =>
    mediaMoney(sum, true),
  );
  const counter = el('span', 'side-note media-spend', t('mstudio.spendShort', { today, daily }));
  counter.classList.toggle('warn', percent >= 70 && percent < 90);
  counter.classList.toggle('high', percent >= 90);
  counter.title = `${t('mstudio.spend', { today, daily })}. ${t('mstudio.spendHint', { threshold })}`;
  return counter;
}

function exportButton(S: StudioState): HTMLElement {
  const open = async () => (await import('./export/export-window.ts')).mediaExportOpen(S);
  return focusKey(planIconBtn('media-export', svgIcon(STUDIO_ICON.download), '', open), 'export');
}

function wideToggle(S: StudioState): HTMLElement {
  const flip = () => {
    studioWide(S, !S.wide, false);
    mediaPaintHead(S);
  };
  const made = planIconBtn(
    'media-wide',
    svgIcon(STUDIO_ICON.wide),
    t(S.wide ? 'studio.narrow' : 'mstudio.wide'),
    flip,
  );
  made.ariaPressed = String(S.wide);
  return focusKey(made, 'wide');
}

export function mediaPaintHead(S: StudioState): void {
  if (!mediaShows(S)) return;
  const { head } = mediaSkeleton(S);
  const own = sectionOf(S)?.head?.(S);
  keepFocus(head, () =>
    head.replaceChildren(
      mediaBrand(),
      mediaSections(S),
      el('span', 'spacer'),
      own?.start ?? '',
      spendCounter(mediaState(S).spend),
      sectionOf(S)?.exportSource ? exportButton(S) : '',
      own?.end ?? wideToggle(S),
    ),
  );
  exportMark(S);
  own?.after?.();
}

/** Whether the change concerns the view, which then reloads after a pause. */
export function mediaOnFs(S: StudioState, change: FsChange): boolean {
  // A section that was opened while its project was away knows no folders yet.
  const own = sectionOf(S)?.folders?.(S) ?? [];
  const isOwn = change.all ? S.studio.startsWith(change.root) : change.dirs?.some((dir) => own.includes(dir));
  if (!isOwn) return false;
  const M = mediaState(S);
  window.clearTimeout(M.fsTimer);
  M.fsTimer = window.setTimeout(() => mediaShows(S) && void mediaReload(S), FS_PAUSE_MS);
  return true;
}

export const mediaView: MediaView = {
  enter: mediaEnter,
  leave: mediaLeave,
  onFs: mediaOnFs,
  paint: mediaPaint,
  tabs: mediaSections,
};
