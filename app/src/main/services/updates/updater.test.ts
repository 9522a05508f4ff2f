import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { updatesBridge } from '../../../shared/channels/updates.ts';
import * as power from '../settings/power.ts';
import {
  BUNDLE_ID,
  installTools,
  makeBundle,
  runningWorkspace,
  runTool,
  serveFolder,
  sha256,
} from './testing/updates-fixture.ts';
import { register } from './updater.ts';

let home: string;
let host: Awaited<ReturnType<typeof serveFolder>>;
let running: ReturnType<typeof runningWorkspace>;
let updates: string;
let installed: string;

beforeEach(async () => {
  home = tempFolder();
  vi.stubEnv('HOME', home);
  vi.stubEnv('VARNOLT_USER_DATA', join(home, 'data'));
  vi.stubEnv('PATH', `${installTools(home)}:${process.env.PATH}`);
  for (const name of ['data', 'mac', 'new', 'Applications']) mkdirSync(join(home, name));
  host = await serveFolder(join(home, 'mac'));
  const settings = { updateHost: host.address, updateBundleId: BUNDLE_ID };
  writeFileSync(join(home, 'data/services.json'), JSON.stringify(settings));
  updates = join(home, 'data/updates');
  installed = makeBundle(join(home, 'Applications'), '0.1.0');
  // The swap script waits for this process to end; the updater's `quit` kills it, which lets the
  // swap go on.
  running = runningWorkspace();
});
afterEach(() => {
  // The busy state belongs to the imported module and outlives a test, so a leftover agent would
  // hold up the next install.
  power.setBusy('claude', 0);
  running.quit();
  host.close();
  vi.unstubAllEnvs();
});

/** The installed workspace's updater, asked as the window asks it. */
function updater({ platform = 'darwin', executable = join(installed, 'Contents/MacOS/VARNOLT') } = {}) {
  const told: unknown[][] = [];
  const answers = new Map<string, (event: string, mode?: string) => unknown>();
  const { start, stop } = register<string>(
    {
      handle: (channel, answer) => answers.set(channel, answer as never),
      on: () => undefined,
      // Events are plain strings here, and `page` is the one sender that is accepted.
      validateSender: (event) => event === 'page',
    },
    {
      app: { isPackaged: true, getVersion: () => '0.1.0', quit: running.quit },
      getMainWindow: () => ({
        isDestroyed: () => false,
        webContents: { send: (...news) => told.push(news) },
      }),
      machine: { platform, executable, pid: running.pid, runTool },
    },
  );
  // The event comes second and defaults to the accepted sender, so a test names it only to play a
  // stranger.
  const ask =
    (channel: string) =>
    (mode?: string, event = 'page') =>
      answers.get(channel)?.(event, mode);
  const { updateCheck, updateInstall } = updatesBridge;
  return { told, start, stop, check: ask(updateCheck.channel), install: ask(updateInstall.channel) };
}

/** Puts a version on the host; `archive` and `feed` change what was packed. */
async function offer({ version = '0.2.0', bundle = {}, archive = (zip: Buffer) => zip, feed = {} } = {}) {
  const file = `VARNOLT-${version}-mac-arm64.zip`;
  const path = join(home, 'mac', file);
  const fresh = makeBundle(join(home, 'new'), version, bundle);
  await runTool('ditto', ['-c', '-k', '--sequesterRsrc', '--keepParent', fresh, path]);
  const zip = readFileSync(path);
  writeFileSync(path, archive(zip));
  // Hash and size describe the archive as packed, not as changed by `archive`, so a change
  // contradicts the feed. Fields from `feed` come last and override these.
  const says = { version, file, sha256: sha256(zip), size: zip.length, notes: ['Faster'], ...feed };
  writeFileSync(join(home, 'mac/latest.json'), JSON.stringify(says));
  return says;
}

const opened = () => readFileSync(join(home, 'opened'), 'utf8');
const versionAt = (bundle: string) => readFileSync(join(bundle, 'Contents/version'), 'utf8');

test('an offered version takes the place of the installed one and opens; the old one stays as a backup', async () => {
  const { size } = await offer();
  const { check, install, told } = updater();
  const available = { version: '0.2.0', notes: ['Faster'], size };
  expect(await check()).toEqual({ ok: true, current: '0.1.0', available });
  expect(await install()).toEqual({ ok: true });
  // The answer comes once the script has started, not when it has finished, so the old version
  // still stands here.
  expect(versionAt(installed)).toBe('0.1.0');
  // Opening is the script's last step. Once the file tells 0.2.0, the bundles have been changed
  // and the backup is in place.
  await expect.poll(() => opened()).toBe('0.2.0');
  expect([versionAt(installed), versionAt(join(updates, 'VARNOLT-previous.app'))]).toEqual([
    '0.2.0',
    '0.1.0',
  ]);
  expect(readdirSync(join(home, 'Applications'))).toEqual(['VARNOLT.app']);
  expect(told).toEqual([
    ['update:available', { version: '0.2.0' }],
    ['update:progress', { stage: 'download', pct: 0 }],
    ['update:progress', { stage: 'download', pct: 100 }],
    ['update:progress', { stage: 'verify', pct: null }],
    ['update:progress', { stage: 'restart', pct: null }],
  ]);
});

const flip = (zip: Buffer) => {
  // Works on a copy because `offer` computes the hash after this call; a change in place would
  // make the feed match the damaged archive.
  const changed = Buffer.from(zip);
  // Flips the lowest bit of one byte and keeps the length, so the size still fits and only the
  // hash can tell.
  changed.writeUInt8(changed.readUInt8(700) ^ 1, 700);
  return changed;
};
test.each([
  ['sha256', 'one changed byte', { archive: flip }],
  ['size', 'a byte too many', { archive: (zip: Buffer) => Buffer.concat([zip, Buffer.alloc(1)]) }],
  ['size', 'a byte too few', { archive: (zip: Buffer) => zip.subarray(1) }],
  ['signature', 'another signer', { bundle: { signer: 'certificate leaf[subject.OU] = THIEF' } }],
  ['bundleId', 'another program', { bundle: { id: 'org.example.other' } }],
  ['version', 'another version inside', { feed: { version: '0.3.0' } }],
  ['network', 'no archive', { feed: { file: 'VARNOLT-9.9.9-mac-arm64.zip' } }],
])('%s: %s is refused and leaves nothing', async (error, _what, offered) => {
  await offer(offered);
  const { check, install } = updater();
  expect(await check()).toMatchObject({ ok: true });
  expect(await install('now')).toEqual({ ok: false, error });
  // The updates folder itself remains, but the archive and the staging folder are gone.
  expect([readdirSync(updates), versionAt(installed)]).toEqual([[], '0.1.0']);
});

test('an archive that holds no bundle, and an installed build that names no signer', async () => {
  const junk = Buffer.from('junk');
  // Hash and size fit the junk, so the download passes and unpacking is the step that fails.
  await offer({ archive: () => junk, feed: { sha256: sha256(junk), size: junk.length } });
  const { check, install } = updater();
  await check();
  expect(await install()).toEqual({ ok: false, error: 'unzip' });
  await offer();
  await check();
  // The installed bundle now names a code hash and no certificate, so there is no signer to hold
  // the new bundle against.
  writeFileSync(join(installed, 'signer'), 'cdhash H"00"');
  expect(await install()).toEqual({ ok: false, error: 'currentUnsigned' });
  expect(readdirSync(updates)).toEqual([]);
});

test('while an agent works the person chooses; waiting ends when the agent does', async () => {
  await offer();
  const { check, install, stop } = updater();
  // The host has an update, but nobody has checked yet.
  expect(await install()).toEqual({ ok: false, error: 'noUpdate' });
  await check();
  power.setBusy('claude', 1);
  // Stays busy until after the update has opened, which shows that a terminal does not hold up the
  // install as an agent does.
  power.setBusy('terminal', 1);
  expect(await install()).toEqual({ ok: false, error: 'agentsBusy' });
  // Only the intervals are faked, so file and network work goes on in real time.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  expect([await install('idle'), await install('idle')]).toEqual(Array(2).fill({ ok: true, queued: true }));
  vi.advanceTimersByTime(5_000);
  // Five seconds pass with the agent still busy, and not even the folder for the download exists.
  expect(existsSync(updates)).toBe(false);
  power.setBusy('claude', 0);
  vi.advanceTimersByTime(5_000);
  vi.useRealTimers();
  // The queued install started at the last tick and is still under way, so another request is
  // turned away.
  expect(await install()).toEqual({ ok: false, error: 'busy' });
  await expect.poll(() => opened()).toBe('0.2.0');
  power.setBusy('terminal', 0);
  stop();
});

test('whoever was told that the update installs by itself hears when it fails', async () => {
  await offer({ archive: flip });
  const { check, install, told } = updater();
  await check();
  power.setBusy('claude', 1);
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  // This request is answered before the install begins, so the later failure can reach the window
  // only as a message.
  await install('idle');
  power.setBusy('claude', 0);
  vi.advanceTimersByTime(5_000);
  vi.useRealTimers();
  await expect.poll(() => told.at(-1)).toEqual(['update:failed', 'sha256']);
});

test('a feed that breaks a rule, a host that fails and a version no newer than ours offer nothing', async () => {
  const { check, install } = updater();
  expect(await check()).toEqual({ ok: false, error: 'network' });
  await offer();
  // Finds 0.2.0 first, so the last step can show that a later check without an offer withdraws it.
  await check();
  await offer({ feed: { size: 0 } });
  expect(await check()).toEqual({ ok: false, error: 'badFeed' });
  await offer({ version: '0.1.0' });
  expect(await check()).toEqual({ ok: true, current: '0.1.0', available: null });
  expect(await install()).toEqual({ ok: false, error: 'noUpdate' });
});

test('what cannot be updated says so', async () => {
  await offer();
  expect(await updater({ platform: 'linux' }).check()).toEqual({ ok: false, error: 'disabled' });
  expect(await updater().install('now', 'stranger')).toEqual({ ok: false, error: 'untrusted' });
  // This program does not lie in an app bundle, so checking works but there is nothing to replace.
  const { check, install } = updater({ executable: '/usr/bin/node' });
  await check();
  expect(await install()).toEqual({ ok: false, error: 'notInstalled' });
  // The updater was registered and had checked before this change, so the answers show that
  // settings are read anew at each request.
  writeFileSync(join(home, 'data/services.json'), '{}');
  expect([await check(), await install()]).toEqual(Array(2).fill({ ok: false, error: 'notSet' }));
});

test('the first check comes half a minute after the start, the next six hours after it', async () => {
  await offer();
  const { start, stop, told } = updater();
  const heard = async (times: number) => {
    // `setImmediate` stays real, so each turn lets the network answer while the faked clock stands
    // still.
    while (told.length < times) await new Promise(setImmediate);
  };
  vi.useFakeTimers({ toFake: ['setTimeout', 'setInterval', 'clearTimeout'] });
  start();
  // A second start must not add timers: one millisecond before the first check, two are waiting
  // and no more.
  start();
  vi.advanceTimersByTime(29_999);
  expect(vi.getTimerCount()).toBe(2);
  vi.advanceTimersByTime(1);
  await heard(1);
  // The 30,000 ms already passed and these 21,570,000 ms make 21,600,000, six hours counted from
  // the start and not from the first check.
  vi.advanceTimersByTime(6 * 3_600_000 - 30_000);
  await heard(2);
  stop();
  vi.useRealTimers();
});
