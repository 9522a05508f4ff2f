// What needs no task, after its card: a test or a plain read in a copy, and the restoring of a file. No task journal holds it.
import { recordOf } from '../../../shared/values.ts';
import { fail, hash, text } from '../../core/task-values.ts';
import type { AttemptFacts } from '../tasks/contract/action-types.ts';

type UntaskedKind = 'COMMAND' | 'FILE_CHANGE';

export interface UntaskedIdentity {
  readonly taskId: null;
  readonly actionRef: string;
  readonly contractHash: null;
  readonly sourceId: string;
  readonly engineId: string;
  readonly kind: UntaskedKind;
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
export function createUntaskedRecorder(
  { sourceId, engineId }: Pick<UntaskedIdentity, 'sourceId' | 'engineId'>,
  kind: UntaskedKind = 'COMMAND',
) {
  return Object.freeze({
    prepare(actionRef: string, asked: string, input: unknown): UntaskedIdentity {
      text(actionRef, 256);
      if (asked !== kind) return fail('TASK_ACTION_RESULT');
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
