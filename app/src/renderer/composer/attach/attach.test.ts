// @vitest-environment happy-dom
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { AttachmentRecord } from '../../../shared/channels/files.ts';
import { fileBlocks } from '../../../shared/compose-core.ts';
import { el } from '../../base/el.ts';
import { sendInColumn } from '../../send/composer.ts';
import { bringUnsentBack, putUnsentAway } from '../../send/unsent-text.ts';
import { offer } from '../../state/calls/index.ts';
import { newChatObject } from '../../state/chat-record.ts';
import { DRAG_DIR_TYPE, DRAG_PATH_TYPE, PLAN_DRAG_TYPE } from '../../state/drag-types.ts';
import { projects } from '../../state/projects.ts';
import { cInst, xInst } from '../../state/windows.ts';
import { addUserBubble } from '../../windows/user-bubble.ts';
import { open, press, settled, startBar, texts } from '../testing/bar.ts';
import { addAttachments, pickAttachments } from './take-attachments.ts';

/**
 * The path ends like the name, and refusalOf tests the ending of the path: '/up/c.svg' fits
 * neither list of picture formats, '/up/a.PNG' fits both, since the test ignores case.
 */
const picture = (name: string): AttachmentRecord => ({ name, kind: 'image', path: `/up/${name}` });
/**
 * No path is set, so isSameFile compares such a record by name and content. The tags in the
 * content must show up as plain characters when a chip opens it.
 */
const text = (name: string): AttachmentRecord => ({
  name,
  kind: 'text',
  content: '<b>x</b>',
  truncated: true,
});
/**
 * The mix leads through refusalOf's cases: pictures by their ending, a file, a document that could
 * not be read and a text. No name is part of another, because the test below looks for names with
 * includes.
 */
const FILES: AttachmentRecord[] = [
  ...['a.PNG', 'b.webp', 'c.svg'].map(picture),
  { name: 'd.zip', kind: 'file', path: '/up/d.zip' },
  { name: 'e.pdf', kind: 'doc-error', error: 'It is a scan' },
  text('f.txt'),
];

beforeEach(() =>
  startBar({
    // Knows a single path, without line numbers. For any other, recordsOfPath gives an empty list,
    // which becomes the word that nothing could be attached.
    resolveFile: async (path: string) =>
      path === 'src/a.ts' ? { ok: true, path: '/p/src/a.ts' } : { ok: false },
    // The record is named by the whole path that was asked for, '/p/src/a.ts', while the tests of
    // dropped files expect just 'a.ts' on the chip.
    attachPaths: async ([path = '']: string[]) => [text(path)],
  }),
);

// An agent with a queue keeps d.zip as a file. Claude also keeps b.webp, which addAttachments
// turns from a picture into a file; Codex and gpt take PNG and JPEG alone. The svg and the scan
// are refused in each row.
test.each([
  ['claude', '', 'a.PNG b.webp d.zip f.txt'],
  ['codex', '', 'a.PNG d.zip f.txt'],
  ['gpt', '', 'a.PNG f.txt'],
  ['deepseek', '', 'a.PNG b.webp f.txt'],
  ['deepseek', 'blind', 'f.txt'],
  ['ollama', '', 'a.PNG b.webp f.txt'],
])('%s %s takes %s and names each file that it refuses', async (agent, model, kept) => {
  localStorage.setItem(`${agent}:model`, model);
  const col = await open(agent);
  await addAttachments(col, FILES);
  expect(texts(col, '.att-label').join(' ')).toBe(kept);
  const said = texts(document, '.toast').join();
  // Keeps the files for which “named in the toast” equals “attached”, which means both or neither.
  // Empty therefore proves that each file ended in exactly one place: for gpt, b.webp is named and
  // not kept, a.PNG kept and not named.
  expect(FILES.filter(({ name }) => said.includes(name) === kept.includes(name))).toEqual([]);
  expect(said).toContain(model ? 'can’t see pictures' : 'It is a scan');
  // What the model can't see is no way out of a refused table either.
  if (model) expect(said).toContain('reads only text, PDF and DOCX');
});

// On “folder” the model has commands, so a refused record that has a path goes along as a text for
// them. On “plan” it has none, and the same three files are refused.
test.each([
  ['folder', 'a.PNG book.xlsx d.zip scan.pdf long.csv'],
  ['plan', 'a.PNG long.csv'],
])('a model by key that may “%s” takes %s', async (level, kept) => {
  projects.push({ path: '/p', enabled: true });
  // The list is shared by the tests of this module, so it is emptied even when an expectation
  // fails.
  onTestFinished(() => void projects.splice(0));
  localStorage.setItem('deepseek:level', level);
  const col = await open('deepseek');
  await addAttachments(col, [
    picture('a.PNG'),
    { name: 'book.xlsx', kind: 'file', path: '/up/book.xlsx', content: 'June 7', truncated: false },
    { name: 'd.zip', kind: 'file', path: '/up/d.zip' },
    { name: 'scan.pdf', kind: 'doc-error', error: 'It is a scan', path: '/up/scan.pdf' },
    { ...text('long.csv'), path: '/up/long.csv' },
  ]);
  expect(texts(col, '.att-label').join(' ')).toBe(kept);
  const told = fileBlocks(xInst(col.dataset.instanceId ?? '').attachments).join('\n');
  // Collects the paths from the sentence that tells the model where a file lies. long.csv has a
  // path too, but it was accepted as a text, and no such sentence is expected for it.
  const places = [...told.matchAll(/itself lies at (\S+), for your commands/g)].map(([, path]) => path);
  expect(places.join(' ')).toBe(level === 'plan' ? '' : '/up/book.xlsx /up/d.zip /up/scan.pdf');
  // Holds on both levels by different ways: on “plan” it is the reason of a refusal, on “folder”
  // the note that the model itself reads nothing of scan.pdf.
  expect(texts(document, '.toast').join()).toContain('It is a scan');
  // By its commands it reads on.
  await settled();
  expect(texts(col, '.att-chip .side-note')).toEqual(level === 'plan' ? ['only the beginning'] : []);
});

test('a message that is sent anew in other words keeps its files and quotes', async () => {
  const col = await open('claude');
  // Of a short text the chat keeps no file.
  const files = [
    picture('logo.png'),
    ...['a.txt', 'b.txt'].map((name) => ({ ...text(name), content: name, path: '' })),
  ];
  const feed = col.querySelector<HTMLElement>('.agent-history') as HTMLElement;
  // The files and the quote are given to the bubble alone. Whatever the composer holds after the
  // press must have come from there.
  const row = addUserBubble(feed, 'Use our letterhead', files, [{ text: 'Dear members' }]);
  row.querySelector('.bubble')?.dispatchEvent(new Event('pointerover'));
  const input = col.querySelector('.input') as HTMLTextAreaElement;
  input.value = 'Write to the council';
  // The second press finds the field already replaced. It must neither double the files nor take
  // the place of the words that the toast can bring back.
  for (const _ of ['once', 'and by mistake again'])
    await press(row, '[title="Edit and send as a new message"]');
  expect(input.value).toBe('Use our letterhead');
  await press(document, '.toast .btn');
  // The button of the toast restores the typed words and closes the toast; the files and the quote
  // that came with the press stay.
  expect([input.value, texts(document, '.toast')]).toEqual(['Write to the council', []]);
  expect(texts(col, '.composer .att-label')).toEqual(['logo.png', 'a.txt', 'b.txt', 'Dear members']);
});

// The dialog returns the photo as kind “file”. Claude's queue takes it so; for Codex asPicture
// turns it into an error that points to “File”; gpt fails on the ending; a blind model is refused
// before the ending is looked at.
test.each([
  ['claude', '', 'photo.HEIC', ''],
  ['codex', '', '', 'only PNG, JPEG go as a picture. Add the rest with “File”'],
  ['gpt', '', '', 'only PNG, JPEG will do'],
  ['deepseek', 'blind', '', 'this model can’t see pictures'],
])(
  '%s %s: a photo of an iPhone, chosen as a picture, is attached or named',
  async (agent, model, kept, said) => {
    localStorage.setItem(`${agent}:model`, model);
    const name = 'photo.HEIC';
    Object.assign(window.sundrel, { attachFile: async () => [{ name, kind: 'file', path: `/up/${name}` }] });
    const col = await open(agent);
    await pickAttachments(col, 'image');
    expect(texts(col, '.att-label').join()).toBe(kept);
    expect(texts(document, '.toast').join()).toBe(said && `“${name}” was not attached: ${said}`);
  },
);

test('files that could not be asked for or taken over leave the reason', async () => {
  // Rejects only when called, so each way of asking gets an error of its own. recordsOrWord tells
  // it and gives undefined, not an empty list, which is why no second toast about a failed drop
  // follows.
  const fails = () => Promise.reject(new Error('The disk is gone'));
  Object.assign(window.sundrel, { attachFile: fails, attachPaths: fails });
  const col = await open('codex');
  await pickAttachments(col, 'image');
  expect(texts(document, '.toast')).toEqual(['The disk is gone']);
  // Both errors read the same, so the first toast has to go before the second can prove anything.
  document.querySelector('.toast')?.remove();
  await drag('drop', col, { [DRAG_PATH_TYPE]: 'src/a.ts' });
  expect(texts(document, '.toast')).toEqual(['The disk is gone']);
});

test('a file that is dropped twice is attached once, another of the same name beside it', async () => {
  const col = await open('codex');
  const file = (path: string): AttachmentRecord => ({ name: 'bank.csv', kind: 'file', path });
  // By path: the second '/a/bank.csv' is skipped, while '/b/bank.csv' is a different file in spite
  // of its name.
  for (const path of ['/a/bank.csv', '/a/bank.csv', '/b/bank.csv']) await addAttachments(col, [file(path)]);
  // Both come in one call: each record is compared with the list as it grows, not just with what
  // was attached before.
  await addAttachments(col, [text('f.txt'), text('f.txt')]);
  // The copies lie at different paths, but sourceOf prefers the source, which is the same for
  // both.
  for (const path of ['/copies/1.pdf', '/copies/2.pdf'])
    await addAttachments(col, [{ name: 'lease.pdf', kind: 'file', path, source: '/outside/lease.pdf 1' }]);
  expect(texts(col, '.att-label')).toEqual(['bank.csv', 'bank.csv', 'f.txt', 'lease.pdf']);
});

test('Claude gets every picture in a form that its queue carries, and no more files than that takes', async () => {
  const col = await open('claude');
  // Nine records: three pictures, then d to i as texts. The webp and the GIF become files, the
  // texts d to h fill the eight places, and i is refused.
  await addAttachments(
    col,
    ['a.png', 'b.webp', 'c.GIF', ...'defghi']
      .map(picture)
      .map((file, at) => (at < 3 ? file : text(file.name))),
  );
  const { attachments } = cInst(col.dataset.instanceId);
  expect(attachments.map(({ kind }) => kind)).toEqual(['image', 'file', 'file', ...Array(5).fill('text')]);
  expect(texts(document, '.toast')).toEqual([expect.stringContaining('no more than 8')]);
  document.querySelector('.toast')?.remove();
  // The window is full, so the five texts share one reason: three are named and 5 - 3 = 2 are
  // counted. The folder keeps its own reason, because refusalOf is asked before the limit.
  await addAttachments(col, [
    ...[...'12345'].map(text),
    { name: 'Album', kind: 'doc-error', error: 'A folder' },
  ]);
  expect(texts(document, '.toast')).toEqual([
    '1, 2, 3 and 2 more were not attached: one message takes no more than 8 attachments\n“Album” was not attached: A folder',
  ]);
});

test('a chip opens its file, and the send button follows the chips', async () => {
  const openFileViewer = vi.fn();
  // Stands in for the viewer of files on disk. Only the chip with a path is expected to reach it;
  // b.txt has none and shows its content in the page.
  offer({ openFileViewer });
  const col = await open('claude');
  await addAttachments(col, [picture('a.png'), text('b.txt'), text('c.txt')]);
  await press(col, '.att-label', 'a.png');
  expect(openFileViewer.mock.calls[0]?.[0]).toMatchObject({ path: '/up/a.png' });
  await press(col, '.att-label', 'b.txt');
  expect(texts(document, '.viewer-text')[0]).toMatch(/^<b>x<\/b>\s+… The file is longer/);
  // Takes the middle chip, to show that the cross removes its own file and not the first or the
  // last.
  await press(col, '.att-chip:nth-child(2) .att-x');
  const isOff = () => col.querySelector<HTMLButtonElement>('.send')?.disabled;
  expect([texts(col, '.att-label'), isOff()]).toEqual([['a.png', 'c.txt'], false]);
  // Each round presses the first cross that is left. With no chip and no words the row goes away
  // and the button is off.
  for (const _ of 'ac') await press(col, '.att-x');
  expect([col.querySelector('.attach-row'), isOff()]).toEqual([null, true]);
});

/**
 * Sends a made-up drag event and tells whether the page took it, that is, prevented the default.
 * The data object is written to by setData, so a caller who passes the same object on from
 * dragstart to drop carries along what startDrag stored. The types are read from its keys anew for
 * each event.
 */
async function drag(type: string, target: Element | null, data: Record<string, string>): Promise<boolean> {
  const dataTransfer = {
    types: Object.keys(data),
    files: [],
    getData: (kind: string) => data[kind] ?? '',
    setData: (kind: string, value: string) => Object.assign(data, { [kind]: value }),
  };
  // It has to bubble, since the listeners sit on the document, and to be cancelable, or
  // defaultPrevented would stay false.
  const event = Object.assign(new Event(type, { bubbles: true, cancelable: true }), { dataTransfer });
  target?.dispatchEvent(event);
  await settled();
  return event.defaultPrevented;
}

test('a dragged file chip becomes an attachment of the window under the pointer alone', async () => {
  const [first, second] = [await open('codex'), await open('codex', 2)];
  const chip = first.appendChild(el('span', 'md-file'));
  // withoutLines must cut this down to 'src/a.ts', the one path that resolveFile knows here.
  chip.title = 'src/a.ts:12,40-44';
  const data = { 'text/plain': 'a.ts' };
  await drag('dragstart', chip, data);
  // The pointer passes over both windows, so the mark has to leave the first when it reaches the
  // second.
  for (const col of [first, second]) await drag('dragover', col.querySelector('.input'), data);
  expect([...document.querySelectorAll('.drop-ready')]).toEqual([second]);
  await drag('drop', second, data);
  expect([texts(first, '.att-label'), texts(second, '.att-label')]).toEqual([[], ['a.ts']]);
  // The data also holds 'text/plain', but take looks at the path first, so no words land in the
  // field.
  expect([second.querySelector('textarea')?.value, document.querySelector('.drop-ready')]).toEqual([
    '',
    null,
  ]);
  await drag('drop', second, { [DRAG_PATH_TYPE]: '/etc/passwd' });
  expect(texts(document, '.toast')).toEqual([expect.stringContaining('Could not attach')]);
});

test.each([
  ['a screenshot', '', ['clipboard.png']],
  ['cells with their picture', '4\t5', []],
])('%s, pasted into the field', async (_what, words, attached) => {
  // The three bytes of 'png' give slice(0) and with it the picture; a longer array would give
  // none.
  const attachPasted = async (bytes: Uint8Array) => [picture('clipboard.png')].slice(bytes.length - 3);
  Object.assign(window.sundrel, { attachPasted });
  const col = await open('claude');
  // The picture is there in both cases; only the words decide whether pictureAlone finds it.
  const clipboardData = {
    files: [new File(['png'], 'image.png', { type: 'image/png' })],
    getData: () => words,
  };
  const paste = Object.assign(new Event('paste', { bubbles: true, cancelable: true }), { clipboardData });
  col.querySelector('.input')?.dispatchEvent(paste);
  await settled();
  // Words are the field's own to take.
  expect([texts(col, '.att-label'), paste.defaultPrevented]).toEqual([attached, !words]);
});

test('a message waits for the file that was dropped on it', async () => {
  // Does nothing until attachPaths has been called and put the resolver of its promise here.
  // Calling it earlier would leave the drop waiting for good.
  let finish = (_records: AttachmentRecord[]) => {};
  const attachPaths = () =>
    new Promise((resolve) => {
      finish = resolve;
    });
  Object.assign(window.sundrel, { attachPaths });
  const col = await open('deepseek');
  const input = col.querySelector('textarea') as HTMLTextAreaElement;
  input.value = 'What does it say?';
  await drag('drop', col, { [DRAG_PATH_TYPE]: 'src/a.ts' });
  expect(document.activeElement).toBe(col.querySelector('textarea'));
  sendInColumn(col);
  expect([input.value, texts(document, '.toast')]).toEqual([
    'What does it say?',
    [expect.stringContaining('still being read')],
  ]);
  // The note comes 400 ms after the drop, so it is polled for.
  await expect.poll(() => texts(col, '.attach-wait')).toEqual(['Adding the files…']);
  finish([text('a.ts')]);
  await settled();
  // With the last file done the count is back at 0, which removes both the note and the class.
  expect([texts(col, '.att-label, .attach-wait'), col.className]).toEqual([
    ['a.ts'],
    expect.not.stringContaining('attaching'),
  ]);
});

test('files are told to be coming once the dialog that asks for them has closed', async () => {
  let finish = (_records: AttachmentRecord[]) => {};
  const attachFile = () =>
    new Promise((resolve) => {
      finish = resolve;
    });
  Object.assign(window.sundrel, { attachFile });
  const col = await open('claude');
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  // Not awaited yet: it ends only after finish has been called below.
  const picking = pickAttachments(col, 'file');
  // Longer than the delay of 400 ms, yet nothing may show: the delay starts only when the window
  // gets the focus back.
  vi.advanceTimersByTime(1000);
  const before = texts(col, '.attach-wait');
  window.dispatchEvent(new Event('focus'));
  vi.advanceTimersByTime(1000);
  expect([before, texts(col, '.attach-wait')]).toEqual([[], ['Adding the files…']]);
  finish([text('a.ts')]);
  await picking;
  expect(texts(col, '.attach-wait')).toEqual([]);
});

test('a file that took long to read goes with the chat that it was dropped on, not with the one open by then', async () => {
  let finish = (_records: AttachmentRecord[]) => {};
  const attachPaths = () =>
    new Promise((resolve) => {
      finish = resolve;
    });
  Object.assign(window.sundrel, { attachPaths });
  const col = await open('codex');
  // The unsent message is put away while the old chat is still set, and fetched once the new one
  // is. In another order it would be filed under the wrong chat.
  const show = (id?: string) => {
    putUnsentAway(col);
    xInst('codex-1').chat = id ? { ...newChatObject('codex', 1), id } : null;
    bringUnsentBack(col);
  };
  await drag('drop', col, { [DRAG_PATH_TYPE]: 'src/a.ts' });
  // Changes the chat while the file is still being read. takeRecords noted its visit before
  // waiting, so the record is written to the chat of the drop.
  show('other');
  finish([text('a.ts')]);
  await settled();
  expect(texts(col, '.att-label')).toEqual([]);
  show();
  expect(texts(col, '.att-label')).toEqual(['a.ts']);
});

test('a folder goes into the field, a plan to the plan; a media window takes nothing', async () => {
  const planHandOff = vi.fn();
  offer({ planHandOff });
  const col = await open('claude');
  const input = col.querySelector('textarea') as HTMLTextAreaElement;
  // The two spaces at the end are cut before the folder is put on a line of its own.
  input.value = 'Look at  ';
  await drag('drop', col, { [DRAG_DIR_TYPE]: '/p/src' });
  // The plan's id goes before the text that comes with it, so the field stays as the folder left
  // it.
  await drag('drop', col, { [PLAN_DRAG_TYPE]: 'p1', 'text/plain': 'the plan' });
  expect([input.value, planHandOff.mock.calls]).toEqual(['Look at\n/p/src', [[col, 'p1']]]);
  // Not prevented: the page finds no window there that takes attachments, and the drop is left
  // alone.
  expect(await drag('drop', await open('fal'), { 'text/plain': 'words' })).toBe(false);
});
