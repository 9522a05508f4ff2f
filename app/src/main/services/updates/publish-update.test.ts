import { mkdirSync, readdirSync, readFileSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { parseFeed } from './feed.ts';
import { publishUpdate, serverVersion } from './publish-update.ts';
import { installTools, makeBundle, runTool, serveFolder, sha256 } from './testing/updates-fixture.ts';

let home: string;
let served: string;
let host: Awaited<ReturnType<typeof serveFolder>>;

beforeEach(async () => {
  home = tempFolder();
  // The apostrophe and the space put the quoting of the remote folder to the test. The folder does
  // not exist yet, so publishing has to create it.
  served = join(home, "the host's", 'mac');
  host = await serveFolder(served);
  vi.stubEnv('HOME', home);
  vi.stubEnv('TMPDIR', join(home, 'tmp'));
  vi.stubEnv('VARNOLT_USER_DATA', join(home, 'data'));
  vi.stubEnv('PATH', `${installTools(home)}:${process.env.PATH}`);
  for (const name of ['data', 'tmp', '.ssh']) mkdirSync(join(home, name));
  writeFileSync(join(home, '.ssh/updates'), 'key');
  set({});
});
afterEach(() => {
  host.close();
  vi.unstubAllEnvs();
});

const set = (changed: object) => {
  const settings = {
    updateHost: host.address,
    updateSsh: 'owner@host',
    updateFolder: served,
    updateKey: 'updates',
    ...changed,
  };
  writeFileSync(join(home, 'data/services.json'), JSON.stringify(settings));
};

/**
 * Fifteen items are more than a feed carries, so the cut to twelve shows.
 */
const items = Array.from({ length: 15 }, (_, index) => `Change ${index}`);
const releases = [{ version: '0.2.0', items }, { version: '0.1.0' }];

function publish(version: string, bundle = {}) {
  const steps: string[] = [];
  const app = makeBundle(home, version, bundle);
  const step = (code: string) => steps.push(code);
  return { steps, result: publishUpdate({ app, releases, step, platform: 'darwin', runTool }) };
}

test('a published build is served with its notes; of the older archives one stays', async () => {
  for (const [index, version] of ['0.0.9', '0.1.0', '0.2.0'].entries()) {
    const { steps, result } = publish(version);
    expect(await result).toEqual({ ok: true, version });
    expect(steps).toEqual(['pack', 'send', 'check']);
    // Ages the archive to 0, 1 or 2 seconds after the epoch, since the clean-up sorts by
    // modification time. When 0.2.0 arrives with the present time, 0.1.0 stands at 1 and 0.0.9 at
    // 0, so 0.0.9 is third and goes.
    utimesSync(join(served, `VARNOLT-${version}-mac-arm64.zip`), index, index);
  }
  const archives = ['VARNOLT-0.1.0-mac-arm64.zip', 'VARNOLT-0.2.0-mac-arm64.zip'];
  expect(readdirSync(served)).toEqual([...archives, 'latest.json']);
  const zip = readFileSync(join(served, archives[1] as string));
  const feed = readFileSync(join(served, 'latest.json'), 'utf8');
  expect(parseFeed(JSON.parse(feed), host.address)).toMatchObject({
    version: '0.2.0',
    sha256: sha256(zip),
    size: zip.length,
    notes: items.slice(0, 12),
  });
  expect(feed).toBe(`${JSON.stringify(JSON.parse(feed), null, 2)}\n`);
  // The temporary folder lies inside the test's home, so a packing folder left behind would appear
  // here.
  expect(readdirSync(join(home, 'tmp'))).toEqual([]);
});

test.each([
  ['adhoc', '0.2.0', { signer: 'cdhash H"00"' }],
  ['version', '0.2', {}],
  ['version', '0.2.0; touch ~/owned', {}],
])('%s: a build of version "%s" is refused before it is packed', async (error, version, bundle) => {
  const { steps, result } = publish(version, bundle);
  // The empty list of steps proves that the refusal came before packing.
  expect([await result, steps]).toEqual([{ ok: false, error }, []]);
});

test('a changed bundle, a missing one, a missing key, a missing setting and another system are refused', async () => {
  const app = makeBundle(home, '0.2.0');
  const error = async (changed = {}) => {
    const result = await publishUpdate({ app, releases, platform: 'darwin', runTool, ...changed });
    return result.ok || result;
  };
  writeFileSync(join(app, 'changed'), '');
  expect(await error()).toEqual({ ok: false, error: 'sign' });
  expect(await error({ app: `${app}-none` })).toEqual({ ok: false, error: 'app' });
  expect(await error({ platform: 'linux' })).toEqual({ ok: false, error: 'mac' });
  set({ updateKey: 'other' });
  expect(await error()).toEqual({ ok: false, error: 'key' });
  set({ updateSsh: '', updateKey: '' });
  expect(await error()).toEqual({ ok: false, error: 'notSet', detail: 'updateSsh, updateKey' });
});

test('what fails on the way is told, and the earlier feed stays served', async () => {
  await publish('0.1.0').result;
  // Replaces scp alone; the other tools in the folder stay as they were.
  installTools(home, { scp: 'echo "host: no space left" >&2; exit 1' });
  expect(await publish('0.2.0').result).toEqual({ ok: false, error: 'send', detail: 'host: no space left' });
  // The copying failed before any rename, so the old feed was not touched.
  expect(await serverVersion()).toBe('0.1.0');
  expect(readdirSync(join(home, 'tmp'))).toEqual([]);
});

test('a host that serves another version, or nothing readable, is found out', async () => {
  // Both tools succeed without doing anything, so sending looks fine and the final question to the
  // host has to find the old version.
  installTools(home, { ssh: ':', scp: ':' });
  mkdirSync(served, { recursive: true });
  writeFileSync(join(served, 'latest.json'), '{"version":"0.1.0"}');
  expect(await publish('0.2.0').result).toEqual({
    ok: false,
    error: 'check',
    version: '0.2.0',
    got: '0.1.0',
  });
  writeFileSync(join(served, 'latest.json'), '<html>');
  expect(await serverVersion()).toBe('');
  set({ updateHost: '' });
  expect(await serverVersion()).toBe('');
});
