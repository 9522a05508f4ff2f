// @vitest-environment happy-dom
import { expect, onTestFinished, test, vi } from 'vitest';
import { isHeld } from './panel-hold.ts';

// Takes one text field through focus, typing and `change`, and asks `isHeld` at each stage while
// fake timers move the repaint.
test('a panel waits until the text that is typed into it is taken, and is then painted', () => {
  vi.useFakeTimers();
  onTestFinished(() => {
    vi.useRealTimers();
    document.body.replaceChildren();
  });
  const panel = document.createElement('div');
  const field = document.createElement('input');
  const repaint = vi.fn();
  panel.append(field);
  document.body.append(panel);
  expect(isHeld(panel, repaint)).toBe(false);
  field.focus();
  field.dispatchEvent(new Event('input', { bubbles: true }));
  expect(isHeld(panel, repaint)).toBe(true);
  // The panel's own listener runs in the capture phase, before this one on the field. So the field
  // is already let go here.
  field.addEventListener('change', () => expect(isHeld(panel, repaint)).toBe(false));
  // One look comes due after 50 ms. `repaint` doesn't ask `isHeld` again, so no second one
  // follows.
  vi.advanceTimersByTime(100);
  expect(repaint).toHaveBeenCalledOnce();
  field.dispatchEvent(new Event('change', { bubbles: true }));
  // The fourth is the one inside the `change` listener, which would go unnoticed if that never
  // ran.
  expect.assertions(4);
});
