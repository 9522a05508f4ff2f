/*
 * Checks the sentences that a person reads for a failure of Codex, and when an error also leads to
 * the connections. The expected words are Russian; one test switches the language and sets it back
 * for those after it. Inputs are bare strings or records with a message and a code, since both
 * forms are accepted.
 */
import { expect, test } from 'vitest';
import { setUiLang } from '../../../core/i18n.ts';
import { codexError, friendlyCodexError } from './codex-errors.ts';

/**
 * The code makes it a limit, not the words: the same sentence without it is passed on as it came.
 */
const limit = (message: string) => ({ message, codexErrorInfo: 'usageLimitExceeded' });

// Midnight and noon are the edges: 12:05 AM becomes 00:05, while 12:30 PM stays. Foo fits the
// pattern of a month but is none, so only the time is told; without a time the sentence goes
// straight on to its end.
test.each([
  ['Try again at Aug 7th, 2026 4:22 AM.', / 7 августа в 04:22/],
  ['Try again at 12:05 AM', /в 00:05/],
  ['Try again at 12:30 PM', /в 12:30/],
  ['Try again at 4:53 p.m.', /в 16:53/],
  ['Try again at 16:10', /в 16:10/],
  ['Try again at Foo 7th, 2026 4:22 AM', /обновится в 04:22/],
  ['Try again later.', /исчерпан\. Сообщение/],
])('the limit: %s', (message, text) => expect(friendlyCodexError(limit(message))).toMatch(text));

test('a limit renews by the clock that the chat shows', () => {
  setUiLang('en');
  expect(friendlyCodexError(limit('Try again at 16:10'))).toMatch(/at 04:10\sPM\./);
  setUiLang('ru');
});

// Lines of MCP noise are left out when another line remains. If all are noise, they are kept and
// joined with a space, so that the failure isn't told as empty.
test.each<[unknown, string]>([
  [
    'You have hit your usage limit. Try again at 4:53 PM',
    'You have hit your usage limit. Try again at 4:53 PM',
  ],
  [{ message: 'worker quit with fatal: x\nNo space left', codexErrorInfo: null }, 'No space left'],
  ['rmcp::a\nAuthRequired', 'rmcp::a AuthRequired'],
  [{ message: 'cut', codexErrorInfo: { httpConnectionFailed: { httpStatusCode: 429 } } }, 'cut'],
  ['', 'ответа нет, причина не названа'],
  [undefined, 'ответа нет, причина не названа'],
])('%j is told in its own words', (error, text) => expect(friendlyCodexError(error)).toBe(`Codex: ${text}`));

test('a lost network is told in plain words, and what the service said in its own', () => {
  const told = (end: string) => friendlyCodexError(`stream disconnected before completion: ${end}`);
  // Both ends follow the same opening; what stands after the colon decides whether the network or
  // the service is to blame.
  for (const lost of [
    'error sending request for url (https://a.example/responses)',
    'Transport error: network error: error decoding response body',
  ])
    expect(told(lost)).toMatch(/^Нет связи с Codex/);
  expect(told('Rate limit reached')).toMatch(/Rate limit reached$/);
});

test.each([
  [
    "We're currently experiencing high demand, which may cause temporary errors.",
    /^Сервис Codex.*перегружен/,
  ],
  ['exceeded retry limit, last status: 429 Too Many Requests', /через минуту/],
  [
    'error forking thread: Fatal error: Failed to initialize session: thread-store internal error: No space left on device (os error 28)',
    /^Диск заполнен/,
  ],
  [
    'unexpected status 529 <unknown status code>: Overloaded, url: https://a.example/responses',
    /^Сервис Codex.*перегружен/,
  ],
  [
    'unexpected status 404 Not Found: No such model, url: https://a.example/responses, request id: 1',
    /ответил ошибкой.*\(No such model\)$/,
  ],
  [
    '{"error":{"message":"Invalid image","type":"invalid_request_error"}}',
    /ответил ошибкой.*\(Invalid image\)$/,
  ],
])('a frequent failure is told in plain words: %s', (said, text) =>
  expect(friendlyCodexError(said)).toMatch(text),
);

// The filler takes 188 of the 200 characters shown. Cutting first would leave sk- and nine more,
// too short to be known as a key.
test('a key near the end is masked whole before the cut', () => {
  const text = friendlyCodexError(`${'a '.repeat(94)}sk-${'b1'.repeat(30)}`);
  expect(text).not.toContain('b1b1');
});

// Either sign is enough by itself: the status in the text without a code, or the code without a
// message.
test.each([
  { message: 'unexpected status 401 Unauthorized: Missing bearer' },
  { codexErrorInfo: 'unauthorized' },
])('a missing login is named as that, and leads to the connections: %o', (error) =>
  expect(codexError(error)).toEqual({ text: expect.stringContaining('не вошёл в ChatGPT'), connect: true }),
);
