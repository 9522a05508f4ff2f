// Lengths and areas as the person reads them. The file always holds millimetres.
import { t, uiLocale } from '../t.ts';

export const ARCH_INCH = 25.4;
export const ARCH_FOOT = 304.8;

export const ARCH_UNITS = ['mm', 'cm', 'm', 'ft'] as const;
export type ArchUnit = (typeof ARCH_UNITS)[number];

const METRIC = {
  mm: { size: 1, decimals: 0 },
  cm: { size: 10, decimals: 1 },
  m: { size: 1000, decimals: 2 },
};

let current: ArchUnit = 'm';

/** The unit that the person chose for plans, for what is told outside the planner. */
export const archUnit = (): ArchUnit => current;
export function setArchUnit(unit: unknown): void {
  current = ARCH_UNITS.find((known) => known === unit) ?? 'm';
}

/** With at most `most` decimals and at least `least`. */
type NumberText = (value: number, most: number, least?: number) => string;

export const archNumberText: NumberText = (value, most, least = 0) =>
  value.toLocaleString(uiLocale(), { maximumFractionDigits: most, minimumFractionDigits: least });

export function archLength(unit: ArchUnit, mm: number, number = archNumberText): string {
  if (unit !== 'ft') return number(mm / METRIC[unit].size, METRIC[unit].decimals, METRIC[unit].decimals);
  const inches = Math.round(Math.abs(mm) / ARCH_INCH);
  return `${mm < 0 && inches > 0 ? '-' : ''}${Math.floor(inches / 12)}′ ${inches % 12}″`;
}

/** Stretches along a line; an opening keeps its own size. */
interface Stretch {
  readonly from: number;
  readonly to: number;
  readonly isOpening?: boolean;
}

/** What is written along a row, so that its sizes add up: what is rounded off an opening goes to the wall beside it. */
export function archRowSizes(unit: ArchUnit, row: readonly Stretch[]): number[] {
  const step = unit === 'ft' ? ARCH_INCH : METRIC[unit].size / 10 ** METRIC[unit].decimals;
  const start = row[0]?.from ?? 0;
  let written = 0;
  return row.map(({ from, to, isOpening }) => {
    const own = Math.round((to - from) / step);
    const size = isOpening ? own : Math.max(0, Math.round((to - start) / step) - written);
    written += size;
    return size * step;
  });
}

export const archLengthUnit = (unit: ArchUnit, mm: number, number = archNumberText): string =>
  archLength(unit, mm, number) + (unit === 'ft' ? '' : ` ${t(`arch.unit.${unit}`)}`);

export const archAreaUnit = (unit: ArchUnit, area: number, number: (value: number) => string): string =>
  unit === 'ft'
    ? `${number(area / ARCH_FOOT ** 2)} ${t('arch.unit.ft2')}`
    : `${number(area / 1e6)} ${t('arch.unit.m2')}`;
