import { lstat, readdir } from 'node:fs/promises';
import { join } from 'node:path';

/** The bytes of all files below a path. Links are not followed, and what can't be read counts as nothing. */
export async function dirSize(path: string): Promise<number> {
  const stat = await lstat(path).catch(() => undefined);
  if (!stat?.isDirectory()) return stat?.isFile() ? stat.size : 0;
  const names = await readdir(path).catch(() => []);
  let total = 0;
  for (const name of names) total += await dirSize(join(path, name));
  return total;
}
