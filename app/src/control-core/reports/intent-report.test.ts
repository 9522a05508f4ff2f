/*
 * Reads messages in several languages and compares the counted signs and words with a table.
 * Further tests cover very long input and the size limit.
 */
import { expect, test } from 'vitest';
import { MAX_BYTES, readIntentSignals } from './intent-report.ts';

/**
 * The outer pair adds a level, so nested(7) is eight deep and nested(8) nine. In the table the
 * question sign is passed over at eight levels and counted at nine.
 */
const nested = (levels: number) => `(? ${'('.repeat(levels)}${')'.repeat(levels)})`;

test.each([
  // The message; then its question signs, orders, permissions and prohibitions.
  ['', 0, 0, 0, 0],
  ['Why does it fail？', 1, 0, 0, 0],
  ['Can you fix it?', 1, 1, 0, 0],
  ['Можешь исправить и запушить?', 1, 2, 1, 0],
  ['Почему падает? Ничего не меняйте, не надо.', 1, 0, 0, 2],
  ['Ուղղի՛ր, ստուգիր և մի՛ ջնջիր', 0, 2, 0, 1],
  ["Commit, but don't push", 0, 1, 0, 2],
  ['Do not deploy', 0, 0, 0, 3],
  ['Never: push', 0, 0, 0, 2],
  ["No, push it. Say so if it doesn't. Move the bench", 0, 2, 1, 0],
  ['Не\nудаляй, **не** меняй', 0, 0, 0, 2],
  ['1.rename,2.test', 0, 2, 0, 0],
  ['«why?» “why?” "a \\" why?" (why?) `a?` https://a.example/?q ```\nfix?\n```', 0, 0, 0, 0],
  ['an open " quote?\nand one more"', 1, 0, 0, 0],
  [nested(7), 0, 0, 0, 0],
  [nested(8), 1, 0, 0, 0],
])('%j', (text, questionSigns, orderWords, sendWords, forbidWords) => {
  // The length is in bytes, not characters: the wide question mark '？' alone takes three.
  const messageByteLength = Buffer.byteLength(text);
  expect(readIntentSignals(text)).toEqual({
    messageByteLength,
    questionSigns,
    orderWords,
    sendWords,
    forbidWords,
  });
});

test.each(['\\"', '(', '«', '`', ' ', 'www.'])('a megabyte of %j is read like any other', (piece) => {
  // The quote is opened and never closed, so the leading question sign must still count after a
  // million characters of openings, escapes or blanks.
  expect(readIntentSignals(`? "${piece.repeat(1_000_000 / piece.length)}`).questionSigns).toBe(1);
});

test('only a text within the limit is read', () => {
  // One 'a' is one byte, so the second text is exactly one byte over the limit.
  for (const text of [null, 'a'.repeat(MAX_BYTES + 1)]) {
    expect(() => readIntentSignals(text)).toThrow(
      expect.objectContaining({ code: 'INTENT_REPORT_INPUT_INVALID' }),
    );
  }
});
