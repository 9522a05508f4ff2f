// Whether a workspace runs from this folder. It reads most of its build and packages only when it first needs them:
// new ones would leave it with buttons that do nothing.
import { createHash } from 'node:crypto';
import { existsSync, readdirSync, readFileSync, readlinkSync } from 'node:fs';
import { createServer } from 'node:net';
import { basename, resolve } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';

const STARTED_BY = ['scripts/start.mjs', 'dist/main.mjs'].map((file) => resolve(file));

function runsHere(pid) {
  try {
    const folder = readlinkSync(`/proc/${pid}/cwd`);
    const [program, ...rest] = readFileSync(`/proc/${pid}/cmdline`, 'utf8').split('\0');
    return basename(program) === 'node' && rest.some((part) => STARTED_BY.includes(resolve(folder, part)));
  } catch {
    // It has ended, or belongs to somebody else.
    return false;
  }
}

export const isOpenHere = () =>
  existsSync('/proc') &&
  readdirSync('/proc').some((pid) => /^\d+$/.test(pid) && pid !== String(process.pid) && runsHere(pid));

/**
 * Who starts twice would have each build taken away by the other. So one prepares, and the next waits until the answered
 * function is called. The name that says so lives in the kernel and goes with its process.
 */
export async function takeTurn() {
  const place = `${process.getuid?.()} ${resolve('.')}`;
  const name = `\0varnolt-start-${createHash('sha256').update(place).digest('hex')}`;
  const server = createServer();
  const isMine = () =>
    new Promise((answer) => {
      server.once('error', () => answer(false));
      server.listen(name, () => answer(true));
    });
  let isTold = false;
  // Another user of the machine may have the name, too: nobody waits for that.
  while (process.platform === 'linux' && !(await isMine()) && isOpenHere()) {
    if (!isTold) console.log('VARNOLT is being prepared by another start. This one waits for it.');
    isTold = true;
    await wait(200);
  }
  return () => void server.close();
}
