// What every provider's client needs of the network: a deadline beside the person's stop, and bodies with a ceiling.
import { codeOf } from '../../../shared/errors.ts';
import type { RunFailure } from '../../../shared/media/runs.ts';
import type { Params } from '../../../shared/strings/entry.ts';
import { recordOf } from '../../../shared/values.ts';
import { awakeLimit } from '../../core/awake-limit.ts';
import { t } from '../../core/i18n.ts';
import { isTimeoutError } from '../../core/net.ts';
import { redactSecrets } from '../../core/safe/index.ts';

export type Transport = typeof fetch;
export type Result<Payload> = ({ readonly ok: true } & Payload) | RunFailure;

export const MIB = 1024 * 1024;
export const STOPPED: RunFailure = { ok: false, stopped: true };
const REDIRECTS_MAX = 3;
const CONNECT_TRIES = 4;
const TAIL_MAX_CHARS = 120;
const BEFORE_SENDING_RE =
  /^(ENOTFOUND|EAI_AGAIN|ECONNREFUSED|UND_ERR_CONNECT_TIMEOUT|ERR_INVALID_URL)$|CERT|^ERR_SSL_WRONG|^UNABLE_TO_/;

export const failure = (key: string, params?: Params): RunFailure => ({ ok: false, error: t(key, params) });

export const isHttps = (address: unknown): address is string =>
  typeof address === 'string' && /^https:\/\//i.test(address) && URL.canParse(address);

/** A provider's own words after a message. Masked before the cut, so that no half of a secret survives it. */
export const tailOf = (words: string): string =>
  words ? ` · ${redactSecrets(words).slice(0, TAIL_MAX_CHARS)}` : '';

/**
 * The signal of `work` fires on the stop or after `ms`, for the request and its body alike. `work` may call
 * `stillComing` to be given the whole time again.
 */
export async function within<Answer>(
  ac: AbortController | undefined,
  ms: number,
  work: (signal: AbortSignal, stillComing: () => void) => Promise<Answer>,
): Promise<Answer> {
  ac?.signal.throwIfAborted();
  const own = new AbortController();
  const stop = () => own.abort();
  const deadline = awakeLimit(() => own.abort(new DOMException('No answer in time', 'TimeoutError')), ms);
  ac?.signal.addEventListener('abort', stop);
  try {
    return await work(own.signal, () => void deadline.refresh());
  } finally {
    clearTimeout(deadline);
    ac?.signal.removeEventListener('abort', stop);
    // Frees the connection of a body that nobody read.
    stop();
  }
}

/** The body, or null as soon as it is known to pass `max`: it is never held beyond that. */
export async function readBodyCapped(
  response: Response,
  max: number,
  onBytes?: () => void,
): Promise<Buffer | null> {
  if (Number(response.headers.get('content-length')) > max) return null;
  const chunks: Uint8Array[] = [];
  let size = 0;
  for await (const chunk of response.body ?? []) {
    onBytes?.();
    size += chunk.length;
    if (size > max) return null;
    chunks.push(chunk);
  }
  return Buffer.concat(chunks);
}

/**
 * The ten seconds for a connection pass while a busy machine stands still, too. Nothing was sent then, so the request
 * is made again.
 */
export const reconnecting =
  (transport: Transport): Transport =>
  async (address, request) => {
    for (let tries = 1; ; tries++) {
      try {
        return await transport(address, request);
      } catch (error) {
        const isLate = error instanceof Error && codeOf(error.cause) === 'UND_ERR_CONNECT_TIMEOUT';
        if (!isLate || tries === CONNECT_TRIES) throw error;
      }
    }
  };

/** A download without a key. It follows a redirect only to an address that is allowed too. */
export async function fetchAllowed(
  address: string,
  isAllowed: (address: string) => boolean,
  signal: AbortSignal,
  transport: Transport = fetch,
): Promise<Response> {
  for (let url = address, hops = 0; ; hops++) {
    const response = await transport(url, { signal, redirect: 'manual' });
    const location = response.status >= 300 && response.status < 400 && response.headers.get('location');
    url = location && URL.canParse(location, url) ? new URL(location, url).href : '';
    if (hops === REDIRECTS_MAX || !isAllowed(url)) return response;
  }
}

/** Whether a request that failed may have reached the other side. Unknown means it may. */
export function mayHaveLeft(error: unknown): boolean {
  if (isTimeoutError(error)) return true;
  // Without a cause the request could not even be built.
  if (!(error instanceof Error) || !error.cause) return false;
  const { syscall, errors, message } = recordOf(error.cause);
  const failedToConnect =
    syscall === 'connect' || Array.isArray(errors) || /before secure TLS|^bad port/.test(String(message));
  return !failedToConnect && !BEFORE_SENDING_RE.test(codeOf(error.cause));
}

/** A request that threw: the person's stop, or the network's fault. */
export function cutOff(error: unknown, ac: AbortController): RunFailure {
  if (ac.signal.aborted) return STOPPED;
  return { ...failure(isTimeoutError(error) ? 'main.ws.timeout' : 'main.ws.offline'), network: true };
}
