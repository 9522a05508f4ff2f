import { once } from 'node:events';
import { lstatSync, symlinkSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { startBot } from '../../../../test/doubles/bot.ts';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { ownedConnection } from './owned-socket.ts';

test("only the person's own socket is used, and only while it stays the same", async () => {
  const path = join(tempFolder(), 'bot.sock');
  onTestFinished((await startBot(path)).stop);
  symlinkSync(path, `${path}.link`);
  const failure = async (...given: Parameters<typeof ownedConnection>) =>
    (await once(ownedConnection(...given), 'error'))[0].message;
  const unreadable = () => lstatSync(`${path}.gone`);
  let looks = 0;
  const swapped = () => Object.assign(lstatSync(path), { ino: ++looks });
  expect(await failure(`${path}.link`)).toBe('bridge path is not a socket');
  expect(await failure(path, { uid: 54_321 })).toBe('bridge socket belongs to another user');
  expect(await failure(path, { lstat: unreadable })).toContain('ENOENT');
  expect(await failure(path, { lstat: swapped })).toBe('bridge socket was replaced');
});
