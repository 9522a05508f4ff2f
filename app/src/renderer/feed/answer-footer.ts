import type { ChatMessage } from '../../shared/chat-records.ts';
import { clockTime } from '../../shared/clock.ts';
import { formatTurnDuration } from '../../shared/strings-dict.ts';
import { copyButton } from '../base/clipboard.ts';
import { el, icon } from '../base/el.ts';
import { t, uiLang } from '../base/i18n.ts';
import { calls } from '../state/calls/index.ts';

/** The foot of a finished answer: copy, rating, branch, and when it was done. */
export function decorateAnswer(
  bubble: HTMLElement,
  raw: string,
  msg: ChatMessage | null,
  persist?: ((changed: ChatMessage) => void) | null,
  onBranch?: (() => void) | null,
  branchTitle?: string,
): void {
  bubble.querySelector(':scope > .answer-foot')?.remove();
  const foot = el(
    'div',
    'answer-foot',
    copyButton('af-btn', 'copy.title', () => raw),
  );
  if (msg) foot.append(...ratingButtons(msg, persist));
  const react = msg && calls.answerReactBtn?.(bubble, msg, persist);
  if (react) foot.append(react);
  if (onBranch) foot.append(footButton('branch', branchTitle ?? t('answer.branch'), onBranch));
  const time = finishedAt(msg);
  if (time) foot.append(el('span', 'af-time', time));
  bubble.append(foot);
  calls.msgHoverBar?.(bubble, () => raw, msg, persist, foot);
}

function footButton(name: string, title: string, onClick: () => void): HTMLButtonElement {
  const button = el('button', 'af-btn', icon(name));
  button.type = 'button';
  button.title = title;
  button.setAttribute('aria-label', title);
  button.addEventListener('click', (event) => {
    event.stopPropagation();
    onClick();
  });
  return button;
}

/** A second press takes the rating back. */
function ratingButtons(msg: ChatMessage, persist?: ((changed: ChatMessage) => void) | null): HTMLElement[] {
  const paint = () => {
    for (const [rating, button] of buttons) {
      button.classList.toggle('active', msg.rating === rating);
      button.setAttribute('aria-pressed', String(msg.rating === rating));
    }
  };
  const rate = (rating: 'up' | 'down') => () => {
    msg.rating = msg.rating === rating ? null : rating;
    persist?.(msg);
    paint();
  };
  const buttons = [
    ['up', footButton('thumb-up', t('answer.rateUp'), rate('up'))],
    ['down', footButton('thumb-down', t('answer.rateDown'), rate('down'))],
  ] as const;
  paint();
  return buttons.map(([, button]) => button);
}

/** "14:32, за 2 мин 8 с"; nothing for old messages. */
function finishedAt(msg: ChatMessage | null): string {
  if (!msg?.ts) return '';
  const time = clockTime(new Date(msg.ts));
  return !msg.dur ? time : t('answer.timeAndDuration', { time, dur: formatTurnDuration(msg.dur, uiLang()) });
}
