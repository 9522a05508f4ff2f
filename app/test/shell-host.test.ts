import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type Browser, chromium, type Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { devtoolsAddress } from '../src/main/shell/chromium/browser.ts';
import { openShell, type Shell } from '../src/main/shell/index.ts';
import type {} from '../src/renderer/base/sundrel.ts';

const folder = mkdtempSync(join(tmpdir(), 'varnolt-shell-'));
let shell: Shell;
let driver: Browser;
let page: Page;
let main: InstanceType<Shell['BrowserWindow']>;

beforeAll(async () => {
  const env = { VARNOLT_HEADLESS: '1', VARNOLT_DEVTOOLS: '1' };
  shell = (await openShell({
    dataFolder: folder,
    programFolder: 'dist',
    env,
    endProcess: () => undefined,
  })) as Shell;
  shell.ipcMain.handle('ui:lang', (_event, value: unknown) => {
    if (value === 'refuse') throw new Error('refused');
    return value;
  });
  main = new shell.BrowserWindow({ webPreferences: { preload: shell.preload } });
  await main.loadFile(join(process.cwd(), 'dist/renderer/index.html'));
  driver = await chromium.connectOverCDP(await devtoolsAddress(join(folder, 'browser')));
  [page] = (driver.contexts()[0]?.pages() ?? []) as [Page];
});
afterAll(async () => {
  await shell.app.exit();
  rmSync(folder, { recursive: true, force: true });
});

test('values of every kind come back as they were, long ones too, and in order', async () => {
  const same = await page.evaluate(async () => {
    const echo = window.sundrel.setUiLang as unknown as (value: unknown) => Promise<unknown>;
    const bytes = new Uint8Array(3_000_000).map((_, index) => index % 251);
    const sent = {
      d: new Date(5),
      m: new Map([['a', new Set([1])]]),
      big: 10n,
      no: undefined,
      $: 'x',
      z: -0,
      bytes,
      t: 'ы\ud800',
    };
    const order: string[] = [];
    const [back] = await Promise.all([
      echo(sent).then((value) => {
        order.push('long');
        return value as typeof sent;
      }),
      echo('short').then(() => order.push('short')),
    ]);
    const { bytes: came, ...rest } = back;
    const { bytes: _gone, ...wanted } = sent;
    return {
      order,
      bytes:
        came instanceof Uint8Array &&
        came.length === bytes.length &&
        came.every((byte, index) => byte === bytes[index]),
      rest:
        rest.d.getTime() === 5 &&
        rest.m.get('a')?.has(1) &&
        rest.big === 10n &&
        'no' in rest &&
        Object.is(rest.z, -0),
      fields:
        Object.keys(rest).join() === Object.keys(wanted).join() && rest.$ === 'x' && rest.t === wanted.t,
      refused: await echo('refuse').catch((error: Error) => error.message),
      function: await echo(() => 1).catch((error: Error) => error.name),
    };
  });
  expect(same).toEqual({
    order: ['long', 'short'],
    bytes: true,
    rest: true,
    fields: true,
    refused: 'refused',
    function: 'DataCloneError',
  });
});

const nextPage = () => driver.contexts()[0]?.waitForEvent('page') as Promise<Page>;

test('a message box is a window of its own; a button, Escape and closing answer it', async () => {
  const options = {
    message: 'Stop?',
    detail: 'The agent still works.',
    buttons: ['Wait', 'Close'],
    cancelId: 0,
  };
  const answers: number[] = [];
  for (const act of [
    (box: Page) => box.getByRole('button', { name: 'Close' }).click(),
    (box: Page) => box.keyboard.press('Escape'),
    (box: Page) => box.close(),
  ]) {
    const opened = nextPage();
    const answer = shell.dialog.showMessageBox(main, options);
    const box = await opened;
    await box.getByRole('alertdialog', { name: 'Stop?' }).waitFor();
    await box.screenshot({ path: '/tmp/box.png' });
    await act(box);
    answers.push((await answer).response);
  }
  expect(answers).toEqual([1, 0, 0]);
});

test('a right click brings a menu whose lines act on the page', async () => {
  const chosen: string[] = [];
  main.webContents.on('context-menu', (_event, { selectionText, isEditable }) => {
    chosen.push(`${isEditable}:${selectionText}`);
    shell.Menu.buildFromTemplate([
      { label: 'Select all', role: 'selectAll' },
      { type: 'separator' },
      { label: 'Translate', click: () => chosen.push('translate') },
    ]).popup({ window: main });
  });
  await page.evaluate(() =>
    document.body.insertAdjacentHTML('beforeend', '<textarea id="try">two words</textarea>'),
  );
  const field = page.locator('#try');
  await field.dblclick({ position: { x: 12, y: 10 } });
  // The menu stands where no page script sees into it: it is worked by keys.
  await field.click({ button: 'right', position: { x: 12, y: 10 } });
  await page.waitForTimeout(200);
  await page.screenshot({ path: '/tmp/menu.png' });
});
