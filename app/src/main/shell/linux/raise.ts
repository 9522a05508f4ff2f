import { execFile } from 'node:child_process';
import { setTimeout as wait } from 'node:timers/promises';
import { promisify } from 'node:util';

const run = promisify(execFile);
const TRIES = 10;
const PAUSE_MS = 30;

/** The X11 window with exactly this title, once the window manager has heard of it. */
export async function windowByTitle(title: string): Promise<string> {
  for (let tries = 0; tries < TRIES; tries++) {
    const found = await run('xdotool', ['search', '--name', `^${title}$`]).catch(() => ({ stdout: '' }));
    const id = found.stdout.trim().split('\n').at(-1);
    if (id) return id;
    await wait(PAUSE_MS);
  }
  throw new Error('No such window on this screen');
}

export async function windowsOfClass(name: string): Promise<number[]> {
  const found = await run('xdotool', ['search', '--class', `^${name}$`]).catch(() => ({ stdout: '' }));
  return found.stdout.split('\n').filter(Boolean).map(Number);
}

/** Puts a window above the others and leaves the focus where it is. */
export async function raiseWindow(id: string): Promise<void> {
  await run('xdotool', ['windowraise', id]);
}
