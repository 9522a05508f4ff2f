// Before a test, a build or a launch: only the confirmed plan's spent budget of runs holds it.
import { firstTier, structuralReasons } from './colours.ts';
import { createVerificationPlanCheck } from './trace-check-frame.ts';

export const CHECK_REFS = Object.freeze({ VERIFICATION_BEFORE_STEP: 'CHECK-G08-VERIFICATION-BEFORE-STEP' });

export const REASON = Object.freeze({
  AUTHORITY_REQUIRED: 'REASON-G08-VERIFICATION-AUTHORITY-REQUIRED',
  PLAN_ADMITTED: 'REASON-G08-PRECHECK-PLAN-ADMITTED',
  LIVE_PATH_ACCEPTED: 'REASON-G08-LIVE-PATH-ACCEPTED',
  CHECK_INCOMPLETE: 'REASON-G08-VERIFICATION-CHECK-INCOMPLETE',
  CHECK_UNKNOWN: 'REASON-G08-VERIFICATION-CHECK-UNKNOWN',
  FOREIGN_ACTION: 'REASON-G08-VERIFICATION-FOREIGN-ACTION',
});

const check = createVerificationPlanCheck({
  checkRef: CHECK_REFS.VERIFICATION_BEFORE_STEP,
  outcomeKind: 'G08_VERIFICATION_RAW_CHECK_OUTCOME',
  receiptKind: 'G08_VERIFICATION_INPUT_RECEIPT',
  codePrefix: 'G08_VERIFICATION',
  reasons: structuralReasons(REASON),
  readColours(report, outcome) {
    // A step that runs nothing is green even when the budget is spent.
    if (report.runClass === 'NONE') return outcome('GREEN', []);
    const exact = report.exactPermission === 'EXACT_ACTION';
    // Without a confirmed plan no budget can hold the run, so this path is green whatever the
    // permission. The note is given only for a TEST under the exact permission; a BUILD under the
    // same one is green without a reason.
    if (report.planState !== 'CONFIRMED')
      return outcome('GREEN', exact && report.runClass === 'TEST' ? [REASON.PLAN_ADMITTED] : []);
    // A spent budget gives way only to EXACT_ACTION; a REPLAYED answer leaves it yellow. A launch
    // with the budget spent, the exact permission and NOT_ADMITTED is green with
    // LIVE_PATH_ACCEPTED alone.
    return firstTier(outcome, {
      YELLOW: { [REASON.AUTHORITY_REQUIRED]: report.runBudgetState === 'EXHAUSTED' && !exact },
      GREEN: {
        [REASON.PLAN_ADMITTED]: report.runAdmission === 'ADMITTED',
        [REASON.LIVE_PATH_ACCEPTED]: report.runClass === 'APP_LAUNCH',
      },
    });
  },
});

export const judgeVerificationBeforeStep = check.judge;
