/*
 * Tests the records at both ends of a decision: the envelope and plan it starts from, and the
 * verdict computed over its rows. planFor builds a plan for a route under a test lease, and a case
 * overrides just the piece of evidence it's about. Envelopes and plans that can't be built must
 * throw an admission error with a given code, while verdictFor returns its answer as a value. The
 * table of evidence checks is also held against the links in the leased registry. No judge is run
 * here.
 */
import { expect, test } from 'vitest';
import { leasedEvidenceLinks, leasedRuleRefs, selectAndVerifyLeasedRoute } from '../graph/snapshot-loader.ts';
import { getRouteBinding, listRouteBindings, type RouteBinding } from '../routes/route-catalog.ts';
import { testCapability } from '../testing/graph.ts';
import { testLease } from '../testing/lease.ts';
import { assertActionEnvelope, assertEvaluationPlan } from '../trust/schema-capability-state.ts';
import { buildActionEnvelope } from './action-envelope.ts';
import { deriveEvaluationPlan, type PlanEvidence } from './evaluation-plan.ts';
import { CHECK_BY_OUTCOME } from './evidence-checks.ts';
import { verdictFor } from './gate-records.ts';
import type { CheckOutcomeRow, Decision } from './record-types.ts';

/**
 * A valid base that the cases spread their own fields over, so each refusal comes from the field
 * that was changed.
 */
const FIELDS = { actionRef: 'ACTION-A', actionRevision: 1, envelopeRevision: 1 };
const STYLE = 'CHECK-G11-DELIVERY-STYLE';
const route = (name: string) => getRouteBinding(`ROUTE-BINDING-${name}-V1`);
const ANSWER = route('CLAUDE-CLI-ANSWER');
/**
 * Matches by name and code, which leaves the wording of messages free to change.
 */
const refusal = (code: string) => expect.objectContaining({ name: 'AdmissionError', code });

/**
 * envelopeOf is separate from binding so that a case can pair the selection of one route with the
 * envelope of another; by default the two agree.
 */
function planFor(binding: RouteBinding, evidence: Partial<PlanEvidence> = {}, envelopeOf = binding) {
  const lease = testLease();
  return deriveEvaluationPlan(
    selectAndVerifyLeasedRoute(lease, binding),
    leasedRuleRefs(lease, binding),
    buildActionEnvelope(envelopeOf, FIELDS),
    1,
    STYLE,
    {
      links: leasedEvidenceLinks(lease),
      availability: {},
      disabledGuardIds: [],
      producerBlueprint: true,
      ...evidence,
    },
  );
}

test('every route with a text gets an envelope and a plan that their schemas admit', () => {
  // Routes without a contentKind are left out because they can't have a text envelope; FAL-IMAGE
  // is refused for that below.
  for (const binding of listRouteBindings().filter(({ contentKind }) => contentKind)) {
    assertActionEnvelope(testCapability(), buildActionEnvelope(binding, FIELDS));
    assertEvaluationPlan(testCapability(), planFor(binding));
  }
});

test('each of the 28 checks is handed exactly the records that the registry names for it', () => {
  // Only this side is sorted, so the registry's slotNames must already be in sorted order to
  // compare equal.
  const handed = Object.values(CHECK_BY_OUTCOME).map(({ checkId, inputs }) => [
    checkId,
    Object.values(inputs).sort(),
  ]);
  const named = leasedEvidenceLinks(testLease()).map(({ checkId, slotNames }) => [checkId, slotNames]);
  // Counted on the list, because fromEntries in the next step would fold links with the same
  // checkId into one.
  expect(named).toHaveLength(28);
  expect(Object.fromEntries(handed)).toEqual(Object.fromEntries(named));
});

test.each([
  ['GPT-API-TOOL-FINAL', 'ENGINE_OUTPUT', 'ENGINE-GPT'],
  ['APPLICATION-CONTROLLED-COMMAND-DISPATCH', 'ENGINE_OUTPUT', null],
  ['FAL-VIDEO-STUB', 'APPLICATION_STATUS', null],
])('the origin on %s is the route’s, whatever the caller says', (name, contentOrigin, engineRef) => {
  // USER_AUTHORED_TEXT is the expected origin of none of the routes above, so a builder that
  // copied the caller's field would fail each case.
  const fields = { ...FIELDS, contentOrigin: 'USER_AUTHORED_TEXT' };
  expect(buildActionEnvelope(route(name), fields)).toMatchObject({ contentOrigin, engineRef });
});

// The spread copy of ANSWER has the same fields but isn't frozen, and is refused; the frozen copy
// in the planning test gets past the envelope. padEnd makes a reference of 193 characters in all,
// and 2 ** 31 is 2147483648, one more than a signed 32-bit integer holds.
test.each([
  ['ROUTE_INVALID', { ...ANSWER }, {}],
  ['ROUTE_HAS_NO_TEXT_PAYLOAD', route('FAL-IMAGE'), {}],
  ['ACTION_REF_INVALID', ANSWER, { actionRef: 'ACTION-'.padEnd(193, 'A') }],
  ['ACTION_REF_INVALID', ANSWER, { actionRef: 'ACTION-a' }],
  ['ACTION_REVISION_INVALID', ANSWER, { actionRevision: 1.5, envelopeRevision: 0 }],
  ['REVISION_INVALID', ANSWER, { envelopeRevision: 2 ** 31 }],
])('an envelope is refused with %s (%#)', (code, binding, fields) => {
  expect(() => buildActionEnvelope(binding, { ...FIELDS, ...fields })).toThrow(refusal(`ENVELOPE_${code}`));
});

// The fourth case shows the order of reasons: with no blueprint and the guard disabled, the row
// reads DISABLED_BY_USER. ANSWER-FIRST needs two slots, so the trace alone still leaves it without
// evidence.
test.each<[string, Partial<PlanEvidence>, string]>([
  [STYLE, {}, 'ADVISORY_BY_CHECK_SEMANTICS'],
  ['CHECK-G11-FACTUAL-INTEGRITY', {}, 'ADMITTED_REGISTRY_REQUIREMENT'],
  [STYLE, { producerBlueprint: false }, 'MATERIAL_UNAVAILABLE_NO_PRODUCER_BLUEPRINT'],
  [STYLE, { producerBlueprint: false, disabledGuardIds: ['G11_COMMUNICATION'] }, 'DISABLED_BY_USER'],
  [
    'CHECK-G01-ANSWER-FIRST',
    { availability: { EXECUTION_TRACE: true } },
    'EVIDENCE_NOT_PRODUCED_FOR_THIS_TURN',
  ],
  [
    'CHECK-G01-ANSWER-FIRST',
    { availability: { EXECUTION_TRACE: true, INTENT_REPORT: true } },
    'ADMITTED_REGISTRY_REQUIREMENT',
  ],
  ['CHECK-G01-ANSWER-FIRST', { disabledGuardIds: ['G01_INTENT_TASK_STATE'] }, 'DISABLED_BY_USER'],
])('the row of %s with %j reads %s', (checkId, evidence, reason) => {
  const plan = planFor(ANSWER, evidence);
  expect(plan.checkRows[checkId]?.applicabilityReason).toBe(reason);
  // The left side isn't sorted, so this also requires the plan to keep its rows in key order.
  // Missing evidence or a disabled guard changes a reason, but never removes a row.
  expect(Object.keys(plan.checkRows)).toEqual(Object.keys(planFor(ANSWER).checkRows).sort());
});

test('what can’t be planned is refused, never planned as nothing', () => {
  const links = leasedEvidenceLinks(testLease());
  // The freeze is needed for this case to reach the planner; a plain spread copy is refused
  // earlier, as ENVELOPE_ROUTE_INVALID.
  const byPerson = Object.freeze({ ...ANSWER, producerKind: 'USER' as const });
  expect(() => planFor(route('CLAUDE-CLI-EDIT-PROPOSAL'), { links: [] })).toThrow(
    refusal('PLAN_ROUTE_NOT_JUDGED'),
  );
  expect(() => planFor(ANSWER, {}, route('CODEX-APP-SERVER-ANSWER'))).toThrow(
    refusal('PLAN_SELECTION_ROUTE_MISMATCH'),
  );
  expect(() => planFor(ANSWER, {}, byPerson)).toThrow(refusal('PLAN_CONTENT_ORIGIN_UNSUPPORTED'));
  expect(() => planFor(ANSWER, { links: [...links, ...links] })).toThrow(refusal('PLAN_CHECK_DUPLICATE'));
  // A guard id must be known in full, like G11_COMMUNICATION. A shortened one is refused instead
  // of being ignored, which would leave the guard on without a word.
  expect(() => planFor(ANSWER, { disabledGuardIds: ['G11'] })).toThrow(
    refusal('PLAN_EVIDENCE_INPUT_INVALID'),
  );
});

const UNSUPPORTED = 'REASON-G11-FACTUAL-EVIDENCE-REQUIRED';

// In each row the first item is the decision and the rest are its reason codes. A null decision
// doesn't deny, a red row denies without listing its reason as held, and two yellow rows with C, B
// and B give B, C once each.
test.each<[[Decision | null, ...string[]][], string, string[]]>([
  [[['GREEN', 'NOTE'], [null]], 'COMMIT_ALLOWED', []],
  [[['RED', 'A']], 'COMMIT_DENIED', []],
  [
    [
      ['RED', 'A'],
      ['YELLOW', 'C', 'B'],
      ['YELLOW', 'B'],
    ],
    'COMMIT_DENIED',
    ['B', 'C'],
  ],
  [[['GREEN', UNSUPPORTED]], 'COMMIT_DENIED', [UNSUPPORTED]],
])('the verdict over %j', (colours, commitDisposition, heldReasonCodes) => {
  // verdictFor reads the values and not the keys, so an index will do as the check id, and the
  // cast covers fields it doesn't touch.
  const rows = colours.map(([decision, ...reasonCodes], index) => [
    index,
    { decision, reasonCodes } as Partial<CheckOutcomeRow>,
  ]);
  expect(verdictFor(Object.fromEntries(rows), 'FAIL_CLOSED', null)).toMatchObject({
    commitDisposition,
    heldReasonCodes,
  });
});
