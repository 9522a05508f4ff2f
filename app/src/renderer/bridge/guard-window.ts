import { isBrowserKey } from '../../shared/browser-keys.ts';
import type { ToShell } from '../../shared/page-protocol.ts';

/** The address of a link whose press would open a window of the browser. */
function newWindowLink(event: MouseEvent): string | undefined {
  const link = event.composedPath().find((node) => node instanceof HTMLAnchorElement && node.href !== '');
  if (!(link instanceof HTMLAnchorElement)) return undefined;
  const apart = event.button === 1 || event.ctrlKey || event.metaKey || event.shiftKey;
  return apart || link.target === '_blank' ? link.href : undefined;
}

/** Makes a browser's page behave as a window of the workspace. */
export function guardWindow(tell: (message: ToShell) => unknown, closeAsks: boolean): void {
  // The shell answers in place of the browser's own "leave the page?" question.
  if (closeAsks) addEventListener('beforeunload', (event) => event.preventDefault());
  addEventListener('keydown', (event) => isBrowserKey(event) && event.preventDefault(), true);
  for (const press of ['click', 'auxclick'] as const) {
    addEventListener(press, (event) => {
      const url = event.defaultPrevented ? undefined : newWindowLink(event);
      if (url === undefined) return;
      event.preventDefault();
      tell({ kind: 'open', url });
    });
  }
  addEventListener('focus', () => tell({ kind: 'focus' }));
  addEventListener('blur', () => tell({ kind: 'blur' }));
  // On the window: a separate window changes its first document without this script running again.
  addEventListener('visibilitychange', () => tell({ kind: 'visibility' }));
}

let hold: HTMLDialogElement | undefined;

/** Keeps the page from taking input while the shell's dialog stands above it; a press calls the dialog to the front. */
export function holdPage(held: boolean, tell: (message: ToShell) => unknown): void {
  // Closed first, it gives the keyboard back to the field that had it.
  hold?.close();
  hold?.remove();
  hold = undefined;
  if (!held) return;
  hold = document.createElement('dialog');
  hold.style.cssText =
    'position:fixed;inset:0;width:100%;height:100%;max-width:none;max-height:none;border:0;outline:none;background:var(--scrim)';
  hold.addEventListener('cancel', (event) => event.preventDefault());
  hold.addEventListener('mousedown', () => tell({ kind: 'held-press' }));
  document.body.append(hold);
  hold.showModal();
}
