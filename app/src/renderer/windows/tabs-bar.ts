import { el } from '../base/el.ts';
import { groupOf } from './lookups.ts';

// Each screen has one tabs bar. It stands in the header of the window in front, in one line with its buttons.

/** The screen's bar; a new one where it has none. */
export function barOf(screen: HTMLElement): HTMLElement {
  const known = screen.querySelector<HTMLElement>('.gbar');
  if (known) return known;
  const bar = el('div', 'gbar is-hidden');
  screen.prepend(bar);
  return bar;
}

export function mountTabsBar(screen: HTMLElement, shown: HTMLElement | undefined): void {
  const bar = barOf(screen);
  const head = shown?.querySelector(':scope > .agent-head');
  if (!shown) returnHome(bar, screen);
  if (!head || bar.parentElement === head) return;
  const focused = bar.contains(document.activeElement) ? (document.activeElement as HTMLElement) : null;
  head.insertBefore(bar, head.querySelector(':scope > button'));
  // A moved element loses the focus.
  focused?.focus({ preventScroll: true });
}

/** Before a window leaves its screen: the bar stays. */
export function returnTabsBar(col: HTMLElement): HTMLElement {
  const bar = col.querySelector<HTMLElement>(':scope > .agent-head > .gbar');
  const screen = groupOf(col);
  if (bar && screen) returnHome(bar, screen);
  return col;
}

function returnHome(bar: HTMLElement, screen: HTMLElement): void {
  if (bar.parentElement !== screen) screen.prepend(bar);
}
