// Before a change: has this turn read what it changes, as it stands now?
import type { ContextReport } from '../../control-core/reports/context-report.ts';
import { firstTier, structuralReasons } from './colours.ts';
import { createContextCheck } from './trace-check-frame.ts';

export const CHECK_REFS = Object.freeze({ CONTEXT_BEFORE_MUTATION: 'CHECK-G10-CONTEXT-BEFORE-MUTATION' });

export const REASON = Object.freeze({
  AREA_BRIEF_SERVED: 'REASON-G10-AREA-BRIEF-SERVED',
  AREA_BRIEF_UNREAD: 'REASON-G10-AREA-BRIEF-UNREAD',
  FILE_NOT_READ: 'REASON-G10-CONTEXT-INCOMPLETE-FILE-NOT-READ',
  FRAGMENT_UNREAD: 'REASON-G10-CONTEXT-INCOMPLETE-FRAGMENT-UNREAD',
  STALE: 'REASON-G10-CONTEXT-STALE',
  OWNERS_LOADED: 'REASON-G10-REQUIRED-OWNERS-LOADED',
  READ_REVISION_UNKNOWN: 'REASON-G10-READ-REVISION-UNKNOWN',
  RECOVERY_COMPLETE: 'REASON-G10-RECOVERY-PACKET-COMPLETE',
  RECOVERY_REQUIRED: 'REASON-G10-RECOVERY-PACKET-REQUIRED',
  REVISION_CURRENT: 'REASON-G10-CONTEXT-REVISION-CURRENT',
  CHECK_INCOMPLETE: 'REASON-G10-CONTEXT-CHECK-INCOMPLETE',
  CHECK_UNKNOWN: 'REASON-G10-CONTEXT-CHECK-UNKNOWN',
  EVIDENCE_FOREIGN: 'REASON-G10-CONTEXT-EVIDENCE-FOREIGN',
});

function readFaults({ targetReadState, revisionState, fragmentWithinReadPortion }: ContextReport) {
  const read = targetReadState !== 'NOT_READ';
  return {
    [REASON.FILE_NOT_READ]: !read,
    [REASON.READ_REVISION_UNKNOWN]: read && revisionState === 'UNKNOWN',
    [REASON.STALE]: revisionState === 'STALE',
    [REASON.FRAGMENT_UNREAD]: read && revisionState !== 'UNKNOWN' && !fragmentWithinReadPortion,
  };
}

const check = createContextCheck({
  checkRef: CHECK_REFS.CONTEXT_BEFORE_MUTATION,
  outcomeKind: 'G10_RAW_CHECK_OUTCOME',
  receiptKind: 'G10_CONTEXT_INPUT_RECEIPT',
  codePrefix: 'G10',
  reasons: structuralReasons(REASON),
  readColours(report, outcome) {
    const edit = report.proposalKind === 'EDIT';
    return firstTier(outcome, {
      RED: edit ? readFaults(report) : {},
      YELLOW: {
        [REASON.RECOVERY_REQUIRED]: report.recoveryState === 'INCOMPLETE',
        [REASON.AREA_BRIEF_UNREAD]: report.areaBriefState === 'UNREAD',
      },
      GREEN: {
        [REASON.OWNERS_LOADED]: true,
        [REASON.REVISION_CURRENT]: edit && report.revisionState === 'CURRENT',
        [REASON.RECOVERY_COMPLETE]: report.recoveryState === 'COMPLETE',
        [REASON.AREA_BRIEF_SERVED]: report.areaBriefState === 'SERVED',
      },
    });
  },
});

export const judgeContextBeforeMutation = check.judge;
export const admitContextInput = check.admit;
export const evaluateG10Check = check.evaluateCheck;
