// The roots of the commit gate's four schemas, and the united view of all roots: the one place to ask for one.
import type { HashProfile } from '../records/hash-profile-catalog.ts';
import { getHashProfile } from '../records/hash-profiles.ts';
import * as base from './trust-root-catalog.ts';
import * as check from './trust-root-checks.ts';
import {
  type ProfileBindings,
  type RootClass,
  refuseRoot,
  SCHEMA_FOLDER,
  type SchemaSpec,
  schemaRoot,
  type TrustRoot,
} from './trust-root-record.ts';
import { SCHEMA_SPECS_M26 } from './trust-root-specs.ts';

export { CATALOG_REVISION, CONTENT_IDENTITY_ONLY } from './trust-root-catalog.ts';

/**
 * Adds the gate's class to the base classes in a fresh frozen object. The const assertion keeps
 * each value a literal, so a misspelt class fails to type-check.
 */
export const ROOT_CLASSES = Object.freeze({ ...base.ROOT_CLASSES, M2_6_SCHEMA: 'M2_6_SCHEMA' } as const);

/**
 * The artifact kinds that assertGateRoot accepts. A spec of another kind is refused while this
 * module loads, because GATE is built at import.
 */
const GATE_ARTIFACT_KINDS = [
  'ACTION_ENVELOPE_SCHEMA',
  'EVALUATION_PLAN_SCHEMA',
  'DECISION_PACKET_SCHEMA',
  'ACTION_AUTHORIZATION_SCHEMA',
];

function assertGateRoot(root: TrustRoot, specs: readonly SchemaSpec[]): void {
  check.assertContract(root, specs);
  const isSchema = root.pinState === 'PINNED_SCHEMA' && root.rootKind === 'CONTROL_SCHEMA';
  if (root.rootClass !== 'M2_6_SCHEMA' || !isSchema || !GATE_ARTIFACT_KINDS.includes(root.artifactKind)) {
    const message = 'M2.6 roots are pinned control schemas of the M2_6_SCHEMA class only.';
    refuseRoot('TRUST_ROOT_INVALID_DISCRIMINATOR', message, { rootId: root.rootId });
  }
  check.assertId(root);
  check.assertPath(root, SCHEMA_FOLDER);
  check.assertRawPin(root);
  check.assertIdentity(root);
}

/** A gate root may never shadow an older root. */
function assertNewInUnion(root: TrustRoot, earlier: readonly TrustRoot[]): void {
  const { rootId } = root;
  // The earlier list must not yet hold the root itself, or each root would be refused as its own
  // duplicate. That is why buildGateRoots pushes it afterwards.
  if (earlier.some((other) => other.rootId === rootId))
    refuseRoot('TRUST_ROOT_DUPLICATE_ID', 'Trust-root IDs must be unique across both catalogs.', { rootId });
  check.assertNewPath(root, earlier);
  check.assertNewKind(root, earlier, 'Artifact kinds must be unique across both catalogs.');
  const taken = check.takenSchemaNames(root, earlier);
  if (taken.uri || taken.controlIdentity) {
    const message = 'Schema identities must be unique across both catalogs.';
    refuseRoot('TRUST_ROOT_DUPLICATE_SCHEMA_IDENTITY', message, { rootId });
  }
}

/**
 * Each root is judged alone first, then against its predecessors. The specs are passed along whole
 * because the contract check compares a root with them.
 */
export function buildGateRoots(specs: readonly SchemaSpec[]) {
  const annotations = check.expectedAnnotations(specs);
  const gateRoots = specs.map(schemaRoot);
  // A copy, because roots are pushed below and the base catalog's own list must stay as it is.
  const united = [...base.listTrustRoots()];
  for (const root of gateRoots) {
    assertGateRoot(root, specs);
    assertNewInUnion(root, united);
    // Pushing inside the loop makes gate roots clash with one another too: the third is compared
    // with the base roots and the two gate roots before it.
    united.push(root);
  }
  return {
    annotations,
    united: Object.freeze(united),
    byId: new Map(gateRoots.map((root) => [root.rootId, root])),
  };
}

/**
 * Built once at import. A refusal is thrown out of module loading, so no importer ever works with
 * a half-checked catalog.
 */
const GATE = buildGateRoots(SCHEMA_SPECS_M26);

export const listTrustRoots = (): readonly TrustRoot[] => GATE.united;

export const rootsOfClass = (rootClass: RootClass): TrustRoot[] =>
  GATE.united.filter((root) => root.rootClass === rootClass);

/**
 * The gate's map is asked first and the base catalog answers for the rest. IDs are unique across
 * both, so this order can't change the answer.
 */
export const getTrustRoot = (rootId: string): TrustRoot => GATE.byId.get(rootId) ?? base.getTrustRoot(rootId);

export const listSchemaAnnotations = (rootId: string): ProfileBindings =>
  GATE.annotations.get(rootId) ?? base.listSchemaAnnotations(rootId);

export function assertHashProfileBinding(
  rootId: string,
  annotationKey: string,
  profileId: string,
): HashProfile {
  const root = GATE.byId.get(rootId);
  if (!root) return base.assertHashProfileBinding(rootId, annotationKey, profileId);
  // The presence test matters for an unknown annotation key: if the caller also passed undefined
  // as profile, the comparison alone would hold.
  if (!(annotationKey in root.hashProfileBindings) || root.hashProfileBindings[annotationKey] !== profileId) {
    const message = 'Schema hash annotation selected the wrong profile.';
    refuseRoot('TRUST_ROOT_PROFILE_BINDING_MISMATCH', message, { rootId, annotationKey, profileId });
  }
  return getHashProfile(profileId);
}
