import { expect, test } from 'vitest';
import { serve } from '../../../test/loopback-service.ts';
import { fetchWithTimeout, isTimeoutError } from './net.ts';

test('a server that stalls in the body is cut off; the own signal of the caller does nothing', async () => {
  const service = await serve((_request, response) => response.writeHead(200).write('{'));
  try {
    const response = await fetchWithTimeout(service.url, { signal: AbortSignal.abort() }, 4_000);
    expect(response.status).toBe(200);
    const error = await response.json().catch((reason: unknown) => reason);
    expect(error).toMatchObject({ name: 'TimeoutError' });
    expect(isTimeoutError(error)).toBe(true);
  } finally {
    service.close();
  }
});

test.each([
  [{ name: 'AbortError' }, true],
  [{ isTimeout: true }, true],
  [{ isTimeout: 'true' }, false],
  [new TypeError('fetch failed'), false],
  [undefined, false],
])('%o is a time-out: %s', (error, answer) => expect(isTimeoutError(error)).toBe(answer));
