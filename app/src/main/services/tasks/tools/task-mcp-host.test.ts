import { existsSync, readFileSync, statSync } from 'node:fs';
import { type IncomingMessage, request } from 'node:http';
import { dirname } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import type { PermMode } from '../../../../shared/channels/access.ts';
import { openChat } from '../testing/turn.ts';

const HELLO = { protocolVersion: '2025-06-18', capabilities: {}, clientInfo: { name: 'test', version: '1' } };
const QUESTION = { id: 'q', question: 'Which?', recommendation: 'This', options: [] };
const rpc = (id: unknown, method: string, params?: object) => ({ jsonrpc: '2.0', id, method, params });

async function connect(mode: PermMode = 'ask') {
  const chat = openChat(mode);
  const host = chat.runtime.createHost(chat.bindingOf());
  onTestFinished(host.close);
  const { configPath, name } = await host.ready;
  const { url, headers: own } = JSON.parse(readFileSync(configPath, 'utf8')).mcpServers[name];
  const headers = {
    ...own,
    'content-type': 'application/json',
    accept: 'application/json, text/event-stream',
  };

  const post = (body: unknown, more: object = {}, address = url) =>
    new Promise<{ status?: number | undefined; text: string }>((resolve, reject) => {
      const sent = request(address, { method: 'POST', headers: { ...headers, ...more } }, async (answer) => {
        if (answer.headers['mcp-session-id']) headers['mcp-session-id'] = answer.headers['mcp-session-id'];
        resolve({ status: answer.statusCode, text: (await answer.toArray()).join('') });
      });
      sent.on('error', reject).end(typeof body === 'string' ? body : JSON.stringify(body));
    });
  const ask = async (id: unknown, method: string, params?: object) =>
    JSON.parse((await post(rpc(id, method, params))).text).result;
  await ask(0, 'initialize', HELLO);
  const call = async (id: unknown, tool: string, input: object = {}) =>
    JSON.parse((await ask(id, 'tools/call', { name: `varnolt_${tool}`, arguments: input })).content[0].text);
  /** The stream on which the program hears what it didn't ask for; open once this resolves. */
  const listen = () =>
    new Promise<IncomingMessage>((resolve, reject) => {
      request(url, { headers: { ...headers, accept: 'text/event-stream' } }, resolve)
        .on('error', reject)
        .end();
    });
  const run = () => host.setLifecycle({ isAlive: () => true, suspendIdle() {}, resumeIdle() {} });
  return {
    ...chat,
    host,
    configPath,
    url: url as string,
    token: own.Authorization as string,
    post,
    ask,
    call,
    listen,
    run,
  };
}

test('only the holder of the private file gets in, and only with exact JSON of a bounded size', async () => {
  const { post, url, token, configPath, host } = await connect();
  expect([dirname(configPath), configPath].map((path) => statSync(path).mode & 0o777)).toEqual([
    0o700, 0o600,
  ]);
  const ping = JSON.stringify(rpc(1, 'ping'));
  const tries: [number, ...Parameters<typeof post>][] = [
    [200, ping.padEnd(2 * 1024 * 1024)],
    [413, ping.padEnd(2 * 1024 * 1024 + 1)],
    [403, ping, { Authorization: `${token}0` }],
    [403, ping, { Authorization: `Bearer ${'0'.repeat(64)}` }],
    [403, ping, { origin: 'null' }],
    [403, ping, { host: new URL(url).host.replace('127.0.0.1', 'localhost') }],
    [403, ping, {}, `${url}/more`],
    [400, ping.replace('{', '{"id":2,')],
    [409, `[${ping},${ping}]`],
    [404, ping, { 'mcp-session-id': 'other' }],
  ];
  for (const [status, ...sent] of tries) expect((await post(...sent)).status).toBe(status);
  host.stop();
  expect((await post(ping)).status).toBe(403);
  host.close();
  expect(existsSync(configPath)).toBe(false);
  await expect(post(ping)).rejects.toThrow();
});

test('the tools are there only while the turn runs; a repeated call has one effect, and the 65th is told to stop', async () => {
  const { ask, call, run, person } = await connect();
  expect([(await ask(1, 'tools/list')).tools, (await call(2, 'task_read')).code]).toEqual([
    [],
    'TASK_TURN_CLOSED',
  ]);
  run();
  expect((await ask(1, 'tools/list')).tools).toHaveLength(14);
  const first = await call('once', 'task_question', QUESTION);
  person.react({ words: 'That' });
  expect(await call('once', 'task_question', QUESTION)).toEqual(first);
  expect((await call('once', 'task_read')).code).toBe('TASK_TOOL_CALL_CONFLICT');
  expect([(await call(3, 'command')).code, (await call(4, 'other')).code]).toEqual([
    'TASK_TOOL_NOT_GRANTED',
    'TASK_TOOL_UNKNOWN',
  ]);
  // A program that connects anew goes on in the same turn.
  await ask(0, 'initialize', HELLO);
  for (let id = 1; id < 64; id += 1) expect((await call(id, 'task_status')).ok).toBe(true);
  expect(await call(64, 'task_status')).toMatchObject({
    code: 'TASK_TOOL_CALL_LIMIT',
    word: expect.stringContaining('Stop'),
  });
});

test('a program hears in mid-turn that the mode now asks for a plan, and finds the tools for it', async () => {
  const { ask, call, listen, run, setMode } = await connect('edits');
  run();
  const offersPlans = async () => JSON.stringify(await ask(1, 'tools/list')).includes('varnolt_task_propose');
  expect(await offersPlans()).toBe(false);
  const heard = (await listen()).setEncoding('utf8');
  setMode('ask');
  const answer = call(2, 'task_status');
  expect((await heard.take(1).toArray()).join()).toContain('notifications/tools/list_changed');
  expect([await offersPlans(), (await answer).ok]).toEqual([true, true]);
});

test('closed before it is ready, it leaves nothing behind', async () => {
  const chat = openChat('ask');
  const host = chat.runtime.createHost(chat.bindingOf());
  host.close();
  await expect(host.ready).rejects.toThrow('TASK_TURN_CLOSED');
});
