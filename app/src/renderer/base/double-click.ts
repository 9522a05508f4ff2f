/**
 * What closes under a press lets the rest of a double click fall on whatever stood behind it. Nothing there hears of it;
 * the next press counts again.
 */
export function endDoubleClick(page: Document): void {
  const kinds = ['mousedown', 'click', 'dblclick'] as const;
  const onPress = (event: MouseEvent) => {
    if (event.detail > 1) {
      event.preventDefault();
      event.stopImmediatePropagation();
    } else for (const kind of kinds) page.removeEventListener(kind, onPress, true);
  };
  for (const kind of kinds) page.addEventListener(kind, onPress, true);
}

/** As long as the system lets pass between the presses of a double click. */
export const DOUBLE_PRESS_MS = 500;

/** The same for Enter, whose second press would go to what gets the focus. The answer is for the moment when `dialog` has closed. */
export function watchEnter(dialog: HTMLElement): () => void {
  let last: number | undefined;
  const note = (event: KeyboardEvent) => {
    last = event.key === 'Enter' ? event.timeStamp : undefined;
  };
  dialog.addEventListener('keydown', note, true);
  return () => {
    const page = dialog.ownerDocument;
    const kinds = ['keydown', 'input', 'mousedown', 'focusin'] as const;
    const onNext = (event: Event) => {
      const { key, repeat } = event as KeyboardEvent;
      if (key === 'Enter' && (repeat || event.timeStamp - Number(last) < DOUBLE_PRESS_MS)) {
        event.preventDefault();
        event.stopImmediatePropagation();
      } else for (const kind of kinds) page.removeEventListener(kind, onNext, true);
    };
    if (last !== undefined) for (const kind of kinds) page.addEventListener(kind, onNext, true);
  };
}
