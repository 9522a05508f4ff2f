// The doors to a published snapshot. Each tests its lease first and then works on that lease's own snapshot.
import { frozenNullRecordOf } from '../records/inert-record.ts';
import { assertShadowProtocol } from '../trust/schema-capability-state.ts';
import {
  type EvidenceLocator,
  type EvidenceReaders,
  mintOperationReceipt,
  type ReceiptRequest,
  supplyEvidence,
} from '../truthfulness/evidence-supply.ts';
import { bindG11EvidenceContext } from '../truthfulness/g11-context.ts';
import { type EvidenceReceipt, evidenceSnapshotIdentity } from '../truthfulness/trusted-check-resolver.ts';
import type { EvidenceLink } from './compiled-rule-bundle.ts';
import { verifySelection } from './selection-verifier.ts';
import { type RouteSelection, type SelectedRoute, selectRoute, selectRuleRefs } from './selector.ts';
import { activeLeaseState, type SnapshotLease } from './snapshot-leases.ts';

// These four take a judging context, which tests its own lease at every use.
export {
  assembleLeasedG11Material,
  assertG11ContextBinding,
  consumeLeasedG11Material,
  getG11SchemaCapability,
} from '../truthfulness/g11-context.ts';
export {
  acquireShadowLease,
  LEASE_TTL_NS,
  releaseShadowLease,
  type SnapshotLease,
} from './snapshot-leases.ts';
export { type GraphToken, publishShadowGraph } from './snapshot-publication.ts';

const snapshotOf = (lease: SnapshotLease) => activeLeaseState(lease).pointer.prepared;

export function selectAndVerifyLeasedRoute(lease: SnapshotLease, route: SelectedRoute): RouteSelection {
  const { bundleState } = snapshotOf(lease);
  const selection = selectRoute(bundleState, route);
  verifySelection(bundleState, route, selection, selectRuleRefs(bundleState, route));
  return selection;
}

export const leasedRuleRefs = (lease: SnapshotLease, route: SelectedRoute): readonly string[] =>
  selectRuleRefs(snapshotOf(lease).bundleState, route);

export const leasedEvidenceLinks = (lease: SnapshotLease): readonly EvidenceLink[] =>
  snapshotOf(lease).bundleState.evidenceLinks;

export function observerLeaseIdentity(lease: SnapshotLease) {
  const { leaseHash } = activeLeaseState(lease);
  return frozenNullRecordOf({
    snapshotManifestRef: lease.snapshotManifestRef,
    snapshotManifestVersion: lease.snapshotManifestVersion,
    snapshotManifestHash: lease.snapshotManifestHash,
    snapshotLeaseRef: lease.snapshotLeaseRef,
    snapshotLeaseRevision: lease.snapshotLeaseRevision,
    snapshotLeaseHash: leaseHash,
    admissionPinRef: lease.admissionPinRef,
    admissionPinVersion: lease.admissionPinVersion,
    admissionPinHash: lease.admissionPinHash,
    publicationEpoch: lease.publicationEpoch,
  });
}

export const assertShadowPipelineRun = (lease: SnapshotLease, record: unknown): void =>
  assertShadowProtocol(snapshotOf(lease).graphState.schemaCapability, record);
export const assertShadowObserverDiagnostic = assertShadowPipelineRun;

export const mintShadowOperationReceipt = (lease: SnapshotLease, request: ReceiptRequest) =>
  mintOperationReceipt(snapshotOf(lease).resolverAuthority, request);

/** The readers are the door's own dependencies; they never come from a request. */
export const supplyShadowEvidence = (
  lease: SnapshotLease,
  actionRef: string,
  actionRevision: number,
  locators: readonly EvidenceLocator[],
  readers?: EvidenceReaders,
): EvidenceReceipt =>
  supplyEvidence(snapshotOf(lease).resolverAuthority, actionRef, actionRevision, locators, readers);

export const shadowEvidenceSnapshotIdentity = (lease: SnapshotLease, receipt: EvidenceReceipt) =>
  evidenceSnapshotIdentity(snapshotOf(lease).resolverAuthority, receipt);

/** Spends the evidence receipt and answers the judging context. */
export const bindG11EvidenceSnapshot = (lease: SnapshotLease, receipt: EvidenceReceipt) =>
  bindG11EvidenceContext(snapshotOf(lease).contextManager, lease, receipt);
