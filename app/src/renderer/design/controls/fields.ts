// Fields that keep nothing of the system. Each is read-only without its `onSet`.
import { named } from '../../base/buttons.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { actionButton } from './parts.ts';

export type OnSet = ((value: string) => void) | undefined;
export type Option = readonly [value: string, label: string];
/** Options under a title. */
interface OptionGroup {
  readonly title: string;
  readonly options: readonly Option[];
}

/** A line of input in its frame. */
export function lineField(value = '', placeholder = '', onEnter?: () => void) {
  const input = Object.assign(el('input', ''), { value, placeholder, spellcheck: false });
  input.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter' || event.isComposing) return;
    if (onEnter) onEnter();
    else input.blur();
  });
  return { input, box: el('span', 'field small', input) };
}

/** A text that `check` refuses gives way to the last good one. */
export function dsTextField(value: string, check: (text: string) => boolean, onSet: OnSet, onLive?: OnSet) {
  const { input, box } = lineField(value);
  let accepted = value;
  input.readOnly = !onSet;
  input.addEventListener('input', () => check(input.value.trim()) && onLive?.(input.value.trim()));
  input.addEventListener('change', () => {
    const isGood = check(input.value.trim());
    if (isGood) accepted = input.value.trim();
    input.value = accepted;
    onLive?.(accepted);
    if (isGood) onSet?.(accepted);
  });
  return box;
}

const splitNumber = (text: string) => /^(-?\d+(?:\.\d+)?)(.*)$/.exec(text.trim());

/** A number that keeps its unit, has two decimals at most and is never negative. `fit` narrows it further. */
export function dsStepper(value: string, step: number, onSet: OnSet, fit = (number: number) => number) {
  const [, start = '0', unit = ''] = splitNumber(value) ?? [];
  const { input, box } = lineField(value);
  let number = Number(start);
  const set = (wanted: number) => {
    number = fit(Math.max(0, Math.round(wanted * 100) / 100));
    input.value = `${number}${unit}`;
    onSet?.(input.value);
  };
  const by = (sign: string, key: string, change: number) =>
    named(actionButton('row-btn', onSet && (() => set(number + change)), sign), t(key));
  input.readOnly = !onSet;
  input.addEventListener('change', () => {
    const typed = splitNumber(input.value.replace(',', '.'));
    if (typed) set(Number(typed[1]));
    else input.value = `${number}${unit}`;
  });
  box.classList.add('num', 'ds-stepper');
  box.prepend(by('−', 'ds.less', -step));
  box.append(by('+', 'ds.more', step));
  return box;
}

/** For rules and explanations. It grows with its text. */
export function dsProse(value: unknown, onSet: OnSet, placeholder = ''): HTMLElement {
  const area = Object.assign(el('textarea', ''), {
    rows: 2,
    placeholder,
    spellcheck: true,
    readOnly: !onSet,
  });
  area.value = typeof value === 'string' ? value : '';
  area.addEventListener('change', () => onSet?.(area.value.trim()));
  return el('span', 'field ds-prose', area);
}

export function dsSelect(
  entries: readonly (Option | OptionGroup)[],
  current: string,
  onSet: OnSet,
  name = '',
) {
  const option = ([value, label]: Option) => {
    const made = Object.assign(el('option', '', label), { value });
    // What is printed is a copy, and that knows the choice only by this.
    made.toggleAttribute('selected', value === current);
    return made;
  };
  const nodes = entries.flatMap((entry): HTMLElement[] => {
    if (!('title' in entry)) return [option(entry)];
    const group = Object.assign(el('optgroup', '', ...entry.options.map(option)), { label: entry.title });
    return entry.options.length > 0 ? [group] : [];
  });
  const select = Object.assign(el('select', '', ...nodes), { value: current, disabled: !onSet });
  select.addEventListener('change', () => onSet?.(select.value));
  if (name) named(select, name);
  return el('span', 'field small select', select);
}

/** Fixed words under their titles in the dictionary. */
export const wordOptions = (prefix: string, words: readonly string[]): Option[] =>
  words.map((word) => [word, t(`${prefix}.${word}`)]);

export const refOptions = (tokens: readonly { name: string }[]): Option[] =>
  tokens.map(({ name }) => [`{${name}}`, name]);
