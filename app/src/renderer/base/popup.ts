import { endDoubleClick } from './double-click.ts';

interface Popup {
  draw(): HTMLElement;
  /** Called once the box stands in the page: gives it its place, and the focus. */
  show(box: HTMLElement): void;
  /** Every key but Escape. */
  onKey(event: KeyboardEvent, box: HTMLElement): void;
  beforeClose?(box: HTMLElement): void;
}

let open: { readonly anchor: HTMLElement; close(): void } | undefined;

export const closePopup = (): void => open?.close();

let pressedCopy: HTMLElement | undefined;

/** Clicks an element for the person, who pressed a copy of it: `detail` tells a mouse from the keyboard. */
export function clickThroughCopy(source: HTMLElement, copy: HTMLElement, detail = 1): void {
  if (source.matches(':disabled')) return;
  pressedCopy = copy;
  source.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true, detail }));
  pressedCopy = undefined;
}

/** Where the person pressed: at the button itself, or at its copy in a plan window. */
export const pressedAt = (button: HTMLElement): HTMLElement => pressedCopy ?? button;

/** Shows a box at its button, one at a time: a press outside or Escape ends it, a second press on the button, too. */
export function togglePopup(anchor: HTMLElement, popup: Popup): void {
  const wasOpen = open?.anchor === anchor;
  closePopup();
  if (wasOpen) return;
  const box = popup.draw();
  const page = anchor.ownerDocument;
  const onPress = ({ target }: Event) => {
    if (!box.contains(target as Node) && !anchor.contains(target as Node)) close();
  };
  // The rest of the double click that opened the box is not meant to close it.
  const onClick = (event: MouseEvent) => {
    if (event.detail > 1 && anchor.contains(event.target as Node)) event.stopPropagation();
  };
  const onKey = (event: KeyboardEvent) => {
    if (event.key !== 'Escape') return popup.onKey(event, box);
    event.stopPropagation();
    // First, while a button that shows only under the pointer is still there.
    anchor.focus();
    close();
  };
  const close = () => {
    open = undefined;
    popup.beforeClose?.(box);
    box.remove();
    anchor.ariaExpanded = 'false';
    page.removeEventListener('pointerdown', onPress, true);
    page.removeEventListener('click', onClick, true);
    page.removeEventListener('keydown', onKey, true);
    endDoubleClick(page);
  };
  open = { anchor, close };
  (page.getElementById('popups') ?? page.body).append(box);
  anchor.ariaExpanded = 'true';
  page.addEventListener('pointerdown', onPress, true);
  page.addEventListener('click', onClick, true);
  page.addEventListener('keydown', onKey, true);
  popup.show(box);
}
