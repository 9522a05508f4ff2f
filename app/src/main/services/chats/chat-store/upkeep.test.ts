/*
 * Runs the store's rarer work through its public functions on real temporary folders: taking in
 * chats from the window's own storage, measuring and removing files, and the warning about space.
 * Each test opens a store on a folder of its own, so counts and sizes start from nothing.
 */
import { existsSync, readdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { tempFolder } from '../../../../../test/temp-folder.ts';
import { openStore } from '../testing/chat-store-fixture.ts';
import * as chats from './index.ts';

const user = (text: string, cid?: string) => ({ role: 'user', text, ...(cid && { cid }) });
const texts = (agent: string, chatId: string) =>
  chats.readJournalSync(agent, chatId)?.messages.map(({ text }) => text);

test('chats of the window’s own storage move in once, however often they are sent', () => {
  const store = openStore({ data: tempFolder() });
  // Two equal messages without ids must both survive, while the one without a role is left out:
  // hence the count of 2 below.
  const old = {
    id: 'c1',
    title: 'Старый',
    updatedAt: 5,
    messages: [user('да'), user('да'), { text: 'no role' }],
  };
  // The slash makes this id unfit for a file name, yet the chat must still be listed with its
  // message.
  const unusable = { id: 'c/2', title: 'Имя', messages: [user('x')] };
  expect(chats.migrateChats('claude', [old, unusable, 'junk'])).toEqual({ ok: true });
  expect(chats.migrateChats('claude', [old, unusable])).toEqual({ ok: true });
  const listed = chats.listChats('claude');
  expect(listed).toMatchObject({ migrated: true });
  expect(listed.ok && listed.chats.map(({ title, count }) => [title, count]).sort()).toEqual([
    ['Имя', 1],
    ['Старый', 2],
  ]);
  const backups = readdirSync(store.path()).filter((name) => name.startsWith('backup-claude-'));
  // The backup holds the input as it was sent, with the junk and the message without a role.
  expect(JSON.parse(readFileSync(store.path(backups[0] ?? ''), 'utf8'))).toEqual([old, unusable, 'junk']);
});

test('a second migration adds what the store lacks and removes nothing', () => {
  openStore({ data: tempFolder() });
  chats.appendMessage('claude', 'c1', user('a', 'a'), { title: 'Новее', updatedAt: 9 });
  chats.appendMessage('claude', 'c1', { role: 'bot', cid: 'answer', text: 'from the engine' });
  // The first message is held already under the id `a`. The second has the same text but another
  // id, so it is a different message and is added at the end.
  const copy = { id: 'c1', title: 'Давнее', updatedAt: 5, messages: [user('a', 'a'), user('a', 'a2')] };
  expect(chats.migrateChats('claude', [copy])).toEqual({ ok: true });
  expect(texts('claude', 'c1')).toEqual(['a', 'from the engine', 'a']);
  // This copy is newer than the stored time, 10 against 9, so its title wins; its messages are all
  // held by now and the count stays 3.
  expect(chats.migrateChats('claude', [{ ...copy, title: 'Свежее', updatedAt: 10 }])).toEqual({ ok: true });
  expect(chats.listChats('claude')).toMatchObject({ chats: [{ title: 'Свежее', updatedAt: 10, count: 3 }] });
});

test('a migration with one message over the cap writes nothing at all', () => {
  const store = openStore({ data: tempFolder() });
  // The chat before it is fine, which shows that one bad chat holds back the whole batch.
  const big = { id: 'c2', messages: [user('x'.repeat(3 * 1024 * 1024))] };
  expect(chats.migrateChats('claude', [{ id: 'c1', messages: [user('a')] }, big])).toMatchObject({
    ok: false,
  });
  expect(existsSync(store.path())).toBe(false);
});

test('sizes and removal see backups and journals only, never through a link', () => {
  const store = openStore({ data: tempFolder() });
  const nothing = { ok: true, chatsBytes: 0, backupBytes: 0, backupCount: 0 };
  expect(chats.chatsDiskUsage()).toEqual(nothing);
  // Even an empty migration leaves a backup: the text `[]`, the 2 bytes counted below.
  chats.migrateChats('claude', []);
  writeFileSync(`${store.data}/target`, 'precious');
  // Both links bear names that the store looks for. Following them would add the target's 8 bytes
  // to the sums, and the removal must leave the target whole.
  symlinkSync(`${store.data}/target`, store.path('backup-claude-2020.json'));
  symlinkSync(`${store.data}/target`, store.path('claude', 'link.jsonl'));
  expect(chats.chatsDiskUsage()).toEqual({ ...nothing, backupBytes: 2, backupCount: 1 });
  expect(chats.deleteBackups()).toEqual({ ok: true, deleted: 1, freedBytes: 2 });
  expect(readFileSync(`${store.data}/target`, 'utf8')).toBe('precious');
  expect(chats.chatsDiskUsage()).toEqual(nothing);
});

test('a large store warns the window once, not at every message', async () => {
  const store = openStore({ data: tempFolder(), warnDirBytes: 10 });
  // The folder is measured at appends 1 and 51, so 60 appends reach the second check, and the
  // hour's pause between warnings has to silence it.
  for (let n = 0; n < 60; n += 1) chats.appendMessage('claude', 'c1', user(`${n}`));
  // The size is measured asynchronously, so the warning comes some time after the loop.
  await expect.poll(() => store.sent).toEqual([['chats:space-warning', { bytes: expect.any(Number) }]]);
});
