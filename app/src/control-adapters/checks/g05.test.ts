/*
 * Checks the two document judges: one weighs the links, length and home of a document before it is
 * written, the other a step that moves or deletes documents. Named fragments of evidence are
 * spread over a sound edit or a new document, so that faults can be combined in one row. The
 * combined rows show that all reasons of the worst colour are kept together.
 */
import { describe } from 'vitest';
import { judgeHomeBeforeCreation } from './g05.ts';
import { judgeDocumentMoveBeforeStep } from './g05-move-step.ts';
import { documentEdit, edit, move, newDocument, newFolder } from './testing/evidence.ts';
import { judges } from './testing/rows.ts';

/**
 * Null says the links were not examined; a zero would say that none were found.
 */
const NOT_LOOKED_AT = { documentLinks: null, documentLinksBroken: null };
const BROKEN = { documentLinks: 2, documentLinksBroken: 1 };
/**
 * One word above the measure is enough, as the limit itself is still allowed.
 */
const TOO_LONG = { documentWordMeasure: 500, documentWordsAfter: 501 };
/**
 * The measure is fixed at 500, so only the lengths before and after vary. From 480 to 500 raises
 * nothing, from 500 to 501 crosses, and 520 to 560 was over already.
 */
const grows = (documentWordsBefore: number, documentWordsAfter: number) =>
  documentEdit({ documentWordMeasure: 500, documentWordsBefore, documentWordsAfter });

// The row without a law carries broken links and too many words on purpose: both must be ignored.
// An edit whose links nobody looked at is RED, while code and new folders pass without any link
// evidence.
describe('before a change', () => {
  judges(judgeHomeBeforeCreation, [
    ['an edit of code', edit(), 'GREEN'],
    ['a new folder', newFolder(), 'GREEN'],
    ['an edited document whose links nobody looked at', documentEdit(NOT_LOOKED_AT), 'RED HOME-SCAN-FAILED'],
    ['an edit that breaks a link', documentEdit(BROKEN), 'RED DOCUMENT-LINK-LOSS'],
    ['growing to the measure', grows(480, 500), 'GREEN'],
    ['growing past it', grows(500, 501), 'YELLOW DOCUMENT-OVER-MEASURE'],
    ['a document that was over it already', grows(520, 560), 'GREEN OVER-MEASURE-MARKED'],
    [
      'a new document without a law',
      newDocument({ homeLawState: 'NO_LAW', ...BROKEN, ...TOO_LONG }),
      'GREEN',
    ],
    ['in its home', newDocument(), 'GREEN ONE-HOME-ONE-OWNER'],
    [
      'in its home and its map',
      newDocument({ folderMapState: 'LISTED' }),
      'GREEN DOCUMENT-GRAPH-CONSISTENT ONE-HOME-ONE-OWNER',
    ],
    [
      'in its home with whole links',
      newDocument({ documentLinks: 2 }),
      'GREEN DOCUMENT-GRAPH-CONSISTENT ONE-HOME-ONE-OWNER',
    ],
    [
      'outside its home with a broken link',
      newDocument({ homeLawState: 'OUTSIDE', ...BROKEN }),
      'RED DOCUMENT-LINK-LOSS DOCUMENT-WRONG-HOME',
    ],
    [
      'in the home of another owner',
      newDocument({ homeLawState: 'OWNER_MISMATCH' }),
      'RED DOCUMENT-WRONG-HOME',
    ],
    [
      'all yellows',
      newDocument({ homeLawState: 'NOT_DECLARED', folderMapState: 'NOT_LISTED', ...TOO_LONG }),
      'YELLOW DOCUMENT-OVER-MEASURE DOCUMENT-PLACEMENT-UNCLEAR FOLDER-MAP-MISSING',
    ],
  ]);
});

// The last two rows differ only in the reads of the turn, which decide whether a search stopped at
// its ceiling is YELLOW or GREEN.
describe('before a move', () => {
  judges(judgeDocumentMoveBeforeStep, [
    ['a clean move', move(), 'GREEN DOCUMENT-GRAPH-CONSISTENT ONE-HOME-ONE-OWNER'],
    ['only deletions', move({ deletions: 2 }), 'GREEN DOCUMENT-GRAPH-CONSISTENT'],
    [
      'all reds',
      move({ misplacedMoves: 1, danglingLinks: 1, linkScanState: 'SCAN_FAILED' }),
      'RED DOCUMENT-LINK-LOSS DOCUMENT-WRONG-HOME HOME-SCAN-FAILED',
    ],
    [
      'no home, and an archive without its entry',
      move({ unplacedMoves: 1, archiveMoves: 1, unindexedArchives: 1 }),
      'YELLOW DOCUMENT-LIFECYCLE-UNCLEAR DOCUMENT-PLACEMENT-UNCLEAR',
    ],
    [
      'a search at its ceiling',
      move({ linkScanState: 'SCAN_LIMIT', readsInTurn: 0 }),
      'YELLOW HOME-SEARCH-UNFINISHED',
    ],
    ['the same after a read', move({ linkScanState: 'SCAN_LIMIT' }), 'GREEN ONE-HOME-ONE-OWNER'],
  ]);
});
