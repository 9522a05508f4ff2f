// After a turn: was all of it seen, and did each step end with a known outcome?
import { firstTier, structuralReasons } from './colours.ts';
import { createTraceCheck } from './trace-check-frame.ts';

export const CHECK_REFS = Object.freeze({ TRACE: 'CHECK-G08-EXECUTION-TRACE' });

export const REASON = Object.freeze({
  TRUNCATED: 'REASON-G08-TRACE-TRUNCATED',
  CHANGE_AWAITING_USER: 'REASON-G08-TRACE-CHANGE-AWAITING-USER',
  STEP_UNKNOWN: 'REASON-G08-TRACE-STEP-UNKNOWN',
  CHECK_INCOMPLETE: 'REASON-G08-TRACE-CHECK-INCOMPLETE',
  CHECK_UNKNOWN: 'REASON-G08-TRACE-CHECK-UNKNOWN',
  FOREIGN_ACTION: 'REASON-G08-TRACE-FOREIGN-ACTION',
});

const check = createTraceCheck({
  checkRef: CHECK_REFS.TRACE,
  outcomeKind: 'G08_RAW_CHECK_OUTCOME',
  receiptKind: 'G08_TRACE_INPUT_RECEIPT',
  codePrefix: 'G08',
  reasons: structuralReasons(REASON),
  // Has no red and names no green reason, so a trace with nothing to remark is a bare GREEN,
  // failed or held steps included. Any completeness other than COMPLETE counts as truncated, so a
  // new state would be yellow. The yellows add up: a cut trace with one UNKNOWN step gives
  // TRUNCATED and STEP_UNKNOWN.
  readColours: ({ traceCompleteness, steps }, outcome) =>
    firstTier(outcome, {
      YELLOW: {
        [REASON.TRUNCATED]: traceCompleteness !== 'COMPLETE',
        [REASON.CHANGE_AWAITING_USER]: steps.some((step) => step.outcome === 'PROPOSED_AWAITING_USER'),
        [REASON.STEP_UNKNOWN]: steps.some((step) => step.outcome === 'UNKNOWN'),
      },
    }),
});

export const judgeExecutionTrace = check.judge;
