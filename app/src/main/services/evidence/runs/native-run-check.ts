export { ownTemp, removeFolder, sweepStaleCopies } from '../../../core/own-temp.ts';
export * from './carry-over.ts';
export { beginsAsProgram, isDataFormat, isObeyed } from './known-bytes.ts';
export { haveSameBytes, isText, projectFiles } from './project-files.ts';
export { prepareRunCopy, type RunCopy } from './run-copy.ts';
export { runChangesForReview } from './task-runs.ts';
export { ignoredOf, writtenFiles } from './written-files.ts';
