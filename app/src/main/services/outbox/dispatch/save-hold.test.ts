/*
 * Drives a whole outbox run in a temporary folder while writes to the chats or to the queue are
 * switched off and on through `run.fails`. The tests let a turn or a decision meet the refusal,
 * restore the disk, advance the fake clock so that the retries run, and then compare the queue,
 * the chat and the engine's starts. Counting the starts shows that nothing was sent twice.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { tempFolder } from '../../../../../test/temp-folder.ts';
import { openRun, type Run, settled } from '../testing/outbox-run-fixture.ts';

// A disk that refuses for a while: what a turn did must neither be lost nor done twice.

let dir: string;
let run: Run;
beforeEach(async () => {
  dir = tempFolder();
  // Modules imported dynamically after this get fresh module-level state, such as the map of open
  // turns, so it must come before the run is opened.
  vi.resetModules();
  run = await openRun(dir);
  // Only these two are faked, so promises and other timers still run by themselves while the
  // retries wait for `wait`.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
});
afterEach(() => {
  vi.useRealTimers();
});

const wait = async (seconds: number) => {
  await vi.advanceTimersByTimeAsync(seconds * 1000);
  await settled();
};
const turnId = (n = 0) => run.engine.started[n]?.appTurnId ?? '';
const attempt = (n = 0) => run.engine.injected[n]?.attemptId ?? '';
const states = () => run.shown().map(({ text, state, hold }) => [text, state, hold]);

test('an answer that finds no room is saved later, once, and holds its messages until then', async () => {
  const first = run.submit('one');
  await settled();
  const second = run.submit('two');
  run.outbox.turnConfirmed('claude', turnId());
  run.outbox.injectAck('claude', turnId(), attempt());
  run.fails.chats = true;
  run.end(run.engine.started[0], { clean: true, answer: 'both', answeredAttempts: [attempt()] });
  await settled();
  // The first try to save the answer failed, so the origin and the covered message both got
  // `ansPending` and the hold 'save'.
  expect(states()).toEqual([
    ['one', 'accepted', 'save'],
    ['two', 'accepted', 'save'],
  ]);
  expect(run.outbox.decide('claude', first, 'resend')).toEqual({ ok: false, error: 'state' });
  run.fails.chats = false;
  await wait(1);
  expect(states()).toEqual([]);
  expect(run.chat().at(-1)).toEqual({ role: 'bot', text: 'both', sourceQids: [first, second] });
  // A long wait after the success shows that the retries have ended: two questions and one answer
  // remain, not a second answer.
  await wait(200);
  expect(run.chat()).toHaveLength(3);
  expect(run.events.filter(({ kind }) => kind === 'answerSaved')).toHaveLength(1);
  expect(run.engine.started).toHaveLength(1);
});

test('a question that finds no room is written later, before its message is finished or sent again', async () => {
  run.submit('one');
  await settled();
  run.submit('answered');
  run.submit('recalled');
  await settled();
  run.outbox.turnConfirmed('claude', turnId());
  run.fails.chats = true;
  run.outbox.injectAck('claude', turnId(), attempt(0));
  run.outbox.injectAck('claude', turnId(), attempt(1));
  // The question of 'recalled' is not in the chat yet, so the recall only sets `pendRequeue`; the
  // message goes back to the queue when the hold is cleared.
  run.outbox.injectRecall('claude', turnId(), attempt(1));
  run.fails.chats = false;
  // The question of 'one' was saved before the refusal, so 'one' completes at once, while
  // 'answered' is still held and only gets `pendComplete`.
  run.end(run.engine.started[0], { clean: true, answer: 'done', answeredAttempts: [attempt(0)] });
  await settled();
  expect(states()).toEqual([
    ['answered', 'accepted', 'save'],
    ['recalled', 'accepted', 'save'],
  ]);
  await wait(2);
  expect(run.engine.started.map(({ text }) => text)).toEqual(['one', 'recalled']);
  expect(states()).toEqual([['recalled', 'sent', null]]);
  // 'answered' stands after 'done' because its question was written by a retry, after the answer
  // had been saved.
  expect(run.chat().map(({ text }) => text)).toEqual(['one', 'done', 'answered', 'recalled']);
});

test('an answered message is not sent again while its answer is still on the way to the disk', async () => {
  const first = run.submit('one');
  await settled();
  const second = run.submit('two');
  run.fails.chats = true;
  run.outbox.injectAck('claude', turnId(), attempt());
  run.outbox.turnEnded('claude', turnId(), { clean: true, answer: 'both', answeredAttempts: [attempt()] });
  await wait(1.5);
  run.fails.chats = false;
  await wait(1);
  // The question of 'two' has landed but the answer has not. Its hold is therefore gone, and only
  // `ansPending` keeps the close below from giving it back to the queue.
  expect(run.chat().map(({ text }) => text)).toEqual(['one', 'two']);
  run.outbox.turnClosed('claude', turnId());
  await wait(5);
  expect(run.chat().at(-1)).toEqual({ role: 'bot', text: 'both', sourceQids: [first, second] });
  expect(states()).toEqual([]);
  expect(run.engine.started).toHaveLength(1);
});

test('fates that the queue could not write are written when the disk is back', async () => {
  run.submit('one');
  await settled();
  run.submit('two');
  run.submit('three');
  await settled();
  run.outbox.turnConfirmed('claude', turnId());
  run.outbox.injectAck('claude', turnId(), attempt(0));
  run.fails.queue = true;
  run.end(run.engine.started[0], { clean: true, answer: 'first two', answeredAttempts: [attempt(0)] });
  await settled();
  // The first two are answered but their completion has no line yet, and 'three' joined without
  // being covered, so its return to the queue is waiting too.
  expect(states().map(([, state]) => state)).toEqual(['accepted', 'accepted', 'sent']);
  run.fails.queue = false;
  await wait(2);
  expect(run.engine.started.map(({ text }) => text)).toEqual(['one', 'three']);
  expect(states()).toEqual([['three', 'sent', null]]);
});

test('a stop of the chat takes back no message that was answered while the disk refused', async () => {
  // The refusal begins inside the start, when the message has already been handed to the engine.
  run.engine.start = async () => {
    run.fails.queue = true;
    return { ok: true };
  };
  const qid = run.submit('one');
  await settled();
  // The completion can't be written, so `pendComplete` records in the meantime that the message is
  // answered, and the stop below must respect that.
  run.end(run.engine.started[0], { clean: true, answer: 'done' });
  run.fails.queue = false;
  expect(run.outbox.cancelChat('claude', 'c1')).toEqual({ ok: true });
  await wait(2);
  expect(run.events.findLast((event) => event.kind === 'state')).toMatchObject({
    rec: { qid, state: 'accepted' },
  });
});

test('a discard that the disk refuses bans the message from sending until its line stands', async () => {
  // A busy engine keeps the message in the queue, so that the discard meets it before it is sent.
  run.engine.isBusy = true;
  const qid = run.submit('never');
  run.fails.queue = true;
  expect(run.outbox.decide('claude', qid, 'discard')).toEqual({ ok: false, error: 'disk' });
  expect(run.outbox.cancelChat('claude', 'c1')).toEqual({ ok: false, error: 'disk' });
  run.fails.queue = false;
  run.engine.isBusy = false;
  // Disk and engine are both free now, so the message would start here if the refused discard had
  // been forgotten.
  run.outbox.kick('claude', 'c1');
  await settled();
  expect(run.outbox.decide('claude', qid, 'resend')).toEqual({ ok: false, error: 'state' });
  expect(run.engine.started).toEqual([]);
  await wait(2);
  expect(states()).toEqual([]);
});

test('a step that the disk refuses says so and is tried again by itself, and a question that may be left over goes', async () => {
  run.fails.chats = true;
  const qid = run.submit('hello');
  await settled();
  // The question has to be in the chat before the engine starts, so a refused question leaves the
  // message queued with the reason 'journal'.
  expect(run.engine.started).toEqual([]);
  expect(run.shown()).toEqual([{ text: 'hello', state: 'queued', hold: null, reason: 'journal' }]);
  run.fails.chats = false;
  run.engine.isBusy = true;
  await settled();
  run.engine.isBusy = false;
  // Now the chat takes the question but the queue refuses the step, which gives the reason 'disk'
  // instead.
  run.fails.queue = true;
  run.outbox.kick('claude', 'c1');
  await settled();
  expect(run.events.at(-1)).toMatchObject({ kind: 'state', rec: { qid, state: 'queued', reason: 'disk' } });
  run.fails.queue = false;
  await wait(2);
  expect(run.engine.started).toHaveLength(1);
  // One line, although the question was tried in several rounds: a retry must not ask it again.
  expect(run.chat()).toEqual([{ role: 'user', cid: qid, text: 'hello' }]);
});

test('a message whose question the full disk refused goes by itself once there is room, is asked once, and begins its chat in its project', async () => {
  run.fails.chats = true;
  const qid = run.submit('hello', { project: '/shop' });
  // No kick follows in this test, so the later start can come only from the outbox's own retries.
  await wait(4);
  expect(run.shown()).toEqual([{ text: 'hello', state: 'queued', hold: null, reason: 'journal' }]);
  run.fails.chats = false;
  await wait(2);
  expect(run.engine.started).toHaveLength(1);
  expect(run.chat()).toEqual([{ role: 'user', cid: qid, text: 'hello' }]);
  expect(run.chatStore.getChatMeta('claude', 'c1')).toMatchObject({ title: 'hello', project: '/shop' });
});

test('a message that may no longer go when its step could be written says so', async () => {
  run.engine.isBusy = true;
  const qid = run.submit('hello');
  run.engine.isBusy = false;
  run.fails.queue = true;
  run.outbox.kick('claude', 'c1');
  run.fails.queue = false;
  // The permission changes between the refused step and its retry, so the retry has to check it
  // anew and hold the message instead of sending it.
  run.perm.claude = 'auto';
  await wait(2);
  expect(run.events.at(-1)).toMatchObject({ kind: 'state', rec: { qid, hold: 'mode' } });
});
