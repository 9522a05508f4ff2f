import { realpathSync } from 'node:fs';
import { delimiter, dirname, isAbsolute, join } from 'node:path';
import { isExecutable } from '../../core/look-up.ts';
import { EXTRA_PATHS } from '../../core/safe/index.ts';

/** A real `node` with `npm` beside it, for tests in the cage. Under the desktop shell our own program is none. */
export function testCageNode(): string | null {
  const folders = [dirname(process.execPath), ...(process.env.PATH ?? '').split(delimiter), ...EXTRA_PATHS];
  const found = folders
    .filter(isAbsolute)
    .map((folder) => join(folder, 'node'))
    .filter(isExecutable);
  // The cage opens the program's own folder, so a link's real place comes before the link.
  const places = found.flatMap((node) => [realpathSync(node), node]);
  return places.find((node) => node.endsWith('/node') && isExecutable(join(dirname(node), 'npm'))) ?? null;
}
