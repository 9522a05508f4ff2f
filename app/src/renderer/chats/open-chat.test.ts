// @vitest-environment happy-dom
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { openProjectEditor } from '../frame/project-editor.ts';
import {
  currentFoldersProject,
  initSideDrawers,
  pickProject,
  selectFoldersProject,
} from '../frame/side-drawers.ts';
import { ovrelOpenFreshChat } from '../phone/ovrel-new-chat.ts';
import { scheduleRun } from '../schedule/run-task.ts';
import { setClaudeBusy } from '../send/busy.ts';
import { sendInColumn } from '../send/composer.ts';
import { inputOf } from '../send/send-button.ts';
import { moveUnsent, writeUnsent } from '../send/unsent-text.ts';
import { newChatObject } from '../state/chat-record.ts';
import { chatsOf } from '../state/chats.ts';
import { birthProjects, loadProjectsList, projects } from '../state/projects.ts';
import { noteStudioChats, studioChatsOfBefore } from '../state/studio-chats.ts';
import { chatIdOfWindow, cInst, claudeInstances, codexInstances, xInst } from '../state/windows.ts';
import { closeWindow } from '../windows/close-window.ts';
import { colOfInstance, feedOf, groupOf, openWindowsOf } from '../windows/lookups.ts';
import { openAgentWindow } from '../windows/open-window.ts';
import { addGroup } from '../windows/screens.ts';
import { startWindows } from '../windows/start.ts';
import { setActiveTab } from '../windows/tabs.ts';
import { branchClaudeChatFrom } from './branch-chat.ts';
import { deleteAgentChat, moveChat } from './chat-actions.ts';
import { ensureChat } from './ensure-chat.ts';
import { newChatInFront, newChatInProject, openChatFromProject, openChatInGroup } from './open-chat.ts';
import { refreshProjectChats } from './project-chats.ts';
import { projectNewChatBtn } from './project-menus.ts';
import { reopenChats, showLatestAgent } from './reopened-chats.ts';
import { startChats } from './start.ts';
import { openChatInWindow, startNewChatInWindow } from './window-chat.ts';

/**
 * One screen with an empty body and two agent buttons. There is no button for a new chat here, so
 * a test that needs one adds it by itself.
 */
const EMPTY_PAGE = `<button class="agent-toggle" data-agent="gpt"></button>
  <button class="agent-toggle" data-agent="claude"></button><div id="projects-tree"></div>
  <main class="agents" id="agents"><section class="group"><div class="gbody"></div></section></main>`;

// Renews the storage, the bridge and the page. The lists and maps of the imported modules live on
// from test to test, which is why many tests below empty `claudeInstances`, `birthProjects` or
// `projects` themselves before they start the windows.
beforeEach(() => {
  localStorage.clear();
  localStorage.setItem('ui:lang', 'en');
  // Refusal is the default answer. A test that needs more from the bridge adds or replaces single
  // functions with Object.assign, and the next run of this hook drops them again.
  const answer = async () => ({ ok: false });
  Object.assign(window, {
    sundrel: {
      outboxAttach: answer,
      outboxDetach() {},
      chatsBranched() {},
      turnsOrphans: answer,
      onChatsSpaceWarning() {},
      onWordsUnsaved() {},
      onOutboxEvent() {},
      onConnectionsChanged() {},
    },
  });
  document.body.innerHTML = EMPTY_PAGE;
});

test('a chat dragged from the list opens on the screen where it is dropped', async () => {
  startWindows();
  startChats();
  chatsOf('gpt').push(
    { ...newChatObject('gpt', 1), title: 'One' },
    { ...newChatObject('gpt', 2), title: 'Two' },
  );
  refreshProjectChats();
  // The rows are looked up after a frame has passed, so that a list drawn in the next frame is in
  // the page by then.
  await new Promise(requestAnimationFrame);
  const screen = addGroup() as HTMLElement;

  // Keeps what dragstart writes so that the drop can read it. `types` is a getter because the keys
  // are known only after setData has run.
  const carried = new Map<string, string>();
  const dataTransfer = {
    setData: (type: string, data: string) => void carried.set(type, data),
    getData: (type: string) => carried.get(type) ?? '',
    get types() {
      return [...carried.keys()];
    },
  };
  // The event has to bubble, since handlers may sit on an element further up, and be cancelable,
  // so that preventDefault has an effect on it.
  const drag = (kind: string, target: Element | null | undefined) =>
    target?.dispatchEvent(
      Object.assign(new Event(kind, { bubbles: true, cancelable: true }), { dataTransfer }),
    );
  const rows = document.querySelectorAll('.chat-row');
  for (const row of rows) {
    drag('dragstart', row);
    drag('drop', screen.querySelector('.gbody'));
  }
  const windows = [...screen.querySelectorAll<HTMLElement>('.agent-col')].map(
    ({ dataset }) => dataset.instanceId,
  );
  // Both drops end in the same window of the new screen: the second chat takes the place of the
  // first, in which nothing was said. "One" has the earlier time and stands in the second row, so
  // it is dropped last and remains.
  expect([rows.length, windows, xInst('gpt-1').chat?.title]).toEqual([2, ['gpt-1'], 'One']);
  const feed = feedOf(colOfInstance('gpt-1'));
  feed?.insertAdjacentHTML('beforeend', '<div class="bubble-row"><div class="turn-report"></div></div>');
  // The second row is already open there. Dropping it once more must not draw the feed anew, or
  // the report that was put in by hand would be gone.
  drag('dragstart', rows[1]);
  drag('drop', screen.querySelector('.gbody'));
  expect(feed?.querySelector('.turn-report')).not.toBeNull();
});

test('a chat that is open in a window behind another comes to the front there', () => {
  startWindows();
  const chats = [newChatObject('gpt', 1), newChatObject('gpt', 2)] as const;
  openChatFromProject('gpt', chats[0]);
  openAgentWindow('gpt', undefined, true);
  // The chat is set on the window directly, without the code under test, so that two windows hold
  // one chat each before the first look.
  xInst('gpt-2').chat = chats[1];
  const fronts = [chats[0], chats[1]].map((chat) => {
    openChatFromProject('gpt', chat);
    return inFront();
  });
  // The second value matters as much as the fronts: had the chat been loaded into whatever window
  // was in front, gpt-1 would hold the other chat by now.
  expect([fronts, xInst('gpt-1').chat]).toEqual([['gpt-1', 'gpt-2'], chats[0]]);
  // With all that stands there, such as the report of a scheduled task, which no chat keeps.
  const feed = feedOf(colOfInstance('gpt-1'));
  feed?.insertAdjacentHTML('beforeend', '<div class="bubble-row"><div class="turn-report"></div></div>');
  openChatFromProject('gpt', chats[0]);
  expect(feed?.querySelector('.turn-report')).not.toBeNull();
});

test('a new chat in a project makes it the open one', () => {
  startWindows();
  // Another project is chosen first, so that the result can come only from the new chat.
  selectFoldersProject('/course');
  newChatInProject('gpt', { path: '/shop', enabled: true });
  expect(currentFoldersProject()).toBe('/shop');
});

test.each([
  ['"New chat" of a project', () => projectNewChatBtn({ path: '/shop', enabled: true })],
  ['"+" beside the tabs', () => document.querySelector<HTMLElement>('.g-add')],
])('who presses %s and writes at once writes into the new chat', (_name, find) => {
  startWindows();
  // The table holds functions because the "+" is in the page only once the windows have started.
  const opener = find();
  // The project's button comes without a place in the page. It needs one, or its events would not
  // bubble up to the document.
  document.querySelector('.group')?.append(opener ?? '');
  // Keys go to whatever has the focus at that moment, as they do for a person. So the second key
  // also shows where the first one left the focus.
  const type = (key: string) =>
    document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
  const field = () => document.activeElement?.matches('.agent-col .input');
  opener?.dispatchEvent(new Event('pointerdown', { bubbles: true }));
  opener?.click();
  // Shift alone writes nothing, so the menu stays open and the field has no focus yet. The letter
  // that follows closes the menu and moves the focus into the field.
  type('Shift');
  expect([document.querySelectorAll('[role="menu"]').length, field()]).toEqual([1, false]);
  type('B');
  expect([document.querySelectorAll('[role="menu"]').length, field()]).toEqual([0, true]);
});

test('after a start the open project is the one in which the window with the keyboard will write', () => {
  const stored = ['/shop', '/course'].map((path) => ({ path, enabled: true }));
  // Has to be in the storage before loadProjectsList reads it.
  localStorage.setItem('sundrel.projects', JSON.stringify(stored));
  loadProjectsList();
  startWindows();
  // The window has no chat yet; the project in which its first chat will begin is noted for it
  // here. That must win over the project selected in the next line once the drawers start.
  birthProjects.set('claude-1', '/shop');
  selectFoldersProject('/course');
  initSideDrawers();
  expect(currentFoldersProject()).toBe('/shop');
  openChatInWindow('claude', 'claude-1', { ...newChatObject('claude', 1), project: '/course' });
  expect(currentFoldersProject()).toBe('/course');
  // The map outlives the test, and a left-over entry would decide the project of a later chat in
  // claude-1.
  birthProjects.clear();
});

test('the project that was pressed last stays the open one when the person goes to an empty window by its tab', () => {
  projects.push({ path: '/shop', enabled: true });
  // The test before left a chat of /course in claude-1. This one needs that window empty, or the
  // project would follow from the chat and not from the press.
  claudeInstances.clear();
  startWindows();
  initSideDrawers();
  newChatInProject('gpt', { path: '/shop', enabled: true });
  openAgentWindow('claude');
  openAgentWindow('gpt');
  selectFoldersProject('/course');
  // A pointerdown without a click: the press itself is meant to count as use of the window, and no
  // menu is needed.
  document.querySelector('.g-add')?.dispatchEvent(new Event('pointerdown', { bubbles: true }));
  const tab = document.querySelector('.tab[data-instance-id="claude-1"]');
  tab?.dispatchEvent(new Event('pointerdown', { bubbles: true }));
  tab?.dispatchEvent(new Event('click', { bubbles: true }));
  // claude-1 comes to the front, yet it has no chat whose project could replace the one selected
  // last. So /course stays open.
  expect([inFront(), currentFoldersProject()]).toEqual(['claude-1', '/course']);
});

test.each([
  ['chose a project', '/course', '', false, '/course'],
  ['began a message in the open project', '', 'Half a', false, '/course'],
  ['chose a project, and then wrote elsewhere', '/course', '', true, '/shop'],
])(
  'a person who %s and looked into another window begins the new chat in %s',
  (_, chosen, words, sent, place) => {
    // The contents are replaced inside the same array, because other modules hold on to that
    // array.
    projects.splice(0, projects.length, ...['/shop', '/course'].map((path) => ({ path, enabled: true })));
    // ensureChat at the end gives gpt-1 a chat, and both it and the projects would reach the next
    // row. The hook also runs when an expectation fails.
    onTestFinished(() => {
      projects.length = 0;
      xInst('gpt-1').chat = null;
    });
    birthProjects.clear();
    claudeInstances.clear();
    startWindows();
    initSideDrawers();
    openChatFromProject('claude', { ...newChatObject('claude', 1), project: '/shop' });
    openAgentWindow('gpt');
    const windowOf = (instanceId: string) => colOfInstance(instanceId) as HTMLElement;
    const [shop, blank] = [windowOf('claude-1'), windowOf('gpt-1')] as const;
    const press = (col: HTMLElement) =>
      inputOf(col)?.dispatchEvent(new Event('pointerdown', { bubbles: true }));
    // The rows differ here: pickProject is the person's own choice, while the other call merely
    // makes /course the open project, and the half-written message has to hold it.
    if (chosen) pickProject(chosen);
    else selectFoldersProject('/course');
    Object.assign(inputOf(blank) ?? {}, { value: words });
    press(shop);
    // The detour: pressing the field of the chat in /shop makes that project the open one. What
    // happens on the way back is the real question.
    expect(currentFoldersProject()).toBe('/shop');
    // Sending in the other window uses up the earlier choice. The third row therefore ends in
    // /shop, the project of the window in which the person wrote, while the first two return to
    // /course.
    if (sent) {
      Object.assign(inputOf(shop) ?? {}, { value: 'Go on' });
      sendInColumn(shop);
    }
    press(blank);
    // The open project is read before ensureChat runs, and the chat must then be born in the same
    // one. The two may not differ, or a message would go to another project than the one on
    // display.
    expect([currentFoldersProject(), ensureChat('gpt', 'gpt-1').project]).toEqual([place, place]);
  },
);

const inFront = () => document.querySelector<HTMLElement>('.tab.active')?.dataset.instanceId;

const SENT = '<div class="bubble-row user"></div>';
/** Its turn has yet to start. */
function sendIn(instanceId: string, message = SENT): void {
  // Puts the bubble in the feed and leaves the chat record alone, so the code has to notice the
  // waiting message by what stands in the window.
  const feed = document.querySelector(`[data-instance-id="${instanceId}"] .agent-history`);
  feed?.insertAdjacentHTML('beforeend', message);
}

test.each([
  ['sent', SENT],
  [
    'continued after a restart',
    '<div class="bubble-row user" data-queued="1"></div><div class="bubble-row bot"></div>',
  ],
])('a chat beside one whose message was just %s gets a window of its own', (_how, message) => {
  startWindows();
  newChatInProject('gpt', { path: '/shop', enabled: true });
  sendIn('gpt-1', message);
  // `listed` is handed over as an object and needs no place in the list. `dropped` is given by its
  // id, so it must be in the list to be found.
  const [listed, dropped] = [newChatObject('gpt', 1), newChatObject('gpt', 2)] as const;
  chatsOf('gpt').push(dropped);
  const ways = [
    () => newChatInProject('gpt', { path: '/course', enabled: true }),
    () => newChatInProject('gpt', { path: '/shop', enabled: true }),
    () => openChatFromProject('gpt', listed),
    () => openChatInGroup('gpt', dropped.id, document.querySelector('.group') as HTMLElement),
  ];
  // The ways run one after another on the same page. The first has to open a second window;
  // nothing is sent in that one, so the other three may reuse it. Hence a single front for all
  // four, and never gpt-1.
  const fronts = ways.map((open) => {
    open();
    return inFront();
  });
  expect(new Set(fronts).size).toBe(1);
  expect(fronts).not.toContain('gpt-1');
});

test('another chat leaves the window whose studio stands in one of its own', () => {
  startWindows();
  const chats = [newChatObject('gpt', 1), newChatObject('gpt', 2)] as const;
  openChatFromProject('gpt', chats[0]);
  // Marks the window as one whose studio stands apart. Its chat has no messages, so without the
  // mark the next chat could simply take its place.
  document
    .querySelector<HTMLElement>('[data-instance-id="gpt-1"].agent-col')
    ?.setAttribute('data-separate', '');
  newChatInFront();
  const second = inFront();
  openChatFromProject('gpt', chats[1]);
  // The new chat went to a second window, and the next one from the list took that window over.
  // gpt-1 still holds its first chat.
  expect([second === 'gpt-1', inFront(), xInst('gpt-1').chat]).toEqual([false, second, chats[0]]);
  const dropped = newChatObject('gpt', 3);
  chatsOf('gpt').push(dropped);
  // The same rule for the way by drag and drop: it too must pick the second window, although both
  // are on this screen.
  openChatInGroup('gpt', dropped.id, document.querySelector('.group') as HTMLElement);
  expect([xInst(second ?? '').chat, xInst('gpt-1').chat]).toEqual([dropped, chats[0]]);
});

test('each chat begun from the phone gets a window of its own, and when there are no more, that of the quietest chat', async () => {
  let begun: string | undefined;
  // The bridge reports the id of the chat that was begun, and `begun` keeps it. That is how the
  // test learns which window to look for.
  Object.assign(window.sundrel, {
    outboxAttach: async () => ({ ok: true, rev: 0, records: [] }),
    ovrelNewChatDone: ({ chatId }: { chatId: string }) => {
      begun = chatId;
    },
  });
  let now = 1;
  // The clock moves on by one with each reading, so no two moments are equal and it is certain
  // which chat has been quiet the longest.
  vi.spyOn(Date, 'now').mockImplementation(() => now++);
  claudeInstances.clear();
  startWindows();
  openAgentWindow('claude');
  const places: (string | undefined)[] = [];
  for (let count = 1; count <= 8; count += 1) {
    // From the seventh round on there are no more windows to open. claude-1 would be the quietest,
    // but a message was just sent there, so the choice falls on claude-2 and in the eighth round
    // on claude-3.
    if (count === 7) sendIn('claude-1');
    await ovrelOpenFreshChat({ token: 'nc-1', agent: 'claude' });
    const shown = openWindowsOf('claude').find((col) => chatIdOfWindow(col) === begun);
    places.push(shown?.dataset.instanceId);
    // A second press, with nothing written meanwhile, gives the same chat again.
    const first = begun;
    await ovrelOpenFreshChat({ token: 'nc-1', agent: 'claude' });
    expect(begun).toBe(first);
    // With a message in it the chat counts as used. Otherwise the next round would get the same
    // chat back and no further window would open.
    cInst(shown?.dataset.instanceId).chat?.messages.push({ role: 'user', text: 'Hello' });
  }
  expect(places).toEqual([1, 2, 3, 4, 5, 6, 2, 3].map((number) => `claude-${number}`));

  // Nobody is there to close one of them for the scheduled task.
  const runTask = () =>
    scheduleRun({
      ...{ id: 'a', kind: 'task', text: 'Baking list', time: '09:00', days: [], on: true },
      ...{ agent: 'claude', project: '', alarm: false, phone: false },
    });
  await runTask();
  // The task finds its window by the same order. claude-1 still has its waiting message, and
  // claude-2 and claude-3 were taken in the last two rounds, so claude-4 is the quietest that is
  // left.
  expect(openWindowsOf('claude').map((col) => col.textContent?.includes('Baking list'))).toEqual(
    [1, 2, 3, 4, 5, 6].map((number) => number === 4),
  );

  // Those with which the person has gone on at the desk are theirs.
  for (const col of openWindowsOf('claude')) {
    Object.assign(inputOf(col) ?? {}, { value: 'Go on' });
    sendInColumn(col);
    // The feeds are emptied so that no waiting bubble protects the windows. What keeps the task
    // out has to be that the person wrote there.
    feedOf(col)?.replaceChildren();
  }
  expect(await runTask()).toBe('noWindow');
  // Gives Date.now back; the tests after this one would otherwise go on with the counting clock.
  vi.restoreAllMocks();
});

test('a new chat from the phone leaves what is being written at the desk in front', async () => {
  claudeInstances.clear();
  startWindows();
  Object.assign(window.sundrel, { ovrelNewChatDone: () => undefined });
  const desk = openAgentWindow('claude') as HTMLElement;
  Object.assign(inputOf(desk) ?? {}, { value: 'Dear Ms Albers' });
  inputOf(desk)?.focus();
  await ovrelOpenFreshChat({ token: 'nc-1', agent: 'claude' });
  expect(inputOf(desk)?.value).toBe('Dear Ms Albers');
  // Words that were not sent make no chat, so the first window has none. The phone's chat must not
  // mistake it for a free window and stands in a second one.
  expect(openWindowsOf('claude').map((col) => Boolean(chatIdOfWindow(col)))).toEqual([false, true]);
  // Neither the tab in front nor the focus may move, or the next letter typed at the desk would
  // land in the phone's chat.
  expect([inFront(), document.activeElement]).toEqual(['claude-1', inputOf(desk)]);
});

test('what is written stays with its chat, whatever way the window takes to another', async () => {
  startWindows();
  const [letter, other] = [newChatObject('gpt', 1), newChatObject('gpt', 2)] as const;
  chatsOf('gpt').push(letter, other);
  const screen = document.querySelector('.group') as HTMLElement;
  const shop = { path: '/shop', enabled: true };
  openAgentWindow('gpt');
  // Looked up anew at each use, because one of the ways closes the window and the field goes with
  // it.
  const field = () => document.querySelector('[data-agent="gpt"] .input') as HTMLTextAreaElement;
  const file = { name: 'a.txt', kind: 'file' as const, path: '/a.txt' };
  const ways = {
    list: () => openChatFromProject('gpt', other),
    drag: () => openChatInGroup('gpt', other.id, screen),
    project: () => newChatInProject('gpt', shop),
    new: newChatInFront,
    phone: () => startNewChatInWindow('gpt', 'gpt-1'),
    close: () => closeWindow(document.querySelector<HTMLElement>('[data-agent="gpt"].agent-col')),
  };
  openChatFromProject('gpt', letter);
  field().value = 'Dear Anna';
  xInst('gpt-1').attachments = [file];
  // Each way starts from the letter, with text and attachment in place, and the last step of a
  // round brings it back. The name of the way is part of the comparison so that a failure tells
  // which one it was.
  for (const [way, leave] of Object.entries(ways)) {
    leave();
    expect([way, field().value, xInst('gpt-1').attachments]).toEqual([way, '', []]);
    openChatFromProject('gpt', letter);
    expect([way, field().value, xInst('gpt-1').attachments]).toEqual([way, 'Dear Anna', [file]]);
  }

  // A new chat has no id yet: its words are those of its project.
  newChatInProject('gpt', shop);
  field().value = 'An order';
  newChatInProject('gpt', { path: '/course', enabled: true });
  expect(field().value).toBe('');
  newChatInProject('gpt', shop);
  expect(field().value).toBe('An order');
  openChatFromProject('gpt', other);
  moveUnsent('/shop');
  newChatInProject('gpt', shop);
  expect(field().value).toBe('An order');
  // With its first message it gets one.
  const begun = ensureChat('gpt', 'gpt-1');
  openChatFromProject('gpt', other);
  newChatInProject('gpt', shop);
  // ensureChat gave the chat an id, and the words went over to it. A further new chat in /shop
  // therefore begins empty, while opening `begun` shows them again.
  expect(field().value).toBe('');
  openChatFromProject('gpt', begun);
  expect(field().value).toBe('An order');

  openChatFromProject('gpt', other);
  // Deleting the chat must take its unsent words along. They are checked in the storage after
  // writeUnsent, since no window shows them any more, and the words of the other chat have to
  // remain there.
  deleteAgentChat('gpt', letter);
  writeUnsent();
  expect(localStorage.getItem('composer:unsent')).not.toContain('Anna');
  expect(localStorage.getItem('composer:unsent')).toContain('An order');
});

test.each([
  ['', '/canoe'],
  ['For the shop', '/shop'],
])('a new chat in sight with "%s" written begins in %s after the project /canoe was made', (words, place) => {
  claudeInstances.clear();
  startWindows();
  const shop = { path: '/shop', enabled: true };
  projects.splice(0, projects.length, shop);
  // Both chats begin in /shop, and that of GPT comes last and so is the one in sight. Claude's
  // window behind it shows that a hidden chat is left where it was.
  for (const agent of ['claude', 'gpt']) newChatInProject(agent, shop);
  Object.assign(document.querySelector('[data-instance-id="gpt-1"] .input') ?? {}, { value: words });
  const trigger = document.body.appendChild(document.createElement('button'));
  openProjectEditor({ folder: '/canoe', trigger });
  document.querySelector<HTMLElement>('.proj-ed .primary')?.click();
  // Neither window has a chat record yet; ensureChat makes it now, and its project tells where the
  // first message would have gone.
  const places = ['claude', 'gpt'].map((agent) => ensureChat(agent, `${agent}-1`).project);
  expect(places).toEqual(['/shop', place]);
  const hasKeyboard = document.activeElement?.matches('[data-instance-id="gpt-1"] .input');
  // The keyboard goes to the field only if the chat moved to /canoe. With words for the shop in it
  // the chat stays in /shop, though /canoe is the open project in both rows.
  expect([hasKeyboard, currentFoldersProject()]).toEqual([place === '/canoe', '/canoe']);
});

test('a chat that was begun without a project has the keyboard after one was made', () => {
  claudeInstances.clear();
  startWindows();
  // Without projects the chat cannot be joined to one on the way, so it stays one that belongs
  // nowhere.
  projects.length = 0;
  openChatFromProject('gpt', newChatObject('gpt', 1));
  const trigger = document.body.appendChild(document.createElement('button'));
  openProjectEditor({ folder: '/canoe', trigger });
  document.querySelector<HTMLElement>('.proj-ed .primary')?.click();
  expect(document.activeElement?.matches('[data-instance-id="gpt-1"] .input')).toBe(true);
});

test.each([
  ['has the keyboard', [{ role: 'user', text: 'Hello' } as const]],
  ['is pressed where nothing was said yet', []],
])(
  'beside a chat of another project, the button for a new chat %s after a project was made',
  (_what, messages) => {
    startWindows();
    const shop = { path: '/shop', enabled: true };
    projects.splice(0, projects.length, shop);
    // The messages are copied, because the array in the table is shared and typed as readonly.
    openChatFromProject('gpt', {
      ...newChatObject('gpt', 1),
      project: '/shop',
      messages: [...messages],
    });
    const [trigger, newChat] = [document.createElement('button'), document.createElement('button')];
    newChat.id = 'new-chat';
    document.body.append(trigger, newChat);
    // The next row adds a button with the same id, so this one must be gone by then.
    onTestFinished(() => newChat.remove());
    const press = vi.fn();
    newChat.addEventListener('click', press);
    openProjectEditor({ folder: '/canoe', trigger });
    document.querySelector<HTMLElement>('.proj-ed .primary')?.click();
    const isUsed = messages.length > 0;
    // With a message in the chat the button merely gets the focus and the person decides: true and
    // 0. With none it is clicked once and does not keep the focus: false and 1.
    expect([document.activeElement === newChat, press.mock.calls.length]).toEqual([isUsed, isUsed ? 0 : 1]);
  },
);

test('the project to which the chat in sight is moved is the open one', () => {
  startWindows();
  const [shown, other] = [newChatObject('gpt', 1), newChatObject('gpt', 2)] as const;
  openChatFromProject('gpt', shown);
  selectFoldersProject('/shop');
  // `other` is in no window, so moving it must leave the open project alone. Only the move of the
  // chat in sight changes it.
  moveChat('gpt', other, '/canoe');
  expect(currentFoldersProject()).toBe('/shop');
  moveChat('gpt', shown, '/course');
  expect(currentFoldersProject()).toBe('/course');
});

test.each([
  ['', 'gpt-1', ['claude', 'gpt', 'gpt']],
  ['half a word', 'claude-1', ['claude', 'claude', 'gpt', 'gpt']],
])(
  'after a start the latest cut-off chat comes before an empty one, not before "%s"',
  async (words, front, windows) => {
    claudeInstances.clear();
    startWindows();
    // The two orders run against each other: `writtenAt` counts 0, 1, 2, while the chats get the
    // times 9, 8, 7. Sorting by the chats' own times would bring the first to the front, whereas
    // the third is the latest that was written.
    const told = ['claude', 'gpt', 'gpt'].map((agent, writtenAt) => {
      // The answers were saved in another order.
      const chat = newChatObject(agent, 9 - writtenAt);
      chatsOf(agent).push(chat);
      return { agent, chatId: chat.id, writtenAt, isCutOff: true };
    });
    Object.assign(window.sundrel, { outboxReopened: async () => ({ ok: true, chats: told, open: [] }) });
    const input = document.querySelector<HTMLTextAreaElement>('.agent-col .input');
    if (input) input.value = words;
    await reopenChats();
    const open = ['claude', 'gpt'].flatMap(openWindowsOf).map(({ dataset }) => dataset.agent);
    // An empty claude-1 is taken over by the Claude chat, which makes three windows. With half a
    // word in it, it keeps its place and the front, and the Claude chat needs a fourth. gpt-1
    // holds the latest chat in both rows.
    expect([inFront(), open, xInst('gpt-1').chat?.id]).toEqual([front, windows, told[2]?.chatId]);
  },
);

test.each([
  ['the chat that was in front is there again, with the keyboard', 'gpt-1', true, false],
  ['so it is if nothing was under way there', 'gpt-1', false, false],
  ['whoever types at once stays where they are', 'claude-1', true, true],
])('after a start that opens several chats, %s', async (_what, front, isCutOff, types) => {
  // Imitates a restart: the page and the window maps go, while the chats and the storage stay.
  // GPT's windows are kept in `codexInstances`, so that map has to be emptied as well.
  const startAnew = () => {
    document.body.innerHTML = EMPTY_PAGE;
    for (const windows of [claudeInstances, codexInstances]) windows.clear();
    startWindows();
  };
  startAnew();
  const told = ['gpt', 'claude'].map((agent, writtenAt) => {
    const chat = newChatObject(agent, writtenAt);
    chatsOf(agent).push(chat);
    openChatFromProject(agent, chat);
    return { agent, chatId: chat.id, writtenAt, isCutOff: true };
  });
  // Claude was opened last and is in front, so GPT is brought forward by hand. writeUnsent has to
  // come after this, since what it stores is all that the restarted windows can go by.
  setActiveTab(groupOf(colOfInstance('gpt-1')), 'gpt-1');
  writeUnsent();
  startAnew();
  // In the second row GPT's chat is left out of the answer. It must come back all the same, from
  // what was stored before the restart.
  const chats = told.filter(({ agent }) => isCutOff || agent !== 'gpt');
  Object.assign(window.sundrel, { outboxReopened: async () => ({ ok: true, chats, open: [] }) });
  // Not awaited yet, so that the key below falls into the time while the chats are being opened.
  const reopened = reopenChats();
  if (types) document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', { bubbles: true }));
  await reopened;
  const keyboard = document.activeElement?.closest<HTMLElement>('.agent-col')?.dataset.instanceId;
  expect([inFront(), keyboard]).toEqual([front, front]);
});

test('after a start a chat with an open studio comes before one that opens for a bot, not before cut-off work', async () => {
  startWindows();
  const [film, latest, cutOff] = [1, 3, 2].map((at) => newChatObject('gpt', at));
  // These checks are for the type checker, which takes items from a mapped array as possibly
  // undefined.
  if (!film || !latest || !cutOff) throw new Error('No chats');
  chatsOf('gpt').push(film, latest, cutOff);
  localStorage.setItem('studio:chats', JSON.stringify([film.id]));
  const chats = [latest, cutOff].map((chat) => ({
    ...{ agent: 'gpt', chatId: chat.id, writtenAt: chat.updatedAt, isCutOff: chat === cutOff },
  }));
  Object.assign(window.sundrel, { outboxReopened: async () => ({ ok: true, chats, open: [] }) });
  await reopenChats();
  // `cutOff` is older than `latest`, 2 against 3, and yet comes first because its work was
  // interrupted. The studio's chat is the oldest of all and still stands before the one that opens
  // for no stronger reason.
  expect(openWindowsOf('gpt').map((col) => chatIdOfWindow(col))).toEqual([cutOff.id, film.id, latest.id]);
});

test('an archived chat is open after the start for its cut-off work or its studio, not because it was the latest', async () => {
  startWindows();
  // All three are archived, so the reason for opening is the only difference between them.
  const [film, cutOff, latest] = [21, 22, 23].map((at) => ({ ...newChatObject('gpt', at), archived: true }));
  if (!film || !cutOff || !latest) throw new Error('No chats');
  chatsOf('gpt').push(film, cutOff, latest);
  localStorage.setItem('studio:chats', JSON.stringify([film.id]));
  const chats = [cutOff, latest].map((chat) => ({
    ...{ agent: 'gpt', chatId: chat.id, writtenAt: chat.updatedAt, isCutOff: chat === cutOff },
  }));
  Object.assign(window.sundrel, { outboxReopened: async () => ({ ok: true, chats, open: [] }) });
  await reopenChats();
  // `latest` is in the answer of the bridge but was not cut off, so it stays closed. The other two
  // open although they are archived.
  expect(openWindowsOf('gpt').map((col) => chatIdOfWindow(col))).toEqual([cutOff.id, film.id]);
});

test('chats whose studio was open are open after the start, until somebody has used the window', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  startWindows();
  const chats = [1, 2, 3].map((at) => newChatObject('gpt', at));
  chatsOf('gpt').push(...chats);
  // The first chat had no studio open and is skipped; it must not turn up among the windows later.
  const [, behind, front] = chats.map(({ id }) => id);
  noteStudioChats(() => [behind, front]);
  // Lets the time pass in which the noted chats are taken down. The timers are faked, so nothing
  // really waits.
  vi.advanceTimersByTime(5000);
  // The end of the workspace closes them.
  noteStudioChats(() => []);
  await reopenChats();
  // The note lists `behind` before `front`, and the windows come in the opposite order. The note
  // itself is unchanged, although an empty list was noted after it.
  expect(openWindowsOf('gpt').map((col) => chatIdOfWindow(col))).toEqual([front, behind]);
  expect(studioChatsOfBefore()).toEqual([behind, front]);
  // A press is the sign that somebody uses the window. From then on the present state replaces the
  // one from before, and the return value shows what has been kept after another five seconds.
  const afterPress = () => {
    document.body.dispatchEvent(new Event('pointerdown', { bubbles: true }));
    vi.advanceTimersByTime(5000);
    return studioChatsOfBefore();
  };
  // Opened by the keyboard before the first press.
  noteStudioChats(() => [front]);
  expect(afterPress()).toEqual([front]);
  noteStudioChats(() => []);
  // After a press an empty list counts as well: now it means that the person closed the studios,
  // not that the workspace ended.
  expect(afterPress()).toEqual([]);
});

test.each([
  ['gpt-1', false, '', false],
  ['claude-1', true, '', false],
  ['claude-1', false, 'Typed', false],
  ['claude-1', false, '', true],
])(
  'after a start %s is in front when the latest chat is with GPT (Claude signed in: %s, typed: "%s", pressed: %s)',
  async (front, ok, words, hasBeenActive) => {
    // The property is defined on the navigator object itself and is configurable, so that the hook
    // in the next line can delete it and later tests see the usual value.
    Object.defineProperty(navigator, 'userActivation', { value: { hasBeenActive }, configurable: true });
    onTestFinished(() => void Reflect.deleteProperty(navigator, 'userActivation'));
    claudeInstances.clear();
    startWindows();
    // The highest possible time makes this the latest chat, whatever the tests before have left in
    // the lists.
    chatsOf('gpt').push(newChatObject('gpt', Number.MAX_SAFE_INTEGER));
    Object.assign(window.sundrel, { connectionsStatus: async () => ({ claude: { ok } }) });
    const input = document.querySelector<HTMLTextAreaElement>('.agent-col .input');
    if (input) input.value = words;
    await showLatestAgent();
    // GPT comes to the front only in the first row, where nothing speaks against it. A signed-in
    // Claude, typed words or an earlier press are each enough to leave claude-1 there.
    expect(inFront()).toBe(front);
  },
);

test('a branch of a chat whose agent is at work opens in a window of its own', async () => {
  claudeInstances.clear();
  startWindows();
  // The answer carries an `sid`, without which no branch of a Claude chat is offered.
  const answer = { role: 'bot', text: 'three', sid: 's' };
  const source = { ...newChatObject('claude', 1), messages: [{ role: 'user', text: 'Count' }, answer] };
  openChatFromProject('claude', source);
  setClaudeBusy('claude-1', true);
  await branchClaudeChatFrom('claude-1', source, answer);
  const branch = cInst(inFront()).chat;
  // The busy window keeps its chat, and the branch has 2 messages, the question and the answer
  // from which it was made. It is compared by identity as well, since a window showing the source
  // itself would also have 2.
  expect([cInst('claude-1').chat, branch?.messages.length]).toEqual([source, 2]);
  expect(branch).not.toBe(source);
});
