import { el } from '../base/el.ts';
import { performSend } from '../send/perform-send.ts';
import type { StudioState } from './studio-state.ts';

/** A field whose text goes to the chat's agent on Enter, with the place that it is about as a quote. */
export function studioCommentField(
  S: StudioState,
  className: string,
  placeholder: string,
  quote: string,
): HTMLTextAreaElement {
  const field = el('textarea', className);
  field.rows = 1;
  field.placeholder = placeholder;
  field.addEventListener('keydown', (event) => {
    if (event.key === 'Escape') {
      event.preventDefault();
      field.remove();
    }
    if (event.key !== 'Enter' || event.shiftKey || event.isComposing) return;
    event.preventDefault();
    const text = field.value.trim();
    if (!text) return;
    field.remove();
    void performSend(S.col, { text, atts: [], quotes: [{ text: quote }] });
  });
  return field;
}
