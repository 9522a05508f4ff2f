// What both columns of the board are made of: controls that are bound to a field of a form.
import { button, firstPress } from '../../base/buttons.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { focusKey } from '../../media-kit/keep-focus.ts';
import {
  type PanelUi,
  soundArea,
  soundCard,
  soundLine,
  soundPick,
  soundTicks,
} from '../../media-kit/widgets.ts';
import { TEXT_MAX } from '../catalogues.ts';
import { soundSavePrefs } from '../forms.ts';
import { type SoundHost, soundChanged } from '../sound-state.ts';

/** A list longer than this opens in two columns. */
const SHORT_LIST = 8;

export type Block = HTMLElement | '';
type TextField = keyof typeof TEXT_MAX;

/** What a column's go button says. */
export interface GoFace {
  readonly label: string;
  readonly hasModel: boolean;
  /** The dictionary key of what is still missing for a run. */
  readonly lacks: string | false | undefined;
}

export const soundUi = (host: SoundHost): PanelUi => ({
  open: host.sound.open,
  block: 'msound.block.',
  hint: 'msound.m.',
  repaint: () => soundChanged(host),
});

/** The words of a family of dictionary keys. */
export const wordsOf = (family: string) => (key: string) => t(`msound.${family}.${key}`);

export const block = (host: SoundHost, key: string, body: Node, note?: string): HTMLElement =>
  soundCard(host.studio, key, body, note && t(note), soundUi(host));

/** A row of a label and a control; both texts are keys under `msound.`. */
export const row = (name: string, control: HTMLElement, hint?: string): HTMLElement =>
  soundLine(t(`msound.${name}`), control, hint && t(`msound.${hint}`));

/** A field of a grid of two columns, with its label above it. */
export function soundField(name: string, control: HTMLElement, hint?: string, wide = false): HTMLElement {
  const field = row(name, control, hint);
  field.classList.add('stacked');
  field.classList.toggle('wide', wide);
  return field;
}

/** Sets a field of a form, saves it and repaints the board. */
export const setter =
  <Form, Field extends keyof Form>(host: SoundHost, form: Form, field: Field) =>
  (value: Form[Field]) => {
    form[field] = value;
    soundChanged(host);
  };

/** A stored value that the list lacks shows as the list's `blank` when it has one. */
export function pickOf<Form extends object, Field extends keyof Form & string>(
  host: SoundHost,
  form: Form,
  field: Field,
  keys: readonly Form[Field][],
  label: (key: Form[Field]) => string,
  blank?: string,
): HTMLElement {
  const none = '' as Form[Field];
  const all = blank ? [none, ...keys] : keys;
  const on = blank && !keys.includes(form[field]) ? none : form[field];
  const words = (key: Form[Field]) => (blank && key === none ? t(blank) : label(key));
  const pick = soundPick(host.studio, all, on, words, setter(host, form, field), all.length > SHORT_LIST);
  return focusKey(pick, `pick-${form === host.sound.draft ? 'song' : 'voice'}-${field}`);
}

/** The slider shows its own value, so the board stays as it is. */
export const ticksOf = <Field extends string>(
  host: SoundHost,
  form: Record<Field, number>,
  field: Field,
): HTMLElement =>
  soundTicks(form[field], (percent) => {
    form[field] = percent;
    soundSavePrefs(host.sound);
  });

/** Typing saves the form and calls `after`; it never repaints the board. */
export function areaOf<Field extends TextField>(
  host: SoundHost,
  form: Record<Field, string>,
  field: Field,
  rows: number,
  placeholder: string,
  after: () => void,
): HTMLTextAreaElement {
  const area = soundArea(form[field], rows, t(placeholder), (text) => {
    form[field] = text;
    soundSavePrefs(host.sound);
    after();
  });
  area.maxLength = TEXT_MAX[field];
  return area;
}

export function lineOf<Field extends TextField>(
  host: SoundHost,
  form: Record<Field, string>,
  field: Field,
  placeholder: string,
): HTMLElement {
  const input = el('input', '');
  Object.assign(input, {
    value: form[field],
    placeholder: t(placeholder),
    maxLength: TEXT_MAX[field],
    spellcheck: false,
  });
  input.addEventListener('input', () => {
    form[field] = input.value;
    soundSavePrefs(host.sound);
  });
  return el(
    'label',
    'field small',
    focusKey(input, `line-${form === (host.sound.draft as object) ? 'song' : 'voice'}-${field}`),
  );
}

/** A word that changes a text field as typing would. */
export function chip(
  word: string,
  area: HTMLTextAreaElement,
  change: (text: string, word: string) => string,
): HTMLElement {
  const press = () => {
    area.value = change(area.value, word).slice(0, area.maxLength);
    area.dispatchEvent(new Event('input'));
  };
  return focusKey(button('btn small snd-chip', firstPress(press), word), `chip-${word}`);
}

/** The title of the next file, and where it will lie. */
export function soundTitleRow(host: SoundHost, form: { title: string }): HTMLElement {
  const { folder } = host.studio;
  const where = el('span', 'side-note cut', folder.split('/').filter(Boolean).slice(-3, -1).join(' / '));
  where.title = t('msound.where', { path: host.sound.dirs?.sound ?? folder });
  return el('div', 'snd-line snd-title', lineOf(host, form, 'title', 'msound.titleRow'), where);
}
