// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest';

/** The page's own modules, as new as the page: they number its windows. */
const load = async () => ({
  ...(await import('../composer/start.ts')),
  ...(await import('../send/busy.ts')),
  ...(await import('../state/turns.ts')),
  ...(await import('../state/windows.ts')),
  ...(await import('./lookups.ts')),
  ...(await import('./open-window.ts')),
  ...(await import('./screen-banner.ts')),
  ...(await import('./screen-layout.ts')),
  ...(await import('./screens.ts')),
  ...(await import('./start.ts')),
  ...(await import('./tabs.ts')),
});
/**
 * Replaced at each startPage, so helpers read it when they are called; a function kept from before
 * a restart would still belong to the old modules.
 */
let page: Awaited<ReturnType<typeof load>>;
let stopped: unknown[];
/**
 * Not emptied by startPage, unlike stopped: calls gather here over all tests, so the one that
 * expects an exact list fails if another makes a turn resume.
 */
const resumed: unknown[] = [];
// Storage is emptied before the page starts. A test that calls startPage itself goes past this,
// and so finds again what the page before it had stored.
beforeEach(async () => {
  localStorage.clear();
  localStorage.setItem('ui:lang', 'en');
  sessionStorage.clear();
  await startPage();
});

async function startPage(): Promise<void> {
  // The counter of tab order and the like live in modules. Without this reset a second start would
  // go on with the numbers of the first.
  vi.resetModules();
  await import('../state/testing/quiet-rooms.ts');
  page = await load();
  stopped = [];
  // The stop calls note in stopped what they were given, and turnsOrphans notes its arguments in
  // resumed. The void keeps the array length that push returns out of the result.
  const bridge = {
    setUiLang: async () => {},
    outboxDetach: () => {},
    turnsOrphans: async (...asked: unknown[]) => void resumed.push(asked),
    stopClaude: (which: unknown) => void stopped.push(which),
    stopCodexWin: (which: unknown) => void stopped.push(which),
  };
  Object.assign(window, { sundrel: bridge });
  const toggles = ['claude', 'codex', 'gpt', 'grok'].map(
    (id) => `<button class="agent-toggle" data-agent="${id}"></button>`,
  );
  const squares = [1, 2, 3].map((n) => `<button class="vt" data-screens="${n}"></button>`);
  // The markup must stand before startWindows: that returns at once without the agents area, and
  // the top bar binds the signs and squares which it finds at that moment.
  document.body.innerHTML = `<div id="app">${toggles.join('')}${squares.join('')}<main class="agents" id="agents">
    <section class="group"><div class="gbar"></div><div class="gbody"></div></section></main></div>`;
  page.startComposer();
  page.startWindows();
}

const screens = () => [...document.querySelectorAll<HTMLElement>('.group')];
/** The tabs of each screen, the one in front in brackets. */
const tabs = () =>
  screens().map((screen) =>
    [...screen.querySelectorAll('.tab')]
      .map((tab) => (tab.matches('.active') ? `[${tab.textContent}]` : tab.textContent).replace('✕', ''))
      .join(' '),
  );
/**
 * A selector that matches nothing is passed over in silence, so a misspelt one shows only in what
 * the test expects later.
 */
const press = (selector: string) => document.querySelector<HTMLElement>(selector)?.click();
const close = (id: string) => press(`.tab[data-instance-id="${id}"] .t-x`);
const add = (agent: string, screen = 0) => page.openAgentWindow(agent, screens()[screen], true);

test('tabs stand in the order of opening; a number never comes back', () => {
  add('claude');
  press('[data-agent="codex"]');
  expect(tabs()).toEqual(['Claude 1 Claude 2 [Codex 1]']);
  close('claude-1');
  close('claude-2');
  press('[data-agent="claude"]');
  add('claude');
  // The first three windows had the ranks 1, 2 and 3. Codex keeps 3, while Claude 1 lost its own
  // on closing and gets 4, so it stands behind. The next new window is Claude 3, as 2 was already
  // given out.
  expect(tabs()).toEqual(['Codex 1 Claude 1 [Claude 3]']);
});

/**
 * The card changes no mark by itself. A press on the sign looks for it in the windows, but the
 * sign's mark waits for markToggle, which syncTabBusy calls.
 */
const putCard = (col: HTMLElement | null) =>
  col
    ?.querySelector('.composer-row')
    ?.append(Object.assign(document.createElement('div'), { className: 'perm-card' }));

test('a press on an agent in the top bar shows the window in which it asks', () => {
  // With the window from the start there are three, and Claude 3 is in front. The one that asks is
  // thus neither the first nor the last, and can't be shown by chance.
  for (let at = 0; at < 2; at++) add('claude');
  putCard(page.colOfInstance('claude-2'));
  press('[data-agent="claude"]');
  const focused = document.activeElement?.closest<HTMLElement>('.agent-col')?.dataset.instanceId;
  expect([...tabs(), focused]).toEqual(['Claude 1 [Claude 2] Claude 3', 'claude-2']);
});

test('a window that is closed while its agent asks leaves no mark in the top bar', () => {
  // Claude 1 is open already, so this press adds no window, and the next one is claude-2.
  press('[data-agent="claude"]');
  putCard(add('claude'));
  page.syncTabBusy('claude-2');
  const isMarked = () => page.toggleOf('claude')?.classList.contains('asks');
  const before = isMarked();
  close('claude-2');
  expect([before, isMarked()]).toEqual([true, false]);
});

test('a request that a button begins stands before what the person has written, and another one takes its place', () => {
  add('claude');
  const col = page.colOf('claude');
  const input = col?.querySelector<HTMLTextAreaElement>('.input') as HTMLTextAreaElement;
  input.value = 'replace three shares';
  // Each beginning meets the field as the one before left it, so the old one has to go first. The
  // third doesn't end in a colon and a space, and the person's words follow on a new line.
  const begun = ['Make a plan: ', 'Make a checklist: ', 'Find these prices: a, b'].map((beginning) => {
    page.beginRequest(col, beginning);
    return input.value;
  });
  expect(begun).toEqual([
    'Make a plan: replace three shares',
    'Make a checklist: replace three shares',
    'Find these prices: a, b\nreplace three shares',
  ]);
  // A chat that was left for another one.
  input.value = 'Make a plan: replace two shares';
  // The field begins with another request than the last one put there, which was about prices.
  // Comparing with the last one alone would leave both beginnings in the field.
  page.beginRequest(col, 'Make a checklist: ');
  expect(input.value).toBe('Make a checklist: replace two shares');
});

test('a closed window stops its work and comes back with nothing but what was never sent', () => {
  const col = page.colOfInstance('claude-1') as HTMLElement;
  const attachments = [{ name: 'a.txt', kind: 'file' as const, path: '/a.txt' }];
  Object.assign(page.cInst('claude-1'), { attachments, session: 's1' });
  (col.querySelector('.input') as HTMLTextAreaElement).value = 'half a thought';
  press('.agent-close');
  expect(stopped).toEqual([{ instanceId: 'claude-1' }]);
  expect(document.querySelector('#app')?.className).toBe('agents-empty');
  expect(page.toggleOf('claude')?.className).not.toContain('is-on');
  // No window of Claude is open now, so this press also goes through openUnsent. The window comes
  // back under its old id, with text and attachments but without the session.
  press('[data-agent="claude"]');
  expect(document.querySelector<HTMLTextAreaElement>('.input')?.value).toBe('half a thought');
  expect(page.cInst('claude-1')).toMatchObject({ attachments, session: null });
  expect(tabs()).toEqual(['[Claude 1]']);
});

test('what several windows held unsent stands in as many windows after a new start, whoever their agents are', async () => {
  const files = [{ name: 'a.txt', kind: 'file', path: '/a.txt' }];
  const unsent = [{ text: 'one' }, { text: 'two', attachments: files }];
  localStorage.setItem('composer:unsent', JSON.stringify({ claude: unsent, codex: [{ text: 'three' }] }));
  // No beforeunload is sent first. The page before had one window, so the other two come from the
  // stored texts: two for Claude, and one for Codex that opens behind.
  await startPage();
  const fields = document.querySelectorAll<HTMLTextAreaElement>('.input');
  expect([...fields].map(({ value }) => value)).toEqual(['one', 'two', 'three']);
  expect([tabs(), page.cInst('claude-2').attachments]).toEqual([['[Claude 1] Claude 2 Codex 1'], files]);
});

test('after a crash the window in which the person was writing is in front', async () => {
  press('[data-agent="codex"]');
  const front = () => document.querySelector<HTMLTextAreaElement>('.agent-col:not(.is-bg) .input');
  for (const tab of ['codex', 'claude']) {
    press(`.tab[data-instance-id="${tab}-1"]`);
    Object.assign(front() ?? {}, { value: tab });
  }
  // Values set by script raise no input event. Changing tabs redraws them, and renderTabs then
  // calls keepUnsent.
  press('.tab[data-instance-id="codex-1"]');
  const stored = () => JSON.parse(localStorage.getItem('composer:unsent') ?? '{}');
  // The store is polled, because the text may be written some time after the press. A restart
  // before that would find nothing of it.
  await vi.waitFor(() => expect(stored().codex).toMatchObject([{ text: 'codex' }]));
  await startPage();
  expect([tabs(), front()?.value]).toEqual([['Claude 1 [Codex 1]'], 'codex']);
});

test('a window keeps its id and what waits above its field when the page is loaded anew', async () => {
  const ids = () => page.openWindowsOf('claude').map(({ dataset }) => dataset.instanceId);
  add('claude');
  // Claude 2 is in front and stays in the first screen, while Claude 1 moves to the second. That
  // is why claude-2 comes first in the ids below.
  press('.vt[data-screens="2"]');
  // It works on in a chat that the person left.
  Object.assign(page.cInst('claude-2'), { busy: true, currentId: 't' });
  // The turn that claude-2 works on belongs to the chat "left", so after the reload it has to be
  // asked for by that chat and the window's id.
  page.pending.set('t', { chat: { id: 'left' } } as never);
  const waiting = {
    attachments: [{ name: 'a.txt', kind: 'file', path: '/a.txt' }],
    quotes: [{ text: 'So' }],
  };
  Object.assign(page.cInst('claude-1'), waiting);
  // Stands for the page being left, which the tests of a new start and of a crash leave out.
  window.dispatchEvent(new Event('beforeunload'));
  await startPage();
  expect(ids()).toEqual(['claude-2', 'claude-1']);
  expect([page.cInst('claude-1'), page.cInst('claude-2').quotes]).toMatchObject([waiting, []]);
  // What runs for it is known by the id.
  await vi.waitFor(() => expect(resumed).toEqual([['claude', 'left', 'claude-2']]));
  // It goes into the first screen, hence before claude-1 in the document. Its number is 3, so the
  // ids that came back are not given out twice.
  add('claude');
  expect(ids()).toEqual(['claude-2', 'claude-3', 'claude-1']);
});

test('a reload gives no window rights that only another one has', async () => {
  const modes = () => page.openWindowsOf('claude').map((col) => page.cInst(col.dataset.instanceId).cfg?.mode);
  Object.assign(page.cInst('claude-1').cfg ?? {}, { mode: 'plan' });
  // The stored mode is what a new window takes. Claude 1 must come back with its own "plan", and
  // only the window added afterwards may have "full".
  localStorage.setItem('claude:mode', 'full');
  window.dispatchEvent(new Event('beforeunload'));
  await startPage();
  add('claude');
  expect(modes()).toEqual(['plan', 'full']);
});

test('an agent has so many windows and no more, and who asks for one hears it', () => {
  // Counts from 1 because the page has begun with one window of Claude, so the loop stops just
  // when the limit is reached.
  for (let n = 1; n < page.MAX_WINDOWS_PER_AGENT; n += 1) expect(add('claude')).not.toBeNull();
  expect(add('claude')).toBeNull();
  expect(page.toggleOf('claude')?.className).toContain('limit-hit');
  // The direct call is answered by a mark on the sign; the same wish from the menu is answered by
  // a toast. Neither adds a column.
  press('.g-add');
  press('.agent-menu [data-agent="claude"]');
  expect(document.querySelector('.toast')?.textContent).toContain('close one of them first');
  expect(document.querySelectorAll('.agent-col')).toHaveLength(page.MAX_WINDOWS_PER_AGENT);
});

test('more screens take the tabs that are open, then a new window; fewer give them back', () => {
  add('codex');
  add('claude');
  // The window in front keeps the first screen, and the others follow in tab order, one to each.
  // Nothing new is needed, as three windows are open for three screens.
  page.setLayout(3);
  expect(tabs()).toEqual(['[Claude 2]', '[Claude 1]', '[Codex 1]']);
  page.setLayout(2);
  expect(tabs()).toEqual(['[Claude 2]', '[Claude 1] Codex 1']);
  page.setLayout(1);
  expect(tabs()).toEqual(['Claude 1 Codex 1 [Claude 2]']);
  close('codex-1');
  close('claude-1');
  // Claude 2 is the last window left, so the second screen has no tab to take and gets a new one,
  // Claude 3.
  press('[data-screens="2"]');
  expect(tabs()).toEqual(['[Claude 2]', '[Claude 3]']);
  const lit = [...document.querySelectorAll('.vt')].map(({ ariaPressed }) => ariaPressed);
  expect(lit).toEqual(['false', 'true', 'false']);
});

test('the toggle shows a window where it is', () => {
  page.setLayout(2);
  add('codex', 1);
  add('claude', 1);
  // Codex has a window in the second screen, behind Claude 3. It comes forward there, and the
  // first screen stays as it was.
  press('[data-agent="codex"]');
  expect(tabs()).toEqual(['[Claude 1]', 'Claude 2 [Codex 1] Claude 3']);
});

test('a screen without windows goes, and its neighbours keep theirs', () => {
  page.setLayout(3);
  close('claude-2');
  expect(tabs()).toEqual(['[Claude 1]', '[Claude 3]']);
  expect(document.querySelectorAll('.divider')).toHaveLength(1);
  // The move takes the last window out of the first screen, so that one goes as well. The window
  // that was moved stands in front in its new place.
  page.moveToGroup('claude-1', screens()[1] ?? null);
  expect(tabs()).toEqual(['[Claude 1] Claude 3']);
});

test('what stands in front beside a screen that goes stays in front', () => {
  page.setLayout(2);
  // Codex is put in front of Claude 2 before the first screen loses its last window, and joining
  // the screens must not bring Claude 2 forward.
  add('codex', 1);
  close('claude-1');
  expect(tabs()).toEqual(['Claude 2 [Codex 1]']);
});

test('the mark of a new answer stays until the person looks', () => {
  add('codex');
  // Codex 1 is in front, so markTabActivity leaves it alone; only Claude 1, which waits behind,
  // gets the mark. The redraw must keep it, as renderTabs takes it off the shown window alone.
  page.markTabActivity('codex-1');
  page.markTabActivity('claude-1');
  page.renderAllTabs();
  const marked = () =>
    [...document.querySelectorAll<HTMLElement>('.tab.has-new, .agent-toggle.has-new')].map(
      ({ dataset }) => dataset.agent ?? dataset.instanceId,
    );
  expect(marked()).toEqual(['claude', 'claude-1']);
  // A tab that no longer fits into its row is reached by its agent's sign.
  press('.agent-toggle[data-agent="claude"]');
  expect([marked(), tabs()]).toEqual([[], ['[Claude 1] Codex 1']]);
});

test('a double click on a tab never closes it, wherever its cross has gone meanwhile', () => {
  // Carries the number of the click within a series, which wireTabs reads from detail to tell the
  // rest of a double click.
  const click = (selector: string, detail: number) =>
    document.querySelector(selector)?.dispatchEvent(new MouseEvent('click', { detail, bubbles: true }));
  click('.tab', 1);
  click('.tab .t-x', 2);
  click('.tab .t-x', 3);
  expect(tabs()).toEqual(['[Claude 1]']);
  // A series that begins anew on the cross has detail 1, and closes the tab even though it was
  // shown by a click before.
  click('.tab .t-x', 1);
  expect(tabs()).toEqual(['']);
});

test('a window whose agent works closes only once the person has agreed to stop it', async () => {
  page.setClaudeBusy('claude-1', true);
  close('claude-1');
  press('.confirm .btn:not(.danger)');
  expect([tabs(), stopped]).toEqual([['[Claude 1]'], []]);
  close('claude-1');
  press('.confirm .danger');
  // Closing goes on after the person has agreed, so the tabs are polled until the row is empty.
  await vi.waitFor(() => expect(tabs()).toEqual(['']));
  expect(stopped).not.toEqual([]);
});

test('a double click that closes a window leaves the next one, and its work, alone', () => {
  add('claude');
  add('claude');
  const click = (selector: string, detail: number) =>
    document.querySelector(selector)?.dispatchEvent(new MouseEvent('click', { detail, bubbles: true }));
  click('.agent-col:not(.is-bg) .agent-close', 1);
  click('.agent-col:not(.is-bg) .agent-close', 2);
  expect(tabs()).toEqual(['[Claude 1] Claude 2']);
  // Claude 2 is now at work, and the redraw carries that over to its tab, where wireTabs looks for
  // it.
  page.openWindowsOf('claude')[1]?.classList.add('is-busy');
  page.renderAllTabs();
  click('.tab .t-x', 1);
  // Claude 1 has gone, so the same selector now finds the cross of Claude 2. No tab was shown by a
  // click here: it is the busy mark that holds the second click back.
  click('.tab .t-x', 2);
  expect(tabs()).toEqual(['[Claude 2]']);
});

test('the tab in front is brought into sight again when its title grows, and not at every redraw', () => {
  const scrolled = vi.spyOn(Element.prototype, 'scrollIntoView').mockReturnValue(undefined);
  page.renderAllTabs();
  expect(scrolled).not.toHaveBeenCalled();
  const chat = { id: 'c', title: 'Prices for the fair', messages: [], createdAt: 0, updatedAt: 0 };
  Object.assign(page.cInst('claude-1'), { chat });
  // The title goes from "Claude 1" to that of the chat, and renderTabs scrolls because the two
  // differ. The redraw above found the same title and left the row alone.
  page.renderAllTabs();
  expect(scrolled).toHaveBeenCalledOnce();
});

test('in the menu the arrows go round, Escape gives the focus back', () => {
  press('.g-add');
  const key = (name: string) =>
    document.activeElement?.dispatchEvent(
      new KeyboardEvent('keydown', { key: name, bubbles: true, cancelable: true }),
    );
  // Each key goes to whatever has the focus by then. ArrowUp from the first entry lands on Grok,
  // the last, and ArrowDown from there comes round to Claude.
  const focused = ['ArrowUp', 'ArrowDown', 'End', 'Home'].map((name) => {
    key(name);
    return document.activeElement?.textContent;
  });
  expect(focused).toEqual(['Grok', 'Claude', 'Grok', 'Claude']);
  key('Escape');
  expect([document.activeElement?.className, document.querySelector('.agent-menu')]).toEqual([
    'iconbtn g-add',
    null,
  ]);
});

test('one banner tells that a turn uses the screen, until it is hidden or the turn ends', () => {
  const banners = () => document.querySelectorAll('.screen-banner').length;
  // Two turns of the same window: they are equal in content but different objects, and the banner
  // has to tell them apart.
  const [first, second] = [{ instanceId: 'claude-1' }, { instanceId: 'claude-1' }];
  const steps = [
    () => page.showScreenBanner(first),
    () => page.showScreenBanner(first),
    () => press('.screen-banner .quiet'),
    () => page.showScreenBanner(first),
    () => page.showScreenBanner(second),
    () => page.hideScreenBanner(first),
    () => page.hideScreenBanner(second),
  ];
  const counts = steps.map((step) => {
    step();
    return banners();
  });
  // Showing the first turn twice gives one banner, and once hidden it stays away for that turn.
  // The second turn brings its own, which the end of the first leaves standing.
  expect(counts).toEqual([1, 1, 0, 0, 1, 1, 0]);
});
