import {
  type ClaudeUsageAnswer,
  claudeLimitBannerView,
  claudeLimitWindows,
  limitStatus,
  type RateLimitInfo,
} from '../../shared/claude-limits.ts';
import { type LimitLevel, limitUsedLevel } from '../../shared/limit-levels.ts';
import { recordOf } from '../../shared/values.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { sundrel } from '../base/sundrel.ts';
import { openWindowsOf } from '../windows/lookups.ts';
import { closedBanners } from './closed-banners.ts';
import { drawLimitBanner } from './limit-banner.ts';
import { scheduleLimitStaleTimer } from './stale-timer.ts';

const FRESH_MS = 60_000;

/** The engine's last report of each limit, by its type. */
const reports = new Map<string, RateLimitInfo>();
/** A window that the account's percentages show to be short, long before the engine says so. */
type LimitInfo = RateLimitInfo & { readonly usageLevel?: LimitLevel };
let derived = new Map<string, LimitInfo>();
let cached: { readonly at: number; readonly answer: ClaudeUsageAnswer | null } | undefined;
let timer: number | undefined;

/** Takes a report of the engine, and tells in every Claude window what is running out. */
export async function updateClaudeLimitBanner(info: unknown): Promise<void> {
  const { rateLimitType, status, resetsAt } = recordOf(info);
  if (typeof rateLimitType !== 'string' || !rateLimitType) return;
  reports.set(rateLimitType, {
    rateLimitType,
    status: String(status ?? ''),
    resetsAt: Number(resetsAt) || 0,
  });
  await refreshClaudeLimitBanner();
}

/** The account's percentages for the ring; the banners follow them. */
export async function claudeUsageForRing(): Promise<ClaudeUsageAnswer | null> {
  const usage = await loadUsage();
  void refreshClaudeLimitBanner();
  return usage;
}

/** Another login has limits of its own. */
export function forgetClaudeLimits(): void {
  reports.clear();
  derived.clear();
  cached = undefined;
  void claudeUsageForRing();
}

async function refreshClaudeLimitBanner(): Promise<void> {
  const usage = worstReport() ? await loadUsage() : null;
  // Another report, or a press on the cross, may have come meanwhile.
  const worst = worstReport();
  for (const col of openWindowsOf('claude'))
    drawLimitBanner(col, worst && noticeOf(worst, usage), () => void refreshClaudeLimitBanner());
  timer = scheduleLimitStaleTimer(timer, worst?.resetsAt, () => void refreshClaudeLimitBanner());
}

/** A closed banner returns with another status, another period or another colour. */
const subOf = ({ status, resetsAt, usageLevel }: LimitInfo): string =>
  `${status}:${resetsAt ?? 0}${usageLevel ? `:${usageLevel}` : ''}`;

const ALARM: Readonly<Record<LimitLevel, number>> = { ok: 0, warn: 1, bad: 2 };
const alarmOf = (info?: LimitInfo): number => (info ? ALARM[limitStatus(info.status)] : -1);

/** One whose period is over says nothing, and hides nothing. */
const ifCurrent = (info?: LimitInfo): LimitInfo | undefined =>
  info?.resetsAt && info.resetsAt * 1000 <= Date.now() ? undefined : info;

/** The first limit that is used up, else the first that runs short. Of two equal sources the engine's counts. */
function worstReport(): LimitInfo | undefined {
  const closed = closedBanners('claude');
  const open = [...new Set([...reports.keys(), ...derived.keys()])].flatMap((type) => {
    const [reported, counted] = [ifCurrent(reports.get(type)), ifCurrent(derived.get(type))];
    const info = alarmOf(counted) > alarmOf(reported) ? counted : reported;
    return info && alarmOf(info) > ALARM.ok && closed[type] !== subOf(info) ? [info] : [];
  });
  return open.find((info) => alarmOf(info) === ALARM.bad) ?? open[0];
}

const TYPES: Readonly<Record<string, string>> = { session: 'five_hour', weekly_all: 'seven_day' };

function deriveWindows(usage: ClaudeUsageAnswer | null): Map<string, LimitInfo> {
  const infos = claudeLimitWindows(usage).map(({ kind, model, used, critical, resetsAt }) => ({
    rateLimitType:
      TYPES[kind] ?? `seven_day_${kind === 'weekly_scoped' && model ? model.toLowerCase() : kind}`,
    status: critical || used >= 100 ? 'rejected' : 'allowed_warning',
    resetsAt: Math.floor(Date.parse(resetsAt ?? '') / 1000) || 0,
    usageLevel: critical ? 'bad' : limitUsedLevel(used),
  }));
  return new Map(
    infos.filter(({ usageLevel }) => usageLevel !== 'ok').map((info) => [info.rateLimitType, info]),
  );
}

/** The account's own percentages; the report has none. */
async function loadUsage(): Promise<ClaudeUsageAnswer | null> {
  const now = Date.now();
  try {
    if (!cached || now - cached.at > FRESH_MS) {
      cached = { at: now, answer: (await sundrel().claudeUsage()) ?? null };
      derived = deriveWindows(cached.answer);
    }
  } catch {}
  return cached?.answer ?? null;
}

function noticeOf(info: LimitInfo, usage: ClaudeUsageAnswer | null) {
  const { rows, name, reset } = claudeLimitBannerView(info, usage);
  const level = limitStatus(info.status);
  const words = t(level === 'bad' ? 'limit.banner.exhausted' : 'limit.banner.near', { name, reset: '' });
  const shares = rows.flatMap(({ label, used, alarm }, at) => {
    const share = `${label} ${t('limits.usedPct', { pct: used })}`;
    return [at === 0 ? `${t('limit.banner.usedLead')} ` : ' · ', alarm ? el('b', '', share) : share];
  });
  return {
    text: [
      ...(name ? [el('b', '', words)] : []),
      ...(name && rows.length > 0 ? [' · '] : []),
      ...shares,
      reset,
    ],
    position: info.rateLimitType,
    sub: subOf(info),
    level,
    usedPercent: Math.max(0, ...rows.map(({ used }) => used)),
  };
}
