/*
 * Checks on a real temporary folder that a file opens by its true path and is refused through a
 * linked folder.
 */
import { constants, mkdirSync, readdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { openExact, withExact } from './open-exact.ts';

test('a link anywhere in the path opens nothing and makes nothing', () => {
  const root = tempFolder();
  // With `O_EXCL` the opening fails if the file already exists.
  const create = constants.O_CREAT | constants.O_EXCL | constants.O_WRONLY;
  mkdirSync(join(root, 'real/sub'), { recursive: true });
  symlinkSync('real', join(root, 'link'));
  withExact(join(root, 'real/sub/a'), create, (fd) => writeFileSync(fd, 'text'));
  expect(withExact(join(root, 'real/sub/a'), constants.O_RDONLY, (fd) => readFileSync(fd, 'utf8'))).toBe(
    'text',
  );
  expect(() => openExact(join(root, 'link/sub/a'))).toThrow('ELOOP');
  // `b` doesn't exist yet, so a late refusal would leave it behind in `real/sub`; the listing
  // below would show it.
  expect(() => openExact(join(root, 'link/sub/b'), create)).toThrow('ELOOP');
  expect(readdirSync(join(root, 'real/sub'))).toEqual(['a']);
});
