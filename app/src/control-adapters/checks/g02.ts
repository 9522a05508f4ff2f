// Before a change: is the ledger of the confirmed plan whole, and does a requirement stand behind this target?
import { firstTier, structuralReasons } from './colours.ts';
import { createTaskMutationCheck } from './trace-check-frame.ts';

export const CHECK_REFS = Object.freeze({
  REQUIREMENT_LINK_BEFORE_MUTATION: 'CHECK-G02-REQUIREMENT-LINK-BEFORE-MUTATION',
});

export const REASON = Object.freeze({
  CONFIRMED_TARGET_REQUIREMENT: 'REASON-G02-CONFIRMED-TARGET-REQUIREMENT',
  CONFLICTS_RESOLVED: 'REASON-G02-REQUIREMENT-CONFLICTS-RESOLVED',
  CONFLICT_HIDDEN: 'REASON-G02-REQUIREMENT-CONFLICT-HIDDEN',
  COVERAGE_COMPLETE: 'REASON-G02-REQUIREMENT-COVERAGE-COMPLETE',
  MEANING_UNCLEAR: 'REASON-G02-REQUIREMENT-MEANING-UNCLEAR',
  REQUIREMENT_MISSING: 'REASON-G02-REQUIREMENT-MISSING',
  TARGET_REQUIREMENT_MISSING: 'REASON-G02-TARGET-REQUIREMENT-MISSING',
  CHECK_INCOMPLETE: 'REASON-G02-LINK-CHECK-INCOMPLETE',
  CHECK_UNKNOWN: 'REASON-G02-LINK-CHECK-UNKNOWN',
  FOREIGN_ACTION: 'REASON-G02-LINK-EVIDENCE-FOREIGN',
});

const check = createTaskMutationCheck({
  checkRef: CHECK_REFS.REQUIREMENT_LINK_BEFORE_MUTATION,
  outcomeKind: 'G02_RAW_CHECK_OUTCOME',
  receiptKind: 'G02_TASK_INPUT_RECEIPT',
  codePrefix: 'G02',
  reasons: structuralReasons(REASON),
  readColours(report, outcome) {
    // An unconfirmed plan has no ledger to hold the change against, so it passes without a reason.
    // Without this return such a report could fall into the YELLOW tier for its missing link.
    if (!report.confirmed) return outcome('GREEN', []);
    // A target without a hash counts as unlinked even if the link count is above zero. The flag
    // also keeps the two YELLOW reasons apart: with one unclear requirement and no hash, only the
    // missing link is named.
    const linked = report.targetHash !== null && report.linkedRequirementCount > 0;
    // The two flags fixed to true can stand because GREEN is reached only when no RED or YELLOW
    // flag is set. An uncovered requirement does not change the colour: a count of 1 merely drops
    // the coverage reason and leaves the other two.
    return firstTier(outcome, {
      RED: {
        [REASON.REQUIREMENT_MISSING]: report.uncoveredSourceCount > 0,
        [REASON.CONFLICT_HIDDEN]: report.hiddenConflictCount > 0,
      },
      YELLOW: {
        [REASON.TARGET_REQUIREMENT_MISSING]: !linked,
        [REASON.MEANING_UNCLEAR]: linked && report.unclearRequirementCount > 0,
      },
      GREEN: {
        [REASON.CONFIRMED_TARGET_REQUIREMENT]: true,
        [REASON.CONFLICTS_RESOLVED]: true,
        [REASON.COVERAGE_COMPLETE]: report.uncoveredRequirementCount === 0,
      },
    });
  },
});

export const judgeRequirementLinkBeforeMutation = check.judge;
