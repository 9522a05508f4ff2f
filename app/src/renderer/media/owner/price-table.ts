// What a generation costs the owner at each provider, and what it costs the people.

import type { PriceTableRow } from '../../../shared/media/price-lists.ts';
import { numberText } from '../../../shared/ui-lang.ts';
import { ownerTable } from '../../base/data-table.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { mediaModelIcon } from '../../media-kit/model-marks.ts';
import { mediaCredits } from '../../media-kit/money.ts';

/**
 * Keys are the provider ids that a row's `via` can hold, so the table looks a provider's name up
 * here directly.
 */
export const MPRICE_NAMES = {
  wavespeed: 'WaveSpeed',
  apimart: 'APIMart',
  kie: 'Kie.ai',
  fal: 'fal',
} as const;
export const MPRICE_UNIT = {
  img: 'perImg',
  sec: 'perSecond',
  clip: 'perClip',
  song: 'perSong',
  min: 'perMin',
  k: 'perK',
} as const;
/**
 * Each entry is the end of an `mprices.col.` key. Its place must match that of the cell `cellsOf`
 * returns, so a new column needs a cell at the same place.
 */
const COLUMNS = ['model', 'cond', 'ws', 'am', 'via', 'sale', 'credits', 'profit'];

/**
 * Keeps at most four decimals, and `Number` drops the zeros that `toFixed` leaves: 0.04 becomes
 * "0.0400" and then 0.04 again.
 */
export const mpriceMoney = (dollars: number): string => `$${numberText(Number(dollars.toFixed(4)))}`;

/** Says what is added on top of the official price. */
export const mpriceMulLabel = (mul: number): string =>
  mul === 1 ? t('mprices.officialMul') : `×${numberText(Number((mul - 1).toFixed(2)))}`;

/**
 * A row that says nothing about sound gets no word on it, while an explicit `false` reads as "no
 * sound". A clip length takes the place of the unit, since the price is then for the whole clip.
 */
function mpriceCond({ cond: { res, sound, len }, unit }: PriceTableRow): string {
  return [
    res?.replace(/k$/, 'K'),
    typeof sound === 'boolean' && t(sound ? 'mprices.withSound' : 'mprices.noSound'),
    len ? t('mprices.clip', { n: len }) : t(`mprices.${MPRICE_UNIT[unit]}`),
  ]
    .filter(Boolean)
    .join(' · ');
}

const nameOf = (row?: PriceTableRow) => (row?.act ? t(row.act) : (row?.name ?? ''));

export function mpriceTable(rows: readonly PriceTableRow[], mul: number): HTMLElement {
  const cellsOf = (row: PriceTableRow, at: number) => {
    const { model, ws, am, via } = row;
    const offer = (price: number | null, provider: string) =>
      price === null
        ? '—'
        : el(via === provider ? 'b' : 'span', via === provider ? '' : 'side-note', mpriceMoney(price));
    const cost = via === 'apimart' ? am : ws;
    // Rounded to a thousandth of a dollar before the profit is taken, so the columns agree: a cost
    // of 0.0333 at 1.5 gives 0.04995, sold at 0.05. A missing cost counts as 0 here, but its cells
    // show dashes.
    const sale = Math.round((cost ?? 0) * mul * 1000) / 1000;
    // The name is written once for neighbouring rows that share it, so rows of one model must come
    // one after another. The first row compares itself with an empty name.
    return [
      nameOf(row) === nameOf(rows[at - 1])
        ? ''
        : el('span', 'owner-model', model ? mediaModelIcon(model, true) : '', nameOf(row)),
      mpriceCond(row),
      offer(ws, 'wavespeed'),
      offer(am, 'apimart'),
      via ? MPRICE_NAMES[via] : t('mprices.viaOff'),
      ...(cost === null
        ? ['—', '—', '—']
        : [mpriceMoney(sale), mediaCredits(sale), mpriceMoney(sale - cost)]),
    ];
  };
  return ownerTable(
    COLUMNS.map((column) => `mprices.col.${column}`),
    rows.map(cellsOf),
    [2, 3, 5, 6, 7],
  );
}
