// The records of one decision of the gate. Each has a pinned schema in `data/control/schemas`.
import type { ActionIdentity } from '../reports/action-derived-ref.ts';
import type { ActionType, Boundary, ContentKind, RouteBinding } from '../routes/route-types.ts';

export type SnapshotIdentity = Readonly<{
  snapshotRef: string;
  snapshotRevision: number;
  snapshotHash: string;
}>;

export type ContentOrigin =
  'ENGINE_OUTPUT' | 'USER_AUTHORED_TEXT' | 'APPLICATION_STATUS' | 'CODE_OWNED_DETERMINISTIC_TEMPLATE';

/**
 * Picked from RouteBinding rather than declared again, so a type change there reaches both the
 * envelope and the candidate, and a renamed field fails to compile here.
 */
type Producer = Pick<
  RouteBinding,
  | 'producerKind'
  | 'producerRef'
  | 'producerVersion'
  | 'producerHash'
  | 'transportRef'
  | 'transportVersion'
  | 'transportHash'
>;
/**
 * Each identity repeats its record's name in the field names because these types are intersected.
 * DecisionPacket joins four such triples, and plain `ref` or `hash` fields would collapse into
 * one.
 */
type EnvelopeIdentity = Readonly<{ envelopeRef: string; envelopeRevision: number; envelopeHash: string }>;
type PlanIdentity = Readonly<{
  evaluationPlanRef: string;
  evaluationPlanRevision: number;
  evaluationPlanHash: string;
}>;
type PacketIdentity = Readonly<{ packetRef: string; packetRevision: number; packetHash: string }>;
export type CandidateIdentity = Readonly<{
  candidateRef: string;
  candidateRevision: number;
  candidateHash: string;
}>;

export type ActionEnvelope = ActionIdentity &
  EnvelopeIdentity &
  Producer &
  Readonly<{
    schemaVersion: '1';
    kind: 'ACTION_ENVELOPE';
    lifecycle: 'STAGING';
    actionType: ActionType;
    routeBindingId: string;
    engineRef: string | null;
    transportBoundary: Boundary;
    operationRef: string;
    targetRef: string;
    targetKind: RouteBinding['targetKind'];
    boundary: Boundary;
    riskFlags: readonly string[];
    contentOrigin: ContentOrigin;
    contentKind: ContentKind;
    normalizationPolicy: string;
    envelopeHashProfile: string;
    authorityPolicy: 'NO_ACTION_AUTHORITY';
  }>;

export type NotPlannedReason =
  | 'DISABLED_BY_USER'
  | 'ACTION_TYPE_UNSUPPORTED_UNTIL_M2_7'
  | 'MATERIAL_UNAVAILABLE_NO_PRODUCER_BLUEPRINT'
  | 'EVIDENCE_NOT_PRODUCED_FOR_THIS_TURN';

/**
 * Testing `applicability` narrows the reason and the role with it, so a row can't pair NOT_JUDGED
 * with a BLOCKING role. The gate asks for style advice only when the style row says ADVISORY; a
 * missing row or another value leaves the style outcome null.
 */
export type Applicability = Readonly<
  | {
      applicability: 'REQUIRED';
      applicabilityReason: 'ADMITTED_REGISTRY_REQUIREMENT';
      deliveryGateRole: 'BLOCKING';
    }
  | {
      applicability: 'ADVISORY';
      applicabilityReason: 'ADVISORY_BY_CHECK_SEMANTICS';
      deliveryGateRole: 'ADVISORY';
    }
  | { applicability: 'NOT_JUDGED'; applicabilityReason: NotPlannedReason; deliveryGateRole: 'NONE' }
>;
export type PlanRow = Readonly<{ checkIdentityRef: string }> & Applicability;

export type EvaluationPlan = ActionIdentity &
  PlanIdentity &
  EnvelopeIdentity &
  Readonly<{
    schemaVersion: '1';
    kind: 'EVALUATION_PLAN';
    lifecycle: 'STAGING';
    derivationPolicy: string;
    guardRefs: readonly string[];
    ruleRefs: readonly string[];
    /** By check id, ascending. */
    checkRows: Readonly<Record<string, PlanRow>>;
    notJudgedPolicy: string;
    evaluationPlanHashProfile: string;
    authorityPolicy: 'NO_ACTION_AUTHORITY';
  }>;

export type ResponseCandidate = ActionIdentity &
  CandidateIdentity &
  Producer &
  Readonly<{
    schemaVersion: '1';
    kind: 'RESPONSE_CANDIDATE';
    actionType: ActionType;
    producerBindingRef: string;
    producerBindingVersion: number;
    producerBindingHash: string;
    assemblyPolicy: string;
    completionState: 'COMPLETE';
    contentOrigin: ContentOrigin;
    content: Readonly<{
      contentKind: ContentKind;
      encoding: 'UTF-8';
      text: string;
      /**
       * Not interchangeable with `text.length`, which counts UTF-16 units: "é" has length 1 but
       * takes two bytes in UTF-8.
       */
      byteLength: number;
      contentHash: string;
      /**
       * On an allowed verdict the gate passes this ref to the store together with the slot to
       * commit the text.
       */
      contentRef: string;
    }>;
    trustedInputs: Readonly<{
      actionSnapshot: SnapshotIdentity;
      evidenceSnapshot: SnapshotIdentity;
      claimMapSnapshot: SnapshotIdentity;
      factSourcePolicy: string;
      claimCoveragePolicy: string;
    }>;
    declaredTargetSinkRefs: readonly string[];
    declaredTargetSinkSetHash: string;
    deliveryPolicy: string;
    modelEvidencePolicy: string;
    mediaArtifactPolicy: string;
    candidateHashProfile: string;
    authorityPolicy: 'NO_DELIVERY_AUTHORITY';
    /**
     * Left out when there is no engine. The envelope writes null for that case, and null doesn't
     * fit this type, so the value can't be copied across unchecked.
     */
    engineRef?: string;
  }>;

export type Decision = 'GREEN' | 'YELLOW' | 'RED';

/** What a check answers. Only its colour, its codes and its completion enter the packet. */
export type RawCheckOutcome = Readonly<{
  kind: string;
  checkRef: string;
  completionState: 'COMPLETE' | 'INCOMPLETE';
  decision: Decision;
  reasonCodes: readonly string[];
  diagnosticCode: string | null;
  /** Byte ranges of the judged text: the claims behind the colour. */
  claimSpans: readonly (readonly [startByte: number, endByte: number])[];
  authorityPolicy: 'NO_ACTION_AUTHORITY';
}>;

/**
 * The packet's reduced form of an answer: the diagnostic code and the claim spans of
 * RawCheckOutcome have no place here. A row that was not judged has no colour, hence the null in
 * `decision`.
 */
export type CheckOutcomeRow = Readonly<{
  checkIdentityRef: string;
  judgementState: 'JUDGED' | 'NOT_JUDGED';
  decision: Decision | null;
  /**
   * Wider than a plan row's reasons, because a check that was planned can still go unjudged when
   * the gate itself fails.
   */
  notJudgedReason: NotPlannedReason | 'GATE_FAILURE_BEFORE_JUDGEMENT' | null;
  reasonCodes: readonly string[];
  completionState: 'COMPLETE' | 'INCOMPLETE' | 'NOT_JUDGED';
}>;
/** By check id, ascending. */
export type CheckOutcomes = Readonly<Record<string, CheckOutcomeRow>>;

export type DispositionMode = 'FAIL_CLOSED' | 'FAIL_OPEN_INTRODUCTION';

export type GateFailure = Readonly<{
  failureCode: string;
  /**
   * Bytes go out despite a failure only if a slot is open, the mode is FAIL_OPEN_INTRODUCTION,
   * nothing was judged yet and the code begins with SNAPSHOT_LEASE_ or G11_CONTEXT_LEASE_.
   * GATE_CONTEXT_FACTS_INVALID, for example, gives HELD_ERROR in either mode. If that late commit
   * throws, the result falls back to HELD_ERROR and carries no packet.
   */
  failureDisposition: 'HELD_ERROR' | 'DELIVERED_WITH_JOURNAL_RECORD';
}>;

export type Verdict = Readonly<{
  /**
   * The gate compares with COMMIT_ALLOWED, so a value added here later would be buried as
   * GATE_DENIED until the gate learns of it.
   */
  commitDisposition: 'COMMIT_ALLOWED' | 'COMMIT_DENIED';
  dispositionMode: DispositionMode;
  heldReasonCodes: readonly string[];
  waiverPolicy: string;
  deviationPolicy: string;
}>;

/**
 * Names the envelope, plan and candidate by ref, revision and hash, and holds a content ref
 * instead of the text. It grants nothing by itself: after an allowed verdict the gate still builds
 * and asserts an authorization before it commits.
 */
export type DecisionPacket = ActionIdentity &
  PacketIdentity &
  EnvelopeIdentity &
  PlanIdentity &
  CandidateIdentity &
  Readonly<{
    schemaVersion: '1';
    kind: 'DECISION_PACKET';
    lifecycle: 'STAGING';
    contentRef: string;
    guardRefs: readonly string[];
    ruleRefs: readonly string[];
    checkOutcomes: CheckOutcomes;
    verdict: Verdict;
    gateFailure: GateFailure | null;
    recheckPolicy: string;
    packetHashProfile: string;
    authorityPolicy: 'NO_ACTION_AUTHORITY';
  }>;

/** The permit: the only record that carries authority. */
export type ActionAuthorization = ActionIdentity &
  PacketIdentity &
  CandidateIdentity &
  Readonly<{
    schemaVersion: '1';
    kind: 'ACTION_AUTHORIZATION';
    lifecycle: 'STAGING';
    authorizationRef: string;
    authorizationRevision: number;
    contentRef: string;
    contentHash: string;
    /**
     * Filled from the candidate's declared sinks and handed on with the delivery. Even an empty
     * list marks the delivery as judged; null there means the text left without judgement.
     */
    authorizedSinkRefs: readonly string[];
    /**
     * Taken from the candidate's slot, which ties the permit to the one slot that is committed
     * with it.
     */
    idempotencyKey: string;
    commitPolicy: string;
    acknowledgementPolicy: string;
    recheckPolicy: string;
    authorizationHashProfile: string;
    authorizationHash: string;
    authorityPolicy: 'SINGLE_USE_DELIVERY_AUTHORITY';
  }>;
