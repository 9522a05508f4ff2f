import { warn } from '../../core/log.ts';
import { redactSecrets } from '../../core/safe/index.ts';
import type { Dialogs, MessageBoxOptions, Page, Window } from '../../core/shell-types.ts';

export interface DangerousQuestion {
  /** The asking page. */
  wc?: Page | undefined;
  title: string;
  message: string;
  detail: string;
  confirmLabel: string;
  cancelLabel: string;
}

export type ConfirmDangerous = (question: DangerousQuestion) => Promise<boolean>;

interface ConfirmDeps {
  dialog: Pick<Dialogs, 'showMessageBox'>;
  windowOf(page: Page): Window | null | undefined;
}

const CONFIRM_BUTTON = 1;

let deps: ConfirmDeps | undefined;
let isOpen = false;

export function init(given: ConfirmDeps): void {
  deps = given;
}

/**
 * Asks in a dialog that no page can draw or answer. True only when the person pressed the confirm button;
 * Enter, Escape, closing and every failure keep the protection.
 */
export async function confirmDangerous(question: DangerousQuestion): Promise<boolean> {
  const { message, confirmLabel, cancelLabel, title, detail, wc } = question;
  if (!deps) return refuse('no dialog');
  if (![message, confirmLabel, cancelLabel].every((text) => text?.trim())) return refuse('no text');
  // One at a time, so that a page can't pile up questions until a careless click.
  if (isOpen) return refuse('another question is open');
  isOpen = true;
  try {
    const box: MessageBoxOptions = {
      type: 'warning',
      title,
      message,
      detail,
      buttons: [cancelLabel, confirmLabel],
      defaultId: 0,
      cancelId: 0,
    };
    const owner = ownerWindow(wc);
    const { response } = await (owner
      ? deps.dialog.showMessageBox(owner, box)
      : deps.dialog.showMessageBox(box));
    return response === CONFIRM_BUTTON;
  } catch (error) {
    return refuse(String(error));
  } finally {
    isOpen = false;
  }
}

// Without an owner the dialog is still shown: the person must be asked.
function ownerWindow(page: Page | undefined): Window | undefined {
  try {
    return (page && !page.isDestroyed() && deps?.windowOf(page)) || undefined;
  } catch {
    return undefined;
  }
}

function refuse(reason: string): false {
  warn(`[native-confirm] not confirmed: ${redactSecrets(reason)}`);
  return false;
}
