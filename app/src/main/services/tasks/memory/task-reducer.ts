// Admits an event before it is written, and again when it is read. Nothing is kept until `install`.
import { recordOf } from '../../../../shared/values.ts';
import {
  confirmedProposal,
  contextKey,
  fail,
  hash,
  MAX_SOURCES,
  record,
  shaped,
  source,
  type TaskAggregate,
  type TaskConfirmation,
  type TaskContext,
  type TaskDraft,
  type TaskEvent,
  type TaskEventType,
  type TaskPlan,
  text,
} from '../contract/task-contract.ts';
import { plan } from '../contract/task-plan.ts';
import { addLinks, link, MAX_EVIDENCE_LINKS, receiptLink, verification } from '../proof/evidence-receipts.ts';
import { actionRecord, actionStart, sameStart } from './action-shapes.ts';
import { newEntry, type TaskEntry, type TaskRegisters } from './task-registers.ts';
import * as receipts from './task-source-receipt.ts';

/**
 * What a step works with. It may change `task`, which is a copy; `entry` and `held` are live and
 * must stay as they are until the function that the step answers is called.
 */
interface Reduction {
  /** A shallow copy, already at its next revision. */
  readonly task: TaskDraft;
  readonly event: TaskEvent;
  readonly entry: TaskEntry;
  readonly held: TaskRegisters;
  /** The number of the event's line. */
  readonly sequence: number;
}

/** Changes the task, and answers what is to be kept beside it. */
type Step = (reduction: Reduction) => (() => unknown) | undefined;

/** Names a plan together with the exact messages that it answers. */
export function proposalHash(
  { taskId, sourceRevision, sources }: TaskAggregate,
  version: number,
  plan: TaskPlan,
): string {
  // Version, source revision and the hash of each message all count, so the same plan proposed
  // again as version 2 gets another hash and an old yes does not fit it. The hash is stored with
  // the proposal and not worked out again when a later message joins.
  const sourceHashes = sources.map((one) => ({ sourceId: one.sourceId, hash: hash(one) }));
  return hash({ taskId, version, sourceRevision, sourceHashes, plan });
}

/** `event` is exact and frozen, so its parts go into the task as they are. */
export function reduceEvent(held: TaskRegisters, event: TaskEvent, sequence: number) {
  record(event, ['type', 'taskId', 'expectedRevision', 'data']);
  text(event.taskId, 128);
  if (event.type === 'CREATE' || event.type === 'CREATE_DRAFT') return creation(held, event);
  const entry = held.entries.get(event.taskId) ?? fail('TASK_NOT_FOUND');
  // Lets one of two events through that were made from the same reading: a task at revision 5
  // takes the first and goes to 6, and the second, which still expects 5, is refused.
  if (event.expectedRevision !== entry.task.revision) fail('TASK_REVISION_CONFLICT');
  const task: TaskDraft = { ...entry.task, revision: entry.task.revision + 1 };
  // Asks for an own key, so that a type such as `toString` in a line does not find a function of
  // the prototype.
  if (!Object.hasOwn(STEPS, event.type)) fail('TASK_EVENT_UNKNOWN');
  // The step changes the copy. If it throws, the entry still holds the old task.
  const keep = STEPS[event.type]({ task, event, entry, held, sequence });
  return {
    task: Object.freeze(task),
    install(): void {
      entry.task = task;
      // Starts and results of actions raise the revision but not this one. After a SOURCE at 6 and
      // two action events the task is at 8 and `planRevision` still at 6. CHECK_RESULT does not
      // begin with the prefix and counts.
      if (!event.type.startsWith('ACTION_')) entry.planRevision = task.revision;
      // Runs after the entry has its new task, so what is kept beside it meets the new state.
      keep?.();
    },
  };
}

function creation(held: TaskRegisters, { type, taskId, expectedRevision, data }: TaskEvent) {
  const given = shaped<{ context: TaskContext; source: unknown }>(data, ['context', 'source']);
  const key = contextKey(given.context);
  const first = source(given.source);
  // The first message must be INITIAL, and SOURCE refuses that relation, so a task has exactly one
  // such message.
  if (held.entries.has(taskId) || expectedRevision !== 0 || first.relation !== 'INITIAL')
    fail('TASK_CREATE_CONFLICT');
  const task: TaskAggregate = Object.freeze({
    schemaVersion: 1,
    taskId,
    revision: 1,
    sourceRevision: 1,
    contractSequence: 0,
    context: given.context,
    sources: Object.freeze([first]),
    phase: 'DRAFT',
    proposal: null,
    confirmation: null,
    evidenceRefs: Object.freeze([]),
    actionCount: 0,
    pendingActionCount: 0,
  });
  return {
    task,
    install(): void {
      const entry = newEntry(task);
      const chat = held.chats.get(key) ?? { entries: [] };
      chat.entries.push(entry);
      // A draft joins the chat without becoming its selected task; a later SELECT can do that.
      if (type === 'CREATE') chat.selected = entry;
      held.chats.set(key, chat);
      held.entries.set(taskId, entry);
    },
  };
}

const sourceReceipt: Step = ({ task, event, entry, held }) => {
  const receipt = receipts.reduce(task, event, held.receiptView);
  return () => {
    held.sourceReceipts.set(receipt.receiptRef, receipt);
    // A receipt waits here until an event with the same reference brings it in another state.
    if (receipt.state === 'PENDING') entry.pendingReceipts.set(receipt.receiptRef, receipt);
    else entry.pendingReceipts.delete(receipt.receiptRef);
  };
};

const acceptance: Step = ({ task, event, held, sequence }) => {
  const reduced = held.acceptance.reduce(task, event.data, sequence, event.type);
  return () => held.acceptance.install(reduced);
};

/**
 * The change is worked out now, while it can still be refused, and put in place at install, when
 * the line is on disk.
 */
const ledger: Step = ({ task, event, held }) => {
  const reduced = held.ledger.reduce(task, event);
  return () => held.ledger.install(task, reduced);
};

const STEPS: Record<Exclude<TaskEventType, 'CREATE' | 'CREATE_DRAFT'>, Step> = {
  SOURCE_PREPARE: sourceReceipt,
  SOURCE_RESOLVE: sourceReceipt,
  USER_ACCEPTANCE_START: acceptance,
  USER_ACCEPTANCE: acceptance,
  REQUIREMENT_BLOCK: ledger,
  REQUIREMENT_SOURCE_PARTS: ledger,

  SOURCE({ task, event, held }) {
    const added = source(event.data);
    receipts.assertCapacity(task, held.receiptView.pending(task.taskId), added);
    const isKnown = task.sources.some((known) => receipts.isKnownAs(known, added));
    if (added.relation === 'INITIAL' || task.sources.length >= MAX_SOURCES || isKnown)
      fail('TASK_SOURCE_CONFLICT');
    task.sources = Object.freeze([...task.sources, added]);
    // Any other message joins the task and leaves plan and confirmation standing. A clarification
    // changes what was asked, so the task falls back to DRAFT and needs a new proposal and a new
    // yes.
    if (added.relation !== 'CLARIFICATION') return;
    Object.assign(task, {
      sourceRevision: task.sourceRevision + 1,
      proposal: null,
      confirmation: null,
      phase: 'DRAFT',
    });
  },

  PROPOSE({ task, event }) {
    const checked = plan(event.data, task.sources);
    // Counts from `contractSequence` and not from the last proposal, which a clarification sets to
    // null. After version 1 and a clarification the next proposal is still version 2.
    const version = task.contractSequence + 1;
    const proposal = {
      version,
      sourceRevision: task.sourceRevision,
      hash: proposalHash(task, version, checked),
      plan: checked,
    };
    // No phase is asked for, so a new proposal also takes an ACTIVE task back to PROPOSED and
    // drops its confirmation.
    Object.assign(task, {
      contractSequence: version,
      proposal: Object.freeze(proposal),
      confirmation: null,
      phase: 'PROPOSED',
    });
  },

  DECIDE({ task, event, entry, held }) {
    const confirmation = shaped<TaskConfirmation>(event.data, ['proposalHash', 'decision', 'receiptRef']);
    const { decision } = confirmation;
    text(confirmation.receiptRef, 128);
    // An answer fits only the proposal that stands now: a yes to version 1 that arrives after
    // version 2 is stale. So is a second answer to the same proposal, because the first has moved
    // the phase on.
    const isCurrent = task.phase === 'PROPOSED' && task.proposal?.hash === confirmation.proposalHash;
    if (!isCurrent || (decision !== 'ALLOW' && decision !== 'DENY')) fail('TASK_CONFIRMATION_STALE');
    task.confirmation = confirmation;
    task.phase = decision === 'ALLOW' ? 'ACTIVE' : 'DECLINED';
    // A refusal stays in the task with its proposal, but confirms no messages, so there is nothing
    // to install.
    if (decision === 'DENY') return undefined;
    return () => {
      // Holds the ids as they are at the yes; a message that joins later is not among them. They
      // are kept by proposal hash, so a newer version does not wipe out what an older one
      // confirmed.
      entry.confirmedSources.set(
        confirmation.proposalHash,
        new Set(task.sources.map(({ sourceId }) => sourceId)),
      );
      held.ledger.install(task);
    };
  },

  EVIDENCE_LINK({ task, event }) {
    const { contractHash, evidenceRef } = recordOf(event.data);
    // The task must be active, the link must name the current proposal, there must be room for one
    // more, and the reference must be new to this task.
    const fits =
      task.phase === 'ACTIVE' &&
      contractHash === task.proposal?.hash &&
      task.evidenceRefs.length < MAX_EVIDENCE_LINKS &&
      !task.evidenceRefs.some((known) => known.evidenceRef === evidenceRef);
    if (!fits) fail('TASK_EVIDENCE_LINK_INVALID');
    addLinks(task, [link(event.data, task)]);
  },

  ACTION_START({ task, event, entry, held }) {
    const start = actionStart(event.data, task);
    const { contractHash, sourceId, actionRef } = start;
    // A start needs the proposal that is confirmed now and a message that was confirmed with it. A
    // result below needs only the second, since the plan may have changed while the action ran.
    if (
      confirmedProposal(task)?.hash !== contractHash ||
      !held.wasConfirmed(task.taskId, contractHash, sourceId)
    )
      fail('TASK_ACTION_UNCONFIRMED');
    if (entry.starts.has(actionRef)) fail('TASK_ACTION_CONFLICT');
    task.pendingActionCount += 1;
    // `task.revision` is already the new one here. Tool actions leave `acceptanceRevision` where
    // it was.
    if (start.kind !== 'TOOL') task.acceptanceRevision = task.revision;
    return () => {
      entry.starts.set(actionRef, start);
      held.history.install(task, start, null);
    };
  },

  // A result counts under any confirmed version, and older journals hold results without a start.
  ACTION_RESULT({ task, event, entry, held }) {
    const result = actionRecord(event.data, task);
    if (!held.wasConfirmed(task.taskId, result.contractHash, result.sourceId))
      fail('TASK_ACTION_UNCONFIRMED');
    const start = entry.starts.get(result.actionRef);
    // One result for each action, and it must match the start if there is one.
    if (entry.results.has(result.actionRef) || (start && !sameStart(start, result)))
      fail('TASK_ACTION_CONFLICT');
    // Lowered only for a result with a start. One without, from an older journal, would take the
    // count below zero: it makes `actionCount` 1 and leaves this at 0.
    if (start) task.pendingActionCount -= 1;
    task.actionCount += 1;
    if (result.kind !== 'TOOL') task.acceptanceRevision = task.revision;
    return () => {
      entry.results.set(result.actionRef, result);
      held.history.install(task, null, result, start !== undefined);
    };
  },

  CHECK_RESULT({ task, event, entry, held, sequence }) {
    const { actionRef } = shaped<{ actionRef: string }>(event.data, ['actionRef', 'observation']);
    // A check needs a started action and is recorded once for it. The result may still be absent;
    // `verification` then gets undefined.
    if (!entry.starts.has(actionRef) || entry.verifications.has(actionRef))
      fail('TASK_VERIFICATION_ACTION_REQUIRED');
    const run = verification(event.data, task, entry.results.get(actionRef), sequence);
    addLinks(task, run.receipts.map(receiptLink));
    // The receipts of all tasks share one register, so a reference used by another task is a
    // conflict too. The links added above do no harm then, as the copy is thrown away.
    if (run.receipts.some(({ evidenceRef }) => held.checkReceipts.has(evidenceRef)))
      fail('TASK_VERIFICATION_CONFLICT');
    return () => {
      entry.verifications.set(actionRef, run);
      for (const receipt of run.receipts)
        held.checkReceipts.set(receipt.evidenceRef, { receipt, observation: run.observation });
    };
  },

  TASK_REVIEW({ task, event, held, sequence }) {
    const review = held.reviews.reduce(task, event.data, sequence);
    return () => held.reviews.install(review);
  },

  SELECT({ task, event, entry, held }) {
    record(event.data, ['context']);
    const key = contextKey((event.data as { context: TaskContext }).context);
    const chat = held.chats.get(key);
    // The context must be the task's own, so a task cannot be selected in another chat.
    if (!chat || key !== contextKey(task.context)) fail('TASK_FOREIGN_CONTEXT');
    // Apart from its revision the task stays as it is; what changes is the chat's choice.
    return () => {
      chat.selected = entry;
    };
  },
};
