import { expect, test } from 'vitest';
import { toldOnce } from './told-once.ts';

test('a pasted table reaches the agent once more by its ends, and a page of wishes once and whole', () => {
  const table = `Save these:\n${'2026-01-01\t12.5\n'.repeat(2000)}`;
  const wishes = 'The header is to be green. '.repeat(200);
  const sources = [{ text: table }, { text: wishes }];
  const told = JSON.stringify(
    toldOnce({ source: sources[1], task: { sources, plan: { objective: table } } }),
  );
  expect(told.split(wishes)).toHaveLength(2);
  expect(told).toMatch(/characters left out/);
  expect(told.length).toBeLessThan(wishes.length + 6_000);
});
