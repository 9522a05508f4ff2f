// What the operations of one turn's session share: its message, its task, its life.
import { attempt } from '../../../core/attempt.ts';
import { rememberToolRefusal } from '../../control/control-delivery-journal.ts';
import { openOrder } from '../../evidence/reads/taken-back.ts';
import { planRunWords } from '../../task-policy/task-verification-facts.ts';
import { cutText } from '../contract/exact-text.ts';
import {
  confirmedProposal,
  fail,
  hash,
  sameSource,
  type TaskAggregate,
  type TaskIntentState,
  type TaskPlan,
  type TaskPresentation,
  type TaskSource,
  taskSource,
  type UserSource,
} from '../contract/task-contract.ts';
import { createActionRecorder } from '../memory/task-action-record.ts';
import type { TaskStore } from '../memory/task-aggregate-store.ts';
import { reviewState } from '../memory/task-source-receipt.ts';
import type { RefusingGuard, TaskTurnBinding } from './session-types.ts';
import { lacksOrder } from './task-autonomy.ts';

export type SessionCore = ReturnType<typeof createSessionCore>;

const QUOTED_TEXT = 4000;
/** The doors ask for it at every step, and the messages may be long. */
const sourceHashes = new WeakMap<readonly TaskSource[], string>();

function hashOfSources({ sources }: TaskAggregate): string {
  const known = sourceHashes.get(sources) ?? hash(sources);
  sourceHashes.set(sources, known);
  return known;
}

interface HandedPlan {
  readonly hash: string | undefined;
  readonly compactions: number;
}

/** What each agent was last handed, by what it has read: a turn whose connection broke goes on in the same memory. */
const handedPlans = new WeakMap<object, HandedPlan>();

export function createSessionCore(store: TaskStore, binding: TaskTurnBinding) {
  const { engineId, projectRef, userSource, fileAccess, commandAccess } = binding;
  const context = Object.freeze({ projectRef, conversationRef: userSource.conversationRef });
  const source = sourceFor(userSource, 'INITIAL');
  const ended = new AbortController();
  /**
   * `acted`: the turn did work on a task. `result`: the person has accepted it, and has then gone on with another message.
   * `unsavedAnswers`: answers of the person that the task doesn't hold.
   */
  const state = {
    acted: binding.hasActed === true,
    result: 'OPEN' as 'OPEN' | 'ACCEPTED' | 'LEFT',
    /** How many changes the turn had made when the person last answered whether they accept it. */
    answeredAt: 0,
    unsavedAnswers: new Set<string>(),
  };
  const readMap = fileAccess?.readMap;
  let handed = binding.hasActed && readMap ? handedPlans.get(readMap) : undefined;

  function sourceFor(message: UserSource, relation: TaskSource['relation']): TaskSource {
    if (message.conversationRef !== context.conversationRef) fail('TASK_SOURCE_CONVERSATION_CHANGED');
    return taskSource(engineId, context, message, relation);
  }

  const isAlive = () => !ended.signal.aborted && binding.isAlive();
  const canRead = () => binding.readAccess?.canRead() === true;
  const compactions = () => readMap?.compactions() ?? 0;
  const selected = () => store.activeTask(context);
  /** The words of the person that order the work, as the agent has them. */
  const quotations: string[] = [];
  /** The task that holds the turn's own message. */
  const ownTask = () => store.readForSource(context, { engineId, messageRef: source.messageRef });
  /** A message that is sent again goes on under its confirmed plan, which a death or other work may have left aside. */
  function selectOwnPlan(): void {
    const own = ownTask();
    if (own?.phase === 'ACTIVE' && selected()?.taskId !== own.taskId)
      store.select(own.taskId, context, own.revision);
  }
  const holdsMessage = (task: TaskAggregate | null) =>
    task?.sources.some((held) => sameSource(held, source)) === true;
  const reviewOf = (task: TaskAggregate | null) =>
    reviewState(
      task,
      (sourceId) => task !== null && store.sourceWasConfirmed(task.taskId, task.proposal?.hash, sourceId),
      task ? store.requirementLedger(task.taskId).quoteRefs : [],
      task?.pendingSourceCount ? store.pendingSourceReceipts(task.taskId) : [],
    );
  const sourceConfirmed = (task: TaskAggregate | null) => reviewOf(task).ready;

  function assertLive(): void {
    if (!isAlive()) fail('TASK_TURN_CLOSED');
  }

  /** The session's own cancellation, joined with a call's. */
  function signalFor(call: AbortSignal | undefined): AbortSignal {
    if (call === undefined) return ended.signal;
    if (!(call instanceof AbortSignal) || call.aborted) fail('TASK_CALL_CANCELLED');
    return AbortSignal.any([ended.signal, call]);
  }

  const noteParts = (task: TaskAggregate, sourceId: string, message: UserSource): TaskAggregate =>
    store.noteSourceParts(task.taskId, sourceId, message);

  function intentState(): TaskIntentState {
    assertLive();
    const task = selected();
    const review = reviewOf(task);
    const isOwn = holdsMessage(task);
    const proposal = review.ready && isOwn ? confirmedProposal(task) : null;
    const isRevoked = task?.phase === 'DECLINED' && isOwn;
    const commandTool = commandAccess?.available() === true;
    return Object.freeze({
      taskId: task?.taskId ?? null,
      contractHash: task?.proposal?.hash ?? null,
      sourceRevision: task && hashOfSources(task),
      ...(state.unsavedAnswers.size > 0 && { sourceError: 'TASK_QUESTION_SOURCE_UNSAVED' as const }),
      ...review,
      ready: proposal !== null,
      phase: task?.phase ?? null,
      approval: proposal ? 'CURRENT' : isRevoked ? 'REVOKED' : 'NONE',
      ...(fileAccess?.canWrite() !== true && { readOnly: true as const }),
      ...(!isOwn && ownTask()?.phase === 'DECLINED' && { planDeclined: true as const }),
      commandRoute: proposal !== null && commandTool,
      commandTool,
      commandNetwork: commandTool && commandAccess.policy.network === 'OPEN',
      scope: proposal && boundsOf(proposal.plan),
      cardScope: task && proposal && boundsOf(store.requirementLedger(task.taskId).cardPlan),
      documentLaw: proposal?.plan.documentLaw ?? null,
      ...(task &&
        proposal &&
        planRunWords(
          proposal.plan,
          store.usedActionCount(task.taskId, proposal.hash),
          store.usedRunCount(task.taskId, proposal.hash),
        )),
    });
  }

  function boundsOf(plan: TaskPlan | null | undefined): TaskIntentState['scope'] {
    if (!plan) return null;
    const { operations, targets, exclusions, paidAllowed } = plan.scope;
    return Object.freeze({
      ...{ root: projectRef, operations, targets, exclusions },
      ...(paidAllowed && { paidAllowed }),
    });
  }

  const actions = createActionRecorder({
    source,
    isAlive,
    readTask: selected,
    isSourceConfirmed: sourceConfirmed,
    recordStart: store.recordActionStart,
    recordAction: store.recordAction,
    noteOver: store.noteActionOver,
    readAttempts: store.attemptFacts,
    noteAttempt: store.noteAttemptSignal,
    readRecorded(actionRef) {
      const task = selected();
      return task && store.readAction(task.taskId, actionRef);
    },
  });

  return {
    ...{ store, binding, context, source, state, actions },
    ...{ isAlive, assertLive, canRead, signalFor, sourceFor, noteParts },
    ...{
      selected,
      ownTask,
      selectOwnPlan,
      holdsMessage,
      lacksOrder: () => lacksOrder(selected(), quotations, openOrder(context.conversationRef)),
      sourceConfirmed,
      boundsOf,
      intentState,
    },
    stop: () => ended.abort(),
    quoteOrder: (words: string): void => void quotations.push(words),
    hasQuoted: () => quotations.length > 0,
    /** What the person has written for the task, as far as an agent needs it to quote them. */
    messageText(): string {
      const texts = (selected()?.sources ?? [source]).map((each) => each.text);
      return cutText([openOrder(context.conversationRef), ...texts].filter(Boolean).join('\n'), QUOTED_TEXT);
    },

    /** Evidence is read from project files. */
    assertReadAccess(): void {
      assertLive();
      if (!canRead()) fail('TASK_READ_ACCESS_REQUIRED');
    },

    ownTaskOrDraft: () =>
      ownTask() ?? noteParts(store.createDraft(context, source), source.sourceId, userSource),

    presentation: (call?: AbortSignal): TaskPresentation => ({
      agent: binding.permissionAgent,
      principal: engineId,
      instanceId: binding.instanceId,
      wc: binding.wc,
      signal: signalFor(call),
      isAlive,
      context,
    }),

    /** The agent has the task in hand from now until its memory is compacted. */
    hand<Task extends TaskAggregate | null>(task: Task): Task {
      handed = { hash: task?.proposal?.hash, compactions: compactions() };
      if (readMap) handedPlans.set(readMap, handed);
      return task;
    },
    handedHash: () => (handed && handed.compactions === compactions() ? handed.hash : undefined),

    refused(code: string, guard?: RefusingGuard | null): void {
      const providerId = binding.routeProviderId ?? engineId;
      attempt('[tasks] refusal not journalled', () =>
        rememberToolRefusal({ providerId, refusalCode: code, ...guard }),
      );
    },
  };
}
