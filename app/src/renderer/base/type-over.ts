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
