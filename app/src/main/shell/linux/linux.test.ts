/*
 * Tests the Linux side of the shell mostly with real files and child programs, from the trash to
 * the person's languages. Before each test a fresh folder takes the place of the data and
 * configuration homes. Disk faults are played through `callWith`, which swaps the file calls until
 * `callHere` is put back, so a test has to restore them before it looks at the result. Where
 * desktop tools are missing, the steps that need them are skipped.
 */
import { execFileSync, spawnSync } from 'node:child_process';
import { chmodSync, existsSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { isThere } from '../../../../test/needed-program.ts';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { callHere, callWith } from '../../core/safe/patient-fs.ts';
import { handleLinks } from './desktop-entry.ts';
import { systemLanguages } from './languages.ts';
import { createLoginItem } from './login-item.ts';
import { createPowerMonitor, createPowerSaveBlocker } from './power.ts';
import { trashItem } from './trash.ts';

let dir: string;
beforeEach(() => {
  dir = tempFolder();
  vi.stubEnv('XDG_DATA_HOME', join(dir, 'data'));
  vi.stubEnv('XDG_CONFIG_HOME', join(dir, 'config'));
});
afterEach(() => {
  vi.unstubAllEnvs();
  vi.useRealTimers();
});

const has = (program: string) => isThere(program, spawnSync('which', [program]).status === 0);

test('the trash keeps namesakes apart and knows the way back', async () => {
  // Letters beyond ASCII, a space and a percent sign must all survive the encoding of the path in
  // the note.
  const item = join(dir, 'отчёт 1%.txt');
  for (const text of ['first', 'second']) {
    writeFileSync(item, text);
    await trashItem(item);
  }
  expect(existsSync(item)).toBe(false);
  const trash = join(dir, 'data', 'Trash');
  expect(readFileSync(join(trash, 'files', 'отчёт 1%.txt.2'), 'utf8')).toBe('second');
  const note = readFileSync(join(trash, 'info', 'отчёт 1%.txt.trashinfo'), 'utf8');
  const [, path = '', date] = /^\[Trash Info\]\nPath=(.*)\nDeletionDate=(\S+)\n$/.exec(note) ?? [];
  expect(decodeURIComponent(path)).toBe(item);
  // The date carries no zone and is read as local time, so one written in UTC would fail wherever
  // the local clock differs from it.
  expect(Math.abs(new Date(date ?? '').getTime() - Date.now())).toBeLessThan(60_000);
  await expect(trashItem(item)).rejects.toThrow('ENOENT');
});

test('a full disk gets no empty note into its trash', async () => {
  const item = join(dir, 'last.txt');
  writeFileSync(item, 'last');
  // Only writing fails. By then the note's file can already be open and empty, and it has to be
  // removed again.
  callWith((name, given) => {
    if (name === 'writeSync') throw Object.assign(new Error('ENOSPC: write'), { code: 'ENOSPC' });
    return callHere(name, given);
  });
  // Waits without throwing, so that the real calls return even when the move fails.
  const [moved] = await Promise.allSettled([trashItem(item)]);
  callWith(callHere);
  expect([moved.status, existsSync(item)]).toEqual(['rejected', true]);
  expect(existsSync(join(dir, 'data/Trash/info/last.txt.trashinfo'))).toBe(false);
});

test.each([
  ['', undefined, 'photo'],
  [', also when the disk dies as it is removed', 'rmSync', 'photo'],
  [', or nothing when the disk dies before it is copied', 'closeSync', undefined],
] as const)(
  'a file of a second disk whose top belongs to the system goes to the own trash%s',
  async (_how, diesAt, kept) => {
    const item = join(dir, 'photo.png');
    writeFileSync(item, 'photo');
    // Plays the second disk: the own trash reports a device number that no real disk has, and a
    // trash folder at the top of the item's disk is refused.
    callWith((name, given) => {
      if (name === 'mkdirSync' && String(given[0]).includes('/.Trash-'))
        throw Object.assign(new Error('EACCES: permission denied, mkdir'), { code: 'EACCES' });
      const answer = callHere(name, given);
      // The real call has already run, so the fault strikes after that step. At `rmSync` the copy
      // is complete and must stay. `closeSync` gets a file number, not the path, so there the item
      // just vanishes and the later copy finds nothing.
      if (name === diesAt) rmSync(item, { force: true });
      if (name === diesAt && given[0] === item) throw new Error('The disk does not answer');
      return name === 'lstatSync' && given[0] === join(dir, 'data', 'Trash') ? { dev: -1 } : answer;
    });
    const [moved] = await Promise.allSettled([trashItem(item)]);
    callWith(callHere);
    expect(moved.status).toBe(diesAt ? 'rejected' : 'fulfilled');
    const inTrash = (name: string) => {
      const path = join(dir, 'data/Trash', name);
      return existsSync(path) ? readFileSync(path, 'utf8') : undefined;
    };
    expect([existsSync(item), inTrash('files/photo.png')]).toEqual([false, kept]);
    // Without a note the left side is undefined, as is `kept && true` when nothing was kept.
    expect(inTrash('info/photo.png.trashinfo')?.includes(`Path=${item}`)).toBe(kept && true);
  },
);

test('the entry for the login starts exactly the command', ({ skip }) => {
  // Each of these characters means something to the quoting of the command or to the entry file.
  // The file appears under this very name only if every layer is undone correctly.
  const made = join(dir, `a "b" $HOME \`c\` \\ 100%f`);
  const login = createLoginItem(['/usr/bin/touch', made]);
  expect(login.getLoginItemSettings()).toEqual({ openAtLogin: false });
  login.setLoginItemSettings({ openAtLogin: true });
  expect(login.getLoginItemSettings()).toEqual({ openAtLogin: true });
  const entry = join(dir, 'config', 'autostart', 'varnolt.desktop');
  if (!has('gio')) skip('no desktop to start it');
  execFileSync('gio', ['launch', entry], { stdio: 'pipe' });
  return vi
    .waitFor(() => expect(existsSync(made)).toBe(true))
    .then(() => {
      // A hidden entry counts as deleted for the desktop, so the setting must read as off though
      // the file is there.
      writeFileSync(entry, `${readFileSync(entry, 'utf8')}Hidden=true\n`);
      expect(login.getLoginItemSettings()).toEqual({ openAtLogin: false });
      login.setLoginItemSettings({ openAtLogin: false });
      expect(existsSync(entry)).toBe(false);
    });
});

test('a link starts the command that has asked for its scheme', async ({ skip }) => {
  if (!has('xdg-open')) skip('no desktop tools');
  // With no desktop named and no session bus, `xdg-open` has to find the handler by itself instead
  // of handing the link to a running desktop.
  for (const name of ['XDG_CURRENT_DESKTOP', 'DBUS_SESSION_BUS_ADDRESS']) vi.stubEnv(name, '');
  vi.stubEnv('DISPLAY', ':9999');
  const program = join(dir, 'opened');
  writeFileSync(program, `#!/bin/sh\necho "$DATA $1" > ${dir}/link\n`, { mode: 0o755 });
  // The link must arrive as the last argument, after the command's own ones, with its `?` and `&`
  // untouched by any shell.
  expect(handleLinks('varnolt', ['env', 'DATA=/данные', program])).toBe(true);
  execFileSync('xdg-open', ['varnolt://login?code=1&state=2'], { stdio: 'pipe' });
  await expect
    .poll(() => readFileSync(join(dir, 'link'), 'utf8'))
    .toBe('/данные varnolt://login?code=1&state=2\n');
});

test('the sleep lock is held by a child that ends with its pipe', async () => {
  const program = join(dir, 'inhibit');
  // `cat` ends when its input closes, so `released` proves that the pipe was closed; a child that
  // was simply killed would not write it.
  writeFileSync(program, `#!/bin/sh\ncat\ntouch ${dir}/released\n`);
  chmodSync(program, 0o755);
  const blocker = createPowerSaveBlocker(program);
  const id = blocker.start('prevent-app-suspension');
  expect(blocker.isStarted(id)).toBe(true);
  blocker.stop(id);
  await expect.poll(() => existsSync(join(dir, 'released'))).toBe(true);

  const told = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const late = join(dir, 'late');
  const absent = createPowerSaveBlocker(late, 10);
  const lost = absent.start('prevent-app-suspension');
  await expect.poll(() => absent.isStarted(lost)).toBe(false);
  // Written under another name and then renamed, so that a new attempt cannot start a half-written
  // program.
  writeFileSync(`${late}.new`, `#!/bin/sh\ntouch ${dir}/held\ncat\n`, { mode: 0o755 });
  renameSync(`${late}.new`, late);
  // Nobody called `start` again: the blocker itself tries until the program is there.
  await expect.poll(() => existsSync(join(dir, 'held'))).toBe(true);
  absent.stop(lost);
  // One warning, however many attempts have failed.
  expect(told).toHaveBeenCalledOnce();
});

test('a wake shows in the two clocks', () => {
  vi.useFakeTimers();
  let [asleep, woke] = [0, 0];
  // Sleep adds to the wall clock alone; while awake both clocks advance together.
  const monitor = createPowerMonitor({ wall: () => Date.now() + asleep, awake: () => Date.now() });
  monitor.on('resume', () => {
    woke += 1;
  });
  vi.advanceTimersByTime(60_000);
  expect(woke).toBe(0);
  asleep = 3_600_000;
  vi.advanceTimersByTime(60_000);
  expect(woke).toBe(1);
});

// The first setting that is filled wins, in the order `LANGUAGE`, `LC_ALL`, `LC_MESSAGES`, `LANG`.
// So `ru:en_GB` hides the German `LANG` and gives `ru`, `ru`, `en-GB`, `en`, `en`, which leaves
// `ru,en-GB,en` without duplicates. `C` is no language tag, and nothing remains.
test.each([
  [{ LANG: 'ru_RU.UTF-8' }, 'ru-RU,ru,en'],
  [{ LANG: 'en_US.UTF-8', LC_ALL: 'hy_AM' }, 'hy-AM,hy,en'],
  [{ LANGUAGE: 'ru:en_GB', LANG: 'de_DE@euro' }, 'ru,en-GB,en'],
  [{ LANG: 'C.UTF-8' }, undefined],
  [{}, undefined],
])('%o names the languages %s', (env, languages) => {
  expect(systemLanguages(env)).toBe(languages);
});
