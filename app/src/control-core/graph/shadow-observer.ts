// Says, after a delivery has ended, whether its route reaches the control core. It reads no payload, judges
// nothing, and never throws.
import { AdmissionError } from '../records/control-core-error.ts';
import { hashObserverDiagnostic } from '../records/control-hash-recipes.ts';
import { ZERO_DIGEST } from '../records/digests.ts';
import { HASH_PROFILE_IDS } from '../records/hash-profiles.ts';
import { deepFreezeExactJson, frozenNullRecordOf } from '../records/inert-record.ts';
import { monotonicNs } from '../records/monotonic-clock.ts';
import { consumeShadowPipelineRun, runShadowRoute } from './shadow-runner.ts';
import {
  assertShadowObserverDiagnostic,
  observerLeaseIdentity,
  type SnapshotLease,
} from './snapshot-loader.ts';

const OBSERVER = { observerRef: 'OBSERVER-SHADOW-POST-DISPATCH', observerVersion: 1 } as const;
/**
 * Spread into diagnostics and failures alike, so a failed observation denies the commit in the
 * same words as a successful one.
 */
const NO_DECISION = {
  reportPolicy: 'NOT_AN_EVALUATION_REPORT',
  decisionPolicy: 'NO_GUARD_RULE_CHECK_DECISION',
  commitDisposition: 'COMMIT_DENIED',
} as const;

function strictObserveShadowRouteDispatch(lease: SnapshotLease, routeIdentity: unknown) {
  const identity = observerLeaseIdentity(lease);
  // The receipt is consumed at once under the lease that produced it, so it never leaves this
  // function.
  const run = consumeShadowPipelineRun(lease, runShadowRoute(lease, routeIdentity));
  const { routeBindingId, pipelineRunRef, pipelineRunRevision, pipelineRunHash } = run;
  const hasHook = run.observerOutcome !== 'NO_EXISTING_POST_DISPATCH_HOOK';
  // The revision comes from the lease: under lease revision 7 the diagnostic has revision 7.
  // Observing a route twice under one lease therefore repeats its reference and revision, and the
  // clock reading sets the two apart. That reading is a string because JSON has no bigint.
  const unsealed = {
    schemaVersion: '1',
    kind: 'SHADOW_OBSERVER_DIAGNOSTIC',
    lifecycle: 'STAGING',
    diagnosticRef: `SHADOW-DIAGNOSTIC-${routeBindingId}`,
    diagnosticRevision: pipelineRunRevision,
    ...OBSERVER,
    observerHash: identity.admissionPinHash,
    ...identity,
    subject: { kind: 'SHADOW_PIPELINE', pipelineRunRef, pipelineRunRevision, pipelineRunHash },
    observationKind: 'PIPELINE_HEALTH',
    observationStatus: hasHook ? 'OBSERVED' : 'UNKNOWN',
    diagnosticCodes: hasHook ? [] : ['DIAGNOSTIC-NO-EXISTING-POST-DISPATCH-HOOK'],
    evidenceRefs: [`EVIDENCE-SHADOW-${routeBindingId}`],
    observedMonotonicNs: String(monotonicNs()),
    ...NO_DECISION,
    diagnosticHashProfile: HASH_PROFILE_IDS.SHADOW_OBSERVER_DIAGNOSTIC,
    diagnosticHash: ZERO_DIGEST,
    authorityPolicy: 'NO_ACTION_AUTHORITY',
  } as const;
  // The hash is taken while `diagnosticHash` still holds the zero digest, and the result then
  // replaces it. Recomputing the hash must start from the same state.
  const diagnostic = deepFreezeExactJson({ ...unsealed, diagnosticHash: hashObserverDiagnostic(unsealed) });
  // Checks the finished record, hash included, so a refused diagnostic ends up as a failure
  // record.
  assertShadowObserverDiagnostic(lease, diagnostic);
  return diagnostic;
}

/**
 * Keeps the code of an admission error but neither its message nor the route, which may not have
 * been resolved. Callers must remember the route themselves, as the fixture does when it lists
 * failures.
 */
const failureOf = (cause: unknown) =>
  frozenNullRecordOf({
    kind: 'SHADOW_OBSERVATION_FAILURE',
    ...OBSERVER,
    observationStatus: 'UNKNOWN',
    observerOutcome: 'OBSERVATION_FAILED',
    errorCode: cause instanceof AdmissionError ? cause.code : 'UNEXPECTED_ERROR',
    ...NO_DECISION,
    authorityPolicy: 'NO_ACTION_AUTHORITY',
  });

/** A route without a hook and a failed observation both say "UNKNOWN": only `kind` tells them apart. */
export function observeShadowRouteDispatch(lease: SnapshotLease, routeIdentity: unknown) {
  try {
    return strictObserveShadowRouteDispatch(lease, routeIdentity);
  } catch (cause) {
    return failureOf(cause);
  }
}
