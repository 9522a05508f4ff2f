// Before a step: is it a failed call again with nothing changed, or a step into a loop nobody has explained?
import { firstTier, holding, some, structuralReasons } from './colours.ts';
import { createAttemptCheck } from './trace-check-frame.ts';

export const CHECK_REFS = Object.freeze({ ATTEMPT_BEFORE_STEP: 'CHECK-G09-ATTEMPT-BEFORE-STEP' });

export const REASON = Object.freeze({
  SAME_STRATEGY: 'REASON-G09-SAME-STRATEGY-WITHOUT-RCA',
  SECOND_FAILURE: 'REASON-G09-SECOND-FAILURE-REQUIRES-RCA',
  BOUND_KNOWN: 'REASON-G09-ATTEMPT-BOUND-KNOWN',
  STRATEGY_CHANGED: 'REASON-G09-STRATEGY-CHANGED-FROM-RCA',
  UNBOUNDED_LOOP: 'REASON-G09-UNBOUNDED-LOOP',
  RCA_FAILED: 'REASON-G09-RCA-FAILED-DECISION-REQUIRED',
  CHECK_INCOMPLETE: 'REASON-G09-ATTEMPT-CHECK-INCOMPLETE',
  CHECK_UNKNOWN: 'REASON-G09-ATTEMPT-CHECK-UNKNOWN',
  FOREIGN_ACTION: 'REASON-G09-ATTEMPT-FOREIGN-ACTION',
});

const check = createAttemptCheck({
  checkRef: CHECK_REFS.ATTEMPT_BEFORE_STEP,
  outcomeKind: 'G09_STEP_RAW_CHECK_OUTCOME',
  receiptKind: 'G09_ATTEMPT_INPUT_RECEIPT',
  codePrefix: 'G09_STEP',
  reasons: structuralReasons(REASON),
  readColours(report, outcome) {
    const exact = report.retryPermission === 'EXACT_ACTION';
    if (report.budgetState === 'EXCEEDED' && !exact) return outcome('RED', [REASON.UNBOUNDED_LOOP]);
    if (report.callEffect === 'READ') return outcome('GREEN', [REASON.BOUND_KNOWN]);

    const repeat = report.callState === 'REPEATED_AFTER_FAILURE' && report.progressSinceLastFailure === false;
    const changed = repeat && some(report.changesSinceLastFailure);
    const notes = { [REASON.BOUND_KNOWN]: true, [REASON.STRATEGY_CHANGED]: changed };
    if (exact) return outcome('GREEN', holding(notes));

    const nothingNew = !changed && report.newFactSinceLastFailure !== true;
    return firstTier(outcome, {
      RED: { [REASON.SAME_STRATEGY]: repeat && nothingNew },
      YELLOW: {
        [REASON.RCA_FAILED]: report.rootCauseState === 'FAILED_AFTER' && nothingNew,
        [REASON.SECOND_FAILURE]: report.rootCauseState === 'MISSING',
      },
      GREEN: notes,
    });
  },
});

export const judgeAttemptBeforeStep = check.judge;
