/*
 * Checks that the chat list survives a process that dies while `index.json` is behind the
 * journals, and that the file is in fact written less often than chats change. The first test lets
 * a child process work on a folder until it is killed, then opens the same folder here and
 * compares the list with what the child last told. Both tests read the file directly, since the
 * loaded index would hide that it is behind.
 */
import { spawnSync } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { buildChild } from '../../../../../test/child-program.ts';
import { tempFolder } from '../../../../../test/temp-folder.ts';
import type { ChatList } from '../../../../shared/channels/chats.ts';
import { openStore, type StoreForTests } from '../testing/chat-store-fixture.ts';
import * as chats from './index.ts';

/** What the window shows of each chat, in its order. */
const shown = (list: ChatList) =>
  list.ok &&
  list.chats.map(({ id, title, icon, sessionId, archived, createdAt, count, preview }) => ({
    ...{ id, title, icon, sessionId, archived, createdAt, count, preview },
  }));
const countOnDisk = (store: StoreForTests, id: string): number =>
  JSON.parse(readFileSync(store.path('claude', 'index.json'), 'utf8')).chats[id]?.count;

test('killed after any change, the workspace lists its chats as they were', async () => {
  const data = tempFolder();
  const script = await buildChild(import.meta.dirname, '../testing/changing-child.ts');
  const store = openStore({ data });
  let wasBehind = 0;
  for (let run = 1; run <= 12; run++) {
    // 7 and 12 share no factor, so the twelve runs ask for each number from 1 to 12 once: run 1
    // gives 8, run 2 gives 3, run 12 gives 1.
    const changes = 1 + ((run * 7) % 12);
    const { signal } = spawnSync(process.execPath, [script, data, `${run}`, `${changes}`], {
      stdio: ['ignore', 'ignore', 'inherit'],
    });
    expect(signal).toBe('SIGKILL');
    const told = JSON.parse(readFileSync(join(data, 'told'), 'utf8').trimEnd().split('\n').at(-1) ?? '');
    store.restart();
    for (const { id, count, sessionId = '' } of told.chats) {
      // Read before the store is asked about this chat, because loading an index repairs it from
      // the journals and saves it.
      if (countOnDisk(store, id) !== count) wasBehind += 1;
      expect(chats.getChatMeta('claude', id)?.sessionId).toBe(sessionId);
    }
    expect(shown(chats.listChats('claude')), `run ${run}`).toEqual(shown(told));
  }
  // Guards the test itself: had the file kept up in nearly every run, equal lists would prove
  // nothing about the journals.
  expect(wasBehind).toBeGreaterThan(5);
});

test('many messages share one writing of the index', () => {
  const store = openStore({ data: tempFolder() });
  const say = (n: number) => chats.appendMessage('claude', 'c1', { role: 'user', ts: n }, { updatedAt: n });
  for (let n = 1; n < 9; n++) say(n);
  // The first message makes the chat and is written at once; the seven after it wait for
  // `saveIndexes`.
  expect(countOnDisk(store, 'c1')).toBe(1);
  chats.saveIndexes();
  expect(countOnDisk(store, 'c1')).toBe(8);
});
