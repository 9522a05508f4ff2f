/*
 * Runs a real server and posts to it as a page would, checking the status codes and what reaches
 * the receiver registered under a key.
 */
import { request } from 'node:http';
import { expect, onTestFinished, test } from 'vitest';
import { BigLines } from './big-lines.ts';
import { ORIGIN } from './origin.ts';

test('a long line arrives under its key; of a body without one no more than its beginning is read', async () => {
  const lines = await BigLines.open();
  onTestFinished(() => lines.close());
  const arrived: string[] = [];
  const key = lines.keyFor((line) => arrived.push(line));
  const post = (begin: string, end?: string) =>
    new Promise<number>((resolve) => {
      const call = request(lines.address, { method: 'POST', headers: { origin: ORIGIN } });
      call.on('response', ({ statusCode = 0 }) => resolve(statusCode));
      call.on('error', () => undefined);
      call.write(begin);
      // Left without an end, the body stays open and only an early answer settles the promise.
      if (end !== undefined) call.end(end);
    });
  const line = 'я'.repeat(1_000_000);
  expect(await post(key.slice(0, 10), key.slice(10) + line)).toBe(204);
  expect(arrived).toEqual([line]);
  expect(await post('x'.repeat(100))).toBe(403);
  // Ten characters of a 48-character key match no page.
  expect(await post(key.slice(0, 10), '')).toBe(403);
  expect(arrived).toHaveLength(1);
});
