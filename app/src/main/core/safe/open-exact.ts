import { constants } from 'node:fs';
import { basename, dirname } from 'node:path';
import { closeSync, openSync, readlinkSync } from './patient-fs.ts';

const { O_CREAT, O_DIRECTORY, O_NOFOLLOW, O_NONBLOCK, O_RDONLY } = constants;
/** Only macOS knows it; Linux would ignore it without a word. */
const O_NOFOLLOW_ANY = 0x20000000;

/** Opens a real path, and fails with ELOOP when a link stands anywhere in it. A named pipe never makes it wait. */
export function openExact(path: string, flags: number = O_RDONLY, mode?: number): number {
  if (process.platform === 'darwin') return openSync(path, flags | O_NONBLOCK | O_NOFOLLOW_ANY, mode);
  if (flags & O_CREAT) {
    // A look after the opening would come too late: the file would already be made elsewhere.
    const parent = openExact(dirname(path), O_RDONLY | O_DIRECTORY);
    try {
      return openSync(`/proc/self/fd/${parent}/${basename(path)}`, flags | O_NONBLOCK | O_NOFOLLOW, mode);
    } finally {
      closeSync(parent);
    }
  }
  const fd = openSync(path, flags | O_NONBLOCK | O_NOFOLLOW);
  try {
    if (readlinkSync(`/proc/self/fd/${fd}`) === path) return fd;
    throw Object.assign(new Error(`ELOOP: a link stands in the path '${path}'`), { code: 'ELOOP' });
  } catch (error) {
    closeSync(fd);
    throw error;
  }
}

export function withExact<Answer>(path: string, flags: number, work: (fd: number) => Answer): Answer {
  const fd = openExact(path, flags);
  try {
    return work(fd);
  } finally {
    closeSync(fd);
  }
}
