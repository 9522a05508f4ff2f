// Prices as people read them. Every amount comes in dollars.
import { pickPlural, STRINGS } from '../strings-dict.ts';
import { t } from '../t.ts';
import { currentLang, numberText, UI_LOCALES } from '../ui-lang.ts';
import type { Quote } from './runs.ts';

const CREDITS_PER_DOLLAR = 100;

export function creditsText(dollars: number): string {
  // Rounds to a tenth of a credit: $0.0123 is 1.23 credits and shows as 1.2.
  const credits = Math.round(dollars * CREDITS_PER_DOLLAR * 10) / 10;
  const lang = currentLang();
  // A fraction takes the word form of "two".
  const word = pickPlural(
    STRINGS,
    'mstudio.credits',
    lang,
    Number.isInteger(credits) ? Math.abs(credits) : 2,
  );
  return `${credits.toLocaleString(UI_LOCALES[lang === 'hy' ? 'ru' : lang])} ${word}`;
}

/**
 * Dollars keep three decimals, or two when the third is 0: 0.125 stays, and 0.5 becomes 0.50.
 */
export const moneyText = (dollars: number, inCredits: boolean): string =>
  inCredits ? creditsText(dollars) : `$${numberText(dollars.toFixed(3).replace(/0$/, ''))}`;

/**
 * The price is the total, not `each`; the count is told only when it is above one.
 */
export function priceText({ total, count }: Quote, inCredits: boolean): string {
  const price = `≈ ${moneyText(total, inCredits)}`;
  return count > 1 ? t('mstudio.priceN', { price, n: count }) : price;
}
