/*
 * Builds the rows of buttons that set theme, size, density and contrast. Each builder reads the
 * current value once through its getter and hands the matching setter to buildLookPick, which
 * marks the chosen button. The mark lives only in the buttons' attributes, so a value changed
 * elsewhere doesn't move it in a row that is already drawn.
 */
import {
  type Contrast,
  type Density,
  getContrast,
  getDensity,
  getTheme,
  getZoom,
  SIZE_STEPS,
  setContrast,
  setDensity,
  setTheme,
  setZoom,
  type Theme,
} from './appearance.ts';
import { el } from './el.ts';
import { t } from './i18n.ts';

interface LookItem<Value> {
  readonly value: Value;
  readonly name: string;
}

/** A menu holds entries, not buttons. */
interface PickPlace {
  readonly isInMenu?: boolean;
}

/** One of a few: a row of buttons with the chosen one marked. */
export function buildLookPick<Value extends string | number>(
  items: readonly LookItem<Value>[],
  current: string | number,
  onPick: (value: Value) => void,
  { isInMenu }: PickPlace = {},
): HTMLElement {
  const row = el('div', 'pick');
  row.setAttribute('role', 'group');
  // Buttons and items are matched by position, so the row may hold nothing but these buttons, in
  // this order. Values are compared as strings: 1 and '1' count as the same.
  const choose = (value: string | number) => {
    for (const [at, button] of [...row.children].entries())
      button.setAttribute(
        isInMenu ? 'aria-checked' : 'aria-pressed',
        String(String(items[at]?.value) === String(value)),
      );
  };
  for (const { value, name } of items) {
    const button = el('button', '', name);
    button.type = 'button';
    if (isInMenu) button.role = 'menuitemradio';
    button.addEventListener('click', () => {
      // The setter runs first: if it throws, the mark stays on the old value.
      onPick(value);
      choose(value);
    });
    row.append(button);
  }
  choose(current);
  return row;
}

const named = <Value extends string>(family: string, values: readonly Value[]) =>
  values.map((value) => ({ value, name: t(`appset.${family}.${value}`) }));

export const buildThemePick = (): HTMLElement =>
  buildLookPick(named<Theme>('theme', ['dark', 'light']), getTheme(), setTheme);

/**
 * A zoom that equals no step's factor leaves each button unmarked.
 */
export const buildSizePick = (short = false, place?: PickPlace): HTMLElement =>
  buildLookPick(
    SIZE_STEPS.map((step) => ({ value: step.factor, name: short ? step.short : t(step.key) })),
    getZoom(),
    setZoom,
    place,
  );

export const buildDensityPick = (): HTMLElement =>
  buildLookPick(named<Density>('density', ['normal', 'compact']), getDensity(), setDensity);

export const buildContrastPick = (): HTMLElement =>
  buildLookPick(named<Contrast>('contrast', ['normal', 'high', 'max']), getContrast(), setContrast);
