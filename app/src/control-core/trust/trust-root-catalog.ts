// The base catalog: 25 schemas, the Core registry, the semantic block and the five generated registries.
// It is proven as a whole when it is loaded, so no lookup ever sees a defective row.
import type { HashProfile } from '../records/hash-profile-catalog.ts';
import * as check from './trust-root-checks.ts';
import { CORE_IDENTITY, CORE_ROOT_ID } from './trust-root-identities.ts';
import {
  knownProfile,
  type ProfileBindings,
  refuseRoot,
  type SchemaSpec,
  schemaRoot,
  type TrustRoot,
  trustRoot,
} from './trust-root-record.ts';
import { CORE_REGISTRY_FILE, FUTURE_SPECS, SCHEMA_SPECS, SEMANTIC_SOURCE_SPEC } from './trust-root-specs.ts';

export { CORE_ITEM_COUNT } from './trust-root-identities.ts';
export { CATALOG_REVISION, CONTENT_IDENTITY_ONLY } from './trust-root-record.ts';

export const ROOT_CLASSES = Object.freeze({
  FOUNDATION: 'FOUNDATION',
  M2_5B_SCHEMA: 'M2_5B_SCHEMA',
  SEMANTIC_SOURCE: 'SEMANTIC_SOURCE',
  CONTROL_GRAPH: 'CONTROL_GRAPH',
} as const);

function sourceRoots(): TrustRoot[] {
  // The pin and path come from the specification, but the id and kind are fixed here. When the
  // spread brings no rootClass, trustRoot falls back to FOUNDATION, which is the class that
  // assertDiscriminator expects for CORE_REGISTRY_SOURCE.
  const core = { rootId: CORE_ROOT_ID, artifactKind: 'CORE_REGISTRY_SOURCE', ...CORE_REGISTRY_FILE };
  const { sourceRef, sourceVersion, blockRef, contentKind, extractionPolicy } = SEMANTIC_SOURCE_SPEC;
  // The identity is copied from the specification, not from SEMANTIC_BLOCK_IDENTITY, so that
  // assertIdentity later compares two separately written statements. Using the constant here would
  // make that comparison pass by construction.
  const block = { sourceRef, sourceVersion, blockRef, contentKind, extractionPolicy };
  return [
    trustRoot(core, 'PINNED_EXTERNAL_SOURCE', CORE_IDENTITY),
    trustRoot(SEMANTIC_SOURCE_SPEC, 'PINNED_EXTERNAL_SOURCE', {
      identityKind: 'SEMANTIC_SOURCE_BLOCK_IDENTITY',
      ...block,
    }),
  ];
}

function targetRoot(spec: (typeof FUTURE_SPECS)[number]): TrustRoot {
  const { schemaRootId, schemaVersion, instanceRef, instanceRevision } = spec;
  // Only these four fields may enter the identity, since hasTargetIdentity refuses a record with
  // one field more or less.
  const instance = { schemaRootId, schemaVersion, instanceRef, instanceRevision };
  return trustRoot({ ...spec, rootClass: 'CONTROL_GRAPH' }, 'PINNED_TARGET', {
    identityKind: 'CONTROL_TARGET_INSTANCE_IDENTITY',
    ...instance,
  });
}

/**
 * The order matters. The contract check proves the exact shape that later checks read, and the
 * discriminator check proves the pin state and class by which assertIdentity picks its rule. The
 * order also decides which code is reported when a root breaks several rules. Since `earlier`
 * holds only the roots in front of this one, the later of two clashing roots is the one refused.
 */
function assertRoot(root: TrustRoot, earlier: readonly TrustRoot[], specs: readonly SchemaSpec[]): void {
  check.assertContract(root, specs);
  const { rootId } = root;
  const idTaken = earlier.some((other) => other.rootId === rootId);
  check.assertId(root, idTaken);
  check.assertPath(root);
  check.assertNewPath(root, earlier);
  check.assertNewKind(root, earlier, 'Artifact kinds must be globally unique.');
  check.assertDiscriminator(root);
  check.assertCompletePin(root);
  check.assertRawPin(root);
  check.assertIdentity(root);
  const taken = check.takenSchemaNames(root, earlier);
  if (taken.uri)
    refuseRoot('TRUST_ROOT_DUPLICATE_SCHEMA_URI', 'Schema URIs must be globally unique.', { rootId });
  if (taken.controlIdentity)
    refuseRoot('TRUST_ROOT_DUPLICATE_SCHEMA_IDENTITY', 'Control schema ID/version pairs must be unique.', {
      rootId,
    });
  if (root.pinState !== 'PINNED_SCHEMA' && Object.keys(root.hashProfileBindings).length > 0)
    refuseRoot('TRUST_ROOT_INVALID_PROFILE_BINDING', 'Only schema roots can bind hash annotations.', {
      rootId,
    });
}

export function buildCatalog(specs: readonly SchemaSpec[]) {
  // Building a schema root already checks its bindings and their profiles, so a bad binding is
  // refused here, before any assertRoot call.
  const roots = Object.freeze([...specs.map(schemaRoot), ...sourceRoots(), ...FUTURE_SPECS.map(targetRoot)]);
  const annotations = check.expectedAnnotations(specs);
  // Root 0 is compared with nothing and root 3 with roots 0 to 2, so every pair is compared
  // exactly once.
  for (const [index, root] of roots.entries()) assertRoot(root, roots.slice(0, index), specs);
  // The map can't silently drop a root, because assertId has refused repeated ids by now.
  return { roots, annotations, byId: new Map(roots.map((root) => [root.rootId, root])) };
}

/**
 * This runs on import, so one defective row makes loading this module throw, and with it every
 * module that imports it.
 */
const CATALOG = buildCatalog(SCHEMA_SPECS);

export const listTrustRoots = (): readonly TrustRoot[] => CATALOG.roots;

export const getTrustRoot = (rootId: string): TrustRoot =>
  CATALOG.byId.get(rootId) ?? refuseRoot('TRUST_ROOT_UNKNOWN', 'Unknown code-owned trust root.', { rootId });

/** The annotations that a schema must declare: the bound ones, then the documented ones. */
export const listSchemaAnnotations = (rootId: string): ProfileBindings =>
  CATALOG.annotations.get(getTrustRoot(rootId).rootId) ??
  refuseRoot('TRUST_ROOT_INVALID_PROFILE_BINDING', 'Only schema roots declare hash annotations.', { rootId });

/**
 * Only bindings count here. An annotation that a schema merely documents is absent from
 * hashProfileBindings and is refused as not bound, although listSchemaAnnotations lists it.
 */
export function assertHashProfileBinding(
  rootId: string,
  annotationKey: string,
  profileId: string,
): HashProfile {
  const code = 'TRUST_ROOT_PROFILE_BINDING_MISMATCH';
  const details = { rootId, annotationKey };
  // The bindings record has no prototype, so a key such as 'constructor' gives undefined instead
  // of an inherited member.
  const bound = getTrustRoot(rootId).hashProfileBindings[annotationKey];
  if (!bound) refuseRoot(code, 'Schema hash annotation is not bound by this trust root.', details);
  // The profile is looked up before the comparison, so an unknown id gets its own message while a
  // known but wrong one gets the next. Both share one code.
  const profile = knownProfile(profileId, code, 'Candidate selected an unknown hash profile.', details);
  if (bound !== profileId)
    refuseRoot(code, 'Schema hash annotation selected the wrong profile.', { ...details, profileId });
  return profile;
}
