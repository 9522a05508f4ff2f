/*
 * Runs pairs of old and new text through `editInWords` and compares the whole answer, so a changed
 * cut, ellipsis or choice of line fails a row.
 */
import { expect, test } from 'vitest';
import { editInWords } from './edit-in-words.ts';

const LONG =
  'The bees fly from March to October, and whoever stands in front of the hive is in their way, which they do not like.';

// In the row "a word in one", `May` is only 3 characters of news, under 20, so the piece starts at
// the word before position 27 - 20 = 7 and gets a leading `…`.
test.each<[string, string, string, string]>([
  [
    'a section of a page',
    '<h2>Price</h2>',
    '<h2>What to pack</h2>\n<p>A jar.</p>\n<h2>Price</h2>',
    'What to pack…',
  ],
  ['a price', '<p>Adults pay 10 €.</p>', '<p>Adults pay 12 €.</p>', 'Adults pay 12 €.'],
  ['the end of a long line', LONG, `${LONG} Bring a cap and long sleeves.`, 'Bring a cap and long sleeves.'],
  [
    'a word in one',
    LONG,
    LONG.replace('October', 'May'),
    '…bees fly from March to May, and whoever stands in front of the hive is…',
  ],
  ['a function', '}\n', '}\n\nexport function two() {\n  return 2;\n}\n', 'export function two() {…'],
  ['a colour', '.note { color: red; }', '.note { color: green; }', '.note { color: green; }'],
  ['a tag', '<p>One</p>', '<p class="note">One</p>', '<p class="note">One</p>'],
])('the person reads %s of an edit', (_name, old, text, words) => {
  expect(editInWords({ path: '/p/a.html', old, text }, false)).toEqual({ words });
});
