/*
 * The tests run a device registry against a real file in a temporary folder, with a clock and a
 * disk state that they set by hand. Each test takes its registry from desk(), then changes `at`
 * and reads the effect in the registry's answers. Calling start() again opens another registry on
 * the same folder, which shows what was written rather than what is only held in memory.
 */
import { readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { Line } from '../../../../test/doubles/bot.ts';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { createDeviceRegistry } from './ovrel-remote-devices.ts';

function desk() {
  const at = { dir: tempFolder(), now: 1000, isFull: false };
  // Both functions read `at` when they are called, so a change reaches a registry that is already
  // open. Nothing can be created below /dev/null, which is no folder, so every write there fails.
  const start = () =>
    createDeviceRegistry({ getUserDataDir: () => (at.isFull ? '/dev/null/x' : at.dir), now: () => at.now });
  const registry = start();
  const code = (): string => (registry.beginPairing() as Line).code;
  const pair = (): string => (registry.completePairing({ code: code(), pin: '1234' }) as Line).deviceId;
  return { at, start, registry, code, pair, file: join(at.dir, 'ovrel-remote-devices.json') };
}

test('a code serves once, for ten minutes, and dies of five wrong guesses', () => {
  const { at, registry, code, file } = desk();
  const tryWith = (typed: string, pin = '1234') =>
    (registry.completePairing({ code: typed, pin }) as Line).reason;
  const guessed = code();
  // The fifth miss drops the code itself, so even the right one is then answered with bad-code.
  for (let miss = 0; miss < 5; miss++) tryWith('AAAA-AAAA');
  expect([registry.hasCode(), tryWith(guessed)]).toEqual([false, 'bad-code']);
  const late = code();
  at.now += 600_001;
  expect(tryWith(late)).toBe('code-expired');
  const good = code();
  expect(readFileSync(file, 'utf8')).not.toContain(good);
  // Expiry needs a time later than expiresAt: at exactly 600,000 ms the code still serves, while
  // 600,001 above was too late.
  at.now += 600_000;
  // The calls run in order: a malformed PIN leaves the code usable, the second call pairs and has
  // no reason, and the third finds the code spent.
  expect([tryWith(good, '123'), tryWith(good), tryWith(good)]).toEqual(['bad-pin', undefined, 'bad-code']);
  expect(statSync(file).mode & 0o777).toBe(0o600);
});

test('the wait doubles with each wrong PIN, and the eighth locks the phone across restarts', () => {
  const { at, start, registry, pair } = desk();
  const id = pair();
  // The seventh wait would be 64 seconds and is cut to 60.
  for (const seconds of [1, 2, 4, 8, 16, 32, 60]) {
    expect(registry.verifyPin(id, '0000')).toEqual({ ok: false, reason: 'wrong-pin' });
    // The right PIN is refused during the wait, and asking does not count as a miss.
    expect(start().verifyPin(id, '1234')).toEqual({
      ok: false,
      reason: 'delay',
      retryAfterMs: seconds * 1000,
    });
    at.now += seconds * 1000;
  }
  // The number 1234 is not the text '1234', so it counts as the eighth miss.
  expect(registry.verifyPin(id, 1234)).toEqual({ ok: false, reason: 'locked' });
  const restarted = start();
  expect(restarted.verifySignature(id, '', '')).toEqual({ ok: false, reason: 'locked' });
  restarted.unlockDevice(id);
  expect(restarted.verifyPin(id, '1234')).toEqual({ ok: true });
  restarted.revokeDevice(id);
  expect(start().verifyPin(id, '1234')).toEqual({ ok: false, reason: 'revoked' });
});

test('a clock that is set back locks nobody out', () => {
  const { at, registry, pair } = desk();
  at.now = 86_400_000;
  const id = pair();
  registry.verifyPin(id, '0000');
  // nextPinAt is now 86,401,000, so 86,400,000 ms seem to remain. That is beyond the longest
  // possible wait, and the registry ignores it.
  at.now = 1000;
  expect(registry.verifyPin(id, '1234')).toEqual({ ok: true });
});

test('on a full disk access narrows and never widens, and what is narrowed is written once there is room', () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const { at, start, registry, code, pair } = desk();
  const id = pair();
  const typed = code();
  registry.setSwitches({ remoteEnabled: true });
  at.isFull = true;
  const failed = { ok: false, reason: 'store-write-failed' };
  const off = { ...failed, switches: { remoteEnabled: false } };
  expect(registry.completePairing({ code: typed, pin: '1234' })).toEqual(failed);
  expect(registry.setSwitches({ remoteEnabled: false })).toEqual({ ...off, changed: true });
  expect(registry.setSwitches({ remoteEnabled: true })).toEqual({ ...off, changed: false });
  expect(registry.revokeDevice(id)).toEqual({ ...failed, changed: true });
  // The phone whose pairing was not written is absent, while the unwritten revocation already
  // shows.
  expect(registry.listDevices()).toEqual([
    { deviceId: id, label: '', createdAt: 1000, revokedAt: 1000, locked: false, pinFails: 0 },
  ]);
  // The disk stays full for the first ten seconds, so a retry has to outlast failures before it
  // succeeds.
  vi.advanceTimersByTime(10_000);
  at.isFull = false;
  vi.advanceTimersByTime(10_000);
  expect([start().verifyPin(id, '1234'), start().getSwitches()]).toEqual([
    { ok: false, reason: 'revoked' },
    { remoteEnabled: false },
  ]);
});

test('a broken record is dropped alone; a file that cannot be read is set aside', () => {
  const { at, start, pair, file } = desk();
  const [, kept] = [pair(), pair()];
  const whole = readFileSync(file, 'utf8');
  // Only the first match is replaced, so the first record gets a key of odd length and the second
  // stays whole.
  writeFileSync(file, whole.replace('"keyHex":"', '"keyHex":"0'));
  expect(start().listDevices()).toMatchObject([{ deviceId: kept }]);
  // Without its last character the file is no longer valid JSON. The write that follows must not
  // destroy that text, whatever name it is kept under.
  writeFileSync(file, whole.slice(0, -1));
  start().setSwitches({ remoteEnabled: true });
  expect(readdirSync(at.dir).map((name) => readFileSync(join(at.dir, name), 'utf8'))).toContain(
    whole.slice(0, -1),
  );
});
