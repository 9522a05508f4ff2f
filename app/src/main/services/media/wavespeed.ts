// The client of WaveSpeed, the main provider: with the person's own key, or through the account's relay.
import type { RunFailure } from '../../../shared/media/runs.ts';
import { isRecord, listOf, recordOf, textOf } from '../../../shared/values.ts';
import { t } from '../../core/i18n.ts';
import { PROVIDERS } from '../providers/contract.ts';
import { type FileType, sniffAudio, sniffImage, type TypedBytes } from './file-types.ts';
import type { MediaProviderKey } from './media-account.ts';
import { cutOff, failure, isHttps, MIB, type Result, type Transport, tailOf, within } from './media-net.ts';
import { num } from './media-util.ts';
import {
  ask,
  askBalance,
  downloadOutput,
  type Fields,
  followTask,
  type OnTick,
  OUTPUT_MAX_BYTES,
  type ProviderPollResult,
  type ProviderSubmitResult,
  submitTask,
  svcError,
  type TaskApi,
  TRANSFER_MS,
} from './provider-tasks.ts';

export { sniffAudio, sniffImage };

export interface WaveSpeedStep {
  /** The model's path. */
  readonly model: string;
  readonly body: object;
  /** Sound comes by its address; everything else inside the answer, as base64. */
  readonly audio?: boolean;
}

const api: TaskApi = { base: () => PROVIDERS.wavespeed.apiUrl, relay: '/v1/media/ws/' };
const CODE = { noMoney: 1407, content: 1200, media: 1402 };
const FAILED_STATES = ['failed', 'cancelled', 'timeout', 'deleted'];
const ADDRESS_RE = /^https?:\/\//i;
/** The answer of a finished task holds its output: a picture of 40 MiB, or a video of 300, as base64. */
const PICTURE_REPLY_MAX_BYTES = 56 * MIB;
const VIDEO_REPLY_MAX_BYTES = 402 * MIB;

const taskOf = (data: Fields): Fields => (isRecord(data.data) ? data.data : data);
const lacksMoney = (code: unknown, words: string): boolean =>
  code === CODE.noMoney || /insufficient|credit/i.test(words);

export function wsErrorText(status: number, data: Fields, rawText: string): string {
  const inner = recordOf(data.data);
  const code = num(data.code) || num(inner.code);
  const message = textOf(data.message) || textOf(data.error) || textOf(inner.error) || rawText;
  if (svcError(data)) return svcError(data);
  if (code === CODE.noMoney || status === 402 || /insufficient|balance|credit/i.test(message))
    return t('main.ws.noMoney');
  if (status === 401 || code === 401) return t('main.ws.badKey');
  if (code === CODE.content || /moderat|sensitive|nsfw/i.test(message)) return t('main.ws.content');
  if (status === 429 || code === 429) return t('main.ws.busy');
  if (code === CODE.media) return t('main.ws.media');
  return t('main.ws.code', { code: code || status || '?' }) + tailOf(message);
}

/** Whether another provider may get a job whose submit failed. It would refuse the content or a bad field too. */
export const wsFallbackOk = ({ network, status = 0, noMoney, unsure }: RunFailure): boolean =>
  !unsure && (network === true || status >= 500 || noMoney === true);

export function wsSubmit(
  key: MediaProviderKey,
  step: WaveSpeedStep,
  ac: AbortController,
  transport?: Transport,
): Promise<ProviderSubmitResult> {
  const body = step.audio ? step.body : { ...step.body, enable_base64_output: true };
  return submitTask({ api, key, path: step.model, body, ac, transport }, ({ ok, status, data, text }) => {
    if (!ok) {
      const noMoney = status === 402 || lacksMoney(data.code, text);
      return { ok: false, status, error: wsErrorText(status, data, text), noMoney };
    }
    const id = textOf(taskOf(data).id);
    return id ? { ok: true, id } : { ...failure('main.ws.noTask'), status };
  });
}

function endOf(data: Fields): ProviderPollResult | undefined {
  const { status, outputs, code, error } = taskOf(data);
  if (status === 'completed') return { ok: true, outputs: listOf(outputs) };
  if (!FAILED_STATES.includes(textOf(status))) return undefined;
  const words = wsErrorText(200, { code, message: error }, '');
  return { ok: false, status: 200, error: words, noMoney: lacksMoney(code, textOf(error)) };
}

export function wsPoll(
  key: MediaProviderKey,
  taskId: string,
  ac: AbortController,
  transport?: Transport,
  onTick?: OnTick,
  waitMs?: number,
  maxBytes = VIDEO_REPLY_MAX_BYTES,
): Promise<ProviderPollResult> {
  const path = `predictions/${encodeURIComponent(taskId)}/result`;
  return followTask(
    { api, key, path, ac, transport, maxBytes },
    { onTick, waitMs, endOf, errorText: wsErrorText },
  );
}

/** The first output of a photo task. An address that came in place of the bytes is not downloaded. */
export function decodeOutput([output]: readonly unknown[]): Result<TypedBytes> {
  if (typeof output !== 'string' || !output) return failure('main.ws.empty');
  if (ADDRESS_RE.test(output)) return failure('main.ws.tooBig');
  const buf = Buffer.from(output, 'base64');
  return buf.length > OUTPUT_MAX_BYTES ? failure('main.ws.tooBig') : asPicture(buf);
}

export function asPicture(buf: Buffer): Result<TypedBytes> {
  const type = sniffImage(buf);
  return type ? { ok: true, buf, ...type } : failure('main.ws.notImage');
}

/** Follows a photo task to its picture. */
export async function wsWait(
  key: MediaProviderKey,
  taskId: string,
  ac: AbortController,
  transport?: Transport,
  onTick?: OnTick,
): Promise<Result<TypedBytes>> {
  const ended = await wsPoll(key, taskId, ac, transport, onTick, undefined, PICTURE_REPLY_MAX_BYTES);
  return ended.ok ? decodeOutput(ended.outputs) : ended;
}

/** One output of either provider, an address or base64. */
export async function wsOutputBytes(
  output: unknown,
  ac: AbortController,
  transport?: Transport,
  maxBytes = OUTPUT_MAX_BYTES,
): Promise<Result<{ buf: Buffer }>> {
  const text = textOf(output);
  if (isHttps(output)) return downloadOutput(text, ac, { maxBytes, tooBig: 'main.ws.audioBig' }, transport);
  if (!text || ADDRESS_RE.test(text)) return failure('main.ws.notAudio');
  const buf = Buffer.from(text, 'base64');
  return buf.length > maxBytes ? failure('main.ws.audioBig') : { ok: true, buf };
}

export async function wsAudioOutput(
  [output]: readonly unknown[],
  ac: AbortController,
  transport?: Transport,
  maxBytes?: number,
): Promise<Result<TypedBytes>> {
  const got = await wsOutputBytes(output, ac, transport, maxBytes);
  if (!got.ok) return got;
  const type = sniffAudio(got.buf);
  return type ? { ...got, ...type } : failure('main.ws.notAudio');
}

/** Answers the address that models are given. WaveSpeed keeps the file for seven days. */
export async function wsUpload(
  key: MediaProviderKey,
  bytes: Uint8Array,
  { ext, mime }: FileType,
  ac: AbortController,
  transport: Transport = fetch,
): Promise<Result<{ url: string }>> {
  try {
    const body = { filename: `file.${ext}`, size: bytes.length, content_type: mime };
    const { ok, status, data, text } = await ask({ api, key, path: 'media/uploads', body, ac, transport });
    if (!ok) return { ok: false, status, error: wsErrorText(status, data, text), noMoney: status === 402 };
    const slot = recordOf(data.data);
    const url = textOf(slot.download_url);
    const { url: target, method, headers } = recordOf(slot.upload);
    if (!url || !isHttps(target)) return failure('main.ws.upload');
    // The slot is another host's: it gets its own headers, and no key.
    const sent = await within(ac, TRANSFER_MS, (signal) =>
      transport(target, {
        signal,
        redirect: 'manual',
        method: method === 'POST' ? 'POST' : 'PUT',
        headers: recordOf(headers) as Record<string, string>,
        body: bytes as Uint8Array<ArrayBuffer>,
      }),
    );
    if (sent.ok) return { ok: true, url };
    return { ...failure('main.ws.upload'), status: sent.status, network: sent.status >= 500 };
  } catch (error) {
    return cutOff(error, ac);
  }
}

export const wsBalance = (key: string, transport?: Transport): Promise<number | null> =>
  askBalance({ api, key, path: 'balance', transport }, (data) => recordOf(data.data).balance);
