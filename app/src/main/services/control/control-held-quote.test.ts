/*
 * Pins how `heldQuoteFor` turns byte spans into a readable quote: which text they are measured on,
 * how the phrase is folded and cut, and when the result is null.
 */
import { expect, test } from 'vitest';
import { testRun, traceOf } from '../../../control-core/truthfulness/testing/answers.ts';
import { redactSecrets } from '../../core/safe/index.ts';
import { heldQuoteFor } from './control-held-quote.ts';

const whole = (text: string) => ({ claimSpans: [[0, Buffer.byteLength(text)] as const] });

test('the span is found in the prepared text, behind a masked secret and half a character', () => {
  const opening = `Ключ ghp_${'a1'.repeat(18)} \ud83d. `;
  const start = Buffer.byteLength(redactSecrets(opening));
  // The 16 bytes are the sentence's 15 and its line break, which is trimmed off. The second span
  // only raises `more` to 1.
  const claimSpans = [
    [start, start + 16],
    [0, 1],
  ] as const;
  expect(
    heldQuoteFor(`${opening}The tests pass.\nBye.`, { claimSpans }, traceOf([testRun('FAILED')])),
  ).toEqual({
    quote: 'The tests pass.',
    more: 1,
    deed: 'VERIFY',
    failed: 'TEST',
  });
});

// Length counts UTF-16 units: 101 rockets are 202, the cut at 199 splits the hundredth, and its
// half is dropped.
test.each([
  ['one\n  two\n', 'one two'],
  ['x'.repeat(200), 'x'.repeat(200)],
  ['x'.repeat(201), `${'x'.repeat(199)}…`],
  ['🚀'.repeat(101), `${'🚀'.repeat(99)}…`],
])('a phrase is folded and cut to the measure (%#)', (text, quote) => {
  expect(heldQuoteFor(text, whole(text))).toEqual({ quote, more: 0, deed: null, failed: null });
});

test('without a span that fits there is nothing to name', () => {
  // `  text` has 6 bytes, so a span of 13 runs past its end, and one over the two blanks folds to
  // nothing.
  for (const outcome of [null, { claimSpans: [] }, whole('a longer text'), whole('  ')])
    expect(heldQuoteFor('  text', outcome)).toBeNull();
});
