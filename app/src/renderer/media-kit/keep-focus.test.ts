// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { button } from '../base/buttons.ts';
import { el } from '../base/el.ts';
import { focusKey, keepFocus } from './keep-focus.ts';

test.each([
  ['a step at the end of the list hands the focus to the one back', ['prev', 'next'], 'next', 'prev'],
  ['an order that runs hands it to no Stop beside it', ['stop', 'order'], 'order', undefined],
])('%s', (_, names, pressed, focused) => {
  const root = el('div', '');
  document.body.replaceChildren(root);
  // Each drawing replaces the buttons, so the focused one leaves the page. Called without a name,
  // it disables none.
  const draw = (off = '') =>
    root.replaceChildren(
      ...names.map((name) =>
        Object.assign(
          focusKey(
            button('', () => {}),
            name,
          ),
          { disabled: name === off },
        ),
      ),
    );
  draw();
  root.querySelector<HTMLElement>(`[data-focus="${pressed}"]`)?.focus();
  // The pressed button comes back disabled. From 'next' the search goes on to 'prev'; 'order' has
  // no such ending, so only the disabled button itself is found, and it can't take the focus.
  keepFocus(root, () => draw(pressed));
  expect((document.activeElement as HTMLElement).dataset.focus).toBe(focused);
});
