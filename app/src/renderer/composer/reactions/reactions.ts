import type { ChatMessage } from '../../../shared/chat-records.ts';
import { isEmojiReaction } from '../../../shared/emoji-reaction.ts';
import { button, iconButton, named } from '../../base/buttons.ts';
import { el, icon } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { closePopup } from '../../base/popup.ts';
import type { PersistMessage } from '../../state/calls/composer.ts';
import { floatPop } from './float-pop.ts';

const REACTIONS = ['👍', '❤️', '😂', '🎉', '👀', '🚀'];

/** Raised on a bubble: every view of its message shows the reaction anew. */
export const REACTION_EVENT = 'vnt-reaction';

/** A message as it is drawn, with the way to save it. */
export interface ShownMessage {
  readonly bubble: HTMLElement;
  readonly msg: ChatMessage;
  readonly persist?: PersistMessage;
}

/** The reaction that a message has already is taken back. */
export function setReaction({ bubble, msg, persist }: ShownMessage, emoji: string): void {
  msg.reaction = msg.reaction === emoji ? null : emoji;
  persist?.(msg);
  bubble.dispatchEvent(new Event(REACTION_EVENT));
}

function choose(shown: ShownMessage, emoji: string): void {
  setReaction(shown, emoji);
  closePopup();
}

export function quickRow(shown: ShownMessage): HTMLElement {
  const cells = REACTIONS.map((emoji) => {
    const cell = button('emoji', () => choose(shown, emoji), emoji);
    cell.ariaPressed = String(shown.msg.reaction === emoji);
    return cell;
  });
  return el('div', 'react-row', ...cells);
}

export function toggleReactions(anchor: HTMLElement, shown: ShownMessage): void {
  floatPop(anchor, 'react-float', (refill) => {
    const showAll = async () => {
      const { emojiPickerEl } = await import('./emoji-picker.ts');
      refill(emojiPickerEl((emoji) => choose(shown, emoji)));
    };
    const row = quickRow(shown);
    row.append(iconButton('plus', t('emoji.more'), showAll, 'emoji'));
    return [row];
  });
}

/** The button in the foot of an answer: it shows the reaction, else a smile. */
export function answerReactBtn(bubble: HTMLElement, msg: ChatMessage, persist?: PersistMessage): HTMLElement {
  const made = button('af-btn react-btn', () => toggleReactions(made, { bubble, msg, persist }));
  const paint = () => {
    const reaction = isEmojiReaction(msg.reaction) ? msg.reaction : undefined;
    made.replaceChildren(reaction ?? icon('smile'));
    if (reaction) made.setAttribute('aria-description', reaction);
    else made.removeAttribute('aria-description');
    made.classList.toggle('active', reaction !== undefined);
  };
  paint();
  bubble.addEventListener(REACTION_EVENT, paint);
  return named(made, t('react.title'));
}
