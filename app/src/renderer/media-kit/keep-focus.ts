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
  const after = key ? root.querySelector<HTMLInputElement>(`[data-focus="${CSS.escape(key)}"]`) : null;
  // A step to the end of a list switches its own button off.
  const next = after?.disabled
    ? after.parentElement?.querySelector<HTMLElement>('button:not([disabled])')
    : after;
  next?.focus({ preventScroll: true });
  if (start !== null) after?.setSelectionRange?.(start, end);
}
