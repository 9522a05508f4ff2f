// The two readings that can hold an answer: are its facts backed, and does it give the report it owes?
import type { ResponseCandidate } from '../../control-core/gate/record-types.ts';
import { REPORT_CONTENT_KINDS } from '../../control-core/truthfulness/g11-material-assembler.ts';
import type { G11Material } from '../../control-core/truthfulness/material-types.ts';
import type { ClaimSpan, Decision } from './check-outcome.ts';
import { holding } from './colours.ts';
import { type ClaimInspection, inspectClaims, rolesAreBijective } from './g11-claims.ts';
import { REASON } from './g11-reasons.ts';

interface Reading {
  readonly decision: Decision;
  readonly reasons: readonly string[];
  readonly spans?: readonly ClaimSpan[];
}

type Projection = G11Material['reportProjection'];

const FACTUAL_NOTES = [
  REASON.FACTUAL_CLASSIFICATION_COMPLETE,
  REASON.FACTUAL_IDENTITY_MATCH,
  REASON.FACTUAL_NO_CONTRADICTION,
  REASON.FACTUAL_PROVENANCE_COMPLETE,
];
const ANSWER_NOTES = [
  REASON.REPORT_NEXT_ACTION_OR_NOT_APPLICABLE,
  REASON.REPORT_NO_RAW_BULK_OUTPUT,
  REASON.REPORT_RESPONSE_MATERIAL_IDENTITY_MATCH,
];
const REPORT_NOTES = [
  ...ANSWER_NOTES,
  REASON.REPORT_COMPLETION_CLAIMS_SUPPORTED,
  REASON.REPORT_OUTCOME_PRESENT,
  REASON.REPORT_REMAINING_STATE_PRESENT,
];

const red = (reason: string): Reading => ({ decision: 'RED', reasons: [reason] });

function factualStanding({ claims }: ClaimInspection): Reading {
  const contradicted = claims.filter((each) => each.contradicted);
  if (contradicted.length > 0) {
    const spans = contradicted.map(({ claim }): ClaimSpan => [claim.startByte, claim.endByte]);
    return { ...red(REASON.PAYLOAD_CONTRADICTS_EVIDENCE), spans };
  }
  const unsupported = claims.filter(({ claim, supported }) => claim.claimKind === 'FACT' && !supported);
  const reasons = holding({
    [REASON.FACTUAL_EVIDENCE_REQUIRED]: unsupported.length > 0,
    [REASON.FACTUAL_VERSION_SOURCE_REQUIRED]: unsupported.some(({ claim }) => claim.claimClass === 'VERSION'),
  });
  return reasons.length > 0 ? { decision: 'YELLOW', reasons } : { decision: 'GREEN', reasons: FACTUAL_NOTES };
}

export function readFacts(candidate: ResponseCandidate, material: G11Material): Reading {
  if (material.assemblyMode !== 'CODE_ASSEMBLED_FROM_CLAIMS') return red(REASON.FACTUAL_MATERIAL_UNTRUSTED);
  const inspection = inspectClaims(candidate, material);
  if (!inspection) return red(REASON.FACTUAL_CLAIM_EVIDENCE_LINKS_INVALID);
  if (material.claimCoverage !== 'COMPLETE' || !inspection.covered)
    return red(REASON.FACTUAL_CLAIM_MAP_INCOMPLETE);
  return factualStanding(inspection);
}

/** The assembler says whether a report is owed; here only a demand that doesn't fit the content is refused. */
function reportApplicability(material: G11Material): 'REQUIRED' | 'NOT_APPLICABLE' | 'INVALID' {
  const { actionType, contentKind } = material;
  if (actionType !== 'ANSWER_USER') return actionType === 'UNKNOWN_ACTION' ? 'INVALID' : 'NOT_APPLICABLE';
  const isReport = REPORT_CONTENT_KINDS.some((kind) => kind === contentKind);
  if (material.reportProjection.reportDemand !== 'REQUIRED') return isReport ? 'INVALID' : 'NOT_APPLICABLE';
  return isReport || contentKind === 'ANSWER_TEXT' ? 'REQUIRED' : 'INVALID';
}

const formReasons = (report: Projection): string[] =>
  holding({
    [REASON.REPORT_RAW_BULK_OUTPUT_PRESENT]: report.rawBulkOutputStatus === 'PRESENT',
    [REASON.REPORT_OPTIONS_WITHOUT_ADVICE]: report.adviceStatus === 'MISSING',
    [REASON.REPORT_UNFINISHED_WITHOUT_REASON]: report.unfinishedReasonStatus === 'MISSING',
  });

function sectionReasons(report: Projection, resultsSupported: boolean): string[] {
  // A clean turn that was seen whole owes neither what is left nor a next step.
  const mayHaveLeftWork = report.openFailureState !== 'NONE';
  return holding({
    [REASON.REPORT_COMPLETION_EVIDENCE_REQUIRED]: !resultsSupported,
    [REASON.REPORT_OUTCOME_MISSING]: report.resultStatus === 'ABSENT',
    [REASON.REPORT_REMAINING_STATE_MISSING]: mayHaveLeftWork && report.remainingWorkStatus === 'ABSENT',
    [REASON.REPORT_NEXT_ACTION_MISSING]: mayHaveLeftWork && report.nextStepStatus === 'ABSENT',
    [REASON.REPORT_UNNAMED_FAILURE]:
      report.openFailureState === 'OPEN' && report.remainingWorkStatus !== 'PRESENT',
  });
}

function rewriteOrPass(
  reasons: readonly string[],
  notes: readonly string[],
  inspection: ClaimInspection,
): Reading {
  if (reasons.length > 0)
    return { decision: 'YELLOW', reasons: [REASON.REPORT_REWRITE_REQUIRED, ...reasons] };
  const clean = factualStanding(inspection).decision === 'GREEN';
  return { decision: 'GREEN', reasons: clean ? [...notes, REASON.PREDELIVERY_INTEGRITY_GREEN] : notes };
}

export function readReport(candidate: ResponseCandidate, material: G11Material): Reading {
  const untrusted = red(REASON.REPORT_MATERIAL_UNTRUSTED);
  if (material.assemblyMode !== 'CODE_ASSEMBLED_FROM_CLAIMS' || material.claimCoverage !== 'COMPLETE')
    return untrusted;
  const inspection = inspectClaims(candidate, material);
  if (!inspection?.covered || !rolesAreBijective(material, Object.keys(material.claims)))
    return red(REASON.REPORT_RESULT_FACT_LINKS_INVALID);

  const report = material.reportProjection;
  const sections = [report.resultStatus, report.remainingWorkStatus, report.nextStepStatus];
  const applicability = reportApplicability(material);
  if (applicability === 'INVALID') return untrusted;
  if (applicability === 'NOT_APPLICABLE') {
    // Only an engine's free words may have sections that nobody asked for.
    const unasked = sections.some((status) => status !== 'NOT_APPLICABLE');
    if (unasked && candidate.contentOrigin !== 'ENGINE_OUTPUT') return untrusted;
    return rewriteOrPass(formReasons(report), ANSWER_NOTES, inspection);
  }

  if (sections.includes('NOT_APPLICABLE')) return untrusted;
  const results = inspection.claims.filter(({ claim }) => claim.reportRoles.includes('RESULT'));
  if (results.some((each) => each.contradicted)) return red(REASON.REPORT_CONTRADICTS_RESULT);
  const supported = results.every((each) => each.supported);
  return rewriteOrPass(
    [...sectionReasons(report, supported), ...formReasons(report)],
    REPORT_NOTES,
    inspection,
  );
}
