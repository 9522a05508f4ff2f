import { el } from './el.ts';

/** An on/off switch. A caller may disable or set it later; only the person's toggle is reported. */
export function makeSwitch(
  on: unknown,
  onChange: (on: boolean) => void,
  disabled?: unknown,
): HTMLLabelElement {
  const box = el('input', '');
  box.type = 'checkbox';
  box.checked = !!on;
  box.disabled = !!disabled;
  box.addEventListener('change', () => {
    if (!box.disabled) onChange(box.checked);
  });
  return el('label', 'switch', box, el('i', 'track'));
}

/** Makes an element that is no button work from the keyboard. The caller wires the click. */
export function keyActivate(
  element: HTMLElement | null | undefined,
  onActivate: (event: KeyboardEvent) => void,
  role = 'button',
): void {
  if (!element || typeof onActivate !== 'function') return;
  element.setAttribute('role', role);
  element.tabIndex = 0;
  element.addEventListener('keydown', (event) => {
    if (event.target !== element || !['Enter', ' ', 'Spacebar'].includes(event.key)) return;
    event.preventDefault();
    onActivate(event);
  });
}

/** Whether something else is seen where it stands, such as a studio's window that was pressed since. */
export function isCovered(element: HTMLElement | null): boolean {
  if (!element) return false;
  const { left, top, width, height } = element.getBoundingClientRect();
  const seen = document.elementFromPoint(left + width / 2, top + height / 2);
  return !!seen && !element.contains(seen);
}

/** How much larger the person has the page drawn: a popup's place is given in the page's own pixels. */
export function appZoom(page = document): number {
  const root = getComputedStyle(page.documentElement);
  const zoom = Number.parseFloat(root.getPropertyValue('--app-zoom'));
  return zoom > 0 ? zoom : 1;
}

/** Moves a popup placed by its left and top back into the window. One anchored by its bottom keeps its height. */
export function clampPopupToViewport(popup?: HTMLElement | null, margin = 8): void {
  const view = popup?.ownerDocument.defaultView;
  if (!popup || !view) return;
  const scale = appZoom(popup.ownerDocument);
  const clamp = (side: 'left' | 'top', size: number, room: number) => {
    const at = Number.parseFloat(popup.style[side]);
    if (!Number.isFinite(at)) return;
    const inside = Math.max(margin, Math.min(at, room / scale - margin - size));
    if (Math.round(inside) !== Math.round(at)) popup.style[side] = `${Math.round(inside)}px`;
  };
  clamp('left', popup.offsetWidth, view.innerWidth);
  if (!popup.style.bottom) clamp('top', popup.offsetHeight, view.innerHeight);
}
