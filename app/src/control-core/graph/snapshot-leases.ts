// A lease is the one key to a snapshot, for 300 seconds. It is never renewed in place: a new term is a new lease.
import { refuseAdmission } from '../records/control-core-error.ts';
import { hashSnapshotLease } from '../records/control-hash-recipes.ts';
import { deepFreezeExactJson } from '../records/inert-record.ts';
import { monotonicNs } from '../records/monotonic-clock.ts';
import { assertShadowProtocol } from '../trust/schema-capability-state.ts';
import { registerG11Lease, revokeG11Lease } from '../truthfulness/g11-context.ts';
import { assertCurrentGraphToken, type GraphToken, type Publication } from './snapshot-publication.ts';
import { COUNTER_MAX } from './snapshot-state.ts';

export const LEASE_TTL_NS = 300_000_000_000n;

const leaseRecord = ({ prepared, publicationEpoch }: Publication, revision: number, issued: bigint) =>
  deepFreezeExactJson({
    schemaVersion: '1',
    kind: 'CONTROL_SNAPSHOT_LEASE',
    lifecycle: 'STAGING',
    leaseState: 'ISSUED_SHADOW',
    snapshotLeaseRef: `CONTROL-SNAPSHOT-LEASE-${revision}`,
    snapshotLeaseRevision: revision,
    snapshotManifestRef: prepared.manifest.snapshotManifestRef,
    snapshotManifestVersion: prepared.manifest.snapshotManifestVersion,
    snapshotManifestHash: prepared.manifestHash,
    admissionPinRef: prepared.admissionPin.admissionPinRef,
    admissionPinVersion: prepared.admissionPin.admissionPinVersion,
    admissionPinHash: prepared.admissionPinHash,
    publicationEpoch,
    monotonicClockRef: 'CLOCK-PROCESS-MONOTONIC-NS',
    monotonicEpochId: 'PROCESS-MONOTONIC-EPOCH',
    issuedMonotonicNs: String(issued),
    deadlineMonotonicNs: String(issued + LEASE_TTL_NS),
    ttlNs: String(LEASE_TTL_NS),
    readPolicy: 'LEASED_MANIFEST_ONLY',
    renewalPolicy: 'NEW_REVISION_REQUIRED',
    restartPolicy: 'EPOCH_MISMATCH_RED',
    authorityPolicy: 'NO_ACTION_AUTHORITY',
  });

export type SnapshotLease = Readonly<ReturnType<typeof leaseRecord>>;

interface LeaseState {
  readonly deadline: bigint;
  readonly leaseHash: string;
  /** The publication that it was issued from, which need not be the current one. */
  readonly pointer: Publication;
  state: 'ACTIVE' | 'EXPIRED' | 'RELEASED' | 'FAILED';
}

const LEASES = new WeakMap<SnapshotLease, LeaseState>();
/** Counts through all publications of the process; a number is spent even if its lease is then refused. */
const REVISIONS = { last: 0 };

function now(): bigint {
  const reading = monotonicNs();
  return reading >= 1n
    ? reading
    : refuseAdmission('SNAPSHOT_MONOTONIC_CLOCK_INVALID', 'Monotonic clock returned an invalid value.');
}

export function acquireShadowLease(token: GraphToken): SnapshotLease {
  const pointer = assertCurrentGraphToken(token);
  const issued = now();
  if (REVISIONS.last >= COUNTER_MAX)
    refuseAdmission('SNAPSHOT_LEASE_REVISION_EXHAUSTED', 'Lease revision is exhausted.');
  const lease = leaseRecord(pointer, ++REVISIONS.last, issued);
  assertShadowProtocol(pointer.prepared.graphState.schemaCapability, lease);
  const leaseHash = hashSnapshotLease(lease);
  const deadline = issued + LEASE_TTL_NS;
  // Before it is entered here: no door knows a lease that the judging context refused.
  registerG11Lease(pointer.prepared.contextManager, lease, deadline);
  LEASES.set(lease, { deadline, leaseHash, pointer, state: 'ACTIVE' });
  return lease;
}

/** The first step of every door. At its deadline itself a lease is still active. */
export function activeLeaseState(lease: SnapshotLease): LeaseState {
  const held =
    LEASES.get(lease) ?? refuseAdmission('SNAPSHOT_LEASE_INVALID', 'Snapshot lease is forged or unknown.');
  if (held.state !== 'ACTIVE')
    refuseAdmission(`SNAPSHOT_LEASE_${held.state}`, 'Snapshot lease is no longer active.', {
      leaseState: held.state,
    });
  if (now() > held.deadline) {
    held.state = 'EXPIRED';
    refuseAdmission('SNAPSHOT_LEASE_EXPIRED', 'Snapshot lease expired and cannot be renewed in place.');
  }
  return held;
}

export function releaseShadowLease(lease: SnapshotLease): void {
  const held = activeLeaseState(lease);
  // It stays so if the revocation is refused: neither active nor cleanly released.
  held.state = 'FAILED';
  revokeG11Lease(held.pointer.prepared.contextManager, lease);
  held.state = 'RELEASED';
}
