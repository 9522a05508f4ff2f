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
import { appendWorkNote } from '../turns/work-notes.ts';
import { colOfInstance, feedOf } from '../windows/lookups.ts';
import { cardLine, detailBlock, ownTitleOf, permBtn, scrolling, shortened } from './card-parts.ts';

const questionAnchors = new Map<string, { open: HTMLButtonElement; asked: AskedQuestion }>();

const liveTurnOf = (instanceId: string) =>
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
  // A plan fills a page: in the feed it keeps to a few lines, and scrolls.
  const words = scrolling(el('div', 'perm-asked-text', ...note.childNodes));
  const title = cardLine('perm-label', ownTitleOf(card) || t('perm.card.question.title'));
  note.classList.add('perm-asked');
  note.dataset.source = text;
  note.append(el('div', 'perm-head', title, open), words);
  const asked: AskedQuestion = { text, state: 'open' };
  if (turn) turn.questions = [...(turn.questions ?? []), asked];
  questionAnchors.set(card.permId, { open, asked });
}

/** What the person answered stays beside the question, unless it is a secret. */
export function closeQuestionAnchor(
  { permId, qIsSecret }: PermissionCard,
  isAnswered: boolean,
  words = '',
): void {
  const anchor = questionAnchors.get(permId);
  if (!anchor) return;
  questionAnchors.delete(permId);
  anchor.asked.state = isAnswered ? 'answered' : 'unanswered';
  anchor.open.disabled = true;
  anchor.open.textContent = t(`perm.card.question.${anchor.asked.state}`);
  anchor.open.removeAttribute('aria-label');
  const note = anchor.open.closest<HTMLElement>('.work-note');
  if (!note || !isAnswered || !words || qIsSecret) return;
  note.append(el('div', 'perm-answer', `→ ${words}`));
  note.dataset.source += `\n\n→ ${words}`;
}
