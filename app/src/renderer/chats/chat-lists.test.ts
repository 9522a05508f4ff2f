// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest';
import type { ChatMessage } from '../../shared/chat-records.ts';
import { t } from '../base/i18n.ts';
import { selectFoldersProject } from '../frame/side-drawers.ts';
import { openPage } from '../send/fixture.ts';
import { offer } from '../state/calls/index.ts';
import { chatQuoteLabel } from '../state/chat-record.ts';
import { type Chat, chatsOf, codexAccount } from '../state/chats.ts';
import { birthProjects, projects } from '../state/projects.ts';
import { type PendingClaude, pending } from '../state/turns.ts';
import { cInst, xInst } from '../state/windows.ts';
import { branchClaudeChatFrom } from './branch-chat.ts';
import { deleteAgentChat, moveChat, startChatRename } from './chat-actions.ts';
import { chatSendQuotes } from './chat-links.ts';
import { chatsByProject, searchChats } from './chat-pool.ts';
import { ensureClaudeChat } from './claude-chats.ts';
import { createCodexAccount } from './codex-account.ts';
import { ensureChat } from './ensure-chat.ts';
import { iconMark } from './icon-mark.ts';
import { applySearch, drawChatLists } from './project-chats.ts';
import { projectMoreBtn } from './project-menus.ts';
import { chatsCutByRestart, clearRunning, markAsked, markRunning, noteSeen } from './running-turns.ts';
import { noteFate } from './waiting-chats.ts';
import { startNewChatInWindow } from './window-chat.ts';

/**
 * A session id makes it an answer, a missing one a question of the person.
 */
const said = (text: string, sid?: string): ChatMessage => ({
  role: sid ? 'bot' : 'user',
  text,
  ...(sid && { sid }),
});
const chat = (id: string, more?: Partial<Chat>): Chat => ({
  id,
  title: id,
  messages: [],
  updatedAt: 0,
  ...more,
});
/**
 * Changed in place, because chatsOf hands out the live list: a new array would not reach the code
 * under test.
 */
const setChats = (agent: string, ...chats: Chat[]) =>
  chatsOf(agent).splice(0, Number.POSITIVE_INFINITY, ...chats);
const titles = () =>
  [...document.querySelectorAll('.chat-title, .chats-more')].map((each) => each.textContent);

beforeEach(() => {
  openPage();
  // What the tests below reach in passing. Opening a branch calls chatsBranched with nothing to
  // catch an error, so without it the branch would never get to its window.
  Object.assign(window.sundrel, {
    chatsBranched() {},
    outboxDetach() {},
    turnsOrphans: async () => ({ ok: false }),
  });
  // The lists, the projects and the account are state of modules, which outlives a single test.
  for (const agent of ['claude', 'codex']) setChats(agent);
  projects.splice(0, Number.POSITIVE_INFINITY, { path: '/a', enabled: true });
  codexAccount.fp = 'me';
});

test('a chat stands under its project, else under its working folder, else among the loose ones', () => {
  // The project of "own" wins over its folder /b, while "phone" has only a folder, and that is a
  // listed project. "/gone" is not among the projects, so its chat counts as loose.
  setChats(
    'claude',
    chat('own', { project: '/a', cwd: '/b' }),
    chat('phone', { cwd: '/a', updatedAt: 1 }),
    chat('unlisted', { project: '/gone' }),
    chat('archived', { project: '/a', archived: true }),
  );
  // With "me" signed in, a Codex chat of another account is left out, and so is one that carries
  // no account.
  setChats('codex', chat('mine', { acct: 'me' }), chat('foreign', { acct: 'other' }), chat('untagged'));
  // Loose chats come under the empty path. "phone" was changed at 1 and stands before "own", at 0.
  expect([...chatsByProject()].map(([path, chats]) => [path, chats.map((each) => each.chat.id)])).toEqual([
    ['', ['unlisted', 'mine']],
    ['/a', ['phone', 'own']],
  ]);
});

test('a project whose chats were all archived by mistake gets back those, and no older ones', () => {
  const project = { path: '/a', enabled: true };
  setChats('claude', chat('a', { project: '/a' }), chat('b', { project: '/a' }));
  // Archived before the menu is used. An undo that simply brought back the project's archived
  // chats would list three instead of two.
  setChats('codex', chat('old', { project: '/a', archived: true, acct: 'me' }));
  // Of several buttons with the same text, the last in the page is pressed. If there is none,
  // nothing is clicked and the counts below give it away.
  const press = (text: string) =>
    [...document.querySelectorAll('button')].findLast(({ textContent }) => textContent === text)?.click();
  const listed = () => chatsByProject().get('/a')?.length ?? 0;
  const more = document.body.appendChild(projectMoreBtn(project, document.body));
  more.click();
  press(t('projMenu.archive'));
  expect(listed()).toBe(0);
  press(t('menu.undo'));
  expect(listed()).toBe(2);
});

test('five chats are shown, and a row that moves up keeps the focus', () => {
  document.body.insertAdjacentHTML('beforeend', '<div id="projects-tree"></div>');
  const chats = [...'abcdefg'].map((id) => chat(id));
  setChats('claude', ...chats);
  drawChatLists();
  const row = document.querySelector<HTMLElement>('[data-chat-id="c"]');
  row?.focus();
  // The third chat becomes the most recent and moves to the top while its row has the focus. Its
  // new name looks like markup and has to appear as plain text.
  Object.assign(chats[2] ?? {}, { updatedAt: 1, customTitle: '<b>' });
  drawChatLists();
  // Five of seven rows are drawn, so the button speaks of 2 more. It is matched by titles, too,
  // and comes last.
  expect([titles(), document.activeElement]).toEqual([['<b>', 'a', 'b', 'd', 'e', '2 more'], row]);
  document.querySelector<HTMLElement>('.chats-more')?.click();
  expect(titles().slice(-3)).toEqual(['f', 'g', 'Show fewer']);
});

test("a right click on a chat opens its menu, in place of the texts' own, but not while it gets a new name", () => {
  document.body.insertAdjacentHTML('beforeend', '<div id="projects-tree"></div>');
  setChats('claude', chat('a'));
  drawChatLists();
  const row = document.querySelector<HTMLElement>('[data-chat-id="a"]') as HTMLElement;
  const isTaken = (place: string) => {
    // Only a cancelable event can show that a handler took it, and it has to bubble from the title
    // up to whoever listens.
    const press = new MouseEvent('contextmenu', { bubbles: true, cancelable: true });
    row.querySelector(place)?.dispatchEvent(press);
    return press.defaultPrevented;
  };
  // The elements are evaluated in order: the press comes first, then the open menus are counted.
  expect([isTaken('.chat-title'), document.querySelectorAll('[role="menu"]').length]).toEqual([true, 1]);
  // The title is now an input, where the text menu of the system is needed for pasting, so the
  // press must pass untouched.
  startChatRename(row, 'claude', chat('a'), () => {});
  expect(isTaken('input')).toBe(false);
});

// Only the mark at the end goes, the Armenian full stop included. The dot inside "main.ts" stays,
// and "..." is kept because nothing would be left of it.
test.each([
  ['Walnut walk.', 'Walnut walk'],
  [' Walnut? ', 'Walnut'],
  ['Ընկուզենի։', 'Ընկուզենի'],
  ['main.ts', 'main.ts'],
  ['...', '...'],
])('a dictated search, which ends like a sentence, finds what it names: "%s"', (heard, wanted) => {
  const places = ['projects-tree', 'found-chats', 'found-docs'].map((id) => `<div id="${id}"></div>`);
  document.body.insertAdjacentHTML('beforeend', places.join(''));
  setChats('claude', chat('found', { title: `On the ${wanted}s` }), chat('other'));
  const asked: string[] = [];
  // The documents are searched with the same shortened words as the chats, so the query is caught
  // here.
  offer({ fillDocSearch: (_box, query) => void asked.push(query) });
  applySearch(heard);
  const found = [...document.querySelectorAll('#found-chats .chat-title')].map((each) => each.textContent);
  // Ends the search, which would otherwise still be on in the next test. The titles found were
  // read before.
  applySearch('');
  expect([found, asked[0]]).toEqual([[`On the ${wanted}s`], wanted]);
});

test('a search finds letters without their accents, as most people type them, and the other way round', () => {
  setChats(
    'claude',
    chat('bread', { title: 'Тёплый хлеб (ŁUKASIK, Nováková, İpek, Șerban)' }),
    chat('other'),
  );
  const found = (query: string) => searchChats(query).length;
  const typed = ['теплый хлёб', 'ТЁПЛЫЙ', '(lukasik, novak', 'Łukášik', 'ipek, serban'];
  // Keeps the queries that fail, so that a broken one is named in the report. "Ł" has no
  // decomposition in Unicode: taking off combining marks alone would not turn it into "L".
  expect(typed.filter((query) => found(query) !== 1)).toEqual([]);
  // Accents are forgiven, other letters are not. "й" counts as a letter of its own here, though
  // Unicode can split it into "и" and a mark, while "ё" and "е" are the same.
  expect(['топлый', 'теплыи', 'nóvik'].map(found)).toEqual([0, 0, 0]);
});

test('words that stand apart find a chat where none says them as they were typed', () => {
  const titles = ['A chart of the takings', 'Chart takings', 'Chart'];
  setChats('claude', ...titles.map((title) => chat(title, { title })));
  const found = (query: string) => searchChats(query).map(({ chat: { id } }) => id);
  // "chart takings" stands in one title as typed, so the looser match is not used and the first
  // title is missing. "takings chart" stands nowhere, so the titles with both words are found;
  // "Chart" alone has only one of them.
  expect([found('chart takings'), found('takings chart')]).toEqual([['Chart takings'], titles.slice(0, 2)]);
});

test('a chat that was not opened since the start is found by what was said in it', async () => {
  const places = ['projects-tree', 'found-chats', 'found-docs'].map((id) => `<div id="${id}"></div>`);
  document.body.insertAdjacentHTML('beforeend', places.join(''));
  setChats('claude', chat('factory'), chat('other'));
  const mayBeEmpty: boolean[] = [];
  // The third argument says whether chats were found or may still be, so its opposite is noted:
  // true means that "nothing found" may be shown.
  offer({ fillDocSearch: (_box, _query, hasChats) => mayBeEmpty.push(!hasChats) });
  const found = { pine: { other: 'a pine' }, walnut: { factory: '…of walnut' } };
  // Answers as the search on disk does, with snippets by chat id. For a query it doesn't know,
  // such as "oak", it finds nothing.
  const chatsFind = async (query: keyof typeof found) => ({ ok: true, snippets: found[query] ?? {} });
  Object.assign(window, { sundrel: { ...window.sundrel, chatsFind } });
  const shown = () =>
    [...document.querySelectorAll('#found-chats .chat-row')].map((each) => each.textContent);
  // The second search starts before the first has its answer. The late answer for "pine" must not
  // put the chat "other" into the list for "walnut".
  applySearch('pine');
  applySearch('walnut');
  await expect.poll(shown).toEqual(['factory…of walnut']);
  // "Nothing found" is said only when the disk was searched, too.
  applySearch('oak');
  await expect.poll(() => mayBeEmpty.at(-1)).toBe(true);
  // The first true is also the last entry, so no earlier call, made while the disk was still being
  // searched, had said that there was nothing.
  expect(mayBeEmpty.indexOf(true)).toBe(mayBeEmpty.length - 1);
  applySearch('');
});

test('a chat in which work was cut off is marked until the person has decided, whatever they do meanwhile', () => {
  document.body.insertAdjacentHTML('beforeend', '<div id="projects-tree"></div>');
  setChats('claude', chat('queued'));
  // "idle" never runs and must not be marked at any step.
  setChats('gpt', chat('keyed'), chat('idle'));
  const marked = () => {
    drawChatLists();
    return [...document.querySelectorAll<HTMLElement>('.chat-row:has(.dot)')].map(
      ({ dataset }) => dataset.chatId,
    );
  };
  // Each number stands for another message of the same chat, since the id is made from it. The
  // cast allows a record with only some of its fields.
  const tell = (state: string, seq = 1) =>
    noteFate({ agent: 'claude', chatId: 'queued', qid: `q${seq}`, seq, state, reason: 'restart' } as never);
  markRunning('keyed', 'turn');
  tell('accepted');
  expect(marked()).toEqual([]);
  // Stands for a restart: what this life of the page knew of its own running turns is gone, so the
  // turn of "keyed" now counts as cut off. Before, the same turn gave no mark.
  sessionStorage.clear();
  tell('needs_decision');
  expect(marked()).toEqual(['queued', 'keyed']);
  markAsked('keyed');
  noteSeen();
  // Once asked and seen, the chats are no longer reported as cut off, but their marks stay,
  // because nothing was decided yet.
  expect([marked(), chatsCutByRestart()]).toEqual([['queued', 'keyed'], []]);
  clearRunning('keyed');
  // This is the second message. The first still waits for a decision, so the chat keeps its mark.
  tell('canceled', 2);
  expect(marked()).toEqual(['queued']);
  // They wrote on in that chat.
  tell('dispatching', 3);
  expect(marked()).toEqual([]);
});

test('a birth project is used once, and forgotten with a new chat by another way', () => {
  const born = () => {
    // An empty window makes ensureChat begin a new chat, which is the moment a birth project is
    // used.
    cInst('claude-1').chat = null;
    return ensureChat('claude', 'claude-1').project;
  };
  birthProjects.set('claude-1', '/born');
  // The first chat uses up "/born"; the second falls back to "/a", the project that is open.
  expect([born(), born()]).toEqual(['/born', '/a']);
  birthProjects.set('claude-1', '/born');
  // The new chat here is begun by the person and not by ensureChat, and that too has to drop the
  // birth project.
  startNewChatInWindow('claude', 'claude-1');
  expect(born()).toBe('/a');
});

test('a chat belongs to the project that is open at its first message, and stays where the person puts it', () => {
  projects.splice(0);
  cInst('claude-1').chat = null;
  const placeNow = () => ensureChat('claude', 'claude-1').project;
  const places = [placeNow()];
  const open = (path: string, enabled = true) => {
    projects.push({ path, enabled });
    selectFoldersProject(path);
    // The window keeps the same chat throughout, so each entry tells where that one chat stands
    // after a project was opened.
    places.push(placeNow());
  };
  open('/closed', false);
  open('/open');
  open('/later');
  // An empty path takes the chat out of its project. "/later" is still open, yet the next
  // ensureChat must not put the chat there.
  moveChat('claude', ensureChat('claude', 'claude-1'), '');
  places.push(placeNow());
  // In order: no project, a disabled one that doesn't count, "/open", still "/open" after "/later"
  // was opened, and none after the move.
  expect(places).toEqual([undefined, undefined, '/open', '/open', undefined]);
  // moveChat keeps the project it takes away as the folder to work in, so the agent goes on in the
  // same place.
  expect(ensureChat('claude', 'claude-1').workFolder).toBe('/open');
});

test.each([
  ['the last answer forks the session', 3, 's', { sessionId: 's', forkPending: true }],
  ['an earlier answer begins a new one', 1, 's', { sessionId: null, forkPending: false }],
  [
    'an answer copied from another session begins a new one',
    3,
    null,
    { sessionId: null, forkPending: false },
  ],
])('a branch from %s', async (_what, at, sessionId, expected) => {
  // Index 3 is the end of the chat and its session id equals that of the source, so the first case
  // forks. Index 1 is not the end. In the third case the source has no session, so the answer's
  // "s" belongs to another.
  const messages = [said('one'), said('a', 's'), said('two'), said('b', 's')];
  await branchClaudeChatFrom(
    'claude-1',
    chat('source', { messages, sessionId }),
    messages[at] as ChatMessage,
  );
  // Only the length of the messages is compared: the branch holds those up to the chosen one, 4
  // for index 3 and 2 for index 1.
  expect(cInst('claude-1').chat).toMatchObject({ ...expected, messages: { length: at + 1 } });
});

test('a branch shows its own copy of a picture, which outlives its source', async () => {
  // The cid is needed: takeOwnFiles skips messages without one, and finds the stored copy of a
  // message by it.
  const asked = (path: string) => ({ ...said('one'), cid: 'q1', attachments: [{ name: 'a.png', path }] });
  const chatsLoad = async () => ({ ok: true, messages: [asked('/branch/a.png')] });
  Object.assign(window.sundrel, { chatsLoad });
  const answer = said('a', 's');
  await branchClaudeChatFrom(
    'claude-1',
    chat('source', { messages: [asked('/source/a.png'), answer] }),
    answer,
  );
  // Polled because branching doesn't wait for the copies: at first the branch still shows the path
  // of its source.
  await expect.poll(() => cInst('claude-1').chat?.messages[0]).toEqual(asked('/branch/a.png'));
});

test('a branch that has not forked yet lets go of the session when its source goes on', () => {
  const source = chat('source', { sessionId: 's' });
  const branch = chat('branch', { sessionId: 's', forkPending: true });
  setChats('claude', source, branch);
  cInst('claude-1').chat = source;
  // The source is about to go on in session "s". A later fork would take its new messages along,
  // so the waiting branch gives up the session and the source keeps it.
  ensureClaudeChat('claude-1');
  expect([source.sessionId, branch.sessionId, branch.forkPending]).toEqual(['s', null, false]);
});

test('a chat that is being answered is not deleted; afterwards it leaves every window, with its documents', () => {
  const closePlanWindowOf = vi.fn();
  offer({ closePlanWindowOf });
  const shown = chat('shown');
  setChats('claude', shown);
  for (const id of ['claude-1', 'claude-2']) cInst(id).chat = shown;
  // The turn is tied to the chat by identity, as mayDeleteChat compares it.
  pending.set('turn', { chat: shown } as PendingClaude);
  deleteAgentChat('claude', shown);
  expect(chatsOf('claude')).toEqual([shown]);
  pending.clear();
  deleteAgentChat('claude', shown);
  expect([chatsOf('claude'), cInst('claude-1').chat, cInst('claude-2').chat]).toEqual([[], null, null]);
  expect(closePlanWindowOf).toHaveBeenCalled();
});

test('three links become quotes; one that leads to no text does not count; a long chat is cut between characters', async () => {
  // Each 😀 takes two UTF-16 units, so "a" has 80,001 and exceeds the limit of 60,000. "empty"
  // holds only a space, which is no text to quote.
  const texts = { a: `${'😀'.repeat(40_000)}.`, b: 'b', c: 'c', d: 'd', empty: ' ' };
  setChats('claude', ...Object.entries(texts).map(([id, text]) => chat(id, { messages: [said(text)] })));
  Object.assign(chatsOf('claude')[1]?.messages[0] ?? {}, {
    attachments: [{ kind: 'file', name: 'beans.csv' }],
  });
  // "none" and "empty" don't count, the second "a" is a repeat, and "d" would be the fourth.
  // Capitals in the scheme and the agent's name must not matter.
  const links = ['none', 'empty', 'a', 'a', 'b', 'c', 'd'].map((id) => `VARNOLT://chat/Claude/${id}`);
  const quotes = await chatSendQuotes(links.join(', '));
  // The language changes after the quotes were made: a label has to be found in a text written in
  // another one.
  localStorage.setItem('ui:lang', 'ru');
  // The added text has a heading with brackets in its second line, like a quoted chat, but is none
  // and gets no label.
  const labels = [...quotes, { text: 'Notes\n# Prices (2026)\n\nall' }].map(({ text }) =>
    chatQuoteLabel(text),
  );
  expect(labels).toEqual([...['a', 'b', 'c'].map((id) => `💬 ${id} (Claude)`), undefined]);
  // The last 60,000 units are the full stop, 29,999 whole characters and one half. The half is cut
  // off, as it would show as a broken sign.
  expect(quotes[0]?.text.split('…\n')[1]).toBe(`${'😀'.repeat(29_999)}.`);
  expect(quotes[1]?.text).toContain('not here: beans.csv');
});

test('the first account adopts an open chat, another one closes it; each is handed over once', async () => {
  let fp = 'me';
  const codexMigrateAccts = vi.fn(async () => ({ ok: true }));
  Object.assign(window.sundrel, { codexAccount: async () => fp, codexMigrateAccts });
  codexAccount.fp = '';
  const { refreshCodexAccount } = createCodexAccount();
  Object.assign(ensureChat('codex', 'codex-1'), { threadId: 't' });
  // A chat of an agent by key has nothing to do with the Codex account and has to survive both
  // changes.
  const byKey = ensureChat('gpt', 'gpt-1');
  // Two refreshes at once must hand the threads over only once, so a single call is expected
  // below.
  await Promise.all([refreshCodexAccount(), refreshCodexAccount()]);
  expect([xInst('codex-1').chat?.acct, codexMigrateAccts.mock.calls]).toEqual([
    'me',
    [[[{ threadId: 't', acct: 'me' }]]],
  ]);
  // The stub reads the variable when it is called, so this is a change of account between two
  // refreshes.
  fp = 'other';
  await refreshCodexAccount();
  expect([xInst('codex-1').chat, xInst('gpt-1').chat, codexMigrateAccts.mock.calls.length]).toEqual([
    null,
    byKey,
    2,
  ]);
});

test('a chat that was begun before signing in stays, and stays listed; signing out closes it', async () => {
  let fp = '';
  Object.assign(window.sundrel, {
    codexAccount: async () => fp,
    codexMigrateAccts: async () => ({ ok: true }),
  });
  codexAccount.fp = '';
  const { refreshCodexAccount } = createCodexAccount();
  await refreshCodexAccount();
  const first = ensureChat('codex', 'codex-1');
  // From an earlier run: one message that still waits, and a chat of nobody knows whom.
  const waiting = chat('waiting');
  // The preview shows that something was said in it before, so it can't be claimed for whoever
  // signs in. "waiting" has neither preview nor account and is adopted.
  const old = chat('old', { preview: 'Hello' });
  chatsOf('codex').push(waiting, old);
  fp = 'me';
  await refreshCodexAccount();
  expect([xInst('codex-1').chat, first.acct, waiting.acct, old.acct]).toEqual([first, 'me', 'me', undefined]);
  fp = '';
  await refreshCodexAccount();
  expect(xInst('codex-1').chat).toBeNull();
});

test('the chat of another account that a reload brought back leaves its window', async () => {
  const codexMigrateAccts = async () => ({ ok: true });
  Object.assign(window.sundrel, { codexAccount: async () => 'me', codexMigrateAccts });
  // The account is already "me" from the setup, so the refresh meets no change of account. It has
  // to compare the chat in the window all the same.
  xInst('codex-1').chat = chat('foreign', { acct: 'other' });
  await createCodexAccount().refreshCodexAccount();
  expect(xInst('codex-1').chat).toBeNull();
});

test('a stored mark that is not known is not drawn, and an old colour is its nearest new one', () => {
  // "constructor" is a name that a plain object inherits, so a careless lookup would find
  // something for it. The colour "none" leaves no other mark to draw.
  expect(['i:pin', 'i:constructor', '🛠', '<b>'].map((icon) => iconMark({ icon, color: 'none' }))).toEqual([
    null,
    null,
    null,
    null,
  ]);
  expect(iconMark({ color: 'violet' })?.outerHTML).toBe(iconMark({ color: 'purple' })?.outerHTML);
});
