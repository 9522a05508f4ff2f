// Prices as people read them. Nothing is counted here: every amount comes from the main process, in dollars.
import type { MediaSpendState, Quote } from '../../shared/media/runs.ts';
import { t, tp, uiNumberLocale } from '../base/i18n.ts';

const CREDITS_PER_DOLLAR = 100;

const shown = { inCredits: false };

/** Gives the state back, and remembers from it whether this person reads prices in credits. */
export function mediaNoteSpend(spend: MediaSpendState | null | undefined): MediaSpendState | null {
  if (spend) shown.inCredits = spend.credits;
  return spend ?? null;
}

export function mediaCredits(dollars: number): string {
  const credits = Math.round(dollars * CREDITS_PER_DOLLAR * 10) / 10;
  // A fraction takes the word form of "two".
  const word = tp('mstudio.credits', Number.isInteger(credits) ? Math.abs(credits) : 2);
  return `${credits.toLocaleString(uiNumberLocale())} ${word}`;
}

/** `purchase`: the owner's counters and limits, which are always in dollars. */
export function mediaMoney(dollars: number, purchase = false): string {
  if (shown.inCredits && !purchase) return mediaCredits(dollars);
  return `$${dollars.toFixed(3).replace(/0$/, '')}`;
}

export function mediaPriceText(quote: Quote | null | undefined): string {
  if (!quote) return '';
  const price = `≈ ${mediaMoney(quote.total)}`;
  return quote.count > 1 ? t('mstudio.priceN', { price, n: quote.count }) : price;
}
