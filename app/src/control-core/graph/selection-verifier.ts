// Derives a route's selection a second time, from the admitted registries alone, and refuses any disagreement.
import { type ErrorDetails, refuseAdmission } from '../records/control-core-error.ts';
import { frozenNullRecordOf, isRecord } from '../records/inert-record.ts';
import { isSameList, isSealedList, isSealedRecord } from '../records/sealed-values.ts';
import type { CheckId } from '../trust/guard-tables.ts';
import type { Registries } from '../trust/projection/registry-projector.ts';
import type { CompiledBundleState } from './compiled-rule-bundle.ts';
import type { RouteSelection, SelectedRoute } from './selector.ts';

const G11 = 'G11_COMMUNICATION';
const MUTATION_ACTION_TYPES = ['CREATE', 'MODIFY'];
/**
 * Compared with strict equality in this order, so the first differing field is the one reported.
 * `authorityPolicy` is absent because it has its own refusal code.
 */
const SCALAR_FIELDS = [
  'routeBindingId',
  'actionType',
  'targetRef',
  'engineId',
  'selectionPolicy',
  'applicability',
] as const;
/**
 * Compared as ordered lists, so both sides must arrive in the same order. `ruleRefs` is read from
 * a separate argument, not from the evaluated record.
 */
const SET_FIELDS = ['guardRefs', 'ruleRefs', 'checkRefs', 'sinkRefs'] as const;

interface ExpectedSelection extends RouteSelection {
  readonly ruleRefs: readonly string[];
}

/**
 * The declared `never` lets TypeScript narrow the values after a failed check, so callers need no
 * return statement behind the call.
 */
function refusePolicy(message: string, details?: ErrorDetails): never {
  refuseAdmission('CONTROL_SELECTION_POLICY_INVALID', message, details);
}

/**
 * A missing guard falls through the optional chaining into the same refusal as a malformed list.
 * An empty list is refused too, and is not read as a guard that applies to nothing.
 */
function g11Of(values: Registries) {
  const guard = values['TRUST-TARGET-GUARD-REGISTRY'].guards[G11];
  const actionTypes: unknown = guard?.semanticContract?.actionTypes;
  if (
    !Array.isArray(actionTypes) ||
    actionTypes.length === 0 ||
    actionTypes.some((type) => typeof type !== 'string')
  )
    refusePolicy('Admitted G11 guard must declare its exact action types.');
  return guard;
}

/**
 * Finds the check by its execution policy, not by a known id, then takes version and hash from the
 * check registry. None or two matches are refused, since either would leave the choice open.
 */
function advisoryCheckRef(values: Registries): string {
  const [checkId, ...others] = Object.entries(values['TRUST-TARGET-CHECK-SEMANTICS'].checks)
    .filter(([, { semanticContract }]) => {
      const { phase, enforcement } = semanticContract.executionPolicy;
      return phase === 'POST_DELIVERY' && enforcement === 'ADVISORY_ONLY';
    })
    .map(([id]) => id as CheckId);
  if (!checkId || others.length > 0)
    refusePolicy('Registry must expose exactly one post-delivery advisory G11 check.');
  const { checkVersion, checkSemanticHash } = values['TRUST-TARGET-CHECK-REGISTRY'].checks[checkId];
  return `${checkId}@${checkVersion}#${checkSemanticHash}`;
}

/**
 * Matches the full guard reference, version and hash included, so a rule bound to another version
 * of the guard does not count. Every rule is validated on the way, and one malformed rule refuses
 * the route even if it concerns a different guard.
 */
function rulesCarrying(values: Registries, guardRef: string): string[] {
  const rules = values['TRUST-TARGET-RULE-REGISTRY'].universalRules;
  if (!isRecord(rules)) refusePolicy('Admitted rule registry must expose its universal rules.');
  const carrying: string[] = [];
  for (const [ruleId, rule] of Object.entries(rules)) {
    // Checked before the reference is assembled, because a template string would turn a missing
    // version into the text "undefined".
    const declared =
      isRecord(rule) &&
      Array.isArray(rule.secondaryGuardRefs) &&
      [rule.primaryGuardRef, rule.ruleVersion, rule.sourceRuleHash].every((text) => typeof text === 'string');
    if (!declared) refusePolicy('Admitted rule must declare its exact guard binding.', { ruleId });
    // One membership test over both kinds of binding lists a rule once, even if it names the guard
    // as primary and secondary.
    if ([rule.primaryGuardRef, ...rule.secondaryGuardRefs].includes(guardRef))
      carrying.push(`${ruleId}@${rule.ruleVersion}#${rule.sourceRuleHash}`);
  }
  if (carrying.length === 0)
    refusePolicy('An applicable guard must be carried by at least one admitted rule.', { guardRef });
  return carrying;
}

/**
 * Undefined means that the guard does not judge this action. The guard is validated before that is
 * decided, so a malformed one also refuses mutation routes; the advisory check and the rules are
 * examined only when the action applies.
 */
function judgesOf(values: Registries, actionType: string) {
  const { guardVersion, guardSemanticHash, semanticContract } = g11Of(values);
  if (!semanticContract.actionTypes.includes(actionType)) return undefined;
  const guardRef = `${G11}@${guardVersion}#${guardSemanticHash}`;
  // The spread builds a new array, so the later in-place sort leaves the admitted list as it was.
  const checks = [...semanticContract.requiredCheckRefs, advisoryCheckRef(values)];
  return { guards: [guardRef], checks, rules: rulesCarrying(values, guardRef) };
}

function expectedSelection(bundle: CompiledBundleState, route: SelectedRoute): ExpectedSelection {
  const code = 'CONTROL_SELECTION_INPUT_INVALID';
  if (!isSealedRecord(bundle) || !isSealedRecord(route))
    refuseAdmission(code, 'Selection requires an admitted bundle and static route binding.');
  if (!isSealedRecord(bundle.valuesByRootId))
    refuseAdmission(code, 'Verifier requires admitted registry values.');
  const { routeBindingId, actionType, targetRef, engineId } = route;
  const judges = judgesOf(bundle.valuesByRootId, actionType);
  // Absent judges become an empty frozen list. The selector sorts its check references the same
  // way but passes rule references on in bundle order, so the bundle must already hold them
  // sorted.
  const set = (refs: string[] = []) => Object.freeze(refs.sort());
  const unjudged = MUTATION_ACTION_TYPES.includes(actionType)
    ? 'MUTATION_NOT_G11_TEXT'
    : 'MEDIA_BOUNDARY_NOT_G11_TEXT';
  return frozenNullRecordOf({
    routeBindingId,
    actionType,
    targetRef,
    engineId,
    guardRefs: set(judges?.guards),
    ruleRefs: set(judges?.rules),
    checkRefs: set(judges?.checks),
    sinkRefs: set([targetRef]),
    selectionPolicy: 'ACTION_ROUTED_ENGINE_INVARIANT',
    applicability: judges ? 'G11_TEXT_ACTION' : unjudged,
    authorityPolicy: 'NO_ACTION_AUTHORITY',
  });
}

export function verifySelection(
  bundle: CompiledBundleState,
  route: SelectedRoute,
  evaluated: RouteSelection,
  evaluatedRuleRefs: readonly string[],
): ExpectedSelection {
  // Derived before the evaluated selection is looked at, so a bad bundle, route or registry is
  // reported first. This derived record, with its rules, is also what the caller gets back.
  const expected = expectedSelection(bundle, route);
  const invalid = 'CONTROL_SELECTION_EVALUATED_INVALID';
  if (!isSealedRecord(evaluated)) refuseAdmission(invalid, 'Evaluated selection must be one frozen record.');
  if (!isSealedList(evaluatedRuleRefs))
    refuseAdmission(invalid, 'Evaluated rule set must be one frozen list.');
  const differs = (field: string, message: string) =>
    refuseAdmission('CONTROL_SELECTION_MISMATCH', message, { field, routeBindingId: route.routeBindingId });
  for (const field of SCALAR_FIELDS)
    if (evaluated[field] !== expected[field])
      differs(field, 'Evaluated selection differs from independent expectation.');
  for (const field of SET_FIELDS) {
    const set = field === 'ruleRefs' ? evaluatedRuleRefs : evaluated[field];
    // The size test catches duplicates that both sides share: two equal lists holding the same
    // reference twice have length 2 but a set size of 1.
    if (!isSameList(set, expected[field]) || new Set(set).size !== set.length)
      differs(field, 'Evaluated selection set differs from independent expectation.');
  }
  if (evaluated.authorityPolicy !== 'NO_ACTION_AUTHORITY')
    refuseAdmission('CONTROL_SELECTION_AUTHORITY_INVALID', 'Selection cannot grant action authority.');
  return expected;
}
