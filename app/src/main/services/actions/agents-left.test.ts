import { beforeEach, expect, test, vi } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { followLeft, leftAs, noteLeft, pageChange } from './agents-left.ts';

beforeEach(() => void vi.stubEnv('VARNOLT_USER_DATA', tempFolder()));

test('an agent’s letter is the agent’s also after its project was found in another place', () => {
  noteLeft('/work/shop/ada.pdf', 'one', { isMade: true });
  followLeft('/work/shop', '/work/store');
  expect(leftAs('/work/store/ada.pdf', 'one')).toBe('OUTPUT');
});

test('thousands of changed tables push out no letter', async () => {
  noteLeft('/work/shop/ada.docx', 'one', { isMade: true });
  for (let table = 0; table < 12_000; table += 1) noteLeft(`/work/shop/${table}.csv`, 'two', {});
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
    noteLeft(path, first, { isMade: true });
    noteLeft(path, second, { isMade: true });
    expect(leftAs(path, before)).toBe(before === typed ? 'CHANGED' : 'OUTPUT');
  }
});

/** Answers whether that loses words of the person, or of an order. */
const writeIn = (path: string) => (before: string | null, after: string, isByOrder: boolean) => {
  const writing = { isByOrder, runsProgram: !isByOrder, mayHoldTyped: false, revision: before };
  const page = pageChange(path, before, after, writing);
  noteLeft(path, after, { isMade: true, page });
  return page?.losesTyped;
};

test('the person’s words that an agent puts back, after a script had taken them away, are theirs', () => {
  const write = writeIn('/work/shop/ada.docx');
  const [letter, typed] = ['Dear Ada', 'Dear Ada\nBring a coat'];
  expect([write(null, letter, false), write(typed, letter, false)]).toEqual([false, true]);
  expect([write(letter, typed, true), write(typed, letter, true)]).toEqual([false, true]);
});

test('they are missed also where an earlier version has noted only the state of the letter', () => {
  const path = '/work/shop/eve.docx';
  noteLeft(path, 'Eve', { isMade: true });
  const write = writeIn(path);
  expect([write('Eve\nCoat', 'Ben\nCoat', false), write('Ben\nCoat', 'Ben', false)]).toEqual([true, true]);
});

test('so it is with the lines of a page', () => {
  const path = '/work/shop/menu.md';
  const write = (before: string | null, after: string) => {
    const page = pageChange(path, before, after);
    noteLeft(path, 'one', { page });
    return page?.losesTyped;
  };
  expect([write(null, 'Soup'), write('Soup', 'Goulash'), write('Soup', 'Pie')]).toEqual([
    false,
    false,
    false,
  ]);
  expect([write('Pie\nCall Nora', 'Soup\nCall Nora'), write('Soup\nCall Nora', 'Pie')]).toEqual([
    false,
    true,
  ]);
});
