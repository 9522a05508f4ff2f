// How this window shows houses, and the texts of lengths, areas and money. The file always holds millimetres.
import { ARCH_FOOT, ARCH_INCH } from '../../shared/house/grid.ts';
import { type Level, rowOf } from '../../shared/house/model.ts';
import { recordOf } from '../../shared/values.ts';
import { t, uiNumberLocale } from '../base/i18n.ts';
import { readStored, readStoredRecord, writeStored } from '../base/stored.ts';

const SHOW_KEY = 'varnolt.arch.show';
const PAPER_KEY = 'varnolt.arch.paper';
const ARCH_IMPERIAL_RE = /-(US|GB|LR|MM)$/;

export const ARCH_UNITS = ['mm', 'cm', 'm', 'ft'] as const;
const METRIC = {
  mm: { size: 1, decimals: 0 },
  cm: { size: 10, decimals: 1 },
  m: { size: 1000, decimals: 2 },
};

/** Each colour's token of the look. */
export const ARCH_COLORS = {
  black: 'text',
  grey: 'text-3',
  blue: 'accent-ink',
  green: 'good',
  orange: 'warn',
  red: 'bad',
};
const ARCH_COLOR_OF = {
  walls: 'black',
  furniture: 'grey',
  plumbing: 'blue',
  elec: 'orange',
  heat: 'red',
  site: 'green',
};

export interface ArchShow {
  readonly dims: boolean;
  readonly items: boolean;
  readonly hints: boolean;
  readonly angles: boolean;
  readonly unit: (typeof ARCH_UNITS)[number];
  readonly colors: Readonly<Record<string, string>>;
}

/** The stored settings; with `changes`, those are stored too. */
export function archShow(changes?: Partial<ArchShow>): ArchShow {
  const stored = readStoredRecord(SHOW_KEY);
  const colorOf = (group: string) =>
    Object.keys(ARCH_COLORS).find((name) => name === recordOf(stored.colors)[group]);
  const show = {
    dims: stored.dims !== false,
    items: stored.items !== false,
    hints: stored.hints !== false,
    angles: stored.angles !== false,
    unit:
      ARCH_UNITS.find((unit) => unit === stored.unit) ??
      (ARCH_IMPERIAL_RE.test(navigator.language) ? 'ft' : 'm'),
    colors: Object.fromEntries(
      Object.entries(ARCH_COLOR_OF).map(([group, usual]) => [group, colorOf(group) ?? usual]),
    ),
    ...changes,
  };
  if (changes) writeStored(SHOW_KEY, JSON.stringify(show));
  return show;
}

export function archPaper(on?: boolean): boolean {
  if (on !== undefined) writeStored(PAPER_KEY, on ? '1' : '0');
  return on ?? readStored(PAPER_KEY) !== '0';
}

export function archColorsApply(root: HTMLElement, { colors }: ArchShow): void {
  for (const [group, name] of Object.entries(colors)) {
    root.style.setProperty(`--arch-c-${group}`, `var(--${rowOf(ARCH_COLORS, name)})`);
  }
}

/** Making a format costs more than using it, and a plan asks for hundreds of numbers. */
const formats = new Map<string, Intl.NumberFormat>();

/** In the interface's locale, with at most `most` decimals and at least `least`. */
export function archNumber(value: number, most: number, least = 0): string {
  const key = `${uiNumberLocale()} ${most} ${least}`;
  const digits = { maximumFractionDigits: most, minimumFractionDigits: least };
  const format = formats.get(key) ?? new Intl.NumberFormat(uiNumberLocale(), digits);
  formats.set(key, format);
  return format.format(value + 0);
}

export function archFmtLen({ unit }: ArchShow, mm: number): string {
  if (unit !== 'ft') return archNumber(mm / METRIC[unit].size, METRIC[unit].decimals, METRIC[unit].decimals);
  const inches = Math.round(Math.abs(mm) / ARCH_INCH);
  return `${mm < 0 && inches > 0 ? '-' : ''}${Math.floor(inches / 12)}′ ${inches % 12}″`;
}

export const archFmtLenU = (show: ArchShow, mm: number): string =>
  archFmtLen(show, mm) + (show.unit === 'ft' ? '' : ` ${t(`arch.unit.${show.unit}`)}`);

export const archFmtArea = ({ unit }: ArchShow, area: number, decimals = 1): string =>
  unit === 'ft'
    ? `${(area / ARCH_FOOT ** 2).toFixed(decimals)} ${t('arch.unit.ft2')}`
    : `${(area / 1e6).toFixed(decimals)} ${t('arch.unit.m2')}`;

/** The unit and the scale in which a number field is shown. */
export function archImperial(show: ArchShow, unit: string, scale: number): [unit: string, scale: number] {
  if (show.unit === 'ft' && unit === 'mm') return ['in', ARCH_INCH];
  return show.unit === 'ft' && unit === 'm' ? ['ftu', ARCH_FOOT] : [unit, scale];
}

export const archMoney = (amount: number, currency: string): string =>
  `${archNumber(Math.round(amount), 0)} ${currency}`;

export const archLevelN = (n: number): string => t('arch.levelN', { n });
export const archLevelName = ({ name }: Level, lv: number): string => name || archLevelN(lv + 1);
