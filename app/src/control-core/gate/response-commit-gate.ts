// The one judging door. It holds the exact bytes that would leave, has them judged, and only on an allowed
// verdict mints the permit and commits them, once. Whatever is denied or fails is buried with a named outcome.
// One call is one synchronous step: the lease that comes with a request is the lease that judges it.
import { isRecord, recordOf } from '../../shared/values.ts';
import { refuseAdmission } from '../records/control-core-error.ts';
import { frozenNullRecordOf } from '../records/inert-record.ts';
import { isAbsent, isText } from '../reports/facts.ts';
import { assertActionAuthorization, assertDecisionPacket } from '../trust/schema-capability-state.ts';
import { emptyEvidenceOutcomes } from './evidence-checks.ts';
import { type Decided, decide, type Prepared, type Progress } from './gate-decision.ts';
import { failureCodeOf, logFailure, orNothing } from './gate-failure-log.ts';
import { buildAuthorization, buildFailureOutcomes, buildPacket, verdictFor } from './gate-records.ts';
import type { CommitResult, GateDependencies, GateRequest, ResultDelivery } from './gate-types.ts';
import type { DispositionMode, GateFailure } from './record-types.ts';
import {
  buryCandidate,
  type CandidateSlot,
  type CommitReceipt,
  type CommitStore,
  commitCandidateOnce,
  createResponseCommitStore,
  openCandidateSlot,
  readCandidateText,
  readCommitStoreState,
} from './response-commit-store.ts';

export type ResponseCommitGate = Readonly<{
  handleKind: 'RESPONSE_COMMIT_GATE';
  dispositionMode: DispositionMode;
  authorityScope: 'SINGLE_USE_DELIVERY_AUTHORITY';
}>;

type Gate = GateDependencies & Readonly<{ store: CommitStore }>;

const DISPOSITION_MODES: readonly unknown[] = ['FAIL_CLOSED', 'FAIL_OPEN_INTRODUCTION'];
/** The failures that say nothing about the action: there is no live rule graph to judge it by. */
const CORE_UNREACHABLE = /^(?:SNAPSHOT|G11_CONTEXT)_LEASE_/;
/** Any other judge is looked up when a row needs it; a missing one leaves that row unanswered. */
const INDISPENSABLE_JUDGES = [
  'judgeExecutionTrace',
  'judgeLoopControl',
  'judgeScopeBoundary',
  'judgeAnswerFirst',
  'judgeContextBeforeMutation',
  'judgeDuplicateBeforeCreation',
];

const gates = new WeakMap<ResponseCommitGate, Gate>();

const gateOf = (handle: ResponseCommitGate): Gate =>
  gates.get(handle) ?? refuseAdmission('GATE_HANDLE_INVALID', 'Gate handle is forged or unknown.');

const offers = (holder: unknown, names: readonly string[]) =>
  names.every((name) => typeof recordOf(holder)[name] === 'function');

function assertDependencies(given: Readonly<Record<string, unknown>>): void {
  const code = 'GATE_DEPENDENCIES_INVALID';
  if (!isAbsent(given.readUserMessage) && !offers(given, ['readUserMessage']))
    refuseAdmission(code, 'The user-message reader must be a function when it is given.');
  const { FACTUAL, REPORT, STYLE } = recordOf(recordOf(given.checkRunner).CHECK_REFS);
  const whole =
    [FACTUAL, REPORT, STYLE].every(isText) &&
    offers(given.checkRunner, ['admitBlockingG11Input', 'admitStyleG11Input', 'evaluateG11Check']) &&
    offers(given.traceRunner, INDISPENSABLE_JUDGES) &&
    offers(given.redactionRunner, ['judgeRedaction']) &&
    offers(given, ['examineContent', 'prepareContent', 'resolveRoute', 'resolveSinkRefs']) &&
    DISPOSITION_MODES.includes(given.dispositionMode);
  if (!whole)
    refuseAdmission(
      code,
      'The gate requires three check runners, content preparation and examination, routes, sinks and a mode.',
    );
}

export function createResponseCommitGate(dependencies: GateDependencies): ResponseCommitGate {
  assertDependencies(recordOf(dependencies));
  const handle = frozenNullRecordOf({
    handleKind: 'RESPONSE_COMMIT_GATE',
    dispositionMode: dependencies.dispositionMode,
    authorityScope: 'SINGLE_USE_DELIVERY_AUTHORITY',
  });
  gates.set(handle, { ...dependencies, store: createResponseCommitStore() });
  return handle;
}

const result = ({ evidence }: Progress, fields: Partial<CommitResult>): CommitResult =>
  Object.freeze({
    kind: 'RESPONSE_COMMIT_RESULT',
    packet: null,
    authorization: null,
    delivery: null,
    burial: null,
    styleOutcome: null,
    factualOutcome: null,
    ...evidence,
    gateFailure: null,
    ...fields,
  });

const deliveryOf = (
  { contentRef, contentHash, text }: CommitReceipt,
  authorizedSinkRefs: readonly string[] | null,
): ResultDelivery =>
  Object.freeze({
    contentRef,
    contentHash,
    text,
    authorizedSinkRefs,
    deliveryPolicy: authorizedSinkRefs ? 'DELIVERED_AS_JUDGED' : 'DELIVERED_WITHOUT_JUDGEMENT_FAIL_OPEN',
  });

function carryOutVerdict(
  { store }: Gate,
  slot: CandidateSlot,
  { packet, candidate, capability }: Decided,
): Partial<CommitResult> {
  if (packet.verdict.commitDisposition !== 'COMMIT_ALLOWED')
    return { burial: buryCandidate(store, slot, 'GATE_DENIED') };
  const authorization = buildAuthorization(
    packet,
    candidate,
    candidate.declaredTargetSinkRefs,
    slot.idempotencyKey,
  );
  assertActionAuthorization(capability, authorization);
  const committed = commitCandidateOnce(store, slot, candidate.content.contentRef);
  return { authorization, delivery: deliveryOf(committed, authorization.authorizedSinkRefs) };
}

/** Advice only, and asked after the slot is closed: not even its failure can change the verdict. */
function adviseOnStyle(gate: Gate, { plan, context, candidate }: Decided) {
  const runner = gate.checkRunner;
  const checkId = runner.CHECK_REFS.STYLE;
  if (plan.checkRows[checkId]?.applicability !== 'ADVISORY') return null;
  return orNothing(gate, checkId, () =>
    runner.evaluateG11Check(checkId, runner.admitStyleG11Input(context, candidate)),
  );
}

/** A record of the failure that can't itself be written never replaces the failure being reported. */
const failurePacket = (
  gate: Gate,
  { envelope, plan, candidate, capability }: Prepared,
  gateFailure: GateFailure,
) =>
  orNothing(gate, 'failure packet', () => {
    const rows = buildFailureOutcomes(plan, gate.checkRunner.CHECK_REFS.STYLE);
    const packet = buildPacket(
      envelope,
      plan,
      candidate,
      rows,
      verdictFor(rows, gate.dispositionMode, gateFailure),
      gateFailure,
    );
    assertDecisionPacket(capability, packet);
    return packet;
  });

function answerGateFailure(
  gate: Gate,
  slot: CandidateSlot | null,
  failureCode: string,
  progress: Progress,
): CommitResult {
  const letOut =
    slot !== null &&
    gate.dispositionMode === 'FAIL_OPEN_INTRODUCTION' &&
    !progress.judged &&
    CORE_UNREACHABLE.test(failureCode);
  const held: GateFailure = Object.freeze({ failureCode, failureDisposition: 'HELD_ERROR' });
  const gateFailure: GateFailure = letOut
    ? Object.freeze({ failureCode, failureDisposition: 'DELIVERED_WITH_JOURNAL_RECORD' })
    : held;
  // Without a slot the bytes were never under the door's control: there is nothing to bury or deliver.
  if (!slot) return result(progress, { gateFailure });
  const packet = progress.prepared && failurePacket(gate, progress.prepared, gateFailure);
  try {
    if (!letOut)
      return result(progress, { gateFailure, packet, burial: buryCandidate(gate.store, slot, 'GATE_ERROR') });
    const delivery = deliveryOf(commitCandidateOnce(gate.store, slot, slot.contentRef), null);
    return result(progress, { gateFailure, packet, delivery });
  } catch (error) {
    const burial = Object.freeze({
      receiptKind: 'RESPONSE_BURIAL_UNAVAILABLE',
      idempotencyKey: slot.idempotencyKey,
      outcome: 'GATE_ERROR',
      burialErrorCode: failureCodeOf(error),
    });
    return result(progress, { gateFailure: held, burial });
  }
}

/** Redaction comes before a single byte is measured, so the judged and the delivered bytes are the same. */
function hold(gate: Gate, { rawText, actionRef, actionRevision }: GateRequest): CandidateSlot {
  const text = gate.prepareContent(rawText);
  if (typeof text !== 'string' || text === '')
    refuseAdmission('GATE_CONTENT_PREPARATION_INVALID', 'Content preparation must return non-empty text.');
  return openCandidateSlot(gate.store, { actionRef, actionRevision }, text);
}

/** Throws only for a forged gate or a request that is no record. Every other failure is a result. */
export function judgeAndCommit(handle: ResponseCommitGate, request: GateRequest): CommitResult {
  const gate = gateOf(handle);
  if (!isRecord(request)) refuseAdmission('GATE_REQUEST_INVALID', 'The gate requires one request record.');
  const progress: Progress = { evidence: emptyEvidenceOutcomes(), prepared: null, judged: false };
  let slot: CandidateSlot | null = null;
  try {
    slot = hold(gate, request);
    const decided = decide(gate, request, readCandidateText(gate.store, slot), progress);
    const closed = carryOutVerdict(gate, slot, decided);
    const { packet, factualOutcome } = decided;
    return result(progress, {
      packet,
      ...closed,
      factualOutcome,
      styleOutcome: adviseOnStyle(gate, decided),
    });
  } catch (error) {
    logFailure(gate, 'gate failure', error);
    return answerGateFailure(gate, slot, failureCodeOf(error), progress);
  }
}

export function readGateState(handle: ResponseCommitGate) {
  const { dispositionMode, store } = gateOf(handle);
  return Object.freeze({
    kind: 'RESPONSE_COMMIT_GATE_STATE',
    dispositionMode,
    store: readCommitStoreState(store),
  });
}
