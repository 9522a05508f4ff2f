/*
 * Drives the retries of `saveWithRetry` by hand: `ladder` configures the rescue with the chat
 * store's own calls, and a test may replace one to make it fail. Pauses are collected, not waited
 * for, so a day of retries passes in moments. The rescue keeps its ports and waiting answers in
 * module state, so each ladder replaces the ports of the one before, and the tests that write to a
 * store open a fresh one first. The last test covers the list of live turns instead and needs no
 * ladder.
 */
import { renameSync, writeFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import * as chats from './chat-store/index.ts';
import { openStore } from './testing/chat-store-fixture.ts';
import * as rescue from './turn-rescue.ts';

/**
 * `a1` is the id that `hasSaved` looks for before a retry, so a journal that holds only `q1` does
 * not stop the write.
 */
const answer = { role: 'bot', cid: 'a1', text: 'the answer' };
const question = { role: 'user', cid: 'q1', text: 'why' };

/** The real store behind the ladder; its pauses pass when the test says so. */
function ladder(store: Partial<rescue.RescuePorts> = {}) {
  const waiting: { run: () => void; ms: number }[] = [];
  const log: string[] = [];
  const outcomes: boolean[] = [];
  rescue.configure({
    append: chats.appendMessage,
    hasSaved: chats.hasMessage,
    setTimer: (run, ms) => waiting.push({ run, ms }),
    log: (line) => log.push(line),
    ...store,
  });
  return {
    log,
    outcomes,
    save: (message = answer) =>
      rescue.saveWithRetry('claude', 'c1', message, { sessionId: 's1' }, (saved) => outcomes.push(saved)),
    // Runs the pause that waits and returns its length. A retry is asynchronous, so the loop
    // yields with `setImmediate`, which lets disk reads finish, until the next pause is set or an
    // outcome exists.
    async passPause() {
      const [next] = waiting.splice(0);
      next?.run();
      while (waiting.length + outcomes.length === 0) await new Promise(setImmediate);
      return next?.ms;
    },
  };
}

test('while the disk refuses writes the answer waits, and arrives once when it takes them again', async () => {
  const store = openStore({ data: tempFolder() });
  chats.appendMessage('claude', 'c1', question);
  const { save, passPause, outcomes, log } = ladder();
  const folder = store.path('claude');
  // A plain file in the folder's place makes real writes fail, while the journal with the question
  // stays whole under another name.
  renameSync(folder, `${folder}.away`);
  writeFileSync(folder, 'no folder: nothing can be written here');
  expect(save()).toBe(false);
  expect([await passPause(), await passPause(), outcomes]).toEqual([1_000, 3_000, []]);

  renameSync(folder, `${folder}.file`);
  renameSync(`${folder}.away`, folder);
  // Two retries have failed, so this is the third, the number that the log names.
  await passPause();
  expect(outcomes).toEqual([true]);
  expect(log.at(-1)).toContain('с повтора №3');
  expect(chats.readJournalSync('claude', 'c1')?.messages).toEqual([question, answer]);
  expect(chats.getChatMeta('claude', 'c1')).toMatchObject({ sessionId: 's1' });
  // A save that succeeds at once answers with true and does not call `done`, so `outcomes` keeps
  // its single entry.
  expect([save(), outcomes]).toEqual([true, [true]]);
});

test('a try that wrote its line and failed afterwards is not repeated', async () => {
  openStore({ data: tempFolder() });
  let appends = 0;
  const { save, passPause, outcomes } = ladder({
    append: (...line) => {
      appends += 1;
      // The line reaches the journal before the throw. The retry asks `hasSaved` first, so
      // `append` runs once and the outcome is still true.
      chats.appendMessage(...line);
      throw new Error('the index could not be written');
    },
  });
  expect(save()).toBe(false);
  await passPause();
  expect([outcomes, appends]).toEqual([[true], 1]);
});

test('an answer that still waits comes before the next message', async () => {
  openStore({ data: tempFolder() });
  let isFull = true;
  const { save, passPause, outcomes } = ladder({
    append: (...line) => (isFull ? { ok: false, error: 'full' } : chats.appendMessage(...line)),
  });
  save();
  rescue.saveWaiting('claude', 'c1');
  isFull = false;
  // The disk works again, but this call names another chat, so the answer of `c1` must go on
  // waiting.
  rescue.saveWaiting('claude', 'c2');
  expect(chats.readJournalSync('claude', 'c1')?.messages ?? []).toEqual([]);
  rescue.saveWaiting('claude', 'c1');
  chats.appendMessage('claude', 'c1', question);
  // The old timer still fires after the answer is written. Its job has left the waiting set, so it
  // neither writes nor reports again.
  await passPause();
  expect(chats.readJournalSync('claude', 'c1')?.messages).toEqual([answer, question]);
  expect(outcomes).toEqual([true]);
});

test('an answer that still waits does not bring back a chat that the person deletes', async () => {
  openStore({ data: tempFolder() });
  let isFull = true;
  const { save, passPause, outcomes } = ladder({
    append: (...line) => (isFull ? { ok: false, error: 'full' } : chats.appendMessage(...line)),
  });
  save();
  await passPause();
  isFull = false;
  chats.deleteChat('claude', 'c1');
  // Reports true at once and takes the job out of the waiting set, so the retry of the next pause
  // finds nothing to write.
  rescue.dropChat('claude', 'c1');
  await passPause();
  expect([outcomes, chats.listChats('claude')]).toMatchObject([[true], { chats: [] }]);
});

test('an answer that no try can save is reported once, after the last pause', async () => {
  let tries = 0;
  const { save, passPause, outcomes, log } = ladder({
    append: () => {
      tries += 1;
      return { ok: false, error: 'full' };
    },
    // A look-up that rejects counts as not saved, so every retry goes on to `append`. One first
    // try and 1,444 retries make 1,445.
    hasSaved: () => Promise.reject(new Error('unreadable')),
  });
  save();
  const pauses = [];
  while (outcomes.length === 0) pauses.push(await passPause());
  expect([pauses.slice(0, 5), outcomes]).toEqual([[1_000, 3_000, 10_000, 30_000, 60_000], [false]]);
  expect(log.at(-1)).toContain(`после ${tries} попыток`);
});

test('an answer without words is refused and never reported', () => {
  const { save, outcomes, log } = ladder();
  // The empty log shows that the store was not even asked: false here means refused, not waiting.
  expect([save({ ...answer, text: ' \n' }), outcomes, log]).toEqual([false, [], []]);
});

test('live turns are found by chat and by column, the newest first, until they are over', () => {
  rescue.begin('claude', 't1', 'c1', 'claude-1');
  rescue.begin('claude', 't2', 'c1');
  rescue.orphanAll();
  // Begun after `orphanAll`, so it is no orphan. It shares the id `t1` with a turn of the other
  // agent, and must outlive the discarding of that one below.
  rescue.begin('codex', 't1', 'x1', 'codex-1');
  expect(rescue.listOrphans()).toEqual([
    { agent: 'claude', chatId: 'c1' },
    { agent: 'claude', chatId: 'c1' },
  ]);
  expect(rescue.liveAddress('claude', 'c1')).toEqual({ turnId: 't2', instanceId: '' });
  expect(rescue.chatOfLiveInstance('claude', 'claude-1')).toBe('c1');
  // `t2` has no column, yet an empty column name must not find it.
  expect([rescue.chatOfLiveInstance('claude', ''), rescue.hasLive('claude', '')]).toEqual(['', false]);
  for (const [agent, turn] of [
    ['claude', 't1'],
    ['claude', 't2'],
    ['claude', 'none'],
  ] as const)
    rescue.discard(agent, turn);
  expect([rescue.hasLive('claude', 'c1'), rescue.hasLive('codex', 'x1')]).toEqual([false, true]);
});
