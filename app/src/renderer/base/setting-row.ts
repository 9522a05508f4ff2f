import { button, firstPress } from './buttons.ts';
import { el } from './el.ts';
import { svgShapes } from './icons.ts';

type Child = Node | string;

/** A row with its name; the caller adds a line to `info` and its control to `row`. */
export function makeSettingRow(label = '') {
  const name = el('div', 'set-name', label);
  const info = el('div', 'set-info', name);
  return { row: el('div', 'set-row', info), info, name };
}

export const setSub = (...text: Child[]): HTMLElement => el('div', 'set-sub', ...text);

const FIELDS = 'input, select, textarea, [role="group"]';

/** Name, explanation, and controls on the right. A field without a name of its own takes the row's. */
export function makeSetRow(name: string, sub?: string | HTMLElement, ...controls: Element[]): HTMLElement {
  const { row, info } = makeSettingRow(name);
  if (sub) info.append(typeof sub === 'string' ? setSub(sub) : sub);
  row.append(...controls);
  for (const field of row.querySelectorAll(FIELDS))
    if (!field.hasAttribute('aria-label')) field.setAttribute('aria-label', name);
  return row;
}

export const setTitle = (text: string): HTMLElement => el('h2', 'set-title', text);
export const setCard = (...rows: Child[]): HTMLElement => el('div', 'set-card', ...rows);
export const setHint = (...text: Child[]): HTMLElement => el('p', 'set-hint', ...text);
export const setSection = (title: string, ...content: Child[]): HTMLElement =>
  el('section', 'set-section', setTitle(title), ...content);

/** A line that tells how something ended. It takes no room while it is empty. */
export function messageLine() {
  const line = el('p', 'set-message');
  line.role = 'status';
  const say = (text = '', isError = false) => {
    line.textContent = text;
    line.classList.toggle('field-error', isError);
    // On a small screen it may stand below the edge, and nobody would know of the failure.
    if (isError && text) line.scrollIntoView({ block: 'nearest' });
  };
  return { line, say, fail: (text: string) => say(text, true) };
}

/** Escape closes this form alone: the settings around it stay open. */
export function onEscape(form: HTMLElement, close: () => void): void {
  form.addEventListener('keydown', (event) => {
    if (event.key !== 'Escape' || event.isComposing) return;
    event.preventDefault();
    close();
  });
}

/** A one-line field in its frame. Enter does `onEnter`. */
export function textField(name: string, placeholder = '', onEnter?: () => void) {
  const input = Object.assign(el('input', ''), { placeholder, autocomplete: 'off', spellcheck: false });
  input.setAttribute('aria-label', name);
  input.addEventListener('keydown', (event) => {
    if (!onEnter || event.key !== 'Enter' || event.isComposing) return;
    event.preventDefault();
    onEnter();
  });
  return { field: el('label', 'field small', input), input };
}

export function textArea(name: string, placeholder = '', rows = 4) {
  const input = Object.assign(el('textarea', ''), { placeholder, rows });
  input.setAttribute('aria-label', name);
  return { field: el('label', 'field', input), input };
}

/** A button that is off while its work runs, and then takes the keyboard's focus back. */
export function workButton(label: string, work: () => unknown, look = ''): HTMLButtonElement {
  const run = async () => {
    made.disabled = true;
    try {
      await work();
    } finally {
      made.disabled = false;
      if (document.activeElement === document.body) made.focus();
    }
  };
  const made = button(`btn small ${look}`.trim(), firstPress(run), label);
  return made;
}

/** The answer of a bridge call, or nothing when the call fails. */
export async function answerOf<T>(ask: () => Promise<T>): Promise<T | undefined> {
  try {
    return await ask();
  } catch {
    return undefined;
  }
}

/** An outline on the 24 grid. */
export const lineIcon = (d: string): SVGSVGElement => svgShapes([['path', { d }]], {});

export const lockIcon = (): SVGSVGElement => lineIcon('M5.5 11h13v9h-13zM8 11V8a4 4 0 0 1 8 0v3');
