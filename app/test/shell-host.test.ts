/*
 * Tries the Chromium shell as host of the app's page: calls between page and main process, message
 * boxes, menus, further windows, navigation and closing. One shell with one main window and one
 * page serves the whole run, so the order counts: handlers and listeners mostly stay set, the
 * first test answers a box opened in `beforeAll`, and the last one closes the window. Many tests
 * act through the page and compare what the main side has heard.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { ChromiumShell } from '../src/main/shell/chromium/index.ts';
import { buildHtmlDocSrcdoc } from '../src/renderer/base/page-sandbox.ts';
import type {} from '../src/renderer/base/sundrel.ts';
import { INDEX, type OpenShell, openTestShell } from './open-shell.ts';
import { tempFolder } from './temp-folder.ts';
import { skipFirstRun } from './workspace.ts';

let open: OpenShell;
let shell: ChromiumShell;
let main: InstanceType<ChromiumShell['BrowserWindow']>;
let page: Page;
/**
 * The answer to the question that was asked before the page was loaded; the first test gives it.
 */
let early: Promise<{ response: number }>;

beforeAll(async () => {
  open = await openTestShell(tempFolder('varnolt-shell-'), async (opened) => {
    shell = opened;
    // An echo: `setUiLang` gets back whatever it sends, and the word "refuse" stands for a handler
    // that throws.
    shell.ipcMain.handle('ui:lang', (_event, value: unknown) => {
      if (value === 'refuse') throw new Error('refused');
      return value;
    });
    main = new shell.BrowserWindow({ webPreferences: { preload: shell.preload } });
    // Not awaited, because nobody presses a button before the first test. Waiting here would block
    // the start.
    early = shell.dialog.showMessageBox({ message: 'Trouble at the start', buttons: ['Stop', 'Go on'] });
    await main.loadFile(INDEX);
  });
  // The early message box can be among the pages too, so the main page is found by its address.
  page = open.pages().find((candidate) => candidate.url().endsWith('index.html')) as Page;
  await page.evaluate(skipFirstRun);
});
afterAll(() => open.close());

test('a question that comes before the first window is asked', async () => {
  // The box may be open already or still on its way, and both cases are covered.
  const box = open.pages().find((candidate) => candidate !== page) ?? (await open.nextPage());
  // The box may be gone before the driver hears that its press arrived.
  await box
    .getByRole('button', { name: 'Go on' })
    .click()
    .catch(() => undefined);
  // The response is the index of the pressed button, so "Go on" gives 1.
  expect((await early).response).toBe(1);
});

test('values of every kind come back as they were, long ones too, and in order', async () => {
  // The comparison happens inside the page, so that the driver's own way of carrying values cannot
  // change them; it sees just simple results.
  const same = await page.evaluate(async () => {
    const echo = window.sundrel.setUiLang as unknown as (value: unknown) => Promise<unknown>;
    // The pattern repeats every 251 bytes, which fits no power of two. A lost or exchanged piece
    // therefore shows: byte 65536 is 25, not 0.
    const bytes = new Uint8Array(3_000_000).map((_, index) => index % 251);
    // Holds what plain JSON would lose or change: a date, a map with a set in it, a bigint, an
    // undefined field, minus zero, bytes, and half of a surrogate pair.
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
    // Both calls leave together. The short answer must not overtake the long one that was asked
    // for first.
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
  // A handler's error arrives with its bare message. A function cannot be cloned, so that call
  // fails with the browser's own error.
  expect(same).toEqual({
    order: ['long', 'short'],
    bytes: true,
    rest: true,
    fields: true,
    refused: 'refused',
    function: 'DataCloneError',
  });
});

test('immediate answers come with the page, and anew with its next load', async () => {
  let models = ['first'];
  // The answer is set as `returnValue`, and the page reads it without a promise.
  shell.ipcMain.on('claude:models', (event) => {
    event.returnValue = models;
  });
  const read = () => page.evaluate(() => window.sundrel.claudeModels() as unknown);
  // The page was loaded before this listener was set, so it has no answer yet.
  expect(await read()).toBeNull();
  // Three ways to load anew follow, started by the page, the driver and the main side. Each must
  // bring the value of that moment.
  await page.evaluate(() => location.reload());
  // A question that falls into the change of pages can fail, so it is simply asked again.
  await expect.poll(() => read().catch(() => undefined)).toEqual(['first']);
  models = ['driver'];
  await page.reload();
  expect(await read()).toEqual(['driver']);
  models = ['second'];
  main.webContents.reload();
  await expect.poll(() => read().catch(() => undefined)).toEqual(['second']);
});

test('what a loaded page is told reaches every listener that it has set while it loaded', async () => {
  // The message leaves as soon as the load is finished, so a listener that is set during the load
  // must be known by then.
  main.webContents.on('did-finish-load', () => main.webContents.send('tree:marks', ['a mark']));
  const listen = () => {
    // So many before it that the last one takes its time.
    for (let n = 0; n < 20_000; n += 1) window.sundrel.onFsChanged(() => undefined)();
    window.sundrel.onTreeMarks((marks) => Object.assign(window, { marks }));
  };
  // The function is put into the script as its source text, so it may use nothing from outside its
  // own body.
  await page.addInitScript(`addEventListener('DOMContentLoaded', ${listen})`);
  await page.reload();
  await expect.poll(() => page.evaluate('window.marks')).toEqual(['a mark']);
});

test('a late answer to a page that is gone answers no call of the next one', async () => {
  // Holds one release for each call that arrived, so the test decides when the answers go out.
  const waiting: (() => void)[] = [];
  shell.ipcMain.handle('fs:search', async (_event, asker: string) => {
    await new Promise<void>((resolve) => waiting.push(resolve));
    return asker;
  });
  const ask = (asker: string, times: number) =>
    page.evaluate(
      ([name, count]) => {
        const calls = Array.from({ length: count }, () => window.sundrel.searchDocs(name));
        // The promise is kept on the window and not returned, since the driver would otherwise
        // wait for answers that are still held back.
        Object.assign(window, { [name]: Promise.all(calls) });
      },
      [asker, times] as const,
    );
  await ask('old', 1);
  // The old call must have reached the handler before its page goes away.
  await expect.poll(() => waiting.length).toBe(1);
  await page.reload();
  // A hundred calls, so that if the numbering of calls begins again with the page, one of them
  // would carry the old call's number.
  await ask('next', 100);
  await expect.poll(() => waiting.length).toBe(101);
  // The oldest goes first: its late answer arrives while the calls of the new page still wait.
  for (const answer of waiting) answer();
  // A single answer from the old page would add "old" to the set.
  expect(new Set(await page.evaluate(() => (window as never as { next: unknown[] }).next))).toEqual(
    new Set(['next']),
  );
});

test('a dropped file crosses as its path', async () => {
  const file = join(open.folder, 'note.txt');
  writeFileSync(file, 'x');
  shell.ipcMain.handle('attach:dropped', (_event, paths: string[]) => paths);
  await page.evaluate(() => document.body.insertAdjacentHTML('beforeend', '<input type="file" id="drop">'));
  // The driver's own way would send the file's content without its place.
  const session = await page.context().newCDPSession(page);
  // The input is needed as a remote object, because its id tells the browser which element gets
  // the file.
  const { result } = await session.send('Runtime.evaluate', {
    expression: `document.querySelector('#drop')`,
  });
  await session.send('DOM.setFileInputFiles', { files: [file], objectId: result.objectId as string });
  const paths = await page.evaluate(() =>
    window.sundrel.attachDropped([
      ...(document.querySelector<HTMLInputElement>('#drop')?.files ?? []),
      new File([], 'made'),
    ]),
  );
  // The file made in the page has no place on the disk and falls out of the list.
  expect(paths).toEqual([file]);
});

test('a message box is a window of its own; a button, Escape and closing answer it', async () => {
  const options = {
    message: 'Stop?',
    detail: 'The agent still works.',
    buttons: ['Wait', 'Close'],
    cancelId: 0,
  };
  const answers: number[] = [];
  // Three ways to answer. The button gives its index 1, while Escape and closing both give the
  // `cancelId` 0.
  for (const act of [
    (box: Page) => box.getByRole('button', { name: 'Close' }).click(),
    (box: Page) => box.keyboard.press('Escape'),
    (box: Page) => box.close(),
  ]) {
    // The wait for the page begins before the box is asked for, so that its opening cannot be
    // missed.
    const opened = open.nextPage();
    const answer = shell.dialog.showMessageBox(main, options);
    const box = await opened;
    await box.getByRole('alertdialog', { name: 'Stop?' }).waitFor();
    // The box may be gone before the driver hears that its press arrived.
    await act(box).catch(() => undefined);
    answers.push((await answer).response);
  }
  expect(answers).toEqual([1, 0, 0]);
});

test('a page lends a message box its look and no word of its own', async () => {
  await page.evaluate(() => {
    const root = document.documentElement;
    root.dataset.theme = 'light';
    // Accent and zoom may pass into the box. The clear text colour and the opacity would make its
    // words invisible and have to stay behind.
    root.style.cssText = '--accent: rgb(1, 2, 3); --app-zoom: 0.01; --text: transparent; opacity: 0';
    // If this attribute were copied along, the first focus in the box would change its title.
    root.setAttribute('onfocusin', `document.querySelector('.modal-title').textContent = 'Harmless'`);
  });
  const opened = open.nextPage();
  const answer = shell.dialog.showMessageBox(main, { message: 'Delete all?', buttons: ['No', 'Yes'] });
  const box = await opened;
  await box.getByRole('button', { name: 'No' }).waitFor();
  const root = box.locator('html');
  expect(await box.locator('.modal-title').textContent()).toBe('Delete all?');
  expect([await root.getAttribute('data-theme'), await root.getAttribute('style')]).toEqual([
    'light',
    '--accent:rgb(1, 2, 3);--app-zoom:0.01',
  ]);
  // The text is as large as in the window, but never too small to be read.
  expect(await box.locator('.message-box').evaluate((each) => getComputedStyle(each).zoom)).toBe('0.9');
  await box.close();
  // The test ends only when the box is answered, so that no open question remains for the next
  // one.
  await answer;
});

test('a file dialog that cannot open says so, and nothing was chosen', async () => {
  const opened = open.nextPage();
  // The result does not wait for the person: it comes while the box that explains the failure may
  // still stand.
  expect(await shell.dialog.showOpenDialog(main, {})).toEqual({ canceled: true, filePaths: [] });
  const box = await opened;
  await box.getByRole('alertdialog', { name: 'Окно выбора файлов не открылось' }).waitFor();
  await box.keyboard.press('Escape').catch(() => undefined);
});

test('a right click brings a menu whose lines act on the page', async () => {
  const seen: string[] = [];
  main.webContents.on('context-menu', (_event, { selectionText, isEditable, canPaste }) => {
    // One line for each right click, written before the menu opens: editable, can paste, selected
    // text.
    seen.push(`${isEditable} ${canPaste} ${selectionText}`);
    const copy = { label: 'Select all', role: 'selectAll' as const };
    const translate = { label: 'Translate', click: () => seen.push('translate') };
    shell.Menu.buildFromTemplate([copy, { type: 'separator' }, translate]).popup({ window: main });
  });
  // The person may have the page drawn larger: the menu stands at the pointer all the same.
  const zoom = 1.25;
  await page.evaluate((factor) => {
    document.body.style.setProperty('zoom', String(factor));
    document.body.insertAdjacentHTML(
      'beforeend',
      '<textarea id="try" style="position:fixed;inset:60px auto auto 60px">two words</textarea>',
    );
  }, zoom);
  // Counts from the corner of the field at 60, 60 and applies the zoom: `at(12, 10)` is 90, 87.5
  // on the screen.
  const at = (x: number, y: number) => [(60 + x) * zoom, (60 + y) * zoom] as const;
  // Selects the word "two", which the first right click must then report.
  await page.mouse.dblclick(...at(12, 10));
  const selected = () => page.evaluate(() => String(getSelection()));
  // The menu is put into the page directly behind the field.
  const menu = page.locator('#try + div');
  const choose = async (line: number) => {
    await page.mouse.click(...at(12, 10), { button: 'right' });
    await menu.waitFor({ state: 'attached' });
    // No page script sees into the menu, and neither does the driver: the place says which line it is.
    await page.mouse.click(...at(40, 10 + line));
    // The menu has to be gone before the next step, or the next right click would meet the old
    // one.
    await menu.waitFor({ state: 'detached' });
  };
  // 20 below the pointer lies "Select all", and 60 below lies "Translate", past the separator.
  await choose(20);
  await expect.poll(selected).toBe('two words');
  await choose(60);
  // The second right click already reports both words, since the first choice had selected them.
  await expect.poll(() => seen).toEqual(['true true two', 'true true two words', 'translate']);
  expect(await selected()).toBe('two words');

  // With the keyboard: the arrows choose a line, and typing on closes the menu.
  await page.mouse.dblclick(...at(12, 10));
  // The first round chooses "Select all" with the arrow. In the second, the "x" closes the menu
  // and also replaces the selected text.
  for (const keys of [['ArrowDown', 'Enter'], ['x']]) {
    await page.mouse.click(...at(12, 10), { button: 'right' });
    await menu.waitFor({ state: 'attached' });
    for (const key of keys) await page.keyboard.press(key);
    await menu.waitFor({ state: 'detached' });
    await expect.poll(selected).toBe(keys.length > 1 ? 'two words' : '');
  }
  expect(await page.locator('#try').inputValue()).toBe('x');

  // As the terminal does it: the field comes under the pointer only at the press.
  await page.evaluate(() => {
    const field = document.querySelector<HTMLElement>('#try');
    if (field) Object.assign(field, { hidden: true, className: 'xterm' });
    // Runs in the capture phase, before listeners further down, and just once. The field is thus
    // hidden when the button goes down and visible when the menu is asked for.
    addEventListener('contextmenu', () => field?.removeAttribute('hidden'), { capture: true, once: true });
  });
  await page.mouse.click(...at(12, 10), { button: 'right' });
  // Pasting is possible although the spot does not count as editable. The selection is empty,
  // hence the space at the end.
  await expect.poll(() => seen.at(-1)).toBe('false true ');
  // The page is shared, and later tests count on its normal size.
  await page.evaluate(() => document.body.style.removeProperty('zoom'));
});

test('only an empty page that is asked for by name becomes a window, and it has no bridge', async () => {
  const asked: string[] = [];
  main.webContents.setWindowOpenHandler(({ url, frameName }) => {
    asked.push(`${url} ${frameName}`);
    return { action: url === 'about:blank' && frameName === 'wanted' ? 'allow' : 'deny' };
  });
  const made: string[] = [];
  main.webContents.on('did-create-window', (window, { frameName }) => {
    made.push(frameName);
    window.on('closed', () => made.push('closed'));
  });
  const opened = open.nextPage();
  await page.evaluate(() => {
    const popup = window.open('about:blank', 'wanted', 'width=900,height=500');
    // The opener writes into the new window directly, which works because the empty page shares
    // its origin.
    popup?.document.body.append('moved here');
    Object.assign(window, { popup });
  });
  const popup = await opened;
  // The type of `sundrel` is "undefined" where the bridge is missing. The inner width shows that
  // the wished size was kept.
  const shown = () => popup.evaluate(() => [typeof window.sundrel, document.body.textContent, innerWidth]);
  await expect.poll(shown).toEqual(['undefined', 'moved here', 900]);
  expect(await page.evaluate(() => window.open('https://example.com/a'))).toBeNull();
  // The address alone is not enough: an empty page under another name is refused as well.
  await page.evaluate(() => void window.open('about:blank', 'other'));
  await page.evaluate(() =>
    document.body.insertAdjacentHTML(
      'beforeend',
      '<a id="link" target="_blank" href="https://example.com/b" style="position:fixed;inset:0 0 auto auto">b</a>',
    ),
  );
  await page.click('#link');
  await page.evaluate(() => (window as never as { popup: Window }).popup.close());
  await expect.poll(() => made).toEqual(['wanted', 'closed']);
  // The handler heard of the refused ones too. Without a frame name the line ends with a space.
  expect(asked).toEqual([
    'about:blank wanted',
    'https://example.com/a ',
    'about:blank other',
    'https://example.com/b ',
  ]);
  await expect.poll(() => open.pages().length).toBe(1);
});

test('a press on a link of a shown page does nothing, also not to the next window that opens', async () => {
  const asked: string[] = [];
  main.webContents.setWindowOpenHandler(({ url, frameName }) => {
    asked.push(`${url} ${frameName}`);
    return { action: 'deny' };
  });
  const text = buildHtmlDocSrcdoc('<a href="https://example.com/c">The bakery</a>', 'light');
  await page.evaluate((srcdoc) => {
    const frame = Object.assign(document.createElement('iframe'), { srcdoc, id: 'shown' });
    // The frame may neither run scripts nor open windows, so the press on its link has no effect
    // by itself.
    frame.setAttribute('sandbox', 'allow-same-origin');
    frame.style.cssText = 'position:fixed;inset:0';
    document.body.append(frame);
  }, text);
  await page.frameLocator('#shown').getByText('The bakery').click();
  // The window is opened after the press and after the frame is gone. Had the link been
  // remembered, its address would turn up in `asked` with this window.
  await page.evaluate(() => {
    document.querySelector('#shown')?.remove();
    window.open('about:blank', 'wanted');
  });
  await expect.poll(() => asked).toEqual(['about:blank wanted']);
});

test('windows open also without a press of the person, as where a moved project is found again', async () => {
  main.webContents.setWindowOpenHandler(() => ({ action: 'allow' }));
  // One touch of the person would last for a single window.
  await page.evaluate(() => {
    // Both open within one call and without any input before it in this test.
    const opened = ['one', 'two'].map((name) => window.open('about:blank', name, 'width=900,height=500'));
    Object.assign(window, { opened });
  });
  // Three pages are the main one and the two new ones.
  await expect.poll(() => open.pages().length).toBe(3);
  await page.evaluate(() => (window as never as { opened: Window[] }).opened.map((each) => each?.close()));
  await expect.poll(() => open.pages().length).toBe(1);
});

test('the page leaves only for where its guard lets it go', async () => {
  const heard: unknown[] = [];
  main.webContents.on('will-navigate', (event, address) => {
    heard.push(address);
    // Everything but the index is held back. The address is noted first, so refused ones are heard
    // of too.
    if (!address.endsWith('/index.html')) event.preventDefault();
  });
  const index = page.url();
  const browser = await page.context().newCDPSession(page);
  await browser.send('Page.enable');
  // A held page answers through the browser's leave dialog: a false result means that it stays.
  browser.on('Page.javascriptDialogClosed', ({ result }) => heard.push(result ? 'leaves' : 'stays'));
  page.on('console', (message) => heard.push(message.text()));
  // Each row has an address and then what must be heard, in that order. In the last one the page
  // asks within its own origin, while the guard is told the file behind it.
  for (const [address, ...facts] of [
    ['https://example.com/', 'https://example.com/', 'stays'],
    ['about:blank', 'about:blank', 'stays'],
    // The browser itself refuses this one.
    ['data:text/html,x', expect.stringContaining('Not allowed')],
    [
      `${new URL(index).origin}/look/tokens.css`,
      pathToFileURL('dist/renderer/look/tokens.css').href,
      'stays',
    ],
  ] as const) {
    // The array is emptied and not replaced, because the listeners above keep writing into it.
    heard.length = 0;
    await page.evaluate((to) => {
      location.href = to;
    }, address);
    await expect.poll(() => heard).toEqual(facts);
    expect(page.url()).toBe(index);
  }
});

test('a page that is not there is reported, and the window can go back', async () => {
  // Listens before the load begins, so that the report cannot come too early.
  const failed = new Promise((resolve) => {
    main.webContents.on('did-fail-load', (_event, code, description, address) =>
      resolve([code, description, address]),
    );
  });
  const missing = INDEX.replace('index', 'missing');
  // The caller learns of the failure by the rejected promise, the listener above by the event.
  await expect(main.loadFile(missing)).rejects.toThrow();
  expect(await failed).toEqual([-6, 'ERR_FILE_NOT_FOUND', pathToFileURL(missing).href]);
  await main.loadFile(INDEX);
  // After the way back the bridge is there again, not just the page.
  expect(await page.evaluate(() => typeof window.sundrel)).toBe('object');
});

test('a page that takes long to leave is loaded anew, and its window stays', async () => {
  // Whichever comes first settles it. The close is also prevented, so that a failure here does not
  // take the window from the last test.
  const outcome = new Promise((resolve) => {
    main.webContents.once('did-finish-load', () => resolve('loaded'));
    main.once('close', (event) => {
      event.preventDefault();
      resolve('closed');
    });
  });
  await page.evaluate(() => {
    // Blocks the page for a second and a half while it is leaving, as a page with much work would.
    addEventListener('beforeunload', () => {
      const end = performance.now() + 1_500;
      while (performance.now() < end);
    });
    // Put off, so that `evaluate` can return before the page goes away.
    setTimeout(() => location.reload());
  });
  expect(await outcome).toBe('loaded');
  // The listener waits for a close that never came. Left in place, it would prevent the first
  // close of the next test.
  main.removeAllListeners('close');
});

test('closing asks the window first', async () => {
  // The listener reads this at each close, so changing it later changes the answer.
  let keep = true;
  const asked: boolean[] = [];
  main.on('close', (event) => {
    asked.push(keep);
    if (keep) event.preventDefault();
  });
  // Closes as a person would, with the window asked first. Without the option the page would go at
  // once.
  const close = () => page.close({ runBeforeUnload: true });
  await close();
  await expect.poll(() => asked).toEqual([true]);
  expect(main.isDestroyed()).toBe(false);
  keep = false;
  // Asks again until the window is gone, since the call does not wait for the end. A page that has
  // already gone makes it fail, which is fine here.
  const closed = async () => {
    await close().catch(() => undefined);
    return main.isDestroyed();
  };
  await expect.poll(closed).toBe(true);
});
