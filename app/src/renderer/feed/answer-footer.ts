/*
 * Builds the row of buttons and the file cards that belong under an answer. The raw Markdown of
 * the answer goes to each button, which copies, reads or quotes from that text and not from what
 * is drawn, while the message record serves the rating, the reaction and the time. A finished
 * answer gets the whole foot, and an earlier one of the same turn only copying and reading aloud.
 * The buttons share one helper that keeps a press from reaching the elements around them.
 */
import type { ChatMessage } from '../../shared/chat-records.ts';
import { hasMdTable, mdTablesToText, mdToPlainPrompt } from '../../shared/md-plain.ts';
import { firstPress, iconButton, named } from '../base/buttons.ts';
import { copyWithFlash } from '../base/clipboard.ts';
import { el, icon } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { menuRow, openMenuPop } from '../base/menu-pop.ts';
import { quoteInst, replyWithQuote } from '../composer/quote-chips.ts';
import { calls } from '../state/calls/index.ts';
import { type Persist, ratingControls } from './answer-rating.ts';
import { answerTime } from './answer-time.ts';
import { addFileCards } from './file-cards.ts';
import './answer-parts.css';

/** What stands under a finished answer: the cards of its files, and its foot. */
export function decorateAnswer(
  bubble: HTMLElement,
  raw: string,
  msg: ChatMessage | null,
  persist?: Persist,
  onBranch?: (() => void) | null,
  branchTitle?: string,
): void {
  // A second call on the same bubble replaces its foot instead of adding another. Only a direct
  // child counts, so the foot of an earlier answer deeper inside stays.
  bubble.querySelector(':scope > .answer-foot')?.remove();
  // Without a record the rating works on a made-up one, and nothing is passed for saving.
  const rating = ratingControls(msg ?? { role: 'bot', text: raw }, raw, msg && persist);
  const foot = el(
    'div',
    'answer-foot',
    rating.saved,
    copyMenuButton(raw),
    speakButton(raw),
    ...rating.buttons,
  );
  const react = msg && calls.answerReactBtn(bubble, msg, persist);
  if (react) foot.append(react);
  // An empty string where there is no button: append would write a null out as the word "null".
  foot.append(answerReplyBtn(bubble, raw) ?? '');
  if (onBranch) foot.append(footButton('branch', branchTitle ?? t('answer.branch'), onBranch));
  foot.append(answerTime(msg), rating.field);
  bubble.append(foot);
  calls.msgHoverBar(bubble, () => raw, msg, persist, { host: foot });
  addFileCards(bubble);
}

/** What answered an earlier message of the turn is copied and read aloud by itself. */
export function decorateEarlierAnswer(answer: HTMLElement, raw: string): void {
  // Does nothing when a foot is there already, so repeated calls are harmless.
  if (!answer.querySelector('.answer-foot'))
    answer.append(el('div', 'answer-foot', copyMenuButton(raw), speakButton(raw)));
}

function footButton(sign: string, title: string, onClick: () => void): HTMLButtonElement {
  // The rest of a double click would go on from the new chat in another one.
  const once = firstPress(onClick);
  const press = (event: MouseEvent) => {
    // Stopped before firstPress decides, so that a press it swallows doesn't reach the bubble
    // either.
    event.stopPropagation();
    once(event);
  };
  return iconButton(sign, title, press, 'af-btn');
}

/** The button that quotes the answer; none in a window that takes no quotes. */
function answerReplyBtn(bubble: HTMLElement, raw: string): HTMLElement | null {
  const col = bubble.closest<HTMLElement>('.agent-col');
  // Asked when the foot is built: a bubble outside a column, or in a window that takes no quotes,
  // gets no button at all.
  if (!col || !quoteInst(col.dataset.agent ?? '', col.dataset.instanceId ?? '')) return null;
  const reply = footButton('reply', t('reply.title'), () => replyWithQuote(col, raw));
  reply.classList.add('af-reply');
  return reply;
}

function copyMenuButton(raw: string): HTMLElement {
  // The text is made at the press on the row and not when the menu opens, so the conversion runs
  // only for the form that was chosen.
  const item = (label: string, textOf: (markdown: string) => string) => {
    const row = menuRow(null, label, () => void copyWithFlash(textOf(raw)));
    row.classList.add('copy-menu-item');
    return row;
  };
  const opener: HTMLElement = footButton('copy', t('copy.title'), () =>
    openMenuPop(opener, [
      item(t('copy.optAll'), String),
      item(t('copy.optPrompt'), mdToPlainPrompt),
      ...(hasMdTable(raw) ? [item(t('copy.optTable'), mdTablesToText)] : []),
    ]),
  );
  opener.ariaHasPopup = 'menu';
  return opener;
}

function speakButton(raw: string): HTMLElement {
  // Sets the state, the sign and the name together. The press below reads aria-pressed to tell
  // whether to stop or to start, so nothing else may change that attribute alone.
  const show = (isReading: boolean) => {
    speak.setAttribute('aria-pressed', String(isReading));
    speak.replaceChildren(icon(isReading ? 'stop' : 'speaker'));
    named(speak, isReading ? t('answer.speakStop') : t('answer.speak'));
  };
  // The press doesn't switch the button itself. It waits for these hooks, so it shows that the
  // answer is being read only once the reading has begun.
  const hooks = { onStart: () => show(true), onEnd: () => show(false) };
  const speak = footButton('speaker', t('answer.speak'), () => {
    if (speak.getAttribute('aria-pressed') === 'true') calls.stopReading();
    else calls.speakAnswer(raw, hooks, speak.closest('.agent-col'));
  });
  speak.setAttribute('aria-pressed', 'false');
  calls.followReading(raw, hooks);
  return speak;
}
