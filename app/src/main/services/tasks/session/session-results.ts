// How far the selected task is, and the cards on which the person decides about it.
import { shownWork } from '../../../../shared/done-work.ts';
import { firstNames } from '../../../core/first-names.ts';
import { t } from '../../../core/i18n.ts';
import { fail, type TaskAggregate, type TaskPresentation, taskCodeOf } from '../contract/task-contract.ts';
import type { RequirementCoverage } from '../proof/evidence-types.ts';
import {
  type AssessmentFacts,
  assess,
  type RequirementStatus,
  type ResultClaim,
  request,
} from '../proof/task-result.ts';
import type { SessionCore } from './session-core.ts';
import type { sessionFiles } from './session-files.ts';
import { completionFacts } from './task-completion-facts.ts';
import { NAMES_MAX } from './tried-files.ts';

type Read = Pick<AssessmentFacts, 'status' | 'unavailable'>;

/**
 * A failed read becomes data here instead of a throw, so an assessment can still be made and can
 * carry the reason. An error without a task code of its own gets the general one.
 */
const unavailable = (error: unknown): Read => ({
  unavailable: taskCodeOf(error) ?? 'TASK_EVIDENCE_UNAVAILABLE',
});

export function resultOperations(
  core: SessionCore,
  { settleCrash, unmadeLines }: Pick<ReturnType<typeof sessionFiles>, 'settleCrash' | 'unmadeLines'>,
) {
  const { store, actions, assertReadAccess } = core;

  function liveTask(): TaskAggregate | null {
    core.assertLive();
    return core.selected();
  }

  function assertReadable(task: TaskAggregate): void {
    if (task.pendingSourceCount) fail('TASK_SOURCE_RECEIPTS_PENDING');
    assertReadAccess();
  }

  // Coverage may have been awaited, so the selection is looked at again before it is used. A task
  // read at revision 4 fails here when the selected one has moved on to 5, which keeps old
  // coverage from being paired with newer counts.
  function statusOf(task: TaskAggregate, coverage: RequirementCoverage): RequirementStatus {
    assertReadAccess();
    const now = core.selected();
    if (now?.taskId !== task.taskId) fail('TASK_SELECTION_CHANGED');
    if (now.revision !== task.revision) fail('TASK_REVISION_CONFLICT');
    return Object.freeze({
      coverage,
      pendingActionCount: task.pendingActionCount,
      unknownActionCount: store.unknownActionCount(task.taskId),
      actionRecording: actions.status(),
    });
  }

  async function requirementStatus(): Promise<RequirementStatus | null> {
    const task = liveTask();
    if (!task) return null;
    assertReadable(task);
    return statusOf(task, await store.requirementCoverage(task.taskId, assertReadAccess));
  }

  // The counterpart of requirementStatus for callers that cannot wait. It runs the same checks,
  // but a failure in any of them comes back as an unavailable code.
  function readStatusNow(task: TaskAggregate): Read {
    try {
      assertReadable(task);
      return { status: statusOf(task, store.requirementCoverageSync(task.taskId, assertReadAccess)) };
    } catch (error) {
      return unavailable(error);
    }
  }

  // The claim is judged against the task that was selected when the caller began. The comparison
  // is by reference, and null must still be null, so a task that appeared during an await is
  // refused as well.
  function finishAssessment(claim: ResultClaim, task: TaskAggregate | null, read: Read) {
    if (liveTask() !== task) fail('TASK_SELECTION_CHANGED');
    const sourceConfirmed = Boolean(task?.proposal) && core.holdsMessage(task) && core.sourceConfirmed(task);
    return assess(claim, { task, sourceConfirmed, ...read });
  }

  /** Beside what the agent says of its work. A turn that was cut off may have changed files before. */
  function unmade(): string[] {
    const { hasActed, doneBefore = [] } = core.binding;
    const work = firstNames(shownWork(doneBefore), NAMES_MAX);
    const before = work ? [t('main.tasks.doneBefore', { work })] : [];
    const lines = [...before, ...unmadeLines()];
    // Saying that nothing was changed needs all three: no lines to report, no steps taken before
    // the turn resumed, and no change counted in this one. Otherwise the lines are returned, which
    // may be an empty list.
    const isUnchanged = lines.length === 0 && !hasActed && actions.changeCount() === 0;
    return isUnchanged ? [t('main.tasks.not.any')] : lines;
  }

  /** What is open by the rules, and what the person has said yes to of that: how many messages they have sent since. */
  function openNow() {
    const task = liveTask();
    const { requirements = [] } = task ? store.requirementCoverageSync(task.taskId, assertReadAccess) : {};
    const open = requirements.filter(({ status }) => status !== 'EVIDENCED');
    // A requirement with missing checks never counts as accepted, nor does one without a yes. A
    // count of 0 stays in the list, since ?? drops null and undefined but not 0: it means a yes
    // with no message after it.
    const accepted = open.flatMap(({ missingChecks, requirementId }) =>
      missingChecks.length === 0 && task ? (store.messagesSinceYes(task.taskId, requirementId) ?? []) : [],
    );
    return { openCount: open.length, accepted };
  }

  const card =
    <Reply>(
      withoutTask: string,
      ask: (taskId: string, input: unknown, presentation: TaskPresentation) => Promise<Reply>,
    ) =>
    async (input: unknown, signal?: AbortSignal): Promise<Reply> => {
      // Settling is awaited, so the task is fetched anew on the next line and not kept from
      // before. Without any task the settling is skipped and the card fails with its own code.
      if (liveTask()) await settleCrash();
      const { taskId } = liveTask() ?? fail(withoutTask);
      core.state.acted = true;
      return ask(taskId, input, { ...core.presentation(signal), unmade: unmade() });
    };

  return {
    requirementStatus,
    acceptRequirement: card('TASK_ACCEPTANCE_UNAVAILABLE', async (...asked) => {
      const reply = await store.acceptRequirement(...asked);
      core.state.result = reply.reviewResult.outcome === 'PASS' ? 'ACCEPTED' : 'OPEN';
      // The number of changes at the moment of the answer. isRestAccepted compares it with the
      // current number to tell whether work went on after the yes.
      core.state.answeredAt = actions.changeCount();
      return reply;
    }),
    /** Whether the person has accepted what they were asked to, and all else before. */
    isRestAccepted(): boolean {
      if (core.state.result !== 'ACCEPTED') return false;
      const { openCount, accepted } = openNow();
      const isUnchanged = core.state.answeredAt === actions.changeCount();
      // With two requirements open and counts of 0 and 2, the result holds while no change has
      // followed the answer. After one more change the 0 makes it false, because that yes came
      // with no later message from the person. With nothing open it is false too.
      return (
        openCount > 0 &&
        accepted.length === openCount &&
        (isUnchanged || accepted.every((messages) => messages > 0))
      );
    },
    /** How many requirements the person has accepted before the agent worked on for those that they had not. */
    acceptedBefore(): number {
      // With three open and one accepted this gives 1. With all three accepted it gives 0, as no
      // others are left to work on.
      const { openCount, accepted } = openNow();
      return accepted.length < openCount ? accepted.length : 0;
    },
    blockRequirement: card('TASK_BLOCK_UNAVAILABLE', store.blockRequirement),
    reviewTask: card('TASK_REVIEW_UNAVAILABLE', store.recordReview),

    async assessResult(input: unknown) {
      // Taken before the await, so that finishAssessment can notice a change of selection during
      // the read.
      const task = liveTask();
      const claim = request(input);
      return finishAssessment(
        claim,
        task,
        await requirementStatus().then((status) => ({ status }), unavailable),
      );
    },

    /** For an engine that closes the session in the very step in which its answer ends. */
    assessResultSync(input: unknown) {
      const task = liveTask();
      return finishAssessment(request(input), task, task ? readStatusNow(task) : {});
    },

    completionState: () =>
      completionFacts({
        task: liveTask(),
        intent: core.intentState(),
        store,
        recording: actions.status(),
        beforeRead: assertReadAccess,
      }),

    taskChangeCount(): number {
      const task = liveTask();
      return task ? store.changedFileCount(task.taskId) : 0;
    },
  };
}
