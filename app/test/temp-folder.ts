import { existsSync, mkdtempSync, realpathSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, vi } from 'vitest';
import { removeFolder } from '../src/main/core/own-temp.ts';

const made: string[] = [];
// Registered with the import, so that it runs after everything that the file itself ends.
afterAll(async () => {
  // A program that was killed a moment ago may still write there.
  for (const folder of made.splice(0))
    await vi.waitFor(async () => {
      await removeFolder(folder);
      expect(existsSync(folder)).toBe(false);
    }, 60_000);
});

/** A new folder, gone when the test file is done. */
export function tempFolder(prefix = 'varnolt-'): string {
  // On macOS the system's folder for these is a link.
  const folder = join(realpathSync(tmpdir()), prefix);
  made.push(mkdtempSync(folder));
  return made.at(-1) as string;
}
