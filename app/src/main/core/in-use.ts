import { readdir, readlink } from 'node:fs/promises';
import { join } from 'node:path';
import { isThere } from './safe/index.ts';

/** What SQLite keeps beside a database as long as a program works on it. */
const BESIDE = ['-wal', '-journal'];

const namesIn = (folder: string) => readdir(folder).catch(() => []);

/** Whether a program has this database open: with a new one in its place, it would go on with the old. */
export async function isDatabaseInUse(path: string): Promise<boolean> {
  if (BESIDE.some((end) => isThere(path + end))) return true;
  for (const id of await namesIn('/proc')) {
    const folder = /^\d+$/.test(id) ? join('/proc', id, 'fd') : '';
    const open = (folder ? await namesIn(folder) : []).map((fd) =>
      readlink(join(folder, fd)).catch(() => ''),
    );
    if ((await Promise.all(open)).includes(path)) return true;
  }
  return false;
}
