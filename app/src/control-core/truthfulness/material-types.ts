// What a producer says about its answer (the blueprint), and what code assembles from it (the material).

import type { CandidateIdentity, SnapshotIdentity } from '../gate/record-types.ts';
import type { ActionIdentity } from '../reports/action-derived-ref.ts';
import type { ActionType, ContentKind } from '../routes/route-types.ts';

/**
 * Declares the shapes that a claim passes through, from the producer's blueprint to the assembled
 * material. A blueprint holds claims by reference, with a report and a style projection. The
 * material holds claims with a text hash in place of receipt parameters, and adds evidence, the
 * relations between the two, and the snapshots and hashes that pin them. The two lists are frozen
 * at run time and their unions are derived from them, so a value added to a list widens its type
 * as well.
 */
export const CLAIM_CLASSES = Object.freeze(['COMPLETION', 'EDIT', 'RUN', 'VERIFY', 'VERSION'] as const);
export type ClaimClass = (typeof CLAIM_CLASSES)[number];
type ClaimKind = 'FACT' | 'INFERENCE' | 'UNCERTAINTY' | 'NARRATIVE';
export type ReportRole = 'NEXT_STEP' | 'REMAINING_WORK' | 'RESULT';

/** A half-open range of the answer's UTF-8 bytes. */
export type ClaimSpan = Readonly<{ startByte: number; endByte: number }>;

/**
 * Holds positions and labels, not the words themselves. The span counts bytes: 0 to 4 covers bytes
 * 0, 1, 2 and 3. String indexes differ from it as soon as a character takes more than one byte in
 * UTF-8.
 */
type Claim = ClaimSpan &
  Readonly<{
    claimKind: ClaimKind;
    labelStatus: 'ABSENT' | 'PRESENT';
    verificationRequirement: 'PINNED_EVIDENCE_REQUIRED' | 'EXPLICIT_LABEL_REQUIRED' | 'NONE';
    reportRoles: readonly ReportRole[];
    /** The deed that an engine's words claim. A claim has a class or a template, never both. */
    claimClass?: ClaimClass;
    templateRef?: string;
  }>;

/**
 * Flat by type: a value can be no nested object, list, boolean or null.
 */
export type ReceiptFields = Readonly<Record<string, string | number>>;
export type BlueprintClaim = Claim & Readonly<{ parameters?: ReceiptFields }>;
/**
 * The blueprint's `parameters` have no place in this type. The profile stands beside the hash
 * because a hash can be compared only with one made the same way.
 */
export type MaterialClaim = Claim & Readonly<{ claimTextHashProfile: string; claimTextHash: string }>;

export type SectionStatus = 'PRESENT' | 'ABSENT' | 'EXPLICIT_NONE' | 'NOT_APPLICABLE';

export type BlueprintReportProjection = Readonly<{
  /**
   * A result cannot be stated as explicitly none, whereas remaining work and the next step can.
   */
  resultStatus: Exclude<SectionStatus, 'EXPLICIT_NONE'>;
  remainingWorkStatus: SectionStatus;
  nextStepStatus: SectionStatus;
  resultClaimRefs: readonly string[];
  remainingWorkClaimRefs: readonly string[];
  nextStepClaimRefs: readonly string[];
  rawBulkOutputStatus: 'PRESENT' | 'ABSENT';
  /** These two stand together or not at all. */
  adviceStatus?: 'NOT_ASKED' | 'ADVISED' | 'MISSING';
  unfinishedReasonStatus?: 'NONE' | 'GIVEN' | 'MISSING';
}>;

/**
 * The type has no failing value, so style can warn but cannot express a failure.
 */
export type BlueprintStyleProjection = Readonly<
  Record<'plainLanguageStatus' | 'formattingStatus' | 'lengthStatus', 'PASS' | 'WARNING'>
>;

export type ClaimBlueprint = Readonly<{
  materialRef: string;
  materialRevision: number;
  claims: Readonly<Record<string, BlueprintClaim>>;
  reportProjection: BlueprintReportProjection;
  styleProjection: BlueprintStyleProjection;
}>;

export const EVIDENCE_KINDS = Object.freeze([
  'APPLICATION_STATE',
  'CODE',
  'CONTROL_RECEIPT',
  'DATA',
  'DOCUMENT',
  'TOOL_RESULT',
  'USER_MESSAGE',
] as const);
export type EvidenceKind = (typeof EVIDENCE_KINDS)[number];

/**
 * Describes a source without holding its text, which appears here as a reference, hashes and a
 * length in bytes.
 */
export type EvidenceItem = Readonly<{
  evidenceKind: EvidenceKind;
  /**
   * The type admits an external source, but the supplier table has no row for that origin, so
   * reading a supplied source refuses it.
   */
  evidenceOrigin:
    | 'CODE_OWNED_RECEIPT'
    | 'PINNED_EXTERNAL_SOURCE'
    | 'PINNED_LOCAL_SOURCE'
    | 'USER_AUTHORED_INPUT';
  sourceRef: string;
  sourceRevision: number;
  sourceHash: string;
  contentRef: string;
  byteLength: number;
  admissionPolicy: 'TRUSTED_SNAPSHOT_ONLY';
  actionBinding: 'CURRENT_ACTION' | 'DURABLE_PIN' | 'USER_STORE';
}>;

export type ResolverBinding = Readonly<{
  resolverRef: string;
  resolverVersion: number;
  resolverHash: string;
}>;

/**
 * Carries the resolver's ref, version and hash beside the verdict, so a relation can be tied to
 * one exact resolver.
 */
export type ClaimRelation = ResolverBinding &
  Readonly<{
    relation: 'SUPPORTS' | 'CONTRADICTS' | 'UNVERIFIED';
    basis: 'NONE' | 'EXACT_TEXT_MATCH' | 'TRUSTED_RECEIPT' | 'TRUSTED_SOURCE_ASSERTION' | 'TRUSTED_TRACE';
  }>;
/** By claim reference, then by evidence reference. */
export type ClaimRelations = Readonly<Record<string, Readonly<Record<string, ClaimRelation>>>>;

type Projector = Readonly<{
  projectionRef: string;
  projectionVersion: number;
  projectionHash: string;
  projectionPolicy: string;
}>;

/**
 * `Required` removes the optional marks: `adviceStatus` and `unfinishedReasonStatus`, which a
 * blueprint may leave out together, must both have a value here.
 */
export type MaterialReportProjection = Projector &
  Required<BlueprintReportProjection> &
  Readonly<{
    reportDemand: 'REQUIRED' | 'NOT_REQUIRED';
    openFailureState: 'NONE' | 'OPEN' | 'UNOBSERVED';
  }>;

export type G11Material = ActionIdentity &
  CandidateIdentity &
  Readonly<{
    /**
     * A string, so a numeric 2 does not fit the type.
     */
    schemaVersion: '2';
    kind: 'G11_MATERIAL';
    lifecycle: 'STAGING';
    materialRef: string;
    materialRevision: number;
    actionType: ActionType;
    contentRef: string;
    contentKind: ContentKind;
    contentHash: string;
    contentByteLength: number;
    materialAssemblerRef: string;
    materialAssemblerVersion: number;
    materialAssemblerHash: string;
    actionSnapshot: SnapshotIdentity;
    evidenceSnapshot: SnapshotIdentity;
    claimMapSnapshot: SnapshotIdentity;
    assemblyMode: 'CODE_ASSEMBLED_FROM_CLAIMS';
    claimCoverage: 'COMPLETE' | 'INCOMPLETE';
    projectionPolicy: string;
    modelEvidencePolicy: string;
    claimCoveragePolicy: string;
    privacyBoundaryPolicy: string;
    claims: Readonly<Record<string, MaterialClaim>>;
    evidence: Readonly<Record<string, EvidenceItem>>;
    claimEvidenceRelations: ClaimRelations;
    reportProjection: MaterialReportProjection;
    styleProjection: Projector & BlueprintStyleProjection & Readonly<{ diagnosticPolicy: string }>;
    materialHashProfile: string;
    materialHash: string;
    authorityPolicy: 'NO_ACTION_AUTHORITY';
  }>;
