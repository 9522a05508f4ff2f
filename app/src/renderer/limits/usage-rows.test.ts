// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest';
import type { CodexStreamData } from '../../shared/turn-events.ts';
import type { PendingClaude, UsageMeta } from '../state/turns.ts';
import { buildSendUsageMeta, recordUsage, recordUsageFromPending } from './usage-rows.ts';

/**
 * Rows handed to aiSpendAdd; those for logUsage go to the list below.
 */
let spent: unknown[];
let measured: unknown[];
beforeEach(() => {
  localStorage.clear();
  // The profile stored here comes back in each expected row as specialistsOn and specialistIds.
  localStorage.setItem('profiles:enabled', '["law"]');
  spent = [];
  measured = [];
  Object.assign(window, {
    sundrel: {
      aiSpendAdd: async (row: unknown) => void spent.push(row),
      logUsage: async (row: unknown) => {
        measured.push(row);
        // The call resolves with a failure instead of throwing, which the last test expects to end
        // in a warning.
        return { ok: false, error: 'disk full' };
      },
    },
  });
});

const chat: UsageMeta = { type: 'chat', model: 'm' };
const done = (usage?: object) => ({ id: 't', type: 'done', ...(usage && { usage }) }) as CodexStreamData;

// The last column holds used, output and cacheRead. Cached tokens are taken off the input: 1000
// with 200 cached gives 800, and a bill of 3000 with 1000 cached gives 2000, whatever used says.
// The 50 of Codex stays whole. An empty list means a row without figures, and null means no row.
test.each([
  ['a model by key', { agent: 'deepseek' }, done({ used: 1000, output: 5, cached: 200 }), [800, 5, 200]],
  [
    'several rounds',
    { agent: 'deepseek' },
    done({ used: 9, bill: { input: 3000, output: 70, cached: 1000 } }),
    [2000, 70, 1000],
  ],
  ['Codex', { agent: 'codex', lastUsage: 50 }, done(), [50, null, 0]],
  [
    'Codex with the sum of its turn',
    { agent: 'codex', lastUsage: 50, usageMeta: { ...chat, bill: { input: 90, cached: 40, output: 7 } } },
    done(),
    [50, 7, 40],
  ],
  ['an overflow', { agent: 'codex', lastUsage: 50, ctxOverflow: true, gotAnswer: true }, done(), []],
  ['an answer without figures', { agent: 'gemini', gotAnswer: true }, done(), []],
  ['a failure without an answer', { agent: 'gemini' }, { id: 't', type: 'error', text: '' }, null],
])('the row of %s', (_, turn, event, counts) => {
  recordUsageFromPending({ usageMeta: chat, ...turn } as PendingClaude, event as never);
  const usage = counts?.length ? { used: counts[0], output: counts[1], cacheRead: counts[2] } : {};
  const row = { engine: turn.agent, model: 'm', type: 'chat', route: 'chat', usage };
  expect(spent).toEqual(counts ? [{ ...row, specialistsOn: 1, specialistIds: ['law'] }] : []);
});

test('a turn that another model answered is priced as that model', () => {
  // The model named in the usage wins over the one the turn was sent with.
  const event = { id: 't', type: 'done', usage: { used: 10, model: 'search' } } as const;
  recordUsageFromPending({ agent: 'gpt', usageMeta: chat } as PendingClaude, event);
  expect(spent).toMatchObject([{ model: 'search' }]);
});

test('a paid compaction has a row of its own, sound that never came has none', () => {
  const billing = { id: 't', type: 'billing', usage: { used: 10 } } as const;
  recordUsageFromPending({ agent: 'deepseek', usageMeta: chat } as PendingClaude, billing);
  // This turn ends without usage and without an answer, so it adds no row.
  recordUsageFromPending({ agent: 'fal', usageMeta: { type: 'image' } } as PendingClaude, done() as never);
  expect(spent).toMatchObject([{ route: 'compaction', usage: { used: 10, output: null } }]);
});

// The text is "hello", hence 5 characters. The options name no length, so music counts as 30
// seconds and video as 5.
test.each([
  ['elevenlabs', { music: true }, { type: 'audio', unit: 'sec', units: 30 }],
  ['elevenlabs', {}, { type: 'audio', unit: 'chars', units: 5 }],
  ['fal', { mode: 'video' }, { type: 'video', unit: 'sec', units: 5 }],
  ['fal', {}, { type: 'image', unit: 'pcs', units: 1 }],
  ['grok', {}, { type: 'chat', model: 'chosen' }],
])('%s %j is counted as %j', async (agent, options, meta) => {
  expect(await buildSendUsageMeta(agent, options, 'hello', 'chosen')).toMatchObject(meta);
});

test('only a person who measures has rows written, and a full disk disturbs nothing', async () => {
  // Keeps the console quiet and records the calls for the check below.
  const warning = vi.spyOn(console, 'warn').mockReturnValue();
  const row = { engine: 'gpt', model: '', type: 'chat', route: 'chat' } as const;
  await recordUsage(row);
  localStorage.setItem('usage:measure', '1');
  await recordUsage(row);
  // Both rows reach aiSpendAdd, but only the second, written after usage:measure was set, reaches
  // logUsage; its failure gives the one warning.
  expect([spent.length, measured.length, warning.mock.calls]).toEqual([
    2,
    1,
    [[expect.stringContaining('disk full')]],
  ]);
  warning.mockRestore();
});
