/*
 * Exercises the card and answer helpers against one stub guard, whose second look says 'exact' and
 * whose refusal word is 'loop' unless the card was closed with a reason.
 */
import { expect, test } from 'vitest';
import { approvedWord, configure, isApproved, refusalWord, stepCardFields } from './step-card-answer.ts';

const check = Object.assign(() => 'exact', {
  requiresPermission: true,
  reviewText: 'review',
  refusal: ({ closedReason }: { closedReason?: string }) => (closedReason ? null : 'loop'),
});

test('a yes counts only for what was shown, and a yes by class is judged without it', () => {
  // Sets module-level state that outlives this test. Without it the byClass call below would
  // throw, as no step door would be there to judge the step.
  configure({ holdWordForStep: () => 'by class' });
  expect(stepCardFields(check, true)).toEqual({ reviewText: 'review', bulkSafe: false });
  const yes = { allow: true };
  expect([
    isApproved(check, yes, true),
    isApproved(check, yes, false),
    isApproved(check, { ...yes, message: 'but' }, true),
  ]).toEqual([true, false, false]);
  expect([approvedWord(check, yes, {}), approvedWord(check, { ...yes, byClass: true }, {})]).toEqual([
    'exact',
    'by class',
  ]);
});

test("the person's words come before a guard's, and silence is not a No", () => {
  // The empty answer falls through to the guard's 'loop'; with a closedReason the stub returns
  // null, so the unanswered wording is reached.
  const words = [{ message: 'mine' }, {}, { closedReason: 'timeout' }].map((answer) =>
    refusalWord(check, { allow: false, ...answer }),
  );
  expect(words).toEqual([
    expect.stringContaining('“mine”'),
    'loop',
    expect.stringContaining('did not answer'),
  ]);
});
