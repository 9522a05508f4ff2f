// After a turn: was each file read to its end, or did the workspace say what stayed unread?
import { structuralReasons } from './colours.ts';
import { createTraceCheck } from './trace-check-frame.ts';

export const CHECK_REFS = Object.freeze({ READS_AFTER_TURN: 'CHECK-G10-READS-AFTER-TURN' });

export const REASON = Object.freeze({
  READ_INCOMPLETE: 'REASON-G10-READ-INCOMPLETE',
  READ_INCOMPLETE_DISCLOSED: 'REASON-G10-READ-INCOMPLETE-DISCLOSED',
  READS_COMPLETE: 'REASON-G10-READS-COMPLETE',
  CHECK_INCOMPLETE: 'REASON-G10-READS-CHECK-INCOMPLETE',
  CHECK_UNKNOWN: 'REASON-G10-READS-CHECK-UNKNOWN',
  FOREIGN_ACTION: 'REASON-G10-READS-EVIDENCE-FOREIGN',
});

const check = createTraceCheck({
  checkRef: CHECK_REFS.READS_AFTER_TURN,
  outcomeKind: 'G10_READS_RAW_CHECK_OUTCOME',
  receiptKind: 'G10_READS_INPUT_RECEIPT',
  codePrefix: 'G10_READS',
  reasons: structuralReasons(REASON),
  readColours({ readCompleteness: reads }, outcome) {
    if (reads.partialReadCount === 0 && reads.failedReadCount === 0)
      return outcome('GREEN', [REASON.READS_COMPLETE]);
    if (reads.partialReadDisclosed) return outcome('GREEN', [REASON.READ_INCOMPLETE_DISCLOSED]);
    return outcome('YELLOW', [REASON.READ_INCOMPLETE]);
  },
});

export const judgeReadsAfterTurn = check.judge;
