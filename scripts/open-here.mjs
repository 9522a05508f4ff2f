// Whether a workspace runs from this folder. It reads most of its build and packages only when it first needs them:
// new ones would leave it with buttons that do nothing.
import { existsSync, readdirSync, readFileSync, readlinkSync } from 'node:fs';
import { basename, resolve } from 'node:path';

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
