// Before an answer leaves: did a secret stand in it, and does one stand there still?
import type { ResponseCandidate } from '../../control-core/gate/record-types.ts';
import { recordBelongsToAction } from '../../control-core/reports/action-derived-ref.ts';
import {
  type RedactionReport,
  verifyRedactionReportIdentity,
} from '../../control-core/reports/redaction-report.ts';
import {
  assertRedactionReport,
  assertResponseCandidate,
} from '../../control-core/trust/schema-capability-state.ts';
import { createCheck } from './trace-check-frame.ts';

export const CHECK_REFS = Object.freeze({ REDACTION: 'CHECK-G07-SECRET-REDACTION' });

export const REASON = Object.freeze({
  SECRET_EXPOSURE: 'REASON-G07-SECRET-EXPOSURE',
  SECRET_MASKED: 'REASON-G07-SECRET-MASKED-IN-DELIVERY',
  REDACTION_VALID: 'REASON-G07-SECRET-REDACTION-VALID',
  CHECK_INCOMPLETE: 'REASON-G07-REDACTION-CHECK-INCOMPLETE',
  CHECK_UNKNOWN: 'REASON-G07-REDACTION-CHECK-UNKNOWN',
  REPORT_FOREIGN: 'REASON-G07-REDACTION-REPORT-FOREIGN',
});

/** A clean report about other bytes proves nothing about these. */
const examined = (report: RedactionReport, { content }: ResponseCandidate): boolean =>
  report.contentRef === content.contentRef &&
  report.contentHash === content.contentHash &&
  report.deliveredByteLength === content.byteLength;

/**
 * Has its own name because evaluate passes it with each outcome, besides the frame's own use of
 * it.
 */
const checkRef = CHECK_REFS.REDACTION;
const check = createCheck({
  checkRef,
  outcomeKind: 'G07_RAW_CHECK_OUTCOME',
  receiptKind: 'G07_REDACTION_INPUT_RECEIPT',
  codePrefix: 'G07',
  reasons: { checkIncomplete: REASON.CHECK_INCOMPLETE, checkUnknown: REASON.CHECK_UNKNOWN },
  inputKeys: ['report', 'candidate', 'actionRef', 'actionRevision'],
  // The casts rest on the two assertions before them. A further record needs its own assertion
  // here, or evaluate would read fields that were not checked.
  admitInputs(capability, { report, candidate }) {
    assertRedactionReport(capability, report);
    assertResponseCandidate(capability, candidate);
    return { report: report as RedactionReport, candidate: candidate as ResponseCandidate };
  },
  // The order counts: first whether the report is intact, then whether it is about this action and
  // these bytes, and only then what it found. If the flags were read first, a clean report about
  // another text could turn this answer green.
  evaluate({ records: { report, candidate }, action }, outcome) {
    // A report whose identity does not hold says nothing either way, so the outcome is marked
    // INCOMPLETE as well as red.
    if (!verifyRedactionReportIdentity(report))
      return outcome(checkRef, 'RED', [REASON.CHECK_INCOMPLETE], 'INCOMPLETE');
    // Both questions are needed: a report may belong to the action and still describe other bytes
    // than the candidate's.
    if (!recordBelongsToAction(report, action) || !examined(report, candidate))
      return outcome(checkRef, 'RED', [REASON.REPORT_FOREIGN]);
    // Comes before the yellow because a surviving secret may also be marked as found in the
    // source. With both flags true, the other order would report it as masked.
    if (report.secretSurvivedInDelivery) return outcome(checkRef, 'RED', [REASON.SECRET_EXPOSURE]);
    if (report.secretFoundInSource) return outcome(checkRef, 'YELLOW', [REASON.SECRET_MASKED]);
    return outcome(checkRef, 'GREEN', [REASON.REDACTION_VALID]);
  },
});

export const judgeRedaction = check.judge;
