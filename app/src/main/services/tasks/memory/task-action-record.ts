/*
 * Keeps one turn's actions in memory and passes each start and result on to the ports that store
 * them. An action enters through `begin`, or through `prepare` and then `beginPrepared` when it
 * must stay bound to the plan that was confirmed at preparation. `finish` completes what was
 * begun, and `close` reports what is still open. All of them share one map from action reference
 * to start and result, and `status` derives its counts from that map. Starting needs a live turn
 * and a confirmed task that holds the turn's message, whereas finishing needs only the earlier
 * start.
 */
import { recordOf } from '../../../../shared/values.ts';
import { changeFingerprints } from '../../evidence/turn/attempt-targets.ts';
import { runClassOfAction } from '../../task-policy/task-verification-facts.ts';
import {
  ACTION_KINDS,
  ACTION_OUTCOMES,
  type ActionIdentity,
  type ActionKind,
  type ActionRecorder,
  type ActionResult,
  type ActionStart,
  type AttemptFacts,
  type BudgetMode,
  type TurnSignal,
} from '../contract/action-types.ts';
import {
  confirmedProposal,
  fail,
  hash,
  sameSource,
  type TaskAggregate,
  type TaskSource,
  text,
} from '../contract/task-contract.ts';
import type { AttemptScope } from './action-history.ts';

export { createActionHistory } from './action-history.ts';
export { actionRecord, actionStart } from './action-shapes.ts';

/**
 * Counts all actions of the turn, finished ones too, because entries are never taken out of the
 * map.
 */
const MAX_ACTIONS = 512;

/**
 * The optional ports may be left out: without them a missing note is skipped and a missing read
 * gives undefined.
 */
interface RecorderPorts {
  /** The task that the turn works on now. */
  readTask(): TaskAggregate | null | undefined;
  recordStart(taskId: string, start: ActionStart, requireNew: boolean, enforceBudget: BudgetMode): unknown;
  recordAction(taskId: string, result: ActionResult): unknown;
  noteOver?(actionRef: string): void;
  readAttempts?(taskId: string, kind: ActionKind, inputHash: string, scope: AttemptScope): AttemptFacts;
  noteAttempt?(taskId: string, signal: TurnSignal): void;
  readRecorded?(actionRef: string): ActionResult | null | undefined;
  readonly source: TaskSource;
  isAlive(): boolean;
  isSourceConfirmed(task: TaskAggregate): boolean;
}

/**
 * An entry without `result` is still pending. It keeps the task id from the start, so its result
 * goes to that task even if the turn has since moved to another.
 */
interface Held {
  readonly taskId: string;
  readonly start: ActionStart;
  result?: ActionResult;
}

/** Writes the start and the end of one turn's actions into the journal of its confirmed task. */
export function createActionRecorder(ports: RecorderPorts): ActionRecorder {
  const { source, isAlive } = ports;
  const { sourceId, engineId } = source;
  const actions = new Map<string, Held>();
  // Membership goes by object, not by content: a copy of an identity with equal fields is not
  // accepted.
  const issued = new WeakSet<ActionIdentity>();
  let recorded = 0;
  let recordingFailure = false;
  let changed = 0;

  // Asked afresh on each use, since the plan or the active task can change within a turn. The
  // contract hash is the hash of the confirmed proposal.
  function confirmedTask(): { taskId: string; contractHash: string } | undefined {
    const task = ports.readTask();
    const proposal = confirmedProposal(task);
    if (!task || !proposal || !task.sources.some((held) => sameSource(held, source))) return undefined;
    return ports.isSourceConfirmed(task) ? { taskId: task.taskId, contractHash: proposal.hash } : undefined;
  }

  // True means that the action is started and still open. A repeated call with the same kind and
  // input writes nothing and returns true until the result is in, then false; another kind or
  // input is a conflict.
  const begin: ActionRecorder['begin'] = (
    actionRef,
    kind,
    input,
    requireNew = false,
    enforceBudget = false,
  ) => {
    if (!isAlive()) return false;
    checkCall(actionRef, kind);
    const inputHash = hash(input);
    const held = actions.get(actionRef);
    if (held) {
      if (held.start.inputHash !== inputHash || held.start.kind !== kind) fail('TASK_ACTION_CONFLICT');
      return !held.result;
    }
    if (actions.size >= MAX_ACTIONS) fail('TASK_ACTION_LIMIT');
    const task = confirmedTask();
    if (!task) return false;
    const runClass = kind === 'COMMAND' ? runClassOfAction(kind, input) : undefined;
    const targetHashes = kind === 'FILE_CHANGE' ? changeFingerprints(input) : undefined;
    const start: ActionStart = {
      ...{ actionRef, contractHash: task.contractHash, sourceId, engineId, kind, inputHash },
      ...(runClass && { runClass }),
      ...(targetHashes && { targetHashes }),
    };
    // The start is written before the map learns of it. If the port throws, the action is not held
    // here, and a later call can try again.
    ports.recordStart(
      task.taskId,
      start,
      requireNew,
      enforceBudget === 'READ' ? 'READ' : enforceBudget === true,
    );
    actions.set(actionRef, { taskId: task.taskId, start });
    return true;
  };

  return {
    begin,

    // Binds the action to the present task, plan and input without writing anything. Only
    // `beginPrepared` records the start.
    prepare(actionRef, kind, input) {
      if (!isAlive()) return undefined;
      checkCall(actionRef, kind);
      const task = confirmedTask();
      if (!task) return undefined;
      const identity = Object.freeze({
        ...task,
        actionRef,
        sourceId,
        engineId,
        kind,
        inputHash: hash(input),
      });
      issued.add(identity);
      return identity;
    },

    // Where `begin` answers false, this throws, as the caller already holds an identity. The task,
    // the plan and the input hash must all be those of the preparation, and the reference must not
    // have been started yet.
    beginPrepared(identity, input, enforceBudget = false) {
      if (!issued.has(identity)) fail('TASK_ACTION_BINDING_UNKNOWN');
      if (!isAlive()) fail('TASK_TURN_CLOSED');
      const isOwn = (taskId?: string, contractHash?: string) =>
        taskId === identity.taskId && contractHash === identity.contractHash;
      const task = confirmedTask();
      if (!isOwn(task?.taskId, task?.contractHash)) fail('TASK_ACTION_BINDING_STALE');
      if (hash(input) !== identity.inputHash) fail('TASK_ACTION_CONFLICT');
      const held = actions.get(identity.actionRef);
      if (held)
        fail(
          isOwn(held.taskId, held.start.contractHash)
            ? 'TASK_ACTION_ALREADY_STARTED'
            : 'TASK_ACTION_BINDING_STALE',
        );
      const began = begin(identity.actionRef, identity.kind, input, true, enforceBudget);
      // Only now: after a failed write the same identity may try again.
      issued.delete(identity);
      return began;
    },

    // A stopped turn still records the results of what it began.
    finish(actionRef, outcome, summary) {
      if (!ACTION_OUTCOMES.includes(outcome)) fail('TASK_ACTION_RESULT');
      const resultHash = hash(summary);
      const impact = recordOf(summary).impact as
        | NonNullable<ActionResult['impactResult']>['impact']
        | undefined;
      const held = actions.get(actionRef);
      // An action this recorder did not begin is looked up through the port, so a contradictory
      // result is still refused.
      const earlier = held ? held.result : ports.readRecorded?.(actionRef);
      // The result's hash covers its impact too.
      if (earlier && (earlier.outcome !== outcome || earlier.resultHash !== resultHash))
        fail('TASK_ACTION_CONFLICT');
      if (earlier || !held) return false;
      const { kind } = held.start;
      const result = {
        ...held.start,
        outcome,
        resultHash,
        ...(impact != null && { impactResult: { resultHash, impact } }),
      };
      // Written first, noted second: after a failed write the action stays pending, and `finish`
      // can be called again.
      ports.recordAction(held.taskId, result);
      held.result = result;
      recorded += 1;
      // An UNKNOWN file change counts too, since the files may have been altered.
      if (kind === 'FILE_CHANGE' && (outcome === 'SUCCEEDED' || outcome === 'UNKNOWN')) changed += 1;
      return true;
    },

    attemptFacts(kind, input, scope) {
      if (!isAlive()) fail('TASK_TURN_CLOSED');
      if (!ACTION_KINDS.includes(kind)) fail('TASK_ACTION_RESULT');
      const targets = Array.isArray(scope?.targets) ? scope.targets : undefined;
      const task = confirmedTask();
      return task && ports.readAttempts?.(task.taskId, kind, hash(input), { targets, sourceId });
    },

    noteSignal(signal) {
      // Counted before the checks below, so a published change shows in `changeCount` even when
      // the turn is over or no task is confirmed.
      if (signal.published) changed += 1;
      const task = isAlive() ? confirmedTask() : undefined;
      if (!task) return;
      const changes = signal.published?.map((path) => ({ path }));
      ports.noteAttempt?.(
        task.taskId,
        changes ? { published: changeFingerprints({ changes }) ?? [] } : signal,
      );
    },

    changeCount: () => changed,

    // Nothing outlives its turn: the agent's program may have died in the middle of a step.
    close() {
      for (const [actionRef, { result }] of actions) if (!result) ports.noteOver?.(actionRef);
      // Stays set from here on: a result that arrives after `close` lowers the pending count but
      // does not clear this flag.
      if (actions.size > recorded) recordingFailure = true;
    },
    markIncomplete() {
      recordingFailure = true;
    },
    // A snapshot. With two actions begun and one finished it shows one pending and one recorded.
    status: () => Object.freeze({ pending: actions.size - recorded, recorded, recordingFailure }),
  };
}

function checkCall(actionRef: string, kind: ActionKind): void {
  text(actionRef, 256);
  if (!ACTION_KINDS.includes(kind)) fail('TASK_ACTION_RESULT');
}
