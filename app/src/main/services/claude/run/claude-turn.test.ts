import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import {
  type Engine,
  launchIn,
  openEngine,
  SESSION,
  says,
} from '../../../../../test/doubles/claude-engine.ts';
import { installSceneClaude, type SceneStep } from '../../../../../test/doubles/claude-program.ts';
import { tempFolder } from '../../../../../test/temp-folder.ts';
import { configureToolLabels } from '../../engines/tool-labels.ts';
import type { TaskMcpHost } from '../../tasks/tools/task-mcp-host.ts';
import { type ClaudePorts, LaunchRefused } from '../claude-core.ts';

const seal = <T>(_agent: string, _event: unknown, payload: T): T => payload;

let home: string;
let open: Engine | undefined;
beforeEach(() => {
  vi.resetModules();
  home = tempFolder();
});
afterEach(async () => {
  vi.useRealTimers();
  await open?.close();
});

async function play(
  scenes: SceneStep[][],
  ports: Partial<ClaudePorts> = {},
  createHost: () => TaskMcpHost | undefined = () => undefined,
) {
  const { seen } = installSceneClaude(home, home, scenes);
  const starter = { seal, createHost, refreshNeeded: () => false, refresh: async () => {} };
  const engine = await openEngine(home, { ...ports, starter });
  open = engine;
  const asked = () =>
    seen().input.flatMap((frame) => (frame as { message?: { content?: unknown } }).message?.content ?? []);
  return { ...engine, seen, asked };
}

const ends = (engine: Engine, count = 1) => expect.poll(() => engine.terminals().length).toBe(count);
const settledAs = (engine: Engine, chat: object[]) => expect.poll(() => engine.chat()).toMatchObject(chat);
/** Pauses of seconds and minutes pass at once; processes keep their own pace. */
const passTime = (ms: number) => vi.advanceTimersByTime(ms);
const fakeTime = () =>
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'Date'] });

const step = (id: string): SceneStep => ({
  say: {
    type: 'assistant',
    message: { content: [{ type: 'tool_use', id, name: 'Read', input: { file_path: '/a.md' } }] },
  },
});

/** Where among the steps words were marked as an answer, which stays in sight. */
const stepsAndAnswers = (engine: Engine) =>
  engine
    .stream()
    .map((event) => (event.type === 'phase' ? event.phase : event.type))
    .filter((kind) => /^(tool|answered|next)$/.test(kind));

const LOST = says.failure('API Error: Connection to the API was lost (ECONNRESET).');

test('a second message joins the turn and is covered by its one answer', async () => {
  const engine = await play([
    [{ until: 'first' }, says.text('Looking. '), { echo: 'second' }, says.text('Both done.'), says.result()],
  ]);
  const first = engine.submit('first');
  await expect.poll(engine.answer).toContain('Looking');
  const second = engine.submit('second');
  await ends(engine);
  await settledAs(engine, [
    { role: 'user', text: 'first' },
    { role: 'user', text: 'second' },
    { role: 'bot', text: 'Looking. Both done.', sourceQids: [first, second] },
  ]);
  expect(engine.shown()).toEqual([]);
});

test('what answers a second message is judged, too, when the answer before it was corrected', async () => {
  const judged: string[] = [];
  const engine = await play(
    [
      [
        ...[{ until: 'first' }, says.text('There are 26.'), says.result(), { until: 'Count again' }],
        ...[says.text(' No, 25.'), { echo: 'second' }, says.text(' And 3 apps.'), says.result()],
      ],
    ],
    {
      holdWordForAnswer({ text, handToAgent }) {
        judged.push(text);
        if (judged.length === 1) handToAgent?.('Count again');
        return null;
      },
    },
  );
  engine.submit('first');
  await expect.poll(engine.answer).toContain('No');
  engine.submit('second');
  await ends(engine);
  expect(judged).toEqual(['There are 26.', 'No, 25. And 3 apps.']);
});

test('a remark before a step is no part of the answer that is judged', async () => {
  const judged: string[] = [];
  const engine = await play(
    [
      [
        ...[{ until: 'first' }, says.text('I delete the old files.'), step('one')],
        ...[says.text('Only you can delete them.'), says.result()],
      ],
    ],
    {
      holdWordForAnswer({ text }) {
        judged.push(text);
        return null;
      },
    },
  );
  engine.submit('first');
  await ends(engine);
  expect(judged).toEqual(['Only you can delete them.']);
});

test('what answers a question that joined stays in sight when the agent goes on; its remarks between steps do not', async () => {
  const engine = await play([
    [
      ...[{ until: 'first' }, says.text('Let me see.'), step('one'), { echo: 'second?' }],
      ...[says.text('Let me check.'), step('two'), says.text('Yes, by PORT.'), step('three')],
      ...[says.text('Now the tests.'), step('four')],
      ...[says.text('Done.'), says.result()],
    ],
  ]);
  engine.submit('first');
  await expect.poll(engine.answer).toContain('see');
  engine.submit('second?');
  await ends(engine);
  expect(stepsAndAnswers(engine)).toEqual(['tool', 'answered', 'tool', 'answered', 'tool', 'tool']);
  await expect.poll(engine.told).toBe('Let me check.\n\nYes, by PORT.\n\nDone.');
});

test('what the agent says to a question stays in sight until it goes back to the command that runs on', async () => {
  const command = (id: string): SceneStep => {
    const call = {
      type: 'tool_use',
      id,
      name: 'mcp__varnolt_task_0123456789abcdef__varnolt_command',
      input: { command: 'make' },
    };
    return { say: { type: 'assistant', message: { content: [call] } } };
  };
  const content = [{ type: 'text', text: '{"ok":false,"code":"TASK_COMMAND_GOES_ON"}' }];
  const goesOn = { type: 'tool_result', tool_use_id: 'one', content };
  const engine = await play([
    [
      ...[{ until: 'first' }, says.text('I build it.'), command('one')],
      ...[{ say: { type: 'user', message: { content: [goesOn] } } }, { echo: 'second?' }],
      ...[says.text('The build goes on. I go through the log.'), step('two'), says.text('Only Jo Falk.')],
      ...[command('three'), says.text('Now the tests.'), step('four'), says.text('Done.'), says.result()],
    ],
  ]);
  engine.submit('first');
  await expect.poll(engine.answer).toContain('build');
  engine.submit('second?');
  await ends(engine);
  expect(stepsAndAnswers(engine)).toEqual(['tool', 'answered', 'tool', 'answered', 'tool', 'tool']);
});

test('an answer that was over before the agent took the next message stays in sight above the steps for that one', async () => {
  const untilFile = join(home, 'second-sent');
  const message = { id: 'm2', model: 'big', content: [{ type: 'text', text: 'Fifth word it is.' }] };
  const engine = await play([
    [
      ...[{ until: 'first' }, step('one'), { untilFile }],
      ...[says.text('The post is written.\n'), says.result(), { echo: 'second' }, step('two')],
      ...[{ say: { type: 'assistant', message } }, says.result()],
    ],
  ]);
  engine.submit('first');
  await expect.poll(engine.asked).toContain('first');
  engine.submit('second');
  await expect.poll(engine.asked).toContain('second');
  writeFileSync(untilFile, '');
  await ends(engine);
  expect(stepsAndAnswers(engine)).toEqual(['tool', 'answered', 'next', 'tool']);
  const told = 'The post is written.\n\nFifth word it is.';
  expect(engine.answer()).toBe(told);
  await expect.poll(engine.told).toBe(told);
});

test('a held answer stays in sight when the agent takes another step to correct it', async () => {
  const engine = await play(
    [
      [
        ...[{ until: 'first' }, says.text('Let me see.'), step('one'), says.text('There are 26.')],
        ...[says.result(), { until: 'Count again' }, step('two'), step('three'), says.text('No, 25.')],
        says.result(),
      ],
    ],
    {
      holdWordForAnswer({ text, handToAgent }) {
        if (text.includes('26')) handToAgent?.('Count again');
        return null;
      },
    },
  );
  engine.submit('first');
  await ends(engine);
  expect(stepsAndAnswers(engine)).toEqual(['tool', 'answered', 'tool', 'tool']);
  await expect.poll(engine.told).toBe('There are 26.\n\nNo, 25.');
});

test('a second message that the agent took and never answered goes again, as a turn of its own', async () => {
  fakeTime();
  const engine = await play([
    [{ until: 'first' }, says.text('One. '), { echo: 'second' }, says.result()],
    [{ until: 'second' }, says.text('Two.'), says.result()],
  ]);
  engine.submit('first');
  await expect.poll(engine.answer).toContain('One');
  engine.submit('second');
  await expect
    .poll(() => engine.stream().some((event) => event.type === 'relay' && event.accepted))
    .toBe(true);
  await expect
    .poll(() => {
      passTime(1_000);
      return engine.terminals().length;
    })
    .toBe(2);
  await settledAs(engine, [
    { role: 'user', text: 'first' },
    { role: 'bot', text: 'One. ' },
    { role: 'user', text: 'second' },
    { role: 'bot', text: 'Two.' },
  ]);
  expect(engine.asked()).toEqual(['first', 'second', 'second']);
});

test('a connection lost in mid-answer is mended in the same session and the same answer', async () => {
  const engine = await play([
    [{ until: 'ask' }, says.text('Half of the '), LOST],
    [{ until: 'broke' }, says.text('answer.'), says.result()],
  ]);
  engine.submit('ask');
  await ends(engine);
  await settledAs(engine, [{ role: 'user' }, { role: 'bot', text: 'Half of the answer.' }]);
  expect(engine.terminals()).toMatchObject([{ type: 'done' }]);
  expect(engine.seen().runs[1]?.args).toEqual(['--resume', SESSION]);
});

test('a message that the program lost half-way and wrote anew stands in the answer once', async () => {
  const event = (type: string, fields = {}, more = {}): SceneStep => ({
    say: { type: 'stream_event', session_id: SESSION, event: { type, ...fields }, ...more },
  });
  const write = (index: number, text: string) => [
    event('content_block_start', { index, content_block: { type: 'text' } }),
    says.text(text),
  ];
  const engine = await play([
    [
      { until: 'ask' },
      event('message_start', { message: { id: 'm1' } }),
      ...write(0, 'Three files.'),
      ...write(1, 'The first of them ho'),
      event('message_stop', {}, { abandoned_blocks: { from_block_index: 1 } }),
      { say: { type: 'system', subtype: 'api_retry', session_id: SESSION, attempt: 1 } },
      event('message_start', { message: { id: 'm2' } }),
      ...write(0, 'The first is empty.'),
      event('message_stop'),
      says.result(),
    ],
  ]);
  engine.submit('ask');
  await ends(engine);
  await settledAs(engine, [{ role: 'user' }, { role: 'bot', text: 'Three files.\n\nThe first is empty.' }]);
  expect(engine.stream()).toContainEqual(expect.objectContaining({ type: 'phase', phase: 'reconnecting' }));
  expect(engine.stream().find(({ type }) => type === 'redraft')).toMatchObject({ length: 22 });
});

test('an answer that comes in one piece is shown like any other', async () => {
  const message = { id: 'm2', model: 'big', content: [{ type: 'text', text: 'All at once.' }] };
  const engine = await play([
    [{ until: 'ask' }, { say: { type: 'assistant', session_id: SESSION, message } }, says.result()],
  ]);
  engine.submit('ask');
  await ends(engine);
  await settledAs(engine, [{ role: 'user' }, { role: 'bot', text: 'All at once.' }]);
});

test('a connection lost twice ends the turn with its part kept', async () => {
  const engine = await play([
    [{ until: 'ask' }, says.text('Half of the '), LOST],
    [{ until: 'broke' }, says.text('answ'), LOST],
  ]);
  engine.submit('ask');
  await ends(engine);
  await settledAs(engine, [{ role: 'user' }, { role: 'bot', text: 'Half of the answ', cut: 'failed' }]);
  expect(engine.terminals()).toMatchObject([{ type: 'error', text: expect.stringContaining('Claude') }]);
  expect(engine.shown()).toMatchObject([{ state: 'failed' }]);
});

test.each<[string, SceneStep[], string | RegExp]>([
  ['asks the same again while nothing has happened', [], 'ask'],
  [
    'goes on where it was after a step',
    [
      {
        say: {
          type: 'assistant',
          session_id: SESSION,
          message: { content: [{ type: 'tool_use', id: 'c1', name: 'Bash', input: {} }] },
        },
      },
    ],
    /broke/,
  ],
])('an overloaded service is tried again quietly: it %s', async (_name, before, second) => {
  const overloaded = says.failure('API Error: 529 overloaded', { api_error_status: 529 });
  const engine = await play([
    [{ until: 'ask' }, ...before, overloaded],
    [{ until: 'user' }, says.text('Here.'), says.result()],
  ]);
  engine.submit('ask');
  await ends(engine);
  await settledAs(engine, [{ role: 'user' }, { role: 'bot', text: 'Here.' }]);
  expect(engine.asked()[1]).toMatch(second);
});

test.each<[string, SceneStep[], RegExp]>([
  ['a limit', [says.failure('Usage limit reached. Resets at 3:45 pm')], /15:45/],
  ['a refused login', [says.failure('Please run /login', { api_error_status: 401 })], /Войдите|Sign in/],
  [
    'a megabyte of stderr with a key at its end',
    [
      { stderr: `${'noise '.repeat(170_000)}\nANTHROPIC_API_KEY=sk-ant-${'k3y'.repeat(30)}\nfatal` },
      { exit: 1 },
    ],
    /fatal$/,
  ],
])('%s is one card and a question that waits for the person', async (_name, scene, card) => {
  const engine = await play([[{ until: 'ask' }, ...scene]]);
  engine.submit('ask');
  await ends(engine);
  const [end] = engine.terminals() as { text: string }[];
  expect(end?.text).toMatch(card);
  expect(end?.text).not.toContain('k3yk3y');
  await expect.poll(() => engine.shown()).toMatchObject([{ text: 'ask', state: 'failed' }]);
});

test('an agent whose session is gone is taken to have read nothing, and one that goes on after a stop knows it', async () => {
  const file = join(home, 'a.md');
  writeFileSync(file, 'Hi');
  const turns: [conversation: string | undefined, hasRead: boolean | undefined][] = [];
  const host = {
    ...{ ready: Promise.resolve({}), isOwnTool: () => false, undoneChanges: () => [] },
    setLifecycle({ conversation, readMap }: Parameters<TaskMcpHost['setLifecycle']>[0]) {
      turns.push([conversation?.(), readMap?.readStateOf(file).hasRead(file)]);
      readMap?.noteRead(file);
    },
  };
  const fake = new Proxy(host, { get: (own, name) => Reflect.get(own, name) ?? (() => undefined) });
  const engine = await play(
    [
      [{ until: 'one' }, says.text('Hi.'), says.result()],
      [{ until: 'two' }, says.failure('No conversation found')],
      [{ until: 'two' }, says.text('Here.'), says.result()],
      [{ until: 'three' }, says.text('Yes.'), says.result()],
    ],
    {},
    () => fake as unknown as TaskMcpHost,
  );
  for (const [at, text] of ['one', 'two', 'three'].entries()) {
    // After "Stop" the program goes on in a copy of the conversation.
    engine.submit(text, { settings: { fork: text === 'three' } });
    await ends(engine, at + 1);
  }
  expect(turns).toEqual([
    ['', false],
    [SESSION, false],
    ['', false],
    [SESSION, false],
  ]);
});

test('a question whose session is gone, or whose answer is empty, is asked once more without the session', async () => {
  const missing = says.result({
    is_error: true,
    startup_failure_reason: 'resume_target_not_found',
    errors: ['gone'],
  });
  const engine = await play([
    [{ until: 'one' }, says.text('Hi.'), says.result()],
    [{ until: 'two' }, missing],
    [{ until: 'two' }, says.result()],
    [{ until: 'two' }, says.text('Here.'), says.result()],
  ]);
  engine.submit('one');
  await ends(engine);
  engine.submit('two');
  await ends(engine, 2);
  await settledAs(engine, [{}, {}, { role: 'user', text: 'two' }, { role: 'bot', text: 'Here.' }]);
  expect(engine.seen().runs.map(({ args }) => args.length)).toEqual([0, 2, 0, 0]);
});

test('Stop in the pause before a retry: one end, and nothing runs later', async () => {
  fakeTime();
  const engine = await play([[{ until: 'ask' }, says.text('Part. '), LOST]]);
  engine.submit('ask');
  await expect.poll(() => engine.engine.busyInstance('w1')).toBe(true);
  await expect.poll(() => engine.engine.busyInstance('w1')).toBe(false);
  engine.call('claude:compact', { id: 'k1', opts: { sessionId: SESSION, instanceId: 'w1' } });
  expect(engine.engine.stopInstanceRun('w1')).toBe(true);
  expect(engine.engine.stopInstanceRun('w1')).toBe(false);
  passTime(10_000);
  expect(engine.terminals()).toMatchObject([
    { id: 'k1', compact: { ok: false } },
    { type: 'done', text: '⏹ Остановлено' },
  ]);
  expect(engine.chat()).toMatchObject([{ role: 'user' }, { role: 'bot', text: 'Part. ', cut: 'stopped' }]);
  expect(engine.seen().runs).toHaveLength(1);
});

test('a message that waited for a compaction goes out when the window hears of its end', async () => {
  const engine = await play([
    [{ until: '/compact' }, { say: { type: 'system', subtype: 'compact_boundary' } }, says.result()],
    [{ until: 'ask' }, says.text('Here.'), says.result()],
  ]);
  const { page, outbox } = engine;
  const { send } = page;
  page.send = (channel, event) => {
    send(channel, event);
    if ((event as { compact?: object }).compact) outbox.kick('claude', 'c1');
  };
  engine.call('claude:compact', { id: 'k1', opts: { sessionId: SESSION, instanceId: 'w1' } });
  engine.submit('ask');
  await ends(engine, 2);
  expect(engine.terminals()).toMatchObject([{ id: 'k1', compact: { ok: true } }, { type: 'done' }]);
  expect(engine.answer()).toBe('Here.');
});

test('a turn that can’t go on, since the program has gone, ends with its card and its part', async () => {
  let starts = 0;
  const engine = await play([[{ until: 'ask' }, says.text('Half of the '), LOST]], {
    launch(...start) {
      starts += 1;
      if (starts > 1) throw new LaunchRefused('notInstalled', 'Install it first');
      return launchIn(home)(...start);
    },
  });
  engine.submit('ask');
  await ends(engine);
  expect(engine.terminals()).toMatchObject([{ type: 'error', text: 'Install it first' }]);
  expect(engine.chat()).toMatchObject([
    { role: 'user' },
    { role: 'bot', text: 'Half of the ', cut: 'failed' },
  ]);
  expect(engine.shown()).toMatchObject([{ state: 'failed' }]);
});

test('tool servers that the agent has to do without are named, whether they failed now or were left out', async () => {
  configureToolLabels({ connectionName: (server) => server.toUpperCase() });
  onTestFinished(() => configureToolLabels({ connectionName: () => undefined }));
  const servers = ['failed', 'connected', 'pending'].map((status) => ({ name: status, status }));
  const init = { say: { type: 'system', subtype: 'init', session_id: SESSION, mcp_servers: servers } };
  const failed = vi.fn();
  const engine = await play([[{ until: 'ask' }, init, says.text('Here.'), says.result()]], {
    launch: (...start) => ({ ...launchIn(home)(...start), ownServers: { leftOut: ['stuck'], failed } }),
  });
  engine.submit('ask');
  await ends(engine);
  const notes = engine.stream().flatMap((event) => (event.type === 'note' ? event.text : []));
  expect(notes.map((text) => /[A-Z]{4,}/.exec(text)?.[0])).toEqual(['FAILED', 'PENDING', 'STUCK']);
  expect(failed.mock.calls).toEqual([[['failed', 'pending']]]);
});

test('an older program is started again without the flag that it doesn’t know', async () => {
  const refusal: SceneStep[] = [{ stderr: "error: unknown option '--replay-user-messages'" }, { exit: 1 }];
  const engine = await play([refusal, [{ until: 'ask' }, says.text('Here.'), says.result()]]);
  engine.submit('ask');
  await ends(engine);
  expect(engine.terminals()).toMatchObject([{ type: 'done' }]);
  expect(engine.seen().runs).toHaveLength(2);
});
