// A crash may have cut the task off. Before it goes on, its files are whole again, and what ran then is over.
import { halfDoneActions, recoverOwnFiles } from '../../actions/controlled-file-recovery.ts';
import type { CanWrite } from '../../edits/provider-edit-batch.ts';
import { hash } from '../contract/task-contract.ts';
import type { SessionCore } from './session-core.ts';

export function afterCrash({ store, source, intentState }: SessionCore, isInPlan: CanWrite) {
  let recovery: Promise<void> | undefined;

  /** No action outlives the workspace. One whose change still stands half done stays open, and nothing can be accepted. */
  async function closeCutOff(taskId: string): Promise<void> {
    const cutOff = store.cutOffActions(taskId);
    if (cutOff.length === 0) return;
    const halfDone = await halfDoneActions(cutOff.map(({ sourceId }) => sourceId));
    for (const start of cutOff)
      if (!halfDone.includes(start.actionRef))
        store.recordAction(taskId, { ...start, outcome: 'INTERRUPTED', resultHash: hash(null) });
  }

  /** Takes the half of a change back that the crash cut off. The agent hears of that once. */
  return async function settleCrash(): Promise<void> {
    const { ready, taskId, contractHash } = intentState();
    if (!ready || !taskId) return;
    const { sourceId, engineId } = source;
    recovery ??= recoverOwnFiles({ taskId, contractHash, sourceId, engineId }, isInPlan);
    try {
      await recovery;
    } finally {
      recovery = Promise.resolve();
      await closeCutOff(taskId);
    }
  };
}
