/*
 * Runs the two G06 judges through tables of rows, one for the moment before a change and one for
 * the end of a turn. A row is a name, a piece of evidence and the expected verdict, written as the
 * colour followed by the reasons without their REASON-G06- prefix; a colour alone means that no
 * reason is expected. The helpers set only the fields a row is about and leave the rest to the
 * evidence builders.
 */
import { describe } from 'vitest';
import { judgeMeasureBeforeMutation } from './g06.ts';
import { judgeQualityAfterTurn } from './g06-answer.ts';
import { edit, newFile, newFolder, pythonEdit, quality } from './testing/evidence.ts';
import { judges } from './testing/rows.ts';

/**
 * A scan that did not finish has found nothing out, so its findings are null and not 0. The row
 * that uses this also grows a file from 10 to 600 lines, which pins that the measure is still
 * judged when the scan cannot be.
 */
const UNSEEN = {
  qualityScanState: 'UNKNOWN',
  syntaxErrors: null,
  newForeignStateWrites: null,
  newDebtMarks: null,
  exportsChanged: null,
} as const;
/**
 * Fixes the measure at 500, so 500 lines pass and 501 do not. A null target goes with a new file,
 * a null proposal with a length that is not known.
 */
const lines = (targetLines: number | null, proposedLines: number | null) => ({
  lineMeasure: 500,
  targetLines,
  proposedLines,
});
/**
 * Exports have to be changed here, because the judge ignores the consumer counts otherwise.
 */
const consumers = (consumerFiles: number, consumerFilesRead: number) =>
  edit({ exportsChanged: true, consumerScanState: 'SCANNED', consumerFiles, consumerFilesRead });

describe('before a change', () => {
  judges(judgeMeasureBeforeMutation, [
    ['a new file of exactly the measure', newFile(lines(null, 500)), 'GREEN CHANGE-INTEGRITY-CONFIRMED'],
    ['one line more', newFile(lines(null, 501)), 'RED FILE-CROSSES-ITS-MEASURE'],
    ['repairing a file that is too long', edit(lines(900, 900)), 'GREEN CHANGE-INTEGRITY-CONFIRMED'],
    ['growing it in a language nobody parses', pythonEdit(lines(900, 901)), 'RED FILE-CROSSES-ITS-MEASURE'],
    ['a length that is not given', pythonEdit(lines(10, null)), 'RED MEASURE-CHECK-INCOMPLETE'],
    ['a new folder', newFolder(), 'GREEN'],
    [
      'an inspection that did not finish',
      edit({ ...UNSEEN, ...lines(10, 600) }),
      'RED FILE-CROSSES-ITS-MEASURE QUALITY-CHECK-INCOMPLETE',
    ],
    [
      'all defects',
      edit({ syntaxErrors: 1, newForeignStateWrites: 1, newDebtMarks: 1 }),
      'RED COMPETING-STATE-OWNER CONFIRMED-DEFECT',
    ],
    ['agreed debt', edit({ newDebtMarks: 1, debtState: 'DECLARED' }), 'GREEN CHANGE-INTEGRITY-CONFIRMED'],
    [
      'debt whose term has ended',
      edit({ newDebtMarks: 1, debtState: 'EXPIRED' }),
      'YELLOW LIMITED-DEBT-DECLARED',
    ],
    ['an unread consumer', consumers(3, 2), 'YELLOW CONSUMER-UNVERIFIED'],
    ['all consumers read', consumers(3, 3), 'GREEN CHANGE-INTEGRITY-CONFIRMED CHANGED-AREA-VERIFIED'],
    ['no consumer at all', consumers(0, 0), 'GREEN CHANGE-INTEGRITY-CONFIRMED'],
    [
      'a search for consumers that failed',
      edit({ exportsChanged: true, consumerScanState: 'SCAN_FAILED' }),
      'RED QUALITY-CHECK-INCOMPLETE',
    ],
  ]);
});

// The failed search carries an orphan file too, yet only the red reason is expected: a yellow is
// not listed beside it.
describe('after a turn', () => {
  judges(judgeQualityAfterTurn, [
    ['nothing left behind', quality(), 'GREEN TURN-LEFT-CLEAN'],
    [
      'all yellows',
      quality({ orphanFiles: 1, unparsedFiles: 1, unusedNames: 2, referenceScanState: 'SCAN_LIMIT' }),
      'YELLOW TURN-FILE-NOT-PARSED TURN-ORPHAN-FILE TURN-SEARCH-UNFINISHED UNREACHABLE-TAIL',
    ],
    [
      'a search that failed',
      quality({ orphanFiles: 1, referenceScanState: 'SCAN_FAILED' }),
      'RED AFTER-TURN-CHECK-INCOMPLETE',
    ],
  ]);
});
