// The one open menu of a studio. It lies in the sheet, so that it goes along into a separate window.
import '../look/studio-kit.css';
import './media-kit.css';
import { button } from '../base/buttons.ts';
import { el, icon } from '../base/el.ts';
import { appZoom } from '../base/elements.ts';
import { focusableIn } from '../base/focus-order.ts';
import { stepFocus } from '../base/menu-pop.ts';
import { docOf } from '../base/size-watch.ts';
import type { StudioState } from '../studio/studio-state.ts';

const GAP = 4;
const EDGE = 8;

interface OpenMenu {
  readonly menu: HTMLElement;
  readonly anchor: HTMLElement;
  /** What the button stands in, from the inside out. */
  readonly around: readonly Element[];
  /** Opens it on the button that took the place of `anchor`. */
  reopen(next: HTMLElement): void;
  off(): void;
}

declare module '../studio/studio-state.ts' {
  interface StudioState {
    mediaMenu?: OpenMenu | null;
  }
}

/** Where an element lies in the sheet, in the page's own pixels. */
function placeIn({ sheet }: StudioState, element: Element) {
  const zoom = appZoom(docOf(sheet));
  const [outer, inner] = [sheet.getBoundingClientRect(), element.getBoundingClientRect()];
  const [left, top] = [(inner.left - outer.left) / zoom, (inner.top - outer.top) / zoom];
  return { left, top, right: left + inner.width / zoom, bottom: top + inner.height / zoom };
}

export function mediaMenuClose(studio: StudioState): void {
  const open = studio.mediaMenu;
  if (!open) return;
  studio.mediaMenu = null;
  open.off();
  if (open.menu.contains(docOf(open.menu).activeElement)) open.anchor.focus({ preventScroll: true });
  open.menu.remove();
  open.anchor.ariaExpanded = 'false';
}

/** The button of the same name in what was repainted. */
function successorOf({ anchor, around }: OpenMenu): HTMLElement | undefined {
  const repainted = around.find(({ isConnected }) => isConnected);
  const name = CSS.escape(anchor.dataset.focus ?? '');
  const next = repainted?.querySelector<HTMLButtonElement>(`[data-focus="${name}"]`);
  return next?.ariaHasPopup && !next.disabled ? next : undefined;
}

/**
 * After a repaint: a menu whose button was rebuilt opens on the new one, with what can be chosen now.
 * Without such a button it closes.
 */
export function mediaMenuCheck(studio: StudioState): void {
  const { mediaMenu: open } = studio;
  if (!open || open.anchor.isConnected) return;
  const { scrollTop } = open.menu;
  const focused = focusableIn(open.menu).indexOf(docOf(open.menu).activeElement as HTMLElement);
  const next = successorOf(open);
  mediaMenuClose(studio);
  if (next) open.reopen(next);
  if (!studio.mediaMenu) return;
  focusableIn(studio.mediaMenu.menu)[focused]?.focus();
  studio.mediaMenu.menu.scrollTop = scrollTop;
}

function ancestorsOf(element: Element): Element[] {
  const { parentElement } = element;
  return parentElement ? [parentElement, ...ancestorsOf(parentElement)] : [];
}

/** Gives the menu, or nothing when this press closed it. `reopen` is for a menu that its button doesn't open at once. */
export function mediaMenu(
  studio: StudioState,
  anchor: HTMLElement,
  build: (menu: HTMLElement, close: () => void) => void,
  reopen = (next: HTMLElement) => next.click(),
): HTMLElement | null {
  const wasOpen = studio.mediaMenu?.anchor === anchor;
  const close = () => mediaMenuClose(studio);
  close();
  if (wasOpen) return null;
  const menu = el('div', 'media-menu');
  menu.role = 'menu';
  build(menu, close);
  studio.sheet.append(menu);
  const { left, top, bottom } = placeIn(studio, anchor);
  const fitsBelow = bottom + GAP + menu.offsetHeight <= studio.sheet.clientHeight - EDGE;
  menu.style.left = `${Math.max(EDGE, Math.min(left, studio.sheet.clientWidth - EDGE - menu.offsetWidth))}px`;
  menu.style.top = `${Math.max(EDGE, fitsBelow ? bottom + GAP : top - GAP - menu.offsetHeight)}px`;
  anchor.ariaExpanded = 'true';
  const listeners = new AbortController();
  const options = { capture: true, signal: listeners.signal };
  const onPress = ({ target }: Event) => {
    if (!menu.contains(target as Node) && !anchor.contains(target as Node)) close();
  };
  // The rest of the double click that opened the menu is not meant to close it.
  const onClick = (event: MouseEvent) => {
    if (event.detail > 1 && anchor.contains(event.target as Node)) event.stopPropagation();
  };
  const onKey = (event: KeyboardEvent) => {
    if (event.key !== 'Escape') return stepFocus(focusableIn(menu), event);
    event.preventDefault();
    event.stopPropagation();
    close();
  };
  docOf(menu).addEventListener('pointerdown', onPress, options);
  docOf(menu).addEventListener('click', onClick, options);
  docOf(menu).addEventListener('keydown', onKey, options);
  studio.mediaMenu = { menu, anchor, around: ancestorsOf(anchor), reopen, off: () => listeners.abort() };
  (menu.querySelector<HTMLElement>('[aria-checked="true"]') ?? focusableIn(menu)[0])?.focus();
  return menu;
}

/** Lets an open menu end at its button's right edge, or the sheet's: a button of the head may stand over the chat. */
export function soundAlignRight(studio: StudioState, anchor: HTMLElement, menu: HTMLElement | null): void {
  if (!menu) return;
  const right = Math.min(placeIn(studio, anchor).right, studio.sheet.clientWidth - EDGE);
  menu.style.left = `${Math.max(EDGE, right - menu.offsetWidth)}px`;
}

/** The press doesn't close the menu: `onPick` does that where it is wanted. */
export function mediaMenuItem(
  label: string,
  sub: string | null | undefined,
  on: boolean,
  onPick: () => void,
): HTMLButtonElement {
  const item = button('menu-row', onPick, el('span', 'cut', label), sub ? el('span', 'side-note', sub) : '');
  item.role = 'menuitemradio';
  item.ariaChecked = String(on);
  return item;
}

export function mediaMenuSep(menu: HTMLElement, title?: string): void {
  menu.append(el('div', 'plan-sep'), title ? el('div', 'plan-title', title) : '');
}

/** A text in the middle of the area that it is put into. */
export const mediaNote = (text: string): HTMLElement => el('div', 'empty-state media-note', text);

/** A drop-down button of a tool row. */
export function mediaPickBtn(
  label: string,
  value: string | Node,
  onOpen: (anchor: HTMLElement) => void,
  sub?: string,
): HTMLButtonElement {
  const made: HTMLButtonElement = button(
    'btn small quiet media-pick',
    () => onOpen(made),
    label ? el('span', 'side-note', label) : '',
    el('span', 'media-pick-value', value),
    sub ? el('span', 'side-note media-pick-sub', sub) : '',
    icon('down'),
  );
  made.ariaHasPopup = 'menu';
  return made;
}
