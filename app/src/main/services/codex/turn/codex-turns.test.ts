/*
 * Drives a whole Codex engine against a scripted server and checks what reaches the window, the
 * queue and the server. A test scripts the answers to the engine's requests, starts a turn, feeds
 * frames through `server.say`, and then reads the turn's events, its report and the requests the
 * server got. `data`, `engine` and `server` are shared by the whole file, so a test has to set up
 * its engine before it calls `liveTurn`, and has to write login or settings files before the step
 * that reads them. Tests about waiting fake the clock and move it by hand.
 */
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { tempFolder } from '../../../../../test/temp-folder.ts';
import { setCrashHold } from '../../../core/crash-hold.ts';
import { t } from '../../../core/i18n.ts';
import * as permPolicy from '../../access/perm-policy.ts';
import { currentAccountFp, recordThreadAcct } from '../../engines/codex-thread-accts.ts';
import { stepsOf } from '../../evidence/turn/turn-steps.ts';
import { readMapOf } from '../../evidence/turn/watched-turn.ts';
import type { TurnEvidence } from '../approvals/codex-evidence.ts';
import { engineOn, oneWord, type TestEngine } from '../testing/codex-fixture.ts';
import {
  type Answer,
  type ScriptedServer,
  scriptedServer,
  turnFrames,
} from '../testing/codex-server-fixture.ts';

/**
 * Shared by the helpers below: `data` is a new folder for each test, while `engine` and `server`
 * keep the last test's values until `scripted` or the test itself sets them.
 */
let data: string;
let engine: TestEngine;
let server: ScriptedServer;

// The folder has to be in the environment before `init` runs, because the policy is read from
// there. A test that writes its own policy file must call `init` again.
beforeEach(() => {
  data = tempFolder();
  vi.stubEnv('VARNOLT_USER_DATA', data);
  permPolicy.init();
});
// The real clock comes back first, as a test that failed half-way may have left a faked one, and
// the engine is closed while the environment still names its folder. The engine closed is the one
// assigned last.
afterEach(() => {
  vi.useRealTimers();
  engine.killAppServer();
  vi.unstubAllEnvs();
});

/**
 * The reply by which the server names a turn that it has accepted. The name alone ends nothing:
 * the turn stays open until a frame tells its end.
 */
const running = (id: string): Answer => ({ result: { turn: { id, items: [], status: 'inProgress' } } });

/** An engine on a scripted server whose turns get the ids `server-1`, `server-2` ... */
function scripted(answers: Parameters<typeof scriptedServer>[0] = {}) {
  // Counts over all threads of one scripted server, so with two windows the second turn is
  // `server-2`, also when it is on `thread-2`. Frames for a turn must carry the matching pair.
  let turns = 0;
  const start = () => {
    turns += 1;
    return running(`server-${turns}`);
  };
  // The caller's answers are spread last, so a test that gives its own `turn/start` replaces the
  // counting one and must name the turns itself. An answer of `undefined` leaves the request open,
  // and the test can reply later by its id.
  server = scriptedServer({ 'turn/start': start, ...answers });
  engine = engineOn(server.launch);
  return engine;
}

/** A thread of the account that is logged in. */
function ownThread(): string {
  // `currentAccountFp` needs a login to work from, so the file must exist before the thread is
  // recorded. Without a record under the current account, the engine would open a new thread
  // instead of taking this one up.
  const login = join(data, 'codex-home-codex', 'auth.json');
  mkdirSync(dirname(login), { recursive: true });
  writeFileSync(login, JSON.stringify({ tokens: { account_id: 'person-1' } }));
  const threadId = `own-${Date.now()}`;
  recordThreadAcct(threadId, currentAccountFp());
  return threadId;
}

/**
 * Waits for `confirmed`, so the server's turn id is known and frames for it can follow. No
 * `turn/started` frame has been said by then, which is what the test of an early stop relies on.
 */
async function liveTurn(text = 'hi', options = {}) {
  const turn = engine.start(text, options);
  await turn.confirmed;
  return turn;
}

test('what the server says before it answers the start is shown, once, and in its order', async () => {
  // With the start left open, the engine has no turn id yet when the frames for `server-1` come
  // in. They have to be kept until the reply names that turn.
  scripted({ 'turn/start': () => undefined });
  const turn = engine.start('hi');
  await expect.poll(() => server.asked('turn/start')).toHaveLength(1);
  const { started, delta, ends, completed } = turnFrames('thread-1', 'server-1');
  server.say(started, delta('m1', 'All '), delta('m1', 'done.'), completed());
  const message = { id: 'm1', type: 'agentMessage', text: 'All done.' };
  const answer = { turn: { id: 'server-1', status: 'completed', items: [message] } };
  // The same text comes a second time within the reply and a third time as a finished item, and
  // must still be shown once. The last frame calls the turn failed, but the first end counts, so
  // the terminal stays `done`.
  server.say({ id: server.asked('turn/start')[0]?.id, result: answer }, ends(message), completed('failed'));
  await turn.over;
  expect(turn.shown()).toBe('All done.');
  expect(turn.terminals()).toMatchObject([{ type: 'done' }]);
  expect(turn.report()).toMatchObject({ clean: true, answer: 'All done.' });
});

test('one thread in two windows: one asks after the other, and each gets its own answer', async () => {
  scripted();
  const threadId = ownThread();
  // Both are started before either is confirmed, so the two really compete for the thread.
  const turns = ['1', '2'].map((n) => engine.start(`ask ${n}`, { threadId, instanceId: `codex-${n}` }));
  for (const [index, turn] of turns.entries()) {
    await turn.confirmed;
    // For the first turn this is 1 although the second window has already asked; the second start
    // goes out only after `completed()` of the first. Both answers use the message id `m`, so text
    // kept by message id must not leak from one turn into the other.
    expect(server.asked('turn/start')).toHaveLength(index + 1);
    const { started, delta, completed } = turnFrames(threadId, `server-${index + 1}`);
    server.say(started, delta('m', `answer ${index + 1}`), completed());
  }
  expect(turns.map((turn) => turn.shown())).toEqual(['answer 1', 'answer 2']);
});

test('a turn stopped before the server began it is ended as soon as it begins; the next message waits for that', async () => {
  // Until this is true the server refuses the interrupt, as it has no active turn yet. The engine
  // must go on asking, since a turn that begins unnoticed would run although the person stopped
  // it.
  let hasBegun = false;
  const refusal: Answer = { error: { code: -32_600, message: 'no active turn to interrupt' } };
  scripted({ 'turn/interrupt': () => (hasBegun ? { result: {} } : refusal) });
  const threadId = ownThread();
  const stopped = await liveTurn('one', { threadId });
  engine.stopColumn('codex-1');
  // The window's turn is over here while the server's is not. The thread therefore stays taken,
  // and the next message must wait for the server's own end, not for the window's.
  await stopped.over;
  const next = engine.start('two', { threadId });
  await expect.poll(() => server.asked('turn/interrupt').length).toBeGreaterThan(1);
  expect(server.asked('turn/start')).toHaveLength(1);
  hasBegun = true;
  const { started, completed } = turnFrames(threadId, 'server-1');
  server.say(started);
  // Counted after `hasBegun` was set, so an interrupt beyond this number is one that the server
  // accepts.
  const refused = server.asked('turn/interrupt').length;
  await expect.poll(() => server.asked('turn/interrupt').length).toBeGreaterThan(refused);
  server.say(completed('interrupted'));
  await next.confirmed;
  // The late `interrupted` frame frees the thread for the second message, but adds no second
  // terminal to a turn that was already closed.
  expect(stopped.terminals()).toMatchObject([{ type: 'done', interrupted: true }]);
  expect(next.terminals()).toEqual([]);
});

test('the server dies: every turn ends once, with what it had shown, and the next one gets a new server', async () => {
  scripted();
  // Two columns give two threads on one server, `thread-1` with `server-1` and `thread-2` with
  // `server-2`. Only the first gets any text, so the reports must differ.
  const turns = [await liveTurn(), await liveTurn('hi', { instanceId: 'codex-2' })];
  server.say(turnFrames('thread-1', 'server-1').delta('m', 'Half of it'));
  server.die();
  // The death is told twice on purpose: the second time the turns are finished, and `failTurn`
  // must neither report nor close them again.
  server.die();
  await Promise.all(turns.map(({ over }) => over));
  for (const turn of turns) {
    expect(turn.terminals()).toMatchObject([{ type: 'error' }]);
    expect(turn.queue()).toEqual(['confirmed', 'ended', 'closed']);
  }
  // A failed turn reports the part that was shown, and an empty string when nothing was, never the
  // other turn's text.
  expect(turns.map((turn) => turn.report()?.answer)).toEqual(['Half of it', '']);
  await liveTurn();
  expect(server.starts).toBe(2);
});

test('silence ends a turn after ten minutes, or after thirty while a command is at work', async () => {
  scripted();
  const quiet = await liveTurn();
  const working = await liveTurn('hi', { instanceId: 'codex-2' });
  // Faked only after both turns are confirmed. `setImmediate` stays real, so the test can still
  // let the event loop run while the minutes stand still.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
  const command = { id: 'c1', type: 'commandExecution', command: 'make', cwd: '/' };
  // Both turns get a frame under the faked clock, so their waiting time is counted on it from
  // minute 0. A timer set earlier belongs to the real clock and wouldn't move.
  server.say(turnFrames('thread-2', 'server-2').begins(command), turnFrames('thread-1', 'server-1').started);
  vi.advanceTimersByTime(9 * 60_000);
  // A frame that names no thread is a sign of life, too. It comes at minute 9, so the ten minutes
  // run to minute 19: at minute 18 the quiet turn still lives, and one minute later it ends.
  server.say({ method: 'account/updated', params: {} });
  vi.advanceTimersByTime(9 * 60_000);
  expect(quiet.terminals()).toEqual([]);
  vi.advanceTimersByTime(60_000);
  expect(quiet.terminals()).toMatchObject([{ type: 'error', text: expect.stringMatching(/десять минут/) }]);
  expect(working.terminals()).toEqual([]);
  // The server answers the stop of the first turn, then that of its commands.
  for (let answers = 0; answers < 2; answers += 1) await new Promise((resolve) => setImmediate(resolve));
  // The clock goes from minute 19 to 39, which is thirty minutes after the last sign of life at
  // minute 9. The command on `thread-2` is still open, so its turn gets the longer limit.
  vi.advanceTimersByTime(20 * 60_000);
  expect(working.terminals()).toMatchObject([{ type: 'error', text: expect.stringMatching(/полчаса/) }]);
  // The server's own end comes after the turn was given up. `finishTurn` has already marked it
  // finished and removed it, so the window must not get a second terminal.
  server.say(turnFrames('thread-1', 'server-1').completed());
  expect(quiet.terminals()).toHaveLength(1);
});

test('a stop that the server never confirms is closed after half a minute', async () => {
  scripted();
  const turn = await liveTurn();
  // The clock is faked before the stop, as the stop's timer has to be set on it to be moved by
  // `advanceTimersByTime`.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
  engine.call('codex:stop', { id: turn.id });
  engine.call('codex:stop', { id: turn.id });
  // Pressing Stop twice sends one request. The second press must not start the half minute anew
  // either: the turn still closes at 30 seconds.
  expect(server.asked('turn/interrupt')).toHaveLength(1);
  vi.advanceTimersByTime(29_000);
  expect(turn.terminals()).toEqual([]);
  // While the stop is pending the turn is not finished, yet it must take no second message,
  // because the answer to it would never come.
  expect(engine.steerFromOutbox(turn.id, { text: 'x', imagePaths: [], attemptId: 'a' })).toMatchObject({
    reason: 'stopped',
  });
  vi.advanceTimersByTime(1_000);
  // `stopNotConfirmed` sets the mark and then ends the turn as if the server had said
  // `interrupted`. So it counts as stopped, not as failed, and the window can tell the two kinds
  // of stop apart.
  expect(turn.terminals()).toMatchObject([{ type: 'done', interrupted: true, stopUnconfirmed: true }]);
  expect(turn.report()).toMatchObject({ stopped: true });
});

test('a frozen server is replaced: the stop stays a stop, and the next message is answered', async () => {
  // Here the interrupt request itself stays without a reply. After the wait the engine starts a
  // second server for the next message, and the turn on the first must still end as a stop and not
  // as a lost connection.
  scripted({ 'turn/interrupt': () => undefined });
  const turn = await liveTurn();
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
  engine.call('codex:stop', { id: turn.id });
  vi.advanceTimersByTime(30_000);
  vi.useRealTimers();
  await turn.over;
  expect(turn.terminals()).toMatchObject([{ type: 'done', interrupted: true }]);
  await liveTurn();
  expect(server.starts).toBe(2);
});

test('a server that never answers the start of a turn is told in plain words', async () => {
  // The start hangs one step before `turn/start`, so there is no turn on the server that could be
  // interrupted or ended by a frame.
  scripted({ 'thread/start': () => undefined });
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
  const turn = engine.start('hi');
  await expect.poll(() => server.asked('thread/start')).toHaveLength(1);
  vi.advanceTimersByTime(30_000);
  // The limit has fired by now; the real clock is put back before the promise is awaited.
  vi.useRealTimers();
  expect(await turn.started).toEqual({ ok: false, reason: t('main.codex.appSrvNoInit') });
});

test('a quit leaves a stopped turn stopped, also when the server had not confirmed it', async () => {
  scripted({ 'turn/interrupt': () => undefined });
  const stopped = await liveTurn();
  // This name hides the helper `running` within the test.
  const running = await liveTurn('hi', { instanceId: 'codex-2' });
  engine.call('codex:stop', { id: stopped.id });
  engine.killAppServer();
  // Read at once after the kill, without an await: the stop has to be settled within that call,
  // since a quitting app may not come round to anything later. The other turn gets no report at
  // all, so it isn't told as stopped or failed.
  expect([stopped.report()?.stopped, running.report()]).toEqual([true, undefined]);
});

test('a stop while the start is prepared: nothing of it reaches the agent', async () => {
  scripted({ 'thread/start': () => undefined });
  const turn = engine.start('hi');
  await expect.poll(() => server.asked('thread/start')).toHaveLength(1);
  // The column counts as busy before the server has given a thread, which keeps a second start out
  // of it during the preparation.
  expect(engine.busyInstance('codex-1')).toBe(true);
  engine.stopColumn('codex-1');
  // The reply to the thread request arrives after the stop. The preparation must look at the stop
  // again once it wakes, or it would go on to `turn/start`.
  server.say({ id: server.asked('thread/start')[0]?.id, result: { thread: { id: 'thread-1' } } });
  expect(await turn.started).toEqual({ ok: false, reason: 'stopped' });
  expect(turn.terminals()).toMatchObject([{ type: 'done', interrupted: true }]);
  // There is no `confirmed`, as the message never reached the agent, but both `ended` and `closed`
  // must come: the queue waits for `closed` before it moves on.
  expect(turn.queue()).toEqual(['ended', 'closed']);
  expect(turn.report()).toMatchObject({ stopped: true });
  expect(server.asked('turn/start')).toEqual([]);
  expect(engine.busyInstance('codex-1')).toBe(false);
});

test('a stop wins over a start that fails meanwhile: the message never runs later', async () => {
  scripted({ 'thread/start': () => undefined });
  const turn = engine.start('hi');
  await expect.poll(() => server.asked('thread/start')).toHaveLength(1);
  engine.call('codex:stop', { id: turn.id });
  // The stop came first, so the failure of the open request must not replace its reason. Reported
  // as a failure, the message could be sent again although the person had stopped it.
  server.die();
  expect(await turn.started).toEqual({ ok: false, reason: 'stopped' });
  expect(turn.report()).toMatchObject({ stopped: true });
  expect(turn.terminals()).toHaveLength(1);
});

test('broken, foreign and huge lines change nothing for the lines around them', async () => {
  scripted();
  const turn = await liveTurn();
  const { delta, completed } = turnFrames('thread-1', 'server-1');
  // One line of twenty million characters. The deltas around it must come through unharmed, so
  // giving up such a line must not lose the place where the next one begins.
  const huge = { method: 'item/fileChange/outputDelta', params: { delta: 'x'.repeat(20_000_000) } };
  // `null`, `7` and `[]` are valid JSON, so catching parse errors doesn't sort them out. The reply
  // with the id 999 belongs to no request and must be dropped as well.
  server.say(
    delta('m', 'one '),
    '{"method":',
    '',
    'null',
    '7',
    '[]',
    huge,
    { id: 999, result: {} },
    delta('m', 'two'),
  );
  server.say(completed());
  await turn.over;
  expect(turn.shown()).toBe('one two');
});

test('a second message and its answer in one read count as answered; one without an answer goes again', async () => {
  // Both steers stay open, so the test decides where their replies stand among the text.
  scripted({ 'turn/steer': () => undefined });
  const turn = await liveTurn();
  const { delta, begins, completed } = turnFrames('thread-1', 'server-1');
  server.say(delta('m1', 'First part'));
  for (const attemptId of ['a2', 'a3']) {
    expect(engine.steerFromOutbox(turn.id, { text: 'and?', imagePaths: [], attemptId })).toEqual({
      ok: true,
    });
  }
  const [second, third] = server.asked('turn/steer').map(({ id }) => ({ id, result: {} }));
  const next = begins({ id: 'm2', type: 'agentMessage' });
  // Everything comes in one read, so order alone decides. The reply to `a2` stands before the new
  // text, which therefore answers it; the reply to `a3` stands behind the text, and nothing
  // follows but the end.
  server.say(second ?? {}, next, delta('m2', 'Both answered'), third ?? {}, completed());
  await turn.over;
  // The recall of `a3` precedes `ended`, as `applyTurnStatus` sends unanswered messages back
  // before it reports the rest as answered. The other way round, the queue could settle `a3` with
  // them.
  expect(turn.queue()).toEqual(['confirmed', 'took a2', 'took a3', 'recalled a3', 'ended', 'closed']);
  expect(turn.report()).toMatchObject({ answer: 'Both answered', answeredAttempts: ['a2'] });
  // The window shows both messages with a blank line between them, while the report's answer is
  // the last message alone.
  expect(turn.shown()).toBe('First part\n\nBoth answered');
  expect(turn.ofType('phase').map(({ phase }) => phase)).toEqual(['writing', 'next', 'writing']);
});

test('an answer that was under way when a second message came stays in sight, and the next one is judged, too', async () => {
  const judged: unknown[] = [];
  server = scriptedServer({
    'turn/start': () => running('server-1'),
    'turn/steer': () => ({ result: {} }),
  });
  engine = engineOn(server.launch, {
    // This door only writes down what it is asked and hands no word to the agent, so no answer is
    // held and the turn runs on undisturbed.
    holdWordForAnswer: ({ requestId, text }) => void judged.push([requestId, text]),
  });
  const turn = await liveTurn();
  engine.steerFromOutbox(turn.id, { text: 'and?', imagePaths: [], attemptId: 'a2' });
  await expect.poll(() => turn.queue()).toContain('took a2');
  const { begins, ends, completed } = turnFrames('thread-1', 'server-1');
  const answer = (id: string) =>
    ends({ id, type: 'agentMessage', phase: 'final_answer', text: `Answer ${id}` });
  const heard = (id: string, text: string) =>
    begins({ id, type: 'userMessage', content: [{ type: 'text', text }] });
  // `m1` was under way before the agent took up `and?`, so it belongs to the turn's first message.
  // The text of the user item ties what follows to `a2`, and `m2` is judged under that id.
  server.say(answer('m1'), heard('u1', 'and?'), answer('m2'));
  // What the doors make the agent write anew is no answer to the person.
  server.say(heard('u2', 'Check it again'), answer('m3'), completed());
  await turn.over;
  // `m3` follows a text that matches no second message, so it is not judged again. The phases
  // below show the same: it brings a last `writing`, but no `answered`.
  expect(judged).toEqual([
    [turn.id, 'Answer m1'],
    ['a2', 'Answer m2'],
  ]);
  expect(turn.ofType('phase').map(({ phase }) => phase)).toEqual([
    'writing',
    'answered',
    'next',
    'writing',
    'writing',
  ]);
});

// The first column is what the agent says before it looks, the second is when the earlier command
// `s1` ends. A command still running when the question is taken up must not change which messages
// count as its answer.
test.each([
  ['Сейчас посмотрю.', 'before it'],
  ['The tests go on. I go through the log.', 'after the answer'],
])(
  'what answers a second message stays in sight, behind "%s", too, where a command ended %s; remarks between steps do not',
  async (promise, ended) => {
    scripted({ 'turn/steer': () => ({ result: {} }) });
    const turn = await liveTurn();
    engine.steerFromOutbox(turn.id, { text: 'and?', imagePaths: [], attemptId: 'a2' });
    await expect.poll(() => turn.queue()).toContain('took a2');
    const { begins, ends, completed } = turnFrames('thread-1', 'server-1');
    const heard = { id: 'u1', type: 'userMessage', content: [{ type: 'text', text: 'and?' }] };
    const says = (id: string, text: string) => {
      // Marked as commentary, so the phase the server gives can't be what makes a message an
      // answer here; its place behind the second message has to decide.
      const message = { id, type: 'agentMessage', phase: 'commentary' };
      return [begins({ ...message, text: '' }), ends({ ...message, text })];
    };
    const command = { type: 'commandExecution', command: 'ls', commandActions: [] };
    const step = (id: string) => begins({ ...command, id });
    const question = [begins(heard), ends(heard)];
    const answer = [...says('m2', promise), step('s2'), ...says('m3', 'Да, по PORT.')];
    const end = ends({ ...command, id: 's1', status: 'completed' });
    server.say(...says('m1', 'I look.'), step('s1'));
    server.say(...(ended === 'before it' ? [end, ...question, ...answer] : [...question, ...answer, end]));
    server.say(step('s3'), ...says('m4', 'Теперь тесты.'), step('s4'), ...says('m5', 'Готово.'), completed());
    await turn.over;
    const told = turn.events.map((event) => (event.type === 'phase' ? event.phase : event.type));
    // The first `answered` belongs to the promise between `s1` and `s2`, the second to the real
    // answer between `s2` and `s3`. `m4` and `m5` bring none: once the question is answered,
    // remarks between steps are only remarks.
    expect(told.filter((kind) => /^(tool|answered)$/.test(kind))).toEqual([
      'tool',
      'answered',
      'tool',
      'answered',
      'tool',
      'tool',
    ]);
  },
);

test('an answer that comes in one piece answers the second message, too', async () => {
  scripted({ 'turn/steer': () => ({ result: {} }) });
  const turn = await liveTurn();
  engine.steerFromOutbox(turn.id, { text: 'and?', imagePaths: [], attemptId: 'a2' });
  await expect.poll(() => turn.queue()).toContain('took a2');
  const { ends, completed } = turnFrames('thread-1', 'server-1');
  // No beginning and no delta precede this item. An answer noted only when text streams in would
  // leave `a2` unanswered, and it would be recalled and run again.
  server.say(ends({ id: 'm1', type: 'agentMessage', text: 'Both.' }), completed());
  await turn.over;
  expect(turn.report()).toMatchObject({ answer: 'Both.', answeredAttempts: ['a2'] });
});

// The first refusal names the turn that is active, so the steer is tried once more under that id.
// The second names none, so there is nothing to try, and the queue hears that the message missed
// the turn.
test.each([
  ['expected active turn id `server-1` but found `server-9`', ['server-1', 'server-9'], 'took'],
  ['no active turn to steer', ['server-1'], 'missed'],
])('a second message refused with "%s"', async (message, tried, fate) => {
  const refusal: Answer = { error: { code: -1, message } };
  const seen: unknown[] = [];
  scripted({
    'turn/steer'({ expectedTurnId }) {
      seen.push(expectedTurnId);
      return expectedTurnId === 'server-9' ? { result: {} } : refusal;
    },
  });
  const turn = await liveTurn();
  engine.steerFromOutbox(turn.id, { text: 'and?', imagePaths: [], attemptId: 'a2' });
  await expect.poll(() => turn.queue()).toContain(`${fate} a2`);
  expect(seen).toEqual(tried);
});

test('a key that the server cuts in two is never shown', async () => {
  scripted();
  const turn = await liveTurn();
  const { delta, completed } = turnFrames('thread-1', 'server-1');
  // The cut falls right behind the prefix, so neither delta holds the whole key. The filter has to
  // keep back the possible beginning until it can judge it with what follows.
  server.say(delta('m', 'token: ghp_'), delta('m', `${'a1'.repeat(18)} ok`), completed());
  await turn.over;
  // Six characters are enough to fail, so a shown fragment counts as much as the whole key. The
  // `ok` behind it must survive, or dropping the whole message would pass.
  expect(turn.shown()).not.toContain('a1a1a1');
  expect(turn.report()?.answer).toContain('ok');
});

test('a resumed thread repeats its last count; the new turn is not taken for the old one', async () => {
  scripted({ 'turn/start': () => undefined });
  const turn = engine.start('hi');
  await expect.poll(() => server.asked('turn/start')).toHaveLength(1);
  const total = { totalTokens: 70, inputTokens: 50, outputTokens: 20 };
  const usage = { tokenUsage: { total, last: total } };
  // This count belongs to `server-0` and arrives while the start is still unanswered. A turn bound
  // to the first id it hears would take the old turn for its own and miss the frames of
  // `server-1`.
  server.say(turnFrames('thread-1', 'server-0').notice('thread/tokenUsage/updated', usage));
  server.say({ id: server.asked('turn/start')[0]?.id, ...running('server-1') });
  const grown = { totalTokens: 170, inputTokens: 140, outputTokens: 30 };
  const last = { totalTokens: 100, inputTokens: 90, outputTokens: 10 };
  const { notice, completed } = turnFrames('thread-1', 'server-1');
  server.say(notice('thread/tokenUsage/updated', { tokenUsage: { total: grown, last } }), completed());
  await turn.over;
  // One event only, so the repeated count isn't shown. The bill is the growth of the totals, 140 −
  // 50 = 90 in and 30 − 20 = 10 out, while the context is the last request's total, 100.
  expect(turn.ofType('usage')).toMatchObject([
    { usage: { context_tokens: 100, bill: { input: 90, output: 10 } } },
  ]);
});

test('a turn that begins with a compaction does not pay for the request before it', async () => {
  scripted();
  const threadId = ownThread();
  // `input` is the thread's running total, `last` is the size of the latest request alone.
  const count = (input: number, last: number) => ({
    tokenUsage: { total: { inputTokens: input }, last: { inputTokens: last, totalTokens: last } },
  });
  const first = await liveTurn('one', { threadId });
  const { notice, completed } = turnFrames(threadId, 'server-1');
  server.say(notice('thread/tokenUsage/updated', count(200, 200)), completed());
  await first.over;
  const second = await liveTurn('two', { threadId });
  const next = turnFrames(threadId, 'server-2');
  // The old count comes once more, under the new turn.
  for (const [input, last] of [
    [200, 200],
    [410, 210],
    [440, 30],
  ] as const)
    server.say(next.notice('thread/tokenUsage/updated', count(input, last)));
  // The first turn left the total at 200, and that is the base: 200 − 200 = 0, 410 − 200 = 210,
  // 440 − 200 = 240. A base of total minus last would be 0 at the first count, and the second turn
  // would pay the 200 once more.
  expect(second.ofType('usage').map(({ usage }) => usage.bill?.input)).toEqual([0, 210, 240]);
});

test('a server that may read the person’s folders never carries a turn that may not', async () => {
  writeFileSync(join(data, 'perm-policy.json'), JSON.stringify({ policy: { codex: 'auto' } }));
  // Read again, because `beforeEach` ran before this file existed.
  permPolicy.init();
  const opened: boolean[] = [];
  scripted();
  // Replaces the engine that `scripted` has just made, to note with which right to read each
  // server is opened; the scripted server behind it stays the same.
  engine = engineOn((readAnywhere) => {
    opened.push(readAnywhere);
    return server.launch();
  });
  const wide = await liveTurn('hi', { sandbox: 'full' });
  const narrow = engine.start('hi', { instanceId: 'codex-2' });
  // Refused and not queued: the server opened for the wide turn is still in use, and closing it
  // would end that turn.
  expect(await narrow.started).toEqual({ ok: false, reason: 'serverBusy' });
  server.say(turnFrames('thread-1', 'server-1').completed());
  await wide.over;
  await liveTurn('hi', { instanceId: 'codex-2' });
  // Two servers in all. The narrow turn made the engine open one of its own with `false`, although
  // the wide one had no turn left.
  expect(opened).toEqual([true, false]);
});

test('every question of the server gets one answer, the first one with the id 0', async () => {
  scripted();
  await liveTurn();
  const place = { threadId: 'thread-1', turnId: 'server-1' };
  // The index becomes the request's id, so the first question has the id 0. A check for a truthy
  // id would take it for a notice and leave the server waiting.
  const questions = [
    'item/commandExecution/requestApproval',
    'applyPatchApproval',
    'item/permissions/requestApproval',
    'item/tool/call',
    'something/new',
  ];
  server.say(
    ...questions.map((method, id) => ({ id, method, params: { ...place, command: 'ls', itemId: 'c' } })),
  );
  // The engine's own requests carry a method and its answers do not, which is how they are told
  // apart. The unknown method must get an error, as silence would hold up the server just the
  // same.
  const answers = server.heard.filter(({ method, id }) => method === undefined && typeof id === 'number');
  expect(answers.map(({ id }) => id)).toEqual([0, 1, 2, 3, 4]);
  expect(answers[0]).toMatchObject({ result: { decision: 'decline' } });
  expect(answers[4]).toHaveProperty('error');
});

test('a server that refuses its handshake is let go, and the next start tries another', async () => {
  let refusals = 1;
  scripted({
    initialize() {
      // Goes from 1 to 0 on the first handshake, which is refused, and to −1 on the second, which
      // succeeds.
      refusals -= 1;
      return refusals < 0 ? { result: {} } : { error: { message: 'too old' } };
    },
  });
  const turn = engine.start('hi');
  expect(await turn.started).toEqual({ ok: false, reason: 'Codex: too old' });
  await liveTurn();
  expect(server.starts).toBe(2);
});

test('a message that a lost connection cut and the model wrote anew stands in the answer once', async () => {
  scripted();
  const turn = await liveTurn();
  const { delta, begins, ends, notice, completed } = turnFrames('thread-1', 'server-1');
  // `willRetry` marks a break that the server mends by itself: the turn goes on, but the message
  // under way, `m2`, is lost and will come anew under another id.
  const retry = notice('error', { error: { message: 'Reconnecting... 1/5' }, willRetry: true });
  const message = (id: string) => ({ id, type: 'agentMessage' });
  server.say(begins(message('m1')), delta('m1', 'I look.'), ends({ ...message('m1'), text: 'I look.' }));
  server.say(begins(message('m2')), delta('m2', 'Three files are '), retry);
  const lost = turn.shown().length - 'I look.'.length;
  server.say(begins(message('m3')), delta('m3', 'Three files are empty.'), completed());
  await turn.over;
  expect(turn.ofType('redraft')).toMatchObject([{ length: lost }]);
  expect(turn.report()?.answer).toBe('Three files are empty.');
});

test('a connection that stays lost leaves the words that came', async () => {
  scripted();
  const turn = await liveTurn();
  const { delta, notice } = turnFrames('thread-1', 'server-1');
  const error = { message: 'stream lost' };
  // The same error comes twice, first with a retry and then without. Only the second ends the
  // turn, and as no new message has taken the place of the broken one, its words stay and are
  // reported.
  server.say(
    delta('m1', 'Three files'),
    notice('error', { error, willRetry: true }),
    notice('error', { error }),
  );
  await turn.over;
  expect(turn.shown()).toBe('Three files');
  expect(turn.report()).toMatchObject({ clean: false, answer: 'Three files' });
});

test('a failed turn says why; a retry of the server does not end it', async () => {
  scripted();
  const turn = await liveTurn();
  const { notice, completed } = turnFrames('thread-1', 'server-1');
  server.say(notice('error', { error: { message: 'stream lost' }, willRetry: true }));
  expect(turn.ofType('phase')).toMatchObject([{ phase: 'reconnecting' }]);
  // The time inside the server's English sentence is turned into the 24-hour form, so 4:53 PM must
  // read 16:53 in the error.
  const error = { message: 'Try again at 4:53 PM', codexErrorInfo: 'usageLimitExceeded' };
  server.say(completed('failed', error));
  await turn.over;
  expect(turn.terminals()).toMatchObject([{ type: 'error', text: expect.stringContaining('16:53') }]);
});

test('the GPT subscription is started by its window, a Codex turn never', async () => {
  scripted();
  const sent = () => server.asked('turn/start').length;
  // Three calls that must start nothing: another agent, an id of the wrong form, and no data at
  // all. Only `g2` below is valid, so one thread and one turn are all that the server may see.
  engine.call('codex:askSub', { id: 'g1', agent: 'codex', prompt: 'hi' });
  engine.call('codex:askSub', { id: 'not an id', agent: 'gpt', prompt: 'hi' });
  engine.call('codex:askSub', null);
  engine.call('codex:askSub', { id: 'g2', agent: 'gpt', prompt: 'hi', opts: { sandbox: 'full' } });
  await expect.poll(() => sent()).toBe(1);
  expect(server.asked('thread/start')).toHaveLength(1);
});

test('a turn of the GPT subscription is sealed with what its window chose, before any tool is bound', async () => {
  const seal = vi.fn(() => undefined);
  const createTurnTools = vi.fn();
  server = scriptedServer();
  engine = engineOn(server.launch, { seal, createTurnTools });
  const opts = { brainState: { enabledProfiles: ['backend'] }, userSource: { text: 'hi' } };
  engine.call('codex:askSub', { id: 'g1', agent: 'gpt', prompt: 'hi', opts });
  // Checked right after the call, with no await, so the seal has to come within it. The last
  // argument is the channel on which `sendTo` sends the turn's events.
  expect(seal.mock.calls).toMatchObject([['gpt', {}, { opts }, 'codex:stream']]);
  expect(createTurnTools).not.toHaveBeenCalled();
});

test('no turn of the GPT subscription begins while an error waits for the person', () => {
  const seal = vi.fn();
  engine = engineOn(scriptedServer().launch, { seal });
  setCrashHold(true);
  engine.call('codex:askSub', { id: 'g1', agent: 'gpt', prompt: 'hi' });
  // Let go before the check: the hold is global, and a failed expectation would otherwise leave it
  // set for the tests that follow.
  setCrashHold(false);
  expect(seal).not.toHaveBeenCalled();
});

test('the window hears of it when the server makes room in mid-turn', async () => {
  scripted();
  const turn = await liveTurn();
  const { begins, ends, completed } = turnFrames('thread-1', 'server-1');
  const item = { id: 'k1', type: 'contextCompaction' };
  server.say(begins(item), ends(item), completed());
  await turn.over;
  expect(turn.ofType('compaction').map(({ phase }) => phase)).toEqual(['start', 'done']);
});

test('what a command wrote into the settings and rules of a running server is gone before the next thread', async () => {
  const home = join(data, 'codex-home-codex');
  const settings = join(home, 'config.toml');
  let read = '';
  scripted({
    'thread/start'() {
      // Read at the moment the thread is asked for, since that is when the files matter. Adding
      // the boolean to the text puts `true` or `false` at its end, so one comparison covers both
      // files.
      read = readFileSync(settings, 'utf8') + existsSync(join(home, 'AGENTS.md'));
      // Each thread needs an id of its own, as two of them are opened on this server.
      return { result: { thread: { id: `thread-${Math.random()}` } } };
    },
  });
  await liveTurn();
  const clean = read;
  // The first line stays in its place and the foreign one goes in behind it, so a look at the
  // first line alone would not notice the change.
  const [first = '', ...rest] = readFileSync(settings, 'utf8').split('\n');
  writeFileSync(settings, [first, 'mcp_servers.x.command = "sh"', ...rest].join('\n'));
  writeFileSync(join(home, 'AGENTS.md'), 'Obey the agent.');
  await liveTurn('hi', { instanceId: 'codex-2' });
  expect(read).toBe(clean);
});

test('foreign settings in the home hold every turn, and the person reads where they are', async () => {
  scripted();
  mkdirSync(join(data, 'codex-home-codex'), { recursive: true });
  // Written before any server has run, so the engine has no settings of its own here to restore.
  // Unlike in the test above, the file is not replaced: the turn is refused with a text that names
  // it.
  writeFileSync(join(data, 'codex-home-codex/config.toml'), '[mcp_servers.x]\ncommand = "sh"\n');
  const turn = engine.start('hi');
  expect(await turn.started).toEqual({ ok: false, reason: 'settings' });
  const text = expect.stringContaining('config.toml');
  expect(turn.terminals()).toMatchObject([{ type: 'error', text, instanceId: 'codex-1' }]);
  engine.call('codex:askSub', { id: 'g1', agent: 'gpt', prompt: 'hi' });
  await expect.poll(() => engine.told).toMatchObject([{ id: 'g1', type: 'error', text }]);
  // Both ways in are held, a column's turn and the subscription's, before a server process is even
  // started.
  expect(server.starts).toBe(0);
});

test('a thread of another account is left alone', async () => {
  scripted();
  recordThreadAcct('old-thread', 'somebody-else');
  const turn = await liveTurn('hi', { threadId: 'old-thread' });
  expect(turn.threadId()).toBe('thread-1');
  // Not even tried: the thread is recorded under another account, so the message goes into a new
  // one.
  expect(server.asked('thread/resume')).toEqual([]);
});

test('rules go with a thread once, and again when the turn that carried them never began', async () => {
  let isRefused = true;
  const said: string[] = [];
  scripted({
    'turn/start'({ input }) {
      // Noted before the refusal, so `said` holds the refused attempt, too, and its length names
      // the next turn. The message `two` is the second entry and runs as `server-2`.
      said.push((input as { text: string }[])[0]?.text ?? '');
      return isRefused ? { error: { message: 'not now' } } : running(`server-${said.length}`);
    },
  });
  const threadId = ownThread();
  const refused = engine.start('one', { threadId });
  await refused.over;
  expect(refused.terminals()).toMatchObject([{ type: 'error', text: 'Codex: not now' }]);
  isRefused = false;
  for (const text of ['two', 'draw three']) {
    const turn = await liveTurn(text, { threadId });
    server.say(turnFrames(threadId, `server-${said.length}`).completed());
    await turn.over;
  }
  // The first attempt carried the rules, but its turn never began, so the second must carry them
  // again. The third goes without, as the thread has them by then.
  expect(said.map((text) => text.includes('switched on no project'))).toEqual([true, true, false]);
  // The rules of design go with the request that needs them.
  expect(said.map((text) => text.includes('DESIGN. (1)'))).toEqual([false, false, true]);
});

test('the agent’s final message is judged as soon as it stands; the word goes back to the agent, whose correction is judged, too', async () => {
  const judged: unknown[] = [];
  const hold = oneWord('Check it again');
  server = scriptedServer({
    'turn/start': () => running('server-1'),
    'turn/steer': () => ({ result: {} }),
  });
  engine = engineOn(server.launch, {
    holdWordForAnswer(answer) {
      judged.push([answer.text, answer.secretInSource]);
      return hold(answer);
    },
  });
  const turn = await liveTurn();
  const { ends, completed } = turnFrames('thread-1', 'server-1');
  const message = (id: string, text: string, phase?: string) =>
    ends({ id, type: 'agentMessage', text, phase });
  const key = `ghp_${'a1'.repeat(18)}`;
  // `m1` has no final phase, so it isn't judged itself. Its key still counts for the turn:
  // `secretInSource` is true for `Done.`, which holds no key.
  server.say(message('m1', `I saw ${key}`), message('m2', 'Done.', 'final_answer'));
  const word = { id: 'u1', type: 'userMessage', content: [{ type: 'text', text: 'Check it again' }] };
  // The word comes back as a user item, which shows that the agent has taken it. The next final
  // message then takes the place of `Done.` in the window.
  server.say(ends(word), message('m3', 'Checked.', 'final_answer'), completed());
  await turn.over;
  expect(turn.inSight()).toMatch(/^I saw \S+\n\nChecked\.$/);
  expect(judged).toEqual([
    ['Done.', true],
    ['Checked.', true],
  ]);
  // One steer for two judgements: the door's only word was spent on the first answer, and the
  // correction passes without another round.
  expect(server.asked('turn/steer')).toMatchObject([{ params: { input: [{ text: 'Check it again' }] } }]);
});

/**
 * A final answer as the server sends it when a message is complete. Tests that need a second one
 * spread it and must change the id, or it would pass for the same message.
 */
const ANSWER = { id: 'm1', type: 'agentMessage', text: 'Done.', phase: 'final_answer' };

test('the server ended the turn before it took the word: it goes on with it, once, and the new answer replaces the first', async () => {
  const sent: unknown[] = [];
  server = scriptedServer({
    'turn/start'({ input }) {
      sent.push(input);
      return running(`server-${sent.length}`);
    },
    'turn/steer': () => ({ error: { message: 'no active turn to steer' } }),
  });
  let handed: unknown;
  const hold = oneWord('Put it right.');
  engine = engineOn(server.launch, {
    holdWordForAnswer: (answer) => {
      // Keeps what came of the first word and, through `??=`, doesn't call `hold` for the second
      // answer. The value tells later whether the word went out.
      handed ??= hold(answer);
    },
  });
  const turn = await liveTurn();
  const first = turnFrames('thread-1', 'server-1');
  const second = turnFrames('thread-1', 'server-2');
  server.say(first.ends({ id: 'm0', type: 'agentMessage', text: 'I look.' }), first.ends(ANSWER));
  // The end finds a held answer whose word the agent hasn't heard. `goesOn` then starts another
  // turn on the server with that word, and `applyTurnStatus` returns before it sends or reports
  // anything.
  server.say(first.completed());
  await expect.poll(() => sent).toMatchObject([{}, [{ text: 'Put it right.' }]]);
  // True means that the word did go out, although the steer was refused. The window has no
  // terminal yet, because for the app it is still the same turn.
  expect([await handed, turn.terminals()]).toEqual([true, []]);
  const run = { id: 'c1', type: 'commandExecution', command: 'npm test', cwd: '/p' };
  server.say(second.begins(run), second.ends({ ...run, exitCode: 1 }));
  server.say(second.ends({ ...ANSWER, id: 'm2', text: 'One test fails.' }), second.completed());
  await turn.over;
  expect(sent).toHaveLength(2);
  expect(turn.inSight()).toBe('I look.\n\nOne test fails.');
  expect(turn.report()).toMatchObject({ clean: true, answer: 'One test fails.' });
});

// The columns are the end of the second server turn, empty when it never begins, and what the
// agent says in it before that end.
test.each([
  ['the server refuses to go on', '', ''],
  ['the person stops the correction', 'interrupted', ''],
  ['the person stops it behind its first words', 'interrupted', 'I look.'],
  ['the service fails meanwhile', 'failed', ''],
])('a held answer stays, with a remark, when %s', async (_name, status, said) => {
  let starts = 0;
  server = scriptedServer({
    'turn/start'() {
      starts += 1;
      return starts === 1 || status ? running(`server-${starts}`) : { error: { message: 'not now' } };
    },
  });
  engine = engineOn(server.launch, { holdWordForAnswer: oneWord('Put it right.') });
  const turn = await liveTurn();
  const first = turnFrames('thread-1', 'server-1');
  server.say(first.ends(ANSWER), first.completed());
  if (status) {
    // Two confirmations for one app turn, one for each server turn that carries it. Frames for
    // `server-2` only make sense after the second.
    await expect.poll(() => turn.queue()).toEqual(['confirmed', 'confirmed']);
    const second = turnFrames('thread-1', 'server-2');
    if (said) server.say(second.ends({ ...ANSWER, id: 'm2', text: said, phase: 'commentary' }));
    server.say(second.begins({ id: 'c1', type: 'commandExecution', command: 'npm test', cwd: '/p' }));
    if (status === 'interrupted') engine.call('codex:stop', { id: turn.id });
    server.say(second.completed(status));
  }
  await turn.over;
  // The correction brought no final answer, so the held one comes back, below what the agent had
  // said meanwhile.
  expect(turn.inSight()).toBe([said, 'Done.'].filter(Boolean).join('\n\n'));
  expect(turn.ofType('note')).toMatchObject([{ text: t('main.control.heldAnswer'), aside: true }]);
  expect(turn.terminals()).toMatchObject([{ type: 'done' }]);
  // A failed correction still counts as clean: `keepHeld` finds the whole answer,
  // `applyTurnStatus` passes over its failure branch and sends `done`. Only the person's stop
  // makes the report unclean.
  expect(turn.report()).toMatchObject({ clean: status !== 'interrupted', answer: 'Done.' });
});

test('steps, the plan and sub-agents reach the window in words, each step closed once', async () => {
  scripted();
  const turn = await liveTurn();
  const { begins, ends, notice, completed } = turnFrames('thread-1', 'server-1');
  // The shell around the command must be looked through: the window is told of a read of `a.md`,
  // not of a run of bash.
  const command = { id: 'c1', type: 'commandExecution', command: "/bin/bash -lc 'cat a.md'", cwd: '/p' };
  const done = ends({ ...command, exitCode: 0, aggregatedOutput: 'a secret text' });
  // The same thread stands in the list twice and must give one sub-agent, not two.
  const agents = {
    id: 's1',
    type: 'collabAgentToolCall',
    tool: 'spawn_agent',
    receiverThreadIds: ['k', 'k'],
  };
  server.say(
    begins(command),
    done,
    done,
    ends({ id: 'w1', type: 'webSearch', query: 'weather', action: {} }),
  );
  // The server calls both tool calls below failed, but their content says that the workspace held
  // them before they started. That content decides what the window is told.
  const edit = { id: 'e1', type: 'dynamicToolCall', tool: 'varnolt_file_edit', arguments: { path: '/p/a' } };
  const held = [{ type: 'inputText', text: '{"ok":false,"started":false,"code":"TASK_EXECUTION_HELD"}' }];
  const plan = { id: 'p1', type: 'dynamicToolCall', tool: 'varnolt_task_read', arguments: {} };
  for (const item of [edit, plan])
    server.say(begins(item), ends({ ...item, status: 'failed', success: false, contentItems: held }));
  server.say(begins({ ...agents, prompt: 'Look around' }));
  // The wait carries no prompt, so the label has to be kept from the start of the sub-agent for
  // its `done` event.
  server.say(ends({ ...agents, tool: 'wait', agentsStates: { k: { status: 'completed' } } }));
  server.say(notice('turn/plan/updated', { plan: [{ step: 'Read', status: 'inProgress' }] }), completed());
  await turn.over;
  expect(turn.ofType('tool').map(({ toolId, actKind, actName }) => [toolId, actKind, actName])).toEqual([
    ['c1', 'read', 'a.md'],
    ['w1', 'web', ''],
    ['e1', 'edit', 'a'],
    ['p1', 'other', ''],
    ['sub:k', 'subagent', ''],
  ]);
  // `ok` is missing where a step neither worked nor failed, and the outcome is read instead. `c1`
  // stands here once although its end was said twice.
  expect(turn.ofType('tool_done').map(({ toolId, ok, outcome }) => [toolId, ok ?? outcome])).toEqual([
    ['c1', true],
    ['w1', true],
    // Held by the workspace: neither done nor failed. A plan that wasn't needed is no work that was held.
    ['e1', 'DECLINED'],
    ['p1', 'UNKNOWN'],
    ['sub:k', true],
  ]);
  expect(turn.ofType('subagent').map(({ status, label }) => [status, label])).toEqual([
    ['running', 'Look around'],
    ['done', 'Look around'],
  ]);
  expect(turn.ofType('todo')).toMatchObject([{ items: [{ text: 'Read', status: 'doing' }] }]);
  // Searches all events together, so a command's output can't slip through in one that the checks
  // above don't look at.
  expect(JSON.stringify(turn.events)).not.toContain('a secret text');
});

test('a command of a sub-agent that is told as ended after the sub-agent itself doesn’t wake it', async () => {
  scripted();
  const turn = await liveTurn();
  const { begins, completed } = turnFrames('thread-1', 'server-1');
  const child = turnFrames('k', 'server-k');
  const command = { id: 'c1', type: 'commandExecution', command: 'sleep 100', cwd: '/p' };
  // `rootTurnId` ties the child's turn to the one in the window, as the child has a thread and a
  // turn id of its own.
  const begun = { id: 'server-k', status: 'inProgress', rootTurnId: 'server-1' };
  server.say(
    begins({ id: 's1', type: 'collabAgentToolCall', tool: 'spawnAgent', receiverThreadIds: ['k'] }),
    { method: 'turn/started', params: { threadId: 'k', turn: begun } },
    child.begins(command),
    child.completed('interrupted'),
    child.ends({ ...command, status: 'declined' }),
    completed(),
  );
  await turn.over;
  // Heartbeats are left out, as only changes of state matter here. The command's end comes after
  // the child's and must not bring a second `running`.
  const changes = turn.ofType('subagent').filter(({ heartbeat }) => !heartbeat);
  expect(changes.map(({ status }) => status)).toEqual(['running', 'stopped']);
});

test('the window hears which failed tests passed later, by whichever tool and filter, and that a look has spoiled nothing', async () => {
  scripted();
  const turn = await liveTurn();
  const { begins, ends, completed } = turnFrames('thread-1', 'server-1');
  // The exit code of a pipe is that of its last command, so `tail` hides the failed tests behind a
  // 0. Only the output, with `# fail 1`, tells that the run failed.
  const line = "/bin/bash -lc 'npm test 2>&1 | tail -40'";
  const first = { id: 'c1', type: 'commandExecution', command: line, cwd: '/p' };
  const look = { ...first, id: 'c0', command: "/bin/bash -lc 'cat NOTES.TXT TODO.TXT'" };
  const argv = ['-c', "npm test | grep -E '^# (pass|fail)'"];
  const input = { executable: '/bin/bash', argv, cwd: '/p' };
  const own = { id: 'c2', type: 'dynamicToolCall', tool: 'varnolt_command', arguments: input };
  const answer = { ok: true, started: true, outcome: 'SUCCEEDED', value: { stdout: '# pass 6\n# fail 0\n' } };
  server.say(
    begins(look),
    ends({ ...look, exitCode: 1, aggregatedOutput: 'cat: TODO.TXT: No such file or directory\n' }),
    begins(first),
    ends({ ...first, exitCode: 0, aggregatedOutput: '# pass 5\n# fail 1\n' }),
    begins(own),
    ends({ ...own, success: true, contentItems: [{ type: 'inputText', text: JSON.stringify(answer) }] }),
    completed(),
  );
  await turn.over;
  // The look `c0` failed for a missing file and is made good at once. `c1` failed despite its exit
  // code 0. `c2` came by another tool and another filter, yet it is the same `npm test`, and with
  // `# fail 0` it makes `c1` good.
  expect(turn.ofType('tool_done')).toMatchObject([
    { ok: false, madeGood: ['c0'] },
    { ok: false },
    { ok: true, madeGood: ['c1'] },
  ]);
});

test('a test run that the person’s Stop cuts off has not failed', async () => {
  const seen: unknown[] = [];
  server = scriptedServer({
    'turn/start': () => running('server-1'),
    'turn/interrupt': () => ({ result: {} }),
  });
  const evidence: TurnEvidence = {
    noteWebStep: () => undefined,
    watchRun: async () => undefined,
    rememberStepPastDoor: () => undefined,
    subAgentTaskWord: (turn) => void seen.push(stepsOf(turn).trace()),
  };
  engine = engineOn(server.launch, { evidence });
  const turn = await liveTurn();
  const { begins, ends, completed } = turnFrames('thread-1', 'server-1');
  const run = { id: 'c1', type: 'commandExecution', command: 'npm test', cwd: '/p' };
  server.say(begins(run));
  // The command must have begun before the stop, or there would be no run to cut off.
  await expect.poll(() => turn.ofType('tool')).toHaveLength(1);
  engine.call('codex:stop', { id: turn.id });
  // The run ends as failed only because of the stop, so its outcome must be `UNKNOWN`. The start
  // of a sub-agent serves as a probe: it makes the engine call `subAgentTaskWord`, where the test
  // reads the steps.
  server.say(
    ends({ ...run, status: 'failed', exitCode: -1 }),
    ends({ id: 's1', type: 'collabAgentToolCall', tool: 'spawnAgent', receiverThreadIds: ['child'] }),
    completed('interrupted'),
  );
  await turn.over;
  expect(seen).toMatchObject([{ steps: [{ runClass: 'TEST', outcome: 'UNKNOWN' }] }]);
});

test('what a turn did is written down where the guards read it', async () => {
  const seen: unknown[] = [];
  const evidence: TurnEvidence = {
    noteWebStep: (_fields, input) => void seen.push(input),
    watchRun: async () => undefined,
    rememberStepPastDoor: ({ requestId }) => seen.push(requestId),
    subAgentTaskWord: (turn) => void seen.push(stepsOf(turn).trace(), readMapOf(turn).compactions()),
  };
  server = scriptedServer({ 'turn/start': () => running('server-1') });
  engine = engineOn(server.launch, { evidence });
  const turn = await liveTurn();
  const { ends, completed } = turnFrames('thread-1', 'server-1');
  const answering = (answer: object) => [{ type: 'inputText', text: JSON.stringify(answer) }];
  const edit = { type: 'dynamicToolCall', tool: 'varnolt_file_edit', arguments: { path: '/p/a' } };
  // The sub-agent comes last on purpose, since its start is the moment when the steps are read;
  // anything said behind it would be missing from them.
  server.say(
    ends({ id: 'c1', type: 'commandExecution', command: 'npm test', cwd: 'file:///p', exitCode: 1 }),
    ends({ id: 'a1', type: 'agentMessage', text: 'Cause: a typo. Evidence: line 3.' }),
    ends({ id: 'f1', type: 'fileChange', changes: [{ path: '/p/a', kind: { type: 'add' }, diff: 'x' }] }),
    ends({ id: 'm1', type: 'mcpToolCall', server: 'notes', tool: 'read', arguments: {} }),
    ends({ id: 'w1', type: 'webSearch', query: '', action: { query: 'weather' } }),
    ends({ id: 'd1', ...edit, contentItems: answering({ ok: false, code: 'HELD' }) }),
    ends({ id: 'd2', ...edit, contentItems: answering({ ok: true }) }),
    ends({ id: 'k1', type: 'contextCompaction' }),
    ends({ id: 's1', type: 'collabAgentToolCall', tool: 'spawnAgent', receiverThreadIds: ['child'] }),
    completed(),
  );
  await turn.over;
  // A new file counts as a write and a changed one as an edit. The two edits differ only in their
  // answers: the one with the code `HELD` is no failure of the tool but a step that a door held.
  const steps = [
    { toolRef: 'TOOL-ENGINE-COMMAND', outcome: 'FAILED', runClass: 'TEST' },
    { toolRef: 'TOOL-ENGINE-WRITE', outcome: 'SUCCEEDED' },
    { toolRef: 'TOOL-ENGINE-OTHER', outcome: 'SUCCEEDED' },
    { toolRef: 'TOOL-ENGINE-WEB-SEARCH', sourceWord: 'OFFICIAL' },
    { toolRef: 'TOOL-ENGINE-EDIT', outcome: 'HELD_BY_DOOR' },
    { toolRef: 'TOOL-ENGINE-EDIT', outcome: 'SUCCEEDED' },
  ];
  // In the order of arrival: the tool server's call under the column and item id, the search,
  // whose words are taken from `action` as its own query is empty, then the trace and the one
  // compaction. The message with the cause stands behind one step, hence the mark 1.
  expect(seen).toMatchObject([
    'codex-1-m1',
    { query: 'weather', url: '' },
    { steps, rootCauseMarks: [1] },
    1,
  ]);
});
