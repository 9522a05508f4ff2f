/*
 * Holds sample sentences in English, Russian and Armenian against three patterns: a promise to
 * look, a question that is owed an answer, and a wait for another helper. Each test pairs
 * sentences that must match with close ones that must not.
 */
import { expect, test } from 'vitest';
import { promisesAnswer, waitsForOthers, wantsAnswer } from './promised-answer.ts';

test('who will look has not answered yet; who has answered may well tell what comes next', () => {
  const promises = [
    'Let me check.',
    "Good question. I'll take a look.",
    'I look into the log; the tests go on.',
    'I run the check again.',
    'The tests go on. I reckon the months from the log meanwhile.',
    'Сейчас посмотрю.',
    'Մի րոպե, կստուգեմ։',
  ];
  const answers = [
    "Yes, by PORT. I'll go on with the header.",
    'No. Let me run the tests now.',
    'Да, по PORT.',
    'I count 12 open orders.',
    'I reckon 40 euros.',
  ];
  expect([promises, answers].map((replies) => replies.map(promisesAnswer))).toEqual([
    promises.map(() => true),
    answers.map(() => false),
  ]);
});

test('a question that joins a turn is owed an answer, also without its sign; a wish only changes the order', () => {
  // Without a sign, the question word must open the message or a sentence, at most after a word
  // like “and”. The Armenian sign stands inside its word.
  const questions = [
    'By PORT?',
    'and which port is it',
    'Stop. Why so many files',
    'почему так долго',
    'Ինչպե՞ս',
  ];
  const wishes = ['The folder only for me, nobody else may read it', 'In German, too.', 'Только для меня.'];
  expect([questions, wishes].map((messages) => messages.filter(wantsAnswer))).toEqual([questions, []]);
});

test('who waits for another helper has not given the result yet', () => {
  const remarks = [
    'The money is checked; one fault found. I wait for the other helper.',
    "The rental site is done; the hotels' site is still being checked.",
    'Первый готов. Жду второго.',
  ];
  // “Waits for” isn't among the phrases, and a phrase counts only in the last sentence.
  const results = [
    'Both are fine.',
    'The form waits for a name. I changed nothing.',
    'Rental site: nothing to mend.',
  ];
  expect([remarks, results].map((words) => words.filter(waitsForOthers))).toEqual([remarks, []]);
});
