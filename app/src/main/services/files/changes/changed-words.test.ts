/*
 * Pins the order that signedLines gives: a removed row is followed at once by the added row whose
 * first filled cell is the same, and unpaired additions come last.
 */
import { expect, test } from 'vitest';
import { signedLines } from './changed-words.ts';

test('of a table each new row stands below the old one with the same name, and what is only new last', () => {
  const go = ['Dear Ada,', 'School 1\t6\t2.5', 'School 2\t1\t1.7', 'School 3\t1\t1'];
  const come = ['School 2\t1\t8', 'School 1\t6\t9.1', 'Dear Bo,', 'School 4\t2\t3'];
  expect(signedLines(go, come, ['-', '+'])).toEqual([
    ...['-Dear Ada,', '-School 1\t6\t2.5', '+School 1\t6\t9.1', '-School 2\t1\t1.7', '+School 2\t1\t8'],
    ...['-School 3\t1\t1', '+Dear Bo,', '+School 4\t2\t3'],
  ]);
});
