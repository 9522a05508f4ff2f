import { button, firstPress } from './buttons.ts';
import { el } from './el.ts';
import { t } from './i18n.ts';
import { openPages } from './styles.ts';

const PLAIN_MS = 2200;
/** For one letter. */
const READING_MS = 60;
const WARNING_MS = 30_000;
const SAVED_MS = 2000;
const STEP_MS = 200;

/** The window of `near`, or else the one in which the person is. */
const pageOf = (near?: Node | null): Document =>
  near?.ownerDocument ?? openPages().find((page) => page.hasFocus()) ?? document;

const warnings = (near?: Node) =>
  (near ? [pageOf(near)] : openPages()).flatMap((page) => [...page.querySelectorAll('.toast-warn')]);

function toast(text: string, page: Document, variant = ''): HTMLElement {
  const element = page.createElement('div');
  element.className = `toast${variant}`;
  element.setAttribute('role', 'status');
  element.append(el('span', 'toast-text', text));
  // Straight into the body: there an open dialog doesn't take it for its background.
  page.body.append(element);
  return element;
}

/**
 * Only the newest toast is seen. The time of a warning behind it stands still, so that it comes back and can be read, and
 * that of one under the pointer: a line for the terminal may be copied from it.
 */
function removeAfter(element: HTMLElement, ms: number): number {
  const toasts = element.ownerDocument.getElementsByClassName('toast');
  let left = ms;
  let before = performance.now();
  const clock = window.setInterval(() => {
    // Steps are longer while the window is out of sight.
    const now = performance.now();
    if (element === [...toasts].at(-1) && !element.matches(':hover')) left -= now - before;
    before = now;
    if (left > 0 && element.isConnected) return;
    clearInterval(clock);
    element.remove();
  }, STEP_MS);
  return clock;
}

/** Tells something for as long as it takes to read. */
export function flashStatus(text: string, near?: Node | null): void {
  const element = toast(text, pageOf(near));
  setTimeout(() => element.remove(), Math.max(PLAIN_MS, text.length * READING_MS));
}

/** Tells what is being done, until it is. That may take minutes, so a warning soon stands in front of it again. */
export function toastWhile<Answer>(text: string, work: Promise<Answer>, near?: Node): Promise<Answer> {
  const page = pageOf(near);
  const element = toast(text, page);
  const stepBack = setTimeout(() => page.querySelector('.toast')?.before(element), PLAIN_MS);
  return work.finally(() => {
    clearTimeout(stepBack);
    element.remove();
  });
}

/** A warning to be read, with a button that closes it. */
export function flashDismiss(text: string, ms?: number, closeLabel?: string, near?: Node): HTMLElement {
  // Said again, it stands there once, and is closed once.
  for (const old of warnings(near)) if (old.firstChild?.textContent === text) old.remove();
  const element = toast(text, pageOf(near), ' toast-warn');
  const clock = removeAfter(element, typeof ms === 'number' && ms > 0 ? ms : WARNING_MS);
  const close = el('button', 't-x', '✕');
  close.type = 'button';
  if (closeLabel) {
    close.title = closeLabel;
    close.setAttribute('aria-label', closeLabel);
  }
  close.addEventListener('click', () => {
    clearInterval(clock);
    element.remove();
  });
  element.append(close);
  return element;
}

/** Something was done without a question, and one press takes it back. */
export function flashUndo(text: string, undo: () => unknown): void {
  const note = flashDismiss(text, undefined, t('common.close'));
  const takeBack = () => {
    note.remove();
    undo();
  };
  note.lastElementChild?.before(button('btn small quiet', firstPress(takeBack), t('menu.undo')));
}

/** Something failed. With a reason, such as a full disk, the words stay until they are read. */
export function flashFailure(text: string, why: string | undefined, near?: Node, ms?: number): void {
  if (why) flashDismiss(`${text}. ${why}`, ms, t('common.close'), near);
  else flashStatus(text, near);
}

interface Saved {
  readonly ok: boolean;
  readonly canceled?: boolean;
  readonly error?: string;
}

/** What begins so is no longer true: the next try works, or is under way. */
export function dropWarnings(beginning: string, near?: Node): void {
  for (const old of warnings(near)) if (old.textContent?.startsWith(beginning)) old.remove();
}

/** Tells why a file was not saved. Once it is, the word of the try before goes. */
export function flashUnsaved(answer: Saved | undefined, text: string, near?: Node, ms?: number): void {
  if (answer?.ok) dropWarnings(text, near);
  else if (!answer?.canceled) flashFailure(text, answer?.error, near, ms);
}

/** The button says for a moment that its work is saved. */
export function markSaved(button: HTMLElement | null | undefined, text?: string): void {
  if (!button || button.dataset.savedLabel !== undefined) return;
  button.dataset.savedLabel = button.textContent ?? '';
  button.textContent = text ?? t('common.savedCheck');
  button.classList.add('is-saved');
  setTimeout(() => {
    button.textContent = button.dataset.savedLabel ?? '';
    delete button.dataset.savedLabel;
    button.classList.remove('is-saved');
  }, SAVED_MS);
}
