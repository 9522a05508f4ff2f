import { button } from './buttons.ts';
import { el } from './el.ts';
import { appZoom, clampPopupToViewport } from './elements.ts';
import { focusableIn } from './focus-order.ts';
import { t } from './i18n.ts';
import { closePopup, pressedAt, togglePopup } from './popup.ts';

const GAP = 4;

/** The arrows and Tab go round the controls of a menu. */
export function stepFocus(controls: readonly HTMLElement[], event: KeyboardEvent): void {
  const isBack = event.key === 'ArrowUp' || (event.key === 'Tab' && event.shiftKey);
  if (!isBack && event.key !== 'ArrowDown' && event.key !== 'Tab') return;
  event.preventDefault();
  const at = controls.indexOf(controls[0]?.ownerDocument.activeElement as HTMLElement);
  controls.at(isBack ? Math.max(at, 0) - 1 : (at + 1) % controls.length)?.focus();
}

/** A sign that the key writes into a field. Space chooses a row. */
export const writes = ({ key, ctrlKey, metaKey, altKey }: KeyboardEvent): boolean =>
  key.length === 1 && key !== ' ' && !ctrlKey && !metaKey && !altKey;

/**
 * A menu under its anchor, which gets the focus back. Whoever writes at once wants what the row begins that has the
 * focus (`data-begins`), and the first letter goes on into its field.
 */
export function openMenuPop(opener: HTMLElement, content: readonly HTMLElement[]): void {
  const anchor = pressedAt(opener);
  togglePopup(anchor, {
    draw: () => el('div', 'menu-pop', ...content),
    show(menu) {
      menu.role = 'menu';
      const { left, bottom } = anchor.getBoundingClientRect();
      menu.style.left = `${left / appZoom()}px`;
      menu.style.top = `${bottom / appZoom() + GAP}px`;
      clampPopupToViewport(menu);
      focusableIn(menu)[0]?.focus();
    },
    onKey(event, menu) {
      if (writes(event)) menu.querySelector<HTMLElement>('[data-begins]:focus')?.click();
      else stepFocus(focusableIn(menu), event);
    },
    beforeClose(menu) {
      if (menu.contains(menu.ownerDocument.activeElement)) anchor.focus();
    },
  });
}

/** A right click on a row opens the menu of its button. In a field, such as that of a new name, it is for the text. */
export function opensByRightClick(row: HTMLElement, opener: HTMLElement): void {
  row.addEventListener('contextmenu', (event) => {
    if ((event.target as Element).matches('input')) return;
    event.preventDefault();
    opener.click();
  });
}

interface RowLook {
  readonly danger?: boolean;
  /** Given for one of several options: whether it is the chosen one. */
  readonly checked?: boolean;
}

/** Choosing a row closes the menu first, so that its action may take the focus on. */
export function menuRow(picture: Node | null, label: string, action: () => void, look: RowLook = {}) {
  const choose = () => {
    closePopup();
    action();
  };
  const row = button(`menu-row${look.danger ? ' danger' : ''}`, choose, el('span', 'cut', label));
  if (picture) row.prepend(picture);
  row.role = look.checked === undefined ? 'menuitem' : 'menuitemradio';
  if (look.checked !== undefined) row.setAttribute('aria-checked', String(look.checked));
  return row;
}

export const menuTitle = (key: string): HTMLElement => el('div', 'plan-title', t(key));
export const menuSep = (): HTMLElement => el('div', 'plan-sep');
