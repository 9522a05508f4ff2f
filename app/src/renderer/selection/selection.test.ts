// @vitest-environment happy-dom
import { beforeEach, expect, test } from 'vitest';
import type { Translation } from '../../shared/channels/translate.ts';
import { openDialog } from '../base/dialog.ts';
import { setUiLang } from '../base/i18n.ts';
import { closeTrPop, showTranslatePopup } from './translate-popup.ts';

/**
 * Settles the latest translate call. Each new call overwrites it, so a test that wants to answer
 * an earlier one has to save it first.
 */
let answer: (given: Translation) => void;
beforeEach(() => {
  // The popup and its document listeners outlive a test, since they hang on module state and on
  // the shared document.
  closeTrPop();
  Object.assign(window, {
    sundrel: {
      setUiLang: async () => {},
      translate: () =>
        new Promise<Translation>((resolve) => {
          answer = resolve;
        }),
    },
  });
  setUiLang('en');
});

const popups = () => [...document.querySelectorAll<HTMLElement>('.tr-pop')];
const texts = () => popups().map(({ textContent }) => textContent);
const turn = () => new Promise((resolve) => setTimeout(resolve));
const press = (element: Element) => element.dispatchEvent(new MouseEvent('mousedown', { bubbles: true }));

test('the popup shows only the newest translation, and goes with a press outside', async () => {
  void showTranslatePopup(0, 10, 'one');
  const first = answer;
  void showTranslatePopup(0, 10, 'two');
  // A pointer at x 0 counts as not given, so the left edge falls back to 200.
  expect([texts(), popups()[0]?.style.left]).toEqual([['Translating…'], '200px']);
  // The answers come in reverse order: the older one arrives last and must not replace the newer
  // text.
  answer({ ok: true, text: 'второй', src: 'en', tl: 'ru' });
  first({ ok: true, text: 'первый', src: 'en', tl: 'ru' });
  // This also runs the timer that starts listening for presses outside. Without it the press on
  // the body would close nothing.
  await turn();
  expect(texts()).toEqual(['второй']);
  press(popups()[0] as Element);
  expect(popups()).toHaveLength(1);
  press(document.body);
  expect(popups()).toEqual([]);
});

test('Escape closes the popup alone, and then what it stands over', () => {
  const dialog = openDialog({ title: 'A text', body: ['one'] });
  void showTranslatePopup(0, 10, 'one');
  // Each round notes the state right after its own Escape: the first takes the popup and leaves
  // the dialog, the second reaches the dialog.
  const left = [1, 2].map(() => {
    dialog.body.dispatchEvent(
      new KeyboardEvent('keydown', { key: 'Escape', bubbles: true, cancelable: true }),
    );
    return [popups().length, dialog.body.isConnected];
  });
  expect(left).toEqual([
    [0, true],
    [0, false],
  ]);
});

test('the popup stands beside the pointer, also in an enlarged page', () => {
  document.documentElement.style.setProperty('--app-zoom', '1.25');
  void showTranslatePopup(500, 100, 'one');
  // 500 / 1.25 = 400, and 100 / 1.25 + 8 = 88.
  expect([popups()[0]?.style.left, popups()[0]?.style.top]).toEqual(['400px', '88px']);
  // The zoom sits on the root element and would shift the popups of later tests.
  document.documentElement.removeAttribute('style');
});

test('a failure says why', async () => {
  void showTranslatePopup(5, 5, 'one');
  answer({ ok: false, error: 'TRANSLATE_HTTP_429' });
  await turn();
  expect(texts()).toEqual(['Could not translate: TRANSLATE_HTTP_429']);
});
