/** With Ctrl these open the browser's own windows and panels from a bare window, or close it. */
const BROWSER_LETTERS = new Set(['n', 't', 'i', 'j', 'c', 'o', 's', 'u', 'h', 'd', 'g', 'w']);
const FREE_WITHOUT_SHIFT = new Set(['c', 'i']);

interface Press {
  readonly key: string;
  readonly code: string;
  readonly ctrlKey: boolean;
  readonly metaKey: boolean;
  readonly shiftKey: boolean;
}

/** As the browser reads it: a Latin letter is itself wherever it lies, any other counts as its place on the keyboard. */
const letterOf = ({ key, code }: Press): string =>
  (/^[a-z]$/i.test(key) ? key : code.replace(/^Key/, '')).toLowerCase();

export function isBrowserKey(press: Press): boolean {
  const { key, ctrlKey, metaKey, shiftKey } = press;
  if (key === 'F12' || key === 'F1' || (key === 'Escape' && shiftKey)) return true;
  if (!ctrlKey && !metaKey) return false;
  const letter = letterOf(press);
  return key === 'F4' || (BROWSER_LETTERS.has(letter) && (shiftKey || !FREE_WITHOUT_SHIFT.has(letter)));
}
