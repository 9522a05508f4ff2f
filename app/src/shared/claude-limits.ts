import { type LimitLevel, resetSuffix, wholePercent } from './limit-levels.ts';
import { t } from './t.ts';
import { capitalized } from './utils-text.ts';

interface OlderWindow {
  readonly utilization?: unknown;
  readonly resets_at?: unknown;
}

/** What the account service tells about a subscription; the older fields serve when `limits` has no number. */
export interface ClaudeUsageAnswer {
  readonly limits?: unknown;
  readonly five_hour?: OlderWindow | null;
  readonly seven_day?: OlderWindow | null;
  readonly seven_day_sonnet?: OlderWindow | null;
  readonly seven_day_opus?: OlderWindow | null;
  readonly plan?: string | null;
  readonly planTier?: string | null;
}

/** One window of the subscription, as every view shows it. */
interface ClaudeLimitRow {
  readonly kind: string;
  /** Only of a window that belongs to one model. */
  readonly model: string;
  readonly name: string;
  readonly label: string;
  readonly used: number;
  readonly left: number;
  readonly resetsAt: string | undefined;
  readonly critical: boolean;
}

interface LimitItem {
  readonly kind?: unknown;
  readonly percent?: unknown;
  readonly resets_at?: unknown;
  readonly severity?: unknown;
  readonly model?: unknown;
  readonly scope?: { readonly model?: unknown } | null;
}

function row(
  kind: string,
  model: string,
  share: number,
  resetsAt: unknown,
  critical = false,
): ClaudeLimitRow {
  const used = wholePercent(share);
  const known = ['session', 'weekly_all', 'weekly_scoped', 'overage_included'].includes(kind);
  const word = known ? kind : 'other';
  return {
    kind,
    model,
    name: t(`claudeLimits.name.${word}`) + (model && ` · ${model}`),
    label: model || t(`claudeLimits.label.${word}`),
    used,
    left: 100 - used,
    resetsAt: typeof resetsAt === 'string' ? resetsAt : undefined,
    critical,
  };
}

/** The service names a model by a word or by a record with names. */
function modelName({ model, scope }: LimitItem): string {
  const named = scope?.model ?? model;
  const record = (typeof named === 'object' ? named : null) as Record<string, unknown> | null;
  const name = record ? (record.display_name ?? record.name) : named;
  return typeof name === 'string' ? name : '';
}

/** The one reader of usage answers. A window without a number is not shown. */
export function claudeLimitWindows(data?: ClaudeUsageAnswer | null): ClaudeLimitRow[] {
  const items: (LimitItem | null)[] = Array.isArray(data?.limits) ? data.limits : [];
  const rows = items.flatMap((item) =>
    typeof item?.percent === 'number' && Number.isFinite(item.percent)
      ? [
          row(
            String(item.kind ?? ''),
            modelName(item),
            item.percent,
            item.resets_at,
            item.severity === 'critical',
          ),
        ]
      : [],
  );
  if (rows.length > 0) return rows;
  const older = [
    ['session', '', data?.five_hour],
    ['weekly_all', '', data?.seven_day],
    ['weekly_scoped', 'Opus', data?.seven_day_opus],
    ['weekly_scoped', 'Sonnet', data?.seven_day_sonnet],
  ] as const;
  return older.flatMap(([kind, model, window]) =>
    typeof window?.utilization === 'number' && (!model || window.utilization > 0)
      ? [row(kind, model, window.utilization, window.resets_at)]
      : [],
  );
}

/** The window that a rate-limit report is about. */
export function claudeAlarmWindow(rows: readonly ClaudeLimitRow[], type: string): ClaudeLimitRow | undefined {
  const ofKind = (kind: string) => rows.find((candidate) => candidate.kind === kind);
  if (type === 'five_hour') return ofKind('session');
  if (type === 'seven_day') return ofKind('weekly_all');
  const rest = type.replace(/^seven_day_/, '');
  const scoped = rows.filter(({ kind }) => kind === 'weekly_scoped');
  const busiest = scoped.reduce<ClaudeLimitRow | undefined>(
    (best, candidate) => (!best || candidate.used > best.used ? candidate : best),
    undefined,
  );
  return (
    ofKind(rest) ?? scoped.find(({ model }) => model.toLowerCase() === rest.toLowerCase() && model) ?? busiest
  );
}

export const limitStatus = (status: unknown): LimitLevel =>
  status === 'rejected' ? 'bad' : status === 'allowed_warning' ? 'warn' : 'ok';

/** The words for the window of a rate-limit type, in the middle of a sentence. */
function limitTypeName(type: string): string {
  if (type === 'five_hour') return t('limit.name.fiveHour');
  if (type === 'seven_day') return t('limit.name.week');
  if (type === 'seven_day_overage_included') return t('limit.name.overage');
  return t('limit.name.weekOf', { model: capitalized(type.replace(/^seven_day_/, '')) });
}

export interface RateLimitInfo {
  readonly rateLimitType: string;
  readonly status?: string;
  readonly resetsAt?: number;
}

/** The banner's line: every window, the reported one marked; named in words when it is none of them. */
export function claudeLimitBannerView(info: RateLimitInfo, data?: ClaudeUsageAnswer | null, nowMs?: number) {
  const windows = claudeLimitWindows(data);
  const alarm = claudeAlarmWindow(windows, info.rateLimitType);
  return {
    rows: windows.map((window) => ({ label: window.label, used: window.used, alarm: window === alarm })),
    name: alarm ? '' : capitalized(limitTypeName(info.rateLimitType)),
    reset: resetSuffix(info.resetsAt, nowMs),
  };
}

/** "Max 5x", "Pro"; nothing without a plan. */
export function claudePlanName(plan?: string | null, planTier?: string | null): string {
  if (!plan) return '';
  const times = /(\d+)x/i.exec(planTier ?? '');
  return capitalized(plan) + (times ? ` ${times[1]}x` : '');
}
