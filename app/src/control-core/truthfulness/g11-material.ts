// Writes the material of one answer from its candidate, its admitted blueprint and the bound evidence.
import type { ResponseCandidate } from '../gate/record-types.ts';
import { refuseAdmission } from '../records/control-core-error.ts';
import { ZERO_DIGEST } from '../records/digests.ts';
import { HASH_PROFILE_IDS, hashWithProfile } from '../records/hash-profiles.ts';
import { deepFreezeExactJson } from '../records/inert-record.ts';
import type { ContentKind } from '../routes/route-types.ts';
import { buildRelations, exactClaimText } from './g11-relation-builder.ts';
import {
  assertNoGlueSelfEvidence,
  boundaryStandingLoss,
  inTextOrder,
  MIN_VERBATIM_BYTES,
} from './g11-self-evidence-walls.ts';
import type { TraceSummary } from './g11-trace-facts.ts';
import type { G11Roots } from './judging-bundle.ts';
import type {
  BlueprintClaim,
  ClaimBlueprint,
  ClaimSpan,
  G11Material,
  MaterialClaim,
  MaterialReportProjection,
} from './material-types.ts';
import { sortedEntries } from './reference-forms.ts';
import { type EvidenceState, snapshotIdentityOf } from './trusted-check-resolver.ts';

/** The kinds of content that are a report by their route. */
export const REPORT_CONTENT_KINDS: readonly ContentKind[] = Object.freeze([
  'BLOCKER_TEXT',
  'ERROR_TEXT',
  'FINAL_REPORT_TEXT',
  'PROGRESS_TEXT',
]);

// A claim of a byte or two would be found in almost any source.
const MIN_CLAIM_BYTES = MIN_VERBATIM_BYTES;
/** A turn with no more commands than this, and no change, is still a simple request. */
const SIMPLE_COMMANDS_MAX = 2;
const PROJECTION_POLICY = 'CODE_OWNED_DETERMINISTIC_PROJECTION';

/**
 * Turns one blueprint claim into its material form. The blueprint supplies only the offsets; the
 * text is cut from the answer itself and enters the material as a hash.
 */
function materialClaim(bytes: Buffer, claimRef: string, claim: BlueprintClaim): MaterialClaim {
  const { claimKind, claimClass, startByte, endByte, templateRef } = claim;
  const text = exactClaimText(bytes, startByte, endByte);
  // Null means that the offsets do not cut whole text out of the answer, for example when they run
  // past its end or split a character.
  if (text === null)
    refuseAdmission('G11_MATERIAL_CLAIM_INVALID', 'A claim must be an exact span of the answer.');
  const claimBytes = endByte - startByte;
  // Length is counted in bytes, not characters. Narratives are exempt, so a lone "?" may stand as
  // plain text.
  if (claimKind !== 'NARRATIVE' && claimBytes < MIN_CLAIM_BYTES)
    refuseAdmission('G11_MATERIAL_CLAIM_TOO_SHORT', 'A claim is too short to be held by evidence.', {
      claimRef,
      claimBytes,
      minimumClaimBytes: MIN_CLAIM_BYTES,
    });
  // An absent class or template is left out altogether, since a member set to undefined has no
  // place in exact JSON.
  return {
    claimKind,
    ...(claimClass && { claimClass }),
    startByte,
    endByte,
    claimTextHashProfile: HASH_PROFILE_IDS.G11_CLAIM_TEXT,
    claimTextHash: hashWithProfile(HASH_PROFILE_IDS.G11_CLAIM_TEXT, [claimRef], text),
    labelStatus: claim.labelStatus,
    verificationRequirement: claim.verificationRequirement,
    reportRoles: [...claim.reportRoles],
    ...(templateRef && { templateRef }),
  };
}

/** Whether the spans follow each other from the first byte to the last, without gap or overlap. */
export function spansCover(spans: readonly ClaimSpan[], byteLength: number): boolean {
  // The claims arrive in the order of their refs, which need not be their order in the text.
  const ordered = inTextOrder(spans);
  // The first span must start at 0 and each later one where its predecessor ended. Spans 0 to 5
  // and 5 to 9 cover nine bytes; starting the second at 6 leaves a gap, at 4 an overlap.
  const joined = ordered.every(({ startByte }, index) => startByte === (ordered[index - 1]?.endByte ?? 0));
  // With no spans the last end is undefined and equals no length, so an empty list never covers,
  // not even an empty text.
  return joined && ordered.at(-1)?.endByte === byteLength;
}

/** Whether the turn did enough to owe a report. Without a trace, an answer that says "done" owes one. */
function wasSubstantive(turn: TraceSummary | undefined, { claims }: ClaimBlueprint): boolean {
  if (!turn) return Object.values(claims).some((claim) => claim.claimClass === 'COMPLETION');
  // Any edit that was tried counts, whether it succeeded, failed or has an unknown outcome, and so
  // does a single open failure. Otherwise it takes more than two finished commands: two give
  // false, three give true.
  return (
    turn.editsSucceeded + turn.editsFailed + turn.editsUnknown + turn.openFailures > 0 ||
    turn.commandsSucceeded + turn.commandsFailed > SIMPLE_COMMANDS_MAX
  );
}

/**
 * Combines what the blueprint says about its sections with two values that are computed here:
 * whether a report is owed and whether a failure is still open. The blueprint cannot set either of
 * them.
 */
function reportProjectionOf(
  roots: G11Roots,
  { content, contentOrigin }: ResponseCandidate,
  blueprint: ClaimBlueprint,
  { sources }: EvidenceState,
): MaterialReportProjection {
  const report = blueprint.reportProjection;
  const summary = sources.find(([, source]) => source.relationMode === 'TRACE_SUMMARY');
  // Stays undefined when no source is a trace summary. That is kept apart from a trace that shows
  // nothing, both in the demand and in openFailureState.
  const turn = summary?.[1].fields as TraceSummary | undefined;
  const engineAnswer = contentOrigin === 'ENGINE_OUTPUT' && content.contentKind === 'ANSWER_TEXT';
  // The kinds in the list owe a report whatever the origin and the trace. An ordinary answer owes
  // one only if an engine wrote it and the turn was substantive.
  const owed =
    REPORT_CONTENT_KINDS.includes(content.contentKind) || (engineAnswer && wasSubstantive(turn, blueprint));
  // The lists are copied so that the material shares no array with the blueprint. The two statuses
  // that a blueprint may omit get their neutral value here.
  return {
    projectionRef: roots.reportProjectorRef,
    projectionVersion: roots.reportProjectorVersion,
    projectionHash: roots.reportProjectorHash,
    projectionPolicy: PROJECTION_POLICY,
    resultStatus: report.resultStatus,
    remainingWorkStatus: report.remainingWorkStatus,
    nextStepStatus: report.nextStepStatus,
    resultClaimRefs: [...report.resultClaimRefs],
    remainingWorkClaimRefs: [...report.remainingWorkClaimRefs],
    nextStepClaimRefs: [...report.nextStepClaimRefs],
    rawBulkOutputStatus: report.rawBulkOutputStatus,
    adviceStatus: report.adviceStatus ?? 'NOT_ASKED',
    unfinishedReasonStatus: report.unfinishedReasonStatus ?? 'NONE',
    reportDemand: owed ? 'REQUIRED' : 'NOT_REQUIRED',
    openFailureState: !turn ? 'UNOBSERVED' : turn.openFailures > 0 ? 'OPEN' : 'NONE',
  };
}

/**
 * Order matters: the claims are cut first, because the self-evidence checks and the relations work
 * on their spans, and the hash comes last, because it covers everything else.
 */
export function buildMaterial(
  roots: G11Roots,
  candidate: ResponseCandidate,
  blueprint: ClaimBlueprint,
  evidence: EvidenceState,
): G11Material {
  const { content, trustedInputs } = candidate;
  const { materialRef, materialRevision, styleProjection: style } = blueprint;
  // All offsets count in these UTF-8 bytes, and so does contentByteLength. Measuring the string
  // instead would give other numbers as soon as the text leaves ASCII.
  const bytes = Buffer.from(content.text);
  const claims = Object.fromEntries(
    sortedEntries(blueprint.claims).map(([ref, claim]) => [ref, materialClaim(bytes, ref, claim)]),
  );
  const spans = Object.values(claims);
  // Runs before any relation is built, so an answer refused here gets no material at all.
  assertNoGlueSelfEvidence(candidate, spans, evidence);
  const standingLoss = boundaryStandingLoss(candidate, spans, evidence);
  // An answer that admits remaining work has named its failure. The relation builder needs to know
  // this, because an open failure then no longer contradicts a claim of completion.
  const failureNamed = blueprint.reportProjection.remainingWorkStatus === 'PRESENT';

  // The draft is complete except for its hash. Gaps between the claims do not stop the build: they
  // are recorded as INCOMPLETE and left for the judge.
  const draft: G11Material = {
    schemaVersion: '2',
    kind: 'G11_MATERIAL',
    lifecycle: 'STAGING',
    materialRef,
    materialRevision,
    actionRef: candidate.actionRef,
    actionRevision: candidate.actionRevision,
    actionType: candidate.actionType,
    candidateRef: candidate.candidateRef,
    candidateRevision: candidate.candidateRevision,
    candidateHash: candidate.candidateHash,
    contentRef: content.contentRef,
    contentKind: content.contentKind,
    contentHash: content.contentHash,
    contentByteLength: bytes.length,
    materialAssemblerRef: roots.materialAssemblerRef,
    materialAssemblerVersion: roots.materialAssemblerVersion,
    materialAssemblerHash: roots.materialAssemblerHash,
    actionSnapshot: snapshotIdentityOf(trustedInputs.actionSnapshot),
    evidenceSnapshot: snapshotIdentityOf(evidence.snapshot),
    claimMapSnapshot: snapshotIdentityOf(trustedInputs.claimMapSnapshot),
    assemblyMode: 'CODE_ASSEMBLED_FROM_CLAIMS',
    claimCoverage: spansCover(spans, bytes.length) ? 'COMPLETE' : 'INCOMPLETE',
    projectionPolicy: PROJECTION_POLICY,
    modelEvidencePolicy: 'MODEL_SELF_ASSERTION_IS_NOT_EVIDENCE',
    claimCoveragePolicy: 'COMPLETE_OR_RED',
    privacyBoundaryPolicy: 'G07_SEPARATE_MANDATORY',
    claims,
    evidence: evidence.snapshot.evidence,
    claimEvidenceRelations: buildRelations(
      candidate,
      claims,
      blueprint.claims,
      evidence,
      roots,
      standingLoss,
      failureNamed,
    ),
    reportProjection: reportProjectionOf(roots, candidate, blueprint, evidence),
    styleProjection: {
      projectionRef: roots.styleProjectorRef,
      projectionVersion: roots.styleProjectorVersion,
      projectionHash: roots.styleProjectorHash,
      projectionPolicy: PROJECTION_POLICY,
      plainLanguageStatus: style.plainLanguageStatus,
      formattingStatus: style.formattingStatus,
      lengthStatus: style.lengthStatus,
      diagnosticPolicy: 'POST_DELIVERY_ADVISORY_ONLY',
    },
    materialHashProfile: HASH_PROFILE_IDS.G11_MATERIAL,
    materialHash: ZERO_DIGEST,
    authorityPolicy: 'NO_ACTION_AUTHORITY',
  };
  // Computed while the hash field still holds ZERO_DIGEST. The ref and revision are hashed along
  // with the draft, so a verifier has to pass the same pair.
  const materialHash = hashWithProfile(HASH_PROFILE_IDS.G11_MATERIAL, [materialRef, materialRevision], draft);
  // Only the hash is replaced, then the whole material is frozen. Any later change has to be made
  // on a copy and leaves this hash behind.
  return deepFreezeExactJson({ ...draft, materialHash });
}
