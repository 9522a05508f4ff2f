// Prices as people read them. Nothing is counted here: every amount comes from the main process, in dollars.
import { creditsText, moneyText, priceText } from '../../shared/media/money.ts';
import type { MediaSpendState, Quote } from '../../shared/media/runs.ts';

const shown = { inCredits: false };

/** Gives the state back, and remembers from it whether this person reads prices in credits. */
export function mediaNoteSpend(spend: MediaSpendState | null | undefined): MediaSpendState | null {
  if (spend) shown.inCredits = spend.credits;
  return spend ?? null;
}

export const mediaCredits = creditsText;

/** `purchase`: the owner's counters and limits, which are always in dollars. */
export const mediaMoney = (dollars: number, purchase = false): string =>
  moneyText(dollars, shown.inCredits && !purchase);

export const mediaPriceText = (quote: Quote | null | undefined): string =>
  quote ? priceText(quote, shown.inCredits) : '';
