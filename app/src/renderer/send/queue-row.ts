import type { ModelChoice } from '../../shared/channels/outbox.ts';
import type { OutboxAgent, QueuedMessage } from '../../shared/outbox-events.ts';
import { type Problem, problemOf } from '../../shared/outbox-problem.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { scrollDown } from '../base/stick-to-bottom.ts';
import { sundrel } from '../base/sundrel.ts';
import { saveTypedFiles } from '../base/typed-files.ts';
import { STILL_RUNNING } from '../chats/orphan-turn.ts';
import { calls } from '../state/calls/index.ts';
import { findLoadedChat } from '../state/chats.ts';
import { knownInst } from '../state/windows.ts';
import { connectionsButton } from '../windows/connections-button.ts';
import { feedOf, focusInput } from '../windows/lookups.ts';
import { addSysNote } from '../windows/sys-note.ts';
import { addUserBubble } from '../windows/user-bubble.ts';
import { type UnsentBy, type WayBack, wayBackFromQueue, waysBack } from './way-back.ts';

/** Canceled while no window showed their chat. */
const unseen = new Set<string>();

/** Shows on a message's bubble what the queue says of it. Waiting and working are silent. */
export function applyRecState(rec: QueuedMessage): void {
  const isOver = rec.state === 'completed' || rec.state === 'canceled';
  // A long chat draws its older messages only as the person scrolls up to them: one that is settled waits there.
  const isSettled = isOver || (rec.leftBehind && isKept(rec));
  for (const row of rowsOf(rec, !isSettled)) showState(rec, row);
  const cols = windowsOfChat(rec.agent, rec.chatId);
  for (const col of cols) {
    tellWhoWaits(feedOf(col));
    askOnce(feedOf(col));
  }
  if (isOver || rec.state === 'failed') for (const col of cols) col.querySelector(STILL_RUNNING)?.remove();
  if (rec.state === 'canceled' && cols.length === 0 && !unseen.has(rec.qid)) {
    unseen.add(rec.qid);
    if (!isKept(rec)) wayBackFromQueue(rec)(pressOf(rec));
  }
  if (isOver) waysBack.delete(rec.crid ?? '');
}

const pressOf = ({ reason }: QueuedMessage): UnsentBy => (reason === 'stopped' ? 'stop' : 'remove');

const HELD = 'data-held';

/** The queue keeps the order: what was sent behind a message that waits for the person's decision waits for it, too. */
function tellWhoWaits(feed: HTMLElement | null | undefined): void {
  let waits = false;
  for (const row of feed ? waitingRows(feed) : []) {
    const tag = row.querySelector('.queue-tag');
    if (row.hasAttribute(HELD)) waits = true;
    else if (waits && !tag) labelRow(row, t('queue.behindHeld')).classList.add('behind');
    else if (!waits && tag?.matches('.behind')) tag.remove();
  }
}

/** Several messages of one turn are one piece of work: below the last of them the person is asked whether it goes on. */
function askOnce(feed: HTMLElement | null | undefined): void {
  const rows = feed?.querySelectorAll<HTMLElement>(':scope > .bubble-row.user') ?? [];
  for (const row of rows)
    row.toggleAttribute('data-asked-below', wereCutTogether(row, row.nextElementSibling));
}

const wereCutTogether = (row: HTMLElement, other: Element | null): boolean =>
  Boolean(row.dataset.cut) && row.dataset.cut === other?.getAttribute('data-cut');

/** The messages right above, for which the question below this one is asked, too. */
function cutWithAbove(row: HTMLElement): HTMLElement[] {
  const above = row.previousElementSibling as HTMLElement | null;
  return above && wereCutTogether(row, above) ? [above, ...cutWithAbove(above)] : [];
}

function showState(rec: QueuedMessage, row: HTMLElement): void {
  // An agent's program may take long to start, and until then nobody works on the message.
  const isStarting = rec.state === 'dispatching';
  if (rec.state === 'queued' || isStarting) row.dataset.queued = isStarting ? 'starting' : '1';
  const problem = problemOf(rec, t);
  row.toggleAttribute(HELD, rec.state === 'queued' && Boolean(problem));
  const isCut = rec.cutTurn || (rec.state === 'needs_decision' && rec.reason === 'restart');
  if (problem && isCut) row.dataset.cut = rec.cutTurn ?? '';
  else delete row.dataset.cut;
  if (problem) decisionTag(rec, row, problem);
  else if (rec.state === 'canceled' && (row.dataset.queued === '1' || !isKept(rec)))
    cancelUnsent(row, pressOf(rec));
  else if (rec.state === 'canceled' && !tellsItsEnd(row)) cancelQueueTagOnRow(row, 'queue.canceledStopped');
  else if (rec.hold === 'save' && isInFlight(rec)) labelRow(row, t('queue.savePending'), lastRead(row));
  else clearQueueTag(row, rec.state === 'queued' || isStarting);
}

/** What a turn has heard stands in the chat. A message that was only on its way when the person pressed Stop doesn't. */
const isKept = ({ agent, chatId, qid }: QueuedMessage): boolean =>
  findLoadedChat(agent, chatId)?.messages?.some(({ cid }) => cid === qid) ?? true;

/** A stopped turn says so itself, at the latest when its last word is typed. */
function tellsItsEnd(row: HTMLElement): boolean {
  const turn = answersBelow(row).at(-1) ?? row.closest('.bubble-row.bot');
  return Boolean(turn && !turn.querySelector('.turn-error'));
}

/** Several when the answer was cut off, went on and was cut off again. */
function answersBelow(row: Element): Element[] {
  const next = row.nextElementSibling;
  return next?.matches('.bubble-row.bot') ? [next, ...answersBelow(next)] : [];
}

const isInFlight = ({ state }: QueuedMessage): boolean =>
  state === 'dispatching' || state === 'sent' || state === 'accepted';

/** The message's bubbles in the windows that show its chat; the first of them gets one that is missing. */
function rowsOf(rec: QueuedMessage, createMissing: boolean): HTMLElement[] {
  const feeds = windowsOfChat(rec.agent, rec.chatId).flatMap((col) => feedOf(col) ?? []);
  return feeds.flatMap((feed, index) => {
    // An event may overtake the answer to the send: the bubble has no other mark yet.
    const sent = rec.crid ? rowWith(feed, 'crid', rec.crid) : null;
    const known = rowWith(feed, 'qid', rec.qid) ?? sent;
    const row = known ?? (createMissing && index === 0 ? drawRow(feed, rec) : null);
    if (row) row.dataset.qid = rec.qid;
    if (row && !known) takeKeptPlace(feed, row);
    return row ?? [];
  });
}

export const windowsOfChat = (agent: string, chatId: string): HTMLElement[] =>
  [...document.querySelectorAll<HTMLElement>(`.agent-col[data-agent="${agent}"]`)].filter(
    (col) => knownInst(agent, col.dataset.instanceId ?? '')?.chat?.id === chatId,
  );

export const rowWith = (feed: HTMLElement, mark: 'qid' | 'crid', id: string): HTMLElement | null =>
  feed.querySelector<HTMLElement>(`.bubble-row.user[data-${mark}="${CSS.escape(id)}"]`);

/** Stands in an answer for a message that joined it and isn't drawn yet. */
export const keepPlaceFor = (qid: string): HTMLElement => {
  const place = el('span', 'joined-place');
  place.hidden = true;
  place.dataset.joined = qid;
  return place;
};

/** The message goes to where it was said. */
export const takeKeptPlace = (answer: HTMLElement, row: HTMLElement): void =>
  answer.querySelector(`[data-joined="${CSS.escape(row.dataset.qid ?? '')}"]`)?.replaceWith(row);

/** What still waits stands below everything that was said. */
export const waitingRows = (feed: HTMLElement): HTMLElement[] => [
  ...feed.querySelectorAll<HTMLElement>(':scope > .bubble-row.user[data-queued]'),
];

/** Why an earlier try of the message failed stands below it, in a bubble without an answer. It may be true no longer. */
export function removeFailureOf(row: HTMLElement): void {
  const below = row.nextElementSibling;
  const said = [...(below?.querySelectorAll('.answer, .works') ?? [])];
  if (below?.querySelector('.turn-error') && said.every(({ textContent }) => !textContent)) below.remove();
}

function drawRow(feed: HTMLElement, message: QueuedMessage): HTMLElement {
  const { text, atts, quotes } = message;
  const shownQuotes = quotes.map((quote) => ({ text: quote }));
  const row = addUserBubble(feed, text, atts, shownQuotes, { queued: true });
  whenUnsent(row, wayBackFromQueue(message));
  return row;
}

const choiceNow = (agent: OutboxAgent, instanceId: string, text: string): ModelChoice =>
  agent === 'claude'
    ? calls.claudeSendChoice(instanceId, text, [], [])
    : calls.codexSendChoice(instanceId, agent, text, [], []);

/** The studio may have been opened since the message was written: then its agent is told. */
async function sendAgain({ agent, qid, text, quotes }: QueuedMessage, row: HTMLElement): Promise<boolean> {
  const col = row.closest<HTMLElement>('.agent-col');
  const choice = choiceNow(agent, col?.dataset.instanceId ?? '', text);
  await saveTypedFiles();
  const isTold = quotes.some((quote) => calls.studioQuoteLabel(quote));
  const studio = col && !isTold ? calls.studioSendQuotes(col, text, []) : undefined;
  const news = (await studio?.quotes)?.map((quote) => quote.text);
  const { ok } = await sundrel().outboxDecide(agent, qid, 'resend', { ...choice, ...(news && { news }) });
  if (!ok) studio?.onRefused();
  return ok;
}

/** Work that goes on takes with it what was said into it. */
async function discard({ agent, qid }: QueuedMessage, row: HTMLElement): Promise<boolean> {
  const all = [qid, ...askedWith(row)].map((each) => sundrel().outboxDecide(agent, each, 'discard'));
  return (await Promise.all(all)).every(({ ok }) => ok);
}

/** A press changes nothing here: the queue answers an accepted decision with the message's new state. */
function decisionTag(message: QueuedMessage, row: HTMLElement, { text, resend, connect }: Problem): void {
  let isDecided = false;
  const decide = (how: typeof discard) => async () => {
    // The second press of a double click decides nothing more.
    if (isDecided) return;
    isDecided = true;
    isDecided = await how(message, row).catch(() => false);
    if (!isDecided) noteDecideFailed(row);
  };
  const ways = { ...(resend && { [resend]: decide(sendAgain) }), [t('queue.discard')]: decide(discard) };
  choiceTag(row, text, ways, ...(connect ? [connectionsButton()] : []));
}

/** The question at the end of a cut-off answer is also asked for what was said into it. */
const askedWith = (row: HTMLElement): string[] =>
  [
    ...cutWithAbove(row),
    ...(answersBelow(row).at(-1)?.querySelectorAll<HTMLElement>('[data-cut]') ?? []),
  ].flatMap(({ dataset }) => dataset.qid ?? []);

/** What only the person can settle, with a button for each way. */
export function choiceTag(
  row: HTMLElement,
  text: string,
  ways: Readonly<Record<string, () => void>>,
  ...before: HTMLElement[]
): void {
  const buttons = Object.entries(ways).map(([label, run]) => {
    const made = el('button', 'btn', label);
    made.addEventListener('click', () => {
      // The buttons go with the answer.
      focusInput(row.closest('.agent-col'));
      run();
    });
    return made;
  });
  labelRow(row, text, lastRead(row), el('span', 'queue-btns', ...before, ...buttons));
}

/** Marks a message as not sent, for good. */
export function cancelQueueTagOnRow(row: HTMLElement | null, key: string): void {
  if (!row) return;
  labelRow(row, t(key)).classList.add('canceled');
  delete row.dataset.queued;
}

/** What the sender of a message does when it never leaves, by its bubble. */
const unsentHooks = new WeakMap<HTMLElement, WayBack>();

export function whenUnsent(row: HTMLElement | null, hook?: WayBack): void {
  if (row && hook) unsentHooks.set(row, hook);
}

/** The message had not left. */
export function cancelUnsent(
  row: HTMLElement | null,
  press: UnsentBy = 'stop',
  key = 'queue.canceledUnsent',
): void {
  cancelQueueTagOnRow(row, key);
  if (!row) return;
  if (press === 'stop' && unsentHooks.has(row)) noteBackInField(row);
  unsentHooks.get(row)?.(press);
  unsentHooks.delete(row);
}

/** The bubbles of messages that never left and whose words are in their field again. */
const backInField = new WeakSet<Element>();

export const noteBackInField = (row: HTMLElement | null): void => void (row && backInField.add(row));

/** Words that are sent from there need no second bubble, alone or with others. */
export function removeResent(feed: HTMLElement | null | undefined, text: string): void {
  const apart = (words: string) => `\n\n${words.trim()}\n\n`;
  for (const row of feed?.querySelectorAll('.bubble-row.user') ?? []) {
    const words = row.querySelector('.bubble-text')?.textContent;
    if (words && backInField.has(row) && apart(text).includes(apart(words))) row.remove();
  }
}

export function clearQueueTag(row: HTMLElement, isWaiting = false): void {
  removeTag(row);
  if (!isWaiting) delete row.dataset.queued;
}

/** What the person has to settle stands where they have read to: a long answer would leave it out of sight. */
const lastRead = (row: HTMLElement): Element => answersBelow(row).at(-1) ?? row;

function labelRow(
  row: HTMLElement,
  text: string,
  place: Element = row,
  ...buttons: HTMLElement[]
): HTMLElement {
  const tag = el('div', 'queue-tag', el('span', '', text), ...buttons);
  removeTag(row);
  place.append(tag);
  tags.set(row, tag);
  scrollDown(row.closest<HTMLElement>('.agent-history'));
  return tag;
}

/** By the message's row, which may have moved into the answer since. */
const tags = new WeakMap<HTMLElement, HTMLElement>();

const removeTag = (row: HTMLElement): void => tags.get(row)?.remove();

function noteDecideFailed(row: HTMLElement): void {
  const feed = row.closest<HTMLElement>('.agent-history');
  if (feed) addSysNote(feed, t('queue.decideFailed'));
}
