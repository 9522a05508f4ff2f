import { existsSync, readdirSync, readFileSync, readlinkSync } from 'node:fs';
import { join } from 'node:path';

/** The running processes whose command line holds this text. */
export function processesWith(text: string): number[] {
  const ids = readdirSync('/proc').filter((name) => /^\d+$/.test(name));
  return ids.filter((id) => commandOf(id).includes(text)).map(Number);
}

export const parentOf = (pid: number): number =>
  Number(/^PPid:\s*(\d+)/m.exec(readFileSync(`/proc/${pid}/status`, 'utf8'))?.[1]);

/** The browser that shows the workspace with this data folder. The script that starts it, with its helpers, doesn't count. */
export function browserOn(data: string): number | undefined {
  const profile = join(data, 'browser');
  const owner = /\d+$/.exec(linkAt(join(profile, 'SingletonLock')))?.[0];
  return processesWith(`--user-data-dir=${profile}`).find((pid) => pid === Number(owner));
}

function linkAt(path: string): string {
  try {
    return readlinkSync(path);
  } catch {
    return '';
  }
}

function commandOf(id: string): string {
  try {
    for (;;) {
      const line = readFileSync(`/proc/${id}/cmdline`, 'utf8');
      // Between two programs a process has no command line for a moment. One that has ended has no program either.
      if (line || !existsSync(`/proc/${id}/exe`)) return line;
    }
  } catch {
    return '';
  }
}
