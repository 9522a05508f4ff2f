// What a dictation leaves in its window: text in the field, or its sound in a chip for a second try.
import { joinSamples, louder } from '../../shared/voice/samples.ts';
import { addSpoken } from '../../shared/voice/self-corrections.ts';
import { button } from '../base/buttons.ts';
import { t } from '../base/i18n.ts';
import { pressedAt } from '../base/popup.ts';
import { refreshSendState } from '../send/send-button.ts';
import { askingCardOf, focusInput, offerFocus, replaceDraft } from '../windows/lookups.ts';
import { type Mic, setPhase } from './mic-button.ts';
import { clearMicNote, micNote } from './mic-note.ts';
import { type Heard, recognize } from './recognition.ts';
import { getVoiceLang } from './voice-settings.ts';

/** The person may have typed it: Ctrl+Z brings it back. */
export function takeBack(input: HTMLTextAreaElement, left: string): void {
  if (!replaceDraft(input, left)) input.value = left;
}

/** Where the cursor stands, and in place of what is selected, as typing does. */
function insert({ col, input, visit }: Mic, texts: readonly string[]): void {
  if (visit?.left.aborted) {
    visit.write((words) => ({ ...words, text: addSpoken(words.text, texts) }));
    return;
  }
  const { value, selectionStart, selectionEnd } = input;
  const rest = value.slice(selectionEnd);
  const spoken = addSpoken(value.slice(0, selectionStart), texts);
  // The engine ends each phrase as a sentence, also one that stands within another.
  const upTo = /^[^\S\n]*[^\s\p{Lu}]/u.test(rest) ? spoken.replace(/\.$/, '') : spoken;
  const text = upTo + (/\S$/.test(upTo) && /^[\p{L}\p{N}]/u.test(rest) ? ' ' : '') + rest;
  if (text.startsWith(value)) input.value = text;
  else takeBack(input, text);
  if (rest) input.setSelectionRange(upTo.length, upTo.length);
  else input.scrollTop = input.scrollHeight;
  // Going back to the text from before a model's edit would now lose the dictated one.
  for (const chip of col.querySelectorAll('.composer-row .learn-chip')) chip.remove();
  refreshSendState(col);
}

/** Waits for the engine under the button's dots. No answer: the work was cancelled meanwhile. */
export async function whileRecognizing<T>(mic: Mic, result: Promise<T>): Promise<T | undefined> {
  const { signal } = mic.work;
  setPhase(mic, 'recognizing');
  const value = await result;
  if (signal.aborted) return undefined;
  setPhase(mic, 'idle');
  return value;
}

export function dropRetryChip(col: HTMLElement): void {
  col.querySelector('.retry-chip')?.remove();
  clearMicNote(col);
}

/** Without a `failure` nothing was heard, and the second try is louder. */
function showRetryChip(mic: Mic, samples: Float32Array, failure?: string): void {
  const onClick = () => {
    focusInput(pressedAt(chip).closest('.composer-row'));
    if (mic.phase === 'idle') void retry(mic, failure ? samples : louder(samples));
  };
  dropRetryChip(mic.col);
  const chip = button('linkbtn retry-chip', onClick, t('voice.retryChip'));
  micNote(mic.col, failure ?? t('voice.notHeard'), true)?.append(chip);
}

/**
 * Send or Enter was pressed before the words were there. In a chat that is out of sight they wait for the person, and so
 * they do under a card that has come since: a "Yes" was not meant for it.
 */
export function sendIfAsked({ visit, isToBeSent, cardInSight }: Mic): void {
  const col = isToBeSent ? visit?.shownIn() : undefined;
  const card = askingCardOf(col)?.dataset.permId;
  if (!card || card === cardInSight) col?.querySelector<HTMLElement>('.composer .send')?.click();
}

/** Never sends by itself. */
async function retry(mic: Mic, samples: Float32Array): Promise<void> {
  dropRetryChip(mic.col);
  mic.work = new AbortController();
  mic.isToBeSent = false;
  const result = await whileRecognizing(mic, recognize(samples, getVoiceLang()));
  if (!result) return;
  if (result.failure !== undefined || !result.text) return showRetryChip(mic, samples, result.failure);
  insert(mic, [result.text]);
  sendIfAsked(mic);
}

/** Escape is pressed by mistake, too: what was said before can be brought back until a message is sent. */
export async function offerSaid(mic: Mic, said: Promise<Heard>): Promise<void> {
  const { col, visit } = mic;
  const { texts, failed } = await said;
  if (texts.length + failed.length === 0 || visit?.left.aborted) return;
  const bringBack = () => {
    if (mic.phase !== 'idle') return;
    focusInput(pressedAt(chip).closest('.composer-row'));
    chip.remove();
    insert(mic, texts);
    if (failed.length > 0) void retry(mic, joinSamples(failed));
  };
  const chip = button('linkbtn said-chip', bringBack, t('voice.bringBack'));
  visit?.left.addEventListener('abort', () => chip.remove());
  col.querySelector('.said-chip')?.remove();
  col.querySelector('.composer-row')?.append(chip);
}

/** Answers whether all went well and the field holds something to send. */
export function deliver(mic: Mic, { texts, failed, failure, unheard, reachedEngine }: Heard): boolean {
  const { col, input } = mic;
  if (texts.length > 0) insert(mic, texts);
  const hasText = /\S/.test(input.value);
  if (failed.length > 0) showRetryChip(mic, joinSamples(failed), failure);
  else if (texts.length === 0 && unheard.length > 0) showRetryChip(mic, joinSamples(unheard));
  else if (!reachedEngine && !hasText) micNote(col, t('voice.notHeard'));
  else {
    clearMicNote(col);
    offerFocus(input);
    return hasText;
  }
  return false;
}
