/*
 * Feeds small sample answers to the Claude and Codex limit helpers and checks the windows, names,
 * levels and banner texts that come back. Waits are counted from one fixed moment, passed in as
 * the current time, so no result depends on the clock. The expected words are Russian and hold
 * only while the texts come in that language.
 */
import { expect, test } from 'vitest';
import {
  claudeAlarmWindow,
  claudeLimitBannerView,
  claudeLimitWindows,
  claudePlanName,
  limitStatus,
} from './claude-limits.ts';
import {
  codexLimitBannerText,
  codexLimitGroups,
  codexLimitLevel,
  codexResetsAtSec,
  codexWindowKind,
  codexWindowLabel,
  type WindowPosition,
} from './codex-limits.ts';
import { fmtResetTime, limitUsedLevel } from './limit-levels.ts';

const NOW = Date.UTC(2030, 0, 1);
/**
 * In seconds, as the reset fields hold them, while NOW is in milliseconds.
 */
const inHours = (hours: number) => NOW / 1000 + hours * 3600;
const older = {
  five_hour: { utilization: 12.4 },
  seven_day_opus: { utilization: 0 },
  seven_day_sonnet: { utilization: 3 },
};

test('Claude windows: the list, else the older fields; a window without a number is none', () => {
  const limits = [
    { kind: 'session', percent: 100.4, is_active: false },
    { kind: 'weekly_all', percent: -3, resets_at: '2030-01-02T00:00:00Z' },
    {
      kind: 'weekly_scoped',
      percent: 49.5,
      severity: 'critical',
      scope: { model: { display_name: 'Opus' } },
    },
    { kind: 'odd', percent: '7' },
    null,
  ];
  // 100.4 is held at 100, -3 is raised to 0, and 49.5 rounds to 50. The entry with the string '7'
  // and the null give no row. The older fields add nothing, since the list gave windows.
  const shown = claudeLimitWindows({ limits, ...older }).map((row) => [
    row.name,
    row.label,
    row.used,
    row.left,
    row.critical,
  ]);
  expect(shown).toEqual([
    ['5 часов', '5 ч', 100, 0, false],
    ['Неделя', 'нед.', 0, 100, false],
    ['Неделя · Opus', 'Opus', 50, 50, true],
  ]);
  // The only entry of the list has no percent, so the older fields are read. Opus at 0 gets no row
  // there, though a 0 from the list did above.
  const fallback = claudeLimitWindows({ limits: [{ kind: 'session' }], ...older });
  expect(fallback.map((row) => `${row.kind} ${row.model} ${row.used}`)).toEqual([
    'session  12',
    'weekly_scoped Sonnet 3',
  ]);
  expect(claudeLimitWindows(null)).toEqual([]);
});

test.each([
  ['five_hour', '5 ч', ''],
  ['seven_day', undefined, 'Недельный лимит'],
  ['seven_day_overage_included', 'сверх', ''],
  ['seven_day_opus', 'Opus', ''],
  ['seven_day_haiku', 'Sonnet', ''],
])('the report %s is about the window %s', (rateLimitType, label, name) => {
  const scoped = (model: string, percent: number) => ({ kind: 'weekly_scoped', model, percent });
  const limits = [
    { kind: 'session', percent: 1 },
    scoped('Opus', 5),
    scoped('Sonnet', 9),
    { kind: 'overage_included', percent: 2 },
  ];
  const view = claudeLimitBannerView({ rateLimitType, resetsAt: inHours(2) }, { limits }, NOW);
  // The list has no weekly_all, so 'seven_day' marks no row and the banner names the limit itself.
  // Haiku has no window either, but its mark falls on Sonnet, the fuller of the two models.
  expect(view.rows.find((row) => row.alarm)?.label).toBe(label);
  expect([view.name, view.reset]).toEqual([name, ', обновится через 2 ч 0 мин']);
  expect(claudeAlarmWindow([], rateLimitType)).toBeUndefined();
});

// A duration outweighs the position: 300 minutes are the five hours even as secondary. Without one
// the time left until the reset decides, and with neither the position does. 2880 minutes are two
// days, and one minute more already counts as a week.
test.each<[object, WindowPosition, string]>([
  [{ windowDurationMins: 300 }, 'secondary', '5 часов'],
  [{ windowMinutes: 10_080 }, 'primary', 'Неделя'],
  [{ window_minutes: 2880 }, 'primary', '2 дн.'],
  [{ window_minutes: 2881 }, 'primary', 'Неделя'],
  [{ window_minutes: 200 }, 'primary', '3 ч'],
  [{ window_minutes: 365 }, 'primary', '6 ч'],
  [{ resetsAt: inHours(100) }, 'primary', 'Неделя'],
  [{ resetsAt: 0, resets_at: inHours(20) }, 'primary', '20 ч'],
  [{ reset_after_seconds: 6 * 3600 }, 'secondary', '5 часов'],
  [{}, 'primary', '5 часов'],
  [{}, 'secondary', 'Неделя'],
])('the Codex window %j as %s is "%s"', (win, position, label) =>
  expect(codexWindowLabel(win, position, NOW)).toBe(label),
);

test('Codex groups: the default one first; what is no record is dropped', () => {
  const ids = (answer: Parameters<typeof codexLimitGroups>[0]) =>
    codexLimitGroups(answer).map((group) => group.limitId);
  expect(ids({ rateLimitsByLimitId: { b: {}, codex: { limitId: 'x' }, a: {}, c: 'text' } })).toEqual([
    'codex',
    'a',
    'b',
  ]);
  // An empty map still wins over the `primary` beside it, so the last answer has no groups.
  expect([ids({ primary: {} }), ids({}), ids(null), ids({ primary: {}, rateLimitsByLimitId: {} })]).toEqual([
    ['codex'],
    [],
    [],
    [],
  ]);
  expect([codexResetsAtSec({ reset_after_seconds: 0 }, NOW + 900), codexWindowKind(null, 'primary')]).toEqual(
    [NOW / 1000, { kind: '5h' }],
  );
});

test('banner texts say what is used and when it renews', () => {
  const win = { windowDurationMins: 10_080, resetsAt: inHours(49) };
  expect(codexLimitBannerText(win, 'primary', 100, NOW)).toBe(
    'Недельный лимит исчерпан, обновится через 2 дн. 1 ч',
  );
  expect(codexLimitBannerText({ window_minutes: 720 }, 'primary', 85.4, NOW)).toBe(
    'Израсходовано 85 % лимита на 12 ч',
  );
});

test('levels and waits at their edges', () => {
  expect([69, 70, 89, 90].map(limitUsedLevel)).toEqual(['ok', 'warn', 'warn', 'bad']);
  expect([79.9, 80, 99.9, 100].map((used) => codexLimitLevel(used).level)).toEqual([
    'ok',
    'warn',
    'warn',
    'bad',
  ]);
  expect(['rejected', 'allowed_warning', 'allowed'].map(limitStatus)).toEqual(['bad', 'warn', 'ok']);
  // Exactly 48 hours are still told in hours; one millisecond more switches to days. A time in the
  // past counts as no wait, while 0 and 'x' are unknown times and give no text.
  const waits = [inHours(48), inHours(48) + 0.001, inHours(-1), 0, 'x'].map(
    (at) => fmtResetTime(at, NOW).inText,
  );
  expect(waits).toEqual(['через 48 ч 0 мин', 'через 2 дн. 0 ч', 'через 0 мин', '', '']);
  expect([
    claudePlanName('max', 'default_claude_max_5x'),
    claudePlanName('pro'),
    claudePlanName(null),
  ]).toEqual(['Max 5x', 'Pro', '']);
});
