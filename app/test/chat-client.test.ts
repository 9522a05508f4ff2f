// @vitest-environment happy-dom
import { renameSync, writeFileSync } from 'node:fs';
import { beforeEach, expect, test } from 'vitest';
import * as chatStore from '../src/main/services/chats/chat-store/index.ts';
import { openStore, type StoreForTests } from '../src/main/services/chats/testing/chat-store-fixture.ts';
import { PLAN_DOC_PREFIX } from '../src/renderer/base/stored.ts';
import { forgetStores } from '../src/renderer/chats/agent-store.ts';
import { chatStoreEnsureLoaded, chatStoreInit } from '../src/renderer/chats/chat-loading.ts';
import {
  persistChatDelete,
  persistChatMessage,
  persistChatMeta,
  persistChatReplace,
  persistMessagePatch,
} from '../src/renderer/chats/persist-chat.ts';
import { newChatObject, newUserMessage } from '../src/renderer/state/chat-record.ts';
import { chatsOf, findLoadedChat } from '../src/renderer/state/chats.ts';
import { chatsBridge } from '../src/shared/channels/chats.ts';
import { tempFolder } from './temp-folder.ts';

/**
 * Runs the page's chat code against the main process's store in a temporary folder. A bridge built
 * from chatsBridge carries each call across and notes its name. The tests change a chat in memory,
 * call a persist function, wait with settled, and then compare the store's journal with what
 * localStorage still holds under COPY, the changes not yet confirmed. loadPage plays a restart and
 * breakDisk a store that cannot write; beforeEach gives each test an empty storage and a new
 * store.
 */
const COPY = 'sundrel.chats.claude';
const question = (cid: string, text = cid) => ({ role: 'user', cid, text });
/** How many signs the page's own storage takes. */
let room = Infinity;
const { setItem } = localStorage;
Object.defineProperty(localStorage, 'setItem', {
  value(key: string, value: string) {
    // The old value under the same key is left out, because the new one takes its place. Keys
    // themselves are not counted.
    const others = Object.keys(localStorage).filter((name) => name !== key);
    const used = others.reduce((sum, name) => sum + (localStorage.getItem(name)?.length ?? 0), 0);
    if (used + value.length > room) throw new DOMException('full', 'QuotaExceededError');
    setItem(key, value);
  },
});

let store: StoreForTests;
let called: string[];
let underWay = 0;

/** A page's new life: nothing in memory, its storage and the store as they were. */
function loadPage(): Promise<void> {
  // Storage and store are left alone, so chatStoreInit finds what the page before could not get
  // confirmed.
  forgetStores();
  chatsOf('claude').length = 0;
  return chatStoreInit('claude');
}

/** Every call is answered, and what its answer brought about is, too. */
async function settled(): Promise<void> {
  // The count falls before the caller goes on with its answer. The timer lets that follow-up run
  // first, so a call it starts is counted before the loop looks again.
  do await new Promise((resolve) => setTimeout(resolve));
  while (underWay > 0);
}
const texts = (chatId: string) =>
  chatStore.readJournalSync('claude', chatId)?.messages.map(({ text }) => text);
/**
 * Looked up anew each time, because loadPage empties the list and an object from before it is no
 * longer the chat in use.
 */
const chat = (id: string) => findLoadedChat('claude', id) ?? expect.fail(`no chat ${id}`);

beforeEach(() => {
  room = Infinity;
  localStorage.clear();
  document.body.replaceChildren();
  store = openStore({ data: tempFolder() });
  called = [];
  const methods = Object.entries(chatsBridge).map(([name, { channel }]) => [
    name,
    async (...args: unknown[]) => {
      called.push(name);
      underWay += 1;
      try {
        // Cloned both ways, as between two processes: page and store share no object, and a value
        // that cannot be cloned fails here, too.
        return structuredClone(await store.call(channel, ...structuredClone(args)));
      } finally {
        // Also counts down when the call throws; otherwise settled would never end.
        underWay -= 1;
      }
    },
  ]);
  // Must be configurable, or the next test could not define it again.
  Object.defineProperty(window, 'sundrel', { value: Object.fromEntries(methods), configurable: true });
});

function breakDisk(): () => void {
  // A plain file takes the folder's place, so nothing can be opened beneath it. The journals lie
  // untouched next to it, and the returned function puts them back.
  const folder = store.path('claude');
  renameSync(folder, `${folder}.away`);
  writeFileSync(folder, 'no folder');
  return () => {
    renameSync(folder, `${folder}.file`);
    renameSync(`${folder}.away`, folder);
  };
}

test('messages come in when a chat is first used, around what the window has added meanwhile', async () => {
  for (const cid of ['a', 'b']) chatStore.appendMessage('claude', 'c1', question(cid), { title: 'T' });
  await loadPage();
  expect([chat('c1').messages, called]).toEqual([[], ['chatsList']]);

  // Has the same cid as a stored message but carries a rating that the store does not know.
  const mine = { ...question('b'), rating: 'up' as const };
  const added = newUserMessage('new');
  chat('c1').messages.push(mine, added);
  persistChatMessage('claude', chat('c1'), added);
  // Two openings at the same time have to share one chatsLoad.
  const opens = [1, 2].map(() => chatStoreEnsureLoaded('claude', chat('c1')));
  expect(await Promise.all(opens)).toEqual([true, true]);
  expect(called.filter((name) => name === 'chatsLoad')).toHaveLength(1);
  expect(chat('c1').messages).toEqual([question('a'), mine, added]);
  // The window's own object stays in the list and is not replaced by an equal one, so whoever
  // holds it still holds the message shown.
  expect(chat('c1').messages[1]).toBe(mine);
  expect(texts('c1')).toEqual(['a', 'b', 'new']);
});

test('what a broken disk refused is sent again as it was, beside what the main process wrote', async () => {
  chatStore.appendMessage('claude', 'c1', question('a'));
  await loadPage();
  const [first, second] = [newUserMessage('first'), newUserMessage('second')];
  const mend = breakDisk();
  persistChatMessage('claude', chat('c1'), first);
  // Sent twice while the disk is broken, yet it may give one warning and, later, one line in the
  // journal.
  persistChatMessage('claude', chat('c1'), first);
  await settled();
  expect(document.querySelectorAll('.toast')).toHaveLength(1);
  expect(localStorage.getItem(COPY)).toContain('first');
  mend();
  chatStore.appendMessage('claude', 'c1', { role: 'bot', cid: 'answer', text: 'from the engine' });
  // Saving the second message also brings the first one along, and in front of it. What the main
  // process wrote meanwhile keeps its place before both.
  persistChatMessage('claude', chat('c1'), second);
  await settled();
  expect(texts('c1')).toEqual(['a', 'from the engine', 'first', 'second']);
  expect(localStorage.getItem(COPY)).toBeNull();
});

test('a page that dies before its changes are confirmed finds them saved at the next start', async () => {
  chatStore.appendMessage('claude', 'c1', question('a'), { title: 'Old', updatedAt: 5 });
  await loadPage();
  const mend = breakDisk();
  chat('c1').customTitle = 'New';
  persistChatMeta('claude', chat('c1'));
  persistChatMessage('claude', chat('c1'), question('b'));
  await settled();
  mend();
  // The new page knows the name and the message from localStorage alone. It sends them and then
  // clears the copy.
  await loadPage();
  expect(chat('c1')).toMatchObject({ title: 'Old', customTitle: 'New' });
  expect([texts('c1'), localStorage.getItem(COPY)]).toEqual([['a', 'b'], null]);
});

test('a chat that was deleted on a full disk is gone after a restart, too', async () => {
  for (const id of ['c1', 'c2']) chatStore.appendMessage('claude', id, question('a'));
  await loadPage();
  const mend = breakDisk();
  persistChatDelete('claude', 'c1');
  await settled();
  mend();
  // The deletion was noted in localStorage, so this start repeats it. The load after it shows that
  // the note is gone as well and c2 is still there.
  await loadPage();
  await settled();
  expect(chatsOf('claude').map(({ id }) => id)).toEqual(['c2']);
  expect(texts('c1') ?? []).toEqual([]);
  await loadPage();
  expect([chatsOf('claude').length, localStorage.getItem('sundrel.chatsDeleted.claude')]).toEqual([1, null]);
});

test('a new name takes nothing back that the main process has set since', async () => {
  chatStore.appendMessage('claude', 'c1', question('a'), { sessionId: 'old', customTitle: 'Name' });
  await loadPage();
  chatStore.updateMeta('claude', 'c1', { sessionId: 'new', cwd: '/project' });
  // The page still holds the session id "old". Had it sent all it knows of the chat, "new" would
  // be lost, so just the removed name may travel.
  delete chat('c1').customTitle;
  persistChatMeta('claude', chat('c1'));
  await settled();
  await loadPage();
  expect(chat('c1')).toMatchObject({ sessionId: 'new', cwd: '/project' });
  expect(chat('c1')).not.toHaveProperty('customTitle');
});

test('a rating waits for its answer to be saved, and worries nobody', async () => {
  chatStore.appendMessage('claude', 'c1', question('a'));
  await loadPage();
  await chatStoreEnsureLoaded('claude', chat('c1'));
  const answer = { role: 'bot', cid: 'a1', text: 'answer', rating: 'up' as const };
  chat('c1').messages.push(answer);
  // The store has no message a1 yet, so the rating finds nothing to change. It has to be kept
  // without a toast.
  persistMessagePatch('claude', chat('c1'), answer);
  await settled();
  chatStore.appendMessage('claude', 'c1', { ...answer, rating: null });
  // Any later change of the chat takes the waiting rating along. By now the answer is stored with
  // the rating null, and "up" has to win.
  persistChatMeta('claude', chat('c1'));
  await settled();
  expect(chatStore.readJournalSync('claude', 'c1')?.messages[1]).toMatchObject({ rating: 'up' });
  expect(document.querySelector('.toast')).toBeNull();
});

test('a whole chat is never written before all of it is here', async () => {
  for (const cid of ['a', 'b']) chatStore.appendMessage('claude', 'c1', question(cid));
  await loadPage();
  // The list in memory is still empty here. Written as it is, it would wipe out both messages, so
  // chatsLoad has to come first.
  persistChatReplace('claude', chat('c1'));
  await settled();
  expect(called.slice(-2)).toEqual(['chatsLoad', 'chatsReplace']);
  expect(texts('c1')).toEqual(['a', 'b']);
});

test('a deleted chat stays deleted, with every change of it that was under way', async () => {
  chatStore.appendMessage('claude', 'c1', question('a'));
  const started = loadPage();
  // The list is still on its way and may contain c1. Its answer must not bring the chat back.
  persistChatDelete('claude', 'c1');
  await started;
  await settled();
  expect(chatsOf('claude')).toEqual([]);
  const made = newChatObject('claude', 7);
  const mend = breakDisk();
  persistChatMessage('claude', made, question('b'));
  await settled();
  // The message that the disk refused is still waiting. Sent after the deletion, it would create
  // the chat again.
  persistChatDelete('claude', made.id);
  mend();
  await settled();
  // A further call gives anything still waiting an occasion to go out, which the empty list then
  // rules out.
  persistChatDelete('claude', 'other');
  await settled();
  expect(chatStore.listChats('claude')).toMatchObject({ chats: [] });
});

test('chats of the page’s own storage move into the store once; unreadable text is set aside', async () => {
  const old = { id: 'c1', title: 'T', updatedAt: 3, messages: [{ role: 'user', text: 'a' }] };
  localStorage.setItem(COPY, JSON.stringify([old]));
  await loadPage();
  expect([texts('c1'), localStorage.getItem(COPY)]).toEqual([['a'], null]);
  // Cut off in the middle, so it cannot be parsed. The text is kept letter for letter under
  // another key, and the chat from the store is still listed.
  localStorage.setItem(COPY, '[{"id":');
  await loadPage();
  expect(localStorage.getItem('sundrel.chatsCorrupt.claude')).toBe('[{"id":');
  expect([chatsOf('claude').length, localStorage.getItem(COPY)]).toEqual([1, null]);
});

test('a long branch costs no plan and no warning, unless the disk refuses it', async () => {
  await loadPage();
  room = 40_000;
  for (let at = 0; at < 60; at += 1) localStorage.setItem(`${PLAN_DOC_PREFIX}${100 + at}`, 'x'.repeat(500));
  const plans = () => Object.keys(localStorage).filter((name) => name.startsWith(PLAN_DOC_PREFIX)).length;
  const branch = newChatObject('claude', 7);
  // 15,000 characters, next to 60 plans of 500 each, which is 30,000. Together they pass the room
  // of 40,000, so a copy of the branch fits only if plans go.
  branch.messages.push(question('a', 'long '.repeat(3_000)));
  chatsOf('claude').push(branch);
  persistChatReplace('claude', branch);
  await settled();
  // The store took the branch, so no plan had to make way for a copy.
  expect([texts(branch.id)?.length, plans(), document.querySelector('.toast')]).toEqual([1, 60, null]);

  const mend = breakDisk();
  persistChatReplace('claude', branch);
  await settled();
  // Now the copy is the one place that has the branch. Plans are dropped until ten are left, 5,000
  // characters, and it fits.
  expect([localStorage.getItem(COPY)?.includes('long'), plans()]).toEqual([true, 10]);
  mend();
});

test('without the store the page keeps its chats itself and hands them over later', async () => {
  const { sundrel } = window;
  // Refusing the list is enough for the page to do without the store; the other methods stay as
  // they were.
  const refuse = async () => ({ ok: false, error: 'broken' });
  Object.defineProperty(window, 'sundrel', { value: { ...sundrel, chatsList: refuse }, configurable: true });
  await loadPage();
  const made = newChatObject('claude', 7);
  chatsOf('claude').push(made);
  made.messages.push(question('a'));
  persistChatMessage('claude', made, question('a'));
  // Still without the store, so the chat can come from the page's own copy alone.
  await loadPage();
  expect(chat(made.id).messages).toEqual([question('a')]);
  Object.defineProperty(window, 'sundrel', { value: sundrel, configurable: true });
  await loadPage();
  expect([texts(made.id), localStorage.getItem(COPY)]).toEqual([['a'], null]);
});
