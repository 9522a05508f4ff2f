// Verifications, their receipts, and the coverage of a plan.
import { eventOf, fail, hash, type TaskAggregate, type TaskPort } from '../contract/task-contract.ts';
import type { EvidenceReaders, Observation, RequirementCoverage } from '../proof/evidence-types.ts';
import { coverage, coverageSync, readReceipt, receiptLink } from '../proof/task-evidence.ts';
import { latestRun, readers, type VerificationLookups } from '../proof/task-verifier.ts';
import type { TaskRegisters } from './task-registers.ts';

/**
 * `read` gives the task as it stands now and `append` writes one event. The operations that wait
 * for a reader compare revisions again afterwards, because other events may be appended in the
 * meantime.
 */
export function evidenceOperations(
  { read, append }: TaskPort,
  held: TaskRegisters,
  outside: EvidenceReaders,
) {
  const lookups: VerificationLookups = {
    readTask: read,
    readVerification: (evidenceRef) => held.checkReceipts.get(evidenceRef),
    // The last match wins, so of two tool starts with the same plan and input the later one
    // counts. A task without an entry gives an empty list, and so undefined.
    latestStart: (taskId, contractHash, inputHash) =>
      [...(held.entries.get(taskId)?.starts.values() ?? [])].findLast(
        (start) =>
          start.kind === 'TOOL' && start.contractHash === contractHash && start.inputHash === inputHash,
      ),
    verificationForAction: (taskId, actionRef) => held.entries.get(taskId)?.verifications.get(actionRef),
  };
  // One outside reader is enough to make this false. The outside pair then replaces the built-in
  // one whole, with no fallback for a reader it lacks, and synchronous coverage is refused.
  const isBuiltIn = !outside.readEvidence && !outside.readLatestEvidence;
  const provider: EvidenceReaders = isBuiltIn ? held.acceptance.wrap(readers(lookups)) : outside;

  function guarded(beforeRead: (() => void) | undefined): EvidenceReaders {
    const guard = <Args extends unknown[]>(reader: ((...args: Args) => unknown) | undefined) =>
      reader &&
      ((...args: Args) => {
        // Runs before each single read, not once per coverage; if it throws, the reader is not
        // called.
        beforeRead?.();
        return reader(...args);
      });
    return {
      readEvidence: guard(provider.readEvidence),
      readLatestEvidence: guard(provider.readLatestEvidence),
    };
  }

  // `result` is worked out before this call, so the comparison comes last: coverage computed at
  // revision 7 is refused if the task stands at 8 by then.
  function unmoved<Result>(task: TaskAggregate, result: Result): Result {
    return read(task.taskId).revision === task.revision ? result : fail('TASK_REVISION_CONFLICT');
  }

  return {
    latestVerification: (taskId: string, checkRef: string): Observation | null =>
      latestRun(lookups, read(taskId), checkRef)?.observation ?? null,

    recordVerification(taskId: string, actionRef: string, observation: Observation): TaskAggregate {
      const task = read(taskId);
      const known = lookups.verificationForAction(taskId, actionRef);
      if (!known) return append(eventOf(task, 'CHECK_RESULT', { actionRef, observation }));
      // The same observation for the same action is a repeat and leaves the task as it is. A
      // different one is refused, so a recorded verification cannot be replaced.
      return hash(known.observation) === hash(observation) ? task : fail('TASK_VERIFICATION_CONFLICT');
    },

    async linkEvidence(taskId: string, expectedRevision: number, ref: string): Promise<TaskAggregate> {
      const task = read(taskId);
      if (task.revision !== expectedRevision || task.phase !== 'ACTIVE') fail('TASK_REVISION_CONFLICT');
      const receipt = (await readReceipt(provider, task, ref)) ?? fail('TASK_EVIDENCE_UNAVAILABLE');
      // The await above let other events in, so the revision is checked again before anything is
      // appended.
      const link = unmoved(task, receiptLink(receipt));
      const known = task.evidenceRefs.find(({ evidenceRef }) => evidenceRef === ref);
      if (!known) return append(eventOf(task, 'EVIDENCE_LINK', link));
      // A ref that is already linked must still lead to the same receipt hash.
      return known.receiptHash === link.receiptHash ? task : fail('TASK_EVIDENCE_CHANGED');
    },

    async requirementCoverage(taskId: string, beforeRead?: () => void): Promise<RequirementCoverage> {
      const task = read(taskId);
      return unmoved(task, await coverage(task, guarded(beforeRead), held.ledger.blockedRequirements(task)));
    },

    requirementCoverageSync(taskId: string, beforeRead?: () => void): RequirementCoverage {
      if (!isBuiltIn) fail('TASK_SYNCHRONOUS_EVIDENCE_UNAVAILABLE');
      const task = read(taskId);
      return unmoved(task, coverageSync(task, guarded(beforeRead), held.ledger.blockedRequirements(task)));
    },
  };
}
