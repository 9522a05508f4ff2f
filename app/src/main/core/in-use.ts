// What the person's programs have open, such as a server its log and its database. With a new file in its place such a
// program would go on with the old one, and all that it writes from then on would be gone.
import { lstat, readdir, readlink, stat } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { isThere, isWithin } from './safe/index.ts';

/** What SQLite keeps beside a database as long as a program works on it. A killed one leaves it there, too. */
const BESIDE = ['-wal', '-journal'];
const MAY_WRITE = 0o200;

const namesIn = (folder: string) => readdir(folder).catch(() => []);
const placeOf = (path: string) =>
  stat(path).then(
    ({ dev, ino }) => `${dev} ${ino}`,
    () => '',
  );

/** The open files in this folder, by their paths: whether a program may write them. */
export async function filesInUse(folder: string): Promise<Map<string, boolean>> {
  const found = new Map<string, boolean>();
  for (const id of (await namesIn('/proc')).filter((name) => /^\d+$/.test(name))) {
    const open = (await namesIn(`/proc/${id}/fd`)).map((file) => join('/proc', id, 'fd', file));
    const named = await Promise.all(open.map((file) => readlink(file).catch(() => '')));
    for (const [at, file] of open.entries()) {
      const path = named[at];
      // Another agent's command sees a copy of its own under the same name.
      if (!path || !isWithin(path, folder) || (await placeOf(file)) !== (await placeOf(path))) continue;
      const mode = await lstat(file).then(
        (link) => link.mode,
        () => 0,
      );
      found.set(path, found.get(path) === true || (mode & MAY_WRITE) !== 0);
    }
  }
  return found;
}

/** Also a program of another user, as in a container, whose files nobody else sees; or where the system tells nothing. */
export async function isDatabaseInUse(path: string): Promise<boolean> {
  for (const beside of BESIDE.map((end) => path + end).filter(isThere))
    if (!isThere('/proc/self/fd') || (await stat(beside)).uid !== process.getuid?.()) return true;
  return (await filesInUse(dirname(path))).has(path);
}
