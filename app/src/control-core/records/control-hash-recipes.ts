// How each digest of the generated control data is taken, and how checks, guards and reasons are named.
// Writer and verifier of a record both come here, so they can't take its digest in two ways.
import { refuseAdmission } from './control-core-error.ts';
import { isDigest } from './digests.ts';
import { getHashProfile, hashWithProfile, HASH_PROFILE_IDS as IDS } from './hash-profiles.ts';

const CHECK_REF = /^CHECK(-[A-Z0-9]+)+$/;
const GUARD_ID = /^G(0[1-9]|1[0-2])_[A-Z][A-Z0-9]*(_[A-Z0-9]+)*$/;
const CONDITION_PREFIX = 'CONDITION-';
const MANIFEST_PROFILES: readonly string[] = [
  IDS.GUARD_SOURCE_MANIFEST,
  IDS.CHECK_SEMANTICS_SOURCE_MANIFEST,
  IDS.CHECK_SOURCE_MANIFESTS,
  IDS.CHECK_BINDING_MANIFEST,
  IDS.CHECK_BINDING_SOURCE_MANIFEST,
  IDS.RULE_SOURCE_MANIFESTS,
];

const isIdentity = (form: RegExp, name: unknown, version: number): boolean =>
  typeof name === 'string' && form.test(name) && Number.isSafeInteger(version) && version >= 1;

function versioned(name: string, version: number, digest: string): string {
  if (!isDigest(digest))
    refuseAdmission('CONTROL_HASH_IDENTITY_INVALID', 'Control identity requires an exact SHA-256 digest.');
  return `${name}@${version}#${digest}`;
}

export function versionedCheckRef(checkRef: string, checkVersion: number, checkSemanticHash: string): string {
  if (!isIdentity(CHECK_REF, checkRef, checkVersion))
    refuseAdmission('CONTROL_CHECK_IDENTITY_INVALID', 'Check identity is invalid.');
  return versioned(checkRef, checkVersion, checkSemanticHash);
}

export function versionedGuardRef(guardId: string, guardVersion: number, guardSemanticHash: string): string {
  if (!isIdentity(GUARD_ID, guardId, guardVersion))
    refuseAdmission('CONTROL_GUARD_IDENTITY_INVALID', 'Guard identity is invalid.');
  return versioned(guardId, guardVersion, guardSemanticHash);
}

export function conditionToReason(conditionRef: string): string {
  if (typeof conditionRef !== 'string' || !conditionRef.startsWith(CONDITION_PREFIX))
    refuseAdmission(
      'CONTROL_REASON_IDENTITY_INVALID',
      'Reason identities must derive from Condition identities.',
    );
  return `REASON-${conditionRef.slice(CONDITION_PREFIX.length)}`;
}

export const hashCheckSemantic = (
  checkRef: string,
  semanticVersion: string,
  semanticContract: unknown,
): string => hashWithProfile(IDS.CHECK_SEMANTICS, [checkRef, semanticVersion], semanticContract);

export const hashGuardSemantic = (guardId: string, guardVersion: number, semanticContract: unknown): string =>
  hashWithProfile(IDS.GUARD_SEMANTICS, [guardId, guardVersion], semanticContract);

export const hashCheckInputSlots = (inputSlotContracts: unknown): string =>
  hashWithProfile(IDS.CHECK_INPUT_SLOTS, [], inputSlotContracts);

export const hashCheckBinding = (bindingRef: string, binding: unknown): string =>
  hashWithProfile(IDS.CHECK_BINDING, [bindingRef], binding);

export function hashManifest(profileId: string, manifest: unknown): string {
  if (!MANIFEST_PROFILES.includes(profileId))
    refuseAdmission('CONTROL_MANIFEST_PROFILE_INVALID', 'Manifest hash profile is not allowed.');
  return hashWithProfile(profileId, [], manifest);
}

/** The recipe of a record that holds its own identity: the profile's segments name its members. */
const byOwnIdentity =
  (profileId: string) =>
  (record: object): string => {
    const segments = getHashProfile(profileId).segments.map(({ name }) => Reflect.get(record, name));
    return hashWithProfile(profileId, segments, record);
  };

export const hashCheckSemanticsRegistry = byOwnIdentity(IDS.CHECK_SEMANTICS_REGISTRY);
export const hashGuardRegistry = byOwnIdentity(IDS.GUARD_REGISTRY);
export const hashCheckBindingManifest = byOwnIdentity(IDS.CHECK_BINDING_MANIFEST);
export const hashCheckRegistry = byOwnIdentity(IDS.CHECK_REGISTRY);
export const hashRuleRegistry = byOwnIdentity(IDS.RULE_REGISTRY);
export const hashAdmissionPin = byOwnIdentity(IDS.CONTROL_GRAPH_ADMISSION_PIN);
export const hashSnapshotManifest = byOwnIdentity(IDS.CONTROL_SNAPSHOT_MANIFEST);
export const hashSnapshotLease = byOwnIdentity(IDS.CONTROL_SNAPSHOT_LEASE);
export const hashShadowPipelineRun = byOwnIdentity(IDS.SHADOW_PIPELINE_RUN);
export const hashObserverDiagnostic = byOwnIdentity(IDS.SHADOW_OBSERVER_DIAGNOSTIC);
