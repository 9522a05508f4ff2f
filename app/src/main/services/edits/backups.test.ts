import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { keepLongFile, pruneTables, type Writer } from './backups.ts';

test('a script that is tried again and again pushes out neither the first table, nor what the person wrote between, nor one of its name elsewhere', async () => {
  const folder = tempFolder();
  const keep = (number: number, target: string, writer: Writer = 'PROGRAM') =>
    keepLongFile({ folder, number, target, writer }, Buffer.from(`${number}`));
  await keep(0, '/shop/data.csv');
  for (let run = 1; run <= 15; run += 1) await keep(run, '/club/data.csv', run === 3 ? 'PERSON' : 'PROGRAM');
  pruneTables(folder);
  const kept = readdirSync(folder).map((name) => Number(readFileSync(join(folder, name), 'utf8')));
  expect(new Set(kept)).toEqual(new Set([0, 1, 3, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15]));
});
