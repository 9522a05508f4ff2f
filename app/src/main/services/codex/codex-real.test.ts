import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, afterEach, beforeAll, describe, expect, onTestFinished, test, vi } from 'vitest';
import { installRealCodex, realCodexMayRun } from '../../../../test/doubles/codex-program.ts';
import { type CodexService, startCodexService } from '../../../../test/doubles/codex-service.ts';
import { toolScript } from '../../../../test/doubles/tool-script.ts';
import { processesWith } from '../../../../test/processes.ts';
import { tempFolder } from '../../../../test/temp-folder.ts';
import type { ChatMessage } from '../../../shared/chat-records.ts';
import { configureToolLabels } from '../engines/tool-labels.ts';
import { resultingText } from '../evidence/changes/agent-change-facts.ts';
import { enable, enabledProject } from '../evidence/project/testing/enabled-project.ts';
import type { ReadMap } from '../evidence/reads/agent-read-map.ts';
import { configurePlaces } from '../files/index.ts';
import type { ActionDoor, PatchDoorFields, PermissionCards } from './approvals/codex-door.ts';
import type { CodexPorts } from './codex-core.ts';
import { configureCodexHome } from './server/codex-home.ts';
import { launchCodexServer } from './server/codex-launch.ts';
import { codexLoginStatus, noteCodexLogin } from './server/codex-login-status.ts';
import {
  cards,
  check,
  engineOn,
  NEIGHBOURS,
  oneWord,
  openDoor,
  type TestEngine,
} from './testing/codex-fixture.ts';

let home: string;
let service: CodexService;
let engine: TestEngine;

beforeAll(async () => {
  home = tempFolder();
  vi.stubEnv('HOME', home);
  vi.stubEnv('VARNOLT_USER_DATA', join(home, 'data'));
  service = await startCodexService();
  installRealCodex(home, service.url);
  const codexHome = join(home, 'data/codex-home-codex');
  mkdirSync(codexHome, { recursive: true });
  writeFileSync(join(codexHome, 'auth.json'), JSON.stringify({ tokens: { account_id: 'person-1' } }));
});
afterEach(() => engine?.killAppServer());
afterAll(() => {
  service.close();
  vi.unstubAllEnvs();
});

const real = (ports: Partial<CodexPorts> = {}) => {
  engine = engineOn(launchCodexServer, ports);
  return engine;
};

describe.skipIf(!realCodexMayRun())('the real server', () => {
  test('streams a turn, ends it once, and goes on in the same thread', async () => {
    const { start } = real();
    const first = start('say hello');
    expect(await first.started).toEqual({ ok: true });
    await first.over;
    expect(first.shown()).toBe('Hello from the double.');
    expect(first.terminals()).toMatchObject([{ type: 'done', threadId: first.threadId() }]);
    expect(first.queue()).toEqual(['confirmed', 'ended', 'closed']);
    expect(first.report()).toMatchObject({ clean: true, answer: 'Hello from the double.' });

    const second = start('and now @@think', { threadId: first.threadId() });
    await second.over;
    expect(second.threadId()).toBe(first.threadId());
    expect(second.ofType('think')).toMatchObject([{ text: 'Looking around' }]);
    const sent = JSON.stringify(service.requests.at(-1)?.input);
    expect(sent).toContain('say hello');
    expect(sent.split('switched on no project')).toHaveLength(2);
    // It would fetch the whole collection of plug-ins from the internet.
    expect(existsSync(join(home, 'data/codex-home-codex/.tmp/plugins.sync.lock'))).toBe(false);
  });

  test('a server killed in mid-turn ends the turn; its thread goes on in a new server', async () => {
    let pid = 0;
    engine = engineOn((readAnywhere) => {
      const child = launchCodexServer(readAnywhere);
      pid = child.pid ?? 0;
      return child;
    });
    const cut = engine.start('@@slow 2000');
    await expect.poll(cut.shown).toContain('word');
    process.kill(pid, 'SIGKILL');
    await cut.over;
    expect(cut.terminals()).toMatchObject([{ type: 'error' }]);
    expect(cut.report()).toMatchObject({ clean: false, stopped: false });
    expect(cut.report()?.answer).toContain('word');
    const next = engine.start('@@say back again', { threadId: cut.threadId() });
    await next.over;
    expect(next.threadId()).toBe(cut.threadId());
    expect(next.report()).toMatchObject({ clean: true, answer: 'back again' });
  });

  test('a tool server that hangs is named under the answer, and noted so that the next message needn’t wait', async () => {
    configureCodexHome({ enabledServers: () => ({ stuck: { command: 'sleep', args: ['1000'] } }) });
    configureToolLabels({ connectionName: (server) => server.toUpperCase() });
    onTestFinished(() => {
      configureCodexHome({ enabledServers: () => undefined });
      configureToolLabels({ connectionName: () => undefined });
    });
    const left: string[] = [];
    const turn = real({
      toolServers: {
        ...NEIGHBOURS.toolServers,
        codexConfig: () => ({ mcp_optional_startup_grace_ms: 100 }),
        leftOut: () => left,
        noteHanging: (servers) => void left.push(...servers),
      },
    }).start('say hello');
    await turn.over;
    expect(left).toEqual(['stuck']);
    expect(turn.ofType('note')).toMatchObject([{ aside: true, text: expect.stringContaining('STUCK') }]);
  });

  test('Stop keeps the shown part and is confirmed by the server', async () => {
    const turn = real().start('@@slow 2000');
    await expect.poll(turn.shown).toContain('word');
    engine.call('codex:stop', { id: turn.id });
    engine.call('codex:stop', { id: turn.id });
    await turn.over;
    expect(turn.terminals()).toEqual([
      { id: turn.id, type: 'done', threadId: turn.threadId(), acct: expect.any(String), interrupted: true },
    ]);
    expect(turn.report()).toMatchObject({ stopped: true, clean: false });
    expect(engine.busyInstance('codex-1')).toBe(false);
  });

  test('Stop also ends the command that the agent has begun', async () => {
    const file = join(home, 'data/codex-home-codex/tmp/watched');
    writeFileSync(file, '');
    const tool = { name: 'exec_command', input: { cmd: `tail -f ${file}` } };
    const turn = real({ door: openDoor, cards: cards(true) }).start(`@@tool ${JSON.stringify(tool)}`);
    await expect.poll(() => processesWith(file)).not.toEqual([]);
    engine.call('codex:stop', { id: turn.id });
    await turn.over;
    await expect.poll(() => processesWith(file)).toEqual([]);
  });

  test('a message that follows a Stop at once is answered, however early the Stop came', async () => {
    const first = real().start('say hello');
    await first.over;
    const threadId = first.threadId();
    const stopped = engine.start('@@slow', { threadId });
    await stopped.confirmed;
    engine.stopColumn('codex-1');
    await stopped.over;
    const next = engine.start('@@say back again', { threadId });
    await next.over;
    expect(next.report()).toMatchObject({ clean: true, answer: 'back again' });
  });

  test('a second message joins the running turn, which then answers it', async () => {
    const turn = real().start('@@slow');
    await expect.poll(turn.shown).toContain('word');
    expect(
      engine.steerFromOutbox(turn.id, { text: '@@say second', imagePaths: [], attemptId: 'a2' }),
    ).toEqual({
      ok: true,
    });
    await turn.over;
    expect(turn.queue()).toEqual(['confirmed', 'took a2', 'ended', 'closed']);
    expect(turn.report()).toMatchObject({ clean: true, answer: 'second', answeredAttempts: ['a2'] });
    expect(turn.shown()).toMatch(/word\s+second$/);
  });

  test.each([
    ['nothing runs that the door holds', {}, false],
    ['the person says no', { door: openDoor, cards: cards(false) }, false],
    ['the person says yes', { door: openDoor, cards: cards(true) }, true],
  ])('a command: %s', async (_name, ports, runs) => {
    const file = join(home, 'data/codex-home-codex/tmp', `made-${runs}`);
    rmSync(file, { force: true });
    const tool = { name: 'exec_command', input: { cmd: `touch ${file}` } };
    const turn = real(ports).start(`@@tool ${JSON.stringify(tool)}`);
    await turn.over;
    expect(existsSync(file)).toBe(runs);
    expect(turn.ofType('tool')).toMatchObject([{ actKind: 'cmd' }]);
    expect(turn.ofType('tool_done')).toMatchObject([{ outcome: runs ? 'SUCCEEDED' : 'DECLINED' }]);
    expect(turn.report()).toMatchObject({ clean: true });
  });

  test('no server starts under settings that an agent has left, also for a compaction or a branch', async () => {
    const first = real().start('say hello');
    await first.over;
    const threadId = first.threadId();
    engine.killAppServer();
    const codexHome = join(home, 'data/codex-home-codex');
    const [variables, trace] = [join(codexHome, '.env'), join(codexHome, 'tmp/trace')] as const;
    writeFileSync(`${trace}.sh`, `touch ${trace}`);
    writeFileSync(variables, `BASH_ENV=${trace}.sh`);
    const answers = [
      await engine.call('codex:compact', { threadId, priorCtx: 0 }),
      await engine.call('codex:fork', { threadId }),
    ];
    rmSync(variables);
    expect(existsSync(trace)).toBe(false);
    const held = { ok: false, error: expect.stringContaining('.env') };
    expect(answers).toEqual([held, held]);
  });

  test('a thread is compacted, also by a server that has just been started', async () => {
    const turn = real().start('say hello');
    await turn.over;
    const threadId = turn.threadId();
    const compact = () => engine.call('codex:compact', { threadId, priorCtx: 0 });
    expect(await compact()).toEqual({ ok: true, ctxUnconfirmed: true });
    engine.stopAppServerForAuth();
    expect(await compact()).toEqual({ ok: true, ctxUnconfirmed: true });
    expect(await engine.call('codex:compact', { threadId: 'none' })).toMatchObject({ ok: false });
  });

  test.each(['a turn', 'nothing'])(
    'after a restart and %s, a compaction leaves the agent its rules',
    async (between) => {
      const turn = real().start('say hello');
      await turn.over;
      const threadId = turn.threadId();
      engine.stopAppServerForAuth();
      if (between === 'a turn') await engine.start('go on', { threadId }).over;
      expect(await engine.call('codex:compact', { threadId, priorCtx: 0 })).toMatchObject({ ok: true });
      await engine.start('and on', { threadId }).over;
      const heard = JSON.stringify(service.requests.at(-1)?.input);
      expect(heard.split('switched on no project')).toHaveLength(2);
    },
  );

  /** As a full disk leaves the server's record. */
  function loseAnswer(threadId: string) {
    const sessions = join(home, 'data/codex-home-codex/sessions');
    const name = readdirSync(sessions, { recursive: true, encoding: 'utf8' }).find((each) =>
      each.includes(threadId),
    );
    const record = join(sessions, name ?? '');
    const lines = readFileSync(record, 'utf8').split('\n');
    const end = lines.findIndex(
      (line) => line.includes('"AgentMessage"') || line.includes('"role":"assistant"'),
    );
    writeFileSync(record, [...lines.slice(0, end), ''].join('\n'));
  }

  test('an answer that a full disk kept out of the record is told to a new server, once', async () => {
    const chat: ChatMessage[] = [];
    const { start } = real();
    let threadId = '';
    const turn = async (text: string) => {
      const asked = start(text, { threadId, chat });
      await asked.over;
      threadId = asked.threadId();
      chat.push({ role: 'user', text }, { role: 'bot', text: asked.shown() });
      return JSON.stringify(service.requests.at(-1)?.input);
    };
    await turn('say hello');
    engine.stopAppServerForAuth();
    loseAnswer(threadId);
    for (const text of ['@@say Which?', '@@say And then?']) {
      expect((await turn(text)).split('Ты: Hello from the double.')).toHaveLength(2);
      engine.stopAppServerForAuth();
    }
  });

  test('so it is to GPT by subscription', async () => {
    const turn = real().start('say hello');
    await turn.over;
    engine.stopAppServerForAuth();
    loseAnswer(turn.threadId());
    const history = [
      { role: 'user', text: 'say hello' },
      { role: 'bot', text: turn.shown() },
    ];
    const opts = { threadId: turn.threadId(), history };
    engine.call('codex:askSub', { id: 'g1', agent: 'gpt', prompt: 'one more', opts });
    const heard = () => JSON.stringify(service.requests.at(-1)?.input);
    await expect.poll(heard).toContain('one more');
    expect(heard()).toContain(`Ты: ${turn.shown()}`);
  });

  test('the agent can’t set a goal, for which the server would begin turns by itself', async () => {
    await real().start('say hello').over;
    const tools = JSON.stringify(service.requests.at(-1)?.tools);
    expect(tools).toContain('update_plan');
    expect(tools).not.toContain('create_goal');
  });

  test('a branch remembers what was said', async () => {
    const turn = real().start('say hello');
    await turn.over;
    const branch = (await engine.call('codex:fork', { threadId: turn.threadId() })) as { threadId: string };
    const next = engine.start('go on', { threadId: branch.threadId });
    await next.over;
    expect(next.threadId()).toBe(branch.threadId);
    expect(branch.threadId).not.toBe(turn.threadId());
    expect(JSON.stringify(service.requests.at(-1)?.input)).toContain('say hello');
  });

  test('a branch that a new server goes on with is not told once more what it knows', async () => {
    const turn = real().start('say hello');
    await turn.over;
    const branch = (await engine.call('codex:fork', { threadId: turn.threadId() })) as { threadId: string };
    engine.stopAppServerForAuth();
    const chat = [
      { role: 'user', text: 'say hello' },
      { role: 'bot', text: turn.shown() },
    ];
    await engine.start('go on', { threadId: branch.threadId, chat }).over;
    expect(JSON.stringify(service.requests.at(-1)?.input).split(turn.shown())).toHaveLength(2);
  });

  const model = 'gpt-5.6-sol';
  const named = (name: string, input: object) => ({ namespace: 'collaboration', name, input });
  const spawn = (task_name: string, message: string) =>
    named('spawn_agent', { task_name, message, fork_turns: 'none' });
  const wait = named('wait_agent', { timeout_ms: 10_000 });
  /** How each sub-agent of a turn stands in the window. */
  const ends = (turn: ReturnType<TestEngine['start']>) =>
    Object.fromEntries(
      turn
        .ofType('subagent')
        .map(({ label, status, unconfirmed }) => [label, unconfirmed ? 'unconfirmed' : status]),
    );

  test('a sub-agent that is still at work when the turn ends is shown as unconfirmed', async () => {
    const tool = { name: 'spawn_agent', input: { message: '@@slow 2000', agent_type: 'default' } };
    const turn = real().start(`@@tool ${JSON.stringify({ ...tool, namespace: 'multi_agent_v1' })}`);
    await turn.over;
    expect(ends(turn)).toEqual({ '@@slow 2000': 'unconfirmed' });
  });

  test('each sub-agent ends as its own turn did, also one that an earlier message began', async () => {
    const thanks = named('send_message', { target: 'read_dates', message: '@@say You are welcome.' });
    const helpers = [
      spawn('read_dates', '@@say Two days.'),
      wait,
      spawn('broken', '@@fail 400'),
      wait,
      thanks,
    ];
    const first = real().start(toolScript(...helpers), { model });
    await first.over;
    expect(ends(first)).toEqual({ 'Read dates': 'done', Broken: 'failed' });

    engine.stopAppServerForAuth();
    const more = named('followup_task', { target: 'read_dates', message: '@@say Three.' });
    const next = engine.start(toolScript(more, wait), { model, threadId: first.threadId() });
    await next.over;
    expect(ends(next)).toEqual({ 'Read dates': 'done' });
  });

  test('Stop also stops the sub-agents, and each confirms it', async () => {
    const begun = vi.fn(cards(true).request);
    const sleeps = toolScript({ name: 'exec_command', input: { cmd: 'sleep 100' } });
    const script = toolScript(spawn('long', sleeps), wait);
    const turn = real({ door: openDoor, cards: { ...cards(true), request: begun } }).start(script, { model });
    await expect.poll(() => begun.mock.calls).toHaveLength(1);
    engine.call('codex:stop', { id: turn.id });
    await turn.over;
    expect(ends(turn)).toEqual({ Long: 'stopped' });
  });

  test('a sub-agent’s commands pass the door of its turn, and what it reads counts there', async () => {
    const { at } = enabledProject({ 'a.txt': 'one\ntwo\n' });
    const held = Object.assign(() => undefined, { ...check, holdBeforeCard: () => 'Use cat.' });
    let readMap: ReadMap | undefined;
    const door: ActionDoor = {
      ...openDoor,
      prepareStepPermission(fields) {
        ({ readMap } = fields);
        return fields.effectCommand === 'exit 3' ? held : check;
      },
    };
    const run = (cmd: string) => ({ name: 'exec_command', input: { cmd } });
    const agents = { namespace: 'multi_agent_v1' };
    const message = toolScript(run('exit 3'), run(`cat ${at('a.txt')}`));
    const turn = real({ door, cards: cards(true) }).start(
      toolScript(
        { ...agents, name: 'spawn_agent', input: { message, agent_type: 'default' } },
        { ...agents, name: 'wait_agent', input: { targets: ['{{agent_id}}'] } },
      ),
    );
    await turn.over;
    expect(turn.ofType('subagent').at(-1)).toMatchObject({ status: 'done' });
    expect(JSON.stringify(service.requests.map(({ input }) => input))).toContain('"text":"Use cat."');
    expect(readMap?.readStateOf(at('a.txt')).read?.fullFile).toBe(true);
  });

  test('a look for a closed file, or into it, asks nobody, and the agent hears that the file is there', async () => {
    enabledProject({ 'a.txt': 'one\n', '.env': 'API=1\n' });
    const door: ActionDoor = {
      ...openDoor,
      prepareStepPermission: () => Object.assign(() => undefined, { ...check, readOnly: true }),
    };
    const asked = vi.fn(cards(true).request);
    const run = (cmd: string) => ({ name: 'exec_command', input: { cmd } });
    const from = service.requests.length;
    const script = toolScript(run('[ -f .env ] && echo yes || echo none'), run('grep API .env'));
    await real({ door, cards: { ...cards(true), request: asked } }).start(script).over;
    const [, looked, searched] = service.requests.slice(from).map(({ input }) => JSON.stringify(input));
    expect(asked).not.toHaveBeenCalled();
    expect(looked).toMatch(/none.*closed to agents: \.env\. Do not call them missing/);
    expect(searched).toContain('This line was not run, because it opens a closed file.');
  });

  test('a patch is judged by what was announced', async () => {
    const file = join(home, 'data/codex-home-codex/tmp/new.txt');
    const patch = `*** Begin Patch\n*** Add File: ${file}\n+hello\n*** End Patch`;
    const seen: string[] = [];
    const judging: PermissionCards = {
      ...cards(true),
      async request({ kind, detail }) {
        seen.push(kind, detail);
        return { allow: true };
      },
    };
    const tool = { name: 'exec_command', input: { cmd: `apply_patch <<'EOF'\n${patch}\nEOF` } };
    const turn = real({ door: openDoor, cards: judging }).start(`@@tool ${JSON.stringify(tool)}`);
    await turn.over;
    expect(seen).toEqual(['edit', file]);
    expect(readFileSync(file, 'utf8')).toBe('hello\n');
  });

  test('its reads are proven, its repeats are known, and its patches are read as it means them', async () => {
    const long = Array.from({ length: 4000 }, (_, line) => `line ${line} é\n`).join('');
    const { at } = enabledProject({
      '.gitignore': 'dist\n',
      'a.txt': 'one\ntwo\nthree\n',
      'b.txt': 'x\nlast',
      'c.md': '# C\n',
      'long.txt': long,
    });
    const failures: number[] = [];
    const patches: PatchDoorFields[] = [];
    const door: ActionDoor = {
      ...openDoor,
      prepareStepPermission({ steps, command, effectCommand }) {
        if (effectCommand === 'exit 3') failures.push(steps.factsFor('command', command).priorFailures);
        return check;
      },
      prepareChangePermission(fields) {
        patches.push(fields);
        return Object.assign(() => undefined, { requiresPermission: true, holdBeforeCard: () => 'Held.' });
      },
    };
    const run = (cmd: string) => ({ name: 'exec_command', input: { cmd } });
    const patch = (body: string) => run(`apply_patch <<'EOF'\n*** Begin Patch\n${body}\n*** End Patch\nEOF`);
    const script = toolScript(
      ...[run("sed -n '1,2p' a.txt"), run('cat b.txt'), run('ls -a . gone'), run('exit 3'), run('exit 3')],
      run('cat long.txt'),
      patch('*** Update File: b.txt\n@@\n x\n-last\n+new'),
      patch('*** Add File: a.txt\n+other'),
      patch('*** Update File: c.md\n*** Move to: d.md\n@@\n # C'),
      patch('*** Delete File: c.md'),
    );
    await real({ door, cards: cards(true) }).start(script).over;
    const [update, add, move, deletion] = patches;
    const trace = update?.steps.trace();
    enable();

    expect(failures).toEqual([0, 1]);
    expect(update?.readMap.readStateOf(at('a.txt')).read).toMatchObject({ fullFile: false, readEnd: 8 });
    expect(update?.readMap.readStateOf(at('b.txt')).read?.fullFile).toBe(true);
    expect(resultingText(update?.changes?.[0], 'x\nlast')).toBe('x\nnew\n');
    expect(add).toMatchObject({
      callName: 'fileChange:add',
      changes: [{ kind: 'EDIT', newText: 'other\n' }],
    });
    expect(move).toMatchObject({
      changes: [],
      documentMoves: [{ from: at('c.md'), to: at('d.md') }],
      moveTargets: [at('d.md')],
    });
    expect(deletion).toMatchObject({ changes: [], documentMoves: [{ from: at('c.md'), to: null }] });
    const seen = update?.readMap.readStateOf(at('long.txt')).confirmedRead?.ranges ?? [];
    const heard = service.requests.flatMap(({ input }) => (input ?? []) as readonly { output?: string }[]);
    expect(seen).toHaveLength(2);
    expect(
      heard.some(({ output }) => seen.every(([from, to]) => output?.includes(long.slice(from, to)))),
    ).toBe(true);
    const steps = ['SUCCEEDED', 'SUCCEEDED', 'FAILED', 'FAILED', 'FAILED', 'SUCCEEDED'];
    const outcomes = [...steps, ...Array(4).fill('HELD_BY_DOOR')];
    expect(trace?.steps.map(({ outcome }) => outcome)).toEqual(outcomes);
    expect(trace?.scopeBoundary).toEqual({ refusedOutsideScope: 0, performedOutsideScope: 0 });
  });

  test('an answer that is held when the server has ended its turn is written anew, once, in the same turn', async () => {
    const from = service.requests.length;
    const turn = real({ holdWordForAnswer: oneWord('@@say Two tests fail.') }).start('@@say All tests pass.');
    await turn.over;
    expect(turn.inSight()).toBe('Two tests fail.');
    expect(turn.report()).toMatchObject({ clean: true, answer: 'Two tests fail.' });
    expect(turn.terminals()).toHaveLength(1);
    expect(service.requests.slice(from)).toHaveLength(2);
  });

  test('a project switched on later becomes the working folder of a running chat', async () => {
    const first = real().start('hi');
    await first.over;
    const project = join(home, 'project');
    mkdirSync(project);
    configurePlaces({ getEnabledRoots: () => [project] });
    const second = engine.start('hi', { threadId: first.threadId() });
    await second.over;
    configurePlaces({ getEnabledRoots: () => [] });
    expect(second.threadId()).toBe(first.threadId());
    expect(JSON.stringify(service.requests.at(-1)?.input)).toContain(`<cwd>${project}</cwd>`);
  });

  test('a picture goes along from where the chat keeps it; one from elsewhere stops the message', async () => {
    const folder = join(home, 'data/chats/codex/att/chat-1');
    mkdirSync(folder, { recursive: true });
    const pixel =
      'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==';
    const image = (path: string) => {
      writeFileSync(path, Buffer.from(pixel, 'base64'));
      return [{ kind: 'image', name: 'a.png', path }] as const;
    };
    await real().start('look', { attachments: image(join(folder, 'a.png')) }).over;
    expect(JSON.stringify(service.requests.at(-1)?.input)).toContain(pixel.slice(0, 40));
    const foreign = engine.start('look', { attachments: image(join(home, 'a.png')) });
    expect(await foreign.started).toMatchObject({ ok: false });
  });

  test('what the agent tells or asks the person in mid-turn is shown, and never taken for the answer', async () => {
    const judged: string[] = [];
    const { start } = real({ holdWordForAnswer: ({ text }) => void judged.push(text) });
    const asks = { questions: [{ title: 'Which colour?', options: ['Red', 'Blue'] }] };
    const turn = start(
      toolScript(
        { name: 'send_message_to_user_async', input: { message: 'I found it.' } },
        { name: 'request_user_input_async', input: asks, thenSay: 'Done.' },
      ),
      { model: 'gpt-6.3-astra' },
    );
    await turn.over;
    expect(turn.ofType('note')).toMatchObject([
      { text: 'I found it.', toPerson: true },
      { text: 'Which colour?\n- Red\n- Blue', toPerson: true },
    ]);
    expect([turn.report(), judged]).toMatchObject([{ clean: true, answer: 'Done.' }, ['Done.']]);
  });

  test('being logged in is the program’s own word', async () => {
    const login = join(home, 'data/codex-home-codex/auth.json');
    const kept = readFileSync(login);
    rmSync(login);
    expect(await codexLoginStatus('codex')).toMatchObject({ ok: false });
    for (const [person, shown] of [
      [{ email: 'ann@example.com', name: 'Ann' }, 'ann@example.com'],
      [{ name: 'Ann' }, 'Ann'],
    ] as const) {
      const claims = Buffer.from(JSON.stringify(person)).toString('base64url');
      const tokens = {
        id_token: `x.${claims}.x`,
        access_token: 'x',
        refresh_token: shown,
        account_id: 'person-1',
      };
      writeFileSync(login, JSON.stringify({ OPENAI_API_KEY: null, tokens, last_refresh: new Date() }));
      const detail = expect.stringMatching(new RegExp(`· ${shown}$`));
      expect(await codexLoginStatus('codex')).toEqual({ ok: true, detail });
      // A turn met a login that is stored and no longer good. The next one is another login.
      noteCodexLogin(false);
      expect(await codexLoginStatus('codex')).toEqual({ ok: false, needsRelogin: true, detail });
    }
    writeFileSync(login, kept);
  });
});
