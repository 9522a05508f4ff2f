// What the turn had read of the target of a change.
import {
  closedList,
  type FactsOf,
  isAbsent,
  isBoolean,
  isDigest,
  listOf,
  oneOf,
  orNull,
  recordWith,
  wholeNumber,
} from '../reports/facts.ts';
import { type ContextFacts, type OfProposal, refuseContext } from './context-facts.ts';

const READ_STATES = closedList('READ_FULLY', 'READ_PARTIALLY', 'NOT_READ', 'NEW_FILE', 'NEW_DIRECTORY');
const REVISION_STATES = closedList('CURRENT', 'STALE', 'UNKNOWN', 'NOT_APPLICABLE');
type RevisionState = (typeof REVISION_STATES)[number];

export const READ_RULES = {
  targetReadState: oneOf(READ_STATES),
  revisionState: oneOf(REVISION_STATES),
  fragmentWithinReadPortion: orNull(isBoolean),
};
type ReadWords = FactsOf<typeof READ_RULES>;

/**
 * Used both to write the read state of a new target and to check it, so the two can't drift apart.
 */
const NEW_TARGET_STATES = { CREATE: 'NEW_FILE', CREATE_DIRECTORY: 'NEW_DIRECTORY' } as const;

type Stretch = readonly [start: number, end: number];
const isPosition = wholeNumber(0);
const isStretch = (value: unknown): value is Stretch =>
  Array.isArray(value) &&
  value.length === 2 &&
  isPosition(value[0]) &&
  isPosition(value[1]) &&
  value[0] <= value[1];
const isStretchList = listOf(isStretch);
const isConfirmedRead = recordWith({ revision: isDigest, ranges: isStretchList });
const isRead = recordWith({ fullFile: isBoolean, readEnd: isPosition });

/** Whether every changed part lies inside one stretch that the agent is proven to have received. */
function changedPartsWereRead({
  confirmedRead,
  currentRevision,
  fragmentEnd,
  fragmentRanges,
}: ContextFacts): boolean {
  // Positions mean something only in the text they were taken from, so a confirmed read of another
  // revision proves nothing.
  if (!isConfirmedRead(confirmedRead) || confirmedRead.revision !== currentRevision) return false;
  const { ranges } = confirmedRead;
  // Stretches must rise and leave a gap: [0, 10] and [11, 20] pass, [0, 10] and [10, 20] do not.
  // The single forward pass below depends on this order.
  if (!ranges.every(([start], index) => start > (ranges[index - 1]?.[1] ?? -1))) return false;
  // Without separate parts, everything from 0 to `fragmentEnd` counts as one changed part.
  const parts = fragmentRanges ?? [[0, fragmentEnd]];
  if (!isStretchList(parts) || parts.length === 0) return false;
  // The furthest end must equal `fragmentEnd`: parts [2, 8] and [22, 30] need 30. Otherwise the
  // two accounts of the change disagree and nothing is proven.
  if (parts.reduce((last, [, end]) => Math.max(last, end), 0) !== fragmentEnd) return false;
  let at = 0;
  return parts
    .toSorted((a, b) => a[0] - b[0])
    .every(([start, end]) => {
      // Skips stretches that end before the part does. With [0, 10] and [20, 40] read, part [22,
      // 30] moves on to the second and passes; part [8, 22] does too but fails, as it starts
      // before 20. Past the last stretch the fallback to `end` stops the loop.
      while ((ranges[at]?.[1] ?? end) < end) at++;
      const read = ranges[at];
      // An empty stretch such as [5, 5] covers nothing, not even an empty part at the same place.
      return read !== undefined && read[0] <= start && read[0] < read[1];
    });
}

function revisionStateOf(readRevision: unknown, currentRevision: unknown): RevisionState {
  // Without two digests there is nothing to compare, and that is UNKNOWN, not STALE.
  if (!isDigest(readRevision) || !isDigest(currentRevision)) return 'UNKNOWN';
  return readRevision === currentRevision ? 'CURRENT' : 'STALE';
}

export function readWords(facts: ContextFacts): ReadWords {
  const { proposalKind, read } = facts;
  if (proposalKind !== 'EDIT') {
    return {
      targetReadState: NEW_TARGET_STATES[proposalKind],
      revisionState: 'NOT_APPLICABLE',
      fragmentWithinReadPortion: null,
    };
  }
  if (isAbsent(read)) {
    // False and not null: null is kept for new targets, and `readWordsAreConsistent` rejects it on
    // an edit.
    return {
      targetReadState: 'NOT_READ',
      revisionState: 'UNKNOWN',
      fragmentWithinReadPortion: false,
    };
  }
  if (!isRead(read))
    refuseContext('The read record of a target names how far it was read and whether to the end.');
  // A full read covers every part without a look at the stretches. Whether it is out of date is
  // told by `revisionState` alone.
  return {
    targetReadState: read.fullFile ? 'READ_FULLY' : 'READ_PARTIALLY',
    revisionState: revisionStateOf(read.revision, facts.currentRevision),
    fragmentWithinReadPortion: read.fullFile || changedPartsWereRead(facts),
  };
}

export function readWordsAreConsistent(words: ReadWords & OfProposal): boolean {
  const isEdit = words.proposalKind === 'EDIT';
  return (
    (words.proposalKind === 'EDIT'
      ? words.targetReadState !== 'NEW_FILE' && words.targetReadState !== 'NEW_DIRECTORY'
      : words.targetReadState === NEW_TARGET_STATES[words.proposalKind]) &&
    isEdit === (words.revisionState !== 'NOT_APPLICABLE') &&
    isEdit === (words.fragmentWithinReadPortion !== null)
  );
}
