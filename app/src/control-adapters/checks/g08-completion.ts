// An answer that claims completion: does it stand on the receipts of the confirmed task?
import { firstTier, structuralReasons } from './colours.ts';
import { createTaskCompletionCheck } from './trace-check-frame.ts';

export const CHECK_REFS = Object.freeze({ TASK_COMPLETION: 'CHECK-G08-TASK-COMPLETION' });

export const REASON = Object.freeze({
  WITHOUT_RESULT: 'REASON-G08-COMPLETION-WITHOUT-RESULT',
  WITHOUT_USER_PATH: 'REASON-G08-COMPLETION-WITHOUT-USER-PATH',
  WITHOUT_REVIEW: 'REASON-G08-COMPLETION-WITHOUT-REVIEW',
  STALE_EVIDENCE: 'REASON-G08-STALE-VERIFICATION-EVIDENCE',
  OPEN_FINDING: 'REASON-G08-OPEN-HIGH-MEDIUM-FINDING',
  EVIDENCE_REQUIRED: 'REASON-G08-COMPLETION-EVIDENCE-REQUIRED',
  POSTRESULT_COMPLETE: 'REASON-G08-POSTRESULT-EVIDENCE-COMPLETE',
  LIVE_PATH_ACCEPTED: 'REASON-G08-LIVE-PATH-ACCEPTED',
  CHECK_INCOMPLETE: 'REASON-G08-COMPLETION-CHECK-INCOMPLETE',
  CHECK_UNKNOWN: 'REASON-G08-COMPLETION-CHECK-UNKNOWN',
  FOREIGN_ACTION: 'REASON-G08-COMPLETION-FOREIGN-ACTION',
});

const check = createTaskCompletionCheck({
  checkRef: CHECK_REFS.TASK_COMPLETION,
  outcomeKind: 'G08_COMPLETION_RAW_CHECK_OUTCOME',
  receiptKind: 'G08_COMPLETION_INPUT_RECEIPT',
  codePrefix: 'G08_COMPLETION',
  reasons: structuralReasons(REASON),
  readColours(report, outcome) {
    // Without a confirmed task or a claim there is nothing to prove, so even a failed check is
    // green when completionClaims is 0. The empty list keeps this apart from a green that rests on
    // receipts.
    if (report.taskState !== 'CONFIRMED' || report.completionClaims === 0) return outcome('GREEN', []);
    const { checkState, acceptanceState, reviewState } = report;
    // The task takes no acceptance and no review while an action is unsettled, so neither can be asked for yet.
    const settled = report.actionState === 'SETTLED';
    // A missing, failed or stale check and an open finding are red at any time; a missing or
    // lapsed acceptance or review is red only once settled. So a lapsed review beside an UNKNOWN
    // actionState is yellow through !settled, and the same review is red with STALE_EVIDENCE when
    // the actions are settled. An unknown check with acceptance and review both missing gives
    // those two reds, and its own yellow is dropped. LIVE_PATH_ACCEPTED needs GIVEN; without it
    // the green carries POSTRESULT_COMPLETE alone.
    return firstTier(outcome, {
      RED: {
        [REASON.WITHOUT_RESULT]: checkState === 'MISSING' || checkState === 'FAILED',
        [REASON.WITHOUT_USER_PATH]: settled && acceptanceState === 'MISSING',
        [REASON.WITHOUT_REVIEW]: settled && reviewState === 'MISSING',
        [REASON.STALE_EVIDENCE]:
          checkState === 'STALE' || (settled && (acceptanceState === 'LAPSED' || reviewState === 'LAPSED')),
        [REASON.OPEN_FINDING]: report.findingState === 'OPEN',
      },
      YELLOW: { [REASON.EVIDENCE_REQUIRED]: checkState === 'UNKNOWN' || !settled },
      GREEN: { [REASON.POSTRESULT_COMPLETE]: true, [REASON.LIVE_PATH_ACCEPTED]: acceptanceState === 'GIVEN' },
    });
  },
});

export const judgeTaskCompletion = check.judge;
