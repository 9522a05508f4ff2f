import { expect, test } from 'vitest';
import { promisesAnswer } from './promised-answer.ts';

test('who will look has not answered yet; who has answered may well tell what comes next', () => {
  const promises = [
    'Let me check.',
    "Good question. I'll take a look.",
    'Сейчас посмотрю.',
    'Մի րոպե, կստուգեմ։',
  ];
  const answers = [
    "Yes, by PORT. I'll go on with the header.",
    'No. Let me run the tests now.',
    'Да, по PORT.',
  ];
  expect([promises, answers].map((replies) => replies.map(promisesAnswer))).toEqual([
    promises.map(() => true),
    answers.map(() => false),
  ]);
});
