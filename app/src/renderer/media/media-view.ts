// The Media view of a studio: a head with the sections' tabs, and a body that belongs to the current section.
import '../look/studio-kit.css';
import './media.css';
import type { FsChange } from '../../shared/channels/files.ts';
import type { MediaSpendState } from '../../shared/media/runs.ts';
import { ask } from '../base/ask.ts';
import { button } from '../base/buttons.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { svgIcon } from '../base/icons.ts';
import { pressOver } from '../base/press-over.ts';
import { docOf } from '../base/size-watch.ts';
import { sundrel } from '../base/sundrel.ts';
import { pageSize } from '../base/win-dots.ts';
import { mediaBrand } from '../media-kit/brand.ts';
import { focusKey, keepFocus } from '../media-kit/keep-focus.ts';
import { mediaMenuCheck, mediaMenuClose } from '../media-kit/menu.ts';
import { mediaMoney } from '../media-kit/money.ts';
import { studiosOf } from '../media-kit/progress.ts';
import { planDetachMedia } from '../plan/plan-detach.ts';
import { planIconBtn } from '../plan/plan-elements.ts';
import { planWinApply, planWinFull } from '../plan/plan-geometry.ts';
import { reopenStudio } from '../studio/own-chat.ts';
import { STUDIO_ICON } from '../studio/studio-icons.ts';
import { openStudios, type StudioState } from '../studio/studio-state.ts';
import type { MediaView } from '../studio/studio-table.ts';
import { setStudioWide } from '../studio/studio-window.ts';
import { markWaiting } from '../studio/waiting-mark.ts';
import { exportClose, exportMark } from './export/export-record.ts';
import { introButton } from './intro.ts';
import {
  hasChosenSection,
  MEDIA_SECTIONS,
  type MediaParts,
  mediaSavePrefs,
  mediaShows,
  mediaState,
  type SectionName,
} from './media-state.ts';
import { loadedSections, loadMediaSection } from './section-table.ts';

/**
 * The pixels that the sheet leaves to the chat. The sheet takes at least 66% of the row, so in a
 * row of 1400 px it gets 1028 px, while below about 1094 px the percentage wins and the chat
 * becomes narrower than this.
 */
const CHAT_WIDTH = 372;
/** Below this width the view needs all of the work area. */
const SMALL_PAGE = 1000;
/**
 * Each further change starts the pause anew, so a burst of writes ends in one reload.
 */
const FS_PAUSE_MS = 250;

/** How the window was divided before the view was entered. */
const splits = new WeakMap<StudioState, string>();

/**
 * Undefined until the section's code has been loaded, which is why the callers go on with `?.`.
 */
const sectionOf = (studio: StudioState) => loadedSections.get(mediaState(studio).section);

function mediaEnter(studio: StudioState, isNew: boolean): void {
  const { stage, sheet } = studio;
  const full = planWinFull();
  const now = stage._win._geom;
  // A small work area is filled whole. Elsewhere a window grows only if it is under 80% of the
  // area in one direction; a larger one keeps the size it has.
  if (full.w < SMALL_PAGE) planWinApply(stage._win, full);
  else if (now && (now.w < 0.8 * full.w || now.h < 0.8 * full.h)) {
    // In an area of 1500 by 900, a window of 1100 by 800 is narrower than 1200 and so becomes 1410
    // by 846.
    const [w, h] = [Math.round(0.94 * full.w), Math.round(0.94 * full.h)];
    planWinApply(stage._win, {
      x: Math.round((pageSize().w - w) / 2),
      y: Math.round(full.y + (full.h - h) / 2),
      w,
      h,
    });
  }
  // Entering again without having left must not record the split a second time: the basis set here
  // would pass for the earlier one, and `mediaLeave` would then restore the wrong width.
  if (!splits.has(studio)) {
    splits.set(studio, sheet.style.flexBasis);
    sheet.style.flexBasis = `max(100% - ${CHAT_WIDTH}px, 66%)`;
    sheet.classList.add('is-media');
    Object.assign(mediaState(studio), { el: null, from: studio.file });
  }
  stage._mirror.place();
  void showWork(studio);
  if (isNew) planDetachMedia(stage);
}

export const SECTION_OF = { doc: 'docs', design: 'design', arch: 'arch', page: 'dev' } as const;

/** Whoever has never chosen a section comes for what the chat has made, also when it is made after that. */
async function showWork(studio: StudioState): Promise<void> {
  // A stored choice wins over whatever the chat has made, so the list of documents isn't even
  // asked for.
  if (hasChosenSection()) return mediaReload(studio);
  const listing = await ask(() => sundrel().studioList(studio.folder));
  await pressOver(docOf(studio.sheet));
  const last = listing.ok ? listing.docs.at(-1) : undefined;
  const media = mediaState(studio);
  // A section without `isUntouched` counts as touched, and the view stays there.
  const isFree = !media.el || sectionOf(studio)?.isUntouched?.(studio);
  // A press may have come meanwhile.
  if (last && isFree && mediaShows(studio) && !hasChosenSection()) {
    // The old section has to be left before the name changes, because `leaveSection` finds it by
    // that name. The new name isn't saved: until the person chooses, a later document may move the
    // view again.
    if (media.el) leaveSection(studio);
    media.section = SECTION_OF[last.kind];
  }
  await mediaReload(studio);
}

function leaveSection(studio: StudioState): void {
  exportClose(studio);
  mediaMenuClose(studio);
  sectionOf(studio)?.leave?.(studio);
  // The section's own `leave` has run by now, while its parts were still there. Without `el` the
  // next paint builds a new skeleton.
  const media = mediaState(studio);
  // The section may show its canvases again. Left to a separate window, they would go blank when it closes.
  if (media.el) document.adoptNode(media.el.body);
  media.el = null;
}

function mediaLeave(studio: StudioState): void {
  leaveSection(studio);
  // `mediaShows` would stop a late reload in another view, but not in this one if it were entered
  // again within the pause.
  window.clearTimeout(mediaState(studio).fsTimer);
  studio.sheet.style.flexBasis = splits.get(studio) ?? '';
  splits.delete(studio);
  studio.sheet.classList.remove('is-media');
  studio.stage._mirror.place();
}

/** Shows a section, also from a document. */
export async function mediaShow(studio: StudioState, section: SectionName): Promise<void> {
  if (mediaShows(studio, section)) return;
  if (studio.view === 'media') leaveSection(studio);
  mediaState(studio).section = section;
  // Saved before anything is waited for, so a `showWork` still waiting for its list finds a choice
  // made and leaves the section alone.
  mediaSavePrefs(mediaState(studio));
  await (studio.view === 'media' ? mediaReload(studio) : reopenStudio(studio, null, 'media'));
}

/** The tab strip; over a document, `at` is that document's section. */
function mediaSections(studio: StudioState, at: SectionName = mediaState(studio).section): HTMLElement {
  const tabs = MEDIA_SECTIONS.map((section) => {
    const tab = focusKey(
      button('', () => void mediaShow(studio, section), t(`mstudio.sec.${section}`)),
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
  return el('div', 'sections-bar', strip, introButton(studio, at));
}

export async function mediaReload(studio: StudioState): Promise<void> {
  const { section: name } = mediaState(studio);
  // Waits only the first time. Meanwhile the person may have gone elsewhere, so the name is
  // compared again before anything is painted.
  const section = loadedSections.get(name) ?? (await loadMediaSection(name));
  if (!mediaShows(studio, name)) return;
  // The head comes before the section's data, so the tabs can be used while the data is on its
  // way.
  if (!mediaState(studio).el) mediaPaintHead(studio);
  await section?.reload(studio);
}

/** A run has begun or ended, which the project's other windows show too. */
export function reloadOthers(studio: StudioState): void {
  for (const open of openStudios())
    if (open !== studio && studiosOf(open.folder) === studiosOf(studio.folder) && mediaShows(open))
      void mediaReload(open);
}

/** The parts of the sheet, built when there are none. */
export function mediaSkeleton(studio: StudioState): MediaParts {
  // The section's code should be loaded before the first call: `arrange` runs just once for each
  // set of parts, and is skipped when the section isn't known yet.
  const media = mediaState(studio);
  if (media.el) return media.el;
  const lib = el('div', 'pane sized media-lib');
  const main = el('div', 'pane media-main');
  const side = el('div', 'pane sized media-side');
  const tl = el('div', 'pane sized media-tl');
  const row = el('div', 'studio-row', lib, main, side);
  const body = el('div', `studio media-body is-${media.section}`, row, tl);
  media.el = { head: el('div', 'plan-sheet-head media-head'), body, row, lib, main, side, tl };
  studio.sheet.replaceChildren(media.el.head, body);
  sectionOf(studio)?.arrange?.(studio, media.el);
  return media.el;
}

/**
 * The menu is checked last, because both paints may have replaced the button from which it hangs.
 */
export function mediaPaint(studio: StudioState): void {
  if (!mediaShows(studio)) return;
  mediaPaintHead(studio);
  sectionOf(studio)?.paint(studio);
  mediaMenuCheck(studio);
}

/** What the owner bought today, against the daily limit. */
function spendCounter(spend: MediaSpendState | null): HTMLElement | '' {
  if (!spend?.owner) return '';
  // Rounded to four decimals, so that the noise of binary fractions can't shift a sum across a
  // level: 2.1 of 3 is 70 and warns, 2.09 of 3 is 69.6667 and doesn't. Without a daily limit the
  // share is 0.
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

function exportButton(studio: StudioState): HTMLElement {
  // The window's code is loaded at the press; only closing and marking an export are needed from
  // the start.
  const open = async () => (await import('./export/export-window.ts')).mediaExportOpen(studio);
  return focusKey(planIconBtn('media-export', svgIcon(STUDIO_ICON.download), '', open), 'export');
}

function wideToggle(studio: StudioState): HTMLElement {
  const flip = () => {
    setStudioWide(studio, !studio.wide);
    mediaPaintHead(studio);
  };
  const made = planIconBtn(
    'media-wide opens-chat',
    svgIcon(STUDIO_ICON.wide),
    t(studio.wide ? 'studio.narrow' : 'mstudio.wide'),
    flip,
  );
  made.ariaPressed = String(studio.wide);
  return focusKey(made, 'wide');
}

export function mediaPaintHead(studio: StudioState): void {
  if (!mediaShows(studio)) return;
  const { head } = mediaSkeleton(studio);
  const own = sectionOf(studio)?.head?.(studio);
  // The buttons are made anew on each paint. Their focus keys let `keepFocus` find the successor
  // of the one that had the focus.
  keepFocus(head, () =>
    head.replaceChildren(
      mediaBrand(),
      mediaSections(studio),
      el('span', 'spacer'),
      own?.start ?? '',
      spendCounter(mediaState(studio).spend),
      sectionOf(studio)?.exportSource ? exportButton(studio) : '',
      own?.end ?? wideToggle(studio),
    ),
  );
  // These three work on the new buttons, so they have to follow the replacement.
  exportMark(studio);
  own?.after?.();
  markWaiting(studio);
}

/** Whether the change concerns the view, which then reloads after a pause. */
export function mediaOnFs(studio: StudioState, change: FsChange): boolean {
  // A section that was opened while its project was away knows no folders yet.
  const own = sectionOf(studio)?.folders?.(studio) ?? [];
  // The studio's folder itself may have been renamed, or have come back.
  const above = studiosOf(studio.folder);
  // With `all` no folders are named, and a root at the beginning of the studio's path is enough.
  // Otherwise a folder has to match exactly. The studio's own folder counts only until a section
  // is chosen, while a new document may still decide what is shown.
  const isOwn = change.all
    ? studio.folder.startsWith(change.root)
    : change.dirs?.some(
        (dir) => dir === above || own.includes(dir) || (dir === studio.folder && !hasChosenSection()),
      );
  if (!isOwn) return false;
  const media = mediaState(studio);
  window.clearTimeout(media.fsTimer);
  // Goes through `showWork` and not straight to the reload, so the first document can still bring
  // its section forward.
  media.fsTimer = window.setTimeout(() => mediaShows(studio) && void showWork(studio), FS_PAUSE_MS);
  return true;
}

export const mediaView: MediaView = {
  enter: mediaEnter,
  leave: mediaLeave,
  onFs: mediaOnFs,
  paint: mediaPaint,
  tabs: mediaSections,
};
