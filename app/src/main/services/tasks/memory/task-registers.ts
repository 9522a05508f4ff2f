// What the journal adds up to. Everything here is rebuilt from it at every load.
import type { requestReview } from '../cards/acceptance-card.ts';
import type { ActionResult, ActionStart, TaskAggregate, TaskPort } from '../contract/task-contract.ts';
import type { EvidenceReceipt, Observation, VerificationRecord } from '../proof/evidence-types.ts';
import { createTaskReviews } from '../proof/task-findings.ts';
import { createRequirementLedger } from '../proof/task-requirement-ledger.ts';
import { createUserAcceptance } from '../proof/task-user-acceptance.ts';
import { createActionHistory } from './action-history.ts';
import type { ReceiptView, SourceReceipt } from './task-source-receipt.ts';

/** One task with what is kept beside it. */
export interface TaskEntry {
  task: TaskAggregate;
  /** The task's revision since which only the agent's own actions have been noted: no plan depends on those. */
  planRevision: number;
  /** By plan hash: the sources that the task held when the person confirmed that version. */
  readonly confirmedSources: Map<string, ReadonlySet<string>>;
  /** These three by action reference. */
  readonly starts: Map<string, ActionStart>;
  readonly results: Map<string, ActionResult>;
  readonly verifications: Map<string, VerificationRecord>;
  readonly pendingReceipts: Map<string, SourceReceipt>;
}

export const newEntry = (task: TaskAggregate): TaskEntry => ({
  task,
  planRevision: task.revision,
  confirmedSources: new Map(),
  starts: new Map(),
  results: new Map(),
  verifications: new Map(),
  pendingReceipts: new Map(),
});

export type TaskRegisters = ReturnType<typeof createTaskRegisters>;

export function createTaskRegisters(port: TaskPort, review?: typeof requestReview) {
  const history = createActionHistory();
  const held = {
    entries: new Map<string, TaskEntry>(),
    /** By context key: the chat's tasks in order of creation, and the selected one. */
    chats: new Map<string, { readonly entries: TaskEntry[]; selected?: TaskEntry }>(),
    sourceReceipts: new Map<string, SourceReceipt>(),
    checkReceipts: new Map<string, { receipt: EvidenceReceipt; observation: Observation }>(),
    history,
    acceptance: createUserAcceptance({ ...port, review }),
    reviews: createTaskReviews({ ...port, changers: history.changeEngines }),
    ledger: createRequirementLedger(port),
  };
  const wasConfirmed = (taskId: string, proposalHash: string | undefined, sourceId: string): boolean =>
    held.entries
      .get(taskId)
      ?.confirmedSources.get(proposalHash ?? '')
      ?.has(sourceId) === true;
  const receiptView: ReceiptView = {
    pending: (taskId) => [...(held.entries.get(taskId)?.pendingReceipts.values() ?? [])],
    readReceipt: (receiptRef) => held.sourceReceipts.get(receiptRef),
    isConfirmed: (task, sourceId) => wasConfirmed(task.taskId, task.proposal?.hash, sourceId),
  };
  return {
    ...held,
    wasConfirmed,
    receiptView,
    clear(): void {
      for (const register of Object.values(held)) register.clear();
    },
  };
}
