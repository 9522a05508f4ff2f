// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { pending } from '../state/turns.ts';
import { runTurn } from './fixture.ts';
import { dropThinkingInWindow, turnSeconds } from './live-end.ts';
import { silenceStage } from './timer-line.ts';

beforeEach(() => void vi.useFakeTimers({ now: 1_000_000 }));
afterEach(() => void vi.useRealTimers());

// Each limit still belongs to the milder stage: 9 s, then 12 minutes, or 33 minutes while a
// command is open. One millisecond more changes the stage.
test.each([
  [9000, false, 'active'],
  [9001, false, 'quiet'],
  [720_000, false, 'quiet'],
  [720_001, false, 'alarm'],
  [1_980_000, true, 'quiet'],
  [1_980_001, true, 'alarm'],
])('%d ms of silence, a command open: %s, is %s', (silence, open, stage) =>
  expect(silenceStage(silence, open)).toMatchObject({ stage, warn: stage === 'alarm' }),
);

test('the line tells who works, for how long, and since when it is silent', () => {
  const { turn, feed } = runTurn();
  // The line is painted only on its tick of 400 ms, so a change on the page shows after one tick.
  const line = () => {
    vi.advanceTimersByTime(400);
    return turn.thinkingEl.textContent;
  };
  expect([turn.thinkingEl.textContent, turn.thinkingEl.className]).toEqual([
    'Claude is working0s',
    'thinking-line is-live is-alone',
  ]);
  turn.answerEl.textContent = 'Text';
  vi.advanceTimersByTime(20_000);
  expect([line(), turn.thinkingEl.className]).toEqual([
    'Claude is working20s, quiet for 20s',
    'thinking-line is-live',
  ]);
  feed.insertAdjacentHTML('afterend', '<div class="perm-card"></div>');
  // While the card is there, each tick moves the last beat to now. The hour of waiting therefore
  // counts in the turn's time, but once the card is gone no silence is noted.
  expect(line()).toBe('Claude is waiting for you20s');
  vi.advanceTimersByTime(3_600_000);
  document.querySelector('.perm-card')?.remove();
  expect(line()).toBe('Claude is working1h 00m');
});

test('a computer whose clock is set ahead in mid-answer makes the answer no longer', () => {
  const { turn } = runTurn();
  vi.advanceTimersByTime(5000);
  // This moves the wall clock by two days but not `performance.now()`, from which the line takes
  // its time.
  vi.setSystemTime(Date.now() + 48 * 3_600_000);
  vi.advanceTimersByTime(400);
  expect([turn.thinkingEl.textContent, turnSeconds(turn)]).toEqual(['Claude is working5s', 5]);
});

test('the line waits for a bubble that comes back, and for no other', () => {
  const { turn, feed } = runTurn();
  // The turn is still pending, so the ticks go on without painting. Back on the page, the line
  // counts from the turn's start: 5.4 s show as 5s.
  feed.replaceChildren();
  vi.advanceTimersByTime(5000);
  feed.append(turn.bubble);
  vi.advanceTimersByTime(400);
  expect(turn.thinkingEl.textContent).toBe('Claude is working5s');
  feed.replaceChildren();
  // With the bubble off the page and the turn no longer pending, the next tick clears the
  // interval, and no timer is left.
  pending.clear();
  vi.advanceTimersByTime(400);
  expect(vi.getTimerCount()).toBe(0);
});

test('Stop ends the live lines of its window alone; digits of helpers stay', () => {
  const { turn } = runTurn();
  dropThinkingInWindow('claude-2');
  expect(turn.liveDockEl.childElementCount).toBe(2);
  turn.liveDockEl.insertAdjacentHTML('beforeend', '<div class="subagent-dots"></div>');
  dropThinkingInWindow('claude-1');
  // The dock stays because the digits are still in it; only the two live lines are gone.
  expect([turn.liveDockEl.isConnected, turn.liveDockEl.childElementCount]).toEqual([true, 1]);
  // A turn that has just begun gives 0, which differs from null for an unknown start or no turn.
  expect([turnSeconds(turn), turnSeconds({ turnStartedAt: Number.NaN }), turnSeconds(null)]).toEqual([
    0,
    null,
    null,
  ]);
});
