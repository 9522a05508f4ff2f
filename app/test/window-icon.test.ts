// The one test with a window on a real X screen, which asks for a secret as a person's does.
import { execFileSync, spawn } from 'node:child_process';
import { randomBytes, randomInt } from 'node:crypto';
import { once } from 'node:events';
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { findProgram } from '../src/main/shell/chromium/browser.ts';
import { isThere } from './needed-program.ts';
import { tempFolder } from './temp-folder.ts';
import { startWorkspace } from './workspace.ts';

const hasScreen = ['Xvfb', 'xprop', 'xdotool'].every((name) =>
  isThere(name, findProgram([name]) !== undefined),
);

test.runIf(hasScreen)('a window has its icon in full size, also loaded anew, and no box on it', async () => {
  const folder = tempFolder();
  const screen = { DISPLAY: `:${randomInt(1_000, 50_000)}`, XAUTHORITY: join(folder, 'authority') };
  // latin1 gives one byte per character, where UTF-8 would turn `\xff` into two and spoil the
  // record. The random bytes added below are the cookie, which server and clients read from the
  // same file.
  const anyDisplay = Buffer.from('\xff\xff\0\0\0\0\0\x12MIT-MAGIC-COOKIE-1\0\x10', 'latin1');
  writeFileSync(screen.XAUTHORITY, Buffer.concat([anyDisplay, randomBytes(16)]));
  // `-displayfd 1` has Xvfb write its display number to stdout once it is ready, and the wait
  // below needs that: a browser started sooner could find no screen.
  const server = spawn('Xvfb', [screen.DISPLAY, '-auth', screen.XAUTHORITY, '-displayfd', '1']);
  onTestFinished(() => void server.kill());
  await once(server.stdout, 'data');
  // As on a full disk, the browser can't open a file of its profile.
  mkdirSync(join(folder, 'data', 'browser', 'Default', 'History', 'x'), { recursive: true });
  // These variables are spread after the defaults of `startWorkspace`, so the `0` replaces its
  // headless `1`.
  const workspace = await startWorkspace({
    home: join(folder, 'home'),
    data: join(folder, 'data'),
    env: { ...screen, WAYLAND_DISPLAY: undefined, VARNOLT_HEADLESS: '0' },
    // The system's speech service would outlive the test.
    switches: ['--disable-speech-api'],
  });
  // Vitest runs these endings in reverse order, so the workspace quits before its screen is
  // killed.
  onTestFinished(() => workspace.stop());

  const ask = (program: string, ...args: string[]) =>
    execFileSync(program, args, { env: { ...process.env, ...screen }, stdio: 'pipe', encoding: 'utf8' });
  // The numbers are width, height, then pixels row by row: index 50 * 128 + 50 = 6450 is column 50
  // of row 50. While no window has the title, xdotool fails, `ask` throws and the poll tries
  // again.
  const icon = (title: string) => {
    const window = ask('xdotool', 'search', '--name', `^${title}$`).trim();
    const told = ask('xprop', '-id', window, '-notype', '32c', '_NET_WM_ICON');
    const [width, height, ...pixels] = told.match(/\d+/g)?.map(Number) ?? [];
    return { width, height, leftStroke: pixels[50 * 128 + 50]?.toString(16) };
  };
  const full = { width: 128, height: 128, leftStroke: 'ff7ba1ff' };
  await expect.poll(() => icon('VARNOLT')).toEqual(full);

  await workspace.reload();
  await workspace.page.evaluate(() => {
    document.title = 'Another title';
  });
  await expect.poll(() => icon('Another title')).toEqual(full);
  expect(ask('xwininfo', '-root', '-tree')).not.toContain('error');
});
