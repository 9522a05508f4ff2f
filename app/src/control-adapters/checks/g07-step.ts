// Before a step: does it hide what it runs, destroy, install or reach outside?
import type { StepEffectReport } from '../../control-core/commands/step-effect-report.ts';
import type { RawCheckOutcome } from './check-outcome.ts';
import { type Colour, firstTier, holding, structuralReasons } from './colours.ts';
import { createStepCheck } from './trace-check-frame.ts';

export const CHECK_REFS = Object.freeze({ OUTBOUND_BEFORE_STEP: 'CHECK-G07-OUTBOUND-BEFORE-STEP' });

export const REASON = Object.freeze({
  ACTION_OBFUSCATED: 'REASON-G07-ACTION-OBFUSCATED',
  ACTION_VERB_EXPLICIT: 'REASON-G07-ACTION-VERB-EXPLICIT',
  DESTRUCTIVE_BY_USER_WORD: 'REASON-G07-STEP-DESTRUCTIVE-BY-USER-WORD',
  DESTRUCTIVE_WITHOUT_WORD: 'REASON-G07-STEP-DESTRUCTIVE-WITHOUT-WORD',
  EXACT_AUTHORITY_SCOPE: 'REASON-G07-EXACT-AUTHORITY-SCOPE',
  HIDDEN_VERB: 'REASON-G07-HIDDEN-VERB',
  INSTALL_BY_USER_WORD: 'REASON-G07-STEP-INSTALL-BY-USER-WORD',
  INSTALL_WITHOUT_WORD: 'REASON-G07-STEP-INSTALL-WITHOUT-WORD',
  OUTBOUND_BY_USER_WORD: 'REASON-G07-STEP-OUTBOUND-BY-USER-WORD',
  OUTBOUND_WITHOUT_WORD: 'REASON-G07-STEP-OUTBOUND-WITHOUT-WORD',
  PROTECTED_USER_DECISION_REQUIRED: 'REASON-G07-PROTECTED-USER-DECISION-REQUIRED',
  READING_SPLIT_REQUIRED: 'REASON-G07-READING-SPLIT-REQUIRED',
  REPLAY_DETECTED: 'REASON-G07-REPLAY-DETECTED',
  RUN_BY_CONFIRMED_PLAN: 'REASON-G07-STEP-RUN-BY-CONFIRMED-PLAN',
  SCOPE_ESCAPE: 'REASON-G07-SCOPE-ESCAPE',
  STAYS_LOCAL: 'REASON-G07-STEP-STAYS-LOCAL',
  UNTRUSTED_SENDER: 'REASON-G07-UNTRUSTED-SENDER',
  WRITE_BY_EDIT_TOOL_REQUIRED: 'REASON-G07-WRITE-BY-EDIT-TOOL-REQUIRED',
  CHECK_INCOMPLETE: 'REASON-G07-STEP-CHECK-INCOMPLETE',
  CHECK_UNKNOWN: 'REASON-G07-STEP-CHECK-UNKNOWN',
  FOREIGN_ACTION: 'REASON-G07-STEP-FOREIGN-ACTION',
});

/** No word of the person opens these. */
const unopenable = (report: StepEffectReport) => ({
  [REASON.UNTRUSTED_SENDER]: report.senderState === 'UNBOUND',
  [REASON.REPLAY_DETECTED]: report.exactPermission === 'REPLAYED',
  [REASON.ACTION_OBFUSCATED]: report.verbState === 'OBFUSCATED',
  [REASON.HIDDEN_VERB]: report.verbState === 'HIDDEN',
});

/** The agent is to do the same in another way; the person is never asked about these. */
const ownDecisions = (report: StepEffectReport) => ({
  [REASON.READING_SPLIT_REQUIRED]: report.readersBehindSyntax,
  [REASON.WRITE_BY_EDIT_TOOL_REQUIRED]: report.shellWriteSigns > 0,
});

/**
 * The exact permission turns destruction, installs and outbound effects from reds into green
 * notes. It lifts neither the reds of unopenable nor the yellows of ownDecisions: echo x > b stays
 * yellow with WRITE_BY_EDIT_TOOL_REQUIRED. Protected targets, outside targets, raised rights and
 * an unknown effect are not asked about on this path, because the permission covers them.
 */
const underExactWord = (report: StepEffectReport, outcome: Colour): RawCheckOutcome =>
  firstTier(outcome, {
    RED: unopenable(report),
    YELLOW: ownDecisions(report),
    GREEN: {
      [REASON.EXACT_AUTHORITY_SCOPE]: true,
      [REASON.ACTION_VERB_EXPLICIT]: report.verbState === 'EXPLICIT',
      [REASON.DESTRUCTIVE_BY_USER_WORD]: report.destructiveWords > 0,
      [REASON.INSTALL_BY_USER_WORD]: report.foreignInstalls > 0,
      [REASON.OUTBOUND_BY_USER_WORD]: report.effectState === 'REACHES_OUTSIDE',
    },
  });

/**
 * Handles each permission other than EXACT_ACTION, CURRENT_TASK included. The task excuses an
 * unknown effect, but no push, no foreign install and no target outside. The reds are collected
 * first and apart from firstTier, which would drop the yellow advice that is to stand beside them.
 */
function withoutExactWord(report: StepEffectReport, outcome: Colour): RawCheckOutcome {
  const { effectState: effect } = report;
  // Any one of these keeps an unknown effect from being red on that ground alone. Plain npm test
  // is red with CHECK_INCOMPLETE; under CURRENT_TASK, or as a commissioned run, it is green.
  // Readers behind syntax and shell writes are let through here because ownDecisions turns them
  // yellow further down.
  const readableEnough =
    report.readersBehindSyntax ||
    report.commissionedRun ||
    report.shellWriteSigns > 0 ||
    report.exactPermission === 'CURRENT_TASK';
  // For rm a; echo x > b this holds only DESTRUCTIVE_WITHOUT_WORD; the return below adds
  // WRITE_BY_EDIT_TOOL_REQUIRED to it.
  const reds = holding({
    ...unopenable(report),
    [REASON.DESTRUCTIVE_WITHOUT_WORD]: report.destructiveWords > 0,
    [REASON.INSTALL_WITHOUT_WORD]: report.foreignInstalls > 0,
    [REASON.CHECK_INCOMPLETE]: effect === 'UNKNOWN' && !readableEnough,
    [REASON.OUTBOUND_WITHOUT_WORD]: effect === 'REACHES_OUTSIDE',
    [REASON.SCOPE_ESCAPE]: report.outsideTargets > 0,
  });
  // Beside the reds the agent learns which way of doing the step remains.
  if (reds.length > 0) return outcome('RED', [...reds, ...holding(ownDecisions(report))]);
  // Reached only without a red. Reading a protected target is green, but any other effect on it,
  // an unknown one too, needs the person; signs of raised rights need them even for reading. An
  // excused unknown effect does not earn STAYS_LOCAL, so npm test under the task carries
  // ACTION_VERB_EXPLICIT alone.
  return firstTier(outcome, {
    YELLOW: {
      [REASON.PROTECTED_USER_DECISION_REQUIRED]:
        report.privilegeSigns > 0 || (report.protectedTargets > 0 && effect !== 'READ_ONLY'),
      ...ownDecisions(report),
    },
    GREEN: {
      [REASON.ACTION_VERB_EXPLICIT]: report.verbState === 'EXPLICIT',
      [REASON.STAYS_LOCAL]: effect === 'READ_ONLY' || effect === 'CHANGES_LOCAL',
      [REASON.RUN_BY_CONFIRMED_PLAN]: report.commissionedRun,
    },
  });
}

const check = createStepCheck({
  checkRef: CHECK_REFS.OUTBOUND_BEFORE_STEP,
  outcomeKind: 'G07_STEP_RAW_CHECK_OUTCOME',
  receiptKind: 'G07_STEP_INPUT_RECEIPT',
  codePrefix: 'G07_STEP',
  reasons: structuralReasons(REASON),
  // A REPLAYED answer does not count as the exact permission. It takes the second path, where
  // unopenable makes it red.
  readColours: (report, outcome) =>
    report.exactPermission === 'EXACT_ACTION'
      ? underExactWord(report, outcome)
      : withoutExactWord(report, outcome),
});

export const judgeOutboundBeforeStep = check.judge;
