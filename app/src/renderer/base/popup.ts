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

/** Shows a box at its button, one at a time: a press outside or Escape ends it, a second press on the button, too. */
export function togglePopup(anchor: HTMLElement, popup: Popup): void {
  const wasOpen = open?.anchor === anchor;
  closePopup();
  if (wasOpen) return;
  const box = popup.draw();
  const onPress = ({ target }: Event) => {
    if (!box.contains(target as Node) && !anchor.contains(target as Node)) close();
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
    document.removeEventListener('pointerdown', onPress, true);
    document.removeEventListener('keydown', onKey, true);
  };
  open = { anchor, close };
  (document.getElementById('popups') ?? document.body).append(box);
  anchor.ariaExpanded = 'true';
  document.addEventListener('pointerdown', onPress, true);
  document.addEventListener('keydown', onKey, true);
  popup.show(box);
}
