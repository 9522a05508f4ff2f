/*
 * Checks that the words of an unfinished answer reach the disk and come back as a cut answer at
 * the next start. One test kills a real child process; the others drive the draft module through a
 * keeper, which replaces its clock and timers, so that time moves only with pass. The module keeps
 * its drafts and config in shared state, so a new keeper forgets the drafts in memory but leaves
 * the files of the folder it is given.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { buildChild } from '../../../../test/child-program.ts';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { answerCid } from '../../../shared/turn-cid.ts';
import * as chats from './chat-store/index.ts';
import { openStore } from './testing/chat-store-fixture.ts';
import * as draft from './turn-draft.ts';

/** A draft keeper whose clock and timers the test moves. */
function keeper(data = tempFolder(), store: Partial<draft.DraftConfig> = {}) {
  const dir = join(data, 'drafts');
  const events: object[] = [];
  const log: string[] = [];
  const timers: { run: () => void; at: number }[] = [];
  // Must not start at 0: the module takes a write time of 0 for a draft that was never written.
  let time = 1_000;
  draft.init({
    draftsDir: () => dir,
    saveAnswer: (agent, chatId, message, meta) => chats.appendMessage(agent, chatId, message, meta).ok,
    answerLine: (appTurnId, text, sourceQids, { native }, cut) => ({
      msg: { role: 'bot', cid: answerCid(appTurnId), text, sourceQids, cut },
      meta: native.claudeSessionId ? { sessionId: native.claudeSessionId } : {},
    }),
    sendEvt: (event) => events.push(event),
    now: () => time,
    timer: () => (run, ms) => {
      timers.push({ run, at: time + ms });
      return {};
    },
    log: (text) => log.push(text),
    ...store,
  });
  return {
    dir,
    events,
    log,
    timers,
    names: () => readdirSync(dir),
    // Reads the first name in the folder, so it suits tests with a single draft.
    onDisk: () => JSON.parse(readFileSync(join(dir, readdirSync(dir)[0] ?? ''), 'utf8')),
    pass(ms: number) {
      time += ms;
      // Due timers are collected and removed before one runs. A retry armed during this pass
      // therefore waits for the next one, which lets a test count attempts.
      const due = timers.filter(({ at }) => at <= time);
      for (const timer of due) timers.splice(timers.indexOf(timer), 1);
      for (const { run } of due) run();
    },
  };
}
const say = (text: string, extra = {}) => draft.update('claude', 'c1', 'turn/1', text, extra);

test('a workspace killed in the middle of an answer starts again with the question once and the answer cut', async () => {
  const data = tempFolder();
  const script = await buildChild(import.meta.dirname, 'testing/drafting-child.ts');
  const child = spawn(process.execPath, [script, data], { stdio: ['ignore', 'pipe', 'inherit'] });
  onTestFinished(() => void child.kill('SIGKILL'));
  let shown = 0;
  for await (const chunk of child.stdout) {
    // A chunk may hold several lines; the last one is the newest length.
    shown = Number(String(chunk).trim().split('\n').at(-1));
    if (shown > 2_000) break;
  }
  child.kill('SIGKILL');
  // If the child had already exited, its exit event would be past and waiting for it would never
  // end.
  if (child.exitCode === null && child.signalCode === null) await once(child, 'exit');
  const killedAt = Date.now();

  const store = openStore({ data });
  const outbox = join(data, 'outbox');
  for (const start of ['first', 'second']) {
    // The child drafts into the folder drafts under outbox, and the keeper adds the same name to
    // what it is given.
    const { events } = keeper(outbox);
    draft.resurrect();
    // The first start saves the answer and removes the draft, so the second finds nothing to tell
    // and the chat keeps its two messages.
    expect(events).toHaveLength(start === 'first' ? 1 : 0);
    store.restart();
    const chat = await chats.loadChat('claude', 'c1');
    expect(chat).toMatchObject({
      total: 2,
      messages: [
        { role: 'user', cid: 'q1' },
        { role: 'bot', cid: 'aturn-1', cut: 'died', sourceQids: ['q1'] },
      ],
    });
    // Lower than the 2,000 signs seen, because the newest words may still have waited for their
    // write when the child died.
    expect(chat.ok && chat.messages[1]?.text?.length).toBeGreaterThan(1_000);
    expect(chat.ok && chat.messages[1]?.ts).toBeLessThanOrEqual(killedAt);
  }
  expect(chats.getChatMeta('claude', 'c1')).toMatchObject({ title: 'T', sessionId: 's1' });
});

test('the first words go to disk at once, then the newest text now and then', () => {
  const { names, onDisk, pass, timers } = keeper();
  // Blank text sets the question's id but writes no file; the id goes to disk with the first real
  // words.
  say(' ', { qid: 'q1' });
  say('one');
  expect([names(), onDisk()]).toMatchObject([
    ['claude-turn_1.json'],
    { text: 'one', qid: 'q1', appTurnId: 'turn/1' },
  ]);
  // The clock now stands at 1,400. The file was written at 1,000, so the next piece arms a timer
  // for 2,500 and the other pieces share it.
  pass(400);
  for (let n = 0; n < 50; n += 1) say(`one ${n}`);
  say('');
  expect([onDisk().text, timers.length]).toEqual(['one', 1]);
  pass(1_100);
  expect([onDisk().text, timers.length]).toEqual(['one 49', 0]);
  // Without a cap the wait would be over an hour: the last write, at 2,500, now lies far ahead.
  // The cap makes it 1,500.
  pass(-3_600_000);
  say('after the clock was set back');
  pass(1_500);
  expect(onDisk().text).toBe('after the clock was set back');
  say('one 50');
  // The armed timer still fires below, but finds its draft cleared and must not write the file
  // again.
  draft.clear('claude', 'turn/1');
  pass(2_000);
  expect(names()).toEqual([]);
});

test('a file that was changed is noted at once, whatever was written a moment ago', () => {
  const { onDisk, pass } = keeper();
  const step = (event: object) =>
    draft.noteStep(
      { agent: 'claude', chatId: 'c1', appTurnId: 'turn/1', qid: 'q1' },
      { toolId: 'a', ...event },
    );
  say('I look.');
  step({ type: 'tool', label: 'Edits a.md', actKind: 'edit', actName: 'a.md', files: ['/p/docs/a.md'] });
  // The finished edit is written without waiting for the timer that the start of the step armed.
  step({ type: 'tool_done', outcome: 'SUCCEEDED' });
  expect(onDisk().steps).toMatchObject([{ done: ['/p/docs/a.md'] }]);
  step({ type: 'tool', toolId: 'b', label: 'rm a.md', actKind: 'cmd' });
  // The second step reports the path as gone, so it leaves the first step's done list.
  step({ type: 'tool_done', toolId: 'b', outcome: 'SUCCEEDED', goneNames: ['/p/docs/a.md'] });
  pass(1_500);
  expect(onDisk().steps).toMatchObject([{ done: [] }, {}]);
});

test('a disk that fails is tried three times more, then again when there is new text', () => {
  const { dir, log, names, pass } = keeper();
  // A plain file where the folder should be makes each write fail.
  writeFileSync(dir, 'no folder');
  say('one');
  for (let n = 0; n < 9; n += 1) pass(1_500);
  // One attempt at once and three retries; the remaining passes find no timer.
  expect(log).toHaveLength(4);
  rmSync(dir);
  // New text resets the count of failures, and the last attempt is long past, so this writes at
  // once.
  say('one two');
  expect(names()).toEqual(['claude-turn_1.json']);
});

test('a start removes what can never be an answer, and leaves what it could not read or save', () => {
  const { dir, events, names } = keeper(undefined, { saveAnswer: () => false });
  // A folder with a draft's name makes reading throw, which leaves it in place, while content that
  // cannot be parsed is removed.
  mkdirSync(join(dir, 'unreadable.json'), { recursive: true });
  const good = { agent: 'claude', chatId: 'c1', appTurnId: 't1', text: 'half', qid: '', native: {} };
  for (const [name, content] of [
    ['torn.json', '{"agent":'],
    ['null.json', 'null'],
    ['blank.json', JSON.stringify({ ...good, text: ' ' })],
    ['refused.json', JSON.stringify(good)],
    ['x.json.tmp.1', 'half written'],
  ] as const)
    writeFileSync(join(dir, name), content);
  draft.resurrect();
  expect(names().sort()).toEqual(['refused.json', 'unreadable.json', 'x.json.tmp.1']);
  expect(events).toEqual([]);
});

test('a deleted chat takes the drafts of its unsaved answers along', () => {
  const data = tempFolder();
  keeper(data);
  say('of an earlier run');
  // The new keeper forgets the first draft in memory, so clearChat can find it only by reading the
  // folder.
  const { names } = keeper(data, { saveAnswer: () => false });
  draft.resurrect();
  draft.update('claude', 'c1', 'turn/3', 'never saved');
  draft.update('claude', 'c2', 'turn/2', 'another chat');
  draft.clearChat('claude', 'c1');
  expect(names()).toEqual(['claude-turn_2.json']);
});
