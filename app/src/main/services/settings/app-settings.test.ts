/*
 * Drives the settings handlers without a desktop shell: `register` fills a map of channels, and
 * `ask` calls them as the window would. The temp folder holds `data` as the user data and `trash`
 * beside it, so effects are checked on a real disk. `isPackaged` and `isFull` are switches that a
 * test may turn after registration, because the fakes read them at the moment of the call.
 */
import { mkdirSync, readFileSync, renameSync, statSync, symlinkSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { settingsBridge } from '../../../shared/channels/settings.ts';
import { t } from '../../core/i18n.ts';
import { notifyUpdateAvailable, register } from './app-settings.ts';

type Answer = (event: string, ...args: unknown[]) => unknown;

let dir: string;
let isPackaged: boolean;
let isFull: boolean;
let channels: Map<string, Answer>;
/**
 * The leading 'window' stands in the place of the event and passes `validateSender`. A channel
 * that nobody registered gives undefined, so the expectation fails instead of the call.
 */
const ask = (method: keyof typeof settingsBridge, ...args: unknown[]) =>
  channels.get(settingsBridge[method].channel)?.('window', ...args);

beforeEach(() => {
  dir = tempFolder();
  for (const folder of ['data', 'trash']) mkdirSync(join(dir, folder));
  vi.stubEnv('VARNOLT_USER_DATA', join(dir, 'data'));
  channels = new Map();
  isPackaged = true;
  isFull = false;
  const handle = (channel: string, answer: (event: string, ...args: never[]) => unknown) =>
    channels.set(channel, answer as Answer);
  register<string>(
    { handle, on: handle, validateSender: (event) => event === 'window' },
    {
      app: {
        // A getter, not a copied value: a test changes the variable long after `register` took
        // this object.
        get isPackaged() {
          return isPackaged;
        },
        getVersion: () => '1.2.3',
        getAppPath: () => dir,
        // A system that doesn't let the workspace start by itself.
        getLoginItemSettings: () => ({ openAtLogin: false }),
        setLoginItemSettings: () => {},
      },
      trashItem: async (path) => {
        // The `code` is what marks a full disk, as in Node's own file errors; a plain Error means
        // only that this one folder can't be moved.
        if (isFull) throw Object.assign(new Error('ENOSPC: write'), { code: 'ENOSPC' });
        if (path.endsWith('GPUCache')) throw new Error('busy');
        renameSync(path, join(dir, 'trash', basename(path)));
      },
      botSocketPath: () => join(dir, 'bot.sock'),
    },
  );
});
afterEach(() => void vi.unstubAllEnvs());

function put(path: string, size: number): void {
  mkdirSync(join(dir, 'data', path), { recursive: true });
  writeFileSync(join(dir, 'data', path, 'file'), 'x'.repeat(size));
}

test('caches go to the trash, everything else stays', async () => {
  expect(await ask('diskUsage')).toEqual({ ok: true, bytes: 0 });
  put('Cache/deep', 10);
  put('GPUCache', 5);
  put('browser/Default/Code Cache', 3);
  put('chats', 1000);
  symlinkSync(join(dir, 'data', 'chats', 'file'), join(dir, 'data', 'Cache', 'link'));
  // 10 + 5 + 3: the chats are no cache, and the link to their 1000 bytes adds nothing.
  expect(await ask('diskUsage')).toEqual({ ok: true, bytes: 18 });
  // 10 + 3: the trash refused GPUCache, so its 5 bytes aren't counted as freed and show up in the
  // next measurement.
  expect(await ask('clearCache')).toEqual({ ok: true, freed: 13, isGone: false });
  expect(await ask('diskUsage')).toEqual({ ok: true, bytes: 5 });
  expect(statSync(join(dir, 'data', 'chats', 'file')).size).toBe(1000);
});

test('on a full disk, whose trash takes nothing, the caches are deleted, and never what a link in them shows', async () => {
  isFull = true;
  for (const folder of ['Cache', 'GPUCache', 'chats']) put(folder, 5);
  symlinkSync(join(dir, 'data', 'chats'), join(dir, 'data', 'Cache', 'link'));
  // Cache and GPUCache give 5 each. The first refusal for want of space switches to deleting, so
  // the trash isn't asked about GPUCache, which it would have called busy.
  expect(await ask('clearCache')).toEqual({ ok: true, freed: 10, isGone: true });
  expect(await ask('diskUsage')).toEqual({ ok: true, bytes: 0 });
  expect(statSync(join(dir, 'data', 'chats', 'file')).size).toBe(5);
});

test('the version comes with the passport of a packaged build only', async () => {
  writeFileSync(join(dir, 'data', 'build-info.json'), '{"builtAt":5,"hash":"abc"}');
  // `builtAt` is a number in the file and is dropped, because only strings pass; `hash` is kept.
  expect(await ask('appGetVersion')).toEqual({ ok: true, version: '1.2.3', hash: 'abc' });
  isPackaged = false;
  expect(await ask('appGetVersion')).toEqual({ ok: true, version: '1.2.3' });
  // The fake ignores the setting, so the answer shows the state read back from the system, not the
  // one asked for.
  expect(await ask('appAutostartSet', true)).toEqual({ ok: true, on: false });
});

test('reminders are cut to what the bot reads; too many leave the old ones', async () => {
  const days = [1, 2];
  // `alarm: 1` must become false, since only `true` itself counts, and the extra field must not
  // reach the file.
  const good = { id: 'a', text: 'воды', time: '09:00', days, alarm: 1, secret: 'x' };
  expect(await ask('schedulePhone', { tzOffsetMin: 240, list: [good, null, { id: 1 }], say: 5 })).toEqual({
    ok: true,
  });
  const file = join(dir, 'bot.sock.reminders.json');
  const kept = {
    tzOffsetMin: 240,
    list: [{ id: 'a', text: 'воды', time: '09:00', days, alarm: false }],
    say: [],
  };
  expect(JSON.parse(readFileSync(file, 'utf8'))).toEqual(kept);
  expect(statSync(file).mode & 0o777).toBe(0o600);
  // 300,000 bytes exceed the limit of 262,144. The size is checked before writing, so the earlier
  // file survives.
  const long = { id: 'b', text: 'x'.repeat(300_000) };
  expect(await ask('schedulePhone', { say: [long] })).toEqual({ ok: false, error: 'too-large' });
  expect(JSON.parse(readFileSync(file, 'utf8'))).toEqual(kept);
});

test('a foreign sender is refused everywhere', async () => {
  const refused = { ok: false, error: t('main.untrustedWindow') };
  const answers = await Promise.all([...channels.values()].map((answer) => answer('stranger', {})));
  // Six is the number of registered handlers; adding one means raising it here.
  expect(answers).toEqual(Array(6).fill(refused));
});

test('the news of a version reaches a living window', () => {
  const sent: unknown[] = [];
  const window = (gone: boolean) => ({
    isDestroyed: () => gone,
    webContents: { send: (...args: unknown[]) => sent.push(args) },
  });
  expect(notifyUpdateAvailable(window(false), ' 2.0 ')).toBe(true);
  expect(sent).toEqual([['update:available', { version: '2.0' }]]);
  expect([notifyUpdateAvailable(window(true), '2.0'), notifyUpdateAvailable(window(false), ' ')]).toEqual([
    false,
    false,
  ]);
});
