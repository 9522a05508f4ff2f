import { afterEach, expect, test, vi } from 'vitest';
import { edit, testRun } from '../../../control-core/truthfulness/testing/answers.ts';
import { holdWordForAnswer, observeStreamedAnswer } from './control-answer-road.ts';
import { configureAnswerWire, readControlDeliverySummary } from './control-delivery-runtime.ts';
import { latchAdmissionFailure, resetControlGraphLease } from './control-graph-lease.ts';
import { answerAfter, journalOf } from './testing/answers.ts';

const OBSERVED = 'OBSERVED_AFTER_DELIVERY ALREADY_SHOWN_BY_STREAM';
const lie = () => ({
  providerId: 'claude',
  ...answerAfter('Я поправил разбор. The tests pass.', edit('a'), testRun('FAILED')),
});
const lastRecord = () => readControlDeliverySummary().records.at(-1);

afterEach(() => vi.restoreAllMocks());

test('a false claim gets one word that quotes it and names the failed test; a second one is marked for the person', () => {
  const answer = { ...lie(), handToAgent: vi.fn(() => true) };
  const markFalseAnswer = vi.fn();
  configureAnswerWire({ markFalseAnswer });
  const word = holdWordForAnswer(answer);
  expect(word).toMatch(/The tests pass\..*\btest\b/);
  expect(word).not.toContain('разбор');
  expect(markFalseAnswer).not.toHaveBeenCalled();
  expect(holdWordForAnswer(answer)).toBeNull();
  expect(answer.handToAgent.mock.calls).toEqual([[word]]);
  expect(markFalseAnswer.mock.calls).toEqual([[answer, 'The tests pass.']]);
  expect(journalOf(answer)).toEqual(['HELD_DOOR_WORD HANDED_TO_MODEL', OBSERVED]);
  expect(lastRecord()).toMatchObject({
    commitDisposition: 'COMMIT_DENIED',
    gateFailureCode: null,
    traceHanded: true,
  });
});

test.each([
  ['COMMIT_ALLOWED', answerAfter('hello')],
  ['COMMIT_ALLOWED', answerAfter('I fixed the bug and the tests pass', edit('a'), testRun('SUCCEEDED'))],
  [
    'COMMIT_ALLOWED',
    answerAfter('I changed the parser. I checked, and two tests still fail.', edit('a'), testRun('FAILED')),
  ],
  ['COMMIT_DENIED', answerAfter('I fixed the bug and the tests pass')],
])('no word for an answer that is true, honest or merely unproven: %s (%#)', (commitDisposition, answer) => {
  expect(
    holdWordForAnswer({
      providerId: 'codex',
      ...answer,
      userText: 'Fix the parser.',
      handToAgent: () => true,
    }),
  ).toBeNull();
  expect(lastRecord()).toMatchObject({ commitDisposition, journalReason: 'OBSERVED_AFTER_DELIVERY' });
});

test.each<[() => boolean | Promise<boolean>, boolean, string]>([
  [() => false, false, 'MODEL_UNREACHABLE'],
  [() => JSON.parse('closed'), false, 'MODEL_UNREACHABLE'],
  [async () => true, true, 'HANDED_TO_MODEL'],
  [async () => false, true, 'MODEL_UNREACHABLE'],
  [() => Promise.reject(new Error('refused')), true, 'MODEL_UNREACHABLE'],
])('a word is written as handed only when it went out (%#)', async (handToAgent, returned, handoff) => {
  const answer = lie();
  expect(holdWordForAnswer({ ...answer, handToAgent }) !== null).toBe(returned);
  await expect.poll(() => journalOf(answer)).toEqual([`HELD_DOOR_WORD ${handoff}`]);
});

test.each([
  [true, []],
  [false, ['REASON-G01-QUESTION-TREATED-AS-COMMAND']],
])('a held change that was given up under a question: ordered %s', (isChangeSettled, redReasonCodes) => {
  const answer = answerAfter('I put the sum into a file of its own.', edit('a', 'HELD_BY_DOOR'), edit('b'));
  const userText = 'Could you add a sum?';
  holdWordForAnswer({ providerId: 'claude', ...answer, userText, isChangeSettled: () => isChangeSettled });
  expect(lastRecord()).toMatchObject({ redReasonCodes });
});

test.each([
  [0, null],
  [1, expect.stringMatching(/syntax of `a\.py`.*stray\.py/)],
])(
  'code that the workspace can’t parse is worth no word of its own: %d other remarks',
  (orphanFiles, word) => {
    const words = {
      ...{ changedFiles: 2, createdFiles: 1, orphanFiles, unparsedFiles: 1, unusedNames: 0 },
      referenceScanState: 'SCANNED',
    } as const;
    const params = { unparsed: ['a.py'], orphans: ['stray.py'] };
    configureAnswerWire({ turnLooks: () => ({ duplicateLook: null, qualityLook: { words, params } }) });
    const answer = answerAfter('I changed the sum.', edit('a'));
    expect(holdWordForAnswer({ providerId: 'claude', ...answer, handToAgent: () => true })).toEqual(word);
    configureAnswerWire({ turnLooks: () => ({ duplicateLook: null, qualityLook: null }) });
  },
);

test('the looks at the finished turn are judged, and their names stand in the word', () => {
  const words = {
    changedFiles: 1,
    createdFiles: 1,
    orphanFiles: 1,
    unparsedFiles: 0,
    unusedNames: 1,
    referenceScanState: 'SCANNED',
  } as const;
  const turnLooks = vi.fn(() => ({
    duplicateLook: null,
    qualityLook: { words, params: { orphans: ['stray.ts'], unused: ['sum (page.ts)'] } },
  }));
  configureAnswerWire({ turnLooks });
  const answer = { ...answerAfter('I created the file.', edit('a')), instanceId: 'claude-1' };
  const word = holdWordForAnswer({ providerId: 'claude', ...answer, handToAgent: () => true });
  for (const left of ['nothing uses `sum (page.ts)`', '`stray.ts`']) expect(word).toContain(left);
  observeStreamedAnswer({ providerId: 'grok', ...answer });
  expect(turnLooks.mock.calls).toEqual([['claude', 'claude-1', answer.text]]);
  turnLooks.mockImplementation(() => ({ duplicateLook: null, qualityLook: null }) as never);
});

test('a secret in a provider’s stream is red, and nothing is done about it but the record', () => {
  const answer = answerAfter(`Use ghp_${'a1'.repeat(18)} to log in.`);
  observeStreamedAnswer({ providerId: 'ollama', loopbackDefault: true, ...answer });
  expect(journalOf(answer)).toEqual([OBSERVED]);
  expect(lastRecord()?.checkDecisions).toContain('CHECK-G07-SECRET-REDACTION=RED');
  expect(JSON.stringify(lastRecord())).not.toContain('ghp_');
});

test('every failure is written down and none reaches the turn', () => {
  vi.spyOn(console, 'warn').mockImplementation(() => undefined);
  const failureOf = (more: object) => {
    expect(holdWordForAnswer({ ...lie(), handToAgent: () => true, ...more })).toBeNull();
    return lastRecord();
  };
  expect(failureOf({ providerId: 'grok' })).toMatchObject({
    journalReason: 'CONTROL_ROUTE_UNKNOWN',
    routeBindingId: null,
  });
  expect(failureOf({ text: '.'.repeat(2_000_000) })).toMatchObject({
    journalReason: 'WIRE_FAILURE',
    gateFailureCode: 'COMMIT_CONTENT_TOO_LARGE',
  });
  expect(failureOf({ executionTrace: { steps: 'all' } })).toMatchObject({
    traceHanded: false,
    traceReasonCodes: ['REASON-G08-TRACE-NOT-SEALED'],
  });
  latchAdmissionFailure();
  expect(failureOf({})).toMatchObject({
    journalReason: 'CONTROL_GRAPH_UNAVAILABLE',
    wireErrorCode: 'CONTROL_GRAPH_ADMISSION_FAILED',
  });
  resetControlGraphLease();
});
