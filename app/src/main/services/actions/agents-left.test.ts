/*
 * Checks whose a file is held to be after moves, updates, floods of changes and restored versions.
 * Most tests note states with noteLeft and ask leftAs; those about an update write
 * agents-left.json in an earlier form and load the module afresh. Each test has its own data
 * folder, but the notes in memory outlive it unless the modules are reset.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, test, vi } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { followLeft, leftAs, noteLeft } from './agents-left.ts';

beforeEach(() => void vi.stubEnv('VARNOLT_USER_DATA', tempFolder()));

test('an agent’s letter is the agent’s also after its project was found in another place', () => {
  noteLeft('/work/shop/ada.pdf', 'one', { isMade: true });
  followLeft('/work/shop', '/work/store');
  expect(leftAs('/work/store/ada.pdf', 'one')).toBe('OUTPUT');
});

test('in which letters the person had words of their own counts after an update, too', async () => {
  // A sign in the sums means that nobody can tell whose words the file holds, so its states are
  // dropped and leftAs gives undefined.
  const notes = { '/work/shop/ada.docx': 'one a1,!b2', '/work/shop/bob.docx': 'one a1,b2' };
  writeFileSync(join(process.env.VARNOLT_USER_DATA ?? '', 'agents-left.json'), JSON.stringify(notes));
  // The notes are read from disk once and then kept in the module, so only a fresh import sees the
  // file written here.
  vi.resetModules();
  const later = await import('./agents-left.ts');
  expect(Object.keys(notes).map((path) => later.leftAs(path, 'one'))).toEqual([undefined, 'OUTPUT']);
});

test('what a script had kept of the person’s notes before an update is known after it, too', async () => {
  const edits = [
    { of: 'words', was: 'Ben\t70', now: 'Ben\t70\tpaid', count: 1 },
    { of: 'words', was: 'Bring a cake.', count: 0 },
    { of: 'marks', look: 'Colour:FFFF00', now: 'Ben 70', count: 1 },
  ];
  const note = {
    states: ['two', 'one'],
    program: { state: 'one', edits: [] },
    agent: { state: 'two', edits },
  };
  writeFileSync(
    join(process.env.VARNOLT_USER_DATA ?? '', 'agents-left.json'),
    JSON.stringify({ '/work/shop/ada.xlsx': note }),
  );
  vi.resetModules();
  const later = await import('./agents-left.ts');
  // A row becomes its first cell plus that cell paired with each other one, and marked text is
  // split at spaces. The agent's edits are taken, while the base comes from the program's state.
  expect(later.notesOf('/work/shop/ada.xlsx')).toEqual({
    states: ['two', 'one'],
    base: 'one',
    edits: [
      ...['Ben', 'Ben\t70', 'Ben\tpaid'].map((text) => ({ text, count: 1 })),
      { text: 'Bring a cake.', count: 0, isGone: true },
      ...['Ben', '70'].map((text) => ({ look: 'Colour:FFFF00', text, count: 1 })),
    ],
  });
});

test('thousands of changed tables push out no letter', async () => {
  noteLeft('/work/shop/ada.docx', 'one', { isMade: true });
  // With the letter there are 12,001 notes for 10,000 places, so the 2,001 oldest tables go, 0.csv
  // among them.
  for (let table = 0; table < 12_000; table += 1) noteLeft(`/work/shop/${table}.csv`, 'two', {});
  // Saving and forgetting wait in a microtask, which has to run before the notes are asked.
  await Promise.resolve();
  expect(['ada.docx', '0.csv', '11999.csv'].map((name) => leftAs(`/work/shop/${name}`, 'one'))).toEqual([
    'OUTPUT',
    undefined,
    'CHANGED',
  ]);
});

test('what “Discard changes” brings back is whose it was', () => {
  const [first, typed, second] = ['a', 'b', 'c'].map((letter) => letter.repeat(64)) as [
    string,
    string,
    string,
  ];
  for (const [path, before] of [
    ['/work/shop/ada.docx', first],
    ['/work/shop/bob.docx', typed],
  ] as const) {
    // Noting the second state keeps the first behind it, so going back to the first is still the
    // agent's work. The typed state was never noted.
    noteLeft(path, first, { isMade: true });
    noteLeft(path, second, { isMade: true });
    expect(leftAs(path, before)).toBe(before === typed ? 'CHANGED' : 'OUTPUT');
  }
});
