/*
 * Runs the pool of connections against real child processes, and once against a loopback HTTP
 * server. Each test opens its own pool, whose servers get a path in a fresh temporary folder: the
 * length of the file there is read as the number of starts, and a search of the process list for
 * that path tells what still runs. Tests of slow servers put the clock under their control to run
 * out a limit, then return to the real one before they wait for a real start.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { serve } from '../../../../test/loopback-service.ts';
import { processesWith } from '../../../../test/processes.ts';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { t } from '../../core/i18n.ts';
import { createMcpPool } from './mcp-pool.ts';
import { MOODY_SERVER } from './testing/servers.ts';

const NEVER = new AbortController().signal;
/**
 * Longer than a real start takes, so only the faked clock runs it out. It is below the pool's
 * background wait of 300,000 ms, but twice this value is above it.
 */
const LONG_MS = 200_000;

/**
 * The close is registered at once, so the child processes end even when an expectation fails
 * halfway.
 */
function openPool(connectMs = LONG_MS) {
  const pool = createMcpPool(connectMs);
  onTestFinished(pool.closeAll);
  const folder = tempFolder();
  return {
    ...pool,
    // The path argument serves both counters below. The key in `env` is there to be looked for,
    // masked, in the log.
    moody: (name: string, mood = '') => ({
      [name]: {
        command: process.execPath,
        args: [MOODY_SERVER, join(folder, name), mood],
        env: { KEY: 'plain0words0as0a0key' },
      },
    }),
    starts: (name: string) => readFileSync(join(folder, name), 'utf8').length,
    // Without a name the path is the folder itself, so the processes of all servers of this pool
    // count.
    running: (name = '') => processesWith(join(folder, name)).length,
  };
}

test('later turns start no process, but a dead server anew; another set replaces all', async () => {
  const pool = openPool();
  const servers = {
    ...pool.moody('one'),
    missing: { command: '/no/such/program', args: [] },
    ...pool.moody('two'),
  };
  // The second call comes while the first still waits. It finds the slots already stored, because
  // `connectedServers` fills its map before its first await, so no server starts twice. The
  // program that doesn't exist ends as null and is dropped from the result.
  const [first, together] = await Promise.all([
    pool.connectedServers(servers),
    pool.connectedServers(servers),
  ]);
  expect([first.map(({ name }) => name), together, await pool.connectedServers(servers)]).toEqual([
    ['one', 'two'],
    first,
    first,
  ]);
  // The death leaves a slot whose outcome is a connection that is no longer alive, so the next
  // call starts this server anew and waits for it: two starts for `one`, still one for `two`.
  await expect(first[0]?.call('die', {}, NEVER)).rejects.toThrow('closed');
  const [revived] = await pool.connectedServers(servers);
  expect(await revived?.call('answer', { fine: true }, NEVER)).toEqual({ fine: true });
  expect([pool.starts('one'), pool.starts('two')]).toEqual([2, 1]);
  // Another agent, which has fewer servers, leaves those of a running turn alone.
  expect(await pool.connectedServers(null, [servers])).toEqual([]);
  expect(await revived?.call('answer', { fine: true }, NEVER)).toEqual({ fine: true });
  // Sets are told apart by their whole JSON. `two` alone is therefore another set: the old one is
  // closed, and `two` starts a second time although its own entry is the same.
  await pool.connectedServers(pool.moody('two'));
  await expect.poll(() => [pool.running('one'), pool.running('two'), pool.starts('two')]).toEqual([0, 1, 2]);
  await pool.connectedServers(null);
  await expect.poll(() => pool.running()).toBe(0);
});

test('a slow server is left out and logged without its key; a later turn tries it again without waiting', async () => {
  const warned = vi.spyOn(console, 'warn').mockReturnValue();
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const pool = openPool();
  const servers = pool.moody('slow', 'late');
  const first = pool.connectedServers(servers);
  // In this mood one server counts as two processes, where a plain one counts as one.
  await expect.poll(() => pool.running()).toBe(2);
  await vi.advanceTimersByTimeAsync(LONG_MS);
  vi.useRealTimers();
  // The timeout left null as the outcome, so the second call starts a background attempt and
  // returns without it.
  expect([await first, await pool.connectedServers(servers)]).toEqual([[], []]);
  expect(warned.mock.calls.join()).toMatch(/\[provider-mcp\] slow:.*timeout.*Starting with \[key\]/);
  // While that attempt is pending its outcome is undefined and the slot is kept, so polling starts
  // nothing more and the count stays at two.
  await expect.poll(async () => (await pool.connectedServers(servers)).length).toBe(1);
  expect(pool.starts('slow')).toBe(2);
});

test('a server that hangs holds nobody up again, and counts anew once it answers', async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const pool = openPool();
  const servers = pool.moody('slow', 'late');
  const tried = pool.tryHanging('slow', servers.slow as never);
  await expect.poll(() => pool.running()).toBe(2);
  const hangs = () => pool.hangs(servers.slow as never);
  // `tryHanging` marks the server before its first await, so the mark already holds here. The
  // copied object shows that the JSON counts, not the identity.
  expect([hangs(), await pool.connectedServers({ ...servers })]).toEqual([true, []]);
  // 400,000 ms run out the background limit of 300,000 ms for both attempts. The mark stays, now
  // with the value false, which permits another try.
  await vi.advanceTimersByTimeAsync(2 * LONG_MS);
  vi.useRealTimers();
  await tried;
  expect(hangs()).toBe(true);
  // This try answers within the 30 seconds that an agent program would wait, which removes the
  // mark.
  await pool.tryHanging('slow', servers.slow as never);
  expect(hangs()).toBe(false);
});

test('a quit leaves no process of a hanging server or of a sign-in, and starts none', async () => {
  const pool = openPool();
  const waiting = [
    pool.connectedServers(pool.moody('stuck', 'hang')),
    pool.warmLogin('login', pool.moody('login', 'hang').login as never),
  ];
  // Two servers with two processes each: both the connection and the sign-in are under way before
  // the quit.
  await expect.poll(() => pool.running()).toBe(4);
  await pool.closeAll();
  await Promise.all(waiting);
  expect(await pool.connectedServers(pool.moody('more'))).toEqual([]);
  await expect.poll(() => pool.running()).toBe(0);
});

test('an answer without an end fills no memory', async () => {
  let sentMb = 0;
  const server = await serve(async (_request, response, body) => {
    const { id, method, params } = JSON.parse(body || '{}');
    // Notifications carry no id and expect no result. A request without a body is parsed as `{}`
    // and ends here too.
    if (id === undefined) return response.writeHead(202).end();
    const { protocolVersion } = params ?? {};
    const result = { protocolVersion, capabilities: {}, serverInfo: { name: 'far', version: '1' } };
    response.writeHead(200, { 'content-type': 'application/json' });
    if (method !== 'tools/call') return response.end(JSON.stringify({ jsonrpc: '2.0', id, result }));
    response.write(`{"jsonrpc":"2.0","id":${id},"result":{"text":"`);
    const megabyte = 'x'.repeat(2 ** 20);
    while (sentMb < 200 && !response.destroyed) {
      sentMb += 1;
      // Waiting for each write ties `sentMb` to what the client takes, and lets the loop notice a
      // destroyed response.
      await new Promise((resolve) => response.write(megabyte, resolve));
    }
    return response.end('"}}');
  });
  onTestFinished(server.close);
  const [connection] = await openPool().connectedServers({ far: { type: 'http', url: server.url } });
  await expect(connection?.call('tell', {}, NEVER)).rejects.toThrow(
    t('main.prov.bodyTooBig', { kb: 32_768 }),
  );
  // The cap is 32 MB, or 32,768 kB. A count of 200 would mean that the server had been read to its
  // end.
  expect(sentMb).toBeLessThan(200);
});
