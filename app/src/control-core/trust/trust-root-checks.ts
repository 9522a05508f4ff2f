// The tests of one root record, shared by the base catalog and the gate contracts.
import { isDigest } from '../records/digests.ts';
import {
  CORE_IDENTITY,
  SCHEMA_ARTIFACT_KINDS,
  SEMANTIC_BLOCK_IDENTITY,
  TARGETS,
} from './trust-root-identities.ts';
import {
  ANNOTATION_KEY,
  CATALOG_REVISION,
  CONTENT_IDENTITY_ONLY,
  isExactFrozenRecord,
  isSchemaRoot,
  isTargetRoot,
  type ProfileBindings,
  ROOT_KIND_OF_PIN_STATE,
  refuseRoot,
  SCHEMA_FOLDER,
  type SchemaSpec,
  schemaUriOf,
  type TrustRoot,
} from './trust-root-record.ts';

/**
 * A root must have exactly these eleven fields, so a field added to trustRoot has to be added here
 * too or every root is refused.
 */
const ROOT_FIELDS = [
  ...['catalogRevision', 'rootClass', 'rootId', 'rootKind', 'artifactKind', 'pinState', 'relativePath'],
  ...['rawPin', 'identity', 'hashProfileBindings', 'authorityScope'],
];
const PIN_FIELDS = ['algorithm', 'byteLength', 'sha256'];
/**
 * At least one upper-case part must follow: 'TRUST-TARGET-CHECK-REGISTRY' fits, while 'TRUST',
 * 'TRUST-' and 'TRUST--A' do not.
 */
const ROOT_ID = /^TRUST(-[A-Z0-9]+)+$/;
const CONTROL_SCHEMA_ID = /^SCHEMA-CONTROL(-[A-Z0-9]+)+$/;
/**
 * No slash can match, so a schema file has to lie directly in the schema folder and not in a
 * subfolder.
 */
const SCHEMA_FILE = /^[a-z0-9]+(-[a-z0-9]+)*\.schema\.json$/;

/**
 * The safe-integer test also turns away NaN, fractions and numeric strings, whatever the declared
 * type says.
 */
const isPositive = (value: number): boolean => Number.isSafeInteger(value) && value >= 1;

/** Root id to the annotations that its schema must declare. */
export function expectedAnnotations(specs: readonly SchemaSpec[]): ReadonlyMap<string, ProfileBindings> {
  for (const { rootId, annotationKeys: keys } of specs) {
    // This looks at bound and documented keys together, which hashBindings can't do as it sees
    // only the bound ones. A key used in both lists gives, say, two keys but a set of size 1, and
    // is refused. The annotationProfiles record would hide that, because the later pair overwrites
    // the earlier.
    if (keys.every((key) => ANNOTATION_KEY.test(key)) && new Set(keys).size === keys.length) continue;
    const message = 'Schema hash annotations must be unique identifiers.';
    refuseRoot('TRUST_ROOT_INVALID_PROFILE_BINDING', message, { rootId });
  }
  return new Map(specs.map((spec) => [spec.rootId, spec.annotationProfiles]));
}

export function assertContract(root: TrustRoot, specs: readonly SchemaSpec[]): void {
  const code = 'TRUST_ROOT_INVALID_CONTRACT';
  if (!isExactFrozenRecord(root, ROOT_FIELDS))
    refuseRoot(code, 'Trust roots must be exact deeply frozen code-owned records.');
  const { rootId } = root;
  // A root without a schema specification gets an empty list, so source and target roots must have
  // no bindings at all. Only the keys are compared here, not the profile ids behind them.
  const bindingKeys = specs.find((spec) => spec.rootId === rootId)?.bindings.map(([key]) => key) ?? [];
  if (!isExactFrozenRecord(root.hashProfileBindings, bindingKeys))
    refuseRoot(code, 'Trust-root hash annotations differ from their code-owned specification.', { rootId });
  if (root.catalogRevision !== CATALOG_REVISION || root.authorityScope !== CONTENT_IDENTITY_ONLY)
    refuseRoot(code, 'Trust roots cannot grant authority or change catalog revision.', { rootId });
}

/**
 * The caller works out whether the id is taken; one that leaves the argument out gets the shape
 * test alone. The typeof test is needed because a regular expression would first turn any other
 * value into a string.
 */
export function assertId({ rootId }: TrustRoot, taken = false): void {
  if (typeof rootId !== 'string' || !ROOT_ID.test(rootId) || taken)
    refuseRoot('TRUST_ROOT_DUPLICATE_ID', 'Trust-root IDs must be valid and globally unique.', { rootId });
}

export function assertPath({ rootId, relativePath: path }: TrustRoot, folder = ''): void {
  // The pattern refuses backslashes, NUL and anything that starts like a drive or URL scheme, such
  // as 'C:/x'. Splitting catches the rest: '/a', 'a//b' and 'a/' each give an empty segment, and
  // 'a/../b' gives '..'. The empty default folder lets every prefix pass.
  const normalized =
    typeof path === 'string' &&
    path.startsWith(folder) &&
    !/[\\\0]|^[A-Za-z][A-Za-z0-9+.-]*:/.test(path) &&
    path.split('/').every((segment) => !['', '.', '..'].includes(segment));
  if (!normalized) {
    const message = 'Trust-root paths must be normalized POSIX repo-relative paths.';
    refuseRoot('TRUST_ROOT_INVALID_PATH', message, { rootId });
  }
}

export function assertNewPath({ rootId, relativePath }: TrustRoot, earlier: readonly TrustRoot[]): void {
  // Plain string equality is enough only because assertPath has ruled out other spellings such as
  // 'a/./b'. Paths that differ in letter case count as different.
  if (earlier.some((other) => other.relativePath === relativePath)) {
    const message = 'One repo-relative path cannot have two trust roots.';
    refuseRoot('TRUST_ROOT_DUPLICATE_PATH', message, { rootId, relativePath });
  }
}

export function assertNewKind(
  { rootId, artifactKind }: TrustRoot,
  earlier: readonly TrustRoot[],
  message: string,
): void {
  if (earlier.some((other) => other.artifactKind === artifactKind))
    refuseRoot('TRUST_ROOT_DUPLICATE_ARTIFACT_KIND', message, { rootId, artifactKind });
}

/**
 * Each external artifact kind belongs to exactly one class, so the pair is checked and not just
 * each value by itself.
 */
const EXTERNAL_CLASSES = new Map([
  ['CORE_REGISTRY_SOURCE', 'FOUNDATION'],
  ['V2_GUARD_SEMANTIC_BLOCK', 'SEMANTIC_SOURCE'],
]);

/** Pin state, root kind, class and artifact kind must fit each other. */
export function assertDiscriminator({
  rootId,
  pinState,
  rootKind,
  rootClass,
  artifactKind,
}: TrustRoot): void {
  const code = 'TRUST_ROOT_INVALID_DISCRIMINATOR';
  // The own-key test comes first so that an inherited name such as 'toString' can't pass as a pin
  // state. It also guarantees that the lookup in the table below finds a row.
  if (!Object.hasOwn(ROOT_KIND_OF_PIN_STATE, pinState) || ROOT_KIND_OF_PIN_STATE[pinState] !== rootKind)
    refuseRoot(code, 'Trust-root kind and pin state are incompatible.', { rootId });
  // All three rows are evaluated and the pin state then picks one, so each expression must be
  // harmless for roots of the other two states.
  const row = {
    PINNED_SCHEMA: {
      subject: 'Pinned schema root',
      classFits: rootClass === 'FOUNDATION' || rootClass === 'M2_5B_SCHEMA',
      kindFits: SCHEMA_ARTIFACT_KINDS.includes(artifactKind),
    },
    PINNED_EXTERNAL_SOURCE: {
      subject: 'Pinned external source',
      classFits: EXTERNAL_CLASSES.get(artifactKind) === rootClass,
      kindFits: EXTERNAL_CLASSES.has(artifactKind),
    },
    PINNED_TARGET: {
      subject: 'Target instance',
      classFits: rootClass === 'CONTROL_GRAPH',
      kindFits: TARGETS.some((target) => target.artifactKind === artifactKind),
    },
  }[pinState];
  // The class is tested before the kind. An external source with an unlisted kind finds no class
  // in the map, so it is reported as a class error.
  if (!row.classFits)
    refuseRoot('TRUST_ROOT_INVALID_CLASS', `${row.subject} has an incompatible root class.`, { rootId });
  if (!row.kindFits)
    refuseRoot(code, 'Trust-root artifact kind is not valid for its pin state.', { rootId, artifactKind });
}

export function assertCompletePin({ rootId, rawPin, identity }: TrustRoot): void {
  // This asks only whether the pin has its three fields and an identity exists; assertRawPin
  // judges the values afterwards. Keeping them apart gives a missing pin and a wrong pin different
  // codes.
  if (!isExactFrozenRecord(rawPin, PIN_FIELDS) || !identity)
    refuseRoot('TRUST_ROOT_PARTIAL_PIN', 'Pinned roots require complete raw bytes and identity pins.', {
      rootId,
    });
}

export function assertRawPin({ rootId, rawPin: pin }: TrustRoot): void {
  const exact = isExactFrozenRecord(pin, PIN_FIELDS) && pin.algorithm === 'SHA-256';
  if (!exact || !isPositive(pin.byteLength) || !isDigest(pin.sha256))
    refuseRoot('TRUST_ROOT_INVALID_RAW_PIN', 'Pinned roots require exact length and lowercase SHA-256.', {
      rootId,
    });
}

/**
 * The key sets must be equal and each value strictly equal, so an extra field fails just as a
 * missing one does, and the number 2 does not match the string '2'.
 */
const holdsExactly = (identity: object, expected: object): boolean =>
  isExactFrozenRecord(identity, Object.keys(expected)) &&
  Object.entries(expected).every(([field, value]) => Reflect.get(identity, field) === value);

function hasSchemaIdentity(root: TrustRoot): boolean {
  if (!isSchemaRoot(root)) return false;
  const { identity, relativePath } = root;
  // The prefix test has to come before the slice, which would otherwise cut an unrelated path at
  // the same length. The URI is worked out again from the path, so a schema can't be moved or
  // renamed while keeping its old URI.
  return (
    isExactFrozenRecord(identity, ['identityKind', 'schemaUri', 'controlSchemaId', 'controlSchemaVersion']) &&
    relativePath.startsWith(SCHEMA_FOLDER) &&
    SCHEMA_FILE.test(relativePath.slice(SCHEMA_FOLDER.length)) &&
    identity.schemaUri === schemaUriOf(relativePath) &&
    CONTROL_SCHEMA_ID.test(identity.controlSchemaId) &&
    isPositive(identity.controlSchemaVersion)
  );
}

function hasTargetIdentity(root: TrustRoot): boolean {
  // The artifact kind selects the row of TARGETS, and that row supplies the schema and instance
  // names that the root must repeat.
  const target = TARGETS.find(({ artifactKind }) => artifactKind === root.artifactKind);
  if (!target || !isTargetRoot(root)) return false;
  const { schemaRootId, schemaVersion, instanceRef } = target;
  const { identityKind, instanceRevision } = root.identity;
  // The kind and revision are taken from the root itself, so comparing them proves nothing here:
  // isTargetRoot has settled the kind, and isPositive settles the revision below. Any positive
  // revision is accepted, whereas the other three fields must match TARGETS.
  const expected = { identityKind, schemaRootId, schemaVersion, instanceRef, instanceRevision };
  return isPositive(instanceRevision) && holdsExactly(root.identity, expected);
}

function identityRule(root: TrustRoot): [holds: boolean, message: string] {
  if (root.pinState === 'PINNED_SCHEMA')
    return [hasSchemaIdentity(root), 'Pinned schema roots require an exact code-owned schema identity.'];
  if (root.pinState === 'PINNED_TARGET')
    return [hasTargetIdentity(root), 'Pinned target requires its exact schema and instance identity.'];
  if (root.rootClass === 'SEMANTIC_SOURCE')
    return [
      holdsExactly(root.identity, SEMANTIC_BLOCK_IDENTITY),
      'Pinned semantic source requires its exact block identity.',
    ];
  // Whatever is left is held to the Core identity. After assertDiscriminator only
  // CORE_REGISTRY_SOURCE can get this far; a new external source needs its own branch above.
  return [
    holdsExactly(root.identity, CORE_IDENTITY),
    'Pinned Core source requires the exact reviewed projection policy.',
  ];
}

export function assertIdentity(root: TrustRoot): void {
  const [holds, message] = identityRule(root);
  if (!holds) refuseRoot('TRUST_ROOT_INVALID_IDENTITY', message, { rootId: root.rootId });
}

/** Which of a schema's two names an earlier root already has. */
export function takenSchemaNames(root: TrustRoot, earlier: readonly TrustRoot[]) {
  if (!isSchemaRoot(root)) return { uri: false, controlIdentity: false };
  // A schema's id and version count as one name, so version 1 and version 2 of the same id can
  // stand side by side.
  const { schemaUri, controlSchemaId: id, controlSchemaVersion: version } = root.identity;
  // Source and target identities have no schemaUri, so they are filtered out before the
  // comparison.
  const others = earlier.filter(isSchemaRoot).map(({ identity }) => identity);
  return {
    uri: others.some((other) => other.schemaUri === schemaUri),
    controlIdentity: others.some(
      (other) => other.controlSchemaId === id && other.controlSchemaVersion === version,
    ),
  };
}
