// The popups of the page. They live in the document of their anchor, which may be a separate window's.
import { appZoom } from '../../base/elements.ts';

const EDGE = 8;
const GAP = 6;

type Kind = 'picker' | 'add';

/** One of each kind at a time: the picker may stand over an add popup. */
const open = new Map<Kind, () => void>();

export const closeFloat = (kind: Kind): void => open.get(kind)?.();

function place(box: HTMLElement, anchor: HTMLElement): void {
  const { documentElement: root } = anchor.ownerDocument;
  const zoom = appZoom(anchor.ownerDocument);
  const { left, top, bottom } = anchor.getBoundingClientRect();
  const [width, height] = [root.clientWidth / zoom, root.clientHeight / zoom];
  const below = bottom / zoom + GAP;
  const above = Math.max(EDGE, top / zoom - box.offsetHeight - GAP);
  box.style.left = `${Math.max(EDGE, Math.min(left / zoom, width - box.offsetWidth - EDGE))}px`;
  box.style.top = `${below + box.offsetHeight > height - EDGE ? above : below}px`;
}

/** Until Escape, a press outside, or the next one of its kind. */
export function openFloat(kind: Kind, box: HTMLElement, anchor: HTMLElement, onClose?: () => void): void {
  const page = anchor.ownerDocument;
  const life = new AbortController();
  const onPress = ({ target }: Event) => {
    const isInside = [box, anchor].some((part) => part.contains(target as Node));
    if (!isInside && !(target as Element).closest?.('.ds-picker')) closeFloat(kind);
  };
  const onKey = (event: KeyboardEvent) => {
    if (event.key !== 'Escape' || event.defaultPrevented || (kind === 'add' && open.has('picker'))) return;
    event.preventDefault();
    event.stopPropagation();
    closeFloat(kind);
  };
  open.set(kind, () => {
    open.delete(kind);
    life.abort();
    if (box.contains(page.activeElement)) anchor.focus({ preventScroll: true });
    box.remove();
    onClose?.();
  });
  page.body.append(box);
  place(box, anchor);
  page.addEventListener('pointerdown', onPress, { capture: true, signal: life.signal });
  page.addEventListener('keydown', onKey, { capture: true, signal: life.signal });
}
