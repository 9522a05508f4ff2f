import { readdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { appBridge } from '../../../shared/channels/app.ts';
import { registerKeptStorage } from './kept-storage.ts';

function open(folder: string, pageStorage = tempFolder()) {
  const calls = new Map<string, (event: unknown, ...args: never[]) => unknown>();
  const note = (channel: string, answer: (event: unknown, ...args: never[]) => unknown) =>
    void calls.set(channel, answer);
  const { save, hasLooseWords } = registerKeptStorage(
    { handle: note, on: note, validateSender: () => true },
    folder,
    pageStorage,
  );
  const call = (channel: string, ...args: unknown[]) => calls.get(channel)?.({}, ...(args as never[]));
  return {
    save,
    hasLooseWords,
    keep: (key: string, value: string | null) => call(appBridge.keepStored.channel, key, value),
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

test('an answer that has ended leaves no file behind', async () => {
  const folder = join(tempFolder(), 'window-storage');
  const storage = open(folder);
  for (const words of ['Dear', null]) {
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
  for (const [key, value] of Object.entries(entries)) first.keep(key, value);
  await first.save();
  const next = open(folder);
  expect([await next.kept(9), await next.kept(10), await next.kept()]).toEqual([entries, {}, entries]);
});

test('a page whose storage has lost writes from its middle is given all, unless its last ones are newer', async () => {
  const [folder, pageStorage] = [join(tempFolder(), 'window-storage'), tempFolder()];
  const first = open(folder, pageStorage);
  const entries = { projects: 'new', 'sundrel.storageWhole': '10' };
  for (const [key, value] of Object.entries(entries)) first.keep(key, value);
  await first.save();
  const line = '(ignoring error) /leveldb/000006.log: dropping 30028 bytes; Corruption: checksum mismatch\n';
  writeFileSync(join(pageStorage, 'LOG'), `Recovering log #6\n${line}`);
  const next = open(folder, pageStorage);
  expect([await next.kept(10), await next.kept(11)]).toEqual([entries, {}]);
});
