// Turns admitted schemas into validators in two stages: the foundation's, then the six extensions on top.
// Every record is then judged by this one compilation.
import { createRequire } from 'node:module';
import type { Ajv } from 'ajv';
import { refuseAdmission } from '../records/control-core-error.ts';
import { frozenNullRecordOf, isRecord, readDenseOwnDataArray } from '../records/inert-record.ts';
import { isSealedRecord } from '../records/sealed-values.ts';
import { getTrustRoot, rootsOfClass } from './gate-contract-roots.ts';
import type { PinnedArtifact } from './pinned-artifact.ts';
import {
  assertLocalPolicy,
  assertSchemaMetadata,
  refuseSchema,
  schemaField,
} from './pinned-schema-policy.ts';
import {
  mintM25bSchemaCapabilityState,
  type SchemaCapability,
  type Validators,
} from './schema-capability-state.ts';
import { TARGET_IDS } from './trust-root-identities.ts';
import {
  frozenRecord,
  isSchemaRoot,
  type RootClass,
  type SchemaIdentity,
  type TrustRoot,
} from './trust-root-record.ts';

export {
  assertG11Material,
  assertGeneratedControlTargets,
  assertResponseCandidate,
  assertShadowProtocol,
} from './schema-capability-state.ts';

/**
 * Checked against the installed package before use, and also part of the dependency manifest, so
 * changing it changes that manifest's hash.
 */
export const VALIDATOR_PACKAGE = Object.freeze({ name: 'ajv', version: '8.20.0' });
/**
 * Tested against the catalog before compiling, and again on the token's validators before they are
 * extended. A new foundation schema needs this number raised.
 */
const FOUNDATION_SCHEMA_COUNT = 23;
const SET_MISMATCH = 'ADMISSION_FOUNDATION_SET_MISMATCH';

/**
 * A handle without content: the validators stay in COMPILED and can't be reached through the
 * token.
 */
export interface SchemaCompilationToken {
  readonly tokenKind: 'PINNED_SCHEMA_COMPILATION_TOKEN';
  readonly schemaCount: number;
}

type SchemaRoot = TrustRoot<SchemaIdentity>;
type SchemaArtifact = Pick<PinnedArtifact, 'root' | 'value'>;

/**
 * Presence here is what makes a token valid. Deleting the entry spends it.
 */
const COMPILED = new WeakMap<object, Validators>();

/**
 * Roots of the class that aren't schemas are dropped before counting. A count that differs means
 * that catalog and code disagree, so compilation doesn't start.
 */
function expectedRoots(rootClass: RootClass, count: number, code: string, message: string): SchemaRoot[] {
  const roots = rootsOfClass(rootClass).filter(isSchemaRoot);
  return roots.length === count ? roots : refuseAdmission(code, message);
}

function schemasByRoot(roots: readonly SchemaRoot[], artifacts: unknown): Map<TrustRoot, object> {
  const notDense = 'Pinned schema compiler requires a dense own-data schema set.';
  const list = readDenseOwnDataArray(artifacts, roots.length, SET_MISMATCH, notDense);
  // Together with the refusal of unknown and repeated roots below, the equal count proves that
  // each root has its schema.
  if (list.length !== roots.length)
    refuseAdmission(SET_MISMATCH, 'Pinned schema compiler requires the complete schema set.');
  const schemas = new Map<TrustRoot, object>();
  for (const [index, artifact] of list.entries()) {
    if (!isRecord(artifact)) refuseSchema('Pinned schema artifacts must be inert records.', { index });
    const [given, value] = [schemaField(artifact, 'root'), schemaField(artifact, 'value')];
    // Matched by reference: a copy of a root with the same fields is refused. The lookup also
    // gives the unknown value its type.
    const root = roots.find((candidate) => candidate === given);
    if (!root || schemas.has(root))
      refuseAdmission(SET_MISMATCH, 'Pinned schema artifacts do not match the code-owned root set.', {
        index,
      });
    // An unfrozen schema could change between the policy checks and the compilation.
    if (!isSealedRecord(value))
      refuseSchema('Pinned schemas must be deeply frozen before compilation.', { rootId: root.rootId });
    schemas.set(root, value);
  }
  return schemas;
}

/** The library is loaded only now: the workspace's start doesn't pay for it. */
function createValidator(): Ajv {
  // An ES module has no require of its own. This one loads synchronously, which an import
  // expression can't do.
  const load = createRequire(import.meta.url);
  // Read from the package's metadata before the library itself is loaded, so another version is
  // refused without running its code.
  if (load('ajv/package.json').version !== VALIDATOR_PACKAGE.version) {
    const message = 'The validator in use does not match the code-owned validation version.';
    refuseAdmission('ADMISSION_VALIDATOR_VERSION_MISMATCH', message);
  }
  const library: typeof import('ajv') = load('ajv');
  // By default it stops at the first fault, never changes a value, and refuses an unknown keyword.
  return new library.Ajv({
    ownProperties: true,
    keywords: ['x-controlSchemaId', 'x-controlSchemaVersion', 'x-hashProfiles'],
    logger: false,
    // These two only shorten the compilation.
    inlineRefs: false,
    code: { optimize: false },
  });
}

function compileSchema(validator: Ajv, rootId: string, schema: object): Validators[string] {
  try {
    // No schema here is asynchronous, so this answers true or throws.
    void validator.validateSchema(schema, true);
  } catch (cause) {
    refuseAdmission('ADMISSION_SCHEMA_INVALID', 'Pinned schema failed local Draft-07 validation.', {
      rootId,
      cause,
    });
  }
  // Kept apart from the validation above, so that the code tells a malformed schema from a
  // well-formed one that can't be compiled, for example because a local reference points nowhere.
  try {
    return validator.compile(schema);
  } catch (cause) {
    const message = 'Pinned schema failed synchronous local compilation.';
    refuseAdmission('ADMISSION_SCHEMA_COMPILE_FAILED', message, { rootId, cause });
  }
}

/**
 * Each stage has its own validator. The earlier validators are merged into the result but not
 * registered with the new one, so an extension can't refer to a foundation schema;
 * assertLocalPolicy forbids such references anyway.
 */
function compileStage(
  roots: readonly SchemaRoot[],
  artifacts: unknown,
  earlier: Validators = {},
): Validators {
  const schemas = schemasByRoot(roots, artifacts);
  const validator = createValidator();
  // Walks the roots, not the artifacts, so the result doesn't depend on the order in which the
  // caller hands in the schemas.
  const compiled = roots.map((root) => {
    // The fallback satisfies the type checker: schemasByRoot has already ensured an entry for each
    // root.
    const schema = schemas.get(root) ?? {};
    // Identity and policy are proven before the validator gets the schema, so a remote reference
    // or an asynchronous schema never reaches it.
    assertSchemaMetadata(root, schema);
    assertLocalPolicy(root, schema);
    return [root.rootId, compileSchema(validator, root.rootId, schema)] as const;
  });
  // After the second stage this holds 23 + 2 + 4 = 29 validators, keyed by root ID.
  return frozenRecord([...Object.entries(earlier), ...compiled]);
}

export function compilePinnedSchemas(artifacts: readonly SchemaArtifact[]): SchemaCompilationToken {
  const miscounted =
    'Control Core must own exactly twenty-three pinned schemas including the document move report.';
  const roots = expectedRoots('FOUNDATION', FOUNDATION_SCHEMA_COUNT, SET_MISMATCH, miscounted);
  const validators = compileStage(roots, artifacts);
  const token = frozenNullRecordOf({
    tokenKind: 'PINNED_SCHEMA_COMPILATION_TOKEN',
    schemaCount: roots.length,
  });
  // Registered only after the whole stage has compiled, so a failed compilation leaves no usable
  // token.
  COMPILED.set(token, validators);
  return token;
}

/** Spends the token, but only once the six extension schemas have compiled. */
export function mintM25bSchemaCapability(
  foundationToken: SchemaCompilationToken,
  artifacts: readonly SchemaArtifact[],
): SchemaCapability {
  const badToken = 'ADMISSION_SCHEMA_TOKEN_INVALID';
  // Finds nothing for a token already spent or for a lookalike object, and both are refused alike.
  const foundation =
    COMPILED.get(foundationToken) ??
    refuseAdmission(badToken, 'Schema extension requires a fresh foundation compiler token.');
  if (Object.keys(foundation).length !== FOUNDATION_SCHEMA_COUNT)
    refuseAdmission(badToken, 'Only the exact foundation compiler token may be extended.');
  const code = 'ADMISSION_EXTENSION_SCHEMA_SET_MISMATCH';
  // One list for both classes: the artifacts must be these six schemas, in whatever order, in a
  // single call.
  const roots = [
    ...expectedRoots('M2_5B_SCHEMA', 2, code, 'M2.5B must own exactly two pinned extension schemas.'),
    ...expectedRoots('M2_6_SCHEMA', 4, code, 'M2.6 must own exactly four pinned extension schemas.'),
  ];
  const validators = compileStage(roots, artifacts, foundation);
  // If the stage above throws, this line isn't reached and the same token can be tried again.
  COMPILED.delete(foundationToken);
  // The pinned length of each generated target, by root ID, which the capability receives as its
  // limit.
  const targetLimits = frozenRecord(
    TARGET_IDS.map((rootId) => [rootId, getTrustRoot(rootId).rawPin.byteLength]),
  );
  return mintM25bSchemaCapabilityState(validators, targetLimits);
}
