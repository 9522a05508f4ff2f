// What is said to the speech server, and what is made of its answer.
import { request } from 'node:http';
import { text } from 'node:stream/consumers';
import { parseRecord } from '../../../shared/values.ts';
import { SAMPLE_RATE, toPcm16 } from '../../../shared/voice/samples.ts';
import { formatDuration, t, uiLang } from '../../core/i18n.ts';
import { voicePrompt } from './voice-prompt.ts';

export const HOST = '127.0.0.1';
const HEALTH_MS = 1500;

/** Five minutes of speech get a quarter of an hour. */
export const recognizeTimeoutMs = (seconds: number): number => Math.round(60_000 + seconds * 2800);

export const timeoutText = (ms: number): string =>
  t('main.voice.asrTimeout', { dur: formatDuration(Math.round(ms / 1000)) });

function resolveLangCode(lang: unknown): string {
  if (typeof lang === 'string' && /^(?:auto|[a-z]{2,3})$/.test(lang)) return lang;
  return uiLang() === 'en' ? 'en' : 'ru';
}

export function buildInferenceFields(lang: unknown, terms?: readonly unknown[]): Record<string, string> {
  const code = resolveLangCode(lang);
  return {
    response_format: 'json',
    prompt: voicePrompt(code, terms),
    temperature: '0',
    // A second, warmer pass is where most text on pauses is invented.
    temperature_inc: '0',
    // Also "auto": without the field the server takes all speech for English.
    language: code,
  };
}

export function floatToWav(samples: Float32Array): Buffer {
  const data = Buffer.from(toPcm16(samples).buffer);
  const head = Buffer.from('RIFF....WAVEfmt ....................data....');
  head.writeUInt32LE(36 + data.length, 4);
  head.writeUInt32LE(16, 16);
  // PCM, one channel.
  head.writeUInt16LE(1, 20);
  head.writeUInt16LE(1, 22);
  head.writeUInt32LE(SAMPLE_RATE, 24);
  head.writeUInt32LE(SAMPLE_RATE * 2, 28);
  head.writeUInt16LE(2, 32);
  head.writeUInt16LE(16, 34);
  head.writeUInt32LE(data.length, 40);
  return Buffer.concat([head, data]);
}

function buildMultipart(boundary: string, wav: Buffer, fields: Record<string, string>): Buffer {
  const part = (name: string) => `--${boundary}\r\nContent-Disposition: form-data; name="${name}"`;
  const texts = Object.entries(fields).map(([name, value]) => `${part(name)}\r\n\r\n${value}\r\n`);
  return Buffer.concat([
    Buffer.from(`${part('file')}; filename="audio.wav"\r\nContent-Type: audio/wav\r\n\r\n`),
    wav,
    Buffer.from(`\r\n${texts.join('')}--${boundary}--\r\n`),
  ]);
}

/** Where one server listens. All its paths lie under `root`. */
export interface Place {
  readonly port: number;
  readonly root: string;
}

interface Call {
  readonly path: string;
  readonly timeout: number;
  readonly method?: string;
  readonly headers?: Record<string, string | number>;
}

/** Not `fetch`: that gives up on an answer after five minutes, and a long recording takes more. */
function ask({ port, root }: Place, call: Call, body?: Buffer): Promise<{ status: number; body: string }> {
  return new Promise((resolve, reject) => {
    const asked = request({ host: HOST, port, agent: false, ...call, path: root + call.path }, (answer) => {
      text(answer).then((read) => resolve({ status: answer.statusCode ?? 0, body: read }), reject);
    });
    asked.on('timeout', () => {
      // First: of a call that is broken off within its answer, the answer would say only that it was.
      reject(new Error(timeoutText(call.timeout)));
      asked.destroy();
    });
    asked.on('error', reject);
    asked.end(body);
  });
}

export const isHealthy = (place: Place): Promise<boolean> =>
  ask(place, { path: '/health', timeout: HEALTH_MS }).then(
    ({ status }) => status === 200,
    () => false,
  );

export async function inference(
  place: Place,
  samples: Float32Array,
  fields: Record<string, string>,
  timeout: number,
): Promise<string> {
  const boundary = `----plvwhisper${Date.now()}`;
  const form = buildMultipart(boundary, floatToWav(samples), fields);
  const headers = {
    'Content-Type': `multipart/form-data; boundary=${boundary}`,
    'Content-Length': form.length,
  };
  const { status, body } = await ask(place, { method: 'POST', path: '/inference', headers, timeout }, form);
  if (status !== 200) throw new Error(t('main.wh.badCode', { code: status }));
  const answer = parseRecord(body);
  // The server tells some of its failures under the status 200.
  if (!answer || answer.error) throw new Error(t('main.wh.badAnswer'));
  return String(answer.text || '')
    .replace(/\s+/g, ' ')
    .trim();
}
