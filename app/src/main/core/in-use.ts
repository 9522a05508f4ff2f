import { readdir, readlink, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { isThere } from './safe/index.ts';

/** What SQLite keeps beside a database as long as a program works on it. */
const BESIDE = ['-wal', '-journal'];

const namesIn = (folder: string) => readdir(folder).catch(() => []);
const placeOf = (path: string) =>
  stat(path).then(
    ({ dev, ino }) => `${dev} ${ino}`,
    () => '',
  );

/** Whether a program has this database open: with a new one in its place, it would go on with the old. */
export async function isDatabaseInUse(path: string): Promise<boolean> {
  if (BESIDE.some((end) => isThere(path + end))) return true;
  const place = await placeOf(path);
  for (const id of (await namesIn('/proc')).filter((name) => /^\d+$/.test(name))) {
    const files = (await namesIn(`/proc/${id}/fd`)).map((file) => join('/proc', id, 'fd', file));
    const named = await Promise.all(files.map((file) => readlink(file).catch(() => '')));
    // Another agent's command sees a copy of its own under the same name.
    for (const [at, file] of files.entries())
      if (named[at] === path && (await placeOf(file)) === place) return true;
  }
  return false;
}
