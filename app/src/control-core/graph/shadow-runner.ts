// Runs one route through the control core without delivering anything. Every step may throw, so only the
// observer calls it.
import { refuseAdmission } from '../records/control-core-error.ts';
import { hashShadowPipelineRun } from '../records/control-hash-recipes.ts';
import { deepFreezeExactJson, frozenNullRecordOf } from '../records/inert-record.ts';
import { assertRouteIdentity, getRouteBinding, type RouteBinding } from '../routes/route-catalog.ts';
import {
  assertShadowPipelineRun,
  type SnapshotLease,
  selectAndVerifyLeasedRoute,
} from './snapshot-loader.ts';

/**
 * Names the run without containing it. The run is found through the receipt object itself, so a
 * copy with equal fields opens nothing.
 */
interface PipelineReceipt {
  readonly receiptKind: 'SHADOW_PIPELINE_RUN_RECEIPT';
  readonly pipelineRunRef: string;
  readonly pipelineRunRevision: number;
  readonly authorityScope: 'NO_ACTION_AUTHORITY';
}

function sealRun(lease: SnapshotLease, route: RouteBinding) {
  // Comes first because the run records the match as a constant: `MATCH` is true only if this call
  // has returned.
  const selection = selectAndVerifyLeasedRoute(lease, route);
  // The reference depends on the route alone and the revision on the lease alone, so repeated runs
  // of a route under one lease share both. `outcomeFlags` is copied to give the run a list of its
  // own.
  const run = {
    schemaVersion: '1',
    kind: 'SHADOW_PIPELINE_RUN',
    lifecycle: 'STAGING',
    pipelineRunRef: `SHADOW-PIPELINE-${route.routeBindingId}`,
    pipelineRunRevision: lease.snapshotLeaseRevision,
    publicationEpoch: lease.publicationEpoch,
    snapshotLeaseRef: lease.snapshotLeaseRef,
    snapshotLeaseRevision: lease.snapshotLeaseRevision,
    routeBindingId: route.routeBindingId,
    producerKind: route.producerKind,
    engineId: route.engineId,
    actionType: route.actionType,
    targetRef: route.targetRef,
    selection,
    selectionVerification: 'MATCH',
    completeTextPolicy: route.completeTextPolicy,
    observerOutcome: route.observerOutcome,
    outcomeFlags: [...route.outcomeFlags],
    commitDisposition: 'COMMIT_DENIED',
    authorityPolicy: 'NO_ACTION_AUTHORITY',
  } as const;
  // The hash covers the run before `pipelineRunHash` is added, so that field must be left out when
  // the hash is recomputed.
  return deepFreezeExactJson({ ...run, pipelineRunHash: hashShadowPipelineRun(run) });
}
type ShadowPipelineRun = ReturnType<typeof sealRun>;

/**
 * Keeps the changing `consumed` flag outside the frozen receipt. As the keys are weak, a receipt
 * that is dropped unused does not keep its lease and run in memory.
 */
const RUNS = new WeakMap<
  PipelineReceipt,
  { consumed: boolean; readonly lease: SnapshotLease; readonly run: ShadowPipelineRun }
>();

/** The route is given by its id, or by the six fields of its identity. */
export function runShadowRoute(lease: SnapshotLease, routeIdentity: unknown): PipelineReceipt {
  const route =
    typeof routeIdentity === 'string' ? getRouteBinding(routeIdentity) : assertRouteIdentity(routeIdentity);
  const run = sealRun(lease, route);
  // Precedes the receipt, so a run that is refused here can never be consumed.
  assertShadowPipelineRun(lease, run);
  const receipt = frozenNullRecordOf({
    receiptKind: 'SHADOW_PIPELINE_RUN_RECEIPT',
    pipelineRunRef: run.pipelineRunRef,
    pipelineRunRevision: run.pipelineRunRevision,
    authorityScope: 'NO_ACTION_AUTHORITY',
  });
  RUNS.set(receipt, { consumed: false, lease, run });
  return receipt;
}

/**
 * Checks that the receipt is known, then its lease, then whether it is spent. A call with the
 * wrong lease is refused before the flag is set, so the rightful lease can still consume the
 * receipt.
 */
export function consumeShadowPipelineRun(lease: SnapshotLease, receipt: PipelineReceipt): ShadowPipelineRun {
  const held =
    RUNS.get(receipt) ??
    refuseAdmission(
      'SHADOW_PIPELINE_RECEIPT_INVALID',
      'SHADOW observer requires an opaque pipeline receipt.',
    );
  // Compares object identity: a lease with equal fields is still another lease.
  if (held.lease !== lease)
    refuseAdmission(
      'SHADOW_PIPELINE_RECEIPT_LEASE_MISMATCH',
      'Pipeline receipt belongs to another snapshot lease.',
    );
  if (held.consumed)
    refuseAdmission('SHADOW_PIPELINE_RECEIPT_CONSUMED', 'Pipeline receipt can be consumed only once.');
  // Set before the run is handed over, so a second call with the same receipt is refused.
  held.consumed = true;
  return held.run;
}
