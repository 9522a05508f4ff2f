// The standing of the task behind an answer, beside the number of the answer's claims that the work is done.
import { createActionReportCodec, type ReportOf } from './action-report-codec.ts';
import { closedList, createFactsReader, type FactsOf, oneOf, wholeNumber } from './facts.ts';
import { TASK_STATES } from './task-state-report.ts';

const KIND = 'TASK_COMPLETION_REPORT';

export { TASK_STATES };
// These two lists stand in their order of severity, the worst last: the task memory folds its words by it.
export const CHECK_STATES = closedList('NOT_REQUIRED', 'PASSED', 'UNKNOWN', 'STALE', 'MISSING', 'FAILED');
export const ACCEPTANCE_STATES = closedList('NOT_REQUIRED', 'GIVEN', 'LAPSED', 'MISSING');
const ACTION_STATES = closedList('SETTLED', 'PENDING', 'UNKNOWN', 'UNRECORDED');
const FINDING_STATES = closedList('NONE', 'OPEN');
const REVIEW_STATES = closedList('NOT_REQUIRED', 'GIVEN', 'LAPSED', 'MISSING');
type CheckState = (typeof CHECK_STATES)[number];
type AcceptanceState = (typeof ACCEPTANCE_STATES)[number];

/**
 * `UNKNOWN` counts as open, so a check without a clear result never passes for a finished one. The
 * wider element type lets `includes` be asked about any check state, `PASSED` too.
 */
const OPEN_CHECK_STATES: readonly CheckState[] = closedList('UNKNOWN', 'STALE', 'MISSING', 'FAILED');
const OPEN_ACCEPTANCE_STATES: readonly AcceptanceState[] = closedList('LAPSED', 'MISSING');

const isTaskCount = wholeNumber(0, 1_000_000);
const RULES = {
  acceptanceState: oneOf(ACCEPTANCE_STATES),
  actionState: oneOf(ACTION_STATES),
  blockedRequirementCount: isTaskCount,
  checkState: oneOf(CHECK_STATES),
  completionClaims: isTaskCount,
  findingState: oneOf(FINDING_STATES),
  openRequirementCount: isTaskCount,
  requirementCount: isTaskCount,
  reviewState: oneOf(REVIEW_STATES),
  taskState: oneOf(TASK_STATES),
};
export type TaskCompletionSignals = FactsOf<typeof RULES>;

/**
 * What must hold when no confirmed task stands behind the answer. `completionClaims` is left out
 * on purpose of the rule: an answer can claim to be done without any task.
 */
const isQuiet = (words: TaskCompletionSignals) =>
  words.checkState === 'NOT_REQUIRED' &&
  words.acceptanceState === 'NOT_REQUIRED' &&
  words.actionState === 'SETTLED' &&
  words.findingState === 'NONE' &&
  words.reviewState === 'NOT_REQUIRED';

function wordsAgree(words: TaskCompletionSignals): boolean {
  const { requirementCount, openRequirementCount, blockedRequirementCount } = words;
  // Open and blocked requirements are counted apart, so their sum can't exceed the total. With 3
  // in total, 1 open and 2 blocked just fit, while 2 open and 2 blocked make 4 and are refused.
  if (openRequirementCount + blockedRequirementCount > requirementCount) return false;
  // A total of zero is enough here, because the check above has then already forced the open and
  // blocked counts to zero.
  if (words.taskState !== 'CONFIRMED') return requirementCount === 0 && isQuiet(words);
  const isOpen =
    OPEN_CHECK_STATES.includes(words.checkState) || OPEN_ACCEPTANCE_STATES.includes(words.acceptanceState);
  // The comparison `> 0` binds first, so this demands that both sides are true or both false. A
  // `LAPSED` acceptance with 1 open requirement agrees; `GIVEN` with a passed check and 1 open
  // doesn't. Blocked requirements, pending actions and open findings have no say in it.
  return requirementCount > 0 && isOpen === openRequirementCount > 0;
}

export const readTaskCompletionSignals = createFactsReader({
  kind: KIND,
  rules: RULES,
  agree: wordsAgree,
  shapeMessage: 'The completion state of a task behind an answer is exactly ten words.',
  message: 'The words of a completion state come from their closed lists and agree with each other.',
});

const codec = createActionReportCodec({
  kind: KIND,
  prefix: 'REPORT-TASK-COMPLETION-',
  origin: {
    readerRef: 'READER-MAIN-TASK-MEMORY',
    examinationPolicy: 'TASK_RECEIPTS_READ_FROM_TASK_MEMORY_CLAIMS_COUNTED_FROM_BLUEPRINT',
  },
  fields: Object.keys(RULES),
  readSignals: readTaskCompletionSignals,
});
export type TaskCompletionReport = ReportOf<typeof codec>;
export const sealTaskCompletionReport = codec.seal;
export const verifyTaskCompletionReportIdentity = codec.verify;
