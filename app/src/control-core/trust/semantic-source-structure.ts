// Holds the guard semantic block against the code's own tables, stage by stage.
import { isSameList } from '../records/sealed-values.ts';
import {
  CHECK_CONTRACTS,
  CHECK_IDS,
  type CheckId,
  CORE_IDS,
  GUARD_IDS,
  GUARD_REQUIRED_CHECKS,
  guardPrefixOf,
  KNOWN_ACTION_TYPES,
  ROLE_POLICIES,
  SLOT_SCHEMA_ROOTS,
} from './guard-tables.ts';
import { RESOURCE_LIMITS } from './schema-capability-state.ts';
import { holdsValues, type SemanticSource, stage } from './semantic-source-shapes.ts';
import { SEMANTIC_BLOCK_IDENTITY as BLOCK } from './trust-root-identities.ts';

/**
 * The keys serve as well: `TOP_FIELDS` is built from them. A field added here becomes both
 * required and fixed to its value.
 */
const TOP_VALUES = {
  schemaVersion: '1',
  kind: 'CONTROL_SEMANTIC_SOURCE',
  sourceId: BLOCK.sourceRef,
  sourceVersion: BLOCK.sourceVersion,
  blockRef: BLOCK.blockRef,
  lifecycle: 'STAGING',
  authorityPolicy: 'NO_ACTION_AUTHORITY',
  projectionPolicy: 'GENERATED_ONLY',
  resolutionPolicy: 'CODE_OWNED_PINNED_ROOTS_ONLY',
  setOrderPolicy: 'LEXICOGRAPHIC_UTF16',
  unknownPolicy: 'RED',
  reasonCodePolicy: 'CONDITION_REASON_PREFIX_BIJECTION_V1',
  evidenceRef: 'EVIDENCE-M2-5B-SEMANTIC-SOURCE-2026-08-31',
};
/**
 * Compared field by field with what the block states. Nothing is measured or hashed here, so the
 * length and the digest are plain recorded values.
 */
const BASELINE_VALUES = {
  schemaVersion: '1',
  registryId: 'CONTROL-GUARD-REGISTRY',
  registryRevision: 1,
  lifecycle: 'STAGING',
  ownerRef: BLOCK.sourceRef,
  // These name the reviewed registry that the baseline was taken from. No shipped file has them, so they never change.
  rawByteLength: 1054,
  rawSha256: '759b99c80406a14ca62bb7df7398479efe52049e37894c363ba18684144d10b5',
};
/**
 * Each check must state these three values. `executorFields` writes the same three into each
 * binding, so a change here has to be made there as well.
 */
const DETERMINISM = {
  determinismClass: 'PURE_PINNED_SNAPSHOT',
  sideEffectPolicy: 'NONE',
  ambientInputPolicy: 'FORBIDDEN',
};

const TOP_FIELDS = [
  ...Object.keys(TOP_VALUES),
  'm2_2Baseline',
  'checkSemantics',
  'guardSemantics',
  'coreRouting',
];
const BASELINE_FIELDS = [...Object.keys(BASELINE_VALUES), 'sourceRefs', 'evidenceRef', 'guards'];
/**
 * The four lists that `coloursAreApart` reads. Check and guard rows both include them, so that
 * function finds its fields in either.
 */
const COLOUR_FIELDS = ['greenConditionRefs', 'yellowConditionRefs', 'redConditionRefs', 'evidenceRefs'];
const CHECK_FIELDS = [
  ...['checkVersion', 'semanticVersion', 'predicateRef', 'inputSlots', 'resultPolicy', 'executionPolicy'],
  ...COLOUR_FIELDS,
  ...Object.keys(DETERMINISM),
];
const GUARD_FIELDS = ['inputKinds', 'actionTypes', 'requiredCheckIds', 'waiverPolicy', ...COLOUR_FIELDS];
const CORE_FIELDS = ['primaryGuardId', 'secondaryGuardIds', 'requiredCheckIds'];
/**
 * Typed as unknown members so that `includes` accepts a value whose type has not been tested yet.
 */
const WAIVER_POLICIES: readonly unknown[] = ['FORBIDDEN', 'USER_DECISION_ALLOWED', 'MIXED_BY_REASON_CODE'];

/** Requirements 1 to 30 without 26 and 27, each with one owner; number 18 has two. */
const OWNED_REQUIREMENTS = [...Array.from({ length: 30 }, (_, index) => index + 1), 18]
  .filter((number) => number !== 26 && number !== 27)
  .map((number) => `R-V2-${String(number).padStart(2, '0')}`)
  .sort();

/**
 * Tests the fixed identity first, then the ownership of requirements across all guards.
 */
function assertBaseline(value: unknown): void {
  const { demand, exactFields, sortedSet } = stage('ADMISSION_SEMANTIC_BASELINE_INVALID');
  const baseline = exactFields(value, BASELINE_FIELDS);
  demand(holdsValues(baseline, BASELINE_VALUES), 'M2.2 baseline pin does not match the reviewed registry.');
  sortedSet(baseline.sourceRefs, 'DOC-');
  const guards = exactFields(baseline.guards, GUARD_IDS);
  // `flatMap` keeps repeats between guards, while `sortedSet` forbids them within one guard. A
  // requirement listed twice in `owned` therefore has two different owners.
  const owned = GUARD_IDS.flatMap((guardId) => {
    const row = exactFields(guards[guardId], ['guardVersion', 'requirementRefs']);
    demand(row.guardVersion === 1, 'Guard version must be one.');
    return sortedSet(row.requirementRefs, 'R-V2-');
  });
  // 30 numbers without two, plus the second 18, make 29 entries, so a requirement without an owner
  // or with one too many breaks the match. Two-digit padding makes the text order the numeric
  // order. The sort changes the new list from `flatMap`, not the source.
  demand(
    isSameList(owned.sort(), OWNED_REQUIREMENTS),
    'M2.2 baseline must own R-V2-01..30 as the parity of the canon says.',
  );
}

/**
 * Shared at module level because `assertSemanticSource` tests the map of checks with it before
 * `assertCheck` tests the rows, and both must refuse under the same code.
 */
const CHECK_STAGE = stage('ADMISSION_SEMANTIC_CHECK_INVALID');

/**
 * Holds one row against the contract that the code has for this check id. The row's own version
 * and slots are compared with that contract, never taken as given.
 */
function assertCheck(checkId: CheckId, value: unknown): void {
  const { demand, exactFields, coloursAreApart } = CHECK_STAGE;
  const { version, role, slots } = CHECK_CONTRACTS[checkId];
  const prefix = guardPrefixOf(checkId);
  const row = exactFields(value, CHECK_FIELDS);
  // The semantic version follows from the contract's version: 1 demands `1.0`, 2 demands `2.0`.
  // The type of `predicateRef` is tested first, since `startsWith` exists just on strings.
  demand(
    holdsValues(row, { checkVersion: version, semanticVersion: `${version}.0`, ...DETERMINISM }) &&
      typeof row.predicateRef === 'string' &&
      row.predicateRef.startsWith(`PREDICATE-${prefix}`),
    'Check semantic identity or determinism policy is invalid.',
  );
  // Missing or extra fields refuse inside `exactFields` with its general message. Only a wrong
  // value makes this return false, so that the caller's own message is used.
  const holdsExactly = (record: unknown, fixed: object) =>
    holdsValues(exactFields(record, Object.keys(fixed)), fixed);
  const inputSlots = exactFields(row.inputSlots, slots);
  // The slot must state the very ceiling that validation enforces, 8,388,608 bytes. A smaller
  // number is refused as well, so changing `RESOURCE_LIMITS` requires a matching change of the
  // source.
  for (const name of slots) {
    const slot = {
      schemaRootId: SLOT_SCHEMA_ROOTS[name],
      contentKind: 'CANONICAL_JSON',
      maxBytes: RESOURCE_LIMITS.maxCandidateBytes,
    };
    demand(
      holdsExactly(inputSlots[name], slot),
      'Check input slot is not pinned to its exact schema contract.',
    );
  }
  demand(coloursAreApart(row, prefix), 'Check conditions cannot overlap across decisions.');
  // The list of decisions needs `isSameList`, because `holdsValues` would compare it by identity.
  // Both an incomplete and an unknown result must count as RED.
  const result = exactFields(row.resultPolicy, ['decisionValues', 'incompleteDecision', 'unknownDecision']);
  demand(
    isSameList(result.decisionValues, ['GREEN', 'YELLOW', 'RED']) &&
      holdsValues(result, { incompleteDecision: 'RED', unknownDecision: 'RED' }),
    'Check result policy must fail closed.',
  );
  // The role from the code's table decides the phase and enforcement that a row may state; no role
  // can alter the authority policy, since it is spread last.
  const execution = { ...ROLE_POLICIES[role], authorityPolicy: 'NO_ACTION_AUTHORITY' };
  demand(
    holdsExactly(row.executionPolicy, execution),
    'Check execution policy does not match its fixed role.',
  );
}

/**
 * Tests each guard's row by itself first, and its required checks against the code's table at the
 * end.
 */
function assertGuards(value: unknown): void {
  const { demand, exactFields, sortedSet, knownIdSet, coloursAreApart } = stage(
    'ADMISSION_SEMANTIC_GUARD_INVALID',
  );
  const guards = exactFields(value, GUARD_IDS);
  // Agreement with the table is collected and demanded after the loop. A malformed row in any
  // guard is thus reported before a mere difference from the table.
  const agreements = GUARD_IDS.map((guardId) => {
    const prefix = guardPrefixOf(guardId);
    const row = exactFields(guards[guardId], GUARD_FIELDS);
    sortedSet(row.inputKinds, `INPUT-${prefix}`);
    knownIdSet(row.actionTypes, KNOWN_ACTION_TYPES, 1);
    const required = knownIdSet(row.requiredCheckIds, CHECK_IDS, 0);
    // Computed before the waiver test because it also validates the lists themselves; a malformed
    // condition set is reported ahead of an unknown waiver policy.
    const apart = coloursAreApart(row, prefix);
    demand(WAIVER_POLICIES.includes(row.waiverPolicy), 'Guard waiver policy is unknown.');
    demand(apart, 'Guard conditions overlap or baseline identity is invalid.');
    return isSameList(required, GUARD_REQUIRED_CHECKS[guardId]);
  });
  demand(agreements.every(Boolean), 'Guard requires checks that its code-owned table does not name.');
}

/**
 * Demands a route for each Core id known to the code and no others. The projection later looks up
 * the guard and check ids of a route without testing them again.
 */
function assertCoreRouting(value: unknown): void {
  const { demand, exactFields, knownIdSet } = stage('ADMISSION_SEMANTIC_CORE_INVALID');
  const routing = exactFields(value, CORE_IDS);
  for (const ruleId of CORE_IDS) {
    const route = exactFields(routing[ruleId], CORE_FIELDS);
    // Compares an untested value with `===`, so a primary guard that is missing or not a string
    // matches no known id and is refused.
    const isPrimary = (guardId: string) => guardId === route.primaryGuardId;
    demand(GUARD_IDS.some(isPrimary), 'Core routing primary guard is unknown.');
    const secondary = knownIdSet(route.secondaryGuardIds, GUARD_IDS, 0);
    knownIdSet(route.requiredCheckIds, CHECK_IDS, 0);
    // Without this, a rule would name one guard as both primary and secondary. The two lists of a
    // route may be empty.
    demand(!secondary.some(isPrimary), 'Core routing cannot repeat its primary guard.');
  }
}

/**
 * Runs the stages in a fixed order, and the first fault decides the error code. When it returns,
 * the compiler treats the same value as a `SemanticSource`. It neither copies nor seals that
 * value; `projectControlTargets` tests the sealing for itself.
 */
export function assertSemanticSource(value: unknown): asserts value is SemanticSource {
  const { demand, exactFields } = stage('ADMISSION_SEMANTIC_SOURCE_INVALID');
  const source = exactFields(value, TOP_FIELDS);
  demand(holdsValues(source, TOP_VALUES), 'Semantic source policy or identity is invalid.');
  assertBaseline(source.m2_2Baseline);
  // The exact set of ids is tested before the loop, so a check that the code doesn't know is
  // refused and not passed over.
  const checks = CHECK_STAGE.exactFields(source.checkSemantics, CHECK_IDS);
  for (const checkId of CHECK_IDS) assertCheck(checkId, checks[checkId]);
  assertGuards(source.guardSemantics);
  assertCoreRouting(source.coreRouting);
}
