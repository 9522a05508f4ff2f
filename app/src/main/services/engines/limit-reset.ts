import { clockTime } from '../../../shared/clock.ts';
import { t, uiLocale } from '../../core/i18n.ts';

const MONTHS = ['jan', 'feb', 'mar', 'apr', 'may', 'jun', 'jul', 'aug', 'sep', 'oct', 'nov', 'dec'];
/** Any day of the calendar exists in it. */
const LEAP_YEAR = 2000;

/**
 * When a limit resets, in the person's language; empty when the engine has named no time.
 * `pattern` finds `hours` and `minutes`, and where they stand `half` (a or p), `month` (in English) and `day`.
 */
export function limitResetText(message: string, pattern: RegExp): string {
  const { month = '', day, hours, minutes, half } = pattern.exec(message)?.groups ?? {};
  if (!hours) return '';
  const hour = (Number(hours) % (half ? 12 : 24)) + (half?.toLowerCase() === 'p' ? 12 : 0);
  const monthIndex = MONTHS.indexOf(month.slice(0, 3).toLowerCase());
  const reset = new Date(LEAP_YEAR, Math.max(0, monthIndex), Number(day ?? 1), hour, Number(minutes));
  const when = clockTime(reset);
  if (monthIndex < 0) return t('main.limitReset', { when });
  const date = reset.toLocaleDateString(uiLocale(), { day: 'numeric', month: 'long' });
  return t('main.limitResetOn', { date, when });
}
