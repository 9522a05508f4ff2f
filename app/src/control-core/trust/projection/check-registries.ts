// The three registries of the checks: what each means, what it is bound to, and the two joined.
import { refuseAdmission } from '../../records/control-core-error.ts';
import * as recipes from '../../records/control-hash-recipes.ts';
import { ZERO_DIGEST } from '../../records/digests.ts';
import { HASH_PROFILE_IDS as IDS } from '../../records/hash-profiles.ts';
import type { CheckId } from '../guard-tables.ts';
import type { CheckRow, SemanticSource } from '../semantic-source-shapes.ts';
import { getTrustRoot } from '../trust-root-catalog.ts';
import { isSchemaRoot } from '../trust-root-record.ts';
import { bindingManifests } from './binding-manifests.ts';
import { conditionsOf, ownerManifest, ownerOf, projectRows, registryHead } from './projection-parts.ts';

/**
 * The binding manifest, its source manifest and each binding's `evidenceRefs` all cite this one
 * id, so they name the same evidence.
 */
const EVIDENCE_BINDING = 'EVIDENCE-M2-5B-G11-STATIC-BINDING-2026-08-31';
/**
 * Spread into the executor fields, the binding source manifest and the binding manifest itself.
 * Keeping one constant means a binding can't state another resolver or import policy than the
 * manifest that holds it.
 */
const STATIC_RESOLUTION = { resolverPolicy: 'CODE_OWNED_FROZEN_MAP', importPolicy: 'STATIC_IMPORT_ONLY' };

/**
 * `as const` keeps the template literal type, so the result can index `Bindings` by exact key. A
 * check id of `ABC` gives `BINDING-ABC`. Both the building of the manifest and the later join go
 * through this function; a key spelled by hand elsewhere could miss its binding.
 */
export const bindingRefOf = (checkId: CheckId) => `BINDING-${checkId}` as const;

/**
 * Turns a root id into the reference, version and hash of its schema. All three come from the
 * trust root catalog, so a source row can name a schema root but can't supply a hash for it. A
 * root that is not a schema root is refused.
 */
function pinnedSchema(rootId: string) {
  const root = getTrustRoot(rootId);
  if (!isSchemaRoot(root))
    refuseAdmission('CONTROL_PROJECTION_SCHEMA_ROOT_INVALID', 'Input slot schema root is not pinned.');
  const { controlSchemaId: schemaRef, controlSchemaVersion: schemaVersion } = root.identity;
  return { schemaRef, schemaVersion, schemaHash: root.rawPin.sha256 };
}

/**
 * Builds the part of a check that its semantic hash is computed from. Lists are copied, so the
 * projection shares no array with the source. Decision values are written as constants here, and
 * `assertCheck` demands the same ones from the source. Green conditions yield no reason code. The
 * sort runs after yellow and red are joined and mapped, because joining two sorted lists need not
 * give a sorted one: yellow `[B]` and red `[A]` would otherwise stay `B, A`.
 */
const semanticContractOf = (row: CheckRow) => ({
  predicateRef: row.predicateRef,
  inputSlots: projectRows(row.inputSlots, ({ schemaRootId, contentKind, maxBytes }) => ({
    ...pinnedSchema(schemaRootId),
    contentKind,
    maxBytes,
    required: true,
    snapshotPolicy: 'PINNED_CONTENT_ADDRESS',
  })),
  ...conditionsOf(row),
  evidenceKinds: [...row.evidenceRefs],
  resultPolicy: {
    decisionValues: ['GREEN', 'YELLOW', 'RED'],
    incompleteDecision: 'RED',
    unknownDecision: 'RED',
    reasonCodeRefs: [...row.yellowConditionRefs, ...row.redConditionRefs]
      .map(recipes.conditionToReason)
      .sort(),
  },
  executionPolicy: { ...row.executionPolicy },
  determinismClass: row.determinismClass,
  sideEffectPolicy: row.sideEffectPolicy,
  ambientInputPolicy: row.ambientInputPolicy,
});

/**
 * First step of the chain: bindings, check registry, guards and rules all build on the hashes made
 * here. `projectRows` sorts the check ids, so the order of keys in the source has no effect on the
 * order of the rows.
 */
export function projectCheckSemantics(source: SemanticSource) {
  const checks = projectRows(source.checkSemantics, (row, checkId) => {
    // Held in a variable because the same object is both published in the row and hashed. The hash
    // takes the id, the semantic version and this contract; `checkVersion`, the owner fields and
    // the row's own `evidenceRefs` are not passed to it.
    const semanticContract = semanticContractOf(row);
    return {
      checkVersion: row.checkVersion,
      semanticVersion: row.semanticVersion,
      ...ownerOf(source),
      semanticContract,
      checkSemanticHash: recipes.hashCheckSemantic(checkId, row.semanticVersion, semanticContract),
      evidenceRefs: [...row.evidenceRefs],
    };
  });
  // The manifest is given the source rows as they stand, not the projected `checks`. It therefore
  // ties the registry to the block it was derived from, apart from what the projection makes of
  // it.
  const sourceManifest = ownerManifest(source, IDS.CHECK_OWNER_SOURCE, source.checkSemantics);
  // The registry has a field for its own hash, which can't be known until the rest is built. It
  // starts as `ZERO_DIGEST` and the return statement puts the computed hash in a new object.
  const registry = {
    ...registryHead('CONTROL-CHECK-SEMANTICS', 1),
    sourceManifest,
    sourceManifestHash: recipes.hashManifest(IDS.CHECK_SEMANTICS_SOURCE_MANIFEST, sourceManifest),
    checkSemanticsRegistryHash: ZERO_DIGEST,
    evidenceRef: source.evidenceRef,
    authorityPolicy: 'NO_ACTION_AUTHORITY',
    executableSelectionPolicy: 'FORBIDDEN',
    checks,
  };
  return { ...registry, checkSemanticsRegistryHash: recipes.hashCheckSemanticsRegistry(registry) };
}
/**
 * Derived from the projection's return value, so a field that is renamed or dropped there becomes
 * a compile error in the functions that read it.
 */
type CheckSemanticsRegistry = ReturnType<typeof projectCheckSemantics>;
type SemanticRow = CheckSemanticsRegistry['checks'][CheckId];

/**
 * The view of the input slots that a binding hashes and the check registry publishes. Both call
 * this function, so `inputSlotSetHash` belongs to exactly the slot contracts that stand beside it.
 * `snapshotPolicy` is left out, so it does not enter that hash.
 */
const slotContractsOf = (row: SemanticRow) =>
  projectRows(row.semanticContract.inputSlots, (slot) => ({
    required: slot.required,
    viewSchemaRef: slot.schemaRef,
    viewSchemaVersion: slot.schemaVersion,
    viewSchemaHash: slot.schemaHash,
    contentKind: slot.contentKind,
    maxBytes: slot.maxBytes,
  }));

/** The same in every binding: one code closure serves all checks. */
function executorFields() {
  // The rest pattern gathers what is left after the four manifests are taken out, which is where
  // their hashes are read from. Each manifest is published as a reference, a version and a hash,
  // never inline.
  const { codeClosure, dependency, runtimeAbi, resourceLimits, ...hashes } = bindingManifests();
  return {
    codeClosureManifestRef: codeClosure.manifestRef,
    codeClosureManifestVersion: codeClosure.manifestVersion,
    codeClosureManifestHash: hashes.codeClosureHash,
    dependencyManifestRef: dependency.manifestRef,
    dependencyManifestVersion: dependency.manifestVersion,
    dependencyManifestHash: hashes.dependencyHash,
    runtimeAbiRef: runtimeAbi.manifestRef,
    runtimeAbiVersion: runtimeAbi.manifestVersion,
    runtimeAbiHash: hashes.runtimeAbiHash,
    resourceLimitsRef: resourceLimits.manifestRef,
    resourceLimitsVersion: resourceLimits.manifestVersion,
    resourceLimitsHash: hashes.resourceLimitsHash,
    determinismClass: 'PURE_PINNED_SNAPSHOT',
    sideEffectPolicy: 'NONE',
    ambientInputPolicy: 'FORBIDDEN',
    ...STATIC_RESOLUTION,
    fallbackPolicy: 'FORBIDDEN',
    runtimeSelectable: false,
  };
}

/**
 * Joins what is particular to one check with the executor fields that its caller computed once.
 * The input and the result contract share one evaluation schema and differ just in
 * `definitionRef`.
 */
function bindingOf(checkId: CheckId, row: SemanticRow, executor: ReturnType<typeof executorFields>) {
  const evaluation = pinnedSchema('TRUST-SCHEMA-CHECK-EVALUATION-V1');
  const binding = {
    checkRef: checkId,
    checkVersion: row.checkVersion,
    checkSemanticHash: row.checkSemanticHash,
    bindingVersion: 1,
    semanticOwnerRef: row.semanticOwnerRef,
    inputContract: { ...evaluation, definitionRef: 'CHECK_INPUT' },
    resultContract: { ...evaluation, definitionRef: 'CHECK_RESULT' },
    inputSlotSetHash: recipes.hashCheckInputSlots(slotContractsOf(row)),
    ...executor,
    bindingHashProfile: IDS.CHECK_BINDING,
    bindingHash: ZERO_DIGEST,
    evidenceRefs: [EVIDENCE_BINDING],
  };
  // The binding ref is hashed along with the content, so the hash is computed for a binding under
  // its own name.
  return { ...binding, bindingHash: recipes.hashCheckBinding(bindingRefOf(checkId), binding) };
}
type Bindings = Readonly<Record<ReturnType<typeof bindingRefOf>, ReturnType<typeof bindingOf>>>;

/**
 * Needs the finished semantics registry, because each binding copies the `checkSemanticHash` of
 * its row. The executor fields are computed once and passed to each binding.
 */
export function projectCheckBindings(semantics: CheckSemanticsRegistry) {
  const executor = executorFields();
  // `Object.values` drops the check ids as keys; the map is rebuilt below under binding refs taken
  // from `checkRef`. Rows arrive in ascending order of check id, and a common prefix does not
  // change that order, so the binding refs are ascending too.
  const rows = Object.values(
    projectRows(semantics.checks, (row, checkId) => bindingOf(checkId, row, executor)),
  );
  const sourceManifest = {
    resolverRef: 'RESOLVER-G11-CHECK-BINDINGS',
    resolverVersion: 1,
    ...STATIC_RESOLUTION,
    evidenceRef: EVIDENCE_BINDING,
  };
  return {
    schemaVersion: '1',
    bindingManifestId: 'CONTROL-TRUSTED-CHECK-BINDINGS',
    bindingManifestRevision: 1,
    lifecycle: 'STAGING',
    ...STATIC_RESOLUTION,
    fallbackPolicy: 'FORBIDDEN',
    runtimeSelection: false,
    sourceManifest,
    sourceManifestHash: recipes.hashManifest(IDS.CHECK_BINDING_SOURCE_MANIFEST, sourceManifest),
    evidenceRef: EVIDENCE_BINDING,
    authorityPolicy: 'NO_ACTION_AUTHORITY',
    bindings: Object.fromEntries(
      rows.map((binding) => [bindingRefOf(binding.checkRef), binding]),
    ) as Bindings,
  };
}
type CheckBindingManifest = ReturnType<typeof projectCheckBindings>;

/**
 * Joins meaning and binding into one row per check. Both arguments must come from the same
 * semantics registry: a check without a binding in the manifest would throw where its
 * `inputContract` is read.
 */
export function projectCheckRegistry(semantics: CheckSemanticsRegistry, manifest: CheckBindingManifest) {
  // Hashed once, outside the row projection, and repeated in each row. A row thus names its own
  // binding by `bindingHash` and the whole manifest by this one.
  const bindingManifestHash = recipes.hashCheckBindingManifest(manifest);
  const { registryId, checkSemanticsRegistryHash: sourceHash, evidenceRef } = semantics;
  // The key is the id of the semantics registry, and `sourceHash` is that registry's own hash, so
  // this registry points at the exact semantics it was joined from.
  const sourceManifests = { [registryId]: { sourceVersion: '1.0', sourceHash, evidenceRef } };
  return {
    ...registryHead('CONTROL-CHECK-REGISTRY', 1),
    sourceManifests,
    sourceManifestHash: recipes.hashManifest(IDS.CHECK_SOURCE_MANIFESTS, sourceManifests),
    evidenceRef,
    authorityPolicy: 'NO_ACTION_AUTHORITY',
    checks: projectRows(semantics.checks, (row, checkId) => {
      // The same function that made the manifest's keys makes the lookup key, so the join does not
      // depend on the order of either map.
      const bindingRef = bindingRefOf(checkId);
      const binding = manifest.bindings[bindingRef];
      return {
        checkVersion: row.checkVersion,
        lifecycle: 'STAGING',
        semanticOwnerRef: row.semanticOwnerRef,
        semanticVersion: row.semanticVersion,
        checkSemanticHash: row.checkSemanticHash,
        inputContract: { ...binding.inputContract },
        resultContract: { ...binding.resultContract },
        inputSlotContracts: slotContractsOf(row),
        inputSlotSetHash: binding.inputSlotSetHash,
        determinismClass: row.semanticContract.determinismClass,
        sideEffectPolicy: row.semanticContract.sideEffectPolicy,
        ambientInputPolicy: row.semanticContract.ambientInputPolicy,
        implementationStatus: 'TRUSTED_STATIC',
        bindingRef,
        bindingVersion: binding.bindingVersion,
        bindingHash: binding.bindingHash,
        bindingManifestHash,
        legacyAliases: [],
        evidenceRefs: [...row.evidenceRefs],
      };
    }),
  };
}
