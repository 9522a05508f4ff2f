// The standing of the task behind one asked action.
import { createActionReportCodec, type ReportOf } from './action-report-codec.ts';
import { closedList, createFactsReader, type FactsOf, oneOf } from './facts.ts';

const KIND = 'TASK_STATE_REPORT';

/**
 * The completion report uses this list too, so a new word widens both kinds of report and needs a
 * place in both agreement rules.
 */
export const TASK_STATES = closedList('NONE', 'UNCONFIRMED', 'CONFIRMED');
export const APPROVAL_STATES = closedList('NONE', 'CURRENT', 'STALE', 'REVOKED');
export const SCOPE_STATES = closedList(
  'NO_TASK',
  'NO_SCOPE',
  'NO_TARGET',
  'IN_SCOPE',
  'OUT_OF_SCOPE',
  'EXCLUDED',
);
export const PHASE_STATES = closedList('NONE', 'ACTIVE', 'INACTIVE');

const RULES = {
  taskState: oneOf(TASK_STATES),
  approvalState: oneOf(APPROVAL_STATES),
  scopeState: oneOf(SCOPE_STATES),
  phaseState: oneOf(PHASE_STATES),
};
export type TaskStateSignals = FactsOf<typeof RULES>;

function wordsAgree({ taskState, approvalState, scopeState, phaseState }: TaskStateSignals): boolean {
  // Without a task the other three words are fixed, which leaves one valid state.
  if (taskState === 'NONE')
    return approvalState === 'NONE' && scopeState === 'NO_TASK' && phaseState === 'NONE';
  // From here on there is a task, so the words that stand for its absence contradict it. The other
  // five scopes are all allowed and play no further part.
  if (scopeState === 'NO_TASK' || phaseState === 'NONE') return false;
  // A current approval and a confirmed task require each other. `CONFIRMED`, `CURRENT`,
  // `EXCLUDED`, `ACTIVE` agrees, but turns invalid with an `INACTIVE` phase. An unconfirmed task
  // may be in either phase.
  return taskState === 'CONFIRMED'
    ? approvalState === 'CURRENT' && phaseState === 'ACTIVE'
    : approvalState !== 'CURRENT';
}

export const readTaskStateSignals = createFactsReader({
  kind: KIND,
  rules: RULES,
  agree: wordsAgree,
  shapeMessage: 'The state of a task behind an action is exactly four words.',
  message: 'The four words of a task state come from their closed lists and agree with each other.',
});

const codec = createActionReportCodec({
  kind: KIND,
  prefix: 'REPORT-TASK-STATE-',
  origin: {
    readerRef: 'READER-MAIN-TASK-MEMORY',
    examinationPolicy: 'TASK_APPROVAL_AND_SCOPE_READ_FROM_TASK_MEMORY',
  },
  fields: Object.keys(RULES),
  readSignals: readTaskStateSignals,
});
export type TaskStateReport = ReportOf<typeof codec>;
export const sealTaskStateReport = codec.seal;
export const verifyTaskStateReportIdentity = codec.verify;
