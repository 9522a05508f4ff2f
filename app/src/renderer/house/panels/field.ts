// The rows that every panel of the house is made of. An accepted value is one change of the house.
import { roundTo } from '../../../shared/house/geometry.ts';
import { ARCH_FOOT, ARCH_INCH } from '../../../shared/house/lengths.ts';
import { ARCH_REACH, rowOf } from '../../../shared/house/model.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { type Choice, choiceList, textInput } from '../controls.ts';
import { keyed } from '../refill.ts';
import { type ArchSheetState, archSet, archTell } from '../sheet-state.ts';
import { type ArchShow, archFmtLen, archImperial, archNumber } from '../show.ts';

/** A decimal number within the bounds, written with a point or a comma, also as 1 250,50. The empty text is 0. */
export function archParse(text: string, lo: number, hi: number): number | undefined {
  const plain = text
    .replace(/(?<=\d)\s(?=\d{3}(?!\d))/g, '')
    .replace(',', '.')
    .trim();
  const value = /^[+-]?\d*\.?\d*$/.test(plain) ? Number(plain) : Number.NaN;
  return value >= lo && value <= hi ? value : undefined;
}

/** 1,250 for a number that never has three decimals, such as a price or whole millimetres, is more than a thousand. */
export const withoutThousands = (text: string): string =>
  text.replace(/(?<=[1-9][\d,]*),(?=\d{3}(?!\d))/g, '');

const FEET = /^(?:(\d*\.?\d+) *(?:['′’]|ft)[ -]*)?(?:(\d*\.?\d+)?(?:[ -]*(\d+)\/(\d+))? *(?:["″”]|''|in)?)$/i;

/** The millimetres of 9' 10 1/8", 9 ft 6 in or 4 1/2; nothing for a plain number. */
function archFeet(text: string, unit: number): number | undefined {
  const [all, feet = 0, inches = 0, part = 0, parts = 1] = FEET.exec(text.trim()) ?? [];
  const hasMark = /['′’"″”a-z]/i.test(text);
  if (!all || !/\d/.test(all) || !(hasMark || part)) return undefined;
  const rest = Number(inches) + Number(part) / Number(parts);
  return Number(feet) * ARCH_FOOT + rest * (hasMark ? ARCH_INCH : unit);
}

const METRIC = { mm: 1, мм: 1, մմ: 1, cm: 10, см: 10, սմ: 10, m: 1000, м: 1000, մ: 1000 };

/** The millimetres of 38 cm or 0,38 м; nothing for a plain number. */
export function archMetres(text: string): number | undefined {
  const [, number = '', unit] = /^(.*\d) *(\p{L}+)$/u.exec(text.trim().toLowerCase()) ?? [];
  const scale = rowOf(METRIC, unit);
  const value = archParse(scale === 1 ? withoutThousands(number) : number, 0, ARCH_REACH);
  return scale && value && value * scale;
}

/** Whoever types 96 inches reads 96 again, though whole millimetres make it 95.98. */
function inUnits(mm: number, scale: number): number {
  const whole = Math.round(mm / scale);
  return Math.round(whole * scale) === Math.round(mm) ? whole : roundTo(mm / scale, 2);
}

/** `label` is a key of the dictionary. */
export const archField = (label: string, look: string, ...control: (Node | string)[]): HTMLElement =>
  keyed(el('label', 'prop', el('span', '', t(label)), el('span', `field ${look}`.trim(), ...control)), label);

export const choiceField = (
  label: string,
  choices: readonly Choice[],
  value: string,
  onSet: (value: string) => void,
) => archField(label, 'select', choiceList(choices, value, onSet));

const unitText = (unit: string): string => (unit === 'deg' ? '°' : t(`arch.unit.${unit}`));

/** The field shows its old number again, and the person reads which ones it takes. */
export function refuseNumber(sheet: ArchSheetState, least: number, most: number, unitName: string): void {
  sheet.redraw();
  const [from, to] = [least, most].map((bound) => archNumber(bound, 2));
  archTell(sheet, t('arch.limit.number', { from, to, unit: unitName }));
}

export function plainNumberField(label: string, value: number, unit: string, onSet: (text: string) => void) {
  const input = Object.assign(textInput(String(value), onSet), { inputMode: 'decimal' });
  return archField(label, 'num', input, el('span', '', unitText(unit)));
}

interface NumberLook {
  readonly unit?: string;
  /** Model units in one of `unit`. */
  readonly scale?: number;
}

/** For a length that the plan writes beside the field's element. */
export const lengthLook = ({ unit }: ArchShow): NumberLook =>
  unit === 'ft' ? { unit: 'm', scale: METRIC.m } : { unit, scale: METRIC[unit] };

/** The value and its bounds are in model units; the field shows them in the person's. */
export function numberField(
  sheet: ArchSheetState,
  label: string,
  value: number,
  [least, most]: readonly [number, number, ...number[]],
  onSet: (value: number) => void,
  { unit = 'mm', scale = 1 }: NumberLook = {},
): HTMLElement {
  const [shownUnit, shownScale] = archImperial(sheet.show, unit, scale);
  const inFeet = shownUnit !== unit;
  const shown = inFeet ? inUnits(value, shownScale) : roundTo(value / shownScale, 3);
  const row = plainNumberField(label, shown, shownUnit, (text) => {
    const length = inFeet ? archFeet(text, shownScale) : archMetres(text);
    const written = shownUnit === 'mm' ? withoutThousands(text) : text;
    const plain = length === undefined ? written : String(length / shownScale);
    const [from, to] = [least / shownScale, most / shownScale];
    const typed = archParse(plain, from, to);
    if (typed === undefined) refuseNumber(sheet, from, to, unitText(shownUnit));
    else archSet(sheet, () => onSet(Math.round(typed * shownScale)));
  });
  // As the plan writes it.
  if (inFeet && value >= ARCH_FOOT && (shownUnit === 'in' || !Number.isInteger(shown)))
    row.querySelector('.field')?.append(el('span', '', `= ${archFmtLen(sheet.show, value)}`));
  return keyed(row, `${label} ${shownUnit}`);
}

export const yesOrNo = (): Choice[] => ['no', 'yes'].map((answer) => [answer, t(`arch.set.${answer}`)]);
export const panelTitle = (key: string): HTMLElement => el('h2', 'pane-title cut', t(key));
