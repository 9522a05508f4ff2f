/*
 * Checks the figures read from usage reports: how full the context is, how large its window is and
 * what a turn cost. The window of a model is remembered between calls, so the order of the steps
 * in that test counts.
 */
import { expect, test } from 'vitest';
import {
  claudeAutoCompactWindow,
  claudeCtxTokens,
  claudeCtxWindow,
  extractUsage,
  spentWith,
} from './claude-usage-ctx.ts';

test('the fill counts the input with both caches, never the output or a broken figure', () => {
  const usage = {
    input_tokens: 5,
    cache_creation_input_tokens: 100,
    cache_read_input_tokens: 20_000,
    output_tokens: 900,
  };
  expect(claudeCtxTokens(usage)).toBe(20_105);
  // A negative or fractional count is taken as zero, not added or rounded.
  expect(claudeCtxTokens({ input_tokens: -1, cache_read_input_tokens: 1.5 })).toBe(0);
});

test('the window comes from the row of the last model, and is learned', () => {
  const modelUsage = { 'claude-x-20250101': { contextWindow: 1_000_000 }, other: { contextWindow: 5 } };
  // Asked without a model, no row is chosen. The next line must come before extractUsage, which
  // learns the window and changes the answer from 133,000 to 533,000.
  expect(claudeCtxWindow(modelUsage)).toBe(0);
  expect(claudeAutoCompactWindow('claude-x')).toBe(133_000);
  // The name claude-x finds its row although the key carries a date at the end.
  const usage = extractUsage({ modelUsage, total_cost_usd: 0.5 }, undefined, 'claude-x');
  expect(usage).toMatchObject({
    window: 1_000_000,
    model: 'claude-x',
    estimate: true,
    cost: 0.5,
    inputTokens: 0,
  });
  expect(claudeAutoCompactWindow('claude-x')).toBe(533_000);
});

test('a turn costs what its own answers cost, not what its session did before', () => {
  const answer = (costUSD: number) => ({
    total_cost_usd: 9,
    usage: { input_tokens: 5 },
    model_usage_since_last_result: { big: { costUSD }, small: { costUSD: 0.25 } },
  });
  // The inner answer costs 0.5 + 0.25 and the outer 1 + 0.25, together 2. The session total of 9
  // is ignored, and the input adds up to 5 + 5.
  expect(spentWith(answer(1), spentWith(answer(0.5)))).toMatchObject({ cost: 2, inputTokens: 10 });
});
