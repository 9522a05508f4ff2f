/*
 * Tests the network helpers of the providers without a network: request feeds
 * providerFetchWithRetry prepared answers and collects in told, in order, the reasons for retries
 * and the seconds of quota waits. The other tests cover the wording of refusals, the reading of a
 * stream cut at any byte, the joining of tool calls from pieces, and the bill of a turn.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { setUiLang } from '../../core/i18n.ts';
import {
  addRoundUsage,
  forEachSseChunk,
  mergeToolCallDelta,
  newBill,
  openaiUsageDone,
  providerFetchWithRetry,
  providerHttpError,
  type ToolCallSlot,
} from './provider-net.ts';

beforeEach(() => void setUiLang('en'));

/**
 * Gives a function, not a Response: a body can be read only once, so a repeated answer has to be
 * built anew.
 */
const quota =
  (...details: object[]) =>
  () =>
    Response.json([{ error: { details } }], { status: 429 });
const retryIn = { retryDelay: '5s' };
const limited = (message: string, headers?: Record<string, string>) => () =>
  new Response(JSON.stringify({ error: { message } }), { status: 429, ...(headers && { headers }) });
const status = (code: number) => () => new Response('body', { status: code });
const failing = (message: string) => () => Promise.reject(new TypeError(message));

/** A server that gives these answers in order, and the last one for ever. */
function request(answers: (() => Response | Promise<Response>)[], init: RequestInit = {}, delays = [1, 1]) {
  const told: unknown[] = [];
  // Answers are taken from the front until one is left, and that one is called again for each
  // further request.
  const server = vi.fn(async () => (answers.length > 1 ? answers.shift() : answers[0])?.() as Response);
  const hooks = {
    delays,
    onRetry: (why: unknown) => told.push(why),
    onQuotaWait: (seconds: number) => told.push(seconds),
  };
  return { server, told, response: providerFetchWithRetry(server, 'https://api.example/chat', init, hooks) };
}

// Waits are told with a margin of one second and rounded up: 5 s gives 6, 20 s gives 21, and 1.5 s
// gives 2.5 and so 3. The quota that never returns uses up its three waits, then the two ordinary
// delays as plain 429 retries, and only then is its response handed back.
test.each([
  [
    'a dropped connection and a busy server',
    [failing('fetch failed'), status(503), status(200)],
    200,
    ['network', 503],
  ],
  ['a server that stays down', [status(500)], 500, [500, 500]],
  ['a refusal', [status(404), status(200)], 404, []],
  ['a quota that never returns', [quota(retryIn)], 429, [6, 6, 6, 429, 429]],
  ['a wait in a header', [limited('Slow down', { 'retry-after': '20' }), status(200)], 200, [21]],
  ['a wait in words', [limited('Please try again in 1.5s. See …'), status(200)], 200, [3]],
])('retries: %s', async (_, answers, code, retries) => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const { response, told } = request(answers);
  // Runs the pauses before the response is awaited: with fake timers, the await alone would never
  // end.
  await vi.runAllTimersAsync();
  expect([(await response).status, told]).toEqual([code, retries]);
});

// Neither case may wait: the first has no credit, and 6m10s is 370 s, above the longest wait of 65
// s. Hence told stays empty.
test.each([
  ['an account without credit', { error: { code: 'insufficient_quota' } }, /balance has run out/],
  ['a long wait', { error: { message: 'Please try again in 6m10s.' } }, /again in 7 min/],
])('%s is told at once', async (_, body, words) => {
  const { response, told } = request([() => Response.json(body, { status: 429 })]);
  expect([providerHttpError('GPT', 429, await response, JSON.stringify(body)), told]).toEqual([
    expect.stringMatching(words),
    [],
  ]);
});

test('another failure is not retried, and a Stop ends a pause at once', async () => {
  await expect(request([failing('Invalid URL'), status(200)]).response).rejects.toThrow('Invalid URL');
  const stop = new AbortController();
  // The pause lasts an hour, so the test can end in time only if the abort cuts it short.
  const { response, told } = request([status(503)], { signal: stop.signal }, [3_600_000]);
  await vi.waitFor(() => expect(told).toEqual([503]));
  stop.abort();
  await expect(response).rejects.toMatchObject({ name: 'AbortError' });
});

test('a daily quota is not waited for, and the person reads its size', async () => {
  // The violation per minute comes first, so its 5 must not be taken for the daily size. In the
  // daily one a nested record stands between the id and the 20, which the search has to step over.
  const violations = [
    { quotaId: 'RequestsPerMinute', quotaValue: '5' },
    { quotaId: 'RequestsPerDayPerProject', quotaDimensions: { model: 'flash' }, quotaValue: '20' },
  ];
  // A retryDelay of 5 s is there too, and would be waited out if the daily quota didn't go first.
  const { response, told } = request([quota({ violations }, retryIn)]);
  expect([providerHttpError('Gemini', 429, await response), told]).toEqual([
    expect.stringMatching(/today.*: 20\)/),
    [],
  ]);
});

test('a 403 is logged once and without the key; its body still reaches the caller', async () => {
  const warned = vi.spyOn(console, 'warn').mockImplementation(() => undefined);
  const body = JSON.stringify({ error: 'elsewhere', key: 'plain0session0value' });
  const { response } = request([() => new Response(body, { status: 403 })], {
    headers: { Authorization: 'Bearer plain0session0value' },
  });
  expect(providerHttpError('VARNOLT', 403, undefined, await (await response).text())).toMatch(
    'another computer',
  );
  // Compares the whole list of calls, so a second warning would fail it too. The lookahead forbids
  // the start of the key anywhere after "403".
  expect(warned.mock.calls).toEqual([[expect.stringMatching(/^\[providers\] 403(?!.*plain0).*elsewhere/)]]);
  warned.mockRestore();
});

test('a stream gives the same chunks wherever its bytes are cut, and only its end mark ends it', async () => {
  const bytes = Buffer.from(
    ': ping\r\ndata: {"a":"привет"}\r\n\ndata:\ndata: {broken\ndata:{"a":2}\ndata: [DONE]',
  );
  // Cuts at each byte, also inside the two-byte Cyrillic letters and between \r and \n.
  for (let at = 0; at < bytes.length; at++) {
    const chunks: unknown[] = [];
    const read = (...parts: Buffer[]) =>
      forEachSseChunk(
        parts,
        () => undefined,
        (chunk) => chunks.push(chunk.a),
      );
    expect([await read(bytes.subarray(0, at), bytes.subarray(at)), chunks]).toEqual([true, ['привет', 2]]);
    // The end mark is the last thing in the stream and has no line end, so a stream short of even
    // one byte must not count as finished.
    expect(await read(bytes.subarray(0, at))).toBe(false);
  }
});

// At one shared index, the new id with a name opens a second call. Without an index, the third
// piece has neither id nor name and so joins the latest call, b.
test.each([
  ['by their index', [0, 1, 0, 1], ['a read {"p":1}', 'b list {"q":2}']],
  ['all at one index', [0, 0], ['a read {"p', 'b list {"q']],
  ['without an index', [undefined, undefined, undefined], ['a read {"p', 'b list {"q":1}']],
])('the pieces of calls are joined: %s', (_, places, joined) => {
  const pieces = [
    { id: 'a', function: { name: 'read', arguments: '{"p' } },
    { id: 'b', function: { name: 'list', arguments: '{"q' } },
    { id: '', function: { arguments: '":1}' } },
    { function: { arguments: '":2}' } },
  ];
  const slots: ToolCallSlot[] = [];
  for (const [at, index] of places.entries()) mergeToolCallDelta(slots, { ...pieces[at], index });
  // Neither may leave a trace: null is no record, and the index lies far above the limit of 1024
  // calls.
  for (const broken of [null, { index: 2 ** 31, id: 'c' }]) mergeToolCallDelta(slots, broken);
  expect(slots.map(({ id, name, args }) => `${id} ${name} ${args}`)).toEqual(joined);
});

// The threshold itself counts as long: 199,999 stays out and 200,000 goes in, so the long part
// holds one request and the totals both, 399,999 in and 14 out.
test('the bill sums all requests, and apart those from the long threshold on', () => {
  const bill = newBill();
  expect(openaiUsageDone(undefined, 1000, bill)).toBeUndefined();
  for (const prompt_tokens of [199_999, 200_000])
    addRoundUsage(bill, { prompt_tokens, completion_tokens: 7 }, 200_000);
  expect(openaiUsageDone(undefined, 1000, bill)).toMatchObject({
    used: 0,
    bill: { input: 399_999, output: 14, rounds: 2, long: { input: 200_000, output: 7 } },
  });
});
