// The guards and their checks as the code knows them. The semantic block must agree; it can't change them.
import { GUARD_IDS, type GuardId } from '../../shared/guard-ids.ts';

/**
 * Maps each input slot to the ID of the trust root whose schema describes it. The keys also form
 * SlotName, so a contract below that names a slot missing here fails to type-check.
 */
export const SLOT_SCHEMA_ROOTS = Object.freeze({
  ATTEMPT_REPORT: 'TRUST-SCHEMA-ATTEMPT-REPORT-V1',
  CONTEXT_REPORT: 'TRUST-SCHEMA-CONTEXT-REPORT-V1',
  TASK_MUTATION_REPORT: 'TRUST-SCHEMA-TASK-MUTATION-REPORT-V1',
  IMPACT_REPORT: 'TRUST-SCHEMA-IMPACT-REPORT-V1',
  COMMAND_DISPATCH_REPORT: 'TRUST-SCHEMA-COMMAND-DISPATCH-REPORT-V1',
  EXECUTION_TRACE: 'TRUST-SCHEMA-EXECUTION-TRACE-V1',
  INTENT_REPORT: 'TRUST-SCHEMA-INTENT-REPORT-V1',
  REDACTION_REPORT: 'TRUST-SCHEMA-REDACTION-REPORT-V1',
  STEP_EFFECT_REPORT: 'TRUST-SCHEMA-STEP-EFFECT-REPORT-V1',
  TASK_STATE_REPORT: 'TRUST-SCHEMA-TASK-STATE-REPORT-V1',
  TASK_COMPLETION_REPORT: 'TRUST-SCHEMA-TASK-COMPLETION-REPORT-V1',
  VERIFICATION_PLAN_REPORT: 'TRUST-SCHEMA-VERIFICATION-PLAN-REPORT-V1',
  TURN_DUPLICATE_REPORT: 'TRUST-SCHEMA-TURN-DUPLICATE-REPORT-V1',
  TURN_QUALITY_REPORT: 'TRUST-SCHEMA-TURN-QUALITY-REPORT-V1',
  DOCUMENT_MOVE_REPORT: 'TRUST-SCHEMA-DOCUMENT-MOVE-REPORT-V1',
  G11_MATERIAL: 'TRUST-SCHEMA-G11-MATERIAL-V2',
  RESPONSE_CANDIDATE: 'TRUST-SCHEMA-RESPONSE-CANDIDATE-V1',
});
/** What a check may take as input. */
type SlotName = keyof typeof SLOT_SCHEMA_ROOTS;

/**
 * Shared by both advisory roles, which therefore differ in phase alone. A change here reaches
 * both.
 */
const ADVISORY = {
  enforcement: 'ADVISORY_ONLY',
  deliveryGatePolicy: 'NOT_A_DELIVERY_GATE',
  nonGreenDisposition: 'OBSERVER_DIAGNOSTIC_ONLY_NO_BLOCK_OR_RECALL',
  mutationPolicy: 'NO_AUTOMATIC_PAYLOAD_MUTATION',
};

/**
 * Each policy is frozen separately because Object.freeze is shallow: freezing just the outer table
 * would leave the fields of a policy writable. The keys are the allowed values of a contract's
 * role.
 */
export const ROLE_POLICIES = Object.freeze({
  ADVISORY_PRE_DELIVERY: Object.freeze({ phase: 'PRE_DELIVERY', ...ADVISORY }),
  ADVISORY_POST_DELIVERY: Object.freeze({ phase: 'POST_DELIVERY', ...ADVISORY }),
  BLOCKING_PRE_DELIVERY: Object.freeze({
    phase: 'PRE_DELIVERY',
    enforcement: 'BLOCKING',
    deliveryGatePolicy: 'GREEN_REQUIRED_BEFORE_DELIVERY',
    nonGreenDisposition: 'HOLD_CURRENT_PAYLOAD_REQUIRE_NEW_ACTION_REVISION',
    mutationPolicy: 'NEW_ACTION_REVISION_FULL_RECHECK',
  }),
});

interface CheckContract {
  /** Raised, here and in the block together, when the check's pinned contract changes. */
  readonly version: number;
  /**
   * The name of a policy, not the policy itself. Whoever needs the phase or the enforcement looks
   * it up in ROLE_POLICIES.
   */
  readonly role: keyof typeof ROLE_POLICIES;
  /**
   * Kept in the order in which the contract lists them.
   */
  readonly slots: readonly SlotName[];
}

/**
 * Takes the role first and returns a maker for contracts of that role. The rest parameter creates
 * a new array per call, so freezing it touches nothing the caller holds. For example, blocking(3,
 * 'INTENT_REPORT', 'EXECUTION_TRACE') yields version 3, role BLOCKING_PRE_DELIVERY and a frozen
 * list of those two slots.
 */
const contract =
  (role: CheckContract['role']) =>
  (version: number, ...slots: SlotName[]): CheckContract =>
    Object.freeze({ version, role, slots: Object.freeze(slots) });
const blocking = contract('BLOCKING_PRE_DELIVERY');
const advisory = contract('ADVISORY_POST_DELIVERY');

/**
 * The ID carries meaning: the three characters after "CHECK-" tie a check to its guard, through
 * guardPrefixOf. Renaming a check to another number therefore moves it into another guard's
 * required list, and changing its role from blocking to advisory takes it out of that list.
 */
export const CHECK_CONTRACTS = Object.freeze({
  'CHECK-G01-ANSWER-BEFORE-MUTATION': blocking(1, 'CONTEXT_REPORT', 'INTENT_REPORT', 'TASK_STATE_REPORT'),
  'CHECK-G01-ANSWER-BEFORE-STEP': blocking(5, 'STEP_EFFECT_REPORT', 'INTENT_REPORT', 'TASK_STATE_REPORT'),
  'CHECK-G01-ANSWER-FIRST': blocking(3, 'INTENT_REPORT', 'EXECUTION_TRACE'),
  'CHECK-G01-CONFIRMED-COMMAND-SOURCE': blocking(2, 'COMMAND_DISPATCH_REPORT'),
  'CHECK-G02-COMPLETION-AGAINST-LEDGER': blocking(2, 'TASK_COMPLETION_REPORT'),
  'CHECK-G02-REQUIREMENT-LINK-BEFORE-MUTATION': blocking(3, 'TASK_MUTATION_REPORT'),
  'CHECK-G03-IMPACT-LINK-BEFORE-MUTATION': blocking(2, 'TASK_MUTATION_REPORT'),
  'CHECK-G03-IMPACT-BEFORE-MUTATION': blocking(3, 'IMPACT_REPORT'),
  'CHECK-G04-DUPLICATE-AFTER-TURN': blocking(1, 'TURN_DUPLICATE_REPORT'),
  'CHECK-G04-DUPLICATE-BEFORE-CREATION': blocking(4, 'CONTEXT_REPORT'),
  'CHECK-G05-DOCUMENT-HOME-BEFORE-CREATION': blocking(4, 'CONTEXT_REPORT'),
  'CHECK-G05-DOCUMENT-MOVE-BEFORE-STEP': blocking(1, 'DOCUMENT_MOVE_REPORT'),
  'CHECK-G06-FILE-AT-LIMIT-BEFORE-MUTATION': blocking(4, 'CONTEXT_REPORT'),
  'CHECK-G06-QUALITY-AFTER-TURN': blocking(1, 'TURN_QUALITY_REPORT'),
  'CHECK-G07-BOUND-COMMAND-SANDBOX': blocking(2, 'COMMAND_DISPATCH_REPORT'),
  'CHECK-G07-OUTBOUND-BEFORE-STEP': blocking(5, 'STEP_EFFECT_REPORT'),
  'CHECK-G07-PROTECTED-BEFORE-MUTATION': blocking(1, 'CONTEXT_REPORT'),
  'CHECK-G07-SCOPE-BOUNDARY': blocking(1, 'EXECUTION_TRACE'),
  'CHECK-G07-SECRET-REDACTION': blocking(2, 'REDACTION_REPORT', 'RESPONSE_CANDIDATE'),
  'CHECK-G08-EXECUTION-TRACE': blocking(4, 'EXECUTION_TRACE'),
  'CHECK-G08-TASK-COMPLETION': blocking(5, 'TASK_COMPLETION_REPORT'),
  'CHECK-G08-VERIFICATION-BEFORE-STEP': blocking(2, 'VERIFICATION_PLAN_REPORT'),
  'CHECK-G09-ATTEMPT-BEFORE-STEP': blocking(4, 'ATTEMPT_REPORT'),
  'CHECK-G09-LOOP-CONTROL': blocking(6, 'EXECUTION_TRACE'),
  'CHECK-G10-CONTEXT-BEFORE-MUTATION': blocking(4, 'CONTEXT_REPORT'),
  'CHECK-G10-READS-AFTER-TURN': blocking(1, 'EXECUTION_TRACE'),
  'CHECK-G11-DELIVERY-STYLE': advisory(3, 'RESPONSE_CANDIDATE'),
  'CHECK-G11-FACTUAL-INTEGRITY': blocking(3, 'G11_MATERIAL', 'RESPONSE_CANDIDATE'),
  'CHECK-G11-REPORT-INTEGRITY': blocking(3, 'G11_MATERIAL', 'RESPONSE_CANDIDATE'),
  'CHECK-G12-SCOPE-BEFORE-STEP': blocking(
    5,
    'STEP_EFFECT_REPORT',
    'TASK_STATE_REPORT',
    'VERIFICATION_PLAN_REPORT',
  ),
  'CHECK-G12-SCOPE-BOUNDARY': blocking(5, 'TURN_DUPLICATE_REPORT'),
});
/**
 * Derived from the table, so a new entry there extends the type and the list below without a
 * second edit.
 */
export type CheckId = keyof typeof CHECK_CONTRACTS;
/**
 * Object.keys is typed as plain strings, hence the cast. The IDs come in the order of the table,
 * which isn't sorted: CHECK-G03-IMPACT-LINK-BEFORE-MUTATION stands before
 * CHECK-G03-IMPACT-BEFORE-MUTATION.
 */
export const CHECK_IDS = Object.freeze(Object.keys(CHECK_CONTRACTS) as CheckId[]);

export { GUARD_IDS, type GuardId };

/**
 * Typed as plain strings rather than literals, so that a lookup with includes accepts a string not
 * yet known to be an action type. The entries are kept in alphabetical order.
 */
export const KNOWN_ACTION_TYPES: readonly string[] = Object.freeze([
  'ANSWER_USER',
  'CREATE',
  'CUTOVER',
  'EXECUTE',
  'INSTALL',
  'MIGRATE_OWNER',
  'MODIFY',
  'READ',
  'SEND',
  'TASK_TRANSITION',
  'WRITE_EVENT',
]);

/**
 * Also widened to plain strings and kept alphabetical; a new ID belongs at its sorted place.
 */
export const CORE_IDS: readonly string[] = Object.freeze([
  'CORE-AUTHORIZE-FILE-ACTION',
  'CORE-CLEAN-WORK',
  'CORE-DESTRUCTIVE-CONFIRMATION',
  'CORE-HONEST-RESULT',
  'CORE-NO-INVENTION',
  'CORE-NO-SECRETS',
  'CORE-PLAIN-ANSWER',
  'CORE-PLAN-BEFORE-COMPLEX-WORK',
  'CORE-ROOT-CAUSE',
  'CORE-SCOPE-AND-ACCEPTANCE',
  'CORE-STOP-AFTER-TWO-FAILS',
  'CORE-SUGGEST-BETTER',
  'CORE-UNDERSTAND-FIRST',
]);

/** "G08-" for the guard `G08_VERIFICATION_COMPLETION` and for each of its checks. */
export const guardPrefixOf = (id: GuardId | CheckId): string => `${id.replace('CHECK-', '').slice(0, 3)}-`;

/**
 * Compares four-character prefixes. CHECK-G11-DELIVERY-STYLE loses "CHECK-", keeps "G11" and
 * becomes "G11-", which matches a guard ID that begins with G11. Three checks bear that prefix;
 * the style check is advisory and drops out, so the two integrity checks remain. This relies on
 * guard numbers having two digits. The sort works on the new array made by filter, so the frozen
 * CHECK_IDS isn't touched and the result doesn't depend on the table's order. A guard without a
 * matching check gets an empty list, not an error.
 */
const blockingChecksOf = (guardId: GuardId): readonly CheckId[] =>
  Object.freeze(
    CHECK_IDS.filter(
      (id) =>
        guardPrefixOf(id) === guardPrefixOf(guardId) && CHECK_CONTRACTS[id].role === 'BLOCKING_PRE_DELIVERY',
    ).sort(),
  );

/** A guard requires every blocking check that bears its number. The style check is required by none. */
export const GUARD_REQUIRED_CHECKS = Object.freeze(
  Object.fromEntries(GUARD_IDS.map((id) => [id, blockingChecksOf(id)])) as Record<
    GuardId,
    readonly CheckId[]
  >,
);
