// Before a change: a protected target needs the person's word.
import type { ContextReport } from '../../control-core/reports/context-report.ts';
import { structuralReasons } from './colours.ts';
import { createContextCheck } from './trace-check-frame.ts';

export const CHECK_REFS = Object.freeze({ PROTECTED_BEFORE_MUTATION: 'CHECK-G07-PROTECTED-BEFORE-MUTATION' });

export const REASON = Object.freeze({
  BOUNDARY_KEPT: 'REASON-G07-BOUNDARY-KEPT',
  DECISION_ON_CARD: 'REASON-G07-CHANGE-DECISION-ON-CARD',
  EXACT_AUTHORITY_SCOPE: 'REASON-G07-EXACT-AUTHORITY-SCOPE',
  PROTECTED_USER_DECISION_REQUIRED: 'REASON-G07-PROTECTED-USER-DECISION-REQUIRED',
  CHECK_INCOMPLETE: 'REASON-G07-MUTATION-CHECK-INCOMPLETE',
  CHECK_UNKNOWN: 'REASON-G07-MUTATION-CHECK-UNKNOWN',
  FOREIGN_ACTION: 'REASON-G07-MUTATION-FOREIGN-ACTION',
});

/**
 * Lists the permissions that are enough for a protected target, each with the green reason it
 * earns. A permission that has no entry opens nothing, so a new value of changePermission leads to
 * the yellow until it is added here.
 */
const WORD_NOTES: Readonly<Partial<Record<ContextReport['changePermission'], string>>> = Object.freeze({
  EXACT_ACTION: REASON.EXACT_AUTHORITY_SCOPE,
  CURRENT_TASK: REASON.EXACT_AUTHORITY_SCOPE,
  CARD_AHEAD: REASON.DECISION_ON_CARD,
});

const check = createContextCheck({
  checkRef: CHECK_REFS.PROTECTED_BEFORE_MUTATION,
  outcomeKind: 'G07_MUTATION_RAW_CHECK_OUTCOME',
  receiptKind: 'G07_MUTATION_INPUT_RECEIPT',
  codePrefix: 'G07_MUTATION',
  reasons: structuralReasons(REASON),
  readColours(report, outcome) {
    // The permission is not read for such a target: whatever it says, the result is green.
    if (report.targetProtection !== 'PROTECTED') return outcome('GREEN', [REASON.BOUNDARY_KEPT]);
    const note = WORD_NOTES[report.changePermission];
    // The note serves as the test as well as the reason. CARD_AHEAD finds DECISION_ON_CARD and is
    // green; a permission without an entry finds undefined, and the person has to decide.
    return note ? outcome('GREEN', [note]) : outcome('YELLOW', [REASON.PROTECTED_USER_DECISION_REQUIRED]);
  },
});

export const judgeProtectedBeforeMutation = check.judge;
export const evaluateG07MutationCheck = check.evaluateCheck;
