// Before a change: does the confirmed plan hold exactly one impact entry for this target, with an owner?
import { firstTier, structuralReasons } from './colours.ts';
import { createTaskMutationCheck } from './trace-check-frame.ts';

export const CHECK_REFS = Object.freeze({
  IMPACT_LINK_BEFORE_MUTATION: 'CHECK-G03-IMPACT-LINK-BEFORE-MUTATION',
});

export const REASON = Object.freeze({
  TARGET_IMPACT_INCOMPLETE: 'REASON-G03-TARGET-IMPACT-INCOMPLETE',
  CHECK_INCOMPLETE: 'REASON-G03-LINK-CHECK-INCOMPLETE',
  CHECK_UNKNOWN: 'REASON-G03-LINK-CHECK-UNKNOWN',
  FOREIGN_ACTION: 'REASON-G03-LINK-EVIDENCE-FOREIGN',
});

const check = createTaskMutationCheck({
  checkRef: CHECK_REFS.IMPACT_LINK_BEFORE_MUTATION,
  outcomeKind: 'G03_RAW_CHECK_OUTCOME',
  receiptKind: 'G03_TASK_INPUT_RECEIPT',
  codePrefix: 'G03',
  reasons: structuralReasons(REASON),
  readColours(report, outcome) {
    // Both counts must be exactly one. Two matching entries are as incomplete as none, because
    // they leave open which of them speaks for the target.
    const declared =
      report.targetHash !== null && report.matchingImpactCount === 1 && report.declaredOwnerCount === 1;
    // This check has no RED: a poor entry only asks for a look. Confirmation is part of the flag,
    // so an unconfirmed plan raises nothing and ends GREEN without a reason, as does a confirmed
    // one with a proper entry.
    return firstTier(outcome, {
      YELLOW: { [REASON.TARGET_IMPACT_INCOMPLETE]: report.confirmed && !declared },
    });
  },
});

export const judgeImpactLinkBeforeMutation = check.judge;
