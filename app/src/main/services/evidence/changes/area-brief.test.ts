/*
 * Checks when the brief of a folder is owed, what it says and how often it is given. Each test
 * builds a small project from `TREE` and, where the once-in-a-turn rule matters, a fresh read map:
 * that map holds the marks which silence a second brief, so the order of calls within a test
 * counts.
 */
import { expect, test } from 'vitest';
import { enabledProject } from '../project/testing/enabled-project.ts';
import { createReadMap } from '../reads/agent-read-map.ts';
import { briefFacts, callersWord, noteHeldBrief, withAreaBrief, wordParams } from './area-brief.ts';

const UNREAD = ['REASON-G10-AREA-BRIEF-UNREAD'];
const TREE = {
  'src/near.ts': 'export {};\n',
  'src/far.ts': 'export {};\n',
  'src/user.ts': "import './near.ts';\n",
  'main.ts': "import './src/far.ts';\n",
};

test.each([
  ['src/near.ts', false, 'NOT_APPLICABLE'],
  ['src/.env', false, 'UNREAD'],
  ['src/.env', true, 'SERVED'],
  ['src/.env', undefined, 'NOT_APPLICABLE'],
])('a change of %s, brief served: %s: %s', (name, areaBriefServed, areaBriefState) => {
  // `src/near.ts` is imported by `src/user.ts` and still owes nothing, since `briefFacts` leaves
  // callers out. `src/.env` owes a brief because it is guarded.
  const { at } = enabledProject(TREE);
  expect(briefFacts(areaBriefServed, at(name), null)).toEqual({ areaBriefState });
});

// The one caller of `near.ts` is already read, and `user.ts` has none. Only `far.ts` gets a word,
// and giving it sets the mark that empties the second round.
test('the answer to a change names once who uses the file, unless the turn has read them all', () => {
  const { at } = enabledProject(TREE);
  const map = createReadMap();
  const words = () => ['src/near.ts', 'src/far.ts', 'src/user.ts'].map((name) => callersWord(map, at(name)));
  map.noteRead(at('src/user.ts'));
  expect(words()).toEqual(['', 'This file is used by `main.ts`.', '']);
  expect(words()).toEqual(['', '', '']);
});

test('the word of a held change is the brief, and the area then counts as served', () => {
  const { root, at } = enabledProject(TREE);
  const exclusions = [
    { name: '*.lock', real: null },
    { name: '.', real: root },
    { name: 'src/x/y', real: at('src/x/y') },
    { name: 'src2', real: at('src2') },
  ];
  // `main.ts` lies outside `src`, so its owner `app` stays out. `src2` only shares the prefix, and
  // is dropped from the limits.
  const plan = {
    entries: [
      { target: at('src/near.ts'), owner: 'core', related: ['main.ts'] },
      { target: at('main.ts'), owner: 'app', related: [] },
    ],
    exclusions,
  };
  expect(wordParams(at('src/far.ts'), plan, 'EDIT', UNREAD)).toEqual({
    areaPath: '`src`',
    areaOwners: ['core'],
    areaNeighbors: ['main.ts'],
    areaCallers: ['main.ts'],
    areaLimits: ['*.lock', '.', 'src/x/y'],
    areaGuarded: 'none',
  });
  expect(wordParams(at('src/far.ts'), plan, 'EDIT', ['REASON-OTHER'])).toEqual({});
  expect(wordParams(null, plan, 'EDIT', UNREAD).areaPath).toBe('not established');
  // The mark is set on the folder, so the sibling `near.ts` counts as served too.
  const map = createReadMap();
  noteHeldBrief(map, at('src/far.ts'), UNREAD);
  expect(map.readStateOf(at('src/near.ts')).areaBriefServed).toBe(true);
});

test('a successful read brings the brief once, and again after a compaction', () => {
  const path = enabledProject(TREE).at('src/far.ts');
  const map = createReadMap();
  // A failed read returns before the mark is set, so the next good read still brings the brief.
  // With a null plan, the caller `main.ts` alone makes it worth telling.
  const read = (ok = true) =>
    withAreaBrief('read_file', JSON.stringify({ path }), { ok, text: 'text' }, map, () => null).text;
  const briefed = expect.stringMatching(/^text\n\n.*`src`.*`main.ts`/);
  expect([read(false), read(), read()]).toEqual(['text', briefed, 'text']);
  map.forget();
  expect(read()).toEqual(briefed);
});
