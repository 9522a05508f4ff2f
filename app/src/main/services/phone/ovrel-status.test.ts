/*
 * Runs the status board on a fake clock to check its arithmetic, its caching, and what stays on
 * show when an engine stops answering.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { createBoard } from './ovrel-status.ts';
import { silentEngines } from './testing/remote-fixture.ts';

test('the engines are asked once in half a minute, and a silent one keeps its bars', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const claudeUsage = vi.fn(() => new Promise<object>(() => undefined));
  // Only the first question is answered; later ones hang until the board's own timeout.
  claudeUsage.mockResolvedValueOnce({
    five_hour: { utilization: 20, resets_at: '2030-01-01T00:00:00.900Z' },
  });
  let busy = ['codex'];
  const board = createBoard({
    ...silentEngines,
    claudeUsage,
    codexLimits: async () => ({ primary: { usedPercent: 37.4 }, secondary: {} }),
    claudeConnected: () => true,
    keyConnected: (id) => id !== 'ollama',
    busyAgents: () => busy,
    agentIds: () => ['claude', 'elevenlabs', 'codex', 'grok'],
  });
  // 100 − 20 = 80 left, and the reset time drops its 900 ms. For codex, 62.6 rounds to 63, and the
  // empty secondary window gives no row.
  const claude = { agent: 'claude', kind: 'session', model: '', left: 80, resetsAt: 1_893_456_000 };
  const codex = { agent: 'codex', kind: 'primary', left: 63, resetsAt: null };
  await Promise.all([board.refresh(), board.refresh()]);
  expect(await board.refresh()).toEqual({
    limits: [claude, codex],
    agents: [
      { id: 'claude', connected: true, busy: false },
      { id: 'codex', connected: false, busy: true },
      { id: 'grok', connected: true, busy: false },
    ],
  });
  busy = ['grok'];
  expect(board.last().agents.map((agent) => agent.busy)).toEqual([false, false, true]);
  // Exactly 30,000 ms is no longer fresh, so this asks again. Codex answers anew and leads; the
  // kept claude row follows.
  vi.advanceTimersByTime(30_000);
  void board.refresh();
  await vi.advanceTimersByTimeAsync(2500);
  expect([board.last().limits, claudeUsage.mock.calls.length]).toEqual([[codex, claude], 2]);
});
