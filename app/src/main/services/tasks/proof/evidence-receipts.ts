import { isDigest } from '../../../../control-core/records/digests.ts';
import {
  type ActionResult,
  type EvidenceLink,
  fail,
  frozen,
  hash,
  record,
  type TaskAggregate,
  type TaskDraft,
  text,
} from '../contract/task-contract.ts';
import {
  ACTION_OUTCOME_OF,
  EVIDENCE_OUTCOMES,
  type EvidenceReceipt,
  type Observation,
  type VerificationRecord,
} from './evidence-types.ts';
import { actionInput, definition } from './task-verifier.ts';

export const MAX_EVIDENCE_LINKS = 4096;
const SHARED = ['evidenceRef', 'contractHash', 'requirementId', 'kind', 'checkRef', 'attempt'];

export function checkAttempt(attempt: number): void {
  if (!Number.isSafeInteger(attempt) || attempt < 1) fail('TASK_EVIDENCE_ATTEMPT');
}

function checkBelonging(one: Omit<EvidenceLink, 'receiptHash'>, { proposal }: TaskAggregate): void {
  const requirement = proposal?.plan.requirements.find(({ id }) => id === one.requirementId);
  if (!requirement || one.contractHash !== proposal?.hash) fail('TASK_EVIDENCE_FOREIGN');
  checkAttempt(one.attempt);
  if (one.kind === 'CHECK') {
    if (one.checkRef === null || !requirement.checkRefs.includes(one.checkRef)) fail('TASK_EVIDENCE_CHECK');
  } else if (one.kind !== 'USER_ACCEPTANCE' || one.checkRef !== null) fail('TASK_EVIDENCE_KIND');
}

/** Checks a receipt that was read under `ref`. */
export function receipt(candidate: unknown, task: TaskAggregate, ref: string): EvidenceReceipt {
  const given = frozen(candidate) as EvidenceReceipt;
  record(given, [...SHARED, 'taskId', 'resultRef', 'outcome']);
  for (const name of ['evidenceRef', 'taskId', 'contractHash', 'requirementId', 'resultRef'] as const)
    text(given[name], 256);
  if (given.evidenceRef !== ref || given.taskId !== task.taskId) fail('TASK_EVIDENCE_FOREIGN');
  if (!EVIDENCE_OUTCOMES.includes(given.outcome)) fail('TASK_EVIDENCE_OUTCOME');
  checkBelonging(given, task);
  return given;
}

export function receiptLink(of: EvidenceReceipt): EvidenceLink {
  const { evidenceRef, contractHash, requirementId, kind, checkRef, attempt } = of;
  return Object.freeze({
    evidenceRef,
    contractHash,
    receiptHash: hash(of),
    requirementId,
    kind,
    checkRef,
    attempt,
  });
}

export function link(candidate: unknown, task: TaskAggregate): EvidenceLink {
  const given = frozen(candidate) as EvidenceLink;
  record(given, [...SHARED, 'receiptHash']);
  text(given.evidenceRef, 256);
  text(given.requirementId, 256);
  if (!isDigest(given.receiptHash)) fail('TASK_EVIDENCE_HASH');
  checkBelonging(given, task);
  return given;
}

export function addLinks(task: TaskDraft, links: readonly EvidenceLink[]): void {
  if (task.evidenceRefs.length + links.length > MAX_EVIDENCE_LINKS) fail('TASK_EVIDENCE_LINK_INVALID');
  task.evidenceRefs = Object.freeze([...task.evidenceRefs, ...links]);
}

/** The receipts of one verifier's run. They stand only on the recorded result of that very action. */
export function verification(
  data: unknown,
  task: TaskAggregate,
  action: ActionResult | undefined,
  attempt: number,
): VerificationRecord {
  record(data, ['actionRef', 'observation']);
  const { actionRef, observation } = data as { actionRef: string; observation: Observation };
  record(observation, ['checkRef', 'definitionHash', 'targetRevision', 'outcome']);
  const { checkRef, outcome, targetRevision } = observation;
  const verifier = definition(task, checkRef);
  const isSound =
    observation.definitionHash === hash(verifier) &&
    EVIDENCE_OUTCOMES.includes(outcome) &&
    (outcome === 'UNKNOWN' ? targetRevision === null : isDigest(targetRevision));
  if (!isSound) fail('TASK_VERIFICATION_INVALID');
  const { taskId, proposal } = task;
  const isItsAction =
    action?.actionRef === actionRef &&
    action.kind === 'TOOL' &&
    action.contractHash === proposal?.hash &&
    action.inputHash === hash(actionInput(verifier)) &&
    action.resultHash === hash(observation) &&
    action.outcome === ACTION_OUTCOME_OF[outcome];
  if (!isItsAction) fail('TASK_VERIFICATION_ACTION_REQUIRED');
  const contractHash = proposal.hash;
  const receipts = proposal.plan.requirements
    .filter(({ checkRefs }) => checkRefs.includes(checkRef))
    .map(({ id: requirementId }) => {
      const evidenceRef = `verification:${hash([taskId, contractHash, requirementId, actionRef])}`;
      const names = { evidenceRef, taskId, contractHash, requirementId };
      return receipt(
        { ...names, kind: 'CHECK', checkRef, resultRef: actionRef, attempt, outcome },
        task,
        evidenceRef,
      );
    });
  return frozen({ observation, receipts });
}
