const FOCUSABLE = ['a[href]', 'area[href]', 'button', 'input', 'select', 'textarea', 'summary', '[tabindex]']
  .map((kind) => `${kind}:not([disabled]):not([hidden]):not([tabindex="-1"]):not([type="hidden"])`)
  .join();

const UNSEEN = '[hidden], details:not([open]) > :not(summary)';

/** Read anew on every Tab: a dialog may fill itself later. */
export const focusableIn = (panel: HTMLElement): HTMLElement[] =>
  [...panel.querySelectorAll<HTMLElement>(FOCUSABLE)].filter((element) => !element.closest(UNSEEN));

/** Whom Tab must go to so that the focus stays in the panel; nobody when the engine's own Tab does right. */
export function nextInside(
  panel: HTMLElement,
  active: Element | null,
  backwards: boolean,
): HTMLElement | undefined {
  const list = focusableIn(panel);
  const [first, last] = [list[0], list.at(-1)];
  if (!first) return panel;
  const [edge, wrapped] = backwards ? [first, last] : [last, first];
  if (!active || !panel.contains(active)) return wrapped;
  if (list.includes(active as HTMLElement)) return active === edge ? wrapped : undefined;
  // A block that only code can focus: on to its neighbour in the order of the page.
  const side = backwards ? Node.DOCUMENT_POSITION_PRECEDING : Node.DOCUMENT_POSITION_FOLLOWING;
  const beside = list.filter((element) => active.compareDocumentPosition(element) & side);
  return (backwards ? beside.at(-1) : beside[0]) ?? wrapped;
}
