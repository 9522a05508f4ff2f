import { el } from './el.ts';

type Range = { readonly [bound in 'min' | 'max' | 'step']?: number };

/** A decimal is typed with a point or a comma. By itself the browser drops the comma, and 0,25 becomes 25. */
export function numberInput(range: Range): HTMLInputElement {
  const input = Object.assign(el('input', ''), { type: 'number', ...range });
  input.addEventListener('beforeinput', (event) => {
    if (!event.data?.includes(',')) return;
    event.preventDefault();
    const page = input.ownerDocument;
    page.execCommand?.('insertText', false, event.data.replace(',', '.'));
  });
  return input;
}
