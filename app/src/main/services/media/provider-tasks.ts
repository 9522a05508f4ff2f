// What WaveSpeed and APIMart have in common: a task is submitted once, never again, and then asked for until it ends.
import { setTimeout as sleep } from 'node:timers/promises';
import type { RunFailure } from '../../../shared/media/runs.ts';
import { parseRecord } from '../../../shared/values.ts';
import { t } from '../../core/i18n.ts';
import { redactKnownSecret } from '../../core/safe/index.ts';
import { account, type MediaProviderKey, secretOf, viaUs } from './media-account.ts';
import {
  cutOff,
  failure,
  fetchAllowed,
  isHttps,
  MIB,
  mayHaveLeft,
  type Result,
  readBodyCapped,
  STOPPED,
  type Transport,
  within,
} from './media-net.ts';
import { own } from './media-util.ts';

const POLL_MS = 1500;
const DOWNLOAD_TRIES = 4;
const WAIT_MS = 5 * 60_000;
const REQUEST_MS = 60_000;
export const TRANSFER_MS = 120_000;
export const OUTPUT_MAX_BYTES = 40 * MIB;
const REPLY_MAX_BYTES = MIB;
/** A gateway gave up waiting for the provider, which may be at work all the same. */
const GATEWAY_TIMEOUTS = [504, 524];

const RELAY_REFUSALS = {
  balance: 'main.ws.vntBalance',
  auth: 'main.ws.vntAuth',
  nokey: 'main.ws.vntOff',
  upstream: 'main.ws.vntOff',
  price: 'main.ws.vntOff',
};

export type Fields = Readonly<Record<string, unknown>>;
export type OnTick = (seconds: number) => void;

/** `retry`: another provider may serve this job. `failed`: the task failed and was not charged. */
export type TaskFailure = RunFailure & { readonly retry?: boolean; readonly failed?: boolean };
export type ProviderSubmitResult = { readonly ok: true; readonly id: string } | TaskFailure;
export type ProviderPollResult = { readonly ok: true; readonly outputs: readonly unknown[] } | TaskFailure;

/** Where an own key goes, and the path of the account's relay, which takes the same requests. */
export interface TaskApi {
  base(): string;
  readonly relay: string;
}

export interface TaskRequest {
  readonly api: TaskApi;
  readonly key: MediaProviderKey;
  readonly path: string;
  readonly ac?: AbortController;
  readonly transport?: Transport | undefined;
  /** With a body it is a POST. */
  readonly body?: object;
  readonly headers?: Readonly<Record<string, string>>;
  readonly maxBytes?: number;
}

/** The key is masked in `text` and `data`. Both are empty when the body was cut or too big. */
export interface Reply {
  readonly ok: boolean;
  readonly status: number;
  readonly text: string;
  readonly data: Fields;
  readonly unread?: 'cut' | 'tooBig';
}

/** The words for a refusal of the account's relay; the empty text for anything else. */
export const svcError = ({ error }: Fields): string =>
  own(RELAY_REFUSALS, error) ? t(RELAY_REFUSALS[error]) : '';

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
    const response = await transport(base + path, {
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

/** A submit that left without a whole answer may have been taken: it is `unsure`, and goes to nobody else. */
export async function submitTask(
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
const isRefusal = (status?: number): boolean => status !== undefined && status !== 429 && status < 500;

export interface Following {
  readonly onTick?: OnTick | undefined;
  readonly waitMs?: number | undefined;
  /** The end of the task; nothing while it runs. */
  endOf(data: Fields): ProviderPollResult | undefined;
  errorText(status: number, data: Fields, text: string): string;
}

/** A dropped connection, a 429 and a server's error are no failure of the task: it is asked for again. */
export async function followTask(
  request: TaskRequest & { readonly ac: AbortController },
  { onTick, waitMs = WAIT_MS, endOf, errorText }: Following,
): Promise<ProviderPollResult> {
  const { signal } = request.ac;
  const start = Date.now();
  while (!signal.aborted) {
    if (Date.now() - start > waitMs) return { ...failure('main.ws.timeout'), pending: true };
    const reply = await ask(request).catch(() => undefined);
    if (reply?.ok) {
      const end = reply.unread === 'tooBig' ? failure('main.ws.tooBig') : endOf(reply.data);
      if (end) return end;
    } else if (reply && isRefusal(reply.status)) {
      return { ok: false, status: reply.status, error: errorText(reply.status, reply.data, reply.text) };
    }
    if (signal.aborted) break;
    onTick?.(Math.round((Date.now() - start) / 1000));
    await sleep(POLL_MS, undefined, { signal }).catch(() => undefined);
  }
  return STOPPED;
}

interface OutputLimit {
  readonly maxBytes: number;
  /** The key of the text for an output above `maxBytes`. */
  readonly tooBig: string;
}

/** The output is paid for, and to ask again costs nothing: a fault of the line or the server gets further tries. */
export async function downloadOutput(
  address: string,
  ac: AbortController,
  limit: OutputLimit,
  transport?: Transport,
): Promise<Result<{ buf: Buffer }>> {
  for (let tries = 1; ; tries++) {
    const got = await downloadOnce(address, ac, limit, transport);
    if (got.ok || !got.network || isRefusal(got.status) || tries === DOWNLOAD_TRIES) return got;
    await sleep(tries * POLL_MS, undefined, { signal: ac.signal }).catch(() => undefined);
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
      if (!response.ok) return { ...failure('main.ws.offline'), network: true, status: response.status };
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
