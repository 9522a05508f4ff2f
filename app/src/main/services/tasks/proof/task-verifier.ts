// The only automatic checks a task has: a project file equals a text, or holds a JSON value.
import { isAbsolute, sep } from 'node:path';
import { isDigest, sha256Hex } from '../../../../control-core/records/digests.ts';
import { parseExactJson } from '../../../../control-core/records/exact-json.ts';
import { pathResolved, resolveSafe } from '../../../core/safe/index.ts';
import { AI_TEXT_LIMIT } from '../../../core/text.ts';
import { readTextForAi } from '../../files/read-for-ai.ts';
import {
  type ActionStart,
  confirmedProposal,
  fail,
  hash,
  JSON_LIMITS,
  type TaskAggregate,
  text,
  type VerifierDefinition,
} from '../contract/task-contract.ts';
import type {
  EvidenceReceipt,
  Observation,
  SyncEvidenceReaders,
  VerificationRecord,
} from './evidence-types.ts';

/**
 * Looks the check up in the plan the person confirmed. Without such a plan it ends in
 * TASK_CONFIRMATION_REQUIRED, and for a checkRef the plan doesn't hold in
 * TASK_VERIFIER_UNSUPPORTED. fresh and readLatestEvidence catch these failures; latestRun passes
 * them on.
 */
export function definition(task: TaskAggregate | null | undefined, checkRef: string): VerifierDefinition {
  text(checkRef, 256);
  const { plan } = confirmedProposal(task) ?? fail('TASK_CONFIRMATION_REQUIRED');
  return (
    plan.verifiers?.find((verifier) => verifier.checkRef === checkRef) ?? fail('TASK_VERIFIER_UNSUPPORTED')
  );
}

/** The input of the task action that runs a verifier. */
export const actionInput = (verifier: VerifierDefinition) => ({
  operation: 'verify_requirement',
  input: { checkRef: verifier.checkRef, definitionHash: hash(verifier) },
});

/** Runs one verifier now. A file that can't be read never counts as a failed requirement. */
export function inspect({ context }: TaskAggregate, verifier: VerifierDefinition): Observation {
  // definitionHash ties the outcome to the wording of the check: with another expected text the
  // hash differs, and an older observation no longer matches. A null targetRevision means that no
  // verdict was reached.
  const seen = (outcome: Observation['outcome'], targetRevision: string | null = null) =>
    Object.freeze({ checkRef: verifier.checkRef, definitionHash: hash(verifier), targetRevision, outcome });
  const named = isAbsolute(verifier.target)
    ? verifier.target
    : `${context.projectRef}${sep}${verifier.target}`;
  // A relative target stands below the project: /work/shop and index.html give
  // /work/shop/index.html. The second isAbsolute is needed because projectRef may itself be
  // relative.
  const path = isAbsolute(named) ? resolveSafe(named) : '';
  if (!pathResolved(path)) return seen('UNKNOWN');
  const read = readTextForAi(path, 0, AI_TEXT_LIMIT);
  if (!read.ok || read.contentMatchesSource !== true || !isDigest(read.revision)) return seen('UNKNOWN');
  // Compares hashes, not the content that was read, so it can stand before the test for
  // truncation, and a cut read still gets a verdict. JSON has to be parsed whole and stays UNKNOWN
  // then.
  if (verifier.kind === 'FILE_TEXT_EQUALS_V1')
    return seen(read.revision === sha256Hex(verifier.expectedText) ? 'PASS' : 'FAIL', read.revision);
  if (read.truncated) return seen('UNKNOWN');
  return seen(holdsJson(read.content, verifier.expectedValue) ? 'PASS' : 'FAIL', read.revision);
}

function holdsJson(content: string, expected: unknown): boolean {
  try {
    return hash(parseExactJson(Buffer.from(content), JSON_LIMITS)) === hash(expected);
  } catch {
    // Content that doesn't parse ends as FAIL with its revision, not as UNKNOWN: the file was
    // read, and it doesn't hold the value.
    return false;
  }
}

/** An observation stands only while its file is byte for byte what it read. */
function fresh(task: TaskAggregate, observation: Observation): boolean {
  try {
    const now = inspect(task, definition(task, observation.checkRef));
    // The hashes cover checkRef, definition, revision and outcome together. Two UNKNOWN
    // observations would match each other, so a null revision is refused first.
    return observation.targetRevision !== null && hash(now) === hash(observation);
  } catch {
    return false;
  }
}

export interface VerificationLookups {
  readTask(taskId: string): TaskAggregate;
  readVerification(evidenceRef: string): { receipt: EvidenceReceipt; observation: Observation } | undefined;
  latestStart(taskId: string, contractHash: string, inputHash: string): ActionStart | undefined;
  verificationForAction(taskId: string, actionRef: string): VerificationRecord | undefined;
}

/** What the latest run of a check recorded. A newer run without a result hides the older ones. */
export function latestRun(lookups: VerificationLookups, task: TaskAggregate, checkRef: string) {
  const inputHash = hash(actionInput(definition(task, checkRef)));
  // The input hash contains the definition's hash, so runs of an earlier wording under the same
  // checkRef are not found.
  const start = lookups.latestStart(task.taskId, task.proposal?.hash ?? '', inputHash);
  return start && lookups.verificationForAction(task.taskId, start.actionRef);
}

export function readers(lookups: VerificationLookups): SyncEvidenceReaders {
  return {
    readEvidence(ref, { taskId, contractHash }) {
      const found = lookups.readVerification(ref);
      if (!found) return undefined;
      const { receipt, observation } = found;
      const task = lookups.readTask(taskId);
      const belongs =
        receipt.taskId === taskId &&
        receipt.contractHash === contractHash &&
        contractHash === task.proposal?.hash;
      // The receipt, the caller and the task's present proposal must name the same contract; then
      // the file is read again. A receipt for a file that has changed since is withheld.
      return belongs && fresh(task, observation) ? receipt : undefined;
    },

    readLatestEvidence({ taskId, contractHash, requirementId, kind, checkRef }) {
      if (kind !== 'CHECK' || checkRef === null) return undefined;
      const task = lookups.readTask(taskId);
      if (task.proposal?.hash !== contractHash) return undefined;
      // A check that the plan doesn't hold makes definition throw, which counts as no evidence
      // here. readTask stands outside, so its failure reaches the caller.
      try {
        const run = latestRun(lookups, task, checkRef);
        const receipt = run?.receipts.find((held) => held.requirementId === requirementId);
        if (!run || !receipt || !fresh(task, run.observation)) return undefined;
        return { evidenceRef: receipt.evidenceRef, attempt: receipt.attempt };
      } catch {
        return undefined;
      }
    },
  };
}
