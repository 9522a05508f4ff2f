// The client of WaveSpeed, the main provider: with the person's own key, or through the account's relay.
import type { RunFailure } from '../../../shared/media/runs.ts';
import { listOf, recordOf, textOf } from '../../../shared/values.ts';
import { PROVIDERS } from '../providers/contract.ts';
import { type FileType, sniffAudio, sniffImage, type TypedBytes } from './file-types.ts';
import type { MediaProviderKey } from './media-account.ts';
import { cutOff, failure, isHttps, type Result, type Transport, within } from './media-net.ts';
import { num } from './media-util.ts';
import {
  ask,
  askBalance,
  downloadOutput,
  type Fields,
  inTurn,
  OUTPUT_MAX_BYTES,
  type ProviderPollResult,
  type ProviderSubmitResult,
  type Refusal,
  type RefusalCode,
  refused,
  relayRefusal,
  submitTask,
  type TaskApi,
  TRANSFER_MS,
  taskOf,
} from './provider-tasks.ts';

export { sniffAudio, sniffImage };

export interface WaveSpeedStep {
  /** The model's path. */
  readonly model: string;
  readonly body: object;
  /** Sound comes by its address; everything else inside the answer, as base64. */
  readonly audio?: boolean;
  /** The task whose result this one is given. */
  readonly after?: string;
}

const api: TaskApi = {
  base: () => PROVIDERS.wavespeed.apiUrl,
  relay: '/v1/media/ws/',
  tasks: /^predictions\//,
  refusalOf: wsRefusal,
  endOf,
};
const CODE = { noMoney: 1407, content: 1200, media: 1402 };
const FAILED_STATES = ['failed', 'cancelled', 'timeout', 'deleted'];
const ADDRESS_RE = /^https?:\/\//i;
/** A base64 text is far longer than this head, which may name parameters too. */
const DATA_RE = /^data:[^,]{0,200},/i;

const lacksMoney = (code: unknown, words: string): boolean =>
  code === CODE.noMoney || /insufficient|credit/i.test(words);

function codeOf(status: number, number: number, message: string): RefusalCode {
  if (number === CODE.noMoney || status === 402 || /insufficient|balance|credit/i.test(message))
    return 'noMoney';
  if (status === 401 || number === 401) return 'badKey';
  if (number === CODE.content || /moderat|sensitive|nsfw/i.test(message)) return 'content';
  if (status === 429 || number === 429) return 'busy';
  return number === CODE.media ? 'media' : 'code';
}

export function wsRefusal(status: number, data: Fields, rawText: string): Refusal {
  const inner = recordOf(data.data);
  const number = num(data.code) || num(inner.code);
  const message = textOf(data.message) || textOf(data.error) || textOf(inner.error) || rawText;
  return refused(relayRefusal(data) ?? codeOf(status, number, message), number || status, message);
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
  const { model: path, after } = step;
  const body = step.audio ? step.body : { ...step.body, enable_base64_output: true };
  return submitTask({ api, key, path, after, body, ac, transport }, ({ ok, status, data, text }) => {
    if (!ok) {
      const noMoney = status === 402 || lacksMoney(data.code, text);
      return { ok: false, status, ...wsRefusal(status, data, text), noMoney };
    }
    const id = textOf(taskOf(data).id);
    if (!id) return { ...failure('main.ws.noTask'), status };
    return { ok: true, task: { api, key, path: `predictions/${encodeURIComponent(id)}/result` } };
  });
}

function endOf({ status, outputs, code, error }: Fields): ProviderPollResult | undefined {
  if (status === 'completed') return { ok: true, outputs: listOf(outputs) };
  if (!FAILED_STATES.includes(textOf(status))) return undefined;
  const refusal = wsRefusal(200, { code, message: error }, '');
  return { ok: false, status: 200, ...refusal, noMoney: lacksMoney(code, textOf(error)) };
}

/** One output of either provider: an address, or base64, before which many services write its type. */
export async function wsOutputBytes(
  output: unknown,
  ac: AbortController,
  transport?: Transport,
  maxBytes = OUTPUT_MAX_BYTES,
): Promise<Result<{ buf: Buffer }>> {
  const text = textOf(output);
  if (isHttps(output)) return downloadOutput(text, ac, { maxBytes, tooBig: 'main.ws.audioBig' }, transport);
  if (!text || ADDRESS_RE.test(text)) return failure('main.ws.empty');
  const buf = Buffer.from(text.replace(DATA_RE, ''), 'base64');
  return buf.length > maxBytes ? failure('main.ws.audioBig') : { ok: true, buf };
}

/** Gives the first output, when it is of the right type. */
const typedOutput =
  (sniff: (bytes: Buffer) => FileType | null, otherwise: string) =>
  async (
    [output]: readonly unknown[],
    ac: AbortController,
    transport?: Transport,
    maxBytes?: number,
  ): Promise<Result<TypedBytes>> => {
    const got = await wsOutputBytes(output, ac, transport, maxBytes);
    if (!got.ok) return got;
    const type = sniff(got.buf);
    return type ? { ...got, ...type } : failure(otherwise);
  };

export const wsAudioOutput = typedOutput(sniffAudio, 'main.ws.notAudio');
export const wsPictureOutput = typedOutput(sniffImage, 'main.ws.notImage');

/** Answers the address that models are given. WaveSpeed keeps the file for seven days. */
export const wsUpload = (
  key: MediaProviderKey,
  bytes: Uint8Array,
  type: FileType,
  ac: AbortController,
): Promise<Result<{ url: string }>> => inTurn(api, ac, () => uploadOnce(key, bytes, type, ac));

async function uploadOnce(
  key: MediaProviderKey,
  bytes: Uint8Array,
  { ext, mime }: FileType,
  ac: AbortController,
): Promise<Result<{ url: string }>> {
  try {
    const body = { filename: `file.${ext}`, size: bytes.length, content_type: mime };
    const { ok, status, data, text } = await ask({ api, key, path: 'media/uploads', body, ac });
    if (!ok) return { ok: false, status, ...wsRefusal(status, data, text), noMoney: status === 402 };
    const slot = recordOf(data.data);
    const url = textOf(slot.download_url);
    const { url: target, method, headers } = recordOf(slot.upload);
    if (!url || !isHttps(target)) return failure('main.ws.upload');
    // The slot is another host's: it gets its own headers, and no key.
    const sent = await within(ac, TRANSFER_MS, (signal) =>
      fetch(target, {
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
