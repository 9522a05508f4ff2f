// What stands under a window's field about its text: a note, and the way back from a model's edit.
import { button } from '../base/buttons.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { pressedAt } from '../base/popup.ts';
import { refreshSendState } from '../send/send-button.ts';
import { focusInput } from '../windows/lookups.ts';
import './mic-note.css';

const NOTE_MS = 3500;
/** A note that says what to do takes longer to read. */
const LETTER_MS = 80;

const timers = new WeakMap<HTMLElement, number>();

/** Without `keep` the note leaves by itself. */
export function micNote(col: HTMLElement, text: string, keep = false): HTMLElement | undefined {
  const row = col.querySelector('.composer-row');
  if (!row) return undefined;
  const note = row.querySelector<HTMLElement>('.mic-note') ?? row.appendChild(el('div', 'mic-note'));
  spareRetryChip(note);
  note.role = 'status';
  note.textContent = text;
  window.clearTimeout(timers.get(col));
  if (!keep)
    timers.set(
      col,
      window.setTimeout(() => note.remove(), Math.max(NOTE_MS, text.length * LETTER_MS)),
    );
  return note;
}

export function clearMicNote(col: HTMLElement): void {
  window.clearTimeout(timers.get(col));
  const note = col.querySelector('.mic-note');
  if (note) spareRetryChip(note);
  note?.remove();
}

/** That chip is all there is of what was said: it outlives the note that it stands in. */
const spareRetryChip = (note: Element): void => note.after(...note.querySelectorAll('.retry-chip'));

/** Offers the text as it was, until the person types or sends. */
export function showRevertChip(col: HTMLElement, input: HTMLTextAreaElement, rawText: string): void {
  col.querySelector('.revert-chip')?.remove();
  const revert = () => {
    input.value = rawText;
    refreshSendState(col);
    focusInput(pressedAt(chip).closest('.composer-row'));
    chip.remove();
  };
  const chip = button('linkbtn learn-chip revert-chip', revert, t('voice.revertChip'));
  input.addEventListener('input', () => chip.remove(), { once: true });
  col.querySelector('.composer-row')?.append(chip);
}
