/*
 * Runs the engine against a real child process that plays a scripted scene, and checks what
 * reaches the window and what reaches the outbox. A test hands its steps to engineOn, starts the
 * turn and waits for the promise that settles at turnClosed; only then are the report and the
 * order of the queue complete. Window events and queue entries are gathered apart, so what was
 * streamed can be compared with what was reported. A scene waits for the words of the ask, so
 * nothing is said before the message has arrived.
 */
import { spawn } from 'node:child_process';
import { join } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import { installSceneClaude, type SceneStep } from '../../../../../test/doubles/claude-program.ts';
import { tempFolder } from '../../../../../test/temp-folder.ts';
import type { QueuedMessage } from '../../engines/queued-message.ts';
import { createClaude } from '../claude.ts';
import { LaunchRefused } from '../claude-core.ts';
import type { ClaudeTurnEnd } from '../claude-types.ts';

let home: string;
beforeEach(() => {
  home = tempFolder();
});

const SESSION = 'session-1';
const text = (words: string): SceneStep => ({
  say: {
    type: 'stream_event',
    session_id: SESSION,
    event: { type: 'content_block_delta', delta: { type: 'text_delta', text: words } },
  },
});
const result = (fields: object = {}): SceneStep => ({
  say: { type: 'result', subtype: 'success', is_error: false, session_id: SESSION, result: '', ...fields },
});

/** An engine whose program plays a scene, with everything it said to the window and to the queue. */
function engineOn(...scenes: SceneStep[][]) {
  const { seen } = installSceneClaude(home, home, scenes);
  const events: { type: string; text?: string }[] = [];
  const queue: string[] = [];
  let report: ClaudeTurnEnd | undefined;
  // The promise runs its function at once, so closed is the real resolver before the engine can
  // call turnClosed.
  let closed = () => {};
  const over = new Promise<void>((resolve) => {
    closed = resolve;
  });
  const engine = createClaude<QueuedMessage>({
    outbox: {
      turnConfirmed: (_agent, _id, { claudeSessionId }) => queue.push(`confirmed ${claudeSessionId}`),
      turnEnded: (_agent, _id, ended) => {
        report = ended;
        queue.push('ended');
      },
      turnClosed: () => {
        queue.push('closed');
        closed();
      },
      injectAck: () => undefined,
      injectRecall: () => undefined,
    },
    judgeTool: () => ({ behavior: 'deny', message: 'no' }),
    getPolicy: () => 'ask',
    isAttachment: () => true,
    fetchUsage: async () => null,
    liveTurns: { begin: () => queue.push('begin'), discard: () => queue.push('discard') },
    draft: { update: () => undefined },
    permissions: { cancelFor: () => undefined },
    power: { setBusy: () => undefined },
    rememberStepPastDoor: () => undefined,
    holdWordForAnswer: () => null,
    observeControlShadowRoute: () => undefined,
    buildPrompt: ({ prompt }) => ({ content: prompt, level: 'folder', web: true, policy: { perm: 'ask' } }),
    launch: () => {
      // No scene means no program: the launch refuses before anything is spawned, which is how the
      // refused start is played.
      if (scenes.length === 0) throw new LaunchRefused('notInstalled', 'Install it first');
      const env = { CLAUDE_CONFIG_DIR: home };
      const child = spawn(join(home, '.local/bin/claude'), [], { env });
      return { child, usedResume: false, usedReplayFlag: false };
    },
    starter: {
      seal: (_agent, _event, payload) => payload,
      createHost: () => undefined,
      refreshNeeded: () => false,
      refresh: async () => {},
    },
    chatStore: { getChatMeta: () => null, readJournalSync: () => null },
    record: {
      askTextOf: () => 'say hello',
      attachmentsOf: () => [],
      userSourceOf: () => undefined,
      pictureNote: () => undefined,
    },
  });
  const window = {
    send: (_channel: string, data: unknown) => void events.push(data as never),
    isDestroyed: () => false,
  };
  const record = { qid: 'q1', chatId: 'c1', settings: {}, brainSel: null, view: { instanceId: 'claude-1' } };
  return {
    engine,
    events,
    queue,
    seen,
    over,
    // A function, since the report is set only at the end of the turn; a plain property would keep
    // the undefined of this moment.
    report: () => report,
    start: () => engine.startFromOutbox(record, 'a1', 't1', window),
    terminals: () => events.filter(({ type }) => type === 'done' || type === 'error'),
    shown: () => events.map((event) => (event.type === 'delta' ? event.text : '')).join(''),
  };
}

test('an answer streams out, ends once and is reported once', async () => {
  const run = engineOn([{ until: 'say hello' }, text('Hel'), text('lo.'), result()]);
  expect(await run.start()).toEqual({ ok: true });
  await run.over;
  expect(run.shown()).toBe('Hello.');
  expect(run.terminals()).toMatchObject([{ type: 'done', sessionId: SESSION }]);
  // The whole order counts: the session is confirmed before the end is told, the live turn is
  // discarded after that, and closed comes last, which is why the tests wait for it.
  expect(run.queue).toEqual(['begin', `confirmed ${SESSION}`, 'ended', 'discard', 'closed']);
  expect(run.report()).toMatchObject({ clean: true, stopped: false, answer: 'Hello.' });
  expect(run.engine.busyInstance('claude-1')).toBe(false);
});

test('the window hears which failed tests passed later', async () => {
  const step = (id: string, command: string, content: string, is_error = false): SceneStep[] => {
    const message = (type: string, block: object): SceneStep => ({
      say: { type, session_id: SESSION, message: { content: [block] } },
    });
    return [
      message('assistant', { type: 'tool_use', id, name: 'Bash', input: { command } }),
      message('user', { type: 'tool_result', tool_use_id: id, content, is_error }),
    ];
  };
  const failed = step('c1', 'npm test', '# fail 1', true);
  // This command differs from the first by its redirection and its tail, yet it must count as the
  // same tests: its end names c1, the call that it made good.
  const passed = step('c2', 'npm test 2>&1 | tail -5', '# fail 0');
  const run = engineOn([{ until: 'say hello' }, ...failed, ...passed, text('Six pass.'), result()]);
  await run.start();
  await run.over;
  const ends = run.events.filter(({ type }) => type === 'tool_done');
  expect(ends).toMatchObject([{ ok: false }, { ok: true, madeGood: ['c1'] }]);
});

// A row gives the steps after the ask, a pattern for the terminal's text and the answer to be
// reported. The pattern /^$/ fits a turn that ends well, without words; a failed one must say
// something, such as 15:45 for a reset told as 3:45 pm. Exit code 137 is 128 + 9, a SIGKILL. With
// its pipes kept open a program brings no close event, so there the guard that is armed at its
// exit has to end the run.
test.each<[string, SceneStep[], RegExp, string]>([
  ['a crash in mid-answer with an empty stderr', [text('Half'), { exit: 3 }], /3/, 'Half'],
  ['an end that closes no pipe', [text('Half'), { keepPipes: true }, { exit: 3 }], /3/, 'Half'],
  [
    'a kill for lack of memory',
    [{ stderr: 'A tool server has written this.\n' }, text('Half'), { exit: 137 }],
    /памяти/,
    'Half',
  ],
  [
    "an end after the note on the program's home",
    [{ stderr: '\nTwo Claude Code config files exist: this run uses one.\n' }, { exit: 3 }],
    /3/,
    '',
  ],
  [
    'a broken line between good ones',
    [text('A'), { raw: '{"type":\n\n[1]\n' }, text('B'), result()],
    /^$/,
    'AB',
  ],
  [
    'a limit, told as a success',
    [result({ is_error: true, result: 'Usage limit reached. Resets at 3:45 pm' })],
    /15:45/,
    '',
  ],
  [
    'an error without words',
    [result({ is_error: true, result: '', subtype: 'error_during_execution' })],
    /./,
    '',
  ],
  [
    'an error in `errors`',
    [result({ is_error: true, errors: ['No session found'] })],
    /No session found/,
    '',
  ],
  [
    'a line of 20 MB',
    [{ fill: 20_000_000, around: ['{"type":"system","x":"', '"}\n'] }, text('after'), result()],
    /^$/,
    'after',
  ],
])('%s ends in one terminal', async (_name, scene, message, answer) => {
  const run = engineOn([{ until: 'say hello' }, ...scene]);
  await run.start();
  await run.over;
  expect(run.terminals()).toHaveLength(1);
  expect(run.terminals()[0]?.text ?? '').toMatch(message);
  // Clean in the report and done in the window must agree, whichever way the row ends.
  expect(run.report()).toMatchObject({ answer, clean: run.terminals()[0]?.type === 'done' });
  expect(run.queue.at(-1)).toBe('closed');
});

test('an answer without end is cut off', async () => {
  // Five characters two million times make 10,000,000, past the 4,194,304 that feedText allows, so
  // it kills the program. The wait of ten minutes keeps the program from ending by itself.
  const run = engineOn([{ until: 'say hello' }, text('word '.repeat(2_000_000)), { wait: 600_000 }]);
  await run.start();
  await run.over;
  expect(run.terminals()).toMatchObject([{ type: 'error', text: expect.stringContaining('не кончался') }]);
  expect(run.report()).toMatchObject({ clean: false, answer: expect.stringMatching(/^word word/) });
});

test('an error result never confirms the turn', async () => {
  // This result carries the session id as a good one does, so an id alone must not be taken for a
  // confirmation.
  const run = engineOn([{ until: 'say hello' }, result({ is_error: true, errors: ['missing session'] })]);
  await run.start();
  await run.over;
  expect(run.queue).toEqual(['begin', 'ended', 'discard', 'closed']);
});

test('Stop ends a program that ignores the request, and keeps the shown part', async () => {
  // The program ignores the request to stop and would live for another minute, so it takes a kill
  // to end it sooner.
  const run = engineOn([{ deaf: true }, { until: 'say hello' }, text('Half of it'), { wait: 60_000 }]);
  await run.start();
  await expect.poll(run.shown).toContain('Half');
  expect(run.engine.stopInstanceRun('claude-1')).toBe(true);
  // The first call has already taken the process from the window, so a second finds nothing to
  // stop, although the program may still be alive.
  expect(run.engine.stopInstanceRun('claude-1')).toBe(false);
  await run.over;
  expect(run.terminals()).toMatchObject([{ type: 'done', interrupted: true }]);
  expect(run.report()).toMatchObject({ clean: false, stopped: true, answer: 'Half of it' });
});

test('a key in the answer and a question of the program are not let through', async () => {
  const question = {
    type: 'control_request',
    request_id: 'r1',
    request: { subtype: 'can_use_tool', tool_name: 'Bash' },
  };
  // The key is split between two pieces, 'token: ghp_' and 36 characters more, so looking at each
  // piece alone could miss it; the redactor has to work across pieces. The text waits for r1 in
  // the input, so the question has been answered by then.
  const run = engineOn([
    { until: 'say hello' },
    { say: question },
    { until: 'r1' },
    text('token: ghp_'),
    text(`${'a1'.repeat(18)} ok`),
    result(),
  ]);
  await run.start();
  await run.over;
  expect(run.seen().input.at(-1)).toMatchObject({
    response: { request_id: 'r1', response: { behavior: 'deny' } },
  });
  expect(run.shown()).not.toContain('a1a1a1');
  expect(run.shown()).toContain('ok');
});

test('a refused start leaves nothing behind and says why', async () => {
  const run = engineOn();
  expect(await run.start()).toEqual({ ok: false, reason: 'notInstalled' });
  expect(run.events).toEqual([{ id: 't1', type: 'error', text: 'Install it first', connect: true }]);
  // Nothing waits for the close here: a turn that never ran is not closed, and its begin is only
  // taken back by discard.
  expect(run.queue).toEqual(['begin', 'discard']);
  expect(run.engine.busyInstance('claude-1')).toBe(false);
});
