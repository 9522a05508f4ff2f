// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest';
import { el } from '../base/el.ts';
import { initSideDrawers, pickProject, rightDrawerMode, setRightDrawer } from '../frame/side-drawers.ts';
import { type ScheduleEntry, scheduleLoad, scheduleSave } from '../schedule/entries.ts';
import { newChatObject } from '../state/chat-record.ts';
import { chatsOf } from '../state/chats.ts';
import { birthProjects, loadProjectsList, projects } from '../state/projects.ts';
import { forgetCalls, playCalls } from '../state/testing/play-calls.ts';
import { buildCodeView, fileKind, looksLikeSecret } from './file-kinds.ts';
import { onFsChangedApply, renderProjects } from './files-panel.ts';
import { refreshProjectsAvailability } from './project-availability.ts';
import { createTreeMarks } from './tree-marks.ts';
import { openFileViewer as showFile } from './viewer/file-viewer.ts';

/**
 * Each folder's path with the names in it. A name without a dot is a folder, and a path that is
 * missing here can't be read.
 */
let disk: Record<string, string[]>;
let listed: string[];
const setProjects = vi.fn(async () => ({ ok: true }));
const openFileViewer = vi.fn(async () => {});
const rowOf = (path: string) => document.querySelector(`[data-dpath="${path}"]`) as HTMLElement;
/**
 * The rows of a closed folder stay in the page inside a hidden box, so they have to be left out
 * here.
 */
const shown = () =>
  [...document.querySelectorAll('#folder-tree :is(.tree-name, .tree-empty)')]
    .filter((each) => !each.closest('[hidden]'))
    .map((each) => each.textContent);

async function listDir(dir: string) {
  listed.push(dir);
  const entries = disk[dir]?.map((name) => ({ name, path: `${dir}/${name}`, dir: !name.includes('.') }));
  return entries ? { ok: true, dir, entries } : { ok: false, error: 'ENOENT' };
}

/**
 * A string is stored as it is, which lets a test store broken JSON; anything else is turned into
 * JSON first.
 */
function open(stored: unknown): void {
  localStorage.setItem('sundrel.projects', typeof stored === 'string' ? stored : JSON.stringify(stored));
  loadProjectsList();
  renderProjects();
}

async function openTree(): Promise<void> {
  open([{ path: '/w/p', enabled: true }]);
  // Drawing the projects reads no folder; only picking one does.
  expect(listed).toEqual([]);
  pickProject('/w/p');
  // Each row exists only after the folder above it has answered, so every press waits for its row.
  for (const path of ['/w/p/src', '/w/p/src/deep']) (await vi.waitUntil(() => rowOf(path))).click();
  await expect.poll(shown).toEqual(['src', 'deep', 'a.ts', 'shut']);
}

beforeEach(() => {
  disk = { '/w/p': ['src', 'shut'], '/w/p/src': ['deep'], '/w/p/src/deep': ['a.ts'] };
  listed = [];
  // Chats, mocks and the drawer's mode live in modules and outlast a test. The list of chats is
  // emptied in place because the modules hold this very array.
  chatsOf('claude').length = 0;
  document.body.innerHTML = '<div id="projects-tree"></div><div id="folder-tree"></div>';
  Object.assign(window, { sundrel: { listDir, setProjects } });
  forgetCalls();
  // The tree and the drawers reach these two through `calls`. The viewer is a mock here, so a
  // press on a file row can be counted without opening anything.
  playCalls({ renderProjects, openFileViewer });
  setRightDrawer('');
});

test.each([
  ['{broken', []],
  ['{"path":"/a"}', []],
  ['[null, 1, {"path":"/a","enabled":"yes","name":{}}, {"path":"/a"}]', [{ path: '/a', enabled: false }]],
])('the stored list %s never breaks the drawer', (stored, expected) => {
  open(stored);
  expect(projects).toEqual(expected);
});

test('only open folders are listed again, what is open stays open, and an error erases nothing', async () => {
  await openTree();
  disk['/w/p'] = ['src', 'shut', 'new.md'];
  delete disk['/w/p/src/deep'];
  listed = [];
  // Three folders are reported: `/w/p` gets its new file, `shut` is closed and therefore not read,
  // and `deep` fails to be read but keeps `a.ts`. `src` isn't reported, so it isn't listed either.
  onFsChangedApply({ root: '/w/p', dirs: ['/w/p', '/w/p/shut', '/w/p/src/deep'] });
  await expect.poll(shown).toEqual(['src', 'deep', 'a.ts', 'shut', 'new.md']);
  // Sorted, because the order in which the open folders are listed is of no importance.
  expect(listed.sort()).toEqual(['/w/p', '/w/p/src/deep']);

  // With `src` gone from the listing, its branch and `deep` below it are forgotten. The change of
  // `all` that follows must therefore list `/w/p` alone, though both were open a moment ago.
  disk['/w/p'] = [];
  onFsChangedApply({ root: '/w/p', dirs: ['/w/p'] });
  await expect.poll(shown).toEqual(['The folder is empty']);
  listed = [];
  onFsChangedApply({ root: '/w/p', all: true });
  await expect.poll(() => listed).toEqual(['/w/p']);
});

test('the folders that were open are open again when the list of projects is drawn anew', async () => {
  await openTree();
  // The old rows go while `src` and `deep` are open. Each opens again when its new row is made,
  // `deep` only after `src` has been listed, hence the poll.
  renderProjects();
  await expect.poll(shown).toEqual(['src', 'deep', 'a.ts', 'shut']);
});

test('a project that is off is not read until it is switched on; pinning changes no stored order', async () => {
  open([
    { path: '/first', enabled: true },
    { path: '/w/p', enabled: false, pinned: true },
  ]);
  pickProject('/w/p');
  // The pinned project is drawn first although it is stored second, and while it is off nothing
  // has been listed.
  expect([document.querySelector('.proj-name')?.textContent, listed]).toEqual(['p', []]);
  document.querySelector<HTMLElement>('#folder-tree .btn')?.click();
  // The button switches `/w/p` on. Both lists that go to the main process keep the stored order,
  // with `/first` ahead of the pinned project.
  expect(setProjects).toHaveBeenCalledWith(['/first', '/w/p'], ['/first', '/w/p']);
  await expect.poll(shown).toEqual(['src', 'shut']);
});

test('a project whose folder comes back is active again by itself, also with its tree closed', async () => {
  let exists = false;
  // `exists` is read at each call, so changing the variable is enough to take the folder away or
  // bring it back.
  Object.assign(window.sundrel, { pathExists: async () => ({ ok: true, exists }) });
  open([{ path: '/w/p', enabled: true }]);
  await refreshProjectsAvailability();
  // Behind the row's buttons, which would push them away from the pointer.
  expect(document.querySelector('.proj.broken .on-hover ~ .proj-warn')?.textContent).toBe('not found');
  expect(document.querySelector('.proj-git ~ .on-hover')).toBeNull();
  // The mock is shared by the tests and already has calls. Emptied here, it proves that the return
  // of the folder sends the projects exactly once.
  setProjects.mockClear();
  exists = true;
  await refreshProjectsAvailability();
  expect(document.querySelector('.proj.broken, .proj-warn')).toBeNull();
  expect(setProjects.mock.calls).toEqual([[['/w/p'], ['/w/p']]]);
});

test('a folder that was away while the window was in use is listed at the next press on its project', async () => {
  // No folder can be read, and this one never was, so the note takes the place of the rows. Had it
  // been listed before, its old rows would have stayed.
  disk = {};
  open([{ path: '/w/p', enabled: true }]);
  pickProject('/w/p');
  await expect.poll(shown).toEqual(['The folder could not be read']);
  disk = { '/w/p': ['src'] };
  // No change is reported in between: the second press on the same project has to list the folder
  // by itself.
  pickProject('/w/p');
  await expect.poll(shown).toEqual(['src']);
});

test('a lost folder’s files are out of sight until it is back, which a press finds out', async () => {
  let exists = true;
  const chooseProject = vi.fn(async () => null);
  Object.assign(window.sundrel, { pathExists: async () => ({ ok: true, exists }), chooseProject });
  await openTree();
  // Kept to compare by identity below: the rows are hidden and shown again, not built anew, so
  // whatever is open below them stays open.
  const row = rowOf('/w/p/src');
  const note = () => document.querySelector('#folder-tree .drawer-note');
  // Three places to press, each with a round of its own: the folder is lost, the note covers the
  // tree, the folder is back, and the press finds that out.
  for (const press of ['.proj-name', '.proj-warn', '.drawer-note button']) {
    exists = false;
    await refreshProjectsAvailability();
    expect([shown(), note()?.textContent]).toEqual([[], expect.stringContaining('/w/p was not found')]);
    exists = true;
    document.querySelector<HTMLElement>(press)?.click();
    await expect.poll(shown).toEqual(['src', 'deep', 'a.ts', 'shut']);
    expect([note(), rowOf('/w/p/src')]).toEqual([null, row]);
  }
  // In each round the folder was there again when the press looked, so nobody was asked to choose
  // another one.
  expect(chooseProject).not.toHaveBeenCalled();
  exists = false;
  await refreshProjectsAvailability();
  // Drawing the list anew while the folder is missing must not bring its files back into sight.
  renderProjects();
  expect(shown()).toEqual([]);
  // This time the folder is still missing at the press, so the person is asked for it, with the
  // old path handed over.
  document.querySelector<HTMLElement>('.drawer-note button')?.click();
  await expect.poll(() => chooseProject.mock.calls).toEqual([['/w/p']]);
});

test('a project whose folder was renamed goes on with its name and its chats where the person finds it', async () => {
  // Only the new place exists, so `/w/p` counts as missing and the folder chosen for it as found.
  const pathExists = async (path: string) => ({ ok: true, exists: path === '/w/new' });
  Object.assign(window.sundrel, { pathExists, chooseProject: async () => '/w/new' });
  open([{ path: '/w/p', enabled: true, name: 'Shop' }]);
  // A chat, a schedule entry and `birthProjects` each keep the project's path on their own. One
  // left behind at `/w/p` would lose its project, so all three are checked below.
  const chat = Object.assign(newChatObject('claude', 1), { project: '/w/p' });
  chatsOf('claude').push(chat);
  scheduleSave([{ id: 'daily', project: '/w/p' } as ScheduleEntry]);
  birthProjects.set('claude-2', '/w/p');
  await refreshProjectsAvailability();
  document.querySelector<HTMLElement>('button.proj-warn')?.click();
  await expect.poll(() => projects).toEqual([{ path: '/w/new', enabled: true, name: 'Shop' }]);
  const places = [chat.project, scheduleLoad()[0]?.project, birthProjects.get('claude-2')];
  expect(places).toEqual(['/w/new', '/w/new', '/w/new']);
  await expect.poll(() => document.querySelector('.proj.broken, .proj-warn')).toBeNull();
});

test('whoever has picked a wrong folder for a missing project takes that back and picks again', async () => {
  const pathExists = async (path: string) => ({ ok: true, exists: path === '/w/new' });
  Object.assign(window.sundrel, { pathExists, chooseProject: async () => '/w/new' });
  open([{ path: '/w/p', enabled: true }]);
  const chat = Object.assign(newChatObject('claude', 1), { project: '/w/p' });
  chatsOf('claude').push(chat);
  await refreshProjectsAvailability();
  document.querySelector<HTMLElement>('button.proj-warn')?.click();
  const undo = () => document.querySelector<HTMLElement>('.toast button');
  await expect.poll(() => undo()?.parentElement?.textContent).toContain('The folder of “p” is now /w/new');
  // Taking it back returns both the project and its chat to `/w/p`. That folder is still missing,
  // so the warning is there again, and the toast with its button is gone.
  undo()?.click();
  await expect.poll(() => document.querySelector('.proj-warn')?.textContent).toBe('not found');
  expect([projects[0]?.path, chat.project, undo()]).toEqual(['/w/p', '/w/p', null]);
});

test.each([
  ['Cancel', ['/w/p', '/w/new']],
  ['Join', ['/w/new']],
])(
  'a missing project joins another one, whose folder was chosen for it, only after a yes: %s',
  async (answer, left) => {
    const pathExists = async (path: string) => ({ ok: true, exists: path === '/w/new' });
    Object.assign(window.sundrel, { pathExists, chooseProject: async () => '/w/new' });
    open([
      { path: '/w/p', enabled: true },
      { path: '/w/new', enabled: true },
    ]);
    // The folder chosen for the missing `/w/p` already belongs to the second project, which is
    // what raises the question.
    await refreshProjectsAvailability();
    document.querySelector<HTMLElement>('button.proj-warn')?.click();
    const buttons = () => [...document.querySelectorAll<HTMLElement>('.modal.confirm button')];
    await expect.poll(() => buttons().map((each) => each.textContent)).toEqual(['Cancel', 'Join']);
    // As long as the question is open, the list still has both projects.
    expect(projects).toHaveLength(2);
    buttons()
      .find((each) => each.textContent === answer)
      ?.click();
    await expect.poll(() => projects.map(({ path }) => path)).toEqual(left);
  },
);

test('the chats of a project that was removed from the list stay apart from those of a missing one', async () => {
  const pathExists = async (path: string) => ({ ok: true, exists: path === '/w/new' });
  Object.assign(window.sundrel, { pathExists, chooseProject: async () => '/w/new' });
  open([{ path: '/w/p', enabled: true }]);
  // `/w/new` isn't in the list of projects; only a chat still names it. That alone must raise the
  // question, or the two projects' chats would be mixed without a word.
  const chats = ['/w/p', '/w/new'].map((project) => Object.assign(newChatObject('claude', 1), { project }));
  chatsOf('claude').push(...chats);
  await refreshProjectsAvailability();
  document.querySelector<HTMLElement>('button.proj-warn')?.click();
  const question = () => document.querySelector('.modal.confirm');
  await expect.poll(() => question()?.textContent).toContain('This is the folder of another project, “new”');
  // The first button is Cancel, and after it each chat keeps the project it had.
  question()?.querySelector('button')?.click();
  await expect.poll(question).toBeNull();
  expect(chats.map(({ project }) => project)).toEqual(['/w/p', '/w/new']);
});

test('an open file is saved, and an unsaved text found, where the person finds the renamed folder', async () => {
  const pathExists = async (path: string) => ({ ok: true, exists: path === '/w/new' });
  const readFile = async () => ({ ok: true, kind: 'text', name: 'a.txt', content: 'one', mtimeMs: 1 });
  const writeFile = vi.fn(async () => ({ ok: true, mtimeMs: 2 }));
  const methods = { pathExists, readFile, writeFile, chooseProject: async () => '/w/new' };
  Object.assign(window.sundrel, methods);
  const left = { text: 'half a page', mtimeMs: 1 };
  // `/w/pub` begins with the same letters as `/w/p` but isn't inside it. A move that compared only
  // the beginning of the text would wrongly carry this entry along.
  localStorage.setItem('files:unsaved', JSON.stringify({ '/w/p/left.txt': left, '/w/pub/b.txt': left }));
  open([{ path: '/w/p', enabled: true }]);
  // The real viewer, imported as `showFile` because `openFileViewer` is the name of the mock here.
  await showFile({ path: '/w/p/a.txt', name: 'a.txt', dir: false });
  const field = document.querySelector('.file-viewer textarea') as HTMLTextAreaElement;
  // Setting the value from code raises no event, so the viewer learns of the new text only through
  // this `input`.
  Object.assign(field, { value: 'two' }).dispatchEvent(new Event('input'));
  await refreshProjectsAvailability();
  document.querySelector<HTMLElement>('button.proj-warn')?.click();
  await expect.poll(() => projects[0]?.path).toBe('/w/new');

  field.dispatchEvent(new KeyboardEvent('keydown', { key: 's', code: 'KeyS', ctrlKey: true, bubbles: true }));
  // The window was opened at the old path and saves to the new one. The 1 is the `mtimeMs` that
  // came with the read.
  await expect.poll(() => writeFile.mock.calls).toEqual([['/w/new/a.txt', 'two', 1, false]]);
  await showFile({ path: '/w/new/left.txt', name: 'left.txt', dir: false });
  // The window of `a.txt` is still open, so this is the second field. It shows the text that was
  // kept under the old path, not the `one` that the disk gives.
  expect(document.querySelectorAll('textarea')[1]?.value).toBe('half a page');
  const kept = JSON.parse(localStorage.getItem('files:unsaved') ?? '');
  // `left.txt` has moved along, the neighbour `/w/pub` is untouched, and `a.txt` has no entry
  // since it was saved.
  expect(Object.keys(kept)).toEqual(['/w/new/left.txt', '/w/pub/b.txt']);
});

test('a project whose place a link has taken is active again once the person has chosen the folder', async () => {
  // The choice itself changes what `pathExists` answers, and the path it returns is another than
  // the project's. The project must end up active all the same.
  let answer: object = { ok: true, exists: false, elsewhere: true };
  const chooseProject = async () => {
    answer = { ok: true, exists: true };
    return '/elsewhere';
  };
  Object.assign(window.sundrel, { pathExists: async () => answer, chooseProject });
  open([{ path: '/w/p', enabled: true }]);
  await refreshProjectsAvailability();
  document.querySelector<HTMLElement>('.proj.broken button.proj-warn')?.click();
  await expect.poll(() => document.querySelector('.proj.broken, .proj-warn')).toBeNull();
});

test('a drawer that lies over the answers goes when they are pressed, and one beside them stays', () => {
  document.body.innerHTML += '<div id="right-drawer"></div><div class="agent-history"></div>';
  initSideDrawers();
  const answers = document.querySelector('.agent-history') as HTMLElement;
  const modeAfterPress = (right: number) => {
    // The test page has no layout, so the places are given by hand. Here it is the right edge of
    // the answers, counted from 0.
    answers.getBoundingClientRect = () => new DOMRect(0, 0, right, 500);
    setRightDrawer('folders');
    answers.dispatchEvent(new Event('pointerdown', { bubbles: true }));
    return rightDrawerMode();
  };
  Object.assign(document.getElementById('right-drawer') as HTMLElement, {
    // The drawer begins at 700. Answers that end at 700 only touch it and it stays; those that end
    // at 900 reach 200 under it, and a press on them closes it.
    getBoundingClientRect: () => new DOMRect(700, 0, 256, 500),
  });
  expect([modeAfterPress(700), modeAfterPress(900)]).toEqual(['folders', '']);
  // Answers with either of these classes leave the drawer open although they reach just as far
  // under it.
  for (const place of ['plan-stage', 'plan-composer-out']) {
    answers.className = `agent-history ${place}`;
    expect(modeAfterPress(900)).toBe('folders');
  }
  // A file lies over the drawer, and under it while another one is docked.
  answers.className = 'file-viewer';
  expect(modeAfterPress(900)).toBe('folders');
  document.body.append(el('div', 'viewer-docked'));
  expect(modeAfterPress(900)).toBe('');
});

test('a drawer that a studio covers comes forward at a press on its button, and goes at the next', () => {
  document.body.innerHTML += '<div id="right-drawer"></div><button id="toggle-folders"></button>';
  initSideDrawers();
  const drawer = document.getElementById('right-drawer') as HTMLElement;
  // Stands in for what is really on top: the drawer is found only while it has `is-front`, and
  // otherwise something else covers it.
  document.elementFromPoint = () => (drawer.matches('.is-front') ? drawer : document.body);
  const modeAfterPress = () => {
    document.getElementById('toggle-folders')?.click();
    return rightDrawerMode();
  };
  setRightDrawer('folders');
  // Opening may have brought the drawer forward; without the class it counts as covered. The first
  // press then brings it forward and leaves the mode, and the second finds it on top and closes
  // it.
  drawer.classList.remove('is-front');
  expect([modeAfterPress(), modeAfterPress()]).toEqual(['folders', '']);
});

test('marks colour a file and the folders above it, also in rows that come later, and lead to the second place', async () => {
  const setMarks = createTreeMarks();
  const path = '/w/p/src/deep/a.ts';
  // Set before there is any row, so the marks must reach each row as it is made. The file has two
  // of them, and red outweighs yellow.
  setMarks([
    { path, level: 'red', line: 3, otherPath: '/w/p/b.ts', otherLine: 9 },
    { path, level: 'yellow', line: null, kind: 'SPLIT', words: 900, measure: 600 },
  ]);
  await openTree();
  const badge = rowOf(path).querySelector('button');
  // Three rows are red: `a.ts` and the folders `deep` and `src` above it. The badge's title names
  // both marks, each on a line of its own.
  expect([document.querySelectorAll('.mark-red').length, badge?.title]).toEqual([
    3,
    expect.stringMatching(/b\.ts.*\n.*900/),
  ]);
  badge?.click();
  const entry = { path: '/w/p/b.ts', name: 'b.ts', dir: false };
  expect(openFileViewer.mock.calls).toEqual([[entry, rowOf(path), 9]]);
  setMarks([]);
  expect(document.querySelector('.mark-red, .tree-mark')).toBeNull();
});

test('a double click opens a folder, and a file in one window', async () => {
  await openTree();
  const doubleClick = (path: string) => {
    // A browser sends two clicks for a double click, with `detail` 1 and 2. If the second counted
    // too, the folder would close again at once and the file would be opened twice.
    for (const detail of [1, 2])
      rowOf(path).dispatchEvent(new MouseEvent('click', { detail, bubbles: true }));
  };
  openFileViewer.mockClear();
  doubleClick('/w/p/src/deep/a.ts');
  expect(openFileViewer).toHaveBeenCalledTimes(1);
  doubleClick('/w/p/shut');
  expect(rowOf('/w/p/shut').getAttribute('aria-expanded')).toBe('true');
});

test('kinds of files, lines of code and what looks like a secret', () => {
  // Capitals don't matter, and only the last ending counts: `gz` is in no list, `ts` without a dot
  // is a mere name, and `a.` has nothing after its dot.
  expect(['A.MD', 'a.ts.gz', 'ts', 'a.'].map((name) => fileKind(name, false))).toEqual([
    'doc',
    'other',
    'other',
    'other',
  ]);
  expect([...buildCodeView('<a>\n\nb\n').children].map((row) => row.textContent)).toEqual([
    '1<a>',
    '2\u200b',
    '3b',
  ]);
  // The shape asks for 20 characters after `Bearer`, so 19 are still ordinary text.
  expect([19, 20].map((length) => looksLikeSecret(`Bearer ${'a'.repeat(length)}`))).toEqual([false, true]);
});
