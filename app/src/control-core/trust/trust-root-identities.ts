// What the pinned files must be, written down a second time: the specifications are held against it.

/** The reviewed number of Core rules. */
export const CORE_ITEM_COUNT = 13;
export const CORE_ROOT_ID = 'TRUST-SOURCE-CORE-REGISTRY-V2';
/**
 * admitSemanticSource looks its pin up under this id, so the specification of the block must carry
 * the same one; otherwise getTrustRoot refuses the lookup as unknown.
 */
export const SEMANTIC_BLOCK_ROOT_ID = 'TRUST-SOURCE-V2-GUARD-SEMANTICS-V1';

/**
 * The comparison in holdsExactly is strict, so the types count as well: schemaVersion is the
 * string '2', not a number. Both counts use one constant, which says that no two of the 13 items
 * may share an id.
 */
export const CORE_IDENTITY = Object.freeze({
  identityKind: 'CORE_SOURCE_PROJECTION',
  kind: 'core',
  schemaVersion: '2',
  itemCount: CORE_ITEM_COUNT,
  uniqueItemIdCount: CORE_ITEM_COUNT,
  uniformItemMetadataSource: 'CORE-REGISTRY',
  uniformItemMetadataVersion: '2.0',
} as const);

/**
 * Two things rest on this record: the catalog check of the semantic source's identity, and the
 * fixed fields that ARTIFACT_RULES adds to what it reads from the file. Changing a value here
 * without the specification makes the catalog refuse to load with TRUST_ROOT_INVALID_IDENTITY.
 */
export const SEMANTIC_BLOCK_IDENTITY = Object.freeze({
  identityKind: 'SEMANTIC_SOURCE_BLOCK_IDENTITY',
  sourceRef: 'DOC-VARNOLT-V2-GUARDS',
  sourceVersion: '1.0',
  blockRef: 'CONTROL-SEMANTICS-M2-5B-V1',
  contentKind: 'EXACT_UTF8_JSON_BLOCK',
  extractionPolicy: 'UNIQUE_CODE_OWNED_MARKERS_NO_NORMALIZATION',
} as const);

/** The generated registries in the order of their admission; `name` is the key under which each is projected. */
export const TARGETS = [
  {
    rootId: 'TRUST-TARGET-CHECK-SEMANTICS',
    name: 'check-semantics',
    artifactKind: 'CHECK_SEMANTICS_REGISTRY_INSTANCE',
    schemaRootId: 'TRUST-SCHEMA-CHECK-SEMANTICS-V2',
    schemaVersion: 2,
    instanceRef: 'CONTROL-CHECK-SEMANTICS',
  },
  {
    rootId: 'TRUST-TARGET-CHECK-BINDINGS',
    name: 'check-bindings',
    artifactKind: 'CHECK_BINDING_MANIFEST_INSTANCE',
    schemaRootId: 'TRUST-SCHEMA-TRUSTED-CHECK-BINDING-V1',
    schemaVersion: 1,
    instanceRef: 'CONTROL-TRUSTED-CHECK-BINDINGS',
  },
  {
    rootId: 'TRUST-TARGET-CHECK-REGISTRY',
    name: 'checks',
    artifactKind: 'CHECK_REGISTRY_INSTANCE',
    schemaRootId: 'TRUST-SCHEMA-CHECK-REGISTRY-V2',
    schemaVersion: 2,
    instanceRef: 'CONTROL-CHECK-REGISTRY',
  },
  {
    rootId: 'TRUST-TARGET-GUARD-REGISTRY',
    name: 'guards',
    artifactKind: 'GUARD_REGISTRY_INSTANCE',
    schemaRootId: 'TRUST-SCHEMA-GUARD-REGISTRY-V2',
    schemaVersion: 2,
    instanceRef: 'CONTROL-GUARD-REGISTRY',
  },
  {
    rootId: 'TRUST-TARGET-RULE-REGISTRY',
    name: 'rules',
    artifactKind: 'RULE_REGISTRY_INSTANCE',
    schemaRootId: 'TRUST-SCHEMA-RULE-REGISTRY-V2',
    schemaVersion: 2,
    instanceRef: 'CONTROL-RULE-REGISTRY',
  },
] as const;

export type TargetId = (typeof TARGETS)[number]['rootId'];
/**
 * The ids keep the order of TARGETS, so moving an entry there changes the admission order seen by
 * users of this list.
 */
export const TARGET_IDS: readonly TargetId[] = Object.freeze(TARGETS.map(({ rootId }) => rootId));

/**
 * Each word gets the suffix, so GUARD_REGISTRY becomes GUARD_REGISTRY_SCHEMA. Without the trim,
 * the leading line break would produce an empty first word and the stray kind '_SCHEMA'. A schema
 * root whose kind is not in this list is refused by assertDiscriminator.
 */
export const SCHEMA_ARTIFACT_KINDS: readonly string[] = `
  GUARD_REGISTRY CHECK_SEMANTICS RESPONSE_CANDIDATE CONTROL_EVALUATION TRUSTED_CHECK_BINDING CHECK_REGISTRY
  CHECK_EVALUATION RULE_REGISTRY G11_MATERIAL SHADOW_PROTOCOL EXECUTION_TRACE REDACTION_REPORT INTENT_REPORT
  CONTEXT_REPORT ATTEMPT_REPORT STEP_EFFECT_REPORT TASK_MUTATION_REPORT COMMAND_DISPATCH_REPORT IMPACT_REPORT
  TASK_STATE_REPORT TASK_COMPLETION_REPORT VERIFICATION_PLAN_REPORT TURN_DUPLICATE_REPORT TURN_QUALITY_REPORT
  DOCUMENT_MOVE_REPORT`
  .trim()
  .split(/\s+/)
  .map((name) => `${name}_SCHEMA`);
