// Turns an admitted foundation and semantic block into one sealed control graph: the six extension schemas
// and the five registries, each proven against its pin, its schema and its projection.
import { refuseAdmission } from '../records/control-core-error.ts';
import * as recipes from '../records/control-hash-recipes.ts';
import { canonicalizeJson } from '../records/exact-json.ts';
import {
  deepFreezeExactJson,
  frozenNullRecordOf,
  isRecord,
  readOwnDataField,
} from '../records/inert-record.ts';
import { createHandOver } from '../records/sealed-values.ts';
import {
  consumeFoundationState,
  type FoundationReceipt,
  type FoundationState,
} from '../trust/foundation-state.ts';
import { CATALOG_REVISION, rootsOfClass } from '../trust/gate-contract-roots.ts';
import {
  type ArtifactRules,
  admitArtifact,
  type EntryRefusals,
  type PinnedArtifact,
  preflightEntries,
  type RootEntry,
  schemaIdentityOf,
} from '../trust/pinned-artifact.ts';
import { mintM25bSchemaCapability } from '../trust/pinned-schema-compiler.ts';
import { changedClosureFile } from '../trust/projection/binding-manifests.ts';
import { projectControlTargets, type Registries } from '../trust/projection/registry-projector.ts';
import {
  assertGeneratedControlTargets,
  assertRuntimeAbi,
  assertShadowProtocol,
  type SchemaCapability,
} from '../trust/schema-capability-state.ts';
import { consumeSemanticSource, type SemanticSourceReceipt } from '../trust/semantic-source.ts';
import type { SemanticSource } from '../trust/semantic-source-shapes.ts';
import { SEMANTIC_BLOCK_IDENTITY, TARGETS, type TargetId } from '../trust/trust-root-identities.ts';
import {
  frozenRecord,
  isSchemaRoot,
  isTargetRoot,
  type TargetIdentity,
  type TrustRoot,
} from '../trust/trust-root-record.ts';

/**
 * Two and four make the six extension schemas. The counts are written out here so that a root lost
 * from or added to the catalogue is refused and not silently accepted.
 */
const M2_5B_EXTENSION_SCHEMA_COUNT = 2;
const M2_6_EXTENSION_SCHEMA_COUNT = 4;
const TARGET_COUNT = 5;

const INPUT_INVALID = 'ADMISSION_CONTROL_GRAPH_INPUT_INVALID';
const SET_MISMATCH = 'ADMISSION_CONTROL_GRAPH_SET_MISMATCH';
const RECEIPT_INVALID = 'ADMISSION_CONTROL_GRAPH_RECEIPT_INVALID';

type TargetRoot = TrustRoot<TargetIdentity>;
type WholeHashes = Readonly<Record<TargetId, string>>;

/**
 * What compileRuleBundle works from. The registries appear twice: as pinned artifacts in
 * targetArtifacts and as plain values by root id in valuesByRootId, both from the same admission.
 */
export interface ControlGraphState {
  readonly admissionPin: ReturnType<typeof buildAdmissionPin>;
  readonly admissionPinHash: string;
  readonly schemaCapability: SchemaCapability;
  readonly semanticSource: SemanticSource;
  readonly targetArtifacts: readonly PinnedArtifact[];
  readonly valuesByRootId: Registries;
  readonly wholeHashes: WholeHashes;
}

/**
 * Links a receipt to its graph state for a single hand-over, so the receipt can be passed around
 * without exposing the state.
 */
const STATES = createHandOver<ControlGraphState>(
  RECEIPT_INVALID,
  'Control graph receipt is unknown or already consumed.',
);

/**
 * Used for the extension list and the target list alike, so a refusal does not say in its wording
 * which of the two was wrong.
 */
const ENTRY_REFUSALS: EntryRefusals = {
  invalidCode: INPUT_INVALID,
  mismatchCode: SET_MISMATCH,
  notDense: 'Control graph inputs must be an exact dense own-data array.',
  wrongCount: 'Control graph input set has the wrong cardinality.',
  notInert: 'Control graph entries must be inert records.',
  otherFields: 'Control graph entries allow only rootId and raw.',
  idNotStored: 'Control graph rootId must be an inert own-data field.',
  rawNotStored: 'Control graph raw bytes must be an inert own-data field.',
  wrongSet: 'Control graph root set is missing, extra, or duplicated.',
};

/**
 * Checks the catalogue in the code, not the caller's input. If four CONTROL_GRAPH roots were found
 * where five are expected, admission would stop before reading a single entry.
 */
const counted = <Root>(roots: Root[], count: number): Root[] =>
  roots.length === count
    ? roots
    : refuseAdmission(SET_MISMATCH, 'Code-owned M2.5B root cardinality is invalid.');

/**
 * Binding manifests and registries name their identity fields differently, so the stem is chosen
 * by artifact kind: `bindingManifest` gives bindingManifestId and bindingManifestRevision,
 * `registry` gives registryId and registryRevision.
 */
function targetIdentityOf(value: unknown, root: TargetRoot) {
  const [stem, message] =
    root.artifactKind === 'CHECK_BINDING_MANIFEST_INSTANCE'
      ? ['bindingManifest', 'Binding manifest identity is invalid.']
      : ['registry', 'Registry identity is invalid.'];
  const field = (key: string) => readOwnDataField(value, key, 'ADMISSION_CONTROL_TARGET_INVALID', message);
  // The schemaRootId is copied from the root, while the version, reference and revision are read
  // from the artifact itself. `Number` turns a version stored as text, such as '1', into 1.
  return {
    identityKind: 'CONTROL_TARGET_INSTANCE_IDENTITY',
    schemaRootId: root.identity.schemaRootId,
    schemaVersion: Number(field('schemaVersion')),
    instanceRef: field(`${stem}Id`),
    instanceRevision: field(`${stem}Revision`),
  };
}

/**
 * Tells admitArtifact how to read an identity from each of the two kinds of artifact admitted
 * here, targets and extension schemas, and which codes to refuse with.
 */
const ARTIFACT_RULES: ArtifactRules = {
  sealCode: INPUT_INVALID,
  notIssued: [RECEIPT_INVALID, 'Control graph identity receipt was not issued.'],
  identityOf(value, root) {
    if (isTargetRoot(root)) return targetIdentityOf(value, root);
    const refusal = ['ADMISSION_EXTENSION_SCHEMA_INVALID', 'Schema is invalid.'] as const;
    // Called only for its refusal: the value read is dropped, and the identity comes from the next
    // call.
    readOwnDataField(value, '$schema', ...refusal);
    return schemaIdentityOf(value, ...refusal);
  },
};

/**
 * Turns a failure of canonicalization into an admission refusal that names the target and keeps
 * the original error as its cause. The catch block needs no return because refuseAdmission throws.
 */
function canonicalTarget(rootId: TargetId, value: unknown): string {
  try {
    return canonicalizeJson(value);
  } catch (cause) {
    const message = 'Target projection cannot be canonicalized.';
    refuseAdmission('ADMISSION_CONTROL_TARGET_PROJECTION_INVALID', message, { rootId, cause });
  }
}

/**
 * Rebuilds the targets from the foundation and the semantic source, then compares each with the
 * admitted one as canonical text. On success it also narrows the type to Registries, which later
 * steps rely on.
 */
function assertExactProjection(
  values: Readonly<Record<string, unknown>>,
  foundation: FoundationState,
  source: SemanticSource,
): asserts values is Registries {
  const projected = projectControlTargets(foundation, source);
  // Admitted values are keyed by rootId and projected ones by name; TARGETS supplies the pairing.
  for (const { rootId, name } of TARGETS) {
    if (canonicalTarget(rootId, values[rootId]) === canonicalTarget(rootId, projected[name])) continue;
    // changedClosureFile is called only after a mismatch, to add a file path to the refusal; it
    // plays no part in the comparison.
    refuseAdmission(
      'ADMISSION_CONTROL_TARGET_PROJECTION_MISMATCH',
      'Generated target is not the exact projection of admitted semantic/Core state.',
      { rootId, relativePath: changedClosureFile() },
    );
  }
}

/**
 * Computes a whole hash for each target with that target's own recipe. The semantics and guard
 * registries also carry a hash inside themselves, which must equal the computed one.
 */
function provenWholeHashes(values: Registries): WholeHashes {
  const semantics = values['TRUST-TARGET-CHECK-SEMANTICS'];
  const guards = values['TRUST-TARGET-GUARD-REGISTRY'];
  const hashes = frozenNullRecordOf({
    'TRUST-TARGET-CHECK-SEMANTICS': recipes.hashCheckSemanticsRegistry(semantics),
    'TRUST-TARGET-CHECK-BINDINGS': recipes.hashCheckBindingManifest(values['TRUST-TARGET-CHECK-BINDINGS']),
    'TRUST-TARGET-CHECK-REGISTRY': recipes.hashCheckRegistry(values['TRUST-TARGET-CHECK-REGISTRY']),
    'TRUST-TARGET-GUARD-REGISTRY': recipes.hashGuardRegistry(guards),
    'TRUST-TARGET-RULE-REGISTRY': recipes.hashRuleRegistry(values['TRUST-TARGET-RULE-REGISTRY']),
  });
  if (
    semantics.checkSemanticsRegistryHash !== hashes['TRUST-TARGET-CHECK-SEMANTICS'] ||
    guards.guardRegistryHash !== hashes['TRUST-TARGET-GUARD-REGISTRY']
  )
    refuseAdmission(
      'ADMISSION_CONTROL_TARGET_HASH_MISMATCH',
      'Generated registry self-hash does not match whole hash.',
    );
  return hashes;
}

/**
 * Joins two kinds of evidence: byte length and SHA-256 come from the root's raw pin, the whole
 * hash from what was computed on the admitted value. The lookup is typed by plain string, so a
 * root without a hash is refused and not pinned as undefined.
 */
function targetPin(
  { rootId, artifactKind, identity, rawPin }: TargetRoot,
  hashes: Readonly<Record<string, string>>,
) {
  const { schemaRootId, schemaVersion, instanceRef, instanceRevision } = identity;
  return {
    rootId,
    artifactKind,
    schemaRootId,
    schemaVersion,
    instanceRef,
    instanceRevision,
    rawByteLength: rawPin.byteLength,
    rawSha256: rawPin.sha256,
    wholeHash:
      hashes[rootId] ??
      refuseAdmission('ADMISSION_CONTROL_TARGET_INVALID', 'Unknown target root cannot be hashed.'),
  };
}

/**
 * Built from constants, the receipt, the source, the roots and the hashes, with no time or random
 * value, so the same inputs describe the same pin. Adding something that varies per run would
 * change admissionPinHash each time.
 */
const buildAdmissionPin = (
  receipt: SemanticSourceReceipt,
  source: SemanticSource,
  targetRoots: readonly TargetRoot[],
  hashes: WholeHashes,
) =>
  deepFreezeExactJson({
    schemaVersion: '1',
    kind: 'CONTROL_GRAPH_ADMISSION_PIN',
    lifecycle: 'STAGING',
    admissionPinRef: 'CONTROL-GRAPH-ADMISSION-PIN',
    admissionPinVersion: 1,
    catalogRevision: CATALOG_REVISION,
    semanticSourcePin: {
      rootId: receipt.rootId,
      artifactKind: 'V2_GUARD_SEMANTIC_BLOCK',
      sourceRef: source.sourceId,
      sourceVersion: source.sourceVersion,
      blockRef: source.blockRef,
      contentKind: SEMANTIC_BLOCK_IDENTITY.contentKind,
      extractionPolicy: SEMANTIC_BLOCK_IDENTITY.extractionPolicy,
      blockByteLength: receipt.blockByteLength,
      blockSha256: receipt.blockSha256,
    },
    targetPins: Object.fromEntries(targetRoots.map((root) => [root.rootId, targetPin(root, hashes)])),
    pinPolicy: 'CODE_OWNED_EXACT_RAW_AND_WHOLE_HASHES',
    authorityPolicy: 'NO_ACTION_AUTHORITY',
  });

/**
 * Runs the checks that need no receipt contents first, then consumes both receipts, admits the
 * schemas, admits and proves the targets, and finally pins the result. The order decides which
 * failures leave the receipts usable.
 */
export function admitControlGraph(
  foundationReceipt: FoundationReceipt,
  sourceReceipt: SemanticSourceReceipt,
  extensionEntries: readonly RootEntry[],
  targetEntries: readonly RootEntry[],
) {
  // Placed first so that an unsuitable Node version is refused before either receipt is spent.
  assertRuntimeAbi(process.versions.node);
  if (!isRecord(foundationReceipt) || !isRecord(sourceReceipt))
    refuseAdmission(RECEIPT_INVALID, 'Graph admission requires opaque foundation and source receipts.');
  const extensionRoots = [
    ...counted(rootsOfClass('M2_5B_SCHEMA').filter(isSchemaRoot), M2_5B_EXTENSION_SCHEMA_COUNT),
    ...counted(rootsOfClass('M2_6_SCHEMA').filter(isSchemaRoot), M2_6_EXTENSION_SCHEMA_COUNT),
  ];
  const targetRoots = counted(rootsOfClass('CONTROL_GRAPH').filter(isTargetRoot), TARGET_COUNT);
  // Both lists are checked while the receipts are still unspent, so a caller who sent a wrong set
  // of entries can correct it and try again. They are merged because `admit` looks bytes up by
  // root id alone.
  const rawById = new Map([
    ...preflightEntries(extensionEntries, extensionRoots, ENTRY_REFUSALS),
    ...preflightEntries(targetEntries, targetRoots, ENTRY_REFUSALS),
  ]);
  const admit = (root: TrustRoot) => admitArtifact(root, rawById.get(root.rootId), ARTIFACT_RULES);

  // From here on both receipts are spent, whatever happens.
  const foundation = consumeFoundationState(foundationReceipt);
  const { source } = consumeSemanticSource(sourceReceipt);
  // The extension schemas must be admitted before the targets are checked, because the capability
  // minted from them is what assertGeneratedControlTargets works with.
  const schemaCapability = mintM25bSchemaCapability(
    foundation.schemaCompilationToken,
    extensionRoots.map(admit),
  );
  const targetArtifacts = Object.freeze(targetRoots.map(admit));
  const valuesByRootId = frozenRecord(targetArtifacts.map(({ root, value }) => [root.rootId, value]));
  // Schema comes first, then projection, then hashes. provenWholeHashes takes typed registries,
  // and it is assertExactProjection that establishes that type.
  assertGeneratedControlTargets(schemaCapability, valuesByRootId);
  assertExactProjection(valuesByRootId, foundation, source);
  const wholeHashes = provenWholeHashes(valuesByRootId);

  // The source receipt is spent by now, but its own fields can still be read and supply the root
  // id, block length and block hash for the pin.
  const admissionPin = buildAdmissionPin(sourceReceipt, source, targetRoots, wholeHashes);
  assertShadowProtocol(schemaCapability, admissionPin);
  // Taken once the pin is complete. A hash cannot be part of what it covers, so it travels beside
  // the pin in the state and in the receipt.
  const admissionPinHash = recipes.hashAdmissionPin(admissionPin);
  const receipt = frozenNullRecordOf({
    receiptKind: 'CONTROL_GRAPH_ADMISSION_RECEIPT',
    catalogRevision: CATALOG_REVISION,
    admissionPinRef: admissionPin.admissionPinRef,
    admissionPinVersion: admissionPin.admissionPinVersion,
    admissionPinHash,
    targetCount: TARGET_COUNT,
    authorityScope: 'NO_ACTION_AUTHORITY',
  });
  const state = {
    admissionPin,
    admissionPinHash,
    schemaCapability,
    semanticSource: source,
    targetArtifacts,
    valuesByRootId,
    wholeHashes,
  };
  // Storing is the last step, so an admission refused anywhere above leaves no state to consume.
  return STATES.put(receipt, frozenNullRecordOf(state));
}

/**
 * The receipt works once; compileRuleBundle takes the state returned here, not the receipt.
 */
export const consumeControlGraphState = (receipt: ReturnType<typeof admitControlGraph>): ControlGraphState =>
  STATES.take(receipt);
