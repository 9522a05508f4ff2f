import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, test } from 'vitest';
import { fetchWithTimeout, isTimeoutError } from './net.ts';

test('a server that stalls in the body is cut off; the own signal of the caller does nothing', async () => {
  const server = createServer((_request, response) => void response.writeHead(200).write('{'));
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  try {
    const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
    const response = await fetchWithTimeout(url, { signal: AbortSignal.abort() }, 200);
    expect(response.status).toBe(200);
    const error = await response.json().catch((reason: unknown) => reason);
    expect(error).toMatchObject({ name: 'TimeoutError' });
    expect(isTimeoutError(error)).toBe(true);
  } finally {
    server.closeAllConnections();
    server.close();
  }
});

test.each([
  [{ name: 'AbortError' }, true],
  [{ isTimeout: true }, true],
  [{ isTimeout: 'true' }, false],
  [new TypeError('fetch failed'), false],
  [undefined, false],
])('%o is a time-out: %s', (error, answer) => expect(isTimeoutError(error)).toBe(answer));
