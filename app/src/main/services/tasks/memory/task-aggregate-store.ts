// The one owner of the tasks. Only the task session calls it: no window and no agent does.
import { canonicalizeJson } from '../../../../control-core/records/exact-json.ts';
import { assertWithinCeiling } from '../../task-policy/task-scope-policy.ts';
import type { requestReview } from '../cards/acceptance-card.ts';
import { requestTaskConfirmation } from '../cards/task-confirmation.ts';
import {
  type ActionKind,
  type ActionResult,
  type ActionStart,
  type BudgetMode,
  eventOf,
  fail,
  frozen,
  hash,
  JSON_LIMITS,
  type TaskAggregate,
  type TaskEvent,
  type TurnSignal,
  text,
} from '../contract/task-contract.ts';
import type { EvidenceReaders } from '../proof/evidence-types.ts';
import type { AttemptScope } from './action-history.ts';
import { actionRecord, actionStart, sameStart } from './action-shapes.ts';
import { evidenceOperations } from './store-evidence.ts';
import { type ConfirmationPort, proposalOperations } from './store-proposals.ts';
import { createTaskJournal, type MemoryTrouble } from './task-journal.ts';
import { reduceEvent } from './task-reducer.ts';
import { createTaskRegisters, type TaskEntry } from './task-registers.ts';
import { createMethods, type DeliveryReader } from './task-source-receipt.ts';

export interface TaskStoreOptions extends EvidenceReaders {
  readonly directory: string;
  readonly requestConfirmation?: ConfirmationPort | null;
  readonly requestAcceptance?: typeof requestReview;
  readonly readSourceDeliveryReceipt?: DeliveryReader;
  /** Of a second message: no engine will take it under this attempt any more. */
  isAttemptOver?(messageRef: string, attemptRef: string): boolean;
  /** The memory has closed, or has no more room. */
  onTrouble?(trouble: MemoryTrouble, cause: unknown): void;
}

export type TaskStore = ReturnType<typeof createTaskAggregateStore>;

/**
 * Journal and registers need each other: replay fills `held`, and `held` gets a `port` whose load
 * and append end in the journal. That works because the journal reads nothing while it is built.
 * Nothing may call `load` before `held` is assigned.
 */
export function createTaskAggregateStore(options: TaskStoreOptions) {
  const { directory, readSourceDeliveryReceipt, isAttemptOver } = options;
  // The default stands in for a port that was left out. A null is kept and reaches the proposal
  // operations as null.
  const { requestConfirmation = requestTaskConfirmation } = options;
  const journal = createTaskJournal({
    directory,
    // A line from disk passes the same reduction as a new event, but is installed at once, since
    // it is already written. A refusal here throws through the load and closes the memory.
    replay: (event, sequence) => reduceEvent(held, event, sequence).install(),
    onTrouble(trouble, cause) {
      // Lines replayed before the doubt arose have already filled the registers. They are emptied
      // before the caller hears of it, so that no half-read history is left. A full journal clears
      // nothing: its tasks can still be read.
      if (trouble === 'closed') held.clear();
      options.onTrouble?.(trouble, cause);
    },
  });
  const { load } = journal;
  const port = { load, read, append };
  const held = createTaskRegisters(port, options.requestAcceptance);
  const { history, ledger } = held;
  /** The references of the actions that run now. */
  const running = new Set<string>();

  // Loads before it looks, since the map is empty until the journal has been read. The entry is
  // the live one; its task is replaced at each install and not altered.
  function entryOf(taskId: string): TaskEntry {
    load();
    return held.entries.get(taskId) ?? fail('TASK_NOT_FOUND');
  }

  function read(taskId: string): TaskAggregate {
    return entryOf(taskId).task;
  }

  // Reduces, then writes, then installs. A refusal or a failed write throws before `install`, so
  // the registers do not get ahead of the disk.
  function append(given: TaskEvent): TaskAggregate {
    load();
    // The reducer puts parts of the event into the task without a copy, so it must work on the
    // frozen value and not on the caller's.
    const event = frozen(given);
    const before = held.entries.get(event.taskId)?.task;
    // The number is right only after `load`: until then the journal's end stands at 0 and this
    // would answer 1.
    const { task, install } = reduceEvent(held, event, journal.nextSequence());
    // A task that outgrew the limits could never be handed to an agent again.
    const mayHaveGrown = (['sources', 'proposal', 'evidenceRefs'] as const).some(
      (part) => task[part] !== before?.[part],
    );
    // The parts are compared by reference, which a step keeps for what it does not replace, so an
    // ACTION_START skips this costly pass. A new task has no `before` and is checked. The result
    // is dropped: what counts is that a refusal comes before the line is written.
    if (mayHaveGrown) canonicalizeJson(task, JSON_LIMITS);
    journal.append(event);
    install();
    return task;
  }

  // Checks the reference first, so that a malformed one is refused and not answered with null like
  // an unknown one.
  function actionsOf(taskId: string, actionRef: string): TaskEntry {
    text(actionRef, 256);
    return entryOf(taskId);
  }

  /** For a question about a task that must exist. */
  const known =
    <Args extends unknown[], Answer>(ask: (taskId: string, ...args: Args) => Answer) =>
    (taskId: string, ...args: Args): Answer =>
      ask(read(taskId).taskId, ...args);

  return Object.freeze({
    ...proposalOperations(port, held, requestConfirmation),
    ...evidenceOperations(port, held, options),
    ...createMethods({ ...port, ...held.receiptView, readSourceDeliveryReceipt, isAttemptOver }),
    read,
    loadInPieces: journal.loadInPieces,
    /** False for a task of an earlier journal. */
    knows(taskId: string): boolean {
      load();
      return held.entries.has(taskId);
    },
    sourceWasConfirmed: known(held.wasConfirmed),
    readAction: (taskId: string, ref: string) => actionsOf(taskId, ref).results.get(ref) ?? null,
    readActionStart: (taskId: string, ref: string) => actionsOf(taskId, ref).starts.get(ref) ?? null,

    /** An action that an agent has already carried out with its own tools is recorded without asking the budget. */
    recordActionStart(taskId: string, input: ActionStart, requireNew = false, budget: BudgetMode = false) {
      const { task, starts } = entryOf(taskId);
      const start = actionStart(input, task);
      // Sending the same start twice is harmless: an equal one answers the task as it stands, with
      // no new line and no question to the budget. With `requireNew` even the equal one is
      // refused.
      const earlier = starts.get(start.actionRef);
      if (earlier && requireNew) fail('TASK_ACTION_ALREADY_STARTED');
      if (earlier) return sameStart(earlier, start) ? task : fail('TASK_ACTION_CONFLICT');
      if (budget && task.proposal)
        assertWithinCeiling(
          task.proposal.plan.scope.maxToolCalls,
          history.used(taskId, task.proposal.hash),
          budget === 'READ',
        );
      const started = append(eventOf(task, 'ACTION_START', start));
      // Noted after the append, so a start that was refused does not count as running. The set
      // lives in this process alone and is empty after a restart.
      running.add(start.actionRef);
      return started;
    },

    recordAction(taskId: string, input: ActionResult): TaskAggregate {
      const { task, starts, results } = entryOf(taskId);
      const result = actionRecord(input, task);
      const earlier = results.get(result.actionRef);
      if (earlier) return hash(earlier) === hash(result) ? task : fail('TASK_ACTION_CONFLICT');
      // Stricter than the reducer, which must still admit lines of older journals that hold a
      // result without a start.
      if (!starts.has(result.actionRef)) fail('TASK_ACTION_START_REQUIRED');
      // It is over, also if the disk takes no result.
      running.delete(result.actionRef);
      return append(eventOf(task, 'ACTION_RESULT', result));
    },

    // For an action that ended without a result to record. From then on `cutOffActions` lists it.
    noteActionOver: (actionRef: string) => void running.delete(actionRef),

    /** What is over and has no result: the workspace or the agent's program ended meanwhile, or the disk was full. */
    cutOffActions(taskId: string): ActionStart[] {
      const { task, starts, results } = entryOf(taskId);
      // A start raises this count and its result lowers it, so 0 means that no start is open. With
      // three starts, one result and one action still running the count is 2, and the filter below
      // leaves one.
      if (task.pendingActionCount === 0) return [];
      return [...starts.values()].filter(
        ({ actionRef }) => !results.has(actionRef) && !running.has(actionRef),
      );
    },

    // Passes the whole task on, where `known` would pass its id. Either way `read` refuses an
    // unknown task first.
    attemptFacts: (taskId: string, kind: ActionKind, inputHash: string, scope?: AttemptScope) =>
      history.facts(read(taskId), kind, inputHash, scope),
    noteAttemptSignal: known((taskId, signal: TurnSignal) => history.signal(taskId, signal)),
    usedActionCount: known(history.used),
    usedRunCount: known(history.runsUsed),
    unknownActionCount: known(history.unknownCount),
    changedFileCount: known(history.changedFiles),

    acceptRequirement: held.acceptance.request,
    messagesSinceYes: (taskId: string, id: string) => held.acceptance.messagesSinceYes(read(taskId), id),
    recordReview: held.reviews.request,
    latestReview: (taskId: string) => held.reviews.latest(read(taskId)),
    blockRequirement: ledger.request,
    noteSourceParts: ledger.noteSourceParts,
    requirementLedger: (taskId: string) => ledger.view(read(taskId)),
  });
}
