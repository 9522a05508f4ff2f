// @vitest-environment happy-dom
import { expect, onTestFinished, test, vi } from 'vitest';
import { TYPING_MAX_MS, typingRest } from './typing-rest.ts';

test('typing is saved when it rests, and also while it goes on', () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const saved: number[] = [];
  const start = Date.now();
  const rest = typingRest(500, () => saved.push(Date.now() - start));
  for (let at = 0; at < TYPING_MAX_MS * 1.5; at += 100) {
    rest.typed();
    vi.advanceTimersByTime(100);
  }
  expect([saved, rest.waits()]).toEqual([[TYPING_MAX_MS], true]);
  vi.advanceTimersByTime(500);
  expect([saved.length, rest.waits()]).toEqual([2, false]);
  rest.typed();
  rest.stop();
  vi.advanceTimersByTime(5000);
  expect(saved.length).toBe(2);
});
