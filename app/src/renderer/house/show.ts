// How this window shows houses, and the texts of lengths, areas and money. The file always holds millimetres.
import {
  ARCH_FOOT,
  ARCH_INCH,
  ARCH_UNITS,
  type ArchUnit,
  archAreaUnit,
  archLength,
  archLengthUnit,
} from '../../shared/house/lengths.ts';
import { type Level, rowOf } from '../../shared/house/model.ts';
import { archMark } from '../../shared/house/site.ts';
import { recordOf } from '../../shared/values.ts';
import { t, uiNumberLocale } from '../base/i18n.ts';
import { readStored, readStoredRecord, writeStored } from '../base/stored.ts';
import { sundrel } from '../base/sundrel.ts';

const SHOW_KEY = 'varnolt.arch.show';
const PAPER_KEY = 'varnolt.arch.paper';
const ARCH_IMPERIAL_RE = /-(US|GB|LR|MM)$/;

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
  readonly unit: ArchUnit;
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

/** The cards on which an agent's change to a house is allowed speak of lengths, too. */
export const tellUnit = (): void => sundrel().setPlanUnit(archShow().unit);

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

export const archFmtLen = ({ unit }: ArchShow, mm: number): string => archLength(unit, mm, archNumber);

export const archFmtLenU = ({ unit }: ArchShow, mm: number): string => archLengthUnit(unit, mm, archNumber);

export const archFmtArea = ({ unit }: ArchShow, area: number, decimals = 1): string =>
  archAreaUnit(unit, area, (value) => value.toFixed(decimals));

/** A step of a stair: whole inches would be too coarse. */
export const archFmtStep = ({ unit }: ArchShow, mm: number): string =>
  unit === 'ft'
    ? `${archNumber(mm / ARCH_INCH, 2)} ${t('arch.unit.in')}`
    : `${archNumber(Math.round(mm), 0)} ${t('arch.unit.mm')}`;

/** Levels, elevations and the walls of rooms are in metres, or in feet where the plan is. */
export const archLettering = ({ unit }: ArchShow) => ({ locale: uiNumberLocale(), inFeet: unit === 'ft' });

/** A note on such a drawing. */
export function archLevelsNote(key: string, show: ArchShow): string {
  const { locale, inFeet } = archLettering(show);
  const units = t(inFeet ? 'arch.unit.inFeet' : 'arch.unit.inMetres');
  return t(key, { unit: t(`arch.unit.${show.unit}`), units, zero: archMark(0, locale, inFeet) });
}

/** The unit and the scale in which a number field is shown. */
export function archImperial(show: ArchShow, unit: string, scale: number): [unit: string, scale: number] {
  if (show.unit === 'ft' && unit === 'mm') return ['in', ARCH_INCH];
  return show.unit === 'ft' && unit === 'm' ? ['ftu', ARCH_FOOT] : [unit, scale];
}

export const archMoney = (amount: number, currency: string): string =>
  `${archNumber(Math.round(amount), 0)} ${currency}`;

export const archLevelN = (n: number): string => t('arch.levelN', { n });
export const archLevelName = ({ name }: Level, lv: number): string => name || archLevelN(lv + 1);
