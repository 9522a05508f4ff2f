/*
 * Makes the small parts the voice settings are built from: labelled rows, options of a select, and
 * sliders with a filled part.
 */
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { makeSetRow } from '../../base/setting-row.ts';

/** A row whose two texts stand under `voice.`, its key, and `.name` or `.sub`. */
export const voiceRow = (key: string, ...controls: Element[]): HTMLElement =>
  makeSetRow(t(`voice.${key}.name`), t(`voice.${key}.sub`), ...controls);

export const option = (value: string, text: string): HTMLOptionElement =>
  Object.assign(el('option', '', text), { value });

export function slider(range: { min: number; max: number; step: number }, value: number): HTMLInputElement {
  // The order matters: limits and step come before the value, or the default step of 1 would round
  // 1.5 to 2.
  const input = Object.assign(el('input', 'slider'), { type: 'range' }, range, { value });
  // The filled share, from 0 to 1, for the styles: at 1 in a range from 0.5 to 2 it is 0.5 / 1.5,
  // about 0.33.
  const fill = () =>
    input.style.setProperty('--part', String((Number(input.value) - range.min) / (range.max - range.min)));
  input.addEventListener('input', fill);
  // A value set by script fires no input event, so the first fill is done by hand.
  fill();
  return input;
}
