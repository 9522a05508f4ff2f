import { mkdtempSync, realpathSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll } from 'vitest';

const made: string[] = [];
// Registered with the import, so that it runs after everything that the file itself ends.
afterAll(() => {
  for (const folder of made.splice(0)) rmSync(folder, { recursive: true, force: true });
});

/** A new folder, gone when the test file is done. */
export function tempFolder(prefix = 'varnolt-'): string {
  // On macOS the system's folder for these is a link.
  const folder = join(realpathSync(tmpdir()), prefix);
  made.push(mkdtempSync(folder));
  return made.at(-1) as string;
}
