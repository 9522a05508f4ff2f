// The words by which the answer door judges a "done": closed words and counts, the worst word winning.

import { isProtectedZonePath } from '../../../../control-core/commands/step-verb-signals.ts';
import { ACCEPTANCE_STATES, CHECK_STATES } from '../../../../control-core/reports/task-completion-report.ts';
import type { RecordingStatus, TaskAggregate, TaskIntentState, TaskPlan } from '../contract/task-contract.ts';
import type { TaskStore } from '../memory/task-aggregate-store.ts';
import type { CoverageRow } from '../proof/evidence-types.ts';
import { findingState, reviewState } from '../proof/task-findings.ts';
import { isAutonomyPlan } from './task-autonomy.ts';

const QUIET = {
  requirementCount: 0,
  openRequirementCount: 0,
  blockedRequirementCount: 0,
  checkState: 'NOT_REQUIRED',
  acceptanceState: 'NOT_REQUIRED',
  actionState: 'SETTLED',
  findingState: 'NONE',
  reviewState: 'NOT_REQUIRED',
} as const;

/** A check that is missing although it last passed has gone stale. */
const MISSING_CHECK = { PASS: 'STALE', FAIL: 'FAILED', UNKNOWN: 'UNKNOWN' } as const;

interface CompletionRequest {
  readonly task: TaskAggregate | null;
  readonly intent: Pick<TaskIntentState, 'ready' | 'approval'>;
  readonly store: TaskStore;
  readonly recording: RecordingStatus | undefined;
  beforeRead(): void;
}

const worstOf = <Word>(order: readonly Word[], words: readonly Word[]) =>
  order.findLast((word) => words.includes(word)) ?? 'NOT_REQUIRED';

export function completionFacts({ task, intent, store, recording, beforeRead }: CompletionRequest) {
  if (!task || isAutonomyPlan(task.proposal?.plan))
    return Object.freeze({ taskState: 'NONE', ...QUIET } as const);
  if (!task.proposal || !intent.ready || intent.approval !== 'CURRENT')
    return Object.freeze({ taskState: 'UNCONFIRMED', ...QUIET } as const);
  const { taskId } = task;
  const { plan } = task.proposal;
  const rows = store.requirementCoverageSync(taskId, beforeRead).requirements;
  // A blocked requirement is closed by its reason, not by a result.
  const counted = rows.filter(({ status }) => status !== 'BLOCKED');
  const checkWords = counted.flatMap(({ requirementId, missingChecks }) =>
    (plan.requirements.find(({ id }) => id === requirementId)?.checkRefs ?? []).map((ref) =>
      missingChecks.includes(ref) ? missingCheckWord(store, taskId, ref) : 'PASSED',
    ),
  );
  const review = store.latestReview(taskId);
  return Object.freeze({
    taskState: 'CONFIRMED',
    requirementCount: plan.requirements.length,
    openRequirementCount: rows.filter(({ status }) => status === 'OPEN').length,
    blockedRequirementCount: rows.length - counted.length,
    checkState: worstOf(CHECK_STATES, checkWords),
    acceptanceState: worstOf(
      ACCEPTANCE_STATES,
      counted.map((row) => acceptanceWord(task, row)),
    ),
    actionState: actionWord(task, store, recording),
    findingState: findingState(review),
    reviewState: reviewState(reviewRequired(plan), review),
  } as const);
}

function missingCheckWord(store: TaskStore, taskId: string, checkRef: string) {
  try {
    const observation = store.latestVerification(taskId, checkRef);
    return observation ? MISSING_CHECK[observation.outcome] : 'MISSING';
  } catch {
    // To say that it never ran would be false.
    return 'UNKNOWN';
  }
}

function acceptanceWord({ evidenceRefs, proposal }: TaskAggregate, row: CoverageRow) {
  if (!row.acceptanceMissing) return 'GIVEN';
  const wasRecorded = evidenceRefs.some(
    ({ kind, requirementId, contractHash }) =>
      kind === 'USER_ACCEPTANCE' && requirementId === row.requirementId && contractHash === proposal?.hash,
  );
  return wasRecorded ? 'LAPSED' : 'MISSING';
}

function actionWord(task: TaskAggregate, store: TaskStore, recording: RecordingStatus | undefined) {
  if (recording?.recordingFailure !== false) return 'UNRECORDED';
  if (store.unknownActionCount(task.taskId) > 0) return 'UNKNOWN';
  return task.pendingActionCount > 0 || recording.pending > 0 ? 'PENDING' : 'SETTLED';
}

const reviewRequired = ({ requirements, scope, impact }: TaskPlan): boolean =>
  requirements.some(({ independentReview }) => independentReview) ||
  [...scope.targets, ...impact.map(({ target }) => target)].some((name) => isProtectedZonePath(name));
