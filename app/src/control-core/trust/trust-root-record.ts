// A trust root says which bytes are the workspace's own. It grants nothing.
import { type ErrorDetails, HashProfileError, TrustRootError } from '../records/control-core-error.ts';
import type { HashProfile } from '../records/hash-profile-catalog.ts';
import { getHashProfile } from '../records/hash-profiles.ts';
import { exactOwnKeys, frozenNullRecordOf } from '../records/inert-record.ts';
import { isSealedRecord } from '../records/sealed-values.ts';

/** The revision of the root record's shape: it stays when roots are added. */
export const CATALOG_REVISION = 2;
export const CONTENT_IDENTITY_ONLY = 'CONTENT_IDENTITY_ONLY';
export const ANNOTATION_KEY = /^[A-Za-z][A-Za-z0-9]*$/;
/**
 * The trailing slash belongs to the value: schemaUriOf and hasSchemaIdentity cut exactly this many
 * characters off a path to get the bare file name.
 */
export const SCHEMA_FOLDER = 'data/control/schemas/';

export interface SchemaIdentity {
  readonly identityKind: 'CONTROL_SCHEMA_IDENTITY';
  readonly schemaUri: string;
  readonly controlSchemaId: string;
  readonly controlSchemaVersion: number;
}

export interface TargetIdentity {
  readonly identityKind: 'CONTROL_TARGET_INSTANCE_IDENTITY';
  readonly schemaRootId: string;
  readonly schemaVersion: number;
  readonly instanceRef: string;
  readonly instanceRevision: number;
}

interface SourceIdentity {
  readonly identityKind: 'CORE_SOURCE_PROJECTION' | 'SEMANTIC_SOURCE_BLOCK_IDENTITY';
  /**
   * The open index signature means the compiler does not check which fields a source identity has;
   * holdsExactly does that at run time.
   */
  readonly [field: string]: string | number;
}

type RootIdentity = SchemaIdentity | TargetIdentity | SourceIdentity;
/**
 * The type is wider than what assertDiscriminator accepts: M2_6_SCHEMA fits none of its three pin
 * states, so a root of that class can't pass it.
 */
export type RootClass = 'FOUNDATION' | 'M2_5B_SCHEMA' | 'SEMANTIC_SOURCE' | 'CONTROL_GRAPH' | 'M2_6_SCHEMA';
/** Annotation key to hash profile id. */
export type ProfileBindings = Readonly<Record<string, string>>;
type BindingPair = readonly [annotationKey: string, profileId: string];

/**
 * The default parameter covers every identity. Code that needs the fields of one kind narrows the
 * root with isSchemaRoot or isTargetRoot first.
 */
export interface TrustRoot<Identity extends RootIdentity = RootIdentity> {
  readonly catalogRevision: number;
  readonly rootClass: RootClass;
  readonly rootId: string;
  readonly rootKind: 'CONTROL_SCHEMA' | 'EXTERNAL_OWNER_SOURCE' | 'TARGET_INSTANCE';
  readonly artifactKind: string;
  readonly pinState: 'PINNED_SCHEMA' | 'PINNED_EXTERNAL_SOURCE' | 'PINNED_TARGET';
  readonly relativePath: string;
  readonly rawPin: { readonly algorithm: string; readonly byteLength: number; readonly sha256: string };
  readonly identity: Identity;
  readonly hashProfileBindings: ProfileBindings;
  readonly authorityScope: string;
}

/** What every specification of a root names. */
interface FileSpec {
  /**
   * When this is left out, trustRoot files the root under FOUNDATION.
   */
  readonly rootClass?: RootClass;
  readonly rootId: string;
  readonly artifactKind: string;
  readonly relativePath: string;
  readonly byteLength: number;
  readonly sha256: string;
}

export interface WrittenSchemaSpec extends FileSpec {
  readonly controlSchemaId: string;
  readonly controlSchemaVersion: number;
  /** The digests that an instance carries in its own fields. */
  readonly bindings: readonly BindingPair[];
  /** The digests taken over a whole document, which no field of it can hold. */
  readonly documentedAnnotations?: readonly BindingPair[];
}

/**
 * The `never` return type lets callers put this after `??`, and lets the compiler treat a value as
 * present after an `if` that refuses its absence.
 */
export function refuseRoot(code: string, message: string, details?: ErrorDetails): never {
  throw new TrustRootError(code, message, details);
}

/**
 * When a key occurs twice, the last value wins without a warning, so uniqueness must be checked on
 * the pairs and not on the result.
 */
export const frozenRecord = <Value>(
  entries: readonly (readonly [string, Value])[],
): Readonly<Record<string, Value>> => frozenNullRecordOf(Object.fromEntries(entries));

/**
 * The prototype test matters because a frozen ordinary object could still answer to inherited
 * names.
 */
export const isExactFrozenRecord = (value: unknown, fields: readonly string[]): boolean =>
  isSealedRecord(value) && Object.getPrototypeOf(value) === null && exactOwnKeys(value, fields);

/** Looks a profile up; an unknown one is refused in the caller's words. */
export function knownProfile(
  profileId: string,
  code: string,
  message: string,
  details: ErrorDetails,
): HashProfile {
  try {
    return getHashProfile(profileId);
  } catch (cause) {
    // Only the lookup's own error is translated; any other failure passes through unchanged, so a
    // programming error is not reported as an unknown profile. The original error travels along as
    // `cause`.
    if (!(cause instanceof HashProfileError)) throw cause;
    refuseRoot(code, message, { ...details, profileId, cause });
  }
}

/**
 * Pairs are checked one at a time against those already accepted, so the second of two clashing
 * pairs is the one named in the error.
 */
function hashBindings(entries: readonly BindingPair[]): ProfileBindings {
  const bound = new Map<string, string>();
  for (const [annotationKey, profileId] of entries) {
    if (!ANNOTATION_KEY.test(annotationKey) || bound.has(annotationKey)) {
      const message = 'Hash-profile annotation keys must be unique identifiers.';
      refuseRoot('TRUST_ROOT_INVALID_PROFILE_BINDING', message, { annotationKey });
    }
    const unknown = 'Trust root references an unknown code-owned hash profile.';
    knownProfile(profileId, 'TRUST_ROOT_UNKNOWN_PROFILE', unknown, { annotationKey });
    // With pairs ('a', P) and ('b', P), the second is refused here although its key is new.
    // Documented annotations do not pass through this function, so they may share a profile with a
    // bound one.
    if ([...bound.values()].includes(profileId)) {
      const message = 'A schema root cannot bind one profile to two annotation keys.';
      refuseRoot('TRUST_ROOT_DUPLICATE_PROFILE', message, { annotationKey, profileId });
    }
    bound.set(annotationKey, profileId);
  }
  return frozenRecord([...bound]);
}

/**
 * Bound pairs come before documented ones in both annotation fields. Bindings [a, P] and
 * documented [b, Q] give annotationKeys ['a', 'b'] and documentedAnnotations ['b']. A repeated key
 * stays visible in annotationKeys, which is what expectedAnnotations relies on to refuse it.
 */
export function schemaSpec(written: WrittenSchemaSpec) {
  const documented = written.documentedAnnotations ?? [];
  const annotations = [...written.bindings, ...documented];
  // The spread must come first, because documentedAnnotations replaces the written pairs with
  // their keys alone. Each binding pair is copied before it is frozen, so the caller's arrays are
  // left as they were.
  return Object.freeze({
    ...written,
    bindings: Object.freeze(written.bindings.map((pair): BindingPair => Object.freeze([...pair]))),
    documentedAnnotations: Object.freeze(documented.map(([key]) => key)),
    annotationProfiles: frozenRecord(annotations),
    annotationKeys: Object.freeze(annotations.map(([key]) => key)),
  });
}
export type SchemaSpec = ReturnType<typeof schemaSpec>;

/** The host is a name only: nothing is ever fetched from it. */
export const schemaUriOf = (relativePath: string): string =>
  `https://varnolt.invalid/control/schemas/${relativePath.slice(SCHEMA_FOLDER.length)}`;

export const ROOT_KIND_OF_PIN_STATE = {
  PINNED_SCHEMA: 'CONTROL_SCHEMA',
  PINNED_EXTERNAL_SOURCE: 'EXTERNAL_OWNER_SOURCE',
  PINNED_TARGET: 'TARGET_INSTANCE',
} as const;
/**
 * This is evaluated while the module loads, so it must stay below frozenRecord and ANNOTATION_KEY,
 * which hashBindings can use only once they are initialised. Roots without bindings share this one
 * frozen record.
 */
const NO_BINDINGS = hashBindings([]);

/**
 * The pin and the identity become frozen records of their own, since the checks test each of them
 * for exact fields and a null prototype, not just the root around them. The root kind is derived
 * from the pin state, so a caller can't supply a pair that disagrees.
 */
export const trustRoot = (
  spec: FileSpec,
  pinState: TrustRoot['pinState'],
  identity: RootIdentity,
  hashProfileBindings = NO_BINDINGS,
): TrustRoot =>
  frozenNullRecordOf({
    catalogRevision: CATALOG_REVISION,
    rootClass: spec.rootClass ?? 'FOUNDATION',
    rootId: spec.rootId,
    rootKind: ROOT_KIND_OF_PIN_STATE[pinState],
    artifactKind: spec.artifactKind,
    pinState,
    relativePath: spec.relativePath,
    rawPin: frozenNullRecordOf({ algorithm: 'SHA-256', byteLength: spec.byteLength, sha256: spec.sha256 }),
    identity: frozenNullRecordOf(identity),
    hashProfileBindings,
    authorityScope: CONTENT_IDENTITY_ONLY,
  });

export function schemaRoot(spec: SchemaSpec): TrustRoot {
  const identity: SchemaIdentity = {
    identityKind: 'CONTROL_SCHEMA_IDENTITY',
    schemaUri: schemaUriOf(spec.relativePath),
    controlSchemaId: spec.controlSchemaId,
    controlSchemaVersion: spec.controlSchemaVersion,
  };
  // Only the bound annotations go into the root. The documented ones stay in the specification and
  // reach callers through the catalog's annotation map.
  return trustRoot(spec, 'PINNED_SCHEMA', identity, hashBindings(spec.bindings));
}

/**
 * The test reads the identity and not the pin state, so hasSchemaIdentity can use it to catch a
 * PINNED_SCHEMA root that carries another kind of identity.
 */
export const isSchemaRoot = (root: TrustRoot): root is TrustRoot<SchemaIdentity> =>
  root.identity.identityKind === 'CONTROL_SCHEMA_IDENTITY';

export const isTargetRoot = (root: TrustRoot): root is TrustRoot<TargetIdentity> =>
  root.identity.identityKind === 'CONTROL_TARGET_INSTANCE_IDENTITY';
