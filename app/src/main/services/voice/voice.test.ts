/*
 * Calls the voice channels the way a window would, with a server double that can only fail and the
 * real fallback client in front of a small Node script. The script takes its order from the first
 * term and writes what it was given into its text, so a test can read language, term count and
 * file from the answer. `start` wires a set and ends its engine once the test is over.
 */
import { existsSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { processesWith } from '../../../../test/processes.ts';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { t } from '../../core/i18n.ts';
import { createAsrClient } from './asr-client.ts';
import { register, TRANSCRIBE_MAX_BYTES } from './voice.ts';
import { SERVER_DOWN } from './whisper-server.ts';

const log = vi.spyOn(console, 'log').mockImplementation(() => undefined);
vi.spyOn(console, 'warn').mockImplementation(() => undefined);

/** Does what the first term says. */
const ENGINE = `require('readline').createInterface({ input: process.stdin }).on('line', (line) => {
  const { id, file, lang, terms } = JSON.parse(line);
  const say = (reply) => console.log('{broken\\n\\nnull\\n{"id":0,"ok":true}\\n' + JSON.stringify({ id, ...reply }));
  const { mode, size } = require('fs').statSync(file);
  if (terms[0] === 'exit') process.exit(1);
  if (terms[0] === 'fail') say({ ok: false });
  else if (terms[0] === 'refuse') say({ ok: false, unserved: true, error: 'English only' });
  else if (terms[0] !== 'hang') say({ ok: true, text: '[шум] ' + [lang, terms.length, size, mode.toString(8), file].join(' ') });
});`;

const SPEECH = new Float32Array(100).fill(0.2);

/**
 * Without a failure the server counts as unavailable and is not asked; with one it is available
 * and rejects every request with it. The default limit of 200 s keeps timeouts out of tests that
 * set none.
 */
function start(failure?: Error, timeoutMs = (_seconds: number) => 200_000) {
  const script = join(tempFolder(), 'engine.cjs');
  writeFileSync(script, ENGINE);
  const fallback = createAsrClient({ script, getSafeDir: () => dirname(script), timeoutMs });
  onTestFinished(() => fallback.killAsrEngine());
  const server = {
    available: () => !!failure,
    transcribe: vi.fn(() => Promise.reject(failure)),
    reset: vi.fn(),
  };
  const channels = new Map<string, (event: string, ...args: never[]) => unknown>();
  register<string>(
    {
      handle: (name, answer) => channels.set(name, answer),
      on() {},
      validateSender: (from) => from === 'own',
    },
    { server, fallback, mediaAccess: async () => 'granted' },
  );
  const call = (name: string, from: string, ...args: unknown[]) =>
    channels.get(name)?.(from, ...(args as never[]));
  const transcribe = async (...args: unknown[]) =>
    (await call('voice:transcribe', 'own', ...args)) as { text: string };
  return { server, call, transcribe, running: () => processesWith(script) };
}

test('when the server fails it is dropped, and the fallback hears a private file that is gone afterwards', async () => {
  const { server, transcribe } = start(new Error('hung'));
  // Of the 51 terms the number 7 is dropped and the fifty words are cut to 40. 'xx' is no known
  // language, so the default, ru, is used. The 100 samples come as a plain array and reach the
  // file at 4 bytes each, hence 400.
  const { text } = await transcribe([...SPEECH], 'xx', [7, ...Array(50).fill('секрет')]);
  expect(text).toMatch(/^ru 40 400 100600 \/.*plv_asr_1\.f32$/);
  expect([existsSync(dirname(text.split(' ').at(-1) ?? '')), server.reset.mock.calls.length]).toEqual([
    false,
    1,
  ]);
  expect(log.mock.lastCall?.[0]).toMatch(
    /^\[voice-timing\] \{"engine":"asr-engine","ok":true(,"\w+Ms":\d+){6}\}$/,
  );
});

test('what is no recording reaches no engine', async () => {
  const { server, call, transcribe, running } = start(new Error('unasked'));
  // Matched with the keys below by position. The fourth is one sample, 4 bytes, over the limit.
  // The empty array still counts as samples, since `every` holds for it, and is refused only after
  // trimming.
  const inputs = ['sound', [0.1, '2'], new Uint8Array(4), new Float32Array(TRANSCRIBE_MAX_BYTES / 4 + 1), []];
  const keys = ['audioBadFormat', 'audioBadFormat', 'audioBadFormat', 'audioTooBig', 'emptyRec'];
  expect(await Promise.all(inputs.map((input) => transcribe(input)))).toEqual(
    keys.map((key) => ({ ok: false, error: t(`main.voice.${key}`) })),
  );
  expect(await call('voice:transcribe', 'foreign', SPEECH)).toEqual({
    ok: false,
    error: t('main.untrustedWindow'),
  });
  expect([await call('voice:micAccess', 'own'), await call('voice:micAccess', 'foreign')]).toEqual([
    'granted',
    'denied',
  ]);
  // The server was available here, so its empty list of calls shows that each refusal came before
  // it was asked.
  expect([server.transcribe.mock.calls, running()]).toEqual([[], []]);
});

// noEngine takes two things: an engine that answers unserved, and a server that is absent or
// failed with SERVER_DOWN. A plain 'crashed' error has no such code, so the flag stays out.
test.each([
  ['fail', undefined, { error: t('main.voice.asrFailed') }],
  ['exit', undefined, { error: t('main.voice.asrGone') }],
  ['refuse', undefined, { error: 'English only', noEngine: true }],
  [
    'refuse',
    Object.assign(new Error('down'), { code: SERVER_DOWN }),
    { error: 'English only', noEngine: true },
  ],
  // The next try finds a fresh server.
  ['refuse', new Error('crashed'), { error: 'English only' }],
])('an engine told to %s, after the server said %s', async (order, failure, answer) => {
  const { transcribe } = start(failure);
  expect(await transcribe(SPEECH, 'ru', [order])).toEqual({ ok: false, ...answer });
  // Without terms the script answers normally; after 'exit' that takes a new process.
  expect(await transcribe(SPEECH, 'en')).toMatchObject({ ok: true });
});

test('a hung engine is ended with all who wait for it, and a fresh one serves the next', async () => {
  // Handed out call by call: the first may wait 200 s, the second 1 s. When the second runs out,
  // the process they share is ended, so the first hears that the engine is gone.
  const limits = [200_000, 1000, 200_000];
  const { transcribe, running } = start(undefined, () => limits.shift() ?? 0);
  expect(await Promise.all([1, 2].map(() => transcribe(SPEECH, 'en', ['hang'])))).toEqual([
    { ok: false, error: t('main.voice.asrGone') },
    { ok: false, error: expect.stringContaining(t('main.voice.asrTimeout', { dur: '1' })) },
  ]);
  expect(await transcribe(SPEECH, 'en')).toMatchObject({ ok: true });
  await expect.poll(running).toHaveLength(1);
});
