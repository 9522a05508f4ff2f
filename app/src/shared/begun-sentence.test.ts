/*
 * Gives `begunSentence` texts broken off at different points and compares the tail it counts with
 * the part still being written, across plain sentences, lists, code fences, quotations and tables.
 */
import { expect, test } from 'vitest';
import { begunSentence } from './begun-sentence.ts';

// The 800 signs of `endless ` pass the limit of 400 without an end, so nothing is held back.
test.each([
  ['', ''],
  ['The bus leaves at 9:40 fr', 'The bus leaves at 9:40 fr'],
  ['Take the fifth. From there, wal', 'From there, wal'],
  ['«Take the fifth!» She wai', 'She wai'],
  ['Take the fifth.', ''],
  ['To pack:\n1. Boots\n2. A warm c', '2. A warm c'],
  ['Գնանք հինգերորդով։ Այնտեղ', 'Այնտեղ'],
  ['endless '.repeat(100), ''],
  ['Run this:\n```sh\nnpm test\n\nnpm ru', '```sh\nnpm test\n\nnpm ru'],
  ['Run this:\n```sh\nnpm test\n```', ''],
  ['Run this:\n```sh\nnpm test\n```\nThen wai', 'Then wai'],
  ['Run ```npm test```. Write `````:\n````md\n```js\nx\n````\nThen wai', 'Then wai'],
  ['It says:\n\n> ```sh\n> npm test\n> npm ru', '> ```sh\n> npm test\n> npm ru'],
  ['The buses:\n\n| No. | From |\n|---|---|\n| 5 | Ope', '| No. | From |\n|---|---|\n| 5 | Ope'],
  ['The buses:\n\n| No. |\n|---|\n| 5 |\n', '| No. |\n|---|\n| 5 |\n'],
  ['| No. |\n|---|\n| 5 |\n\nTake the fifth.', ''],
])('of %j the last sentence is still being written: %j', (text, begun) => {
  // The count is taken from the length because `slice(-0)` would return the whole text.
  expect(text.slice(text.length - begunSentence(text))).toBe(begun);
});
