// What the gate does with every check that the registries tie to one action. The plan never narrows the
// registry: a check that can't be judged gets a row that says so and why, and is never taken for green.
import { isRecord } from '../../shared/values.ts';
import { refuseAdmission } from '../records/control-core-error.ts';
import { ZERO_DIGEST } from '../records/digests.ts';
import { HASH_PROFILE_IDS, hashWithProfile } from '../records/hash-profiles.ts';
import { deepFreezeExactJson } from '../records/inert-record.ts';
import { isBoolean, isTextList } from '../reports/facts.ts';
import { actionSuffix, byName, isFrozenRecord } from '../truthfulness/reference-forms.ts';
import { isGateRevision } from './action-identity.ts';
import type {
  ActionEnvelope,
  Applicability,
  ContentOrigin,
  EvaluationPlan,
  NotPlannedReason,
  PlanRow,
} from './record-types.ts';

/** The guard and the checks of an answer's words; both empty for a change or a step. */
type Selection = Readonly<{
  /**
   * Must equal the envelope's `routeBindingId`, or the plan is refused.
   */
  routeBindingId: string;
  guardRefs: readonly string[];
  /**
   * Unlike the guards, these are not sorted or freed of duplicates here: they must arrive strictly
   * ascending.
   */
  checkRefs: readonly string[];
}>;

type Link = Readonly<{
  guardRef: string;
  checkRef: string;
  /**
   * Every slot named here must be available before the check is required.
   */
  slotNames: readonly string[];
  actionTypes: readonly string[];
  ruleRefs: readonly string[];
}>;

export type PlanEvidence = Readonly<{
  /**
   * May hold links for other actions too; the plan filters them by action type, but the shape of
   * each one is checked.
   */
  links: readonly Link[];
  /** By slot name: which evidence the gate can produce for this action. */
  availability: Readonly<Record<string, boolean>>;
  /**
   * Bare ids, without the `@` revision and `#` hash that a guard's identity carries.
   */
  disabledGuardIds: readonly string[];
  /** The gate's own observation, never the producer's word. */
  producerBlueprint: boolean;
}>;

const IDENTITY_REF = /^[A-Z][A-Z0-9_]*(?:-[A-Z0-9_]+)*@[1-9][0-9]{0,9}(?:\.[0-9]{1,3})?#[a-f0-9]{64}$/;
/**
 * Accepts `G01_` to `G12_` with a name behind it; `G00_` and `G13_` fail. A further guard number
 * needs a wider pattern, or switching it off would refuse the plan.
 */
const GUARD_ID = /^G(?:0[1-9]|1[0-2])_[A-Z_]+$/;
const SET_MAX = 64;
/**
 * `USER_AUTHORED_TEXT` is absent, so an answer with that origin is refused by `checkRow`.
 */
const JUDGED_ORIGINS: readonly ContentOrigin[] = [
  'APPLICATION_STATUS',
  'CODE_OWNED_DETERMINISTIC_TEMPLATE',
  'ENGINE_OUTPUT',
];

const REQUIRED: Applicability = {
  applicability: 'REQUIRED',
  applicabilityReason: 'ADMITTED_REGISTRY_REQUIREMENT',
  deliveryGateRole: 'BLOCKING',
};
const ADVISORY: Applicability = {
  applicability: 'ADVISORY',
  applicabilityReason: 'ADVISORY_BY_CHECK_SEMANTICS',
  deliveryGateRole: 'ADVISORY',
};
const notJudged = (applicabilityReason: NotPlannedReason): Applicability => ({
  applicability: 'NOT_JUDGED',
  applicabilityReason,
  deliveryGateRole: 'NONE',
});

const isIdentityRef = (value: unknown) => typeof value === 'string' && IDENTITY_REF.test(value);
/**
 * Needs a checked identity: without an `@`, `indexOf` gives -1 and the last letter would be cut
 * off.
 */
const idOf = (identityRef: string) => identityRef.slice(0, identityRef.indexOf('@'));
/**
 * The default sort and the `>` in `assertIdentitySet` both compare by code unit, so what leaves
 * here meets that check's order. Duplicates must go, as equal neighbours fail it.
 */
const sortedSet = (refs: readonly string[]) => [...new Set(refs)].sort();

/**
 * Of the rules just the list itself is tested here. Their identities are checked later, once the
 * links for this action are merged.
 */
const isLink = (link: unknown) =>
  isRecord(link) &&
  isIdentityRef(link.checkRef) &&
  isIdentityRef(link.guardRef) &&
  Array.isArray(link.ruleRefs) &&
  isTextList(link.slotNames) &&
  isTextList(link.actionTypes);

function assertEvidence(evidence: PlanEvidence): void {
  const refuse = (message: string) => refuseAdmission('PLAN_EVIDENCE_INPUT_INVALID', message);
  if (!isRecord(evidence) || !Array.isArray(evidence.links) || !isRecord(evidence.availability))
    refuse('A plan requires the evidence links of the bundle and the evidence availability of the turn.');
  const { links, availability, disabledGuardIds, producerBlueprint } = evidence;
  if (!links.every(isLink))
    refuse('An evidence link names one check, one guard, its slots, its actions and its rules.');
  if (!Object.values(availability).every(isBoolean))
    refuse('Evidence availability is a record of booleans by slot name.');
  if (!isTextList(disabledGuardIds) || !disabledGuardIds.every((id) => GUARD_ID.test(id)))
    refuse('The switched-off guards are a list of guard ids.');
  if (!isBoolean(producerBlueprint))
    refuse("The plan needs the door's word on whether a producer blueprint is at hand.");
}

/**
 * The first entry is compared with the empty string, each later one with its neighbour. The strict
 * `>` refuses duplicates as well as a wrong order, and a set of 65 is refused like an empty one.
 */
function assertIdentitySet(refs: readonly string[], name: 'Guard' | 'Check' | 'Rule'): void {
  const ascending = refs.every((ref, index) => isIdentityRef(ref) && ref > (refs[index - 1] ?? ''));
  if (!ascending || refs.length === 0 || refs.length > SET_MAX)
    refuseAdmission(`PLAN_${name.toUpperCase()}_SET_INVALID`, `${name} identities are missing or unsorted.`);
}

function checkRow(
  { actionType, contentOrigin }: ActionEnvelope,
  evidence: PlanEvidence,
  isStyle: boolean,
): Applicability {
  // This comes first, so for an action other than an answer neither the blueprint nor the origin
  // is looked at.
  if (actionType !== 'ANSWER_USER') return notJudged('ACTION_TYPE_UNSUPPORTED_UNTIL_M2_7');
  if (contentOrigin === 'ENGINE_OUTPUT' && !evidence.producerBlueprint)
    return notJudged('MATERIAL_UNAVAILABLE_NO_PRODUCER_BLUEPRINT');
  // An origin that the gate doesn't know is a reason to refuse the plan, never to skip the judgement.
  if (!JUDGED_ORIGINS.includes(contentOrigin))
    refuseAdmission('PLAN_CONTENT_ORIGIN_UNSUPPORTED', 'Unknown content origin cannot be planned.', {
      contentOrigin,
    });
  return isStyle ? ADVISORY : REQUIRED;
}

/**
 * A slot missing from the record counts as unavailable, because only `true` passes. With slots `a`
 * and `b` and the availability `{ a: true }`, the check is not judged.
 */
const evidenceRow = ({ slotNames }: Link, { availability }: PlanEvidence): Applicability =>
  slotNames.every((slot) => availability[slot] === true)
    ? REQUIRED
    : notJudged('EVIDENCE_NOT_PRODUCED_FOR_THIS_TURN');

/**
 * Rows are keyed by the id before the `@`, so two revisions of one check collide, as do a route
 * check and a link naming the same check. Sorting first keeps the order of the keys independent of
 * the order of the inputs.
 */
function rowsById(rows: readonly PlanRow[]): EvaluationPlan['checkRows'] {
  const byId: Record<string, PlanRow> = {};
  for (const [checkId, row] of rows.map((row) => [idOf(row.checkIdentityRef), row] as const).sort(byName)) {
    if (byId[checkId])
      refuseAdmission('PLAN_CHECK_DUPLICATE', 'One check id cannot occupy two plan rows.', { checkId });
    byId[checkId] = row;
  }
  return byId;
}

/**
 * Validates its inputs, picks the links for the action, merges guards and rules, then gives each
 * check one row and hashes the result. `idOf` and the rows rely on the identity checks that run
 * before them.
 */
export function deriveEvaluationPlan(
  selection: Selection,
  routeRuleRefs: readonly string[],
  envelope: ActionEnvelope,
  evaluationPlanRevision: number,
  styleCheckId: string,
  evidence: PlanEvidence,
): EvaluationPlan {
  if (!isFrozenRecord(selection) || !isFrozenRecord(envelope) || envelope.kind !== 'ACTION_ENVELOPE')
    refuseAdmission('PLAN_INPUT_INVALID', 'A plan requires one verified selection and one pinned envelope.');
  if (!isGateRevision(evaluationPlanRevision))
    refuseAdmission('PLAN_REVISION_INVALID', 'Evaluation plan revision must be positive.');
  if (typeof styleCheckId !== 'string' || styleCheckId === '')
    refuseAdmission(
      'PLAN_STYLE_CHECK_ID_INVALID',
      'A plan needs the advisory check id from the check adapter.',
    );
  const { routeBindingId, actionRef } = envelope;
  if (selection.routeBindingId !== routeBindingId)
    refuseAdmission('PLAN_SELECTION_ROUTE_MISMATCH', 'Selection and envelope describe different routes.');
  assertEvidence(evidence);

  const links = evidence.links.filter((link) => link.actionTypes.includes(envelope.actionType));
  const routeChecks: readonly string[] = Array.isArray(selection.checkRefs) ? selection.checkRefs : [];
  // An empty plan would read as "nothing to judge" where it means "this door judges nothing here".
  if (routeChecks.length + links.length === 0)
    refuseAdmission(
      'PLAN_ROUTE_NOT_JUDGED',
      'This route selects no G11 check and no evidence guard judges its action.',
      { routeBindingId },
    );
  // Switched-off guards stay in this list; being off shows in the rows of their checks.
  const guardRefs = sortedSet([...selection.guardRefs, ...links.map((link) => link.guardRef)]);
  const ruleRefs = sortedSet([...routeRuleRefs, ...links.flatMap((link) => link.ruleRefs)]);
  assertIdentitySet(guardRefs, 'Guard');
  // A plan may rest on evidence links alone. `assertIdentitySet` refuses an empty set, so it must
  // be skipped then.
  if (routeChecks.length > 0) assertIdentitySet(routeChecks, 'Check');
  assertIdentitySet(ruleRefs, 'Rule');

  const isOff = (guardRef: string) => evidence.disabledGuardIds.includes(idOf(guardRef));
  const off = notJudged('DISABLED_BY_USER');
  // One switched-off guard of the selection turns off all route checks, while a link follows its
  // own guard alone. Being off is tested first, so `checkRow` and its refusal of an unknown origin
  // are not reached for such a check.
  const checkRows = rowsById([
    ...routeChecks.map((checkIdentityRef) => ({
      checkIdentityRef,
      ...(selection.guardRefs.some(isOff)
        ? off
        : checkRow(envelope, evidence, idOf(checkIdentityRef) === styleCheckId)),
    })),
    ...links.map((link) => ({
      checkIdentityRef: link.checkRef,
      ...(isOff(link.guardRef) ? off : evidenceRow(link, evidence)),
    })),
  ]);

  const draft: EvaluationPlan = {
    schemaVersion: '1',
    kind: 'EVALUATION_PLAN',
    lifecycle: 'STAGING',
    evaluationPlanRef: `EVALUATION-PLAN-${actionSuffix(actionRef)}`,
    evaluationPlanRevision,
    actionRef,
    actionRevision: envelope.actionRevision,
    envelopeRef: envelope.envelopeRef,
    envelopeRevision: envelope.envelopeRevision,
    envelopeHash: envelope.envelopeHash,
    derivationPolicy: 'DERIVED_FROM_ADMITTED_REGISTRIES_ONLY',
    guardRefs,
    ruleRefs,
    checkRows,
    notJudgedPolicy: 'NOT_JUDGED_IS_WRITTEN_NEVER_GREEN',
    evaluationPlanHashProfile: HASH_PROFILE_IDS.EVALUATION_PLAN,
    evaluationPlanHash: ZERO_DIGEST,
    authorityPolicy: 'NO_ACTION_AUTHORITY',
  };
  const segments = [draft.evaluationPlanRef, evaluationPlanRevision];
  // Hashed with `ZERO_DIGEST` in the hash field, as for the envelope. The draft holds
  // `envelopeHash`, which ties the plan to that exact envelope.
  const evaluationPlanHash = hashWithProfile(HASH_PROFILE_IDS.EVALUATION_PLAN, segments, draft);
  return deepFreezeExactJson({ ...draft, evaluationPlanHash }, 'PLAN_NOT_EXACT_JSON');
}

/**
 * False also for an advisory check, one not judged, and an id without a row, so it says nothing
 * about which of these applies.
 */
export const planRequires = (plan: EvaluationPlan, checkId: string): boolean =>
  plan.checkRows[checkId]?.applicability === 'REQUIRED';
