import { appZoom, clampPopupToViewport } from '../base/elements.ts';
import { focusableIn } from '../base/focus-order.ts';
import { focusInput } from '../windows/lookups.ts';

let open: { readonly anchor: HTMLElement; close(): void } | undefined;

export const closePopover = (): void => open?.close();

/** Shows a box above its button, one at a time: a press outside or Escape ends it, a second press on the button, too. */
export function togglePopover(anchor: HTMLElement, draw: () => HTMLElement): void {
  const wasOpen = open?.anchor === anchor;
  closePopover();
  if (wasOpen) return;
  const box = draw();
  const outside = (event: Event) => {
    const target = event.target as Node;
    if (!box.contains(target) && !anchor.contains(target)) close();
  };
  const onKey = (event: KeyboardEvent) => {
    if (event.key === 'Escape') {
      event.stopPropagation();
      close();
      anchor.focus();
    } else moveFocus(box, event);
  };
  const close = () => {
    // Who has chosen writes on.
    if (box.contains(document.activeElement)) focusInput(anchor.closest('.agent-col'));
    box.remove();
    anchor.ariaExpanded = 'false';
    document.removeEventListener('pointerdown', outside, true);
    document.removeEventListener('keydown', onKey, true);
    open = undefined;
  };
  open = { anchor, close };
  (document.getElementById('popups') ?? document.body).append(box);
  placeAboveChip(box, anchor);
  anchor.ariaExpanded = 'true';
  document.addEventListener('pointerdown', outside, true);
  document.addEventListener('keydown', onKey, true);
  (box.querySelector<HTMLElement>('.sel') ?? focusableIn(box)[0])?.focus();
}

const STEPS: Readonly<Record<string, number>> = { Tab: 1, ArrowDown: 1, ArrowUp: -1 };

/** The box stands at the end of the page: without this, Tab would leave it open and begin at the top bar. */
function moveFocus(box: HTMLElement, event: KeyboardEvent): void {
  const step = event.key === 'Tab' && event.shiftKey ? -1 : STEPS[event.key];
  if (!step) return;
  // Levels that aren't unfolded are passed over.
  const items = focusableIn(box).filter((item) => !item.closest('[hidden]'));
  const at = items.indexOf(document.activeElement as HTMLElement);
  event.preventDefault();
  items.at((Math.max(at, step < 0 ? 0 : -1) + step) % items.length)?.focus();
}

const GAP = 8;

/** The right edges meet, and all the room above the button may be used. */
export function placeAboveChip(box: HTMLElement, anchor: HTMLElement): void {
  const zoom = appZoom();
  const at = anchor.getBoundingClientRect();
  const top = at.top / zoom;
  box.style.maxHeight = `${Math.max(160, top - 2 * GAP)}px`;
  box.style.bottom = `${window.innerHeight / zoom - top + GAP}px`;
  box.style.left = `${at.right / zoom - box.offsetWidth}px`;
  clampPopupToViewport(box);
}
