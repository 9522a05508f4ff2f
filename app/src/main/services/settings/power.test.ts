/*
 * Checks how busy counts switch the sleep blocker, how agent names are merged and how a wake is
 * remembered. The module under test holds its state at module level, so the tests share it and
 * clean up through `setBusy`.
 */
import { afterEach, expect, test, vi } from 'vitest';
import * as power from './power.ts';

afterEach(() => {
  // Zero for all sources used here also releases a blocker still held, so the next test begins
  // without one.
  for (const source of ['claude', 'codex', 'providers', 'terminal']) power.setBusy(source, 0);
  vi.useRealTimers();
});

/** A blocker that answers these ids in turn and writes down what it was told. */
function blocker(...ids: unknown[]): string[] {
  const told: string[] = [];
  power.configure({
    powerSaveBlocker: {
      start: () => {
        told.push('start');
        return ids.shift() as number;
      },
      stop: (id) => told.push(`stop ${id}`),
    },
  });
  return told;
}

test('the machine stays awake exactly while work runs', () => {
  // The first id is 0 on purpose: it is a valid blocker and must be stopped like any other.
  const told = blocker(0, 1);
  power.setBusy('claude', 2, ['claude']);
  power.setBusy('terminal', 1);
  power.setBusy('claude', 0, ['claude']);
  expect([power.agentBusy(), power.busyTotal(), power.busyAgentNames()]).toEqual([false, 1, []]);
  // NaN counts as zero, which ends the last work and brings 'stop 0'.
  power.setBusy('terminal', Number.NaN);
  power.setBusy('codex', 1);
  expect(told).toEqual(['start', 'stop 0', 'start']);
});

test('a blocker that did not start is tried again', () => {
  const told = blocker(undefined, 7);
  power.setBusy('claude', 1);
  power.setBusy('claude', 2);
  power.setBusy('claude', -3);
  expect(told).toEqual(['start', 'start', 'stop 7']);
});

test('names are told once each, in the order in which they began, and only of sources that run', () => {
  power.setBusy('providers', 2.7, ['deepseek', 'gemini', 'deepseek', '']);
  power.setBusy('codex', 1, ['gemini', 'codex']);
  // A repeated report keeps the source's place in the map, so its names stay ahead of codex.
  power.setBusy('providers', 2, ['deepseek', 'gemini']);
  expect(power.busyTotal()).toBe(3);
  expect(power.busyAgentNames()).toEqual(['deepseek', 'gemini', 'codex']);
});

test('a wake reaches every listener and is remembered for a while', () => {
  vi.useFakeTimers();
  let wake = () => {};
  power.configure({
    powerMonitor: {
      on: (_event, listener) => {
        wake = listener;
      },
    },
  });
  const heard: string[] = [];
  power.onResume(() => {
    throw new Error('broken');
  });
  power.onResume(() => heard.push('woke'));
  power.watchResume();
  expect(power.wokeRecently()).toBe(false);
  wake();
  expect(heard).toEqual(['woke']);
  vi.advanceTimersByTime(179_999);
  // 179,999 ms is inside the default 180,000 but outside the given 60,000; the limit itself no
  // longer counts.
  expect([power.wokeRecently(), power.wokeRecently(60_000)]).toEqual([true, false]);
  vi.advanceTimersByTime(1);
  expect(power.wokeRecently()).toBe(false);
});
