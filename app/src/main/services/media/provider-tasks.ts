// What WaveSpeed and APIMart have in common: a task is submitted once, never again, and then asked for until it ends.

import type { RunFailure } from '../../../shared/media/runs.ts';
import { isRecord, parseRecord, textOf } from '../../../shared/values.ts';
import { t } from '../../core/i18n.ts';
import { redactKnownSecret } from '../../core/safe/index.ts';
import { account, type MediaProviderKey, payerOf, secretOf, viaUs } from './media-account.ts';
import {
  cutOff,
  failure,
  fetchAllowed,
  isHttps,
  MIB,
  mayHaveLeft,
  type Result,
  readBodyCapped,
  reconnecting,
  STOPPED,
  type Transport,
  tailOf,
  within,
} from './media-net.ts';
import { own, pause } from './media-util.ts';
import { earlierTask, leaveTask, neverAsked, noteTask, onlyFetches } from './taken-tasks.ts';

const POLL_MS = 1500;
/** Between two tries, however many there were. */
const PAUSE_MAX_MS = 15_000;
/** "Too many requests". */
const BUSY = 429;
/** Some ten minutes in all. */
const BUSY_TRIES = 45;
const WAIT_MS = 5 * 60_000;
const REQUEST_MS = 60_000;
export const TRANSFER_MS = 120_000;
export const OUTPUT_MAX_BYTES = 40 * MIB;
export const VIDEO_MAX_BYTES = 300 * MIB;
const REPLY_MAX_BYTES = MIB;
/** A gateway gave up waiting for the provider, which may be at work all the same. */
const GATEWAY_TIMEOUTS = [504, 524];

const RELAY_REFUSALS = {
  balance: 'vntBalance',
  auth: 'vntAuth',
  nokey: 'vntOff',
  upstream: 'vntOff',
  price: 'vntOff',
} as const;

/** Each names its text, too. `code` is any other refusal. */
export type RefusalCode =
  | (typeof RELAY_REFUSALS)[keyof typeof RELAY_REFUSALS]
  | 'noMoney'
  | 'badKey'
  | 'content'
  | 'busy'
  | 'media'
  | 'code';

export type Fields = Readonly<Record<string, unknown>>;
export type OnTick = (seconds: number) => void;

/** Why a service refused: the work goes on or ends by `code`, and the person reads `error`. */
export interface Refusal {
  readonly code: RefusalCode;
  readonly error: string;
}

/** `retry`: another provider may serve this job. `failed`: the task failed and was not charged. */
export type TaskFailure = RunFailure &
  Partial<Refusal> & { readonly retry?: boolean; readonly failed?: boolean };
export type ProviderPollResult = { readonly ok: true; readonly outputs: readonly unknown[] } | TaskFailure;
/** `task`: where it was asked for. */
type FollowedTask = (ProviderPollResult & { readonly ok: true } & { readonly task: string }) | TaskFailure;

export interface TaskApi {
  /** Where an own key goes. */
  base(): string;
  /** The path of the account's relay, which takes the same requests. */
  readonly relay: string;
  /** The addresses of its tasks. */
  readonly tasks: RegExp;
  refusalOf(status: number, data: Fields, text: string): Refusal;
  /** The end of the task; nothing while it runs. */
  endOf(task: Fields): ProviderPollResult | undefined;
}

/** A task that a service has taken, and where its end is asked for. */
export interface TakenTask {
  readonly api: TaskApi;
  readonly key: MediaProviderKey;
  readonly path: string;
  /** It was ordered under another key or account. */
  readonly isOthers?: boolean;
}
export type ProviderSubmitResult = { readonly ok: true; readonly task: TakenTask } | TaskFailure;

interface TaskRequest {
  readonly api: TaskApi;
  readonly key: MediaProviderKey;
  readonly path: string;
  readonly ac?: AbortController;
  readonly transport?: Transport | undefined;
  /** With a body it is a POST. */
  readonly body?: object;
  readonly headers?: Readonly<Record<string, string>>;
  readonly maxBytes?: number;
  /** The task whose result this one is given. */
  readonly after?: string | undefined;
}

/** The key is masked in `text` and `data`. Both are empty when the body was cut or too big. */
export interface Reply {
  readonly ok: boolean;
  readonly status: number;
  readonly text: string;
  readonly data: Fields;
  readonly unread?: 'cut' | 'tooBig';
}

export const relayRefusal = ({ error }: Fields): RefusalCode | undefined =>
  own(RELAY_REFUSALS, error) ? RELAY_REFUSALS[error] : undefined;

/** "All is well": so answers a service whose task failed. */
const FINE = 200;

/** `number` and `message` are the service's own, for a refusal that has no text here. */
export function refused(code: RefusalCode, number: number, message: string): Refusal {
  if (code !== 'code') return { code, error: t(`main.ws.${code}`) };
  const said = number === FINE ? t('main.ws.failed') : t('main.ws.code', { code: number || '?' });
  return { code, error: said + tailOf(message) };
}

/** An answer may hold its record under `data`, or be the record. */
export const taskOf = (data: Fields): Fields => (isRecord(data.data) ? data.data : data);

/** Longer after each try. */
export const pauseAfter = (tries: number, { signal }: AbortController): Promise<void> =>
  pause(Math.min(tries * POLL_MS, PAUSE_MAX_MS), signal);

/** Follows no redirect, which would carry the key elsewhere. Throws when no answer came. */
export function ask({
  api,
  key,
  path,
  ac,
  transport = fetch,
  body,
  headers,
  maxBytes,
}: TaskRequest): Promise<Reply> {
  const base = viaUs(key) ? account().address(api.relay) : api.base();
  return within(ac, REQUEST_MS, async (signal, stillComing) => {
    const response = await reconnecting(transport)(base + path, {
      signal,
      redirect: 'manual',
      headers: {
        Authorization: `Bearer ${secretOf(key)}`,
        ...(body && { 'Content-Type': 'application/json' }),
        ...headers,
      },
      ...(body && { method: 'POST', body: JSON.stringify(body) }),
    });
    const { ok, status } = response;
    // An answer that may hold a paid output takes as long as the line needs: cut, it would only begin anew.
    const [limit, onBytes] = ok && maxBytes ? [maxBytes, stillComing] : [REPLY_MAX_BYTES];
    const bytes = await readBodyCapped(response, limit, onBytes).catch(() => undefined);
    if (!bytes) {
      ac?.signal.throwIfAborted();
      return { ok, status, text: '', data: {}, unread: bytes === null ? 'tooBig' : 'cut' };
    }
    const text = redactKnownSecret(bytes.toString(), secretOf(key));
    return { ok, status, text, data: parseRecord(text) ?? {} };
  });
}

const underWay = new Set<TakenTask>();

/**
 * A service that is full has taken nothing. Sixty jobs at once are more than any of them takes, so each waits its turn:
 * for as long as the service is at work on others from here, and for some minutes when it is full without them.
 */
export async function inTurn<Answer extends { readonly ok: true } | RunFailure>(
  api: TaskApi,
  ac: AbortController,
  order: () => Promise<Answer>,
): Promise<Answer> {
  for (let tries = 1, inVain = 0; ; tries++) {
    const answer = await order();
    inVain = Array.from(underWay).some((task) => task.api === api) ? 0 : inVain + 1;
    if (answer.ok || answer.status !== BUSY || inVain === BUSY_TRIES) return answer;
    await pauseAfter(tries, ac);
  }
}

/** A submit that left without a whole answer may have been taken: it is `unsure`, and goes to nobody else. */
export async function submitTask(
  request: TaskRequest & { readonly ac: AbortController },
  read: (reply: Reply) => ProviderSubmitResult,
): Promise<ProviderSubmitResult> {
  const { api, key, ac, after } = request;
  if (onlyFetches(ac)) {
    const earlier = earlierTask(ac, api.tasks, after);
    if (earlier) {
      const { path, payer } = earlier;
      const isOthers = payer !== undefined && payer !== payerOf(key);
      return { ok: true, task: { api, key, path, isOthers } };
    }
    // The next provider may have taken it. Without that one's key nobody is asked.
    const why = neverAsked(ac) ? 'main.mstudio.otherPayer' : 'main.mstudio.interrupted';
    return { ...failure(why), retry: true };
  }
  const taken = await inTurn(api, ac, () => submitOnce(request, read));
  if (taken.ok) noteTask(ac, { path: taken.task.path, payer: payerOf(key), after });
  return taken;
}

async function submitOnce(
  request: TaskRequest & { readonly ac: AbortController },
  read: (reply: Reply) => ProviderSubmitResult,
): Promise<ProviderSubmitResult> {
  const { key, ac } = request;
  if (ac.signal.aborted) return STOPPED;
  const unsure = { ...failure('main.ws.unsure'), network: true, unsure: true };
  // The relay applies the markup of the section.
  const headers = viaUs(key) && key.section ? { 'X-Varnolt-Section': key.section } : {};
  try {
    const reply = await ask({ ...request, headers });
    const isUnsure = reply.ok ? reply.unread : GATEWAY_TIMEOUTS.includes(reply.status);
    return isUnsure ? unsure : read(reply);
  } catch (error) {
    // A Stop ends the waiting, but calls no request back.
    if (ac.signal.aborted) return { ...STOPPED, unsure: true };
    return mayHaveLeft(error) ? unsure : cutOff(error, ac);
  }
}

/** An answer that will be the same the next time. */
export const isRefusal = (status?: number): boolean =>
  status !== undefined && status !== BUSY && status < 500;

/** The task goes on all the same, and is fetched with the next session or key. */
const SIGNED_OUT: readonly RefusalCode[] = ['vntAuth', 'badKey'];

interface Following {
  readonly ac: AbortController;
  readonly onTick?: OnTick | undefined;
  /** How long the service may be at work. */
  readonly waitMs?: number | undefined;
  /** The most that an output may have when it comes inside the answer, as base64. */
  readonly maxBytes?: number;
  readonly transport?: Transport | undefined;
}

function endOf({ api, isOthers }: TakenTask, reply: Reply): ProviderPollResult | undefined {
  const { ok, status, data, text, unread } = reply;
  if (unread === 'tooBig') return failure('main.ws.tooBig');
  if (ok) return api.endOf(taskOf(data));
  if (!isRefusal(status)) return undefined;
  if (isOthers) return { ...failure('main.mstudio.otherPayer'), status, pending: true };
  const refusal = api.refusalOf(status, data, text);
  return { ok: false, status, ...refusal, ...(SIGNED_OUT.includes(refusal.code) && { pending: true }) };
}

/**
 * Asks for a task until it ends. A dropped connection, a 429 and a server's error are no answers: a computer that
 * wakes has no line for some seconds, and its task may have been ready for hours. So the time is over only when the
 * service itself says then that it is still at work.
 */
export async function followTask(task: TakenTask, following: Following): Promise<FollowedTask> {
  underWay.add(task);
  const end = await follow(task, following).finally(() => underWay.delete(task));
  if (end.ok) return { ...end, task: task.path };
  if (end.pending) leaveTask(following.ac, task.path);
  return end;
}

async function follow(
  task: TakenTask,
  { ac, onTick, waitMs = WAIT_MS, maxBytes = VIDEO_MAX_BYTES, transport }: Following,
): Promise<ProviderPollResult> {
  const start = Date.now();
  // Base64 takes four bytes for three.
  const request = { ...task, ac, transport, maxBytes: Math.ceil((maxBytes * 4) / 3) + MIB };
  while (!ac.signal.aborted) {
    const reply = await ask(request).catch(() => undefined);
    const end = reply && endOf(task, reply);
    if (end) return end;
    const passed = Date.now() - start;
    const isAtWork = reply?.ok && textOf(taskOf(reply.data).status) !== '';
    if (isAtWork && passed > waitMs) return { ...failure('main.ws.atWork'), pending: true };
    if (ac.signal.aborted) break;
    onTick?.(Math.round(passed / 1000));
    await pause(POLL_MS, ac.signal);
  }
  return STOPPED;
}

interface OutputLimit {
  readonly maxBytes: number;
  /** The key of the text for an output above `maxBytes`. */
  readonly tooBig: string;
}

/** The output is paid for: a fault of the line or the server is followed by another try, until an answer or a Stop. */
export async function downloadOutput(
  address: string,
  ac: AbortController,
  limit: OutputLimit,
  transport?: Transport,
): Promise<Result<{ buf: Buffer }>> {
  for (let tries = 1; ; tries++) {
    const got = await downloadOnce(address, ac, limit, transport);
    if (got.ok || !got.network) return got;
    await pauseAfter(tries, ac);
  }
}

async function downloadOnce(
  address: string,
  ac: AbortController,
  limit: OutputLimit,
  transport?: Transport,
): Promise<Result<{ buf: Buffer }>> {
  try {
    return await within(ac, TRANSFER_MS, async (signal, stillComing) => {
      const response = await fetchAllowed(address, isHttps, signal, transport);
      const { ok, status } = response;
      if (!ok) return isRefusal(status) ? failure('main.ws.gone') : { ok, network: true };
      const buf = await readBodyCapped(response, limit.maxBytes, stillComing);
      return buf ? { ok: true as const, buf } : failure(limit.tooBig);
    });
  } catch (error) {
    return cutOff(error, ac);
  }
}

/** Dollars, or null for whatever goes wrong. */
export async function askBalance(
  request: TaskRequest,
  read: (data: Fields) => unknown,
): Promise<number | null> {
  const reply = await ask(request).catch(() => undefined);
  const dollars = reply?.ok ? read(reply.data) : null;
  return typeof dollars === 'number' && Number.isFinite(dollars) ? dollars : null;
}
