/*
 * Tests the box against real key and blob files in a temp folder. `start` imports the module anew,
 * which plays a restart: what it knew in memory is gone and only the disk remains. On that rest
 * the tests of reading back, of a damaged key and of the migration over several starts. The last
 * one kills a real child process in the middle of its writing.
 */
import { type ChildProcess, spawn } from 'node:child_process';
import { readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { build } from 'esbuild';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { writeFileAtomic } from '../files/index.ts';

let dir: string;
beforeEach(() => {
  dir = tempFolder();
  vi.stubEnv('VARNOLT_USER_DATA', dir);
});
afterEach(() => void vi.unstubAllEnvs());

/** The module as a newly started workspace has it. */
function start() {
  // Without the reset, the import would return the same module with its remembered key and folder,
  // possibly those of an earlier test.
  vi.resetModules();
  return import('./secret-box.ts');
}
const put = (name: string, content: string | Buffer) => writeFileSync(join(dir, name), content);
const read = (name: string) => readFileSync(join(dir, name));

test('a secret can be read after a restart, and only unchanged', async () => {
  const { box } = await start();
  expect(box.isEncryptionAvailable()).toBe(true);
  expect(read('secret-box.key').toString()).toMatch(/^[0-9a-f]{64}$/);
  expect(statSync(join(dir, 'secret-box.key')).mode & 0o777).toBe(0o600);
  const blob = box.encryptString('ключ');
  // 33 bytes of head are 5 magic, 12 vector and 16 tag; the four Cyrillic letters take 8 bytes.
  expect([blob.length, blob.toString('latin1', 0, 5)]).toEqual([33 + 8, 'VNTB1']);
  // A fresh random vector makes equal secrets look different when stored.
  expect(box.encryptString('ключ').equals(blob)).toBe(false);

  // A line break added by an editor must not damage the key.
  put('secret-box.key', `${read('secret-box.key')}\n`);
  const later = (await start()).box;
  expect(later.decryptString(blob)).toBe('ключ');
  // Starts behind the magic: a change there would send the blob to the legacy store instead of
  // failing the tag check.
  for (let at = 5; at < blob.length; at += 1) {
    const changed = Buffer.from(blob);
    changed[at] = (changed[at] ?? 0) ^ 1;
    expect(() => later.decryptString(changed)).toThrow();
  }
});

test('a damaged key is refused, left as it is, and works again once mended', async () => {
  // Decodes to a single byte, since the odd last digit is dropped, and so fails the length check.
  put('secret-box.key', 'abc');
  const { box } = await start();
  expect(box.isEncryptionAvailable()).toBe(false);
  expect(() => box.encryptString('x')).toThrow('SECRET_BOX_KEY_DAMAGED');
  expect(read('secret-box.key').toString()).toBe('abc');
  // The same module instance takes the mended key, because a damaged one was never remembered.
  put('secret-box.key', 'ab'.repeat(32));
  expect(box.decryptString(box.encryptString('x'))).toBe('x');
});

const oldStore = {
  decryptString(blob: Buffer) {
    if (!blob.toString().startsWith('old:')) throw new Error('refused');
    return blob.toString().slice(4);
  },
};

test('secrets of earlier builds move into the box; what stays unreadable is set aside on the third start', async () => {
  put('github.token.enc', 'old:token');
  put('control-seal.key', 'old:seal');
  put('bad.enc', 'foreign');
  const run = async () => {
    const module = await start();
    // Must come before the migration; with no store configured, all three files would count as
    // unreadable.
    module.configure({ safeStorage: oldStore });
    return { ...module, result: module.migrateLegacy(writeFileAtomic) };
  };
  const first = await run();
  expect(first.result).toEqual({ state: 'PARTIAL', failed: ['bad.enc'] });
  expect(first.box.decryptString(read('github.token.enc'))).toBe('token');
  expect(first.box.decryptString(read('control-seal.key'))).toBe('seal');
  const switches: string[] = [];
  const app = { commandLine: { appendSwitch: (name: string) => switches.push(name) } };
  // No mark exists after a partial run, so this must add no switch; the empty list is checked
  // further down.
  first.avoidKeychainIfMigrated(app);
  // The two moved secrets now carry the box's magic and are skipped; only bad.enc raises the count
  // to 2.
  expect([(await run()).result.state, read('secret-box.migrated.tries').toString()]).toEqual([
    'PARTIAL',
    '2',
  ]);
  expect((await run()).result).toEqual({ state: 'MIGRATED', archived: ['bad.enc'] });
  expect(read('legacy-keychain-unreadable/bad.enc').toString()).toBe('foreign');
  expect(readdirSync(dir)).not.toContain('secret-box.migrated.tries');
  const last = await run();
  expect([last.result, switches]).toEqual([{ state: 'DONE' }, []]);
  last.avoidKeychainIfMigrated(app);
  expect(switches).toEqual(['use-mock-keychain']);
});

/** Seals one secret after the other and names each once it is stored. */
const SEALER = `
  import { box } from './secret-box.ts';
  import { writeFileAtomic } from '../files/index.ts';
  for (let n = 0; ; n += 1) {
    writeFileAtomic(process.env.VARNOLT_USER_DATA + '/' + n + '.enc', box.encryptString('secret ' + n), { mode: 0o600 });
    process.stdout.write(n + ' ');
  }`;

test('killed while sealing: every confirmed secret can be read', async () => {
  const program = join(dir, 'sealer.mjs');
  // The child is plain Node running one file, so the TypeScript modules are bundled into it first.
  await build({
    stdin: { contents: SEALER, resolveDir: import.meta.dirname, loader: 'ts' },
    outfile: program,
    bundle: true,
    platform: 'node',
    format: 'esm',
  });
  // Milliseconds from a piece of output to the kill, varied so that it strikes at different
  // moments of the work.
  for (const delay of [0, 0, 1, 5, 20]) {
    const child: ChildProcess = spawn(process.execPath, [program], { stdio: ['ignore', 'pipe', 'inherit'] });
    let confirmed = '';
    child.stdout?.on('data', (data) => {
      confirmed += data;
      setTimeout(() => child.kill('SIGKILL'), delay);
    });
    // 'close' comes after the output stream has ended, so `confirmed` is complete.
    await new Promise((resolve) => child.on('close', resolve));
    const { box } = await start();
    // The piece after the last space is empty or a number cut short: '0 1 2' confirms only 0 and
    // 1.
    const stored = confirmed.split(' ').slice(0, -1);
    expect(stored.length).toBeGreaterThan(0);
    for (const n of stored) expect(box.decryptString(read(`${n}.enc`))).toBe(`secret ${n}`);
  }
});
