import { isScheduledTask } from '../../../../shared/channels/outbox.ts';
import type { ChatMessage } from '../../../../shared/chat-records.ts';
import type { UserSource } from '../../tasks/contract/task-source.ts';
import { journalUserSourceOf, userSourceOf } from '../intake/message-source.ts';
import type { OutboxRecord } from '../outbox-types.ts';
import { allRecs, getRec, listChat } from './outbox-record.ts';

/** The agent ended without an answer, and the person decides whether it goes on. */
const asksPerson = ({ state }: OutboxRecord): boolean => state === 'failed' || state === 'needs_decision';

/** The messages before this one that still ask, or would if the person had not gone on. */
export const askingBefore = ({ agent, chatId, seq }: OutboxRecord): OutboxRecord[] =>
  listChat(agent, chatId).filter((r) => r.seq < seq && asksPerson(r));

/**
 * Its work was cut off or failed, and the person went on with a message that the agent has taken since: nobody has to
 * decide on this one any more. Should the later message fail or be removed, somebody has to again.
 */
export const isLeftBehind = (r: OutboxRecord): boolean =>
  // What never reached the agent is not in its memory of the chat.
  Boolean(r.sawSent) &&
  asksPerson(r) &&
  [...allRecs()].some(
    (later) =>
      later.seq > r.seq &&
      isInChatOf(r, later) &&
      Number(later.orderedAt) >= r.stateAt &&
      isTaken(later) &&
      // A scheduled task comes by itself, and goes on with nothing but its own runs.
      (isScheduledTask(r.crid) || !isScheduledTask(later.crid)),
  );

const isOver = ({ state, reason }: OutboxRecord): boolean =>
  state === 'completed' || (state === 'canceled' && reason === 'user');

/** Those of a chat's messages that an agent has had and not finished, as it had them. A scheduled task is never among them. */
export const unfinishedSources = (chatId: string, messages: readonly ChatMessage[]): UserSource[] =>
  messages.flatMap((message) => {
    const { cid = '', text = '', refused } = message;
    const r = getRec(cid);
    // A model by key has no queue, and a branch begins with the messages of another chat.
    if (r?.chatId !== chatId) return refused ? [] : journalUserSourceOf(chatId, { ...message, cid, text });
    return r.sawSent && !isOver(r) && !isScheduledTask(r.crid) ? userSourceOf(r) : [];
  });

const isInChatOf = ({ agent, chatId }: OutboxRecord, other: OutboxRecord): boolean =>
  other.agent === agent && other.chatId === chatId;

const isTaken = ({ sawSent, state, reason }: OutboxRecord): boolean =>
  Boolean(sawSent) && state !== 'failed' && !(state === 'canceled' && reason === 'user');
