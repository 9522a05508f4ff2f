// A window that floats over the workspace without dimming it: a file, or the findings about the documentation.
import './floating-window.css';
import { el } from '../base/el.ts';
import { pageSize, WIN_TOP, winDotsEl, winMinLayout, winSetMin } from '../base/win-dots.ts';
import { planDrag } from '../plan/plan-drag.ts';

export const EDGE = 8;

export interface Box {
  readonly left: number;
  readonly top: number;
  readonly width: number;
  readonly height: number;
}

export interface FloatingWindow {
  readonly win: HTMLElement;
  readonly head: HTMLElement;
  readonly body: HTMLElement;
  rename(title: string): void;
  raise(): void;
  /** Moves it from a separate window into the main one. */
  bringHome(): void;
  remove(): void;
}

let viewerTopZ = 0;

/** The nearest place at which the window's sides and its head stay on the screen. */
export function clampViewerPos(win: HTMLElement, left: number, top: number, width: number) {
  const page = pageSize(win.ownerDocument);
  return {
    left: Math.max(EDGE, Math.min(left, page.w - width - EDGE)),
    top: Math.max(WIN_TOP, Math.min(top, page.h - WIN_TOP)),
  };
}

export const boxOf = (win: HTMLElement): Box => ({
  left: win.offsetLeft,
  top: win.offsetTop,
  width: win.offsetWidth,
  height: win.offsetHeight,
});

export function place(win: HTMLElement, box: Partial<Box>): void {
  for (const [side, px] of Object.entries(box)) win.style.setProperty(side, `${Math.round(px)}px`);
}

/** The windows are ordered inside one layer, so that none ever climbs over a menu or a dialog. */
const layerOf = (page: Document): HTMLElement =>
  page.querySelector('.floating-layer') ?? page.body.appendChild(el('div', 'floating-layer'));

/** The file beside the chat goes behind a studio that comes forward, unless another window floats in its layer. */
export function layDocked(isBehind: boolean): void {
  const layer = document.querySelector('.floating-layer');
  const isAlone = layer?.matches(':has(> .viewer-docked:only-child)') ?? false;
  layer?.classList.toggle('is-behind', isBehind && isAlone);
}

/** In a separate window it stays for as long as that lives. */
export function openFloatingWindow(
  title: string,
  className: string,
  dots: Parameters<typeof winDotsEl>[0],
  page = document,
): FloatingWindow {
  const name = el('span', 'viewer-title cut');
  const head = el('div', 'viewer-head', winDotsEl(dots), name);
  const body = Object.assign(el('div', 'viewer-body'), { tabIndex: 0 });
  const win = el('section', `floating-window ${className}`, head, body);
  const rename = (title: string) => {
    Object.assign(name, { title, textContent: title });
    win.ariaLabel = title;
  };
  rename(title);
  const isPinned = () => win.matches('.viewer-docked, .is-full, .is-win-min');
  const raise = () => {
    viewerTopZ += 1;
    win.style.zIndex = String(viewerTopZ);
    win.parentElement?.classList.remove('is-behind');
  };
  let start: Box | undefined;
  const moveBy = (dx: number, dy: number) => {
    if (start) place(win, clampViewerPos(win, start.left + dx, start.top + dy, start.width));
  };
  const grab = () => {
    start = isPinned() ? undefined : boxOf(win);
  };
  const keepInSight = () => {
    grab();
    moveBy(0, 0);
  };
  const press = () => {
    grab();
    winSetMin(win, false);
  };
  planDrag(head, 'grabbing', press, moveBy);
  win.addEventListener('pointerdown', raise, true);
  win.addEventListener('focusin', raise);
  const bringHome = () => {
    if (win.ownerDocument === document) return;
    layerOf(document).append(win);
    raise();
    keepInSight();
  };
  const life = new AbortController();
  for (const view of [window, page.defaultView]) view?.addEventListener('resize', keepInSight, life);
  page.defaultView?.addEventListener('pagehide', bringHome, life);
  layerOf(page).append(win);
  raise();
  return {
    win,
    head,
    body,
    rename,
    raise,
    bringHome,
    remove() {
      life.abort();
      win.remove();
      winMinLayout();
    },
  };
}
