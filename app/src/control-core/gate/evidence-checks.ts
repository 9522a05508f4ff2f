// The 28 checks that judge by evidence: under which field of the result each answers, who judges it, and
// which records it is handed. At which door a check stands is the registry's word.
import type { RawCheckOutcome } from './record-types.ts';

/**
 * These names join three places: the inputs of a check below, the minter tables in
 * gate-advisories.ts and the registry's slotNames. A check that names a slot for which no minter
 * table has an entry is never asked, and if the plan requires that check, checkOutcomeRow refuses
 * the whole decision with GATE_CHECK_NOT_ANSWERED.
 */
export type EvidenceSlot =
  | 'ATTEMPT_REPORT'
  | 'CONTEXT_REPORT'
  | 'TASK_MUTATION_REPORT'
  | 'IMPACT_REPORT'
  | 'COMMAND_DISPATCH_REPORT'
  | 'EXECUTION_TRACE'
  | 'INTENT_REPORT'
  | 'REDACTION_REPORT'
  | 'RESPONSE_CANDIDATE'
  | 'STEP_EFFECT_REPORT'
  | 'TASK_COMPLETION_REPORT'
  | 'TASK_STATE_REPORT'
  | 'DOCUMENT_MOVE_REPORT'
  | 'TURN_DUPLICATE_REPORT'
  | 'TURN_QUALITY_REPORT'
  | 'VERIFICATION_PLAN_REPORT';

/** By the key under which the check expects each record. */
type Inputs = Readonly<Record<string, EvidenceSlot>>;

/**
 * The const type parameter keeps each judge as its literal name instead of string. JudgeName is
 * derived from those literals, and the comparison with 'judgeRedaction' in gate-advisories.ts
 * narrows on them to pick a runner. The id is put together here, so 'G09-LOOP-CONTROL' becomes
 * CHECK-G09-LOOP-CONTROL, the key under which the plan holds its row.
 */
const check = <const Judge extends string>(name: string, judge: Judge, inputs: Inputs) => ({
  checkId: `CHECK-${name}`,
  judge,
  inputs,
});

/**
 * The key is part of the contract with the judge, which receives the record under exactly this
 * name. TRACE uses trace and not report, so that judgeAnswerFirst can spread it next to a report
 * without one replacing the other.
 */
const TRACE: Inputs = { trace: 'EXECUTION_TRACE' };
const CONTEXT: Inputs = { report: 'CONTEXT_REPORT' };
const STEP: Inputs = { report: 'STEP_EFFECT_REPORT' };
const TASK_LINK: Inputs = { report: 'TASK_MUTATION_REPORT' };
const DISPATCH: Inputs = { report: 'COMMAND_DISPATCH_REPORT' };
const COMPLETION: Inputs = { report: 'TASK_COMPLETION_REPORT' };
const DUPLICATES: Inputs = { report: 'TURN_DUPLICATE_REPORT' };
/**
 * Neither key is called report, so this can be spread together with CONTEXT or STEP.
 * judgeAnswerBeforeStep thus receives report, intent and taskState.
 */
const ASKED: Inputs = { intent: 'INTENT_REPORT', taskState: 'TASK_STATE_REPORT' };

/**
 * Adding an entry widens OutcomeField, JudgeName, OUTCOME_FIELDS and the empty outcomes by itself.
 * The inputs must still name the same slots as the registry's link for that check, which
 * gate-records.test.ts compares one by one along with the total of 28.
 */
export const CHECK_BY_OUTCOME = {
  requirementLinkOutcome: check(
    'G02-REQUIREMENT-LINK-BEFORE-MUTATION',
    'judgeRequirementLinkBeforeMutation',
    TASK_LINK,
  ),
  impactLinkOutcome: check('G03-IMPACT-LINK-BEFORE-MUTATION', 'judgeImpactLinkBeforeMutation', TASK_LINK),
  impactOutcome: check('G03-IMPACT-BEFORE-MUTATION', 'judgeImpactBeforeMutation', {
    report: 'IMPACT_REPORT',
  }),
  mutationIntentOutcome: check('G01-ANSWER-BEFORE-MUTATION', 'judgeAnswerBeforeMutation', {
    ...CONTEXT,
    ...ASKED,
  }),
  commandSourceOutcome: check('G01-CONFIRMED-COMMAND-SOURCE', 'judgeConfirmedCommandSource', DISPATCH),
  commandSandboxOutcome: check('G07-BOUND-COMMAND-SANDBOX', 'judgeBoundCommandSandbox', DISPATCH),
  verificationOutcome: check('G08-VERIFICATION-BEFORE-STEP', 'judgeVerificationBeforeStep', {
    report: 'VERIFICATION_PLAN_REPORT',
  }),
  scopeStepOutcome: check('G12-SCOPE-BEFORE-STEP', 'judgeScopeBeforeStep', {
    ...STEP,
    taskState: 'TASK_STATE_REPORT',
    verification: 'VERIFICATION_PLAN_REPORT',
  }),
  protectedChangeOutcome: check('G07-PROTECTED-BEFORE-MUTATION', 'judgeProtectedBeforeMutation', CONTEXT),
  boundaryOutcome: check('G07-SCOPE-BOUNDARY', 'judgeTurnBoundary', TRACE),
  readsOutcome: check('G10-READS-AFTER-TURN', 'judgeReadsAfterTurn', TRACE),
  traceOutcome: check('G08-EXECUTION-TRACE', 'judgeExecutionTrace', TRACE),
  completionOutcome: check('G08-TASK-COMPLETION', 'judgeTaskCompletion', COMPLETION),
  ledgerOutcome: check('G02-COMPLETION-AGAINST-LEDGER', 'judgeCompletionAgainstLedger', COMPLETION),
  loopOutcome: check('G09-LOOP-CONTROL', 'judgeLoopControl', TRACE),
  scopeOutcome: check('G12-SCOPE-BOUNDARY', 'judgeScopeBoundary', DUPLICATES),
  intentOutcome: check('G01-ANSWER-FIRST', 'judgeAnswerFirst', { report: 'INTENT_REPORT', ...TRACE }),
  contextOutcome: check('G10-CONTEXT-BEFORE-MUTATION', 'judgeContextBeforeMutation', CONTEXT),
  duplicateOutcome: check('G04-DUPLICATE-BEFORE-CREATION', 'judgeDuplicateBeforeCreation', CONTEXT),
  duplicateTurnOutcome: check('G04-DUPLICATE-AFTER-TURN', 'judgeDuplicateAfterTurn', DUPLICATES),
  qualityTurnOutcome: check('G06-QUALITY-AFTER-TURN', 'judgeQualityAfterTurn', {
    report: 'TURN_QUALITY_REPORT',
  }),
  attemptOutcome: check('G09-ATTEMPT-BEFORE-STEP', 'judgeAttemptBeforeStep', { report: 'ATTEMPT_REPORT' }),
  answerStepOutcome: check('G01-ANSWER-BEFORE-STEP', 'judgeAnswerBeforeStep', { ...STEP, ...ASKED }),
  outboundOutcome: check('G07-OUTBOUND-BEFORE-STEP', 'judgeOutboundBeforeStep', STEP),
  homeOutcome: check('G05-DOCUMENT-HOME-BEFORE-CREATION', 'judgeHomeBeforeCreation', CONTEXT),
  moveOutcome: check('G05-DOCUMENT-MOVE-BEFORE-STEP', 'judgeDocumentMoveBeforeStep', {
    report: 'DOCUMENT_MOVE_REPORT',
  }),
  measureOutcome: check('G06-FILE-AT-LIMIT-BEFORE-MUTATION', 'judgeMeasureBeforeMutation', CONTEXT),
  redactionOutcome: check('G07-SECRET-REDACTION', 'judgeRedaction', {
    report: 'REDACTION_REPORT',
    candidate: 'RESPONSE_CANDIDATE',
  }),
};

export type OutcomeField = keyof typeof CHECK_BY_OUTCOME;
/**
 * A union of the judge literals, so a judge renamed in the table above changes this type with it.
 */
export type JudgeName = (typeof CHECK_BY_OUTCOME)[OutcomeField]['judge'];
/** Every field is there, and null until its check has answered. */
export type EvidenceOutcomes = Record<OutcomeField, RawCheckOutcome | null>;

/**
 * Object.keys is typed as string[], hence the cast. The order is that of the table, and ask in
 * gate-advisories.ts mints records and runs judges in it.
 */
export const OUTCOME_FIELDS = Object.keys(CHECK_BY_OUTCOME) as readonly OutcomeField[];

/**
 * Builds a new object on each call. decide writes outcomes into an object of this type, so one
 * shared constant would carry answers from one decision into the next.
 */
export const emptyEvidenceOutcomes = (): EvidenceOutcomes =>
  Object.fromEntries(OUTCOME_FIELDS.map((field) => [field, null])) as EvidenceOutcomes;
