/*
 * Checks with small plain messages which questions count as standing inside an answer, and in
 * which one of two answers.
 */
import { expect, test } from 'vitest';
import { inlineFollowups, inlineIn } from './inline-follow-ups.ts';

test('a message stands in the answer that took it in, unless it got an answer of its own', () => {
  const work = { items: ['q2', 'q3'].map((qid) => ({ k: 'user', text: '', qid })) };
  const questions = ['q1', 'q2', 'q3'].map((cid) => ({ role: 'user', cid, text: cid }));
  const found = (answer: object, at = 3) => [
    ...inlineFollowups(questions.toSpliced(at, 0, { role: 'bot', cid: '', text: '', ...answer })).keys(),
  ];
  // With the answer at place 2 the order is q1, q2, answer, q3. Its work names q3 too, but q3 has
  // not been asked by then, so q2 alone is found.
  expect(found({ work, sourceQids: ['q1', 'q2'] }, 2)).toEqual(['q2']);
  expect(found({ work, sourceQids: ['q1'], cut: 'died' })).toEqual(['q2', 'q3']);
  expect(found({ sourceQids: ['q1', 'q2'] })).toEqual([]);
});

test('a message that one turn lost and another took in stands in the second answer alone', () => {
  const work = { items: [{ k: 'user', text: '', qid: 'q2' }] };
  const [first, second] = ['a1', 'a2'].map((cid) => ({ role: 'bot', cid, work }));
  const messages = [first, { role: 'user', cid: 'q2' }, second].flatMap((msg) => msg ?? []);
  const inline = inlineFollowups(messages);
  const answers = messages.filter(({ role }) => role === 'bot');
  // q2 comes after a1, so nothing before a1 matches and its size is 0; a2 has it before itself and
  // gets 1.
  expect(answers.map((answer) => inlineIn(answer, messages, inline).size)).toEqual([0, 1]);
});
