import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { lookWith, NEAR_DISK } from '../../../core/safe/disk.ts';
import { fail } from '../../../core/task-values.ts';
import { planOf, requirementOf } from '../../tasks/testing/plans.ts';
import { openChat, PAGE } from '../../tasks/testing/turn.ts';
import type { TurnTools } from '../../tasks/tools/turn-tools.ts';
import { engineOn } from '../testing/codex-fixture.ts';
import { scriptedServer, turnFrames } from '../testing/codex-server-fixture.ts';

async function runningTurn(
  whileStarting = (_project: string) => {},
  sandbox = 'folder',
  work?: TurnTools['call'],
) {
  const chat = openChat('ask');
  const server = scriptedServer({
    'turn/start': () => ({ result: { turn: { id: 'n', status: 'inProgress' } } }),
  });
  const engine = engineOn(server.launch, {
    ...{ record: { askTextOf: () => 'Hi', attachmentsOf: () => [], userSourceOf: () => chat.message('Hi') } },
    createTurnTools(binding) {
      const tools = chat.runtime.createTurnTools({ ...binding, wc: chat.person.wc });
      whileStarting(chat.root);
      return { ...tools, ...(work && { call: work }) };
    },
  });
  onTestFinished(() => void engine.killAppServer());
  const turn = engine.start('Hi', { sandbox });
  await turn.confirmed;
  let asked = 0;

  async function ask(method: string, params: object): Promise<string> {
    const id = `request-${++asked}`;
    server.say({ id, method, params: { threadId: 'thread-1', turnId: 'n', ...params } });
    const reply = () => server.heard.find((frame) => frame.id === id);
    await expect.poll(reply).toBeDefined();
    return JSON.stringify(reply()?.result).replaceAll('\\', '');
  }
  const call = (more: object = {}) =>
    ask('item/tool/call', { callId: `c${asked}`, tool: 'varnolt_task_read', arguments: {}, ...more });
  return { ...chat, server, engine, turn, ask, call };
}

test('a call is answered only for its own running turn', async () => {
  const { call, engine, turn } = await runningTurn();
  expect(await call()).toContain('"success":true');
  for (const foreign of [
    { turnId: 'other' },
    { threadId: 'other' },
    { namespace: 'x' },
    { callId: 'c'.repeat(257) },
    { tool: 'other' },
  ])
    expect(await call(foreign)).toContain('TASK_TOOL_UNBOUND');
  expect(await call({ arguments: undefined })).toContain('TASK_TOOL_ARGUMENTS');
  engine.call('codex:stop', { id: turn.id });
  expect(await call()).toContain('TASK_TOOL_UNBOUND');
});

test('a quit notes what a running turn has read, for when its agent goes on', async () => {
  const { at, call, data, engine, server } = await runningTurn();
  const item = { type: 'commandExecution', id: 'look', command: `cat ${at('index.html')}`, cwd: at('') };
  const ended = { ...item, status: 'completed', exitCode: 0, aggregatedOutput: PAGE };
  server.say({ method: 'item/completed', params: { threadId: 'thread-1', turnId: 'n', item: ended } });
  // The answer comes after what the server had said before.
  await call();
  engine.killAppServer();
  expect(readFileSync(join(data, 'seen-files.json'), 'utf8')).toContain('index.html');
});

test('a command that the agent itself has stopped ends, and nothing more comes of it', async () => {
  let signal: AbortSignal | undefined;
  const { server } = await runningTurn(undefined, undefined, (_key, _name, _args, given) => {
    signal = given;
    return new Promise(() => {});
  });
  const params = {
    threadId: 'thread-1',
    turnId: 'n',
    callId: 'long',
    tool: 'varnolt_command',
    arguments: {},
  };
  server.say({ id: 'request-long', method: 'item/tool/call', params });
  await expect.poll(() => signal?.aborted).toBe(false);
  const item = { type: 'dynamicToolCall', id: 'long', tool: 'varnolt_command', status: 'failed' };
  server.say({ method: 'item/completed', params: { threadId: 'thread-1', turnId: 'n', item } });
  await expect.poll(() => signal?.aborted).toBe(true);
});

test('a second message that the server turns away does not hold up the plan of the turn that goes on', async () => {
  const { call, engine, server, turn, message } = await runningTurn();
  const userSource = { ...message('And the footer.'), messageRef: 'turned-away' };
  engine.steerFromOutbox(turn.id, { text: 'And the footer.', imagePaths: [], attemptId: 'a2', userSource });
  await expect.poll(() => server.asked('turn/steer')).toHaveLength(1);
  expect(await call()).toContain('"pendingSourceCount":1');
  const error = { code: -32_600, message: 'cannot steer a compact turn' };
  server.say({ id: server.asked('turn/steer')[0]?.id, error });
  await expect.poll(() => turn.queue()).toContain('missed a2');
  expect(await call()).toContain('"pendingSourceCount":0');
});

test("a new thread begins with all its tools, also for its sub-agents, and while the project's disk is away", async () => {
  onTestFinished(() => lookWith(NEAR_DISK));
  const { server } = await runningTurn((project) =>
    lookWith({
      ...NEAR_DISK,
      realPath: (path) => (path.startsWith(project) ? fail('EIO') : NEAR_DISK.realPath(path)),
    }),
  );
  const [{ params } = {}] = server.asked('thread/start');
  const { dynamicTools, config } = params as { dynamicTools: { name: string }[]; config: object };
  expect(dynamicTools.map(({ name }) => name)).toContain('varnolt_command');
  expect(Object.keys(config).join()).toContain('mcp_servers.varnolt_task_');
});

test('a thread that began with planning has the tools to go on with, which that turn may not use', async () => {
  const { server, call } = await runningTurn(undefined, 'plan');
  const [{ params } = {}] = server.asked('thread/start');
  expect((params as { dynamicTools: { name: string }[] }).dynamicTools.map(({ name }) => name)).toEqual(
    expect.arrayContaining(['varnolt_task_propose', 'varnolt_file_edit', 'varnolt_command']),
  );
  expect(await call({ tool: 'varnolt_file_edit' })).toContain('TASK_TOOL_NOT_GRANTED');
});

test("the server's own question becomes a card, and its answer a source of the task", async () => {
  const { ask, call, person, journal } = await runningTurn();
  const options = ['Red', 'Blue (Recommended)', 'Green', 'Grey'].map((label) => ({
    label,
    description: `As ${label}`,
  }));
  person.reactions.push({ option: 2 });
  expect(
    await ask('item/tool/requestUserInput', { questions: [{ id: 'q', question: 'Which colour?', options }] }),
  ).toContain('on a card');
  expect(person.cards).toMatchObject([
    { reviewText: 'Which colour?\n\nАгент советует: As Blue (Recommended)', qOptions: [{}, {}, {}] },
  ]);
  expect(await call()).toContain('"state":"ANSWERED"');
  expect(journal()).toContain('Green');
});

test("the turn's own commands are recorded under a confirmed task, but an end alone is not", async () => {
  const { call, server, person, journal } = await runningTurn();
  const [, sourceId] = /"sourceId":"([^"]+)"/.exec(await call()) ?? [];
  person.reactions.push({ option: 0 });
  const plan = planOf({ requirements: [requirementOf('R1', { sourceRefs: [sourceId ?? ''] })] });
  expect(
    await call({ tool: 'varnolt_task_propose', arguments: { taskId: null, expectedRevision: null, plan } }),
  ).toContain('CONFIRMED');
  const { begins, ends } = turnFrames('thread-1', 'n');
  const item = { id: 'one', type: 'commandExecution', command: 'make secret-name' };
  server.say(begins(item), ends({ ...item, exitCode: 2 }), ends({ ...item, id: 'unseen', exitCode: 0 }));
  expect(journal().match(/"outcome":"\w+"/g)).toEqual(['"outcome":"FAILED"']);
  expect(journal()).not.toContain('secret-name');
});
