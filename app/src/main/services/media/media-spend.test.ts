/*
 * Checks the spend gate through its public calls and through the file it writes. `openGate` gives
 * each test a gate of its own in a fresh folder, so sums, holds and permits don't leak between
 * tests. A probe with `refusal` releases its money at once, while `hold` keeps it until the test
 * pays or releases it. Unless a test sets other limits, a day allows 5 dollars and a run above 0.3
 * needs a permit.
 */
import { mkdirSync, readdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import type { Section } from '../../../shared/media/runs.ts';
import { setCrashHold } from '../../core/crash-hold.ts';
import { t } from '../../core/i18n.ts';
import { configureMediaAccount } from './media-account.ts';
import { createSpendGate, type SpendHold } from './media-spend.ts';
import { localDay } from './spend-book.ts';
import { jsonAt, put } from './testing/studio.ts';

// Runs after a failed test too, so a frozen clock can't reach the next one.
afterEach(() => void vi.useRealTimers());

function openGate(limits: object = {}) {
  const folder = tempFolder();
  vi.stubEnv('VARNOLT_USER_DATA', folder);
  configureMediaAccount({ isOwner: () => true });
  const gate = createSpendGate(() => folder);
  gate.writeLimits(limits);
  const ask = (cost: number, permit?: string, section: Section = 'photo') =>
    gate.holdSpend(section, cost, permit, { each: cost, total: cost, count: 1 });
  // Releasing at once means that a probe which passes leaves nothing held, so probes can follow
  // each other without adding up.
  const refusal = (...asked: Parameters<typeof ask>) => {
    const answer = ask(...asked);
    return 'refuse' in answer ? answer.refuse : answer.done();
  };
  const hold = (...asked: Parameters<typeof ask>) => ask(...asked) as SpendHold;
  return { ...gate, folder, refusal, hold, spendFile: join(folder, 'media-spend.json') };
}

test('money in flight counts against the day, and what was not paid comes back', () => {
  const { hold, refusal } = openGate({ threshold: 50 });
  hold(4.8).pay(4.8);
  const running = hold(0.15, '', 'sound');
  // 4.8 paid and 0.15 held make 4.95, and 0.1 more would be 5.05.
  expect(refusal(0.1)).toEqual({
    ok: false,
    limit: true,
    error: t('main.mstudio.dayLimit', { spent: '4,95', daily: '5,00' }),
  });
  expect(refusal(0.05)).toBeUndefined();
  // 0.06 more is refused and adds nothing to the hold, so 0.05 still fits and fills the day to
  // exactly 5.
  expect([running.widen(0.06)?.limit, running.widen(0.05), refusal(0.001)?.limit]).toEqual([
    true,
    undefined,
    true,
  ]);
  running.done();
  // The second release finds nothing left. If it gave back the amount twice, other runs' money
  // would be freed.
  running.done();
  expect([refusal(0.2), refusal(0.201)?.limit]).toEqual([undefined, true]);
});

test("a section's own limit holds beside the day's, whatever the permit", () => {
  const { hold, refusal, offer } = openGate({ sections: { photo: 1 } });
  // A run may cost more than it held: the full 0.95 is booked, though just 0.1 had been held.
  hold(0.1).pay(0.95);
  const { permit } = offer('photo', 0.5);
  // The permit is good, but limits are tested before it: 0.95 + 0.5 is above 1, though far below
  // the day's 5.
  expect(refusal(0.5, permit)?.error).toBe(
    t('main.mstudio.sectionLimit', { section: 'Фото', spent: '0,95', daily: '1,00' }),
  );
  expect(refusal(0.3, '', 'video')).toBeUndefined();
});

test('a dear run needs a permit of its section, which pays for its amount once and for half an hour', () => {
  const { refusal, offer } = openGate();
  expect(refusal(0.3)).toBeUndefined();
  const { permit, needConfirm, quote } = refusal(0.301) ?? {};
  expect([needConfirm, quote?.total]).toEqual([true, 0.301]);
  const needsCard = (...asked: Parameters<typeof refusal>) => refusal(...asked)?.needConfirm === true;
  // The order matters. The wrong section and the higher amount leave the permit untouched, the
  // third call uses it up, and the fourth finds it gone.
  expect([
    needsCard(0.301, permit, 'video'),
    needsCard(0.302, permit),
    needsCard(0.301, permit),
    needsCard(0.301, permit),
  ]).toEqual([true, true, false, true]);

  const offered = () => offer('photo', 1, 'a job').permit;
  const first = offered();
  // The same job gets the same permit again, so a card listed twice keeps a valid one.
  expect(offered()).toBe(first);
  vi.useFakeTimers({ now: Date.now() + 31 * 60_000 });
  expect(needsCard(1, first)).toBe(true);
  const second = offered();
  // These offers have no key, so each makes a new permit. 300 of them push out the older one,
  // although its time isn't over.
  for (let n = 0; n < 300; n++) offer('photo', 1);
  expect(needsCard(1, second)).toBe(true);
});

test.each([Number.NaN, -1, Infinity, '0.1'])('a price of %s is refused', (cost) => {
  const { refusal, autoOk } = openGate();
  // `autoOk` needs its own check: NaN and -1 aren't above the threshold, so the price test alone
  // stops them.
  expect([refusal(cost as number)?.error, autoOk('photo', cost as number)]).toEqual([
    t('main.mstudio.badPrice'),
    false,
  ]);
});

test('nothing is paid while a crash waits for the person', () => {
  setCrashHold(true);
  onTestFinished(() => setCrashHold(false));
  expect(openGate().refusal(0.01)).toEqual({ ok: false, limit: true, error: t('main.errnet.hold') });
});

test('a sum that could not be written still counts, and is written later', () => {
  vi.useFakeTimers();
  const { hold, refusal, folder, spendFile } = openGate();
  const running = hold(0.1);
  // With the folder gone, the payment below can't be written and lives in memory alone.
  rmSync(folder, { recursive: true });
  running.pay(4.9);
  running.done();
  expect(refusal(0.2)?.limit).toBe(true);
  mkdirSync(folder);
  vi.runOnlyPendingTimers();
  hold(0.1).pay(0.1);
  // 4.9 from the failed write and 0.1 paid afterwards.
  expect(jsonAt(spendFile)).toEqual({ days: { [localDay()]: { photo: 5 } } });
});

test('the older file is read, fourteen days are kept, and a broken file is set aside', () => {
  const { hold, spendState, spendFile, folder } = openGate();
  // The older shape has no sections, so its sum is kept under `other` and still counts for the
  // day.
  put(spendFile, { day: localDay(), spent: 1.5 });
  hold(0.1, '', 'video').pay(0.1);
  expect(jsonAt(spendFile)).toEqual({ days: { [localDay()]: { other: 1.5, video: 0.1 } } });

  put(spendFile, {
    days: Object.fromEntries(Array.from({ length: 20 }, (_, n) => [localDay(n), { sound: n, photo: -9 }])),
  });
  hold(0.1).pay(0.1);
  expect(Object.keys(jsonAt(spendFile).days)).toHaveLength(14);
  // Day n has n dollars of sound, and the negative photo sums are dropped. Otherwise they would
  // make room for more spending.
  expect(spendState()).toMatchObject({
    today: 0.1,
    week: [0.1, 1, 2, 3, 4, 5, 6].map((total) => ({ total })),
  });

  put(spendFile, '{"days": {');
  hold(0.1).pay(0.1);
  // The unreadable file is kept beside the new one.
  expect(readdirSync(folder).filter((name) => name.startsWith('media-spend'))).toHaveLength(2);
});

test('limits are taken from texts, capped, and kept where the new value is no price', () => {
  const { writeLimits, spendState } = openGate({ daily: 7 });
  writeLimits({ threshold: '80', daily: -1, sections: { photo: '0.12345', video: 'much' } });
  expect(spendState()).toMatchObject({
    threshold: 50,
    daily: 7,
    sections: { photo: 0.123, video: 0, sound: 0 },
  });
  // Without an owner the state carries no limits or sums.
  configureMediaAccount({});
  expect(spendState()).toEqual({ owner: false, credits: false });
});
