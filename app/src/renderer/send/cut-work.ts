import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { scrollDown } from '../base/stick-to-bottom.ts';
import { sundrel } from '../base/sundrel.ts';
import { clearRunning, markAsked, markedTurn } from '../chats/running-turns.ts';
import { getAgentLevel } from '../composer/provider-settings.ts';
import { runsOnCodex } from '../state/agents.ts';
import type { Chat } from '../state/chats.ts';
import { codexPending, isCompaction, type PendingClaude } from '../state/turns.ts';
import { codexInstances } from '../state/windows.ts';
import { colOfInstance } from '../windows/lookups.ts';
import { addSysNote } from '../windows/sys-note.ts';
import { performSend } from './perform-send.ts';
import { waitingRows } from './queue-row.ts';
import type { Message } from './submit.ts';

/** Only what the person has stopped is over. */
function lastIsUnanswered({ messages }: Pick<Chat, 'messages'>): boolean {
  const last = messages.at(-1);
  if (messages.findLast(({ role }) => role === 'user')?.refused) return false;
  return last?.role === 'user' || (Boolean(last?.cut) && last?.cut !== 'stopped');
}

/** The last question was itself a try to go on. */
const isCutAgain = ({ messages }: Chat): boolean =>
  lastIsUnanswered({
    messages: messages.slice(
      0,
      messages.findLastIndex(({ role }) => role === 'user'),
    ),
  });

const chatHasLiveTurn = (chat: Chat): boolean =>
  [...codexPending.values()].some((turn) => !isCompaction(turn) && turn.chat === chat);

/** The model is told to go on, under the plan of the question that it goes on with. */
function messageToGoOn({ messages }: Chat): Message {
  const text = t(messages.at(-1)?.role === 'user' ? 'cutWork.answerAsk' : 'cutWork.continueAsk');
  const goesOnWith = messages.findLast((message) => message.role === 'user' && !message.goesOnWith);
  return { text, atts: [], quotes: [], goesOnWith };
}

/** Offers to go on where an answer was cut off. Only work that a restart cut goes on by itself, and only if it may. */
export function noteCutProviderWork(agent: string, instanceId: string, chat: Chat, feed: HTMLElement): void {
  const col = colOfInstance(instanceId);
  const isShown = () => codexInstances.get(instanceId)?.chat === chat && Boolean(col?.isConnected);
  if (!col || chat.messages.length === 0 || chatHasLiveTurn(chat) || codexInstances.get(instanceId)?.busy)
    return;

  const mayEndWorkspace = !markedTurn(chat.id)?.isSameRun && isCutAgain(chat);
  const cutTurn = clearRunning(chat.id);
  if (!lastIsUnanswered(chat)) return;
  // Nobody sees the end of a turn that outlived its page, but it is paid for.
  if (cutTurn) stopUnseen(agent, cutTurn);
  if (cutTurn !== undefined) markAsked(chat.id);
  const button = el('button', 'btn', t('queue.continue'));
  button.type = 'button';
  const note = addSysNote(feed, t('cutWork.note'));
  // Below the half answer, which it is about.
  feed.append(note, ...waitingRows(feed));
  note.classList.add('cut-work');
  note.append(' ', button);
  scrollDown(feed);
  const goOn = () => {
    note.remove();
    if (isShown()) void performSend(col, messageToGoOn(chat));
  };
  button.addEventListener('click', goOn);
  if (cutTurn && !mayEndWorkspace && getAgentLevel(agent) === 'full') void goOnIfAllowed(agent, note, goOn);
}

async function goOnIfAllowed(agent: string, note: HTMLElement, goOn: () => void): Promise<void> {
  const answer = await sundrel()
    .permGet(agent)
    .catch(() => undefined);
  if (answer?.ok && answer.value === 'auto' && note.isConnected) goOn();
}

function stopUnseen(agent: string, turnId: string): void {
  if (runsOnCodex(agent)) sundrel().stopCodex({ id: turnId });
  else sundrel().stopProvider(turnId);
}

/** A turn failed, as without a connection or a key: once that is mended, it goes on at a press. */
export function offerToGoOn({ agent = 'codex', chat, history, instanceId }: PendingClaude): void {
  // Codex's queue has buttons of its own, and the window may show another chat by now.
  if (agent === 'codex' || !chat || codexInstances.get(instanceId)?.chat !== chat) return;
  noteCutProviderWork(agent, instanceId, chat, history);
}
