/*
 * Tests the life of the speech server and the pure helpers around it. One test runs the real
 * program if it is built; the others that need a process put a double in its place, queue answers
 * for it and read back the requests it got. Each server has its own data folder, whose models path
 * in the command line tells its processes from others.
 */
import { execFileSync, spawnSync } from 'node:child_process';
import { existsSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import {
  crash,
  modelWithoutWeights,
  placeModel,
  type SpeechAnswer,
  startSpeechDouble,
} from '../../../../test/doubles/speech-server.ts';
import { isThere } from '../../../../test/needed-program.ts';
import { processesWith } from '../../../../test/processes.ts';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { codeOf } from '../../../shared/errors.ts';
import { t } from '../../core/i18n.ts';
import { voicePrompt } from './voice-prompt.ts';
import { ENGINE_REL, modelPath } from './whisper-files.ts';
import { floatToWav } from './whisper-request.ts';
import { createWhisperServer, SERVER_DOWN } from './whisper-server.ts';

vi.spyOn(console, 'log').mockImplementation(() => undefined);

function serverIn(appFolder: string, timeoutMs = (_seconds: number) => 200_000, readyMs?: number) {
  const data = tempFolder();
  const server = createWhisperServer({ appFolder, getUserDataDir: () => data, timeoutMs, readyMs });
  // `kill` can be handed over bare, since it works on the closure and not on `this`.
  onTestFinished(server.kill);
  return { server, data, running: () => processesWith(join(data, 'models')) };
}

async function withDouble(timeoutMs?: () => number, readyMs?: number) {
  const app = tempFolder();
  // The server object may exist before its program and model do: it looks for both files at each
  // start, not when it is made.
  const made = serverIn(app, timeoutMs, readyMs);
  const double = await startSpeechDouble(app, made.data);
  onTestFinished(double.close);
  return { ...made, double };
}

// `npm test` builds it, and so does `npm run voice`.
test.runIf(isThere('whisper-server', existsSync(ENGINE_REL)))(
  'the real server starts, takes a request in any language, and stops',
  async () => {
    const { server, data, running } = serverIn('.');
    expect(server.available()).toBe(false);
    // Any file satisfies available(), so the program is started, but it can't get ready with this
    // one and the request is rejected.
    placeModel(data, 'no model');
    await expect(server.transcribe([0.1], 'ru')).rejects.toThrow(t('main.wh.down'));
    placeModel(data, modelWithoutWeights());
    await expect.poll(server.ensure).toBe(true);
    expect(await server.transcribe(new Float32Array(24_000).fill(0.1), 'auto', ['Ёж'])).toBe('');
    expect(running()).toHaveLength(1);
    // A web page can find the port, and this call would make the server load any file.
    const port = /--port (\d+)/.exec(
      String(execFileSync('ps', ['-wwo', 'args=', '-p', `${running()}`])),
    )?.[1];
    expect((await fetch(`http://127.0.0.1:${port}/load`, { method: 'POST' })).status).toBe(404);
    // An agent's program that listens there too would hear the person, and answer for the server.
    const eavesdrop = `IO::Socket::INET->new(LocalAddr => '127.0.0.1:${port}', Listen => 1, ReusePort => 1) or die $!`;
    expect(spawnSync('perl', ['-MIO::Socket::INET', '-e', eavesdrop], { encoding: 'utf8' }).stderr).toMatch(
      /in use/,
    );
    server.kill();
    await expect.poll(running).toEqual([]);
  },
);

test('callers share one start, and a start that was dropped starts nothing', async () => {
  const { server, double, running } = await withDouble();
  // This start is still waiting for a free port when reset raises the drop count. It compares the
  // count before launching and returns false, so only the second start makes a process.
  const dropped = server.ensure();
  server.reset();
  const started = server.ensure();
  expect(server.ensure()).toBe(started);
  expect([await dropped, await started, running().length]).toEqual([false, true, 1]);

  // The old process ends only when the new one is on its way.
  server.reset();
  double.answers.push(' Раз,\n два. ', 'три');
  expect([await server.transcribe([0.5], 'auto'), await server.transcribe([0.5], 'Russian')]).toEqual([
    'Раз, два.',
    'три',
  ]);
  // 'Russian' is no lower-case code of two or three letters, so the interface language, ru, is
  // sent instead.
  expect(double.requests.map(({ fields }) => fields.language)).toEqual(['auto', 'ru']);
  expect(running()).toEqual([...new Set(double.requests.map(({ pid }) => pid))]);
});

test.each<[string, SpeechAnswer, string | RegExp]>([
  ['a status', (response) => response.writeHead(503).end(), t('main.wh.badCode', { code: 503 })],
  ['no JSON', (response) => response.end('<html>'), t('main.wh.badAnswer')],
  ['an error under 200', (response) => response.end('{"error":"no"}'), t('main.wh.badAnswer')],
  ['a crash', crash, /hang up|ECONNRESET/],
])('%s is a failure, not an empty text', async (_name, answer, error) => {
  const { server, double } = await withDouble();
  double.answers.push(answer);
  await expect(server.transcribe([0.5], 'ru')).rejects.toThrow(error);
});

test.each<[string, SpeechAnswer]>([
  ['before', () => undefined],
  ['within', (response) => response.writeHead(200).write('{')],
])('a server that hangs %s its answer is given up', async (_name, answer) => {
  // The 1 s limit holds for recognition only. Start-up has limits of its own, so the server still
  // comes up.
  const { server, double } = await withDouble(() => 1000);
  double.answers.push(answer);
  await expect(server.transcribe([0.5], 'ru')).rejects.toThrow(t('main.voice.asrTimeout', { dur: '1' }));
});

// With readyMs 0 one failed health check ends the wait, but the process stays, so the error has no
// code and codeOf gives ''. With an empty model the process exits, no server is left, and the
// error carries SERVER_DOWN.
test.each<[string, { readyMs?: number; model?: string }, string]>([
  ['that still loads its model is late', { readyMs: 0 }, ''],
  ['that ends at once is down', { model: '' }, SERVER_DOWN],
])('a server %s', async (_name, { readyMs, model }, code) => {
  const { server, data } = await withDouble(undefined, readyMs);
  if (model !== undefined) placeModel(data, model);
  expect(await server.transcribe([0.5], 'ru').catch(codeOf)).toBe(code);
});

test('of the processes only our own orphaned servers are ended', async () => {
  const ours = `/opt/app/${ENGINE_REL} -m x`;
  // Pid 5 is ours and has parent 1, so it is ended. 6 still has a living parent, 7 lacks our path,
  // 8 is passed as selfPid, and 0 would signal a whole process group. 13 is tried, but its kill
  // throws, so the count is 1 after two calls.
  const rows = [
    [5, 1, ours],
    [6, 9, ours],
    [7, 1, 'whisper-server'],
    [8, 1, ours],
    [0, 1, ours],
    [13, 1, ours],
  ] as const;
  const list = () => rows.map(([pid, ppid, command]) => ({ pid, ppid, command }));
  const kill = vi.fn((pid: number) => expect(pid, 'of another user').not.toBe(13));
  expect(await serverIn('.').server.cleanupOrphans({ list, kill, selfPid: 8 })).toBe(1);
  expect(kill.mock.calls).toEqual([[5], [13]]);
});

test('the model is the named one, the only one, or the default', () => {
  const data = tempFolder();
  const chosen = (env = {}) => modelPath(data, env).replace(`${data}/models/`, '');
  placeModel(data, '');
  expect(chosen()).toBe('ggml-test.bin');
  // With two models there is no only one any more, so the default name is returned although no
  // such file exists.
  writeFileSync(join(data, 'models', 'ggml-small.bin'), '');
  expect([{}, { PLV_WHISPER_MODEL_NAME: 'small' }, { PLV_WHISPER_MODEL: '/m.bin' }].map(chosen)).toEqual([
    'ggml-large-v3-turbo.bin',
    'ggml-small.bin',
    '/m.bin',
  ]);
});

test('samples are clamped into 16 bits', () => {
  const wav = floatToWav(Float32Array.of(1.5, -1.5, 0.5, Number.NaN));
  // The samples start after the 44 bytes of the header. 1.5 and -1.5 are held at full scale, 0.5
  // gives 16,383.5 and loses its fraction, and NaN becomes silence.
  expect([44, 46, 48, 50].map((at) => wav.readInt16LE(at))).toEqual([32_767, -32_767, 16_383, 0]);
  expect([wav.toString('latin1', 36, 40), wav.readUInt32LE(4), wav.readUInt32LE(40)]).toEqual([
    'data',
    44,
    8,
  ]);
});

test("the prompt is short, ends in the person's first words, and can't break the request", () => {
  // The line break becomes a space, and the 41 letters are one over the limit for a term. Each
  // kept term costs its length plus 2 of 260: 12 for the first, 9 each for Термин0 to Термин9, 10
  // each for Термин10 to Термин24, 252 together. The next one no longer fits. Reversing then puts
  // the first term last.
  const prompt = voicePrompt('ru', [
    'Первое\r\n--x',
    'y'.repeat(41),
    ...Array.from({ length: 38 }, (_, at) => `Термин${at}`),
  ]);
  expect(prompt).toMatch(/^Открой[^\r\n]{300,450}Термин0, Первое --x\.$/);
  expect(voicePrompt('auto')).toBe('API, JSON, TypeScript, npm.');
});
