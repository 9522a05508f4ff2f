// Which chats wait for the person's decision, such as those in which a restart cut work off.
import type { QueuedMessage } from '../../shared/outbox-events.ts';
import { problemOf } from '../../shared/outbox-problem.ts';
import { t } from '../base/i18n.ts';
import { leftWaiting } from '../send/follow-up-store.ts';
import { calls } from '../state/calls/index.ts';
import type { Chat } from '../state/chats.ts';
import { isCutOff } from './running-turns.ts';

/** The messages that wait, by their chat. */
const waiting = new Map<string, readonly QueuedMessage[]>();

export function noteFate(message: QueuedMessage): void {
  const { chatId, qid, seq, state } = message;
  const waits = problemOf(message, t) !== undefined;
  const didWait = waitsInQueue(chatId);
  // Whoever writes on in the chat has gone past its earlier questions.
  const others = (waiting.get(chatId) ?? []).filter(
    (each) => each.qid !== qid && (waits || state === 'canceled' || each.seq > seq),
  );
  waiting.set(chatId, waits ? [...others, message] : others);
  if (didWait !== waitsInQueue(chatId)) calls.refreshProjectChats();
}

const waitsInQueue = (chatId: string) => (waiting.get(chatId) ?? []).length > 0;

export const waitsForPerson = ({ id }: Chat): boolean =>
  waitsInQueue(id) || isCutOff(id) || leftWaiting(id).some(({ goesOn }) => !goesOn);
