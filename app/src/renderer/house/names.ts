// The names of choices and of the estimate's items, and the variants that the person named in this window.
import { archEstShown, type EstimateRow } from '../../shared/house/estimate/estimate.ts';
import { archChoiceLabel, archItemName } from '../../shared/house/item-names.ts';
import { archLayoutName } from '../../shared/house/layouts.ts';
import type { HouseModel } from '../../shared/house/model.ts';
import { archCustomText, archKnownChoices, archVariant } from '../../shared/house/variants.ts';
import { listOf } from '../../shared/values.ts';
import { t } from '../base/i18n.ts';
import { readStoredRecord, writeStored } from '../base/stored.ts';
import type { Choice } from './controls.ts';
import { type ArchShow, archMoney, archNumber } from './show.ts';

const ARCH_CUSTOM_KEY = 'varnolt.arch.custom';
const CUSTOM_KEPT = 50;
export const NO_FIGURE = '—';

export const numbered = (n: number): string => t('arch.layout.n', { n });

/** The name of a room that nobody has named yet. */
export const archRoomName = (n: number): string => t('arch.room.new', { n });

/** On paper nothing else tells the sets of two layouts apart. */
export const archPaperName = (name: string, house: HouseModel): string =>
  house.alts?.length ? `${name} · ${archLayoutName(house, numbered)}` : name;

const archCustomList = (path: string): string[] =>
  listOf(readStoredRecord(ARCH_CUSTOM_KEY)[path]).filter(
    (text): text is string => archCustomText(text) !== '',
  );

export function archCustomAdd(path: string, text: string): void {
  const texts = [...new Set([...archCustomList(path), text])].slice(-CUSTOM_KEPT);
  writeStored(ARCH_CUSTOM_KEY, JSON.stringify({ ...readStoredRecord(ARCH_CUSTOM_KEY), [path]: texts }));
}

/** The present choice is always among them: an agent or another window may have named it. */
export const archChoiceOptions = (house: HouseModel, path: string): Choice[] =>
  [...new Set([...archKnownChoices(path), ...archCustomList(path), archVariant(house, path)])].map(
    (value) => [value, archChoiceLabel(path, value)],
  );

/** A row of the estimate as the tab, the cards and the printed sheets write it. */
export function archRowTexts(house: HouseModel, show: ArchShow, row: EstimateRow) {
  const { unit, qty, price, k } = archEstShown(row, show.unit === 'ft');
  return {
    name: (row.work ? `${t('arch.est.work')} ` : '') + archItemName(house, row.key),
    unit: t(`arch.unit.${unit}`),
    qty: archNumber(qty, 2),
    sum: row.sum === undefined ? NO_FIGURE : archMoney(row.sum, house.currency),
    price,
    k,
  };
}

export const archStageTitle = (stage: string, index: number): string =>
  `${index + 1}. ${t(`arch.stage.${stage}`)}`;

export const archStageSum = (total: number, currency: string): string =>
  total ? archMoney(total, currency) : NO_FIGURE;
