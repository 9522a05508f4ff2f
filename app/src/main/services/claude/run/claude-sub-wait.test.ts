/*
 * Checks how long a turn stays open for a sub-agent that works in the background. The helper play
 * has the scene start one and returns once the window has heard of it. The turn then outlives its
 * first result: it waits for the report and for what the agent says about it, pushes an agent that
 * stays silent, or gives up after too long a silence. The engine's clock is faked and moved by
 * hand while the program runs in real time, so each test has to keep the two in step.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type Engine, openEngine, SESSION, says } from '../../../../../test/doubles/claude-engine.ts';
import { installSceneClaude, type SceneStep } from '../../../../../test/doubles/claude-program.ts';
import { tempFolder } from '../../../../../test/temp-folder.ts';

const MINUTE = 60_000;
const STARTED = says.task('task_started', {
  task_type: 'local_agent',
  description: 'look',
  is_backgrounded: true,
});
const REPORTED = says.task('task_notification', { status: 'completed' });
/**
 * The parent id marks the call as a step of the sub-agent. No tool result comes with it, so the
 * command stays open.
 */
const step = (name: string): SceneStep => ({
  say: {
    type: 'assistant',
    parent_tool_use_id: 'call-1',
    message: { model: 'small', content: [{ type: 'tool_use', id: 'c2', name, input: {} }] },
  },
});
const wordOf = (model: string): SceneStep => ({
  say: { type: 'assistant', parent_tool_use_id: 'call-1', message: { model, content: [] } },
});
const INIT: SceneStep = { say: { type: 'system', subtype: 'init', session_id: SESSION } };

let home: string;
let open: Engine | undefined;
beforeEach(() => {
  vi.resetModules();
  // Only these are faked; setImmediate and microtasks go on by themselves, so the output of the
  // child process is still read.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'Date'] });
  home = tempFolder();
});
afterEach(async () => {
  vi.useRealTimers();
  await open?.close();
});

async function play(scene: SceneStep[]) {
  const { seen } = installSceneClaude(home, home, [[{ until: 'ask' }, STARTED, ...scene]]);
  const engine = await openEngine(home);
  open = engine;
  const subAgent = () => engine.stream().findLast((event) => event.type === 'subagent');
  const notes = () => engine.stream().flatMap((event) => (event.type === 'note' ? [event.text] : []));
  engine.submit('ask');
  await expect
    .poll(() => engine.stream().find((event) => event.type === 'subagent'))
    .toMatchObject({ status: 'running', label: 'look', agentId: 'task-1' });
  return { ...engine, seen, subAgent, notes };
}

/** Lets time pass until it is so, yet not so fast that the program, which keeps its own pace, seems to be silent. */
const inTime = (look: () => unknown) =>
  expect
    .poll(() => {
      // Two seconds a look: three minutes of silence take 90 looks.
      vi.advanceTimersByTime(2_000);
      return look();
    })
    .toBeTruthy();

test('what the agent tells of one report while it waits for the next stays in sight, apart from its last words', async () => {
  const turn = await play([
    ...[says.text('Ask Groß for the note. I wait for the other helper.'), says.result()],
    ...[REPORTED, INIT, says.text('Both are fine.'), says.result()],
  ]);
  await inTime(turn.told);
  expect(turn.told()).toBe('Ask Groß for the note. I wait for the other helper.\n\nBoth are fine.');
  expect(turn.stream()).toContainEqual(expect.objectContaining({ type: 'phase', phase: 'answered' }));
});

test('a turn waits for its sub-agent; the agent takes up the report by itself and is not pushed', async () => {
  const found = join(home, 'found');
  const turn = await play([
    says.text('Started one. '),
    says.result(),
    wordOf('<synthetic>'),
    wordOf('small'),
    { untilFile: found },
    REPORTED,
    INIT,
    says.text('It found it.'),
    says.result({ origin: { kind: 'task-notification', runId: 'run-1' } }),
  ]);
  // The file holds the report back until the window has been told of the wait; otherwise the turn
  // could be over before the wait was seen.
  await inTime(() => turn.stream().some(({ type }) => type === 'subwait'));
  expect(turn.terminals()).toEqual([]);
  writeFileSync(found, '');
  await expect.poll(() => turn.terminals().length).toBe(1);
  expect(turn.answer()).toBe('Started one. It found it.');
  expect(turn.subAgent()).toMatchObject({ status: 'done', model: 'small' });
  // One input, the ask itself: the agent spoke up on its own, so no push was written.
  expect(turn.seen().input).toHaveLength(1);
});

test('a report that comes while the agent still writes is waited for too', async () => {
  // The sub-agent has already reported when the first result comes, but the agent has not taken
  // the report up. Ending there would leave 'Writing. ' as the whole answer.
  const turn = await play([
    says.text('Writing. '),
    REPORTED,
    says.result(),
    { wait: 100 },
    INIT,
    says.text('It found it.'),
    says.result({ origin: { kind: 'task-notification', runId: 'run-1' } }),
  ]);
  await expect.poll(() => turn.terminals().length).toBe(1);
  expect(turn.answer()).toBe('Writing. It found it.');
});

test('an agent that stays silent after the report is pushed once; sub-agents it then starts are not waited for', async () => {
  // The scene goes on only when the push arrives. Then task-2 starts, and the next result ends the
  // turn, so task-2 is stopped and not waited for.
  const turn = await play([
    says.text('Started one. '),
    says.result(),
    REPORTED,
    { until: 'auto-continuation' },
    says.task('task_started', { task_type: 'local_agent', task_id: 'task-2', run_id: 'run-2' }),
    says.text('Done.'),
    says.result(),
  ]);
  await inTime(() => turn.terminals().length === 1);
  expect(turn.answer()).toBe('Started one. Done.');
  expect(turn.subAgent()).toMatchObject({ agentId: 'task-2', status: 'stopped' });
});

test('a silent sub-agent ends the wait after three minutes; with an open command it may take thirty', async () => {
  const turn = await play([says.text('Started one.'), step('Bash'), says.result(), { wait: 60_000 }]);
  // The open Bash call must be known before the clock jumps, for without it 29 minutes would be
  // far past the limit of three.
  await expect.poll(() => turn.stream().some(({ type }) => type === 'tool')).toBe(true);
  await expect.poll(turn.answer).toBe('Started one.');
  vi.advanceTimersByTime(29 * MINUTE);
  // The machine was asleep: the silence is counted anew.
  turn.engine.rearmIdleWatchdogs();
  // In all 58 minutes have passed, but only 29 since the count began anew, so the limit of thirty
  // is still one minute away.
  vi.advanceTimersByTime(29 * MINUTE);
  expect(turn.terminals()).toEqual([]);
  await inTime(() => turn.terminals().length === 1);
  expect(turn.terminals()).toMatchObject([{ type: 'done' }]);
  expect(turn.subAgent()).toMatchObject({ status: 'stopped' });
  expect(turn.notes()).toHaveLength(1);
  await inTime(() => turn.chat().at(-1)?.text === 'Started one.');
});
