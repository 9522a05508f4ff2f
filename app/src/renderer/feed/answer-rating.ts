// The rating of an answer and the comment on it. Both are kept with the message and go into the feedback journal.
import type { ChatMessage } from '../../shared/chat-records.ts';
import { headOf } from '../../shared/utils-text.ts';
import { button, iconButton } from '../base/buttons.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { sundrel } from '../base/sundrel.ts';

const EXCERPT = 400;

export type Persist = ((changed: ChatMessage) => void) | null | undefined;

/**
 * The message itself holds the state: the handlers change msg in place, and paint draws the
 * buttons, the saved comment and the field from it.
 */
export function ratingControls(msg: ChatMessage, raw: string, persist: Persist) {
  let lastSent = '';
  const save = () => {
    persist?.(msg);
    const rating = msg.rating ?? null;
    const comment = msg.comment?.trim() ?? '';
    const signature = `${rating ?? ''}|${comment}`;
    // The message is stored above in either case, but no rating with an empty comment adds nothing
    // to the journal. lastSent is kept then, so up, taken back and up again sends "up|" once.
    if (!(rating || comment) || signature === lastSent) return;
    lastSent = signature;
    void sundrel()
      ?.saveFeedback?.({ rating, comment, answerExcerpt: headOf(raw, EXCERPT) })
      .catch(() => undefined);
  };

  const field = el('textarea', 'af-comment');
  Object.assign(field, { rows: 1, placeholder: t('answer.commentPh'), ariaLabel: t('answer.commentPh') });
  const edit = () => {
    paint(true);
    field.focus();
  };
  const saved = button('af-comment-saved cut', edit);
  saved.title = t('answer.commentEdit');
  const finish = () => {
    if (field.hidden) return;
    // Blank text becomes null, and a comment not yet set counts as null too, so Enter in an empty
    // field saves nothing.
    const comment = field.value.trim() || null;
    const isChanged = comment !== (msg.comment ?? null);
    msg.comment = comment;
    paint(false);
    if (isChanged) save();
  };
  // An untouched field stays open: it may have lost the focus to its own copy in the plan window.
  field.addEventListener('blur', () => {
    if (field.value.trim() !== (msg.comment ?? '')) finish();
  });
  field.addEventListener('keydown', (event) => {
    // Enter that confirms an input method's composition must not finish the comment, and
    // Shift+Enter has to stay a line break.
    if (event.isComposing || event.shiftKey || !['Enter', 'Escape'].includes(event.key)) return;
    event.preventDefault();
    if (event.key === 'Enter') finish();
    else paint(false);
    // The focus would be lost with the hidden field. Without a saved comment it goes to the thumb
    // that is on: index 1 is down, as in ratings.
    (saved.hidden ? buttons[msg.rating === 'down' ? 1 : 0] : saved)?.focus();
  });

  const ratings = ['up', 'down'] as const;
  const buttons = ratings.map((rating) => {
    const rate = (event: MouseEvent) => {
      event.stopPropagation();
      // The second click of a double click would take back what the first has set; a press by
      // keyboard has detail 0 and passes.
      if (event.detail > 1) return;
      // A second press takes the rating back.
      msg.rating = msg.rating === rating ? null : rating;
      save();
      if (msg.rating && !msg.comment) edit();
      else paint(false);
    };
    return iconButton(
      `thumb-${rating}`,
      rating === 'up' ? t('answer.rateUp') : t('answer.rateDown'),
      rate,
      'af-btn',
    );
  });

  function paint(isEditing: boolean): void {
    for (const [at, each] of buttons.entries()) {
      each.classList.toggle('active', msg.rating === ratings[at]);
      each.setAttribute('aria-pressed', String(msg.rating === ratings[at]));
    }
    field.value = msg.comment ?? '';
    saved.textContent = msg.comment ?? '';
    saved.hidden = !msg.rating || !msg.comment || isEditing;
    // Without a rating both stay hidden, though msg keeps its comment for a later rating.
    field.hidden = !msg.rating || !isEditing;
  }
  paint(!msg.comment);
  return { buttons, saved, field };
}
