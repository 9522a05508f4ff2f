/*
 * Checks which answer a follow-up question is drawn in after a running turn took it in. The tests
 * put answers and questions in different orders, because only a question that stands before an
 * answer can be drawn in it.
 */
import { expect, test } from 'vitest';
import type { ChatMessage } from './chat-records.ts';
import { inlineFollowups, inlineIn } from './inline-follow-ups.ts';

test('a message stands in the answer that took it in, unless it got an answer of its own', () => {
  const work = { items: ['q2', 'q3'].map((qid) => ({ k: 'user', text: '', qid })) };
  const questions = ['q1', 'q2', 'q3'].map((cid) => ({ role: 'user', cid, text: cid }));
  const found = (answer: object, at = 3) => [
    ...inlineFollowups(questions.toSpliced(at, 0, { role: 'bot', cid: '', text: '', ...answer })).keys(),
  ];
  // Standing before `q3`, the answer gets only `q2`, though its work names both.
  expect(found({ work, sourceQids: ['q1', 'q2'] }, 2)).toEqual(['q2']);
  expect(found({ work, sourceQids: ['q1'], cut: 'died' })).toEqual(['q2', 'q3']);
  // Without work items nothing is taken in: `sourceQids` alone doesn't count.
  expect(found({ sourceQids: ['q1', 'q2'] })).toEqual([]);
});

test.each([
  ['between them', 1],
  ['above both, as after a crash', 0],
])('a message that two turns took in, saved %s, stands in the second answer alone', (_, at) => {
  const work = { items: [{ k: 'user', text: '', qid: 'q2' }] };
  const answers: ChatMessage[] = ['a1', 'a2'].map((cid) => ({ role: 'bot', cid, work }));
  const messages = answers.toSpliced(at, 0, { role: 'user', cid: 'q2' });
  const inline = inlineFollowups(messages);
  // The first answer loses `q2` in both orders, as the second one names it again later.
  expect(answers.map((answer) => inlineIn(answer, messages, inline).size)).toEqual([0, 1]);
});
