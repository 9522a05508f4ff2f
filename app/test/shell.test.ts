/*
 * Starts the built program as a real process and checks how it opens, refuses to open and ends.
 * One workspace, started before the tests and stopped after them, is shared through `workspace`.
 * The last tests stop or kill it and put a new one in its place, so each of them has to end with a
 * running workspace, for the next test and for the closing stop. Tests of a failing or separate
 * start spawn their own process with their own environment.
 */
import { spawn, spawnSync } from 'node:child_process';
import { mkdirSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { findBrowser } from '../src/main/shell/chromium/browser.ts';
import { processesWith } from './processes.ts';
import { tempFolder } from './temp-folder.ts';
import { startWorkspace, type Workspace } from './workspace.ts';

const folder = tempFolder();
const places = { home: join(folder, 'home'), data: join(folder, 'data') };
let workspace: Workspace;

beforeAll(async () => {
  workspace = await startWorkspace(places);
});
afterAll(async () => {
  await workspace.stop();
});

const leftovers = () => processesWith(folder);

test('the page has one frozen bridge that answers, and no raw channel', async () => {
  const seen = await workspace.page.evaluate(async () => ({
    answer: await window.sundrel.setUiLang('hy'),
    frozen: Object.isFrozen(window.sundrel),
    leaks: Object.getOwnPropertyNames(globalThis).filter((name) => name.startsWith('__')),
  }));
  expect(seen).toEqual({ answer: 'hy', frozen: true, leaks: [] });
});

test('the page runs no script but its own', async () => {
  const blocked = await workspace.page.evaluate(async () => {
    // The listener is in place before the script is appended, because a promise runs its function
    // at once. Added later, it could miss the event, and the test would hang.
    const refused = new Promise<string>((resolve) =>
      document.addEventListener('securitypolicyviolation', (event) => resolve(event.effectiveDirective)),
    );
    const script = document.createElement('script');
    script.textContent = 'window.injected = true';
    document.body.append(script);
    // The refusal is awaited first, so `injected` is looked up after the browser has decided about
    // the script.
    return [await refused, 'injected' in window];
  });
  expect(blocked).toEqual(['script-src-elem', false]);
});

test('copied text reaches the clipboard', async () => {
  const { page } = workspace;
  // Cyrillic, curly quotes and a final line break would each show a loss on the way through the
  // clipboard.
  expect(await page.evaluate(() => window.sundrel.copyText('ход “1”\n'))).toEqual({ ok: true });
  expect(await page.evaluate(() => navigator.clipboard.readText())).toBe('ход “1”\n');
});

test('a second start of the same data folder shows the first one and ends', async () => {
  const env = { ...process.env, HOME: places.home, VARNOLT_USER_DATA: places.data, VARNOLT_HEADLESS: '1' };
  const second = spawn(process.execPath, ['dist/main.mjs'], { env, stdio: 'ignore' });
  expect(await new Promise((resolve) => second.once('exit', resolve))).toBe(0);
  expect(await workspace.page.evaluate(() => typeof window.sundrel)).toBe('object');
});

test('a data folder that takes no writing is named in plain words', () => {
  // Node's own executable is a file, so no folder can be made beneath it. That gives ENOTDIR for
  // any user, also for root, whom mere permissions would not stop.
  const VARNOLT_USER_DATA = join(process.execPath, 'data');
  const env = {
    ...process.env,
    HOME: places.home,
    VARNOLT_USER_DATA,
    VARNOLT_HEADLESS: '1',
    LANGUAGE: 'en',
  };
  const { status, stderr } = spawnSync(process.execPath, ['dist/main.mjs'], { env, encoding: 'utf8' });
  expect(status).toBe(1);
  expect(stderr).toMatch(
    /^VARNOLT can’t open\.\nNothing can be written here: .*data \(ENOTDIR\)\. [^\n]*\n$/,
  );
});

test('a browser that ends at once is named, and the workspace does not vanish without a word', () => {
  const programs = join(folder, 'programs');
  mkdirSync(programs);
  writeFileSync(join(programs, 'chromium'), '#!/bin/sh\nexit 1\n', { mode: 0o755 });
  const places = { HOME: folder, VARNOLT_USER_DATA: join(folder, 'other'), VARNOLT_HEADLESS: '1' };
  const env = { ...process.env, ...places, PATH: `${programs}:${process.env.PATH}`, LANGUAGE: 'en' };
  const { status, stderr } = spawnSync(process.execPath, ['dist/main.mjs'], { env, encoding: 'utf8' });
  expect([status, stderr]).toEqual([
    1,
    expect.stringContaining('Chromium, which shows its window, ended by itself'),
  ]);
});

test('a browser that ended before its first page is started once more', async () => {
  const once = join(folder, 'once');
  mkdirSync(once);
  // The first run finds no `tried`, skips `exec`, leaves the mark and ends. The second finds it
  // and becomes the real browser. `findBrowser()` is called here, with the test's own PATH, so it
  // can't come upon this script.
  const script = `#!/bin/sh\n[ -e '${once}/tried' ] && exec '${findBrowser()}' "$@"\ntouch '${once}/tried'\n`;
  writeFileSync(join(once, 'chromium'), script, { mode: 0o755 });
  const places = { home: folder, data: join(folder, 'twice') };
  const second = await startWorkspace({ ...places, env: { PATH: `${once}:${process.env.PATH}` } });
  await second.page.locator('.composer .input').waitFor();
  await second.stop();
});

test.each(['', ':987', 'localhost:987.0'])('without a screen (DISPLAY=%s) `npm start` says so', (DISPLAY) => {
  // Node leaves out variables that are `undefined`, so these are missing in the child even if the
  // test's own environment has them.
  const places = { HOME: folder, VARNOLT_USER_DATA: join(folder, 'unseen'), VARNOLT_HEADLESS: undefined };
  const env = { ...process.env, ...places, DISPLAY, WAYLAND_DISPLAY: undefined, LANGUAGE: 'en' };
  const { status, stderr } = spawnSync(process.execPath, ['scripts/start.mjs'], { env, encoding: 'utf8' });
  const text = `No screen was found (DISPLAY="${DISPLAY}")`;
  expect([status, stderr]).toEqual([1, expect.stringContaining(text)]);
});

test('neither a quit nor a crash leaves a process behind, and the next start works', async () => {
  for (const end of ['stop', 'kill9'] as const) {
    await workspace[end]();
    await expect.poll(leftovers).toEqual([]);
    workspace = await startWorkspace(places);
  }
});

test('killed while its browser starts, the workspace opens at once again', async () => {
  // A running workspace would make the next start hand over to it and end, as an earlier test
  // shows.
  await workspace.stop();
  const env = { ...process.env, HOME: places.home, VARNOLT_USER_DATA: places.data, VARNOLT_HEADLESS: '1' };
  const killed = spawn(process.execPath, ['dist/main.mjs'], { env, stdio: 'ignore' });
  const ended = new Promise((resolve) => killed.once('exit', resolve));
  // Asked every 5 ms, so that the kill falls soon after the first process shows up.
  await expect.poll(() => leftovers().length, { interval: 5 }).toBeGreaterThan(0);
  killed.kill('SIGKILL');
  await ended;
  workspace = await startWorkspace(places);
});

test('a crash and a new name of the machine do not keep the workspace shut', async () => {
  await workspace.kill9();
  await expect.poll(leftovers).toEqual([]);
  const lock = join(places.data, 'browser/SingletonLock');
  rmSync(lock, { force: true });
  // Chromium's lock is a link whose target is the machine's name and a process number. One with a
  // foreign name looks like a browser on another machine. The old link has to go first, since a
  // link can't be made over an existing one.
  symlinkSync('its-earlier-name-4711', lock);
  workspace = await startWorkspace(places);
});
