// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { undoneWords } from './undone-words.ts';

// Each row gives the old text, the text now and the words told: only removed words count, ticks
// don't, and a 90,000-letter word is cut short.
test.each([
  ['Open on Monday. Bring a cup.', 'Open on Friday. Bring a cup.', 'Monday'],
  ['It slept.', 'It slept well.', ''],
  ['- [x] Milk', '- [ ] Milk', ''],
  [`![](data:image/png;base64,${'A'.repeat(90_000)})`, '', expect.stringMatching(/^data.{60,80}…$/)],
])('of an undone change its first words are told, also of a picture in a text', (was, now, told) => {
  expect(undoneWords('doc', was, now)).toEqual(told);
});
