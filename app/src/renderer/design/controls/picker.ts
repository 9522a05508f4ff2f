// The colour picker, and the controls that open it.
import {
  clampShare,
  dsHsvToRgb,
  dsParseRgba,
  dsRgbaText,
  dsRgbToHsv,
  type Rgba,
} from '../../../shared/design/colour.ts';
import { dsPropCss, dsTokens } from '../../../shared/design/document.ts';
import { isColour } from '../../../shared/design/form.ts';
import { dsIsPrimitive, dsRoleTokens } from '../../../shared/design/roles.ts';
import { named } from '../../base/buttons.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import type { PageContext } from '../page-context.ts';
import { dsSelect, lineField, type OnSet, type Option, refOptions } from './fields.ts';
import { closeFloat, openFloat } from './float.ts';
import { actionButton, paintSwatch, slider, styled } from './parts.ts';

/**
 * Where the picker starts when the value it is given can't be parsed as a colour.
 */
const MID_GREY: Rgba = { r: 128, g: 128, b: 128, a: 1 };
export const NO_COLOUR_START = '#888888';

/** `onDone` hears only of a change, so a reference survives a look into the picker. */
export function dsOpenPicker(
  anchor: HTMLElement,
  value: string,
  onDone: (colour: string) => void,
  onInput?: OnSet,
) {
  // Closing an open picker may run its `onDone`, which can rebuild the page and take this anchor
  // out of it. So the connection is checked after this call, not before.
  closeFloat('picker');
  if (!anchor.isConnected) return;
  const start = dsParseRgba(value) ?? MID_GREY;
  // Kept as hue, saturation and value, so a drag to black or grey doesn't lose the hue: `change`
  // replaces only the parts it is given.
  let colour = { ...dsRgbToHsv(start), a: start.a };
  const printed = (change = {}) => {
    const { a, ...hsv } = { ...colour, ...change };
    return dsRgbaText({ ...dsHsvToRgb(hsv), a });
  };
  // Printed the same way as the result instead of taken from `value`, so another spelling of the
  // same colour doesn't count as a change on closing.
  const startText = printed();
  const knob = el('i', '');
  const area = el('div', 'ds-picker-area', knob);
  const hue = slider(360, t('ds.pickHue'), (h) => change({ h }));
  const alpha = slider(100, t('ds.pickAlpha'), (percent) => change({ a: percent / 100 }));
  const swatch = el('i', 'swatch');
  const { input, box: field } = lineField(startText, '', () => closeFloat('picker'));

  function paint(): void {
    area.style.backgroundColor = printed({ s: 1, v: 1, a: 1 });
    // Saturation runs to the right and value upwards: s 0.25 and v 0.75 put the knob at left 25%,
    // top 25%.
    styled(knob, { left: `${colour.s * 100}%`, top: `${(1 - colour.v) * 100}%` });
    hue.value = String(Math.round(colour.h));
    paintSwatch(alpha, printed({ a: 1 })).value = String(Math.round(colour.a * 100));
    paintSwatch(swatch, printed());
  }

  function change(part: Partial<typeof colour>, isTyped = false): void {
    colour = { ...colour, ...part };
    paint();
    // Typed text stays as it is, since printing the colour back would rewrite the field under the
    // caret.
    if (!isTyped) input.value = printed();
    onInput?.(printed());
  }

  function point({ clientX, clientY }: PointerEvent): void {
    const { left, top, width, height } = area.getBoundingClientRect();
    change({ s: clampShare((clientX - left) / width), v: 1 - clampShare((clientY - top) / height) });
  }

  area.addEventListener('pointerdown', (event) => {
    event.preventDefault();
    area.setPointerCapture(event.pointerId);
    point(event);
  });
  // The capture doubles as the sign of a drag: a move without a press is ignored, and the browser
  // ends the capture on release.
  area.addEventListener('pointermove', (event) => area.hasPointerCapture(event.pointerId) && point(event));
  input.addEventListener('input', () => {
    // Half-typed text changes nothing, so closing at that point hands over the last readable
    // colour and not the words in the field.
    const typed = isColour(input.value) && dsParseRgba(input.value);
    if (typed) change({ ...dsRgbToHsv(typed), a: typed.a }, true);
  });
  // The anchor takes the focus back, and the same key would press it.
  input.addEventListener('keydown', (event) => event.key === 'Enter' && event.preventDefault());
  hue.classList.add('ds-hue');
  alpha.classList.add('ds-alpha');
  paint();
  const box = el('div', 'ds-pop ds-picker', area, hue, alpha, el('div', 'ds-line', swatch, field));
  // This runs however the popup closes, so Escape and a press outside keep a changed colour just
  // as Enter does.
  openFloat('picker', box, anchor, () => printed() !== startText && onDone(printed()));
  named(input, t('ds.pick')).focus();
  input.select();
}

/** A swatch with the value as it is stored. `open` replaces the picker. */
export function dsColorCell(own: string, shown: string, onSet: OnSet, open?: (cell: HTMLElement) => void) {
  const swatch = el('i', 'swatch');
  const text = el('span', 'cut');
  let current = shown || own;
  const show = (stored: string, colour = stored) => {
    paintSwatch(swatch, colour);
    text.textContent = stored;
    if (onSet) cell.title = `${t(open ? 'ds.roleStep' : 'ds.pick')} · ${stored}`;
  };
  const take = (colour: string) => {
    // The next opening starts from this colour, even when the cell hasn't been rebuilt in between.
    current = colour;
    onSet?.(colour);
  };
  const pick = () => (open ? open(cell) : dsOpenPicker(cell, current, take, show));
  const cell: HTMLButtonElement = actionButton('ds-colour', onSet && pick, swatch, text);
  // Must follow the creation of `cell`, because `show` sets its title.
  show(own, shown);
  return cell;
}

/** A colour token from a list, or an own colour from the picker. `empty` titles the choice of none. */
export function dsTokenColor(
  { ds, theme }: PageContext,
  current: string,
  onSet: OnSet,
  empty = '',
  onLive?: OnSet,
) {
  const shown = dsPropCss(ds, current, theme);
  const follow = (colour: string) => {
    paintSwatch(swatch, colour);
    onLive?.(colour);
  };
  const pick = onSet && (() => dsOpenPicker(swatch, shown || NO_COLOUR_START, onSet, follow));
  const swatch: HTMLButtonElement = named(paintSwatch(actionButton('swatch', pick), shown), t('ds.pick'));
  const tokens = dsTokens(ds, 'color');
  // A select can only show a value that it has an option for. An own colour such as '#123456'
  // therefore gets one, and so does a reference to a token that isn't in the list.
  const isOwn = current !== '' && !tokens.some(({ name }) => current === `{${name}}`);
  const first: Option[] = [
    ...(isOwn ? [[current, current] as const] : []),
    ...(empty ? [['', empty] as const] : []),
  ];
  const groups = [
    { title: t('ds.colors'), options: refOptions(dsRoleTokens(ds)) },
    { title: t('ds.palette'), options: refOptions(tokens.filter(dsIsPrimitive)) },
  ];
  return [swatch, dsSelect([...first, ...groups], current, onSet)];
}
