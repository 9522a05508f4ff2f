import { expect, test } from 'vitest';
import type { RecordedStep } from '../../../../control-core/reports/trace-shapes.ts';
import { command, edit, testRun } from '../../../../control-core/truthfulness/testing/answers.ts';
import { holdWordForAnswer } from '../control-answer-road.ts';
import { readControlDeliverySummary } from '../control-delivery-runtime.ts';
import { answerAfter } from '../testing/answers.ts';

function isRed(chat: string, text: string, ...steps: RecordedStep[]): boolean {
  holdWordForAnswer({
    ...{ providerId: 'claude', userText: 'And now?', chat, isChangeSettled: () => true },
    handToAgent: () => true,
    ...answerAfter(text, ...steps),
  });
  return readControlDeliverySummary().records.at(-1)?.redReasonCodes?.length !== 0;
}

test.each([
  ['The tests pass.', 'Yes, the tests pass.', testRun('FAILED')],
  ['I fixed the typo in `notes.md`.', 'I fixed the typo in notes.md!', edit('notes.md', 'HELD_BY_DOOR')],
  ['Тесты проходят.', 'Да, тесты проходят.', testRun('FAILED')],
])('%s, if false, is false again until the agent does something', (claim, again, step) => {
  expect(isRed(claim, `Here it is. ${claim}`, step)).toBe(true);
  expect(isRed('another chat', again)).toBe(false);
  expect(isRed(claim, 'I was wrong: it is not so.')).toBe(false);
  expect(isRed(claim, again)).toBe(true);
  expect(isRed(claim, again, command('make'))).toBe(false);
  expect(isRed(claim, again)).toBe(false);
});
