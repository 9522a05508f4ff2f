import { codeOf, messageOf } from '../../../../shared/errors.ts';
import { t } from '../../../core/i18n.ts';
import { warn } from '../../../core/log.ts';
import { readTextCapped } from '../../../core/net.ts';
import { redactKnownSecret, redactSecrets } from '../../../core/safe/index.ts';
import { isBroke, limits } from './http-error.ts';

const PROVIDER_RETRY_DELAYS_MS = [1000, 3000, 8000];
const PROVIDER_RETRY_STATUSES = new Set([429, 500, 502, 503, 504]);
const QUOTA_WAITS_MAX = 3;
/** A longer wait is told to the person, who can do something else meanwhile. */
const QUOTA_WAIT_LONGEST_MS = 65_000;
/** Clocks differ. */
const QUOTA_WAIT_MARGIN_MS = 1000;
const KEEP_ALIVE_MS = 10_000;
const REFUSAL_MAX_BYTES = 256 * 1024;
const LOGGED_CHARS = 500;
const TRANSIENT = /fetch failed|ECONNRESET|ETIMEDOUT|EAI_AGAIN|socket hang up/i;

export interface RetryHooks {
  onRetry?(status: number | 'network', attempt: number): void;
  onQuotaWait?(seconds: number): void;
  /** Ticks during a quota wait, so that the wait isn't taken for silence. */
  keepAlive?(): void;
  readonly delays?: readonly number[] | undefined;
}

/** Retries what is transient and waits out per-minute quotas. Answers the last response, whatever its status. */
export async function providerFetchWithRetry(
  fetchImpl: typeof fetch,
  url: string,
  init: RequestInit,
  hooks: RetryHooks = {},
): Promise<Response> {
  const { delays = PROVIDER_RETRY_DELAYS_MS } = hooks;
  const signal = init.signal ?? undefined;
  let attempt = 0;
  let quotaWaits = 0;
  const pause = async (status: number | 'network') => {
    hooks.onRetry?.(status, attempt + 1);
    await abortableDelay(delays[attempt++] ?? 0, signal);
  };
  for (;;) {
    let response: Response;
    try {
      response = await fetchImpl(url, init);
    } catch (error) {
      if (signal?.aborted || attempt >= delays.length || !isTransient(error)) throw error;
      await pause('network');
      continue;
    }
    if (response.ok) return response;
    if (response.status === 429 || response.status === 403) {
      const body = await readTextCapped(response, REFUSAL_MAX_BYTES).catch(() => '');
      // The caller words the refusal from the same body.
      response = new Response(body, response);
      if (response.status === 403) return logForbidden(url, init, body, response);
      const daily = dailyQuotaOf(body);
      const waitMs = waitOf(response.headers, body);
      if (daily) limits.set(response, { daily });
      else if (waitMs && waitMs > QUOTA_WAIT_LONGEST_MS) limits.set(response, { waitMs });
      if (limits.has(response) || isBroke(body)) return response;
      if (waitMs !== undefined && quotaWaits++ < QUOTA_WAITS_MAX) {
        await waitForQuota(waitMs + QUOTA_WAIT_MARGIN_MS, hooks, signal);
        continue;
      }
    }
    if (attempt >= delays.length || !PROVIDER_RETRY_STATUSES.has(response.status)) return response;
    await response.body?.cancel().catch(() => undefined);
    await pause(response.status);
  }
}

const isTransient = (error: unknown): boolean =>
  error instanceof Error &&
  error.name !== 'AbortError' &&
  TRANSIENT.test(`${messageOf(error)} ${codeOf(error.cause)}`);

/** A 403 has many possible reasons, and only its body tells which. */
function logForbidden(url: string, init: RequestInit, body: string, response: Response): Response {
  const headers = new Headers(init.headers);
  const key = headers.get('x-goog-api-key') ?? headers.get('authorization')?.replace(/^\w+ /, '') ?? '';
  const told = redactSecrets(redactKnownSecret(body, key)).slice(0, LOGGED_CHARS);
  warn(`[providers] 403 от сервера (${redactSecrets(url)}): ${told}`);
  return response;
}

/** The size of the daily quota that was passed, as Google's error details tell it. */
function dailyQuotaOf(body: string): string | undefined {
  const violation = body.split(/[{}]/).filter((part) => part.includes('"quota'));
  const at = violation.findIndex((part) => /"quotaId"\s*:\s*"[^"]*PerDay/.test(part));
  if (at < 0) return undefined;
  // The value follows the id, after the violation's nested record of dimensions.
  const near = violation.slice(at, at + 2).filter((part, n) => n === 0 || !part.includes('"quotaId"'));
  return /"quotaValue"\s*:\s*"?(\d+)/.exec(near.join())?.[1] ?? '—';
}

const UNIT_MS: Readonly<Record<string, number>> = { ms: 1, s: 1000, m: 60_000, h: 3_600_000 };

/** How long a refused client shall wait: by Google's details, by the usual header, or by the refusal's own words. */
const waitOf = (headers: Headers, body: string): number | undefined =>
  msOf(/"retryDelay"\s*:\s*"([\d.]+s)"/.exec(body)?.[1]) ??
  headerMs(headers.get('retry-after')) ??
  msOf(/try again in ([\d.hms ]+)/i.exec(body)?.[1]);

/** Of "20s", "1m12.5s" or "500ms". */
function msOf(told = ''): number | undefined {
  const parts = [...told.matchAll(/([\d.]+) ?(ms|[smh])/g)];
  const sum = parts.reduce((ms, [, amount, unit = '']) => ms + Number(amount) * (UNIT_MS[unit] ?? 0), 0);
  return parts.length > 0 && Number.isFinite(sum) ? sum : undefined;
}

/** It holds seconds or a date. */
function headerMs(told: string | null): number | undefined {
  if (!told) return undefined;
  const ms = /^[\d.]+$/.test(told) ? Number(told) * 1000 : Date.parse(told) - Date.now();
  return Number.isNaN(ms) ? undefined : Math.max(0, ms);
}

async function waitForQuota(ms: number, hooks: RetryHooks, signal?: AbortSignal): Promise<void> {
  hooks.onQuotaWait?.(Math.ceil(ms / 1000));
  const ticks = setInterval(() => hooks.keepAlive?.(), KEEP_ALIVE_MS);
  await abortableDelay(ms, signal).finally(() => clearInterval(ticks));
}

export function abortableDelay(ms: number, signal?: AbortSignal): Promise<void> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => {
      signal?.removeEventListener('abort', abort);
      resolve();
    }, ms);
    function abort(): void {
      clearTimeout(timer);
      reject(Object.assign(new Error('The operation was aborted'), { name: 'AbortError' }));
    }
    if (signal?.aborted) abort();
    else signal?.addEventListener('abort', abort, { once: true });
  });
}

/** The hooks that tell the person of retries and waits, in the work feed. Why a request is retried is told once. */
export function retryNotes(
  { name }: { readonly name: string },
  send: (event: { readonly type: 'note'; readonly text: string }) => void,
  resetIdle: () => void,
  delays?: readonly number[],
): RetryHooks {
  const note = (text: string) => {
    resetIdle();
    send({ type: 'note', text });
  };
  const told = new Set<number | 'network'>();
  return {
    onRetry(status) {
      if (told.has(status)) return resetIdle();
      told.add(status);
      note(
        status === 'network'
          ? t('main.prov.retryOffline', { name })
          : t('main.prov.retryNote', { name, status }),
      );
    },
    onQuotaWait: (sec) => note(t('main.prov.quotaWait', { name, sec })),
    keepAlive: resetIdle,
    delays,
  };
}
