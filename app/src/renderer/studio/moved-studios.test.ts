// @vitest-environment happy-dom
import { expect, onTestFinished, test, vi } from 'vitest';
import { t } from '../base/i18n.ts';
import { renderProjects } from '../files/files-panel.ts';
import { refreshProjectsAvailability } from '../files/project-availability.ts';
import { openProject, selectFoldersProject } from '../frame/side-drawers.ts';
import { mediaRun } from '../media/photo/photo-runs.ts';
import { type Chat, chatsOf } from '../state/chats.ts';
import { projects } from '../state/projects.ts';
import { playCalls } from '../state/testing/play-calls.ts';
import { cInst } from '../state/windows.ts';
import { videoSavePrefs } from '../video/cut-file.ts';
import { keepFilm, storedFilms } from '../video/runs/unfinished.ts';
import { typedWords } from '../video/source-clip.ts';
import { videoPrefs } from '../video/video-prefs.ts';
import { videoState } from '../video/video-state.ts';
import { allSteps, type StudioState, studioOf, studioRemember } from './studio-state.ts';
import { openStudio } from './studio-window.ts';
import { one, openStudioPage, press, STUDIO, textsOf } from './testing/studio-page.ts';
import { keepWaiting, waitingTexts } from './waiting-texts.ts';

/**
 * Replaces only the first '/shop'; the rest of the path stays, just as placeAfterMove keeps
 * whatever follows the project's folder.
 */
const FOUND = STUDIO.replace('/shop', '/moved');

/** A studio whose project the person can find in another place. */
function openMovable(methods: object = {}) {
  // Extra methods come last in the object, so a test can override the answers for pathExists and
  // chooseProject.
  const { col } = openStudioPage({
    // Only '/moved' exists by default, so '/shop' counts as lost, and so does any other project
    // that a test adds.
    pathExists: async (path: string) => ({ ok: true, exists: path === '/moved' }),
    chooseProject: async () => '/moved',
    ...methods,
  });
  document.body.insertAdjacentHTML('beforeend', '<div id="projects-tree"></div>');
  playCalls({ renderProjects });
  renderProjects();
  // Availability has to be read before the click, because the warning button is there only for a
  // project whose folder is missing. The move may still be running when this returns, so callers
  // poll for its result.
  const choose = async () => {
    await refreshProjectsAvailability();
    one('button.proj-warn').click();
  };
  // Needs an open studio: without one studioOf(col) has no folder to become FOUND. Tests that open
  // none use choose and wait for something else.
  const findAgain = async () => {
    await choose();
    await expect.poll(() => studioOf(col)?.folder).toBe(FOUND);
  };
  return { col, choose, findAgain };
}

// The edit and the unfinished film are both stored under the studio's folder, so both must be
// found under the new one.
test('a film that was edited while its project was away is whole, and open, where the person finds the folder', async () => {
  const { col, findAgain } = openMovable();
  const film = videoState((await openStudio(col)) as StudioState);
  film.cut.marks.push({ id: 'm', at: 2 });
  film.cutRead = true;
  videoSavePrefs(film);
  const job = { kind: 'video', prompt: 'A beach' } as Parameters<typeof keepFilm>[1]['job'];
  keepFilm(film, { job, n: 2, each: 5, price: 1, prompts: ['Waves'] });

  await findAgain();
  const { cut, cutLocal } = videoPrefs(FOUND);
  expect([cutLocal, cut.marks, storedFilms(FOUND)]).toMatchObject([
    true,
    [{ at: 2 }],
    [{ prompts: ['Waves'] }],
  ]);
  // The old place must be empty too: the records are moved, not copied.
  expect([videoPrefs(STUDIO).cutLocal, storedFilms(STUDIO)]).toEqual([false, []]);
});

// Three stores name the folder in different ways: as the start of a history key, as key and value
// inside stored JSON, and before a blank and a further word.
test('what was done to a document can be undone, and its page keeps its design system, where the person finds the folder', async () => {
  const { col, findAgain } = openMovable();
  await openStudio(col);
  studioRemember(allSteps, `${STUDIO}/a.md`, 'before');
  localStorage.setItem('vnt.devPick', JSON.stringify({ [STUDIO]: { ds: `${STUDIO}/a.design.json` } }));
  typedWords.set(`${STUDIO}/a.mp4 restyle`, 'A red barn');
  await findAgain();
  expect([...typedWords]).toEqual([[`${FOUND}/a.mp4 restyle`, 'A red barn']]);
  expect([...allSteps.history]).toEqual([[`${FOUND}/a.md`, ['before']]]);
  // The folder occurs twice in the entry, so a move that renamed only the key would leave the page
  // pointing to a design file under '/shop'.
  expect(localStorage.getItem('vnt.devPick')).toBe(
    JSON.stringify({ [FOUND]: { ds: `${FOUND}/a.design.json` } }),
  );
});

test('a chat that was moved to another project, or out of all, keeps its studio and its folder when the first one is found again', async () => {
  const { choose } = openMovable();
  // Object.assign changes the window's own chat in place, so the same object can be checked after
  // the move. Its project is now '/other', while its studio still lies in '/shop'.
  const chat = Object.assign(cInst('claude-1').chat as Chat, { project: '/other', workFolder: '/shop' });
  projects.push({ path: '/other', enabled: true });
  await choose();
  // The found project takes the place of the lost one in the list, rather than being added at the
  // end.
  await expect.poll(() => projects.map(({ path }) => path)).toEqual(['/moved', '/other']);
  // Studio and work folder follow their paths, but the project does not, as '/other' has not
  // moved.
  expect(chat).toMatchObject({ project: '/other', studio: FOUND, workFolder: '/moved' });
});

test('a folder in which a chat that was moved has its studio is another project’s, also when that one is off the list', async () => {
  const { choose } = openMovable();
  // A copy with its own id, so the chat in the window keeps its studio. '/other' is never put into
  // projects, which leaves this chat as the only sign that the folder is in use.
  chatsOf('codex').push({ ...(cInst('claude-1').chat as Chat), id: 'x', project: '/other', studio: FOUND });
  // The list of chats outlives the test, so the added one is taken off again.
  onTestFinished(() => void chatsOf('codex').pop());
  await choose();
  await expect.poll(() => textsOf('button')).toContain(t('files.join'));
});

// Undoing leads from '/all' back to '/shop', and the other project lies inside '/all'. Replacing
// the beginning of every path would turn '/all/other/Студия/A' into '/shop/other/Студия/A';
// placeAfterMove leaves out what lies in a listed project inside.
test('whoever takes the folder around all projects for the lost one, and undoes it, leaves the other chats their studios', async () => {
  const { choose } = openMovable({ chooseProject: async () => '/all' });
  projects.push({ path: '/all/other', enabled: true });
  const other = {
    ...(cInst('claude-1').chat as Chat),
    id: 'x',
    project: '/all/other',
    studio: '/all/other/Студия/A',
  };
  chatsOf('codex').push(other);
  onTestFinished(() => void chatsOf('codex').pop());
  await choose();
  await expect.poll(() => textsOf('button')).toContain(t('menu.undo'));
  press(t('menu.undo'));
  // Waits until the undo has reached the first chat. Checked earlier, the other chat's studio
  // would be unchanged simply because nothing had happened yet.
  await expect.poll(() => cInst('claude-1').chat?.studio).toBe(STUDIO);
  expect(other.studio).toBe('/all/other/Студия/A');
});

test('a project that was the open one is so still where it is found, and the next new chat begins there', async () => {
  // Here only '/shop' is missing. '/other' comes first in the list, and with the default answer it
  // would count as lost as well.
  const { choose } = openMovable({
    pathExists: async (path: string) => ({ ok: true, exists: path !== '/shop' }),
  });
  // Put in front, so that the moved project cannot pass for the open one merely by being first.
  projects.unshift({ path: '/other', enabled: true });
  Object.assign(cInst('claude-1').chat as Chat, { project: '/other' });
  selectFoldersProject('/shop');
  renderProjects();
  await choose();
  await expect.poll(() => projects.map(({ path }) => path)).toEqual(['/other', '/moved']);
  expect(openProject()).toBe('/moved');
});

// No studio is opened here, so the waiting text has to move by its path alone.
test('a letter that could not be written goes to where its project is found, also while no studio is open', async () => {
  const { choose } = openMovable();
  keepWaiting(`${STUDIO}/letter.md`, { text: 'Dear Ann', mtimeMs: 1 });
  onTestFinished(() => keepWaiting(`${FOUND}/letter.md`));
  await choose();
  await expect.poll(() => [...waitingTexts().keys()]).toEqual([`${FOUND}/letter.md`]);
});

test('what was ordered before the project moved shows as running where the person finds it, until it ends', async () => {
  let finish = (_answer: object) => {};
  const mediaFollow = vi.fn(async () => ({ ok: true }));
  const { col, findAgain } = openMovable({
    mediaFollow,
    mediaList: async () => ({ ok: true, items: [], refs: [], jobs: [], spend: {}, photo: { tools: {} } }),
    mediaQuote: async () => ({ ok: false }),
    onMediaProgress: () => () => {},
    mediaRun: () => new Promise((resolve) => (finish = resolve)),
  });
  const studio = (await openStudio(col, null, 'media')) as StudioState;
  await vi.waitUntil(() => one('.photo-canvas'), 20_000);
  // Not awaited, since its answer comes only with finish, after the move.
  void mediaRun(studio, { prompt: 'A blue vase' });
  await findAgain();
  // The main side is told the project's folders, not those of the studio.
  expect(mediaFollow).toHaveBeenCalledWith('/shop', '/moved');
  await vi.waitUntil(() => one('.photo-canvas > *'));
  // A run that still offers Stop is shown as going on, although it was started under the old
  // folder.
  expect(textsOf('.photo-run .btn')).toEqual(['Stop']);
  finish({ ok: false, stopped: true });
  await expect.poll(() => one('.photo-run')).toBeNull();
});
