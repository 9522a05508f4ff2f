// From what a provider charges to what people see. Limits and counters never come here: they count purchase prices.
import { type BySection, type Quote, SECTIONS, type Section } from '../../../shared/media/runs.ts';
import { isRecord, recordOf } from '../../../shared/values.ts';
import { account, mediaSettings, ownKey, relayKey } from './media-account.ts';
import { money, num } from './media-util.ts';

export { SECTIONS };

/** What the owner may choose; 1 is the official price itself. */
export const MULS: readonly number[] = [1, 2, 2.5, 3, 3.5, 4, 5];
const MUL_DEFAULT = 2;
const PRICE_KEYS = new Set(
  'res editRes flat audioAdd audioRes imageAdd perSec price perMinute perK tools prices'.split(' '),
);

export const bySection = <Value>(valueFor: (section: Section) => Value): BySection<Value> => ({
  photo: valueFor('photo'),
  video: valueFor('video'),
  sound: valueFor('sound'),
});

export function readMarkup(): BySection<number> {
  const settings = mediaSettings();
  return bySection((section) => (num(settings[section]) >= 1 ? num(settings[section]) : MUL_DEFAULT));
}

/** Answers what is remembered afterwards, which is the old markup when the service didn't save. */
export async function writeMarkup(patch: unknown): Promise<BySection<number>> {
  const before = readMarkup();
  const next = bySection(
    (section) => MULS.find((mul) => mul === num(recordOf(patch)[section])) ?? before[section],
  );
  await account()
    .saveMediaMarkup(next)
    .catch(() => undefined);
  return readMarkup();
}

/** Whoever pays from the account. Everybody else pays the provider with an own key, in dollars and without a markup. */
export const credits = (): boolean => !ownKey('wavespeed') && !ownKey('apimart') && relayKey() !== '';

export const mulOf = (section: Section): number => (credits() ? readMarkup()[section] : 1);

export const sell = (section: Section, amount: unknown): number => money(num(amount) * mulOf(section));

export const sellQuote = (section: Section, quote: Quote): Quote => ({
  ...quote,
  each: sell(section, quote.each),
  total: sell(section, quote.total),
});

/** Multiplies every number that stands under a price's key, and no length, count or factor. */
export function sellCatalog<Catalog>(section: Section, catalog: Catalog): Catalog {
  const mul = mulOf(section);
  function sold(value: unknown, isPrice: boolean): unknown {
    if (typeof value === 'number') return isPrice ? money(value * mul) : value;
    if (Array.isArray(value)) return value.map((item) => sold(item, isPrice));
    if (!isRecord(value)) return value;
    const namesPrice = (key: string) => PRICE_KEYS.has(key) || (key === 'min' && 'perK' in value);
    return Object.fromEntries(
      Object.entries(value).map(([key, field]) => [key, sold(field, isPrice || namesPrice(key))]),
    );
  }
  return sold(catalog, false) as Catalog;
}
