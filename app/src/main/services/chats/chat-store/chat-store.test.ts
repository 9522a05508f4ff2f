/*
 * Drives the chat store through its outward calls and checks both the answers and what lies on
 * disk. Each test opens a store on a temporary folder of its own first, because the calls on
 * `chats` name no folder. Several then restart the store, or change its files by hand between two
 * calls, to show that the journal decides and that the index only follows it. The rest covers
 * search, attachments, refused input and the channels the window calls.
 */
import {
  appendFileSync,
  existsSync,
  mkdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { expect, test } from 'vitest';
import { tempFolder } from '../../../../../test/temp-folder.ts';
import { openStore } from '../testing/chat-store-fixture.ts';
import { findChats } from './find-chats.ts';
import * as chats from './index.ts';
import { CHAT_MESSAGES_MAX } from './limits.ts';

/**
 * The text defaults to the id, so a preview of `q3` tells which message came last.
 */
const question = (cid: string, text = cid) => ({ role: 'user', cid, text });
const list = (agent = 'claude') => {
  const answer = chats.listChats(agent);
  return answer.ok ? answer.chats : [];
};

test('a message is stored once, whoever repeats it, also after a restart', () => {
  const store = openStore({ data: tempFolder() });
  expect(chats.appendMessage('claude', 'c1', question('q1'), { title: 'Первый' })).toEqual({ ok: true });
  // The title gets a `__meta` line of its own ahead of the message, which is what a rebuilt index
  // reads it from.
  expect(store.lines('claude', 'c1')).toEqual([{ __meta: { title: 'Первый' } }, question('q1')]);
  store.restart();
  expect(chats.appendMessage('claude', 'c1', question('q1'))).toEqual({ ok: true, duplicate: true });
  // Written by another hand, as a crash before the index write would leave it.
  appendFileSync(store.path('claude', 'c1.jsonl'), `${JSON.stringify(question('q2'))}\n`);
  // The line added by hand changes the journal's size and so its fingerprint. Positions remembered
  // from before no longer hold, and `q2` is found by reading the journal again.
  expect(chats.appendMessage('claude', 'c1', question('q2'))).toEqual({ ok: true, duplicate: true });
  expect(chats.appendMessage('claude', 'c1', question('q3'))).toEqual({ ok: true });
  // Three messages from five calls and one foreign line: both repeats added nothing, and `q2`
  // counts although the store didn't write it.
  expect(list()).toMatchObject([{ id: 'c1', count: 3, title: 'Первый', preview: 'q3' }]);
  const answer = { role: 'bot', cid: 'a1', text: 'First, the page.\n\nIt is ready.' };
  chats.appendMessage('claude', 'c1', answer);
  // `First, the page.` is 16 characters long, so `from: 16` makes the preview start right after
  // it, without the blank lines that follow.
  chats.patchMessage('claude', 'c1', { cid: 'a1' }, { work: { items: [], from: 16 } });
  expect(list()).toMatchObject([{ preview: 'It is ready.' }]);
  // The mask drops the file type bits and leaves the permissions: the folder is open to its owner
  // alone.
  expect(statSync(store.path('claude')).mode & 0o777).toBe(0o700);
});

test('chats of all agents are found by what was said in them, and not by what else their journals hold', async () => {
  // JSON escapes the quotes and the line break, so a search through the raw journal lines would
  // miss a query that contains them.
  openStore({ data: tempFolder() });
  chats.appendMessage('claude', 'c1', question('q1', 'Озвучьте «Историю завода»\n"вслух"'), {
    title: 'Письмо',
  });
  chats.appendMessage('codex', 'c2', { role: 'bot', cid: 'a1', text: 'История ЗАВОДА готова' });
  chats.appendMessage('claude', 'c3', question('q3', 'Тёплая погода'));
  const found = async (query: string) => {
    const answer = await findChats(query);
    return answer.ok && answer.snippets;
  };
  // Case makes no difference and both agents are searched. A snippet that starts inside the
  // message opens with an ellipsis, and its line break has become a space.
  expect(await found('завода')).toEqual({
    c1: '…«Историю завода» "вслух"',
    c2: 'История ЗАВОДА готова',
  });
  // `cid` is a key in these journals but was said by nobody, so it finds nothing.
  expect([await found('завода»\n"вслух'), await found('cid')]).toEqual([{ c1: expect.any(String) }, {}]);
  // Of two searches started together, the earlier comes back empty, though `завода` has matches,
  // and only the later one answers. `ё` and `е` count as the same letter.
  expect(await Promise.all([found('завода'), found('теплая погода')])).toEqual([{}, { c3: 'Тёплая погода' }]);
  const drawing = '```svg\n<rect x="8"/><text fill="#000">lockers &amp; keys</text>\n```';
  chats.appendMessage('claude', 'c3', question('q4', `The parts:\n${drawing}`));
  // Of a drawing only its visible words count: `&amp;` is read as `&`, and the tag name `rect`
  // isn't found.
  expect([await found('locker'), await found('rect')]).toEqual([{ c3: 'The parts: lockers & keys' }, {}]);
  // The words may stand in another order than in the query, but one chat must hold them all:
  // `погода` and `завода` are in different chats.
  expect([await found('готова завода'), await found('погода завода')]).toEqual([
    { c2: '…ЗАВОДА готова' },
    {},
  ]);
});

// The `__meta` key is refused even without a value, though `JSON.stringify` would leave it out,
// and `1n` is a value that `JSON.stringify` throws on.
test.each([
  [{ text: 'no role' }],
  [{ role: 'user', __meta: undefined }],
  [{ role: 'user', cid: 'a/b' }],
  [{ role: 'bot', sources: [{ url: '' }] }],
  [{ role: 'bot', text: 'x'.repeat(2 * 1024 * 1024) }],
  [{ role: 'bot', dur: 1n }],
])('refuses a message that would spoil its journal and writes nothing (%#)', (message) => {
  const store = openStore({ data: tempFolder() });
  expect(chats.appendMessage('claude', 'c1', message)).toMatchObject({ ok: false });
  // A refusal has to come before any folder is made, or a bad first message would leave an empty
  // store behind.
  expect(existsSync(store.path())).toBe(false);
});

test('an index that is lost, damaged or behind is made good from the journals', () => {
  const store = openStore({ data: tempFolder() });
  const fields = { title: 'Имя', icon: 'sun', createdAt: 5, updatedAt: 7 };
  chats.appendMessage('claude', 'c1', question('a', '  many \n\t blanks '), fields);
  chats.updateMeta('claude', 'c1', { title: null });
  // The three cases are a file cut short, valid JSON of the wrong shape, and no file at all.
  for (const spoil of ['{"chats":', '[]', undefined]) {
    if (spoil === undefined) rmSync(store.path('claude', 'index.json'));
    else writeFileSync(store.path('claude', 'index.json'), spoil);
    // Without a restart the index in memory would answer, and the spoiled file would never be
    // read.
    store.restart();
    // The cleared title gives way to the question's text, trimmed but with its inner blanks, while
    // the preview folds them. `updatedAt` isn't expected back as 7, since no journal line holds
    // it.
    expect(list()).toMatchObject([
      { id: 'c1', title: 'many \n\t blanks', icon: 'sun', createdAt: 5, count: 1, preview: 'many blanks' },
    ]);
  }
});

test('one chat that cannot be read hides no other, and keeps its entry', () => {
  const store = openStore({ data: tempFolder() });
  chats.appendMessage('claude', 'good', question('a'), { updatedAt: 1 });
  chats.appendMessage('claude', 'bad', question('b'), { updatedAt: 2 });
  rmSync(store.path('claude', 'bad.jsonl'));
  // A folder in the journal's place makes reading fail in another way than a missing file would.
  mkdirSync(store.path('claude', 'bad.jsonl'));
  expect(list().map(({ id, count }) => [id, count])).toEqual([
    ['bad', 1],
    ['good', 1],
  ]);
});

test('a patch finds its message by id or place, and keeps only what may change', async () => {
  const store = openStore({ data: tempFolder() });
  const answer = { role: 'bot', cid: 'b', text: 'answer', comment: 'old' };
  chats.appendMessage('claude', 'c1', question('a'));
  chats.appendMessage('claude', 'c1', answer);
  // A mixture of what may change and what may not: the result below takes neither `text` nor
  // `shots`.
  const set = { rating: 'up', comment: null, reaction: '👍🏽', text: 'forged', dur: 1.9, shots: ['../x'] };
  expect(chats.patchMessage('claude', 'c1', { cid: 'b' }, set)).toEqual({ ok: true });
  expect(chats.patchMessage('claude', 'c1', 0, { reaction: '🇦🇲' })).toEqual({ ok: true });
  // 0.9 is no place, 2 is one past the last of two messages, and in the last case both values are
  // refused, which leaves nothing to write.
  for (const [address, change, error] of [
    [0.9, set, 'неверный индекс'],
    [{ cid: 'none' }, set, 'нет такого сообщения'],
    [2, set, 'нет такого сообщения'],
    [1, { dur: 700_000, reaction: 'ok' }, 'пустая правка'],
  ] as const)
    expect(chats.patchMessage('claude', 'c1', address, change)).toMatchObject({ ok: false, error });
  expect(chats.patchMessage('claude', 'gone', 0, set)).toMatchObject({
    error: 'чата больше нет',
    missing: true,
  });
  // A patch must not create the journal of a chat that is gone.
  expect(existsSync(store.path('claude', 'gone.jsonl'))).toBe(false);
  // `dur` is cut from 1.9 to 1, and the cleared comment is stored as `null`, not removed.
  const changed = { ...answer, rating: 'up', comment: null, reaction: '👍🏽', dur: 1 };
  expect(await chats.loadChat('claude', 'c1')).toEqual({
    ok: true,
    messages: [{ ...question('a'), reaction: '🇦🇲' }, changed],
    total: 2,
  });
  // A limit of 0 is taken at its word and not as no limit; the total still counts the whole chat.
  expect(await chats.loadChat('claude', 'c1', { offset: 1, limit: 0 })).toEqual({
    ok: true,
    messages: [],
    total: 2,
  });
});

test('a whole rewrite keeps the fields it does not name', () => {
  const store = openStore({ data: tempFolder() });
  chats.appendMessage('claude', 'c1', question('a'), { title: 'Имя', icon: 'sun' });
  chats.updateMeta('claude', 'c1', { cwd: '/home/me/project' });
  expect(chats.replaceChat('claude', 'c1', [question('b')], { title: 'Новое', icon: null })).toEqual({
    ok: true,
  });
  // With the index gone, `cwd` can only come from the rewritten journal, so the rewrite must have
  // carried it over although its snapshot didn't name it.
  rmSync(store.path('claude', 'index.json'));
  store.restart();
  const [entry] = list();
  expect(entry).toMatchObject({ title: 'Новое', cwd: '/home/me/project', count: 1, preview: 'b' });
  expect(entry).not.toHaveProperty('icon');
  expect(chats.appendMessage('claude', 'c1', question('b'))).toMatchObject({ duplicate: true });
});

test('a chat full of messages refuses one more', () => {
  openStore({ data: tempFolder() });
  // Exactly the maximum is still accepted; one more is refused, whether appended or brought by a
  // rewrite.
  const full = Array.from({ length: CHAT_MESSAGES_MAX }, () => ({ role: 'user' }));
  chats.replaceChat('claude', 'full', full);
  expect(chats.appendMessage('claude', 'full', question('a'))).toMatchObject({ ok: false });
  expect(chats.replaceChat('claude', 'full', [...full, question('a')])).toMatchObject({ ok: false });
});

test('a chat leaves with its files, and one left half deleted counts what it still holds', () => {
  const store = openStore({ data: tempFolder() });
  chats.appendMessage('claude', 'c1', question('a'));
  const old = readFileSync(store.path('claude', 'c1.jsonl'));
  writeFileSync(`${store.data}/pic.png`, 'pixels');
  chats.saveAttachment('claude', 'c1', 'a-0.png', `${store.data}/pic.png`);
  expect(chats.deleteChat('claude', 'c1')).toEqual({ ok: true });
  // Deleting twice is no error, so a caller may repeat a delete that stopped halfway.
  expect(chats.deleteChat('claude', 'c1')).toEqual({ ok: true });
  expect([list(), existsSync(store.path('claude', 'att', 'c1'))]).toEqual([[], false]);
  // Puts the journal back without an index entry, as a delete that couldn't remove the file would
  // leave it. The old message then counts along with the new one.
  writeFileSync(store.path('claude', 'c1.jsonl'), old);
  chats.appendMessage('claude', 'c1', question('b'));
  expect(list()).toMatchObject([{ count: 2 }]);
});

test('a chat goes only when no answer is under way that would bring it back', async () => {
  let isAnswered = true;
  const store = openStore({ data: tempFolder(), isAnswered: () => isAnswered });
  chats.appendMessage('claude', 'c1', question('q1'));
  // Goes through the channel, because `deleteChat` itself doesn't ask whether an answer is under
  // way.
  const remove = () => store.call('chats:delete', 'claude', 'c1');
  expect([await remove(), list().length]).toEqual([
    { ok: false, error: expect.any(String), missing: true },
    1,
  ]);
  isAnswered = false;
  expect([await remove(), list().length]).toEqual([{ ok: true }, 0]);
});

test('a deleted chat leaves the files that a branch of it attaches, whoever else speaks of one', async () => {
  openStore({ data: tempFolder() });
  const sent = (...paths: string[]) => ({
    role: 'user',
    attachments: paths.map((path) => ({ kind: 'text', name: 'a', path })),
  });
  chats.appendMessage('claude', 'c1', sent('/up/plan.csv', '/up/"own".csv'));
  chats.appendMessage('claude', 'c2', sent('/up/plan.csv'));
  // Only an attachment keeps a file: `plan.csv` is held by the second chat, while `"own".csv` is
  // merely spoken of in the third, so it still belongs to the first chat alone.
  const work = { v: 1, items: [{ k: 'step', text: 'cat /up/"own".csv' }] };
  chats.appendMessage('codex', 'c3', { role: 'bot', text: 'I read /up/"own".csv yesterday.', work });
  expect(await chats.ownFilesOf('claude', 'c1', ['/up/plan.csv', '/up/"own".csv'])).toEqual([
    '/up/"own".csv',
  ]);
});

test('a copy is known by its name; its path is made on loading and never stored', async () => {
  const store = openStore({ data: tempFolder() });
  writeFileSync(`${store.data}/pic.png`, 'pixels');
  const saved = chats.saveAttachment('claude', 'c1', 'q1-0.png', `${store.data}/pic.png`);
  expect(saved).toEqual(chats.attachmentPath('claude', 'c1', 'q1-0.png'));
  const path = saved.ok ? saved.path : '';
  expect(statSync(path).mode & 0o777).toBe(0o600);
  const copy = { kind: 'image', name: 'pic.png', att: 'q1-0.png' };
  const older = { kind: 'image', name: 'old.png', path: '/old.png' };
  chats.appendMessage('claude', 'c1', { role: 'user', attachments: [{ ...copy, path }, older] });
  // The path is dropped where `att` names a copy, but stays on the older attachment, which has
  // nothing else to be found by.
  expect(store.lines('claude', 'c1').at(-1)).toEqual({ role: 'user', attachments: [copy, older] });
  expect(await chats.loadChat('claude', 'c1')).toMatchObject({
    messages: [{ attachments: [{ ...copy, path }, older] }],
  });

  expect(chats.saveAttachment('claude', 'c1', 'x.png', '/none')).toMatchObject({ ok: false, code: 'ENOENT' });
  // A way round through the parent folder, another chat's copy, a file outside the attachments and
  // the parent itself are all refused, without the `missing` mark that an absent copy gets.
  for (const foreign of ['../c1/q1-0.png', path.replace('/c1/', '/c2/'), `${store.data}/pic.png`, '..'])
    expect(chats.deleteAttachment('claude', 'c1', foreign)).toEqual({ ok: false });
  expect(chats.deleteAttachment('claude', 'c1', path)).toEqual({ ok: true });
  expect(chats.deleteAttachment('claude', 'c1', 'q1-0.png')).toEqual({ ok: true, missing: true });
});

test('a branch keeps its pictures when the chat it came from is deleted', async () => {
  const store = openStore({ data: tempFolder() });
  const secret = `${store.data}/secret.png`;
  writeFileSync(secret, 'pixels');
  chats.saveAttachment('claude', 'c1', 'q1-0.png', secret);
  const attachments = [{ kind: 'image', name: 'pic.png', att: 'q1-0.png' }];
  chats.appendMessage('claude', 'c1', { ...question('q1'), attachments });
  const source = await chats.loadChat('claude', 'c1');
  const messages = source.ok ? source.messages : [];
  const forged = { role: 'user', attachments: [{ att: 'secret.png', path: secret }] };
  // The branch gets copies of its own here, so this must come before the delete, which removes the
  // first chat's attachment folder.
  chats.replaceChat('claude', 'branch', [...messages, forged]);
  chats.deleteChat('claude', 'c1');
  const branch = await chats.loadChat('claude', 'branch');
  const path = store.path('claude', 'att', 'branch', 'q1-0.png');
  expect(branch).toMatchObject({ messages: [{ attachments: [{ att: 'q1-0.png', path }] }, {}] });
  expect(readFileSync(path, 'utf8')).toBe('pixels');
  // The forged attachment names a file outside the attachment folders, so it must not be copied
  // into the branch.
  expect(existsSync(store.path('claude', 'att', 'branch', 'secret.png'))).toBe(false);
});

test('engines get what they continue with, and cannot change the store through it', () => {
  openStore({ data: tempFolder() });
  chats.appendMessage('claude', 'c1', question('a'), { sessionId: 's1', forkPending: true });
  expect(chats.getChatMeta('claude', 'c1')).toEqual({
    title: '',
    sessionId: 's1',
    threadId: '',
    acct: '',
    forkPending: true,
  });
  // Entries are kept in a `Map`, so this name finds no inherited member.
  expect(chats.getChatMeta('claude', '__proto__')).toBeUndefined();
});

test('a foreign page is refused before anything runs', () => {
  const store = openStore({ data: tempFolder() });
  // Reading, writing and deleting channels are refused alike, and the answer is there at once,
  // with nothing to await.
  for (const channel of ['chats:list', 'chats:append', 'chats:delete-backups'])
    expect(store.callFromElsewhere(channel)).toMatchObject({
      ok: false,
      error: expect.stringContaining('VARNOLT'),
    });
});
