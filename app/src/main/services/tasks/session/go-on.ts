// Who writes "Go on" after a stop, an error or a mistaken no asks for nothing new: as after the button "Continue" the turn
// serves the message that the work was for, under the plan that the person has confirmed for it.
import type { ChatMessage } from '../../../../shared/chat-records.ts';
import { saysGoOn } from '../../../../shared/says-go-on.ts';
import { STUDIO_QUOTE_HEAD } from '../../../../shared/studio-docs.ts';
import { orElse } from '../../../core/attempt.ts';
import { confirmedProposal, sameAddress, type UserSource } from '../contract/task-contract.ts';
import type { TaskStore } from '../memory/task-aggregate-store.ts';
import type { TurnAddress } from './session-types.ts';
import { autonomyActive, isAutonomyPlan } from './task-autonomy.ts';

/** The messages of a chat, as its journal has them. */
export type ChatReader = (agent: string, chatId: string) => readonly ChatMessage[];

/** A studio's own note goes with each message that is sent from there. */
const isOnlyWords = ({ attachments = [], quotes = [] }: ChatMessage): boolean =>
  attachments.length === 0 && quotes.every((quote) => quote.startsWith(STUDIO_QUOTE_HEAD));

const onlyGoesOn = (message: ChatMessage): boolean =>
  message.goesOnWith !== undefined || (saysGoOn(message.text ?? '') && isOnlyWords(message));

/**
 * The message that a turn serves: its own, unless that only says "Go on" and the work has a plan that still stands, or was
 * cut off before it had one.
 */
export function servedMessage(
  store: TaskStore,
  { engineId, projectRef, userSource }: Pick<TurnAddress, 'engineId' | 'projectRef' | 'userSource'>,
  messagesOf: ChatReader,
): UserSource {
  const { conversationRef, messageRef, text } = userSource;
  // In the other modes no plan is asked for.
  if (!saysGoOn(text) || autonomyActive(engineId)) return userSource;

  const taskOf = (cid: string) =>
    store.readForSource({ projectRef, conversationRef }, { engineId, messageRef: cid });

  /** After an accepted or a declined plan "Go on" was a new wish, and the next "Go on" means that one. */
  function hasOwnPlan({ cid }: ChatMessage): boolean {
    const task = cid ? taskOf(cid) : null;
    return task !== null && task.sources[0]?.messageRef === cid && !isAutonomyPlan(task.proposal?.plan);
  }

  function meantMessage(): UserSource | undefined {
    const messages = messagesOf(engineId, conversationRef);
    const before = messages.slice(0, messages.findIndex(({ cid }) => cid === messageRef) + 1);
    const at = before.findLastIndex(
      (message) => message.role === 'user' && (!onlyGoesOn(message) || hasOwnPlan(message)),
    );
    const wish = before[at];
    const meant = wish?.cid;
    if (!meant) return undefined;
    const task = taskOf(meant);
    const isCutOff = before.slice(at).every(({ role, cut }) => role === 'user' || cut);
    if (!task && isCutOff && wish.text && isOnlyWords(wish))
      return { messageRef: meant, conversationRef, text: wish.text };
    const proposal = confirmedProposal(task);
    const source = task?.sources.find((held) => sameAddress(held, { engineId, messageRef: meant }));
    if (!task || !proposal || !source || isAutonomyPlan(proposal.plan)) return undefined;
    const isOpen = store.requirementCoverageSync(task.taskId).status === 'OPEN';
    return isOpen && store.sourceWasConfirmed(task.taskId, proposal.hash, source.sourceId)
      ? { messageRef: meant, conversationRef, text: source.text, attachmentRefs: source.attachmentRefs }
      : undefined;
  }
  return orElse(meantMessage, undefined) ?? userSource;
}
