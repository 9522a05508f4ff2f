// The cards that wait in each window, first come first shown. A card never blocks the composer or takes the focus.
import { type CardClosed, MESSAGE_MAX, type PermissionCard } from '../../shared/channels/permissions.ts';
import { permClassOf, permSubject, permWhatText } from '../../shared/perm-phrase.ts';
import { mayBeYes, saysOnly } from '../../shared/says-only.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { sundrel } from '../base/sundrel.ts';
import { flashDismiss, flashStatus } from '../base/toast.ts';
import { emptySent } from '../base/undo-in-field.ts';
import { uncoverWhenShown } from '../frame/side-drawers.ts';
import { performSend } from '../send/perform-send.ts';
import { joinTexts, keepUnsent, visitOf } from '../send/unsent-text.ts';
import { hasQueue } from '../state/agents.ts';
import { chatDisplayTitle } from '../state/chat-record.ts';
import type { Chat } from '../state/chats.ts';
import { codexPending, isCompaction, pending, pendingOf } from '../state/turns.ts';
import { knownInst } from '../state/windows.ts';
import { appendLiftedNote, appendOwnWords } from '../turns/work-notes.ts';
import { showComposerHint } from '../windows/agents.ts';
import {
  askingCardOf,
  colOfInstance,
  focusInput,
  groupOf,
  openWindowsOf,
  wordsOnCard,
} from '../windows/lookups.ts';
import { setActiveTab, syncTabBusy } from '../windows/tabs.ts';
import { askCard } from './ask-card.ts';
import { cardLine, type Decision, hasReview, shortened } from './card-parts.ts';
import { questionCard } from './perm-question-card.ts';
import { closeQuestionAnchor, isFollowed, liveTurnOf, noteQuestionAnchor } from './question-anchors.ts';
import { mayAccept, placeOfAccepted, placeOfSaid } from './said-to-question.ts';
import { saidToStep } from './said-to-step.ts';
import { buttonSaid, subagentCard } from './subagent-card.ts';
import { isAllowedByClass, permRunRemember } from './turn-classes.ts';
import { forgetUnclear, keepUnclear, SAY_ACCEPT, saidBeside, sendOption } from './unclear-words.ts';
import { takeWholeNames } from './whole-names.ts';

const ANSWERED_KEPT = 20;
const CLOSED_TOASTS: { readonly [reason in CardClosed['reason']]?: string } = {
  timeout: 'perm.toast.autoDenied',
  overtaken: 'perm.toast.overtaken',
};

const permQueues = new Map<string, PermissionCard[]>();
/** The phrases of the last answered cards, since the main process may still reject a reply. */
const answered = new Map<string, string>();
/** Whether the last card of a turn was allowed: "This one too" repeats that yes. */
const wasAllowed = new WeakMap<object, boolean>();
/** What stood in the fields of the windows when a card came. */
const begunBefore = new WeakMap<Element, Map<Element, string>>();

function permQueueOf(instanceId: string): PermissionCard[] {
  const queue = permQueues.get(instanceId) ?? [];
  permQueues.set(instanceId, queue);
  return queue;
}

/** Whoever takes a card out first, the person or a close, ends it. */
function takeOut(card: PermissionCard): boolean {
  const queue = permQueueOf(card.instanceId);
  const at = queue.indexOf(card);
  if (at >= 0) queue.splice(at, 1);
  return at >= 0;
}

function buildCard(card: PermissionCard): HTMLElement {
  const host = {
    decide: (decision: Decision) => decidePerm(card, decision),
    queueMark: el('span', 'perm-queue'),
  };
  const isQuestion = card.kind === 'question';
  const body = isQuestion ? questionCard : card.kind === 'subagent' ? subagentCard : askCard;
  const element = el('div', 'perm-card', ...body(card, host));
  element.dataset.permId = card.permId;
  element.tabIndex = -1;
  element.setAttribute('role', 'group');
  element.setAttribute('aria-label', t(isQuestion ? 'perm.card.question.title' : 'perm.card.title'));
  return element;
}

/**
 * On to the composer's frame, where a second or a held Enter neither sends the draft nor answers the next card. The
 * first letter goes on into the field.
 */
function leaveCard(col: Element | null): void {
  const row = col?.querySelector<HTMLElement>('.composer-row');
  if (!row) return;
  row.tabIndex = -1;
  row.onkeydown = ({ target, key }) => {
    if (target === row && key.length === 1 && key !== ' ') focusInput(col);
  };
  row.focus({ preventScroll: true });
}

/** A card that stays the head is not built again, so what the person typed or chose on it stays. */
function renderPermCard(instanceId: string): void {
  const col = colOfInstance(instanceId);
  const queue = permQueueOf(instanceId);
  const [head] = queue;
  const shown = askingCardOf(col);
  if (shown?.dataset.permId !== head?.permId) {
    if (shown?.contains(document.activeElement)) leaveCard(col);
    shown?.remove();
    // What was said to that card is a draft now.
    delete col?.querySelector<HTMLElement>('.input[data-unclear]')?.dataset.unclear;
    if (head) {
      const card = buildCard(head);
      const windows = openWindowsOf(col?.dataset.agent ?? '');
      begunBefore.set(card, new Map(windows.map((each) => [each, draftIn(each)])));
      col?.querySelector('.composer-row')?.prepend(card);
      uncoverWhenShown(card);
      void takeWholeNames(card);
    }
    syncTabBusy(instanceId);
    keepUnsent();
  }
  nameAskingChat(instanceId);
  const mark = askingCardOf(col)?.querySelector('.perm-queue');
  if (mark) mark.textContent = queue.length > 1 ? t('perm.card.queueMore', { n: queue.length - 1 }) : '';
}

function decidePerm(card: PermissionCard, decision: Decision): void {
  if (!takeOut(card)) return;
  const col = colOfInstance(card.instanceId);
  const unclear = col?.querySelector<HTMLTextAreaElement>('.input[data-unclear]');
  if (unclear) emptyField(unclear);
  const { allow, message, choice, marks, allSuch, next } = decision;
  const turn = liveTurnOf(card.instanceId);
  if (turn) wasAllowed.set(turn, allow && card.kind !== 'question');
  const actionClass = permClassOf(card);
  if (allSuch && actionClass) permRunRemember(card.instanceId, actionClass);
  const isAnswered = allow && Boolean(message?.trim() || choice !== undefined);
  closeQuestionAnchor(card, isAnswered, decision);
  // What the person says to a step is a part of the chat, as an answer is.
  const said = message?.trim() ? '' : saidBeside(askingCardOf(col));
  const beside = allow ? said : '';
  const reason = !allow && card.kind !== 'question' && said ? said : message;
  const words = beside || (card.kind !== 'question' && reason?.trim());
  if (turn && words) appendOwnWords(turn, words);
  if (beside) sundrel().sayBeside(card.permId, beside);
  answered.set(card.permId, permWhatText(card));
  for (const permId of [...answered.keys()].slice(0, -ANSWERED_KEPT)) answered.delete(permId);
  const reviewShown = hasReview(card) && (allow || card.kind === 'question');
  sundrel().sendPermReply(card.permId, allow ? 'allow' : 'deny', reason, choice, reviewShown, marks);
  // An agent may ask for several changes at once: what waits behind this card is allowed with it.
  for (const waiting of [...permQueueOf(card.instanceId)]) if (passesByClass(waiting)) takeOut(waiting);
  renderPermCard(card.instanceId);
  if (next && col) void performSend(col, { text: next, atts: [], quotes: [] });
}

function bringToFront(card: PermissionCard): void {
  if (!takeOut(card)) return;
  permQueueOf(card.instanceId).unshift(card);
  renderPermCard(card.instanceId);
  const shown = askingCardOf(colOfInstance(card.instanceId));
  shown?.scrollIntoView({ block: 'nearest' });
  // Not its first button, which a held Enter would press.
  shown?.focus();
}

/** After a reload another window may show the turn, while its engine still asks under the former one. */
function windowOfTurn(engineIid: string): string {
  const turns = [...pending.values(), ...codexPending.values()];
  const turn = turns.findLast(
    (each) => (('engineIid' in each && each.engineIid) || each.instanceId) === engineIid,
  );
  return turn?.instanceId ?? engineIid;
}

/** Answers a card whose kind of action the person has allowed until the turn ends. */
function passesByClass(card: PermissionCard): boolean {
  if (!isAllowedByClass(card.instanceId, permClassOf(card))) return false;
  sundrel().sendPermReply(card.permId, 'allow', undefined, undefined, false, undefined, true);
  return true;
}

export function onPermRequest(asked: PermissionCard): void {
  if (typeof asked?.permId !== 'string' || typeof asked.instanceId !== 'string') return;
  const card = { ...asked, instanceId: windowOfTurn(asked.instanceId) };
  const { permId, instanceId } = card;
  if (!colOfInstance(instanceId)) sundrel().sendPermReply(permId, 'deny');
  else if (!passesByClass(card)) {
    permQueueOf(instanceId).push(card);
    noteQuestionAnchor(card, () => bringToFront(card));
    renderPermCard(instanceId);
  }
}

export function onPermClosed(closed: CardClosed): void {
  if (typeof closed?.permId !== 'string') return;
  const { permId, reason } = closed;
  const phrase = answered.get(permId);
  if (phrase && /^review-|^question-answer-too-long$/.test(reason))
    flashDismiss(t('perm.toast.replyRejected', { what: shortened(phrase) }), undefined, t('common.close'));
  const card = [...permQueues.values()].flat().find((waiting) => waiting.permId === permId);
  // The person answered the card when their message had already closed it, or their edit had made it void.
  if (phrase && (reason === 'overtaken' || reason === 'outdated'))
    flashStatus(t(`perm.toast.${reason}`, { what: shortened(phrase) }));
  if (!card) return;
  const col = colOfInstance(card.instanceId);
  const typed = askingCardOf(col)?.dataset.permId === permId && wordsOnCard(col);
  // The person was still writing the answer, and can send it as a message now.
  if (col && typed) visitOf(col).write((words) => ({ ...words, text: joinTexts(words.text, typed) }));
  takeOut(card);
  const mayBeAnswered = isFollowed(card);
  closeQuestionAnchor(card, false);
  if (!mayBeAnswered && reason !== 'stop' && reason !== 'remote-answered')
    flashStatus(
      t(CLOSED_TOASTS[reason] ?? 'perm.toast.closedUnanswered', { what: shortened(permWhatText(card)) }),
    );
  if (reason === 'timeout' && !mayBeAnswered) noteUnanswered(card);
  renderPermCard(card.instanceId);
}

/** Nobody was there to read the toast: the answer alone may sound as if all were done. */
function noteUnanswered(card: PermissionCard): void {
  const turn = liveTurnOf(card.instanceId);
  const question = [card.label, permSubject(card)].filter(Boolean).join(': ');
  const what = shortened((card.kind === 'question' && question) || permWhatText(card));
  if (turn) appendLiftedNote(turn, t('perm.card.nobodyAnswered', { what }));
}

/** The chat in which the window's agent works on, when the person has left it for another. */
function chatLeftAtWork({ dataset: { agent = '', instanceId = '' } }: HTMLElement): Chat | undefined {
  const chats = [...pendingOf(agent).values()].flatMap((turn) =>
    turn.instanceId === instanceId && !isCompaction(turn) && turn.chat ? [turn.chat] : [],
  );
  const shown = knownInst(agent, instanceId)?.chat;
  return chats.some((chat) => chat === shown) ? undefined : chats[0];
}

/** A card above another chat says whose it is, and a field whose words would answer a question says so. */
export function nameAskingChat(instanceId: string): void {
  const col = colOfInstance(instanceId);
  if (!col) return;
  const card = askingCardOf(col);
  card?.querySelector('.perm-chat')?.remove();
  const chat = chatLeftAtWork(col);
  const [head] = permQueueOf(instanceId);
  const isAsked = card && !chat && head?.kind === 'question' && !head.hearsNoWords;
  col.classList.toggle('is-asked', Boolean(isAsked));
  showComposerHint(col);
  if (chat)
    card?.prepend(
      cardLine('perm-hint perm-chat', t('perm.card.otherChat', { name: chatDisplayTitle(chat) })),
    );
}

function emptyField(input: HTMLTextAreaElement): void {
  emptySent(input);
  input.dispatchEvent(new Event('input', { bubbles: true }));
}

const draftIn = (col: HTMLElement): string =>
  col.querySelector<HTMLTextAreaElement>('.composer .input')?.value.trim() ?? '';

/** It may be about something else. */
function wasBegunBefore(card: HTMLElement, col: HTMLElement, text: string): boolean {
  const drafts = begunBefore.get(card);
  const draft = drafts?.get(col);
  drafts?.delete(col);
  return Boolean(draft && text.startsWith(draft));
}

/** A chat may be open in several windows: its card stands in the one in which its agent works. */
function askingWindowOf(col: HTMLElement): HTMLElement {
  const { agent = '' } = col.dataset;
  const chatOf = ({ dataset }: HTMLElement) => knownInst(agent, dataset.instanceId ?? '')?.chat;
  const chat = chatOf(col);
  if (askingCardOf(col) || !chat) return col;
  return openWindowsOf(agent).find((other) => askingCardOf(other) && chatOf(other) === chat) ?? col;
}

/** What lets a step happen, or accepts a plan. A mere yes to a step is never a refusal, however often it is sent. */
function hintFor(isStep: boolean, text: string): string {
  if (!isStep) return SAY_ACCEPT;
  return saysOnly(text, 'yes', 'good', 'go') ? 'perm.card.sayJustAllow' : 'perm.card.sayAllow';
}

/** Text sent while a question is shown answers it. One for another chat, or too long for an answer, goes as a message. */
export function answerOpenQuestion(col: HTMLElement, text: string, input: HTMLTextAreaElement): boolean {
  const asking = askingWindowOf(col);
  const head = permQueues.get(asking.dataset.instanceId ?? '')?.[0];
  const card = askingCardOf(asking);
  if (!head || !card || text.length > MESSAGE_MAX || chatLeftAtWork(asking)) return false;
  const isStep = head.kind !== 'question';
  const sendAgain = () => answerOpenQuestion(col, text, input);
  // Nobody agrees to what lies behind another tab: it comes forward, and the words wait in their field.
  if (asking !== col && asking.matches('.is-bg')) {
    if (!mayBeYes(text)) return false;
    setActiveTab(groupOf(asking), head.instanceId);
    keepUnclear(card, input, hintFor(isStep, text), sendAgain);
    return true;
  }
  const { quotes = [] } = knownInst(col.dataset.agent ?? '', col.dataset.instanceId ?? '') ?? {};
  const isAbout = !wasBegunBefore(card, col, text) && quotes.length === 0;
  const isAgain = forgetUnclear(card, input);
  const button = head.kind === 'subagent' && isAbout ? buttonSaid(card, text) : undefined;
  if (button) {
    emptyField(input);
    button.click();
    return true;
  }
  const turn = liveTurnOf(head.instanceId);
  let decision = isAbout ? saidToStep(head, card, text, Boolean(turn && wasAllowed.get(turn))) : undefined;
  // As a message they would take back the plan. A mere yes is no reason to refuse.
  if (decision === 'unclear' && isAgain && !saysOnly(text, 'yes', 'good', 'go'))
    decision = { allow: false, message: text };
  // Where no message joins the running turn, it would wait for the turn, and the turn for this card.
  if (isStep && isAbout && !hasQueue(col.dataset.agent ?? '')) decision ??= { allow: false, message: text };
  if (isStep && !decision) return false;
  const accepted = isAbout ? placeOfAccepted(head, text) : -1;
  if (accepted >= 0) {
    sendOption(card, accepted);
    // The next wish is a message of its own.
    return false;
  }
  const place = isAbout ? placeOfSaid(head, card, text) : -1;
  if (head.hearsNoWords && place < 0) return false;
  if (decision === 'unclear' || (quotes.length === 0 && place < 0 && !isAgain && mayAccept(head, text))) {
    keepUnclear(card, input, hintFor(Boolean(decision), text), sendAgain);
    return true;
  }
  emptyField(input);
  // Which model a yes is for, the helper's card knows.
  if (decision?.allow && head.kind === 'subagent')
    card.querySelector<HTMLElement>('.perm-foot .primary')?.click();
  else if (decision) decidePerm(head, decision);
  if (decision) return true;
  if (place >= 0) sendOption(card, place);
  else decidePerm(head, { allow: true, message: text });
  return true;
}
