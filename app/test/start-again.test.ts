/*
 * Starts the workspace in awkward moments, with real processes in temporary folders: while an
 * earlier one is still ending, while an older build is open, and after a build was killed halfway.
 * The last two cases run the start script in a copy of the folders it needs, with `node_modules`
 * linked in. Processes are told apart by their browser, their output and their exit code. The
 * order of steps carries the meaning, since each case first has to bring about its moment and then
 * start into it.
 */
import { spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { cpSync, existsSync, mkdirSync, symlinkSync, utimesSync, writeFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { browserOn, parentOf } from './processes.ts';
import { tempFolder } from './temp-folder.ts';
import { envOf, startWorkspace } from './workspace.ts';

test('a workspace that is started while it is still ending comes back', async () => {
  const folder = tempFolder();
  const [home, data] = [join(folder, 'home'), join(folder, 'data')];
  const browser = () => browserOn(data);

  const workspace = await startWorkspace({ home, data });
  const before = browser();
  // A browser that answers no more makes the end last.
  process.kill(Number(before), 'SIGSTOP');
  // The end is deliberately not awaited yet: the second start below has to fall into it.
  const ended = workspace.stop();
  const env = { ...process.env, HOME: home, VARNOLT_USER_DATA: data, VARNOLT_HEADLESS: '1' };
  spawn(process.execPath, ['dist/main.mjs'], { env, stdio: 'ignore' });
  await ended;
  // A browser must be there and must be another one than before; the old one, still listed, would
  // not count.
  await expect.poll(() => ![undefined, before].includes(browser())).toBe(true);

  // The second workspace was spawned without a helper to stop it, so its process is found as the
  // browser's parent.
  process.kill(parentOf(Number(browser())), 'SIGTERM');
  await expect.poll(browser).toBeUndefined();
});

test('`npm start` after an update leaves an open workspace the build that it runs from', async () => {
  const folder = tempFolder();
  for (const name of ['app/src', 'app/data', 'app/assets', 'dist'])
    mkdirSync(join(folder, name), { recursive: true });
  cpSync('scripts', join(folder, 'scripts'), { recursive: true });
  symlinkSync(resolve('node_modules'), join(folder, 'node_modules'));
  const main = join(folder, 'dist/main.mjs');
  writeFileSync(main, "console.log('shown'); if (process.argv[2]) setInterval(() => {}, 1000);");
  // A time one second after the epoch makes the build older than whatever lies in the copied
  // folders.
  utimesSync(main, 1, 1);

  const open = spawn(process.execPath, ['dist/main.mjs', 'stay'], { cwd: folder });
  onTestFinished(() => void open.kill());
  await once(open.stdout, 'data');
  const again = spawnSync(process.execPath, ['scripts/start.mjs'], { cwd: folder, encoding: 'utf8' });
  expect(again.stdout).toMatch(/quit it and run `npm start` again.*shown/s);
});

test('`npm start` makes a build anew that was cut off, and whoever starts twice meanwhile gets the window', async () => {
  const folder = tempFolder();
  for (const name of ['app/src', 'app/data', 'app/assets', 'scripts', 'package.json'])
    cpSync(name, join(folder, name), { recursive: true });
  symlinkSync(resolve('node_modules'), join(folder, 'node_modules'));
  const isThere = (name: string) => existsSync(join(folder, 'dist', name));
  const building = spawn(process.execPath, ['scripts/build.mjs'], { cwd: folder, stdio: 'ignore' });
  const cutOff = once(building, 'exit');
  // Looking every millisecond catches the build at its first output, whichever of the two names
  // appears first. The kill that follows leaves the process no chance to tidy up.
  await expect.poll(() => isThere('main-unfinished.mjs') || isThere('main.mjs'), { interval: 1 }).toBe(true);
  building.kill('SIGKILL');
  await cutOff;

  const places = { home: join(folder, 'home'), data: join(folder, 'data') };
  let said = '';
  const start = async () => {
    // In a test's own environment nothing is built.
    const env = { ...envOf(places), VITEST_WORKER_ID: undefined };
    const child = spawn(process.execPath, ['scripts/start.mjs'], { cwd: folder, env });
    onTestFinished(() => void child.kill());
    for (const stream of [child.stdout, child.stderr]) stream.on('data', (text) => (said += text));
    return (await once(child, 'exit'))[0];
  };
  const first = start();
  // Once the unfinished file is gone, the first start has dealt with the remains, and the second
  // may follow.
  await expect.poll(() => isThere('main-unfinished.mjs')).toBe(false);
  // The one that finds the other open leaves the window to it.
  expect(await Promise.race([first, start()]), said).toBe(0);
  await expect.poll(() => said).toMatch(/^devtools /m);
});
