import { clockTime } from './clock.ts';
import { t } from './t.ts';

/** A subscription's limit: the colour of every bar, banner and ring. */
export type LimitLevel = 'ok' | 'warn' | 'bad';

export const limitUsedLevel = (used: number): LimitLevel => (used >= 90 ? 'bad' : used >= 70 ? 'warn' : 'ok');

export const wholePercent = (share: number): number => Math.max(0, Math.min(100, Math.round(share)));

interface ResetTime {
  readonly has: boolean;
  /** The local clock time. */
  readonly time: string;
  /** The wait in words. */
  readonly inText: string;
}

const HOUR = 3_600_000;

export function fmtResetTime(resetsAtSec: unknown, nowMs = Date.now()): ResetTime {
  const at = Number(resetsAtSec) * 1000;
  if (!at) return { has: false, time: '', inText: '' };
  const time = clockTime(new Date(at));
  const wait = Math.max(0, at - nowMs);
  const h = Math.floor(wait / HOUR);
  const m = Math.floor((wait % HOUR) / 60_000);
  if (wait > 48 * HOUR)
    return { has: true, time, inText: t('time.inDH', { d: Math.floor(h / 24), h: h % 24 }) };
  return { has: true, time, inText: h > 0 ? t('time.inHM', { h, m }) : t('time.inM', { m }) };
}

/** The tail of a banner that says when the window renews; nothing when nobody knows. */
export function resetSuffix(resetsAtSec: unknown, nowMs?: number): string {
  const { has, inText } = fmtResetTime(resetsAtSec, nowMs);
  return has ? t('limit.banner.resetSuffix', { inText }) : '';
}
