// The one window in which the person reads and edits a file. Several can be open, and each is independent.
import './viewer.css';
import type { DirEntry } from '../../../shared/channels/files.ts';
import { isDesignSystemFile } from '../../../shared/design/document.ts';
import { namesOldVersion, tellingName } from '../../../shared/telling-name.ts';
import { ask } from '../../base/ask.ts';
import { browserButton } from '../../base/browser-button.ts';
import { button, firstPress, iconButton } from '../../base/buttons.ts';
import { confirmDialog } from '../../base/dialog.ts';
import { el } from '../../base/el.ts';
import { appZoom } from '../../base/elements.ts';
import { t } from '../../base/i18n.ts';
import { answerOf } from '../../base/setting-row.ts';
import { showInFolder } from '../../base/show-in-folder.ts';
import { sundrel } from '../../base/sundrel.ts';
import { pageSize, winSetMin } from '../../base/win-dots.ts';
import { uncover } from '../../frame/side-drawers.ts';
import { calls } from '../../state/calls/index.ts';
import { clampViewerPos, openFloatingWindow, place } from '../floating-window.ts';
import { showPicture } from './picture-view.ts';
import { showText, type TextView } from './text-view.ts';
import { followMoved, openFiles } from './unsaved-text.ts';

const TEXT_WIDTH = 680;
const STAIR_STEP = 26;

interface Viewer {
  readonly win: HTMLElement;
  /** For another file that goes beside the chat: there it would cover what is written. */
  giveWay(): void;
  close(): Promise<void>;
}

const viewers = new Set<Viewer>();
let viewerOpenCount = 0;
/** Minimised, or behind a studio that is open in this page. */
const OUT_OF_SIGHT = '.is-win-min, body:has(.plan-window:not(.is-win-min)) .is-behind > *';

function onEscape(event: KeyboardEvent): void {
  if (event.key !== 'Escape' || event.defaultPrevented || event.isComposing) return;
  if (document.activeElement?.closest('.term-panel, .modal-overlay')) return;
  // A separate window passes its keys on. They are for the files in that window alone.
  const page = event.view?.document ?? document;
  const shown = [...viewers].filter(({ win }) => win.ownerDocument === page && !win.matches(OUT_OF_SIGHT));
  // A file beside the chat is in nobody's way: whoever presses Escape there means a menu or a dictation.
  const meant = shown.filter(
    ({ win }) => !win.matches('.viewer-docked') || win.contains(document.activeElement),
  );
  const lastTouched = meant.sort((a, b) => Number(a.win.style.zIndex) - Number(b.win.style.zIndex)).at(-1);
  if (!lastTouched) return;
  event.preventDefault();
  void lastTouched.close();
}

/** The layout makes room for a docked window. */
function markDocked(): void {
  const isAnyDocked = [...viewers].some(({ win }) => win.matches('.viewer-docked'));
  document.getElementById('app')?.classList.toggle('has-docked-viewer', isAnyDocked);
}

/** Settles when the file is shown. */
export async function openFileViewer(
  { path, name }: DirEntry,
  trigger?: HTMLElement | null,
  line?: number,
): Promise<void> {
  const isDesign = isDesignSystemFile(name);
  if (isDesign && (await calls.openDesignSheet(path, trigger))) return;
  /** Its folder may move meanwhile. */
  const file = { path };
  let text: TextView | undefined;
  const known = path.endsWith(`/${name}`) ? tellingName(path) : name;
  const frame = openFloatingWindow(
    namesOldVersion(path) ? t('chip.earlier', { name: known }) : known,
    'file-viewer',
    { close, min: toggleMin, full: toggleFull },
    trigger?.ownerDocument.defaultView?.document,
  );
  const { win, head, body } = frame;
  /** Another project may have a file of this name, and the chat behind may be that project's. */
  async function tellApart(): Promise<void> {
    const [[, name] = []] = (await answerOf(() => sundrel().namesApart([path], '/'))) ?? [];
    if (name && name.length > known.length) frame.rename(name);
  }
  if (!namesOldVersion(path)) void tellApart();
  const dock = button(
    'btn small quiet',
    firstPress(() => setDocked(!win.matches('.viewer-docked'))),
    t('files.dock'),
  );
  const viewer: Viewer = { win, giveWay, close };

  function setDocked(isDocked: boolean): void {
    if (isDocked) for (const other of viewers) other.giveWay();
    if (isDocked) win.classList.remove('is-full');
    if (isDocked) frame.bringHome();
    win.classList.toggle('viewer-docked', isDocked);
    dock.textContent = t(isDocked ? 'files.undock' : 'files.dock');
    markDocked();
    if (isDocked) uncover(win);
  }

  function toggleMin(): void {
    frame.bringHome();
    setDocked(false);
    winSetMin(win, !win.matches('.is-win-min'));
  }

  function giveWay(): void {
    if (win.matches('.viewer-docked')) toggleMin();
  }

  function toggleFull(): void {
    setDocked(false);
    winSetMin(win, false);
    win.classList.toggle('is-full');
  }

  async function close(): Promise<void> {
    const question = {
      title: name,
      text: t('files.closeUnsaved'),
      yes: t('files.closeDiscard'),
      trigger: body,
    };
    if (text?.isDirty() && !(await confirmDialog(question))) return;
    text?.stop();
    viewers.delete(viewer);
    openFiles.delete(file);
    if (viewers.size === 0) document.removeEventListener('keydown', onEscape);
    frame.remove();
    markDocked();
    trigger?.focus();
  }

  viewers.add(viewer);
  openFiles.add(file);
  document.addEventListener('keydown', onEscape);
  viewerOpenCount += 1;
  const stair = (viewerOpenCount % 6) * STAIR_STEP;
  const page = pageSize(win.ownerDocument);
  // Beside the open folders, where the next file is chosen and which would hide its buttons.
  const folders = win.ownerDocument.getElementById('right-drawer')?.getBoundingClientRect();
  const room = folders?.width ? folders.left / appZoom() : page.w;
  const corner = clampViewerPos(
    win,
    (room - TEXT_WIDTH) / 2 + stair - 2 * STAIR_STEP,
    56 + stair / 2,
    TEXT_WIDTH,
  );
  place(win, { ...corner, width: TEXT_WIDTH, height: page.h * 0.66 });
  const tell = (note: string) => body.replaceChildren(el('p', 'viewer-note', note));
  tell(t('common.loading'));
  body.focus();
  // From there another program opens it, as Excel a table.
  const reveal = () => showInFolder(file.path, win);
  head.append(iconButton('folder', t('mexport.reveal'), firstPress(reveal), 'row-btn'));
  if (/\.html?$/i.test(name))
    head.append(browserButton(file.path.replace(/[/\\][^/\\]*$/, ''), file.path, win));

  const view = await ask(() => sundrel().readFile(path));
  const showDesign = isDesign ? await calls.loadDesignPage() : undefined;
  if (view.ok && view.kind === 'text') await followMoved(path, view.content);
  if (!win.isConnected) return;
  if (!view.ok) return tell(view.error);
  if (view.kind === 'binary') {
    tell(view.note);
    // In its folder lie other old versions of the same name.
    if (namesOldVersion(path)) body.append(el('p', 'viewer-note', path.replace(/.*\//, '')));
    return body.append(el('p', 'viewer-note', button('btn small', firstPress(reveal), t('mexport.reveal'))));
  }
  if (view.kind === 'image') {
    if (!(await showPicture(frame, path, view, stair))) tell(t('files.viewerBadPicture'));
    return;
  }
  text = showText(frame, file, view, showDesign);
  head.append(dock);
  if (line) text.showLine(line);
}
