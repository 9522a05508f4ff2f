// @vitest-environment happy-dom
import { expect, onTestFinished, test, vi } from 'vitest';
import { typingRest } from './typing-rest.ts';

test.each([
  ['half a second', 0, [500, 1000, 1500, 2000, 2500, 3000, 3500, 4000]],
  ['two seconds, where a save takes long,', 100, [500, 2600]],
])('typing is saved when it rests, and each %s while it goes on', (_what, cost, times) => {
  // The fake clock also drives Date.now, so `since` and the timers move together.
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const saved: number[] = [];
  const start = Date.now();
  const rest = typingRest(500, () => {
    saved.push(Date.now() - start);
    // Makes the save cost time: 100 ms times 20 sets the longest wait to 2000, so typing resumed
    // at 600 is saved at 2600.
    vi.setSystemTime(Date.now() + cost);
  });
  // Keys come every 100 ms, so no 500 ms rest occurs inside the loop.
  while (Date.now() - start < 4050) {
    rest.typed();
    vi.advanceTimersByTime(100);
  }
  expect([saved, rest.waits()]).toEqual([times, true]);
  vi.advanceTimersByTime(500);
  expect([saved.length, rest.waits()]).toEqual([times.length + 1, false]);
  rest.typed();
  rest.stop();
  vi.advanceTimersByTime(5000);
  expect(saved.length).toBe(times.length + 1);
});
