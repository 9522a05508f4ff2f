// The files that the control core admits. This module and its pins stand outside the measured code:
// the pins of the registries would otherwise change the registries.
import { HASH_PROFILE_IDS as IDS } from '../records/hash-profiles.ts';
import { CODE_CLOSURE, FILE_PINS } from './pins.generated.ts';
import { type RootClass, SCHEMA_FOLDER, type SchemaSpec, schemaSpec } from './trust-root-record.ts';

/** The measured files, each with the digest it had when it was pinned. */
export const PINNED_CODE_CLOSURE = Object.freeze(CODE_CLOSURE);

/** A file without a pin gets an empty one, which the catalog refuses. */
function pinned(relativePath: string) {
  // The fallback puts off the failure: destructuring undefined would throw while this module
  // loads, whereas a byteLength of 0 lasts until the catalog is built and is refused there.
  const [byteLength, sha256] = FILE_PINS[relativePath] ?? [0, ''];
  return { relativePath, byteLength, sha256 };
}

interface SchemaOptions {
  /**
   * Goes into the root id and controlSchemaVersion, but not into the file name: CHECK-SEMANTICS is
   * at version 2 and still reads check-semantics.schema.json.
   */
  readonly version?: number;
  /** The file's name, where it is not the schema's name in lower case. */
  readonly file?: string;
  readonly rootClass?: RootClass;
  /**
   * Hash fields that are described but not bound. They stay apart from the bindings because
   * assertHashProfileBinding refuses them, as it does for ruleRegistryHash of RULE-REGISTRY.
   */
  readonly documented?: Readonly<Record<string, string>>;
}

/**
 * Derives the names of a row from one schema name, so that they cannot drift apart. GUARD-REGISTRY
 * with version 2 and file guard-registry-v2 becomes TRUST-SCHEMA-GUARD-REGISTRY-V2, kind
 * GUARD_REGISTRY_SCHEMA, control id SCHEMA-CONTROL-GUARD-REGISTRY and a path that ends in
 * guard-registry-v2.schema.json.
 */
function schema(
  name: string,
  bindings: Readonly<Record<string, string>>,
  options: SchemaOptions = {},
): SchemaSpec {
  // The default file name carries no version, so a schema whose file ends in -v2 has to name it in
  // its options.
  const { version = 1, file = name.toLowerCase(), rootClass = 'FOUNDATION', documented = {} } = options;
  return schemaSpec({
    rootClass,
    rootId: `TRUST-SCHEMA-${name}-V${version}`,
    artifactKind: `${name.replaceAll('-', '_')}_SCHEMA`,
    ...pinned(`${SCHEMA_FOLDER}${file}.schema.json`),
    controlSchemaId: `SCHEMA-CONTROL-${name}`,
    controlSchemaVersion: version,
    bindings: Object.entries(bindings),
    documentedAnnotations: Object.entries(documented),
  });
}

/**
 * A binding key has meaning within its row: sourceManifestHash names a different profile in each
 * schema that uses it. Two keys of one row may not share a profile. The tests alter the last row
 * and expect it to clash with INTENT-REPORT, so that row must not become the last.
 */
export const SCHEMA_SPECS: readonly SchemaSpec[] = Object.freeze([
  schema(
    'GUARD-REGISTRY',
    {
      guardRegistryHash: IDS.GUARD_REGISTRY,
      guardSemanticHash: IDS.GUARD_SEMANTICS,
      sourceManifestHash: IDS.GUARD_SOURCE_MANIFEST,
      sourceHash: IDS.GUARD_OWNER_SOURCE,
    },
    { version: 2, file: 'guard-registry-v2' },
  ),
  schema(
    'CHECK-SEMANTICS',
    {
      checkSemanticsRegistryHash: IDS.CHECK_SEMANTICS_REGISTRY,
      checkSemanticHash: IDS.CHECK_SEMANTICS,
      sourceManifestHash: IDS.CHECK_SEMANTICS_SOURCE_MANIFEST,
      sourceHash: IDS.CHECK_OWNER_SOURCE,
    },
    { version: 2 },
  ),
  schema('RESPONSE-CANDIDATE', {
    candidateHash: IDS.RESPONSE_CANDIDATE,
    contentHash: IDS.RESPONSE_CONTENT,
    declaredTargetSinkSetHash: IDS.RESPONSE_DECLARED_SINKS,
  }),
  schema('CONTROL-EVALUATION', { evaluationHash: IDS.CONTROL_EVALUATION }),
  schema(
    'TRUSTED-CHECK-BINDING',
    {
      bindingHash: IDS.CHECK_BINDING,
      inputSlotSetHash: IDS.CHECK_INPUT_SLOTS,
      sourceManifestHash: IDS.CHECK_BINDING_SOURCE_MANIFEST,
    },
    { documented: { bindingManifestHash: IDS.CHECK_BINDING_MANIFEST } },
  ),
  schema(
    'CHECK-REGISTRY',
    { sourceManifestHash: IDS.CHECK_SOURCE_MANIFESTS },
    { version: 2, file: 'check-registry-v2', documented: { checkRegistryHash: IDS.CHECK_REGISTRY } },
  ),
  schema('CHECK-EVALUATION', { inputHash: IDS.CHECK_INPUT, resultHash: IDS.CHECK_RESULT }),
  schema(
    'RULE-REGISTRY',
    { ruleSemanticHash: IDS.RULE_SEMANTICS, sourceManifestHash: IDS.RULE_SOURCE_MANIFESTS },
    { version: 2, file: 'rule-registry-v2', documented: { ruleRegistryHash: IDS.RULE_REGISTRY } },
  ),
  schema(
    'G11-MATERIAL',
    { materialHash: IDS.G11_MATERIAL, claimTextHash: IDS.G11_CLAIM_TEXT },
    { version: 2, rootClass: 'M2_5B_SCHEMA' },
  ),
  schema(
    'SHADOW-PROTOCOL',
    {
      admissionPinHash: IDS.CONTROL_GRAPH_ADMISSION_PIN,
      snapshotManifestHash: IDS.CONTROL_SNAPSHOT_MANIFEST,
      snapshotLeaseHash: IDS.CONTROL_SNAPSHOT_LEASE,
      pipelineRunHash: IDS.SHADOW_PIPELINE_RUN,
      diagnosticHash: IDS.SHADOW_OBSERVER_DIAGNOSTIC,
    },
    { rootClass: 'M2_5B_SCHEMA' },
  ),
  schema('EXECUTION-TRACE', { stepSetHash: IDS.EXECUTION_STEP_SET, traceHash: IDS.EXECUTION_TRACE }),
  schema('REDACTION-REPORT', { reportHash: IDS.REDACTION_REPORT }),
  schema('INTENT-REPORT', { reportHash: IDS.INTENT_REPORT }),
  schema('CONTEXT-REPORT', { reportHash: IDS.CONTEXT_REPORT }),
  schema('ATTEMPT-REPORT', { reportHash: IDS.ATTEMPT_REPORT }),
  schema('STEP-EFFECT-REPORT', { reportHash: IDS.STEP_EFFECT_REPORT }),
  schema('TASK-MUTATION-REPORT', { reportHash: IDS.TASK_MUTATION_REPORT }),
  schema('COMMAND-DISPATCH-REPORT', { reportHash: IDS.COMMAND_DISPATCH_REPORT }),
  schema('IMPACT-REPORT', { reportHash: IDS.IMPACT_REPORT }),
  schema('TASK-STATE-REPORT', { reportHash: IDS.TASK_STATE_REPORT }),
  schema('TASK-COMPLETION-REPORT', { reportHash: IDS.TASK_COMPLETION_REPORT }),
  schema('VERIFICATION-PLAN-REPORT', { reportHash: IDS.VERIFICATION_PLAN_REPORT }),
  schema('TURN-DUPLICATE-REPORT', { reportHash: IDS.TURN_DUPLICATE_REPORT }),
  schema('TURN-QUALITY-REPORT', { reportHash: IDS.TURN_QUALITY_REPORT }),
  schema('DOCUMENT-MOVE-REPORT', { reportHash: IDS.DOCUMENT_MOVE_REPORT }),
]);

/**
 * Shared by the four rows below, which thereby keep version 1 and a file name made from the schema
 * name, such as action-envelope.schema.json.
 */
const GATE_CONTRACT: SchemaOptions = { rootClass: 'M2_6_SCHEMA' };

/**
 * These rows go through buildGateRoots, while SCHEMA_SPECS goes through buildCatalog. Their root
 * ids, paths and control schema ids must still differ from those of the first list.
 */
export const SCHEMA_SPECS_M26: readonly SchemaSpec[] = Object.freeze([
  schema('ACTION-ENVELOPE', { envelopeHash: IDS.ACTION_ENVELOPE }, GATE_CONTRACT),
  schema('EVALUATION-PLAN', { evaluationPlanHash: IDS.EVALUATION_PLAN }, GATE_CONTRACT),
  schema('DECISION-PACKET', { packetHash: IDS.DECISION_PACKET }, GATE_CONTRACT),
  schema('ACTION-AUTHORIZATION', { authorizationHash: IDS.ACTION_AUTHORIZATION }, GATE_CONTRACT),
]);

/**
 * Holds a path and a pin and nothing more; the root id and the expected identity come from
 * trust-root-identities.ts.
 */
export const CORE_REGISTRY_FILE = Object.freeze(pinned('data/brain/core.json'));

/**
 * The authoring path and the pinned path are the same literal written twice, so a move of the
 * block must change both.
 */
export const SEMANTIC_SOURCE_SPEC = Object.freeze({
  rootClass: 'SEMANTIC_SOURCE',
  rootId: 'TRUST-SOURCE-V2-GUARD-SEMANTICS-V1',
  artifactKind: 'V2_GUARD_SEMANTIC_BLOCK',
  // The block is written by hand in the very file that is shipped.
  authoringRelativePath: 'data/control/semantic-block.json',
  ...pinned('data/control/semantic-block.json'),
  sourceRef: 'DOC-VARNOLT-V2-GUARDS',
  sourceVersion: '1.0',
  blockRef: 'CONTROL-SEMANTICS-M2-5B-V1',
  contentKind: 'EXACT_UTF8_JSON_BLOCK',
  extractionPolicy: 'UNIQUE_CODE_OWNED_MARKERS_NO_NORMALIZATION',
} as const);

/**
 * Builds the row of one generated registry. The schema's name and version are turned into the root
 * id that schema() makes, so ['CHECK-SEMANTICS', 2] points at TRUST-SCHEMA-CHECK-SEMANTICS-V2.
 * That link is a plain string: when a schema gets a new version, the pair has to follow. The
 * instance revision counts separately, as the check registry shows with schema version 2 and
 * revision 1.
 */
function target(
  name: string,
  artifactKind: string,
  file: string,
  [schemaName, schemaVersion]: readonly [string, number],
  [instanceRef, instanceRevision]: readonly [string, number],
) {
  // Frozen one by one, because the freeze on FUTURE_SPECS reaches the list and not the objects in
  // it.
  return Object.freeze({
    rootId: `TRUST-TARGET-${name}`,
    artifactKind,
    ...pinned(`data/control/${file}.json`),
    schemaRootId: `TRUST-SCHEMA-${schemaName}-V${schemaVersion}`,
    schemaVersion,
    instanceRef,
    instanceRevision,
  });
}

/** The five generated registries. */
export const FUTURE_SPECS = Object.freeze([
  target(
    'CHECK-SEMANTICS',
    'CHECK_SEMANTICS_REGISTRY_INSTANCE',
    'check-semantics',
    ['CHECK-SEMANTICS', 2],
    ['CONTROL-CHECK-SEMANTICS', 1],
  ),
  target(
    'CHECK-BINDINGS',
    'CHECK_BINDING_MANIFEST_INSTANCE',
    'check-bindings',
    ['TRUSTED-CHECK-BINDING', 1],
    ['CONTROL-TRUSTED-CHECK-BINDINGS', 1],
  ),
  target(
    'CHECK-REGISTRY',
    'CHECK_REGISTRY_INSTANCE',
    'checks',
    ['CHECK-REGISTRY', 2],
    ['CONTROL-CHECK-REGISTRY', 1],
  ),
  target(
    'GUARD-REGISTRY',
    'GUARD_REGISTRY_INSTANCE',
    'guards',
    ['GUARD-REGISTRY', 2],
    ['CONTROL-GUARD-REGISTRY', 2],
  ),
  target(
    'RULE-REGISTRY',
    'RULE_REGISTRY_INSTANCE',
    'rules',
    ['RULE-REGISTRY', 2],
    ['CONTROL-RULE-REGISTRY', 1],
  ),
]);
