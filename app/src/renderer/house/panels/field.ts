// The rows that every panel of the house is made of. An accepted value is one change of the house.
import { roundTo } from '../../../shared/house/geometry.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { type Choice, choiceList, textInput } from '../controls.ts';
import { keyed } from '../refill.ts';
import { type ArchSheetState, archSet } from '../sheet-state.ts';
import { archImperial } from '../show.ts';

/** A decimal number within the bounds, written with a point or a comma. The empty text is 0. */
export function archParse(text: string, lo: number, hi: number): number | undefined {
  const plain = text.replace(',', '.').trim();
  const value = /^[+-]?\d*\.?\d*$/.test(plain) ? Number(plain) : Number.NaN;
  return value >= lo && value <= hi ? value : undefined;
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

export function plainNumberField(label: string, value: number, unit: string, onSet: (text: string) => void) {
  const input = Object.assign(textInput(String(value), onSet), { inputMode: 'decimal' });
  return archField(label, 'num', input, el('span', '', unit === 'deg' ? '°' : t(`arch.unit.${unit}`)));
}

export interface NumberLook {
  readonly unit?: string;
  /** Model units in one of `unit`. */
  readonly scale?: number;
}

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
  const shown = roundTo(value / shownScale, shownUnit === unit ? 3 : 2);
  const row = plainNumberField(label, shown, shownUnit, (text) => {
    const typed = archParse(text, least / shownScale, most / shownScale);
    if (typed === undefined) sheet.redraw();
    else archSet(sheet, () => onSet(Math.round(typed * shownScale)));
  });
  return keyed(row, `${label} ${shownUnit}`);
}

export const yesOrNo = (): Choice[] => ['no', 'yes'].map((answer) => [answer, t(`arch.set.${answer}`)]);
export const panelTitle = (key: string): HTMLElement => el('h2', 'pane-title cut', t(key));
