// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest';
import { t } from '../base/i18n.ts';
import { shareStyles } from '../base/styles.ts';
import { enterShouldSend, setEnterSends } from './enter-sends.ts';
import { isNotifyDoneOn, notifyTurnDone, setNotifyDone } from './notify-done.ts';

// A choice stored by one test would otherwise be the starting point of the next, and both tests
// begin with the defaults.
beforeEach(() => localStorage.clear());

// `both` reads the answer without Shift first, then with it: [true, false] turns into [false,
// true] once the choice is stored.
test('Enter sends unless the person chose otherwise; Shift does the opposite', () => {
  const both = () => [enterShouldSend(false), enterShouldSend(true)];
  expect(both()).toEqual([true, false]);
  setEnterSends(false);
  expect(both()).toEqual([false, true]);
});

// Four turns end and one title is recorded: the first finds the notice switched off, the second is
// told, the third finds this page focused, the fourth another page.
test('a finished turn is announced only to who wants it and looks elsewhere', () => {
  const told: unknown[] = [];
  class Notification {
    constructor(title: string) {
      told.push(title);
    }
  }
  let focused = false;
  vi.stubGlobal('Notification', Notification);
  document.hasFocus = () => focused;
  notifyTurnDone();
  setNotifyDone(true);
  notifyTurnDone();
  focused = true;
  notifyTurnDone();
  // The person works in a studio's separate window.
  focused = false;
  // `shareStyles` makes this page one of those that `openPages` lists; its focus counts like that
  // of the main page.
  const page = document.implementation.createHTMLDocument();
  page.hasFocus = () => true;
  shareStyles({ document: page, addEventListener() {} } as unknown as Window);
  notifyTurnDone();
  expect(told).toEqual([t('appset.notifyBanner.title')]);
  setNotifyDone(false);
  expect([isNotifyDoneOn(), localStorage.getItem('ui:notifyDone')]).toEqual([false, null]);
});
