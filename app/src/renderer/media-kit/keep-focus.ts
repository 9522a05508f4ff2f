import { docOf } from '../base/size-watch.ts';

/** Gives a control a name by which `keepFocus` finds it again. */
export function focusKey<Control extends HTMLElement>(control: Control, key: string): Control {
  control.dataset.focus = key;
  return control;
}

/** Repaints; a named control in `root` that had the focus has it again afterwards, with its caret. */
export function keepFocus(root: HTMLElement, repaint: () => void): void {
  const before = docOf(root).activeElement as HTMLInputElement | null;
  const key = root.contains(before) ? before?.dataset.focus : undefined;
  const [start, end] = [before?.selectionStart ?? null, before?.selectionEnd ?? null];
  repaint();
  const find = (name: string) => root.querySelector<HTMLInputElement>(`[data-focus="${CSS.escape(name)}"]`);
  const after = key ? find(key) : null;
  // A step to the end of a list switches its own button off: then the one back gets the focus. No other neighbour
  // does, for it may be a Stop.
  const back = key?.replace(/(prev|next)$/, (sign) => (sign === 'prev' ? 'next' : 'prev'));
  const next = after?.disabled && back ? find(back) : after;
  next?.focus({ preventScroll: true });
  if (start !== null) after?.setSelectionRange?.(start, end);
}
