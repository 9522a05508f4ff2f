// The one door through which evidence enters a judgement. It takes records from the closed suppliers only,
// and names a snapshot after its action, never after a caller's word.

import type { SnapshotIdentity } from '../gate/record-types.ts';
import { refuseAdmission } from '../records/control-core-error.ts';
import { ZERO_DIGEST } from '../records/digests.ts';
import { canonicalizeJson } from '../records/exact-json.ts';
import { HASH_PROFILE_IDS, hashWithProfile } from '../records/hash-profiles.ts';
import { deepFreezeExactJson, frozenNullRecordOf, readDenseOwnDataArray } from '../records/inert-record.ts';
import type { ActionIdentity } from '../reports/action-derived-ref.ts';
import { RESOURCE_LIMITS } from '../trust/schema-capability-state.ts';
import { isPublishedBundle, type JudgingBundle, resolverBindingOf } from './judging-bundle.ts';
import type { EvidenceItem, ResolverBinding } from './material-types.ts';
import {
  actionSuffix,
  byName,
  isActionRef,
  isFrozenRecord,
  isPositiveInteger,
  readExactFields,
} from './reference-forms.ts';
import { type EvidenceSource, readSuppliedSource } from './supplied-source.ts';

/**
 * A handle shows what it is but carries no power in its fields. What it stands for is looked up by
 * object identity in the maps below, so a copy with equal fields opens nothing.
 */
type Handle<Kind> = Readonly<{
  receiptKind: Kind;
  publicationEpoch: number;
  authorityScope: 'CONTENT_IDENTITY_ONLY';
}>;
export type ResolverAuthority = Handle<'TRUSTED_G11_RESOLVER_AUTHORITY'> & ResolverBinding;
/**
 * Names the evidence and its content, while the source itself stays in the authority's map until a
 * snapshot is assembled.
 */
type SourceReceipt = Handle<'TRUSTED_G11_EVIDENCE_SOURCE_RECEIPT'> &
  Readonly<{ evidenceRef: string; contentRef: string }>;
export type EvidenceReceipt = Handle<'TRUSTED_G11_EVIDENCE_SNAPSHOT_RECEIPT'> &
  SnapshotIdentity &
  Readonly<{ resolverHash: string }>;

export type EvidenceSnapshot = SnapshotIdentity &
  Readonly<{
    schemaVersion: '1';
    kind: 'G11_EVIDENCE_SNAPSHOT';
    evidence: Readonly<Record<string, EvidenceItem>>;
    resolverBinding: ResolverBinding;
    authorityPolicy: 'CONTENT_IDENTITY_ONLY';
  }>;

type NamedSource = readonly [evidenceRef: string, source: EvidenceSource];
/** The snapshot holds identities only; the texts stand in `sources`, ascending by evidence reference. */
export type EvidenceState = ActionIdentity &
  Readonly<{ snapshot: EvidenceSnapshot; sources: readonly NamedSource[] }>;

/**
 * Measured over the whole reference, prefix included: `SNAPSHOT-EVIDENCE-` takes 18 characters,
 * which leaves 142 for the action's suffix.
 */
const SNAPSHOT_REF_MAX = 160;
const SNAPSHOT_INVALID = 'TRUSTED_EVIDENCE_SNAPSHOT_INVALID';

/** Every authority keeps the receipts that it issued, so one of another publication is unknown to it. */
const authorities = new WeakMap<
  ResolverAuthority,
  Readonly<{
    binding: ResolverBinding;
    sources: WeakMap<object, NamedSource>;
    /**
     * An entry lives from assembly to consumption; its removal is what makes a receipt good for
     * one use.
     */
    snapshots: WeakMap<EvidenceReceipt, EvidenceState>;
  }>
>();

/**
 * Everything that takes an authority passes through here first. A lookup with a value that isn't
 * an object finds nothing, so it is refused just as a copied handle is.
 */
const stateOf = (authority: ResolverAuthority) =>
  authorities.get(authority) ??
  refuseAdmission('TRUSTED_RESOLVER_AUTHORITY_INVALID', 'Resolver authority is forged or unknown.');

/**
 * The revision isn't part of the name: two revisions of one action share the reference and differ
 * in `snapshotRevision`.
 */
export const evidenceSnapshotRefFor = (actionRef: string): string =>
  `SNAPSHOT-EVIDENCE-${actionSuffix(actionRef)}`;

/**
 * Picks the three members by name, so a whole snapshot can be passed in and its evidence doesn't
 * leak into the identity.
 */
export const snapshotIdentityOf = ({
  snapshotRef,
  snapshotRevision,
  snapshotHash,
}: SnapshotIdentity): SnapshotIdentity => Object.freeze({ snapshotRef, snapshotRevision, snapshotHash });

/**
 * Each call makes a new authority with empty maps. Two authorities made from the same bundle and
 * epoch therefore don't know each other's receipts.
 */
export function createTrustedResolver(
  bundleState: JudgingBundle,
  publicationEpoch: number,
): ResolverAuthority {
  if (!isPublishedBundle(bundleState, publicationEpoch))
    refuseAdmission(
      'TRUSTED_RESOLVER_BUNDLE_INVALID',
      'The resolver requires one compiled bundle and its epoch.',
    );
  const binding = resolverBindingOf(bundleState.roots);
  const authority = frozenNullRecordOf({
    receiptKind: 'TRUSTED_G11_RESOLVER_AUTHORITY',
    publicationEpoch,
    ...binding,
    authorityScope: 'CONTENT_IDENTITY_ONLY',
  });
  // The authority becomes valid by this entry, not by its fields. The binding is kept here as
  // well, and assembly takes it from here.
  authorities.set(authority, { binding, sources: new WeakMap(), snapshots: new WeakMap() });
  return authority;
}

/**
 * Admitting the same source twice succeeds and gives two receipts. The repetition is refused
 * later, when both are named for one snapshot.
 */
export function admitSuppliedSource(authority: ResolverAuthority, supplied: unknown): SourceReceipt {
  const { sources } = stateOf(authority);
  // Read and frozen before anything is registered, so a source that is refused leaves no receipt
  // behind.
  const named = Object.freeze(readSuppliedSource(supplied));
  const [evidenceRef, { item }] = named;
  const receipt = frozenNullRecordOf({
    receiptKind: 'TRUSTED_G11_EVIDENCE_SOURCE_RECEIPT',
    publicationEpoch: authority.publicationEpoch,
    evidenceRef,
    contentRef: item.contentRef,
    authorityScope: 'CONTENT_IDENTITY_ONLY',
  });
  sources.set(receipt, named);
  return receipt;
}

/**
 * Returns a new object with just the two checked members, so the assembly works with these values
 * and not with the caller's object.
 */
function readBinding(binding: unknown): ActionIdentity {
  const message = 'An evidence snapshot is bound to one exact action revision.';
  if (!isFrozenRecord(binding)) refuseAdmission(SNAPSHOT_INVALID, message);
  const { actionRef, actionRevision } = readExactFields(
    binding,
    ['actionRef', 'actionRevision'],
    SNAPSHOT_INVALID,
    message,
  );
  if (!isActionRef(actionRef) || !isPositiveInteger(actionRevision))
    refuseAdmission(SNAPSHOT_INVALID, message);
  // Checked before any source is looked up, so an action with too long a name fails with its own
  // code and not with the general one for an invalid snapshot.
  if (evidenceSnapshotRefFor(actionRef).length > SNAPSHOT_REF_MAX)
    refuseAdmission(
      'G11_EVIDENCE_ACTION_REF_TOO_LONG',
      'The action reference is too long to name its evidence.',
      {
        maxSnapshotRefLength: SNAPSHOT_REF_MAX,
      },
    );
  return { actionRef, actionRevision };
}

/**
 * Turns receipts back into the sources they were issued for. The map passed in belongs to one
 * authority, which is how receipts of another fall out.
 */
function sourcesBehind(issued: WeakMap<object, NamedSource>, receipts: unknown): readonly NamedSource[] {
  const message = 'Source receipts must be one dense list within the evidence limit.';
  const seen = new Set<string>();
  const sources = readDenseOwnDataArray(
    receipts,
    RESOURCE_LIMITS.maxEvidenceItems,
    SNAPSHOT_INVALID,
    message,
  ).map((receipt) => {
    const named = issued.get(receipt as object);
    // Repetition is judged by evidence reference, not by receipt: two different receipts for the
    // same evidence are refused too. Otherwise one would silently overwrite the other when the
    // evidence record is built.
    if (!named || seen.has(named[0]))
      refuseAdmission(
        'TRUSTED_EVIDENCE_SOURCE_RECEIPT_INVALID',
        'A source receipt is forged, foreign or named twice.',
      );
    seen.add(named[0]);
    return named;
  });
  // References are unique by now, so the sorted list doesn't depend on the order in which the
  // caller named the receipts.
  return Object.freeze(sources.sort(byName));
}

/**
 * The state is registered as the last step, after every check, so a refusal leaves no half-made
 * snapshot. Source receipts aren't spent here and can serve another snapshot of the same
 * authority.
 */
export function assembleEvidenceSnapshot(
  authority: ResolverAuthority,
  binding: ActionIdentity,
  receipts: readonly SourceReceipt[],
): EvidenceReceipt {
  const state = stateOf(authority);
  const action = readBinding(binding);
  const sources = sourcesBehind(state.sources, receipts);
  // The hash is computed over this draft, so its own field can't hold the result yet and carries
  // `ZERO_DIGEST` during hashing. Whoever recomputes the hash has to start from the same draft,
  // not from the finished snapshot.
  const draft: EvidenceSnapshot = {
    schemaVersion: '1',
    kind: 'G11_EVIDENCE_SNAPSHOT',
    snapshotRef: evidenceSnapshotRefFor(action.actionRef),
    snapshotRevision: action.actionRevision,
    snapshotHash: ZERO_DIGEST,
    evidence: Object.fromEntries(sources.map(([evidenceRef, { item }]) => [evidenceRef, item])),
    resolverBinding: { ...state.binding },
    authorityPolicy: 'CONTENT_IDENTITY_ONLY',
  };
  const segments = [draft.snapshotRef, draft.snapshotRevision];
  const snapshotHash = hashWithProfile(HASH_PROFILE_IDS.G11_EVIDENCE_SNAPSHOT, segments, draft);
  const snapshot = deepFreezeExactJson({ ...draft, snapshotHash });
  // Refuses a snapshot above the writer's default limit of 8 MiB.
  canonicalizeJson(snapshot);

  // The caller gets the identity and the resolver's hash; the evidence and its texts stay behind
  // the receipt until it is consumed.
  const receipt = frozenNullRecordOf({
    receiptKind: 'TRUSTED_G11_EVIDENCE_SNAPSHOT_RECEIPT',
    publicationEpoch: authority.publicationEpoch,
    ...snapshotIdentityOf(snapshot),
    resolverHash: state.binding.resolverHash,
    authorityScope: 'CONTENT_IDENTITY_ONLY',
  });
  state.snapshots.set(receipt, Object.freeze({ ...action, snapshot, sources }));
  return receipt;
}

/**
 * Unknown, foreign and spent receipts end in the same refusal, because in all three cases the map
 * simply has no entry.
 */
const evidenceBehind = (authority: ResolverAuthority, receipt: EvidenceReceipt): EvidenceState =>
  stateOf(authority).snapshots.get(receipt) ??
  refuseAdmission(
    'TRUSTED_EVIDENCE_RECEIPT_INVALID',
    'Evidence receipt is forged, foreign or already consumed.',
  );

/** Reading the identity doesn't spend the receipt. */
export const evidenceSnapshotIdentity = (
  authority: ResolverAuthority,
  receipt: EvidenceReceipt,
): SnapshotIdentity => snapshotIdentityOf(evidenceBehind(authority, receipt).snapshot);

/**
 * Gives the evidence out once. A second call is refused, and so is `evidenceSnapshotIdentity` for
 * the same receipt, so a caller who needs the identity from the receipt must read it before this.
 */
export function consumeEvidenceSnapshot(
  authority: ResolverAuthority,
  receipt: EvidenceReceipt,
): EvidenceState {
  const evidence = evidenceBehind(authority, receipt);
  stateOf(authority).snapshots.delete(receipt);
  return evidence;
}
