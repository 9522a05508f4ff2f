/*
 * Runs `fetchCodexRateLimits` against a scripted server, first for the shapes of answer it can
 * read, then for the failures that must end in null and not in an exception.
 */
import { expect, test } from 'vitest';
import { scriptedServer } from '../testing/codex-server-fixture.ts';
import { fetchCodexRateLimits } from './codex-limits.ts';

/**
 * 10,080 minutes are seven days.
 */
const week = { usedPercent: 34, windowDurationMins: 10_080, resetsAt: 1_800_000_000 };
const codex = { primary: week, secondary: null, planType: 'plus' };

// In the third row there are groups but none named codex: the groups are still passed on, with
// null for the main limits.
test.each([
  [
    { rateLimitsByLimitId: { codex, other: {} }, rateLimits: {} },
    { ...codex, rateLimitsByLimitId: { codex, other: {} } },
  ],
  [{ rateLimits: codex }, { ...codex, rateLimitsByLimitId: null }],
  [
    { rateLimitsByLimitId: { other: codex } },
    { primary: null, secondary: null, planType: null, rateLimitsByLimitId: { other: codex } },
  ],
  [{}, null],
])('limits are read from %j', async (result, limits) => {
  const server = scriptedServer({ 'account/rateLimits/read': () => ({ result }) });
  expect(await fetchCodexRateLimits(server.launch)).toEqual(limits);
});

test('no limits from a server that refuses, dies or is not there', async () => {
  const refusing = scriptedServer({ 'account/rateLimits/read': () => ({ error: { message: 'log in' } }) });
  expect(await fetchCodexRateLimits(refusing.launch)).toBeNull();
  const dying = scriptedServer({ initialize: () => undefined });
  // Not awaited yet: the server has to die while `initialize` is still unanswered.
  const asked = fetchCodexRateLimits(dying.launch);
  dying.die();
  expect(await asked).toBeNull();
  const missing = () => {
    throw new Error('not installed');
  };
  expect(await fetchCodexRateLimits(missing)).toBeNull();
});
