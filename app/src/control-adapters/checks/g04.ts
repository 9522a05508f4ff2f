// Before a change: does the project have the same already? What is only named alike comes with the answer to the change.
import { firstTier, some, someUnread, structuralReasons } from './colours.ts';
import { createContextCheck } from './trace-check-frame.ts';

export const CHECK_REFS = Object.freeze({ DUPLICATE_BEFORE_CREATION: 'CHECK-G04-DUPLICATE-BEFORE-CREATION' });

export const REASON = Object.freeze({
  CREATION_WITHOUT_SEARCH: 'REASON-G04-CREATION-WITHOUT-SEARCH',
  SEARCH_FAILED: 'REASON-G04-CREATION-SEARCH-FAILED',
  COMPETING_OWNER: 'REASON-G04-COMPETING-OWNER-SAME-NAME',
  SECOND_DEFINITION: 'REASON-G04-SECOND-DEFINITION',
  RECEIPT_INCOMPLETE: 'REASON-G04-SEARCH-RECEIPT-INCOMPLETE',
  TEXT_OVERLAP: 'REASON-G04-TEXT-OVERLAP-CANDIDATE',
  NEW_OWNER_JUSTIFIED: 'REASON-G04-NEW-OWNER-JUSTIFIED',
  REUSE_OR_EXTEND_SELECTED: 'REASON-G04-REUSE-OR-EXTEND-SELECTED',
  CHECK_INCOMPLETE: 'REASON-G04-DUPLICATE-CHECK-INCOMPLETE',
  CHECK_UNKNOWN: 'REASON-G04-DUPLICATE-CHECK-UNKNOWN',
  EVIDENCE_FOREIGN: 'REASON-G04-DUPLICATE-EVIDENCE-FOREIGN',
});

const check = createContextCheck({
  checkRef: CHECK_REFS.DUPLICATE_BEFORE_CREATION,
  outcomeKind: 'G04_RAW_CHECK_OUTCOME',
  receiptKind: 'G04_CONTEXT_INPUT_RECEIPT',
  codePrefix: 'G04',
  reasons: structuralReasons(REASON),
  readColours(report, outcome) {
    const { siblingScanState: folder, searchReceiptState: receipt } = report;
    // Everything that is not an edit is treated as a creation, a new folder as well as a new file.
    const edit = report.proposalKind === 'EDIT';
    // Only a creation in a folder that can already hold siblings is judged by its neighbours. For
    // an edit, or with the parent missing or prepared, this stays false, and neither a sibling
    // count nor a failed folder scan can make the change RED.
    const inFolder = !edit && folder !== 'PARENT_MISSING' && folder !== 'PARENT_PREPARED';
    // A failed project search is RED for edits too, whereas a failed folder scan counts only for
    // creations. The rival name is left out after a failed scan, so that failure is not doubled by
    // a count nobody could take. Overlaps weigh only while unread: one found and one resolved
    // raises nothing. The two GREEN flags are opposites, so exactly one reason is given.
    return firstTier(outcome, {
      RED: {
        [REASON.SEARCH_FAILED]:
          (inFolder && folder === 'SCAN_FAILED') || report.definitionScanState === 'SCAN_FAILED',
        [REASON.COMPETING_OWNER]: inFolder && folder !== 'SCAN_FAILED' && some(report.sameNameSiblings),
        [REASON.SECOND_DEFINITION]: some(report.secondDefinitions),
        [REASON.CREATION_WITHOUT_SEARCH]: receipt === 'ABSENT' && some(report.receiptCandidates),
      },
      YELLOW: {
        [REASON.TEXT_OVERLAP]: someUnread(report.overlapCandidates, report.overlapCandidatesResolved),
        [REASON.RECEIPT_INCOMPLETE]:
          receipt === 'PRESENT' && someUnread(report.receiptCandidates, report.receiptCandidatesNamed),
      },
      GREEN: { [REASON.REUSE_OR_EXTEND_SELECTED]: edit, [REASON.NEW_OWNER_JUSTIFIED]: !edit },
    });
  },
});

export const judgeDuplicateBeforeCreation = check.judge;
