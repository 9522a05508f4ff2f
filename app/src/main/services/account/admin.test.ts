/*
 * Checks what createAdmin gives the owner and refuses to a tester, asking through the registered
 * handlers as a window would. openAdmin builds it over a temporary folder with an empty journal,
 * and a test overrides just the deps that decide the level. The fake publishUpdate records its
 * calls, so a refusal can be told from a publish that was tried and failed.
 */
import { symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { type AdminDeps, createAdmin } from './admin.ts';

function openAdmin(more: Partial<AdminDeps>) {
  const folder = tempFolder();
  const journal = join(folder, 'feedback.md');
  writeFileSync(journal, '');
  const publishUpdate = vi.fn(async () => ({ ok: false, error: 'mac' }) as const);
  const app = { getVersion: () => '1.0.0', getAppPath: () => folder };
  const admin = createAdmin({
    env: {},
    app,
    getFeedbackPath: () => journal,
    serverVersion: async () => undefined,
    publishUpdate,
    ...more,
  });
  const handlers = new Map<string, (event: unknown, ...args: never[]) => unknown>();
  admin.register({
    handle: (channel, answer) => handlers.set(channel, answer),
    on() {},
    validateSender: () => true,
  });
  const call = (name: string, ...args: unknown[]) =>
    handlers.get(`admin:${name}`)?.({}, ...(args as never[]));
  return { ...admin, folder, journal, publishUpdate, call };
}

// The value must match exactly: neither a word nor a 1 with a space before it makes an owner.
test.each(['true', ' 1', undefined])(
  'with VARNOLT_OWNER=%s one is a tester, and gets nothing of the owner',
  async (VARNOLT_OWNER) => {
    const { call, ownerReadablePath, journal, publishUpdate } = openAdmin({ env: { VARNOLT_OWNER } });
    expect([call('level'), await call('releases', 'publish'), call('feedback-path')]).toEqual([
      { level: 'tester' },
      { ok: false },
      { path: '', exists: false },
    ]);
    expect([ownerReadablePath(journal), publishUpdate.mock.calls]).toEqual([false, []]);
  },
);

test('the owner sees the releases, and of the files outside the projects only the feedback journal', async () => {
  const { call, ownerReadablePath, folder, journal } = openAdmin({ env: { VARNOLT_OWNER: '1' } });
  // Both paths are resolved before they are compared, so a link to the journal counts as the
  // journal.
  symlinkSync(journal, join(folder, 'link.md'));
  expect(['link.md', 'other.md'].map((name) => ownerReadablePath(join(folder, name)))).toEqual([true, false]);
  // No data folder exists here, so reading the shipped records fails quietly: build becomes null
  // and list stays empty.
  expect(await call('releases')).toEqual({ ok: true, version: '1.0.0', served: '', build: null, list: [] });
  expect([await call('releases', 'publish'), call('feedback-path')]).toEqual([
    { ok: false, error: 'mac' },
    { path: journal, exists: true },
  ]);
});

test('the level follows the account at once; an account that cannot be asked is not the owner', () => {
  const accountOwner = vi.fn(() => true);
  const { isOwner } = openAdmin({ accountOwner });
  expect(isOwner()).toBe(true);
  // The parse throws, orNothing turns that into undefined, and the level falls back to accessLevel
  // with an empty env.
  accountOwner.mockImplementation(() => JSON.parse('{'));
  expect(isOwner()).toBe(false);
});
