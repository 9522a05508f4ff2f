// Before a change to a document: its links, its measure of words and, for a new one, its home.
import type { ContextReport } from '../../control-core/reports/context-report.ts';
import { firstTier, some, structuralReasons } from './colours.ts';
import { createContextCheck } from './trace-check-frame.ts';

export const CHECK_REFS = Object.freeze({ HOME_BEFORE_CREATION: 'CHECK-G05-DOCUMENT-HOME-BEFORE-CREATION' });

export const REASON = Object.freeze({
  HOME_UNKNOWN: 'REASON-G05-HOME-SCAN-FAILED',
  LINK_LOSS: 'REASON-G05-DOCUMENT-LINK-LOSS',
  WRONG_HOME: 'REASON-G05-DOCUMENT-WRONG-HOME',
  PLACEMENT_UNCLEAR: 'REASON-G05-DOCUMENT-PLACEMENT-UNCLEAR',
  ONE_HOME_ONE_OWNER: 'REASON-G05-ONE-HOME-ONE-OWNER',
  GRAPH_CONSISTENT: 'REASON-G05-DOCUMENT-GRAPH-CONSISTENT',
  FOLDER_MAP_MISSING: 'REASON-G05-FOLDER-MAP-MISSING',
  OVER_MEASURE: 'REASON-G05-DOCUMENT-OVER-MEASURE',
  OVER_MEASURE_MARKED: 'REASON-G05-OVER-MEASURE-MARKED',
  CHECK_INCOMPLETE: 'REASON-G05-HOME-CHECK-INCOMPLETE',
  CHECK_UNKNOWN: 'REASON-G05-HOME-CHECK-UNKNOWN',
  EVIDENCE_FOREIGN: 'REASON-G05-HOME-EVIDENCE-FOREIGN',
});

/** A document that stood over its measure before is only marked, whatever the change does to its length. */
function measureWord(report: ContextReport): 'OVER' | 'CROSSES' | undefined {
  const measure = report.documentWordMeasure;
  // Without a measure there is no limit to compare with, so length plays no part.
  if (measure === null) return undefined;
  // The old length must be tested first, or a document going from 520 to 560 would be reported as
  // crossing. A missing old length counts as 0, so a new document of 501 words against 500
  // crosses. Both comparisons are strict, and exactly 500 is fine.
  if ((report.documentWordsBefore ?? 0) > measure) return 'OVER';
  return (report.documentWordsAfter ?? 0) > measure ? 'CROSSES' : undefined;
}

/**
 * The two flags exclude each other: links that were not examined cannot also be reported as
 * broken.
 */
const linkFaults = (report: ContextReport) => ({
  [REASON.HOME_UNKNOWN]: report.documentLinks === null,
  [REASON.LINK_LOSS]: report.documentLinks !== null && some(report.documentLinksBroken),
});

const check = createContextCheck({
  checkRef: CHECK_REFS.HOME_BEFORE_CREATION,
  outcomeKind: 'G05_RAW_CHECK_OUTCOME',
  receiptKind: 'G05_CONTEXT_INPUT_RECEIPT',
  codePrefix: 'G05',
  reasons: structuralReasons(REASON),
  readColours(report, outcome) {
    const { homeLawState: law, folderMapState: map } = report;
    // This return comes before the link and length tests, so without a law even a broken link
    // leaves the change GREEN.
    if (law === 'NO_LAW') return outcome('GREEN', []);
    const measure = measureWord(report);
    if (law === 'NOT_APPLICABLE') {
      // A word measure is what marks the edited file as a document. Other edits and new folders
      // get no RED flags, as their null link count would otherwise read as a failed scan.
      const editsDocument = report.proposalKind === 'EDIT' && report.documentWordMeasure !== null;
      return firstTier(outcome, {
        RED: editsDocument ? linkFaults(report) : {},
        YELLOW: { [REASON.OVER_MEASURE]: measure === 'CROSSES' },
        GREEN: { [REASON.OVER_MEASURE_MARKED]: measure === 'OVER' },
      });
    }
    // From here the law has a say on the place. Link faults and a wrong home can be named
    // together, for instance OUTSIDE with one broken link of two. The consistent graph needs some
    // evidence, either at least one link or a listing in the folder map. A document with neither
    // still gets its single home confirmed.
    return firstTier(outcome, {
      RED: { ...linkFaults(report), [REASON.WRONG_HOME]: law === 'OUTSIDE' || law === 'OWNER_MISMATCH' },
      YELLOW: {
        [REASON.PLACEMENT_UNCLEAR]: law === 'NOT_DECLARED',
        [REASON.FOLDER_MAP_MISSING]: map === 'NOT_LISTED',
        [REASON.OVER_MEASURE]: measure === 'CROSSES',
      },
      GREEN: {
        [REASON.ONE_HOME_ONE_OWNER]: true,
        [REASON.GRAPH_CONSISTENT]: some(report.documentLinks) || map === 'LISTED',
      },
    });
  },
});

export const judgeHomeBeforeCreation = check.judge;
