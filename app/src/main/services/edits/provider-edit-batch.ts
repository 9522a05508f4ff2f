export type { ActionIdentity, BatchIdentity, CanWrite, FileOperation } from './batch/batch-record.ts';
export { type BatchInput, type BatchResult, commitBatch } from './batch/commit.ts';
export { directoryReceipt, type Receipt } from './batch/observe.ts';
export { pruneCompleted } from './batch/prune.ts';
export {
  followProject,
  leaveAsIs,
  type Owner,
  type RecoveryPlan,
  recoverExact,
  recoverOverlapping,
  recoverOwn,
  recoveryPlan,
  settleInterrupted,
  unfinishedOf,
} from './batch/recovery.ts';
