// The controls that the Properties column and the tabs are made of. Each change is one undo step.
import { cutHold, LOCKED } from '../../../shared/montage/history.ts';
import { cutLocked } from '../../../shared/montage/lanes.ts';
import type { Params } from '../../../shared/strings/entry.ts';
import { clamp } from '../../../shared/video/numbers.ts';
import { button, firstPress, named } from '../../base/buttons.ts';
import { el } from '../../base/el.ts';
import { t, uiNumberLocale } from '../../base/i18n.ts';
import { numberInput } from '../../base/number-input.ts';
import { PRESSED } from '../../base/press-over.ts';
import { flashStatus } from '../../base/toast.ts';
import { focusKey, keepFocus } from '../../media-kit/keep-focus.ts';
import { soundLine, soundPick, soundSeg, soundSwitch } from '../../media-kit/widgets.ts';
import { settle, vtlEdit } from '../../timeline/index.ts';
import type { VideoHost, VideoState } from '../video-state.ts';

declare module '../video-state.ts' {
  interface VideoState {
    /** Ends the drag of a slider. While it lasts no panel is rebuilt: the slider would leave the hand. */
    endDrag?: (() => void) | null;
  }
}

/** Makes an edit of the montage one undo step, and shows it. */
export type Change = (edit: () => unknown) => void;
export const changeOf =
  (host: VideoHost): Change =>
  (edit) =>
    void vtlEdit(host, () => void edit());

/** The keyboard keeps its place across a repaint. A control that the pointer used gives the keys back to the timeline. */
export function repaintPane(pane: HTMLElement, repaint: () => void): void {
  pane.querySelector<HTMLElement>(':focus:not(:focus-visible)')?.blur();
  keepFocus(pane, repaint);
}

export const say = (host: VideoHost, text: string): void => flashStatus(text, host.studio.sheet);

/** Says so when the lane is locked. */
export function refuseLocked(host: VideoHost, lane: string): boolean {
  const isLocked = cutLocked(host.film.cut, lane);
  if (isLocked) say(host, t(LOCKED));
  return isLocked;
}

export const percent = (value: number): string => `${value}%`;
export const signed = (value: number): string => (value > 0 ? `+${value}` : String(value));
export const seconds = (value: number): string =>
  t('mvideo.sec', { n: (Math.round(value * 10) / 10).toLocaleString(uiNumberLocale()) });

/** A title by its dictionary key. In the Properties column the rows up to the next one become a group that folds. */
export function binSec(key: string, params?: Params): HTMLElement {
  const title = el('div', 'list-title', t(key, params));
  title.dataset.group = key;
  return title;
}
export const binTitle = (text: string): HTMLElement =>
  Object.assign(el('h2', 'pane-title cut', text), { title: text });
export const binHint = (text: string): HTMLElement => el('p', 'side-note bin-hint', text);
export const binActs = (...buttons: (Node | string)[]): HTMLElement => el('div', 'pane-acts', ...buttons);

export function binButton(key: string, onPress: () => unknown, hint = ''): HTMLButtonElement {
  const made = focusKey(button('btn small', firstPress(onPress), t(key)), key);
  if (hint) made.title = t(hint);
  return made;
}

/** A row named by the dictionary text `key`. */
export function binLine(key: string, control: HTMLElement, hint?: string): HTMLElement {
  const row = soundLine(t(key), control, hint && t(hint));
  row.dataset.row = key;
  for (const [at, part] of [...row.querySelectorAll<HTMLElement>('input, button')].entries()) {
    focusKey(part, `${key}-${at}`);
    if (part.matches('input')) part.ariaLabel ||= t(key);
  }
  return row;
}

export const binOnOff = (on: boolean, set: (on: boolean) => void): HTMLElement =>
  soundSeg([false, true], on, (value) => t(value ? 'msound.on' : 'msound.off'), set);

export const binSwitch = (key: string, on: boolean, set: (on: boolean) => void, hint?: string): HTMLElement =>
  binLine(key, soundSwitch(on, set), hint);

const VOLUMES = [0, 10, 20, 30, 40, 50, 60, 70, 80, 90, 100, 120, 150, 200];
const LEVELS = [-50, -40, -30, -20, -10, 0, 10, 20, 30, 40, 50];

export const binVol = (host: VideoHost, value: number, set: (value: number) => void): HTMLElement =>
  soundPick(host.studio, VOLUMES, value, percent, set);
export const binLevel = (host: VideoHost, value: number, set: (value: number) => void): HTMLElement =>
  soundPick(host.studio, LEVELS, value, signed, set);

export interface Range {
  readonly min?: number;
  readonly max: number;
  readonly step?: number;
}

/** What is typed is clamped, never refused; an entry that is no number counts as 0. */
export function binNumber(
  value: number,
  range: Range,
  unit: string,
  set: (value: number) => void,
): HTMLElement {
  const { min = 0, max, step = 1 } = range;
  const input = numberInput({ min, max, step });
  const show = (shown: number) => {
    input.value = String(Number(shown.toFixed(step < 0.1 ? 2 : 1)));
  };
  show(value);
  input.addEventListener('change', () => {
    const typed = Number(input.value) || 0;
    // An edit repaints the field; when it changes nothing, the old value stands.
    show(value);
    // After Tab has moved the focus on, so that the repaint finds where it is.
    setTimeout(() => set(clamp(typed, min, max)));
  });
  // Enter ends the typing: the next keys, an undo for one, are the timeline's again.
  input.addEventListener('keydown', ({ key }) => key === 'Enter' && input.blur());
  return el('span', 'field num', input, el('span', '', unit));
}

export function binColorField(name: string, color: string, set: (color: string) => void): HTMLElement {
  const field = named(Object.assign(el('input', 'bin-colour'), { type: 'color', value: color }), name);
  field.addEventListener('change', () => set(field.value.toLowerCase()));
  return field;
}

export type SliderRange = (Range | { readonly list: readonly number[] }) & {
  /** The value that changes nothing; a folded group names the others. */
  readonly def?: number;
  /** The lane of what the slider changes, when that isn't the clip of the Properties. */
  readonly lane?: string;
  /** Values that a pointer near them means. */
  readonly stops?: readonly number[];
};

/** A pixel is several steps of a long range. */
const STOP_STEPS = 5;

/** The lane of the clip whose Properties are shown. */
export const shownLane = new WeakMap<VideoState, string>();

const RUN_MS = 1000;
let lastPress = { label: '', step: '', at: 0 };

/** Arrow keys that are pressed one after another on a slider are one undo step, as a drag is. */
function joinPresses({ hist }: VideoState, label: string): void {
  const at = Date.now();
  if (label === lastPress.label && hist.at(-2) === lastPress.step && at < lastPress.at + RUN_MS) hist.pop();
  lastPress = { label, step: hist.at(-1) ?? '', at };
}

/** A drag is one undo step. While a `live` one lasts, only the record and the Program's frame follow it. */
export function binSlider(
  host: VideoHost,
  label: string,
  range: SliderRange,
  value: number,
  format: (value: number) => string,
  apply: (value: number) => void,
  live = true,
): HTMLElement {
  const { film } = host;
  const list = 'list' in range ? range.list : null;
  const { min = 0, max, step = 1 } = 'list' in range ? ({ max: range.list.length - 1 } as Range) : range;
  const input = Object.assign(el('input', 'slider vid-slide-range'), {
    type: 'range',
    min,
    max,
    step,
    ariaLabel: label,
  });
  const output = el('output', '');
  const held = () => (list ? (list[Number(input.value)] ?? value) : Number(input.value));
  const show = (shown: number) => {
    output.value = input.ariaValueText = format(shown);
    input.style.setProperty('--part', String((Number(input.value) - min) / (max - min)));
  };
  input.value = String(list ? Math.max(0, list.indexOf(value)) : value);
  if (min < 0) input.style.setProperty('--from', String(-min / (max - min)));
  show(value);

  let edit: ReturnType<typeof cutHold> | null = null;
  let byKeys = false;
  const end = () => {
    if (!edit) return;
    const ended = edit;
    film.endDrag = edit = null;
    ended.goOn();
    apply(held());
    const isStep = ended.end(true);
    if (isStep && byKeys) joinPresses(film, label);
    if (!settle(host, isStep)) host.videoPaintPanel();
  };
  input.addEventListener('input', () => {
    byKeys = !input.matches(PRESSED);
    const stop = range.stops?.find((at) => Math.abs(Number(input.value) - at) <= STOP_STEPS);
    // Not for the arrow keys, which go by single steps.
    if (stop !== undefined && !byKeys) input.value = String(stop);
    if (!edit) {
      host.progPause();
      host.videoLeaveSource();
    }
    edit ??= cutHold(film, () => {});
    edit.goOn();
    film.endDrag = end;
    show(held());
    if (!live || cutLocked(film.cut, range.lane ?? shownLane.get(film) ?? '')) return;
    apply(held());
    host.progShow();
  });
  // A drag that comes back to where it began sends no change.
  for (const type of ['change', 'pointerup', 'pointercancel', 'blur']) input.addEventListener(type, end);
  const row = el('div', 'prop', el('span', '', label), focusKey(input, `slider-${label}`), output);
  if (value !== (range.def ?? (list || min > 0 ? value : 0))) row.dataset.set = `${label} ${format(value)}`;
  return row;
}
