/*
 * Pins down what the readers of plans, sources and findings accept and which code they refuse
 * with. Most plan cases start from the valid `planOf()` and spoil one part of it, so that the
 * expected refusal can come only from that part. `refusalOf` turns a call into its code, or into
 * "passed" when nothing was thrown, which lets several calls be compared as one list.
 */
import { expect, test } from 'vitest';
import { FIRST, planOf, refusalOf, requirementOf } from '../testing/plans.ts';
import { cutText, exactText } from './exact-text.ts';
import { findings, hash, sameSource, source, userSource } from './task-contract.ts';
import { plan } from './task-plan.ts';

// Looking at a nested requirement, not at the plan itself, shows that the freeze reaches below the
// top level.
test('a plan is kept as proposed: frozen, with nothing filled in', () => {
  const checked = plan(planOf(), [FIRST]);
  expect(checked).toEqual(planOf());
  expect(Object.isFrozen(checked.requirements[0])).toBe(true);
});

const withRequirement = (more: object) => ({ requirements: [{ ...requirementOf('R1'), ...more }] });
/**
 * The change is spread over the plan one level deep and replaces the whole scope, so the other
 * members of the scope must be copied in here.
 */
const withScope = (more: object) => ({ scope: { ...planOf().scope, ...more } });

// Each row holds the change, the code and the path of the refused member. The row with only R2
// leaves the requirements valid in themselves, but the impact entry of the base plan then points
// to an id that is gone.
test.each([
  [{ requirements: [] }, 'TASK_REQUIREMENTS_COUNT', 'plan.requirements'],
  [
    { requirements: [requirementOf('R1'), requirementOf('R1')] },
    'TASK_REQUIREMENT_DUPLICATE',
    'plan.requirements',
  ],
  [{ requirements: [null] }, 'TASK_CONTRACT_FIELDS', 'plan.requirements[0]'],
  [
    withRequirement({ sourceRefs: ['user:other'] }),
    'TASK_REQUIREMENT_SOURCE',
    'plan.requirements[0].sourceRefs',
  ],
  [withRequirement({ acceptance: ' ' }), 'TASK_REQUIREMENT_UNVERIFIABLE', 'plan.requirements[0]'],
  [withRequirement({ needsAcceptance: false }), 'TASK_REQUIREMENT_UNVERIFIABLE', 'plan.requirements[0]'],
  [
    withRequirement({ livePath: { steps: [], expected: 'x' } }),
    'TASK_REQUIREMENT_MARK',
    'plan.requirements[0]',
  ],
  [withScope({ targets: ['a', 'a'] }), 'TASK_CONTRACT_DUPLICATE', 'plan.scope.targets'],
  [withScope({ operations: ['delete'] }), 'TASK_SCOPE_INVALID', 'plan.scope.operations'],
  [withScope({ maxToolCalls: 0 }), 'TASK_SCOPE_INVALID', 'plan.scope.maxToolCalls'],
  [{ requirements: [requirementOf('R2')] }, 'TASK_IMPACT_REQUIREMENT', 'plan.impact[0].requirementIds'],
  [{ verifiers: [{ kind: 'RUN' }] }, 'TASK_VERIFIER_UNSUPPORTED', 'plan.verifiers[0].kind'],
  [{ verifiers: null }, 'TASK_CONTRACT_LIST', 'plan.verifiers'],
  [{ expansion: { what: 'x' } }, 'TASK_CONTRACT_FIELDS', 'plan.expansion'],
])('a plan with %j is refused as %s at %s', (change, code, at) => {
  // Only the code and the path are compared, so the wording of a rule can change without breaking
  // these rows.
  const refusal = expect.objectContaining({ code, fields: expect.objectContaining({ at }) });
  expect(() => plan({ ...planOf(), ...change }, [FIRST])).toThrow(refusal);
});

test('an optional part goes through its own reader', () => {
  expect(refusalOf(() => plan({ ...planOf(), debt: {} }, [FIRST]))).toBe('TASK_QUALITY_DEBT_SHAPE');
});

test('sources and findings are measured', () => {
  // Empty text passes `userSource`, while `source` below refuses blank text unless an attachment
  // comes with it.
  const message = { messageRef: 'm', conversationRef: 'c', text: '' };
  expect(userSource(message)).toEqual({ ...message, attachmentRefs: [] });
  expect(
    [
      () => userSource({ ...message, partialAttachmentRefs: ['a'] }),
      () => source({ ...FIRST, text: ' ' }),
      () => source({ ...FIRST, text: ' ', attachmentRefs: ['a'] }),
      () => source({ ...FIRST, relation: 'OTHER' }),
      () => findings([{ severity: 'FATAL', text: 'x' }]),
    ].map(refusalOf),
  ).toEqual([
    'TASK_SOURCE_PARTS_INVALID',
    'TASK_SOURCE_EMPTY',
    'passed',
    'TASK_SOURCE_RELATION',
    'TASK_REVIEW_FINDINGS_INVALID',
  ]);
  // The relation does not count towards sameness, but the order of the attachments does.
  expect(sameSource(FIRST, source({ ...FIRST, relation: 'NOTE' }))).toBe(true);
  expect(sameSource({ ...FIRST, attachmentRefs: ['a', 'b'] }, { ...FIRST, attachmentRefs: ['b', 'a'] })).toBe(
    false,
  );
});

test('a cut never halves a character, and a halved one can still be hashed', () => {
  // The emoji takes units 1 and 2. A limit of 2 would split it, so only "a" is left; a limit of 3
  // ends just after it and keeps it whole.
  expect([cutText('a😀b', 2), cutText('a😀b', 3)]).toEqual(['a', 'a😀']);
  expect(hash(exactText('a\ud83d'))).toBe(hash('a\ufffd'));
});
