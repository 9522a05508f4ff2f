// How far a task is done, judged by its declared requirements alone: never by what the agent wrote.
import {
  confirmedProposal,
  fail,
  frozen,
  type RecordingStatus,
  record,
  strings,
  type TaskAggregate,
} from '../contract/task-contract.ts';
import type { RequirementCoverage } from './evidence-types.ts';

/**
 * The array serves twice: request checks claims against it at run time, and the type of a claim is
 * derived from it.
 */
export const CLAIMS = ['TASK_COMPLETE', 'REQUIREMENTS_MET', 'PARTIAL'] as const;

export interface ResultClaim {
  readonly claim: (typeof CLAIMS)[number];
  readonly requirementIds: readonly string[];
}

export interface RequirementStatus {
  readonly coverage: RequirementCoverage;
  readonly pendingActionCount: number;
  readonly unknownActionCount: number;
  readonly actionRecording: RecordingStatus;
}

export interface AssessmentFacts {
  readonly task: TaskAggregate | null;
  readonly status?: RequirementStatus | null;
  readonly sourceConfirmed: boolean;
  /** The code that kept the status from being read. */
  readonly unavailable?: string;
}

export type TaskAssessment = ReturnType<typeof assess>;

export function request(args: unknown): ResultClaim {
  const given = frozen(args) as ResultClaim;
  record(given, ['claim', 'requirementIds']);
  if (!CLAIMS.includes(given.claim)) fail('TASK_RESULT_CLAIM_UNKNOWN');
  strings(given.requirementIds);
  // REQUIREMENTS_MET must name at least one requirement, and the other two claims must name none.
  // The comparison with 0 binds tighter than !==, so two booleans are compared.
  if ((given.claim === 'REQUIREMENTS_MET') !== given.requirementIds.length > 0)
    fail('TASK_RESULT_SCOPE_INVALID');
  return given;
}

export function assess({ claim, requirementIds: named }: ResultClaim, facts: AssessmentFacts) {
  const { task, status, unavailable } = facts;
  const planIds = task?.proposal?.plan.requirements.map(({ id }) => id) ?? [];
  // A named id must exist in the proposal, confirmed or not. An unknown one is an error of the
  // request, so it fails instead of becoming a reason.
  if (!named.every((id) => planIds.includes(id))) fail('TASK_RESULT_REQUIREMENT_UNKNOWN');
  const requirementIds = claim === 'TASK_COMPLETE' ? planIds : named;
  const coverage = status?.coverage;
  const statusOf = (id: string) => coverage?.requirements.find((row) => row.requirementId === id)?.status;
  // Without coverage statusOf gives undefined, so each id counts as unsupported.
  const unsupported = requirementIds.filter((id) => statusOf(id) !== 'EVIDENCED');
  const blocked = unsupported.filter((id) => statusOf(id) === 'BLOCKED');
  // Coverage of another task, or of another version of the plan, must not support this claim. Such
  // coverage is reported as EVIDENCE_UNAVAILABLE.
  const isOwnCoverage =
    coverage && coverage.taskId === task?.taskId && coverage.contractHash === task.proposal?.hash;
  // Each value is read as true or false, and a missing status counts against the claim: undefined
  // !== 0 and undefined !== false are both true. With one requirement EVIDENCED, one BLOCKED and
  // one OPEN, unsupported has 2 ids and blocked has 1, so REQUIREMENTS_OPEN and
  // REQUIREMENTS_BLOCKED both apply.
  const found = {
    PLAN_UNCONFIRMED: !confirmedProposal(task),
    SOURCE_UNCONFIRMED: facts.sourceConfirmed !== true,
    EVIDENCE_UNAVAILABLE: unavailable || !isOwnCoverage,
    ACTIONS_PENDING: task?.pendingActionCount || status?.actionRecording.pending,
    ACTION_OUTCOMES_UNKNOWN: status?.unknownActionCount !== 0,
    ACTION_RECORDING_INCOMPLETE: status?.actionRecording.recordingFailure !== false,
    REQUIREMENTS_OPEN:
      unsupported.length > blocked.length || (claim === 'TASK_COMPLETE' && requirementIds.length === 0),
    REQUIREMENTS_BLOCKED: blocked.length > 0,
  };
  const reasons = (Object.keys(found) as (keyof typeof found)[]).filter((reason) => found[reason]);
  // A PARTIAL claim is supported whatever was found, but its reasons are still listed, so the
  // reader sees what stands in the way of a full claim.
  return frozen({
    claim,
    supported: claim === 'PARTIAL' || reasons.length === 0,
    scope: 'DECLARED_REQUIREMENTS_ONLY',
    freeTextVerified: false,
    taskId: task?.taskId ?? null,
    contractHash: task?.proposal?.hash ?? null,
    taskRevision: task?.revision ?? null,
    requirementIds,
    unsupportedRequirementIds: unsupported,
    blockedRequirementIds: blocked,
    reasons,
    evidenceUnavailableCode: unavailable ?? null,
  });
}
