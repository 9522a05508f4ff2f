import { t, uiLocale } from './t.ts';

/** "14:32". The window's browser has no Armenian data and would write an English clock. */
export const clockTime = (at: Date): string =>
  at.toLocaleTimeString(uiLocale(), {
    hour: '2-digit',
    minute: '2-digit',
    ...(uiLocale() === 'hy-AM' && { hourCycle: 'h23' }),
  });

export const weekday = (at: Date): string => t('time.weekdays').split(' ')[at.getDay()] ?? '';
