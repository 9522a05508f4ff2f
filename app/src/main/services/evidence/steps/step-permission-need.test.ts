/*
 * Checks when repeated failures of a call are put before the person, what a refusal then tells the
 * agent, and which calls remain past the ceiling. Most tests build a turn memory, read facts from
 * it and pass them to the loop functions. That memory changes as facts are noted, so facts taken
 * before and after noteFact differ.
 */
import { expect, test } from 'vitest';
import { t } from '../../../core/i18n.ts';
import { createTurnSteps } from '../turn/turn-steps.ts';
import {
  type AttemptFacts,
  callCeiling,
  cardOfChangeLoop,
  changeAttemptFacts,
  LOOP_REFUSED,
  loopNeedsCard,
  loopRefusal,
  stepAttemptFacts,
  withLoopWord,
} from './step-permission-need.ts';

const refusedLoop = expect.stringContaining('The user refused another attempt');

/** A turn in which this call failed twice, was analysed, and failed again. */
function loopingTurn(name = 'command', args = 'npm test', target?: string) {
  const steps = createTurnSteps();
  for (const id of ['1', '2', '3']) {
    // The analysis has to stand between the second and the third failure: only a failure that
    // follows it gives FAILED_AFTER.
    if (id === '3') steps.noteText('Cause: the port is taken. Evidence: EADDRINUSE in the log.');
    steps.begin(id, name, args, target);
    steps.finish(id, 'FAILED');
  }
  return steps;
}

test('a failure after the analysis goes to the person, unless the call only reads or the person has spoken', () => {
  // The spaces are trimmed and the missing call name becomes `command`, which gives the key under
  // which loopingTurn stored its failures.
  const fields = { command: ' npm test ', steps: loopingTurn() };
  expect(stepAttemptFacts(fields)).toMatchObject({ priorFailures: 3, rootCauseState: 'FAILED_AFTER' });
  expect(loopNeedsCard(stepAttemptFacts(fields))).toBe(true);
  expect(loopNeedsCard(stepAttemptFacts({ ...fields, steps: createTurnSteps() }))).toBe(false);
  expect(loopNeedsCard(stepAttemptFacts(fields, true))).toBe(false);
  // This changes the shared turn memory for good, so it comes after the checks that need a loop.
  fields.steps.noteFact();
  expect(loopNeedsCard(stepAttemptFacts(fields))).toBe(false);
});

test.each([
  [3, true],
  [5, false],
])(
  "with %i failures in the task's memory and 3 in the turn, the person's word is a new fact: %s",
  (priorFailures, isNew) => {
    const steps = loopingTurn();
    // Taken before noteFact, so the task's history itself holds no new fact. With 3 failures there
    // and 3 in the turn none is unseen, and the person's word counts. With 5 there are 2 that the
    // turn never saw, and it doesn't. The budget comes from the turn in both cases.
    const known = stepAttemptFacts({ command: 'npm test', steps });
    steps.noteFact();
    const readAttemptFacts = (): AttemptFacts => ({ ...known, priorFailures, budgetState: 'EXCEEDED' });
    expect(stepAttemptFacts({ command: 'npm test', steps, readAttemptFacts })).toMatchObject({
      priorFailures,
      newFactSinceLastFailure: isNew,
      budgetState: 'WITHIN',
    });
  },
);

test('a history that cannot be read holds everything but the reading tool', () => {
  const readAttemptFacts = () => {
    throw new Error('closed');
  };
  const fields = {
    callName: 'Edit',
    steps: createTurnSteps(),
    readAttemptFacts,
    change: { path: '/p/a.js' },
  };
  // The same failing history ends in three ways: a step throws, a reading tool falls back to the
  // turn's facts, and a change gets an empty record. Without a turn memory a change gets null
  // before the history is asked.
  expect(() => stepAttemptFacts(fields)).toThrow('closed');
  expect(stepAttemptFacts({ ...fields, readOnlyTool: true }).priorAttempts).toBe(0);
  expect([changeAttemptFacts(fields), changeAttemptFacts({ ...fields, steps: null })]).toEqual([{}, null]);
});

test.each([
  [{ allow: false }, refusedLoop],
  [{ allow: true }, null],
  [{ allow: false, message: 'try the other port' }, null],
  [{ allow: false, closedReason: 'stop' as const }, null],
])('the answer %j to a loop card', (answer, word) => {
  expect(loopRefusal({ rootCauseState: 'FAILED_AFTER' }, answer)).toEqual(word);
});

test("a change's card shows its loop and words its refusal", () => {
  // Name, arguments and path repeat those of the stored failures, since changeAttemptFacts looks
  // the change up by them.
  const fields = { callName: 'Edit', callArgs: '{}', steps: loopingTurn('Edit', '{}', '/p/a.js') };
  const card: Parameters<typeof cardOfChangeLoop>[0] = {};
  cardOfChangeLoop(card, fields, [{ path: '/p/a.js' }], () => 'held');
  expect(JSON.parse(card.reviewText ?? '')).toMatchObject({
    files: ['/p/a.js'],
    attention: t('main.control.loopCard'),
  });
  expect([card.holdBeforeCard?.(), card.refusal?.({ allow: false })]).toEqual(['held', refusedLoop]);
  expect([withLoopWord({ code: LOOP_REFUSED }), withLoopWord({ code: 'OTHER' })]).toEqual([
    { code: LOOP_REFUSED, word: refusedLoop },
    { code: 'OTHER' },
  ]);
});

test('past the ceiling three reads stay, and nothing else', () => {
  // The count of reads lives in this one object, so the whole sequence must go through it. Call 10
  // is within the limit, the edit at 11 is refused without using up a read, the reads at 12 to 14
  // pass, and the one at 15 is refused.
  const { refusal } = callCeiling(10);
  const calls = ['edit_file', 'edit_file', 'read_file', 'read_file', 'read_file', 'read_file'];
  expect(calls.map((name, n) => refusal(name, 10 + n) === null)).toEqual([
    true,
    false,
    true,
    true,
    true,
    false,
  ]);
});
