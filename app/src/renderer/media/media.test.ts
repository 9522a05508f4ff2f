// @vitest-environment happy-dom
import { expect, onTestFinished, test, vi } from 'vitest';
import photos from '../../../data/media/photos.json' with { type: 'json' };
import { QUALITIES, TOOL_KINDS } from '../../shared/media/photo.ts';
import type { PriceTableRow } from '../../shared/media/price-lists.ts';
import { STRINGS } from '../../shared/strings-dict.ts';
import { setCurrentLang } from '../../shared/ui-lang.ts';
import { EXPORT_FITS, EXPORT_FORMATS, EXPORT_QUALITY } from '../../shared/video/video-library.ts';
import { designSheet } from '../design/studio-sheet.ts';
import { mediaJobNote } from '../media-kit/job-notes.ts';
import { closePlanWindow, planStages } from '../plan/plan-stage.ts';
import { newChatObject } from '../state/chat-record.ts';
import { chatsOf } from '../state/chats.ts';
import { cInst } from '../state/windows.ts';
import type { StudioState } from '../studio/studio-state.ts';
import { addStudioKind, studioKinds } from '../studio/studio-table.ts';
import { openStudio } from '../studio/studio-window.ts';
import { one, openStudioPage, press, STUDIO, textsOf } from '../studio/testing/studio-page.ts';
import { keepWaiting } from '../studio/waiting-texts.ts';
import { startVideo } from '../video/start.ts';
import { mediaPricesChanged, mediaSendQuotes, studioTakeAtts } from './chat-quotes.ts';
import { DEV_KINDS } from './docs/dev-panel.ts';
import { DOC_SECTIONS } from './docs/docs-section.ts';
import { EXPORT_PRESETS } from './export/export-choices.ts';
import { mediaPrefs } from './media-state.ts';
import { mediaOnFs, mediaReload, mediaShow } from './media-view.ts';
import { buildMediaPricesPane, MPRICE_GROUPS } from './owner/owner-panes.ts';
import { MPRICE_UNIT } from './owner/price-table.ts';
import { AREAS, SKIN_ACTIONS, SKIN_STRENGTHS } from './photo/edit-prompts.ts';
import { FORMATS } from './photo/formats.ts';
import { photoState } from './photo/photo-state.ts';
import { maskSize, mediaFit, miniMap, toPicture, zoomedAt } from './photo/zoom-math.ts';

/**
 * The ratio and the quality come back in the test of edits, which expects an edit to take over the
 * format of its picture.
 */
const picture = (name: string) => ({
  name,
  path: `/lib/${name}`,
  mtimeMs: 1,
  meta: { kind: 'create', prompt: name, ratio: '3:4', quality: '1k' },
});
/**
 * `more` is spread last, so a `job` given there replaces the whole job, its prompt included.
 */
const jobOf = (name: string, more: object = {}) => ({
  path: `/jobs/${name}`,
  job: { prompt: name },
  quote: null,
  alts: [],
  ...more,
});

async function openPhoto(items: object[], methods: object = {}) {
  const listing = {
    ok: true,
    items,
    refs: [],
    jobs: [] as object[],
    spend: {},
    photo: { tools: {}, models: [] as object[] },
  };
  // Succeeds at once and makes no file. Of its arguments the tests read the first as the id of the
  // run, the third as the request, and the fourth for the path of an agent's job.
  const mediaRun = vi.fn(async (..._args: unknown[]) => ({ ok: true, files: [], errors: [] }));
  // A fresh copy each time, so the view can't hold on to objects that a test changes later. The
  // copy is taken at the call: a picture pushed into the `items` that were passed in shows in the
  // next list.
  const mediaList = async () => structuredClone(listing);
  const { col, write, listeners } = openStudioPage({
    mediaRun,
    mediaList,
    mediaQuote: async () => ({ ok: false }),
    onMediaProgress: () => () => {},
    ...methods,
  });
  const studio = (await openStudio(col, null, 'media')) as StudioState;
  // The section's code is loaded at its first opening, hence the long limit.
  await vi.waitUntil(() => one('.photo-canvas'), 20_000);
  // `Object.assign` returns the listing, which is truthy, so the reload follows and its promise is
  // what a test awaits.
  const change = (patch: object) => Object.assign(listing, patch) && mediaReload(studio);
  return { studio, mediaRun, change, write, listeners };
}

// Two ways by which a studio comes back: the whole root is reported, or only the folder above the
// studio. Neither names a folder of the photo section, which couldn't list any while access was
// off.
test.each([
  ['its project was off', { root: STUDIO, all: true as const }],
  ['its folder was away', { root: '/', dirs: ['/shop/Студия'] }],
])('a section that was opened while %s fills itself when that is back', async (_, change) => {
  const listing = {
    ok: true,
    items: [picture('a.png')],
    refs: [],
    jobs: [],
    spend: {},
    photo: { tools: {} },
  };
  const mediaList = vi.fn(async (): Promise<object> => ({ ok: false, error: 'Access is off' }));
  const { studio } = await openPhoto([], { mediaList });
  expect(document.body.textContent).toContain('Access is off');
  mediaList.mockResolvedValue(listing);
  // True means that the view has taken the change as its own. The reload comes after the pause, so
  // the items are polled for.
  expect(mediaOnFs(studio, change)).toBe(true);
  await vi.waitFor(() => expect(photoState(studio).items).toHaveLength(1));
  expect(document.body.textContent).not.toContain('Access is off');
});

test('the first document of a chat shows in place of the empty photos, unless a picture is being described', async () => {
  const { studio, write, listeners } = await openPhoto([]);
  const shown = () => one('.media-body').className;
  // The view asks for the documents as long as no section has been chosen, so a further call shows
  // that the change has got through the pause.
  const studioList = vi.spyOn(window.sundrel, 'studioList');
  const add = async (name: string) => {
    write(name, 'Text');
    const { length } = studioList.mock.calls;
    listeners.forEach((listen) => void listen({ root: '/shop', dirs: [STUDIO] }));
    await vi.waitUntil(() => studioList.mock.calls.length > length);
  };
  // A begun description makes the photo section touched, and the first document must then leave it
  // in place.
  type('A bakery');
  await add('plan.md');
  // Gives the view time to move before the check; otherwise the check could pass simply by being
  // early.
  await mediaReload(studio);
  expect(shown()).toContain('is-photo');
  // With the field empty the section is untouched again, and the next document may take over. Both
  // documents are then listed, as the earlier one was only not shown.
  type('');
  await add('article.md');
  await expect.poll(shown).toContain('is-docs');
  await expect.poll(() => document.querySelectorAll('.doc-tile').length).toBe(2);
});

/**
 * Setting `value` from a script fires no event, so `input` is sent by hand for the view to take
 * the words. The same focus key serves the field for a new picture and the one for a change.
 */
function type(text: string): HTMLInputElement {
  const field = Object.assign(one<HTMLInputElement>('[data-focus="request"]'), { value: text });
  field.dispatchEvent(new Event('input'));
  return field;
}

test('a photo that is too large to be read whole is shown by its large copy', async () => {
  await openPhoto([picture('huge.png')], {
    readFile: async () => ({ ok: false }),
    // The two addresses differ, so the final one proves that the large copy was asked for and not
    // the tile's.
    mediaThumb: async (_path: string, full?: boolean) => ({ url: full ? 'data:,large' : 'data:,tile' }),
  });
  await expect.poll(() => one<HTMLImageElement>('.photo-img')?.src).toBe('data:,large');
});

test('an own photo is called by its name, though it was there before that', async () => {
  // Listed first without a caption. Path and time stay the same when the caption arrives, so
  // neither of them can tell the view that the tile needs a new name.
  const { meta: _none, ...photo } = picture('1798-1.png');
  const { change } = await openPhoto([photo]);
  await change({ items: [{ ...photo, meta: { kind: 'import', title: 'IMG_204' } }] });
  expect(one('.photo-tile').title).toBe('IMG_204');
});

// The number stands at the end of the file's name, here before a possible addition in brackets.
// The list arrives as 2, 3, a picture of another group, 1, and still has to be shown as 1, 2, 3
// and the other one.
test('a variant has the number that its file has, whichever came first and whichever is left', async () => {
  const made = (name: string, group: string) => {
    const { meta, ...file } = picture(name);
    return { ...file, meta: { ...meta, group } };
  };
  const [first, second, third] = [
    made('20261231-231420-a3c1-1.jpg', 'bread'),
    made('20261231-231418-40b7-2.jpg', 'bread'),
    made('20261231-231419-f572-3 (Claude).jpg', 'bread'),
  ];
  const { change } = await openPhoto([second, third, made('20261231-231419-0aa0-1.jpg', 'cake'), first]);
  const tiles = () => [...document.querySelectorAll<HTMLElement>('.photo-tile')];
  const shown = () => [one('.is-variants').textContent, ...tiles().map(({ title }) => title)];
  const cake = '20261231-231419-0aa0-1.jpg';
  expect(shown()).toEqual(['Variant 1 of 3', first.name, second.name, third.name, cake]);
  // Variant 3 is chosen and then variant 2 disappears. Two files are left, yet the label stays "3
  // of 3", because it goes by the numbers in the names and not by a count of tiles.
  tiles()[2]?.click();
  await change({ items: [third, first] });
  expect(shown()).toEqual(['Variant 3 of 3', first.name, third.name]);
});

test("an agent's job runs once, and leaves the person's description, caret and focus alone", async () => {
  const { mediaRun, change } = await openPhoto([picture('a.png')]);
  press('New');
  // Positions 2 to 6 select the word "blue", so a lost selection shows as well as lost words.
  type('A blue vase').setSelectionRange(2, 6);
  // This job has a permit and no `auto`: it appears as a card with its prompt and doesn't start by
  // itself.
  await change({ jobs: [jobOf('dear', { permit: 'p', job: { prompt: 'Ten cats', title: 'A free try' } })] });
  expect(one('.job-text div').textContent).toBe('Ten cats');
  expect(document.activeElement).toMatchObject({ value: 'A blue vase', selectionStart: 2, selectionEnd: 6 });
  // From here on the focus is in the chat, and the repaints that follow must not fetch it back.
  one('.input').focus();
  // The first job has been rewritten under the same path, and its card has to follow. The second
  // runs by itself with the very words that the person has typed, which must not empty the field.
  await change({ jobs: [jobOf('dear', { why: 'Rewritten' }), jobOf('A blue vase', { auto: true })] });
  await vi.waitUntil(() => one('.photo-start'));
  // The list still holds the job that has run. Reading it again must not start it a second time.
  await change({});
  expect([mediaRun.mock.calls.length, document.activeElement?.className]).toEqual([1, 'input']);
  expect([one<HTMLInputElement>('.media-area').value, one('.job-text div').textContent]).toEqual([
    'A blue vase',
    'Rewritten',
  ]);
  await change({ jobs: [] });
  expect(textsOf('.job')).toEqual([]);
});

test("an agent's order that lacks a key waits on a card, and is run from there", async () => {
  const { mediaRun, change } = await openPhoto([]);
  // Fails once for want of a key; later calls get the usual success.
  mediaRun.mockResolvedValueOnce({ ok: false, noKey: true, error: 'No key' } as never);
  await change({ jobs: [jobOf('cover', { auto: true })] });
  await vi.waitUntil(() => one('.job .primary'));
  // The job is still marked `auto`, but having been tried it now waits for the person, so a new
  // list doesn't repeat it.
  await change({});
  expect(mediaRun).toHaveBeenCalledOnce();
  press('Do it');
  // The path goes along with the run, so the outcome can be told to the agent as that of its own
  // job.
  expect(mediaRun.mock.lastCall?.[3]).toMatchObject({ jobPath: '/jobs/cover' });
  expect(mediaRun).toHaveBeenCalledTimes(2);
});

test('Media first opens with what the chat has made, and then where the person has gone', async () => {
  const { write, col } = openStudioPage();
  // A page belongs to Development, and nothing is stored yet, so the view opens there and not with
  // the photos.
  write('garden.html', '<h1>Garden</h1>');
  const studio = (await openStudio(col, null, 'media')) as StudioState;
  const shown = () =>
    [...document.querySelectorAll('.sections button')]
      .filter(({ ariaSelected }) => ariaSelected === 'true')
      .map(({ textContent }) => textContent);
  await expect.poll(shown).toEqual(['Development']);
  // This is a choice, and it is stored. From now on it outweighs the page, though that is still
  // the last thing the chat has made.
  await mediaShow(studio, 'docs');
  await openStudio(col, `${STUDIO}/garden.html`);
  await openStudio(col, null, 'media');
  await expect.poll(shown).toEqual(['Documents']);
});

test('Media opens in a separate window as before, but a section that is chosen from a document stays beside it', async () => {
  // Returning null keeps a real window from opening; that it was asked for is all the test needs.
  // The spy is taken off again even if the test fails.
  const opening = vi.spyOn(window, 'open').mockReturnValue(null);
  onTestFinished(() => opening.mockRestore());
  const { write, col } = openStudioPage();
  localStorage.setItem('vnt.detachWin', '{"media":true}');
  write('garden.html', '<h1>Garden</h1>');
  const studio = (await openStudio(col, `${STUDIO}/garden.html`)) as StudioState;
  // The stage is already open with a document, so it isn't new and must not move to a window of
  // its own, whatever is stored.
  await mediaShow(studio, 'dev');
  expect(opening).not.toHaveBeenCalled();
  // After the closing the next opening makes a new stage, and there the stored wish counts.
  closePlanWindow(studio.stage);
  await openStudio(col, null, 'media');
  expect(opening).toHaveBeenCalled();
});

test('a new document stands among the others while its agent still works', async () => {
  const { listeners, write, col } = openStudioPage();
  const studio = (await openStudio(col, null, 'media')) as StudioState;
  await mediaShow(studio, 'docs');
  const change = (name: string) => {
    write(name, '# Report');
    for (const listen of listeners) listen({ root: '/shop', dirs: [STUDIO] } as never);
  };
  // A page is no entry for Documents. The section names it in a note with the way to it, so the
  // person doesn't look for it in vain.
  change('garden.html');
  await expect.poll(() => textsOf('.media-note button')).toEqual(['“garden” is under “Development”']);
  // The report belongs here and gets its tile without the section being opened again.
  change('report.md');
  await expect.poll(() => textsOf('.doc-tile b')).toEqual(['report']);
});

test('two houses of one name are told apart by their files', async () => {
  // Two titles are the same while their files differ. Only those two get the file name added;
  // "Sauna" is clear without it.
  const names = [
    ['New house', 'Home'],
    ['From Anna', 'Home'],
    ['Sauna', 'Sauna'],
  ];
  const docs = names.map(([name, title]) => ({
    ...{ name: `${name}.arch.json`, path: `${STUDIO}/${name}.arch.json`, title },
    ...{ kind: 'arch', mtimeMs: 1 },
  }));
  const { col } = openStudioPage({ studioList: async () => ({ ok: true, docs }) });
  const studio = (await openStudio(col, null, 'media')) as StudioState;
  await mediaShow(studio, 'arch');
  await expect
    .poll(() => textsOf('.doc-tile .side-note'))
    .toEqual(['House · New house', 'House · From Anna', 'House']);
});

test('Development shows the page that was open last, at first the one with which the site begins, and at once a new one', async () => {
  const { write, col, listeners } = openStudioPage();
  // The page named index is neither the first nor the last to be written, so showing it can't be
  // an effect of the order.
  for (const name of ['garden', 'index', 'calls']) write(`${name}.html`, `<h1>${name}</h1>`);
  const studio = (await openStudio(col, null, 'media')) as StudioState;
  const shown = () => textsOf('.docs-head h2');
  await mediaShow(studio, 'dev');
  await expect.poll(shown).toEqual(['index.html']);
  // Done twice, because the document from which the person comes is used once and then dropped. In
  // the second round "garden" has to win again over "calls", which was the last page open in the
  // section.
  for (let time = 0; time < 2; time += 1) {
    await openStudio(col, `${STUDIO}/garden.html`);
    await mediaShow(studio, 'dev');
    await expect.poll(shown).toEqual(['garden.html']);
    press('calls.html');
    await expect.poll(shown).toEqual(['calls.html']);
  }
  // A page that has just been written is shown at once, but it doesn't hold the view: the person
  // can go straight back to another.
  write('bread.html', '<h1>Bread</h1>');
  for (const listen of listeners) listen({ root: '/shop', dirs: [STUDIO] } as never);
  await expect.poll(shown).toEqual(['bread.html']);
  press('calls.html');
  await expect.poll(shown).toEqual(['calls.html']);
});

test('the word of a publishing that failed goes when the person publishes again', async () => {
  const { write, col } = openStudioPage({ ownServerPublish: async () => ({ ok: false, error: 'reach' }) });
  write('fair.html', '<h1>Fair</h1>');
  const studio = (await openStudio(col, null, 'media')) as StudioState;
  await mediaShow(studio, 'dev');
  press('Publish');
  await expect.poll(() => textsOf('.toast')).toEqual([expect.stringContaining("server doesn't answer")]);
  press('Publish');
  // Checked without waiting: the old word has to go at the press, not only when the second answer
  // arrives.
  expect(textsOf('.toast')).toEqual([]);
});

test('who publishes again reads which page the site opens with, and then what is left to do there', async () => {
  // One answer with three things to tell: another start page than the one in the studio, a page
  // left on the server, and a picture that is missing.
  const ends = { count: 3, start: 'Columns.html', left: ['Old.html'], missing: ['rose.jpg'] };
  const { write, col } = openStudioPage({
    ownServerPublish: async () => ({ ok: true, url: 'https://garden.example', page: '', ...ends }),
  });
  write('garden.html', '<h1>My garden</h1>');
  const studio = (await openStudio(col, null, 'media')) as StudioState;
  await mediaShow(studio, 'dev');
  press('Publish');
  // The last one lies on top.
  const words = ['still online: Old.html', 'lacks rose.jpg', 'opens with the page "Columns"'];
  await expect.poll(() => textsOf('.toast')).toEqual(words.map((word) => expect.stringContaining(word)));
  // Whoever looked away still finds it there.
  const published = /^Published at .+ · https:\/\/garden\.example$/;
  // The messages pass, but the note of the publishing stays in the view, with the address. Notices
  // that are hidden don't count.
  expect(textsOf('.notice:not([hidden])')).toEqual([expect.stringMatching(published)]);
});

test('only the pages that the person was asked about are agreed to', async () => {
  // Taken from the front, one for each call. The server first objects to pages lying beside, then
  // to a folder that another studio holds; the third call gets a plain failure, which ends the
  // questions.
  const answers = [
    { error: 'beside', pages: ['b.html', 'c.html'] },
    { error: 'taken', studio: STUDIO },
  ];
  const ownServerPublish = vi.fn(async (..._args: unknown[]) => ({ ok: false, ...answers.shift() }));
  const { write, col } = openStudioPage({ ownServerPublish });
  write('a.html', '<h1>A</h1>');
  const studio = (await openStudio(col, null, 'media')) as StudioState;
  await mediaShow(studio, 'dev');
  press('Publish');
  // The question opens after the answer, so the press is repeated until its button is there.
  await vi.waitFor(() => press('Publish all'));
  await vi.waitFor(() => press('Replace'));
  const agreed = ['b.html', 'c.html'];
  // What follows the first two arguments is the consent: the pages agreed to, and whether others
  // may be replaced. It grows by one answer at a time, and agreeing to the pages doesn't yet agree
  // to the replacing.
  await expect
    .poll(() => ownServerPublish.mock.calls.map((args) => args.slice(2)))
    .toEqual([
      [[], false],
      [agreed, false],
      [agreed, true],
    ]);
});

// When the start page is the only one named, the question is about the start. With a second page
// the question turns to the files beside it and lists only "b.html", as the start page has been
// named already.
test.each([
  [['a.html'], /^Publish with this start page\?The site opens with the page "a"\. .*\.CancelPublish$/],
  [
    ['a.html', 'b.html'],
    /^Publish these files, too\?The site opens with the page "a"\..*\s+Nothing .* with it: b\.html\. /,
  ],
])('before a site is sent, the person reads which page it opens with: %j', async (pages, words) => {
  const beside = { ok: false, error: 'beside', pages, start: 'a.html' };
  const { write, col } = openStudioPage({ ownServerPublish: async () => beside });
  write('a.html', '<h1>A</h1>');
  const studio = (await openStudio(col, null, 'media')) as StudioState;
  await mediaShow(studio, 'dev');
  press('Publish');
  await expect.poll(() => textsOf('.modal')).toEqual([expect.stringMatching(words)]);
});

test('whose pages would be replaced is said by the name of the chat in the list, or else by the Studio folder', async () => {
  // The path has a part above the project, which the question leaves out: it says
  // "Pottery/Студия/Codex", without "/home".
  const folder = '/home/Pottery/Студия/Codex';
  const taken = { ok: false, error: 'taken', studio: folder };
  const { write, col } = openStudioPage({ ownServerPublish: async () => taken });
  write('a.html', '<h1>A</h1>');
  const studio = (await openStudio(col, null, 'media')) as StudioState;
  await mediaShow(studio, 'dev');
  const isAsked = (words: string) =>
    expect
      .poll(() => textsOf('.modal'))
      .toEqual([expect.stringContaining(`from ${words} are there already`)]);
  press('Publish');
  await isAsked('the Studio folder "Pottery/Студия/Codex"');
  press('Cancel');
  // Now a chat in the list has that very folder, and its title takes the place of the path.
  chatsOf('claude').push(Object.assign(newChatObject('claude', 2), { title: 'My courses', studio: folder }));
  await vi.waitFor(() => press('Publish'));
  await isAsked('the chat "My courses"');
});

test('a page whose edit could not be saved yet is not published without it', async () => {
  const ownServerPublish = vi.fn();
  const { write, col } = openStudioPage({ ownServerPublish });
  write('inn.html', '<h1>The inn</h1>');
  const studio = (await openStudio(col, null, 'media')) as StudioState;
  await mediaShow(studio, 'dev');
  // The text is newer than the file on the disk. Publishing would send the file, so it has to stop
  // and name the page whose edit is waiting.
  keepWaiting(`${STUDIO}/inn.html`, { text: '<h1>The new inn</h1>', mtimeMs: 1 });
  // The waiting texts are kept outside the page that a test builds, so without this the entry
  // would reach the tests that follow.
  onTestFinished(() => keepWaiting(`${STUDIO}/inn.html`));
  press('Publish');
  await expect.poll(() => textsOf('.toast')).toEqual([expect.stringContaining('the edit in "inn.html"')]);
  expect(ownServerPublish).not.toHaveBeenCalled();
});

test('a page that the agent has put beside the other files of the project is asked into the Studio', async () => {
  const { col } = openStudioPage();
  // The section learns of files made elsewhere from the steps in the chat, which carry the paths
  // they changed. This path lies in the project but not in the Studio folder.
  const step = Object.assign(document.createElement('div'), { _changedFiles: ['/shop/index.html'] });
  step.className = 'step';
  col.append(step);
  const studio = (await openStudio(col, null, 'media')) as StudioState;
  await mediaShow(studio, 'dev');
  expect(textsOf('.media-note')).toEqual([expect.stringContaining('“index.html” lies outside the Studio')]);
  press('Ask for it');
  // The button writes the request into a field and puts the focus there, so the person can still
  // change it.
  expect(document.activeElement).toMatchObject({
    value: expect.stringContaining('index.html into the Studio'),
  });
});

test("a page of another chat's studio is opened there, where it is published, and not asked out of it", async () => {
  const folder = '/shop/Студия/Museum';
  const page = `${folder}/history.html`;
  const doc = { path: page, name: 'history.html', kind: 'page', mtimeMs: 1 };
  const { col } = openStudioPage({
    // Answers by folder: the page is listed for the other chat's studio and is absent from the one
    // that is open.
    studioList: async (asked: string) => ({ ok: true, docs: asked === folder ? [doc] : [] }),
    readFile: async () => ({ ok: true, kind: 'text', truncated: false, content: '<p>Hi</p>', mtimeMs: 1 }),
  });
  // The chat's `studio` is the folder of the page. By that the section knows whose page it is,
  // names the chat and offers the way there instead of a request to move the file.
  const other = Object.assign(newChatObject('claude', 2), { title: 'Museum', studio: folder });
  chatsOf('claude').push(other);
  const step = Object.assign(document.createElement('div'), { _changedFiles: [page] });
  step.className = 'step';
  col.append(step);
  const studio = (await openStudio(col, null, 'media')) as StudioState;
  await mediaShow(studio, 'dev');
  expect(textsOf('.media-note')).toEqual([expect.stringContaining('Studio of the chat “Museum”')]);
  press('Open it there');
  // The first window now holds the other chat, and the page can be published there.
  await expect.poll(() => [cInst('claude-1').chat, textsOf('.dev-publish')]).toEqual([other, ['Publish']]);
  expect(textsOf('.media-main .pane-title')).toEqual(['history.html']);
});

// A wrong path can be put right only in the server's data, so the form opens by itself. When the
// server doesn't answer, the data may well be correct, and the form is offered by a button on the
// message.
test.each([
  ['dir', 'Check its path'],
  ['reach', "server doesn't answer"],
])("a publishing that fails with %s leads to the server's data", async (error, why) => {
  const { write, col } = openStudioPage({
    ownServerPublish: async () => ({ ok: false, error }),
    ownServerStatus: async () => ({ ok: true, cfg: null, pub: '', unfinished: [], online: {} }),
    ownServerKey: async () => ({ ok: true, pub: 'key' }),
  });
  write('fair.html', '<h1>Fair</h1>');
  const studio = (await openStudio(col, null, 'media')) as StudioState;
  await mediaShow(studio, 'dev');
  press('Publish');
  if (error === 'reach') await vi.waitFor(() => press('Server data'));
  await expect.poll(() => textsOf('.own-server')).toEqual([expect.stringContaining(why)]);
});

test('a request that is begun for the agent unfolds the chat in whose field it stands', async () => {
  const { col } = openStudioPage();
  const studio = (await openStudio(col, null, 'media')) as StudioState;
  await mediaShow(studio, 'arch');
  // Folds the chat away. The request is about to be written into its field, which nobody would see
  // unless the chat came back.
  one('.media-wide').click();
  expect(studio.stage.classList).toContain('studio-wide');
  press('House');
  expect(studio.stage.classList).not.toContain('studio-wide');
  expect(document.activeElement).toMatchObject({ value: expect.stringContaining('Design a house') });
});

test('the film shows the chat that another section has put away, and that section does as it did before', async () => {
  // The video section needs its start before it can be opened; the list that fails keeps real
  // projects out of the test.
  startVideo();
  const { col } = openStudioPage({ videoList: async () => ({ ok: false }) });
  const studio = (await openStudio(col, null, 'media')) as StudioState;
  await mediaShow(studio, 'arch');
  // Pressed only if needed, since the button is a switch and a second press would bring the chat
  // back.
  if (!studio.wide) one('.media-wide').click();
  await mediaShow(studio, 'video');
  await vi.waitUntil(() => one('[data-focus="side-ai"]'));
  const side = (name: string) => one(`[data-focus="side-${name}"]`);
  if (side('ai').ariaPressed === 'false') side('ai').click();
  // In the film the chat is one of the panes at the side. Choosing it unfolds the chat, though the
  // section before had folded it.
  expect([side('ai').ariaPressed, studio.wide]).toEqual(['true', false]);
  // Another pane takes the place of the chat, which counts as folded again.
  side('props').click();
  expect(studio.wide).toBe(true);
  // Leaves the film with the chat open, so the wide view found in the next section can only be
  // that section's own.
  side('ai').click();
  await mediaShow(studio, 'arch');
  expect(studio.wide).toBe(true);
});

// The film has one button that covers the chat and another that opens it. In the other section a
// single switch does both, so the mark has to sit on the same button that was pressed.
test.each([
  ['video', '[data-focus="side-props"]', '[data-focus="side-ai"]'],
  ['arch', '.media-wide', '.media-wide'],
] as const)(
  'in the section %s a covered chat in which the agent waits is marked where it opens',
  async (section, covers, opens) => {
    startVideo();
    const { col } = openStudioPage({ videoList: async () => ({ ok: false }) });
    const studio = (await openStudio(col, null, 'media')) as StudioState;
    await mediaShow(studio, section);
    await vi.waitUntil(() => one(opens));
    if (!studio.wide) one(covers).click();
    // The mark is looked for twice, as a class for the eye and as a line at the end of the title
    // for those who read or hear it.
    const marked = () => [
      one(opens).matches('.asks'),
      one(opens).title.endsWith('\nClaude is waiting for you'),
    ];
    // A card with this class in the chat's column is the sign that the agent waits; nothing else
    // is told to the view.
    const card = document.createElement('div');
    card.className = 'perm-card';
    col.querySelector('.composer-row')?.prepend(card);
    await expect.poll(marked).toEqual([true, true]);
    one(opens).click();
    // Opening and covering repaint the mark at once. Only the card's coming and going is noticed
    // with a delay, and so is polled for.
    expect(marked()).toEqual([false, false]);
    one(covers).click();
    expect(marked()).toEqual([true, true]);
    card.remove();
    await expect.poll(marked).toEqual([false, false]);
  },
);

test('a new design system is asked for though the list came while its code was loading', async () => {
  let hasCome = false;
  // Loading lasts until `hasCome`: `waitUntil` tries again while its result is false, and then
  // resolves to the sheet itself.
  addStudioKind('design', { load: () => vi.waitUntil(() => hasCome && designSheet) });
  // The table of kinds is shared by the tests, so the slow entry has to be taken out again.
  onTestFinished(() => void studioKinds.delete('design'));
  const { col } = openStudioPage();
  const studio = (await openStudio(col, null, 'media')) as StudioState;
  await mediaShow(studio, 'design');
  press('+ New system');
  // A list arriving between the press and the end of loading repaints the section. The wish for a
  // new system has to survive that.
  await mediaReload(studio);
  hasCome = true;
  await vi.waitUntil(() => one('.ds-new'));
});

test('a description outlives the closed window, and what was ordered from it still shows as running', async () => {
  // Holds the end of the latest run, so the test decides when the order is over.
  let finish = (_answer: object) => {};
  const mediaRun = () => new Promise((resolve) => (finish = resolve));
  const { studio } = await openPhoto([], { mediaRun });
  const reopen = async () => {
    for (const stage of planStages()) closePlanWindow(stage);
    await openStudio(studio.col, null, 'media');
    // Waits for something inside the canvas. The empty canvas is there earlier, before the section
    // has painted the list.
    await vi.waitUntil(() => one('.photo-canvas > *'));
  };
  const request = () => one<HTMLTextAreaElement>('[data-focus="request"]')?.value;
  type('A blue vase');
  await reopen();
  expect(request()).toBe('A blue vase');
  press('Create');
  await reopen();
  // While the order runs its words are not in a field, and the new window shows the run with its
  // button to stop it.
  expect([request(), textsOf('.photo-run .btn')]).toEqual([undefined, ['Stop']]);
  finish({ ok: false, error: 'No key' });
  await vi.waitUntil(() => one('.photo-start'));
  await reopen();
  // The order failed before this last closing, so its words have to be both returned to the field
  // and kept for the next window.
  expect(request()).toBe('A blue vase');
});

test('a photo that comes in while the person describes the next picture leaves the field alone', async () => {
  let finish = (_answer: object) => {};
  // The array itself is handed on and grows below, so the next list holds the imported picture.
  const items = [picture('old.png')];
  await openPhoto(items, {
    mediaImport: () => new Promise((resolve) => (finish = resolve)),
  });
  press('Own photo');
  // The import is still running when the person turns to a new picture. Its end must not show the
  // photo in place of the field.
  press('New');
  type('A brass');
  items.push(picture('own.png'));
  finish({ ok: true, files: [picture('own.png').path], refused: [] });
  // The count of pictures shows that the new list has arrived; only then does the check of the
  // field mean anything.
  await expect.poll(() => textsOf('.photo-made')[0]).toContain('2');
  expect(one<HTMLTextAreaElement>('[data-focus="request"]')?.value).toBe('A brass');
});

test("a photo that comes in isn't put under the change that is being described for another picture", async () => {
  const items = [picture('old.png')];
  const { studio } = await openPhoto(items, {
    mediaImport: async () => {
      items.push(picture('own.png'));
      return { ok: true, files: [picture('own.png').path], refused: [] };
    },
  });
  const photo = photoState(studio);
  // Set directly, in place of the presses that would lead there: a change of hair colour is being
  // described for the old picture.
  photo.ask = { area: 'hair', part: 'colour', label: 'Hair', text: 'Red' };
  press('Own photo');
  await expect.poll(() => textsOf('.photo-made')[0]).toContain('2');
  // The imported photo doesn't become the current one, as the words would then be applied to the
  // wrong picture.
  expect([photo.cur, photo.ask.text]).toEqual([picture('old.png').path, 'Red']);
});

test('an order leaves the field free for the next one, and its words come back there when it fails', async () => {
  // One entry for each order, in the order of the presses, so that each can be ended by itself.
  const ends: ((answer: object) => void)[] = [];
  await openPhoto([], { mediaRun: () => new Promise((resolve) => ends.push(resolve)) });
  const words = () => one<HTMLTextAreaElement>('[data-focus="request"]').value;
  type('A blue vase');
  press('Create');
  press('New');
  expect(words()).toBe('');
  type('A red cup');
  // The failed order's words find the field taken by the next description, so they wait and only
  // the message names them.
  ends[0]?.({ ok: false, error: 'No connection' });
  await expect.poll(() => textsOf('.toast-text')).toEqual(['A blue vase: No connection']);
  expect(words()).toBe('A red cup');
  press('Create');
  press('New');
  // The field has become free by the second order, and the waiting words come back into it.
  expect(words()).toBe('A blue vase');
  ends[1]?.({ ok: true, files: [], errors: [] });
  await vi.waitUntil(() => !one('.photo-run'));
});

test('words that wait for a free field are gone from there once their price is agreed to', async () => {
  const ends: ((answer: object) => void)[] = [];
  await openPhoto([], { mediaRun: () => new Promise((resolve) => ends.push(resolve)) });
  type('A blue vase');
  press('Create');
  press('New');
  type('A red cup');
  // No failure but a question about the price, and so a card with its permit appears. Meanwhile
  // the words wait behind "A red cup".
  ends[0]?.({ ok: false, needConfirm: true, quote: { each: 1, total: 1, count: 1 }, permit: 'p' });
  await vi.waitUntil(() => one('.job.asks'));
  // Agreeing sends the same order as a second run, which is the one that `ends[1]` completes.
  press('Do it');
  ends[1]?.({ ok: true, files: [], errors: [] });
  await vi.waitUntil(() => !one('.photo-run'));
  press('New');
  type('A red cup');
  press('Create');
  press('New');
  // An empty field proves that the vase was dropped when its order succeeded. Had its words still
  // been waiting, they would stand here now that the field is free.
  expect(one<HTMLTextAreaElement>('[data-focus="request"]').value).toBe('');
  ends[2]?.({ ok: true, files: [], errors: [] });
  await vi.waitUntil(() => !one('.photo-run'));
});

test('both descriptions are there in the next window when the first one fails after the studio was closed', async () => {
  const ends: ((answer: object) => void)[] = [];
  const mediaRun = () => new Promise((resolve) => ends.push(resolve));
  const { studio } = await openPhoto([], { mediaRun });
  type('A blue vase');
  press('Create');
  press('New');
  type('A red cup');
  // Closed while one order runs and another description is half written, so neither is on screen
  // when the failure arrives.
  closePlanWindow(studio.stage);
  ends[0]?.({ ok: false, error: 'No connection' });
  await vi.waitUntil(() => one('.toast-warn'));
  await openStudio(studio.col, null, 'media');
  const words = () => one<HTMLTextAreaElement>('[data-focus="request"]')?.value;
  // What was being written comes first. The failed order's words keep waiting until that has been
  // sent, as they would in an open window.
  await expect.poll(words).toBe('A red cup');
  press('Create');
  press('New');
  expect(words()).toBe('A blue vase');
  ends[1]?.({ ok: true, files: [], errors: [] });
  await vi.waitUntil(() => !one('.photo-run'));
});

test('an order that fails is over in every window on its studio', async () => {
  let finish = (_answer: object) => {};
  const { studio } = await openPhoto([], { mediaRun: () => new Promise((resolve) => (finish = resolve)) });
  type('A blue vase');
  press('Create');
  // A second window is made from a copy of the first one's column. It needs its own instance id,
  // while both hold the same chat and therefore work on the same studio.
  const second = studio.col.cloneNode(true) as HTMLElement;
  second.dataset.instanceId = 'claude-2';
  studio.col.after(second);
  cInst('claude-2').chat = cInst('claude-1').chat;
  const other = await openStudio(second, null, 'media');
  const isRunning = () => other?.stage.querySelector('.photo-run') != null;
  await expect.poll(isRunning).toBe(true);
  finish({ ok: false, error: 'No key' });
  // The answer goes to the window that gave the order. The other one learns of the end only by
  // being reloaded.
  await expect.poll(isRunning).toBe(false);
});

test('an order that is tried again is no longer said to have failed', async () => {
  // Holds a single failure. Once that is taken, `pop` gives undefined and the run succeeds.
  const answers: object[] = [{ ok: false, error: 'No connection' }];
  await openPhoto([], { mediaRun: async () => answers.pop() ?? { ok: true, files: [], errors: [] } });
  const order = () => {
    type('A blue vase');
    press('Create');
  };
  order();
  await expect.poll(() => textsOf('.toast-text')).toEqual(['A blue vase: No connection']);
  order();
  // The message about the first attempt has to go, or it would seem to speak of the second.
  await expect.poll(() => textsOf('.toast-text')).toEqual([]);
});

test("an agent's free job leaves alone the picture and the request that the person is busy with", async () => {
  let tell = (_event: object) => {};
  let finish = (_answer: object) => {};
  const mediaRun = vi.fn((..._args: unknown[]) => new Promise((resolve) => (finish = resolve)));
  // Keeps the view's listener, so the test can report progress as the service would.
  const onMediaProgress = (listen: typeof tell) => {
    tell = listen;
    return () => {};
  };
  const { studio, change } = await openPhoto([picture('a.png')], { mediaRun, onMediaProgress });
  press('Face');
  press('Lips');
  type('darker');
  await change({ jobs: [jobOf('free', { auto: true })], items: ['a.png', 'new.png'].map(picture) });
  // The id is the one the view gave to its run; an event with another id couldn't be matched with
  // it.
  tell({ id: mediaRun.mock.lastCall?.[0], type: 'file', path: '/lib/new.png', done: 1, total: 1 });
  finish({ ok: true, files: ['/lib/new.png'], errors: [] });
  await vi.waitUntil(() => !one('.photo-run'));
  // Neither the finished file nor the end of the run may change what the person is working on: the
  // old picture stays current, with the words for its lips.
  expect([photoState(studio).cur, one<HTMLInputElement>('.photo-ask input').value]).toEqual([
    '/lib/a.png',
    'darker',
  ]);
});

test('more of a picture whose change was painted is not ordered: the paint is gone', async () => {
  const { meta, ...file } = picture('painted.png');
  // These opening words mark a change that was made with the brush. The caption keeps them and the
  // source, but not the painted area, so the same change can't be ordered again from it.
  const prompt = 'Edit only the area painted in red: a crust';
  await openPhoto([{ ...file, meta: { ...meta, prompt, source: 'a.png' } }]);
  const more = one<HTMLButtonElement>('[data-focus="more"]');
  expect([more.disabled, more.title]).toEqual([true, expect.stringContaining('paint it again')]);
});

test("an edit names its part and has the picture's own format; a deleted picture gives way to the newest", async () => {
  const { studio, mediaRun, change } = await openPhoto(['a.png', 'b.png', 'c.png'].map(picture));
  // The third picture is gone, and the edits below name `b.png` as their source, which shows what
  // has taken its place.
  await change({ items: ['a.png', 'b.png'].map(picture) });
  press('Face');
  press('Lips');
  type(' darker ');
  press('Do it');
  const sent = () => mediaRun.mock.lastCall?.[2];
  // The part is put in front of the words in both prompt and title, the spaces around them are
  // cut, and ratio and quality come from the picture's caption, not from the choices for new
  // pictures.
  expect(sent()).toMatchObject({
    prompt: 'Edit only the lips: darker',
    title: 'Lips: darker',
    source: 'b.png',
    ratio: '3:4',
    quality: '1k',
    count: 1,
    face: false,
  });
  // One run at a time for a picture's tools, so the waits below are needed before the next press.
  expect(one<HTMLButtonElement>('[data-focus="upscale"]').disabled).toBe(true);
  await vi.waitUntil(() => !one('.photo-run'));
  press('Skin');
  press('Strong');
  press('Remove shine');
  // The strength and the action are joined into one prompt, which also says what has to stay, such
  // as moles.
  expect(sent()).toMatchObject({
    prompt: expect.stringMatching(/skin, strongly: remove oily shine.*every mole/),
  });
  await vi.waitUntil(() => !one('.photo-run'));
  press('Fix');
  press('Try on');
  // A list that arrives meanwhile rebuilds the button under the menu.
  const dress = { ...picture('a.png'), meta: { kind: 'import', title: 'Dress' } };
  await change({ items: [dress, picture('b.png')] });
  press('Dress');
  // Compared whole and not in part: a fitting takes file names only, with no prompt, ratio or
  // count.
  expect(sent()).toEqual({ kind: 'tryon', source: 'b.png', garments: ['a.png'] });

  // Not awaited on purpose. The empty list arrives when Documents is already shown, so the photo
  // section must not take it in or paint its canvas there.
  const late = change({ items: [] });
  await mediaShow(studio, 'docs');
  await late;
  expect([photoState(studio).items.length, one('.photo-canvas')]).toEqual([2, null]);
});

test('no picture takes the place of one that the person threw away, and a word says where that is', async () => {
  const items = ['a.png', 'b.png'].map(picture);
  // Removes the last picture and agrees only if that is the path which was asked for, so a wrong
  // path would fail the test.
  const mediaTrash = async (_dir: string, path: string) => ({ ok: items.pop()?.path === path });
  const { studio, change } = await openPhoto(items, { mediaTrash });
  one('.photo-actions [aria-label="Move to the trash"]').click();
  await expect
    .poll(() => textsOf('.toast'))
    .toEqual(['The file is in the system’s trash, as b.png. Emptying that frees its space']);
  await vi.waitUntil(() => photoState(studio).items.length === 1);
  // The change on the disk is told as well.
  await change({});
  // Nothing is chosen in its place, not even after another list. A neighbour appearing under the
  // same button could be thrown away by a second press.
  expect([photoState(studio).cur, one('.photo-actions')]).toEqual([null, null]);
});

test("the words for a picture's change are gone only once it was made", async () => {
  const { mediaRun } = await openPhoto([picture('a.png')]);
  press('Face');
  press('Lips');
  type('darker');
  const words = () => one<HTMLInputElement>('.photo-ask input')?.value;
  // Three ways of not getting a picture: a failure, a question about the price, and a stop. After
  // each of them the words have to be there for another attempt.
  for (const answer of [{ error: 'No key' }, { needConfirm: true, permit: 'p' }, { stopped: true }]) {
    mediaRun.mockResolvedValueOnce({ ok: false, ...answer } as never);
    press('Do it');
    // The words go from the field at the press and come back with the answer, so both moments are
    // checked.
    expect(words()).toBeUndefined();
    await expect.poll(words).toBe('darker');
  }
  press('Do it');
  await vi.waitUntil(() => !one('.photo-run'));
  // Three attempts in vain and one that succeeded make four calls, and only the last has used up
  // the words.
  expect([mediaRun.mock.calls.length, words()]).toEqual([4, undefined]);
});

test('a painted place and the words for it wait on their picture while the person looks at another', async () => {
  const { studio } = await openPhoto([picture('a.png'), picture('b.png')]);
  const words = () => one<HTMLInputElement>('.photo-ask input')?.value;
  press('Brush');
  type('a lantern');
  // Kept for comparison: the painted area has to come back together with its words, as one without
  // the other makes no order.
  const { brush } = photoState(studio);
  one('[title="a.png"]').click();
  expect(words()).toBeUndefined();
  one('[title="b.png"]').click();
  expect([words(), photoState(studio).brush]).toEqual(['a lantern', brush]);
});

test('whatever spends at a press names its price before', async () => {
  const prices: Record<string, number> = { create: 0.1, upscale: 0.2, expand: 0.3, cutout: 0.4 };
  // Each kind has its own price, and a request with a mask costs 0.5 whatever its kind, so a title
  // or a label shows which request was priced.
  const mediaQuote = async (_dir: string, { kind = '', mask = '' }) => ({
    ok: true,
    total: mask ? 0.5 : prices[kind],
    count: 1,
  });
  await openPhoto([picture('a.png')], { mediaQuote });
  const tips = () =>
    ['more', 'upscale', 'expand', 'cutout'].map((name) => one(`[data-focus="${name}"]`)?.title);
  // The prices arrive one by one after the buttons have been painted.
  await vi.waitUntil(() => tips().every(Boolean));
  expect(tips()).toEqual(['≈ $0.10', '≈ $0.20', '≈ $0.30', '≈ $0.40']);
  press('Skin');
  await vi.waitUntil(() => one('.photo-skin')?.textContent?.includes('Remove shine≈ $0.10'));
  press('Brush');
  // The brush orders the same kind as "more", but with a mask, and so must show $0.50 and not
  // $0.10.
  await expect.poll(() => textsOf('.photo-ask .photo-price')).toEqual(['≈ $0.50']);
});

test('broken preferences and captions give the defaults, a model its own formats, and the counter its two levels', async () => {
  // The caption holds a number as its prompt and a word as its price. The section has to open with
  // it all the same.
  const { studio, change } = await openPhoto([{ ...picture('a.png'), meta: { prompt: 7, price: 'dear' } }]);
  localStorage.setItem(
    'vnt.mediaPrefs',
    JSON.stringify({ ratio: 5, count: '3', face: 0, section: 'x', model: 'm'.repeat(50) }),
  );
  expect(mediaPrefs()).toEqual({
    ratio: '9:16',
    quality: '2k',
    count: 2,
    face: true,
    section: 'photo',
    model: 'm'.repeat(40),
  });
  await change({ photo: { models: [{ id: 'm', label: 'M', res: {}, ratios: ['3:4', '1:1'] }] } });
  press('Format');
  // The stored format falls back to 9:16, which this model doesn't offer, so 1:1 is taken. The
  // menu lists the model's two formats and no others.
  expect([studio.media?.ratio, textsOf('.media-menu .cut')]).toEqual(['1:1', ['Square 1:1', '3:4']]);
  const levels = [];
  // The shares are 69.67, 70 and 90 percent, and then a day without a limit, which has no level at
  // all.
  for (const [today, daily] of [
    [2.09, 3],
    [2.1, 3],
    [2.7, 3],
    [1, 0],
  ]) {
    await change({ spend: { owner: true, today, daily, threshold: 0 } });
    // The first two classes are fixed, so the third is the level, or undefined if there is none.
    levels.push(one('.media-spend').classList[2]);
  }
  expect(levels).toEqual([undefined, 'warn', 'high', undefined]);
  // The menu has followed every repaint. One whose button is gone closes.
  expect([textsOf('.media-menu .cut'), studio.mediaMenu?.anchor.isConnected]).toEqual([
    ['Square 1:1', '3:4'],
    true,
  ]);
  press('Model');
  expect(textsOf('.model-drawer b')).toEqual(['M ✓']);
  // Without models the button for them isn't painted, and its open menu has nothing left to hang
  // from.
  await change({ photo: { models: [] } });
  expect(one('.media-menu')).toBeNull();
});

test('zooming holds the point under the pointer and ends at 400 %', () => {
  const [size, canvas, at] = [
    { w: 4096, h: 2304 },
    { w: 1072, h: 800 },
    { x: 300, y: 400 },
  ];
  const fit = mediaFit(size, canvas);
  // A scale of 9 is asked for and 4 is the most that is given. The point under the pointer has to
  // be the same spot of the picture before and after.
  const near = zoomedAt(fit, 9, at);
  // At a scale of 0.25 the picture is 1024 px wide in a canvas of 1072, which leaves 48 px free;
  // the width decides here, as the height would allow more.
  expect([fit.scale, near.scale, toPicture(near, at)]).toEqual([0.25, 4, toPicture(fit, at)]);
  // The small map is 112 wide, and 112 × 2304 / 4096 makes it 63 high. At a scale of 4 the canvas
  // shows 1072 / 4 = 268 pixels of the picture's width, which gives the frame its share.
  expect(miniMap(size, canvas, near)).toMatchObject({
    size: { w: 112, h: 63 },
    rect: { w: (112 * 268) / 4096 },
  });
  // The longer side of a mask is at most 1536: 4096 by 2304 becomes 1536 by 864, with the same
  // proportions. A smaller picture keeps its size.
  expect([maskSize(size), maskSize(canvas)]).toEqual([{ w: 1536, h: 864 }, canvas]);
});

test('the agent hears of its last ten jobs, of new prices once, and where the attachments went', async () => {
  const guide = { photo: ['seedream $0.09'], song: [], voice: [], video: [] };
  const take = (file: string) => async () => ({ ok: true, files: [file] });
  const { chat, col } = openStudioPage({
    mediaGuide: async () => guide,
    mediaImport: take('/lib/1.png'),
    soundImport: take('/lib/2.mp3'),
    // Refuses by the name, so one of the two clips fails and must be missing from what the agent
    // is told.
    videoImport: async (_dir: string, [path = '']: string[]) => ({
      ok: !path.includes('refused'),
      files: ['/lib/3.mp4'],
    }),
  });
  mediaJobNote({ col, folder: STUDIO }, { jobPath: '/jobs/left.json' }, { ok: false, stopped: true });
  expect(await mediaSendQuotes(chat, true)).toEqual([expect.stringContaining('left.json — stopped')]);
  // Eleven jobs, of which the last ten are kept, so the list begins with number 1. The final one
  // is neither stopped nor given a reason, and is told as an unknown error.
  for (let n = 0; n <= 10; n += 1)
    mediaJobNote({ col, folder: STUDIO }, { jobPath: `/jobs/${n}.json` }, { ok: false, stopped: n < 10 });
  // The agent didn't order it.
  mediaJobNote({ col, folder: STUDIO }, { jobPath: '/jobs/x.own.json' }, { ok: true, files: ['own.png'] });
  mediaPricesChanged();
  // The notes come first and the prices after them. The call that follows gets an empty list,
  // since both are told once.
  const [notes = '', prices] = await mediaSendQuotes(chat, false);
  expect(notes.split('\n').slice(1)).toMatchObject({
    length: 10,
    0: '- 1.json — stopped by the user',
    9: '- 10.json — failed: unknown error',
  });
  expect([prices, await mediaSendQuotes(chat, false)]).toEqual([
    expect.stringContaining('\n  seedream $0.09'),
    [],
  ]);

  // Capital endings count as well. The PDF is no medium, the refused clip wasn't taken in, and the
  // attachment of plain text has no file, so three lines are left.
  const atts = ['a.PNG', 'b.pdf', 'memo.m4a', 'refused.mp4', '00001.MTS'].map(
    (name) => ({ name, kind: 'file', path: `/up/${name}` }) as const,
  );
  const told = await studioTakeAtts(STUDIO, [...atts, { name: 'd.png', kind: 'text', content: '' } as never]);
  expect(told.split('\n').slice(1)).toEqual([
    '- «a.PNG» → `/lib/1.png`',
    '- «memo.m4a» → `/lib/2.mp3`',
    '- «00001.MTS» → `/lib/3.mp4`',
  ]);
});

test("the owner's table prices by the provider that serves, and only an accepted markup counts", async () => {
  setCurrentLang('en');
  const row = { group: 'models', name: 'M', unit: 'img', am: 0.03 } as const;
  const photo: PriceTableRow[] = [
    { ...row, cond: { res: '1k' }, ws: 0.045, via: 'wavespeed' },
    { ...row, cond: {}, ws: null, via: '' },
  ];
  // The answer is good for any markup but 5. The table itself stays the same; only the factor
  // applied to it changes.
  const mediaPrices = async (patch?: { photo: number }) => ({
    ok: patch?.photo !== 5,
    muls: [1, 2, 5],
    markup: { photo: 2, ...patch },
    table: { photo },
  });
  openStudioPage({ mediaPrices, mediaLimits: async () => null });
  document.body.append((await buildMediaPricesPane()) ?? '');
  // The first row is served at 0.045, so that price is doubled to $0.09, and $0.045 remains above
  // the cost; the lower price of the other provider plays no part. The second row has nobody to
  // serve it and shows dashes.
  expect(textsOf('td')).toEqual([
    ...['M', '1K · a picture', '$0.045', '$0.03', 'WaveSpeed', '$0.09', '9 credits', '$0.045'],
    ...['', 'a picture', '—', '$0.03', 'off', '—', '—', '—'],
  ]);
  const changed = vi.fn();
  window.addEventListener('media-markup', changed);
  press('×4');
  press('No markup');
  await expect.poll(() => textsOf('td')[5]).toBe('$0.045');
  // Two presses, but one event: a markup that was refused is announced to nobody.
  expect(changed).toHaveBeenCalledOnce();
});

test('every composed key has its words in three languages', () => {
  const asks = Object.values(DOC_SECTIONS).flatMap((section) => section.asks);
  // These keys are put together at run time from a prefix and a name, so a search for the whole
  // key finds nothing and a missing text would show only on the screen. Whoever adds a name to one
  // of these lists learns of it here. The empty prefix is for formats, which hold their whole key,
  // if they have one.
  const families: Record<string, readonly string[]> = {
    'mstudio.m.': Object.keys(photos.models),
    'mstudio.q.': QUALITIES,
    'mstudio.act.': TOOL_KINDS,
    'mstudio.area.': Object.keys(AREAS),
    'mstudio.part.': Object.values(AREAS).flatMap(Object.keys),
    'mstudio.skin.': Object.keys({ ...SKIN_ACTIONS, ...SKIN_STRENGTHS }),
    '': FORMATS.flatMap(({ key }) => key ?? []),
    'mexport.p.': EXPORT_PRESETS,
    'mexport.f.': Object.values(EXPORT_FORMATS).flat(),
    'mexport.fit.': EXPORT_FITS,
    'mexport.q.': EXPORT_QUALITY,
    'mprices.': [...MPRICE_GROUPS, ...Object.values(MPRICE_UNIT)],
    ...Object.fromEntries(['title', 'empty'].map((name) => [`mdoc.${name}.`, Object.keys(DOC_SECTIONS)])),
    ...Object.fromEntries(['ask', 'prompt'].map((name) => [`mdoc.${name}.`, asks])),
    ...Object.fromEntries(
      ['kind', 'kindd', 'prompt'].map((name) => [`dev.${name}.`, Object.keys(DEV_KINDS)]),
    ),
  };
  const keys = Object.entries(families).flatMap(([family, names]) => names.map((name) => family + name));
  // A key that isn't in the dictionary counts as having no languages and is listed too, so a
  // failure names each key that lacks words.
  expect(keys.filter((key) => Object.keys(STRINGS[key] ?? {}).length < 3)).toEqual([]);
});
