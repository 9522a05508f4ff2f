// What each step of a decision writes down. Building a record grants nothing, and the packet holds not a
// letter of the answer.
import { refuseAdmission } from '../records/control-core-error.ts';
import { ZERO_DIGEST } from '../records/digests.ts';
import { HASH_PROFILE_IDS, hashWithProfile } from '../records/hash-profiles.ts';
import { deepFreezeExactJson } from '../records/inert-record.ts';
import type { RouteBinding } from '../routes/route-types.ts';
import { claimMapSnapshotFor } from '../truthfulness/g11-material-assembler.ts';
import type { ClaimBlueprint } from '../truthfulness/material-types.ts';
import { actionSuffix, contentIdentityOf } from '../truthfulness/reference-forms.ts';
import { snapshotIdentityOf } from '../truthfulness/trusted-check-resolver.ts';
import type {
  ActionAuthorization,
  ActionEnvelope,
  CandidateIdentity,
  CheckOutcomeRow,
  CheckOutcomes,
  DecisionPacket,
  DispositionMode,
  EvaluationPlan,
  GateFailure,
  PlanRow,
  RawCheckOutcome,
  ResponseCandidate,
  SnapshotIdentity,
  Verdict,
} from './record-types.ts';

/**
 * Shared by the packet and the authorization, so both state the same policy.
 */
const RECHECK_POLICY = 'NEW_ACTION_REVISION_FULL_RECHECK';
/** A claim of fact without support holds the answer, whatever the colour of its row. */
const ALWAYS_HELD = [
  'REASON-G11-FACTUAL-EVIDENCE-REQUIRED',
  'REASON-G11-REPORT-COMPLETION-EVIDENCE-REQUIRED',
];

/**
 * Joins the envelope, the route's producer binding, the held text and the evidence identity into
 * one frozen, hashed record. The action's revision becomes the candidate's too, so a new revision
 * of the action gives a new candidate identity.
 */
export function buildCandidate(
  envelope: ActionEnvelope,
  route: RouteBinding,
  text: string,
  sinkRefs: readonly string[],
  evidenceIdentity: SnapshotIdentity,
  blueprint: ClaimBlueprint | null,
): ResponseCandidate {
  const { actionRef, actionRevision, engineRef } = envelope;
  // The packet and the authorization derive their references from the same actionRef, so all
  // records of one action end in the same suffix.
  const suffix = actionSuffix(actionRef);
  // Sorted so that the order in which the sinks were resolved can't change the hash: B, A and A, B
  // give the same set. toSorted returns a copy and leaves the caller's list as it was.
  const sinks = sinkRefs.toSorted();
  // byteLength counts UTF-8 bytes and not characters, so "é" counts 2. engineRef is left out
  // altogether when it's null, because spreading false adds nothing; readers must expect an absent
  // key and not a null.
  const draft: ResponseCandidate = {
    schemaVersion: '1',
    kind: 'RESPONSE_CANDIDATE',
    candidateRef: `RESPONSE-CANDIDATE-${suffix}`,
    candidateRevision: actionRevision,
    actionRef,
    actionRevision,
    actionType: envelope.actionType,
    producerKind: envelope.producerKind,
    producerRef: envelope.producerRef,
    producerVersion: envelope.producerVersion,
    producerHash: envelope.producerHash,
    producerBindingRef: route.producerBindingRef,
    producerBindingVersion: route.producerBindingVersion,
    producerBindingHash: route.producerBindingHash,
    transportRef: envelope.transportRef,
    transportVersion: envelope.transportVersion,
    transportHash: envelope.transportHash,
    assemblyPolicy: 'CODE_OWNED_ENVELOPE',
    completionState: 'COMPLETE',
    contentOrigin: envelope.contentOrigin,
    content: {
      contentKind: envelope.contentKind,
      encoding: 'UTF-8',
      text,
      byteLength: Buffer.byteLength(text),
      ...contentIdentityOf(text),
    },
    trustedInputs: {
      actionSnapshot: {
        snapshotRef: `SNAPSHOT-ACTION-${suffix}`,
        snapshotRevision: envelope.envelopeRevision,
        snapshotHash: envelope.envelopeHash,
      },
      evidenceSnapshot: snapshotIdentityOf(evidenceIdentity),
      claimMapSnapshot: claimMapSnapshotFor(actionRef, blueprint),
      factSourcePolicy: 'CODE_OWNED_PINNED_SNAPSHOT_ONLY',
      claimCoveragePolicy: 'COMPLETE_OR_RED',
    },
    declaredTargetSinkRefs: sinks,
    declaredTargetSinkSetHash: hashWithProfile(HASH_PROFILE_IDS.RESPONSE_DECLARED_SINKS, [], sinks),
    deliveryPolicy: 'DECISION_PACKET_AND_SINGLE_USE_AUTHORIZATION_REQUIRED',
    modelEvidencePolicy: 'MODEL_SELF_ASSERTION_IS_NOT_EVIDENCE',
    mediaArtifactPolicy: 'TEXT_PAYLOAD_ONLY_MEDIA_ARTIFACT_USES_ACTION_ENVELOPE',
    candidateHashProfile: HASH_PROFILE_IDS.RESPONSE_CANDIDATE,
    candidateHash: ZERO_DIGEST,
    authorityPolicy: 'NO_DELIVERY_AUTHORITY',
    ...(engineRef !== null && { engineRef }),
  };
  // A record can't contain the hash of itself, so the draft holds ZERO_DIGEST in that field while
  // it's hashed. The reference and revision go in as separate segments.
  const candidateHash = hashWithProfile(
    HASH_PROFILE_IDS.RESPONSE_CANDIDATE,
    [draft.candidateRef, actionRevision],
    draft,
  );
  // Replaces just the hash field. The result is frozen in depth, since a later change to any field
  // would no longer agree with the hash.
  return deepFreezeExactJson({ ...draft, candidateHash }, 'GATE_CANDIDATE_NOT_EXACT_JSON');
}

/**
 * A null decision with no reason codes has no weight in verdictFor: such a row neither denies nor
 * adds a held reason. The reason it wasn't judged stays readable in the packet.
 */
const notJudgedRow = (
  checkIdentityRef: string,
  notJudgedReason: CheckOutcomeRow['notJudgedReason'],
): CheckOutcomeRow => ({
  checkIdentityRef,
  judgementState: 'NOT_JUDGED',
  decision: null,
  notJudgedReason,
  reasonCodes: [],
  completionState: 'NOT_JUDGED',
});

/**
 * Three cases: a row the plan doesn't judge keeps the plan's reason, a judged row without an
 * answer is refused, and an answered one is copied. The refusal names the part of the identity
 * before the "@", which is the plain check id.
 */
function checkOutcomeRow(
  checkIdentityRef: string,
  row: PlanRow,
  raw: RawCheckOutcome | null,
): CheckOutcomeRow {
  // Comes before the test for an answer, because checks that weren't asked arrive here with null
  // and mustn't be taken for a failure. An outcome supplied for such a row is ignored.
  if (row.applicability === 'NOT_JUDGED') return notJudgedRow(checkIdentityRef, row.applicabilityReason);
  // A runner that didn't answer never looks like a green one.
  if (!raw)
    refuseAdmission('GATE_CHECK_NOT_ANSWERED', 'A check the plan requires produced no outcome.', {
      checkId: checkIdentityRef.split('@')[0],
    });
  // The codes are sorted into a copy, so the order in which a runner lists its reasons doesn't
  // reach the packet's hash.
  return {
    checkIdentityRef,
    judgementState: 'JUDGED',
    decision: raw.decision,
    notJudgedReason: null,
    reasonCodes: raw.reasonCodes.toSorted(),
    completionState: raw.completionState,
  };
}

/** One row for each row of the plan but the style check's, which never enters a packet. */
const rowsOver = (
  plan: EvaluationPlan,
  styleCheckId: string,
  write: (row: PlanRow, checkId: string) => CheckOutcomeRow,
): CheckOutcomes =>
  Object.fromEntries(
    Object.entries(plan.checkRows)
      .filter(([checkId]) => checkId !== styleCheckId)
      .map(([checkId, row]) => [checkId, write(row, checkId)]),
  );

/**
 * Goes by the plan's rows and not by the answers, so an answer can't add a row. hasOwn keeps a
 * name inherited from Object.prototype from passing as an outcome; a missing key and a null both
 * end as null.
 */
export const buildCheckOutcomes = (
  plan: EvaluationPlan,
  styleCheckId: string,
  rawByCheckId: Readonly<Record<string, RawCheckOutcome | null>>,
): CheckOutcomes =>
  rowsOver(plan, styleCheckId, (row, checkId) =>
    checkOutcomeRow(
      row.checkIdentityRef,
      row,
      (Object.hasOwn(rawByCheckId, checkId) && rawByCheckId[checkId]) || null,
    ),
  );

/** The rows of a decision that never happened. */
export const buildFailureOutcomes = (plan: EvaluationPlan, styleCheckId: string): CheckOutcomes =>
  rowsOver(plan, styleCheckId, (row) => notJudgedRow(row.checkIdentityRef, 'GATE_FAILURE_BEFORE_JUDGEMENT'));

/** Green is required before delivery: yellow holds exactly as red does, and shows in the held reasons. */
export function verdictFor(
  checkOutcomes: CheckOutcomes,
  dispositionMode: DispositionMode,
  gateFailure: GateFailure | null,
): Verdict {
  const rows = Object.values(checkOutcomes);
  // A yellow row gives all its reason codes, a row of another colour just those in ALWAYS_HELD.
  // RED with reason A therefore lists nothing here, and is denied by its colour below.
  const held = rows.flatMap(({ decision, reasonCodes }) =>
    reasonCodes.filter((code) => decision === 'YELLOW' || ALWAYS_HELD.includes(code)),
  );
  // Each clause catches what the others miss: a failure marked HELD_ERROR, a green row that
  // carries an always-held code, and a red row or a yellow one without reason codes. A failure
  // with another disposition doesn't deny by itself.
  const denied =
    gateFailure?.failureDisposition === 'HELD_ERROR' ||
    held.length > 0 ||
    rows.some(({ decision }) => decision === 'YELLOW' || decision === 'RED');
  // The mode is recorded and has no part in the disposition. Held codes are listed once each and
  // in order, so two checks that give the same reason leave one entry.
  return {
    commitDisposition: denied ? 'COMMIT_DENIED' : 'COMMIT_ALLOWED',
    dispositionMode,
    heldReasonCodes: [...new Set(held)].sort(),
    waiverPolicy: 'MIXED_BY_REASON_CODE',
    deviationPolicy: 'GREEN_REQUIRED_BEFORE_DELIVERY',
  };
}

/**
 * Picks three fields by name because the result is spread into other records. Spreading the whole
 * candidate there would overwrite their kind and bring the text along.
 */
const candidateIdentityOf = ({
  candidateRef,
  candidateRevision,
  candidateHash,
}: ResponseCandidate): CandidateIdentity => ({
  candidateRef,
  candidateRevision,
  candidateHash,
});

/**
 * Takes rows and verdict as given and doesn't compare them, so the caller must pass the verdict
 * computed over these same rows, as decide does.
 */
export function buildPacket(
  envelope: ActionEnvelope,
  plan: EvaluationPlan,
  candidate: ResponseCandidate,
  checkOutcomes: CheckOutcomes,
  verdict: Verdict,
  gateFailure: GateFailure | null,
): DecisionPacket {
  // Names the envelope, the plan and the candidate by reference, revision and hash, so the packet
  // fits just those exact records. The answer itself appears only as contentRef. The guard and
  // rule lists are copied, which gives the packet arrays of its own.
  const draft: DecisionPacket = {
    schemaVersion: '1',
    kind: 'DECISION_PACKET',
    lifecycle: 'STAGING',
    packetRef: `DECISION-PACKET-${actionSuffix(envelope.actionRef)}`,
    packetRevision: 1,
    actionRef: envelope.actionRef,
    actionRevision: envelope.actionRevision,
    envelopeRef: envelope.envelopeRef,
    envelopeRevision: envelope.envelopeRevision,
    envelopeHash: envelope.envelopeHash,
    evaluationPlanRef: plan.evaluationPlanRef,
    evaluationPlanRevision: plan.evaluationPlanRevision,
    evaluationPlanHash: plan.evaluationPlanHash,
    ...candidateIdentityOf(candidate),
    contentRef: candidate.content.contentRef,
    guardRefs: [...plan.guardRefs],
    ruleRefs: [...plan.ruleRefs],
    checkOutcomes,
    verdict,
    gateFailure,
    recheckPolicy: RECHECK_POLICY,
    packetHashProfile: HASH_PROFILE_IDS.DECISION_PACKET,
    packetHash: ZERO_DIGEST,
    authorityPolicy: 'NO_ACTION_AUTHORITY',
  };
  // Hashed once the rows and verdict are in the draft, so changing either afterwards breaks the
  // match with packetHash.
  const packetHash = hashWithProfile(
    HASH_PROFILE_IDS.DECISION_PACKET,
    [draft.packetRef, draft.packetRevision],
    draft,
  );
  return deepFreezeExactJson({ ...draft, packetHash }, 'GATE_PACKET_NOT_EXACT_JSON');
}

/**
 * Doesn't read the packet's verdict or compare the candidate with the packet. The caller must come
 * here with a packet whose commit is allowed and with the candidate that packet was built from.
 */
export function buildAuthorization(
  packet: DecisionPacket,
  candidate: ResponseCandidate,
  sinkRefs: readonly string[],
  idempotencyKey: string,
): ActionAuthorization {
  // Binds one packet hash, one content hash and one set of sinks, so the permission can't be
  // carried over to another text. The sinks are the ones passed in, sorted into a copy, and
  // idempotencyKey is stored unchanged.
  const draft: ActionAuthorization = {
    schemaVersion: '1',
    kind: 'ACTION_AUTHORIZATION',
    lifecycle: 'STAGING',
    authorizationRef: `ACTION-AUTHORIZATION-${actionSuffix(packet.actionRef)}`,
    authorizationRevision: 1,
    actionRef: packet.actionRef,
    actionRevision: packet.actionRevision,
    packetRef: packet.packetRef,
    packetRevision: packet.packetRevision,
    packetHash: packet.packetHash,
    ...candidateIdentityOf(candidate),
    contentRef: candidate.content.contentRef,
    contentHash: candidate.content.contentHash,
    authorizedSinkRefs: sinkRefs.toSorted(),
    idempotencyKey,
    commitPolicy: 'SINGLE_USE_CAS_PER_ACTION_REVISION',
    acknowledgementPolicy: 'PER_SINK_BY_CONTENT_REF',
    recheckPolicy: RECHECK_POLICY,
    authorizationHashProfile: HASH_PROFILE_IDS.ACTION_AUTHORIZATION,
    authorizationHash: ZERO_DIGEST,
    authorityPolicy: 'SINGLE_USE_DELIVERY_AUTHORITY',
  };
  const segments = [draft.authorizationRef, draft.authorizationRevision];
  // Follows the same steps as the candidate and the packet: hash the draft, put the result in its
  // field, then freeze. The packet's hash is part of the draft, so this hash depends on the
  // decision as well.
  const authorizationHash = hashWithProfile(HASH_PROFILE_IDS.ACTION_AUTHORIZATION, segments, draft);
  return deepFreezeExactJson({ ...draft, authorizationHash }, 'GATE_AUTHORIZATION_NOT_EXACT_JSON');
}
