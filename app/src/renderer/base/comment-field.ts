import { el } from './el.ts';

/** A field for one remark: Enter sends it, Escape gives up, and either takes the field away. */
export function commentField(
  className: string,
  placeholder: string,
  send: (text: string) => unknown,
): HTMLTextAreaElement {
  const field = el('textarea', className);
  field.rows = 1;
  field.placeholder = placeholder;
  let opener: HTMLElement | null = null;
  const close = () => {
    field.remove();
    opener?.focus();
  };
  field.addEventListener('focus', ({ relatedTarget }) => {
    opener ??= relatedTarget as HTMLElement | null;
  });
  field.addEventListener('keydown', (event) => {
    if (event.key === 'Escape') {
      event.preventDefault();
      close();
    }
    if (event.key !== 'Enter' || event.shiftKey || event.isComposing) return;
    event.preventDefault();
    const text = field.value.trim();
    if (!text) return;
    close();
    send(text);
  });
  return field;
}
