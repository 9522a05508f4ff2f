// The one place where a control record is validated against its pinned schema. Whoever holds a capability
// can validate; nobody can forge one, pick another schema or raise the byte ceiling.
import { countOf } from '../../shared/values.ts';
import { refuseAdmission } from '../records/control-core-error.ts';
import { canonicalizeJson } from '../records/exact-json.ts';
import { exactOwnKeys, frozenNullRecordOf, isOrdinaryArray } from '../records/inert-record.ts';
import { isSealedRecord, type WalkFault, walkSealed } from '../records/sealed-values.ts';
import { TARGET_IDS, TARGETS } from './trust-root-identities.ts';
import { CATALOG_REVISION, CONTENT_IDENTITY_ONLY } from './trust-root-record.ts';

/** Enforced from here and published from here, so a manifest can't state another number than the one that holds. */
export const RESOURCE_LIMITS = frozenNullRecordOf({
  maxCandidateBytes: 8_388_608,
  maxClaims: 4096,
  maxEvidenceItems: 2048,
  maxRelationsPerClaim: 64,
});
/**
 * `assertRuntimeAbi` reads its minimum from here, so the number stated and the number enforced are
 * the same.
 */
export const RUNTIME_ABI = frozenNullRecordOf({ moduleSystem: 'ESM', minimumRuntimeMajor: 20 });

/**
 * An exact count, not a minimum: minting refuses 28 validators as well as 30. Adding or removing a
 * pinned schema means changing this number too. The capability also shows it as `schemaCount`.
 */
const VALIDATOR_COUNT = 29;
/**
 * One budget for the whole value, not for each list or record in it.
 */
const MAX_VALUE_NODES = 100_000;
const MAX_VALUE_DEPTH = 128;
const LIMIT_EXCEEDED = 'ADMISSION_VALUE_LIMIT_EXCEEDED';

/**
 * The `Record` type demands a message for each kind of fault, so a new kind in `WalkFault` won't
 * compile until it has one here.
 */
const WALK_FAULTS: Record<WalkFault, string> = {
  unsealed: 'Pinned value must be acyclic, deeply frozen exact JSON.',
  foreignBase: 'Pinned value cannot have a foreign prototype.',
  symbol: 'Pinned value cannot contain symbols.',
  accessor: 'Pinned value cannot contain accessors or hidden fields.',
};

/** Its fields only describe it: its power is its identity. */
export interface SchemaCapability {
  readonly capabilityKind: 'M2_5B_PINNED_SCHEMA_CAPABILITY';
  readonly catalogRevision: number;
  readonly schemaCount: number;
  readonly authorityScope: string;
}

/** By schema root id. */
export type Validators = Readonly<Record<string, (value: unknown) => unknown>>;
/**
 * The byte limit of each generated target, by the target's root id and not by the id of its
 * schema.
 */
type TargetLimits = Readonly<Record<string, number>>;

/**
 * Keyed by the identity of the capability object. A copy with equal fields has no entry and is
 * refused. Because the map is weak, an entry does not keep its capability alive.
 */
const STATES = new WeakMap<
  object,
  {
    readonly validators: Validators;
    readonly targetLimits: TargetLimits;
    /** The schema that a record has passed. It is sealed throughout, so it would pass again. */
    readonly passed: WeakMap<object, string>;
  }
>();

/**
 * Creates a capability and registers its state. Nothing is registered unless the validators and
 * limits pass the whole test, so later lookups can rely on a complete state.
 */
export function mintM25bSchemaCapabilityState(
  validators: Validators,
  targetLimits: TargetLimits,
): SchemaCapability {
  // Each record is shown to be sealed before its keys or values are read. The limits must cover
  // exactly the known targets, and a limit of 0 is refused.
  const exact =
    isSealedRecord(validators) &&
    Object.keys(validators).length === VALIDATOR_COUNT &&
    isSealedRecord(targetLimits) &&
    exactOwnKeys(targetLimits, TARGET_IDS) &&
    Object.values(targetLimits).every((limit) => countOf(limit) > 0);
  if (!exact)
    refuseAdmission(
      'ADMISSION_SCHEMA_CAPABILITY_STATE_INVALID',
      'Capability requires exact compiled validators and limits.',
    );
  const capability = frozenNullRecordOf({
    capabilityKind: 'M2_5B_PINNED_SCHEMA_CAPABILITY',
    catalogRevision: CATALOG_REVISION,
    schemaCount: VALIDATOR_COUNT,
    authorityScope: CONTENT_IDENTITY_ONLY,
  });
  // The `passed` map is new for each capability, so a record that passed under one capability is
  // validated afresh under another.
  STATES.set(capability, { validators, targetLimits, passed: new WeakMap() });
  return capability;
}

/** A validator only ever sees sealed plain data of a bounded size. */
function assertBoundedExactValue(root: unknown, maxBytes: number): void {
  // The bounds are inclusive: 1 and 8,388,608 are accepted, 0 and 8,388,609 are refused.
  if (maxBytes < 1 || maxBytes > RESOURCE_LIMITS.maxCandidateBytes)
    refuseAdmission('ADMISSION_VALUE_LIMIT_INVALID', 'Pinned validation requires a code-owned byte limit.');
  // The count is kept during the walk, so an oversized value is refused before it is serialized. A
  // list costs 2 and anything else 1: 50,000 lists use up the 100,000 nodes exactly, and one
  // further node is refused.
  let nodes = 0;
  walkSealed(
    root,
    (fault) => refuseAdmission('ADMISSION_VALUE_NOT_EXACT', WALK_FAULTS[fault]),
    ({ value, depth }) => {
      // A list's length counts as a node too.
      nodes += typeof value === 'object' && isOrdinaryArray(value) ? 2 : 1;
      if (nodes > MAX_VALUE_NODES || depth > MAX_VALUE_DEPTH)
        refuseAdmission(LIMIT_EXCEEDED, 'Pinned value exceeds code-owned node or depth limits.');
    },
  );
  // Called just for its limits; the resulting text is dropped. Whatever it throws is reported as
  // an exceeded limit, with the original error as the cause.
  try {
    canonicalizeJson(root, { maxBytes, maxDepth: MAX_VALUE_DEPTH });
  } catch (cause) {
    refuseAdmission(LIMIT_EXCEEDED, 'Pinned value exceeds exact JSON byte or depth limits.', { cause });
  }
}

/**
 * The order matters: find the capability's state, find the validator, look for an earlier pass,
 * bound the value, and only then run the validator. It is not exported, so callers outside reach
 * it through functions that fix the schema root.
 */
function assertPinnedValue(
  capability: SchemaCapability,
  rootId: string,
  value: unknown,
  maxBytes: number,
): void {
  const { validators, passed } =
    STATES.get(capability) ??
    refuseAdmission(
      'ADMISSION_SCHEMA_TOKEN_INVALID',
      'Pinned validation requires an opaque schema capability.',
    );
  const validate =
    validators[rootId] ??
    refuseAdmission(
      'ADMISSION_SCHEMA_VALIDATOR_UNKNOWN',
      'Pinned validation requested an unavailable schema root.',
    );
  // One root id is remembered per record. A record that passed another schema goes through the
  // full check again, and the newer root id replaces the older. For a primitive, `WeakMap.get`
  // gives undefined, so the cast does no harm.
  if (passed.get(value as object) === rootId) return;
  assertBoundedExactValue(value, maxBytes);
  const code = 'ADMISSION_VALUE_SCHEMA_INVALID';
  // Typed as unknown because nothing but exactly `true` counts as a pass. A promise or another
  // truthy answer is refused like `false`, and a validator that throws is refused under the same
  // code.
  let answer: unknown;
  try {
    answer = validate(value);
  } catch (cause) {
    refuseAdmission(code, 'Pinned schema validation failed closed.', { rootId, cause });
  }
  // Which keyword refused is for the developer who reads the error; nothing branches on it.
  if (answer !== true)
    refuseAdmission(code, 'Value does not match its pinned schema.', {
      rootId,
      faults: Reflect.get(validate, 'errors'),
    });
  // Only a sealed record is remembered. One that could still change might stop matching after its
  // pass, and the early return above would then accept it.
  if (isSealedRecord(value)) passed.set(value, rootId);
}

/**
 * Fixes the schema root and leaves the capability and the value open. These functions use the
 * general byte ceiling; the generated targets have limits of their own and go through
 * `assertGeneratedControlTargets`.
 */
const against =
  (rootId: string) =>
  (capability: SchemaCapability, value: unknown): void =>
    assertPinnedValue(capability, rootId, value, RESOURCE_LIMITS.maxCandidateBytes);

/**
 * From here on, each export stands for one schema root. A caller chooses a function, not a root
 * id, so it can't pair a value with a schema of its own choice.
 */
export const assertResponseCandidate = against('TRUST-SCHEMA-RESPONSE-CANDIDATE-V1');
export const assertG11Material = against('TRUST-SCHEMA-G11-MATERIAL-V2');
export const assertExecutionTrace = against('TRUST-SCHEMA-EXECUTION-TRACE-V1');
export const assertRedactionReport = against('TRUST-SCHEMA-REDACTION-REPORT-V1');
export const assertIntentReport = against('TRUST-SCHEMA-INTENT-REPORT-V1');
export const assertContextReport = against('TRUST-SCHEMA-CONTEXT-REPORT-V1');
export const assertAttemptReport = against('TRUST-SCHEMA-ATTEMPT-REPORT-V1');
export const assertTaskMutationReport = against('TRUST-SCHEMA-TASK-MUTATION-REPORT-V1');
export const assertCommandDispatchReport = against('TRUST-SCHEMA-COMMAND-DISPATCH-REPORT-V1');
export const assertImpactReport = against('TRUST-SCHEMA-IMPACT-REPORT-V1');
export const assertStepEffectReport = against('TRUST-SCHEMA-STEP-EFFECT-REPORT-V1');
export const assertTaskStateReport = against('TRUST-SCHEMA-TASK-STATE-REPORT-V1');
export const assertTaskCompletionReport = against('TRUST-SCHEMA-TASK-COMPLETION-REPORT-V1');
export const assertVerificationPlanReport = against('TRUST-SCHEMA-VERIFICATION-PLAN-REPORT-V1');
export const assertTurnDuplicateReport = against('TRUST-SCHEMA-TURN-DUPLICATE-REPORT-V1');
export const assertTurnQualityReport = against('TRUST-SCHEMA-TURN-QUALITY-REPORT-V1');
export const assertDocumentMoveReport = against('TRUST-SCHEMA-DOCUMENT-MOVE-REPORT-V1');
export const assertShadowProtocol = against('TRUST-SCHEMA-SHADOW-PROTOCOL-V1');
export const assertActionEnvelope = against('TRUST-SCHEMA-ACTION-ENVELOPE-V1');
export const assertEvaluationPlan = against('TRUST-SCHEMA-EVALUATION-PLAN-V1');
export const assertDecisionPacket = against('TRUST-SCHEMA-DECISION-PACKET-V1');
export const assertActionAuthorization = against('TRUST-SCHEMA-ACTION-AUTHORIZATION-V1');

/**
 * Validates the generated registries as one set: a single missing, extra or invalid target refuses
 * them all.
 */
export function assertGeneratedControlTargets(capability: SchemaCapability, valuesByRootId: unknown): void {
  const code = 'ADMISSION_CONTROL_GRAPH_INVALID';
  // The state is looked up here as well because the limits are needed. An unknown capability is
  // thus refused under the code for the target set, not the one `assertPinnedValue` uses.
  const state = STATES.get(capability);
  if (!state || !isSealedRecord(valuesByRootId))
    refuseAdmission(code, 'Generated target set must be admitted with one schema capability.');
  // Comes before the loop, so each lookup by root id below finds an entry.
  if (!exactOwnKeys(valuesByRootId, TARGET_IDS))
    refuseAdmission(code, 'Generated target set is missing, extra, or unknown.');
  // Two ids are in play: `rootId` finds the value and its byte limit, `schemaRootId` finds the
  // validator.
  for (const { rootId, schemaRootId } of TARGETS)
    assertPinnedValue(capability, schemaRootId, valuesByRootId[rootId], countOf(state.targetLimits[rootId]));
}

export function assertRuntimeAbi(version: unknown): void {
  // A version that is not a string becomes `UNKNOWN`, which fails the pattern below and appears in
  // the error details.
  const runtimeVersion = typeof version === 'string' ? version : 'UNKNOWN';
  // Reads the leading digits if a dot or the end follows. `20.11.1` and `20` give 20, while
  // `v20.1` and `20-rc` don't match, and `Number(undefined)` is NaN.
  const major = Number(/^(\d+)(?:\.|$)/.exec(runtimeVersion)?.[1]);
  const { minimumRuntimeMajor } = RUNTIME_ABI;
  // NaN is no safe integer, so an unreadable version falls through to the refusal. The minimum
  // itself is accepted: 20 passes, 19 does not.
  if (Number.isSafeInteger(major) && major >= minimumRuntimeMajor) return;
  const message = 'Control admission requires the code-owned minimum major version of the runtime.';
  refuseAdmission('ADMISSION_RUNTIME_ABI_UNSUPPORTED', message, { runtimeVersion, minimumRuntimeMajor });
}
