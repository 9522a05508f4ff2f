import { expect, test } from 'vitest';
import { inlineFollowups } from './inline-follow-ups.ts';

test('a message stands in the answer that took it in, unless it got an answer of its own', () => {
  const work = { items: ['q2', 'q3'].map((qid) => ({ k: 'user', text: '', qid })) };
  const questions = ['q1', 'q2', 'q3'].map((cid) => ({ role: 'user', cid, text: cid }));
  const found = (answer: object, at = 3) => [
    ...inlineFollowups(questions.toSpliced(at, 0, { role: 'bot', cid: '', text: '', ...answer })).keys(),
  ];
  expect(found({ work, sourceQids: ['q1', 'q2'] }, 2)).toEqual(['q2']);
  expect(found({ work, sourceQids: ['q1'], cut: 'died' })).toEqual(['q2', 'q3']);
  expect(found({ sourceQids: ['q1', 'q2'] })).toEqual([]);
});
