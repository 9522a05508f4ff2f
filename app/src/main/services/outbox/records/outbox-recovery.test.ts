/*
 * Checks what a start makes of the journal that an earlier run left behind: which messages are
 * held, put to the person, tidied out of the chat, reopened or sent again. A test usually writes
 * the journal with leave, calls restart for a fresh run over the same folder, and lets load or the
 * first call that needs the journal read it. Disk is thus the sole link between two runs. Sending
 * happens asynchronously, so settled is awaited before the engine's lists are compared.
 */
import { appendFileSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, test, vi } from 'vitest';
import { tempFolder } from '../../../../../test/temp-folder.ts';
import type { OutboxRecord, OutboxState, StLine } from '../outbox-types.ts';
import { newRecord } from '../testing/outbox-fixture.ts';
import { openRun, type Run, settled } from '../testing/outbox-run-fixture.ts';

let dir: string;
let run: Run;
/**
 * The outbox keeps its records in module variables. Resetting the modules makes the next import
 * begin with empty ones, as a new process would, while dir stays the same. Anything taken from the
 * old run belongs to the old modules and must be fetched again from run.
 */
const restart = async () => {
  vi.resetModules();
  run = await openRun(dir);
};
const journal = () => join(dir, 'outbox', 'journal.jsonl');
const lines = () => readFileSync(journal(), 'utf8').split('\n').filter(Boolean);

beforeEach(async () => {
  dir = tempFolder();
  await restart();
});

/** The journal of an earlier run: each message with the states it went through. */
function leave(...messages: [fields: Partial<OutboxRecord>, ...states: (OutboxState | Partial<StLine>)[]][]) {
  // Messages are named by position: the second gets qid q2, seq 2 and text q2 unless its fields
  // say otherwise. A step is a bare state or a partial line, and a partial line may override the
  // default time of 1.
  const text = messages.flatMap(([fields, ...states], index) => {
    const rec = newRecord({ qid: `q${index + 1}`, seq: index + 1, text: `q${index + 1}`, ...fields });
    const steps = states.map((s) => ({
      t: 'st',
      at: 1,
      qid: rec.qid,
      ...(typeof s === 'string' ? { s } : s),
    }));
    // A message's steps directly follow its put, so the journal runs message by message and not by
    // time.
    return [{ t: 'put', at: 1, rec }, ...steps].map((line) => `${JSON.stringify(line)}\n`);
  });
  mkdirSync(join(dir, 'outbox'), { recursive: true });
  // Replaces whatever journal is there, so it has to come before the start that shall read it.
  writeFileSync(journal(), text.join(''));
}
/**
 * Messages that share this constant also share turn t1 and count as sent together; a test that
 * needs separate turns overrides appTurnId.
 */
const attempt = { s: 'dispatching', attemptId: 'at1', appTurnId: 't1' } as const;
const ask = (cid: string) =>
  run.chatStore.appendMessage('claude', 'c1', { role: 'user', cid, text: cid }, {});
/**
 * The row is tied to its message by sourceQids. Without cut it is a whole answer, and the field is
 * then absent rather than undefined.
 */
const answer = (qid: string, cut?: 'stopped' | 'failed' | 'died') =>
  run.chatStore.appendMessage(
    'claude',
    'c1',
    { role: 'bot', cid: `a${qid}`, text: 'answer', sourceQids: [qid], ...(cut && { cut }) },
    {},
  );
/**
 * The third item is the hold where there is one, else the reason: q8 below has no hold and so
 * shows turnFailed.
 */
const waiting = () => run.shown().map(({ text, state, hold, reason }) => [text, state, hold ?? reason]);

test('each state that a restart finds gets its fate, and nothing is sent', async () => {
  leave(
    [{}],
    [{}, attempt],
    [{}, attempt, 'sent'],
    [{}, attempt, 'sent', 'accepted'],
    [{}, attempt, 'sent', 'accepted'],
    [{}, attempt, 'sent', 'accepted'],
    [{}, attempt, 'sent', 'accepted'],
    [{}, attempt, { s: 'failed', reason: 'turnFailed' }],
    [{}, attempt, { s: 'needs_decision', reason: 'restart' }],
    [{}, attempt, 'sent', 'accepted', 'completed'],
  );
  // Whole answers settle q3 and q4, and a stopped one settles q7. Answers that died or failed
  // leave q5 and q6 for the person to decide.
  answer('q3');
  answer('q4');
  answer('q5', 'died');
  answer('q6', 'failed');
  answer('q7', 'stopped');
  await restart();
  run.perm.claude = 'ask';
  run.outbox.load();
  await settled();
  expect(waiting()).toEqual([
    ['q1', 'queued', 'restart'],
    ['q2', 'needs_decision', 'restart'],
    ['q5', 'needs_decision', 'restart'],
    ['q6', 'needs_decision', 'restart'],
    ['q8', 'failed', 'turnFailed'],
    ['q9', 'needs_decision', 'restart'],
  ]);
  // The journal of q3 ends at sent. Its answer in the chat is what proves that the engine took the
  // attempt.
  expect(run.outbox.deliveryReceipt('claude', 'c1', 'q3', 'at1')).toMatchObject({ outcome: 'ACCEPTED' });
  expect(run.outbox.isAttemptOver('q2', 'at1')).toBe(true);
  await settled();
  expect(run.engine.started).toEqual([]);

  // The queue goes on where the earlier run stopped, and asks again after each restart.
  run.outbox.decide('claude', 'q1', 'resend');
  await settled();
  expect(run.engine.started.map(({ qid }) => qid)).toEqual(['q1']);
  await restart();
  // By now q1 has been handed to the engine, so this restart finds it begun and asks, where the
  // first one merely held it in the queue.
  expect(waiting()[0]).toEqual(['q1', 'needs_decision', 'restart']);
  expect(run.engine.started).toEqual([]);
});

test('a Codex chat that only the queue has stored bears its account, without which no list shows it', async () => {
  leave([{ agent: 'codex', chatId: 'c7', acct: 'person-1' }]);
  await restart();
  run.outbox.load();
  // No test step stores chat c7, so both the entry and its account come from loading the queued
  // record.
  expect(run.chatStore.listChats('codex')).toMatchObject({ chats: [{ id: 'c7', acct: 'person-1' }] });
});

test('a message whose chat was never stored is found in the list of chats', async () => {
  leave(
    [{ chatId: 'c7', text: 'Why does it rain?' }],
    [{ chatId: 'c8' }, 'canceled'],
    [{ chatId: 'c9', text: 'Sent off' }, attempt],
  );
  run.chatStore.appendMessage('claude', 'c1', { role: 'user', cid: 'old', text: 'old' }, { title: 'Old' });
  await restart();
  run.outbox.load();
  const list = run.chatStore.listChats('claude');
  // Chat c8 is missing because its one message was canceled. The new chats take their title from
  // the message text, while c1 keeps the title it had.
  expect(list.ok && list.chats.map(({ id, title }) => [id, title])).toEqual([
    ['c9', 'Sent off'],
    ['c1', 'Old'],
    ['c7', 'Why does it rain?'],
  ]);
  expect(run.shown('c7')).toMatchObject([{ text: 'Why does it rain?', hold: 'restart' }]);
});

/** As the window does it for chat c1. */
function deleteChat(): unknown {
  // Catches the handlers that the chat store registers, so that the delete channel can be called
  // directly. Passing discardChat as onDeleted is what ties the deletion of a chat to its waiting
  // messages.
  const channels = new Map<string, (...args: unknown[]) => unknown>();
  run.chatStore.register(
    {
      handle: (channel, answer) => channels.set(channel, answer as () => unknown),
      on: () => {},
      validateSender: () => true,
    },
    {
      getUserDataDir: () => dir,
      getMainWindow: () => null,
      onDeleted: run.outbox.discardChat,
    },
  );
  return channels.get('chats:delete')?.({}, 'claude', 'c1');
}

test('what waits in a chat is not sent any more once the chat is deleted, also while a full disk keeps it', async () => {
  // A busy engine keeps the message in the queue, which gives the deletion something to discard.
  run.engine.isBusy = true;
  run.submit('delete the old photos');
  await settled();
  const index = join(dir, 'chats', 'claude', 'index.json');
  rmSync(index);
  // A folder where the index file belongs makes the deletion fail at that file, much as a disk
  // that refuses the write would.
  mkdirSync(index);
  expect(await deleteChat()).toMatchObject({ ok: false });
  run.engine.isBusy = false;
  // With the engine free again, this kick would start the message if it were still waiting.
  run.outbox.kick('claude', 'c1');
  await settled();
  expect(run.engine.started).toEqual([]);
});

test('a deleted chat is not brought back by the messages that waited in it', async () => {
  leave([{}], [{}, attempt, 'sent'], [{}, attempt, { s: 'failed', reason: 'turnFailed' }]);
  await restart();
  expect(waiting()).toHaveLength(3);
  expect(await deleteChat()).toEqual({ ok: true });
  // The second start knows just what is on disk, so an empty list shows that the discards were
  // journaled and not merely made in memory.
  await restart();
  run.outbox.load();
  expect(run.chatStore.listChats('claude')).toMatchObject({ ok: true, chats: [] });
});

test('a question that the last run owed to the chat is written, one it should have removed goes', async () => {
  // In order: a question never saved to the chat, one marked for removal, one canceled before it
  // was sent, one canceled after, one marked for removal but answered, and one whose answer
  // arrived without it.
  leave(
    [{}, attempt, 'sent', 'accepted', { s: 'accepted', hold: 'save' }],
    [{}, attempt, { s: 'canceled', qOrphan: true }],
    [{}, attempt, 'canceled'],
    [{}, attempt, 'sent', 'canceled'],
    [{}, attempt, { s: 'canceled', qOrphan: true }],
    [{}, attempt, 'sent'],
  );
  for (const qid of ['q2', 'q3', 'q4', 'q5']) ask(qid);
  answer('q5', 'died');
  // A full disk refused its question, then took the answer.
  answer('q6');
  await restart();
  run.outbox.load();
  // The questions q2 and q3 are gone. q4 stays because it had been sent, and q5 because an answer
  // refers to it. The owed q1 and q6 are appended at the end, so q6 stands after its own answer.
  expect(run.chat().map(({ text }) => text)).toEqual(['q4', 'q5', 'answer', 'answer', 'q1', 'q6']);
  expect(waiting()).toEqual([['q1', 'needs_decision', 'restart']]);
});

test('pictures leave the chat with their question', async () => {
  run.outbox.load();
  const image = { kind: 'image', name: 'a.png', ext: '.png', contentHash: '' } as const;
  leave(
    [{ atts: [{ ...image, spool: 'q1-0.png' }] }, attempt, 'canceled'],
    [{ atts: [{ ...image, spool: 'q2-0.png' }] }, attempt, 'sent', 'canceled'],
    [{ atts: [{ ...image, spool: 'q3-0.png' }] }, attempt, 'sent', 'accepted', 'completed'],
    [{ atts: [{ ...image, spool: 'q4-0.png' }] }, attempt, 'sent', 'accepted', 'completed'],
  );
  const source = join(dir, 'a.png');
  writeFileSync(source, 'picture');
  for (const qid of ['q1', 'q2', 'q3', 'q4'])
    run.chatStore.saveAttachment('claude', 'c1', `${qid}-0.png`, source);
  // The question of q4 is left out on purpose: its message completed, yet its picture has no
  // question in the chat to belong to and is removed along with that of q1.
  for (const qid of ['q1', 'q2', 'q3']) ask(qid);
  await restart();
  run.outbox.load();
  expect(readdirSync(join(dir, 'chats', 'claude', 'att', 'c1')).sort()).toEqual(['q2-0.png', 'q3-0.png']);
});

test('a start reads no chat for messages that ended long ago', async () => {
  const image = { kind: 'image', name: 'a.png', ext: '.png', contentHash: '' } as const;
  // The other steps carry the default time of 1, so the last message ends 90 days after those in
  // the old chat.
  const at = 90 * 24 * 60 * 60 * 1000;
  leave(
    [{ atts: [{ ...image, spool: 'q1-0.png' }], chatId: 'old' }, attempt, 'sent', 'accepted', 'completed'],
    [{ chatId: 'old' }, attempt, 'canceled'],
    [{ chatId: 'new' }, attempt, { s: 'canceled', at }],
  );
  const source = join(dir, 'a.png');
  writeFileSync(source, 'picture');
  run.chatStore.saveAttachment('claude', 'old', 'q1-0.png', source);
  await restart();
  // The spy has to be set after the restart, which replaces chatStore, and before load, which does
  // the reading.
  const read = vi.spyOn(run.chatStore, 'readJournalSync');
  run.outbox.load();
  expect(read.mock.calls.map(([, chatId]) => chatId)).toEqual(['new']);
});

test('a journal damaged in the middle closes this run, and the next one is normal', async () => {
  leave([{}], [{}, attempt], [{}]);
  const [first = '', second = '', third = '', fourth = ''] = lines();
  const lost = JSON.stringify({ t: 'st', at: 1, qid: 'gone', s: 'dispatching' });
  // Four kinds of damage among good lines: a torn put, a second put of q1, a bare number that is
  // valid JSON but no line, and a step for a message that has no put.
  const damaged = `${[first, '{"t":"pu', second, first, third, '7', fourth, lost].join('\n')}\n`;
  writeFileSync(journal(), damaged);

  await restart();
  expect(run.outbox.attach(run.page, 'claude', 'c1', 'w1', {})).toMatchObject({ ok: true, damaged: true });
  // A damaged run sends nothing, so a resend is refused, but a discard is still taken. The new
  // message is accepted and stays in the queue.
  expect(run.outbox.decide('claude', 'q1', 'resend')).toEqual({ ok: false, error: 'damaged' });
  expect(run.outbox.decide('claude', 'q3', 'discard')).toEqual({ ok: true });
  run.submit('new');
  await settled();
  expect(run.engine.started).toEqual([]);
  const evidence = readdirSync(join(dir, 'outbox')).filter((name) => name.includes('.corrupt-'));
  expect(evidence).toEqual([`journal.jsonl.corrupt-${run.outbox.RUN_ID}`]);
  // The copy equals the damaged text to the last character, so it was taken before the journal was
  // written anew.
  expect(readFileSync(join(dir, 'outbox', evidence[0] ?? ''), 'utf8')).toBe(damaged);

  await restart();
  expect(run.outbox.attach(run.page, 'claude', 'c1', 'w1', {})).toMatchObject({ damaged: false });
  // The discard of q3 and the message submitted during the damaged run both outlived it.
  expect(waiting()).toEqual([
    ['q1', 'queued', 'restart'],
    ['q2', 'needs_decision', 'restart'],
    ['new', 'queued', 'restart'],
  ]);
  expect(run.outbox.decide('claude', 'q1', 'resend')).toEqual({ ok: true });
  // The same single file as before: the second start found nothing damaged and saved no further
  // copy.
  expect(readdirSync(join(dir, 'outbox')).filter((name) => name.includes('.corrupt-'))).toEqual(evidence);
});

test('a foreign last line closes neither this run nor the next', async () => {
  leave([{}]);
  // Well-formed and ended by a line feed, but of an unknown type. Once the first pass submits a
  // message, this line would stand in the middle of the journal if it were still there, which is
  // what the second pass tries.
  appendFileSync(journal(), '{"t":"unknown"}\n');
  for (const text of ['second', 'third']) {
    await restart();
    expect(run.outbox.attach(run.page, 'claude', 'c1', 'w1', {})).toMatchObject({ damaged: false });
    run.submit(text);
  }
  expect(waiting().map(([text]) => text)).toEqual(['q1', 'second', 'third']);
});

test('with full autonomy the last message of a chat goes on when a window opens it, no other', async () => {
  // In c1 the two messages belong to different turns, so q1 does not ride along with q2. In c2 the
  // cut-off q3 is followed by a completed q4 and is therefore not the last.
  leave(
    [{}, { ...attempt, appTurnId: 't0' }, 'sent'],
    [{}, attempt, 'sent'],
    [{ chatId: 'c2' }, attempt, 'sent'],
    [{ chatId: 'c2' }, attempt, 'sent', 'accepted', 'completed'],
  );
  await restart();
  run.perm.claude = 'auto';
  // Opening with mode folder starts nothing, although the permission is already auto. Just the
  // full mode further down lets q2 go.
  expect(run.shown('c1', { mode: 'folder' })).toHaveLength(2);
  expect(run.shown('c2', { mode: 'full' })).toMatchObject([{ state: 'needs_decision' }]);
  await settled();
  expect(run.engine.started).toEqual([]);
  expect(run.shown('c1', { mode: 'full' })).toMatchObject([
    { text: 'q1', state: 'needs_decision' },
    { text: 'q2', state: 'dispatching' },
  ]);
  await settled();
  expect(run.engine.started).toMatchObject([
    { qid: 'q2', text: expect.stringContaining('[App: interrupted]') },
  ]);
});

test('a message goes on together with those that had joined its turn', async () => {
  // q1 has turn t0, while q2 and q3 share t1. Deciding on q3 therefore starts q2 and injects q3
  // into that turn, and q1 keeps waiting for its own decision.
  leave([{}, { ...attempt, appTurnId: 't0' }, 'sent'], [{}, attempt, 'sent'], [{}, attempt, 'sent']);
  await restart();
  expect(waiting()).toHaveLength(3);
  run.outbox.decide('claude', 'q3', 'resend');
  await settled();
  expect(run.engine.started.map(({ qid }) => qid)).toEqual(['q2']);
  expect(run.engine.injected).toMatchObject([{ text: expect.stringContaining('q3') }]);
  expect(run.shown().flatMap(({ text, state }) => (state === 'needs_decision' ? text : []))).toEqual(['q1']);
});

test('the agent is told of cut-off work also when its message waited until yet another restart', async () => {
  // The person had already agreed to send again, but the run ended before that happened. The
  // record is plainly queued, and just its earlier steps tell that work was cut off.
  leave([{}, attempt, 'sent', { s: 'needs_decision', reason: 'restart' }, 'queued']);
  await restart();
  expect(waiting()).toEqual([['q1', 'queued', 'restart']]);
  run.outbox.decide('claude', 'q1', 'resend');
  await settled();
  expect(run.engine.started).toMatchObject([{ text: expect.stringContaining('[App: interrupted]') }]);
});

test('a chat in which work was cut off stands open again, and one written to by whoever is away', async () => {
  // The crid tells where a message came from: phone and telegram prefixes count as written from
  // away, m1 as typed at the desk, and timed ones as neither.
  const away = (chatId: string, at: number, crid = 'phone-1') =>
    [{ chatId, crid, stateAt: at }, attempt, 'sent', 'accepted', { s: 'completed', at }] as const;
  const hoursAgo = (hours: number) => Date.now() - hours * 3_600_000;
  // Not reopened are the phone message older than the one typed at the desk, the one 73 hours old,
  // finished timed work, a decision left open for 13 hours and a message taken back. The Telegram
  // message at 71 hours still counts, although the desk was used after it.
  leave(
    [...away('before-the-desk', hoursAgo(2))],
    [...away('typed', hoursAgo(1), 'm1')],
    [...away('long-ago', hoursAgo(73))],
    [...away('from-Telegram', hoursAgo(71), 'telegram-1')],
    [...away('timed', hoursAgo(1), 'timed-1')],
    [{ chatId: 'cut-off', crid: 'timed-2' }, attempt, 'sent'],
    [...away('from-the-phone', hoursAgo(1))],
    [...away('cut-off-again', hoursAgo(1))],
    [{ chatId: 'cut-off-again', crid: 'phone-2', resendOk: false }, attempt, 'sent'],
    [
      { chatId: 'left-undecided', crid: 'timed-3' },
      attempt,
      { s: 'needs_decision', reason: 'restart', at: hoursAgo(13) },
    ],
    [
      { chatId: 'taken-back', crid: 'timed-4', hold: 'restart' },
      { s: 'canceled', at: Date.now() },
    ],
  );
  const chats = (...ids: string[]) =>
    ids.map((chatId) => ({
      ...{ agent: 'claude', chatId, writtenAt: 1 },
      ...{ isFromAway: chatId !== 'cut-off', isCutOff: chatId.startsWith('cut-off') },
    }));
  // No restart is needed here: the run opened before each test has not read the journal yet.
  run.outbox.load();
  expect(run.outbox.takeReopened()).toEqual(
    chats('from-Telegram', 'cut-off', 'from-the-phone', 'cut-off-again'),
  );
  // The list is handed out once per run; a second call gets nothing.
  expect(run.outbox.takeReopened()).toEqual([]);

  // A second restart right after the first. What may be what ends the workspace waits for the person.
  await restart();
  run.perm.claude = 'auto';
  run.outbox.load();
  // Having been handed out in the earlier run does not use the chats up, so a new run offers the
  // same four.
  expect(run.outbox.takeReopened()).toHaveLength(4);
  const stateOf = (chatId: string) => run.shown(chatId, { mode: 'full' }).map(({ state }) => state);
  // Both chats are opened with full autonomy, but the last message of cut-off-again was journaled
  // with resendOk false and has to be decided by hand.
  expect([stateOf('cut-off'), stateOf('cut-off-again')]).toEqual([['dispatching'], ['needs_decision']]);
});

test.each([
  [false, []],
  [
    true,
    [
      ['typed-since', false],
      ['of-codex', false],
    ],
  ],
])(
  'where somebody was at the desk since, only a bot (%s) has a chat of each agent opened',
  async (isThere, chats) => {
    // The interrupted messages stop one millisecond before the completed one in typed-since, which
    // is the sign that somebody was at the desk afterwards.
    const at = Date.now() - 3_600_000;
    leave(
      [{ chatId: 'cut-off' }, attempt, { s: 'needs_decision', reason: 'restart', at: at - 1 }],
      [{ chatId: 'typed-since' }, attempt, { s: 'needs_decision', reason: 'restart', at: at - 1 }],
      [{ chatId: 'typed-since' }, attempt, 'sent', 'accepted', { s: 'completed', at }],
      [{ chatId: 'deleted' }, attempt, 'sent', 'accepted', { s: 'completed', at }],
      [{ chatId: 'of-codex', agent: 'codex' }, attempt, 'sent', 'accepted', { s: 'completed', at: at - 9 }],
      [{ chatId: 'archived', agent: 'codex' }, attempt, 'sent', 'accepted', { s: 'completed', at: at - 9 }],
    );
    for (const chatId of ['of-codex', 'archived'])
      run.chatStore.appendMessage('codex', chatId, { role: 'user', cid: 'a', text: 'a' }, {});
    // Both Codex chats ended at the same time, so the archived mark is what rules this one out.
    // The deleted chat drops out because it was never stored.
    run.chatStore.updateMeta('codex', 'archived', { archived: true });
    run.chatStore.appendMessage('claude', 'typed-since', { role: 'user', cid: 'a', text: 'a' }, {});
    vi.resetModules();
    // Opened by hand because restart passes no options to openRun.
    run = await openRun(dir, { isBotThere: () => isThere });
    expect(run.outbox.takeReopened().map(({ chatId, isCutOff }) => [chatId, isCutOff])).toEqual(chats);
    // Holds with and without a bot. The chat typed-since is not listed, since a later message in
    // it completed after the interrupted one.
    expect(run.outbox.listOpen().map(({ chatId }) => chatId)).toEqual(['cut-off']);
  },
);

test('a window that asks with bad addresses is refused, and told of what happens all the same', () => {
  // An id of 65 characters is too long and is refused as a bad argument.
  expect(run.outbox.attach(run.page, 'claude', 'c'.repeat(65), 'w1', {})).toEqual({
    ok: false,
    error: 'args',
  });
  run.submit('hello');
  // The events arrive although the attach above was refused.
  expect(run.events.length).toBeGreaterThan(0);
});
