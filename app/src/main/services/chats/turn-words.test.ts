/*
 * Checks how `workOfWords` cuts a turn's words at the places of messages and steps, and which
 * pieces stay in sight. The places are character offsets into one message of the turn, so they
 * have to fit the sample texts exactly. What follows the last cut is not among the items; `from`
 * tells where it begins.
 */
import { expect, test } from 'vitest';
import { workOfWords } from './turn-words.ts';

/**
 * `l: 1` marks a note that stays in sight; a plain note lacks it.
 */
const note = (text: string) => ({ k: 'note', text });
const cut = (text: string) => ({ ...note(text), l: 1 });
const user = (qid: string) => ({ k: 'user', text: '', qid });
const at = (qid: string, part: number, place: number) => ({ qid, part, at: place });

// In "One. Two.", 9 characters long, place 4 falls after "One.". The second message there adds no
// empty note. Place 99 is clamped to 9, and a place in a part that no longer exists moves to the
// end as well.
test.each([
  ['an answer alone', [], [], undefined],
  [
    'two messages at one place',
    [],
    [at('q2', 0, 4), at('q3', 0, 4)],
    [[cut('One.'), user('q2'), user('q3')], 4],
  ],
  [
    'one in an earlier message',
    ['I look.'],
    [at('q2', 0, 2)],
    [[cut('I'), user('q2'), note('look.')], undefined],
  ],
  ['one in words that were taken back since', [], [at('q2', 0, 99)], [[cut('One. Two.'), user('q2')], 9]],
  ['one in a message that was taken back', [], [at('q2', 1, 3)], [[cut('One. Two.'), user('q2')], 9]],
])('the feed of a turn as its words tell it: %s', (_name, earlier, joined, expected) => {
  const work = workOfWords('One. Two.', { earlier, joined });
  expect(work && [work.items, work.from]).toEqual(expected);
});

test('after a crash the steps and what the person answered stand between the words, and a table stays in sight', () => {
  const table = '| a |\n|---|';
  const steps = [
    { text: 'Reads a.csv', part: 0, at: 7 },
    { text: 'By weight, please', part: 0, at: 7 + table.length, answer: 'words' as const },
    { text: '→ Rising', part: 0, at: 7 + table.length, answer: 'choice' as const },
    { text: 'Edits b.csv', part: 0, at: 7 + table.length, st: 'a' as const },
  ];
  const joined = [at('q2', 0, 3)];
  expect(workOfWords(`I look.${table}Done`, { earlier: [], joined, steps })).toEqual({
    items: [
      cut('I l'),
      user('q2'),
      note('ook.'),
      { k: 'step', text: 'Reads a.csv' },
      cut(table),
      { k: 'note', text: 'By weight, please', l: 1, p: 1 },
      { k: 'note', text: '→ Rising' },
      { k: 'step', text: 'Edits b.csv', st: 'a' },
    ],
    from: 7 + table.length,
  });
});

test('after a crash a finished answer stays in sight, also when the agent worked before it and went on after it', () => {
  // "The list is cleaned." ends at 20, where `given` marks it without adding an item. The last
  // step stands at 31, the end of the text, so the words before it are kept in sight too.
  const steps = [
    { text: 'Runs clean.py', part: 0, at: 0 },
    { text: '', part: 0, at: 20, answer: 'given' as const },
    { text: 'Reads costs.txt', part: 0, at: 31 },
  ];
  const text = 'The list is cleaned.I look now.';
  expect(workOfWords(text, { earlier: [], joined: [at('q2', 0, 0)], steps })?.items).toEqual([
    user('q2'),
    { k: 'step', text: 'Runs clean.py' },
    cut('The list is cleaned.'),
    cut('I look now.'),
    { k: 'step', text: 'Reads costs.txt' },
  ]);
});

test('after a crash a joined message stands below the step that was taken before it', () => {
  const steps = [
    { text: 'Reads a.csv', part: 0, at: 7 },
    { text: 'Reads b.csv', part: 0, at: 7 },
  ];
  // All three share place 7, so the count of steps decides: a message after 1 step sorts between
  // the first, at 0.5, and the second, at 1.5.
  const joined = [{ ...at('q2', 0, 7), steps: 1 }];
  expect(workOfWords('I look.', { earlier: [], joined, steps })?.items).toEqual([
    cut('I look.'),
    { k: 'step', text: 'Reads a.csv' },
    user('q2'),
    { k: 'step', text: 'Reads b.csv' },
  ]);
});

test('where a step was the end of a turn, the last words before it stay in sight', () => {
  // Place 14 is the end of "Now the tests.", so no words follow the step. Only the last note is
  // raised then; "Yes." stays plain.
  const steps = [{ text: 'Runs the tests', part: 1, at: 14, st: 'a' as const }];
  expect(
    workOfWords('Now the tests.', { earlier: ['Yes.'], joined: [at('q2', 0, 0)], steps })?.items,
  ).toEqual([
    user('q2'),
    note('Yes.'),
    cut('Now the tests.'),
    { k: 'step', text: 'Runs the tests', st: 'a' },
  ]);
});

test('what answers a joined message stays in sight when the agent goes on; later remarks do not', () => {
  const earlier = ['I look.', 'Yes, by PORT.', 'Now the tests.'];
  const joined = [at('q2', 0, 7)];
  // Place 13 is the end of "Yes, by PORT.", the second message. The third has no mark, and "Done."
  // follows it, so it stays a plain note.
  const steps = [{ text: '', part: 1, at: 13, answer: 'given' as const }];
  expect(workOfWords('Done.', { earlier, joined, steps })?.items).toEqual([
    cut('I look.'),
    user('q2'),
    cut('Yes, by PORT.'),
    note('Now the tests.'),
  ]);
});
