import { t } from '../base/i18n.ts';
import { svgArrowUp, svgStopSquare } from '../base/icons.ts';
import { knownInst } from '../state/windows.ts';
import { keepUnsent } from './unsent-text.ts';

type Look = 'send' | 'stop' | 'off';

export const inputOf = (col: HTMLElement): HTMLTextAreaElement | null =>
  col.querySelector<HTMLTextAreaElement>('.composer .input');

/** Whether the composer holds a text, an attachment or a quote. */
export function hasSomethingToSend(col: HTMLElement): boolean {
  const inst = knownInst(col.dataset.agent ?? '', col.dataset.instanceId ?? '');
  return Boolean(inst?.attachments.length || inst?.quotes.length || /\S/.test(inputOf(col)?.value ?? ''));
}

/** Runs at every key: the button is touched only when its look changes. */
export function refreshSendState(col: HTMLElement): void {
  keepUnsent();
  const button = col.querySelector<HTMLButtonElement>('.composer .send');
  if (!button) return;
  const isBusy = col.classList.contains('is-busy');
  // A press during a dictation sends what is being said, or is still being recognised.
  const canSend = hasSomethingToSend(col) || col.classList.contains('awaits-words');
  const look: Look = canSend ? 'send' : isBusy ? 'stop' : 'off';
  if (button.dataset.look === look) return;
  button.dataset.look = look;
  button.disabled = look === 'off';
  button.classList.toggle('is-stop', look === 'stop');
  button.title = t(look === 'stop' ? 'send.stop' : 'send.send');
  button.replaceChildren(look === 'stop' ? svgStopSquare() : svgArrowUp());
}
