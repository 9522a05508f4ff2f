/*
 * Turns the usage answers of Claude and Codex into panels with a bar for each limit. Both answers
 * first become the same plain view of a title, rows and perhaps an alert, and one function draws
 * such a view. Levels are therefore settled in the rows, before any element exists. Only the
 * Claude view works out an alert line.
 */
import { type ClaudeUsageAnswer, claudeLimitWindows, claudePlanName } from '../../shared/claude-limits.ts';
import { clockTime, weekday } from '../../shared/clock.ts';
import {
  type CodexLimitsAnswer,
  codexLimitGroups,
  codexLimitGroupTitle,
  codexResetsAtSec,
  codexWindowLabel,
} from '../../shared/codex-limits.ts';
import { type LimitLevel, limitUsedLevel, wholePercent } from '../../shared/limit-levels.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import './limits.css';

interface UsageRowView {
  readonly name: string;
  /**
   * In percent, and not cut at 100 here; only the drawn bar is.
   */
  readonly used: number;
  readonly level: LimitLevel;
  /** Nothing is left of it. */
  readonly full: boolean;
  /**
   * Empty when the time is not known.
   */
  readonly reset: string;
}

interface UsageView {
  readonly title: string;
  readonly alert?: { readonly level: LimitLevel; readonly text: string };
  readonly rows: readonly UsageRowView[];
}

interface UsagePanel {
  readonly title: string;
  readonly node: HTMLElement;
  /**
   * The worst level among the rows, which can be higher than that of the alert.
   */
  readonly level: LimitLevel;
}

interface Share {
  readonly used: number;
  readonly critical?: boolean;
}

/**
 * A critical limit counts as full below 100 % too: a critical 60 has the level bad.
 */
const claudeUsageFull = ({ used, critical }: Share): boolean => critical === true || used >= 100;

const claudeUsageLevel = (row?: Share | null): LimitLevel => {
  if (!row) return 'ok';
  return claudeUsageFull(row) ? 'bad' : limitUsedLevel(row.used);
};

/** When a limit renews: the clock time, and the day when it isn't today. */
function claudeUsageResetText(resetsAt: string | number | undefined, nowMs = Date.now()): string {
  // A missing or unreadable time gives an invalid date, whose getTime is NaN. The negated
  // comparison below catches that as well as zero and negative times.
  const at = new Date(resetsAt ?? Number.NaN);
  if (!(at.getTime() > 0)) return '';
  const time = clockTime(at);
  // Compares calendar days in local time, so a reset shortly after midnight already names its day.
  if (at.toDateString() === new Date(nowMs).toDateString()) return t('limits.resetToday', { time });
  return t('limits.resetDay', { day: weekday(at), time });
}

const rowOf = (name: string, share: Share, reset: string): UsageRowView => ({
  name,
  used: share.used,
  level: claudeUsageLevel(share),
  full: claudeUsageFull(share),
  reset,
});

export function claudeUsageView(data?: ClaudeUsageAnswer | null, nowMs?: number): UsageView {
  const rows = claudeLimitWindows(data).map((row) =>
    rowOf(row.name, row, claudeUsageResetText(row.resetsAt, nowMs)),
  );
  const plan = claudePlanName(data?.plan, data?.planTier);
  const alert = alertOf(rows);
  return {
    title: plan ? t('claudeLimits.planTitle', { plan }) : t('claudeLimits.title'),
    ...(alert && { alert }),
    rows,
  };
}

/** One line for the busiest window that is running out. */
function alertOf(rows: readonly UsageRowView[]): UsageView['alert'] {
  // Ordered by share and not by level: of 75 % and a critical 60 %, the line speaks of the 75 %.
  // The filter makes a new array, so sorting leaves the order of the rows alone.
  const [busiest] = rows.filter(({ level }) => level !== 'ok').sort((a, b) => b.used - a.used);
  if (!busiest) return undefined;
  const { name, used, level, full, reset } = busiest;
  const text = full ? t('limits.alert.exhausted', { name }) : t('limits.alert.near', { name, pct: used });
  return { level, text: reset ? `${text} ${reset}.` : text };
}

function codexUsageView(data?: CodexLimitsAnswer | null, nowMs?: number): UsageView {
  const rows = codexLimitGroups(data).flatMap((group) =>
    (['primary', 'secondary'] as const).flatMap((position) => {
      const win = group[position];
      // Whatever is not a finite number gets no row, such as a share sent as the text "50".
      if (typeof win?.usedPercent !== 'number' || !Number.isFinite(win.usedPercent)) return [];
      const label = codexWindowLabel(win, position, nowMs);
      // Windows of the default group go by their label alone; others need the group's title to be
      // told apart.
      const name = group.limitId === 'codex' ? label : `${codexLimitGroupTitle(group)} · ${label}`;
      const resetsAt = codexResetsAtSec(win, nowMs);
      // The end of a Codex window is in seconds, while the text is made from milliseconds.
      const reset = resetsAt === undefined ? '' : claudeUsageResetText(resetsAt * 1000, nowMs);
      return [rowOf(name, { used: wholePercent(win.usedPercent) }, reset)];
    }),
  );
  return { title: t('codexLimits.title'), rows };
}

/** Nothing without a window: the caller shows its own empty state. */
function usagePanelOf({ title, alert, rows }: UsageView): UsagePanel | undefined {
  if (rows.length === 0) return undefined;
  const node = el('div', 'usage-panel', ...rows.map(drawRow));
  if (alert) node.prepend(el('div', `notice ${alert.level}`, el('span', '', alert.text)));
  const has = (level: LimitLevel) => rows.some((row) => row.level === level);
  return { title, node, level: has('bad') ? 'bad' : has('warn') ? 'warn' : 'ok' };
}

function drawRow({ name, used, level, reset }: UsageRowView): HTMLElement {
  // An empty reset is dropped, so that no dot stands before the percentage.
  const share = [reset, t('limits.usedPct', { pct: used })].filter(Boolean).join(' · ');
  const bar = el('div', `level ${level}`, el('i', ''));
  bar.role = 'progressbar';
  bar.ariaLabel = name;
  Object.assign(bar, { ariaValueMin: '0', ariaValueMax: '100', ariaValueNow: String(used) });
  // A share above zero is at least 2 % wide, so that it can be seen: 1 becomes 2%, 120 becomes
  // 100%, and 0 stays 0%.
  bar.style.setProperty('--part', `${used > 0 ? Math.max(2, Math.min(100, used)) : 0}%`);
  return el('div', 'usage-row', el('div', 'usage-head', el('span', '', name), el('small', '', share)), bar);
}

export const buildClaudeUsagePanel = (data?: ClaudeUsageAnswer | null) => usagePanelOf(claudeUsageView(data));
export const buildCodexUsagePanel = (data?: CodexLimitsAnswer | null) => usagePanelOf(codexUsageView(data));
