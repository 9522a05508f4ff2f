// @vitest-environment happy-dom
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { followOpenText } from '../../base/open-text.ts';
import { saveTypedFiles } from '../../base/typed-files.ts';
import { closePlanWindow, planStages } from '../../plan/plan-stage.ts';
import { openPlanWindow } from '../../plan/plan-window.ts';
import { projects } from '../../state/projects.ts';
import { onFsChangedApply } from '../files-panel.ts';
import { openFileViewer } from './file-viewer.ts';
import { withLineEndsOf } from './text-buffer.ts';

/**
 * One file stands behind every path, as the default `readFile` ignores what it is asked for. Its
 * fields are spread last into the answer, so a test can add `notUtf8` or replace the name by
 * assigning to this object.
 */
let disk: { content: string; mtimeMs: number; truncated: boolean };
/** What the main process has kept of the file. */
let kept: string[];
/**
 * Runs inside a write, after the stamp was compared and before the disk changes. Tests use it to
 * type in the middle of a save or to let the write fail.
 */
let duringWrite: () => void;

/**
 * New windows are appended, so the last match belongs to the newest one that has such an element.
 * The cast hides that it may be undefined, which several tests expect once a window is closed.
 */
const last = <Found extends HTMLElement>(selector: string) =>
  [...document.querySelectorAll<Found>(selector)].at(-1) as Found;
/**
 * Buttons are found by their translated label, the last one in the page first. Only the button's
 * own `hidden` is looked at, not that of its parents.
 */
const buttonOf = (key: string) =>
  [...document.querySelectorAll('button')].findLast((each) => each.textContent === t(key) && !each.hidden);
/**
 * Many buttons appear after a read or a write has ended, so this waits for the button before it
 * clicks.
 */
const press = async (key: string) => (await vi.waitUntil(() => buttonOf(key))).click();
const open = () => openFileViewer({ path: '/p/src/a.txt', name: 'a.txt', dir: false });
/**
 * The time goes up by one with each change, so a stamp that a viewer took earlier no longer fits
 * and its write is answered with a conflict.
 */
const changeOnDisk = (content: string, truncated = false) =>
  Object.assign(disk, { content, truncated, mtimeMs: disk.mtimeMs + 1 });
/**
 * The key starts at the focused element and bubbles, as it does for a person. Which window it
 * closes therefore depends on the focus and on what was touched last.
 */
const pressEscape = () =>
  document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true }));

/** Those of the page's earlier life hold unsaved texts, and hear the key first. */
async function closeViewers(earlier: number, later: number): Promise<void> {
  // Each of these asks before it closes. The question must be gone before the next Escape, or that
  // key would go to the dialog instead of the next window.
  for (let left = earlier; left > 0; left -= 1) {
    pressEscape();
    await press('files.closeDiscard');
    await expect.poll(() => buttonOf('files.closeDiscard')).toBeUndefined();
  }
  for (let left = later; left > 0; left -= 1) pressEscape();
}

/**
 * Setting the value from code fires no event, so the input event is sent by hand. It works without
 * pressing Edit first, as the text area is there from the start.
 */
function type(value: string): void {
  Object.assign(last('textarea'), { value }).dispatchEvent(new Event('input'));
}

beforeEach(() => {
  document.body.innerHTML = '<div id="app"></div>';
  disk = { content: 'one\r\ntwo\r\n', mtimeMs: 1, truncated: false };
  duringWrite = () => {};
  kept = [];
  const readFile = async () => ({ ok: true, kind: 'text', name: 'a.txt', ...disk });
  async function writeFile(_path: string, content: string, stamp: number | null, keepsOld: boolean) {
    // Stands in for the check in the main process: a stamp that differs from the file's time
    // writes nothing, and null skips the comparison.
    if (stamp !== null && stamp !== disk.mtimeMs) return { ok: false, conflict: true };
    duringWrite();
    // The old text is kept after the hook has run, so a write that throws there leaves nothing in
    // `kept`.
    if (keepsOld) kept.push(disk.content);
    return { ok: true, mtimeMs: changeOnDisk(content).mtimeMs };
  }
  const resolveFile = async (path: string) => ({ ok: true, path, moved: false });
  Object.assign(window, { sundrel: { readFile, writeFile, resolveFile } });
});

// The editor works with `\n`, and the file's own ends are put back line by line. A new line takes
// the kind used around it: in the first row `new` gets `\r\n`. In the third, the file mixes both
// kinds, and each line keeps the one it had, also the changed `C`. The last row shows that a lone
// `\r` counts as a line end too.
test.each([
  ['a\r\nb\r\n', 'a\nnew\nb\n', 'a\r\nnew\r\nb\r\n'],
  ['a\r\nb', 'a\nb\n', 'a\r\nb\r\n'],
  ['a\r\nb\nc\nd\r\ne\n', 'a\nb\nC\nd\ne\n', 'a\r\nb\nC\nd\r\ne\n'],
  ['a\rb\r', 'b\n', 'b\r'],
])('a file keeps its own line ends: %j', (original, typed, written) => {
  expect(withLineEndsOf(original, typed)).toBe(written);
});

// The window asks with the paths of its files and the separator, and gets pairs of a path and the
// name to show. The default bridge has no `namesApart`, so the other tests do without it.
test('of two files that share a name in different projects the window names the project', async () => {
  const sought: unknown[] = [];
  const namesApart = async (...asked: unknown[]) => {
    sought.push(asked);
    return [['/p/src/a.txt', 'p/src/a.txt']];
  };
  Object.assign(window.sundrel, { namesApart });
  await open();
  await expect.poll(() => last('.viewer-title').textContent).toBe('p/src/a.txt');
  expect([last('.file-viewer').ariaLabel, sought]).toEqual(['p/src/a.txt', [[['/p/src/a.txt'], '/']]]);
  await closeViewers(0, 1);
});

test('what is typed during a save stays unsaved, and closing asks about it', async () => {
  await open();
  await press('files.viewerEdit');
  type('first\n');
  // Types after the content was handed to the write. The disk gets `first`, while the editor is
  // already one line ahead, so Save has to stay enabled.
  duringWrite = () => type('first\nmore\n');
  await press('common.save');
  await expect.poll(() => [disk.content, buttonOf('common.save')?.disabled]).toEqual(['first\r\n', false]);
  pressEscape();
  await press('common.cancel');
  // Cancelling the question must leave the window open with its text untouched.
  expect(last<HTMLTextAreaElement>('textarea').value).toBe('first\nmore\n');
  pressEscape();
  await press('files.closeDiscard');
  await expect.poll(() => last('.file-viewer')).toBeUndefined();
});

// Without unsaved typing a tick goes straight to the disk. Once something typed is waiting, it
// changes the text in the editor only, as saving it would write the unfinished words as well.
test('a tick on a plan is saved at once, but not together with what is still being typed', async () => {
  Object.assign(disk, { name: 'plan.md' });
  changeOnDisk('- [ ] pack\r\n- [ ] feed the cat\r\n');
  await openFileViewer({ path: '/p/plan.md', name: 'plan.md', dir: false });
  const box = () => last('.md-task-box');
  box().click();
  await expect.poll(() => disk.content).toBe('- [ ] pack\r\n- [x] feed the cat\r\n');
  // The box is looked up anew on each try, since drawing the text again may replace it. The focus
  // has to end on the one that stands there then.
  await expect.poll(() => document.activeElement).toBe(box());
  // The second of two while the first is being written.
  document.querySelector<HTMLElement>('.md-task-box')?.click();
  // This click comes while the write of the first box is under way. Both must reach the disk: the
  // first box gets its tick and the second loses the one it had.
  box().click();
  await expect.poll(() => disk.content).toBe('- [x] pack\r\n- [ ] feed the cat\r\n');
  await press('files.viewerEdit');
  type('- [ ] pack everything');
  await press('files.viewerRead');
  box().click();
  // The tick shows in the text and Save is enabled, but the disk still has its old second line.
  expect([box().ariaChecked, buttonOf('common.save')?.disabled]).toEqual(['true', false]);
  expect(disk.content).toContain('[ ] feed the cat');
  pressEscape();
  await press('files.closeDiscard');
});

// The texts wait in the local storage under `files:unsaved`, which outlives the page. The first
// window's entry must survive the opening and closing of a second one on the same file.
test('what was typed and not saved is there after a new start, and is not written over a changed file unasked', async () => {
  const text = () => last<HTMLTextAreaElement>('textarea').value;
  await open();
  await press('files.viewerEdit');
  type('one\nhalf a page\n');
  const kept = () => localStorage.getItem('files:unsaved');
  await expect.poll(kept).toContain('half a page');
  // A second window on the file begins with the disk's text, and takes nothing with it.
  await open();
  expect(text()).toBe('one\ntwo\n');
  pressEscape();
  await expect.poll(() => document.querySelectorAll('.file-viewer')).toHaveLength(1);
  expect(kept()).toContain('half a page');

  // Plays a new start: fresh modules and an empty page, with the storage left as it is. The
  // modules loaded before still listen on the document, which is why `closeViewers` has to deal
  // with their windows too.
  vi.resetModules();
  document.body.innerHTML = '<div id="app"></div>';
  const page = await import('./file-viewer.ts');
  // The first line has changed on the disk only and is joined. The second has changed on both
  // sides, so Save asks, and the answer gives `ONE` with `half a page`.
  changeOnDisk('ONE\r\ntheirs\r\n');
  await page.openFileViewer({ path: '/p/src/a.txt', name: 'a.txt', dir: false });
  expect(text()).toBe('one\nhalf a page\n');
  expect(last('.viewer-notes').textContent).toBe(t('files.viewerFound') + t('files.viewerBehind'));
  await press('common.save');
  await press('files.clashKeepOwn');
  await expect.poll(() => [text(), kept()]).toEqual(['ONE\nhalf a page\n', null]);
  await closeViewers(1, 1);
});

// Each window keeps its own entry, so two texts on one path don't replace each other. After the
// new start the first opening takes one and the next opening the other.
test('what was typed in two windows on one file is there after a new start, in one after the other', async () => {
  const text = () => last<HTMLTextAreaElement>('textarea').value;
  const kept = () => Object.keys(JSON.parse(localStorage.getItem('files:unsaved') ?? '{}'));
  await open();
  type('ONE\ntwo\n');
  await open();
  type('one\nTWO\n');
  await expect.poll(kept).toHaveLength(2);

  vi.resetModules();
  document.body.innerHTML = '<div id="app"></div>';
  const page = await import('./file-viewer.ts');
  // Both texts began from `one`, `two`. When the second is saved the disk already has `ONE`, which
  // the person didn't touch there, so the join gives `ONE`, `TWO` without a question.
  for (const [typed, saved] of [
    ['ONE\ntwo\n', 'ONE\r\ntwo\r\n'],
    ['one\nTWO\n', 'ONE\r\nTWO\r\n'],
  ]) {
    await page.openFileViewer({ path: '/p/src/a.txt', name: 'a.txt', dir: false });
    expect(text()).toBe(typed);
    await press('common.save');
    await expect.poll(() => disk.content).toBe(saved);
  }
  await expect.poll(kept).toEqual([]);
  await closeViewers(2, 2);
});

// A text is handed to a file of another name only when its own file can't be read any more.
// Otherwise a mere copy with the same content would take it.
test('what was typed and not saved waits in its file also when an agent has given that another name', async () => {
  await open();
  await press('files.viewerEdit');
  type('one\nhalf a page\n');
  await expect.poll(() => localStorage.getItem('files:unsaved')).toContain('half a page');

  vi.resetModules();
  document.body.innerHTML = '<div id="app"></div>';
  const page = await import('./file-viewer.ts');
  const { readFile } = window.sundrel;
  let isCopy = true;
  Object.assign(window.sundrel, {
    // While `isCopy` is true both names can be read, so the other file opens without a note. After
    // that `a.txt` is gone, and `b.txt` counts as the same file under its new name.
    readFile: async (path: string) => (isCopy || path.endsWith('b.txt') ? readFile(path) : { ok: false }),
  });
  const openOther = () => page.openFileViewer({ path: '/p/src/b.txt', name: 'b.txt', dir: false });
  await openOther();
  expect(last('.viewer-notes').textContent).toBe('');
  isCopy = false;
  await openOther();
  expect(last<HTMLTextAreaElement>('textarea').value).toBe('one\nhalf a page\n');
  await press('common.save');
  await expect
    .poll(() => [disk.content, localStorage.getItem('files:unsaved')])
    .toEqual(['one\r\nhalf a page\r\n', null]);
  await closeViewers(1, 2);
});

// An unchanged editor takes over what the disk has. With something unsaved it keeps its text and
// shows a note instead.
test('the editor follows the disk as long as nothing in it is unsaved', async () => {
  const text = () => last<HTMLTextAreaElement>('textarea').value;
  await open();
  await press('files.viewerEdit');
  changeOnDisk('theirs');
  onFsChangedApply({ root: '/p', all: true });
  await expect.poll(text).toBe('theirs');
  type('mine');
  changeOnDisk('theirs again');
  onFsChangedApply({ root: '/p', all: true });
  const notes = () => last('.viewer-notes').textContent;
  await expect.poll(notes).toBe(t('files.viewerBehind'));
  expect(text()).toBe('mine');
  // This is the text that the editor had last taken from the disk, so nothing is unsaved any more,
  // and it catches up with `theirs again`.
  type('theirs');
  await expect.poll(() => [text(), notes()]).toEqual(['theirs again', '']);
  pressEscape();
});

// Cancelling the question leaves both the disk and the editor as they were. Keeping one's own text
// writes it, but what it replaces is handed over to be kept.
test('a conflict writes nothing unless the person says so, and a reload that is cut is read-only', async () => {
  await open();
  await press('files.viewerEdit');
  type('mine');
  changeOnDisk('theirs');
  onFsChangedApply({ root: '/p', all: true });
  await press('common.save');
  await press('common.cancel');
  await expect.poll(() => buttonOf('common.save')?.disabled).toBe(false);
  expect([disk.content, last<HTMLTextAreaElement>('textarea').value]).toEqual(['theirs', 'mine']);
  await press('common.save');
  await press('files.clashKeepOwn');
  // The left side is undefined until the button says that all is saved, so the poll waits for the
  // label and the content together.
  await expect.poll(() => buttonOf('common.savedCheck') && disk.content).toBe('mine');
  expect(kept).toEqual(['theirs']);

  type('mine again');
  // The read now brings only the beginning of the file. Saving from that would lose the rest, so
  // after the reload the editor is hidden and there is no Edit button.
  changeOnDisk('the beginning', true);
  await press('common.save');
  await press('common.cancel');
  await press('files.reload');
  await expect.poll(() => last('.viewer-notes').textContent).toBe(t('files.viewerCut'));
  expect([disk.content, last('textarea').hidden, buttonOf('files.viewerEdit')]).toEqual([
    'the beginning',
    true,
    undefined,
  ]);
  pressEscape();
});

// Of three files with the same name, the one in the same project with the text last read is taken.
// `/copy/a.txt` has that text but lies in another project, and `/p/b/a.txt` has another text.
test('a file that an agent moves while the person types is saved in its new place, not beside another of its name', async () => {
  projects.push({ path: '/p', enabled: true }, { path: '/copy', enabled: true });
  // The list is one shared array, so it is emptied in place for the tests that follow.
  onTestFinished(() => void projects.splice(0));
  const files = new Map([['/p/src/a.txt', 'one\n']]);
  const written: string[] = [];
  const view = (content?: string) =>
    content === undefined ? { ok: false } : { ok: true, kind: 'text', name: 'a.txt', content, mtimeMs: 1 };
  Object.assign(window.sundrel, {
    readFile: async (path: string) => view(files.get(path)),
    resolveFile: async () => ({ ok: false, reason: 'many', candidates: [...files.keys()] }),
    async writeFile(path: string, content: string) {
      // A path that is gone answers like a conflict, which makes the viewer look for the file's
      // new place.
      if (!files.has(path)) return { ok: false, conflict: true };
      written.push(`${path}: ${content}`);
      return { ok: true, mtimeMs: 2 };
    },
  });
  await open();
  await press('files.viewerEdit');
  type('one\ntwo\n');
  files.clear();
  files.set('/copy/a.txt', 'one\n').set('/p/b/a.txt', 'another').set('/p/new/a.txt', 'one\n');
  await press('common.save');
  await expect.poll(() => written).toEqual(['/p/new/a.txt: one\ntwo\n']);
  pressEscape();
});

// The person changed the second line and the other program the first. No place was changed by
// both, so the save joins them without asking, and the note about the newer text goes away.
test('a save joins what another program has changed elsewhere in the file', async () => {
  await open();
  await press('files.viewerEdit');
  type('one\ntwo and a half\n');
  changeOnDisk('ONE\r\ntwo\r\n');
  onFsChangedApply({ root: '/p', all: true });
  await expect.poll(() => last('.viewer-notes').textContent).toBe(t('files.viewerBehind'));
  await press('common.save');
  await expect.poll(() => buttonOf('common.savedCheck') && disk.content).toBe('ONE\r\ntwo and a half\r\n');
  expect(last('.viewer-notes').textContent).toBe('');
  pressEscape();
});

// The first line changed only on the disk and the third only in the editor, so both changes
// survive either choice. The question is about the second line alone, and that is where the two
// results differ.
test.each([
  ['files.clashKeepOwn', '62 pieces\r\nBack door. It rings!\r\nMarta V.\r\n'],
  ['files.clashTakeOther', '62 pieces\r\nBack door. Please knock.\r\nMarta V.\r\n'],
])(
  'where both have changed one place, both texts are shown, and %s decides about that place only',
  async (choice, saved) => {
    changeOnDisk('60 pieces\r\nBack door.\r\nMarta\r\n');
    await open();
    await press('files.viewerEdit');
    type('60 pieces\nBack door. It rings!\nMarta V.\n');
    changeOnDisk('62 pieces\r\nBack door. Please knock.\r\nMarta\r\n');
    await press('common.save');
    await vi.waitUntil(() => buttonOf(choice));
    // For each place the person's own text comes first and the disk's second, with the words
    // marked that the other side lacks.
    const shown = [...document.querySelectorAll('.clash-text')];
    expect(
      shown.map((text) => [text.querySelector('p')?.textContent, text.querySelector('mark')?.textContent]),
    ).toEqual([
      ['Back door. It rings!', 'It rings!'],
      ['Back door. Please knock.', 'Please knock.'],
    ]);
    await press(choice);
    await expect.poll(() => buttonOf('common.savedCheck') && disk.content).toBe(saved);
    pressEscape();
  },
);

// The agreement to write over `theirs` was given before the write failed. It must outlast the new
// start: Save then asks nothing more, and the replaced text is still kept, exactly once.
test('what the person writes over is kept, also when that only works the second time and after a new start', async () => {
  await open();
  await press('files.viewerEdit');
  type('mine');
  changeOnDisk('theirs');
  duringWrite = () => {
    throw new Error('The disk is full');
  };
  await press('common.save');
  await press('files.clashKeepOwn');
  await expect.poll(() => last('.viewer-notes').textContent).toContain('The disk is full');

  vi.resetModules();
  document.body.innerHTML = '<div id="app"></div>';
  const page = await import('./file-viewer.ts');
  duringWrite = () => {};
  await page.openFileViewer({ path: '/p/src/a.txt', name: 'a.txt', dir: false });
  await press('common.save');
  await expect.poll(() => [disk.content, kept]).toEqual(['mine', ['theirs']]);
  await closeViewers(1, 1);
});

// The person's side has no line at this place, so an empty paragraph would tell nothing. A
// sentence stands there instead, and the other side shows the line that would be lost.
test('who has deleted a line that an agent has changed sees that', async () => {
  await open();
  await press('files.viewerEdit');
  type('one\n');
  changeOnDisk('one\r\ntwo and a half\r\n');
  await press('common.save');
  await expect
    .poll(() => [...document.querySelectorAll('.clash-text > :last-child')].map((text) => text.textContent))
    .toEqual([t('files.clashGone'), 'two and a half']);
  await press('files.clashKeepOwn');
  await expect.poll(() => buttonOf('common.savedCheck') && disk.content).toBe('one\r\n');
  pressEscape();
});

// `saveTypedFiles` saves what can be joined without a question and answers with the texts that
// can't. The caller can pass those on, as the disk doesn't have them.
test('before an agent reads the files, what is typed in them is saved without a question, or handed over', async () => {
  await open();
  await press('files.viewerEdit');
  type('one\ntwo and a half\n');
  const field = el('input', '');
  document.body.append(field);
  field.focus();
  changeOnDisk('ONE\r\ntwo\r\n');
  expect(await saveTypedFiles()).toEqual([]);
  // The save must not take the focus from the field in which the person is writing.
  expect([disk.content, document.activeElement]).toEqual(['ONE\r\ntwo and a half\r\n', field]);

  type('ONE\nmine\n');
  changeOnDisk('ONE\r\ntheirs\r\n');
  onFsChangedApply({ root: '/p', all: true });
  await expect.poll(() => last('.viewer-notes').textContent).toBe(t('files.viewerBehind'));
  // The second line has changed on both sides, so nothing is written. The text comes back with its
  // path, and a note in the window says why it wasn't saved.
  expect(await saveTypedFiles()).toEqual([{ path: '/p/src/a.txt', text: 'ONE\nmine\n' }]);
  expect([disk.content, last('.viewer-notes').textContent]).toEqual([
    'ONE\r\ntheirs\r\n',
    t('files.changedMeanwhile'),
  ]);
  await press('files.saveRetry');
  await expect.poll(() => buttonOf('files.clashKeepOwn')).toBeDefined();
  // Nobody answers the question, and a message comes from elsewhere.
  expect(await saveTypedFiles()).toEqual([{ path: '/p/src/a.txt', text: 'ONE\nmine\n' }]);
  // The agent works in the file then, and nobody has agreed to lose that.
  changeOnDisk('ONE\r\nby the agent\r\n');
  // This button belongs to a question about `theirs`, but the disk has moved on to another text.
  // Pressing it must bring a new question, so the old button is remembered to tell the two apart.
  const first = buttonOf('files.clashKeepOwn');
  await press('files.clashKeepOwn');
  // Undefined means that the new question isn't open yet, and `first` that the old one still
  // stands, so both keep the poll waiting.
  await expect.poll(() => ![undefined, first].includes(buttonOf('files.clashKeepOwn'))).toBe(true);
  expect(disk.content).toBe('ONE\r\nby the agent\r\n');
  await press('files.clashKeepOwn');
  await expect.poll(() => disk.content).toBe('ONE\r\nmine\r\n');
  last('.file-viewer').dispatchEvent(new Event('pointerdown'));
  last('.win-dot-close').click();
  // A closed window must not be asked for its text any more.
  expect(await saveTypedFiles()).toEqual([]);
});

// The file's bytes were replaced by the sign for unreadable letters when they were read. Saving
// that text would write the signs over the real content, so there is no Edit button.
test('a text whose letters can not be shown is not offered for editing', async () => {
  Object.assign(disk, { content: '\ufffd\ufffd', notUtf8: true });
  await open();
  expect([last('.viewer-notes').textContent, buttonOf('files.viewerEdit')]).toEqual([
    t('main.files.notUtf8'),
    undefined,
  ]);
  pressEscape();
});

// A script, a style sheet or a picture from a file beside the page is missing in the frame, and a
// note says so. A picture inside the page's own `data:` address needs no other file, even with
// line breaks around and within it. The note is about the drawn page, so it goes away in the
// editor.
test.each([
  ['<h1>Recipes</h1><script src="show.js"></script>', 'files.viewerPagePart'],
  ['<link rel="stylesheet" href="style.css"><h1>Recipes</h1>', 'files.viewerPagePart'],
  ['<h1>Recipes</h1><img src="cake.jpg">', 'files.viewerPagePart'],
  ['<h1>Recipes</h1><img src=\n"\ndata:image/gif;base64,R0lGODlh\n">', undefined],
])('a page that its frame shows only in part says so: %s', async (content, note) => {
  Object.assign(disk, { name: 'index.html', content });
  await open();
  expect(last('.viewer-notes').textContent).toBe(note ? t(note) : '');
  await press('files.viewerEdit');
  expect(last('.viewer-notes').textContent).toBe('');
  pressEscape();
});

// The bridge has no way to write here, since a file that comes as binary offers no editing. The
// browser gets the page's folder and the page itself, while the folder button needs just the file.
test('a page opens in the browser, also when it is too large for the viewer, which leads to its folder', async () => {
  const studioOpenPage = vi.fn(async () => ({ ok: true }));
  const exportReveal = vi.fn(async () => true);
  const readFile = async () => ({ ok: true, kind: 'binary', note: 'too large' });
  Object.assign(window, { sundrel: { readFile, studioOpenPage, exportReveal } });
  await openFileViewer({ path: '/p/site/index.html', name: 'index.html', dir: false });
  await press('dev.browser');
  expect(studioOpenPage.mock.calls).toEqual([['/p/site', '/p/site/index.html']]);
  await press('mexport.reveal');
  expect(exportReveal.mock.calls).toEqual([['/p/site/index.html']]);
  pressEscape();
});

test('an old version that only another program shows is named as it is in its folder', async () => {
  Object.assign(window, {
    sundrel: { readFile: async () => ({ ok: true, kind: 'binary', note: 'no text' }) },
  });
  const name = '1798879053905_312_Ada.docx';
  await openFileViewer({ path: `/data/edit-backups/replaced/${name}`, name, dir: false });
  expect(last('.file-viewer').textContent).toContain(name);
  pressEscape();
});

// Without `all` a folder counts as changed only if it is listed by its exact path. The news about
// `/p` therefore leaves a file in `/p/src` as it was, though the disk has new text already.
test('a viewer follows its own folder only; one at most is docked, and Escape closes the last touched', async () => {
  await open();
  const first = last('.file-viewer');
  changeOnDisk('new');
  onFsChangedApply({ root: '/p', dirs: ['/p'] });
  await press('files.dock');
  await open();
  expect(first.textContent).toContain('two');
  onFsChangedApply({ root: '/p', dirs: ['/p/src'] });
  // Now the file's own folder is named, so the same window reads the disk again.
  await expect.poll(() => first.querySelector('.vc-line')?.textContent).toBe('new');

  await press('files.dock');
  expect([...document.querySelectorAll('.viewer-docked')]).toEqual([last('.file-viewer')]);
  // It covers no chat.
  expect(first.matches('.is-win-min')).toBe(true);
  first.querySelector<HTMLElement>('.win-dot-min')?.click();
  // The press makes this the last touched window, so Escape closes it and the docked one stays.
  first.dispatchEvent(new Event('pointerdown'));
  pressEscape();
  expect([first.isConnected, last('#app').className]).toEqual([false, 'has-docked-viewer']);
  // In the chat's field it means a menu there.
  const body = document.activeElement as HTMLElement;
  const field = el('textarea', '');
  document.body.append(field);
  field.focus();
  pressEscape();
  expect(last('#app').className).toBe('has-docked-viewer');
  // The focus goes back to where it was before the field, and Escape is for the viewer again.
  body.focus();
  pressEscape();
  expect(last('#app').className).toBe('');
});

// Only a docked file that is alone in its layer goes behind a studio. The values seen in turn are:
// floating, false; docked, true; touched, false; studio closed again, false.
test('a studio opens over the file beside the chat, which comes forward again when it is touched', async () => {
  const col = el('div', 'agent-col', el('div', 'agent-history'), el('div', 'composer-row'));
  last('#app').append(col);
  const isBehind = () => last('.floating-layer').matches('.is-behind');
  await open();
  openPlanWindow(col);
  const seen = [isBehind()];
  await press('files.dock');
  openPlanWindow(col);
  seen.push(isBehind());
  // It isn't for a file that the person can't see.
  pressEscape();
  // Had Escape closed the file, there would be nothing docked to press here.
  last('.viewer-docked').dispatchEvent(new Event('pointerdown'));
  seen.push(isBehind());
  openPlanWindow(col);
  closePlanWindow(planStages()[0]);
  expect([...seen, isBehind()]).toEqual([false, true, false, false]);
  // Nor does a studio that was minimised keep Escape from it.
  openPlanWindow(col);
  last('.plan-window').classList.add('is-win-min');
  pressEscape();
  expect(last('.file-viewer')).toBeUndefined();
});

// Printing and selecting follow what lies in front. It is run with a press in the viewer and with
// one in the chat, so that neither wins over the studio that opens afterwards.
test.each(['.viewer-body', '.agent-history'])(
  'what is printed and selected is the text in the studio, not what was pressed behind it (%s)',
  async (pressed) => {
    followOpenText(document);
    const chat = el('div', 'agent-history', 'A card');
    const col = el('div', 'agent-col', chat, el('div', 'composer-row'));
    last('#app').append(col);
    await open();
    await press('files.dock');
    const touch = (text: HTMLElement) => {
      // Takes the focus away first, so that the press is what tells which text was touched.
      (document.activeElement as HTMLElement).blur();
      text.dispatchEvent(new Event('pointerdown', { bubbles: true }));
      document.getSelection()?.selectAllChildren(text);
    };
    touch(last(pressed));
    openPlanWindow(col);
    last('.plan-window').append(el('div', 'plan-sheet-page', 'A letter'));
    window.dispatchEvent(new Event('beforeprint'));
    expect(last('.on-paper').textContent).toContain('A letter');
    window.dispatchEvent(new Event('afterprint'));
    // The event stands for the start of a selection, and the result is read as plain text from the
    // document.
    const selected = () => {
      document.body.dispatchEvent(new Event('selectstart', { bubbles: true, cancelable: true }));
      return String(document.getSelection());
    };
    expect(selected()).toBe('A letter');
    // A press on the selected text leaves nothing selected.
    document.getSelection()?.removeAllRanges();
    expect(selected()).toBe('A letter');
    // A new press in the chat comes after the studio was opened, so now the chat's text counts.
    touch(chat);
    expect(selected()).toBe('A card');
    openPlanWindow(col);
    closePlanWindow(planStages()[0]);
    touch(chat);
    expect(selected()).toBe('A card');
  },
);

// `readFile` copies the object on each call, so the picture's new address is seen at the next
// read, which the change in `/p/out` sets off.
test('an open picture leads to its folder, and is drawn anew when its file is', async () => {
  Object.assign(HTMLImageElement.prototype, { decode: async () => undefined });
  const file = { ok: true, kind: 'image', name: 'rain.png', dataUrl: 'data:image/png,1' };
  const exportReveal = vi.fn(async () => true);
  Object.assign(window, { sundrel: { readFile: async () => ({ ...file }), exportReveal } });
  await openFileViewer({ path: '/p/out/rain.png', name: file.name, dir: false });
  // From there it goes into a mail.
  last(`[title="${t('mexport.reveal')}"]`).click();
  expect(exportReveal.mock.calls).toEqual([['/p/out/rain.png']]);
  file.dataUrl = 'data:image/png,2';
  onFsChangedApply({ root: '/p', dirs: ['/p/out'] });
  await expect.poll(() => last('.is-picture img')?.getAttribute('src')).toBe(file.dataUrl);
  pressEscape();
});

// The window is made 1000 pixels wide, so 60 percent gives 600 pixels and 40 percent gives 400.
// The size of 300 by 150 is what CSS falls back to for content that has none, so it can't be taken
// as the drawing's own.
test.each([
  ['a chart without a size of its own', 300, 150, 60],
  ['a drawing with one', 400, 200, 40],
])('%s opens large enough to be read', async (_what, naturalWidth, naturalHeight, percent) => {
  vi.stubGlobal('innerWidth', 1000);
  vi.spyOn(HTMLImageElement.prototype, 'naturalWidth', 'get').mockReturnValue(naturalWidth);
  vi.spyOn(HTMLImageElement.prototype, 'naturalHeight', 'get').mockReturnValue(naturalHeight);
  Object.assign(HTMLImageElement.prototype, { decode: async () => undefined });
  const file = { ok: true, kind: 'image', name: 'rain.svg', dataUrl: 'data:image/svg+xml;base64,1' };
  Object.assign(window, { sundrel: { readFile: async () => file } });
  await openFileViewer({ path: '/p/rain.svg', name: file.name, dir: false });
  expect(last('.is-picture').style.width).toBe(`${percent * 10}px`);
  pressEscape();
});

// The fields are given as functions because neither exists when the table is built. Whether the
// focus is in the editor or in a message, the typed text is printed, and afterwards the printed
// copy is gone and the focus is where it was.
test.each([
  ['the editor', () => last('textarea')],
  ['a message to an agent', () => last('.input')],
])('what is printed from %s is the text that is being edited, as it reads', async (_what, field) => {
  followOpenText(document);
  document.body.append(
    el('style', '', '[hidden] { display: none }'),
    el('div', 'agent-history'),
    el('input', 'input'),
  );
  await open();
  await press('files.viewerEdit');
  type('typed\n');
  field().focus();
  window.dispatchEvent(new Event('beforeprint'));
  expect(last('.on-paper').textContent).toContain('typed');
  window.dispatchEvent(new Event('afterprint'));
  expect([last('.on-paper'), document.activeElement]).toEqual([undefined, field()]);
});
