// The controls of the sections' panels. They keep nothing: the section hands in its values and repaints.
import { button, named } from '../base/buttons.ts';
import { el } from '../base/el.ts';
import { makeSwitch } from '../base/elements.ts';
import { t } from '../base/i18n.ts';
import { svgIcon } from '../base/icons.ts';
import type { StudioState } from '../studio/studio-state.ts';
import { focusKey } from './keep-focus.ts';
import { mediaMenu, mediaMenuItem, soundAlignRight } from './menu.ts';
import { type ModelChoice, mediaModelMenu } from './model-drawer.ts';
import { type ModelItem, mediaModelIcon } from './model-marks.ts';

const SOUND_TICKS = 11;
const SOUND_INFO = ['M12 4a8 8 0 1 0 0 16 8 8 0 0 0 0-16z', 'M12 11v5M12 8h.01'];

/** A section's memory of its open blocks, its words and its repaint. */
export interface PanelUi {
  readonly open: Record<string, boolean>;
  /** What the dictionary keys of the blocks' names, and of the models' descriptions, begin with. */
  readonly block: string;
  readonly hint: string;
  repaint(): void;
}

const soundNote = (text: string): HTMLElement => el('span', 'side-note cut', text);

/** A block that folds. Its body is in the page only while it is open. */
export function soundCard(
  _studio: StudioState,
  key: string,
  body: Node,
  note: string | Node | null | undefined,
  ui: PanelUi,
): HTMLElement {
  const isOpen = ui.open[key] === true;
  const aside = typeof note === 'string' ? note && soundNote(note) : note;
  const head = focusKey(el('summary', '', el('span', 'cut', t(ui.block + key)), aside ?? ''), `block-${key}`);
  head.ariaExpanded = String(isOpen);
  head.addEventListener('click', (event) => {
    if ((event.target as Element).closest('button, label, input')) return;
    event.preventDefault();
    if (event.detail > 1) return;
    ui.open[key] = !isOpen;
    ui.repaint();
  });
  const block = el('details', 'props', head, isOpen ? body : '');
  block.open = isOpen;
  block.dataset.block = key;
  return block;
}

export function soundLine(label: string, control: Node, hint?: string | null): HTMLElement {
  // The sign of a hint goes to a new line only together with the last word.
  const cut = hint ? label.lastIndexOf(' ') + 1 : label.length;
  const name = el('span', 'prop-name', label.slice(0, cut));
  if (hint) name.append(el('span', '', label.slice(cut), svgIcon(SOUND_INFO)));
  if (hint) name.title = hint;
  const row = el('div', 'prop', name, control);
  row.querySelector('.switch > input')?.setAttribute('aria-label', label);
  if (row.querySelector(':scope > :disabled')) row.ariaDisabled = 'true';
  return row;
}

export function soundDropBtn(
  className: string,
  label: string | Node,
  title: string,
  onPress: (anchor: HTMLButtonElement) => void,
): HTMLButtonElement {
  const made: HTMLButtonElement = button(
    `field select small ${className}`.trim(),
    () => onPress(made),
    el('span', 'cut', label),
  );
  if (title) made.title = title;
  made.ariaHasPopup = 'menu';
  return made;
}

/** `grid` lays a long list out in two columns. */
export function soundPick<Key>(
  studio: StudioState,
  keys: readonly Key[],
  on: Key,
  label: (key: Key) => string,
  pick: (key: Key) => void,
  grid = false,
): HTMLButtonElement {
  const fill = (menu: HTMLElement, close: () => void) => {
    menu.classList.toggle('is-grid', grid);
    const choose = (key: Key) => () => {
      close();
      pick(key);
    };
    menu.append(...keys.map((key) => mediaMenuItem(label(key), '', key === on, choose(key))));
  };
  return soundDropBtn('', label(on), '', (anchor) =>
    soundAlignRight(studio, anchor, mediaMenu(studio, anchor, fill)),
  );
}

export function soundSeg<Key>(
  keys: readonly Key[],
  on: Key,
  label: (key: Key) => string,
  pick: (key: Key) => void,
): HTMLElement {
  const buttons = keys.map((key) => {
    const made = focusKey(
      button('', () => pick(key), label(key)),
      `seg-${keys.join()}-${key}`,
    );
    made.ariaPressed = String(key === on);
    return made;
  });
  return el('div', 'pick small', ...buttons);
}

/** `inLabel`: it goes into a row that is a label itself, and a label can't hold another. */
export function soundSwitch(
  on: boolean,
  set: (on: boolean) => void,
  disabled = false,
  inLabel = false,
): HTMLElement {
  const label = makeSwitch(on, set, disabled);
  return inLabel ? el('span', 'switch', ...label.childNodes) : label;
}

export function soundModelBtn<Model extends ModelItem>(
  studio: StudioState,
  choice: ModelChoice<Model>,
  ui: PanelUi,
): HTMLButtonElement {
  const shown = choice.items.find(({ id }) => id === choice.on) ?? choice.items[0];
  const full = { hint: ({ id }: Model) => t(ui.hint + id), ...choice, on: shown?.id ?? '' };
  const made = soundDropBtn('quiet', shown?.label ?? '—', choice.head, (anchor) =>
    soundAlignRight(
      studio,
      anchor,
      mediaModelMenu(studio, anchor, full, () => ui.repaint()),
    ),
  );
  if (shown) made.prepend(mediaModelIcon(shown, true));
  return made;
}

/** The kit's slider in steps of ten percent, with its value. `set` is called when the thumb is let go. */
export function soundTicks(value: number, set: (percent: number) => void): HTMLElement {
  const step = 100 / (SOUND_TICKS - 1);
  const slider = Object.assign(el('input', 'slider'), {
    type: 'range',
    min: '0',
    max: '100',
    step: String(step),
  });
  const output = el('output', '');
  const show = () => {
    output.value = `${slider.value}%`;
    named(slider, output.value).style.setProperty('--part', String(Number(slider.value) / 100));
  };
  slider.value = String(Math.round(value / step) * step);
  show();
  slider.addEventListener('input', show);
  slider.addEventListener('change', () => set(Number(slider.value)));
  return el('span', 'media-ticks', slider, output);
}

export function soundArea(
  text: string,
  rows: number,
  placeholder: string,
  onInput: (text: string) => void,
): HTMLTextAreaElement {
  const area = Object.assign(el('textarea', 'media-area'), {
    value: text,
    rows,
    placeholder,
    spellcheck: false,
  });
  area.addEventListener('input', () => onInput(area.value));
  return focusKey(area, `area-${placeholder}`);
}
