// One numeric property in the try-on panel: a slider, a field for any value, and the tokens of its scale.
import { leadingNumber } from '../../../shared/design/form.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { dsSelect, lineField, type Option } from '../controls/fields.ts';
import { slider } from '../controls/parts.ts';

/** The start is a limit; the end is only where the slider ends at first. */
type Range = readonly [from: number, to: number, step: number, unit: string];

export const DS_TRY_NUM: Readonly<Record<string, Range>> = {
  borderW: [0, 100, 1, 'px'],
  radius: [0, 200, 1, 'px'],
  width: [0, 800, 1, 'px'],
  height: [0, 400, 1, 'px'],
  padX: [0, 200, 1, 'px'],
  padY: [0, 200, 1, 'px'],
  size: [0, 400, 1, 'px'],
  stroke: [0, 20, 0.5, ''],
  fontSize: [6, 200, 1, 'px'],
  fontWeight: [100, 900, 100, ''],
  letterSpacing: [-10, 40, 0.5, 'px'],
  opacity: [0, 100, 1, '%'],
};

interface NumberProp {
  readonly range: Range;
  readonly tokens: readonly Option[];
  /** As it is stored: a reference or an own value. */
  readonly own: string;
  /** The value in effect now; empty while the content decides. */
  shown(): string;
  onLive(value: string): void;
  onSet(value: string): void;
}

/**
 * Three controls over one value. Moving the slider or typing goes to onLive as a trial; letting
 * go, leaving the field, an arrow key or a choice in the list goes through write to onSet.
 */
export function dsTryNum({ range: [from, to, step, unit], tokens, own, shown, onLive, onSet }: NumberProp) {
  const isShare = unit === '%';
  // A share is shown in percent but stored as a fraction: 37 becomes "0.37", while 12 with the
  // unit px becomes "12px".
  const written = (number: number) => (isShare ? String(Math.round(number) / 100) : `${number}${unit}`);
  const bar = Object.assign(
    slider(to, '', (number) => onLive(written(show(number)))),
    { min: from, step },
  );
  const { input, box } = lineField('', t('ds.auto'));
  // NaN stands for an empty or unreadable field. A decimal comma counts as a point, so "1,5" is
  // 1.5.
  const typed = () => (input.value.trim() ? Number(input.value.replace(',', '.')) : Number.NaN);
  const isGood = (number: number) => Number.isFinite(number) && number >= from;

  function slide(number: number): void {
    // The end grows before the value is set, since a range input cuts its value to max. With an
    // end of 200, typing 300 makes the end 300.
    bar.max = String(Math.max(Number(bar.max), number));
    bar.value = String(number);
    bar.style.setProperty('--part', String((number - from) / (Number(bar.max) - from)));
  }

  function show(number: number): number {
    slide(Number.isNaN(number) ? from : number);
    input.value = Number.isNaN(number) ? '' : String(number);
    return number;
  }

  function showStored(): void {
    const number = leadingNumber(shown());
    // A share without a number counts as 100, fully there; 0.37 shows as 37.
    show(!isShare ? number : Number.isNaN(number) ? 100 : Math.round(number * 100));
  }

  function write(value: string): void {
    // The list's entry for an own value is empty: choosing it stores nothing.
    if (!value) return;
    // Stored first, because showStored reads the value in effect, which this has just changed.
    onSet(value);
    showStored();
    Object.assign(list.firstElementChild ?? {}, {
      value: tokens.some(([ref]) => ref === value) ? value : '',
    });
  }

  const current = tokens.some(([ref]) => ref === own) ? own : '';
  const list = dsSelect([['', t('ds.tryOwnVal')], ...tokens], current, write);
  list.classList.add('ds-try-tok');
  bar.addEventListener('change', () => write(written(Number(bar.value))));
  input.addEventListener('input', () => {
    if (!isGood(typed())) return;
    // Moves only the slider. Setting the field here would rewrite the text while it is being
    // typed.
    slide(typed());
    onLive(written(typed()));
  });
  input.addEventListener('change', () => {
    if (isGood(typed())) return write(written(typed()));
    // An unusable entry gives way to the stored value, and the sample drops what was tried.
    showStored();
    onLive(shown());
  });
  input.addEventListener('keydown', (event) => {
    const way = { ArrowUp: 1, ArrowDown: -1 }[event.key];
    if (!way) return;
    event.preventDefault();
    const next =
      (Number.isFinite(typed()) ? typed() : Number(bar.value)) + way * step * (event.shiftKey ? 10 : 1);
    // Rounded to hundredths to cut off floating-point tails, and stopped at the start of the
    // range. Shift makes ten steps at once: 12 becomes 22 with a step of 1.
    write(written(Math.max(from, Math.round(next * 100) / 100)));
  });
  box.classList.add('num');
  box.append(el('span', '', unit));
  showStored();
  return [bar, box, ...(tokens.length > 0 ? [list] : [])];
}
