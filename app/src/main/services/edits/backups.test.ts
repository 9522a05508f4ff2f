import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { keepLongFile, pruneTables } from './backups.ts';

test('a script that is tried again and again pushes out neither the first table nor one of its name elsewhere', async () => {
  const folder = tempFolder();
  await keepLongFile(folder, 0, '/shop/data.csv', Buffer.from('shop'));
  for (let run = 1; run <= 15; run += 1)
    await keepLongFile(folder, run, '/club/data.csv', Buffer.from(`${run}`));
  pruneTables(folder);
  const kept = readdirSync(folder).map((name) => readFileSync(join(folder, name), 'utf8'));
  expect(new Set(kept)).toEqual(new Set(['shop', ...[1, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15].map(String)]));
});
