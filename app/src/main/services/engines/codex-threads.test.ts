/*
 * Runs the account, rules and context-window modules against real files in a temporary Codex home.
 * The modules read their records once and then answer from memory, so a test calls restart to load
 * them afresh and see what really reached the disk. put and stored go around the modules, straight
 * to the JSON files.
 */
import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { codexHomeDir } from './engine-homes.ts';

let home: string;
const put = (name: string, value: unknown) => writeFileSync(join(home, name), JSON.stringify(value));
const stored = (name: string) => JSON.parse(readFileSync(join(home, name), 'utf8'));

/** The modules as after a restart. */
async function restart() {
  // Without the reset the imports would give the same instances again, with their maps still
  // filled.
  vi.resetModules();
  const [accts, rules, config] = await Promise.all([
    import('./codex-thread-accts.ts'),
    import('./codex-thread-rules.ts'),
    import('./codex-thread-config.ts'),
  ]);
  return { accts, rules, config };
}

beforeEach(() => {
  vi.stubEnv('VARNOLT_USER_DATA', tempFolder());
  // Asked only after the variable is set, so that home lies in this test's own folder.
  home = codexHomeDir();
  mkdirSync(home);
});
afterEach(() => {
  rmSync(join(home, '..'), { recursive: true });
  vi.unstubAllEnvs();
});

test('a thread belongs to the account that began it, for good and across restarts', async () => {
  let { accts } = await restart();
  expect(accts.currentAccountFp()).toBe('');
  // JSON drops the undefined, so reading account_id throws and is caught; the other three fail the
  // check for a filled string.
  for (const tokens of [undefined, {}, { account_id: '' }, { account_id: 7 }]) {
    put('auth.json', { tokens });
    expect(accts.currentAccountFp()).toBe('');
  }
  put('auth.json', { tokens: { account_id: 'me' } });
  const me = accts.currentAccountFp();
  expect(me).toMatch(/^[0-9a-f]{16}$/);
  accts.recordThreadAcct('t1', me);
  accts.recordThreadAcct('t1', 'other');
  accts.recordThreadAcct('t2', '');
  ({ accts } = await restart());
  // t2 came with an empty account and was not recorded, so it has no owner. An empty thread id is
  // not looked up at all and gives null.
  expect(['t1', 't2', ''].map(accts.threadOwnerAcct)).toEqual([me, '', null]);
});

test('windows hand in owners for the current account only', async () => {
  const { accts } = await restart();
  const pair = (threadId: unknown, acct = 'me') => ({ threadId, acct });
  accts.recordThreadAcct('known', 'other');
  const pairs = [
    pair('new'),
    pair('known'),
    pair('x', 'other'),
    pair('a/b'),
    pair('a'.repeat(65)),
    pair(7),
    null,
  ];
  // Only new counts: known has an owner, x names another account, the next three ids are refused,
  // and null is read as a pair without fields.
  expect(accts.migrateThreadAccts(pairs, 'me')).toEqual({ ok: true, count: 1 });
  expect(stored('.thread-accts.json')).toEqual({ known: 'other', new: 'me' });
  expect(accts.migrateThreadAccts(pairs, '')).toEqual({ ok: false, count: 0 });
  expect(accts.migrateThreadAccts(Array(5001).fill(pair('y')), 'me')).toEqual({ ok: false, count: 0 });
  // 5000 pairs are still accepted. The first one sets the owner of y, so the repeats are skipped
  // and the count stays 1.
  expect(accts.migrateThreadAccts(Array(5000).fill(pair('y')), 'me')).toEqual({ ok: true, count: 1 });
});

test('an owner that did not reach the disk is written once it can be', async () => {
  const { accts } = await restart();
  const { writeWaiting } = await import('../files/index.ts');
  rmSync(home, { recursive: true });
  // The write fails without the folder, but the owner stays in memory: hence a count of 1 with ok
  // false.
  expect(accts.migrateThreadAccts([{ threadId: 't', acct: 'me' }], 'me')).toEqual({ ok: false, count: 1 });
  mkdirSync(home);
  // The unwritten owner already stands, so this call changes nothing and the waiting write stores
  // me.
  accts.recordThreadAcct('t', 'other');
  writeWaiting();
  expect(stored('.thread-accts.json')).toEqual({ t: 'me' });
});

test('a thread gets the rules once, and again when they changed or were lost', async () => {
  let { rules } = await restart();
  rules.started('t', 'A');
  expect(rules.forTurn('t', 'A')).toBe('');
  // start and last are both A here, so a compaction takes nothing away.
  rules.compacted('t');
  expect(rules.forTurn('t', 'A')).toBe('');
  expect([rules.forTurn('t', 'B'), rules.forTurn('t', 'B')]).toEqual(['B', '']);
  // B came as the text of a turn. last falls back to A, the version in the developer instructions,
  // so B is due again.
  rules.compacted('t');
  expect(rules.forTurn('t', 'B')).toBe('B');
  rules.undelivered('t');
  expect(rules.forTurn('t', 'B')).toBe('B');
  expect([rules.forTurn('branch', 'B'), rules.forTurn('branch', 'B')]).toEqual(['B', '']);
  ({ rules } = await restart());
  expect([rules.forTurn('t', 'B'), rules.forTurn('branch', 'B')]).toEqual(['', '']);
});

test('of 501 threads the one that came first is forgotten, and a broken record is set aside', async () => {
  const names = Array.from({ length: 501 }, (_, index) => `t${index}`);
  const records = names.slice(0, 500).map((name) => [name, { start: '', last: '' }]);
  put('.thread-rules.json', Object.fromEntries(records));
  let { rules } = await restart();
  // Setting a key that exists keeps its place in the map: t0 stays the oldest although it was just
  // used, and t500 as number 501 pushes it out.
  rules.forTurn('t0', 'A');
  rules.forTurn('t500', 'A');
  expect(Object.keys(stored('.thread-rules.json'))).toEqual(names.slice(1));
  writeFileSync(join(home, '.thread-rules.json'), '{"t1":');
  ({ rules } = await restart());
  // The record of t500 went with the broken file, so the rules are sent once more.
  expect(rules.forTurn('t500', 'A')).toBe('A');
  const aside = readdirSync(home).find((name) => name.startsWith('.thread-rules.json.unreadable')) ?? '';
  expect(readFileSync(join(home, aside), 'utf8')).toBe('{"t1":');
});

const MODEL = 'gpt-6.2-sol';
const catalogue = (row: object) => put('models_cache.json', { models: [{ slug: MODEL, ...row }] });

test('the window of a model is the measured one, else the smaller of the lists, else the proven one', async () => {
  let { config } = await restart();
  // A model outside the shipped list gets no model_context_window, and its compaction limit is
  // half of 272,000.
  expect(config.codexThreadConfig('unknown')).toEqual({
    model_auto_compact_token_limit: 136_000,
    model_auto_compact_token_limit_scope: 'total',
    tool_output_token_limit: 10_000,
    tools: { update_plan: { enabled: true } },
    features: expect.objectContaining({ view_image: false }),
  });
  expect(config.codexThreadConfig(MODEL)).toMatchObject({ model_context_window: 272_000 });
  // Without a catalogue the listed window is capped at 272,000, of which 95 percent are usable.
  expect(config.codexContextWindow(MODEL)).toBe(258_400);

  catalogue({ max_context_window: 0, context_window: 200_001, effective_context_window_percent: 90 });
  // The 0 gives way to context_window: 200,001 * 90 / 100 = 180,000.9, rounded down.
  expect(config.codexContextWindow(MODEL)).toBe(180_000);
  for (const tokens of [1.5, '9', 0, -1, Number.POSITIVE_INFINITY])
    config.noteCodexContextWindow(tokens, MODEL);
  expect(config.codexContextWindow(MODEL)).toBe(180_000);
  config.noteCodexContextWindow(190_000, MODEL);
  // Without a model the key is the empty text, so this value doesn't touch the one for MODEL.
  config.noteCodexContextWindow(100_000);
  ({ config } = await restart());
  expect([MODEL, ''].map(config.codexContextWindow)).toEqual([190_000, 100_000]);
  expect(config.codexAutoCompactTokenLimit(MODEL)).toBe(95_000);

  // Another listed window ends the measurement, and a larger one raises nothing.
  catalogue({ max_context_window: 5_000_000, effective_context_window_percent: 100 });
  // The key now holds 872,000 and 100 instead of 200,001 and 90, so the measured 190,000 is no
  // longer found. The catalogue's 5,000,000 loses to the smaller listed window.
  expect(config.codexContextWindow(MODEL)).toBe(872_000);
  catalogue({ max_context_window: 100_000, effective_context_window_percent: 101 });
  // A percentage above 100 discards the whole row, so the result is the same as without a
  // catalogue.
  expect(config.codexContextWindow(MODEL)).toBe(258_400);
});

test('the oldest form of the observed windows is read, and a broken value dropped', async () => {
  put('observed-context-window.json', { window: 111_000 });
  let { config } = await restart();
  expect(config.codexContextWindow('')).toBe(111_000);
  put('observed-context-window.json', { byModel: { a: '5', b: 1.5, c: 50_000 } });
  ({ config } = await restart());
  // a and b are dropped while loading and fall back to the window for unknown models; c keeps its
  // own.
  expect(['a', 'b', 'c'].map(config.codexContextWindow)).toEqual([272_000, 272_000, 50_000]);
});
