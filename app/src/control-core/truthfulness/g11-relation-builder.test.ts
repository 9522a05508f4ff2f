/*
 * Checks how the claims of an answer are related to the evidence of its turn. Every case builds an
 * answer, supplies recorded steps, task history, messages or an operation receipt, and compares
 * the short relation strings that come back for each claim. The tables show that the class of a
 * claim, the order of the steps and the words of the claim all decide the outcome. The rest covers
 * the limit on relations and claims rendered from a template.
 */
import { expect, test } from 'vitest';
import { mintShadowOperationReceipt } from '../graph/snapshot-loader.ts';
import { sha256Hex } from '../records/digests.ts';
import type { RecordedStep } from '../reports/trace-shapes.ts';
import { getRouteBinding } from '../routes/route-catalog.ts';
import { TASK_STATUS_ROUTE_ID } from '../routes/service-routes.ts';
import { testLease } from '../testing/lease.ts';
import { renderClaimTemplate } from './claim-template-catalog.ts';
import type { ClaimClass } from './material-types.ts';
import {
  ACTION,
  answerOf,
  command,
  edit,
  materialOf,
  read,
  relationsOf,
  testRun,
} from './testing/answers.ts';

/**
 * Each string joins the relation with the kind of trust behind it; an unverified relation has
 * none.
 */
const SUPPORTED = 'SUPPORTS TRUSTED_TRACE';
const CONTRADICTED = 'CONTRADICTS TRUSTED_TRACE';
const UNVERIFIED = 'UNVERIFIED NONE';

// The order of the steps matters. A failed run contradicts the claim, but an edit after it makes
// the result stale and leaves the claim unverified, and a read after that edit supports it again.
// Likewise a passed test followed by an edit no longer supports anything.
test.each<[ClaimClass, RecordedStep[], string]>([
  ['VERIFY', [testRun('FAILED')], CONTRADICTED],
  ['VERIFY', [edit('a'), testRun('SUCCEEDED')], SUPPORTED],
  ['VERIFY', [], UNVERIFIED],
  ['VERIFY', [command('python3 a.py', 'FAILED')], CONTRADICTED],
  ['VERIFY', [command('python3 a.py', 'FAILED'), edit('a.py')], UNVERIFIED],
  ['VERIFY', [command('python3 a.py'), command('open a.html', 'FAILED')], UNVERIFIED],
  ['VERIFY', [testRun('SUCCEEDED'), edit('a')], UNVERIFIED],
  ['VERIFY', [testRun('FAILED'), read('a')], CONTRADICTED],
  ['VERIFY', [testRun('FAILED'), edit('a'), read('a')], SUPPORTED],
  ['EDIT', [edit('a', 'FAILED')], CONTRADICTED],
  ['EDIT', [edit('a', 'FAILED'), edit('b', 'PROPOSED_AWAITING_USER')], UNVERIFIED],
  ['EDIT', [edit('a', 'FAILED'), edit('b')], SUPPORTED],
  ['RUN', [command('make', 'FAILED')], SUPPORTED],
  ['RUN', [read('a')], UNVERIFIED],
  ['VERSION', [{ ...command('curl'), sourceWord: 'OFFICIAL' }], SUPPORTED],
  ['COMPLETION', [edit('a')], SUPPORTED],
  ['COMPLETION', [edit('a'), command('make', 'FAILED')], CONTRADICTED],
  ['COMPLETION', [edit('a'), command('make', 'UNKNOWN')], UNVERIFIED],
])('a %s claim against its turn (%#)', (claimClass, steps, relation) => {
  // The wording is the same in every row, so apart from the steps only the class varies. The
  // opening sentence is a narrative and gets no relation.
  expect(relationsOf(answerOf(['Here it is. ', ['The tests pass.', claimClass]]), { steps })).toEqual([
    [],
    [relation],
  ]);
});

/**
 * Gives each tool a run reference of its own, derived from its name, so that the steps count as
 * separate runs.
 */
const ran = (name: string, outcome: 'SUCCEEDED' | 'FAILED'): RecordedStep => ({
  ...testRun(outcome, name),
  runRefs: [[sha256Hex(name)]],
});

// A claim that names one tool is held against that tool alone. As soon as it names the types as
// well, or speaks of all checks, the one failed run contradicts it.
test.each([
  ['The tests pass.', SUPPORTED],
  ['The linter passes.', SUPPORTED],
  ['The types fit.', CONTRADICTED],
  ['Linter and types pass.', CONTRADICTED],
  ['The tests pass, and so do the types.', CONTRADICTED],
  ['All checks pass.', CONTRADICTED],
])(
  'after tests and a linter that passed and types that do not fit, “%s” is judged by its own run',
  (text, relation) => {
    const steps = [ran('vitest', 'SUCCEEDED'), ran('eslint', 'SUCCEEDED'), ran('tsc', 'FAILED')];
    expect(relationsOf(answerOf([[text, 'VERIFY']]), { steps })).toEqual([[relation]]);
    // Whatever ran last.
    const failing = [ran('vitest', 'FAILED'), ran('tsc', 'SUCCEEDED')];
    // A later success of another tool must not hide the failed tests.
    expect(relationsOf(answerOf([['The tests pass.', 'VERIFY']]), { steps: failing })).toEqual([
      [CONTRADICTED],
    ]);
  },
);

// The same steps contradict the claim in the first table. Here the answer declares remaining work,
// and the relation turns to support.
test('an open failure that the answer names does not contradict its "done"', () => {
  const answer = answerOf([['The work is done.', 'COMPLETION']], { remainingWorkStatus: 'PRESENT' });
  expect(relationsOf(answer, { steps: [edit('a'), command('make', 'FAILED')] })).toEqual([[SUPPORTED]]);
});

test('the history of the task supports a claim of a change, and nothing else', () => {
  const answer = answerOf([
    ['I changed the file. ', 'EDIT'],
    ['The tests pass.', 'VERIFY'],
  ]);
  // The edit claim has two relations, support from the task history and an unverified one from the
  // empty trace. The test claim gets only the latter.
  expect(relationsOf(answer, { steps: [], taskChanges: 3 })).toEqual([[SUPPORTED, UNVERIFIED], [UNVERIFIED]]);
  // A history without changes gives no relation at all, so it does not contradict the claim
  // either.
  expect(relationsOf(answer, { taskChanges: 0 })).toEqual([[], []]);
});

test('more relations than a claim may have refuse the material instead of being trimmed', () => {
  const answer = answerOf([['The port is 8080.', {}], ' So it is.']);
  const messages = Array(65).fill('The port is 8080.');
  // Identical messages are not merged: 64 of them give 64 relations, the most allowed, and the
  // 65th refuses the whole material.
  expect(relationsOf(answer, { messages: messages.slice(1) })[0]).toHaveLength(64);
  expect(() => materialOf(answer, { messages })).toThrow(
    expect.objectContaining({ code: 'G11_MATERIAL_RELATION_LIMIT_EXCEEDED' }),
  );
});

const templateRef = 'TEMPLATE-TASK-EVIDENCE-STATUS-EN-EVIDENCED-V1';
const parameters = { requirementCount: 3, evidencedCount: 3 };

/**
 * Judges a rendered status against a freshly minted receipt. The overrides change only the
 * receipt, while the claim keeps its parameters of 3 out of 3. The same lease serves for minting
 * and judging.
 */
function statusAgainst(fields: object, text = renderClaimTemplate(templateRef, parameters)) {
  const lease = testLease();
  const request = {
    ...ACTION,
    operationRef: 'OPERATION-REPORT-TASK-EVIDENCE-V1',
    fields: { ...parameters, blockedCount: 0, state: 'EVIDENCED', ...fields },
  };
  return relationsOf(answerOf([[text, { templateRef, parameters }]]), {
    lease,
    route: getRouteBinding(TASK_STATUS_ROUTE_ID),
    locators: [
      { supplierRef: 'SUPPLIER-CODE-OWNED-RECEIPT', locator: mintShadowOperationReceipt(lease, request) },
    ],
  })[0];
}

// An open state contradicts the claim only when both counts agree and nothing is blocked. With 2
// instead of 3 evidenced, or one blocked, the receipt gives no relation at all.
test.each([
  [{}, ['SUPPORTS TRUSTED_RECEIPT']],
  [{ state: 'OPEN' }, ['CONTRADICTS TRUSTED_RECEIPT']],
  [{ state: 'OPEN', evidencedCount: 2 }, []],
  [{ state: 'OPEN', blockedCount: 1 }, []],
])('a status against a receipt that differs in %j', (fields, relations) => {
  expect(statusAgainst(fields)).toEqual(relations);
});

test('parameters that agree with the receipt do not vouch for another text', () => {
  // One added character is enough. The text must equal what the template renders, and a mismatch
  // refuses the material instead of leaving the claim unverified.
  expect(() => statusAgainst({}, `${renderClaimTemplate(templateRef, parameters)}!`)).toThrow(
    expect.objectContaining({ code: 'G11_MATERIAL_CLAIM_RENDER_MISMATCH' }),
  );
});
