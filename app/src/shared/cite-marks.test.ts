/*
 * Checks that stripCiteMarkers removes closed, cut-off and stray marks while spacing and line
 * breaks stay right.
 */
import { expect, test } from 'vitest';
import { stripCiteMarkers } from './cite-marks.ts';

const mark = (inner = 'cite\uE202turn0search1') => `\uE200${inner}\uE201`;

// Service words go only when whole and right behind a sign: "cited" and "turn2view0abc" run on
// into letters, so they lose just the sign.
test.each([
  [`one ${mark()} two`, 'one two'],
  [`one${mark()}${mark()} two`, 'one two'],
  [`${mark()} two\n${mark()}three ${mark()}\nfour`, 'two\nthree\nfour'],
  [`over ${mark('cite\nturn0view2')}lines`, 'over lines'],
  ['cut \uE200cite\uE202turn0search1', 'cut'],
  ['cut \uE202turn3view2 cite, then', 'cut , then'],
  ['was \uE202cited and \uE202turn2view0abc', 'was cited and turn2view0abc'],
  ['lost \uE201signs\uE200', 'lost signs'],
])('%j becomes %j', (raw, clean) => expect(stripCiteMarkers(raw)).toBe(clean));

test('no text stays no text, a number becomes text', () => {
  // Null and undefined return before the String() conversion, which would make them words.
  expect([stripCiteMarkers(null), stripCiteMarkers(undefined), stripCiteMarkers(7)]).toEqual([
    null,
    undefined,
    '7',
  ]);
});
