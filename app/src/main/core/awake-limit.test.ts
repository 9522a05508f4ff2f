/*
 * Checks time limits in two ways: with real time against a server in a child process, and with
 * fake timers on the limit alone. The child is needed because the first test blocks this thread,
 * which would stop a server living here too.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { tempFolder } from '../../../test/temp-folder.ts';
import { awakeLimit } from './awake-limit.ts';
import { fetchWithTimeout } from './net.ts';

/** In a process of its own, it answers while this one stands still, and then leaves a file. */
const SERVICE = `const service = require('http').createServer((request, response) => {
  console.log('asked');
  const leaveFile = () => require('fs').writeFileSync(process.argv[1], '');
  if (request.url === '/soon') setTimeout(() => response.end('here', leaveFile), 200);
}).listen(0, '127.0.0.1', () => console.log(service.address().port))`;

/**
 * The first output is the port and the next one tells of a request, so `hear` has to be called in
 * that order.
 */
async function startService() {
  const file = join(tempFolder(), 'answered');
  const service = spawn(process.execPath, ['-e', SERVICE, file], { stdio: ['ignore', 'pipe', 'inherit'] });
  onTestFinished(() => void service.kill());
  const hear = async () => String((await once(service.stdout, 'data'))[0]).trim();
  return { url: `http://127.0.0.1:${await hear()}`, hear, hasAnswered: () => existsSync(file) };
}

/**
 * Nobody changes or wakes the value, so the thread blocks for the whole time and no timer or reply
 * is handled.
 */
const standStill = (ms: number) => Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, ms);

test('an answer that came while the workspace stood still counts; one that never comes is given up', async () => {
  const { url, hear, hasAnswered } = await startService();
  const answer = fetchWithTimeout(`${url}/soon`, undefined, 1000).then((response) => response.text());
  // The request must have arrived before the thread blocks, or it might never be sent.
  await hear();
  // Outlasts the limit of 1000, and goes on until the answer has left the server.
  do standStill(1500);
  while (!hasAnswered());
  expect(await answer).toBe('here');
  await expect(fetchWithTimeout(`${url}/never`, undefined, 100)).rejects.toThrow('in time');
});

test('a limit that is refreshed gives the whole time again', () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const act = vi.fn();
  const limit = awakeLimit(act, 1000);
  vi.advanceTimersByTime(900);
  limit.refresh();
  // Of ten parts of 100, nine had passed before the refresh; now nine of a new ten have, so one is
  // left.
  vi.advanceTimersByTime(900);
  expect(act).not.toHaveBeenCalled();
  vi.advanceTimersByTime(100);
  expect(act).toHaveBeenCalledOnce();
});
