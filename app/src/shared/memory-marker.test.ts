/*
 * Checks both ways of treating markers: cut out of a finished answer with their words kept, or
 * hidden at the end of one that is still growing. Input that isn't a string counts as empty, and
 * text without a complete marker comes back from the parser exactly as it was.
 */
import { expect, test } from 'vitest';
import { parseMarkers, stripTrailingMemoryMarker } from './memory-marker.ts';

test.each([
  ['as it is  \n\n\n\n⟦x⟧ ', 'as it is  \n\n\n\n⟦x⟧ ', [], []],
  ['Done.  \n\n\n⟦ПАМЯТЬ: likes tea⟧', 'Done.', ['likes tea'], []],
  ['one ⟦ЗАБЫТЬ:\n tea ⟧ two', 'one two', [], ['tea']],
  ['⟦ПАМЯТЬ: a⟧\n⟦ЗАБЫТЬ: b⟧\n⟦ПАМЯТЬ: c⟧', '', ['a', 'c'], ['b']],
  ['⟦ПАМЯТЬ: a\nb⟧', '⟦ПАМЯТЬ: a\nb⟧', [], []],
  ['⟦ПАМЯТЬ: open\n⟦ПАМЯТЬ: a⟧', 'ПАМЯТЬ: open', ['a'], []],
  ['⟦ПАМЯТЬ:⟧ x', '⟦ПАМЯТЬ:⟧ x', [], []],
  ['⟦ПАМЯТЬ:  ⟧x', 'x', [''], []],
  ['⟦ПАМЯТЬ: a ⟦ЗАБЫТЬ: b⟧ c⟧', 'c', ['a ⟦ЗАБЫТЬ: b'], []],
  ['⟦память: a⟧', '⟦память: a⟧', [], []],
  [42, '', [], []],
])('%j', (raw, clean, facts, forgets) => expect(parseMarkers(raw)).toEqual({ clean, facts, forgets }));

test.each(['⟦ПАМЯТЬ:a', '⟦ПАМЯТЬ: ', '⟦ПАМЯТЬ:a⟧', ' '])(
  'a megabyte of %j is looked through once',
  (piece) => {
    // The line `x` stops an unfinished marker at the end of the repeated text: its words would
    // otherwise begin at the last marker and swallow its opening.
    const text = `${piece.repeat(1_000_000 / piece.length)}\nx\n⟦ПАМЯТЬ: a⟧`;
    expect(parseMarkers(text).facts.at(-1)).toBe('a');
  },
);

test.each([
  ['text\n\n⟦ПАМ', 'text'],
  ['text ⟦ЗАБЫТЬ: a⟧', 'text '],
  ['text ⟦ПАМЯТЬ: a\nb', 'text '],
  ['a ⟦ЗАБЫТЬ: a⟧ b⟦', 'a ⟦ЗАБЫТЬ: a⟧ b'],
  ['a ⟦ЗАБЫТЬ: a⟧ b', 'a ⟦ЗАБЫТЬ: a⟧ b'],
  ['text ⟦х', 'text ⟦х'],
  ['text ⟦ПАМю', 'text ⟦ПАМю'],
  ['text ⟦ПАМЯТЬ likes tea⟧', 'text '],
  [undefined, ''],
])('while %j grows, %j is shown', (raw, shown) => expect(stripTrailingMemoryMarker(raw)).toBe(shown));
