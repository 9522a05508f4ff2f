// What a window's reply amounts to. No reply of any shape becomes a yes that the person did not give.
import { type CloseReason, MESSAGE_MAX } from '../../../shared/channels/permissions.ts';
import { isRecord, textOf } from '../../../shared/values.ts';
import { redactSecrets } from '../../core/safe/index.ts';
import type { BuiltCard } from './card.ts';
import type { PermissionAnswer } from './permission-types.ts';

export const closed = (closedReason: CloseReason): PermissionAnswer => ({ allow: false, closedReason });

/** The masker sees twice the cap, so a secret on the boundary is recognised whole. */
export function refusalWith(words: unknown): PermissionAnswer {
  const message = redactSecrets(textOf(words).slice(0, 2 * MESSAGE_MAX))
    .slice(0, MESSAGE_MAX)
    .trim();
  return { allow: false, ...(message && { message }) };
}

export function answerOf(
  { card, choices }: BuiltCard,
  reply: Readonly<Record<string, unknown>>,
): PermissionAnswer {
  const allow = reply.decision === 'allow';
  const isReview = card.reviewText !== undefined;
  const isQuestion = card.kind === 'question';
  const isUnseen = allow && isReview && reply.reviewShown !== true;
  const words = textOf(reply.message);
  const isTooLong = words.length > MESSAGE_MAX;
  if (isUnseen && !(reply.byClass === true && card.bulkSafe)) return closed('review-not-shown');
  if (isReview && (isTooLong || reply.reviewAnswerTooLong === true)) return closed('review-answer-too-long');
  if (isQuestion && isTooLong) return closed('question-answer-too-long');
  if (!allow) return refusalWith(isQuestion ? '' : words);

  const hasWords = words.trim() !== '';
  const named = textOf(reply.choice);
  const choice = choices.get(named);
  // "Yes, but ..." is no consent to exactly what the review shows.
  const isUnclear = isQuestion
    ? !choice && !hasWords
    : hasWords || (card.kind === 'subagent' && named && !choice);
  if (isReview && isUnclear) return closed('review-choice-required');

  const { marks } = reply;
  return {
    allow: true,
    // Not masked: the person answers the agent knowingly, and the question may be about a secret.
    ...(isQuestion && hasWords && { message: words }),
    ...(choice && { choice }),
    ...(card.checklist &&
      isRecord(marks) && {
        marks: Object.fromEntries(card.checklist.map(({ id }) => [id, marks[id] === true])),
      }),
    ...(isUnseen && { byClass: true }),
  };
}
