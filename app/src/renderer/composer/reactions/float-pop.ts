import { el } from '../../base/el.ts';
import { appZoom, clampPopupToViewport } from '../../base/elements.ts';
import { focusableIn } from '../../base/focus-order.ts';
import { stepFocus } from '../../base/menu-pop.ts';
import { pressedAt, togglePopup } from '../../base/popup.ts';

const GAP = 6;
const MARGIN = 8;

/** Shows other content in the popup, and gives it its place and the focus anew. */
type Refill = (content: HTMLElement) => void;

/** A popup at a button of a message; a second press on the button closes it. */
export function floatPop(opener: HTMLElement, kind: string, draw: (refill: Refill) => HTMLElement[]): void {
  const box = el('div', `menu-pop ${kind}`);
  const anchor = pressedAt(opener);
  const show = () => {
    place(box, anchor);
    focusableIn(box)[0]?.focus();
  };
  togglePopup(anchor, {
    draw() {
      box.append(
        ...draw((content) => {
          box.replaceChildren(content);
          if (box.isConnected) show();
        }),
      );
      return box;
    },
    show,
    onKey: (event) => moveFocus(box, event),
    beforeClose: () => box.contains(box.ownerDocument.activeElement) && anchor.focus({ preventScroll: true }),
  });
}

/** The picker has its own use for the arrows. */
function moveFocus(box: HTMLElement, event: KeyboardEvent): void {
  const stops = [...box.querySelectorAll<HTMLElement>('button, input')].filter(
    ({ tabIndex }) => tabIndex !== -1,
  );
  if (event.key !== 'Tab' && box.querySelector('.emoji-picker')) return;
  const sideways = { ArrowLeft: -1, ArrowRight: 1 }[event.key];
  const at = stops.indexOf(box.ownerDocument.activeElement as HTMLElement);
  if (sideways) stops.at((at + sideways) % stops.length)?.focus();
  else stepFocus(stops, event);
}

/** Above the anchor where there is room, else below; the right edges meet. */
function place(box: HTMLElement, anchor: HTMLElement): void {
  const zoom = appZoom(box.ownerDocument);
  const { top, bottom, right } = anchor.getBoundingClientRect();
  const above = top / zoom - box.offsetHeight - GAP;
  box.style.top = `${above >= MARGIN ? above : bottom / zoom + GAP}px`;
  box.style.left = `${right / zoom - box.offsetWidth}px`;
  clampPopupToViewport(box, MARGIN);
}
