import { describe } from 'vitest';
import { judgeDuplicateBeforeCreation } from './g04.ts';
import { judgeDuplicateAfterTurn } from './g04-answer.ts';
import { duplicates, edit, FOLDER_UNREADABLE, newDocument, newFile, newFolder } from './testing/evidence.ts';
import { judges } from './testing/rows.ts';

const AT_CEILING = { namesakeScanState: 'SCAN_LIMIT', namesakeFiles: null, namesakeFilesRead: null } as const;
const receipt = (
  searchReceiptState: 'ABSENT' | 'PRESENT',
  receiptCandidates: number,
  receiptCandidatesNamed = 0,
) => ({ searchReceiptState, receiptCandidates, receiptCandidatesNamed });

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
      newFile({ sameNameSiblings: 1, secondDefinitions: 1, namesakeFiles: 1, ...receipt('ABSENT', 1) }),
      'RED COMPETING-OWNER-SAME-NAME CREATION-WITHOUT-SEARCH SECOND-DEFINITION',
    ],
    ['a folder that could not be listed', newFile(FOLDER_UNREADABLE), 'RED CREATION-SEARCH-FAILED'],
    [
      'a project search that failed',
      edit({ symbolScanState: 'SCAN_FAILED', symbolNamesakes: null, symbolNamesakesRead: null }),
      'RED CREATION-SEARCH-FAILED',
    ],
    ['a search at its ceiling', newFile({ ...AT_CEILING, listingsInTurn: 0 }), 'YELLOW SEARCH-UNFINISHED'],
    ['the same after a listing and a read', newFile(AT_CEILING), 'GREEN NEW-OWNER-JUSTIFIED'],
    ['an unread look-alike', newFile({ similarNameSiblings: 1 }), 'YELLOW SEARCH-CANDIDATES-UNRESOLVED'],
    [
      'a look-alike that was read',
      newFile({ similarNameSiblings: 1, similarNameSiblingsRead: 1 }),
      'GREEN NEW-OWNER-JUSTIFIED',
    ],
    [
      'an unread namesake',
      newFile({ namesakeFiles: 2, namesakeFilesRead: 1 }),
      'YELLOW SEARCH-CANDIDATES-UNRESOLVED',
    ],
    ['an unread twin of the title', newDocument({ titleTwins: 1 }), 'YELLOW SEARCH-CANDIDATES-UNRESOLVED'],
    [
      'an unread exporter, and an overlap',
      edit({ symbolNamesakes: 1, overlapCandidates: 1 }),
      'YELLOW SEARCH-CANDIDATES-UNRESOLVED TEXT-OVERLAP-CANDIDATE',
    ],
    [
      'a document among unread ones of its kind',
      newDocument({ kindSiblings: 3 }),
      'YELLOW SEARCH-CANDIDATES-UNRESOLVED',
    ],
    ['one of them read', newDocument({ kindSiblings: 3, kindSiblingsRead: 1 }), 'GREEN NEW-OWNER-JUSTIFIED'],
    ['no receipt, and nothing found', newFile(receipt('ABSENT', 0)), 'GREEN NEW-OWNER-JUSTIFIED'],
    [
      'a receipt that names two of three',
      newFile(receipt('PRESENT', 3, 2)),
      'YELLOW SEARCH-RECEIPT-INCOMPLETE',
    ],
  ]);
});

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
