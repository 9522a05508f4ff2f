// An asked step against what its turn already tried. The state of a call is derived here, never accepted.
import { createActionReportCodec, type ReportOf } from './action-report-codec.ts';
import { isCount } from './counts.ts';
import {
  closedList,
  createFactsReader,
  type FactsOf,
  isBoolean,
  oneOf,
  orAbsent,
  orNull,
  recordWith,
  refuseInput,
} from './facts.ts';

const KIND = 'ATTEMPT_REPORT';

/** The reads that a turn keeps for its summary once its calls are spent. */
export const SUMMARY_READS = 3;

const CALL_STATES = closedList('FIRST_CALL', 'REPEATED_AFTER_SUCCESS', 'REPEATED_AFTER_FAILURE');
const BUDGET_STATES = closedList('WITHIN', 'SUMMARY_READ', 'EXCEEDED');
const CALL_EFFECTS = closedList('READ', 'ACTION');
const ROOT_CAUSE_STATES = closedList('NOT_REQUIRED', 'MISSING', 'WRITTEN', 'FAILED_AFTER');
type CallState = (typeof CALL_STATES)[number];
export type CallBudgetState = (typeof BUDGET_STATES)[number];
export type CallEffect = (typeof CALL_EFFECTS)[number];
export type RootCauseState = (typeof ROOT_CAUSE_STATES)[number];

/**
 * Shared by the check of the incoming facts and by the rules of the finished report, so both hold
 * these members to the same standard.
 */
const TURN_RULES = {
  priorAttempts: isCount,
  priorFailures: isCount,
  rootCauseState: oneOf(ROOT_CAUSE_STATES),
  budgetState: oneOf(BUDGET_STATES),
  stepsInTurn: isCount,
  failuresInTurn: isCount,
};
/**
 * The keys also become the codec's `fields`: a rule added here adds a member to what is sealed and
 * hashed.
 */
const RULES = {
  callState: oneOf(CALL_STATES),
  // These three measure from a failure of this very call; without one they are null.
  progressSinceLastFailure: orNull(isBoolean),
  changesSinceLastFailure: orNull(isCount),
  newFactSinceLastFailure: orNull(isBoolean),
  retryPermission: oneOf(['NONE', 'EXACT_ACTION']),
  callEffect: oneOf(CALL_EFFECTS),
  ...TURN_RULES,
};
type AttemptSignals = FactsOf<typeof RULES>;

/**
 * `callEffect` may be missing from the input, but not from the report; `readAttemptSignals` fills
 * in `ACTION`.
 */
const isTurnFacts = recordWith({ ...TURN_RULES, callEffect: orAbsent(oneOf(CALL_EFFECTS)) });

/**
 * One failure outweighs any number of successes: 3 attempts with 0 failures are
 * `REPEATED_AFTER_SUCCESS`, 3 with 1 are `REPEATED_AFTER_FAILURE`.
 */
function callStateOf({ priorAttempts, priorFailures }: FactsOf<typeof TURN_RULES>): CallState {
  if (priorAttempts === 0) return 'FIRST_CALL';
  return priorFailures === 0 ? 'REPEATED_AFTER_SUCCESS' : 'REPEATED_AFTER_FAILURE';
}

/**
 * The counts of this call are part of the counts of the turn. Attempts 2, failures 1, steps 5 and
 * turn failures 1 agree; with turn failures 0 they do not, since 1 <= 0 is false.
 */
const countsAgree = (turn: FactsOf<typeof TURN_RULES>) =>
  turn.priorFailures <= turn.priorAttempts &&
  turn.priorAttempts <= turn.stepsInTurn &&
  turn.priorFailures <= turn.failuresInTurn &&
  turn.failuresInTurn <= turn.stepsInTurn;

/**
 * Runs only for a call that failed before. A missing count is refused, because no number could
 * stand in for it, while a missing mark is read as false, the answer that claims no progress.
 */
function sinceLastFailure(facts: Readonly<Record<string, unknown>>, stepsInTurn: number) {
  const { changesSinceLastFailure } = facts;
  if (!isCount(changesSinceLastFailure) || changesSinceLastFailure > stepsInTurn) {
    refuseInput(
      KIND,
      'The changes since the last failure of a repeated call are one count within the steps of the turn.',
    );
  }
  return {
    progressSinceLastFailure: facts.progressSinceLastFailure === true,
    changesSinceLastFailure,
    newFactSinceLastFailure: facts.newFactSinceLastFailure === true,
  };
}

export function readAttemptSignals(facts: unknown): AttemptSignals {
  // The effect is compared before its default applies, so a summary read must say `READ` itself;
  // leaving it out is refused.
  if (
    !isTurnFacts(facts) ||
    !countsAgree(facts) ||
    (facts.budgetState === 'SUMMARY_READ' && facts.callEffect !== 'READ')
  ) {
    refuseInput(
      KIND,
      'The attempt signals are read off four counts of one turn that agree with each other, the words of its bound and its loop, and the effect of the step.',
    );
  }
  const { priorAttempts, priorFailures, rootCauseState, budgetState, stepsInTurn, failuresInTurn } = facts;
  const callState = callStateOf(facts);
  // A `callState` in the input is not looked at, and measures given without an earlier failure are
  // replaced by null.
  return Object.freeze({
    callState,
    ...(callState === 'REPEATED_AFTER_FAILURE'
      ? sinceLastFailure(facts, stepsInTurn)
      : { progressSinceLastFailure: null, changesSinceLastFailure: null, newFactSinceLastFailure: null }),
    retryPermission: facts.retryPermission === 'EXACT_ACTION' ? 'EXACT_ACTION' : 'NONE',
    priorAttempts,
    priorFailures,
    callEffect: facts.callEffect ?? 'ACTION',
    rootCauseState,
    budgetState,
    stepsInTurn,
    failuresInTurn,
  });
}

/**
 * Runs when a report is sealed and again when it is verified. The state is derived anew from the
 * counts, so a word that was changed by itself is caught.
 */
function wordsAreConsistent(words: AttemptSignals): boolean {
  if (words.budgetState === 'SUMMARY_READ' && words.callEffect !== 'READ') return false;
  if (words.callState !== callStateOf(words)) return false;
  const measures = [
    words.progressSinceLastFailure,
    words.changesSinceLastFailure,
    words.newFactSinceLastFailure,
  ];
  // False and 0 are real measures, so the test is for null and not for truthiness. The zero check
  // on failures matters for a first call: `callStateOf` looks at attempts first and would let 0
  // attempts with 1 failure through.
  return words.callState === 'REPEATED_AFTER_FAILURE'
    ? !measures.includes(null) && Number(words.changesSinceLastFailure) <= words.stepsInTurn
    : words.priorFailures === 0 && measures.every((measure) => measure === null);
}

const readWords = createFactsReader({
  kind: KIND,
  rules: RULES,
  agree: wordsAreConsistent,
  message: 'A report carries one call state, its counts, its marks and closed words, nothing else.',
});

/**
 * Because an `origin` is given, its two members are sealed and compared on verification, and a
 * failure to freeze is raised as `ATTEMPT_REPORT_NOT_EXACT_JSON`.
 */
const codec = createActionReportCodec({
  kind: KIND,
  prefix: 'REPORT-ATTEMPT-',
  origin: {
    readerRef: 'READER-CONTROL-CORE-ATTEMPT-SIGNALS',
    examinationPolicy: 'CALL_REPEAT_DERIVED_FROM_APPLICATION_STEP_RECORD',
  },
  fields: Object.keys(RULES),
  readSignals: readWords,
});
export type AttemptReport = ReportOf<typeof codec>;
/**
 * Expects the result of `readAttemptSignals` together with the action's identity; bare counts lack
 * the `callState` that the rules ask for.
 */
export const sealAttemptReport = codec.seal;
export const verifyAttemptReportIdentity = codec.verify;
