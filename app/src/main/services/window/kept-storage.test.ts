/*
 * Runs registerKeptStorage on temporary folders and checks what comes back after a full disk, a
 * damaged page storage or a crash. `open` collects the handlers in a map, so that a test can call
 * them as the page would, with `keep` and `kept`. Opening the same folder again stands for the
 * next start: what still waits in the first one's memory is unknown to the second. A disk that
 * refuses is played by a plain file in the folder's place, or by the `disk` flag.
 */
import { cpSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setImmediate as nextTurn } from 'node:timers/promises';
import { expect, test, vi } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { appBridge } from '../../../shared/channels/app.ts';
import { registerKeptStorage } from './kept-storage.ts';

/**
 * Hoisted because vi.mock moves above the imports and its writeFile needs this flag. The tests of
 * this file share it, so whoever sets it must clear it.
 */
const disk = vi.hoisted(() => ({ isFull: false }));
vi.mock(import('node:fs/promises'), async (load) => {
  const real = await load();
  const writeFile: typeof real.writeFile = async (...call) => {
    if (disk.isFull) throw Object.assign(new Error('No space left'), { code: 'ENOSPC' });
    return real.writeFile(...call);
  };
  return { ...real, writeFile };
});

function open(folder: string, pageStorage = tempFolder(), tellUnsaved?: (isUnsaved: boolean) => void) {
  const calls = new Map<string, (event: unknown, ...args: never[]) => unknown>();
  const note = (channel: string, answer: (event: unknown, ...args: never[]) => unknown) =>
    void calls.set(channel, answer);
  const { save, hasLooseWords } = registerKeptStorage(
    { handle: note, on: note, validateSender: () => true },
    folder,
    pageStorage,
    tellUnsaved,
  );
  const call = (channel: string, ...args: unknown[]) => calls.get(channel)?.({}, ...(args as never[]));
  return {
    save,
    hasLooseWords,
    keep: (key: string, value: string | null, writes?: string) =>
      call(appBridge.keepStored.channel, key, value, writes),
    kept: (writes = 0) => call(appBridge.keptStored.channel, writes),
  };
}

test('what the disk does not take is kept in memory, and written once it can be', async () => {
  const folder = join(tempFolder(), 'window-storage');
  // As good as a full disk: nothing can be written below it.
  writeFileSync(folder, '');
  const first = open(folder);
  first.keep('projects', 'old');
  first.keep('look', 'dark');
  await first.save();
  expect(await first.kept()).toEqual({ projects: 'old', look: 'dark' });
  expect(first.hasLooseWords()).toBe(false);
  first.keep('composer:unsent', 'Dear Ann');
  // No save is awaited here: `keep` puts the words into `waiting` at once, and the retry timer of
  // the earlier failed save still marks the disk as refusing.
  expect(first.hasLooseWords()).toBe(true);
  first.keep('composer:unsent', null);
  await first.save();
  rmSync(folder);
  first.keep('projects', 'new');
  await first.save();
  expect(await open(folder).kept()).toEqual({ projects: 'new', look: 'dark', 'composer:unsent': null });
  first.keep('look', null);
  await first.save();
  expect(await open(folder).kept()).toEqual({ projects: 'new', look: null, 'composer:unsent': null });
});

test('who writes while the disk is full is told once, and so is the end of it', async () => {
  disk.isFull = true;
  const told: boolean[] = [];
  const folder = join(tempFolder(), 'window-storage');
  const storage = open(folder, undefined, (isUnsaved) => told.push(isUnsaved));
  storage.keep('projects', 'new');
  await storage.save();
  expect(told).toEqual([]);
  for (const words of ['Dear', 'Dear Ann']) {
    storage.keep('composer:unsent', words);
    await storage.save();
  }
  // `projects` alone told nothing, since it isn't among the person's words. 'Dear' told true, and
  // 'Dear Ann' found hasTold already set.
  expect(told).toEqual([true]);
  disk.isFull = false;
  await storage.save();
  expect(told).toEqual([true, false]);
});

test('an answer that has ended leaves no file behind', async () => {
  const folder = join(tempFolder(), 'window-storage');
  const storage = open(folder);
  for (const words of ['Dear', null]) {
    // A key with this start loses its file on null, where another key would keep a file that holds
    // the null. `next` goes at the end of each full save.
    storage.keep('sundrel.providerWords.turn-1', words);
    await storage.save();
  }
  expect(readdirSync(folder)).toEqual([]);
});

test('a film that no disk takes is asked about before the window closes', async () => {
  const folder = join(tempFolder(), 'window-storage');
  writeFileSync(folder, '');
  const storage = open(folder);
  storage.keep('vnt.videoPrefs', '{"cuts":{"/house":{"clips":[]}}}');
  await storage.save();
  expect(storage.hasLooseWords()).toBe(true);
  rmSync(folder);
  await storage.save();
  expect(storage.hasLooseWords()).toBe(false);
});

test('a page whose own storage holds as many writes is given nothing', async () => {
  const folder = join(tempFolder(), 'window-storage');
  const first = open(folder);
  const entries = { projects: 'new', 'sundrel.storageWhole': '10' };
  first.keep('projects', 'new', '10');
  await first.save();
  const next = open(folder);
  // The stored count is 10. A page with 9 writes is behind and gets all, 10 matches and gets
  // nothing, and 0 never counts as a match, so it gets all.
  expect([await next.kept(9), await next.kept(10), await next.kept()]).toEqual([entries, {}, entries]);
});

test('a page whose storage has lost writes from its middle is given all, unless its last ones are newer', async () => {
  const [folder, pageStorage] = [join(tempFolder(), 'window-storage'), tempFolder()];
  const first = open(folder, pageStorage);
  const entries = { projects: 'new', 'sundrel.storageWhole': '10' };
  first.keep('projects', 'new', '10');
  await first.save();
  const line = '(ignoring error) /leveldb/000006.log: dropping 30028 bytes; Corruption: checksum mismatch\n';
  writeFileSync(join(pageStorage, 'LOG'), `Recovering log #6\n${line}`);
  const next = open(folder, pageStorage);
  // For 10 the counts match, but the dropped bytes in LOG turn the empty answer into all entries.
  // 11 is above 10 and gives null before LOG is read.
  expect([await next.kept(10), await next.kept(11)]).toEqual([entries, null]);
});

test('once a new task is in a file, a crash at any moment leaves it there for every later start', async () => {
  const folder = join(tempFolder(), 'window-storage');
  const first = open(folder);
  first.keep('projects', 'shop', '9');
  await first.save();
  first.keep('tasks', 'Check the tests', '10');
  let isSaved = false;
  void first.save().then(() => {
    isSaved = true;
  });
  const copies: string[] = [];
  // Each round copies the folder while the save is under way, as a crash would leave it. Copies
  // without the task don't count: it had reached no file yet.
  while (!isSaved) {
    await nextTurn();
    const copy = tempFolder();
    try {
      // An unfinished file may get its name during the copy.
      cpSync(folder, copy, { recursive: true, filter: (path) => !path.endsWith('.tmp') });
    } catch {
      // A file went during the copy, which then is of no single moment.
      continue;
    }
    const isThere = (name: string) => readFileSync(join(copy, name), 'utf8').includes('Check the tests');
    if (readdirSync(copy).some(isThere)) copies.push(copy);
  }
  expect(copies.length).toBeGreaterThan(1);
  for (const copy of copies) {
    const second = open(copy);
    // This save replaces `next`. A task that stands there alone survives because takeOver first
    // moves it into `waiting`.
    second.keep('look', 'dark', '11');
    await second.save();
    // `second` has its memory besides the files, the fresh start has the files alone. 9 is below
    // the stored 11, so both answer with all entries.
    for (const start of [second, open(copy)])
      expect(await start.kept(9)).toMatchObject({ tasks: 'Check the tests', look: 'dark' });
  }
});
