// @vitest-environment happy-dom
import { expect, onTestFinished, test, vi } from 'vitest';
import { NEW_CHAT_SENTINEL } from '../../shared/utils-text.ts';
import { t } from '../base/i18n.ts';
import { addTask, dropTask, studioTaskLines, tickTask } from '../base/task-lines.ts';
import { saveBeforeOthersRead, saveTypedFiles } from '../base/typed-files.ts';
import { ensureChat } from '../chats/ensure-chat.ts';
import { stepRow } from '../feed/step-row.ts';
import { selectFoldersProject } from '../frame/side-drawers.ts';
import { planAttach, planDetach } from '../plan/plan-detach.ts';
import { closePlanWindow, planStages } from '../plan/plan-stage.ts';
import { openPlanWindow } from '../plan/plan-window.ts';
import { queued } from '../send/fixture.ts';
import { performSend } from '../send/perform-send.ts';
import { applyRecState } from '../send/queue-row.ts';
import { calls } from '../state/calls/index.ts';
import { newChatObject } from '../state/chat-record.ts';
import { chatsOf } from '../state/chats.ts';
import { birthProjects, projects } from '../state/projects.ts';
import { studioChatsOfBefore } from '../state/studio-chats.ts';
import { playCalls } from '../state/testing/play-calls.ts';
import { cInst } from '../state/windows.ts';
import { studioCardTag, studioQuoteLabel, studioSendQuotes } from './chat-link.ts';
import { mediaHeadButton } from './media-entries.ts';
import { studioHas, studioRebase } from './studio-folder.ts';
import { startWaitingTexts, studioRedo, studioSave, studioUndo } from './studio-save.ts';
import {
  allSteps,
  STUDIO_HISTORY_CHARS,
  type StudioFile,
  type StudioState,
  studioRemember,
} from './studio-state.ts';
import { type MediaEntry, studioMedia } from './studio-table.ts';
import { openStudio, studioReload, studioRender } from './studio-window.ts';
import { one, openStudioPage, press, STUDIO, textsOf } from './testing/studio-page.ts';
import { undoKeysInPage } from './undo-keys.ts';
import { keepWaiting, waitingTexts } from './waiting-texts.ts';

/**
 * Writes `plan.md` before the studio opens, so the first listing already holds it and
 * `studio.file` isn't null. The returned `file` is the record of that moment: a reload that finds
 * other text puts a new record in `studio.file`, and tests that go on after such a reload must
 * read that one instead.
 */
async function openPlan(text: string) {
  const page = openStudioPage();
  page.write('plan.md', text);
  const studio = (await openStudio(page.col)) as StudioState;
  return { ...page, studio, file: studio.file as StudioFile };
}

test('task lines are those that the renderer draws as tasks', () => {
  // Their indexes are 0 to 2. A star is as good as a dash, leading spaces don't matter, the
  // brackets may be empty, and the mark may be the Cyrillic letter that looks like an x.
  const tasks = ['* [ ] star', '  - [х] indented', '- [] empty'];
  const others = [
    '-[ ] tight',
    '- [ ]tight',
    '- [ ] ',
    '1. [ ] numbered',
    '````',
    '```',
    '- [ ] code',
    '````',
  ];
  // The eight lines between take the indexes 3 to 10. Three backticks don't close a fence of four,
  // so `- [ ] code` at index 9 is still code. The last line, at 11, counts again because the
  // second row of four has closed the fence.
  expect(studioTaskLines([...tasks, ...others, '- [~] after'])).toEqual([0, 1, 2, 11]);
});

// The third argument is the line as it was drawn, which guards against an index that is out of
// date. `- [ ] b` is asked for at index 1 but stands at 0, so it is dropped from there; `- [ ] a`
// is nowhere, so the text stays as it was. The carriage return and the `[x]` inside the item's own
// words are left alone. A new item goes behind the last task, or to the end of a text that has
// none.
test.each([
  [tickTask('- [~] a\n', 0, '- [~] a'), '- [x] a\n'],
  [tickTask('- [X] a [x]\r\n', 0, '- [X] a [x]\r'), '- [ ] a [x]\r\n'],
  [dropTask('- [ ] b\n- [ ] c', 0, '- [ ] a'), '- [ ] b\n- [ ] c'],
  [dropTask('- [ ] b\n- [ ] c', 1, '- [ ] b'), '- [ ] c'],
  [addTask('- [ ] a\n\nText\n\n', 'b'), '- [ ] a\n- [ ] b\n\nText\n'],
  [addTask('Text', 'b'), 'Text\n- [ ] b\n'],
])('a change touches only its own item, also when the lines have moved: %j', (changed, wanted) => {
  expect(changed).toBe(wanted);
});

test.each([
  ['its agent works in', '/shop'],
  ['was added after it had begun', undefined],
])('a chat of no project gets its studio in the one that %s', async (_which, workFolder) => {
  const { chat, col } = openStudioPage({ studioCreate: async () => ({ ok: true, dir: STUDIO }) });
  // Without a project and a studio the chat has to be given both. In the second row there is no
  // work folder either, so the project chosen in the next line is what remains to go by.
  Object.assign(chat, { project: undefined, studio: undefined, workFolder });
  selectFoldersProject('/shop');
  expect(await openStudio(col)).toMatchObject({ folder: STUDIO });
  // The project that was found is written into the chat, and nobody is bothered with a message
  // about it.
  expect([chat.project, textsOf('.toast')]).toEqual(['/shop', []]);
});

test.each([
  ['Compost rules', 'Compost rules'],
  ['', 'New chat'],
])(
  'after the first message %j an empty studio is called %j, and its agent hears that name',
  async (text, name) => {
    // The folder is named after the title that is handed in, so the name in the result shows which
    // title the studio was made with.
    const studioCreate = async (_project: string, title: string) => ({
      ok: true,
      dir: `/shop/Студия/${title}`,
    });
    const { chat, col } = openStudioPage({ studioCreate });
    // The chat begins with the title of a chat that has none yet, and with a studio named to
    // match. The send below has to rename that folder, or leave it where the first message is
    // empty.
    Object.assign(chat, { title: NEW_CHAT_SENTINEL, studio: '/shop/Студия/New chat' });
    const studio = await openStudio(col);
    const quotes = await studioSendQuotes(col, text, [])?.quotes;
    // The backtick closes the path in the agent's text. Without it `New chat` would also be found
    // at the start of a longer name.
    expect(JSON.stringify(quotes)).toContain(`/${name}\``);
    // The chat's record and the window that is already open have to move together. If one stayed
    // behind, the agent would write into one folder while the person looks at another.
    expect([chat.studio, studio?.folder]).toEqual(Array(2).fill(`/shop/Студия/${name}`));
  },
);

// The chat was created at 200, so a page born at 300 can be its own and one born at 100 can't.
// `Taken` already belongs to the other chat, and `/shop/pages` is no studio folder, so neither is
// given away although the page there is new enough.
test.each([
  ['/shop/Студия/Bread/bread.html', 'made in it', '/shop/Студия/Bread', 300],
  ['/shop/Студия/Bread/bread.html', 'older than the chat', undefined, 100],
  ['/shop/Студия/Taken/bread.html', 'made in it', undefined, 300],
  ['/shop/pages/Bread/bread.html', 'made in it', undefined, 300],
])('an answer that shows %s, %s, gives a chat without a studio %s', async (path, _how, studio, born) => {
  const { chat, col } = openStudioPage({ studioList: async () => ({ ok: true, docs: [{ path, born }] }) });
  Object.assign(chat, { studio: undefined, createdAt: 200 });
  // The other chat lies in the list of another agent, so the search for an owner has to go beyond
  // the list of the chat's own kind. It is taken out again at the end, since the list outlives the
  // test.
  chatsOf('codex').push({ ...chat, id: 'other', studio: '/shop/Студия/Taken' });
  onTestFinished(() => void chatsOf('codex').pop());
  const card = col.appendChild(document.createElement('div'));
  await studioCardTag(card, path);
  expect(chat.studio).toBe(studio);
});

test('who opens Media before the agent has answered finds the page that it has made by then', async () => {
  const path = '/shop/Студия/Bread/bread.html';
  const { chat, col } = openStudioPage({
    studioList: async () => ({ ok: true, docs: [{ path, born: 300, kind: 'page' }] }),
  });
  Object.assign(chat, { studio: undefined, createdAt: 200 });
  // The row of the step carries the path while the chat still has no studio. With the page's birth
  // at 300 and the chat's at 200, that is enough for `openStudio` to arrive at the folder `Bread`
  // instead of making a new one.
  col.append(Object.assign(stepRow('Writes bread.html'), { _changedFiles: [path] }));
  expect(await openStudio(col, null, 'media')).toMatchObject({ folder: '/shop/Студия/Bread' });
});

test('the empty studio of a chat that goes on from another one leads to the documents of that', async () => {
  const { col } = openStudioPage({ studioList: async () => ({ ok: true, docs: [] }) });
  const first = Object.assign(newChatObject('claude', 1), { title: 'Winter', studio: '/shop/Студия/Winter' });
  chatsOf('claude').push(first);
  // The step names a file in the folder of `Winter`, while the chat's own listing is empty. From
  // these two the empty sheet can tell where the document went and whose chat it belongs to.
  col.append(Object.assign(stepRow('Changes'), { _changedFiles: ['/shop/Студия/Winter/plan.md'] }));
  await openStudio(col);
  expect(textsOf('.empty-state')).toEqual([
    expect.stringContaining('“plan.md” lies in the Studio of the chat “Winter”'),
  ]);
});

test.each([
  [true, '/shop/Студия/Bread'],
  [false, STUDIO],
])(
  'a page made elsewhere takes the place of the studio that was opened before (empty: %s)',
  async (ok, dir) => {
    const path = '/shop/Студия/Bread/bread.html';
    const { chat, col } = openStudioPage({
      studioList: async () => ({ ok: true, docs: [{ path, born: 300, kind: 'page' }] }),
      studioDrop: async () => ({ ok }),
    });
    Object.assign(chat, { studio: STUDIO, createdAt: 200 });
    // Opened in the Media view, the studio stands on `STUDIO` before the card arrives, so there is
    // an open window that has to follow the chat.
    const studio = await openStudio(col, null, 'media');
    await studioCardTag(col.appendChild(document.createElement('div')), path);
    // Whether the old folder could be dropped decides for both. Where `studioDrop` refuses, the
    // chat and the window stay on `STUDIO`, even though the page was born after the chat.
    expect([chat.studio, studio?.folder]).toEqual([dir, dir]);
  },
);

test.each([
  { _changedFiles: ['/shop/Студия/Bread/bread.html'] },
  { _changedNames: ['/shop/Студия/Bread/bread.html'] },
])("an open studio shows the chat's first page once its agent has made it: %j", async (made) => {
  const docs: object[] = [];
  const { chat, col } = openStudioPage({
    // The chat's first folder is listed as empty, and the other one gives the array as it is at
    // the time of the call. The page that is pushed into it later is therefore unknown when the
    // studio opens.
    studioList: async (dir: string) => ({ ok: true, docs: dir === STUDIO ? [] : docs }),
    studioDrop: async () => ({ ok: true }),
    readFile: async () => ({ ok: true, kind: 'text', content: '<h1>Bread</h1>', mtimeMs: 1 }),
  });
  chat.createdAt = 200;
  await openStudio(col);
  const steps = document.createElement('div');
  steps.append(Object.assign(stepRow('Makes bread.html'), made));
  col.append(steps);
  docs.push({ path: '/shop/Студия/Bread/bread.html', name: 'bread.html', kind: 'page', born: 300 });
  // Called after the row and the listing both have the page. It isn't awaited, so the check below
  // waits until the frame with the document's name as its title has been drawn.
  calls.studioTakesMade(steps);
  await vi.waitFor(() => expect(one<HTMLIFrameElement>('.studio-page iframe')?.title).toBe('bread.html'));
  expect(chat.studio).toBe('/shop/Студия/Bread');
});

test('a studio whose folder has vanished waits for it, and is made anew only when the person says so', async () => {
  const made: string[] = [];
  const { chat, col } = openStudioPage({
    studioList: async (dir: string) => ({ ok: true, docs: [], ...(!made.includes(dir) && { gone: true }) }),
    // `push` gives the new length, so the index one below it is the entry just added. The call
    // notes the folder and returns it in one go, and from then on `studioList` no longer calls it
    // gone.
    studioAnew: async (dir: string) => ({ ok: true, dir: made[made.push(dir) - 1] }),
  });
  const answer = async (word: string) => {
    // Pressed twice, it asks once.
    const opened = [openStudio(col), openStudio(col)];
    await vi.waitFor(() => expect(textsOf('.modal-body').join()).toContain(STUDIO));
    press(word);
    // One press on the dialog has to settle both openings; if each had a dialog of its own, this
    // would wait for the second one without end.
    const [studio] = await Promise.all(opened);
    return [studio?.folder, chat.studio, textsOf('.modal')];
  };
  // After a cancel there is no folder, so `openStudio` gives undefined before it touches a window.
  // The chat keeps its old path, which lets the second round ask about the same folder.
  expect(await answer('Cancel')).toEqual([undefined, STUDIO, []]);
  expect(await answer('Make a new one')).toEqual([STUDIO, STUDIO, []]);
  expect(made).toEqual([STUDIO]);
});

test.each(['a closed window', 'a crash'])(
  'a text that was wiped by a slip comes back after %s',
  async (after) => {
    const { studio, file, read, col } = await openPlan('Three breads');
    await studioSave(studio, file, '', true);
    // Closing keeps the shown text as a step as well, so the history becomes `Three breads` and
    // the empty text. On the next opening `takeFile` drops the last step because it equals what is
    // on the disk, and undo leads straight to the words.
    closePlanWindow(studio.stage);
    // After a crash the steps in memory are gone. `readDoc` then finds no entry for the path and
    // asks `keptStep` for the text that was removed, which it puts into the history before the
    // document shows.
    if (after === 'a crash') allSteps.history.clear();
    const next = (await openStudio(col)) as StudioState;
    one('.studio-undo-btn').click();
    await next.file?.flush?.();
    expect(read('plan.md')).toBe('Three breads');
  },
);

test('two windows on one studio have one undo', async () => {
  const { studio, file, read, chat } = await openPlan('one');
  // The second column is given the same chat, so both windows stand on one folder. Their states
  // are separate, but `history` and `redo` are the same two maps.
  cInst('claude-2').chat = chat;
  const beside = (await openStudio(one('.agent-col[data-instance-id="claude-2"]'))) as StudioState;
  const follow = async (other: StudioState) => {
    await studioReload(other, true);
    return [studio.file?.text, beside.file?.text, read('plan.md')];
  };
  await studioSave(studio, file, 'two', true);
  // The reload finds `two` in place of `one`, yet adds no step: `rememberShown` sees that the
  // first window already shows the new text and has kept `one` itself. Otherwise `one` would be in
  // the shared history twice, and undo would seem to do nothing.
  expect(await follow(beside)).toEqual(['two', 'two', 'two']);
  await studioSave(beside, beside.file as StudioFile, 'three', true);
  await follow(studio);
  // The steps are now `one` and `two`. The first window takes back `three`, which the second one
  // typed, and the second takes back `two`. After each, the other window is reloaded and must show
  // what the disk has.
  for (const [text, window, other] of [
    ['two', studio, beside],
    ['one', beside, studio],
  ] as const) {
    studioUndo(window);
    await window.file?.flush?.();
    expect(await follow(other)).toEqual([text, text, text]);
  }
  // Both steps are used up, and the reloads in between have added none. The list itself stays in
  // the map, empty.
  expect(studio.history.get(file.path)).toEqual([]);
});

test('who types in one window right after the other keeps the words of both', async () => {
  const { studio, file, read, chat } = await openPlan('One.\n\nTwo.\n\nThree.\n');
  cInst('claude-2').chat = chat;
  const beside = (await openStudio(one('.agent-col[data-instance-id="claude-2"]'))) as StudioState;
  const other = beside.file as StudioFile;
  // Each change starts from the text of its own window, which may lack what the other has typed.
  // The words of both can survive only if saving brings the versions together.
  const type = (window: StudioState, f: StudioFile, before: string, after: string) =>
    studioSave(window, f, f.text.replace(before, after));
  // These saves aren't awaited, since both texts have to be pending at once. The first window then
  // writes and types again before the second writes, so each of them meets a disk that has changed
  // since its text began.
  void type(studio, file, 'One', 'Number one');
  void type(beside, other, 'Two', 'Number two');
  await file.flush?.();
  void type(studio, file, 'Three', 'Number three');
  await other.flush?.();
  await file.flush?.();
  expect([read('plan.md'), textsOf('.toast')]).toEqual(['Number one.\n\nNumber two.\n\nNumber three.\n', []]);
});

test.each(['another document is open', 'the studio is closed'])(
  'words that an agent writes over while %s come back by undo',
  async (how) => {
    const { studio, file, read, write, col } = await openPlan('old');
    write('second.md', 'another');
    await studioSave(studio, file, 'mine', true);
    const leave = async () => {
      if (how === 'the studio is closed') planStages().forEach(closePlanWindow);
      else await openStudio(col, `${STUDIO}/second.md`);
    };
    await leave();
    const back = (await openStudio(col, file.path)) as StudioState;
    // Leaving added `mine` to the history, and coming back took it off again because the disk
    // still had it. Going to and fro without a change must not pile up steps that undo nothing.
    expect(back.history.get(file.path)).toEqual(['old']);
    await leave();
    write('plan.md', 'theirs');
    // This time the disk has `theirs`, so the `mine` that was kept on leaving doesn't match and
    // stays. The steps are `old` and `mine`, and the two undos below give them back in that order
    // from the end.
    const next = (await openStudio(col, file.path)) as StudioState;
    studioUndo(next);
    await expect.poll(() => read('plan.md')).toBe('mine');
    studioUndo(next);
    await expect.poll(() => read('plan.md')).toBe('old');
  },
);

test('whoever types in a document that is renamed meanwhile goes on in it', async () => {
  const { studio, file, read, write, remove } = await openPlan('old');
  await studioSave(studio, file, 'mine', true);
  remove('plan.md');
  // A renamed file keeps its time.
  for (const text of ['another', 'mine']) write('letter.md', text);
  // The record still has the path of `plan.md`, which is gone. The save has to find `letter.md` by
  // itself and write there; a new `plan.md` would leave the person with two documents.
  await studioSave(studio, file, 'mine, too', true);
  expect([read('plan.md'), read('letter.md'), studio.file?.name]).toEqual([
    undefined,
    'mine, too',
    'letter.md',
  ]);
  // The steps have to move to the new path together with the record. The first undo leads from
  // `mine, too` to `mine`, the second to `old`, and both are written to `letter.md`.
  studioUndo(studio);
  studioUndo(studio);
  await expect.poll(() => read('letter.md')).toBe('old');
  expect(textsOf('.toast')).toEqual([]);
});

test('whoever has gone on to another document stays there when the one they left was renamed', async () => {
  const { studio, file, read, write, remove, col } = await openPlan('old');
  for (const text of ['another', 'longer']) write('second.md', text);
  // Not awaited, so the words are still pending when the file gets its new name. They are written
  // because `openStudio` reloads with force, and that flushes the open document before it reads
  // the listing.
  void studioSave(studio, file, 'mine');
  remove('plan.md');
  write('letter.md', 'old');
  await openStudio(col, `${STUDIO}/second.md`);
  // The save that finds the renamed file must not take the window along: `at` is already
  // `second.md` when the flush runs.
  expect([read('letter.md'), studio.file?.name]).toEqual(['mine', 'second.md']);
});

test('of two open studios the one pressed last brings its chat to the front after a restart', async () => {
  const { studio, chat } = await openPlan('one');
  const other = { ...chat, id: 'other' };
  cInst('claude-2').chat = other;
  await openStudio(one('.agent-col[data-instance-id="claude-2"]'));
  // The timers are faked once both studios are open, since the opening relies on real ones. The
  // time that passes below lets the note of the open chats be written.
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  // The event has to bubble, because the listener sits on the stage's window and not on the sheet.
  // Until this press the second studio was the front one.
  studio.sheet.dispatchEvent(new Event('pointerdown', { bubbles: true }));
  vi.advanceTimersByTime(5000);
  // The chat to bring to the front is the last of the list. In the order of opening it would have
  // been the other way round.
  expect(studioChatsOfBefore()).toEqual([other.id, chat.id]);
});

test('undo steps of all documents share their room, and the oldest go first', () => {
  const history = new Map<string, string[]>();
  // Each step is a quarter of the room plus the digit behind it. Three fit, and four are over by
  // four characters, so the fourth step pushes out the first, and the fifth the second. Both
  // belong to `/old.html`, whose list is left empty.
  const photo = 'x'.repeat(STUDIO_HISTORY_CHARS / 4);
  // `photo + at` joins text, so the last character tells the steps apart. Of the studio
  // `studioRemember` is handed just its history.
  const remember = (path: string, at: number) => studioRemember({ history } as StudioState, path, photo + at);
  for (const at of [1, 2]) remember('/old.html', at);
  for (const at of [3, 4, 5]) remember('/page.html', at);
  expect([...history].map(([path, steps]) => [path, steps.map((step) => step.at(-1))])).toEqual([
    ['/old.html', []],
    ['/page.html', ['3', '4', '5']],
  ]);
});

test('two quick ticks are both written, and a new change ends redo', async () => {
  const { studio, file, read } = await openPlan('- [ ] a\n- [ ] b\n');
  // The list of boxes is fixed before the first click. The second click goes to the box that was
  // found then, even if the first tick has drawn the document anew, as with a quick hand.
  for (const box of document.querySelectorAll<HTMLElement>('.md-task-box')) box.click();
  await file.flush?.();
  expect([read('plan.md'), textsOf('.toast')]).toEqual(['- [x] a\n- [x] b\n', []]);
  // The two ticks are two steps although they were written together. Two undos clear both boxes
  // and one redo sets the first again, which leaves `a` done and `b` open.
  studioUndo(studio);
  studioUndo(studio);
  studioRedo(studio);
  expect(file.text).toBe('- [x] a\n- [ ] b\n');
  await studioSave(studio, file, 'new', true);
  // The save before it has emptied redo, or this would put the tick on `b` back over the new text.
  studioRedo(studio);
  expect(file.text).toBe('new');
});

test.each([
  ['is open', async () => undefined],
  ['is out of sight', async (col: HTMLElement) => void (await openStudio(col, `${STUDIO}/next.md`))],
])('redo never goes over what an agent has written since, also while the document %s', async (_where, go) => {
  const { studio, file, write, read, col } = await openPlan('one');
  write('next.md', '');
  await studioSave(studio, file, 'two', true);
  // The undo leaves `two` waiting for redo. The agent's text arrives after that, so a redo would
  // replace words that the person hadn't seen when they pressed undo.
  studioUndo(studio);
  await file.flush?.();
  await go(col);
  write('plan.md', 'theirs');
  await openStudio(col, file.path);
  // The answer `false` says that there was nothing to redo. It holds in both rows: where the
  // document stayed open, and where it was read afresh after another one.
  expect(studioRedo(studio)).toBe(false);
  expect([studio.file?.text, read('plan.md')]).toEqual(['theirs', 'theirs']);
});

test('a field in a page that was typed in keeps its own steps, and any other place takes the document back and forward', async () => {
  const { studio, file } = await openPlan('one');
  await studioSave(studio, file, 'two', true);
  studioUndo(studio);
  const page = document.implementation.createHTMLDocument();
  // The page of the studio is a document of its own, so its key events don't reach the window's
  // listeners. The keys have to be attached to it separately.
  undoKeysInPage(studio, page);
  const field = page.body.appendChild(page.createElement('input'));
  // The event marks the field as one that was typed in. Undo in it then belongs to the field, and
  // the studio has to leave those keys alone.
  field.dispatchEvent(new Event('input', { bubbles: true }));
  const press = { key: 'z', code: 'KeyZ', ctrlKey: true, bubbles: true };
  const textAfter = (place: HTMLElement, shiftKey: boolean) => {
    place.dispatchEvent(new KeyboardEvent('keydown', { ...press, shiftKey }));
    return studio.file?.text;
  };
  // After the undo above the document reads `one`, with `two` to redo. With Shift held, the press
  // in the field changes nothing and the one on the body brings `two`. The next line does the same
  // without Shift, from `two` back to `one`.
  expect([textAfter(field, true), textAfter(page.body, true)]).toEqual(['one', 'two']);
  expect([textAfter(field, false), textAfter(page.body, false)]).toEqual(['two', 'one']);
});

test('the keyboard keeps its place when an item is deleted or the first document reached, and a typed item its document', async () => {
  const { write, col } = await openPlan('- [ ] a\n- [ ] b\n');
  const focused = () => document.activeElement?.getAttribute('data-focus');
  const dropFirst = () => one('.studio-task-acts button:last-child');
  // When the first item goes, the second moves up to index 0 and its delete button has the focus.
  // When that one goes too, no item is left, and the field for a new one is the next sensible
  // place.
  for (const next of ['drop-0', 'add']) {
    dropFirst().focus();
    dropFirst().click();
    await expect.poll(focused).toBe(next);
  }
  const newItem = () => one<HTMLInputElement>('.studio-add input');
  // The event is `input` and not Enter, so the item is a draft that isn't in the document yet. It
  // has to be kept for `plan.md` apart from the file's text.
  Object.assign(newItem(), { value: 'half' }).dispatchEvent(new Event('input'));
  write('second.md', '');
  await openStudio(col, `${STUDIO}/second.md`);
  await expect.poll(() => textsOf('.studio-pos')).toEqual(['2 of 2']);
  expect(newItem().value).toBe('');
  one('.studio-prev-btn').focus();
  one('.studio-prev-btn').click();
  // On the first document there is nothing further back, so the button that was pressed can't keep
  // the focus. It goes to its neighbour instead of getting lost.
  await expect.poll(focused).toBe('studio-next');
  expect(newItem().value).toBe('half');
  // It waits there after a quit, too.
  expect(Object.values(localStorage).join()).toContain('half');
});

test('a note that was begun on an item stays there when another item is ticked', async () => {
  const { file } = await openPlan('- [ ] a\n- [ ] b\n');
  one('.studio-task-acts button').click();
  // The value is set without an event, so the words exist in the field alone. They survive the
  // redraw after the tick because `drawDocument` looks up the field before it draws and keeps it
  // when the document is the same.
  one<HTMLTextAreaElement>('.plan-note-input').value = 'half';
  document.querySelectorAll<HTMLElement>('.md-task-box')[1]?.click();
  await file.flush?.();
  expect(document.querySelectorAll('.md-task-box.done')).toHaveLength(1);
  const note = one<HTMLTextAreaElement>('.plan-note-input');
  // The element before the note must be the item `a`: the field has to come back at its own item,
  // not just somewhere on the sheet.
  expect([note?.value, note?.previousElementSibling?.textContent]).toEqual(['half', 'a']);
});

test('a page with a script, which never runs in the studio, says so and opens in the browser', async () => {
  const studioOpenPage = vi.fn(async () => ({ ok: true }));
  const { write, col } = openStudioPage({ studioOpenPage });
  write('page.html', '<input id="net"><script>net.oninput = count</script>');
  const studio = (await openStudio(col)) as StudioState;
  press(t('dev.browser'));
  // The page is handed over by its folder and its path; the studio's own frame isn't involved.
  await expect.poll(() => studioOpenPage.mock.calls).toEqual([[STUDIO, `${STUDIO}/page.html`]]);
  // Without a script there is nothing to explain, so the note has to go with the next drawing and
  // not stay from the first one.
  write('page.html', '<p>1</p>');
  await studioReload(studio, true);
  expect(textsOf('.studio-page-note')).toEqual([]);
});

test('a double click removes one part of a page, and not the next one, too', async () => {
  const { write, studio } = await openPlan('');
  write('page.html', ['One', 'Two', 'Three'].map((name) => `<section><h1>${name}</h1></section>`).join(''));
  await studioReload(studio);
  // `detail` is the number of the click within a series, so 2 marks the second half of a double
  // click. The button is looked up anew each time, because after the first click the one of `Two`
  // stands where that of `One` was, and would take the second click.
  for (const detail of [1, 2]) {
    one('.part-del').dispatchEvent(new MouseEvent('click', { detail }));
    await studio.file?.flush?.();
  }
  expect(textsOf('.part-name .cut')).toEqual(['Two', 'Three']);
});

test('the part that was selected stays so wherever it stands after an agent has changed the page', async () => {
  // The studio opens on an empty text first. The page is then news to it, and even a reload
  // without force shows it.
  const { write, studio } = await openPlan('');
  const show = (file: string, names: string) => {
    const parts = [...names].map((name) => `<section><h1>${name}</h1></section>`);
    write(file, parts.join(''));
    return studioReload(studio);
  };
  const selected = () => textsOf('.is-selected .cut').join();
  await show('page.html', 'ABCD');
  document.querySelectorAll<HTMLElement>('.part-name')[2]?.click();
  // The selection follows the part and not its position. `C` goes from the third place to the
  // second in `ACDB`; of two parts with that name one stays selected; and in `XADB` there is no
  // `C`, so nothing is.
  for (const [names, wanted] of [
    ['ACDB', 'C'],
    ['CCADB', 'C'],
    ['XADB', ''],
  ] as const) {
    await show('page.html', names);
    expect([textsOf('.part-name .cut').join(''), selected()]).toEqual([names, wanted]);
  }
  document.querySelectorAll<HTMLElement>('.part-name')[1]?.click();
  // `A` was selected between `X` and `D`. Now `E` stands between the same neighbours, so it counts
  // as that part rewritten and takes over the selection.
  await show('page.html', 'XEDB');
  expect(selected()).toBe('E');
  one('.is-selected .part-down').click();
  await studio.file?.flush?.();
  // Moving down swaps `E` with `D`, and the selection goes along. The undo below swaps them back,
  // and `E` has to be selected there as well.
  expect([textsOf('.part-name .cut').join(''), selected()]).toEqual(['XDEB', 'E']);
  one('.studio-undo-btn').click();
  await expect.poll(() => textsOf('.part-name .cut').join('')).toBe('XEDB');
  expect(selected()).toBe('E');
});

test('a part that moves is spelled as it was, also where the browser adds tags of its own', async () => {
  const { write, read, studio } = await openPlan('');
  // The rows stand in the table without a `tbody`, which a browser adds when it parses them. A
  // page that was written back from the parsed tree would have it, so the moved part has to be cut
  // from the text itself.
  const table = (name: string) =>
    `<section>\n<h2>${name}</h2>\n<table>\n<tr><td>${name}</td></tr>\n</table>\n</section>\n`;
  const text = `<section>\n<h2>Grandpa</h2>\n<p>He built it.</p>\n</section>\n`;
  const page = (...parts: string[]) =>
    `<!doctype html>\n<html><head></head><body>\n${parts.join('')}<footer>Bye</footer>\n</body></html>`;
  write('page.html', page(table('Prices'), text, table('Tea')));
  await studioReload(studio);
  document.querySelectorAll<HTMLElement>('.part-up')[2]?.click();
  await studio.file?.flush?.();
  // Line breaks between the parts may differ after a move, so they are evened out before the
  // comparison. The tags and words have to be exactly those of the file, with the third part now
  // in the second place.
  expect(
    read('page.html')?.replace('</section><section>', '</section>\n<section>').replace(/\n+/g, '\n'),
  ).toBe(page(table('Prices'), table('Tea'), text));
});

test('whoever edits a page keeps a request that was begun, and only keys that were meant for Undo press it again', async () => {
  const { write, studio } = await openPlan('');
  write('page.html', '<section><h1>One</h1></section><section><h1>Two</h1></section>');
  await studioReload(studio);
  // The request is begun on the second part, so a field that came back at the first one would be
  // noticed. Its label below is the number 2 followed by the name.
  document.querySelectorAll<HTMLElement>('.part-ai')[1]?.click();
  one<HTMLTextAreaElement>('.part-ask').value = 'half';
  // A page that is loaded anew takes no letters until its photos are there.
  const frame = one('iframe');
  one('.parts-text').click();
  expect(one('iframe')).toBe(frame);
  const begun = one<HTMLTextAreaElement>('.part-ask');
  expect([begun?.value, begun?.previousElementSibling?.textContent]).toEqual(['half', '2Two']);
  const { text } = studio.file as StudioFile;
  // Two saves give the two steps that the loop below takes back. `studio.file` is read anew for
  // each, as the record may have been replaced.
  for (const step of ['1', '2']) await studioSave(studio, studio.file as StudioFile, text + step, true);
  // A click that comes from a key has the detail 0, and one from the mouse has 1. After the key
  // the focus stays on the button, so the same key can undo again. After the mouse it leaves, or a
  // space that was meant for the text would press Undo.
  for (const [detail, isKept] of [
    [0, true],
    [1, false],
  ] as const) {
    const undo = one('.studio-undo-btn');
    undo.focus();
    undo.dispatchEvent(new MouseEvent('click', { detail }));
    expect(document.activeElement === undo).toBe(isKept);
    // What was taken back may be out of sight.
    expect(textsOf('.toast').at(-1)).toContain('Ctrl+Shift+Z');
    await studio.file?.flush?.();
  }
});

test('a studio opens again after its separate window closed without a word, as under a print dialog', async () => {
  const { studio, file, read, col } = await openPlan('old');
  const page = document.implementation.createHTMLDocument();
  const calls = { addEventListener: () => undefined, close: () => undefined, focus: () => undefined };
  // This has just as much of a window as the studio uses here. Its listener does nothing, so the
  // studio can't hear that it closes and has to notice by the flag `closed`.
  const separate = { document: page, closed: false, ...calls };
  const opening = vi.spyOn(window, 'open').mockReturnValue(separate as unknown as Window);
  onTestFinished(() => opening.mockRestore());
  planDetach(studio.stage);
  // Left pending on purpose: the words must outlive the window in which they were typed.
  void studioSave(studio, file, 'new');
  separate.closed = true;
  const next = await openStudio(col);
  // The new stage belongs to the main document, and the old one is no longer counted. Two stages
  // would leave the closed window in the list as an open studio.
  expect([next?.stage.ownerDocument === document, planStages().length]).toEqual([true, 1]);
  await expect.poll(() => [read('plan.md'), next?.file?.text]).toEqual(['new', 'new']);
});

test('Media brings a studio in a window of its own to the front with the document that is open there', async () => {
  const { studio, col } = await openPlan('old');
  const focus = vi.fn();
  const page = document.implementation.createHTMLDocument();
  const separate = { document: page, addEventListener: () => undefined, close: () => undefined, focus };
  const opening = vi.spyOn(window, 'open').mockReturnValue(separate as unknown as Window);
  onTestFinished(() => opening.mockRestore());
  const drawn = studio.sheet.firstChild;
  planDetach(studio.stage);
  mediaHeadButton(col).click();
  // The first child of the sheet is compared by identity. Once another element stands there, the
  // studio has been drawn again, and the checks below no longer see the state from before the
  // click.
  await expect.poll(() => studio.sheet.firstChild === drawn).toBe(false);
  expect([focus.mock.calls.length, studio.view, studio.file?.name]).toEqual([1, 'docs', 'plan.md']);
  // Inside the main window it is in sight already.
  planAttach(studio.stage);
  // Now the same button changes the view. In the separate window it just came to the front and
  // stayed on the document, since the person may not have known that it was there.
  mediaHeadButton(col).click();
  await expect.poll(() => studio.view).toBe('media');
});

test('a burst of typing is one step, and is written when a plan takes the window', async () => {
  const { studio, file, read, col, listeners } = await openPlan('old');
  for (const text of ['n', 'ne', 'new']) void studioSave(studio, file, text);
  // Three calls and nothing is on the disk yet, but the step back is already there: `old`, once.
  // The states `n` and `ne` are no steps of their own.
  expect([read('plan.md'), studio.history.get(file.path)]).toEqual(['old', ['old']]);
  // Opened without a studio, the window is given to a plan, which releases the studio. Its signal
  // aborts at once, and that ends the watch on the disk, clears the pending timer and starts the
  // last save.
  openPlanWindow(col);
  expect([studio.signal.aborted, file.timer, listeners.size]).toEqual([true, 0, 0]);
  await file.flush?.();
  expect(read('plan.md')).toBe('new');
});

test('whoever types for long without a pause has nearly all of it on the disk, and undoes it in one step', async () => {
  const { studio, file, read } = await openPlan('');
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  // 88 letters at 100 ms apart are 8.8 seconds in which no pause is long enough to end the burst.
  // A save that waited for one would leave the disk empty all that time.
  for (let letters = 1; letters <= 88; letters++) {
    void studioSave(studio, file, 'a'.repeat(letters));
    await vi.advanceTimersByTimeAsync(100);
  }
  expect([read('plan.md')?.length, studio.history.get(file.path)]).toEqual([expect.any(Number), ['']]);
  // More than 75 of 88 means that fewer than 13 letters are at risk if the program ends here. The
  // history still has one step, the empty text, so these saves along the way aren't steps.
  expect(read('plan.md')?.length).toBeGreaterThan(75);
});

test('what a page hands over while somebody types on in it is on the disk before the next letters, and is one step', async () => {
  const { studio, file, read } = await openPlan('');
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  let isTyping = true;
  // The page says that it is being typed in, although each hand-over is followed by a gap of 600
  // ms. The gaps therefore save, but don't end the step.
  file.isTyping = () => isTyping;
  for (let letters = 6; letters <= 60; letters += 6) {
    void studioSave(studio, file, 'a'.repeat(letters));
    await vi.advanceTimersByTimeAsync(600);
    expect(read('plan.md')?.length).toBe(letters);
  }
  isTyping = false;
  void studioSave(studio, file, 'a'.repeat(61));
  await vi.advanceTimersByTimeAsync(600);
  // With the typing over, the last save leaves no timer behind, and all eleven hand-overs go back
  // to the empty text in one undo.
  expect([read('plan.md')?.length, file.timer, studio.history.get(file.path)]).toEqual([61, 0, ['']]);
});

test("what was typed for long while an agent changed another line goes with one undo, and the agent's line with the next", async () => {
  const { studio, file, read, write } = await openPlan('One.\n\nTwo.\n');
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  for (let letters = 1; letters <= 80; letters++) {
    // The letter is put in front of the last line break of the current text. After the agent's
    // change has been taken in, the next letter thus builds on `First.` and doesn't bring `One.`
    // back.
    void studioSave(studio, file, file.text.replace(/\n$/, 'a\n'));
    await vi.advanceTimersByTimeAsync(100);
    // The agent starts from what the disk has after 50 letters, and changes a line that nobody is
    // typing in, so both changes can be kept.
    if (letters === 50) write('plan.md', (read('plan.md') ?? '').replace('One.', 'First.'));
  }
  await vi.advanceTimersByTimeAsync(1000);
  // `expect.poll` waits by timers, so from here on the real ones are needed.
  vi.useRealTimers();
  expect(read('plan.md')).toBe(`First.\n\nTwo.${'a'.repeat(80)}\n`);
  // The 80 letters go first, although the agent's change fell in the middle of them, and `First.`
  // stays. The second undo gives the text from before both.
  for (const text of ['First.\n\nTwo.\n', 'One.\n\nTwo.\n']) {
    studioUndo(studio);
    await expect.poll(() => read('plan.md')).toBe(text);
  }
});

test('where an agent rewrites the words that are being typed, its text takes their place only at a pause', async () => {
  const { studio, file, read, write } = await openPlan('Old.');
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  // Written before the first letter and without a word to the listeners, so the studio learns of
  // it when it saves. Both sides changed the same words, and no merge can keep both.
  write('plan.md', 'New.');
  for (let letters = 1; letters <= 100; letters++) {
    void studioSave(studio, file, `Old${'a'.repeat(letters)}`);
    await vi.advanceTimersByTimeAsync(100);
  }
  // After ten seconds of typing there is still no message, and the disk keeps the agent's text.
  // The person isn't interrupted in the middle of a word, and nothing is written over.
  expect([read('plan.md'), textsOf('.toast')]).toEqual(['New.', []]);
  await vi.advanceTimersByTimeAsync(1000);
  expect([read('plan.md'), textsOf('.toast').length]).toEqual(['New.', 1]);
  vi.useRealTimers();
  studioUndo(studio);
  // All 100 letters are in the step, also those typed after the first save had met the agent's
  // text.
  await expect.poll(() => read('plan.md')).toBe(`Old${'a'.repeat(100)}`);
});

test.each([
  ['the only', []],
  ['one', ['other.md']],
])('typed words can be brought back after another program deletes %s document', async (_what, left) => {
  const { studio, file, write, remove, read, listeners } = await openPlan('old');
  void studioSave(studio, file, 'old and new');
  remove('plan.md');
  for (const name of left) write(name, 'another');
  // The change reaches the studio while a save is pending. A reload without force stops there, so
  // the words aren't thrown away with the file; the flush that follows finds out that it is gone.
  listeners.forEach((listen) => void listen({ root: '/shop', dirs: [STUDIO] }));
  await file.flush?.();
  await expect.poll(() => one('.studio-undo-btn')).toBeTruthy();
  expect([textsOf('.toast'), read('plan.md')]).toEqual([[`${t('studio.changedOutside')}✕`], undefined]);
  // The deleted document stays in the list as a lost one. `takeListing` puts those behind the
  // files that exist, so it is the last: 1 of 1 when it was the only one, 2 of 2 beside
  // `other.md`.
  expect(textsOf('.studio-pos')).toEqual([`${left.length + 1} of ${left.length + 1}`]);

  // What another program has put in its place meanwhile is not written over unseen.
  write('plan.md', 'theirs');
  one('.studio-undo-btn').click();
  await expect.poll(() => studio.file?.text).toBe('theirs');
  remove('plan.md');
  void studioSave(studio, studio.file as StudioFile, 'more', true);
  await expect.poll(() => studio.file?.text).toBe('');
  studioUndo(studio);
  await expect.poll(() => read('plan.md')).toBe('more');
  // Between `more` and `old and new` lies `theirs`, which the window showed in the meantime. It
  // takes one undo to reach it and a second to go past it.
  studioUndo(studio);
  studioUndo(studio);
  await expect.poll(() => read('plan.md')).toBe('old and new');
});

const PHOTO = `![](data:image/png;base64,${'A'.repeat(1_100_000)})`;
test.each([
  ['has rewritten', 'theirs', ['mine', 'mine again']],
  ['has rewritten around a photo', `theirs ${PHOTO}`, [`mine ${PHOTO}`]],
  ['has deleted', undefined, ['mine']],
])(
  'words in a document that another program %s are there to be undone also after a restart',
  async (_what, theirs, typed) => {
    const { studio, file, write, remove, read, col } = await openPlan('old');
    write('second.md', 'another');
    // In each round the other program is first and the person saves on top of a text that is no
    // longer there. The window has to end up with what the disk has, and the person's words become
    // a step.
    for (const mine of typed) {
      if (theirs) write('plan.md', `${theirs}, before ${mine}`);
      else remove('plan.md');
      await studioSave(studio, studio.file ?? file, mine, true);
      await expect.poll(() => studio.file?.text).toBe(read('plan.md') ?? '');
    }
    const closeToasts = () => {
      for (const toast of document.querySelectorAll('.toast')) toast.remove();
    };
    // Clearing both maps leaves no steps in memory, so what comes back must have been stored.
    // `startStudioState` puts these texts into the history and stands on the document of the last
    // one, not on `second.md`.
    const restart = async () => {
      planStages().forEach(closePlanWindow);
      closeToasts();
      for (const steps of Object.values(allSteps)) steps.clear();
      return (await openStudio(col)) as StudioState;
    };
    // What is saved after them takes nothing from them, but undo would take that back first.
    if (theirs) {
      await studioSave(studio, studio.file as StudioFile, `${theirs} and more`, true);
      closeToasts();
      for (const path of [`${STUDIO}/second.md`, file.path]) await openStudio(col, path);
      expect(textsOf('.toast')).toEqual([]);
    }
    // Started twice, since a start by itself must not use up what was kept. The words go on
    // waiting until somebody takes them back.
    await restart();
    const next = await restart();
    expect([next.file?.path, textsOf('.toast')]).toEqual([file.path, [`${t('studio.changedOutside')}✕`]]);
    // The newest comes first, as with other steps: `mine again`, then `mine`. Both were replaced
    // by another program, and both have to survive.
    for (const mine of typed.toReversed()) {
      studioUndo(next);
      await expect.poll(() => read('plan.md')).toBe(mine);
    }
    await restart();
    // Once the words are back in the document there is nothing left to advise, so a further start
    // is silent.
    expect(textsOf('.toast')).toEqual([]);
  },
);

test('words that a full disk does not take stay in their document, and are written once there is room', async () => {
  const { studio, file, read, write, col } = await openPlan('old');
  const { writeFile } = window.sundrel;
  Object.assign(window.sundrel, { writeFile: async () => ({ ok: false, error: 'The disk is full' }) });
  const isMarked = () => !one('.studio-waiting').hidden;
  await studioSave(studio, file, 'new', true);
  // The second failure replaces what waits, so `newer` is kept and not both. The message isn't
  // repeated for the same trouble.
  await studioSave(studio, file, 'newer', true);
  expect([studio.file?.text, isMarked()]).toEqual(['newer', true]);
  expect(textsOf('.toast')).toEqual([`${t('studio.savedLater', { why: 'The disk is full' })}✕`]);
  // A version would lack them, and an agent is told of them.
  expect(await saveTypedFiles()).toEqual([{ path: file.path, text: 'newer' }]);

  // Also in the next studio, and where an agent has written a document meanwhile.
  planStages().forEach(closePlanWindow);
  write('second.md', 'another');
  // The new studio reads `old` from the disk, but the file still has the time that the waiting
  // text began from. `readDoc` therefore shows `newer`. The path is given because the last
  // document would otherwise be shown.
  const next = await openStudio(col, `${STUDIO}/plan.md`);
  expect([next?.file?.text, isMarked(), read('plan.md')]).toEqual(['newer', true, 'old']);
  // The archive is made from the files, which lack the words. Texts that wait are handed along
  // under their names, so the person doesn't carry away an old state.
  const studioZip = vi.fn(async () => ({ ok: true, path: '/usb/Fair.zip' }));
  Object.assign(window.sundrel, { studioZip });
  one('.studio-download-btn').click();
  press('All documents as an archive');
  await expect.poll(() => studioZip.mock.calls).toEqual([[STUDIO, { 'plan.md': 'newer' }]]);
  Object.assign(window.sundrel, { writeFile });
  // The start of the waiting texts tries to write them again. With that the mark and the message
  // have to go by themselves, without a click.
  startWaitingTexts();
  await expect.poll(() => read('plan.md')).toBe('newer');
  await expect.poll(isMarked).toBe(false);
  expect(textsOf('.toast')).toEqual([]);
});

test('what is typed while the words that waited reach the disk goes on from them', async () => {
  const { studio, file, read, col } = await openPlan('old');
  const { writeFile } = window.sundrel;
  Object.assign(window.sundrel, { writeFile: async () => ({ ok: false, error: 'The disk is full' }) });
  await studioSave(studio, file, 'new', true);
  planStages().forEach(closePlanWindow);
  let isOpen = () => {};
  // The write is held until `isOpen` is called. In between the studio opens while the waiting text
  // is on its way, which is the moment in question.
  const opened = new Promise<void>((resolve) => (isOpen = resolve));
  Object.assign(window.sundrel, {
    writeFile: (...args: Parameters<typeof writeFile>) => opened.then(() => writeFile(...args)),
  });
  startWaitingTexts();
  const next = (await openStudio(col, file.path)) as StudioState;
  isOpen();
  await expect.poll(() => read('plan.md')).toBe('new');
  // The write changed the file's time after the studio had read it. The record has to know that
  // this was its own text, or `newer` would look like a clash with another program.
  await studioSave(next, next.file as StudioFile, 'newer', true);
  expect([read('plan.md'), textsOf('.toast')]).toEqual(['newer', []]);
});

test('letters that are typed in a page while those before them are being written reach the disk at a quit, too', async () => {
  const { studio, file, read } = await openPlan('old');
  const written = studioSave(studio, file, 'new', true);
  const typed = { isWaiting: true };
  // Set while the first write is still running. When that write ends it must not clear this
  // `flush`, because it stands for newer letters; after it has been called, nothing is pending and
  // it is gone.
  Object.assign(file, {
    isTyping: () => typed.isWaiting,
    flush() {
      typed.isWaiting = false;
      return studioSave(studio, file, 'newer', true);
    },
  });
  await written;
  await file.flush?.();
  expect([read('plan.md'), file.flush]).toEqual(['newer', undefined]);
});

test('what waited while another program changed the document comes back by undo', async () => {
  const { studio, file, read, write, col } = await openPlan('old');
  const { writeFile } = window.sundrel;
  Object.assign(window.sundrel, { writeFile: async () => ({ ok: false, error: 'The disk is full' }) });
  await studioSave(studio, file, 'mine', true);
  planStages().forEach(closePlanWindow);
  // The file now has another time than the one that the waiting text began from. `readDoc` stops
  // the waiting, shows the disk's text and keeps `mine` as a step, so the agent's words aren't
  // overwritten unasked.
  write('plan.md', 'theirs');
  Object.assign(window.sundrel, { writeFile });
  const next = (await openStudio(col)) as StudioState;
  expect([next.file?.text, read('plan.md')]).toEqual(['theirs', 'theirs']);
  studioUndo(next);
  await expect.poll(() => read('plan.md')).toBe('mine');
});

test('what waited behind another document, and was changed by another program, comes back by undo', async () => {
  const { studio, file, read, write } = await openPlan('old');
  const { writeFile } = window.sundrel;
  Object.assign(window.sundrel, { writeFile: async () => ({ ok: false, error: 'The disk is full' }) });
  await studioSave(studio, file, 'mine', true);
  write('second.md', 'another');
  await openStudio(studio.col, `${STUDIO}/second.md`);
  write('plan.md', 'theirs');
  Object.assign(window.sundrel, { writeFile });
  startWaitingTexts();
  // Here nothing waits any more when the document is opened again, so `readDoc` has no part in it.
  // It is the retry that meets the other text and has to put `mine` among the steps.
  await expect.poll(() => waitingTexts().size).toBe(0);
  await openStudio(studio.col, file.path);
  studioUndo(studio);
  await expect.poll(() => read('plan.md')).toBe('mine');
});

test.each([0, 1])(
  'words that waited in window %i of two on their document are the ones that are written',
  async (which) => {
    const { studio, read, chat } = await openPlan('old');
    cInst('claude-2').chat = chat;
    const beside = (await openStudio(one('.agent-col[data-instance-id="claude-2"]'))) as StudioState;
    const { writeFile } = window.sundrel;
    Object.assign(window.sundrel, { writeFile: async () => ({ ok: false, error: 'The disk is full' }) });
    // The other window still shows `old`. If the retry took its text from the wrong window, it
    // would write that and lose what was typed.
    const typedIn = which ? beside : studio;
    await studioSave(typedIn, typedIn.file as StudioFile, 'new', true);
    Object.assign(window.sundrel, { writeFile });
    startWaitingTexts();
    await expect.poll(() => waitingTexts().size).toBe(0);
    expect(read('plan.md')).toBe('new');
  },
);

test('a document whose disk is unplugged stays in its window with what is typed', async () => {
  const { studio, file, listeners, read } = await openPlan('old');
  const { studioList, writeFile } = window.sundrel;
  const away = {
    // The empty list alone would mean that the documents were deleted. With `gone` the whole
    // folder is missing, and the reload leaves the open document as it is.
    studioList: async () => ({ ok: true, docs: [], gone: true }),
    writeFile: async () => ({ ok: false, error: 'The folder was not found' }),
  };
  Object.assign(window.sundrel, away);
  listeners.forEach((listen) => void listen({ root: '/shop', dirs: [STUDIO] }));
  await studioSave(studio, file, 'new', true);
  // With force as well as without it, the reload must not take the document away. The first came
  // from the listeners above.
  await studioReload(studio, true);
  expect([studio.file?.text, one('.studio-waiting').hidden]).toEqual(['new', false]);
  Object.assign(window.sundrel, { studioList, writeFile });
  startWaitingTexts();
  await expect.poll(() => read('plan.md')).toBe('new');
});

test('the editor keeps the line ends of the file', async () => {
  const { file } = await openPlan('a\r\nb\r\n');
  one('.studio-edit-btn').click();
  // A text field has plain line feeds in its value, also where the file has carriage returns. They
  // are put back when the text is taken over, so the new line gets one too and the rest of the
  // file doesn't count as changed.
  Object.assign(one('.studio-edit'), { value: 'a\nc\nb\n' }).dispatchEvent(new Event('input'));
  expect(file.text).toBe('a\r\nc\r\nb\r\n');
});

test('what an agent changes while the person types elsewhere in the text is kept, and the caret stays', async () => {
  const { studio, file, write, read, listeners } = await openPlan('One.\n\nTwo.\n');
  one('.studio-edit-btn').click();
  await expect.poll(() => document.activeElement).toBe(one('.studio-edit'));
  const field = () => one<HTMLTextAreaElement>('.studio-edit');
  const type = async (value: string, caret = value.length) => {
    const typed = Object.assign(field(), { value });
    typed.setSelectionRange(caret, caret);
    typed.dispatchEvent(new Event('input'));
    await file.flush?.();
  };
  write('plan.md', 'First.\n\nTwo.\nThree.\n');
  // The caret 14 is right behind `And`. `First.` is two characters longer than `One.`, so after
  // the merge the same place is 16.
  await type('One.\n\nTwo. And\n', 14);
  // Both stand in the field, too, and the next letters land behind the person's own.
  const both = 'First.\n\nTwo. And\nThree.\n';
  await expect.poll(() => document.activeElement).toBe(field());
  expect([read('plan.md'), field().value, field().selectionStart]).toEqual([both, both, 16]);
  // So it is while they only think about the next word.
  write('plan.md', `At first.\n${both}`);
  // Now the change arrives by the listeners, with the caret in the field. The reload doesn't draw
  // but lets the field follow, and the ten characters of the new first line move the caret from 16
  // to 26.
  listeners.forEach((listen) => void listen({ root: '/shop', dirs: [STUDIO] }));
  await expect.poll(() => [field().value, field().selectionStart]).toEqual([`At first.\n${both}`, 26]);
  await expect.poll(() => document.activeElement).toBe(field());
  await type('First.\n\nTwo. And three.\n');
  // The same words: the agent's stay, and undo brings back the person's.
  write('plan.md', 'Firstly.\n\nTwo. And three.\n');
  // Both have changed the first line since `First.`, so there is no merge. The disk keeps
  // `Firstly.`, and the person's version waits one step back.
  await type('Once.\n\nTwo. And three.\n');
  await expect.poll(() => field().value).toContain('Firstly');
  expect([read('plan.md'), textsOf('.toast')]).toEqual([
    'Firstly.\n\nTwo. And three.\n',
    [`${t('studio.changedOutside')}✕`],
  ]);
  studioUndo(studio);
  await expect.poll(() => read('plan.md')).toBe('Once.\n\nTwo. And three.\n');
  expect(textsOf('.toast')).toEqual([]);
  // Whoever writes to the agent meanwhile keeps the caret.
  one('.input').focus();
  studioRender(studio);
  // Gives a focus that was put off to the end of the current task the chance to happen, so that
  // the check would notice it.
  await Promise.resolve();
  expect(document.activeElement).toBe(one('.input'));
});

test('keys that were meant for the old text change nothing in the one that an agent has put in its place', async () => {
  const { write, listeners, studio } = await openPlan('Happy New Year!');
  one('.studio-edit-btn').click();
  const field = () => one<HTMLTextAreaElement>('.studio-edit');
  await expect.poll(() => document.activeElement).toBe(field());
  write('plan.md', 'Thank you!');
  Object.assign(field(), { value: 'Happy New Year to all' }).dispatchEvent(new Event('input'));
  await studio.file?.flush?.();
  await expect.poll(() => field().value).toBe('Thank you!');
  // The field has given up the focus, so letters that are typed on in haste go nowhere instead of
  // into `Thank you!`.
  expect(document.activeElement).toBe(document.body);
  // Nor does the agent's next change bring the caret there.
  write('plan.md', 'Thank you, Anna!');
  listeners.forEach((listen) => void listen({ root: '/shop', dirs: [STUDIO] }));
  await expect.poll(() => field().value).toBe('Thank you, Anna!');
  expect(document.activeElement).toBe(document.body);
  // Whoever takes the step back goes on typing in their own words.
  for (const text of ['Thank you!', 'Happy New Year to all']) {
    one('.studio-undo-btn').focus();
    one('.studio-undo-btn').click();
    await expect.poll(() => field().value).toBe(text);
    await expect.poll(() => document.activeElement).toBe(field());
  }
  expect(field().selectionStart).toBe(21);
  // Nor do they get into a document that the agent adds.
  field().blur();
  write('next.md', 'Next');
  listeners.forEach((listen) => void listen({ root: '/shop', dirs: [STUDIO] }));
  await expect.poll(() => field().value).toBe('Next');
  await Promise.resolve();
  expect(document.activeElement).toBe(document.body);
});

test('a new document shows at once, but not under the caret', async () => {
  const { write, read, listeners, studio } = await openPlan('old');
  const changed = (dir: string) => listeners.forEach((listen) => void listen({ root: '/shop', dirs: [dir] }));
  one('.studio-edit-btn').click();
  await expect.poll(() => document.activeElement).toBe(one('.studio-edit'));
  write('next.md', 'Next');
  changed(STUDIO);
  // `stale` says that the disk is ahead of the window. It is set instead of drawing, and is what
  // makes the studio catch up when the focus leaves.
  await expect.poll(() => studio.stale).toBe(true);
  expect(one<HTMLTextAreaElement>('.studio-edit').value).toBe('old');
  // The last letters are saved at a quit, which asks the open document for them.
  Object.assign(one('.studio-edit'), { value: 'older' }).dispatchEvent(new Event('input'));
  await studio.file?.flush?.();
  expect(read('plan.md')).toBe('older');
  // Leaving the field starts the reload that was put off. The earlier listing has already moved
  // `at` to `next.md`, so that one shows now, although it is no longer new.
  one('.input').focus();
  await expect.poll(() => textsOf('.studio-pos')).toEqual(['2 of 2']);
});

test('of a palette and the page made from it, written in one go, the page shows', async () => {
  const { write, listeners } = await openPlan('- [ ] Paint');
  write('Fair.design.json', '{}');
  write('Fair.html', '<h1>Fair</h1>');
  // Both files are in one listing and new to the studio. The last of the new ones wins, so the
  // page has to come behind the palette it was made from.
  listeners.forEach((listen) => void listen({ root: '/shop', dirs: [STUDIO] }));
  await expect.poll(() => textsOf('.studio-pos')).toEqual(['3 of 3']);
});

test('what an agent changes shows beside a note that is being written, whose words and cursor stay', async () => {
  const { write, listeners } = await openPlan('- [ ] Paint\n- [ ] Sand');
  const change = (name: string, text: string) => {
    write(name, text);
    listeners.forEach((listen) => void listen({ root: '/shop', dirs: [STUDIO] }));
  };
  const note = () => one<HTMLTextAreaElement>('.plan-note-input');
  const shown = () => [document.activeElement === note(), note()?.value, note()?.selectionStart];
  one('.studio-task-acts button').click();
  // A note counts as a comment field and not as typing in the text, so the sheet is drawn at once.
  // The field has to come through that with its focus, even while it is empty.
  change('plan.md', '- [ ] Sand\n- [ ] Paint');
  await expect.poll(() => textsOf('.studio-scroll li')).toEqual(['Sand', 'Paint']);
  expect(shown()).toEqual([true, '', 0]);
  note().value = 'In blue';
  note().setSelectionRange(3, 3);
  // The focus in the note marks the person as working on `plan.md`, so the new document is counted
  // but not opened.
  change('next.md', 'Next');
  await expect.poll(() => textsOf('.studio-pos')).toEqual(['1 of 2']);
  // The item that it is about has gone.
  change('plan.md', '- [ ] Sand');
  await expect.poll(() => textsOf('.studio-scroll li')).toEqual(['Sand']);
  expect(shown()).toEqual([true, 'In blue', 3]);
  // Nor do the words go while the person looks elsewhere.
  note().blur();
  change('plan.md', '- [ ] Wax');
  await expect.poll(() => textsOf('.studio-scroll li')).toEqual(['Wax']);
  expect(shown()).toEqual([false, 'In blue', 3]);
});

test('whoever works in a document keeps it when the agent adds another', async () => {
  const { write, listeners } = await openPlan('- [ ] Paint');
  const changed = () => listeners.forEach((listen) => void listen({ root: '/shop', dirs: [STUDIO] }));
  one('.studio-task-acts button').focus();
  write('next.md', 'Next');
  changed();
  await expect.poll(() => textsOf('.studio-pos')).toEqual(['1 of 2']);
  // Outside the sheet the person no longer holds the document. `next.md` has been seen by then, so
  // just `third.md` is new, and that is what opens.
  one('.input').focus();
  write('third.md', 'Third');
  changed();
  await expect.poll(() => textsOf('.studio-pos')).toEqual(['3 of 3']);
});

test('whoever stops editing stays with that document, in its newest form, also after others came', async () => {
  const { write, listeners, studio } = await openPlan('old');
  one('.studio-edit-btn').click();
  await expect.poll(() => document.activeElement).toBe(one('.studio-edit'));
  write('next.md', 'Next');
  write('plan.md', 'by the agent');
  listeners.forEach((listen) => void listen({ root: '/shop', dirs: [STUDIO] }));
  await expect.poll(() => studio.stale).toBe(true);
  one('.studio-edit-btn').click();
  // The listing had already turned to `next.md`, but the one who stops editing is still busy with
  // `plan.md`. It has to be that one, with the agent's text and not the one that the editor began
  // with.
  await expect.poll(() => textsOf('.studio-pos, .studio-scroll p')).toEqual(['1 of 2', 'by the agent']);
});

test('what is done in a studio brings its own chat back, when the window shows another by now', async () => {
  const { studio, bridge, chat } = await openPlan('- [ ] a');
  const inst = cInst('claude-1');
  const showAnother = () => Object.assign(inst, { chat: chatsOf('claude')[1] });
  // The studio stays open while its column shows another chat, so the column can't tell whose
  // studio it is. The studio has to know its own chat.
  showAnother();
  one('.studio-task-acts button').click();
  Object.assign(one('.plan-note-input'), { value: 'Twice' }).dispatchEvent(
    new KeyboardEvent('keydown', { key: 'Enter' }),
  );
  await expect.poll(() => bridge.submitted).toMatchObject([{ chatId: chat.id, text: 'Twice' }]);
  // The note has brought the right chat back, so the other one is put in again to try the tabs on
  // their own.
  showAnother();
  one('[data-section="design"]').click();
  await expect.poll(() => one('[data-section="design"]').ariaSelected).toBe('true');
  expect([studio.view, inst.chat]).toEqual(['media', chat]);
});

test('a new chat of a project has a studio before its first message; one without a project is told why not', async () => {
  const { col } = openStudioPage({ studioCreate: async () => ({ ok: true, dir: STUDIO }) });
  playCalls({ ensureClaudeChat: (id) => ensureChat('claude', id) });
  const inst = cInst('claude-1');
  inst.chat = null;
  // Neither a chat nor a project is known, so there is no place for a folder. The person is told,
  // and nothing is opened.
  expect([await openStudio(col), textsOf('.toast')]).toEqual([undefined, [t('studio.needChat')]]);
  // The project in which a new chat is going to be born is known by its window. With that the chat
  // is made first and the studio for it after.
  birthProjects.set('claude-1', '/shop');
  expect(await openStudio(col)).toMatchObject({ folder: STUDIO });
  expect(inst.chat).toMatchObject({ project: '/shop', studio: STUDIO });
});

test('a chat that is moved while its studio is empty has it in the new project', async () => {
  const { col, chat } = openStudioPage({
    // The third argument is the folder that the new one replaces. The call fails for another one
    // or none, so the test passes only if the empty studio is moved and not a second one made.
    studioCreate: async (project: string, name: string, instead?: string) =>
      instead === STUDIO ? { ok: true, dir: `${project}/Студия/${name}` } : { ok: false },
  });
  cInst('claude-2').chat = chat;
  const beside = await openStudio(one('.agent-col[data-instance-id="claude-2"]'));
  projects.push({ path: '/other', enabled: true });
  chat.project = '/other';
  // The draft is stored under the folder's path. If the key stayed, the words about the picture
  // would be out of reach in the new place.
  localStorage.setItem('vnt.photoDrafts', JSON.stringify({ [STUDIO]: 'A red barn' }));
  expect(await openStudio(col)).toMatchObject({ folder: '/other/Студия/Fair' });
  // And so has a second window, or what is begun there would lie in the first project.
  expect(beside).toMatchObject({ folder: '/other/Студия/Fair' });
  expect(chat.studio).toBe('/other/Студия/Fair');
  // With the picture that is being described.
  expect(localStorage.getItem('vnt.photoDrafts')).toBe('{"/other/Студия/Fair":"A red barn"}');
});

test('a chat that is moved while its agent works keeps the studio in which that one begins its first document', async () => {
  const { col, chat } = openStudioPage({
    studioCreate: async () => ({ ok: true, dir: '/other/Студия/Fair' }),
  });
  projects.push({ path: '/other', enabled: true });
  chat.project = '/other';
  // A busy agent has been told the old path and may be about to write there. The move is put off,
  // and is made at the next call once it has finished.
  cInst('claude-1').busy = true;
  expect(await studioRebase(col)).toBe(STUDIO);
  cInst('claude-1').busy = false;
  expect(await studioRebase(col)).toBe('/other/Студия/Fair');
});

test('an empty studio moves once, for the chat that was shown then, whatever is pressed meanwhile', async () => {
  const there = new Set([STUDIO]);
  const { col, chat } = openStudioPage({
    studioList: async (dir: string) => ({ ok: true, docs: [], ...(!there.has(dir) && { gone: true }) }),
    studioCreate: async (project: string, name: string, instead = '') => {
      // A folder can be moved once: the second attempt doesn't find it in the set and fails. Two
      // moves at the same time would show by a wrong result in one of them.
      if (!there.delete(instead)) return { ok: false };
      there.add(`${project}/Студия/${name}`);
      return { ok: true, dir: `${project}/Студия/${name}` };
    },
  });
  projects.push({ path: '/other', enabled: true });
  chat.project = '/other';
  const inst = cInst('claude-1');
  const next = { ...chat, id: 'next', studio: '/other/Студия/Next' };
  const leaving = studioRebase(col);
  // The column gets another chat while the first move is still waiting. The outcome must not go to
  // the one that is shown by then, so both chats keep what they had.
  inst.chat = next;
  await leaving;
  expect([next.studio, chat.studio]).toEqual(['/other/Студия/Next', STUDIO]);
  inst.chat = chat;
  const moved = '/other/Студия/Fair';
  // Both calls begin before either has ended, and both have to give the new folder, so the second
  // one must share the move of the first.
  expect(await Promise.all([studioRebase(col), studioRebase(col)])).toEqual([moved, moved]);
});

test('a chat that was taken out of its project joins none when its studio has vanished', async () => {
  const { col, chat } = openStudioPage({
    studioList: async () => ({ ok: true, docs: [], gone: true }),
    studioAnew: async (dir: string) => ({ ok: true, dir }),
  });
  projects.push({ path: '/other', enabled: true });
  // Another project is selected, which would do for a chat that is about to get its first studio.
  // This one has a studio, so it stays without a project.
  selectFoldersProject('/other');
  Object.assign(chat, { project: undefined });
  // Not awaited, because the opening can't go on until the question below has been answered.
  const opening = openStudio(col);
  await expect.poll(() => textsOf('button')).toContain(t('studio.anew'));
  press(t('studio.anew'));
  expect(await opening).toMatchObject({ folder: STUDIO });
  expect(chat.project).toBeUndefined();
});

// `born` is compared with the chat's creation at 1: a document born at 2 can come from it, one at
// 0 can't. A reason in `why` means that the folder's absence proves nothing, so a folder of the
// same name isn't taken for it.
test.each([
  ['finds it there', undefined, 2, '/other/Студия/Fair'],
  ['takes no namesake while its first project is away', 'The folder /shop was not found', 2, STUDIO],
  ['takes no namesake that is older than the chat', undefined, 0, STUDIO],
])('a chat that is moved, and whose studio the person moves by hand, %s', async (_what, why, born, found) => {
  const { col, chat } = openStudioPage({
    studioList: async (dir: string) =>
      dir === STUDIO ? { ok: true, docs: [], gone: true, why } : { ok: true, docs: [{ born }] },
  });
  chat.createdAt = 1;
  projects.push({ path: '/other', enabled: true });
  chat.project = '/other';
  expect(await studioRebase(col)).toBe(found);
});

test('what is typed into an open document is saved in the new project that the chat and its studio were moved to', async () => {
  const { studio, file, col, chat } = await openPlan('old');
  const written: string[] = [];
  Object.assign(window.sundrel, {
    pathExists: async () => ({ ok: true, exists: false }),
    // `push` gives at least 1, so the result is ok and the path is noted on the way.
    writeFile: async (path: string) => ({ ok: written.push(path) > 0, mtimeMs: 2 }),
  });
  projects.splice(0, 1, { path: '/moved', enabled: true });
  chat.project = '/moved';
  await studioRebase(col);
  await studioSave(studio, file, 'new', true);
  // The record that was opened in the old project has taken the new path. Writing to the old one
  // would bring the moved folder back there with one file in it.
  expect(written).toEqual(['/moved/Студия/Fair/plan.md']);
});

test('the rules go once, and again after a send that was refused or taken back, or a move of the project', async () => {
  const { col, bridge, chat } = openStudioPage({ mediaGuide: async () => null });
  const carriesRules = async () => {
    await performSend(col, { text: 'Hello', atts: [], quotes: [] });
    // The line with the folder belongs to the whole rules, so it tells whether they went along.
    // The folder is read after the send, which may have moved it.
    return JSON.stringify(bridge.submitted.at(-1)).includes(`Studio folder: \`${chat.studio}\``);
  };
  const { submit } = bridge;
  bridge.submit = async () => ({ ok: false, reason: 'disk' }) as never;
  await carriesRules();
  bridge.submit = submit;
  // The refused message took the rules with it unheard, so the next one has to carry them again.
  // The one after that needs none.
  expect([await carriesRules(), await carriesRules()]).toEqual([true, false]);

  chat.studio = `${STUDIO} 2`;
  expect(await carriesRules()).toBe(true);
  // The queue's entry is tied to the last message by its `crid`. Taking it back means that the
  // agent never read that message, and so not the rules in it either.
  const sent = queued({ qid: 'q9', crid: bridge.submitted.at(-1)?.crid ?? null });
  applyRecState(sent);
  applyRecState({ ...sent, state: 'canceled', reason: 'user' });
  expect([await carriesRules(), await carriesRules()]).toEqual([true, false]);
  chat.studio = STUDIO;

  projects.push({ ...projects[0], path: '/moved' } as (typeof projects)[number]);
  chat.project = '/moved';
  // The old project is still on the list, so it has not become the new one, and the documents stay
  // where they are.
  expect(await studioRebase(col)).toBe(STUDIO);
  projects.shift();
  // The first project was only taken off the list, and the other one has a folder of the same name.
  let exists = true;
  Object.assign(window.sundrel, { pathExists: async () => ({ ok: true, exists }) });
  expect(await studioRebase(col)).toBe(STUDIO);
  exists = false;
  keepWaiting(`${STUDIO}/a.md`, { text: 'typed while it moved', mtimeMs: 1 });
  // With the old folder gone, the send itself moves the chat. The agent has to be told the new
  // path, or it would go on writing to the old one.
  expect([await carriesRules(), chat.studio]).toEqual([true, '/moved/Студия/Fair']);
  expect([...waitingTexts().keys()]).toEqual(['/moved/Студия/Fair/a.md']);
  keepWaiting('/moved/Студия/Fair/a.md');
  // A document lies directly in the folder and is of a kind that the studio knows. A subfolder, a
  // folder whose name merely begins alike, and a picture don't count.
  const paths = ['/a.md', '/sub/a.md', ' 2/a.md', '/a.png'];
  expect(paths.map((rest) => studioHas(col, chat.studio + rest))).toEqual([true, false, false, false]);
});

test('a double click on a design system orders one recolouring of the page, and shows the hidden chat', async () => {
  const { col, write, bridge } = openStudioPage();
  write('page.html', '<section><h1>Fair</h1></section>');
  write('Fair.design.json', '{}');
  await openStudio(col, `${STUDIO}/page.html`);
  one('.opens-chat').click();
  expect(one('.studio-wide')).toBeTruthy();
  const row = one(`[title="${t('studio.parts.dsHint')}"]`);
  // Both clicks go to the same row, the second with the detail 2. An order costs the agent a whole
  // run, so the double click must give one.
  for (const detail of [1, 2]) row.dispatchEvent(new MouseEvent('click', { detail, bubbles: true }));
  await expect.poll(() => bridge.submitted.length).toBeGreaterThan(0);
  // The order goes to the chat, which the wide studio had hidden. It has to be in sight again, or
  // the person wouldn't see that something is happening.
  expect([bridge.submitted.length, document.querySelector('.studio-wide')]).toEqual([1, null]);
});

test('words sent in the chat take along what is in view and the place pointed at, and neither attached photos nor a finished clip add a line', async () => {
  const { col } = await openPlan('- [ ] Buy clay\n');
  // The photo's path in the message is that of the upload. The agent has to be told the path that
  // the import gives, which lies in the library.
  Object.assign(window.sundrel, { mediaImport: async () => ({ ok: true, files: ['/lib/1.png'] }) });
  const photo = { kind: 'image', name: 'a.png', path: '/up/a.png' } as const;
  const news = vi
    .spyOn(studioMedia.entry as MediaEntry, 'sendQuotes')
    .mockResolvedValue(['The clip is ready.']);
  onTestFinished(() => news.mockRestore());
  const sent = async () => (await studioSendQuotes(col, 'Shorter', [photo])?.quotes)?.map(({ text }) => text);
  one('.studio-task-acts button').click();
  const place = t('studio.itemQuote', { doc: 'plan.md', item: 'Buy clay' });
  // What is in view, the photo's place and the news of the clip share one quote, so the message
  // shows one line for the three. The item pointed at has its own.
  expect(await sent()).toEqual([
    expect.stringMatching(/plan\.md` in view[\s\S]*`\/lib\/1\.png`[\s\S]*The clip is ready/),
    place,
  ]);
  // The place goes along once: after the send its field is closed, and the next message says
  // nothing of it.
  expect([await sent(), one('.plan-note-input')]).toEqual([[expect.stringContaining('`/lib/1.png`')], null]);
});

test('beside another chat the agent of that one hears which document is in view, too, and so it does of a file', async () => {
  const { col } = await openPlan('- [ ] Buy clay\n');
  const sent = () => studioSendQuotes(col, 'Make this text shorter', [])?.quotes;
  const inView = [{ text: expect.stringContaining('plan.md` in view') }];
  // The column now shows another chat, while the window with the studio stays open beside it.
  cInst('claude-1').chat = newChatObject('claude', 9);
  expect(await sent()).toEqual(inView);
  planStages().forEach(closePlanWindow);
  expect(await sent()).toEqual([]);
  document.body.insertAdjacentHTML('beforeend', '<div class="viewer-docked" data-path="/p/notes.md"></div>');
  const [quote, ...others] = (await sent()) ?? [];
  expect([quote?.text, others]).toEqual([expect.stringContaining('`/p/notes.md` in view'), []]);
  expect(studioQuoteLabel(quote?.text ?? '')).toBe('▣ notes.md');
  const life = new AbortController();
  // The words that couldn't be saved exist in the window alone. The agent would read an older
  // file, so they are added at the end of the quote. The signal ends this once the test is through
  // with it.
  saveBeforeOthersRead(async () => ({ path: '/p/notes.md', text: 'PS: closed' }), life.signal);
  expect((await sent())?.[0]?.text).toMatch(/could not be saved[\s\S]*\n\nPS: closed$/);
  life.abort();
  one('.viewer-docked').remove();
});

test.each([
  ['house', 'House.arch.json', '{}'],
  ['page', 'Prices.html', '<p>1</p>'],
])(
  'a %s that was found opens with its chat, and a text of a closed chat in the viewer',
  async (_kind, name, text) => {
    const { chat, write } = openStudioPage();
    write(name, text);
    cInst('claude-1').chat = null;
    // With its chat closed, a plain text isn't opened in the studio, and the caller sees that by
    // the undefined. A house or a page needs the studio to be shown, so for these the chat is
    // opened first.
    expect(calls.openInStudio(`${STUDIO}/plan.md`)).toBeUndefined();
    await calls.openInStudio(`${STUDIO}/${name}`);
    expect(cInst('claude-1').chat).toBe(chat);
    expect(planStages()).toHaveLength(1);
  },
);
