// Work that a restart, an error or a stop has cut off is one task with what the person writes below it. "Go on" asks for nothing
// new: as after the button "Continue" the turn serves the message that the work was for. Any other words join that message, as
// they would have joined its turn.
import type { ChatMessage } from '../../../../shared/chat-records.ts';
import { saysGoOn } from '../../../../shared/says-go-on.ts';
import { STUDIO_QUOTE_HEAD } from '../../../../shared/studio-docs.ts';
import { orElse } from '../../../core/attempt.ts';
import { confirmedProposal, sameAddress, taskSource, type UserSource } from '../contract/task-contract.ts';
import type { TaskStore } from '../memory/task-aggregate-store.ts';
import type { TurnAddress } from './session-types.ts';
import { autonomyActive, isAutonomyPlan } from './task-autonomy.ts';

export interface ChatReaders {
  /** The messages of a chat, as its journal has them. */
  messagesOf(agent: string, chatId: string): readonly ChatMessage[];
  /** Those of a chat's messages that its agent has had and not finished, as it had them. A scheduled task is never among them. */
  unfinishedSources(chatId: string, messages: readonly ChatMessage[]): readonly UserSource[];
}

type Turn = Pick<TurnAddress, 'engineId' | 'projectRef' | 'userSource' | 'hasActed'>;

/** A studio's own note goes with each message that is sent from there. */
const isOnlyWords = ({ attachments = [], quotes = [] }: ChatMessage): boolean =>
  attachments.length === 0 && quotes.every((quote) => quote.startsWith(STUDIO_QUOTE_HEAD));

const onlyGoesOn = (message: ChatMessage): boolean =>
  message.goesOnWith !== undefined || (saysGoOn(message.text ?? '') && isOnlyWords(message));

const isWhole = ({ role, cut }: ChatMessage): boolean => role === 'bot' && !cut;

/** The message that a turn serves, and what was done for it before its answer was cut off. */
export function servedMessage(
  store: TaskStore,
  turn: Turn,
  readers: ChatReaders,
): Pick<TurnAddress, 'userSource' | 'hasActed' | 'doneBefore' | 'goesOn'> {
  const { engineId, userSource } = turn;
  const messages = orElse(() => readers.messagesOf(engineId, userSource.conversationRef), []);
  const upToOwn = messages.slice(0, messages.findIndex(({ cid }) => cid === userSource.messageRef) + 1);
  const served = orElse(
    () => plannedMessage(store, turn, upToOwn) ?? cutOffMessage(store, turn, upToOwn, readers),
    undefined,
  );
  const { messageRef } = served ?? userSource;
  const cutOff = cutAnswersTo(messageRef, messages);
  return {
    userSource: served ?? userSource,
    // The window alone knows the steps of a model by key, and a crash may come between a change and the note of it.
    hasActed: turn.hasActed === true || cutOff.some(({ appTurnId, cut }) => !appTurnId || cut === 'died'),
    doneBefore: [...new Set(cutOff.flatMap(({ done = [] }) => done))],
    goesOn: cutOff.length > 0 && (!served || upToOwn.slice(-1).every(onlyGoesOn)),
  };
}

/** For "Go on": the message whose plan the person has confirmed, if that still stands. */
function plannedMessage(
  store: TaskStore,
  { engineId, projectRef, userSource: { conversationRef, text } }: Turn,
  messages: readonly ChatMessage[],
): UserSource | undefined {
  // In the other modes no plan is asked for.
  if (!saysGoOn(text) || autonomyActive(engineId)) return undefined;
  const taskOf = ({ cid }: ChatMessage) =>
    cid ? store.readForSource({ projectRef, conversationRef }, { engineId, messageRef: cid }) : null;
  /** After an accepted or a declined plan "Go on" was a new wish, and the next "Go on" means that one. */
  function hasOwnPlan(message: ChatMessage): boolean {
    const task = taskOf(message);
    return (
      task !== null && task.sources[0]?.messageRef === message.cid && !isAutonomyPlan(task.proposal?.plan)
    );
  }
  const wish = messages.findLast(
    (message) => message.role === 'user' && (!onlyGoesOn(message) || hasOwnPlan(message)),
  );
  const task = wish ? taskOf(wish) : null;
  const proposal = confirmedProposal(task);
  const source = task?.sources.find((held) => held.engineId === engineId && held.messageRef === wish?.cid);
  if (!task || !proposal || !source || isAutonomyPlan(proposal.plan)) return undefined;
  const isOpen = store.requirementCoverageSync(task.taskId).status === 'OPEN';
  if (!isOpen || !store.sourceWasConfirmed(task.taskId, proposal.hash, source.sourceId)) return undefined;
  const { messageRef, attachmentRefs } = source;
  return { messageRef, conversationRef, text: source.text, attachmentRefs };
}

/** The first message that was cut off. The later ones, and what this one adds, join its task. */
function cutOffMessage(
  store: TaskStore,
  { engineId, projectRef, userSource }: Turn,
  messages: readonly ChatMessage[],
  { unfinishedSources }: ChatReaders,
): UserSource | undefined {
  const own = messages.at(-1);
  if (!own) return undefined;
  const { conversationRef } = userSource;
  const context = { projectRef, conversationRef };
  const unfinished = unfinishedSources(conversationRef, [...unfinishedBefore(own, messages), own]);
  if (unfinished.at(-1)?.messageRef !== own.cid) return undefined;
  const asked = unfinished.slice(0, onlyGoesOn(own) ? -1 : undefined);
  // An order that is sent once more says nothing new.
  const said = asked.map(({ text, attachmentRefs = [] }) =>
    [...attachmentRefs.map((ref) => ref.split(':').at(-1)), text].join('\n'),
  );
  const [first, ...rest] = asked.filter((_message, at) => said.indexOf(said[at] ?? '') === at);
  if (!first || first.messageRef === own.cid) return undefined;

  let task = store.readForSource(context, { engineId, messageRef: first.messageRef });
  // A plan that was decided on a card is the agent's to change or to leave.
  const isByMode = autonomyActive(engineId) && isAutonomyPlan(task?.proposal?.plan);
  if (task?.confirmation && !isByMode) return undefined;
  for (const message of rest) {
    task ??= store.createDraft(context, taskSource(engineId, context, first, 'INITIAL'));
    const note = taskSource(engineId, context, message, 'NOTE');
    if (task.sources.some((held) => sameAddress(held, note))) continue;
    task = store.addSource(task.taskId, task.revision, note);
    task = store.noteSourceParts(task.taskId, note.sourceId, message);
  }
  return first;
}

/** What the person has asked for since the last answer that was whole, or that they have stopped and don't go on with. */
function unfinishedBefore(own: ChatMessage, messages: readonly ChatMessage[]): ChatMessage[] {
  const lastAnswer = messages.findLast(({ role }) => role === 'bot');
  const isCalledOff = (message: ChatMessage) =>
    message.cut === 'stopped' && !(onlyGoesOn(own) && message === lastAnswer);
  return messages
    .slice(messages.findLastIndex((message) => isWhole(message) || isCalledOff(message)) + 1, -1)
    .filter((message) => message.role === 'user' && !onlyGoesOn(message));
}

function cutAnswersTo(messageRef: string, messages: readonly ChatMessage[]): ChatMessage[] {
  const at = messages.findIndex(({ cid }) => cid === messageRef);
  const since = at < 0 ? [] : messages.slice(at);
  const end = since.findIndex(isWhole);
  return since.slice(0, end < 0 ? undefined : end).filter(({ cut }) => cut);
}
