import type { ToShell } from '../../shared/page-protocol.ts';

/** Keys that open the browser's own windows and panels from a bare window. */
const BROWSER_KEYS = new Set(['n', 't', 'i', 'j', 'c', 'o', 's', 'u', 'p', 'h', 'd', 'g']);
const FREE_WITHOUT_SHIFT = new Set(['c', 'i']);

function opensBrowserPart({ key, ctrlKey, metaKey, shiftKey }: KeyboardEvent): boolean {
  if (key === 'F12' || key === 'F1') return true;
  const letter = key.toLowerCase();
  if (!(ctrlKey || metaKey) || !BROWSER_KEYS.has(letter)) return false;
  return shiftKey || !FREE_WITHOUT_SHIFT.has(letter);
}

/** Makes a browser's page behave as a window of the workspace. */
export function guardWindow(tell: (message: ToShell) => void, closeAsks: boolean): void {
  // The host answers in place of the browser's own "leave the page?" question.
  if (closeAsks) addEventListener('beforeunload', (event) => event.preventDefault());
  addEventListener('keydown', (event) => opensBrowserPart(event) && event.preventDefault(), true);
  addEventListener('focus', () => tell({ kind: 'focus' }));
  addEventListener('blur', () => tell({ kind: 'blur' }));
  document.addEventListener('visibilitychange', () => tell({ kind: 'visibility' }));
}
