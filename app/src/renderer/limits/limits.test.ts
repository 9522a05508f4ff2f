// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest';
import { el } from '../base/el.ts';
import { setUiLang } from '../base/i18n.ts';
import { codexInstances, xInst } from '../state/windows.ts';
import { claudeUsageForRing, forgetClaudeLimits, updateClaudeLimitBanner } from './claude-limit-banner.ts';
import { updateCodexLimitBanner } from './codex-limit-banner.ts';
import { scheduleLimitStaleTimer } from './stale-timer.ts';
import { buildClaudeUsagePanel, buildCodexUsagePanel, claudeUsageView } from './usage-panel.ts';

let day = 0;
/**
 * What the faked bridge will answer; a test sets it before it calls.
 */
let limits: object | null;
/**
 * Never reset between tests, so a test compares it with an earlier reading.
 */
let asked = 0;
let usage: object | null;

beforeEach(() => {
  // Each test has its own day: an answer is kept for a minute.
  day += 1;
  // The clock and the timers move together here, so advancing them both ages a kept answer and
  // fires the timer for a period's end.
  vi.useFakeTimers({ now: Date.UTC(2025, 0, day, 12) });
  // The modules are loaded once, so their cached answers outlive a test; this clears only what was
  // stored.
  localStorage.clear();
  usage = null;
  codexInstances.clear();
  Object.assign(window, {
    sundrel: {
      codexModels: () => [
        { id: 'big', name: 'Big', ru: 'limit.link', lim: 'limit.link' },
        { id: 'own', name: 'Own', ru: 'limit.link', lim: 'limit.link', limitId: 'own-group' },
      ],
      setUiLang: async () => {},
      claudeUsage: async () => usage,
      codexLimits: async () => {
        asked += 1;
        return limits;
      },
    },
  });
  setUiLang('en');
  const col = el('div', 'agent-col', el('div', 'composer-row', el('div', 'composer')));
  Object.assign(col.dataset, { agent: 'codex', instanceId: 'codex-1' });
  document.body.replaceChildren(col);
  // This model has no limitId, so the default group counts for it.
  xInst('codex-1').cfg = { model: 'big' };
  // Vitest runs a function returned from beforeEach after the test.
  return () => void vi.useRealTimers();
});

/** Counted from the start of the test's day, so that it stays the same. */
const inDays = (days: number): number => Date.UTC(2025, 0, day + days, 12) / 1000;
const banner = () => document.querySelector('.limit-banner > span')?.textContent ?? null;
async function shownAt(primary: number, secondary = 0, resetsAt = inDays(1)): Promise<string | null> {
  // Longer than the minute an answer is kept, so each call here asks anew.
  await vi.advanceTimersByTimeAsync(61_000);
  // A week: 7 × 24 × 60 minutes are 10,080.
  const week = { usedPercent: secondary, windowDurationMins: 10_080, resetsAt };
  limits = { primary: { usedPercent: primary, windowDurationMins: 300, resetsAt }, secondary: week };
  await updateCodexLimitBanner();
  return banner();
}
const close = () => (document.querySelector('.limit-banner .t-x') as HTMLElement).click();

test('a banner warns from 80 %, names the worst limit, and what is closed stays closed until it gets worse', async () => {
  expect(await shownAt(79)).toBeNull();
  expect(await shownAt(85)).toMatch(/^85% of the five-hour limit used, renews in/);
  close();
  // 85 % and 89 % share a step, so the sub still equals the closed one; 92 % has another.
  expect([banner(), await shownAt(89)]).toEqual([null, null]);
  expect(await shownAt(92)).toContain('92%');
  close();
  // The warning was closed at 92 % with the step bad, and 100 % in the same period gives the same
  // sub.
  expect(await shownAt(100)).toBeNull();
  // Another end of the period makes another sub, so the closed warning returns.
  expect(await shownAt(100, 0, inDays(2))).toMatch(/^Five-hour limit used up/);
  expect(await shownAt(85, 100, inDays(3))).toMatch(/^Weekly limit used up/);
  close();
  // With the weekly limit closed, the five-hour one from the same answer takes its place, in the
  // same element.
  expect(banner()).toContain('85%');
  expect(document.querySelectorAll('.limit-banner')).toHaveLength(1);
});

test('a limit whose period ends leaves by itself; without an answer nothing is shown', async () => {
  const now = Date.now() / 1000;
  expect(await shownAt(100, 0, now + 200)).toContain('used up');
  // shownAt has already spent 61 of the 200 seconds. The remaining 139, and the extra second of
  // the timer, are over well within this step.
  await vi.advanceTimersByTimeAsync(200_000);
  expect(banner()).toBeNull();
  expect(await shownAt(100)).toContain('used up');
  await vi.advanceTimersByTimeAsync(61_000);
  limits = null;
  await updateCodexLimitBanner();
  expect(banner()).toBeNull();
});

test('a model with limits of its own shows those; one answer serves a minute', async () => {
  xInst('codex-1').cfg = { model: 'own' };
  const group = { limitName: 'Own model', primary: { usedPercent: 95, windowDurationMins: 300 } };
  limits = { rateLimitsByLimitId: { codex: { primary: { usedPercent: 10 } }, 'own-group': group } };
  const before = asked;
  await updateCodexLimitBanner();
  await updateCodexLimitBanner();
  // The second call falls within the minute, so the count rises by one. The default group, at 10
  // %, plays no part.
  expect([banner(), asked - before]).toEqual([expect.stringMatching(/^Own model · 95%/), 1]);
});

test('a far reset never overflows the timer', () => {
  const fire = vi.fn();
  // 40 days are 3,456,000,000 ms, more than the 2,147,483,647 a timer can hold. The wait is cut to
  // that number: silent one millisecond before it, fired on it.
  scheduleLimitStaleTimer(undefined, Date.now() / 1000 + 40 * 86_400, fire);
  vi.advanceTimersByTime(2 ** 31 - 2);
  expect(fire).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1);
  expect(fire).toHaveBeenCalledOnce();
});

test('a report of Claude warns above its field, with the shares when they are known, until it is over', async () => {
  // The column is set up as a Codex window; this turns it into one where the Claude banner is
  // drawn.
  (document.querySelector('.agent-col') as HTMLElement).dataset.agent = 'claude';
  const report = (rateLimitType: string, status: string, resetsAt = inDays(1)) =>
    updateClaudeLimitBanner({ rateLimitType, status, resetsAt });
  await report('five_hour', 'allowed');
  expect(banner()).toBeNull();
  await report('five_hour', 'allowed_warning');
  // The usage is still null, so the text names the limit and has no shares.
  expect(banner()).toBe('Five-hour limit nearly used up, renews in 24 h 0 min');

  // That null is kept for a minute too; only after it does the next report fetch the percentages.
  await vi.advanceTimersByTimeAsync(61_000);
  usage = {
    limits: [
      { kind: 'session', percent: 91 },
      { kind: 'weekly_all', percent: 100 },
    ],
  };
  await report('seven_day', 'rejected', inDays(2));
  // The two days have lost 61 seconds, which leaves 47 h 58 min in whole minutes.
  expect(banner()).toBe('Used: 5 h 91% · week 100%, renews in 47 h 58 min');
  expect(document.querySelector('.limit-banner b')?.textContent).toBe('week 100%');
  close();
  // The redraw after closing is asynchronous; advancing by nothing lets its promises settle.
  await vi.advanceTimersByTimeAsync(0);
  expect(document.querySelector('.limit-banner b')?.textContent).toBe('5 h 91%');
  const full = usage;
  // These percentages carry no end of their own, so they would go on warning after the report's
  // period. When the timer refreshes, the null answer replaces them.
  usage = null;
  await vi.advanceTimersByTimeAsync(24 * 3_600_000);
  expect(banner()).toBeNull();
  usage = full;
  await vi.advanceTimersByTimeAsync(61_000);
  // The closed warning ended on another day, so this report has a new sub and is shown.
  await report('seven_day', 'rejected', inDays(9));
  expect(banner()).toContain('week 100%');
});

test('with another login the used-up limit of the former one is gone', async () => {
  (document.querySelector('.agent-col') as HTMLElement).dataset.agent = 'claude';
  await updateClaudeLimitBanner({ rateLimitType: 'seven_day', status: 'rejected', resetsAt: inDays(5) });
  expect(banner()).toContain('renews in');
  forgetClaudeLimits();
  // Forgetting the limits starts a refresh that nobody awaits; this lets it finish.
  await vi.advanceTimersByTimeAsync(0);
  expect(banner()).toBeNull();
});

test('a weekly limit at 75 % warns before the engine does; closed, it returns at 90 %', async () => {
  (document.querySelector('.agent-col') as HTMLElement).dataset.agent = 'claude';
  // From here the report below, which ends on day 29, is over, while the percentages run until day
  // 33.
  vi.setSystemTime(inDays(30) * 1000);
  const weekAt = async (percent: number) => {
    usage = {
      limits: [{ kind: 'weekly_all', percent, resets_at: new Date(inDays(33) * 1000).toISOString() }],
    };
    // Past the minute, so the ring's call loads the new percentage.
    await vi.advanceTimersByTimeAsync(61_000);
    await claudeUsageForRing();
    // The ring's call returns before the banner is redrawn.
    await vi.advanceTimersByTimeAsync(0);
    return banner();
  };
  // A report whose period is over hides no warning of its type.
  await updateClaudeLimitBanner({
    rateLimitType: 'seven_day',
    status: 'allowed_warning',
    resetsAt: inDays(29),
  });
  expect(await weekAt(69)).toBeNull();
  expect(await weekAt(75)).toContain('week 75%');
  close();
  expect(await weekAt(89)).toBeNull();
  expect(await weekAt(90)).toContain('week 90%');
  // At 90 % the status is still a warning, but the usage level has gone from warn to bad. That
  // changes the sub, which brings the banner back, and gives the two different class names.
  expect(document.querySelector('.limit-banner')?.className).toContain('warn used-bad');
});

const claude = (...rows: [percent: number, severity?: string][]) => ({
  limits: rows.map(([percent, severity]) => ({ kind: 'session', percent, severity })),
});

// In the second row the alert speaks of 75 %, the highest share, while the critical limit at 60 %
// makes the whole panel bad.
test.each([
  [claude([40]), undefined, 'ok'],
  [claude([75], [60, 'critical']), ['warn', 'nearly used up: 75%'], 'bad'],
  [claude([95]), ['bad', 'nearly used up: 95%'], 'bad'],
  [claude([100]), ['bad', 'is used up'], 'bad'],
])('the panel of %j warns of the busiest limit', (data, alert, level) => {
  const view = claudeUsageView(data);
  expect(view.alert).toEqual(alert && { level: alert[0], text: expect.stringContaining(alert[1] ?? '') });
  expect(buildClaudeUsagePanel(data)?.level).toBe(level);
});

test('a panel has a bar for each limit, and is none without limits', () => {
  // A share given as text is not a number and gets no bar.
  const text = { usedPercent: '50' };
  const panel = buildCodexUsagePanel({
    rateLimitsByLimitId: {
      own: { primary: { usedPercent: 1 }, secondary: text },
      codex: { primary: { usedPercent: 71 } },
    },
  });
  const bars = [...(panel?.node.querySelectorAll<HTMLElement>('.level') ?? [])];
  // The default group comes first though it was given last, and has no group name. The 1 % of the
  // other is drawn as 2%.
  expect(bars.map((bar) => [bar.ariaLabel, bar.className, bar.style.getPropertyValue('--part')])).toEqual([
    ['5 hours', 'level warn', '71%'],
    ['own · 5 hours', 'level ok', '2%'],
  ]);
  expect([buildCodexUsagePanel(null), buildClaudeUsagePanel({})]).toEqual([undefined, undefined]);
});
