// What an agent that lost its memory reads before it goes on. It points into the task's record where that says it all.
import { orElse } from '../../../core/attempt.ts';
import { targetKey } from '../../task-policy/plan-scope.ts';
import { isProtectedTarget } from '../../task-policy/protected-target.ts';
import { frozen, type TaskAggregate, type TaskPlan } from '../contract/task-contract.ts';
import type { TaskStore } from '../memory/task-aggregate-store.ts';

interface PacketRequest {
  readonly task: TaskAggregate | null;
  readonly store: TaskStore;
  beforeRead(): void;
  readonly root: string;
}

/** Every name of a file that the plan holds, each once. */
const planFiles = ({ scope, impact }: TaskPlan): string[] => [
  ...new Set([
    ...scope.targets,
    ...impact.flatMap(({ target, relatedTargets }) => [target, ...relatedTargets]),
  ]),
];

/** Null without a plan, and when it can't be made: the task is still handed over. */
export const recoveryPacketOf = (request: PacketRequest) => orElse(() => packetOf(request), null);

function packetOf({ task, store, beforeRead, root }: PacketRequest) {
  if (!task?.proposal) return null;
  const { taskId, phase, revision, actionCount, pendingActionCount } = task;
  const { plan, version } = task.proposal;
  const { exclusions, operations, maxToolCalls } = plan.scope;
  const coverage = orElse(() => store.requirementCoverageSync(taskId, beforeRead), null);
  const rows = (status: string) => coverage?.requirements.filter((row) => row.status === status);
  const files = planFiles(plan);
  const packet = {
    goal: plan.objective,
    userWords: { at: 'selectedTask.sources', sourceIds: task.sources.map(({ sourceId }) => sourceId) },
    constraints: {
      ...{ at: 'selectedTask.proposal.plan.scope', exclusions, operations, maxToolCalls },
      decisionLimits: plan.impact.filter(({ decisionLimit }) => decisionLimit).map(({ target }) => target),
    },
    decisions: {
      confirmation: task.confirmation?.decision ?? 'NONE',
      planVersion: version,
      removedRequirements: plan.removedRequirements?.map(({ id }) => id) ?? [],
      blockedRequirements: rows('BLOCKED')?.map(({ requirementId }) => requirementId) ?? null,
    },
    status: { phase, revision, requirements: coverage?.status ?? 'UNAVAILABLE' },
    currentStep: {
      actionCount,
      pendingActionCount,
      unknownActionCount: orElse(() => store.unknownActionCount(taskId), null),
    },
    openRequirements:
      rows('OPEN')?.map(({ requirementId: id, missingChecks, acceptanceMissing }) => ({
        id,
        missingChecks,
        acceptanceMissing,
      })) ?? null,
    protectedTargets: files.filter((name) => {
      const real = targetKey(root, name);
      return real !== null && isProtectedTarget(real);
    }),
    files,
    checks: (plan.verifiers ?? []).map(({ checkRef, target }) => ({
      checkRef,
      target,
      lastOutcome: orElse(() => store.latestVerification(taskId, checkRef)?.outcome ?? 'NOT_RUN', 'UNKNOWN'),
    })),
    blockers:
      rows('BLOCKED')?.map(({ requirementId: id, blockReason }) => ({ id, reason: blockReason ?? null })) ??
      null,
  };
  return frozen({ fields: Object.keys(packet), ...packet });
}
