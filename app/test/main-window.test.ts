/*
 * Drives the real main window in a test shell: separate windows, stacked warnings, recovery after
 * a crash and the question on closing. The tests share one shell, window, page and agent state,
 * and run in order. The crash cases put a fresh page in place of the dead one, and the last test
 * destroys the window, so nothing that needs it can follow. The browser that dies early gets a
 * shell and folder of its own.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import type { Window as ShellWindow } from '../src/main/core/shell-types.ts';
import { createMainWindow } from '../src/main/services/window/main-window.ts';
import { Contents } from '../src/main/shell/chromium/contents.ts';
import type {} from '../src/renderer/base/sundrel.ts';
import { windowCode } from './looks/hands.ts';
import { INDEX, type OpenShell, openTestShell } from './open-shell.ts';
import { browserOn } from './processes.ts';
import { tempFolder } from './temp-folder.ts';

let open: OpenShell;
let main: ShellWindow;
let page: Page;
/**
 * The engine below reads and changes this object through closures, so a test switches the agent to
 * busy simply by setting the field.
 */
const agent = { busy: false, stops: 0 };

beforeAll(async () => {
  open = await openTestShell(tempFolder('varnolt-shell-'), async (shell) => {
    // The shell is told Russian, which is why the buttons are looked up by Russian names further
    // down.
    shell.ipcMain.handle('ui:lang', () => 'ru');
    const engine = {
      name: 'stand-in',
      busyForWc: () => agent.busy,
      stopTurnsForWc: () => {
        agent.stops += 1;
      },
    };
    main = createMainWindow({ shell, indexPath: INDEX, isQuitting: () => false, engines: [engine] });
    await main.loadFile(INDEX);
  });
  [page] = open.pages() as [Page];
});
afterAll(() => open.close());

const answer = async (box: Page, name: string) => {
  // The box may be gone before the driver hears that its press arrived.
  await box
    .getByRole('button', { name })
    .click()
    .catch(() => undefined);
};

test('a view opens in a window of its own, goes to the dock and closes with its own button', async () => {
  // The names reported by onDetachRestored are kept on the page's window, where a later evaluate
  // can read them.
  await page.evaluate(() => {
    const state: string[] = [];
    window.sundrel.onDetachRestored((name) => state.push(name));
    Object.assign(window, { state });
  });
  // Both this listener and nextPage are set up before window.open runs, or the new window could
  // appear unnoticed.
  const made = new Promise<ShellWindow>((resolve) => main.webContents.on('did-create-window', resolve));
  const opened = open.nextPage();
  await page.evaluate(() => {
    const view = window.open('about:blank', 'vnt-media-1', 'width=900,height=500');
    view?.document.body.append('moved here');
  });
  const view = await opened;
  expect(await view.evaluate(() => [typeof window.sundrel, document.body.textContent])).toEqual([
    'undefined',
    'moved here',
  ]);
  await page.evaluate(() => window.sundrel.detachDock('vnt-media-1'));
  const detached = await made;
  await expect.poll(() => detached.isMinimized()).toBe(true);
  // As the desktop does it, behind the shell's back. A page that is driven always counts as visible, so it is told.
  const session = await page.context().newCDPSession(view);
  const { windowId } = await session.send('Browser.getWindowForTarget');
  await session.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'normal' } });
  await view.evaluate(() => document.dispatchEvent(new Event('visibilitychange', { bubbles: true })));
  await expect
    .poll(() => page.evaluate(() => (window as never as { state: string[] }).state))
    .toEqual(['vnt-media-1']);
  await view.close();
});

test('the newest warning stands alone, the one before it comes back, and a separate window shows all its words', async () => {
  const long = 'The film was not saved, as the disk is full. '.repeat(4);
  const code = `import { flashDismiss } from './base/toast.ts';
    for (const n of [1, 2, 3]) flashDismiss(n + '. ${long}');`;
  await page.evaluate(windowCode(code));
  // Gives the first character of each warning that is topmost at its own centre, and whether its
  // text is cut off. Warnings covered by a newer one drop out, so three on the page still give one
  // row.
  const seen = () =>
    page.locator('.toast-text').evaluateAll((all) => {
      const isOnTop = (one: Element) => {
        const { x, y, width, height } = one.getBoundingClientRect();
        return document.elementFromPoint(x + width / 2, y + height / 2) === one;
      };
      return all.filter(isOnTop).map((one) => [one.textContent?.[0], one.scrollHeight > one.clientHeight]);
    });
  // Whether the text is cut off doesn't matter in the main window, so either value passes. With
  // is-detached-host set it must be false.
  expect(await seen()).toEqual([['3', expect.anything()]]);
  await page.locator('.toast .t-x').last().click();
  await page.evaluate(() => document.body.classList.add('is-detached-host'));
  expect(await seen()).toEqual([['2', false]]);
  await page.evaluate(() => document.body.classList.remove('is-detached-host'));
});

/**
 * SIGKILL can't be caught, so the browser gets no chance to shut down in order.
 */
const killBrowser = (folder: string) => process.kill(Number(browserOn(folder)), 'SIGKILL');

/** Answers the question whether to load a window again, and gives its page. */
async function loadAgain(open: OpenShell, main: ShellWindow): Promise<Page> {
  // Listens before the question is answered, since the load may finish soon after the press.
  const loaded = new Promise<void>((resolve) => main.webContents.on('did-finish-load', resolve));
  let box: Page | undefined;
  // Runs again and again until the question is there. A failed connection or a page that vanishes
  // while its buttons are counted just means another try. The box is known by having exactly two
  // buttons.
  const question = async () => {
    await open.connect().catch(() => undefined);
    for (const candidate of open.pages()) {
      const buttons = await candidate
        .getByRole('button')
        .count()
        .catch(() => 0);
      if (buttons === 2) box = candidate;
    }
    return box !== undefined;
  };
  await expect.poll(question).toBe(true);
  await answer(box as Page, 'Перезагрузить');
  await loaded;
  await open.connect();
  const [page] = open.pages() as [Page];
  expect(await page.evaluate(() => typeof window.sundrel)).toBe('object');
  return page;
}

// The browser case starts from the page that the page case brought back, as loadAgain's result
// replaces the shared one.
test.each(['page', 'browser'])('a %s that died is offered again', async (what) => {
  const session = await page.context().newCDPSession(page);
  // The page dies before it can reply, so the command is not awaited and its failure is ignored.
  if (what === 'page') void session.send('Page.crash').catch(() => undefined);
  else killBrowser(open.folder);
  page = await loadAgain(open, main);
});

test('a browser that dies before the first page is there brings that page, too', async () => {
  const folder = tempFolder('varnolt-shell-');
  // Keeps the real method before the spy replaces it. The first attach runs it and then kills the
  // browser, and later ones go straight to the real method, so the second browser lives.
  const { attach } = Contents.prototype;
  vi.spyOn(Contents.prototype, 'attach').mockImplementationOnce(function (this: Contents, target) {
    attach.call(this, target);
    killBrowser(folder);
  });
  const starting = await openTestShell(folder, async (shell) => {
    shell.ipcMain.handle('ui:lang', () => 'ru');
    const window = createMainWindow({ shell, indexPath: INDEX, isQuitting: () => false, engines: [] });
    const crashed = new Promise<void>((resolve) =>
      window.webContents.on('render-process-gone', () => resolve()),
    );
    // The load must fail instead of hanging, and the window must also report the loss. The
    // listener above is there before the load starts.
    await expect(window.loadFile(INDEX)).rejects.toThrow('gone');
    await crashed;
  });
  onTestFinished(() => starting.close());
  await loadAgain(starting, starting.shell.windows()[0] as ShellWindow);
});

test('closing asks while an agent works, and stops its turns', async () => {
  agent.busy = true;
  // The first round chooses to wait: the window stays and no turn is stopped. The second stops the
  // turns and closes, so the count ends at exactly 1.
  for (const name of ['Подождать', 'Остановить и закрыть']) {
    const opened = open.nextPage();
    // With runBeforeUnload the page is asked before it closes, which gives the question a chance
    // to appear.
    await page.close({ runBeforeUnload: true });
    await answer(await opened, name);
    if (name === 'Подождать') expect([main.isDestroyed(), agent.stops]).toEqual([false, 0]);
  }
  await expect.poll(() => main.isDestroyed()).toBe(true);
  expect(agent.stops).toBe(1);
});
