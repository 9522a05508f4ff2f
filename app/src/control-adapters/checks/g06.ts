// Before a change: what it does to the file. What the file carried before is never held against it.
import type { ContextReport } from '../../control-core/reports/context-report.ts';
import { firstTier, some, someUnread, structuralReasons } from './colours.ts';
import { createContextCheck } from './trace-check-frame.ts';

export const CHECK_REFS = Object.freeze({
  MEASURE_BEFORE_MUTATION: 'CHECK-G06-FILE-AT-LIMIT-BEFORE-MUTATION',
});

export const REASON = Object.freeze({
  CROSSES_MEASURE: 'REASON-G06-FILE-CROSSES-ITS-MEASURE',
  QUALITY_INCOMPLETE: 'REASON-G06-QUALITY-CHECK-INCOMPLETE',
  CONFIRMED_DEFECT: 'REASON-G06-CONFIRMED-DEFECT',
  COMPETING_STATE_OWNER: 'REASON-G06-COMPETING-STATE-OWNER',
  LIMITED_DEBT_DECLARED: 'REASON-G06-LIMITED-DEBT-DECLARED',
  CONSUMER_UNVERIFIED: 'REASON-G06-CONSUMER-UNVERIFIED',
  CHANGE_INTEGRITY_CONFIRMED: 'REASON-G06-CHANGE-INTEGRITY-CONFIRMED',
  CHANGED_AREA_VERIFIED: 'REASON-G06-CHANGED-AREA-VERIFIED',
  CHECK_INCOMPLETE: 'REASON-G06-MEASURE-CHECK-INCOMPLETE',
  CHECK_UNKNOWN: 'REASON-G06-MEASURE-CHECK-UNKNOWN',
  EVIDENCE_FOREIGN: 'REASON-G06-MEASURE-EVIDENCE-FOREIGN',
});

/** Only growth past the measure holds: a file that is too long already may be repaired or shortened. */
function measureFaults(report: ContextReport): Record<string, boolean> {
  const { lineMeasure, proposedLines } = report;
  // Without a measure nothing can be crossed, so even an unknown length gives no reason here.
  if (lineMeasure === null) return {};
  // A new file starts from 0 lines, so its null targetLines is not mistaken for a length that is
  // missing.
  const before = report.proposalKind === 'CREATE' ? 0 : report.targetLines;
  // Has to come before the comparison: there a null would count as 0, and a proposal of unknown
  // length would pass as a file that did not grow.
  if (proposedLines === null || before === null) return { [REASON.CHECK_INCOMPLETE]: true };
  // With a measure of 500, going from 900 to 900 lines passes, 900 to 901 is red, and a new file
  // is red from 501 on.
  return { [REASON.CROSSES_MEASURE]: proposedLines > lineMeasure && proposedLines > before };
}

const check = createContextCheck({
  checkRef: CHECK_REFS.MEASURE_BEFORE_MUTATION,
  outcomeKind: 'G06_RAW_CHECK_OUTCOME',
  receiptKind: 'G06_CONTEXT_INPUT_RECEIPT',
  codePrefix: 'G06',
  reasons: structuralReasons(REASON),
  readColours(report, outcome) {
    const measure = measureFaults(report);
    // The findings mean nothing unless the scan finished, so only the measure and the scan itself
    // are judged here. NOT_APPLICABLE adds no reason, which lets a new folder come out as a bare
    // GREEN.
    if (report.qualityScanState !== 'SCANNED') {
      return firstTier(outcome, {
        RED: { ...measure, [REASON.QUALITY_INCOMPLETE]: report.qualityScanState !== 'NOT_APPLICABLE' },
      });
    }
    // When no exports changed, the search for consumers is treated as not applicable, so neither
    // its failure nor an unread file can hold the change.
    const consumers = report.exportsChanged ? report.consumerScanState : 'NOT_APPLICABLE';
    // With 2 of 3 consumers read the result is yellow; with 3 of 3 CHANGED_AREA_VERIFIED joins the
    // green; with 0 of 0 it is left out, since there was nothing to verify. New debt marks pass
    // only as DECLARED, so EXPIRED debt is yellow.
    return firstTier(outcome, {
      RED: {
        ...measure,
        [REASON.CONFIRMED_DEFECT]: some(report.syntaxErrors),
        [REASON.COMPETING_STATE_OWNER]: some(report.newForeignStateWrites),
        [REASON.QUALITY_INCOMPLETE]: consumers === 'SCAN_FAILED',
      },
      YELLOW: {
        [REASON.LIMITED_DEBT_DECLARED]: some(report.newDebtMarks) && report.debtState !== 'DECLARED',
        [REASON.CONSUMER_UNVERIFIED]:
          consumers === 'SCANNED' && someUnread(report.consumerFiles, report.consumerFilesRead),
      },
      GREEN: {
        [REASON.CHANGE_INTEGRITY_CONFIRMED]: true,
        [REASON.CHANGED_AREA_VERIFIED]: consumers === 'SCANNED' && some(report.consumerFiles),
      },
    });
  },
});

export const judgeMeasureBeforeMutation = check.judge;
