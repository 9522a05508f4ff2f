/** One web request under one time limit, from sending to the last byte of the body. The caller's own signal is not used. */
export function fetchWithTimeout(
  url: string | URL,
  options: RequestInit | undefined,
  ms: number,
  fetchImpl: typeof fetch = fetch,
): Promise<Response> {
  return fetchImpl(url, { ...options, signal: AbortSignal.timeout(ms) });
}

/** An abort counts too: who has a stop of its own asks for that first. */
export function isTimeoutError(error: unknown): boolean {
  const { name, isTimeout } = (error ?? {}) as { name?: unknown; isTimeout?: unknown };
  return name === 'TimeoutError' || name === 'AbortError' || isTimeout === true;
}

/** An answer's body as JSON. Never holds more than `maxBytes`: past that it throws. */
export async function readJsonCapped(response: Response, maxBytes: number): Promise<unknown> {
  const chunks: Uint8Array[] = [];
  let size = 0;
  for await (const chunk of response.body ?? []) {
    size += chunk.length;
    if (size > maxBytes)
      throw Object.assign(new Error(`An answer of over ${maxBytes} bytes`), { code: 'BODY_TOO_BIG' });
    chunks.push(chunk);
  }
  return JSON.parse(Buffer.concat(chunks).toString());
}
