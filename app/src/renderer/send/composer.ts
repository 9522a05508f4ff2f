import { t } from '../base/i18n.ts';
import { pressedAt } from '../base/popup.ts';
import { flashStatus } from '../base/toast.ts';
import { emptySent } from '../base/undo-in-field.ts';
import { noteSeen } from '../chats/running-turns.ts';
import { forgetChoice, uncover } from '../frame/side-drawers.ts';
import { calls } from '../state/calls/index.ts';
import { openedForAway } from '../state/chats.ts';
import { instOf } from '../state/windows.ts';
import { feedOf, offerFocus } from '../windows/lookups.ts';
import { enterShouldSend } from './enter-sends.ts';
import { performSend } from './perform-send.ts';
import { hasSomethingToSend, inputOf, refreshSendState } from './send-button.ts';
import { stopColumn } from './stop.ts';

/** Joins a new window's composer to the send path. */
export function wireComposer(col: HTMLElement): void {
  const input = inputOf(col);
  refreshSendState(col);
  const button = col.querySelector<HTMLButtonElement>('.composer .send');
  // A button that is off hears no click, but takes the cursor away: at a double click on Stop, whose first half puts it off.
  button?.addEventListener('pointerup', () => button.disabled && input?.focus({ preventScroll: true }));
  button?.addEventListener('click', (event) => {
    if (calls.micSendWhenDone(col)) return;
    const isStop = isBusy(col) && !hasSomethingToSend(col);
    // The second half of a double click on Send isn't meant for the Stop that has taken its place, nor does it send an
    // unclear answer to a card once more.
    if ((event as MouseEvent).detail < 2) (isStop ? stopColumn : send)(col);
    // The button is off now, and a button that is off holds no focus. A dictation presses it while the person may write
    // elsewhere.
    if (pressedAt(button) === button) offerFocus(input);
    else input?.focus({ preventScroll: true });
  });
  input?.addEventListener('input', () => {
    refreshSendState(col);
    calls.removeRouteSuggest(col);
    delete col.dataset.suggestedFor;
  });
  input?.addEventListener('keydown', (event) => {
    // While a word is being composed, Enter only accepts it.
    if (event.key !== 'Enter' || event.isComposing || !enterShouldSend(event.shiftKey)) return;
    event.preventDefault();
    if (!event.repeat && !calls.micSendWhenDone(col)) send(col);
  });
}

const isBusy = (col: HTMLElement): boolean => col.classList.contains('is-busy');

/** A message into running work goes as it is; before a new turn a specialist may be proposed. */
function send(col: HTMLElement): void {
  if (isBusy(col)) sendInColumn(col);
  else calls.maybeSuggestThenSend(col);
}

/** Takes what the composer holds, clears it at once and sends the copy. */
export function sendInColumn(col: HTMLElement, options?: { extraProfiles?: readonly string[] }): void {
  const input = inputOf(col);
  if (!input) return;
  // Else it would leave without a file that the person has just given it.
  if (col.classList.contains('is-attaching')) {
    flashStatus(t('attach.wait'), col);
    return;
  }
  const { agent = '', instanceId = '' } = col.dataset;
  const text = input.value.trim();
  const studioView = calls.studioCommand(text);
  if (studioView) {
    emptySent(input);
    refreshSendState(col);
    calls.openStudio(col, null, studioView);
    return;
  }
  const inst = instOf(agent, instanceId);
  const { attachments: atts, quotes } = inst;
  if (!text && atts.length === 0 && quotes.length === 0) return;
  if (text && atts.length === 0 && calls.answerOpenQuestion(col, text, input)) return;

  emptySent(input);
  for (const chip of col.querySelectorAll('.learn-chip, .said-chip')) chip.remove();
  inst.attachments = [];
  inst.quotes = [];
  repaint(col);
  noteSeen();
  forgetChoice();
  openedForAway.delete(inst.chat?.id ?? '');
  const message = { text, atts, quotes, extraProfiles: options?.extraProfiles ?? [] };
  void performSend(col, message);
  const feed = feedOf(col);
  if (feed) uncover(feed);
}

function repaint(col: HTMLElement): void {
  const { instanceId = '' } = col.dataset;
  calls.renderAttach(instanceId);
  calls.renderQuote(instanceId);
  refreshSendState(col);
}
