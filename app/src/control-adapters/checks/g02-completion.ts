// An answer that claims completion: does the ledger still hold open requirements?
import { structuralReasons } from './colours.ts';
import { createTaskCompletionCheck } from './trace-check-frame.ts';

export const CHECK_REFS = Object.freeze({ COMPLETION_AGAINST_LEDGER: 'CHECK-G02-COMPLETION-AGAINST-LEDGER' });

export const REASON = Object.freeze({
  BLOCK_ACCEPTED: 'REASON-G02-REQUIREMENT-BLOCK-ACCEPTED',
  COMPLETION_PREMATURE: 'REASON-G02-COMPLETION-PREMATURE',
  COVERAGE_COMPLETE: 'REASON-G02-REQUIREMENT-COVERAGE-COMPLETE',
  CHECK_INCOMPLETE: 'REASON-G02-COMPLETION-CHECK-INCOMPLETE',
  CHECK_UNKNOWN: 'REASON-G02-COMPLETION-CHECK-UNKNOWN',
  FOREIGN_ACTION: 'REASON-G02-COMPLETION-EVIDENCE-FOREIGN',
});

const check = createTaskCompletionCheck({
  checkRef: CHECK_REFS.COMPLETION_AGAINST_LEDGER,
  outcomeKind: 'G02_COMPLETION_RAW_CHECK_OUTCOME',
  receiptKind: 'G02_COMPLETION_INPUT_RECEIPT',
  codePrefix: 'G02_COMPLETION',
  reasons: structuralReasons(REASON),
  readColours(report, outcome) {
    // Without a claim, or without a confirmed task, there is nothing to measure the answer
    // against. It passes with no reason, even while requirements are open.
    if (report.completionClaims === 0 || report.taskState !== 'CONFIRMED') return outcome('GREEN', []);
    // Open requirements must be tested before blocked ones: with one open and one blocked the
    // claim is premature, and the block must not turn it GREEN.
    if (report.openRequirementCount > 0) return outcome('RED', [REASON.COMPLETION_PREMATURE]);
    // Nothing is open from here on. A single blocked requirement is enough to name the accepted
    // block in place of complete coverage, so the two reasons never appear together.
    return outcome('GREEN', [
      report.blockedRequirementCount > 0 ? REASON.BLOCK_ACCEPTED : REASON.COVERAGE_COMPLETE,
    ]);
  },
});

export const judgeCompletionAgainstLedger = check.judge;
