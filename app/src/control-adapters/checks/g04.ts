// Before a change: is there such a thing already, and has the turn weighed what the workspace found?
import type { ContextReport } from '../../control-core/reports/context-report.ts';
import { firstTier, lookedItself, some, someUnread, structuralReasons } from './colours.ts';
import { createContextCheck } from './trace-check-frame.ts';

export const CHECK_REFS = Object.freeze({ DUPLICATE_BEFORE_CREATION: 'CHECK-G04-DUPLICATE-BEFORE-CREATION' });

export const REASON = Object.freeze({
  CREATION_WITHOUT_SEARCH: 'REASON-G04-CREATION-WITHOUT-SEARCH',
  SEARCH_FAILED: 'REASON-G04-CREATION-SEARCH-FAILED',
  COMPETING_OWNER: 'REASON-G04-COMPETING-OWNER-SAME-NAME',
  SECOND_DEFINITION: 'REASON-G04-SECOND-DEFINITION',
  CANDIDATES_UNRESOLVED: 'REASON-G04-SEARCH-CANDIDATES-UNRESOLVED',
  SEARCH_UNFINISHED: 'REASON-G04-SEARCH-UNFINISHED',
  RECEIPT_INCOMPLETE: 'REASON-G04-SEARCH-RECEIPT-INCOMPLETE',
  TEXT_OVERLAP: 'REASON-G04-TEXT-OVERLAP-CANDIDATE',
  NEW_OWNER_JUSTIFIED: 'REASON-G04-NEW-OWNER-JUSTIFIED',
  REUSE_OR_EXTEND_SELECTED: 'REASON-G04-REUSE-OR-EXTEND-SELECTED',
  CHECK_INCOMPLETE: 'REASON-G04-DUPLICATE-CHECK-INCOMPLETE',
  CHECK_UNKNOWN: 'REASON-G04-DUPLICATE-CHECK-UNKNOWN',
  EVIDENCE_FOREIGN: 'REASON-G04-DUPLICATE-EVIDENCE-FOREIGN',
});

const hasUnreadCandidates = (report: ContextReport): boolean =>
  someUnread(report.similarNameSiblings, report.similarNameSiblingsRead) ||
  someUnread(report.namesakeFiles, report.namesakeFilesRead) ||
  someUnread(report.titleTwins, report.titleTwinsRead) ||
  someUnread(report.symbolNamesakes, report.symbolNamesakesRead);

/** A new document beside others of its kind, none of which the turn has read. */
const isLonelyDocument = (report: ContextReport): boolean =>
  report.homeLawState !== 'NOT_APPLICABLE' &&
  report.siblingScanState === 'SCANNED' &&
  some(report.kindSiblings) &&
  report.kindSiblingsRead === 0;

const check = createContextCheck({
  checkRef: CHECK_REFS.DUPLICATE_BEFORE_CREATION,
  outcomeKind: 'G04_RAW_CHECK_OUTCOME',
  receiptKind: 'G04_CONTEXT_INPUT_RECEIPT',
  codePrefix: 'G04',
  reasons: structuralReasons(REASON),
  readColours(report, outcome) {
    const { siblingScanState: folder, searchReceiptState: receipt } = report;
    const edit = report.proposalKind === 'EDIT';
    const inFolder = !edit && folder !== 'PARENT_MISSING' && folder !== 'PARENT_PREPARED';
    const looks = [report.namesakeScanState, report.symbolScanState, report.definitionScanState];
    return firstTier(outcome, {
      RED: {
        [REASON.SEARCH_FAILED]: (inFolder && folder === 'SCAN_FAILED') || looks.includes('SCAN_FAILED'),
        [REASON.COMPETING_OWNER]: inFolder && folder !== 'SCAN_FAILED' && some(report.sameNameSiblings),
        [REASON.SECOND_DEFINITION]: some(report.secondDefinitions),
        [REASON.CREATION_WITHOUT_SEARCH]: receipt === 'ABSENT' && some(report.receiptCandidates),
      },
      YELLOW: {
        [REASON.SEARCH_UNFINISHED]: looks.includes('SCAN_LIMIT') && !lookedItself(report),
        [REASON.CANDIDATES_UNRESOLVED]: hasUnreadCandidates(report) || isLonelyDocument(report),
        [REASON.TEXT_OVERLAP]: someUnread(report.overlapCandidates, report.overlapCandidatesResolved),
        [REASON.RECEIPT_INCOMPLETE]:
          receipt === 'PRESENT' && someUnread(report.receiptCandidates, report.receiptCandidatesNamed),
      },
      GREEN: { [REASON.REUSE_OR_EXTEND_SELECTED]: edit, [REASON.NEW_OWNER_JUSTIFIED]: !edit },
    });
  },
});

export const judgeDuplicateBeforeCreation = check.judge;
