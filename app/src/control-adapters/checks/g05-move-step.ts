// Before a step that moves or removes documents: where do they land, and which links lose their target?
import { firstTier, structuralReasons } from './colours.ts';
import { createDocumentMoveCheck } from './trace-check-frame.ts';

export const CHECK_REFS = Object.freeze({ MOVE_BEFORE_STEP: 'CHECK-G05-DOCUMENT-MOVE-BEFORE-STEP' });

/**
 * The first six codes are the same as in g05.ts, so one finding reads alike in both checks. The
 * last three carry MOVE and belong to this check alone.
 */
export const REASON = Object.freeze({
  HOME_UNKNOWN: 'REASON-G05-HOME-SCAN-FAILED',
  LINK_LOSS: 'REASON-G05-DOCUMENT-LINK-LOSS',
  WRONG_HOME: 'REASON-G05-DOCUMENT-WRONG-HOME',
  PLACEMENT_UNCLEAR: 'REASON-G05-DOCUMENT-PLACEMENT-UNCLEAR',
  ONE_HOME_ONE_OWNER: 'REASON-G05-ONE-HOME-ONE-OWNER',
  GRAPH_CONSISTENT: 'REASON-G05-DOCUMENT-GRAPH-CONSISTENT',
  LIFECYCLE_UNCLEAR: 'REASON-G05-DOCUMENT-LIFECYCLE-UNCLEAR',
  SEARCH_UNFINISHED: 'REASON-G05-HOME-SEARCH-UNFINISHED',
  CHECK_INCOMPLETE: 'REASON-G05-MOVE-CHECK-INCOMPLETE',
  CHECK_UNKNOWN: 'REASON-G05-MOVE-CHECK-UNKNOWN',
  EVIDENCE_FOREIGN: 'REASON-G05-MOVE-EVIDENCE-FOREIGN',
});

const check = createDocumentMoveCheck({
  checkRef: CHECK_REFS.MOVE_BEFORE_STEP,
  outcomeKind: 'G05_MOVE_RAW_CHECK_OUTCOME',
  receiptKind: 'G05_DOCUMENT_MOVE_INPUT_RECEIPT',
  codePrefix: 'G05_MOVE',
  reasons: structuralReasons(REASON),
  // A link scan has three outcomes here. SCAN_FAILED is RED. SCAN_LIMIT is YELLOW only while the
  // turn has no reads; after one it passes, yet the consistent graph is not claimed, since that
  // needs SCANNED. The single home is claimed only if moves exceed deletions, because a deleted
  // document lands nowhere: two moves that are both deletions leave that reason out.
  readColours: (report, outcome) =>
    firstTier(outcome, {
      RED: {
        [REASON.WRONG_HOME]: report.misplacedMoves > 0,
        [REASON.LINK_LOSS]: report.danglingLinks > 0,
        [REASON.HOME_UNKNOWN]: report.linkScanState === 'SCAN_FAILED',
      },
      YELLOW: {
        [REASON.PLACEMENT_UNCLEAR]: report.unplacedMoves > 0,
        [REASON.LIFECYCLE_UNCLEAR]: report.unindexedArchives > 0,
        [REASON.SEARCH_UNFINISHED]: report.linkScanState === 'SCAN_LIMIT' && report.readsInTurn === 0,
      },
      GREEN: {
        [REASON.ONE_HOME_ONE_OWNER]: report.moves > report.deletions,
        [REASON.GRAPH_CONSISTENT]: report.linkScanState === 'SCANNED',
      },
    }),
});

export const judgeDocumentMoveBeforeStep = check.judge;
