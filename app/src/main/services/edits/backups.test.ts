/*
 * Runs the backup functions on temporary folders and compares what is left there, after pruning
 * table versions, after a write that fails halfway, and after pruning the copies of deleted files.
 */
import fs, { readdirSync, readFileSync, truncateSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { backupFile, keepLongFile, placeOf, prunePassing, pruneTables, type Writer } from './backups.ts';

test('a script that is tried again and again pushes out neither the first table, nor what the person wrote between, nor one of its name elsewhere', async () => {
  const folder = tempFolder();
  const keep = (number: number, target: string, writer: Writer = 'PROGRAM') => {
    const kept = { folder, number, target, writer };
    return keepLongFile(placeOf(kept), kept, Buffer.from(`${number}`));
  };
  await keep(0, '/shop/data.csv');
  for (let run = 1; run <= 15; run += 1) await keep(run, '/club/data.csv', run === 3 ? 'PERSON' : 'PROGRAM');
  pruneTables(folder);
  const kept = readdirSync(folder).map((name) => Number(readFileSync(join(folder, name), 'utf8')));
  // The shop's table and the person's run 3 are groups of their own. Of the program's 14 club
  // copies the newest ten, 15 to 6, and the oldest, 1, stay; 5, 4 and 2 go.
  expect(new Set(kept)).toEqual(new Set([0, 1, 3, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15]));
});

test('an old state that the disk has taken only in part is not kept: it would be brought back cut', () => {
  const folder = tempFolder();
  const keep = () =>
    backupFile({ folder, number: 1, target: '/shop/data.csv', writer: 'PERSON' }, Buffer.from('Ann'), true);
  const { writeSync } = fs;
  const full = Object.assign(new Error('full'), { code: 'ENOSPC' });
  // One byte reaches the disk before the failure, so there is a file that `writePrivate` has to
  // remove.
  const write = vi.spyOn(fs, 'writeSync').mockImplementationOnce((fd) => {
    writeSync(fd, 'A');
    throw full;
  });
  expect(keep).toThrow(full);
  write.mockRestore();
  expect(readdirSync(folder)).toEqual([]);
});

test('of the exports that an import deletes day by day the latest stay, and a deleted letter outlives the older ones', () => {
  const folder = tempFolder();
  const start = Date.now();
  const keep = (day: number, name: string, number = day) => {
    // The copy's name starts with this time, and `prunePassing` reads the age from there, not from
    // the file's times.
    vi.spyOn(Date, 'now').mockReturnValue(start + day * 24 * 60 * 60 * 1000);
    return backupFile(
      { folder, number, target: `/shop/inbox/${name}`, isGone: true },
      Buffer.from(name),
      true,
    );
  };
  keep(0, 'letter.docx');
  // It is larger than all that stays may be together.
  truncateSync(keep(0, 'film.mp4'), 2 ** 31);
  for (let day = 1; day <= 250; day += 1) keep(day, `${day}.csv`);
  prunePassing(folder);
  const kept = readdirSync(folder).map((name) => readFileSync(join(folder, name), 'utf8'));
  // `letter.docx` ranks first and takes one of the 200 places; 250 down to 52 fill the other 199.
  const latest = Array.from({ length: 199 }, (_, index) => `${250 - index}.csv`);
  expect(new Set(kept)).toEqual(new Set(['letter.docx', ...latest]));
  // Fifty copies per name and 250 in all exceed both limits, yet `pruneTables` skips deleted
  // files' copies and `prunePassing` spares the last week.
  for (let more = 0; more < 250; more += 1) keep(250, `of-today-${more % 5}.csv`, more);
  pruneTables(folder);
  prunePassing(folder);
  expect(readdirSync(folder).filter((name) => name.includes('of-today'))).toHaveLength(250);
});
