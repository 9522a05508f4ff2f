// A question leaves a note in the feed, which leads to its card and later tells whether it was answered.
import type { PermissionCard } from '../../shared/channels/permissions.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import {
  type AskedQuestion,
  codexPending,
  isCompaction,
  type PendingClaude,
  pending,
} from '../state/turns.ts';
import { appendOwnWords, appendWorkNote } from '../turns/work-notes.ts';
import { colOfInstance, feedOf } from '../windows/lookups.ts';
import {
  cardLine,
  type Decision,
  detailBlock,
  ownTitleOf,
  permBtn,
  scrolling,
  shortened,
} from './card-parts.ts';
import { questionParts } from './question-parts.ts';

interface Anchor {
  readonly open: HTMLButtonElement;
  readonly words: HTMLElement;
  readonly asked: AskedQuestion;
}

const questionAnchors = new Map<string, Anchor>();

export const liveTurnOf = (instanceId: string) =>
  [...pending.values(), ...codexPending.values()].find(
    (turn): turn is PendingClaude => turn.instanceId === instanceId && !isCompaction(turn),
  );

export function noteQuestionAnchor(card: PermissionCard, bringToFront: () => void): void {
  const col = colOfInstance(card.instanceId);
  if (card.kind !== 'question' || !col || questionAnchors.has(card.permId)) return;
  const text = card.reviewText ?? (card.detail || card.label || '');
  const open = permBtn(t('perm.card.question.open'), '', bringToFront);
  open.setAttribute('aria-label', `${t('perm.card.question.open')}: ${shortened(text)}`);
  const turn = liveTurnOf(card.instanceId);
  let note = turn && appendWorkNote(turn, text);
  if (!note) {
    note = el('div', 'work-note', detailBlock(text, 'perm-prose'));
    feedOf(col)?.append(note);
  }
  // The card says it all while it is open. A plan, which fills a page, stays behind a press afterwards.
  const words = card.parts
    ? el('details', 'perm-asked-plan', el('summary', '', t('perm.card.showMore')), questionParts(card.parts))
    : scrolling(el('div', 'perm-asked-text', ...note.childNodes));
  words.hidden = true;
  const title = cardLine('perm-label', ownTitleOf(card) || t('perm.card.question.title'));
  note.classList.add('perm-asked');
  note.dataset.source = text;
  note.replaceChildren(el('div', 'perm-head', title, open), words);
  const asked: AskedQuestion = { text: card.label || text, state: 'open' };
  // A plan or a result to accept is the workspace's question, and no news at the end of the turn.
  if (turn && !ownTitleOf(card)) turn.questions = [...(turn.questions ?? []), asked];
  questionAnchors.set(card.permId, { open, words, asked });
}

export const isFollowed = ({ permId }: PermissionCard): boolean =>
  questionAnchors.get(permId)?.asked.state === 'followed';

/**
 * A chosen answer stays beside the question, unless it is a secret. The person's own words are a message like any
 * other: they stay in sight when the turn is over.
 */
export function closeQuestionAnchor(
  { permId, instanceId, qIsSecret }: PermissionCard,
  isAnswered: boolean,
  { label = '', message = '' }: Pick<Decision, 'label' | 'message'> = {},
): void {
  const anchor = questionAnchors.get(permId);
  if (!anchor) return;
  questionAnchors.delete(permId);
  const { open, words, asked } = anchor;
  words.hidden = false;
  if (isAnswered) asked.state = 'answered';
  else if (asked.state === 'open') asked.state = 'unanswered';
  open.disabled = true;
  open.textContent = t(`perm.card.question.${asked.state}`);
  open.removeAttribute('aria-label');
  const note = open.closest<HTMLElement>('.work-note');
  if (!isAnswered || qIsSecret) return;
  asked.answer = message.trim() || label;
  if (!note) return;
  const turn = liveTurnOf(instanceId);
  if (message.trim() && turn) appendOwnWords(turn, message.trim());
  else {
    const answer = `→ ${message.trim() || label}`;
    note.append(el('div', 'perm-answer', answer));
    note.dataset.source += `\n\n${answer}`;
  }
}
