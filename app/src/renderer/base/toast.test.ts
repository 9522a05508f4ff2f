// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { shareStyles } from './styles.ts';
import { flashDismiss, flashFailure, flashStatus, flashUnsaved, markSaved, toastWhile } from './toast.ts';

// The life of a warning is measured with `performance.now()`, so that clock has to move together
// with the faked timers.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  document.body.replaceChildren();
});
/**
 * The order is that of the document, so the last entry is the toast in front. A warning's text
 * includes the ✕ of its button.
 */
const shown = (page = document) => [...page.querySelectorAll('.toast')].map((toast) => toast.textContent);

test('a notice shows text, in the window it belongs to, and goes by itself', () => {
  const other = document.implementation.createHTMLDocument();
  flashStatus('<b>done</b>');
  flashStatus('there', other.body);
  expect([shown(), shown(other)]).toEqual([['<b>done</b>'], ['there']]);
  vi.advanceTimersByTime(2200);
  expect([shown(), shown(other)]).toEqual([[], []]);
  // 100 letters at 60 ms each make 6,000 ms, while the short notices above get the minimum of
  // 2,200.
  flashStatus('x'.repeat(100));
  vi.advanceTimersByTime(5999);
  expect(shown()).toHaveLength(1);
  vi.advanceTimersByTime(1);
  expect(shown()).toEqual([]);
});

test('who works in a separate window reads there what belongs to no other one', () => {
  const separate = document.implementation.createHTMLDocument();
  let hasFocus = true;
  Object.assign(separate, { hasFocus: () => hasFocus });
  document.hasFocus = () => !hasFocus;
  // The stub never fires `pagehide`, so this page stays registered for the tests that follow. They
  // still find their toasts in the main page, because `hasFocus` ends as false.
  shareStyles({ document: separate, addEventListener() {} } as unknown as Window);
  flashDismiss('No voice');
  expect([shown(), shown(separate)]).toEqual([[], ['No voice✕']]);
  hasFocus = false;
  // Without `near`, the same warning is looked for in every open page, so the one in the separate
  // window goes when it is said again here.
  flashDismiss('No voice');
  expect([shown(), shown(separate)]).toEqual([['No voice✕'], []]);
});

test('the newest stands in front, and the one behind it comes back with the time it has left', () => {
  flashDismiss('read this', 1000);
  // Three steps of 200 ms leave 400 of the 1,000. They stand still behind the other notice, and
  // two more steps use them up.
  vi.advanceTimersByTime(600);
  flashStatus('done');
  flashDismiss('and this', 1000).remove();
  vi.advanceTimersByTime(2200);
  expect(shown()).toEqual(['read this✕']);
  vi.advanceTimersByTime(200);
  expect(shown()).toEqual(['read this✕']);
  vi.advanceTimersByTime(200);
  expect([shown(), vi.getTimerCount()]).toEqual([[], 0]);
});

test('a warning stays under the pointer, where a line may be copied from it', () => {
  // `matches` stands in for the `:hover` check. While it is true no time is taken off, so the full
  // 1,000 ms are still left after a minute.
  const isUnderPointer = vi.spyOn(flashDismiss('git stash pop', 1000), 'matches').mockReturnValue(true);
  vi.advanceTimersByTime(60_000);
  expect(shown()).toEqual(['git stash pop✕']);
  isUnderPointer.mockReturnValue(false);
  vi.advanceTimersByTime(1200);
  expect(shown()).toEqual([]);
});

test('a notice that a newer one took the place of does not come back later', () => {
  for (const speed of ['2×', '4×', '8×']) flashStatus(speed);
  vi.advanceTimersByTime(2200);
  expect(shown()).toEqual([]);
});

test('a warning is not hidden for as long as the work takes that began after it', async () => {
  flashDismiss('read this', 20_000);
  const work = toastWhile('Saving…', new Promise((resolve) => setTimeout(resolve, 60_000)));
  expect(shown()).toEqual(['read this✕', 'Saving…']);
  // After 2,200 ms the work's toast moves before the first one, which puts the warning last and so
  // in front. Only then do its 20,000 ms begin to run.
  vi.advanceTimersByTime(2200);
  expect(shown()).toEqual(['Saving…', 'read this✕']);
  vi.advanceTimersByTime(20_000);
  expect(shown()).toEqual(['Saving…']);
  vi.advanceTimersByTime(60_000);
  await work;
  expect([shown(), vi.getTimerCount()]).toEqual([[], 0]);
});

test('what takes long is told until it is done', async () => {
  let end = () => {};
  const saved = new Promise<void>((resolve) => {
    end = resolve;
  });
  const work = toastWhile('Saving…', saved);
  vi.advanceTimersByTime(60_000);
  expect(shown()).toEqual(['Saving…']);
  end();
  // The toast is removed in the `finally` of the returned promise, so it is still there right
  // after `end()`.
  await work;
  expect(shown()).toEqual([]);
});

test('a failure whose reason is known stands there once, however often it is told', () => {
  // The second call removes the first warning, comparing only the text element, without the ✕.
  for (const _ of [1, 2]) flashFailure('Not saved', 'The disk is full');
  expect(shown()).toEqual(['Not saved. The disk is full✕']);
});

test('the word of a file that was not saved stays when the next try is cancelled, and goes when it is saved', () => {
  const save = (answer: Parameters<typeof flashUnsaved>[0]) => {
    flashUnsaved(answer, 'Not saved');
    return shown();
  };
  const word = 'Not saved. The disk is full✕';
  flashDismiss('read this');
  // Only warnings that begin with the given text are dropped on success, so the unrelated one
  // outlives all three answers. A cancelled try changes nothing.
  expect(save({ ok: false, error: 'The disk is full' })).toEqual(['read this✕', word]);
  expect(save({ ok: false, canceled: true })).toEqual(['read this✕', word]);
  expect(save({ ok: true })).toEqual(['read this✕']);
});

// Zero and NaN both fail `ms > 0` and get the default life.
test.each([
  [20_000, 20_000],
  [0, 30_000],
  [Number.NaN, 30_000],
])('a warning with a life of %d ms lives %d ms or until it is closed', (asked, lives) => {
  flashDismiss('read this', asked);
  vi.advanceTimersByTime(lives - 1);
  expect(shown()).toEqual(['read this✕']);
  vi.advanceTimersByTime(1);
  expect(shown()).toEqual([]);
  // Closing has to stop the interval at once, or the timer count would not be 0 here.
  flashDismiss('again', asked, 'Close').querySelector('button')?.click();
  expect([shown(), vi.getTimerCount()]).toEqual([[], 0]);
});

test('a saved mark keeps the first label', () => {
  const button = document.createElement('button');
  button.textContent = 'Save';
  markSaved(button, 'Saved');
  vi.advanceTimersByTime(1000);
  // The second call returns early because a label is already kept. Otherwise `Saved` would be kept
  // as the label to restore. The first timer isn't extended either, so `Save` is back after 2,000
  // ms in all.
  markSaved(button, 'Saved again');
  expect(button.textContent).toBe('Saved');
  vi.advanceTimersByTime(1000);
  expect(button.textContent).toBe('Save');
});
