// The live index of the enabled projects. Every question is answered at once, without a walk of its own.
export type { TreeMark } from '../../../../shared/channels/tree-marks.ts';
export {
  type DuplicateFindings,
  duplicateFacts,
  duplicateFacts as proposalDuplicates,
  type OverlapPlace,
  postCreationScan,
  type SecondDefinition,
  turnFindings,
} from './duplicate-facts.ts';
export { type DuplicateNames, duplicateNames } from './duplicate-names.ts';
export {
  configureSnapshot,
  noteFsChange,
  noteWritten,
  recordFor,
  relOfPath,
  rootOf,
  walked,
} from './enabled-projects.ts';
export { consumers, isOfSeries, manifestOf, namesakes, titleTwins } from './lookups.ts';
export {
  contentStateOf,
  type ScanLook,
  type ScanState,
  type SnapshotFile,
  type SnapshotRecord,
  stateOf,
} from './snapshot-record.ts';
export { readText } from './snapshot-walk.ts';
export { configureTreeMarks, publishMarks, sendMarks } from './tree-marks.ts';
export { type TurnDuplicateLook, turnDuplicateLook } from './turn-duplicates.ts';
