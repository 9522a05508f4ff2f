import { appZoom, clampPopupToViewport } from '../base/elements.ts';
import { focusableIn } from '../base/focus-order.ts';
import { pressedAt, togglePopup } from '../base/popup.ts';
import { focusInput } from '../windows/lookups.ts';

export { closePopup as closePopover } from '../base/popup.ts';

/** Shows a box above its button in the composer. */
export function togglePopover(opener: HTMLElement, draw: () => HTMLElement): void {
  const anchor = pressedAt(opener);
  togglePopup(anchor, {
    draw,
    show(box) {
      placeAboveChip(box, anchor);
      box.tabIndex = -1;
      (box.querySelector<HTMLElement>('.sel') ?? focusableIn(box)[0] ?? box).focus();
    },
    onKey: (event, box) => moveFocus(box, event),
    // Who has chosen writes on.
    beforeClose: (box) =>
      box.contains(box.ownerDocument.activeElement) && focusInput(anchor.closest('.composer-row')),
  });
}

/** For a box whose content is asked for first: a press meanwhile does nothing. */
export function popoverAfter<Content>(
  load: () => Content | Promise<Content>,
  draw: (content: NonNullable<Content>, anchor: HTMLElement) => HTMLElement,
): (opener: HTMLElement) => Promise<void> {
  let isLoading = false;
  return async (opener) => {
    if (isLoading) return;
    isLoading = true;
    const anchor = pressedAt(opener);
    try {
      const content = await load();
      if (content) togglePopover(anchor, () => draw(content, anchor));
    } finally {
      isLoading = false;
    }
  };
}

const STEPS: Readonly<Record<string, number>> = { Tab: 1, ArrowDown: 1, ArrowUp: -1 };

/** The box stands at the end of the page: without this, Tab would leave it open and begin at the top bar. */
function moveFocus(box: HTMLElement, event: KeyboardEvent): void {
  const step = event.key === 'Tab' && event.shiftKey ? -1 : STEPS[event.key];
  if (!step) return;
  // Levels that aren't unfolded are passed over.
  const items = focusableIn(box).filter((item) => !item.closest('[hidden]'));
  const at = items.indexOf(box.ownerDocument.activeElement as HTMLElement);
  event.preventDefault();
  items.at((Math.max(at, step < 0 ? 0 : -1) + step) % items.length)?.focus();
}

const GAP = 8;

/** It opens towards the middle of the bar, and all the room above the button may be used. */
function placeAboveChip(box: HTMLElement, anchor: HTMLElement): void {
  const page = anchor.ownerDocument;
  const zoom = appZoom(page);
  const at = anchor.getBoundingClientRect();
  const top = at.top / zoom;
  box.style.maxHeight = `${Math.max(160, top - 2 * GAP)}px`;
  box.style.bottom = `${(page.defaultView ?? window).innerHeight / zoom - top + GAP}px`;
  box.style.left = `${anchor.closest('.composer-actions') ? at.left / zoom : at.right / zoom - box.offsetWidth}px`;
  clampPopupToViewport(box);
}
