/*
 * Checks how the pump schedules runs, using a fake runner whose promises the tests resolve by
 * hand. Requests go in, the runner notes each start, and letGo ends the open runs so that
 * follow-ups can begin. Lanes live in the pump's module state, hence the reset before each test.
 */
import { setImmediate } from 'node:timers/promises';
import { beforeEach, expect, test } from 'vitest';
import { type AdvanceReason, init, laneCount, request, reset } from './outbox-pump.ts';

let runs: string[];
let release: (() => void)[];
let logs: string[];

/** A runner that waits until the test lets it go. */
const waiting = (agent: string, chatId: string): Promise<void> => {
  runs.push(`${agent}/${chatId}`);
  return new Promise((resolve) => release.push(resolve));
};

beforeEach(() => {
  [runs, release, logs] = [[], [], []];
  reset();
  init({ log: (text) => logs.push(text) }, waiting);
});

async function letGo(): Promise<void> {
  for (const go of release.splice(0)) go();
  // This immediate is queued before the lane queues its follow-up, so a single wait would return
  // before that run starts.
  await setImmediate();
  await setImmediate();
}

test('a chat has one runner at a time, and all that was asked meanwhile is one more pass', async () => {
  request('claude', 'c1', 'submit');
  request('codex', 'c1', 'submit');
  expect(runs).toEqual(['claude/c1', 'codex/c1']);
  // Five requests against a running lane only set one flag: the 2 runs become 3, not 7.
  for (const why of ['submit', 'kick', 'attach', 'turnClosed', 'resend'] as const)
    request('claude', 'c1', why);
  await letGo();
  expect(runs.slice(2)).toEqual(['claude/c1']);
  await letGo();
  expect([runs.length, laneCount()]).toEqual([3, 0]);
});

test('a deferred run folds into the immediate one that overtook it', async () => {
  request('claude', 'c1', 'attach');
  request('claude', 'c1', 'attach');
  expect(runs).toEqual([]);
  request('claude', 'c1', 'submit');
  await setImmediate();
  expect(runs).toHaveLength(1);
  await letGo();
  expect(runs).toHaveLength(2);
  await letGo();
  expect([runs.length, laneCount()]).toEqual([2, 0]);
});

test('a runner that throws frees its chat', async () => {
  init({ log: (text) => logs.push(text) }, async () => {
    throw new Error('engine');
  });
  request('claude', 'c1', 'submit');
  await setImmediate();
  expect([laneCount(), logs]).toEqual([
    0,
    ['исполнитель продвижения упал (claude/c1, причина submit): engine'],
  ]);
});

test('new wiring voids the runs planned before it and swallows no live request', async () => {
  request('claude', 'c1', 'attach');
  request('claude', 'c2', 'attach');
  init({ log: (text) => logs.push(text) }, waiting);
  // The c1 lane still counts as scheduled, but under the old generation, so this request has to
  // plan a run of its own.
  request('claude', 'c1', 'attach');
  await setImmediate();
  expect(runs).toEqual(['claude/c1']);
  await letGo();
  expect(laneCount()).toBe(0);
});

test('an unknown reason moves nothing', () => {
  // The reason is rejected before a lane is made, so laneCount stays 0.
  request('claude', 'c1', 'sumbit' as AdvanceReason);
  expect([runs, laneCount(), logs.length]).toEqual([[], 0, 1]);
});
