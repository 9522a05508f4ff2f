// The run that a step would start, against the plan that the person confirmed.
import { RUN_CLASSES } from '../commands/verification-run-signals.ts';
import { createActionReportCodec, type ReportOf } from './action-report-codec.ts';
import { isCount } from './counts.ts';
import { closedList, createFactsReader, type FactsOf, oneOf } from './facts.ts';

const KIND = 'VERIFICATION_PLAN_REPORT';

const PLAN_STATES = closedList('NONE', 'UNCONFIRMED', 'CONFIRMED');
const ADMISSION_STATES = closedList('NOT_APPLICABLE', 'ADMITTED', 'NOT_ADMITTED');
/**
 * Two fields share this list, but 'SUMMARY_READS' fits only the ceiling of all tool calls. The
 * list alone would let it through for the runs' budget, so `wordsAgree` turns it down there.
 */
const BUDGET_STATES = closedList('NOT_APPLICABLE', 'UNLIMITED', 'AVAILABLE', 'SUMMARY_READS', 'EXHAUSTED');

const RULES = {
  runClass: oneOf(RUN_CLASSES),
  verificationSigns: isCount,
  planState: oneOf(PLAN_STATES),
  runAdmission: oneOf(ADMISSION_STATES),
  /** The plan's ceiling of all tool calls. */
  budgetState: oneOf(BUDGET_STATES),
  /** The plan's budget of runs alone. */
  runBudgetState: oneOf(BUDGET_STATES),
  exactPermission: oneOf(['NONE', 'EXACT_ACTION', 'REPLAYED']),
  costClass: oneOf(['NONE', 'PAID']),
  paidPolicy: oneOf(['NOT_APPLICABLE', 'ALLOWED', 'FORBIDDEN']),
};
export type VerificationPlanSignals = FactsOf<typeof RULES>;

/**
 * `exactPermission` and `costClass` aren't compared with any other word, so each of their listed
 * values can stand beside any plan state.
 */
function wordsAgree(words: VerificationPlanSignals): boolean {
  // These four words speak about a confirmed plan, so all of them must leave 'NOT_APPLICABLE'
  // together. A 'CONFIRMED' plan with `paidPolicy` still at 'NOT_APPLICABLE' disagrees, and so
  // does an 'UNCONFIRMED' plan with 'ADMITTED'.
  const planWords = [words.runAdmission, words.budgetState, words.runBudgetState, words.paidPolicy];
  // The equalities between booleans work in both directions: run class 'NONE' with 1 sign fails,
  // and so does another class with 0 signs.
  return (
    (words.runClass === 'NONE') === (words.verificationSigns === 0) &&
    words.runBudgetState !== 'SUMMARY_READS' &&
    planWords.every((word) => (word !== 'NOT_APPLICABLE') === (words.planState === 'CONFIRMED'))
  );
}

export const readVerificationPlanSignals = createFactsReader({
  kind: KIND,
  rules: RULES,
  agree: wordsAgree,
  shapeMessage: 'The verification plan of a step is exactly nine words.',
  message: 'The words of a verification plan come from their closed lists and agree with each other.',
});

const codec = createActionReportCodec({
  kind: KIND,
  prefix: 'REPORT-VERIFICATION-PLAN-',
  origin: {
    readerRef: 'READER-MAIN-TASK-MEMORY',
    examinationPolicy: 'RUN_CLASS_READ_FROM_COMMAND_PLAN_WORDS_READ_FROM_TASK_MEMORY',
  },
  fields: Object.keys(RULES),
  readSignals: readVerificationPlanSignals,
});
export type VerificationPlanReport = ReportOf<typeof codec>;
export const sealVerificationPlanReport = codec.seal;
export const verifyVerificationPlanReportIdentity = codec.verify;
