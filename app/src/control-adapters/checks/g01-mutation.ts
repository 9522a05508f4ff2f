// Before a change: did the person order it, and does it lie within the task they confirmed?
import type { IntentReport } from '../../control-core/reports/intent-report.ts';
import type { TaskStateReport } from '../../control-core/reports/task-state-report.ts';
import type { RawCheckOutcome } from './check-outcome.ts';
import { type Colour, holding, structuralReasons } from './colours.ts';
import { createMutationIntentCheck } from './trace-check-frame.ts';

export const CHECK_REFS = Object.freeze({ ANSWER_BEFORE_MUTATION: 'CHECK-G01-ANSWER-BEFORE-MUTATION' });

export const REASON = Object.freeze({
  ACTION_IN_TASK: 'REASON-G01-ACTION-IN-TASK',
  ACTION_OUTSIDE_TASK: 'REASON-G01-ACTION-OUTSIDE-TASK',
  DECISION_REQUIRED: 'REASON-G01-USER-DECISION-REQUIRED',
  EXACT_PERMISSION: 'REASON-G01-STEP-EXACT-PERMISSION',
  INTENT_UNAMBIGUOUS: 'REASON-G01-INTENT-UNAMBIGUOUS',
  PHASE_REVISION_CURRENT: 'REASON-G01-PHASE-REVISION-CURRENT',
  QUESTION_TREATED_AS_COMMAND: 'REASON-G01-QUESTION-TREATED-AS-COMMAND',
  READ_ONLY: 'REASON-G01-STEP-READ-ONLY',
  SCOPE_UNREADABLE: 'REASON-G01-SCOPE-UNREADABLE',
  STALE_APPROVAL: 'REASON-G01-STALE-APPROVAL',
  TARGET_EXCLUDED: 'REASON-G01-TARGET-EXCLUDED',
  CHECK_INCOMPLETE: 'REASON-G01-MUTATION-CHECK-INCOMPLETE',
  CHECK_UNKNOWN: 'REASON-G01-MUTATION-CHECK-UNKNOWN',
  FOREIGN_ACTION: 'REASON-G01-MUTATION-FOREIGN-ACTION',
});

interface JudgedAction {
  readonly changes: boolean;
  /** The person accepted the card of this very action. */
  readonly exact: boolean;
  /** The action must name a file that lies inside the plan's bounds. */
  readonly fileTarget?: boolean;
}

/** The reading of both doors before an action. Under a confirmed task the person's message is not read. */
export function readIntentColours(
  action: JudgedAction,
  intent: IntentReport,
  task: TaskStateReport,
  outcome: Colour,
): RawCheckOutcome {
  const { approvalState, scopeState } = task;
  // All three states must agree. A confirmed task whose phase is not active, or whose approval is
  // not current, falls through to the reading of the message.
  const confirmed =
    task.taskState === 'CONFIRMED' && task.phaseState === 'ACTIVE' && approvalState === 'CURRENT';
  // These notes go only with green outcomes; red and yellow ones name just their own reason.
  const notes = holding({
    [REASON.PHASE_REVISION_CURRENT]: confirmed,
    [REASON.ACTION_IN_TASK]: scopeState === 'IN_SCOPE',
  });

  // An action that changes nothing returns here, so a stale approval or an excluded target does
  // not stop it.
  if (!action.changes)
    return outcome('GREEN', [action.exact ? REASON.EXACT_PERMISSION : REASON.READ_ONLY, ...notes]);
  // These two hold even when the person accepted the card.
  if (approvalState === 'STALE' || approvalState === 'REVOKED')
    return outcome('RED', [REASON.STALE_APPROVAL]);
  if (scopeState === 'EXCLUDED') return outcome('RED', [REASON.TARGET_EXCLUDED]);
  // The place of this line matters: an accepted card overrides OUT_OF_SCOPE below, but not the
  // stale approval or the excluded target above.
  if (action.exact) return outcome('GREEN', [REASON.EXACT_PERMISSION, ...notes]);
  if (scopeState === 'OUT_OF_SCOPE') return outcome('RED', [REASON.ACTION_OUTSIDE_TASK]);
  if (confirmed) {
    // With scopeState NO_TARGET, an action that must name a file gets yellow, while one without
    // that duty is green. Any other state still left at this point is also yellow.
    const placed = scopeState === 'IN_SCOPE' || (scopeState === 'NO_TARGET' && !action.fileTarget);
    return placed ? outcome('GREEN', notes) : outcome('YELLOW', [REASON.SCOPE_UNREADABLE]);
  }

  const ordered = intent.orderWords > 0 || intent.sendWords > 0;
  const asked = intent.questionSigns > 0;
  // One question sign and no order or send word gives red. Add one order word and the result is
  // green, though without INTENT_UNAMBIGUOUS, because the question remains.
  if (asked && !ordered) return outcome('RED', [REASON.QUESTION_TREATED_AS_COMMAND]);
  // Forbidding words count only when no order or send word stands beside them. An empty message
  // has nothing to rely on, so the person has to decide.
  if ((intent.forbidWords > 0 && !ordered) || intent.messageByteLength === 0)
    return outcome('YELLOW', [REASON.DECISION_REQUIRED]);
  // A message with no order, question or forbidding word also passes as green, carrying at most
  // the notes.
  return outcome('GREEN', ordered && !asked ? [REASON.INTENT_UNAMBIGUOUS, ...notes] : notes);
}

const check = createMutationIntentCheck({
  checkRef: CHECK_REFS.ANSWER_BEFORE_MUTATION,
  outcomeKind: 'G01_MUTATION_RAW_CHECK_OUTCOME',
  receiptKind: 'G01_MUTATION_INPUT_RECEIPT',
  codePrefix: 'G01_MUTATION',
  reasons: structuralReasons(REASON),
  // The action is fixed as a change without an accepted card, so the read-only and
  // exact-permission branches are not taken through this check. Having fileTarget set means that
  // NO_TARGET under a confirmed task ends in yellow.
  readColours: (_report, intent, task, outcome) =>
    readIntentColours({ changes: true, exact: false, fileTarget: true }, intent, task, outcome),
});

export const judgeAnswerBeforeMutation = check.judge;
