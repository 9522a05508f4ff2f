// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { confirmDialog, openDialog } from './dialog.ts';

/**
 * The cast hides the null that `querySelector` gives for no match, and the tests below lean on it:
 * `one('.modal')` is compared with null to show that a dialog has gone.
 */
const one = (selector: string) => document.querySelector(selector) as HTMLElement;
/**
 * Sent from whatever has the focus and bubbling, because `openModal` listens for Escape on the
 * body and not on the panel.
 */
const pressEscape = () =>
  document.activeElement?.dispatchEvent(
    new KeyboardEvent('keydown', { key: 'Escape', bubbles: true, cancelable: true }),
  );

// Only `agree` sets `isAgreed`, so the other three ways resolve to false. The second row works
// because `confirmDialog` gives Cancel as the initial focus.
test.each([
  ['its button', () => one('.btn.danger').click(), true],
  ['the button that has the focus', () => (document.activeElement as HTMLElement).click(), false],
  ['Escape', pressEscape, false],
  ['a press beside it', () => one('.modal-overlay').dispatchEvent(new MouseEvent('mousedown')), false],
])('a confirmation ended by %s', async (_way, end, expected) => {
  document.body.innerHTML = '<button id="from"></button>';
  const answer = confirmDialog({ title: 'Delete?', text: '<b>a</b>', yes: 'Delete', trigger: one('#from') });
  // `el` appends a string as a text node, so the tags are shown as characters and never become an
  // element.
  expect(one('.modal-body').textContent).toBe('<b>a</b>');
  end();
  expect(await answer).toBe(expected);
  expect([one('.modal'), document.activeElement]).toEqual([null, one('#from')]);
});

test('the second press of the double click that opened a dialog leaves it open', () => {
  const dialog = openDialog({ title: 'New project', body: [] });
  // With a `detail` of 2 the overlay still prevents the default, but the `event.detail < 2` check
  // keeps it from dismissing.
  one('.modal-overlay').dispatchEvent(new MouseEvent('mousedown', { detail: 2 }));
  expect(dialog.panel.isConnected).toBe(true);
  dialog.close();
});

test('the rest of a double click that closes a dialog does nothing behind it, and the next press does', () => {
  const behind = document.body.appendChild(document.createElement('button'));
  const pressed = vi.fn();
  behind.addEventListener('click', pressed);
  const press = (target: HTMLElement, detail: number) => {
    for (const kind of ['mousedown', 'click'])
      target.dispatchEvent(new MouseEvent(kind, { detail, bubbles: true, cancelable: true }));
  };
  openDialog({ title: 'Saved', body: [] });
  press(one('.modal-x'), 1);
  // Closing by the cross put capturing listeners on the document, and they stop both events of
  // this press since its `detail` is above 1. The press after it has a `detail` of 1, which
  // removes them at its mousedown, so its click gets through.
  press(behind, 2);
  expect([one('.modal'), pressed.mock.calls.length]).toEqual([null, 0]);
  press(behind, 1);
  expect(pressed).toHaveBeenCalledOnce();
});

test('the second press of the Enter that closes a dialog does not reach what gets the focus, and a later one does', () => {
  const behind = document.body.appendChild(document.createElement('button'));
  const reached = vi.fn();
  behind.addEventListener('keydown', reached);
  const enter = (target: HTMLElement, timeStamp: number) => {
    const event = new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true });
    // An event's own `timeStamp` can't be assigned, so a property on the instance hides it and the
    // gap between presses is exact.
    Object.defineProperty(event, 'timeStamp', { value: timeStamp });
    target.dispatchEvent(event);
  };
  const dialog = openDialog({ title: 'New project', body: [], trigger: behind });
  dialog.panel.addEventListener('keydown', dialog.close);
  enter(dialog.panel, 1000);
  // 1200 - 1000 = 200 ms is under `DOUBLE_PRESS_MS` and gets swallowed; 2000 - 1000 = 1000 ms is
  // not. The swallowed press doesn't move the starting time.
  enter(behind, 1200);
  expect([one('.modal'), reached.mock.calls.length]).toEqual([null, 0]);
  enter(behind, 2000);
  expect(reached).toHaveBeenCalledOnce();
});

test('Escape closes only the topmost dialog', async () => {
  const onClose = vi.fn();
  openDialog({ title: 'Below', body: [], onClose });
  const answer = confirmDialog({ title: 'Above', yes: 'Yes' });
  // The lower dialog put its listener on the body first and so hears this Escape first. Its
  // `inert` check has to turn it away, or it would close instead.
  pressEscape();
  expect([await answer, onClose.mock.calls.length]).toEqual([false, 0]);
  pressEscape();
  expect(onClose).toHaveBeenCalledOnce();
});
