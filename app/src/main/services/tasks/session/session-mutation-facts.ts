import { isSweep } from '../../actions/sweep.ts';
import type { MutationFacts } from '../../doors/control-action-throat.ts';
import { collectTaskImpact, verifyTaskImpactResult } from '../../task-policy/impact/task-impact-collector.ts';
import { lineMeasureFor } from '../../task-policy/task-line-measure.ts';
import { taskMutationFacts } from '../../task-policy/task-mutation-facts.ts';
import type { SessionCore } from './session-core.ts';
import { isAutonomyPlan } from './task-autonomy.ts';

type Changes = Parameters<typeof collectTaskImpact>[0]['changes'];

/** What the door of changes knows of the task, before a write and after it. */
export function mutationReaders(core: SessionCore) {
  const root = core.binding.projectRef;
  return {
    /** Null under a message-task: it has no requirements or impact entries that a change could be linked to. */
    mutationFacts(target: string, changes?: Changes, isOneOfMany = false): MutationFacts | null {
      core.assertLive();
      const task = core.selected();
      if (!task || isAutonomyPlan(task.proposal?.plan)) return null;
      const { partialAttachmentRefs, cardPlan } = core.store.requirementLedger(task.taskId);
      const facts = taskMutationFacts(
        task,
        core.source,
        core.sourceConfirmed(task),
        root,
        target,
        core.handedHash(),
        partialAttachmentRefs,
        isOneOfMany || isSweep(changes ?? []),
      );
      const impactEvidence = collectTaskImpact({
        task,
        confirmed: facts.confirmed && core.canRead(),
        root,
        target,
        changes,
      });
      // How long a file may grow is the person's word on a card, never that of a mode.
      const lineMeasure = facts.confirmed ? lineMeasureFor(cardPlan?.lineMeasures, root, target) : null;
      return Object.freeze({ ...facts, lineMeasure, impactEvidence });
    },

    mutationResult(expected: MutationFacts | null | undefined): boolean {
      core.assertLive();
      const task = core.selected();
      if (!expected || !task || task.proposal?.hash !== expected.contractHash) return false;
      const confirmed = core.sourceConfirmed(task) && core.canRead();
      return verifyTaskImpactResult({ task, confirmed, root, expected: expected.impactEvidence });
    },
  };
}
