/*
 * Runs the real install scripts against a local web service, with a temporary folder as the home.
 * Each test publishes its files in a map that the service answers from, and the written
 * services.json points the installer there. What counts is the result, the addresses asked for and
 * the files the scripts leave behind.
 */
import { execFileSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type LoopbackService, serve } from '../../../../test/loopback-service.ts';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { engineBin, install, installed } from './engine-install.ts';

// The machine that runs the tests may have the programs in its own folders.
const isInstalled = (program: string) => existsSync(join(home, '.local/bin', program));
/**
 * Fixes system and processor, so the tests take the same path on every machine.
 */
const mac = { platform: 'darwin', arch: 'arm64', timeoutMs: 200_000, isInstalled };
const archive = 'codex-aarch64-apple-darwin';

let home: string;
let service: LoopbackService;
let files: Record<string, string | Buffer>;
let asked: string[];

beforeEach(async () => {
  home = tempFolder();
  vi.stubEnv('HOME', home);
  vi.stubEnv('VARNOLT_USER_DATA', join(home, 'data'));
  files = {};
  asked = [];
  // A path that no test has published answers 404, and each request is noted in order.
  service = await serve((request, response) => {
    const body = files[request.url ?? ''];
    asked.push(request.url ?? '');
    response.writeHead(body === undefined ? 404 : 200).end(body);
  });
  const { url } = service;
  const services = {
    claudeDownload: `${url}/install.sh`,
    claudeChecksum: `${url}/install.sum`,
    codexDownload: url,
    codexChecksum: `${url}/sums`,
  };
  mkdirSync(join(home, 'data'));
  writeFileSync(join(home, 'data/services.json'), JSON.stringify(services));
});
afterEach(() => {
  service.close();
  vi.useRealTimers();
  vi.unstubAllEnvs();
});

const sum = (data: string | Buffer) => createHash('sha256').update(data).digest('hex');

/**
 * The checksum fits the script unless a test passes another one.
 */
function publish(script: string, checksum = sum(script)) {
  files['/install.sh'] = script;
  files['/install.sum'] = checksum;
}

test('one press installs the Codex program, a second press joins it', async () => {
  // The machine may have its own Codex, and then engineBin would not throw.
  if (!installed('codex')) {
    expect(() => engineBin('codex')).toThrow(expect.objectContaining({ notInstalled: true }));
  }
  writeFileSync(join(home, archive), '#!/bin/sh\n');
  const packed = execFileSync('tar', ['-czf', '-', '-C', home, archive]);
  files[`/${archive}.tar.gz`] = packed;
  // Another file's line stands first and the right sum is in capitals, so the entry must be found
  // by name and compared without regard to case.
  files['/sums'] = `${sum('other')}  other.tar.gz\n${sum(packed).toUpperCase()}  ${archive}.tar.gz\n`;
  expect(await Promise.all([install('codex', mac), install('gpt', mac)])).toEqual([
    { ok: true },
    { ok: true },
  ]);
  // Both agents need the same program, and a single pair of requests shows that the second call
  // started no installer.
  expect(asked).toEqual([`/${archive}.tar.gz`, '/sums']);
  // Gemini needs no program here, so it counts as installed.
  expect([installed('codex'), installed('gemini')]).toEqual([true, true]);
});

test('the Claude installer runs only when its checksum fits', async () => {
  const script = 'mkdir -p ~/.local/bin && echo x > ~/.local/bin/claude';
  publish(script, sum('something else'));
  expect(await install('claude', mac)).toEqual({
    ok: false,
    error: 'The checksum of the download does not match',
  });
  publish(script, '<html>not found</html>');
  expect(await install('claude', mac)).toMatchObject({ ok: false });
  // The script would have made this folder, so its absence shows that neither refused download
  // ran.
  expect(existsSync(join(home, '.local'))).toBe(false);
  publish(script);
  expect(await install('claude', mac)).toEqual({ ok: true });
});

test('a failing installer is told by its last words', async () => {
  publish(`for i in 1 2 3 4; do echo "line $i"; done; exit 7`);
  // Four lines were printed and only the last three are kept; with no output the exit code has to
  // do.
  expect(await install('claude', mac)).toEqual({ ok: false, error: 'line 2 line 3 line 4' });
  publish('exit 7');
  expect(await install('claude', mac)).toEqual({ ok: false, error: 'exit 7' });
});

test('an installer that hangs is ended with all it started', async () => {
  // The loop runs in a background child of the script, so the file "ended" appears only if the
  // signal reaches the whole group.
  publish(
    `(trap 'echo > ${home}/ended; exit' TERM; echo > ${home}/begun; while :; do sleep 0.05; done) & wait`,
  );
  // Faked before the install starts, so that its time limit hangs on the clock the test moves.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const result = install('claude', mac);
  await expect.poll(() => existsSync(join(home, 'begun'))).toBe(true);
  vi.advanceTimersByTime(mac.timeoutMs);
  expect(await result).toEqual({ ok: false, error: 'timeout' });
  await expect.poll(() => existsSync(join(home, 'ended'))).toBe(true);
});

test('other systems, other agents and missing addresses are refused', async () => {
  expect(await install('codex', { ...mac, platform: 'linux' })).toEqual({ ok: false, error: 'macOS only' });
  expect(await install('gemini', mac)).toEqual({ ok: false, error: 'unknown agent' });
  // Only the download address is set, and the error has to name the checksum setting too.
  writeFileSync(join(home, 'data/services.json'), '{"codexDownload":"http://127.0.0.1"}');
  expect(await install('codex', mac)).toMatchObject({ error: expect.stringContaining('codexChecksum') });
});
