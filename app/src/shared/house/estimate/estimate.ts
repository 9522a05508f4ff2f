// Only the prices are stored. Every quantity is counted from the house each time it is asked for.
import { roundTo, sum } from '../geometry.ts';
import type { HouseModel } from '../model.ts';
import { ARCH_STAGES, type Stage } from '../setup.ts';
import { facadeOf, interiorOf, utilitiesOf } from './fit-out.ts';
import { ARCH_ITEMS, archIsWork, type ItemUnit } from './item-codes.ts';
import { archBears, archMeasure, type Quantities } from './measure.ts';
import { floorsOf, foundationOf, openingsOf, roofOf, siteOf, wallsOf } from './shell.ts';

export interface EstimateRow {
  readonly key: string;
  readonly unit: ItemUnit;
  readonly qty: number;
  readonly work: boolean;
  /**
   * Undefined means that no price is stored. A price of 0 is a price, and its row isn't missing.
   */
  readonly price: number | undefined;
  readonly note: string;
  readonly sum: number | undefined;
}

export interface EstimateStage {
  readonly stage: Stage;
  /** Left out of the house's totals; it still has its own. */
  readonly off: boolean;
  readonly rows: readonly EstimateRow[];
  readonly total: number;
  readonly missing: number;
}

export interface HouseEstimate {
  readonly stages: readonly EstimateStage[];
  readonly total: number;
  /**
   * The part of the total that is paid for work, not an amount on top of it.
   */
  readonly works: number;
  readonly missing: number;
  readonly footprint: number;
  readonly area: number;
}

export const ARCH_EST_FT = {
  m: { unit: 'ftl', k: 3.28084 },
  m2: { unit: 'ft2', k: 10.7639 },
  m3: { unit: 'yd3', k: 1.30795 },
} as const;

/**
 * The parts are merged, not added up: if two of them returned the same code, the later one would
 * replace the earlier.
 */
export function archQuantities(house: HouseModel): Quantities & { footprint: number; area: number } {
  // Without archBears the default rule applies, by which a house with walls of only 150 mm has
  // none that bear.
  const size = archMeasure(house, archBears);
  return {
    ...siteOf(house, size),
    ...foundationOf(house, size),
    ...wallsOf(house, size),
    ...floorsOf(house, size),
    ...roofOf(house, size),
    ...openingsOf(house, size),
    ...utilitiesOf(house, size),
    ...facadeOf(house, size),
    ...interiorOf(house, size),
    footprint: size.foot,
    area: size.area,
  };
}

/** Pieces are bought whole, but the dust of a computation buys none. */
export const archRoundQty = (quantity: number, unit: ItemUnit): number =>
  unit === 'pcs' || unit === 'bag' ? Math.ceil(quantity - 1e-9) : roundTo(quantity, 2);

/**
 * Adds the amounts as already rounded in the rows, so a total matches what its rows show; a row
 * without a price adds nothing.
 */
const totalOf = (rows: readonly EstimateRow[]) => sum(rows, (row) => row.sum ?? 0);

export function archEstimate(house: HouseModel): HouseEstimate {
  const quantities = archQuantities(house);
  const stages = ARCH_STAGES.map((stage): EstimateStage => {
    const rows = Object.entries(ARCH_ITEMS[stage]).flatMap(([key, unit]) => {
      const qty = archRoundQty(quantities[key] ?? 0, unit);
      const { price, note = '' } = house.prices[key] ?? {};
      // The price applies to the rounded quantity, since whole pieces are paid for: 2.01 bags at
      // 10 cost 30.
      const amount = price === undefined ? undefined : Math.round(qty * price);
      // An empty array makes flatMap drop the row, so a house without walls has an empty bill.
      return qty > 0 ? { key, unit, qty, work: archIsWork(key), price, note, sum: amount } : [];
    });
    const missing = rows.filter(({ price }) => price === undefined).length;
    return { stage, off: house.build.off.includes(stage), rows, total: totalOf(rows), missing };
  });
  const counted = stages.filter(({ off }) => !off);
  const rows = counted.flatMap((stage) => stage.rows);
  return {
    stages,
    total: totalOf(rows),
    works: totalOf(rows.filter(({ work }) => work)),
    missing: sum(counted, ({ missing }) => missing),
    footprint: quantities.footprint,
    area: quantities.area,
  };
}

/** A row in the person's units; `k` is shown units in one unit of the file. Its sum is never converted. */
export function archEstShown({ unit, qty, price }: EstimateRow, feet: boolean) {
  const shown = feet && (unit === 'm' || unit === 'm2' || unit === 'm3') && ARCH_EST_FT[unit];
  // Pieces and bags are the same in both systems and pass through unchanged.
  if (!shown) return { unit, k: 1, qty, price };
  // The price is per unit, so it is divided where the quantity is multiplied: 1000 per m² becomes
  // 92.9 per square foot. A price that is undefined or 0 stays so.
  return { ...shown, qty: roundTo(qty * shown.k, 2), price: price && roundTo(price / shown.k, 2) };
}
