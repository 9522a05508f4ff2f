// The bridge between the real queue and the bot's double, over a real socket. Only the wire's timers are played.
import { readdirSync, rmSync, unwatchFile, watchFile, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { startBot } from '../../../../test/doubles/bot.ts';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { SCHEDULED_LABEL } from '../../../shared/channels/outbox.ts';
import { setCrashHold } from '../../core/crash-hold.ts';
import { t } from '../../core/i18n.ts';
import { openRun, settled } from '../outbox/testing/outbox-run-fixture.ts';
import { createTelegramBridge } from './telegram-bridge.ts';

const CHAT = 'chat1';
const ADDRESS = 'app-chat1';
const { setTimeout: realTimeout } = globalThis;

beforeEach(
  () =>
    void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'Date'] }),
);
afterEach(() => void vi.useRealTimers());

/** Waits for the socket without moving the played clock. */
async function until(isSo: () => unknown): Promise<void> {
  while (!isSo()) await new Promise((done) => realTimeout(done, 2));
}

async function desk() {
  const dir = tempFolder();
  const socketPath = join(dir, 'bot.sock');
  const bot = await startBot(socketPath);
  onTestFinished(bot.stop);
  const logs: string[] = [];

  /** A start of the workspace, with a window that opens the chat. */
  async function start() {
    vi.resetModules();
    const bridge = createTelegramBridge();
    const run = await openRun(dir, { ...bridge.outboxPorts, windowQuotes: async () => [] });
    bridge.configure({
      ...run,
      socketPath,
      getEnabledRoots: () => ['/shop'],
      getUserDataDir: () => dir,
      editsByItself: (agent) => agent === 'codex',
      log: (line) => logs.push(line),
    });
    onTestFinished(bridge.stop);
    bot.routes = [];
    bridge.start();
    run.outbox.load();
    bridge.tellRestartHolds();
    run.shown(CHAT, { mode: 'folder' });
    await until(() => bot.routes.length);
    return { ...run, bridge };
  }

  /** The workspace has read all that the bot wrote, and the bot all its answers. */
  async function drained(): Promise<void> {
    for (const _way of [1, 2]) await bot.relay({ method: 'none' });
    await settled();
  }

  const heard = (type: string) => bot.heard.filter((line) => line.type === type);
  return { dir, bot, logs, start, drained, heard, run: await start() };
}

/** The agent says each of these and takes a step then. Gives all that its answer holds by now. */
function work(run: Awaited<ReturnType<typeof desk>>['run'], turnId = '', ...said: string[]): string {
  let text = '';
  for (const words of said) {
    text = [text, words].filter(Boolean).join('\n\n');
    run.turnDraft.update('claude', CHAT, turnId, text);
    const step = { type: 'tool', toolId: words, label: 'Reads a.txt', actKind: 'read' };
    run.turnReplay.tee('claude:stream', { id: turnId, ...step });
  }
  return text;
}

test('a connection begins with the routes, each with the project and the masked title of its chat', async () => {
  const { bot, run, drained } = await desk();
  run.chatStore.appendMessage(
    'claude',
    CHAT,
    { role: 'user', text: 'a' },
    {
      title: 'old',
      customTitle: `${'word '.repeat(9)}sk-ant-api03-${'aB3x'.repeat(20)}`,
      project: '/garden',
    },
  );
  run.outbox.attach(run.page, 'codex', 'abc', 'w2', {});
  await drained();
  expect(bot.heard.slice(0, 2)).toMatchObject([{ type: 'register-routes' }, { type: 'register-ovrel' }]);
  expect(bot.routes).toMatchObject([
    { sessionId: ADDRESS, instanceId: 'w1', cwd: '/garden', title: expect.stringMatching(/^word (?!.*aB)/) },
  ]);
});

test('one key is one turn and one result, which is kept until the bot has stored it', async () => {
  const { bot, run, drained, heard, start } = await desk();
  bot.mood = 'refuses';
  for (const _twice of [1, 2]) bot.sendTask(ADDRESS, 'hello', 'k');
  await drained();
  expect(run.outbox.listLabelled('')).toMatchObject([{ text: 'hello', hold: null }]);
  run.end(run.engine.started[0], { clean: true, answer: 'the answer' });
  await drained();
  bot.mood = 'well';
  vi.advanceTimersByTime(15_000);
  await drained();
  expect(bot.kept.results.k).toEqual({
    type: 'task-result',
    issuanceKey: 'k',
    requestId: 'task-k',
    engine: 'claude',
    sessionId: ADDRESS,
    ok: true,
    result: 'the answer',
  });
  run.bridge.stop();
  bot.heard.length = 0;
  const next = await start();
  bot.sendTask(ADDRESS, 'hello', 'k');
  await drained();
  expect([heard('task-result'), next.engine.started]).toEqual([[], []]);
});

test('an answer that was ready while the bot was away is told when it is back', async () => {
  const { bot, run } = await desk();
  bot.kept.phone = { deviceId: 'd', deviceKey: '00' };
  const tell = (type: string) => run.bridge.sendOvrelEvent('', { type, eventId: type });
  bot.dropLine();
  await until(() => !tell('chats-changed'));
  tell('answer-ready');
  await until(() => {
    vi.advanceTimersByTime(200);
    return bot.kept.told.length;
  });
  expect(bot.kept.told).toEqual(['The agent has answered.']);
});

test('a task that another one joined brings its own answer too', async () => {
  const { bot, run, drained } = await desk();
  bot.sendTask(ADDRESS, 'Do the tests pass?', 'first');
  await drained();
  const turn = run.engine.started[0];
  const say = (...messages: string[]) =>
    run.turnDraft.update('claude', CHAT, turn?.appTurnId ?? '', messages.pop(), { earlier: messages });
  say('They pass.');
  bot.sendTask(ADDRESS, 'Then mend the title', 'second');
  await drained();
  say('They pass.', 'I look at it.', 'Mended.');
  const answeredAttempts = run.engine.injected.map(({ attemptId }) => attemptId);
  run.end(turn, { clean: true, answer: 'Mended.', answeredAttempts });
  await drained();
  expect([bot.kept.results.first?.result, bot.kept.results.second?.result]).toEqual([
    'They pass.\n\nMended.',
    'Mended.',
  ]);
});

test('who answers a question of the agent by a message reads its answer once, without what it said before it asked', async () => {
  const { bot, run, drained } = await desk();
  bot.sendTask(ADDRESS, 'Put a notice on the page', 'first');
  await drained();
  const turn = run.engine.started[0];
  const say = (text: string) => run.turnDraft.update('claude', CHAT, turn?.appTurnId ?? '', text);
  const [question, answer] = ['I need to know the days.', 'I need to know the days.\n\nIt stands there.'];
  work(run, turn?.appTurnId, question);
  const card = { permId: 'q', agent: 'claude', chatId: CHAT, label: 'Which days?', isOnPhone: false };
  run.bridge.callPerson({ ...card, hearsMessages: true });
  bot.sendTask(ADDRESS, 'Only Wednesday', 'second');
  await drained();
  run.bridge.endCall('q');
  say(answer);
  const answeredAttempts = run.engine.injected.map(({ attemptId }) => attemptId);
  run.end(turn, { clean: true, answer, answeredAttempts });
  await drained();
  expect([bot.kept.results.first?.result, bot.kept.results.second?.result]).toEqual([
    'It stands there.',
    t('main.telegram.answeredAbove'),
  ]);
});

test('what an agent answers in passing is told at once, and its work goes on', async () => {
  const { run, bot, drained, heard } = await desk();
  bot.sendTask(ADDRESS, 'Make a German version', 'first');
  await drained();
  const { appTurnId = '' } = run.engine.started[0] ?? {};
  const say = (text: string) => run.turnDraft.update('claude', CHAT, appTurnId, text);
  const answered = () =>
    run.turnReplay.tee('claude:stream', { id: appTurnId, type: 'phase', phase: 'answered' });
  say('I read the pages.');
  bot.sendTask(ADDRESS, 'How far are you?', 'second');
  await drained();
  say('I read the pages.\n\nLet me check.');
  answered();
  say('I read the pages.\n\nLet me check.\n\nAbout a quarter. ⟦ПАМЯТЬ: likes short answers⟧');
  answered();
  await drained();
  expect(heard('enqueue-notification').map(({ payload }) => payload.text)).toEqual(['About a quarter.']);
  expect(bot.kept.results).toEqual({});
});

test.each([
  ['I look.', 'They pass.', 'They pass.'],
  ['```\n42\n```', 'That is the list.', '```\n42\n```\n\nThat is the list.'],
  ['Mended.', '', 'Mended.'],
])(
  'what is said between the steps stays at the desk, unless it is the thing itself: %j',
  async (aside, last, result) => {
    const { bot, run, drained } = await desk();
    bot.sendTask(ADDRESS, 'Do the tests pass?', 'k');
    await drained();
    const [turn] = run.engine.started;
    const said = work(run, turn?.appTurnId, 'First the files.', aside);
    run.end(turn, { clean: true, answer: `${said}\n\n${last}`.trim() });
    await drained();
    expect(bot.kept.results.k?.result).toBe(result);
  },
);

test.each([
  [true, ['Both are ticked off.', t('main.telegram.answeredAbove')]],
  [false, ['I look at the list.\n\nBoth are ticked off.', 'Both are ticked off.']],
])(
  'of what is said between the steps only what a joined message cut off belongs to the answer: %s',
  async (isBelowStep, results) => {
    const { bot, run, drained } = await desk();
    bot.sendTask(ADDRESS, 'Tick the fee list off', 'first');
    await drained();
    const [turn] = run.engine.started;
    const look = 'I look at the list.';
    if (isBelowStep) work(run, turn?.appTurnId, look);
    else run.turnDraft.update('claude', CHAT, turn?.appTurnId ?? '', look);
    bot.sendTask(ADDRESS, 'And the letter, too', 'second');
    await drained();
    const said = work(run, turn?.appTurnId, look, 'I open it.');
    const answeredAttempts = run.engine.injected.map(({ attemptId }) => attemptId);
    run.end(turn, { clean: true, answer: `${said}\n\nBoth are ticked off.`, answeredAttempts });
    await drained();
    expect(['first', 'second'].map((key) => bot.kept.results[key]?.result)).toEqual(results);
  },
);

test.each([false, true])(
  'a task that failed says why in the words of the desk, also after a step: %s',
  async (hasActed) => {
    const { bot, run, drained } = await desk();
    bot.sendTask(ADDRESS, 'hello', 'k');
    await drained();
    const [turn] = run.engine.started;
    const step = { id: turn?.appTurnId, toolId: 'a', type: 'tool', label: 'Reads a.txt', actKind: 'read' };
    if (hasActed) run.page.send('claude:stream', step);
    run.end(turn, { clean: false, failure: 'The login has expired.' });
    await drained();
    expect(bot.kept.told).toEqual(['The login has expired.']);
    expect(bot.kept.results.k).toMatchObject({ ok: false });
  },
);

test('a task that had joined another one says why both failed', async () => {
  const { bot, run, drained } = await desk();
  for (const key of ['first', 'second']) {
    bot.sendTask(ADDRESS, 'hello', key);
    await drained();
  }
  const [turn] = run.engine.started;
  run.outbox.injectAck('claude', turn?.appTurnId ?? '', run.engine.injected[0]?.attemptId ?? '');
  run.end(turn, { clean: false, failure: 'The login has expired.' });
  await drained();
  expect(bot.kept.told).toEqual(['The login has expired.', 'The login has expired.']);
});

test('an answer that is cut short or too long for a line says so', async () => {
  const { bot, run, drained, heard } = await desk();
  bot.sendTask(ADDRESS, 'hello', 'k');
  await drained();
  run.end(run.engine.started[0], { stopped: true, answer: 'я'.repeat(600_000) });
  await drained();
  expect(bot.kept.results.k).toMatchObject({
    ok: true,
    result: expect.stringMatching(/я…\n\n\*.+\*\n\n\*.+\*$/),
  });
  expect(Buffer.byteLength(JSON.stringify(heard('task-result')[0]))).toBeLessThan(1024 * 1024);
});

test('a task that is stopped before the first word has no answer, nor has one that joined it', async () => {
  const { bot, run, drained } = await desk();
  bot.sendTask(ADDRESS, 'hello', 'k');
  await drained();
  const [turn] = run.engine.started;
  run.outbox.turnConfirmed('claude', turn?.appTurnId ?? '');
  bot.sendTask(ADDRESS, 'more', 'joined');
  await drained();
  expect(run.engine.injected).toHaveLength(1);
  run.end(turn, { stopped: true, answer: '' });
  await drained();
  const stopped = { ok: false, text: t('chat.stopMark') };
  expect(bot.kept.results).toMatchObject({ k: stopped, joined: stopped });
});

test('what the workspace says under an answer is told, too, whatever the agent claims', async () => {
  const { bot, run, drained } = await desk();
  bot.sendTask(ADDRESS, 'New prices', 'k');
  await drained();
  const [turn] = run.engine.started;
  const text = 'Not changed: shop.html';
  run.turnReplay.tee('claude:stream', { id: turn?.appTurnId, type: 'note', text, aside: true });
  run.end(turn, { clean: true, answer: 'Done.' });
  await drained();
  expect(bot.kept.results.k?.result).toBe(`Done.\n\n*${text}*`);
});

test('bad lines are refused or skipped, and the good ones after them are taken', async () => {
  const { bot, run, drained, logs } = await desk();
  const task = (fields: object) =>
    `${JSON.stringify({ type: 'task', ...bot.routes[0], text: 'привет', ...fields })}\n`;
  bot.raw(`null\n\n{broken\n{"type":"news"}\n${task({})}${task({ requestId: 'closed', instanceId: 'w9' })}`);
  bot.sendTask(ADDRESS, 'a'.repeat(300_000), 'long');
  bot.sendTask(ADDRESS, 'a', 'k'.repeat(72));
  await drained();
  const good = Buffer.from(task({ requestId: 'good' }));
  const insideLetter = good.indexOf('привет') + 1;
  bot.raw(good.subarray(0, insideLetter));
  await settled();
  bot.raw(good.subarray(insideLetter));
  await drained();
  expect(Object.values(bot.kept.results).map(({ error }) => error)).toEqual(
    Array(3).fill(expect.stringContaining('приложение не приняло задание: ')),
  );
  expect(run.outbox.listLabelled('')).toMatchObject([{ text: 'привет' }]);
  expect(logs.filter((line) => line.includes('кривая строка'))).toHaveLength(1);
});

test.each(['a line without an end', 'silence'])('after %s the connection is made anew', async (cause) => {
  const { bot, logs, heard, drained } = await desk();
  vi.advanceTimersByTime(15_000);
  await drained();
  vi.advanceTimersByTime(15_000);
  await drained();
  expect(logs).toEqual([]);
  bot.mood = 'silent';
  if (cause === 'silence') vi.advanceTimersByTime(30_000);
  else bot.raw('a'.repeat(2 * 1024 * 1024));
  await until(() => !bot.isConnected());
  await settled();
  vi.advanceTimersByTime(1200);
  await until(() => heard('register-ovrel').length === 2);
  expect(logs).toEqual([expect.stringMatching(cause === 'silence' ? /не ответил/ : /frame too large/)]);
});

test('a bot that comes up late is found at once', async () => {
  const { dir, bot, run } = await desk();
  const socketPath = join(dir, 'bot.sock');
  run.bridge.stop();
  await bot.stop();
  run.bridge.start();
  // Only a bot that comes after the first look at the socket is a change. This listener shares the bridge's looks.
  onTestFinished(() => unwatchFile(socketPath));
  await new Promise<void>((done) => void watchFile(socketPath, () => done()));
  for (const _try of Array(9)) {
    vi.advanceTimersByTime(72_000);
    // A notice during a try would leave the next one to the played clock.
    await settled();
  }
  const late = await startBot(socketPath);
  onTestFinished(late.stop);
  await until(late.isConnected);
});

test('a hold is told once for each round, and again until the bot takes it', async () => {
  const { bot, run, drained, heard } = await desk();
  run.engine.isBusy = true;
  bot.sendTask(ADDRESS, 'hello', 'k');
  await drained();
  const [rec] = run.outbox.listLabelled('');
  const hold = async (cause: 'mode' | 'acct' | 'save' | null) => {
    if (rec) run.bridge.outboxPorts.onEvent({ kind: 'state', rec: { ...rec, hold: cause } });
    await drained();
  };
  bot.mood = 'refuses';
  await hold('mode');
  bot.mood = 'well';
  vi.advanceTimersByTime(15_000);
  await drained();
  for (const cause of ['mode', 'save', null, 'mode', 'acct'] as const) await hold(cause);
  const ids = heard('enqueue-notification').map(({ payload }) => payload.deliveryId);
  expect([ids.length, ids[0] === ids[1], bot.kept.told.length]).toEqual([4, true, 3]);
});

test('a card that nobody answers at the desk brings one notice, kept until the bot takes it or the card closes', async () => {
  const { bot, run, drained, heard } = await desk();
  const raise = async (permId: string) => {
    run.bridge.callPerson({
      permId,
      agent: 'claude',
      chatId: CHAT,
      label: `Plan ${permId}`,
      isOnPhone: false,
    });
    await drained();
  };
  run.submit('typed', { chatId: CHAT });
  await settled();
  await raise('p0');
  run.end(run.engine.started[0], { clean: true, answer: 'done' });
  bot.sendTask(ADDRESS, 'hello', 'k');
  await drained();
  const tick = async () => {
    vi.advanceTimersByTime(15_000);
    await drained();
  };
  await raise('soon answered');
  run.bridge.endCall('soon answered');
  bot.mood = 'refuses';
  for (const permId of ['p1', 'p2']) await raise(permId);
  await tick();
  run.bridge.endCall('p2');
  bot.mood = 'well';
  for (const _tick of [1, 2]) await tick();
  expect(bot.kept.told).toEqual([expect.stringContaining('Plan p1')]);
  expect(heard('enqueue-notification').map(({ payload }) => payload.sessionId)).not.toContain(undefined);
});

test('for the cards that a phone shows, a task calls its person once', async () => {
  const { bot, run, drained } = await desk();
  bot.sendTask(ADDRESS, 'hello', 'k');
  await drained();
  for (const permId of ['soon answered', 'p1', 'p2']) {
    run.bridge.callPerson({ permId, agent: 'claude', chatId: CHAT, label: permId, isOnPhone: true });
    if (permId === 'soon answered') run.bridge.endCall(permId);
    vi.advanceTimersByTime(15_000);
    await drained();
  }
  expect(bot.kept.told).toEqual([t('main.telegram.cardOnPhone', { what: 'p1' })]);
});

test('who writes from away to an agent that waits at the desk is told so, each time', async () => {
  const { bot, run, drained } = await desk();
  run.submit('typed', { chatId: CHAT });
  await settled();
  run.bridge.callPerson({ permId: 'p', agent: 'claude', chatId: CHAT, label: 'Plan p', isOnPhone: false });
  for (const text of ['How far are you?', 'Yes, accept it']) {
    bot.sendTask(ADDRESS, text);
    await drained();
    vi.advanceTimersByTime(15_000);
    await drained();
  }
  const notice = expect.stringContaining('Plan p');
  expect(bot.kept.told).toEqual([notice, notice]);
});

test('a yes from away leaves its card open, and says what to do; other words reach the agent', async () => {
  const { bot, run, drained } = await desk();
  bot.sendTask(ADDRESS, 'Move the walks');
  await drained();
  const card = { permId: 'p', agent: 'claude', chatId: CHAT, label: 'Plan: the walks', isOnPhone: false };
  run.bridge.callPerson({ ...card, isPlan: true, isYes: (words) => words === 'Yes' });
  run.outbox.attach(run.page, 'codex', 'abc', 'w2', {});
  bot.sendTask(ADDRESS, 'Yes');
  expect(run.bridge.refuseYes(card, 'Yes')).toBe(true);
  expect(run.bridge.refuseYes({ ...card, chatId: 'abc' }, 'Yes')).toBe(false);
  await drained();
  vi.advanceTimersByTime(15_000);
  bot.sendTask(ADDRESS, 'Only the first one');
  await drained();
  const why = `${t('main.telegram.yesAtDesk', { what: card.label })}\n${t('main.telegram.needsNoPlan', { agent: 'Codex' })}`;
  expect(bot.kept.told).toEqual([why, why]);
  expect(run.outbox.listLabelled('').map(({ text }) => text)).toEqual([
    'Move the walks',
    'Only the first one',
  ]);
  // The agent's own question may be meant.
  run.bridge.callPerson({ ...card, permId: 'q', hearsMessages: true });
  expect(run.bridge.refuseYes(card, 'Yes')).toBe(false);
  run.bridge.endCall('q');
  expect(run.bridge.refuseYes(card, 'Yes')).toBe(true);
  run.bridge.endCall('p');
  expect(run.bridge.refuseYes(card, 'Yes')).toBe(false);
});

test("an agent's own question is answered by a message, so that it calls nobody to the desk", async () => {
  const { bot, run, drained } = await desk();
  bot.sendTask(ADDRESS, 'hello', 'k');
  await drained();
  run.bridge.callPerson({
    permId: 'q',
    agent: 'claude',
    chatId: CHAT,
    label: 'Which?',
    isOnPhone: false,
    hearsMessages: true,
  });
  for (const text of ['This one', 'Or that']) {
    vi.advanceTimersByTime(15_000);
    await drained();
    bot.sendTask(ADDRESS, text);
    await drained();
  }
  expect(bot.kept.told).toEqual([t('main.telegram.agentAsks', { what: 'Which?' })]);
});

test('who writes from away to a chat in which an earlier message waits at the desk is told so', async () => {
  const { bot, run, drained, start } = await desk();
  run.engine.isBusy = true;
  run.submit('typed', { chatId: CHAT });
  await settled();
  run.bridge.stop();
  const next = await start();
  for (const isSent of [false, true]) {
    bot.sendTask(ADDRESS, 'How far are you?');
    await drained();
    // Somebody is at the desk after all.
    if (isSent) next.outbox.decide('claude', next.outbox.listLabelled('')[0]?.qid ?? '', 'resend');
    vi.advanceTimersByTime(15_000);
    await drained();
  }
  expect(bot.kept.told).toEqual([expect.stringContaining(`typed\n${t('queue.restartUnsent')}`)]);
});

test.each([
  ['waited', true, rmSync],
  ['was cut off', false, (file: string) => writeFileSync(file, '{broken')],
])(
  'a task that %s at a crash brings a notice and later its answer, also without our file',
  async (_name, isBusy, damage) => {
    const { dir, bot, run, drained, start } = await desk();
    run.engine.isBusy = isBusy;
    bot.sendTask(ADDRESS, 'hello', 'k');
    await drained();
    const [turn] = run.engine.started;
    const [task] = run.outbox.listLabelled('');
    if (turn && task)
      run.turnDraft.update('claude', CHAT, turn.appTurnId, 'I look at it.', { qid: task.qid });
    run.bridge.stop();
    damage(join(dir, 'telegram-pending.json'));
    const next = await start();
    await drained();
    expect(bot.kept.told).toEqual([]);
    vi.advanceTimersByTime(15_000);
    await drained();
    expect(bot.kept.told).toEqual([expect.stringContaining('Напишите агенту')]);
    next.outbox.decide('claude', next.outbox.listLabelled('')[0]?.qid ?? '', 'resend');
    await settled();
    next.end(next.engine.started[0], { clean: true, answer: 'late' });
    await drained();
    expect(bot.kept.told.slice(1)).toEqual(['late']);
    expect(readdirSync(dir).some((name) => name.includes('unreadable'))).toBe(!isBusy);
  },
);

test.each([
  // The agent would get it once the work is done, and look for more.
  ['Go on', []],
  ['Go on, and count the helmets', ['Go on, and count the helmets']],
])('“%s” continues a task that a restart cut off, and nothing asks at the desk', async (text, heard) => {
  const { bot, run, drained, start } = await desk();
  bot.sendTask(ADDRESS, 'Count the bikes', 'first');
  await drained();
  run.bridge.stop();
  const next = await start();
  bot.sendTask(ADDRESS, text, 'second');
  await drained();
  const [turn] = next.engine.started;
  const joined = next.engine.injected;
  expect(turn?.text).toContain('Count the bikes');
  expect(joined.map(({ text }) => text)).toEqual(heard);
  const answeredAttempts = joined.map(({ attemptId }) => attemptId);
  const said = work(next, turn?.appTurnId, 'I look.');
  next.end(turn, { clean: true, answer: `${said} There are 27.`, answeredAttempts });
  await drained();
  expect(['first', 'second'].map((key) => bot.kept.results[key]?.result)).toEqual([
    'There are 27.',
    t('main.telegram.answeredAbove'),
  ]);
  expect(next.shown(CHAT)).toEqual([]);
});

test('after a second restart the work itself is asked about, and “Go on” is no wish beside it', async () => {
  const { bot, run, drained, start } = await desk();
  bot.sendTask(ADDRESS, 'Count the bikes');
  await drained();
  run.bridge.stop();
  const next = await start();
  bot.sendTask(ADDRESS, 'Go on');
  await drained();
  vi.advanceTimersByTime(1000);
  next.bridge.stop();
  const last = await start();
  vi.advanceTimersByTime(15_000);
  await drained();
  expect(bot.kept.told).toEqual([expect.stringContaining('Count the bikes')]);
  bot.sendTask(ADDRESS, 'Go on');
  await drained();
  expect([last.engine.started.length, last.engine.injected]).toEqual([1, []]);
});

test.each(['the phone', 'Telegram'])(
  'of several messages from %s whose common work a restart cut off one calls the person',
  async (from) => {
    const { bot, drained, run, start } = await desk();
    for (const text of ['Count the bikes', 'And the helmets', 'And the locks']) {
      if (from === 'Telegram') bot.sendTask(ADDRESS, text);
      else
        run.outbox.submit(
          `phone-${text}`,
          { agent: 'claude', chatId: CHAT, instanceId: 'w1', text },
          run.page,
        );
      await drained();
    }
    run.bridge.stop();
    await start();
    for (const _notice of [1, 2, 3]) {
      vi.advanceTimersByTime(15_000);
      await drained();
    }
    expect(bot.kept.told).toEqual([expect.stringContaining('And the locks')]);
  },
);

test('what waited behind the cut-off task goes on, too, when its sender writes again', async () => {
  const { bot, run, drained, start } = await desk();
  bot.sendTask(ADDRESS, 'Count the bikes', 'first');
  await drained();
  run.engine.inject = () => ({ ok: false, reason: 'notReady' });
  bot.sendTask(ADDRESS, 'And the helmets', 'second');
  await drained();
  run.bridge.stop();
  const next = await start();
  bot.sendTask(ADDRESS, 'Go on', 'third');
  await drained();
  next.end(next.engine.started[0], { clean: true, answer: '27', answeredAttempts: [] });
  await drained();
  expect(next.engine.injected.map(({ text }) => text)).toEqual(['And the helmets']);
});

test('work that was left cut off while the person went on with something else stays left', async () => {
  const { bot, run, drained, start } = await desk();
  bot.sendTask(ADDRESS, 'Rewrite the shop', 'first');
  await drained();
  run.bridge.stop();
  const next = await start();
  next.submit('Only look at the prices', { chatId: CHAT });
  await settled();
  next.end(next.engine.started[0], { clean: true, answer: 'They are fine.' });
  await settled();
  bot.sendTask(ADDRESS, 'How many bikes are out?', 'second');
  await drained();
  expect(next.engine.started.map(({ text }) => text)).toEqual([
    'Only look at the prices',
    'How many bikes are out?',
  ]);
  next.bridge.stop();
  await start();
  vi.advanceTimersByTime(15_000);
  await drained();
  expect(bot.kept.told).toEqual([expect.stringContaining('How many bikes are out?')]);
});

// The window itself tells that a scheduled task has failed.
test.each([
  ['phone-', ['queue.failedNoAnswer', 'queue.restartCut']],
  [SCHEDULED_LABEL, ['queue.restartCut']],
])('of a task labelled %s that broke off its person hears, and how it goes on', async (label, told) => {
  const { bot, run, drained, start } = await desk();
  const message = { agent: 'claude', chatId: CHAT, instanceId: 'w1', text: 'hello' };
  run.outbox.submit(`${label}k`, message, run.page);
  await settled();
  run.end(run.engine.started[0], { clean: false });
  await drained();
  const [task] = run.outbox.listLabelled(label);
  const decide = (action: string) => run.outbox.decide('claude', task?.qid ?? '', action);
  decide('resend');
  await settled();
  run.bridge.stop();
  await start();
  vi.advanceTimersByTime(15_000);
  await drained();
  const notice = (key: string) => t('main.telegram.goesOnByWriting', { what: `hello\n${t(key)}` });
  expect(bot.kept.told).toEqual(told.map(notice));
});

test('of work that broke off after "go on" its person hears by the name of its chat', async () => {
  const { bot, run, drained } = await desk();
  const title = 'Mend the empty tables';
  run.chatStore.appendMessage('claude', CHAT, { role: 'user', text: title }, { title });
  run.outbox.submit('phone-k', { agent: 'claude', chatId: CHAT, instanceId: 'w1', text: 'go on' }, run.page);
  await settled();
  run.end(run.engine.started[0], { clean: false });
  await drained();
  expect(bot.kept.told).toEqual([expect.stringContaining(`: ${title}\n`)]);
});

test('a failure calls its person once, whatever had joined the work', async () => {
  const { bot, run, drained } = await desk();
  const { engine, outbox } = run;
  for (const text of ['Raise the prices', 'By 5 %']) {
    outbox.submit(`phone-${text}`, { agent: 'claude', chatId: CHAT, instanceId: 'w1', text }, run.page);
    await settled();
  }
  outbox.injectAck('claude', engine.started[0]?.appTurnId ?? '', engine.injected[0]?.attemptId ?? '');
  run.end(engine.started[0], { clean: false, failure: 'The login has expired.' });
  await drained();
  expect(bot.kept.told).toEqual([expect.stringContaining('The login has expired.')]);
});

test('what no agent has taken in does not go on by writing to it', async () => {
  const { bot, run, drained } = await desk();
  run.engine.start = async () => ({ ok: false, reason: 'attachment:shop.png' });
  run.outbox.submit('phone-k', { agent: 'claude', chatId: CHAT, instanceId: 'w1', text: 'hello' }, run.page);
  await drained();
  const why = t('queue.failedPicture', { name: 'shop.png' });
  expect(bot.kept.told).toEqual([t('main.telegram.waitsAtDesk', { what: `hello\n${why}` })]);
  expect(run.chat(CHAT)).toEqual([]);
});

test('a failure is told once, also after a restart, and none of long ago', async () => {
  const { bot, run, drained, start } = await desk();
  run.outbox.submit('phone-k', { agent: 'claude', chatId: CHAT, instanceId: 'w1', text: 'hello' }, run.page);
  await settled();
  run.end(run.engine.started[0], { clean: false, failure: 'The login has expired.' });
  await drained();
  let bridge = run.bridge;
  for (const days of [1, 30]) {
    bridge.stop();
    vi.setSystemTime(Date.now() + days * 24 * 3_600_000);
    // A bot forgets after some days what it has delivered.
    if (days > 1) bot.kept.delivered = [];
    bridge = (await start()).bridge;
    vi.advanceTimersByTime(15_000);
    await drained();
  }
  expect(bot.kept.told).toEqual([expect.stringContaining('The login has expired.')]);
});

test('who writes from away while an error of the workspace waits at the desk is told so', async () => {
  const { bot, run, drained } = await desk();
  run.engine.isBusy = true;
  setCrashHold(true);
  onTestFinished(() => setCrashHold(false));
  bot.sendTask(ADDRESS, 'hello');
  await drained();
  vi.advanceTimersByTime(15_000);
  await drained();
  expect(bot.kept.told).toEqual([expect.stringContaining(`hello\n${t('main.errnet.hold')}`)]);
});
