import { type LimitLevel, resetSuffix, wholePercent } from './limit-levels.ts';
import { t } from './t.ts';
import { capitalized } from './utils-text.ts';
import { isRecord } from './values.ts';

/** The server's versions name the same things differently. */
export interface CodexLimitWindow {
  readonly usedPercent?: unknown;
  readonly windowDurationMins?: unknown;
  readonly windowMinutes?: unknown;
  readonly window_minutes?: unknown;
  readonly resetsAt?: unknown;
  readonly resets_at?: unknown;
  readonly reset_after_seconds?: unknown;
}

export interface CodexLimitGroup {
  /** `codex` is the default group. */
  readonly limitId: string;
  readonly limitName?: string | null;
  readonly primary?: CodexLimitWindow | null;
  readonly secondary?: CodexLimitWindow | null;
}

export interface CodexLimitsAnswer {
  readonly primary?: CodexLimitWindow | null;
  readonly secondary?: CodexLimitWindow | null;
  readonly planType?: string | null;
  readonly rateLimitsByLimitId?: unknown;
}

export type WindowPosition = 'primary' | 'secondary';

/** The default group first, the others by their ids. */
export function codexLimitGroups(data?: CodexLimitsAnswer | null): CodexLimitGroup[] {
  if (!isRecord(data)) return [];
  if (!isRecord(data.rateLimitsByLimitId))
    return data.primary || data.secondary ? [{ ...data, limitId: 'codex' }] : [];
  return Object.entries(data.rateLimitsByLimitId)
    .filter(([, group]) => isRecord(group))
    .map(([limitId, group]) => ({ ...(group as object), limitId }))
    .sort((a, b) => order(a) - order(b) || a.limitId.localeCompare(b.limitId));
}

const order = ({ limitId }: CodexLimitGroup) => (limitId === 'codex' ? 0 : 1);

export function codexResetsAtSec(win?: CodexLimitWindow | null, nowMs = Date.now()): number | undefined {
  for (const at of [win?.resetsAt, win?.resets_at]) if (typeof at === 'number' && at > 0) return at;
  const after = win?.reset_after_seconds;
  return typeof after === 'number' && after >= 0 ? Math.floor(nowMs / 1000) + after : undefined;
}

interface WindowKind {
  readonly kind: '5h' | 'week' | 'days' | 'hours';
  readonly n?: number;
}

/** By the window's length, else by its reset, else by its place in the answer. */
export function codexWindowKind(
  win: CodexLimitWindow | null | undefined,
  position: WindowPosition,
  nowMs = Date.now(),
): WindowKind {
  const lengths = [win?.windowDurationMins, win?.windowMinutes, win?.window_minutes];
  const minutes = lengths.find((length) => typeof length === 'number');
  if (minutes !== undefined) {
    if (minutes >= 240 && minutes <= 360) return { kind: '5h' };
    if (minutes > 2880) return { kind: 'week' };
    if (minutes >= 1440) return { kind: 'days', n: Math.round(minutes / 1440) };
    return { kind: 'hours', n: Math.round(minutes / 60) };
  }
  const resetsAt = codexResetsAtSec(win, nowMs);
  if (resetsAt === undefined) return { kind: position === 'secondary' ? 'week' : '5h' };
  const hours = (resetsAt - nowMs / 1000) / 3600;
  if (hours > 48) return { kind: 'week' };
  return hours <= 8 ? { kind: '5h' } : { kind: 'hours', n: Math.round(hours) };
}

export function codexWindowLabel(
  win: CodexLimitWindow | null | undefined,
  position: WindowPosition,
  nowMs?: number,
): string {
  const { kind, n } = codexWindowKind(win, position, nowMs);
  return t(`limits.window.${kind}`, { d: n, h: n });
}

const NAME_KEYS = {
  week: 'limit.name.week',
  days: 'codex.limit.name.days',
  hours: 'codex.limit.name.hours',
  '5h': 'limit.name.fiveHour',
};

const codexLimitName = ({ kind, n }: WindowKind): string => capitalized(t(NAME_KEYS[kind], { n }));

export const codexLimitLevel = (usedPercent: number): { readonly level: LimitLevel } => ({
  level: usedPercent >= 100 ? 'bad' : usedPercent >= 80 ? 'warn' : 'ok',
});

export function codexLimitBannerText(
  win: CodexLimitWindow,
  position: WindowPosition,
  usedPercent: number,
  nowMs?: number,
): string {
  const kind = codexWindowKind(win, position, nowMs);
  const reset = resetSuffix(codexResetsAtSec(win, nowMs), nowMs);
  if (codexLimitLevel(usedPercent).level === 'bad')
    return t('limit.banner.exhausted', { name: codexLimitName(kind), reset });
  const gen = t(NAME_KEYS[kind.kind].replace('.name.', '.gen.'), { n: kind.n });
  return t('limit.banner.used', { pct: wholePercent(usedPercent), gen, reset });
}

/** Stands before the banner text of a group other than the default one. */
export const codexLimitGroupTitle = ({ limitId, limitName }: CodexLimitGroup): string => limitName || limitId;
