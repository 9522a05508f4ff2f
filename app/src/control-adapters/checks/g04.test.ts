/*
 * Checks the duplicate judges on both sides of a change: the first sees a single proposal and the
 * state of its searches, the second the sums of a whole turn. The rows start from a clean edit,
 * file or folder and add one finding or a failed search. Several also show the way back, such as
 * an overlap that no longer counts once the file was read.
 */
import { describe } from 'vitest';
import { judgeDuplicateBeforeCreation } from './g04.ts';
import { judgeDuplicateAfterTurn } from './g04-answer.ts';
import { duplicates, edit, FOLDER_UNREADABLE, newFile, newFolder } from './testing/evidence.ts';
import { judges } from './testing/rows.ts';

/**
 * A failed search leaves null, which is not the same as a count of zero. The row that uses it
 * expects the failure as the only reason, so null must not be taken for a find.
 */
const NO_DEFINITIONS = {
  secondDefinitions: null,
  overlapCandidates: null,
  overlapCandidatesResolved: null,
} as const;
/**
 * Candidates count as unnamed unless the third argument says otherwise. PRESENT with 3 and 2
 * leaves one unnamed and gives YELLOW.
 */
const receipt = (
  searchReceiptState: 'ABSENT' | 'PRESENT',
  receiptCandidates: number,
  receiptCandidatesNamed = 0,
) => ({ searchReceiptState, receiptCandidates, receiptCandidatesNamed });

// A missing receipt is a fault only if there was something to find: ABSENT with one candidate is
// RED, ABSENT with none is GREEN.
describe('before a change', () => {
  judges(judgeDuplicateBeforeCreation, [
    ['a clean edit', edit(), 'GREEN REUSE-OR-EXTEND-SELECTED'],
    ['a clean new folder', newFolder(), 'GREEN NEW-OWNER-JUSTIFIED'],
    [
      'a file in a folder that is not there yet',
      newFile({ siblingScanState: 'PARENT_MISSING' }),
      'GREEN NEW-OWNER-JUSTIFIED',
    ],
    [
      'all reds, and no yellow beside them',
      newFile({ sameNameSiblings: 1, secondDefinitions: 1, overlapCandidates: 1, ...receipt('ABSENT', 1) }),
      'RED COMPETING-OWNER-SAME-NAME CREATION-WITHOUT-SEARCH SECOND-DEFINITION',
    ],
    ['a folder that could not be listed', newFile(FOLDER_UNREADABLE), 'RED CREATION-SEARCH-FAILED'],
    [
      'a project search that failed',
      edit({ definitionScanState: 'SCAN_FAILED', ...NO_DEFINITIONS }),
      'RED CREATION-SEARCH-FAILED',
    ],
    ['lines of an unread file', edit({ overlapCandidates: 1 }), 'YELLOW TEXT-OVERLAP-CANDIDATE'],
    [
      'once it was read',
      edit({ overlapCandidates: 1, overlapCandidatesResolved: 1 }),
      'GREEN REUSE-OR-EXTEND-SELECTED',
    ],
    ['no receipt, and nothing found', newFile(receipt('ABSENT', 0)), 'GREEN NEW-OWNER-JUSTIFIED'],
    [
      'a receipt that names two of three',
      newFile(receipt('PRESENT', 3, 2)),
      'YELLOW SEARCH-RECEIPT-INCOMPLETE',
    ],
  ]);
});

// The last row holds a boundary: excess opinions arrive in the same report but must not colour
// this check.
describe('after a turn', () => {
  judges(judgeDuplicateAfterTurn, [
    [
      'a second definition stands alone',
      duplicates({ addedSecondDefinitions: 1, addedOverlapCandidates: 1, meaningOpinions: 1 }),
      'RED SECOND-DEFINITION',
    ],
    [
      'an overlap and an opinion',
      duplicates({ addedOverlapCandidates: 1, meaningOpinions: 1 }),
      'YELLOW MEANING-OVERLAP-OPINION TEXT-OVERLAP-CANDIDATE',
    ],
    ['excess work belongs to another guard', duplicates({ excessOpinions: 1 }), 'GREEN NO-DUPLICATE-ADDED'],
  ]);
});
