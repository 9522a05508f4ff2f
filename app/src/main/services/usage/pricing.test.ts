/*
 * Checks what usage records cost against the real price table, so a changed price there can fail
 * these tests. Counts of a million make a cost equal to the sum of the rates per million tokens.
 */
import { expect, test } from 'vitest';
import { costOf, isPeakUtc, longFromOf, PRICING } from './pricing.ts';

const MONDAY = '2026-12-21';
const M = 1_000_000;
const flash = { engine: 'deepseek', model: 'deepseek-flash', input: M, output: M, cacheRead: M };
const grok = { engine: 'grok', model: 'grok-4.3' };

test('peak hours are those of working days; a moment that cannot be read is priced high', () => {
  // A date without a time is read as UTC, so each step of 3,600,000 ms is one UTC hour of that
  // Monday.
  const peak = Array.from({ length: 24 }, (_, hour) => hour).filter((hour) =>
    isPeakUtc(Date.parse(MONDAY) + hour * 3_600_000),
  );
  expect(peak).toEqual([1, 2, 3, 6, 7, 8, 9]);
  // Saturday and Sunday at hours that would be peak on a working day.
  expect(['2026-12-26T02:00Z', '2026-12-27T07:00Z', 'soon'].map(isPeakUtc)).toEqual([false, false, true]);
  // The last second of hour 3 is still peak and costs double: 2 × 0.753 = 1.506.
  expect([costOf(flash, `${MONDAY}T03:59:59Z`), costOf(flash, `${MONDAY}T04:00:00Z`)]).toEqual([
    1.506, 0.753,
  ]);
});

// The threshold counts cached tokens too: 100,000 + 100,000 reaches 200,000, and the whole request
// takes the long rates. For summed rounds only the long part does: 600,000 at 1.25 and 400,000 at
// 2.50 give 0.75 + 1.
test.each([
  ['a prompt one token short of the long tier', { ...grok, input: 199_999 }, 0.199999 * 1.25],
  [
    'one at the threshold, its cached part included',
    { ...grok, input: 100_000, cacheRead: 100_000 },
    0.25 + 0.04,
  ],
  ['rounds of which some were long', { ...grok, input: M, long: { input: 400_000 } }, 0.75 + 1],
  ['a long part larger than the whole', { ...grok, input: 1, long: { input: M } }, 2.5],
  [
    "Claude's sum of many short requests",
    { engine: 'claude', model: 'claude-sonnet-4-5', input: M, cacheCreation: M },
    6.75,
  ],
  ['searches', { engine: 'perplexity', model: 'sonar', searches: 2 }, 0.024],
  ['pictures', { engine: 'fal', type: 'image', mediaUnits: 2 }, 0.1],
  ['music', { engine: 'elevenlabs', type: 'audio', unit: 'sec', mediaUnits: 30 }, 0.6],
  ['speech', { engine: 'elevenlabs', type: 'audio', mediaUnits: 500 }, 0.15],
  ['GPT on the subscription', { engine: 'gpt', model: 'gpt-6.2-sol', input: M }, 0],
])('the cost of %s', (_, record, usd) => {
  expect(costOf(record)).toBeCloseTo(usd, 10);
});

test('only media engines have a default row; a threshold is found by the model alone', () => {
  expect(Object.keys(PRICING).filter((key) => key.endsWith('/*'))).toEqual(['elevenlabs/*', 'fal/*']);
  // An empty model matches no key, for none ends in a bare slash.
  expect(['gpt-6-luna', 'sonar', ''].map(longFromOf)).toEqual([272_000, 0, 0]);
});
