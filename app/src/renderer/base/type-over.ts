import { changedPieces } from '../../shared/changed-pieces.ts';

/** Types a text over what is selected in a field, as the person would: Ctrl+Z brings that back. False where it can't. */
export function typeOver(field: HTMLTextAreaElement, text: string): boolean {
  const page = field.ownerDocument;
  // As plain text the browser would insert line by line, which takes seconds for a long one.
  const escaped = page.createElement('div');
  escaped.textContent = text;
  // No standard promises the command.
  const command = text ? 'insertHTML' : 'delete';
  return page.activeElement === field && !!page.execCommand?.(command, false, escaped.innerHTML);
}

/** Brings a field to this text by typing only what differs: Ctrl+Z takes it back place by place. */
export function typeChanges(field: HTMLTextAreaElement, text: string): void {
  // Line ends stand apart, and so stay in place: Ctrl+Y doesn't bring back the last one of a text.
  const [before, after] = [field.value.split(/(\n)/), text.split(/(\n)/)];
  // From the end, so that the places in front stay where they are.
  for (const { at, go, come } of changedPieces(before, after).toReversed()) {
    const from = before.slice(0, at).join('').length;
    field.setSelectionRange(from, from + go.join('').length);
    typeOver(field, come.join(''));
  }
  if (field.value !== text) field.value = text;
}
