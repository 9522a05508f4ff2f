/*
 * Checks what ends a turn from outside, such as Stop, steering, a closing window or a quit, and
 * what a compaction does. The helper play installs one scene and opens an engine on it; a test
 * then submits a message, waits until the scene has reached the point that matters, and acts. A
 * message submitted without options runs in window w1. A stopped turn frees its window at once,
 * while its terminal comes only when the process closes, so the tests poll for terminals.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type Engine, openEngine, says } from '../../../../../test/doubles/claude-engine.ts';
import { installSceneClaude, type SceneStep } from '../../../../../test/doubles/claude-program.ts';
import { tempFolder } from '../../../../../test/temp-folder.ts';
import type { ClaudePorts } from '../claude-core.ts';

let home: string;
let engine: Engine;
let seen: ReturnType<typeof installSceneClaude>['seen'];
const busy: number[] = [];

beforeEach(() => {
  // Modules that are imported dynamically from here on are evaluated anew, so module-level state
  // of one test does not reach the next.
  vi.resetModules();
  busy.length = 0;
  home = tempFolder();
});
afterEach(async () => {
  await engine.close();
  // The last count told must be 0 however the turns ended; a test in which no count was told would
  // fail too.
  expect(busy.at(-1)).toBe(0);
});

async function play(scene: SceneStep[], ports: Parameters<typeof openEngine>[1] = {}) {
  ({ seen } = installSceneClaude(home, home, [scene]));
  engine = await openEngine(home, { power: { setBusy: (_agent, count) => busy.push(count) }, ...ports });
}
const textOf = (turnId: string | undefined) =>
  engine.stream().flatMap((event) => (event.id === turnId && event.type === 'delta' ? [event.text] : []));

test('a stop in one window leaves the turn of another alone', async () => {
  const goOn = join(home, 'go-on');
  const rest = [{ untilFile: goOn }, says.text('Done.'), says.result()];
  await play([{ until: 'ask' }, says.text('Begun. '), ...rest]);
  engine.submit('ask');
  engine.submit('ask', { chatId: 'c2', instanceId: 'w2' });
  // Three parts mean that the word was seen twice: both turns are under way.
  await expect.poll(() => engine.answer().split('Begun')).toHaveLength(3);
  expect(busy.at(-1)).toBe(2);
  expect(engine.engine.busyForWc(engine.page)).toBe(true);
  expect(engine.engine.stopInstanceRun('w1')).toBe(true);
  await expect.poll(() => engine.terminals().length).toBe(1);
  // The other turn may go on only after the stopped one has sent its terminal, which fixes the
  // order of the two below.
  writeFileSync(goOn, '');
  await expect.poll(() => engine.terminals().length).toBe(2);
  const [stopped, finished] = engine.terminals();
  expect(stopped).toMatchObject({ interrupted: true });
  expect(textOf(finished?.id).join('')).toBe('Begun. Done.');
});

test('a command that Stop cut off is not told as failed', async () => {
  const call = { type: 'tool_use', id: 'c1', name: 'Bash', input: { command: 'sleep 60' } };
  const cut = { type: 'tool_result', tool_use_id: 'c1', is_error: true, content: 'interrupted' };
  // The failed tool result comes only after the interrupt has arrived. It must raise no tool_done,
  // or the window would show as a failure what the person broke off.
  await play([
    { until: 'ask' },
    { say: { type: 'assistant', message: { content: [call] } } },
    { until: 'interrupt' },
    { say: { type: 'user', message: { content: [cut] } } },
    says.failure('interrupted'),
  ]);
  engine.submit('ask');
  const kinds = () => engine.stream().map(({ type }) => type);
  await expect.poll(kinds).toContain('tool');
  engine.engine.stopInstanceRun('w1');
  await expect.poll(engine.terminals).toMatchObject([{ interrupted: true }]);
  expect(kinds()).not.toContain('tool_done');
});

test('steering interrupts the agent and ends the turn without a word', async () => {
  await play([
    { until: 'ask' },
    says.text('Begun. '),
    { until: 'interrupt' },
    says.result({ is_error: true, subtype: 'error_during_execution', errors: ['interrupted'] }),
  ]);
  engine.submit('ask');
  await expect.poll(engine.answer).toContain('Begun');
  // A window without a process has nothing to interrupt, so this call must leave the turn in w1
  // alone.
  engine.call('claude:steer', { instanceId: 'w2' });
  engine.call('claude:steer', { instanceId: 'w1' });
  // The program reports an error, yet the steered turn ends as done with an empty text; only the
  // saved answer is marked as cut.
  await expect.poll(engine.terminals).toMatchObject([{ type: 'done', text: '', steer: true }]);
  await expect.poll(() => engine.chat().at(-1)).toMatchObject({ role: 'bot', cut: 'stopped' });
});

test('a message that was stopped before the program had read it is told with the next one', async () => {
  const missed: number[] = [];
  const buildPrompt: ClaudePorts['buildPrompt'] = ({ prompt }, _resumed, count) => {
    missed.push(count);
    return { content: prompt, level: 'folder', web: true, policy: { perm: 'ask' } };
  };
  await play([{ until: 'ask' }, { wait: 60_000 }], { buildPrompt });
  for (const turns of [1, 2]) {
    engine.submit('ask');
    await expect.poll(() => engine.engine.busyInstance('w1')).toBe(true);
    engine.engine.stopInstanceRun('w1');
    await expect.poll(() => engine.terminals().length).toBe(turns);
  }
  // The count handed to buildPrompt is 0 for the first message and 1 for the second, since the
  // first was stopped unread.
  expect(missed).toEqual([0, 1]);
});

test('a closing window ends its turns, and a compaction never ends an answer', async () => {
  await play([{ until: 'ask' }, says.text('Begun. '), { wait: 60_000 }]);
  engine.submit('ask');
  await expect.poll(engine.answer).toContain('Begun');
  engine.call('claude:compact', { id: 'k1', opts: { sessionId: 's', instanceId: 'w1' } });
  // The refusal is there at once, without a poll: the window is busy with its turn, and no second
  // process is started for the compaction.
  expect(engine.terminals()).toMatchObject([{ id: 'k1', compact: { ok: false } }]);
  engine.engine.stopTurnsForWc(engine.page);
  expect(engine.engine.busyInstance('w1')).toBe(false);
  await expect.poll(() => engine.terminals().length).toBe(2);
  expect(seen().runs).toHaveLength(1);
});

test('a quit right after Stop waits for the end of the agent, whose answer stays a stopped one', async () => {
  await play([{ deaf: true }, { until: 'ask' }, says.text('Begun. '), { wait: 60_000 }]);
  engine.submit('ask');
  await expect.poll(engine.answer).toContain('Begun');
  engine.engine.stopInstanceRun('w1');
  // Stop has already taken the process from its window, so the quit finds none there and has to
  // wait for those that are still being ended.
  await engine.engine.killClaude();
  await expect.poll(() => engine.terminals().length).toBe(1);
  expect(engine.chat().at(-1)).toMatchObject({ text: 'Begun. ', cut: 'stopped' });
});

test('a compaction that the program could not do says why', async () => {
  const reason = { subtype: 'status', compact_result: 'failed', compact_error: 'Not enough messages.' };
  // The result is a success; the failure stands only in the status frame before it. The scene
  // waits for /compact although the caller's prompt says something else, so the engine has to send
  // the command itself.
  await play([{ until: '/compact' }, { say: { type: 'system', ...reason } }, says.result()]);
  engine.call('claude:compact', { id: 'k1', opts: { sessionId: 's', instanceId: 'w1', prompt: 'do harm' } });
  await expect
    .poll(engine.terminals)
    .toMatchObject([{ id: 'k1', type: 'done', compact: { ok: false, error: 'Not enough messages.' } }]);
  expect(seen().runs).toHaveLength(1);
});

test('a stop while the login is still being refreshed: the message never runs', async () => {
  let refreshed = () => {};
  const login = new Promise<void>((done) => (refreshed = done));
  const refresh = () => login;
  const seal = <T>(_agent: string, _event: unknown, payload: T) => payload;
  await play([{ until: 'and now' }, says.text('Done.'), says.result()], {
    starter: { seal, createHost: () => undefined, refreshNeeded: () => true, refresh },
  });
  engine.submit('ask');
  await expect.poll(() => engine.engine.busyInstance('w1')).toBe(true);
  // There is no process yet: what Stop cancels is the start that still waits for the login, and
  // the window is free before the refresh is over.
  expect(engine.engine.stopInstanceRun('w1')).toBe(true);
  expect(engine.engine.busyInstance('w1')).toBe(false);
  refreshed();
  // Its turn would have begun before this one, and would still wait for its words.
  engine.submit('and now', { chatId: 'c2', instanceId: 'w2' });
  await expect.poll(engine.terminals).toHaveLength(2);
  expect(engine.terminals()).toMatchObject([{ type: 'done', interrupted: true }, { type: 'done' }]);
  expect(engine.engine.busyInstance('w1')).toBe(false);
  expect(engine.shown()).toEqual([]);
  expect(seen().runs).toHaveLength(1);
});
