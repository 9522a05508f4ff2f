import { el } from '../base/el.ts';

interface RowText {
  readonly name: string;
  readonly sub?: string | undefined;
  readonly tip?: string | undefined;
}

/** One choice of a list: its name, a quiet line under it, and the mark of the current one. */
export function choiceRow(
  { name, sub, tip }: RowText,
  isCurrent: boolean,
  onPick: () => void,
  icon?: Node,
): HTMLButtonElement {
  const words = el('span', 'acc-tx', el('span', 'acc-name', name));
  if (sub) words.append(el('span', 'acc-sub', sub));
  const row = el('button', 'acc-row', words, el('span', 'acc-ck', '✓'));
  if (icon) row.prepend(el('span', 'acc-ic', icon));
  if (tip) row.title = tip;
  row.classList.toggle('sel', isCurrent);
  row.ariaPressed = String(isCurrent);
  row.addEventListener('click', onPick);
  return row;
}

/** Leads on to another menu and shows what is chosen there. */
export function leadingRow(
  label: string,
  value: string,
  onOpen: (event: MouseEvent) => void,
): HTMLButtonElement {
  const row = el('button', 'menu-row', el('span', '', label), el('small', '', `${value} ›`));
  row.addEventListener('click', onOpen);
  return row;
}

export const separator = (): HTMLElement => el('div', 'plan-sep');
export const menuTitle = (text: string): HTMLElement => el('div', 'plan-title', text);
export const menuNote = (text: string): HTMLElement => el('div', 'plan-note', text);
