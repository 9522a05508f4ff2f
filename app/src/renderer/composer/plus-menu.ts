import { button, iconButton } from '../base/buttons.ts';
import { el, icon } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { dropAttachTargets } from './attach/drop-attach.ts';
import { pickAttachments } from './attach/take-attachments.ts';
import { menuNote } from './menu-rows.ts';
import type { Switch } from './model-menu.ts';
import { closePopover, popoverAfter } from './popover.ts';

/** What a window's "+" offers at the moment it is pressed. */
export interface PlusMenu {
  readonly hasVision: boolean;
  readonly fileLabel: string;
  readonly web?: Switch | undefined;
  /** Why something is not offered. */
  readonly notes?: readonly string[];
}

/** Gives a window its "+" button, and lets it take what is dropped on it. */
export function wirePlusMenu(col: HTMLElement, load: () => PlusMenu | Promise<PlusMenu>): void {
  const open = popoverAfter(load, (menu) => drawMenu(col, menu));
  const plus = iconButton('plus', t('plus.title'), () => open(plus), 'cbtn plus');
  col.querySelector('.composer-actions')?.prepend(plus);
  dropAttachTargets.add(col);
}

function drawMenu(col: HTMLElement, { hasVision, fileLabel, web, notes = [] }: PlusMenu): HTMLElement {
  const attach = (kind: 'image' | 'file') => () => {
    closePopover();
    void pickAttachments(col, kind);
  };
  const box = el('div', 'planpop planpop--plus');
  if (hasVision) box.append(plusRow('image', t('plus.image'), attach('image')));
  box.append(plusRow('clip', fileLabel, attach('file')));
  if (web) box.append(webRow(web));
  box.append(...notes.map(menuNote));
  return box;
}

const plusRow = (sign: string, label: string, onClick: () => void): HTMLElement =>
  button('menu-row plus-item', onClick, icon(sign), el('span', 'plus-name', label));

/** The menu stays open and shows the new state. */
function webRow(web: Switch): HTMLElement {
  const paint = () => row.setAttribute('aria-checked', String(web.isOn()));
  const row = plusRow('web', t('plus.webSearch'), () => {
    web.toggle();
    paint();
  });
  row.role = 'switch';
  paint();
  return row;
}
