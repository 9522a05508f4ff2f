// The judging context under which every check runs. It proves which publication judges, that its lease is
// still live, and on which evidence the judgement rests.
import type { ResponseCandidate } from '../gate/record-types.ts';
import { refuseAdmission } from '../records/control-core-error.ts';
import { frozenNullRecordOf } from '../records/inert-record.ts';
import { monotonicNs } from '../records/monotonic-clock.ts';
import {
  assertG11Material,
  assertResponseCandidate,
  type SchemaCapability,
} from '../trust/schema-capability-state.ts';
import { assertBoundTo } from './g11-binding.ts';
import {
  type AssembledMaterial,
  type AssemblerAuthority,
  assembleG11Material,
  consumeG11Material,
  type MaterialReceipt,
} from './g11-material-assembler.ts';
import { isObject, type JudgingBundle } from './judging-bundle.ts';
import type { G11Material } from './material-types.ts';
import { isFrozenRecord, isPositiveInteger } from './reference-forms.ts';
import {
  consumeEvidenceSnapshot,
  type EvidenceReceipt,
  type EvidenceState,
  type ResolverAuthority,
} from './trusted-check-resolver.ts';

/**
 * A token without powers of its own: the bundle and the authorities stay in the `managers` map,
 * where only this very object leads to them.
 */
type G11ContextManager = Readonly<{
  tokenKind: 'G11_CONTEXT_MANAGER';
  publicationEpoch: number;
  authorityScope: 'CONTENT_IDENTITY_ONLY';
}>;

/** What is read of a snapshot lease. */
type G11Lease = Readonly<{
  publicationEpoch: number;
  snapshotLeaseRef: string;
  snapshotLeaseRevision: number;
}>;

/**
 * Names lease and evidence for the reader. Checks do not trust these fields but look up the state
 * kept for the token in `contexts`.
 */
export type G11Context = G11Lease &
  Readonly<{
    tokenKind: 'G11_CONTEXT_TOKEN';
    evidenceSnapshotRef: string;
    evidenceSnapshotRevision: number;
    evidenceSnapshotHash: string;
    authorityScope: 'NO_ACTION_AUTHORITY';
  }>;

type Publication = Readonly<{
  bundle: JudgingBundle;
  assembler: AssemblerAuthority;
  resolver: ResolverAuthority;
}>;
/**
 * `active` starts as true and can only become false, by revocation or by a passed deadline. The
 * manager is kept so that another manager cannot use the lease.
 */
type LeaseEntry = { active: boolean; readonly deadline: bigint; readonly manager: G11ContextManager };
type ContextState = Publication &
  Readonly<{ manager: G11ContextManager; lease: G11Lease; evidence: EvidenceState }>;

/**
 * Found by object identity, so a copy with equal fields is unknown. Being weak, the map does not
 * keep an abandoned manager alive.
 */
const managers = new WeakMap<G11ContextManager, Publication>();
// One registry for all managers: a lease is registered once in the whole process.
const leases = new WeakMap<G11Lease, LeaseEntry>();
const contexts = new WeakMap<G11Context, ContextState>();

const LEASE_INVALID = 'G11_CONTEXT_LEASE_INVALID';

const publicationOf = (manager: G11ContextManager): Publication =>
  managers.get(manager) ??
  refuseAdmission('G11_CONTEXT_MANAGER_INVALID', 'Context manager is forged or unknown.');

/**
 * The gate for work under a lease: the manager must be known, the lease its own and active, and
 * the deadline not passed. The entry is returned so that revocation can switch it off.
 */
function liveLease(manager: G11ContextManager, lease: G11Lease): LeaseEntry {
  publicationOf(manager);
  const entry = leases.get(lease);
  if (!entry?.active || entry.manager !== manager)
    refuseAdmission(LEASE_INVALID, 'Lease is unknown, foreign or no longer active.');
  if (monotonicNs() > entry.deadline) {
    // Closes the lease for good. The first call after the deadline is told that it expired; later
    // ones get the code for an inactive lease.
    entry.active = false;
    refuseAdmission('G11_CONTEXT_LEASE_EXPIRED', 'Lease has passed its deadline.');
  }
  return entry;
}

/**
 * Tests the lease anew at each use of a context, so revoking a lease also closes the contexts
 * already bound to it.
 */
function liveContext(context: G11Context): ContextState {
  const state =
    contexts.get(context) ?? refuseAdmission('G11_CONTEXT_INVALID', 'Judging context is forged or unknown.');
  liveLease(state.manager, state.lease);
  return state;
}

/** The two authorities are not tested here: each tests itself at its first use. */
export function createG11ContextManager(
  bundleState: JudgingBundle,
  publicationEpoch: number,
  assembler: AssemblerAuthority,
  resolver: ResolverAuthority,
): G11ContextManager {
  // The epoch must be a positive integer, and the bundle frozen, so that its fields cannot be
  // replaced once the manager holds it.
  if (
    !isFrozenRecord(bundleState) ||
    !isPositiveInteger(publicationEpoch) ||
    !isObject(assembler) ||
    !isObject(resolver)
  )
    refuseAdmission(
      'G11_CONTEXT_MANAGER_INPUT_INVALID',
      'A context manager requires a bundle, an epoch and two authorities.',
    );
  const manager = frozenNullRecordOf({
    tokenKind: 'G11_CONTEXT_MANAGER',
    publicationEpoch,
    authorityScope: 'CONTENT_IDENTITY_ONLY',
  });
  managers.set(manager, { bundle: bundleState, assembler, resolver });
  return manager;
}

/** The deadline is in nanoseconds of the monotonic clock; at the deadline itself the lease is still live. */
export function registerG11Lease(manager: G11ContextManager, lease: G11Lease, deadline: bigint): void {
  publicationOf(manager);
  // Asks for a positive bigint but does not compare it with the clock. A deadline already past is
  // registered and refused at the first use.
  const hasDeadline = typeof deadline === 'bigint' && deadline >= 1n;
  // The object test stands first because the epoch is read from the lease. An ended lease stays in
  // the map, so the same object cannot be registered again to revive it.
  if (
    !isObject(lease) ||
    leases.has(lease) ||
    !hasDeadline ||
    lease.publicationEpoch !== manager.publicationEpoch
  )
    refuseAdmission(LEASE_INVALID, 'A lease is registered once, with a deadline, under its own publication.');
  leases.set(lease, { active: true, deadline, manager });
}

export function revokeG11Lease(manager: G11ContextManager, lease: G11Lease): void {
  // Goes through the live test, so revoking twice, or after the deadline, is refused and not
  // silently accepted.
  liveLease(manager, lease).active = false;
}

/** Spends the evidence receipt, unless the lease is refused. */
export function bindG11EvidenceContext(
  manager: G11ContextManager,
  lease: G11Lease,
  receipt: EvidenceReceipt,
): G11Context {
  liveLease(manager, lease);
  const publication = publicationOf(manager);
  const evidence = consumeEvidenceSnapshot(publication.resolver, receipt);
  // The lease's fields are copied as they are now, and the snapshot's identity comes from the
  // spent receipt, not from the caller.
  const context = frozenNullRecordOf({
    tokenKind: 'G11_CONTEXT_TOKEN',
    publicationEpoch: lease.publicationEpoch,
    snapshotLeaseRef: lease.snapshotLeaseRef,
    snapshotLeaseRevision: lease.snapshotLeaseRevision,
    evidenceSnapshotRef: evidence.snapshot.snapshotRef,
    evidenceSnapshotRevision: evidence.snapshot.snapshotRevision,
    evidenceSnapshotHash: evidence.snapshot.snapshotHash,
    authorityScope: 'NO_ACTION_AUTHORITY',
  });
  // Keeps the lease object itself beside the token, because `leases` knows it by identity and the
  // copied fields could not find it.
  contexts.set(context, { ...publication, manager, lease, evidence });
  return context;
}

export const getG11SchemaCapability = (context: G11Context): SchemaCapability =>
  liveContext(context).bundle.schemaCapability;

/**
 * Returns nothing; a dead lease or an unknown context shows itself by the refusal thrown.
 */
export function assertG11ContextLease(context: G11Context): void {
  liveContext(context);
}

/** Proves that candidate and material rest on this context's evidence and on the roots of its publication. */
export function assertG11ContextBinding(
  context: G11Context,
  candidate: ResponseCandidate,
  material: G11Material,
): void {
  // The lease comes first, then the two schema tests, then the binding, which reads deep into both
  // records and relies on their shape.
  const { bundle, evidence } = liveContext(context);
  assertResponseCandidate(bundle.schemaCapability, candidate);
  assertG11Material(bundle.schemaCapability, material);
  assertBoundTo(evidence.snapshot, bundle.roots, candidate, material);
}

export function assembleLeasedG11Material(
  context: G11Context,
  candidate: ResponseCandidate,
  blueprint: unknown,
): MaterialReceipt {
  // The evidence comes from the context's state, so a caller cannot have material assembled on
  // other evidence.
  const { assembler, evidence } = liveContext(context);
  return assembleG11Material(assembler, context, candidate, blueprint, evidence);
}

/**
 * The lease is tested again here: material assembled in time can no longer be consumed once the
 * lease has ended. The context goes along, as it did at assembly.
 */
export const consumeLeasedG11Material = (context: G11Context, receipt: MaterialReceipt): AssembledMaterial =>
  consumeG11Material(liveContext(context).assembler, context, receipt);
