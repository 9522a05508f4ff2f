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
    noteLeft(path, second, { isMade: true, before });
    expect(leftAs(path, before)).toBe(before === typed ? 'CHANGED' : 'OUTPUT');
  }
  noteLeft('/work/shop/ada.docx', first, { isMade: true, isByOrder: true, before: second });
  expect(['ada', 'bob'].map((name) => leftAs(`/work/shop/${name}.docx`, first))).toEqual([
    'BY_ORDER',
    'OUTPUT',
  ]);
});

test('a letter into which an agent puts the person’s words back, which a script had taken away, may hold them', () => {
  const path = '/work/shop/ada.docx';
  noteLeft(path, 'made', { isMade: true });
  noteLeft(path, 'anew', { isMade: true, before: 'typed' });
  noteLeft(path, 'mended', { isMade: true, isByOrder: true, before: 'anew' });
  expect(['typed', 'anew', 'mended'].map((state) => leftAs(path, state))).toEqual([
    'CHANGED',
    'OUTPUT',
    'WITH_THEIRS',
  ]);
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
