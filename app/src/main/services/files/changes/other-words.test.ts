/*
 * Compares the lines of a text before and after a change, and expects the words that have changed
 * beside what was probably ordered. One replacement that is the same all over the text yields
 * nothing, and neither do lines that are new or gone.
 */
import { expect, test } from 'vitest';
import { otherWords } from './other-words.ts';

const LETTER =
  'Рынок, место 112\nЖдём оплату до 12 апреля.\nСумма\t312,50\nС уважением, Ада Чен и Ада Ли из бюро\nПоследний день: 12 апреля';

// "12" stands in 112 and 312,50, too, so replacing it everywhere changes three different things.
// The day does so twice, hence its "(2)". With a space on both sides only the day is found, and
// nothing is told.
test.each<[string, string, string[]]>([
  [
    'a day, and each figure that looks like it',
    LETTER.replaceAll('12', '15'),
    ['112 → 115', '12 апреля → 15 апреля (2)', '312,50 → 315,50'],
  ],
  ['only the day', LETTER.replaceAll(' 12 ', ' 15 '), []],
  ['one name all over it', LETTER.replaceAll('Ада', 'Ева'), []],
  [
    'a line written anew, one more and one less',
    LETTER.replace(/Ждём.*\n/, 'Спасибо!\n').replace(/\n.*$/, ''),
    [],
  ],
])('of a letter with %s it is told which words are others', (_, now, others) => {
  expect(otherWords(LETTER.split('\n'), now.split('\n'))).toEqual(others);
  // So the paragraphs of a page stand apart.
  const [page, newPage] = [LETTER, now].map((text) => text.replaceAll('\n', '\n\n').split('\n'));
  // The empty lines between the paragraphs must not alter the result.
  expect(otherWords(page ?? [], newPage ?? [])).toEqual(others);
});

test('words that went along with an ordered change are told, as where they stood in a link, and none that were taken out alone', () => {
  const line = 'Come at 12. Tell Charmaine by 1 February how many you are.';
  // The name and its date go together with 12 → 11, so they are told on the old side of that
  // change.
  expect(otherWords([line], ['Come at 11. Tell  how many you are.'])).toEqual([
    '12 Charmaine by 1 February → 11',
  ]);
  expect(otherWords([line], [line.replace(' by 1 February', '')])).toEqual([]);
});

test('an agent that ticks the items of a list has changed nothing else', () => {
  const plan = ['# Plan', '- [ ] The harbour in 1884', '- [ ] The library', '- [x] The school'];
  const ticked = plan.map((line) => line.replace('[ ]', '[x]'));
  expect([otherWords(plan, ticked), otherWords(ticked, plan)]).toEqual([[], []]);
});
