/*
 * Plays whole conversations through the queue with a fake engine and chat files in a temporary
 * folder, and checks what the engine is given, what the chat holds and what the person is still
 * shown. A test submits, waits for `settled()` and then speaks for the engine with
 * `turnConfirmed`, `injectAck`, `injectRecall`, `injectMiss` and `run.end`, using the ids it reads
 * from `engine.started` and `engine.injected`. A restart is `vi.resetModules()` followed by
 * `openRun(dir)` on the same folder, so the new run knows only what the old one left on disk.
 */
import { writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { problemOf } from '../../../shared/outbox-problem.ts';
import { t } from '../../core/i18n.ts';
import { openRun, type Run, settled } from './testing/outbox-run-fixture.ts';

let dir: string;
let run: Run;
beforeEach(async () => {
  dir = tempFolder();
  // The queue keeps its state in modules. Dropping them from the cache gives each test a queue
  // that remembers nothing of the one before.
  vi.resetModules();
  run = await openRun(dir);
});

/**
 * `sourceQids` names the messages that an answer covers. They equal the `cid` of the questions,
 * which is how the two are matched in the chat.
 */
const answered = (text: string, ...sourceQids: string[]) => ({ role: 'bot', text, sourceQids });
const asked = (cid: string, text: string) => ({ role: 'user', cid, text });

test('a second message joins the running turn, and one answer covers both', async () => {
  const { outbox, engine, events } = run;
  const first = run.submit('count the files');
  await settled();
  const [turn] = engine.started;
  expect(turn).toMatchObject({ qid: first, text: 'count the files' });
  outbox.turnConfirmed('claude', turn?.appTurnId ?? '', { claudeSessionId: 's1' });

  const second = run.submit('and the folders');
  // Read without waiting: a message for a running turn is injected within `submit` itself.
  const [frame] = engine.injected;
  expect(frame).toMatchObject({ text: 'and the folders', userSource: { messageRef: second } });
  outbox.injectAck('claude', turn?.appTurnId ?? '', frame?.attemptId ?? '');
  // The engine reports which injected attempts its answer covers. That puts `second` beside
  // `first` in the answer's `sourceQids`.
  run.end(turn, { clean: true, answer: '3 and 2', answeredAttempts: [frame?.attemptId ?? ''] });
  await settled();

  expect(run.chat()).toEqual([
    asked(first, 'count the files'),
    asked(second, 'and the folders'),
    answered('3 and 2', first, second),
  ]);
  expect(run.shown()).toEqual([]);
  expect(engine.started).toHaveLength(1);
  expect(run.chatStore.getChatMeta('claude', 'c1')?.sessionId).toBe('s1');
  const told = events.filter(({ kind }) => kind);
  // Revisions must run 1, 2, 3 without a gap. Events without a `kind` are left out, as they are
  // not the queue's own.
  expect(told.map(({ rev }) => rev)).toEqual(told.map((_, index) => index + 1));
});

test('a message that waits in a new chat is found in its project, also by a page that was loaded anew', async () => {
  // With the engine busy no turn starts, so the chat has no lines yet and the list must take title
  // and project from the waiting message.
  run.engine.isBusy = true;
  run.submit('count the files', { project: '/shop' });
  await settled();
  expect(run.chat()).toEqual([]);
  expect(run.chatStore.listChats('claude')).toMatchObject({
    chats: [{ title: 'count the files', project: '/shop' }],
  });
});

test('what the turn did not answer goes out again, with its question in the chat once', async () => {
  const { outbox, engine } = run;
  const first = run.submit('one');
  await settled();
  const turnId = engine.started[0]?.appTurnId ?? '';
  outbox.turnConfirmed('claude', turnId);
  // Three fates for three joined messages: the first is acknowledged and answered, the second
  // acknowledged and then recalled, the third never acknowledged.
  const [taken, recalled, unseen] = ['two', 'three', 'four'].map((text) => run.submit(text));
  await settled();
  const ids = engine.injected.map((frame) => frame.attemptId);
  for (const id of ids.slice(0, 2)) outbox.injectAck('claude', turnId, id);
  outbox.injectRecall('claude', turnId, ids[1] ?? '');
  // `foreign` is an attempt the queue never gave out. It must add nothing to the messages that the
  // answer covers.
  run.end(engine.started[0], { clean: true, answer: 'done', answeredAttempts: [ids[0] ?? '', 'foreign'] });
  expect(run.chat()).toEqual([
    asked(first, 'one'),
    asked(taken ?? '', 'two'),
    answered('done', first, taken ?? ''),
  ]);

  await settled();
  expect(engine.started[1]).toMatchObject({ qid: recalled });
  outbox.turnConfirmed('claude', engine.started[1]?.appTurnId ?? '');
  run.end(engine.started[1], { clean: true, answer: 'three done' });
  await settled();
  // An answer of blanks counts as none: the question enters the chat alone, and the window gets
  // `turnEmpty`.
  run.end(engine.started[2], { clean: true, answer: ' \n' });
  expect(run.chat().slice(3)).toEqual([
    asked(recalled ?? '', 'three'),
    answered('three done', recalled ?? ''),
    asked(unseen ?? '', 'four'),
  ]);
  expect(run.events.at(-3)).toMatchObject({ kind: 'turnEmpty' });
  expect(run.shown()).toEqual([]);
});

test('a message that joins the same turn twice stands in the chat once', async () => {
  const { outbox, engine } = run;
  const first = run.submit('one');
  await settled();
  const turnId = engine.started[0]?.appTurnId ?? '';
  const second = run.submit('two');
  outbox.injectAck('claude', turnId, engine.injected[0]?.attemptId ?? '');
  // The recall undoes the acknowledgement, so the message leaves the chat again until another
  // attempt is heard.
  outbox.injectRecall('claude', turnId, engine.injected[0]?.attemptId ?? '');
  expect(run.chat()).toEqual([asked(first, 'one')]);
  outbox.kick('claude', 'c1');
  await settled();
  const again = engine.injected[1]?.attemptId ?? '';
  // A late miss for the first attempt arrives while the second is under way. Attempts have their
  // own ids, so it must not disturb the newer one.
  outbox.injectMiss('claude', turnId, engine.injected[0]?.attemptId ?? '');
  outbox.injectAck('claude', turnId, again);
  run.end(engine.started[0], { clean: true, answer: 'both', answeredAttempts: [again] });
  expect(run.chat()).toEqual([asked(first, 'one'), asked(second, 'two'), answered('both', first, second)]);
});

test('what the agent had heard when an error ended its work goes on with it, and what it had not goes by itself', async () => {
  const { outbox, engine } = run;
  const first = run.submit('one');
  await settled();
  const [heard = '', unheard] = ['two', 'three'].map((text) => run.submit(text));
  await settled();
  const [turn] = engine.started;
  // Only the first injected message is acknowledged. It shares the fate of the failed turn, while
  // the other one, which the agent never confirmed, gets a turn of its own.
  outbox.injectAck('claude', turn?.appTurnId ?? '', engine.injected[0]?.attemptId ?? '');
  run.end(turn, { clean: false, answer: 'half' });
  await settled();
  expect(engine.started.map(({ qid }) => qid)).toEqual([first, unheard]);
  run.end(engine.started[1], { clean: true, answer: 'three done' });
  const failed = { state: 'failed', hold: null, reason: 'turnFailed' };
  expect(run.shown()).toEqual([
    { text: 'one', ...failed },
    { text: 'two', ...failed },
  ]);

  outbox.decide('claude', first, 'resend');
  await settled();
  // Resending the first message starts one turn, not two: the message heard with it is injected
  // into that turn again.
  expect(engine.started.slice(2).map(({ qid }) => qid)).toEqual([first]);
  expect(engine.injected.at(-1)).toMatchObject({ text: expect.stringMatching(/^\[App: .* redo/) });
  outbox.injectAck('claude', engine.started[2]?.appTurnId ?? '', engine.injected.at(-1)?.attemptId ?? '');
  // It already stood in the chat from the first try, and hearing it again must not write it twice.
  expect(run.chat().filter(({ cid }) => cid === heard)).toHaveLength(1);
});

test('a stop ends the turn with everything in it, an error leaves the message to the person', async () => {
  const { outbox, engine } = run;
  const first = run.submit('one');
  const second = run.submit('two');
  await settled();
  outbox.injectAck('claude', engine.started[0]?.appTurnId ?? '', engine.injected[0]?.attemptId ?? '');
  // The same end without `stopped` would leave both messages failed and waiting for a decision. A
  // stop closes them, and nothing is shown any more.
  run.end(engine.started[0], { clean: false, stopped: true, answer: 'half' });
  await settled();
  expect(engine.started).toHaveLength(1);
  expect(run.chat().slice(1)).toEqual([asked(second, 'two'), { ...answered('half', first), cut: 'stopped' }]);
  expect(run.shown()).toEqual([]);

  const third = run.submit('three');
  await settled();
  run.end(engine.started[1], { clean: false, answer: 'broke' });
  await settled();
  expect(run.shown()).toEqual([{ text: 'three', state: 'failed', hold: null, reason: 'turnFailed' }]);
  // The id exists, but under another agent, and is therefore treated as unknown.
  expect(outbox.decide('codex', third, 'resend')).toEqual({ ok: false, error: 'unknown' });
  const news = ['The studio is open'];
  const choice = { model: 'chosen-since', effort: 'low', sandbox: 'full', news };
  expect(outbox.decide('claude', third, 'resend', choice)).toEqual({ ok: true });
  await settled();
  expect(engine.started[2]).toMatchObject({ settings: { model: 'chosen-since', effort: 'low' } });
  // A choice made at the resend can replace model and effort only. The sandbox sent along with it
  // must not widen the rights of the message.
  expect(engine.started[2]).not.toMatchObject({ settings: { sandbox: 'full' } });
  expect(engine.started[2]).toMatchObject({ text: expect.stringMatching(/> The studio is open\n\nthree$/) });
  run.end(engine.started[2], { clean: true, answer: 'whole' });
  // The broken answer stays in the chat beside the whole one, and the question is not repeated
  // between them.
  expect(run.chat().slice(3)).toEqual([
    asked(third, 'three'),
    { ...answered('broke', third), cut: 'failed' },
    answered('whole', third),
  ]);
  // Once answered, a message is final and can no longer be sent again.
  expect(outbox.decide('claude', third, 'resend')).toEqual({ ok: false, error: 'state' });
});

test('what the agent is told at a second try it is told at the third, too', async () => {
  const { outbox, engine } = run;
  const qid = run.submit('one');
  // Each round fails the turn and resends with other news. The last round brings an empty list,
  // which must not erase what the earlier two told.
  for (const news of [['The rules'], ['See the rules above'], []]) {
    await settled();
    run.end(engine.started.at(-1), { clean: false, answer: '' });
    await settled();
    expect(outbox.decide('claude', qid, 'resend', { news })).toEqual({ ok: true });
  }
  await settled();
  expect(engine.started.at(-1)?.text).toMatch(/> The rules\n\n> See the rules above\n\none$/);
});

/** No person writes within the millisecond in which an agent fails. */
async function nextMoment(): Promise<void> {
  // Waits for the clock to move on, so that what follows has a later timestamp than the failure.
  // With equal ones the order of the two would be undecided.
  const now = Date.now();
  await vi.waitUntil(() => Date.now() > now, { interval: 1 });
}

test.each(['a failure', 'a restart'])(
  'after %s the person is asked about the work until they go on with another message',
  async (end) => {
    // Replays the state events and keeps the last one for each text, so a question that was closed
    // later no longer counts. It works by text because the messages in this test all differ.
    const openQuestions = () => {
      const shown = new Map<string, boolean>();
      for (const event of run.events)
        if (event.kind === 'state') shown.set(event.rec.text, problemOf(event.rec, t) !== undefined);
      return [...shown].flatMap(([text, asks]) => (asks ? text : []));
    };
    run.submit('raise the prices');
    await settled();
    run.submit('by 5 %');
    await settled();
    await nextMoment();
    if (end === 'a restart') {
      vi.resetModules();
      run = await openRun(dir);
      const answer = run.outbox.attach(run.page, 'claude', 'c1', 'w1', {});
      const waits = t('queue.continue');
      // After a restart both messages, the running one and the one that had joined it, offer to
      // continue the work.
      expect(answer.ok && answer.records.map((rec) => problemOf(rec, t)?.resend)).toEqual([waits, waits]);
    } else {
      run.end(run.engine.started[0], { clean: false, answer: 'half' });
      await settled();
      await nextMoment();
      // It had joined the work, and goes by itself: nobody has gone on yet.
      run.end(run.engine.started.at(-1), { clean: true, answer: 'By 5 %.' });
      expect(openQuestions()).toEqual(['raise the prices']);
    }
    // A new message by the person is what closes the older question; no decision about the failed
    // message itself is made here.
    const next = run.submit('go on');
    await settled();
    expect(openQuestions()).toEqual([]);
    run.end(run.engine.started.at(-1), { clean: false, answer: 'Half' });
    // The follow-up fails as well. Nobody has finished the work then, and the first message asks
    // again.
    expect(openQuestions()).toContain('raise the prices');
    run.outbox.decide('claude', next, 'resend');
    await settled();
    run.end(run.engine.started.at(-1), { clean: true, answer: 'Done.' });
    expect(openQuestions()).toEqual([]);
    // The closed questions must also stay closed when the state is read back from disk.
    vi.resetModules();
    run = await openRun(dir);
    expect(run.outbox.listOpen().map((rec) => problemOf(rec, t))).toEqual([]);
  },
);

test('a scheduled task that runs after a failure leaves the person asked: they have not gone on', async () => {
  const failed = run.submit('raise the prices');
  await settled();
  run.end(run.engine.started[0], { clean: false, answer: 'half' });
  await nextMoment();
  const task = { agent: 'claude', chatId: 'c1', instanceId: 'w1', text: 'task' };
  // The payload looks like a typed message, so the request id `timed-1` is what tells the task
  // apart.
  run.outbox.submit('timed-1', task, run.page);
  await settled();
  run.end(run.engine.started[1], { clean: true, answer: 'Done.' });
  const answer = run.outbox.attach(run.page, 'claude', 'c1', 'w1', {});
  const asked = answer.ok && answer.records.filter((rec) => problemOf(rec, t));
  expect(asked).toMatchObject([{ qid: failed }]);
  // By these the list of chats marks the one that waits for the person.
  expect(run.outbox.listOpen()).toMatchObject([{ qid: failed }]);
});

test('whoever sends what waited behind cut-off work has gone on, too', async () => {
  run.submit('raise the prices');
  await settled();
  // The engine takes nothing into its running turn, so the second message stays queued behind the
  // first.
  run.engine.inject = () => ({ ok: false, reason: 'notReady' });
  const waiting = run.submit('then list them');
  await settled();
  vi.resetModules();
  run = await openRun(dir);
  // The two differ after the restart: the message whose turn was running has a reason and needs a
  // decision, the waiting one is merely held.
  expect(run.shown()).toMatchObject([{ reason: 'restart' }, { hold: 'restart' }]);
  run.outbox.decide('claude', waiting, 'resend');
  await settled();
  run.end(run.engine.started[0], { clean: true, answer: '5, 7' });
  const answer = run.outbox.attach(run.page, 'claude', 'c1', 'w1', {});
  // One record is still attached, the cut-off message, but it no longer asks for anything.
  expect(answer.ok && answer.records.map((rec) => problemOf(rec, t))).toEqual([undefined]);
});

test('an old message that is sent again after later ones were answered is no new order', async () => {
  const { engine, outbox } = run;
  const old = run.submit('raise all prices by 10 %');
  await settled();
  run.end(engine.started[0], { clean: false, answer: 'Half of them' });
  // Written after the failure and answered, so it overrules the old message that is resent next.
  run.submit('go on, but by 5 %');
  await settled();
  run.end(engine.started[1], { clean: true, answer: 'Done.' });
  outbox.decide('claude', old, 'resend');
  await settled();
  run.end(engine.started[2], { clean: false, answer: 'Half' });
  const last = run.submit('and the shipping');
  await settled();
  run.end(engine.started[3], { clean: false, answer: 'Half' });
  outbox.decide('claude', last, 'resend');
  await settled();
  // The third start carries the note that a later order holds, because `go on, but by 5 %` was
  // answered in between. The fifth carries the plain interruption note: nothing newer than the
  // shipping message had been answered. Resending the old message did not make it the newest.
  expect(engine.started.map(({ text }) => text)).toEqual([
    'raise all prices by 10 %',
    'go on, but by 5 %',
    expect.stringMatching(/^\[App: sent again\] .*the later one holds\.\n\nraise all prices by 10 %$/),
    'and the shipping',
    expect.stringMatching(/^\[App: interrupted\] .*finished steps\.\n\nand the shipping$/),
  ]);
});

// The pattern is what the agent must hear at the resend: a note in front of the words if a step
// had been taken, and the bare words if not.
test.each([
  ['after a step', true, /^\[App: interrupted\] An error .*\n\nraise the prices$/],
  ['before anything was done', false, /^raise the prices$/],
])('a message whose turn failed %s is sent again as what it is', async (_when, hasActed, heard) => {
  const qid = run.submit('raise the prices');
  await settled();
  const appTurnId = run.engine.started[0]?.appTurnId ?? '';
  const step = { type: 'tool', toolId: '1', label: 'Edits prices.csv', actKind: 'edit' };
  // Noted in the draft before the turn ends, since that is where the queue can learn that the
  // agent had begun to act.
  if (hasActed) run.turnDraft.noteStep({ agent: 'claude', chatId: 'c1', appTurnId, qid }, step);
  run.end(run.engine.started[0], { clean: false });
  // The second try fails before its first step, and the later ones hear the same, also after a restart.
  for (const restarts of [false, false, true]) {
    if (restarts) {
      vi.resetModules();
      run = await openRun(dir);
      expect(run.shown()).toMatchObject([{ state: 'failed' }]);
    }
    run.outbox.decide('claude', qid, 'resend');
    await settled();
    const again = run.engine.started.at(-1);
    expect(again?.text).toMatch(heard);
    run.end(again, { clean: false });
  }
});

test('what no agent had heard when another message failed is a plain order after restarts, too', async () => {
  const { engine } = run;
  run.submit('raise the prices');
  await settled();
  const waiting = run.submit('and the fees');
  // Set after the message was offered to the running turn but before that turn fails. Otherwise
  // the unheard message would start by itself at once.
  engine.isBusy = true;
  run.end(engine.started[0], { clean: false, answer: 'Half' });
  await settled();
  // Two restarts, because the second run reads what the first one wrote on opening; the knowledge
  // that nobody heard the message must survive that, too.
  for (const _ of [1, 2]) {
    vi.resetModules();
    run = await openRun(dir);
    run.shown();
  }
  run.outbox.decide('claude', waiting, 'resend');
  await settled();
  expect(run.engine.started).toMatchObject([{ text: 'and the fees' }]);
});

test('it still is no new order after a restart, which found it waiting to be sent again', async () => {
  const old = run.submit('raise all prices by 10 %');
  await settled();
  run.end(run.engine.started[0], { clean: false, answer: 'Half of them' });
  run.submit('go on, but by 5 %');
  await settled();
  run.end(run.engine.started[1], { clean: true, answer: 'Done.' });
  // Keeps the resent message in the queue, so that the restart finds it waiting and not running.
  run.engine.isBusy = true;
  run.outbox.decide('claude', old, 'resend');
  await settled();
  vi.resetModules();
  run = await openRun(dir);
  expect(run.shown()).toMatchObject([{ state: 'queued', hold: 'restart' }]);
  run.outbox.decide('claude', old, 'resend');
  await settled();
  expect(run.engine.started).toMatchObject([{ text: expect.stringMatching(/^\[App: sent again\] /) }]);
});

test('a refused start says why and leaves no question behind', async () => {
  const { outbox, engine } = run;
  // Two groups: a plain refusal, a missing reason and a thrown error leave the message queued,
  // while bad settings or a bad attachment make it fail. Without a reason `startFailed` is shown,
  // and a rejected promise shows the message of its error.
  for (const [refusal, shown] of [
    [async () => ({ ok: false, reason: 'refused' }), { state: 'queued', reason: 'refused' }],
    [async () => ({ ok: false }), { state: 'queued', reason: 'startFailed' }],
    [() => Promise.reject(new Error('ENGINE_CAGE_PATH')), { state: 'queued', reason: 'ENGINE_CAGE_PATH' }],
    [async () => ({ ok: false, reason: 'settings' }), { state: 'failed', reason: 'settings' }],
    [
      async () => ({ ok: false, reason: 'attachment:a.png' }),
      { state: 'failed', reason: 'attachment:a.png' },
    ],
  ] as const) {
    engine.start = refusal;
    const qid = run.submit('hello');
    await settled();
    expect(run.shown()).toEqual([{ text: 'hello', hold: null, ...shown }]);
    expect(run.chat()).toEqual([]);
    // Cleared away before the next case, so that `shown()` holds one message in each round.
    expect(outbox.decide('claude', qid, 'discard')).toEqual({ ok: true });
    await settled();
  }
  // The window is told of a start only when the engine has accepted it, and none was accepted
  // here.
  expect(run.events.some(({ kind }) => kind === 'turnStarted')).toBe(false);
});

test('a message that can never start does not hold up the ones behind it', async () => {
  const { engine } = run;
  // The start being asked about is already counted, so the first is refused with a length of 1 and
  // the second accepted with 2.
  engine.start = async () => ({ ok: engine.started.length > 1, reason: 'attachment' });
  // Busy until both messages are queued, which makes the second one wait behind the picture.
  engine.isBusy = true;
  run.submit('a picture too big');
  run.submit('hello');
  engine.isBusy = false;
  run.outbox.kick('claude', 'c1');
  await settled();
  expect(engine.started.map(({ text }) => text)).toEqual(['a picture too big', 'hello']);
});

test('an answer that is stopped before its first word leaves the stop in the chat', async () => {
  const qid = run.submit('hello');
  await settled();
  run.end(run.engine.started[0], { clean: false, stopped: true, answer: '' });
  // Unlike a clean end without words, a stop writes an empty answer, because its `cut` is what the
  // person should see.
  expect(run.chat()).toEqual([asked(qid, 'hello'), { ...answered('', qid), cut: 'stopped' }]);
});

test('a stop while the start is prepared discards the message for good', async () => {
  const { engine } = run;
  engine.start = async () => {
    // The stop arrives while the start is still pending, and only afterwards does the start answer
    // that it was refused. That refusal must not put the message back into the queue.
    run.end(engine.started[0], { clean: false, stopped: true, answer: '' });
    return { ok: false, reason: 'stopped' };
  };
  run.submit('hello');
  await settled();
  expect(engine.started).toHaveLength(1);
  expect(run.shown()).toEqual([]);
  expect(run.chat()).toEqual([]);
});

// The columns are how the turn ended, how many milliseconds pass after the disk has room again,
// and what is shown after the restart. With 0 no retry timer gets its turn, so closing has to
// write the outcome.
test.each([
  ['was stopped', { stopped: true }, 60_000, []],
  ['was stopped just before the quit', { stopped: true }, 0, []],
  ['failed', {}, 60_000, [{ state: 'failed' }]],
])(
  'work that %s on a full disk does not go on by itself after a restart, once there was room',
  async (_how, report, withRoom, left) => {
    // Only `setTimeout` is faked, so the test can run through the retries at once while promises
    // and dates go on as usual.
    vi.useFakeTimers({ toFake: ['setTimeout'] });
    onTestFinished(() => void vi.useRealTimers());
    run.submit('delete the old photos');
    await settled();
    const [turn] = run.engine.started;
    run.outbox.turnConfirmed('claude', turn?.appTurnId ?? '');
    run.fails.queue = true;
    run.end(turn, { clean: false, ...report });
    // An hour with the disk full lets the retries run for long without success before room is
    // made.
    vi.advanceTimersByTime(3_600_000);
    run.fails.queue = false;
    vi.advanceTimersByTime(withRoom);
    run.outbox.close();

    vi.resetModules();
    run = await openRun(dir);
    // The widest rights are given on purpose: even with them the finished work must not start
    // again by itself.
    run.perm.claude = 'auto';
    expect(run.shown('c1', { mode: 'full' })).toMatchObject(left);
    await settled();
    expect(run.engine.started).toEqual([]);
  },
);

test('words said into the work on a full disk stand in the chat once there is room', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  run.submit('count the files');
  await settled();
  const { appTurnId = '' } = run.engine.started[0] ?? {};
  run.outbox.turnConfirmed('claude', appTurnId);
  const heard = run.submit('and the folders');
  // Only the chat files fail here. The queue can still record that the agent heard the message,
  // but the chat cannot show it yet.
  run.fails.chats = true;
  run.outbox.injectAck('claude', appTurnId, run.engine.injected[0]?.attemptId ?? '');
  vi.advanceTimersByTime(3_600_000);
  // The joined message is held as `save` while its line is missing from the chat. The empty object
  // matches the running message whatever its fields are.
  expect(run.shown()).toMatchObject([{}, { hold: 'save' }]);
  run.fails.chats = false;
  vi.advanceTimersByTime(60_000);
  expect(run.chat()).toContainEqual(asked(heard, 'and the folders'));
  expect(run.shown()).toMatchObject([{}, { hold: null }]);
});

test('a turn that is over before its start answers never marks the window busy', async () => {
  const { engine, events } = run;
  // The turn ends inside the start, before `ok: true` is returned. Announcing the start afterwards
  // would mark a window busy for a turn that never ends again.
  engine.start = async () => {
    run.end(engine.started[0], { clean: true, answer: 'quick' });
    return { ok: true };
  };
  run.submit('hello');
  await settled();
  expect(run.chat()).toHaveLength(2);
  expect(events.some(({ kind }) => kind === 'turnStarted')).toBe(false);
});

test('a quit cuts the turn off as a crash would, and nothing starts in its place', async () => {
  const { engine, outbox } = run;
  run.submit('running');
  await settled();
  engine.inject = () => ({ ok: false, reason: 'noAck' });
  run.submit('waiting');
  // Closing comes before the end of the turn. That makes the cut `died` instead of `failed`, and
  // keeps the waiting message from being started.
  outbox.close();
  run.end(engine.started[0], { clean: false, answer: 'half' });
  await settled();
  expect(engine.started).toHaveLength(1);
  expect(run.chat().at(-1)).toMatchObject({ text: 'half', cut: 'died' });
  vi.resetModules();
  run = await openRun(dir);
  // The interrupted message needs a decision, as its work may be half done. The other was never
  // heard and is just held until the person sends it.
  expect(run.shown()).toMatchObject([
    { text: 'running', state: 'needs_decision', reason: 'restart' },
    { text: 'waiting', state: 'queued', hold: 'restart' },
  ]);
});

test.each(['discard', 'resend'])(
  'the end of cut off work is told once in each run, after %s',
  async (word) => {
    const qid = run.submit('raise the prices');
    await settled();
    run.outbox.close();
    run.end(run.engine.started[0], { clean: false, answer: 'half' });
    vi.resetModules();
    // Declared outside the runs, so it gathers the reports of all of them and shows in which run
    // each was made.
    const over: object[] = [];
    const openAgain = () => openRun(dir, { onCutOffOver: (messages) => void over.push(messages) });
    run = await openAgain();
    run.shown();
    // The same button pressed twice: the second decision must not report the end again.
    for (const _press of [1, 2]) run.outbox.decide('claude', qid, word);
    // A discard starts no turn, so a new message is sent to give the `run.end` below a turn to
    // end.
    if (word === 'discard') run.submit('list them');
    await settled();
    run.end(run.engine.started[0], { clean: true, answer: 'Done.' });
    expect(over).toEqual([{ agent: 'claude', chatId: 'c1', qids: [qid], instanceId: 'w1', wc: run.page }]);

    // The question about it may have been closed, or had no column to stand in.
    vi.resetModules();
    run = await openAgain();
    // Attaching twice in the new run adds one report, not two. The list of ids is matched loosely
    // because other messages may be named with it.
    for (const _time of [1, 2]) run.shown();
    expect(over.slice(1)).toMatchObject([{ qids: expect.arrayContaining([qid]), wc: run.page }]);
  },
);

// Each agent has its own name for the native conversation id, both when the turn is confirmed and
// in the chat's metadata.
test.each([
  ['claude', { claudeSessionId: 's1' }, { sessionId: 's1' }],
  ['codex', { codexThreadId: 't1' }, { threadId: 't1' }],
] as const)(
  '%s, killed in its steps before a first word, goes on in the same conversation',
  async (agent, native, meta) => {
    const qid = run.submit('raise the prices', { agent });
    await settled();
    const appTurnId = run.engine.started[0]?.appTurnId ?? '';
    run.outbox.turnConfirmed(agent, appTurnId, native);
    const step = { type: 'tool', toolId: '1', label: 'Edits prices.csv', actKind: 'edit' };
    // The only trace of the turn is a step; no word of an answer was ever drafted. The
    // conversation id must be kept all the same.
    run.turnDraft.noteStep({ agent, chatId: 'c1', appTurnId, qid }, step);
    vi.resetModules();
    run = await openRun(dir);
    run.outbox.load();
    expect(run.chatStore.getChatMeta(agent, 'c1')).toMatchObject(meta);
  },
);

test('a message that the agent had heard goes on after a quit with the work it joined; one it had not is unsent', async () => {
  const { engine, outbox } = run;
  run.submit('the bread list');
  await settled();
  const turnId = engine.started[0]?.appTurnId ?? '';
  outbox.turnConfirmed('claude', turnId);
  const heard = run.submit('also eggs');
  run.submit('also milk');
  const [eggs, milk] = engine.injected.map(({ attemptId }) => attemptId);
  outbox.injectAck('claude', turnId, eggs ?? '');
  // From here on the program is quitting. The recall below would normally take the message out of
  // the chat, but now it must leave it there, as the agent did hear it.
  outbox.close();
  // Its program ends with the workspace, and the engine gives back what no answer will cover.
  outbox.injectRecall('claude', turnId, eggs ?? '', 'turnFailed');
  outbox.injectMiss('claude', turnId, milk ?? '');
  run.end(engine.started[0], { clean: false, answer: 'I look.' });
  expect(run.chat()).toContainEqual(asked(heard, 'also eggs'));

  vi.resetModules();
  run = await openRun(dir);
  // Heard messages share the state of the work they joined; the one that was missed is queued as
  // if never sent.
  expect(run.shown()).toMatchObject([
    { text: 'the bread list', state: 'needs_decision', reason: 'restart' },
    { text: 'also eggs', state: 'needs_decision', reason: 'restart' },
    { text: 'also milk', state: 'queued', hold: 'restart' },
  ]);
});

test('when cut-off work goes on, its agent hears a “Go on” again only where a passage is quoted beside it', async () => {
  const bread = run.submit('the bread list');
  await settled();
  run.submit('Go on');
  // The same words as before, but the quote gives them a meaning of their own, so they may not be
  // dropped as a mere repetition.
  run.submit('Go on', { quotes: ['Shall I add the cakes?'] });
  await settled();
  vi.resetModules();
  run = await openRun(dir);
  expect(run.shown()).toHaveLength(3);
  run.outbox.decide('claude', bread, 'resend');
  await settled();
  // Of the two that had joined, a single one is injected again: the one with the quote.
  expect(run.engine.injected.map(({ text }) => text)).toEqual([expect.stringContaining('the cakes')]);
});

test.each(['stop', 'quit'])(
  'after a %s the cut answer shows the steps that the agent had taken',
  async (how) => {
    run.submit('one');
    await settled();
    const [turn] = run.engine.started;
    run.turnDraft.update('claude', 'c1', turn?.appTurnId ?? '', 'I look.');
    // A step is a pair of events with the same `toolId`: one opens it with a label, the other
    // closes it with the result.
    const step = (toolId: string, label: string, end: object) => {
      run.page.send('claude:stream', { id: turn?.appTurnId, toolId, type: 'tool', label });
      run.page.send('claude:stream', { id: turn?.appTurnId, toolId, type: 'tool_done', ...end });
    };
    step('read', 'Read cart.js', { ok: true });
    step('test', 'npm test', { ok: false });
    // Names the failed step that this one made good. In the saved work that step then carries `g:
    // 1` beside its mark of failure.
    step('again', 'npm test | tail', { ok: true, madeGood: ['test'] });
    // A quit differs from a stop in that the queue is closed before the engine reports the end.
    if (how === 'quit') run.outbox.close();
    run.end(turn, { clean: false, stopped: how === 'stop', answer: 'I look.' });
    expect(run.chatStore.readJournalSync('claude', 'c1')?.messages.at(-1)).toMatchObject({
      text: 'I look.',
      work: {
        items: [
          { k: 'note', text: 'I look.' },
          { k: 'step', text: 'Read cart.js' },
          { k: 'step', text: 'npm test', st: 'f', g: 1 },
          { k: 'step', text: 'npm test | tail' },
        ],
      },
    });
  },
);

test.each([
  { how: 'stop', cut: 'stopped' },
  { how: 'quit', cut: 'died' },
  { how: 'failure', cut: 'failed' },
])(
  'work cut off by a $how before a word was said stays in the chat, with what it had changed',
  async ({ how, cut }) => {
    run.submit('make the header green');
    await settled();
    const [turn] = run.engine.started;
    const step = (toolId: string, label: string, actKind: string, end?: object) => {
      // The second word of the label, so `Edits style.css` gives `style.css`.
      const actName = label.split(' ')[1];
      run.page.send('claude:stream', { id: turn?.appTurnId, toolId, type: 'tool', label, actKind, actName });
      // Without `end` the step stays open, as one that was still running when the work was cut
      // off.
      if (end) run.page.send('claude:stream', { id: turn?.appTurnId, toolId, type: 'tool_done', ...end });
    };
    step('a', 'Reads style.css', 'read', { ok: true });
    step('b', 'Edits style.css', 'edit', { ok: true });
    step('c', 'Edits shop.css', 'edit', { ok: false });
    step('d', 'Command: format', 'cmd', { ok: true, changed: 3 });
    step('e', 'Edits links.css', 'edit');
    if (how === 'quit') run.outbox.close();
    run.end(turn, { clean: false, stopped: how === 'stop', answer: '' });
    // All five steps are kept as work, but `done` lists just what took effect: the edit that
    // succeeded and the command with its three changed files. The read changed nothing, one edit
    // failed and the last never finished.
    expect(run.chatStore.readJournalSync('claude', 'c1')?.messages[1]).toMatchObject({
      text: '',
      cut,
      work: { items: { length: 5 } },
      done: ['style.css', t('turnReport.changed', { label: 'Command: format', n: 3 })],
    });
  },
);

test('after a crash the chat shows what the agent did before its first word', async () => {
  run.submit('make the header green');
  await settled();
  const id = run.engine.started[0]?.appTurnId;
  run.page.send('claude:stream', {
    id,
    toolId: 'a',
    type: 'tool',
    label: 'Edits style.css',
    actKind: 'edit',
  });
  // No end and no `close` before it, so this is a crash, and the step must have been kept by then
  // without either.
  vi.resetModules();
  run = await openRun(dir);
  run.outbox.load();
  const [question, answer] = run.chatStore.readJournalSync('claude', 'c1')?.messages ?? [];
  expect(answer).toMatchObject({
    cut: 'died',
    sourceQids: [question?.cid],
    work: { items: [{ k: 'step', text: 'Edits style.css' }] },
  });
});

test('a reloaded window is shown the running turn again', async () => {
  run.submit('hello');
  await settled();
  const id = run.engine.started[0]?.appTurnId;
  run.page.send('claude:stream', { id, type: 'delta', text: 'a' });
  expect(run.outbox.reattach('claude', 'c1', 'w2')).toEqual({ ok: false, reason: 'shown' });
  // What a reload does to the window: both the queue and the replay lose it. The events are
  // emptied next, so the list begins with what is replayed.
  run.outbox.orphanAll();
  run.turnReplay.orphanAll();
  run.events.length = 0;
  expect(run.outbox.reattach('claude', 'c1', 'w2')).toEqual({ ok: true });
  // The new window `w2` gets the turn, while `engineIid` still names `w1`, under which the engine
  // runs it. The words that came before the reload follow in order.
  expect(run.events).toMatchObject([
    { kind: 'turnStarted', appTurnId: id, instanceId: 'w2', engineIid: 'w1', resumed: true },
    { type: 'delta', text: 'a' },
  ]);
  run.end(run.engine.started[0], { clean: true, answer: 'a' });
  expect(run.outbox.reattach('claude', 'c1', 'w2')).toEqual({ ok: false, reason: 'none' });

  run.submit('and then');
  await settled();
  // The turn now ends with no window to show it, so its answer, the last of the four lines, is
  // marked as rescued.
  run.turnReplay.orphanAll();
  run.end(run.engine.started[1], { clean: true, answer: 'b' });
  const lines = run.chatStore.readJournalSync('claude', 'c1')?.messages;
  expect(lines?.map(({ rescued = false }) => rescued)).toEqual([false, false, false, true]);
});

test.each(['end', 'crash'])(
  'after the %s of its turn a message stands where it joined the answer',
  async (how) => {
    run.submit('one');
    await settled();
    const [turn] = run.engine.started;
    // `text` is the passage being written now, and `earlier` holds the finished ones before it.
    const say = (text: string, earlier: string[]) =>
      run.turnDraft.update('claude', 'c1', turn?.appTurnId ?? '', text, { earlier });
    say('I look.', []);
    say('Three files.', ['I look.']);
    say('Three files. And', ['I look.']);
    // The place counts over all passages joined by a blank line: 7 characters, 2 line breaks and
    // 12 more make 21.
    const place = { turnId: turn?.appTurnId, at: 'I look.\n\nThree files.'.length };
    const qid = run.submit('two', { place });
    say('Three files. And a folder.', ['I look.']);
    if (how === 'end') run.end(turn, { clean: true, answer: 'Three files. And a folder.' });
    else {
      // Forces the draft to disk, since the crash that follows would lose whatever was not yet
      // written.
      run.turnDraft.flush();
      vi.resetModules();
      run = await openRun(dir);
      run.shown();
    }
    // The place of 21 falls at the end of `Three files.`, so both passages become notes, the
    // message follows them, and `from` is 12: the answer proper goes on after those characters.
    const answer = run.chatStore.readJournalSync('claude', 'c1')?.messages.find(({ role }) => role === 'bot');
    expect(answer).toMatchObject({
      text: 'Three files. And a folder.',
      work: {
        items: [
          { k: 'note', text: 'I look.' },
          { k: 'note', text: 'Three files.', l: 1 },
          { k: 'user', qid },
        ],
        from: 'Three files.'.length,
      },
    });
  },
);

test('what was said into an answer that a crash cut off stays there when the work is not to go on', async () => {
  const first = run.submit('one');
  await settled();
  const id = run.engine.started[0]?.appTurnId ?? '';
  // Passing the message id lets the draft be tied to its question after the crash, when nothing
  // else is left in memory.
  run.turnDraft.update('claude', 'c1', id, 'I look.', { qid: first });
  const second = run.submit('two');
  run.outbox.injectAck('claude', id, run.engine.injected[0]?.attemptId ?? '');
  run.turnDraft.flush();
  vi.resetModules();
  run = await openRun(dir);
  expect(run.shown()).toHaveLength(2);
  // Discarding ends the questions but removes no history: both messages and the half answer remain
  // in the chat.
  for (const qid of [first, second]) run.outbox.decide('claude', qid, 'discard');
  expect(run.shown()).toEqual([]);
  expect(run.chat()).toEqual([
    asked(first, 'one'),
    asked(second, 'two'),
    { ...answered('I look.', first), cut: 'died' },
  ]);
});

test('while an error waits for the person no queued message starts a turn; then it goes', async () => {
  // Imported here and not at the top, because `vi.resetModules()` gave the run new module
  // instances. A hold set on an older instance would not reach this queue.
  const { setCrashHold } = await import('../../core/crash-hold.ts');
  run.submit('one');
  await settled();
  run.outbox.turnConfirmed('claude', run.engine.started[0]?.appTurnId ?? '');
  const waiting = run.submit('two');
  setCrashHold(true);
  // `two` was never acknowledged, so it needs a turn of its own, and the hold is all that keeps it
  // from starting.
  run.end(run.engine.started[0], { clean: true, answer: 'done' });
  await settled();
  expect(run.engine.started).toHaveLength(1);
  // Lifting the hold must be enough to set the queue going; the test gives no kick.
  setCrashHold(false);
  await settled();
  expect(run.engine.started[1]).toMatchObject({ qid: waiting });
});

test('a chat names the files of its earlier messages and of one that a running turn took in, and no other chat', async () => {
  const { outbox, engine, uploads } = run;
  const file = (name: string) => {
    writeFileSync(join(uploads, name), name);
    return { atts: [{ kind: 'file', name, path: join(uploads, name) }] };
  };
  run.submit('sum it up', file('earlier.csv'));
  await settled();
  run.end(engine.started[0], { clean: true, answer: '3' });
  await settled();
  run.submit('and these', file('now.csv'));
  await settled();
  outbox.turnConfirmed('claude', engine.started[1]?.appTurnId ?? '');
  run.submit('this one too', file('joined.csv'));
  // Sent in another chat, so it starts a turn there instead of joining the one in `c1`, and its
  // file must not be named for `c1`.
  run.submit('mine', { ...file('other.csv'), chatId: 'c2' });
  await settled();
  expect(engine.injected).toHaveLength(1);
  // An older message names its file in a line. What an agent may have written opens nothing: a quote, a text of one line.
  const text = (name: string) => ({ kind: 'text', name, content: `It is stored here: ${uploads}/${name}` });
  const quotes = [`1. Read ${uploads}/codex/x1/plan.csv.`];
  // Written straight into the chat, as a message from an earlier time whose file is known only
  // from the line in its text.
  run.chatStore.appendMessage('claude', 'c3', { role: 'user', attachments: [text('old.csv')], quotes });
  // The same kind of line now arrives through `submit`, together with a quoted path. Neither may
  // open a file, so `c3` names just `old.csv`.
  run.submit('and now', {
    chatId: 'c3',
    atts: [text('no.csv')],
    quotes: quotes.map((said) => ({ text: said })),
  });
  // A file may be listed more than once, so the names are reduced to distinct ones in the order of
  // their first appearance.
  const names = (chatId: string) => [
    ...new Set(outbox.attachedFiles('claude', chatId).map(({ path }) => basename(path))),
  ];
  expect(['c1', 'c2', 'c3'].map(names)).toEqual([
    ['earlier.csv', 'now.csv', 'joined.csv'],
    ['other.csv'],
    ['old.csv'],
  ]);
});
