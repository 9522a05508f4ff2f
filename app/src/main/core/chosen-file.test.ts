/*
 * Checks on a real folder, through a link, that `writeChosen` replaces a file only after the whole
 * write has succeeded.
 */
import { readdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs';
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { tempFolder } from '../../../test/temp-folder.ts';
import { writeChosen } from './chosen-file.ts';

test('a save that breaks off leaves the file that had the name, and a whole one reaches it through a link', async () => {
  const folder = tempFolder();
  const file = join(folder, 'report.md');
  const link = join(folder, 'link.md');
  writeFileSync(file, 'of last week');
  symlinkSync(file, link);
  const half = writeChosen(link, async (place) => {
    await writeFile(place, 'half');
    throw new Error('no space');
  });
  await expect(half).rejects.toThrow('no space');
  // The listing also shows that the unfinished file beside the target was removed.
  expect([readFileSync(file, 'utf8'), readdirSync(folder)]).toEqual([
    'of last week',
    ['link.md', 'report.md'],
  ]);
  await writeChosen(link, (place) => writeFile(place, 'of today'));
  // Read by its own name, not through the link: had the rename replaced the link, this would still
  // be last week's text.
  expect([readFileSync(file, 'utf8'), readdirSync(folder)]).toEqual(['of today', ['link.md', 'report.md']]);
});
