// After a turn: did it leave new files or names that nothing uses, or changes that nothing could parse?
import { firstTier, structuralReasons } from './colours.ts';
import { createTurnQualityCheck } from './trace-check-frame.ts';

export const CHECK_REFS = Object.freeze({ QUALITY_AFTER_TURN: 'CHECK-G06-QUALITY-AFTER-TURN' });

export const REASON = Object.freeze({
  UNREACHABLE_TAIL: 'REASON-G06-UNREACHABLE-TAIL',
  ORPHAN_FILE: 'REASON-G06-TURN-ORPHAN-FILE',
  FILE_NOT_PARSED: 'REASON-G06-TURN-FILE-NOT-PARSED',
  SEARCH_UNFINISHED: 'REASON-G06-TURN-SEARCH-UNFINISHED',
  LEFT_CLEAN: 'REASON-G06-TURN-LEFT-CLEAN',
  CHECK_INCOMPLETE: 'REASON-G06-AFTER-TURN-CHECK-INCOMPLETE',
  CHECK_UNKNOWN: 'REASON-G06-AFTER-TURN-CHECK-UNKNOWN',
  EVIDENCE_FOREIGN: 'REASON-G06-AFTER-TURN-EVIDENCE-FOREIGN',
});

const check = createTurnQualityCheck({
  checkRef: CHECK_REFS.QUALITY_AFTER_TURN,
  outcomeKind: 'G06_AFTER_TURN_RAW_CHECK_OUTCOME',
  receiptKind: 'G06_TURN_QUALITY_INPUT_RECEIPT',
  codePrefix: 'G06_AFTER_TURN',
  reasons: structuralReasons(REASON),
  // A failed reference search is the one red here, and it hides the yellows: an orphan file beside
  // SCAN_FAILED gives RED with CHECK_INCOMPLETE alone. A search stopped at its limit is only a
  // yellow and stands beside the others, so one orphan file, one unparsed file, two unused names
  // and SCAN_LIMIT give all four reasons. LEFT_CLEAN has no condition of its own, so it must stay
  // in the lowest tier, which counts only when nothing above it holds.
  readColours: (report, outcome) =>
    firstTier(outcome, {
      RED: { [REASON.CHECK_INCOMPLETE]: report.referenceScanState === 'SCAN_FAILED' },
      YELLOW: {
        [REASON.UNREACHABLE_TAIL]: report.unusedNames > 0,
        [REASON.ORPHAN_FILE]: report.orphanFiles > 0,
        [REASON.FILE_NOT_PARSED]: report.unparsedFiles > 0,
        [REASON.SEARCH_UNFINISHED]: report.referenceScanState === 'SCAN_LIMIT',
      },
      GREEN: { [REASON.LEFT_CLEAN]: true },
    }),
});

export const judgeQualityAfterTurn = check.judge;
