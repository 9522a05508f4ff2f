import { randomUUID } from 'node:crypto';
import { open, realpath, rename, rm } from 'node:fs/promises';
import { dirname, extname, join } from 'node:path';

/**
 * Writes what the person saves under a name of their choice. It takes the name only when it is whole and on disk: a full
 * disk costs no file that had the name before, and leaves no half one.
 */
export async function writeChosen(path: string, write: (place: string) => Promise<void>): Promise<void> {
  // Through a link to the file behind it, which a rename would cut off.
  const target = await realpath(path).catch(() => path);
  const unfinished = join(dirname(target), `.${randomUUID()}${extname(target)}`);
  try {
    await write(unfinished);
    const file = await open(unfinished);
    await file.sync().finally(() => file.close());
    await rename(unfinished, target);
  } catch (error) {
    await rm(unfinished, { force: true }).catch(() => undefined);
    throw error;
  }
}
