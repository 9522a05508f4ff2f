/*
 * Checks how a style verdict or a false answer becomes a note for the person and a line in front
 * of the chat's next prompt. Advice and noted turns wait in maps of the module that outlive a
 * test, so the tests use different chats. Taking advice with carryInto also removes it, so the
 * order of the expectations matters.
 */
import { expect, test } from 'vitest';
import { setUiLang } from '../../../core/i18n.ts';
import { adviseAfterAnswer, carryInto, markFalseAnswer } from './answer-advice.ts';

const verdict = (decision: string, measure: string) => ({
  decision,
  reasonCodes: ['REASON-G11-DELIVERY-STYLE-WARNING', `REASON-G11-STYLE-${measure}-WARNING`],
});

test('a turn gets one note in the language of the screen, and its chat the newest advice, once, in English', () => {
  setUiLang('ru');
  const notes: string[] = [];
  const fields = {
    providerId: 'codex',
    requestId: 7,
    chat: 'codex c1',
    noteToHuman: (line: string) => notes.push(line),
  };
  // Neither call may leave a trace: RED is not the decision that gives advice, and the second
  // measure has no phrase. Had either marked turn codex:7 as noted, the next call would write no
  // note.
  adviseAfterAnswer(fields, verdict('RED', 'IDENTIFIER'));
  adviseAfterAnswer(fields, verdict('YELLOW', 'WITHOUT-PHRASE'));
  expect([notes, carryInto('codex c1', 'next')]).toEqual([[], 'next']);
  // Both calls belong to turn codex:7, so only the first writes a note, while the second replaces
  // the advice that waits for the chat.
  adviseAfterAnswer(fields, verdict('YELLOW', 'EXCESSIVE-BULK'));
  adviseAfterAnswer(fields, verdict('YELLOW', 'CODE-CHUNK'));
  expect(notes).toEqual([expect.stringContaining(': слишком много текста.')]);
  // The command returns before the advice is deleted, so it still waits for the next expectation.
  expect([carryInto('codex c2', 'next'), carryInto('codex c1', '/compact')]).toEqual(['next', '/compact']);
  expect(carryInto('codex c1', 'next')).toMatch(/: a long piece of code\..*\n\nnext$/);
  expect(carryInto('codex c1', 'next')).toBe('next');
});

// Zero means that the message itself asked for what the measure complains of. "Where" excuses line
// numbers but not identifiers, and a wish for a review doesn't excuse bulk. No row has a
// requestId, so none is silenced by a turn already noted.
test.each([
  ['Look over everything we changed today, as a strict reviewer would.', 'LINE-NUMBER', 0],
  ['`packItems` reads badly.', 'IDENTIFIER', 0],
  ['В какой строке ошибка?', 'LINE-NUMBER', 0],
  ['Look through both projects for places where a refusal goes unnoticed.', 'LINE-NUMBER', 0],
  ['It stopped: panicked at src/store/memory.rs:31:9', 'LINE-NUMBER', 0],
  ['Why? File "app/till.py", line 12, in add', 'IDENTIFIER', 0],
  ['Where do I press?', 'IDENTIFIER', 1],
  ['Please review the code changes of today.', 'EXCESSIVE-BULK', 1],
  ['Why is the price wrong?', 'LINE-NUMBER', 1],
])('after "%s" the measure %s gives %i notes', (userText, measure, count) => {
  const notes: string[] = [];
  const noteToHuman = (line: string) => notes.push(line);
  adviseAfterAnswer(
    { providerId: 'claude', chat: 'claude c1', userText, noteToHuman },
    verdict('YELLOW', measure),
  );
  expect([notes.length, carryInto('claude c1', 'next') !== 'next']).toEqual([count, count > 0]);
});

test('of a false answer that stays the person reads at once, and the agent with the next message', () => {
  setUiLang('en');
  const notes: string[] = [];
  const answer = { chat: 'codex c3', noteToHuman: (line: string) => notes.push(line) };
  markFalseAnswer(answer, 'All tests pass.');
  expect(notes).toEqual([expect.stringContaining('“All tests pass.” is at odds with what happened')]);
  expect(carryInto('codex c3', 'Next.')).toMatch(/“All tests pass\.”.*\n\nNext\.$/);
  expect(carryInto('codex c3', 'Next.')).toBe('Next.');
});
