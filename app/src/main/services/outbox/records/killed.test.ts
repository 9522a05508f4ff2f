/*
 * Runs the workspace as a child process and kills it at one write after another, to prove that no
 * kill loses a message or gets one answered twice. A first run to the end gives the number of
 * writes; then each number gets a fresh data folder, a killed `work` run, and a `finish` run on
 * what was left on disk. The folder is the only link between the runs, and the checks read it
 * back: the journal, the attachments, the spool and the child's notes.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import {
  cpSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import { beforeAll, expect, test } from 'vitest';
import { buildChild } from '../../../../../test/child-program.ts';
import { tempFolder } from '../../../../../test/temp-folder.ts';
import { readJournal } from '../../chats/chat-store/index.ts';

let home: string;
let script: string;
beforeAll(async () => {
  home = tempFolder();
  script = await buildChild(import.meta.dirname, '../testing/killed-child.ts');
});

function newFolder(): string {
  const dir = mkdtempSync(join(home, 'data-'));
  mkdirSync(join(dir, 'uploads'));
  writeFileSync(join(dir, 'uploads', 'cat.png'), 'picture');
  return dir;
}

/** One run of the workspace; killed at its write number `killAt`, or to its end. */
async function run(dir: string, part: 'work' | 'finish', killAt?: number): Promise<void> {
  const child = spawn(process.execPath, [script, dir, part, String(killAt ?? '')], {
    stdio: ['ignore', 'ignore', 'pipe'],
  });
  let errors = '';
  child.stderr.on('data', (data) => {
    errors += data;
  });
  const [code, signal] = await once(child, 'exit');
  // A process ended by a signal has a null code, so a killed run is judged by its signal. A run
  // that reaches its end before write `killAt` throws here too, so no kill is skipped unnoticed.
  if (killAt ? signal !== 'SIGKILL' : code !== 0)
    throw new Error(`${part} ${killAt}: ${code} ${signal} ${errors}`);
}

const notes = (dir: string) => readFileSync(join(dir, 'notes'), 'utf8').trim().split('\n');
/**
 * The count is the second word of the last note: a last line of "x 31" gives 31.
 */
const writesOf = (dir: string) => Number(notes(dir).at(-1)?.split(' ')[1]);

/** Both messages stand in the chat once, the first with its picture; one whole answer covers each; nothing is left. */
function expectAnsweredOnce(dir: string): void {
  const chats = join(dir, 'chats', 'claude');
  const { messages } = readJournal(join(chats, 'c1.jsonl'));
  const questions = messages.filter(({ role }) => role === 'user');
  expect(questions.map(({ text }) => text).sort()).toEqual(['first', 'second']);
  const whole = messages
    .filter(({ role, cut }) => role === 'bot' && !cut)
    .flatMap((line) => line.sourceQids ?? []);
  // Both lists keep duplicates, so a message covered by two whole answers makes this fail just as
  // an unanswered one does.
  expect(whole.sort()).toEqual(questions.map(({ cid }) => cid).sort());
  const picture = questions.find(({ text }) => text === 'first')?.attachments?.[0]?.att ?? '';
  expect(readFileSync(join(chats, 'att', 'c1', picture), 'utf8')).toBe('picture');
  expect(readdirSync(join(dir, 'uploads', 'outbox-spool'))).toEqual([]);
  const drafts = join(dir, 'outbox', 'drafts');
  expect(existsSync(drafts) ? readdirSync(drafts).filter((name) => name.endsWith('.json')) : []).toEqual([]);
}

/** Calls `work` with 1 to `count`, a few at a time. */
async function forEachWrite(count: number, work: (write: number) => Promise<void>): Promise<void> {
  let next = 1;
  const worker = async () => {
    // `next++` runs before the await gives way, so no two workers get the same number.
    while (next <= count) await work(next++);
  };
  await Promise.all([worker(), worker(), worker(), worker()]);
}

/** After every kill, the start that follows sends nothing of its own. */
const expectUnasked = (dir: string, kills: string) =>
  expect(
    notes(dir).filter((line) => line.startsWith('unasked')),
    kills,
  ).not.toContainEqual(expect.stringMatching(/[1-9]/));

test('killed at any write of a whole turn, every message is answered once and nothing goes without a word', async () => {
  const whole = newFolder();
  await run(whole, 'work');
  expectAnsweredOnce(whole);
  const writes = writesOf(whole);
  // Without this floor, a count of 0 or NaN would let the loop below pass without one kill.
  expect(writes).toBeGreaterThan(20);
  await forEachWrite(writes, async (write) => {
    const dir = newFolder();
    await run(dir, 'work', write);
    await run(dir, 'finish');
    // A note of "unasked 0" passes, while "unasked 2" fails under this label.
    expectUnasked(dir, `killed at write ${write}`);
    expectAnsweredOnce(dir);
  });

  // Killed in the middle of the turn, and again at any write of the start that follows.
  const cut = newFolder();
  // With 31 writes this is 18.6, so the kill comes at write 19.
  await run(cut, 'work', Math.ceil(writes * 0.6));
  // The count is taken on a copy, because finishing changes the folder and every later round has
  // to begin from the same cut state.
  const again = newFolder();
  cpSync(cut, again, { recursive: true });
  await run(again, 'finish');
  await forEachWrite(writesOf(again), async (write) => {
    const dir = newFolder();
    cpSync(cut, dir, { recursive: true });
    await run(dir, 'finish', write);
    await run(dir, 'finish');
    expectUnasked(dir, `killed again at write ${write}`);
    expectAnsweredOnce(dir);
  });
});
