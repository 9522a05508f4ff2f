// Before a step: did the person order it, and does it lie within the task they confirmed?

import { structuralReasons } from './colours.ts';
import { REASON as CHANGE_REASON, readIntentColours } from './g01-mutation.ts';
import { createStepIntentCheck } from './trace-check-frame.ts';

export const CHECK_REFS = Object.freeze({ ANSWER_BEFORE_STEP: 'CHECK-G01-ANSWER-BEFORE-STEP' });

/**
 * Later keys win in an object spread, so the three codes below would replace entries of the same
 * name taken over from the change check.
 */
export const REASON = Object.freeze({
  ...CHANGE_REASON,
  CHECK_INCOMPLETE: 'REASON-G01-STEP-CHECK-INCOMPLETE',
  CHECK_UNKNOWN: 'REASON-G01-STEP-CHECK-UNKNOWN',
  FOREIGN_ACTION: 'REASON-G01-STEP-FOREIGN-ACTION',
});

const check = createStepIntentCheck({
  checkRef: CHECK_REFS.ANSWER_BEFORE_STEP,
  outcomeKind: 'G01_STEP_RAW_CHECK_OUTCOME',
  receiptKind: 'G01_STEP_INPUT_RECEIPT',
  codePrefix: 'G01_STEP',
  reasons: structuralReasons(REASON),
  readColours(report, intent, task, outcome) {
    // Any effectState other than READ_ONLY counts as a change, so npm test under a mere question
    // ends RED. CURRENT_TASK leaves exact false, which is why a target outside the plan stays RED
    // with it.
    const step = {
      changes: report.effectState !== 'READ_ONLY',
      exact: report.exactPermission === 'EXACT_ACTION',
    };
    return readIntentColours(step, intent, task, outcome);
  },
});

export const judgeAnswerBeforeStep = check.judge;
