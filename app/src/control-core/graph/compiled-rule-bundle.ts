// Proves that the five registries agree with each other and with the running code, and derives the links
// that every judgement reads. Registries that disagree anywhere are refused as a whole.
import { refuseAdmission } from '../records/control-core-error.ts';
import { exactOwnKeys, frozenNullRecordOf, isRecord } from '../records/inert-record.ts';
import { createHandOver, isSameList, isSealedRecord } from '../records/sealed-values.ts';
import { CHECK_IDS, type CheckId, GUARD_IDS, type GuardId } from '../trust/guard-tables.ts';
import { bindingRefOf } from '../trust/projection/check-registries.ts';
import {
  bindingManifests,
  checkRefsOf,
  guardRefsOf,
  type Registries,
} from '../trust/projection/registry-projector.ts';
import type { SchemaCapability } from '../trust/schema-capability-state.ts';
import { CATALOG_REVISION, CORE_ITEM_COUNT } from '../trust/trust-root-catalog.ts';
import { TARGET_IDS } from '../trust/trust-root-identities.ts';
import type { ControlGraphState } from './control-graph-admission.ts';
import { EVIDENCE_GUARD_CHECKS } from './evidence-checks.ts';

export { EVIDENCE_CHECKS, EVIDENCE_GUARD_CHECKS } from './evidence-checks.ts';

const SEMANTICS = 'TRUST-TARGET-CHECK-SEMANTICS';
const BINDINGS = 'TRUST-TARGET-CHECK-BINDINGS';
const CHECKS = 'TRUST-TARGET-CHECK-REGISTRY';
const GUARDS = 'TRUST-TARGET-GUARD-REGISTRY';
const RULES = 'TRUST-TARGET-RULE-REGISTRY';

const G11 = 'G11_COMMUNICATION';
/**
 * These two must match both the guard registry and the semantic source, or g11LinksOf refuses. The
 * style check below is linked separately and is not part of that comparison.
 */
const G11_BLOCKING_CHECKS = ['CHECK-G11-FACTUAL-INTEGRITY', 'CHECK-G11-REPORT-INTEGRITY'] as const;
const G11_STYLE_CHECK = 'CHECK-G11-DELIVERY-STYLE';
/** The answer, a proposed change to a file, a step before it runs. */
const DOOR_ACTION_TYPES = ['ANSWER_USER', 'CREATE', 'MODIFY', 'EXECUTE'];

/**
 * One link joins one guard to one of its checks. A guard with two checks would yield two links
 * with the same guardRef, actionTypes and ruleRefs.
 */
export interface EvidenceLink {
  readonly guardId: GuardId;
  readonly guardRef: string;
  readonly checkId: CheckId;
  readonly checkRef: string;
  /** The kinds of evidence record that the check reads, sorted. */
  readonly slotNames: readonly string[];
  readonly actionTypes: readonly string[];
  readonly ruleRefs: readonly string[];
}

/**
 * What the holder of a receipt gets back: the derived links, plus the registries and the schema
 * capability passed on from the graph.
 */
export interface CompiledBundleState {
  readonly closure: ReturnType<typeof provenClosure>;
  readonly evidenceLinks: readonly EvidenceLink[];
  readonly g11Links: ReturnType<typeof g11LinksOf>;
  readonly roots: ReturnType<typeof g11RuntimeRoots>;
  readonly schemaCapability: SchemaCapability;
  readonly valuesByRootId: Registries;
}

/**
 * Maps plain ids to the exact reference strings derived from the admitted registries, so that
 * later comparisons are made on those strings and not on bare ids.
 */
interface ExactRefs {
  readonly checks: Readonly<Record<CheckId, string>>;
  readonly guards: Readonly<Record<GuardId, string>>;
}

/**
 * Keeps the full state behind the receipt: compileRuleBundle puts it in, consumeCompiledRuleBundle
 * takes it out, and a receipt that is unknown or already used is refused.
 */
const STATES = createHandOver<CompiledBundleState>(
  'CONTROL_BUNDLE_RECEIPT_INVALID',
  'Compiled bundle receipt is unknown or already consumed.',
);

/**
 * Refuses a map that is not sealed before looking at its keys, so the key set just proved cannot
 * change afterwards. A missing key and an extra one are refused alike.
 */
function exactKeys(map: unknown, keys: readonly string[], code: string): void {
  if (!isSealedRecord(map)) refuseAdmission(code, 'Bundle map is not frozen.');
  if (!exactOwnKeys(map, keys))
    refuseAdmission(code, 'Bundle map has missing, extra, or unknown identities.');
}

/**
 * Walks each check through its semantics, binding and registry entries. The key sets are proved
 * first, since the loop indexes all three maps without testing for a missing entry.
 */
function assertCheckLinks(values: Registries): void {
  exactKeys(values[SEMANTICS].checks, CHECK_IDS, 'CONTROL_BUNDLE_CHECK_SET_MISMATCH');
  exactKeys(values[CHECKS].checks, CHECK_IDS, 'CONTROL_BUNDLE_CHECK_SET_MISMATCH');
  exactKeys(values[BINDINGS].bindings, CHECK_IDS.map(bindingRefOf), 'CONTROL_BUNDLE_BINDING_SET_MISMATCH');
  for (const checkId of CHECK_IDS) {
    const { checkSemanticHash } = values[SEMANTICS].checks[checkId];
    const check = values[CHECKS].checks[checkId];
    const binding = values[BINDINGS].bindings[bindingRefOf(checkId)];
    // The semantic hash must be the same in all three places, and the check must name its binding
    // by reference, version and hash. If a check says bindingVersion 2 while its binding says 1,
    // `linked` is false even though the hashes agree.
    const linked =
      binding.checkRef === checkId &&
      binding.checkVersion === check.checkVersion &&
      binding.checkSemanticHash === checkSemanticHash &&
      check.checkSemanticHash === checkSemanticHash &&
      check.bindingRef === bindingRefOf(checkId) &&
      check.bindingVersion === binding.bindingVersion &&
      check.bindingHash === binding.bindingHash;
    if (!linked)
      refuseAdmission(
        'CONTROL_BUNDLE_CHECK_LINK_MISMATCH',
        'Check semantic, binding, and registry identities diverge.',
        { checkId },
      );
  }
}

/**
 * Works in two steps: the bindings must first agree among themselves on four hashes, then those
 * hashes must equal the ones bindingManifests gives now.
 */
function provenClosure(values: Registries) {
  const code = 'CONTROL_BUNDLE_CLOSURE_MISMATCH';
  const bindings = Object.values(values[BINDINGS].bindings);
  // The Set collapses equal hashes. Bindings with a, a, a leave `first` = a and no others, which
  // passes; a, a, b leave b over and are refused; no bindings at all leave `first` undefined and
  // are refused too.
  const shared = (field: keyof (typeof bindings)[number] & `${string}Hash`): string => {
    const [first, ...others] = new Set(bindings.map((binding) => binding[field]));
    return first && others.length === 0
      ? first
      : refuseAdmission(code, 'G11 check bindings must share one exact static code closure.');
  };
  // The comparison below goes by position, so these fields must stay in the same order as the list
  // taken from `now`.
  const closure = frozenNullRecordOf({
    codeClosureManifestHash: shared('codeClosureManifestHash'),
    dependencyManifestHash: shared('dependencyManifestHash'),
    runtimeAbiHash: shared('runtimeAbiHash'),
    resourceLimitsHash: shared('resourceLimitsHash'),
  });
  const now = bindingManifests();
  if (
    !isSameList(Object.values(closure), [
      now.codeClosureHash,
      now.dependencyHash,
      now.runtimeAbiHash,
      now.resourceLimitsHash,
    ])
  )
    refuseAdmission(code, 'G11 binding manifests do not match the current code-owned executor closure.');
  return closure;
}

/**
 * The number of rules is checked first, then each guard and check reference a rule names. Matching
 * is on the exact reference string, so a rule that points to another form of a known guard is
 * refused.
 */
function assertRuleLinks(values: Registries, refs: ExactRefs): void {
  const rules = Object.entries(values[RULES].universalRules);
  if (rules.length !== CORE_ITEM_COUNT)
    refuseAdmission('CONTROL_BUNDLE_RULE_SET_MISMATCH', 'Core rule set must be complete.');
  const [guardRefs, checkRefs] = [Object.values(refs.guards), Object.values(refs.checks)];
  for (const [ruleId, rule] of rules) {
    // `every` accepts an empty list, so a rule without secondary guards or required checks still
    // passes if its primary guard is known.
    const known =
      [rule.primaryGuardRef, ...rule.secondaryGuardRefs].every((ref) => guardRefs.includes(ref)) &&
      rule.requiredCheckRefs.every((ref) => checkRefs.includes(ref));
    if (!known)
      refuseAdmission(
        'CONTROL_BUNDLE_RULE_LINK_MISMATCH',
        'Rule references an unknown exact Guard or Check identity.',
        { ruleId },
      );
  }
}

/** A rule's primary guard and its secondary ones carry it alike. */
const ruleRefsForGuard = (values: Registries, guardRef: string): readonly string[] =>
  Object.freeze(
    Object.entries(values[RULES].universalRules)
      .filter(([, rule]) => rule.primaryGuardRef === guardRef || rule.secondaryGuardRefs.includes(guardRef))
      .map(([ruleId, rule]) => `${ruleId}@${rule.ruleVersion}#${rule.sourceRuleHash}`)
      .sort(),
  );

/**
 * Compares two sources separately: the guard registry, which lists check references, and the
 * semantic source, which lists check ids. Agreement with only one of them is not enough.
 */
function g11LinksOf({ valuesByRootId: values, semanticSource }: ControlGraphState, refs: ExactRefs) {
  const blockingCheckRefs = Object.freeze(G11_BLOCKING_CHECKS.map((checkId) => refs.checks[checkId]));
  if (
    !isSameList(values[GUARDS].guards[G11].semanticContract.requiredCheckRefs, blockingCheckRefs) ||
    !isSameList(semanticSource.guardSemantics[G11].requiredCheckIds, G11_BLOCKING_CHECKS)
  )
    refuseAdmission('CONTROL_BUNDLE_G11_LINK_MISMATCH', 'G11 must bind exactly its two blocking checks.');
  const guardRef = refs.guards[G11];
  return frozenNullRecordOf({
    guardRef,
    ruleRefs: ruleRefsForGuard(values, guardRef),
    blockingCheckRefs,
    styleCheckRef: refs.checks[G11_STYLE_CHECK],
  });
}

/**
 * G11 is excluded by type because its links have another shape and come from g11LinksOf. For other
 * guards, the code-owned check list is held against the registry before any link is returned.
 */
function evidenceLinksOf(
  values: Registries,
  refs: ExactRefs,
  guardId: Exclude<GuardId, typeof G11>,
): EvidenceLink[] {
  const checkIds = EVIDENCE_GUARD_CHECKS[guardId];
  const { requiredCheckRefs, actionTypes } = values[GUARDS].guards[guardId].semanticContract;
  return checkIds.map((checkId) => {
    const { executionPolicy, inputSlots } = values[SEMANTICS].checks[checkId].semanticContract;
    // Equal length together with `includes` for each id rules out extra requirements: if the code
    // lists one check and the registry requires two, 2 ≠ 1 and the guard is refused. A single
    // action type from DOOR_ACTION_TYPES is enough, whatever else the guard judges.
    const proven =
      requiredCheckRefs.length === checkIds.length &&
      requiredCheckRefs.includes(refs.checks[checkId]) &&
      actionTypes.some((type) => DOOR_ACTION_TYPES.includes(type)) &&
      executionPolicy.phase === 'PRE_DELIVERY' &&
      executionPolicy.enforcement === 'BLOCKING';
    if (!proven)
      refuseAdmission(
        'CONTROL_BUNDLE_EVIDENCE_LINK_MISMATCH',
        'An evidence guard must require exactly its blocking pre-delivery check and judge an action of a door.',
        { guardId, checkId },
      );
    // The lists are new arrays before they are sorted or frozen, so building a link does not touch
    // the registry. Sorting makes slotNames independent of the order in which the slots were
    // declared.
    return frozenNullRecordOf({
      guardId,
      guardRef: refs.guards[guardId],
      checkId,
      checkRef: refs.checks[checkId],
      slotNames: Object.freeze(Object.keys(inputSlots).sort()),
      actionTypes: Object.freeze([...actionTypes]),
      ruleRefs: ruleRefsForGuard(values, refs.guards[guardId]),
    });
  });
}

/**
 * Computes no hash of its own but reuses those already in the graph and the closure. The style
 * projector is tied to the semantic hash of its one check, while the report projector is tied to
 * the whole check registry.
 */
const g11RuntimeRoots = ({ wholeHashes, valuesByRootId }: ControlGraphState, codeClosureHash: string) =>
  frozenNullRecordOf({
    materialAssemblerRef: 'ASSEMBLER-G11-MATERIAL',
    materialAssemblerVersion: 1,
    materialAssemblerHash: wholeHashes[BINDINGS],
    reportProjectorRef: 'PROJECTOR-G11-REPORT',
    reportProjectorVersion: 1,
    reportProjectorHash: wholeHashes[CHECKS],
    styleProjectorRef: 'PROJECTOR-G11-STYLE',
    styleProjectorVersion: 1,
    styleProjectorHash: valuesByRootId[CHECKS].checks[G11_STYLE_CHECK].checkSemanticHash,
    evidenceResolverRef: 'RESOLVER-G11-EVIDENCE',
    evidenceResolverVersion: 1,
    evidenceResolverHash: codeClosureHash,
  });

/**
 * The steps build on each other: key sets, check links, code closure, exact references, then the
 * rule and guard links that use those references. A refusal at any step throws before a receipt
 * exists, so no partly proven bundle can be consumed.
 */
export function compileRuleBundle(graph: ControlGraphState) {
  if (!isSealedRecord(graph) || !isRecord(graph.admissionPin) || !isRecord(graph.schemaCapability))
    refuseAdmission(
      'CONTROL_BUNDLE_GRAPH_STATE_INVALID',
      'Compiled bundle requires one admitted frozen graph state.',
    );
  const { valuesByRootId: values, schemaCapability, admissionPinHash } = graph;
  // Must come before the link checks, which index the registries by root id and would otherwise
  // fail on a missing one with a plain TypeError.
  exactKeys(values, TARGET_IDS, 'CONTROL_BUNDLE_TARGET_SET_MISMATCH');
  assertCheckLinks(values);
  const closure = provenClosure(values);
  const refs = { checks: checkRefsOf(values[CHECKS].checks), guards: guardRefsOf(values[GUARDS].guards) };
  assertRuleLinks(values, refs);
  const g11Links = g11LinksOf(graph, refs);
  // G11 contributes an empty list, which flatMap drops. The remaining links follow the order of
  // GUARD_IDS and, within a guard, of its check list.
  const evidenceLinks = Object.freeze(
    GUARD_IDS.flatMap((id) => (id === G11 ? [] : evidenceLinksOf(values, refs, id))),
  );
  const roots = g11RuntimeRoots(graph, closure.codeClosureManifestHash);
  // Holds only counts, revisions and a hash for the caller to see; the links and registries stay
  // behind it in STATES.
  const receipt = frozenNullRecordOf({
    receiptKind: 'COMPILED_RULE_BUNDLE_RECEIPT',
    catalogRevision: CATALOG_REVISION,
    admissionPinHash,
    checkCount: CHECK_IDS.length,
    ruleCount: CORE_ITEM_COUNT,
    authorityScope: 'NO_ACTION_AUTHORITY',
  });
  return STATES.put(
    receipt,
    frozenNullRecordOf({ closure, evidenceLinks, g11Links, roots, schemaCapability, valuesByRootId: values }),
  );
}

/**
 * Hands the state over once: a second call with the same receipt is refused, so whoever takes it
 * must pass the state on itself.
 */
export const consumeCompiledRuleBundle = (
  receipt: ReturnType<typeof compileRuleBundle>,
): CompiledBundleState => STATES.take(receipt);
