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
