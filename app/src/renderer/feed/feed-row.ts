import { el, icon } from '../base/el.ts';

/** A quiet line of the feed: an icon, when it has one, and a label. */
export function feedRow(className: string, iconName: string, text: string): HTMLElement {
  const row = el('div', className, el('span', 'feed-ic'), el('span', 'feed-label', text));
  setRowIcon(row, iconName);
  return row;
}

// Both write only what changes: the line of a running turn shimmers, and a new child would start that anew.
export function setRowIcon(row: HTMLElement, iconName: string): void {
  const place = row.querySelector<HTMLElement>(':scope > .feed-ic');
  if (!place || (place.dataset.icon ?? '') === iconName) return;
  place.dataset.icon = iconName;
  place.replaceChildren(...(iconName ? [icon(iconName)] : []));
}

export function setRowText(row: HTMLElement, text: string): void {
  const label = row.querySelector(':scope > .feed-label');
  if (label && label.textContent !== text) label.textContent = text;
}
