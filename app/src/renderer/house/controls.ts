import { button, firstPress, named } from '../base/buttons.ts';
import { el } from '../base/el.ts';
import { svgIcon } from '../base/icons.ts';
import { keyed } from './refill.ts';

const BIN = 'M4.5 7h15M9.5 7V4.5h5V7M6.5 7l.8 11a1.6 1.6 0 0 0 1.6 1.5h6.2a1.6 1.6 0 0 0 1.6-1.5l.8-11';
const SOFA = 'M5.5 11V8a2 2 0 0 1 2-2h9a2 2 0 0 1 2 2v3M3.5 11H7v3h10v-3h3.5v6.5h-17zM6 17.5v1.5M18 17.5v1.5';

/** The sections' signs and the bar's, by their keys. */
const SIGNS = {
  site: 'M3 19l6-9 4 6 2.5-3 5.5 6zM17 5a2 2 0 1 0 0 4 2 2 0 0 0 0-4z',
  foundation: 'M9.5 4h5v10H19v5H5v-5h4.5zM3 9h6.5M14.5 9H21',
  water: 'M12 3.5c3.5 4.2 6 7.3 6 10.5a6 6 0 0 1-12 0c0-3.2 2.5-6.3 6-10.5z',
  sewer: 'M4 5h8a7 7 0 0 1 7 7v8M4 11h7a2 2 0 0 1 2 2v7M4 3.5v9M11.5 20h9',
  walls: 'M3.5 5h17v14h-17zM3.5 9.7h17M3.5 14.3h17M12 5v4.7M8 9.7v4.6M16 9.7v4.6M12 14.3V19',
  rooms: 'M4 4h16v16H4zM8.5 8.5h7v7h-7z',
  floors: 'M3 12l5-5h13l-5 5zM3 12v4h13v-4M16 16l5-5V7',
  stairs: 'M4 20v-4h4v-4h4V8h4V4h4v16z',
  roof: 'M2.5 12L12 4l9.5 8M6 11.5V20h12v-8.5',
  openings: 'M3 19h3V5a14 14 0 0 1 14 14h1.5M6 19h1M11 19h1M16 19h1',
  heat: 'M12 3.5c.5 4 6 6 6 11a6 6 0 0 1-12 0c0-2 1-3.5 2.5-5 .3 1.5 1 2.2 1.8 2.5C10 9 10.5 6 12 3.5z',
  vent: 'M12 12c-3-3-3-8 0-8s3 5 0 8c3-3 8-3 8 0s-5 3-8 0c3 3 3 8 0 8s-3-5 0-8c-3 3-8 3-8 0s5-3 8 0z',
  elec: 'M13.5 3L5.5 13.5h6L10.5 21l8-10.5h-6z',
  facade: 'M4 20V9l8-5 8 5v11zM8 20v-7h3.5v7M14.5 13H17v2.5h-2.5z',
  interior: 'M4 4h13v5H4zM17 6.5h3V12h-9v3M9.5 15h3v6h-3z',
  plumbing: 'M3.5 13h17v1a5 5 0 0 1-5 5h-7a5 5 0 0 1-5-5zM9 13V7a3 3 0 0 1 6 0v1.5',
  furniture: SOFA,
  select: 'M6 4l13 7.4-5.9 1.7-2.7 5.9z',
  ask: 'M6.5 5h11A2.5 2.5 0 0 1 20 7.5v6a2.5 2.5 0 0 1-2.5 2.5H9l-5 4V7.5A2.5 2.5 0 0 1 6.5 5z',
  undo: 'M8.5 5.5l-4 4 4 4M4.5 9.5H15a4.5 4.5 0 0 1 0 9h-4',
  redo: 'M15.5 5.5l4 4-4 4M19.5 9.5H9a4.5 4.5 0 0 0 0 9h4',
  del: BIN,
  dims: 'M4 7v10M20 7v10M4 12h16',
  items: SOFA,
  hints:
    'M12 3.7a8.3 8.3 0 1 0 0 16.6 8.3 8.3 0 0 0 0-16.6zM9.7 9.7a2.35 2.35 0 0 1 4.6.6c0 1.6-2.3 1.9-2.3 3.4M12 16.5v.1',
  measure: 'M3.5 15.5l12-12 5 5-12 12zM7.5 11.5l2 2M11.5 7.5l2 2',
  fit: 'M4.5 9V4.5H9M15 4.5h4.5V9M19.5 15v4.5H15M9 19.5H4.5V15',
  clear: `${BIN}M10.3 11.3l3.4 3.4M13.7 11.3l-3.4 3.4`,
  set: 'M4 8h16M4 16h16M15 5v6M9 13v6',
  minus: 'M5 12h14',
  plus: 'M12 5v14M5 12h14',
  print: 'M7.5 8.5v-4h9v4M7.5 16.5H4v-8h16v8h-3.5M7.5 13.5h9v6h-9z',
  rename: 'M4.5 19.5l1-4L16 5a2.1 2.1 0 0 1 3 3L8.5 18.5zM14 7l3 3',
};
export type Sign = keyof typeof SIGNS;

export const sign = (name: Sign): SVGSVGElement => svgIcon([SIGNS[name]]);

interface ButtonLook {
  readonly sign?: Sign;
  readonly text?: string;
  readonly hint?: string;
  /** Given for a switch, or for one of several. */
  readonly on?: boolean;
}

/** Quick presses on these count one by one. */
const STEPS = ['undo', 'redo', 'minus', 'plus'];

/** A button that keeps its place in a refilled panel under `key`. Without a text, the hint is its name. */
export function archButton(
  key: string,
  className: string,
  look: ButtonLook,
  press: (made: HTMLElement) => void,
) {
  const act = () => press(made);
  // The rest of a double click would add a second one, or delete what has come up in the place of the deleted.
  const made: HTMLButtonElement = keyed(button(className, STEPS.includes(key) ? act : firstPress(act)), key);
  if (look.sign) made.append(sign(look.sign));
  if (look.text) made.append(el('span', 'cut', look.text));
  if (look.on !== undefined) made.ariaPressed = String(look.on);
  // A narrow sheet hides the words of some buttons; their names stay.
  return Object.assign(named(made, look.text ?? look.hint ?? ''), { title: look.hint ?? look.text });
}

export type Choice = readonly [value: string, text: string];

export function choiceList(choices: readonly Choice[], value: string, onSet: (value: string) => void) {
  const options = choices.map(([own, text]) => Object.assign(el('option', '', text), { value: own }));
  const list = el('select', '', ...options);
  list.value = value;
  list.addEventListener('change', () => onSet(list.value));
  return list;
}

/** Reports its text when the person commits it. */
export function textInput(value: string, onSet: (text: string) => void): HTMLInputElement {
  const input = Object.assign(el('input', ''), { value, spellcheck: false });
  input.addEventListener('change', () => onSet(input.value));
  return input;
}

/** Puts a field for one name in place of a list. Enter and leaving it accept; Escape reports no text, where it may cancel. */
export function askInPlace(
  list: Element,
  look: { value?: string; placeholder?: string; maxLength: number },
  done: (text: string) => void,
  cancels = false,
): void {
  const input = Object.assign(el('input', ''), { spellcheck: false }, look);
  let isOpen = true;
  const end = (text: string) => {
    if (!isOpen) return;
    isOpen = false;
    done(text);
  };
  input.addEventListener('keydown', (event) => {
    event.stopPropagation();
    if (event.key === 'Enter' && !event.isComposing) end(input.value);
    if (event.key === 'Escape' && cancels) end('');
  });
  input.addEventListener('blur', () => end(input.value));
  list.replaceWith(el('span', 'field small arch-naming', input));
  input.focus();
  input.select();
}

export const sideNote = (text: string, look = ''): HTMLElement => el('p', `side-note ${look}`.trim(), text);
