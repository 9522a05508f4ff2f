// What needs no task: a test, or a plain read, in a copy, after its card. It changes nothing and enters no task journal.
import { recordOf } from '../../../shared/values.ts';
import { fail, hash, text } from '../../core/task-values.ts';
import type { AttemptFacts } from '../tasks/contract/action-types.ts';

export interface UntaskedIdentity {
  readonly taskId: null;
  readonly actionRef: string;
  readonly contractHash: null;
  readonly sourceId: string;
  readonly engineId: string;
  readonly kind: 'COMMAND';
  readonly inputHash: string;
}

const EMPTY_HISTORY: AttemptFacts = Object.freeze({
  priorAttempts: 0,
  priorFailures: 0,
  progressSinceLastFailure: false,
  changesSinceLastFailure: null,
  newFactSinceLastFailure: null,
  rootCauseState: 'NOT_REQUIRED',
  callEffect: 'ACTION',
  budgetState: 'WITHIN',
  stepsInTurn: 0,
  failuresInTurn: 0,
  historyRevision: 0,
});

/** Stands in for the task's recorder of actions, for one turn. */
export function createUntaskedRecorder({
  sourceId,
  engineId,
}: {
  readonly sourceId: string;
  readonly engineId: string;
}) {
  return Object.freeze({
    prepare(actionRef: string, kind: string, input: unknown): UntaskedIdentity {
      text(actionRef, 256);
      if (kind !== 'COMMAND') return fail('TASK_ACTION_RESULT');
      return Object.freeze({
        taskId: null,
        actionRef,
        contractHash: null,
        sourceId,
        engineId,
        kind,
        inputHash: hash(input),
      });
    },
    beginPrepared: () => true,
    finish: () => true,
    markIncomplete() {},
  });
}

export const isUntasked = (identity: unknown): identity is UntaskedIdentity =>
  recordOf(identity).taskId === null;

/** The task memory keeps no attempts of such a run, whichever it is. */
export const untaskedHistory = (_identity?: unknown): AttemptFacts => EMPTY_HISTORY;
