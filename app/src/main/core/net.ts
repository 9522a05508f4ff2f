import { awakeSignal } from './awake-limit.ts';
import { t } from './i18n.ts';

/** One web request under one time limit, from sending to the last byte of the body. The caller's own signal is not used. */
export function fetchWithTimeout(
  url: string | URL,
  options: RequestInit | undefined,
  ms: number,
  fetchImpl: typeof fetch = fetch,
): Promise<Response> {
  return fetchImpl(url, { ...options, signal: awakeSignal(ms) });
}

/** An abort counts too: who has a stop of its own asks for that first. */
export function isTimeoutError(error: unknown): boolean {
  const { name, isTimeout } = (error ?? {}) as { name?: unknown; isTimeout?: unknown };
  return name === 'TimeoutError' || name === 'AbortError' || isTimeout === true;
}

const BODY_MAX_BYTES = 16 * 1024 * 1024;

/** What every capped reader throws past its cap. */
export const bodyTooBigError = (limit: number): Error =>
  Object.assign(new Error(t('main.prov.bodyTooBig', { kb: Math.ceil(limit / 1024) })), {
    code: 'BODY_TOO_BIG',
  });

/** An answer's body as text. Never holds more than `maxBytes`: past that it throws. */
export async function readTextCapped(response: Response, maxBytes = BODY_MAX_BYTES): Promise<string> {
  const chunks: Uint8Array[] = [];
  let size = 0;
  for await (const chunk of response.body ?? []) {
    size += chunk.length;
    if (size > maxBytes) throw bodyTooBigError(maxBytes);
    chunks.push(chunk);
  }
  return Buffer.concat(chunks).toString();
}

export const readJsonCapped = async (response: Response, maxBytes = BODY_MAX_BYTES): Promise<unknown> =>
  JSON.parse(await readTextCapped(response, maxBytes));
