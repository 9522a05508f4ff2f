/*
 * Runs compactions through the engine against a scripted server and checks the answer that the
 * window gets. Each test starts from a thread recorded for the logged-in account, since a thread
 * of another account would be refused. Most go through begun(), which returns once the request has
 * reached the server; the test then plays the server's events by hand and awaits the outcome.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { tempFolder } from '../../../../../test/temp-folder.ts';
import { currentAccountFp, recordThreadAcct } from '../../engines/codex-thread-accts.ts';
import { engineOn, type TestEngine } from '../testing/codex-fixture.ts';
import { type ScriptedServer, scriptedServer, turnFrames } from '../testing/codex-server-fixture.ts';

let data: string;
let engine: TestEngine;
let server: ScriptedServer;
const { begins, ends, completed, notice } = turnFrames('own-thread', 'c1');
const item = { id: 'i', type: 'contextCompaction' };
/**
 * It carries no inputTokens, so it never passes for the server's own recount and counts only after
 * the fact of the compaction.
 */
const size = (totalTokens: number) =>
  notice('thread/tokenUsage/updated', { tokenUsage: { last: { totalTokens }, modelContextWindow: 1_000 } });

beforeEach(() => {
  data = tempFolder();
  vi.stubEnv('VARNOLT_USER_DATA', data);
  mkdirSync(join(data, 'codex-home-codex'));
  const login = { tokens: { account_id: 'person-1' } };
  writeFileSync(join(data, 'codex-home-codex/auth.json'), JSON.stringify(login));
  // The login file has to exist by now: the thread is recorded under the account that it names.
  recordThreadAcct('own-thread', currentAccountFp());
  server = scriptedServer({ 'thread/compact/start': () => ({ result: {} }) });
  engine = engineOn(server.launch);
});
afterEach(() => {
  vi.useRealTimers();
  engine.killAppServer();
  vi.unstubAllEnvs();
});

/** A compaction that the server has begun, with a clock in the test's hand. */
async function begun(priorCtx = 500) {
  const outcome = engine.call('codex:compact', { threadId: 'own-thread', priorCtx, instanceId: 'codex-1' });
  await expect.poll(() => server.asked('thread/compact/start')).toHaveLength(1);
  // Faked only after the poll, which needs real time to pass.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
  // Wrapped in an object, because an async function that returned the bare promise would wait for
  // the compaction to end.
  return { outcome };
}

// The size before is 500 in each case, so 200 proves a smaller thread and 500 proves nothing. A
// turn that ends after the fact settles the wait at once, with no clock to move.
test.each<[string, object[], unknown]>([
  [
    'a smaller size is told',
    [begins(item), ends(item), size(200), completed()],
    { ok: true, ctx: 200, window: 1_000 },
  ],
  [
    'a size that is no smaller is not',
    [begins(item), ends(item), size(500), completed()],
    { ok: true, ctxUnconfirmed: true },
  ],
  [
    'a size from before the fact is not',
    [begins(item), size(200), ends(item), completed()],
    { ok: true, ctxUnconfirmed: true },
  ],
  [
    'the older notice counts too',
    [notice('thread/compacted', {}), size(200), completed()],
    { ok: true, ctx: 200, window: 1_000 },
  ],
  [
    'a turn that fails',
    [begins(item), completed('failed', { message: 'no room' })],
    { ok: false, error: 'Codex: no room' },
  ],
  [
    'a turn that is interrupted',
    [begins(item), completed('interrupted')],
    { ok: false, error: 'Сжатие остановлено' },
  ],
])('%s', async (_name, frames, outcome) => {
  const asked = await begun();
  server.say(...frames);
  expect(await asked.outcome).toEqual(outcome);
  expect(engine.busyInstance('codex-1')).toBe(false);
});

test('the measurement is waited for, but not for ever', async () => {
  await begun();
  server.say(begins(item), ends(item));
  // Each event starts the wait of 1.5 s anew, but no further than 4 s after the fact: at 3 s only
  // 1 s is left, and the next second ends it.
  for (let second = 0; second < 3; second += 1) {
    vi.advanceTimersByTime(1_000);
    server.say(notice('thread/status/changed', {}));
  }
  expect(engine.busyInstance('codex-1')).toBe(true);
  vi.advanceTimersByTime(1_000);
  expect(engine.busyInstance('codex-1')).toBe(false);
});

test('a closed column stops its compaction as soon as that has a name', async () => {
  const { outcome } = await begun();
  engine.stopColumn('codex-1');
  expect(await outcome).toEqual({ ok: false, error: 'Сжатие остановлено' });
  expect(server.asked('turn/interrupt')).toEqual([]);
  // Said twice to show that the mark is used up by the first: one interrupt goes out, not two.
  server.say(begins(item), begins(item));
  expect(server.asked('turn/interrupt')).toMatchObject([
    { params: { threadId: 'own-thread', turnId: 'c1' } },
  ]);
});

test('a column that closes while the server starts interrupts no later turn of its thread', async () => {
  const outcome = engine.call('codex:compact', { threadId: 'own-thread', instanceId: 'codex-1' });
  engine.stopColumn('codex-1');
  expect(await outcome).toMatchObject({ ok: false });
  // Events are played only after the server is up, when the mark for the closed column must
  // already be gone.
  await expect.poll(() => server.asked('initialized')).toHaveLength(1);
  server.say(begins(item));
  expect([server.asked('thread/compact/start'), server.asked('turn/interrupt')]).toEqual([[], []]);
});

test('a server that dies after the fact has compacted the thread', async () => {
  const { outcome } = await begun();
  // The second request is refused while the first waits, and leaves that wait untouched.
  expect(await engine.call('codex:compact', { threadId: 'own-thread' })).toMatchObject({ ok: false });
  server.say(begins(item), ends(item));
  server.die();
  expect(await outcome).toEqual({ ok: true, ctxUnconfirmed: true });
});
