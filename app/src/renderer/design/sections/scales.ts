/*
 * Draws the section of one token scale: a row per token with a sample and a field, and a menu of
 * presets for adding more. The scale picks the presets and the usual step, and the text of a value
 * decides between a stepper and a text field, so the same code serves every scale. A value is
 * either one string or a record by theme. Rows show it for the theme in view, and an edit keeps
 * the form that the token already has.
 */
import {
  type DesignSystemDoc,
  dsScaleValue,
  dsTokens,
  type Named,
  type Scale,
} from '../../../shared/design/document.ts';
import {
  dsDropToken,
  dsNameFree,
  dsNewName,
  dsRenameToken,
  ensureTokens,
} from '../../../shared/design/edits.ts';
import { isSafeCss } from '../../../shared/design/form.ts';
import { dsRoleColor } from '../../../shared/design/roles.ts';
import { isRecord } from '../../../shared/values.ts';
import { el } from '../../base/el.ts';
import { dsAddBtn, dsAddList, dsAddOwn } from '../controls/add.ts';
import { dsStepper, dsTextField } from '../controls/fields.ts';
import { dsRow } from '../controls/row.ts';
import { onPage } from '../draw/component.ts';
import { dsScaleSample } from '../draw/scale-sample.ts';
import { type PageContext, saving } from '../page-context.ts';
import { dsSection, dsTable } from './section.ts';

/**
 * `values('2 4', 'px')` gives `['2px', '4px']`; without a unit the numbers stay bare strings.
 */
const values = (numbers: string, unit = '') => numbers.split(' ').map((number) => number + unit);

/** The step of its stepper, and what "+ Add" offers. */
const SCALES: Readonly<Record<Scale, readonly [step: number, presets: readonly string[]]>> = {
  spacing: [1, values('2 4 6 8 10 12 14 16 20 24 28 32 40 48 56 64 80 96', 'px')],
  radius: [1, values('0 1 2 3 4 5 6 7 8 10 12 14 16 20 24 999', 'px')],
  border: [0.5, values('0.5 1 1.5 2 3 4', 'px')],
  size: [1, values('12 16 20 24 28 32 36 40 44 48 56 64', 'px')],
  shadow: [
    1,
    [
      '0 1px 2px rgba(0,0,0,0.12)',
      '0 2px 6px rgba(0,0,0,0.16)',
      '0 4px 12px rgba(0,0,0,0.2)',
      '0 8px 24px rgba(0,0,0,0.24)',
      '0 16px 40px rgba(0,0,0,0.3)',
      '0 0 0 3px rgba(80,140,255,0.4)',
    ],
  ],
  opacity: [0.05, values('0.04 0.08 0.12 0.16 0.24 0.32 0.4 0.5 0.6 0.72 0.8 0.9')],
  motion: [
    20,
    [
      ...values('80 120 160 200 240 300 400 600', 'ms'),
      ...['ease-out', 'ease-in-out', 'cubic-bezier(0.2, 0, 0, 1)', 'cubic-bezier(0.3, 0, 0, 1.3)'],
    ],
  ],
  layer: [10, values('0 1 10 50 100 200 300 400 500 1000')],
  layout: [1, [...values('4 8 12 16'), ...values('480 640 768 960 1024 1200 1280 1440', 'px')]],
};

const isValue = (text: string) => text !== '' && isSafeCss(text);

/** A shadow shows only on the page that it was made for. */
function sampleOf({ ds, theme }: PageContext, scale: Scale, value: string): HTMLElement {
  const sample = dsScaleSample(scale, value);
  if (scale !== 'shadow') return sample;
  // A custom property has to go through `setProperty`, as plain assignment on `style` doesn't set
  // it.
  sample.style.setProperty('--surface', dsRoleColor(ds, 'surface', theme));
  return onPage(sample, ds, theme);
}

/**
 * `set` stores the value and redraws the sample, while `show` only redraws it. The small step
 * needs a digit right before the unit: `0.2s` and `1.5rem` move by 0.05, but `200ms` keeps the
 * step of its scale.
 */
function tokenRow(ctx: PageContext, scale: Scale, token: Named, value: string): HTMLElement {
  const preview = el('div', '', sampleOf(ctx, scale, value));
  const show = (text: string) => preview.replaceChildren(sampleOf(ctx, scale, text));
  const set = saving(ctx, (text: string) => {
    // In a record only the theme in view changes: with `{ light: '4px', dark: '4px' }`, setting
    // 6px in `dark` leaves `light` at 4px. A single string is replaced for all themes at once.
    token.value = isRecord(token.value) ? { ...token.value, [ctx.theme]: text } : text;
    show(text);
  });
  // Seconds and ems are large units.
  const step = /\d(s|r?em)$/.test(value) ? 0.05 : SCALES[scale][0];
  // `12px` and `-1px` get a stepper, `ease-out` a text field. A shadow may also start with a digit
  // but holds several lengths, so it is ruled out by its scale.
  const isNumber = scale !== 'shadow' && /^-?\d/.test(value);
  return dsRow(
    ctx,
    token,
    [preview, isNumber ? dsStepper(value, step, set) : dsTextField(value, isValue, set, show)],
    {
      drop: () => dsDropToken(ctx.ds, scale, token),
      rename: (to) => dsRenameToken(ctx.ds, token, to),
    },
  );
}

/** In a scale whose values go by theme, the new one does too. */
function addToken(ds: DesignSystemDoc, scale: Scale, chosen: string): void {
  // The first token with a record supplies the theme ids. If its keys are `light` and `dark`,
  // choosing `8px` stores `{ light: '8px', dark: '8px' }`.
  const byTheme = dsTokens(ds, scale)
    .map(({ value }) => value)
    .find(isRecord);
  const value = byTheme ? Object.fromEntries(Object.keys(byTheme).map((id) => [id, chosen])) : chosen;
  ensureTokens(ds, scale).push({ name: dsNewName(scale, (name) => dsNameFree(ds, name)), value });
}

export function dsScaleSection(ctx: PageContext, scale: Scale): HTMLElement | '' {
  const { ds, theme } = ctx;
  const tokens = dsTokens(ds, scale);
  if (tokens.length === 0) return '';
  const rows = tokens.flatMap((token) => {
    const value = dsScaleValue(ds, token, theme);
    // A token without a value in the theme in view gets no row.
    return value ? tokenRow(ctx, scale, token, value) : [];
  });
  const addButton = dsAddBtn(ctx, (add) => {
    // Read inside the callback, so the menu leaves out what is present when it is built. Presets
    // are compared as exact text: `4px` hides the preset `4px`, but `0.25rem` wouldn't.
    const present = dsTokens(ds, scale).map((token) => dsScaleValue(ds, token, theme));
    const adding = (value: string) => add(() => addToken(ds, scale, value));
    const items = SCALES[scale][1]
      .filter((preset) => !present.includes(preset))
      .map((label) => ({ label, sample: sampleOf(ctx, scale, label), pick: adding(label) }));
    // `adding` returns an action. The presets keep it for their pick, while the own value has to
    // run it at once.
    return [...dsAddList(items), dsAddOwn(isValue, (value) => adding(value)())];
  });
  return dsSection(ctx, scale, [dsTable(['name', 'preview', 'value'], rows), addButton]);
}
