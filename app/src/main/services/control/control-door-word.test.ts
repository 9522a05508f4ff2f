/*
 * Pins the text that is handed back when an answer, a change or a step is held. Reason codes and
 * held details go in, the scope and the situation choose the sentences, and the expectations look
 * at what is merged, ordered, quoted or left out, largely by fragments of the text. The builders
 * depend on their arguments alone, while answerWordAllowed remembers turn keys in module state, so
 * a key used once stays used for later calls.
 */
import { expect, test } from 'vitest';
import {
  afterRunWordFor,
  answerWordAllowed,
  blockingFirst,
  doorWordFor,
  doorWordForAll,
  heldLineForHuman,
} from './control-door-word.ts';

test('a word says its head, a sentence for each holding code, and the names behind them', () => {
  const codes = [
    'REASON-G04-SECOND-DEFINITION',
    'REASON-G07-BOUNDARY-KEPT',
    'REASON-G06-CONSUMER-UNVERIFIED',
    'REASON-G03-IMPACT-INCOMPLETE',
  ];
  // A scope that nobody knows still gets a head. Of the ten users `a` to `j` the word names eight,
  // up to `h`, and counts the rest as "2 more".
  const word = doorWordFor('no such scope', codes, false, {
    target: 'a.ts',
    quality: { users: [...'abcdefghij'] },
    duplicates: { candidates: ['unasked.ts'], definitions: [{ name: 'sum', path: 'b.ts', otherLine: 7 }] },
    impact: [
      { code: 'AFFECTED_TARGET_NOT_DECLARED', path: 'c.ts' },
      { code: 'DEPENDENCY_ANALYSIS_INCOMPLETE' },
    ],
  });
  expect(word).toMatch(
    /^The workspace held this change.*`a\.ts`.*`h` and 2 more.*without impactProfile.*`c\.ts`\. Already defined: `b\.ts:7 \(sum\)`\.$/,
  );
  // The candidate was passed in, but none of the four codes brings it into the word.
  expect(word).not.toContain('unasked');
});

test('the same code speaks to its situation', () => {
  const outside = ['REASON-G07-SCOPE-ESCAPE'];
  expect(doorWordFor('STEP_CARDLESS', outside)).toContain('projects panel');
  expect(doorWordFor('ANSWER', outside)).toContain('A step of this turn reached');
  const secret = ['REASON-G07-SECRET-MASKED-IN-DELIVERY'];
  expect(doorWordFor('ANSWER_UNSHOWN', secret)).toContain('The answer held a key');
  expect(doorWordFor('PROPOSAL', secret)).toMatch(/nothing was written\. Its text holds/);
  expect(doorWordFor('STEP', null, true)).toMatch(/did not run\. This is a failure of the check/);
  // Two codes lead to the same sentence here, and joining the pieces through a Set says it once.
  expect(
    doorWordFor('STEP', ['REASON-G01-STEP-CHECK-UNKNOWN', 'REASON-G09-LOOP-FOREIGN-ACTION']).match(
      /own checks/g,
    ),
  ).toHaveLength(1);
  expect(afterRunWordFor('/p/a', ['REASON-G01-TARGET-EXCLUDED'], true)).toMatch(
    /deleted `\/p\/a`.*lists `\/p\/a` among/,
  );
});

test('what is true of several changes is said once, for all their files, and their lines', () => {
  const heldIn = (folder: string, ...codes: string[]) => ({
    codes: codes.map((code) => `REASON-G10-${code}`),
    held: { target: `${folder}/b.ts`, quality: { readLines: 'line 4' } },
  });
  // Both changes give equal sentences while the file is still a placeholder, so `a/b.ts` and
  // `c/b.ts` gather under one sentence, each followed by its own line.
  const word = doorWordForAll([
    heldIn('a', 'RECOVERY-PACKET-REQUIRED', 'CONTEXT-STALE'),
    heldIn('c', 'RECOVERY-PACKET-REQUIRED', 'CONTEXT-STALE'),
  ]);
  expect(word).toMatch(/`a\/b\.ts` \(line 4\), `c\/b\.ts` \(line 4\) has changed/);
  expect(word.match(/confirmed plan/g)).toHaveLength(1);
});

test('a contested phrase is quoted to the agent as it stands, and to the person under the red guard', () => {
  // The quote holds `{more}`, which is also the name of a parameter. It must come out untouched,
  // not as "2".
  const held = { quote: 'the {more} tests pass', more: 2, deed: 'VERIFY', failed: 'TEST' };
  const [factual, unread, note] = [
    'REASON-G11-PAYLOAD-CONTRADICTS-EVIDENCE',
    'REASON-G10-READ-INCOMPLETE',
    'REASON-G11-REPORT-OUTCOME-PRESENT',
  ];
  // The yellow code stands first among the check codes, yet the red one has to lead. It is in both
  // lists and must appear once.
  const judged = {
    checkDecisions: ['CHECK-G10-READS-AFTER-TURN=YELLOW', 'CHECK-G11-FACTUAL-INTEGRITY=RED'],
    checkReasonCodes: [unread, factual, note],
    heldReasonCodes: [unread],
    redReasonCodes: [factual],
  };
  expect(blockingFirst(judged)).toEqual([factual, unread, note]);
  expect(doorWordFor('ANSWER', [factual], false, held)).toMatch(
    /"the \{more\} tests pass".*a test run of this turn failed.*: 2\.$/,
  );
  // The red guard comes first with its quote and details, the held yellow one follows as a remark,
  // and the note, neither held nor red, gets no line.
  expect(heldLineForHuman(judged, held).split('\n')).toEqual([
    expect.stringMatching(`G11 «.+»: ${factual}$`),
    expect.stringContaining(held.quote),
    expect.stringContaining('запуск тестов'),
    expect.stringContaining('2'),
    expect.stringMatching(`^Замечание.*G10.*${unread}$`),
  ]);
  expect(heldLineForHuman(null, held)).toBe('');
});

test('a turn gets one word', () => {
  expect(['claude:1', 'claude:1', 'claude:2'].map(answerWordAllowed)).toEqual([true, false, true]);
});
