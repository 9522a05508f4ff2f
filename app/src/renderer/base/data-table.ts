import { el } from './el.ts';
import { t } from './i18n.ts';

/** A table of the settings. `heads` are keys of the dictionary; the columns named in `figures` stand right. */
export function ownerTable(
  heads: readonly string[],
  rows: readonly (readonly (Node | string)[])[],
  figures: readonly number[],
): HTMLElement {
  const line = (tag: 'th' | 'td', cells: readonly (Node | string)[]) =>
    el('tr', '', ...cells.map((cell, at) => el(tag, figures.includes(at) ? 'figure' : '', cell)));
  const names = heads.map((key) => key && t(key));
  const body = el('tbody', '', ...rows.map((cells) => line('td', cells)));
  return el('div', 'owner-table', el('table', 'data-table', el('thead', '', line('th', names)), body));
}
