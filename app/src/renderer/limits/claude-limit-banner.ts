import {
  type ClaudeUsageAnswer,
  claudeLimitBannerView,
  limitStatus,
  type RateLimitInfo,
} from '../../shared/claude-limits.ts';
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

async function refreshClaudeLimitBanner(): Promise<void> {
  const usage = worstReport() ? await loadUsage() : null;
  // Another report, or a press on the cross, may have come meanwhile.
  const worst = worstReport();
  for (const col of openWindowsOf('claude'))
    drawLimitBanner(col, worst && noticeOf(worst, usage), () => void refreshClaudeLimitBanner());
  timer = scheduleLimitStaleTimer(timer, worst?.resetsAt, () => void refreshClaudeLimitBanner());
}

const subOf = ({ status, resetsAt }: RateLimitInfo): string => `${status}:${resetsAt ?? 0}`;

/** The first limit that is used up, else the first that runs short. */
function worstReport(): RateLimitInfo | undefined {
  const closed = closedBanners('claude');
  const open = [...reports.values()].filter((info) => {
    const { rateLimitType, resetsAt = 0, status } = info;
    const isOver = resetsAt > 0 && resetsAt * 1000 <= Date.now();
    return limitStatus(status) !== 'ok' && !isOver && closed[rateLimitType] !== subOf(info);
  });
  return open.find(({ status }) => limitStatus(status) === 'bad') ?? open[0];
}

/** The account's own percentages; the report has none. */
async function loadUsage(): Promise<ClaudeUsageAnswer | null> {
  const now = Date.now();
  try {
    if (!cached || now - cached.at > FRESH_MS)
      cached = { at: now, answer: (await sundrel()?.claudeUsage?.()) ?? null };
  } catch {}
  return cached?.answer ?? null;
}

function noticeOf(info: RateLimitInfo, usage: ClaudeUsageAnswer | null) {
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
