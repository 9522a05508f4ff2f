// The client of APIMart, the second provider. It charges nothing for a task that failed.
import { isRecord, listOf, recordOf, textOf } from '../../../shared/values.ts';
import { t } from '../../core/i18n.ts';
import { PROVIDERS } from '../providers/contract.ts';
import type { TypedBytes } from './file-types.ts';
import { type MediaProviderKey, viaUs } from './media-account.ts';
import { failure, isHttps, type Result, type Transport, tailOf } from './media-net.ts';
import {
  askBalance,
  downloadOutput,
  type Fields,
  followTask,
  type OnTick,
  OUTPUT_MAX_BYTES,
  type ProviderPollResult,
  type ProviderSubmitResult,
  type Reply,
  submitTask,
  svcError,
  type TaskApi,
} from './provider-tasks.ts';
import { asPicture } from './wavespeed.ts';

export * from './apimart-models.ts';

const api: TaskApi = { base: () => PROVIDERS.apimart.apiUrl, relay: '/v1/media/am/' };

export function errText(status: number, data: Fields, rawText: string): string {
  const error = recordOf(data.error);
  const message = textOf(error.message) || textOf(error.type) || textOf(data.message) || rawText;
  if (svcError(data)) return svcError(data);
  if (status === 402 || /payment_required|insufficient|balance/i.test(message)) return t('main.ws.noMoney');
  if (status === 401) return t('main.ws.badKey');
  if (/moderat|sensitive|nsfw|safety/i.test(message)) return t('main.ws.content');
  if (status === 429) return t('main.ws.busy');
  return t('main.ws.code', { code: status || '?' }) + tailOf(message);
}

function refusalOf(key: MediaProviderKey, { status, data, text }: Reply): ProviderSubmitResult {
  const error = errText(status, data, text);
  const noMoney = status === 402 && !viaUs(key);
  // The same content, session and account would be refused at the other provider too.
  const final = ['content', 'badKey', 'vntAuth', 'vntBalance'].some((word) => error === t(`main.ws.${word}`));
  return { ok: false, status, error, noMoney, retry: !final && (status !== 402 || noMoney) };
}

export const submit = (
  key: MediaProviderKey,
  body: object,
  ac: AbortController,
  path = 'images/generations',
  transport?: Transport,
): Promise<ProviderSubmitResult> =>
  submitTask({ api, key, path, body, ac, transport }, (reply) => {
    if (!reply.ok) return refusalOf(key, reply);
    const id = textOf(recordOf(listOf(reply.data.data)[0]).task_id);
    return id ? { ok: true, id } : { ...failure('main.ws.noTask'), status: reply.status, retry: true };
  });

export function outputsOf(task: Fields): string[] {
  const { images, videos, music } = recordOf(task.result);
  const shown = listOf(Array.isArray(images) ? images : videos).map((item) => [recordOf(item).url].flat()[0]);
  return [...shown, ...listOf(music).map((song) => recordOf(song).audio_url)].filter(isHttps);
}

function endOf(data: Fields): ProviderPollResult | undefined {
  const task = isRecord(data.data) ? data.data : data;
  if (task.status === 'completed') {
    const outputs = outputsOf(task);
    return outputs.length > 0 ? { ok: true, outputs } : { ...failure('main.ws.empty'), failed: true };
  }
  if (task.status !== 'failed' && task.status !== 'cancelled') return undefined;
  const error = errText(200, task, '');
  return { ok: false, status: 200, error, failed: error !== t('main.ws.content') };
}

export const poll = (
  key: MediaProviderKey,
  taskId: string,
  ac: AbortController,
  onTick?: OnTick,
  waitMs?: number,
  status = 'tasks/',
  transport?: Transport,
): Promise<ProviderPollResult> =>
  followTask(
    { api, key, path: status + encodeURIComponent(taskId), ac, transport },
    { onTick, waitMs, endOf, errorText: errText },
  );

/** Follows a photo task to its picture. */
export async function wait(
  key: MediaProviderKey,
  taskId: string,
  ac: AbortController,
  onTick?: OnTick,
  transport?: Transport,
): Promise<Result<TypedBytes>> {
  const ended = await poll(key, taskId, ac, onTick, undefined, undefined, transport);
  if (!ended.ok) return ended;
  const limit = { maxBytes: OUTPUT_MAX_BYTES, tooBig: 'main.ws.tooBig' };
  const got = await downloadOutput(textOf(ended.outputs[0]), ac, limit, transport);
  return got.ok ? asPicture(got.buf) : got;
}

export const balance = (key: string, transport?: Transport): Promise<number | null> =>
  askBalance(
    { api, key, path: 'user/balance', transport },
    (data) => data.success !== false && data.remain_balance,
  );
