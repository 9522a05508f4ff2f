/*
 * Checks which copies copiesFor shows when a folder holds more than its limit, with real empty
 * files on disk and the paths in the table made up. Each test notes its copies first and then
 * reads the answer by base name, since the last item is the list file and not a copy. The table in
 * memory outlives a single test, so the two use different projects, which keeps their copies
 * apart.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { copiesFor, noteCopies } from './kept-copies.ts';

test('of very many old versions a command sees those that its line names, and a list of all', () => {
  vi.stubEnv('VARNOLT_USER_DATA', tempFolder());
  const folder = tempFolder();
  const names = ['garden-093.docx', ...Array.from({ length: 1_000 }, (_, n) => `small-${n}.csv`)];
  for (const name of names) writeFileSync(join(folder, `1_${name}`), '');
  noteCopies(names.map((name) => [join(folder, `1_${name}`), `/work/mill/letters/${name}`]));
  const shown = copiesFor(`ls ${folder}/*small-3.csv`, '/work/mill').map((path) => basename(path));
  expect(shown.length).toBeLessThan(700);
  expect(shown).toEqual(expect.arrayContaining(['1_garden-093.docx', '1_small-3.csv']));
  const list = readFileSync(join(folder, shown.at(-1) ?? ''), 'utf8');
  expect(list.split('\n').slice(0, 2)).toEqual([
    'letters/garden-093.docx\t1_garden-093.docx',
    'letters/small-0.csv\t1_small-0.csv',
  ]);
  expect(copiesFor(`ls ${folder}`, '/work/other')).toEqual([]);
});

test('the copies that a line names come before all others, and those of the person before what scripts have made', () => {
  vi.stubEnv('VARNOLT_USER_DATA', tempFolder());
  const folder = tempFolder();
  const bills = Array.from({ length: 1_000 }, (_, n) => `${n % 40}.docx`);
  const made = bills.map((name, n) => [`${n}_1_2fe5ff_made_${name}`, `${n % 12}/${name}`] as const);
  const own = bills.slice(0, 40).map((name, n) => [`${n}_2_${name}`, `0/${name}`] as const);
  const all = [...own, ...made];
  for (const [copy] of all) writeFileSync(join(folder, copy), '');
  noteCopies(all.map(([copy, name]) => [join(folder, copy), join('/work/bills', name)]));
  const shownTo = (line: string) => copiesFor(line, '/work/bills').map((path) => basename(path));
  expect(shownTo(`ls ${folder}`)).toEqual(expect.arrayContaining(own.map(([copy]) => copy)));
  // Number n and number n + 120 have the same folder and name, so each of these thirty has a newer
  // copy of its path. Being the newest can't lift them into the 600 shown.
  const named = made.slice(0, 30).map(([copy]) => copy);
  expect(shownTo(named.map((copy) => join(folder, copy)).join(' '))).toEqual(expect.arrayContaining(named));
});
