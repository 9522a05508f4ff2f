import { closeSync, openSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { tempFolder } from '../../../test/temp-folder.ts';
import { isDatabaseInUse } from './in-use.ts';

test('a database is in use while a program has it open, and not by the journal of one that was killed', async () => {
  const path = join(tempFolder(), 'seen.db');
  writeFileSync(path, '');
  const said = [await isDatabaseInUse(path)];
  const open = openSync(path, 'r');
  said.push(await isDatabaseInUse(path));
  closeSync(open);
  writeFileSync(`${path}-wal`, '');
  said.push(await isDatabaseInUse(path));
  expect(said).toEqual([false, true, false]);
});
