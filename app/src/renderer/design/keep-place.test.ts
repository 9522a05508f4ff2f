// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { redrawAfterPress } from './keep-place.ts';

test('a button that was pressed before the page is drawn anew gets its click in the new drawing, once', async () => {
  const root = document.createElement('main');
  const onPress = vi.fn();
  // Each drawing makes new buttons whose listeners report the number of that drawing, so a click
  // on an old button would show as 1.
  const draw = vi.fn(() => {
    const drawing = draw.mock.calls.length;
    root.innerHTML = '<section></section><section><button></button><button></button></section>';
    for (const [at, button] of root.querySelectorAll('button').entries())
      button.addEventListener('click', () => onPress(drawing, at));
  });
  draw();
  redrawAfterPress(root, 'section', draw);
  root.querySelectorAll('button')[1]?.click();
  await new Promise((resume) => setTimeout(resume));
  // One click only, from drawing 2 on the button at index 1, and two drawings in all: the first by
  // hand, the second by the press.
  expect([onPress.mock.calls, draw.mock.calls.length]).toEqual([[[2, 1]], 2]);
});
