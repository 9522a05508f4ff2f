/*
 * Checks how journal lines fold into messages and chat fields, and how the store carries on after
 * a journal was damaged. The first tests hand lines straight to the parser; the later ones open a
 * store on a temporary folder, cut or extend its files directly, and then read and append through
 * the store's own calls.
 */
import { appendFileSync, readFileSync, truncateSync, writeFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { tempFolder } from '../../../../../test/temp-folder.ts';
import { openStore } from '../testing/chat-store-fixture.ts';
import { appendMessage, loadChat, readJournalSync } from './index.ts';
import { parseJournal } from './journal.ts';

const fold = (...lines: unknown[]) =>
  parseJournal(lines.map((line) => JSON.stringify(line)).join('\n'), 'test', 0);

// The number is the expected skipped count. The last two rows expect 0 because their lines are
// understood, one as chat fields and one as a patch without a permitted key, though neither
// changes a message.
test.each<[string, unknown, number]>([
  ['a place between two messages', { __patch: 0.5, set: { rating: 'up' } }, 1],
  ['a place before the first', { __patch: -1, set: { rating: 'up' } }, 1],
  ['a message not read yet', { __patch: 1, set: { rating: 'up' } }, 1],
  ['no fields to set', { __patch: 0 }, 1],
  ['null', null, 1],
  ['no known kind', { text: 'x' }, 1],
  ['a control line that looks like a message', { __meta: {}, role: 'user' }, 0],
  ['a field that never changes', { __patch: 0, set: { text: 'forged' } }, 0],
])('a line with %s leaves the messages alone', (_name, line, skipped) => {
  const first = { role: 'user', text: 'one' };
  expect(fold(first, line, { role: 'bot' })).toMatchObject({ messages: [first, { role: 'bot' }], skipped });
});

test('later lines win, and a cleared field stays cleared', () => {
  const folded = fold(
    { __meta: { title: 'A', icon: 'sun' } },
    { role: 'bot', comment: 'good' },
    { __patch: 0, set: { rating: 'up', comment: null } },
    { __meta: { title: null } },
  );
  // The cleared title stays as null instead of losing its key, and icon survives because each line
  // overrides only the fields it names.
  expect(folded.meta).toEqual({ title: null, icon: 'sun' });
  expect(folded.messages).toEqual([{ role: 'bot', rating: 'up', comment: null }]);
});

test('a journal cut at any byte of its last two lines keeps every whole line, and the next append is sound', async () => {
  const store = openStore({ data: tempFolder() });
  const say = (chatId: string, cid: string, text: string) =>
    appendMessage('claude', chatId, { role: 'user', cid, text }, { title: 'Т' });
  for (const [cid, text] of [
    ['a', 'первое'],
    ['b', 'второе "с кавычкой"'],
    ['c', 'третье 😀'],
  ] as const)
    expect(say('whole', cid, text)).toEqual({ ok: true });
  const journal = readFileSync(store.path('claude', 'whole.jsonl'));
  // Finds where the second-to-last line starts, stepping back over the final line feed first. For
  // "a\nb\nc\n" the searches give 3, then 1, so the result is 2, the start of "b".
  const thirdFromEnd = journal.lastIndexOf('\n', journal.lastIndexOf('\n', journal.length - 2) - 1) + 1;

  // Cuts go by byte, so some fall inside a Cyrillic letter or the emoji.
  for (let cut = thirdFromEnd; cut <= journal.length; cut += 1) {
    const chatId = `cut${cut}`;
    const path = store.path('claude', `${chatId}.jsonl`);
    writeFileSync(path, journal.subarray(0, cut));
    const left = journal.subarray(0, cut).toString().split('\n');
    // A last line that lacks only its line feed still counts as whole.
    const whole = left.filter((line) => isWhole(line) && line.includes('"role"')).length;
    expect(readJournalSync('claude', chatId)?.messages).toHaveLength(whole);

    expect(say(chatId, 'new', 'после обрыва')).toEqual({ ok: true });
    const loaded = await loadChat('claude', chatId);
    expect(loaded).toMatchObject({ ok: true, total: whole + 1 });
    expect(loaded.ok && loaded.messages.at(-1)).toMatchObject({ cid: 'new', text: 'после обрыва' });
    const last = left.at(-1) ?? '';
    // The append closes a torn rest with a line feed, so it remains as one skipped line; a cut at
    // a line's end leaves none.
    expect(readJournalSync('claude', chatId)?.skipped).toBe(last === '' || isWhole(last) ? 0 : 1);
  }
});

function isWhole(line: string): boolean {
  try {
    return typeof JSON.parse(line) === 'object';
  } catch {
    return false;
  }
}

test('a message survives a torn line of another hand, and the count is the journal’s own', async () => {
  const store = openStore({ data: tempFolder() });
  appendMessage('codex', 'x1', { role: 'user', text: 'one' });
  // Adds one whole line and one torn one behind the store's back; with "three" appended after
  // them, the count must be 3.
  appendFileSync(store.path('codex', 'x1.jsonl'), '{"role":"user","text":"two"}\n{"role":"us');
  appendMessage('codex', 'x1', { role: 'user', text: 'three' });
  expect(store.call('chats:list', 'codex')).toMatchObject({
    chats: [{ id: 'x1', count: 3, preview: 'three' }],
  });
  // An emptied journal has neither messages nor fields, so its chat must leave the list.
  truncateSync(store.path('codex', 'x1.jsonl'), 0);
  expect(store.call('chats:list', 'codex')).toMatchObject({ ok: true, chats: [] });
});

test('no folder is needed to read', () => {
  openStore({ data: tempFolder() });
  expect(readJournalSync('claude', 'c1')).toEqual({ messages: [], meta: {}, skipped: 0, bytes: 0 });
  // An id that would lead out of the folder gives undefined, unlike the empty journal of an absent
  // chat.
  expect(readJournalSync('claude', '../c1')).toBeUndefined();
});
