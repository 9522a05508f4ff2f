export type { CollectedChange, CollectedFolder, CopyCollection } from './collect-copy.ts';
export { ownTemp, removeFolder, sweepStaleCopies } from './own-temp.ts';
export { isText } from './project-files.ts';
export { prepareRunCopy, type RunCopy } from './run-copy.ts';
export { runChangesForReview } from './task-runs.ts';
