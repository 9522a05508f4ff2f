import { expect, test } from 'vitest';
import { claudeError, friendlyClaudeError, isConnLost, isTransientClaudeError } from './claude-errors.ts';

test.each([
  [{ api_error_status: 529, result: 'x' }, '', true],
  [{ api_error_status: 429, result: 'rate limit' }, '', false],
  [null, 'API Error: 503 Service not there', true],
  [null, 'API Error: 5031', false],
  [{ result: 'Overloaded' }, '', true],
  [null, '', false],
])('a passing failure of the service: %j %j', (result, text, transient) => {
  expect(isTransientClaudeError(result, text)).toBe(transient);
});

test.each([
  ['Usage limit reached. Resets at 3:45 pm', /15:45/],
  ['usage limit, resets 12:05 AM', /00:05/],
  ['limit reached, try again at 9:00', /09:00/],
  ['limit reached, resets 3 pm', /^[^0-9]*$/],
  ["You've hit your 5-hour limit · resets 9:34am (UTC)", /[Лл]имит.*09:34/],
  ["You've hit your weekly limit · resets Dec 29, 6:54pm (UTC)", /29 декабря.*18:54/],
  ['usage limit: connection closed', /[Лл]имит/],
  ["You've hit your org's monthly spend limit", /[Лл]имит/],
  [
    "API Error: Server is temporarily limiting requests (not your usage limit) · This would exceed your account's rate limit.",
    /не лимит подписки.*через минуту/,
  ],
  [
    'API Error: Request rejected (429) · This would exceed the rate limit for your organization',
    /через минуту/,
  ],
  ['API Error: 529 Overloaded. This is a server-side issue, usually temporary', /перегружен/],
  ['API Error: 403 OAuth token has been revoked', /[Вв]ойдите/],
  ['API Error: 403 Request not allowed', /стране.*\(403 Request not allowed\)/],
  ["API Error: Sonnet 4.5 can't help with this. Start a new session to continue.\n\nLearn more", /новый чат/],
  ['Prompt is too long · the request is ~212312 tokens (limit 200000)', /Сожмите/],
  ['Request too large (max 32MB). Accumulated images and attachments', /Сожмите/],
  ["There's an issue with the selected model (claude-opus-4-5). It may not exist", /claude-opus-4-5.*другую/],
  ['Request timed out. If the API is slow to answer', /интернет/],
  [
    'API Error: 400 messages.1: something is wrong',
    /^Сервис Claude .*\(400 messages.1: something is wrong\)$/,
  ],
  ['OAuth session expired and could not be refreshed', /[Вв]ойдите/],
  ['this login reached its time limit and cannot be renewed', /[Вв]ойдите/],
  ['401, connection reset', /[Вв]ойдите/],
  ['Connection closed mid-response', /[Сс]вязь/],
  ["API Error: Can't reach the API server — check your internet or DNS (EAI_AGAIN)", /интернет/],
  ['API Error: Connection refused — a firewall or proxy may be blocking it (ECONNREFUSED)', /интернет/],
  ['API Error: Connection dropped (ECONNRESET). Check the gateway', /интернет/],
  ['API Error: Connection lost while your computer was asleep', /[Сс]вязь/],
  [
    'API Error: Unable to connect to API: Self-signed certificate detected (DEPTH_ZERO_SELF_SIGNED_CERT)',
    /Wi-Fi/,
  ],
  [
    'API Error: API returned an empty or malformed response (HTTP 200). Response: body is an HTML page, 177 bytes',
    /Wi-Fi/,
  ],
  ['API Error: 511 Network Authentication Required. This is a server-side issue', /Wi-Fi/],
  ['bwrap: setting up uid map: Permission denied', /npm start/],
  ['MCP server terminated unexpectedly', /^MCP server terminated unexpectedly$/],
])('the card for %j', (raw, card) => {
  expect(friendlyClaudeError(raw)).toMatch(card);
});

test.each([
  ['401, connection reset', true],
  ['usage limit, 401', undefined],
  ['socket hang up', undefined],
])('%j leads to the connections: %s', (raw, connect) => {
  expect(claudeError(raw).connect).toBe(connect);
});

test('a limit that mentions a closed connection is no lost connection', () => {
  expect(isConnLost('usage limit, connection closed')).toBe(false);
  expect(isConnLost('socket hang up')).toBe(true);
});
