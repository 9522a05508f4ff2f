import { EventEmitter } from 'node:events';
import { expect, test } from 'vitest';
import { t } from '../../core/i18n.ts';
import type { MessageBoxOptions, Window } from '../../core/shell-types.ts';
import { contextMenu } from './context-menu.ts';
import { isDetachRequest } from './detached-windows.ts';
import { onPageLoad } from './main-window.ts';
import { isSameFileNav } from './nav-guard.ts';
import { installCloseGuard, installCrashGuard } from './window-guards.ts';
import { windowTurns } from './window-turns.ts';

/** Just enough of a window for its guards, which see its events and end or reload it. */
function standIn() {
  const done: string[] = [];
  const asked: MessageBoxOptions[] = [];
  let answer: (response: number) => Promise<void> = async () => undefined;
  const page = Object.assign(new EventEmitter(), { reload: () => done.push('reload') });
  const window = Object.assign(new EventEmitter(), {
    webContents: page,
    // Destruction is read from the log, so the guards see the window as gone once destroy was
    // called.
    isDestroyed: () => done.includes('destroy'),
    destroy: () => done.push('destroy'),
  });
  const showDialog = (_window: Window, options: MessageBoxOptions) => {
    asked.push(options);
    return new Promise<{ response: number }>((resolve) => {
      // Resolving alone isn't enough: the wait lets the guard act on the answer before the test
      // goes on.
      answer = async (response) => {
        resolve({ response });
        await new Promise(setImmediate);
      };
    });
  };
  // Tells whether a listener held the close, which works because emit runs the listeners
  // synchronously.
  const close = () => {
    let held = false;
    window.emit('close', {
      preventDefault: () => {
        held = true;
      },
    });
    return held;
  };
  return {
    window: window as unknown as Window,
    page,
    done,
    asked,
    showDialog,
    close,
    answer: (n: number) => answer(n),
  };
}

test('a busy window is held once, until the person stops its turns or waits', async () => {
  const { window, done, asked, showDialog, close, answer } = standIn();
  const state = { quitting: false, busy: false };
  // The stop is recorded and then throws, to show that the window is still destroyed after it.
  const stopAll = () => {
    done.push('stop');
    throw new Error('one engine is stuck');
  };
  installCloseGuard(window, {
    isQuitting: () => state.quitting,
    isBusy: () => state.busy,
    stopAll,
    showDialog,
  });
  expect(close()).toBe(false);
  state.busy = true;
  // Both closes are held, but the second finds the question open and asks nothing more.
  expect([close(), close(), asked.length]).toEqual([true, true, 1]);
  await answer(0);
  // Quitting lets the close through although the window is still busy.
  state.quitting = true;
  expect(close()).toBe(false);
  state.quitting = false;
  // Button 0 is the cancel answer and leaves the window open, so this close asks anew; button 1
  // then stops the turns and destroys the window.
  expect([close(), asked.length, asked[1]?.cancelId]).toEqual([true, 2, 0]);
  await answer(1);
  expect(done).toEqual(['stop', 'destroy']);
});

test('a studio at work holds the close, and so do words that the disk does not take; the question says what would be lost', async () => {
  const { window, done, asked, showDialog, close, answer } = standIn();
  const state = { busy: false, making: true, words: false };
  installCloseGuard(window, {
    isQuitting: () => false,
    isBusy: () => state.busy,
    isMaking: () => state.making,
    hasLooseWords: () => state.words,
    stopAll: () => {},
    showDialog,
  });
  expect(close()).toBe(true);
  await answer(0);
  Object.assign(state, { making: false, words: true });
  expect(close()).toBe(true);
  await answer(0);
  // With turns and a studio both running, the busy message leads and the studio's detail follows
  // on a second line.
  Object.assign(state, { busy: true, making: true, words: false });
  expect(close()).toBe(true);
  await answer(1);
  expect(done).toEqual(['destroy']);
  expect(asked.map(({ message, detail }) => [message, detail])).toEqual([
    [t('main.wg.makingMsg'), t('main.wg.makingDetail')],
    [t('main.wg.wordsMsg'), t('main.wg.wordsDetail')],
    [t('main.wg.busyMsg'), `${t('main.wg.busyDetail')}\n${t('main.wg.makingDetail')}`],
  ]);
});

test('a page that fails to load is reloaded; after the second failure in a row closing is the safe answer', async () => {
  const { window, page, done, asked, showDialog, answer } = standIn();
  installCrashGuard(window, { stopAll: () => done.push('stop'), showDialog });
  const fail = (code: number, main = true) => page.emit('did-fail-load', {}, code, '', 'file:///x', main);
  // Code -3, a failure outside the main frame and a clean exit of the renderer bring no question.
  fail(-3);
  fail(-6, false);
  page.emit('render-process-gone', {}, { reason: 'clean-exit' });
  expect(asked).toEqual([]);
  fail(-6);
  // This failure comes while the first question is open, so it adds none: three questions in all,
  // not four.
  fail(-6);
  await answer(0);
  fail(-6);
  await answer(0);
  // A finished load ends the row of failures, so the next question offers button 0 as its default
  // again.
  page.emit('did-finish-load');
  page.emit('render-process-gone', {}, { reason: 'oom' });
  await answer(1);
  expect(asked.map(({ defaultId, cancelId }) => [defaultId, cancelId])).toEqual([
    [0, 0],
    [1, 1],
    [0, 0],
  ]);
  expect(done).toEqual(['reload', 'reload', 'stop', 'destroy']);
});

test('unknown counts as busy, and a stuck engine does not keep the others from stopping', () => {
  const stopped: string[] = [];
  const stuck = () => {
    throw new Error('stuck');
  };
  // Engine a fails to stop and b fails to say whether it is busy. The answer is still busy, and b
  // is still told to stop.
  const engines = [
    { name: 'a', busyForWc: () => false, stopTurnsForWc: stuck },
    { name: 'b', busyForWc: stuck, stopTurnsForWc: (page: string) => stopped.push(page) },
  ];
  const { windowBusy, stopWindowTurns } = windowTurns(engines, 'page');
  stopWindowTurns();
  expect([windowBusy(), stopped]).toEqual([true, ['page']]);
});

// Query, hash, percent-encoded letters and dot segments don't change which file is meant. A host,
// another scheme, a relative address or an encoded slash does rule the address out, and so does
// letter case on darwin.
test.each([
  ['file:///app/index.html', true],
  ['file:///app/index.html?x#y', true],
  ['file:///app/%69ndex.html', true],
  ['file:///app/x/../index.html', true],
  ['file:///app/INDEX.html', false],
  ['file:///app/other.html', false],
  ['file://host/app/index.html', false],
  ['https://app/index.html', false],
  ['index.html', false],
  ['file:///app/%2e%2e%2findex.html', false],
])('the page may go to %s: %s', (address, may) => {
  expect(isSameFileNav(address, '/app/index.html', 'darwin')).toBe(may);
});

test('letter case does not matter on Windows', () => {
  expect(isSameFileNav('file:///c:/App/Index.html', 'C:\\app\\index.html', 'win32')).toBe(true);
});

// The name needs one to six digits, so twelve passes while seven digits or none fail; the address
// must be about:blank as well.
test.each([
  ['about:blank', 'vnt-media-12', true],
  ['about:blank', 'vnt-media-1234567', false],
  ['about:blank', 'vnt-media-', false],
  ['https://example.com/', 'vnt-media-1', false],
])('a view may have a window of its own: %s %s %s', (url, frameName, may) => {
  expect(isDetachRequest({ url, frameName })).toBe(may);
});

test('the context menu offers what the place allows', () => {
  const sent: unknown[] = [];
  const menu = (isEditable: boolean, selectionText: string, canPaste?: boolean) =>
    contextMenu({ isEditable, selectionText, ...(canPaste && { canPaste }), x: 1, y: 2 }, (...event) =>
      sent.push(event),
    );
  // Shortens a menu to text: '-' is a separator and a leading '!' a disabled entry.
  const lines = (...request: Parameters<typeof menu>) =>
    menu(...request).map(({ type, label, enabled = true }) => (type ? '-' : `${enabled ? '' : '!'}${label}`));
  expect(lines(false, ' слово')).toEqual(['Копировать', '-', 'Выделить всё', '-', 'Перевести']);
  // In the terminal.
  expect(lines(false, 'ls', true)).toEqual(['Копировать', 'Вставить', '-', 'Перевести']);
  // Blanks alone leave Cut and Copy visible but disabled, and the entries for fixing and
  // translating are absent.
  expect(lines(true, '  ')).toEqual(['!Вырезать', '!Копировать', 'Вставить', '-', 'Выделить всё']);
  // Entries with a role carry no click of their own, so just the two that send something fire.
  for (const { click } of menu(true, ' слово')) click?.();
  // Translating also sends the pointer's position; fixing a word sends the text alone.
  expect(sent).toEqual([
    ['menu:fixword', { text: ' слово' }],
    ['menu:translate', { text: ' слово', x: 1, y: 2 }],
  ]);
});

test('only a load of the own page takes the running turns off the screen', () => {
  const { window, page } = standIn();
  let loads = 0;
  onPageLoad(window.webContents, '/app/index.html', () => {
    loads += 1;
  });
  // The accepted navigation. The four before it each change a single property, so each condition
  // is proved on its own.
  const start = { url: 'file:///app/index.html', isMainFrame: true, isSameDocument: false };
  page.emit('did-start-navigation', { ...start, url: 'https://example.com/' });
  page.emit('did-start-navigation', { ...start, url: 'file:///home/dropped.pdf' });
  page.emit('did-start-navigation', { ...start, isSameDocument: true });
  page.emit('did-start-navigation', { ...start, isMainFrame: false });
  expect(loads).toBe(0);
  page.emit('did-start-navigation', start);
  expect(loads).toBe(1);
});
