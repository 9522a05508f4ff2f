/*
 * Runs the translation handler against a local HTTP service, so that both the answer and the
 * requests that went out can be checked. Before each test a fresh `services.json` names that
 * service as `translateHost`, and the handler finds it through the stubbed data folder. A test
 * sets `replies` before it calls `ask`.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type LoopbackService, serve } from '../../../../test/loopback-service.ts';
import { tempFolder } from '../../../../test/temp-folder.ts';
import type { Translation } from '../../../shared/channels/translate.ts';
import { register } from './translate.ts';

let folder: string;
let service: LoopbackService;
let requests: { url: string; body: string }[];
/** What the service answers, by target language. */
let replies: Record<string, unknown>;

beforeEach(async () => {
  folder = tempFolder();
  vi.stubEnv('VARNOLT_USER_DATA', folder);
  requests = [];
  service = await serve((request, response, body) => {
    requests.push({ url: request.url ?? '', body });
    // The target language in the address picks the reply. A number becomes the status of the
    // response, anything else its JSON body.
    const reply = replies[/tl=(\w+)/.exec(request.url ?? '')?.[1] ?? ''];
    if (typeof reply === 'number') response.writeHead(reply);
    response.end(JSON.stringify(reply));
  });
  writeFileSync(join(folder, 'services.json'), JSON.stringify({ translateHost: service.url }));
});
afterEach(() => {
  service.close();
  vi.unstubAllEnvs();
});

function ask(text: unknown, trusted = true): Promise<Translation> {
  const handlers: ((event: object, text: unknown) => unknown)[] = [];
  register({
    handle: (_, answer) => void handlers.push(answer as never),
    on: () => {},
    validateSender: () => trusted,
  });
  return Promise.resolve(handlers[0]?.({}, text) as Translation);
}

// The Russian row needs a reply for both languages, as the first request finds the source to be
// `ru` and a second one asks for English. In the last row the segments `'odd'` and `[null]` add
// nothing to the text, and the absent source language becomes empty.
test.each([
  ['Good day', { ru: [[['Добрый, '], ['день']], null, 'en'] }, { text: 'Добрый, день', src: 'en', tl: 'ru' }],
  ['Привет', { ru: [[['Привет']], null, 'ru'], en: [[['Hello']]] }, { text: 'Hello', src: 'ru', tl: 'en' }],
  ['?', { ru: [[['?'], 'odd', [null]]] }, { text: '?', src: '', tl: 'ru' }],
])('"%s" is translated', async (text, given, answer) => {
  replies = given;
  expect(await ask(text)).toEqual({ ok: true, ...answer });
});

test('only the beginning of a long text travels, in the body and without half a sign', async () => {
  replies = { ru: [[['x']]] };
  // 1999 pairs and one `a` make 3999 characters. The emoji takes two, so the cut at 4000 keeps its
  // first half, which must go as well: `encodeURIComponent` throws on it.
  await ask(`${'a&'.repeat(1999)}a😀tail`);
  expect(requests).toEqual([
    { url: '/translate_a/single?client=gtx&sl=auto&tl=ru&dt=t', body: `q=${'a%26'.repeat(1999)}a` },
  ]);
});

test.each([
  ['a refusal', 'x', { ru: 429 }, 'TRANSLATE_HTTP_429'],
  ['an answer of another shape', 'x', { ru: { text: 'x' } }, 'TRANSLATE_BAD_REPLY'],
  ['nothing to translate', ' \n', {}, 'Нечего переводить'],
])('%s is told', async (_, text, given, error) => {
  replies = given;
  expect(await ask(text)).toEqual({ ok: false, error });
});

test('without an address, or for a foreign page, nothing leaves', async () => {
  expect(await ask('x', false)).toMatchObject({ ok: false });
  writeFileSync(join(folder, 'services.json'), '{}');
  expect(await ask('x')).toMatchObject({ ok: false, error: expect.stringContaining('translateHost') });
  expect(requests).toEqual([]);
});
