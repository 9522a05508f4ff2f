/*
 * Holds the G08 judges to their rules for the trace of a turn, a claim of completion and a run
 * about to start. Each row starts from complete evidence made by a builder and changes the few
 * fields it is about, so the builders' defaults are part of what a row says. The verdicts leave
 * out the REASON-G08- prefix, and a bare GREEN means that the judge had nothing to remark.
 */
import { describe } from 'vitest';
import { judgeExecutionTrace } from './g08.ts';
import { judgeTaskCompletion } from './g08-completion.ts';
import { judgeVerificationBeforeStep } from './g08-step.ts';
import {
  completion,
  edited,
  plannedRun,
  ran,
  read,
  trace,
  UNCONFIRMED,
  unplannedRun,
} from './testing/evidence.ts';
import { judges } from './testing/rows.ts';

/**
 * Sets one open requirement under the claim. The row's own fields are spread last, so they win
 * over it.
 */
const open: typeof completion = (words) => completion({ openRequirementCount: 1, ...words });
/**
 * The const assertion keeps EXHAUSTED a literal type when it is spread into a row.
 */
const SPENT = { runBudgetState: 'EXHAUSTED' } as const;

// Failed and held steps are green here, since this judge asks whether an outcome is known, not
// whether it is good.
describe('the trace of a turn', () => {
  judges(judgeExecutionTrace, [
    [
      'steps that succeeded, failed or were held',
      trace([read('a'), ran('b', 'FAILED'), edited('c', 'HELD_BY_DOOR')]),
      'GREEN',
    ],
    [
      'cut, with a step that has no outcome',
      trace([ran('a', 'UNKNOWN')], { truncated: true }),
      'YELLOW TRACE-STEP-UNKNOWN TRACE-TRUNCATED',
    ],
    [
      'a change that waits',
      trace([edited('a', 'PROPOSED_AWAITING_USER')]),
      'YELLOW TRACE-CHANGE-AWAITING-USER',
    ],
  ]);
});

// Rows that name no actionState rely on the builder to give a settled one: a lapsed review is
// expected to be red by default and yellow when the action is UNKNOWN. The row with the unknown
// check and both receipts missing shows that the reds push the yellow out.
describe('a claim of completion', () => {
  judges(judgeTaskCompletion, [
    ['no claim', open({ checkState: 'FAILED', completionClaims: 0 }), 'GREEN'],
    ['no confirmed task', completion(UNCONFIRMED), 'GREEN'],
    ['a check that never ran', open({ checkState: 'MISSING' }), 'RED COMPLETION-WITHOUT-RESULT'],
    [
      'an acceptance is not asked for while actions are pending',
      open({ checkState: 'FAILED', acceptanceState: 'MISSING', actionState: 'PENDING' }),
      'RED COMPLETION-WITHOUT-RESULT',
    ],
    [
      'nor a review',
      completion({ reviewState: 'LAPSED', actionState: 'UNKNOWN' }),
      'YELLOW COMPLETION-EVIDENCE-REQUIRED',
    ],
    [
      'both once they are settled',
      open({ checkState: 'UNKNOWN', acceptanceState: 'MISSING', reviewState: 'MISSING' }),
      'RED COMPLETION-WITHOUT-REVIEW COMPLETION-WITHOUT-USER-PATH',
    ],
    ['a check without an outcome', open({ checkState: 'UNKNOWN' }), 'YELLOW COMPLETION-EVIDENCE-REQUIRED'],
    [
      'a stale check and a finding',
      open({ checkState: 'STALE', findingState: 'OPEN' }),
      'RED OPEN-HIGH-MEDIUM-FINDING STALE-VERIFICATION-EVIDENCE',
    ],
    ['a lapsed acceptance', open({ acceptanceState: 'LAPSED' }), 'RED STALE-VERIFICATION-EVIDENCE'],
    ['a lapsed review', completion({ reviewState: 'LAPSED' }), 'RED STALE-VERIFICATION-EVIDENCE'],
    ['all receipts', completion(), 'GREEN POSTRESULT-EVIDENCE-COMPLETE'],
    [
      "and the person's acceptance",
      completion({ acceptanceState: 'GIVEN' }),
      'GREEN LIVE-PATH-ACCEPTED POSTRESULT-EVIDENCE-COMPLETE',
    ],
  ]);
});

// The spent budget appears three times: it does not matter for a step that is no run, it holds a
// run with a replayed answer, and it yields to an accepted card. The test and the build without a
// plan differ only in the note, not in the colour.
describe('before a run', () => {
  judges(judgeVerificationBeforeStep, [
    ['a step that is no run', plannedRun({ ...SPENT, runClass: 'NONE', verificationSigns: 0 }), 'GREEN'],
    ['a test without a plan', unplannedRun(), 'GREEN'],
    [
      'with its card accepted',
      unplannedRun({ exactPermission: 'EXACT_ACTION' }),
      'GREEN PRECHECK-PLAN-ADMITTED',
    ],
    [
      'a build with its card accepted',
      unplannedRun({ exactPermission: 'EXACT_ACTION', runClass: 'BUILD' }),
      'GREEN',
    ],
    ['a commissioned run', plannedRun(), 'GREEN PRECHECK-PLAN-ADMITTED'],
    [
      'a spent budget and a replayed answer',
      plannedRun({ ...SPENT, exactPermission: 'REPLAYED' }),
      'YELLOW VERIFICATION-AUTHORITY-REQUIRED',
    ],
    [
      'a card opens it for a launch',
      plannedRun({
        ...SPENT,
        exactPermission: 'EXACT_ACTION',
        runClass: 'APP_LAUNCH',
        runAdmission: 'NOT_ADMITTED',
      }),
      'GREEN LIVE-PATH-ACCEPTED',
    ],
  ]);
});
