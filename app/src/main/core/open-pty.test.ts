import { spawnSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { tempFolder } from '../../../test/temp-folder.ts';
import { openPty, openPtyToTheEnd } from './open-pty.ts';

test('a program sees a terminal of the asked size, hears what is typed, and ends with its children', async () => {
  const cwd = tempFolder();
  const child = '(trap "" HUP; trap "touch told; exit" TERM; touch ready; while :; do sleep 0.05; done) &';
  const script = `stty size; read word; ${child} echo "got $word"; wait`;
  const env = { PATH: process.env.PATH ?? '' };
  const terminal = openPty('/bin/sh', ['-c', script], { env, cwd, cols: 400, rows: 50 });
  let shown = '';
  terminal.onData((chunk) => {
    shown += chunk;
  });
  const ended = new Promise((resolve) => terminal.onExit(resolve));
  terminal.write('hello\r');
  await expect.poll(() => shown).toMatch(/50 400[\s\S]*got hello/);
  await expect.poll(() => existsSync(join(cwd, 'ready'))).toBe(true);
  terminal.stop();
  await ended;
  await expect.poll(() => existsSync(join(cwd, 'told'))).toBe(true);
});

test('what a program prints right before its end is read to the last word', async () => {
  const env = { PATH: process.env.PATH ?? '' };
  const script = `printf '%050000d' 0; echo " the last word"`;
  const terminal = openPty('/bin/sh', ['-c', script], { env, cwd: tempFolder(), cols: 400, rows: 50 });
  let shown = '';
  terminal.onData((chunk) => {
    shown += chunk;
  });
  await new Promise((resolve) => terminal.onExit(resolve));
  expect(shown).toMatch(/the last word\s*$/);
});

test('a program that ends at once is heard to its last word, however late it is read', async () => {
  const options = { env: { PATH: process.env.PATH ?? '' }, cwd: tempFolder(), cols: 400, rows: 50 };
  let shown = '';
  const openPaused: typeof openPty = (...args) => {
    const paused = openPty(...args);
    paused.pause();
    setTimeout(() => paused.resume(), 500);
    return paused;
  };
  const program = openPtyToTheEnd(openPaused, '/bin/sh', ['-c', 'echo "the end"; exit 3'], options);
  program.onData((chunk) => {
    shown += chunk;
  });
  expect(await new Promise((resolve) => program.onExit(resolve))).toBe(3);
  expect(shown).toContain('the end');
});

test('a program that is started beside a terminal can not type into it', async () => {
  const options = { env: { PATH: process.env.PATH ?? '' }, cwd: tempFolder(), cols: 80, rows: 24 };
  const terminal = openPty('/bin/cat', [], options);
  const { stdout } = spawnSync('/bin/sh', ['-c', 'ls -l /proc/$$/fd'], { encoding: 'utf8' });
  terminal.stop();
  await new Promise((resolve) => terminal.onExit(resolve));
  expect(stdout).not.toMatch(/ptmx/);
});
