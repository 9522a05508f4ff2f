/*
 * Breaks off one write partway and checks that no state is found afterwards, then that a second
 * try keeps the whole page.
 */
import fs, { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { keepState, keptState } from './kept-states.ts';

test('how a program has left a page is not kept in part: the rest of it would pass for the person’s words', () => {
  const folder = tempFolder();
  vi.stubEnv('VARNOLT_USER_DATA', folder);
  const page = join(folder, 'cake.html');
  writeFileSync(page, '250 g butter');
  // Taken before the spy replaces it, so the mock can still put real bytes on the disk.
  const { writeSync } = fs;
  vi.spyOn(fs, 'writeSync').mockImplementationOnce((fd) => {
    writeSync(fd, '250');
    throw Object.assign(new Error('full'), { code: 'ENOSPC' });
  });
  keepState('one', { at: page });
  expect(keptState('one')).toBeUndefined();
  // The mock fails only once: this write replaces the draft that holds '250', and the rename gives
  // it its name.
  keepState('one', { at: page });
  expect(fs.readFileSync(keptState('one') ?? '', 'utf8')).toBe('250 g butter');
});
