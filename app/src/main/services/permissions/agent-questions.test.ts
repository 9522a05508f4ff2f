/*
 * Exercises both halves of the question module: the session that raises one card per question and
 * settles its state later, and the reading of a raw list of questions. A stubbed card hands back a
 * ready answer, so the cases follow it from reply to final state without a window.
 */
import { expect, test, vi } from 'vitest';
import { createQuestionSession, normalizeQuestions } from './agent-questions.ts';
import type { PermissionAnswer } from './permissions.ts';

const QUESTION = {
  id: 'q',
  question: 'Which?',
  recommendation: 'The first',
  options: [{ label: 'A', description: 'a' }],
};
const presentation = { agent: 'claude', instanceId: 'claude-1', wc: undefined };

test.each<[PermissionAnswer, object]>([
  [
    { allow: true, choice: 'A' },
    { state: 'ANSWERED', answer: 'A', reason: null },
  ],
  [
    { allow: true, message: ' mine ' },
    { state: 'ANSWERED', answer: 'mine' },
  ],
  [
    { allow: true, message: 'disk full' },
    { state: 'UNANSWERED', reason: 'answer-not-recorded' },
  ],
  [{ allow: false }, { state: 'UNANSWERED', reason: 'skipped' }],
  [
    { allow: false, closedReason: 'stop' },
    { state: 'UNANSWERED', reason: 'stop' },
  ],
])('a question gets one card and settles once (%#)', async (answer, state) => {
  const card = vi.fn(async () => answer);
  // The failed expect throws for 'disk full', which stands for a recorder that fails and must
  // leave the question unanswered.
  const session = createQuestionSession(
    presentation,
    (_id, _question, text) => expect(text).not.toBe('disk full'),
    card,
  );
  expect(session.ask(QUESTION).state).toBe('PENDING');
  await vi.waitFor(() => expect(session.read()).toMatchObject([state]));
  expect(session.ask(QUESTION)).toMatchObject(state);
  expect(() => session.ask({ ...QUESTION, question: 'Which!' })).toThrow('TASK_QUESTION_CHANGED');
  expect(card).toHaveBeenCalledExactlyOnceWith(
    expect.objectContaining({ reviewText: 'Which?\n\nАгент советует: The first' }),
  );
});

test("of the server's questions the first three count, each id once", () => {
  const option = { label: 'l'.repeat(300), description: 'd'.repeat(300) };
  // The first three entries are taken before the invalid ones are dropped: the twin and the empty
  // 'b' use up their places, so 'c' is never reached.
  const asked = [
    { id: 'a', prompt: ' Why? ', options: [option, {}] },
    { id: 'a', question: 'Twin' },
    { id: 'b' },
    { id: 'c', text: 'Late' },
  ];
  expect(normalizeQuestions(asked)).toEqual([
    {
      id: 'a',
      header: '',
      question: 'Why?',
      isSecret: false,
      options: [{ ...option, description: 'd'.repeat(200) }],
    },
  ]);
});
