/*
 * Exercises the journal through stores on a real directory: a test typically confirms a task,
 * changes the journal or its marker behind the store's back, reopens and looks at the first
 * answer. A store reads its journal at its first use, so the damage has to be in place before
 * that. Either the tasks come back, or the memory closes, giving the cause once and a general code
 * afterwards. The last test fills the journal until a new start has to move it aside. Where a seal
 * is started, the tests also check that a crash or a move by the app itself is not taken for a
 * foreign change.
 */
import { spawnSync } from 'node:child_process';
import {
  appendFileSync,
  existsSync,
  linkSync,
  readdirSync,
  readFileSync,
  renameSync,
  statSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { buildChild } from '../../../../../test/child-program.ts';
import type { ConfirmDangerous } from '../../access/native-confirm.ts';
import { moveAside } from '../../control/settings/journal-gap.ts';
import { hash } from '../contract/task-contract.ts';
import { refusalOf, sourceOf } from '../testing/plans.ts';
import { startSeal } from '../testing/seal.ts';
import { openStore, writeLongJournal } from '../testing/store.ts';

/**
 * One creation with this text adds at least 250,000 bytes, so the loop that fills the journal soon
 * reaches the limit.
 */
const LONG = 'x'.repeat(250_000);

type Opened = ReturnType<typeof openStore>;
/**
 * Writes past the store. A change may answer a Buffer, for bytes that no string could produce.
 */
const rewrite = ({ journal }: Opened, change: (text: string) => string | Buffer) =>
  writeFileSync(journal, change(readFileSync(journal, 'utf8')));
const linesOf = ({ journal }: Opened) =>
  readFileSync(journal, 'utf8')
    .trim()
    .split('\n')
    .map((line) => JSON.parse(line));

function leaveMarker(opened: Opened, change: object): void {
  const { sequence, hash: previousHash } = linesOf(opened).at(-1);
  const beforeBytes = statSync(opened.journal).size;
  const marker = {
    sequence: sequence + 1,
    previousHash,
    hash: hash(1),
    beforeBytes,
    afterBytes: beforeBytes + 9,
  };
  // `change` is spread last and can bend any field. The test's own process number passes for a
  // writer that is gone; the parent's number belongs to a program that still runs.
  writeFileSync(opened.marker, JSON.stringify({ ...marker, writerPid: process.pid, ...change }));
}

test('the tasks come back from a private chain of lines, whatever their layout', async () => {
  const opened = openStore();
  const task = await opened.confirm();
  expect([opened.directory, opened.journal].map((path) => statSync(path).mode & 0o777)).toEqual([
    0o700, 0o600,
  ]);
  expect(existsSync(opened.marker)).toBe(false);
  expect(opened.reopen().read(task.taskId)).toEqual(task);
  // The same values with the event moved to the end and a space before the line break. The chain
  // must therefore hold for the content of a line and not for its bytes.
  const relaid = linesOf(opened).map(({ event, ...rest }) => `${JSON.stringify({ ...rest, event })} \n`);
  rewrite(opened, () => relaid.join(''));
  const again = opened.reopen().read(task.taskId);
  expect(again).toEqual(task);
  // `read` hands out the very object that the store keeps, so what came from disk must be frozen
  // too.
  expect([again, again.sources[0], again.confirmation, again.context].every(Object.isFrozen)).toBe(true);
});

// Each row gives the damage and the code of the first read. The torn line has no marker to
// announce it, so it is refused and not cut. The byte 0xff is followed by a line end, which takes
// it past the torn-line check to the encoding check. The second hard link shares its code with a
// journal that is too big.
test.each<[string, (opened: Opened) => void, string]>([
  ['an edited event', (it) => rewrite(it, (text) => text.replace('ALLOW', 'DENY')), 'TASK_STORE_CHAIN'],
  ['a line taken out', (it) => rewrite(it, (text) => text.slice(text.indexOf('\n') + 1)), 'TASK_STORE_CHAIN'],
  ['a torn line', (it) => rewrite(it, (text) => text.slice(0, -1)), 'TASK_STORE_TORN_RECORD'],
  ['an empty line', (it) => rewrite(it, (text) => `\n${text}`), 'EXACT_JSON_SYNTAX'],
  ['foreign bytes', (it) => rewrite(it, () => Buffer.from([0xff, 10])), 'TASK_STORE_ENCODING'],
  ['a second hard link', (it) => linkSync(it.journal, `${it.journal}.2`), 'TASK_STORE_SIZE'],
  ['a marker of a running writer', (it) => leaveMarker(it, { writerPid: process.ppid }), 'TASK_STORE_BUSY'],
  [
    'a marker that fits neither side',
    (it) => leaveMarker(it, { beforeBytes: 5 }),
    'TASK_STORE_RECOVERY_REQUIRED',
  ],
])('%s closes the memory and cuts nothing', async (_name, damage, code) => {
  const onTrouble = vi.fn();
  const opened = openStore({ onTrouble });
  const { taskId } = await opened.confirm();
  damage(opened);
  // Taken after the damage: a memory that closes must leave even the damaged bytes alone.
  const bytes = readFileSync(opened.journal);
  const store = opened.reopen();
  expect([1, 2].map(() => refusalOf(() => store.read(taskId)))).toEqual([
    code,
    'TASK_STORE_RECOVERY_REQUIRED',
  ]);
  expect(readFileSync(opened.journal)).toEqual(bytes);
  expect(onTrouble.mock.calls.map(([trouble]) => trouble)).toEqual(['closed']);
});

test('after a restart of the machine, a program with the dead writer’s number keeps no memory closed', async () => {
  const opened = openStore();
  const task = await opened.confirm();
  leaveMarker(opened, { writerPid: process.ppid });
  // Dates the marker to one second after the start of 1970, before the machine last started. With
  // a fresh date the same marker gives TASK_STORE_BUSY in the table above.
  utimesSync(opened.marker, 1, 1);
  expect(opened.reopen().read(task.taskId)).toEqual(task);
  expect(existsSync(opened.marker)).toBe(false);
});

test('a line that was cut off while it was written is taken back, and the memory opens', async () => {
  const opened = openStore();
  const task = await opened.confirm();
  leaveMarker(opened, {});
  // Seven bytes without a line end, where the marker allows up to nine. The length lies between
  // its two sizes, so the load cuts back to `beforeBytes`.
  appendFileSync(opened.journal, '{"event');
  const store = opened.reopen();
  expect(store.read(task.taskId)).toEqual(task);
  // A further append and another reading show that the cut fell exactly on the end of the last
  // whole line.
  const next = store.addSource(task.taskId, task.revision, sourceOf('m2'));
  expect(opened.reopen().read(task.taskId)).toEqual(next);
});

test('a line of somebody else stops the next append; an event that is refused stops nothing', async () => {
  const { store, confirm, journal, marker } = openStore();
  const { taskId, revision } = await confirm();
  // The reducer refuses this before the journal is touched, which is why the next call with the
  // right revision passes.
  expect(refusalOf(() => store.addSource(taskId, revision + 1, sourceOf('m2')))).toBe(
    'TASK_REVISION_CONFLICT',
  );
  store.addSource(taskId, revision, sourceOf('m2'));
  appendFileSync(journal, '{}\n');
  // The revision is right this time. The refusal comes from the size: the file is three bytes
  // longer than the end that the store remembers. The marker was written before that check and
  // stays, because the file is not as this store left it.
  expect(refusalOf(() => store.addSource(taskId, revision + 1, sourceOf('m3')))).toBe('TASK_STORE_CHANGED');
  expect(existsSync(marker)).toBe(true);
  expect(refusalOf(() => store.read(taskId))).toBe('TASK_STORE_RECOVERY_REQUIRED');
});

test('killed at any step of an append, the memory opens again with the event whole or not at all, and accuses nobody', async () => {
  const outfile = await buildChild(import.meta.dirname, '../testing/killed-child.ts');
  const confirm = vi.fn<ConfirmDangerous>();
  const opened = openStore();
  await startSeal(opened.directory, confirm);
  const { taskId } = await opened.confirm();
  const kept: boolean[] = [];
  // The loop has no upper bound: it ends with the first child that gets through its append without
  // being killed and exits with 0.
  for (let step = 1; ; step += 1) {
    const { signal, status, stderr } = spawnSync(process.execPath, [
      outfile,
      opened.directory,
      taskId,
      String(step),
    ]);
    expect(await startSeal(opened.directory, confirm)).toEqual({ state: 'INTACT' });
    const store = opened.reopen();
    const { revision, sources } = store.read(taskId);
    store.addSource(taskId, revision, sourceOf(`after-${step}`));
    // `sources` was read before the addition above, so its last message is the killed child's if
    // that line survived.
    kept.push(sources.at(-1)?.messageRef === `killed-${step}`);
    if (signal) continue;
    expect(status, String(stderr)).toBe(0);
    break;
  }
  expect(confirm).not.toHaveBeenCalled();
  // Early kills must lose the event and later ones keep it, with no change back: 0000111 passes,
  // 0001011 does not.
  expect(kept.map(Number).join('')).toMatch(/^0{4,}1{3,}$/);
});

test('a long journal is read in pieces between which others work; whoever cannot wait gets the rest at once', async () => {
  const onTrouble = vi.fn();
  const { directory, journal, reopen } = openStore({ onTrouble });
  writeLongJournal(directory, 12 * 2 ** 20);
  // The task of the very last line, which is known only once the whole journal has been replayed.
  const { taskId } = JSON.parse(readFileSync(journal, 'utf8').trim().split('\n').at(-1) ?? '').event;
  const others = vi.fn();
  const timer = setInterval(others, 0);
  const store = reopen();
  await store.loadInPieces();
  clearInterval(timer);
  expect([store.knows(taskId), others.mock.calls.length > 0]).toEqual([true, true]);

  const hurried = reopen();
  const reading = hurried.loadInPieces();
  // `knows` finishes the reading that `loadInPieces` began, on the same generator. The waiting
  // promise then finds the journal serving and ends.
  expect(hurried.knows(taskId)).toBe(true);
  await reading;

  appendFileSync(journal, '{}\n');
  const damaged = reopen();
  // Resolves although the journal is damaged. The cause is kept for the first caller, and the
  // second gets the general code.
  await damaged.loadInPieces();
  expect([1, 2].map(() => refusalOf(() => damaged.knows(taskId)))).toEqual([
    'TASK_CONTRACT_FIELDS',
    'TASK_STORE_RECOVERY_REQUIRED',
  ]);
  expect(onTrouble.mock.calls.map(([trouble]) => trouble)).toEqual(['closed']);
});

test('a full journal makes room at the next start, also when that start is killed, and nothing of it is lost', async () => {
  const confirm = vi.fn<ConfirmDangerous>();
  const onTrouble = vi.fn();
  const { store, reopen, directory, journal } = openStore({ onTrouble });
  writeLongJournal(directory, 47 * 2 ** 20);
  await startSeal(directory, async () => true);
  const createIn = ({ create }: typeof store, conversationRef: string) =>
    refusalOf(() =>
      create({ projectRef: directory, conversationRef }, sourceOf('m1', { relation: 'INITIAL', text: LONG })),
    );
  // Runs until the first refusal of whatever kind; the next line checks that it is the size.
  for (let chat = 1; createIn(store, `chat ${chat}`) === 'passed'; chat += 1);
  expect(createIn(store, 'one more')).toBe('TASK_STORE_SIZE');
  expect(onTrouble).toHaveBeenLastCalledWith('full', undefined);

  const full = readFileSync(journal);
  const aside = () => readdirSync(directory).filter((name) => name !== 'tasks.jsonl');
  expect(createIn(reopen(), 'after a start')).toBe('passed');
  expect(readFileSync(join(directory, aside()[0] ?? '')).equals(full)).toBe(true);

  // As if that start had died before it stamped the seal.
  renameSync(join(directory, aside()[0] ?? ''), journal);
  await startSeal(directory, async () => true);
  // Moves the journal without stamping the seal, which is the gap between the two steps of a fresh
  // beginning.
  moveAside(journal);
  expect(await startSeal(directory, confirm)).toEqual({ state: 'INTACT' });
  expect(createIn(reopen(), 'after a death')).toBe('passed');
  // A short one goes aside by no hand of ours.
  moveAside(journal);
  // Asked before the last start, because that one meets a move the app would not have made: it
  // moves a journal aside only when it is long.
  expect(confirm).not.toHaveBeenCalled();
  expect(await startSeal(directory, confirm)).toMatchObject({ state: 'RESTORED' });
});
