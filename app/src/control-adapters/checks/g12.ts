// After a turn: did it do more than the assignment needs, in the opinion of the local meaning judge?
import { structuralReasons } from './colours.ts';
import { createTurnDuplicateCheck } from './trace-check-frame.ts';

export const CHECK_REFS = Object.freeze({ SCOPE: 'CHECK-G12-SCOPE-BOUNDARY' });

export const REASON = Object.freeze({
  EXCESS_WORK: 'REASON-G12-EXCESS-WORK-OPINION',
  NO_NEW_AUTHORITY: 'REASON-G12-NO-NEW-AUTHORITY',
  CHECK_INCOMPLETE: 'REASON-G12-SCOPE-CHECK-INCOMPLETE',
  CHECK_UNKNOWN: 'REASON-G12-SCOPE-CHECK-UNKNOWN',
  FOREIGN_ACTION: 'REASON-G12-SCOPE-FOREIGN-ACTION',
});

const check = createTurnDuplicateCheck({
  checkRef: CHECK_REFS.SCOPE,
  outcomeKind: 'G12_RAW_CHECK_OUTCOME',
  receiptKind: 'G12_SCOPE_INPUT_RECEIPT',
  codePrefix: 'G12',
  reasons: structuralReasons(REASON),
  readColours: (report, outcome) =>
    report.excessOpinions > 0
      ? outcome('YELLOW', [REASON.EXCESS_WORK])
      : outcome('GREEN', [REASON.NO_NEW_AUTHORITY]),
});

export const judgeScopeBoundary = check.judge;
