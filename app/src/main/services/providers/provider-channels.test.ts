/*
 * Drives the provider channels as a window would, through call, and checks the answers, the events
 * sent and the key file on disk. Key tests follow one key through saving, masking, damage and
 * removal, and then the order in which a media credential is chosen. Download tests read the
 * events of a pull by its id and compare the last one with the expected end.
 */
import { readFileSync, statSync, writeFileSync } from 'node:fs';
import { expect, test, vi } from 'vitest';
import { configureKeys, loadMediaKey, providerKeyPath } from './provider-keys.ts';
import { openProviderWindow } from './testing/provider-window.ts';

test('a key is stored encrypted, and a window learns only its mask', async () => {
  const { call } = await openProviderWindow();
  // A save answers with an object, truthy even when it failed, so && runs the two calls in order
  // and yields the status.
  const statusAfter = (key: string) =>
    call('provider:saveKey', 'apimart', key) && call('provider:keyStatus', 'apimart');
  // Trimmed to nine characters, one short of the ten from which parts of a key are shown.
  expect(statusAfter(' 123456789 ')).toEqual({ ok: true, mask: '•••' });
  expect(statusAfter('abcdefghij')).toEqual({ ok: true, mask: 'abc…ghij' });
  const file = providerKeyPath('apimart');
  // The mask 0o777 drops the file type bits from the mode and leaves the permissions.
  expect([readFileSync(file).includes('abcdefghij'), statSync(file).mode & 0o777]).toEqual([false, 0o600]);
  writeFileSync(file, 'damaged');
  expect(call('provider:keyStatus', 'apimart')).toEqual({ ok: false });
  // A blank key is trimmed to the empty text, which removes the file; statSync then gives
  // undefined instead of throwing.
  expect([statusAfter('  '), statSync(file, { throwIfNoEntry: false })]).toEqual([{ ok: false }, undefined]);
  expect(call('provider:saveKey', '../claude', 'key')).toMatchObject({ ok: false });
});

test("the account's session stands in for a key, and shows no mask", async () => {
  const { call } = await openProviderWindow();
  expect([call('provider:keyStatus', 'varnolt'), loadMediaKey('video')]).toEqual([{ ok: false }, '']);
  configureKeys({ sessionToken: () => 'session-of-the-person' });
  expect(call('provider:keyStatus', 'varnolt')).toEqual({ ok: true });
  expect(loadMediaKey('video')).toEqual({ via: 'varnolt', token: 'session-of-the-person', section: 'video' });
  // A key of one's own goes before the account's session, though the session is still there.
  call('provider:saveKey', 'wavespeed', 'own');
  expect(loadMediaKey('video')).toBe('own');
});

test('what each provider can do', async () => {
  const { call } = await openProviderWindow();
  const caps = call('provider:caps') as Record<string, object>;
  expect(caps.openai).toMatchObject({
    model: 'gpt-6-luna',
    write: true,
    prices: { 'gpt-6-luna': [0.1, 0.5] },
  });
  expect(caps.ollama).toEqual({
    vision: 'dynamic',
    models: [],
    model: null,
    tools: 'dynamic',
    write: false,
    prices: {},
  });
});

// The last column is the number of installed models afterwards: two to begin with, and three only
// when the download succeeded.
test.each([
  ['llama3.1:8b', { ok: true, canceled: false }, 3],
  ['missing:1b', { ok: false, error: expect.stringMatching('no such model') }, 2],
  ['cut:1b', { ok: false, error: expect.stringMatching('broke off') }, 2],
  ['../etc', { ok: false, error: expect.stringMatching('no model name') }, 2],
])('a download of %s', async (model, end, count) => {
  const { call, eventsOf } = await openProviderWindow();
  await call('ollama:pull', { id: 'pull-1', model, serverUrl: 'http://user@elsewhere.example/path' });
  expect(eventsOf('pull-1', 'ollama:pull').at(-1)).toMatchObject({ type: 'done', ...end });
  expect(await call('ollama:status', '')).toMatchObject({ ok: true, count });
});

test('a download shows its progress, keeps its window busy, and can be cancelled', async () => {
  const { call, eventsOf, providers, page } = await openProviderWindow();
  const pull = call('ollama:pull', { id: 'pull-1', model: 'hang:1b' });
  const last = () => eventsOf('pull-1', 'ollama:pull').at(-1);
  // Waiting for progress makes sure that the download is under way before its window is asked
  // about and the stop is sent.
  await vi.waitFor(() => expect(last()).toMatchObject({ type: 'progress', total: 1000, completed: 1000 }));
  expect(providers.busyForWc(page)).toBe(true);
  call('ollama:pull-stop', 'pull-1');
  await pull;
  expect([last(), providers.busyForWc(page)]).toMatchObject([{ ok: false, canceled: true }, false]);
});
