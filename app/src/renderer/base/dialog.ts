import { button, named } from './buttons.ts';
import { endDoubleClick, watchEnter } from './double-click.ts';
import { el } from './el.ts';
import { t } from './i18n.ts';
import { installModalA11y } from './modal-a11y.ts';

interface DialogOptions {
  readonly title: string;
  readonly className?: string;
  readonly body: readonly (Node | string)[];
  readonly foot?: readonly HTMLElement[];
  /** A cross in the head. A dialog without buttons at its foot always has one. */
  readonly hasCross?: boolean;
  /** While this says no, the person can't close it. */
  readonly mayClose?: () => boolean;
  readonly initialFocus?: HTMLElement | undefined;
  /** Gets the focus back. The dialog opens in the window that holds it. */
  readonly trigger?: HTMLElement | null | undefined;
  /** Runs once, in whatever way the dialog closes. */
  readonly onClose?: () => void;
}

export interface Dialog {
  readonly panel: HTMLElement;
  readonly body: HTMLElement;
  close(): void;
}

/** A dialog over a backdrop. Escape closes the topmost one, and so does a press beside it. */
export function openDialog(options: DialogOptions): Dialog {
  const title = el('span', 'modal-title', options.title);
  const head = el('div', 'modal-head', title);
  const body = el('div', 'modal-body', ...options.body);
  const panel = el('div', `modal ${options.className ?? ''}`.trim(), head, body);
  if (options.foot) panel.append(el('div', 'modal-foot', ...options.foot));
  if (options.hasCross || !options.foot)
    head.append(
      named(
        button('modal-x', () => dismiss(), '✕'),
        t('common.close'),
      ),
    );
  const { close, dismiss } = openModal(panel, { ...options, labelledByEl: title });
  return { panel, body, close };
}

interface ModalOptions extends Pick<DialogOptions, 'mayClose' | 'initialFocus' | 'trigger' | 'onClose'> {
  readonly labelledByEl?: HTMLElement;
  readonly label?: string;
  /** A press beside it does nothing. */
  readonly isPinned?: boolean;
}

/** Puts a panel of any make over the page, with the keys and the focus of a dialog. */
export function openModal(panel: HTMLElement, options: ModalOptions) {
  const page = options.trigger?.ownerDocument ?? document;
  // A press on its text keeps the focus, and with it the keys, inside.
  panel.tabIndex = -1;
  const overlay = el('div', 'modal-overlay', panel);
  page.body.append(overlay);
  const release = installModalA11y(overlay, panel, options);
  const endDoubleEnter = watchEnter(overlay);

  function onKey(event: KeyboardEvent): void {
    if (event.key !== 'Escape' || event.defaultPrevented || overlay.hasAttribute('inert')) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    dismiss();
  }

  function dismiss(): void {
    if (options.mayClose?.() !== false) close();
  }

  function close(): void {
    if (!overlay.isConnected) return;
    page.body.removeEventListener('keydown', onKey);
    overlay.remove();
    endDoubleClick(page);
    release();
    options.onClose?.();
    endDoubleEnter();
  }

  // On the body: after the controls inside, and before whoever listens to the whole page.
  page.body.addEventListener('keydown', onKey);
  overlay.addEventListener('mousedown', (event) => {
    if (event.target !== overlay || options.isPinned) return;
    // Else the press would take the focus from the trigger again.
    event.preventDefault();
    // The second press of a double click is meant for the button that opened the dialog.
    if (event.detail < 2) dismiss();
  });
  return { overlay, close, dismiss };
}

interface Confirmation {
  readonly title: string;
  readonly text?: string;
  /** What the button that agrees says: a verb, never "OK". */
  readonly yes: string;
  /** False for an action that loses nothing. */
  readonly danger?: boolean;
  readonly trigger?: HTMLElement | null | undefined;
}

/** Asks before an action, in place of `confirm()`, which the shell answers with no. Only its button is a yes. */
export function confirmDialog({ title, text, yes, danger = true, trigger }: Confirmation): Promise<boolean> {
  return new Promise((resolve) => {
    let isAgreed = false;
    const cancel = button('btn', () => dialog.close(), t('common.cancel'));
    const agree = () => {
      isAgreed = true;
      dialog.close();
    };
    const dialog = openDialog({
      title,
      className: 'confirm',
      body: text ? [text] : [],
      foot: [cancel, button(danger ? 'btn danger' : 'btn primary', agree, yes)],
      initialFocus: cancel,
      trigger,
      onClose: () => resolve(isAgreed),
    });
  });
}
