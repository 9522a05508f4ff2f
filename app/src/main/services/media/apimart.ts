// The client of APIMart, the second provider. It charges nothing for a task that failed.
import { listOf, recordOf, textOf } from '../../../shared/values.ts';
import { PROVIDERS } from '../providers/contract.ts';
import { SONGS } from './apimart-models.ts';
import { type MediaProviderKey, viaUs } from './media-account.ts';
import { failure, isHttps, type Transport } from './media-net.ts';
import {
  askBalance,
  type Fields,
  type ProviderPollResult,
  type ProviderSubmitResult,
  type Refusal,
  type RefusalCode,
  type Reply,
  refused,
  relayRefusal,
  submitTask,
  type TaskApi,
} from './provider-tasks.ts';

export * from './apimart-models.ts';

/**
 * What the shared task code needs to know of this provider. `tasks` matches both kinds of path
 * that `submit` builds, 'tasks/…' and 'music/tasks/…', so a new kind of task path must be added to
 * the pattern too.
 */
const api: TaskApi = {
  base: () => PROVIDERS.apimart.apiUrl,
  relay: '/v1/media/am/',
  tasks: /^(?:music\/)?tasks\//,
  refusalOf,
  endOf,
};
/** The same content, session and account would be refused at the other provider too. */
const REFUSED_EVERYWHERE: readonly RefusalCode[] = ['content', 'badKey', 'vntAuth', 'vntBalance'];

/**
 * The order matters, as words about money outrank the status: a 401 that says 'insufficient
 * balance' gives 'noMoney', not 'badKey'. Only what nothing else explains becomes 'busy' or
 * 'code'.
 */
function codeOf(status: number, message: string): RefusalCode {
  if (status === 402 || /payment_required|insufficient|balance/i.test(message)) return 'noMoney';
  if (status === 401) return 'badKey';
  if (/moderat|sensitive|nsfw|safety/i.test(message)) return 'content';
  return status === 429 ? 'busy' : 'code';
}

/**
 * Takes the first text that isn't empty, from the error's message down to the raw body. A refusal
 * by the relay outranks whatever `codeOf` would conclude.
 */
function refusalOf(status: number, data: Fields, rawText: string): Refusal {
  const error = recordOf(data.error);
  const message = textOf(error.message) || textOf(error.type) || textOf(data.message) || rawText;
  return refused(relayRefusal(data) ?? codeOf(status, message), status, message);
}

/**
 * `retry` says whether the other provider is worth asking. A 402 allows it only when `viaUs`
 * doesn't hold for the key, and `noMoney` is then set as well. It is written after the spread so
 * that it has the last word.
 */
function whyNotTaken(key: MediaProviderKey, { status, data, text }: Reply): ProviderSubmitResult {
  const refusal = refusalOf(status, data, text);
  const noMoney = status === 402 && !viaUs(key);
  const retry = !REFUSED_EVERYWHERE.includes(refusal.code) && (status !== 402 || noMoney);
  return { ok: false, status, ...refusal, noMoney, retry };
}

export const submit = (
  key: MediaProviderKey,
  body: object,
  ac: AbortController,
  path = 'images/generations',
  transport?: Transport,
): Promise<ProviderSubmitResult> =>
  submitTask({ api, key, path, body, ac, transport }, (reply) => {
    if (!reply.ok) return whyNotTaken(key, reply);
    const id = textOf(recordOf(listOf(reply.data.data)[0]).task_id);
    if (!id) return { ...failure('main.ws.noTask'), status: reply.status, retry: true };
    // Songs are asked about under another path than pictures and videos. The id comes from
    // outside, so it is encoded to stay a single path segment.
    const tasks = path === SONGS ? 'music/tasks/' : 'tasks/';
    return { ok: true, task: { api, key, path: tasks + encodeURIComponent(id) } };
  });

/**
 * An item's `url` may be a string or a list; flattening handles both and takes the first address.
 * Songs carry theirs in `audio_url`. Whatever `isHttps` rejects is dropped, so the list can come
 * out empty.
 */
export function outputsOf(task: Fields): string[] {
  const { images, videos, music } = recordOf(task.result);
  const shown = listOf(Array.isArray(images) ? images : videos).map((item) => [recordOf(item).url].flat()[0]);
  return [...shown, ...listOf(music).map((song) => recordOf(song).audio_url)].filter(isHttps);
}

/**
 * Undefined means that the task is still going, which covers unknown statuses too. A completed
 * task without a usable address counts as failed.
 */
function endOf(task: Fields): ProviderPollResult | undefined {
  if (task.status === 'completed') {
    const outputs = outputsOf(task);
    return outputs.length > 0 ? { ok: true, outputs } : { ...failure('main.ws.empty'), failed: true };
  }
  if (task.status !== 'failed' && task.status !== 'cancelled') return undefined;
  // The poll itself succeeded, hence 200: the code then rests on the task's words, or on the
  // relay's. A refusal over content is kept apart by `failed: false`.
  const refusal = refusalOf(200, task, '');
  return { ok: false, status: 200, ...refusal, failed: refusal.code !== 'content' };
}

export const balance = (key: string): Promise<number | null> =>
  askBalance({ api, key, path: 'user/balance' }, (data) => data.success !== false && data.remain_balance);
