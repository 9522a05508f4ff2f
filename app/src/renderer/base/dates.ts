import { uiLang, uiLocale } from './i18n.ts';

/** A day in the interface's language. The window's browser has no Armenian dates, so there it is in figures. */
export function uiDate(date: Date, parts?: Intl.DateTimeFormatOptions): string {
  if (uiLang() !== 'hy') return date.toLocaleDateString(uiLocale(), parts);
  return date.toLocaleDateString('ru', parts && { ...parts, month: '2-digit' });
}
