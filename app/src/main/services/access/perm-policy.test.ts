import { mkdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import type { Page } from '../../core/shell-types.ts';
import * as confirm from './native-confirm.ts';
import * as policy from './perm-policy.ts';

type Handler = (event: { sender: Page }, argument: unknown) => unknown;

const page = { isDestroyed: () => false } as Page;
const handlers = new Map<string, Handler>();
const asked: string[] = [];
let answer: () => Promise<{ response: number }>;
let data: string;

const get = (agent: string) => handlers.get('perm:get')?.({ sender: page }, agent);
const set = (agent: string, value: string, sender = page) =>
  handlers.get('perm:set')?.({ sender }, { agent, value });

beforeEach(() => {
  data = tempFolder();
  vi.stubEnv('VARNOLT_USER_DATA', data);
  asked.length = 0;
  answer = async () => ({ response: 1 });
  const showMessageBox = (...args: unknown[]) => {
    asked.push((args.at(-1) as { message: string }).message);
    return answer();
  };
  confirm.init({ dialog: { showMessageBox }, windowOf: () => null });
  policy.init();
  policy.register(
    {
      handle: (channel, handler) => handlers.set(channel, handler as Handler),
      on: () => {},
      validateSender: (event) => event.sender === page,
    },
    { confirmDangerous: confirm.confirmDangerous },
  );
});
afterEach(() => void vi.unstubAllEnvs());

test('a weaker mode needs the person, a stricter one applies at once, and both outlive a restart', async () => {
  expect(await set('claude', 'auto')).toEqual({ ok: true, value: 'auto', changed: true });
  expect(await set('claude', 'edits')).toEqual({ ok: true, value: 'edits', changed: true });
  expect(await set('claude', 'edits')).toEqual({ ok: true, value: 'edits', changed: false });
  expect(asked).toEqual(['Разрешить агенту Claude работать самому?']);
  policy.init();
  expect([policy.getPolicy('claude'), policy.editsAllowed('claude'), policy.getPolicy('codex')]).toEqual([
    'edits',
    true,
    'ask',
  ]);
  expect(statSync(join(data, 'perm-policy.json')).mode & 0o777).toBe(0o600);
  expect(await set('claude', 'full')).toEqual({ ok: true, value: 'ask', changed: true });
  expect(asked).toHaveLength(1);
});

test('a refusal, a failing dialog and a second question weaken nothing', async () => {
  const unchanged = { ok: true, value: 'ask', changed: false };
  answer = async () => ({ response: 0 });
  expect(await set('codex', 'auto')).toEqual(unchanged);
  answer = () => Promise.reject(new Error('no screen'));
  expect(await set('codex', 'auto')).toEqual(unchanged);
  let press = (_: { response: number }) => {};
  answer = () => new Promise((resolve) => (press = resolve));
  const first = set('codex', 'edits');
  expect(await set('gpt', 'edits')).toEqual(unchanged);
  press({ response: 1 });
  expect(await first).toEqual({ ok: true, value: 'edits', changed: true });
});

test('a foreign page and an unknown agent are refused', async () => {
  expect(await set('claude', 'auto', {} as Page)).toEqual({ ok: false });
  expect(await set('constructor', 'auto')).toEqual({ ok: false });
  expect(await handlers.get('perm:set')?.({ sender: page }, null)).toEqual({ ok: false });
  expect(get('nobody')).toEqual({ ok: true, value: 'ask' });
});

test('a broken or foreign file, or one changed from outside, means asking', () => {
  const file = join(data, 'perm-policy.json');
  writeFileSync(file, '{"policy":{"claude":"auto","codex":"root","stranger":"auto"}}');
  expect(['claude', 'codex', 'stranger'].map(policy.getPolicy)).toEqual(['auto', 'ask', 'ask']);
  policy.init({ seal: { intact: () => false, stamp: () => {} } });
  expect(policy.getPolicy('claude')).toBe('ask');
  for (const text of ['{"policy":', 'null', '{"policy":null}', '']) {
    writeFileSync(file, text);
    policy.init();
    expect(policy.getPolicy('claude')).toBe('ask');
  }
});

test('of a change that does not reach the disk only a stricter one is in force, and is written once that can be', async () => {
  const file = join(data, 'perm-policy.json');
  await set('claude', 'edits');
  rmSync(file);
  mkdirSync(join(file, 'in the way'), { recursive: true });
  expect(await set('claude', 'auto')).toMatchObject({ ok: false, value: 'edits', changed: false });
  expect(policy.getPolicy('claude')).toBe('edits');
  vi.useFakeTimers();
  expect(await set('claude', 'ask')).toMatchObject({ ok: false, value: 'ask', changed: true });
  // Whoever presses once more hears that it is still not saved.
  expect(await set('claude', 'ask')).toMatchObject({ ok: false, value: 'ask' });
  vi.advanceTimersByTime(15_000);
  rmSync(file, { recursive: true });
  vi.advanceTimersByTime(15_000);
  vi.useRealTimers();
  expect(JSON.parse(readFileSync(file, 'utf8')).policy.claude).toBe('ask');
});
