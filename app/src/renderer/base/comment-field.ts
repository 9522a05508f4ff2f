import { el } from './el.ts';

const fields = new WeakSet<object>();

/** What is written there is about the document beside it, and no part of that. */
export const isCommentField = (field: Element | null): field is HTMLTextAreaElement =>
  field !== null && fields.has(field);

/** Something stands in it, or is about to. */
export const isBegun = (field: HTMLTextAreaElement | null): field is HTMLTextAreaElement =>
  Boolean(field?.value) || field?.matches(':focus') === true;

/** A field for one remark: Enter sends it, Escape gives up, and either takes the field away. */
export function commentField(
  className: string,
  placeholder: string,
  send: (text: string) => unknown,
): HTMLTextAreaElement {
  const field = el('textarea', className);
  fields.add(field);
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
