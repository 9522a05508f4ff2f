import { clockTime } from '../../shared/clock.ts';
import { t, tp, uiLang, uiLocale } from './i18n.ts';

/** A day in the interface's language. The window's browser has no Armenian dates, so there it is in figures. */
export function uiDate(date: Date, parts?: Intl.DateTimeFormatOptions): string {
  if (uiLang() !== 'hy') return date.toLocaleDateString(uiLocale(), parts);
  return date.toLocaleDateString('ru', parts && { ...parts, month: '2-digit' });
}

/** "31 дек., 23:48" */
export function dayAndTime(at: Date, withYear = false): string {
  const day = uiDate(at, { day: 'numeric', month: 'short', ...(withYear && { year: 'numeric' }) });
  return `${day}, ${clockTime(at)}`;
}

/** How long ago a moment was, in words. */
export function memoryWhenLabel(ts: number): string {
  const minutes = Math.floor((Date.now() - ts) / 60_000);
  if (!(minutes >= 1)) return t('memory.justNow');
  const ago = (n: number, unit: string) => `${n} ${tp(unit, n)} ${t('memory.ago')}`;
  if (minutes < 60) return ago(minutes, 'memory.min');
  const hours = Math.floor(minutes / 60);
  return hours < 24 ? ago(hours, 'memory.hour') : ago(Math.floor(hours / 24), 'memory.day');
}
