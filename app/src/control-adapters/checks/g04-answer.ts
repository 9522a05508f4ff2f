// After a turn: which duplicates did it add?
import { firstTier, structuralReasons } from './colours.ts';
import { createTurnDuplicateCheck } from './trace-check-frame.ts';

export const CHECK_REFS = Object.freeze({ DUPLICATE_AFTER_TURN: 'CHECK-G04-DUPLICATE-AFTER-TURN' });

/**
 * The codes for a second definition and a text overlap are the same as in g04.ts, so they do not
 * tell by themselves which of the two checks raised them.
 */
export const REASON = Object.freeze({
  SECOND_DEFINITION: 'REASON-G04-SECOND-DEFINITION',
  TEXT_OVERLAP: 'REASON-G04-TEXT-OVERLAP-CANDIDATE',
  MEANING_OVERLAP: 'REASON-G04-MEANING-OVERLAP-OPINION',
  NO_DUPLICATE_ADDED: 'REASON-G04-NO-DUPLICATE-ADDED',
  CHECK_INCOMPLETE: 'REASON-G04-AFTER-TURN-CHECK-INCOMPLETE',
  CHECK_UNKNOWN: 'REASON-G04-AFTER-TURN-CHECK-UNKNOWN',
  EVIDENCE_FOREIGN: 'REASON-G04-AFTER-TURN-EVIDENCE-FOREIGN',
});

const check = createTurnDuplicateCheck({
  checkRef: CHECK_REFS.DUPLICATE_AFTER_TURN,
  outcomeKind: 'G04_AFTER_TURN_RAW_CHECK_OUTCOME',
  receiptKind: 'G04_TURN_DUPLICATE_INPUT_RECEIPT',
  codePrefix: 'G04_AFTER_TURN',
  reasons: structuralReasons(REASON),
  // Only counts of what was added are read, so duplicates counted elsewhere in the report have no
  // effect. With one of each kind the result is RED and names the second definition alone. An
  // opinion on meaning can reach YELLOW at most.
  readColours: (report, outcome) =>
    firstTier(outcome, {
      RED: { [REASON.SECOND_DEFINITION]: report.addedSecondDefinitions > 0 },
      YELLOW: {
        [REASON.TEXT_OVERLAP]: report.addedOverlapCandidates > 0,
        [REASON.MEANING_OVERLAP]: report.meaningOpinions > 0,
      },
      GREEN: { [REASON.NO_DUPLICATE_ADDED]: true },
    }),
});

export const judgeDuplicateAfterTurn = check.judge;
