// Stand-ins for the speech server's program and for its model.
import { cpSync, mkdirSync, symlinkSync, writeFileSync } from 'node:fs';
import type { ServerResponse } from 'node:http';
import { dirname, join, resolve } from 'node:path';
import { ENGINE_REL } from '../../src/main/services/voice/whisper-files.ts';
import { serve } from '../loopback-service.ts';

/** A process as the real one is, but the test answers for it: its "model" is the test's address. */
const PROGRAM = `#!${process.execPath}
const { createServer, request } = require('node:http');
const option = (name) => process.argv[process.argv.indexOf(name) + 1];
const address = require('node:fs').readFileSync(option('-m'), 'utf8');
if (!address) process.exit(3);
createServer((asked, answer) => {
  if (asked.url === option('--request-path') + '/health') return answer.end('{"status":"ok"}');
  const passed = request(address, { method: 'POST', headers: { pid: process.pid } }, (given) => {
    given.pipe(answer.writeHead(given.statusCode));
  });
  asked.pipe(passed.on('error', () => answer.destroy()));
}).listen(option('--port'), option('--host'));
`;

export interface SpeechRequest {
  readonly fields: Readonly<Record<string, string>>;
  readonly pid: number;
}

/** A text is recognised; a function answers as it likes, or never. */
export type SpeechAnswer = string | ((response: ServerResponse, request: SpeechRequest) => unknown);

export const crash: SpeechAnswer = (_response, { pid }) => process.kill(pid, 'SIGKILL');

export function placeModel(data: string, content: string | Buffer): void {
  mkdirSync(join(data, 'models'), { recursive: true });
  writeFileSync(join(data, 'models', 'ggml-test.bin'), content);
}

/** A copy of the application, in which the double can stand where the server belongs. Answers its build. */
export function copyApplication(appFolder: string): string {
  cpSync('dist', join(appFolder, 'dist'), { recursive: true });
  for (const name of ['node_modules', 'app', 'package.json'])
    symlinkSync(resolve(name), join(appFolder, name));
  return join(appFolder, 'dist');
}

/** A second without a sound stands between two phrases of a spoken file. */
const phrasesIn = (body: string): number =>
  body
    .slice(body.indexOf('data'))
    .split(/\0{32000,}/)
    .filter((sound) => sound.length > 5000).length;

/**
 * Each phrase takes the next of `answers`, or else `usual`: a busy machine sends several in one recording. The second of
 * silence that warms a server takes none.
 */
export async function startSpeechDouble(appFolder: string, data: string, usual: SpeechAnswer = '') {
  const answers: SpeechAnswer[] = [];
  const requests: SpeechRequest[] = [];
  const service = await serve((request, response, body) => {
    const fields = [...body.matchAll(/name="(\w+)"\r\n\r\n(.*)\r\n/g)].map(([, name, value]) => [
      name,
      value,
    ]);
    const asked = { fields: Object.fromEntries(fields), pid: Number(request.headers.pid) };
    const isWarmUp = body.includes(`data\0}\0\0${'\0'.repeat(32_000)}\r\n`);
    if (!isWarmUp) requests.push(asked);
    let answer = isWarmUp ? '' : (answers.shift() ?? usual);
    for (let more = phrasesIn(body) - 1; more > 0 && typeof answer === 'string'; more -= 1) {
      if (typeof answers[0] !== 'string') break;
      answer += ` ${answers.shift()}`;
    }
    return typeof answer === 'string'
      ? response.end(JSON.stringify({ text: answer }))
      : answer(response, asked);
  });
  const program = join(appFolder, ENGINE_REL);
  mkdirSync(dirname(program), { recursive: true });
  writeFileSync(join(dirname(program), 'package.json'), '{}');
  writeFileSync(program, PROGRAM, { mode: 0o755 });
  placeModel(data, service.url);
  return { ...service, answers, requests };
}

/** The real server loads this, and hears nothing with it: the head of the smallest model, and 256 tokens. */
export function modelWithoutWeights(): Buffer {
  const numbers = (...list: number[]) => Buffer.from(Int32Array.from(list).buffer);
  return Buffer.concat([
    numbers(0x67676d6c, 51865, 1500, 384, 6, 4, 448, 384, 6, 4, 80, 1, 80, 201),
    Buffer.alloc(80 * 201 * 4),
    numbers(256),
    ...Array.from({ length: 256 }, (_, byte) => Buffer.from([1, 0, 0, 0, byte])),
  ]);
}
