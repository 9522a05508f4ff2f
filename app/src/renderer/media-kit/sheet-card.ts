// A card over a studio's sheet, one at a time. The chat beside the sheet stays in use.
import './sheet-card.css';
import { button, named } from '../base/buttons.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';

interface SheetCard {
  readonly look: string;
  readonly title: string;
  readonly body: readonly Node[];
  /** A button before the main one; it closes the card first. */
  readonly more?: { readonly label: string; run(): void } | undefined;
  onClose?(): void;
}

/** "Heading — explanation" as a bold heading and a sentence; a line without the dash stays plain. */
export function headedLine(line: string): (Node | string)[] {
  const [, heading, rest = ''] = /^(.*?) — (.*)$/.exec(line) ?? [];
  return heading ? [el('b', '', heading), rest.charAt(0).toUpperCase() + rest.slice(1)] : [line];
}

export const cardOnSheet = (sheet: HTMLElement) =>
  sheet.querySelector<HTMLElement>(':scope > .intro-overlay');

/** The chat's field, while the person is in it. */
function fieldInUse(sheet: HTMLElement): HTMLElement | undefined {
  const focused = sheet.ownerDocument.activeElement as HTMLElement | null;
  if (!focused || sheet.contains(focused)) return undefined;
  return focused.matches('input, textarea, [contenteditable]') ? focused : undefined;
}

/** Also puts a card back that a redraw of the sheet took away. It never takes the focus from the chat. */
export function placeSheetCard(sheet: HTMLElement, overlay: HTMLElement): void {
  const isTyping = fieldInUse(sheet);
  cardOnSheet(sheet)?.remove();
  sheet.append(overlay);
  if (!isTyping) overlay.querySelector<HTMLElement>('.modal-body')?.focus();
}

export function showSheetCard(sheet: HTMLElement, { look, title, body, more, onClose }: SheetCard) {
  if (!sheet.isConnected) return undefined;
  const field = fieldInUse(sheet);
  const close = () => {
    overlay.remove();
    const opener = sheet.closest('.plan-window')?.querySelector<HTMLElement>('.intro-btn');
    (field?.isConnected ? field : opener)?.focus();
    onClose?.();
  };
  const goOn = () => {
    close();
    more?.run();
  };
  const card = el(
    'div',
    `modal ${look}`,
    el(
      'div',
      'modal-head',
      el('div', 'modal-title', title),
      named(button('modal-x', close, '✕'), t('common.close')),
    ),
    Object.assign(el('div', 'modal-body', ...body), { tabIndex: 0 }),
    el(
      'div',
      'modal-foot',
      more ? button('btn', goOn, more.label) : '',
      button('btn primary', close, t('intro.ok')),
    ),
  );
  Object.assign(card, { role: 'dialog', ariaLabel: title });
  const overlay = el('div', 'modal-overlay intro-overlay', card);
  overlay.addEventListener('mousedown', ({ target }) => target === overlay && close());
  overlay.addEventListener('keydown', (event) => {
    // The editors under the card must not hear their one-letter keys.
    if (!event.ctrlKey && !event.metaKey) event.stopPropagation();
    if (event.key === 'Escape') close();
  });
  placeSheetCard(sheet, overlay);
  return overlay;
}
