/*
 * Plays scripted turns against a fake clock and checks when silence ends a turn. `play` writes the
 * scene, opens the engine and submits the ask for which the scene waits. A test first polls until
 * the agent's words have arrived and only then moves the clock, so that the silence is measured
 * from a known point.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type Engine, openEngine, SESSION, says } from '../../../../../test/doubles/claude-engine.ts';
import { installSceneClaude, type SceneStep } from '../../../../../test/doubles/claude-program.ts';
import { tempFolder } from '../../../../../test/temp-folder.ts';
import type { ToolVerdict } from '../claude-core.ts';

const MINUTE = 60_000;

let home: string;
let engine: Engine;
beforeEach(() => {
  vi.resetModules();
  // What is not listed, such as `setImmediate`, stays real, so the engine's input and output go on
  // while the clock stands still.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
  home = tempFolder();
});
afterEach(async () => {
  vi.useRealTimers();
  await engine.close();
});

async function play(scene: SceneStep[], ports: Parameters<typeof openEngine>[1] = {}) {
  installSceneClaude(home, home, [[{ until: 'ask' }, ...scene]]);
  engine = await openEngine(home, ports);
  engine.submit('ask');
}

/**
 * A tool call without a result: it stays open, and the longer limit holds.
 */
const command: SceneStep = {
  say: {
    type: 'assistant',
    session_id: SESSION,
    message: { content: [{ type: 'tool_use', id: 'c1', name: 'Bash', input: {} }] },
  },
};

test.each([
  ['ten minutes', 10, []],
  ['thirty while a command runs', 30, [command]],
])('an agent may be silent for %s; then its turn ends with what it has shown', async (_, minutes, before) => {
  await play([...before, says.text('Begun. '), { wait: 60_000 }]);
  await expect.poll(engine.answer).toBe('Begun.');
  vi.advanceTimersByTime((minutes / 2) * MINUTE);
  // The machine was asleep: the silence is counted anew.
  engine.engine.rearmIdleWatchdogs();
  // In the first row 5 minutes have passed already; 9 more make 14, past the limit of 10 if the
  // count had not begun again. The tenth minute after the rearm ends the turn.
  vi.advanceTimersByTime((minutes - 1) * MINUTE);
  expect(engine.terminals()).toEqual([]);
  vi.advanceTimersByTime(MINUTE);
  await expect.poll(engine.terminals).toMatchObject([{ type: 'error', text: expect.stringMatching(/./) }]);
  await expect.poll(() => engine.chat().at(-1)).toMatchObject({ text: 'Begun. ', cut: 'failed' });
});

test('while the person decides, the agent may be silent for as long as it takes', async () => {
  let decide = (_verdict: ToolVerdict) => {};
  const request = { subtype: 'can_use_tool', tool_name: 'Bash', tool_use_id: 'c1' };
  const question: SceneStep = { say: { type: 'control_request', request_id: 'r1', request } };
  const judgeTool = vi.fn(() => new Promise<ToolVerdict>((resolve) => (decide = resolve)));
  await play([says.text('Begun. '), question, { until: 'r1' }, says.text('Done.'), says.result()], {
    judgeTool,
  });
  await expect.poll(() => judgeTool.mock.calls.length).toBe(1);
  await expect.poll(engine.answer).toBe('Begun.');
  // Each stretch is longer than both limits, so a rearm that ignored the open question would end
  // the turn in the second.
  vi.advanceTimersByTime(300 * MINUTE);
  engine.engine.rearmIdleWatchdogs();
  vi.advanceTimersByTime(300 * MINUTE);
  decide({ behavior: 'allow' });
  await expect.poll(engine.terminals).toMatchObject([{ type: 'done' }]);
});
