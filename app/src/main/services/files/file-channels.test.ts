/*
 * Registers the file channels with stubbed dialogs, roots and window, then calls them through
 * `ask` on real files in a temporary folder. Before each test the folder, the channels and the
 * recorders `approved`, `told` and `kept` start anew, so what a test finds there is its own doing.
 * The stubs read `picked` and `isFull` at the moment they are called, so a test sets these before
 * it asks. Expected errors are built with the same `t` keys, which keeps the tests free of a
 * language's wording.
 */
import { EventEmitter } from 'node:events';
import fs, {
  existsSync,
  linkSync,
  lstatSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  truncateSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { syncBuiltinESMExports } from 'node:module';
import { basename, dirname, join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { filesBridge } from '../../../shared/channels/files.ts';
import { ATTS_MAX } from '../../../shared/channels/outbox.ts';
import { fileBlocks } from '../../../shared/compose-core.ts';
import { setCrashHold } from '../../core/crash-hold.ts';
import { t } from '../../core/i18n.ts';
import { markSilent } from '../../core/safe/silent-folders.ts';
import type { OpenDialogOptions } from '../../core/shell-types.ts';
import { giveToChat } from './chat-uploads.ts';
import { handleJob } from './documents/doc-job.ts';
import { ATTACH_MAX_FILES, register } from './file-channels.ts';
import { rememberProjects, textOfUpload } from './places.ts';
import { docxWith, pdfWith, xlsxWith } from './testing/documents.ts';

type Answer = (event: string, ...args: unknown[]) => unknown;

/** A worker in this very process. */
const fork = () => {
  // The result of `handleJob` comes back as a 'message' event, the way a child process would
  // answer. `kill` merely says yes, so a job under way runs on to its end.
  const worker = new EventEmitter();
  const send = async ({ fp, ext, maxChars }: { fp: string; ext: string; maxChars: number }) =>
    worker.emit('message', await handleJob({ fp, ext, maxChars, oldPath: '' }));
  return Object.assign(worker, { pid: 1, kill: () => true, send }) as never;
};

let dir: string;
/**
 * Filled by `approveRoot` and read by `isApprovedRoot`, so a folder approved by one call is known
 * to the next ones of the same test.
 */
let approved: string[];
/**
 * Makes `approveRoot` throw ENOSPC before it records the path.
 */
let isFull: boolean;
/** What the person picks in the next dialog. */
let picked: string[];
/** Where that dialog opened. */
let startedAt: string | undefined;
/**
 * The options of each message box, in the order they were shown.
 */
let told: { detail?: string }[];
/** What was written over, by its file. */
let kept: [path: string, text: string][];
let channels: Map<string, Answer>;
/**
 * Passes 'window' as the event, which is the one sender that `validateSender` lets through. What
 * the channel returns comes back untouched, a promise or a plain value.
 */
const ask = (method: keyof typeof filesBridge, ...args: unknown[]) =>
  channels.get(filesBridge[method].channel)?.('window', ...args);
const project = (...names: string[]) => join(dir, 'project', ...names);

beforeEach(() => {
  dir = tempFolder();
  for (const folder of ['project/sub', 'outside', 'data/design', 'documents'])
    mkdirSync(join(dir, folder), { recursive: true });
  // Puts the app's own data into the temporary folder too: uploads, kept old versions and the
  // design store are looked for below `data`.
  vi.stubEnv('VARNOLT_USER_DATA', join(dir, 'data'));
  [approved, picked, told, kept, channels] = [[], [], [], [], new Map()];
  isFull = false;
  const window = { isDestroyed: () => false, webContents: { send: () => {} } };
  // Serves as both `handle` and `on`, so `ask` reaches channels of either kind in one map.
  const handle = (channel: string, answer: (event: string, ...args: never[]) => unknown) =>
    channels.set(channel, answer as Answer);
  register<string, typeof window>(
    { handle, on: handle, validateSender: (event) => event === 'window' },
    {
      getMainWindow: () => window,
      dialog: {
        showOpenDialog: async (_window: unknown, options?: OpenDialogOptions) => {
          startedAt = options?.defaultPath;
          return { filePaths: picked };
        },
        showMessageBox: async (_window, options) => told.push(options),
      },
      workers: { fork, memoryMB: () => 0 },
      // Offers no fitted picture, and the tests below find the picture's own bytes in the copy.
      fitPicture: async () => undefined,
      getProjectDir: () => project(),
      getEnabledRoots: () => [project()],
      // Nobody creates `stick`, so it behaves like a disk that is not plugged in.
      getAwayRoots: () => [join(dir, 'stick')],
      getDocumentsDir: () => join(dir, 'documents'),
      approveRoot(path) {
        if (isFull) throw Object.assign(new Error(''), { code: 'ENOSPC' });
        approved.push(path);
      },
      isApprovedRoot: (path) => approved.includes(path),
      leadsElsewhere: () => false,
      // Each stylesheet has a namesake in the other folder, and any other file is alone with its
      // name.
      namedAlike: (path) =>
        path.endsWith('.css') ? [project('a/src/b.css'), project('c/src/b.css')] : [path],
      keepOld: (path, bytes) => kept.push([path, String(bytes)]),
    },
  );
});
afterEach(() => {
  // The hold is not part of the channels made for each test, so left on it would refuse the saves
  // of the next one.
  setCrashHold(false);
  vi.unstubAllEnvs();
});

test('a foreign sender gets nothing', async () => {
  // Goes over whatever has been registered, so a new channel is covered without being named here.
  // A refusal may be null, an empty list or an object with `ok: false`.
  const answers = [...channels.values()].map((answer) => answer('stranger', project('sub')));
  for (const answer of await Promise.all(answers)) {
    const isEmpty = answer === null || (Array.isArray(answer) && answer.length === 0);
    expect(isEmpty || (answer as { ok: boolean }).ok === false).toBe(true);
  }
  expect(approved).toEqual([]);
});

test('a file whose name others have is named with the folders that tell it from them', async () => {
  // The same file may be named from the project, with the project's folder in front, or
  // absolutely. Each answer pairs the path as it was given with a name that tells it apart. Both
  // files end in `src/b.css`, so the name has to reach back to `a` or `c`, while `d.ts` has no
  // namesake and is left out.
  const withProject = `${basename(project())}/a/src/b.css`;
  const paths = ['a/src/b.css', withProject, project('c/src/b.css'), 'a/src/d.ts'];
  expect(await ask('namesApart', paths, project())).toEqual([
    ['a/src/b.css', 'a/src/b.css'],
    [withProject, 'a/src/b.css'],
    [project('c/src/b.css'), 'c/src/b.css'],
  ]);
});

test('the working folder is listed when none is named, not when the name is impossible', async () => {
  expect(await ask('listDir')).toMatchObject({ ok: true, dir: project() });
  // A single name of 5,000 signs is longer than file systems take. The call has to fail then, and
  // not fall back to the working folder as it does without a name.
  expect(await ask('listDir', `/${'x'.repeat(5_000)}`)).toEqual({
    ok: false,
    error: t('main.files.projectOff'),
  });
});

// Path signs become spaces and the ends are trimmed, so `a/b:c` gives `a b c`; 100 signs are cut
// to 80. A name with nothing usable in it gives null, and no folder is made or approved.
test.each([
  ['  a/b:c\n ', 'a b c'],
  ['x'.repeat(100), 'x'.repeat(80)],
  ['taken', 'taken 2'],
  ['...', null],
  [' / ', null],
  [undefined, null],
])('a project named %j gets the folder %j', (name, folder) => {
  // Occupies the name for the third row, which therefore gets a number.
  mkdirSync(join(dir, 'documents', 'taken'));
  const made = ask('createProjectFolder', name) as string | null;
  expect(made && basename(made)).toBe(folder);
  expect(approved).toEqual(made ? [made] : []);
});

// The dialog climbs to the nearest folder that is still there: from `outside/gone/too/lost` it
// goes up three steps. Below a folder marked silent, or with no path at all, it opens in the
// current project.
test.each([
  ['outside/lost', 'outside'],
  ['outside/gone/too/lost', 'outside'],
  ['silent/lost', 'project'],
  [undefined, 'project'],
])('the dialog for the folder of a project that lay in %s opens in %s', async (lost, start) => {
  markSilent(join(dir, 'silent'));
  await ask('chooseProject', lost && join(dir, lost));
  expect(startedAt).toBe(join(dir, start));
});

test('a project that a full disk does not take is not added, and the person reads why', async () => {
  picked = [join(dir, 'outside')];
  isFull = true;
  // The failure does not reach the caller as an exception: it gets the same null as for no choice,
  // and the reason goes to the message box.
  expect(await ask('chooseProject')).toBe(null);
  expect(told).toMatchObject([{ message: t('main.files.notAdded'), detail: t('main.files.diskFull') }]);
});

test('only folders that the person chose are known to exist', async () => {
  const outside = join(dir, 'outside');
  // The folder does exist, but until it is approved the answer denies it, so asking reveals
  // nothing about the disk.
  expect(await ask('pathExists', outside)).toEqual({ ok: true, exists: false });
  picked = [outside];
  expect(await ask('pickFolder')).toBe(outside);
  // `pickFolder` just returns the path. It is `chooseProject` that approves it, and after that
  // `pathExists` tells the truth.
  expect(approved).toEqual([]);
  expect(await ask('chooseProject')).toBe(outside);
  expect(await ask('pathExists', outside)).toEqual({ ok: true, exists: true });
  writeFileSync(join(dir, 'file'), '');
  // A dropped file is no project, though it exists; a dropped folder is.
  expect(await ask('projectFromDrop', join(dir, 'file'))).toBe(null);
  expect(await ask('projectFromDrop', project('sub'))).toBe(project('sub'));
});

test('the viewer shows text, images and why it shows nothing', async () => {
  const put = (name: string, content: string | Buffer) => writeFileSync(project(name), content);
  // One letter above the limit. It counts letters here and not bytes, as each of these takes two.
  put('long.txt', 'я'.repeat(200_001));
  // The zero byte is the 1,000th here and the 1,001st in the next file. Only the first 1,000 bytes
  // decide whether a file is binary, so the next one is text.
  put('zero.txt', Buffer.concat([Buffer.alloc(999, 'a'), Buffer.alloc(1)]));
  put('late-zero.txt', Buffer.concat([Buffer.alloc(1000, 'a'), Buffer.alloc(1)]));
  put('dot.PNG', 'png');
  put('big.csv', 'Müller;12\n'.repeat(300_000));
  put('big.arch.json', '');
  // Grows the empty file to 3 MB without writing that much.
  truncateSync(project('big.arch.json'), 3 * 1024 * 1024);
  put('draft.eml', 'Subject: Cards\nContent-Transfer-Encoding: quoted-printable\n\nCan we =\ntalk?');
  put('ring list.vcf', 'BEGIN:VCARD\nTEL;TYPE=CELL:0512 44 72\nEND:VCARD');
  put('plain.eml', 'Subject: Cards\n\nCan we talk?');
  put('.env', 'KEY=1');
  // What counts is the file a link leads to, so a harmless name does not open a secret one.
  symlinkSync('.env', project('harmless.txt'));
  mkdirSync(project('.git'));
  put('.git/config', '');
  mkdirSync(project('.trash'));
  put('.trash/old.md', 'old');
  put('../outside/x', '');

  const view = (name: string) => ask('readFile', project(name));
  expect(await view('long.txt')).toMatchObject({
    kind: 'text',
    truncated: true,
    content: 'я'.repeat(200_000),
  });
  expect(await view('late-zero.txt')).toMatchObject({ kind: 'text', truncated: false });
  expect(await view('dot.PNG')).toMatchObject({ kind: 'image', dataUrl: 'data:image/png;base64,cG5n' });
  // The mail is plain text byte by byte, but its body is encoded, and that makes it binary for the
  // viewer. `plain.eml` has no such header and is shown.
  for (const name of ['zero.txt', 'draft.eml', 'ring list.vcf'])
    expect(await view(name)).toMatchObject({ kind: 'binary', note: t('main.files.binaryFile') });
  expect(await view('plain.eml')).toMatchObject({ kind: 'text' });
  // A line takes 11 bytes, as ü needs two. 200,000 bytes hold 18,181 whole lines, 199,991 bytes,
  // and the piece of a line after them is dropped.
  expect(await view('big.csv')).toMatchObject({
    truncated: true,
    content: 'Müller;12\n'.repeat(18_181),
  });
  expect(await view('big.arch.json')).toMatchObject({ kind: 'binary', note: t('main.files.tooBigView') });
  expect(await view('harmless.txt')).toMatchObject({ kind: 'binary', note: t('main.files.secretHidden') });
  expect(await view('.git/config')).toEqual({ ok: false, error: t('main.files.serviceFolder') });
  // Some programs for notes keep there what one deletes.
  expect(await view('.trash/old.md')).toMatchObject({ kind: 'text' });
  expect(await view('../outside/x')).toEqual({ ok: false, error: t('main.files.fileOutOfAccess') });
  // The person has switched that one off.
  rememberProjects([join(dir, 'outside')]);
  // The same file as before, with another reason: its folder is now a remembered project that is
  // not among the enabled ones.
  expect(await view('../outside/x')).toEqual({ ok: false, error: t('main.files.projectOff') });
  expect(await view('none')).toEqual({ ok: false, error: t('main.files.gone') });
  // What the system's bytes became on their way into a text names no file.
  expect(await view('\ufffd.txt')).toEqual({ ok: false, error: t('main.files.oldName') });
});

test('a page of a studio comes whole with its photos, up to 8 MB, and is saved whole', async () => {
  mkdirSync(project('Студия', 'Fair'), { recursive: true });
  const put = (name: string, bytes: number) => {
    const text = `<h1>Fair</h1><img src="data:image/jpeg;base64,${'A'.repeat(bytes)}"><p>The end`;
    writeFileSync(project(name), text);
    return text;
  };
  const view = (name: string) =>
    ask('readFile', project(name)) as Promise<{ content?: string; mtimeMs?: number }>;
  const page = join('Студия', 'Fair', 'fair.html');
  // Far beyond the usual cut, yet it comes whole because of the folder it lies in. `index.html` at
  // the top of the project is cut at a fraction of that size.
  const text = put(page, 5_000_000);
  const { content, mtimeMs } = await view(page);
  // Compared outside of `expect`, so a failure does not print millions of signs.
  expect(content === text).toBe(true);
  expect(await ask('writeFile', project(page), `${text}!`, mtimeMs)).toMatchObject({ ok: true });
  // The photo alone fills 8 MB, and the markup around it takes the page over the limit.
  put(page, 8 * 1024 * 1024);
  expect(await view(page)).toMatchObject({ kind: 'binary', note: t('main.files.tooBigPage') });
  put('index.html', 300_000);
  expect(await view('index.html')).toMatchObject({ truncated: true });
});

test('a save meets a change on the other side', async () => {
  const file = project('run.sh');
  // A script has to stay executable after a save, so the mode is checked along with the text.
  writeFileSync(file, 'old', { mode: 0o755 });
  const { mtimeMs } = (await ask('readFile', file)) as { mtimeMs: number };
  const saved = (await ask('writeFile', file, 'mine', mtimeMs)) as { mtimeMs: number };
  expect(saved).toEqual({ ok: true, mtimeMs: statSync(file).mtimeMs });
  expect(statSync(file).mode & 0o777).toBe(0o755);

  const conflict = { ok: false, conflict: true, error: t('main.files.writeConflict') };
  // One millisecond off is enough for a conflict, and the file keeps its text.
  expect(await ask('writeFile', file, 'again', saved.mtimeMs - 1)).toEqual(conflict);
  expect(readFileSync(file, 'utf8')).toBe('mine');
  expect(await ask('writeFile', file, 'over', null, true)).toMatchObject({ ok: true });
  // Only the forced save hands over what it replaces. The first one, made with the right time,
  // went over 'old' without a record.
  expect(kept).toEqual([[file, 'mine']]);
  rmSync(file);
  // A time was expected and the file is gone, which is a conflict too: the save must not bring
  // back what somebody has deleted.
  expect(await ask('writeFile', file, 'again', saved.mtimeMs)).toEqual(conflict);
  expect(existsSync(file)).toBe(false);
  // As on an unplugged disk: the words wait for it.
  const away = (path: string) => ({ ok: false, error: t('files.pathMissing', { path }) });
  // Here the folder itself is missing, so the answer names that folder and does not speak of a
  // conflict.
  expect(await ask('writeFile', project('away/run.sh'), 'again', saved.mtimeMs)).toEqual(
    away(project('away')),
  );
  const stick = join(dir, 'stick');
  expect(await ask('writeFile', join(stick, 'run.sh'), 'again', saved.mtimeMs)).toEqual(away(stick));
  expect(await ask('readFile', join(stick, 'run.sh'))).toEqual(away(stick));
  // The person has taken the project off the list.
  expect(await ask('writeFile', join(dir, 'former/run.sh'), 'again', saved.mtimeMs)).toEqual({
    ok: false,
    error: t('studio.projectOff'),
  });
});

test('a change that follows a save at once is not taken for the save', async () => {
  const file = project('notes.md');
  const { renameSync } = fs;
  // Plays another program that writes right after the save has put its file in place. The time is
  // set far ahead, so it differs from the save's own even where clocks are coarse.
  fs.renameSync = (from, to) => {
    renameSync(from, to);
    writeFileSync(to, 'theirs');
    utimesSync(to as string, 2_000_000_000, 2_000_000_000);
  };
  // Named imports of `node:fs` keep the old function until this call passes the replaced one on to
  // them. It is needed again after the original is put back, or the second save would be
  // overwritten as well.
  syncBuiltinESMExports();
  const saved = (await ask('writeFile', file, 'mine')) as { mtimeMs: number };
  fs.renameSync = renameSync;
  syncBuiltinESMExports();
  // The first save must answer with the time of its own bytes. Had it looked at the file after the
  // rename, it would have given the time of 'theirs', and this save would wipe that text out.
  expect(await ask('writeFile', file, 'mine again', saved.mtimeMs)).toMatchObject({ conflict: true });
  expect(readFileSync(file, 'utf8')).toBe('theirs');
});

test('an attached file opens although each chat has a name for it, and a stranger with two names does not', async () => {
  const sent = join(dir, 'data/uploads/claude/c1/beans.csv');
  mkdirSync(dirname(sent), { recursive: true });
  writeFileSync(sent, 'Sidamo\n');
  // A hard link gives the upload a second name, as when it belongs to more than one chat. Uploads
  // may have several names and still open.
  linkSync(sent, join(dir, 'data/uploads/beans.csv'));
  expect(await ask('readFile', sent)).toMatchObject({ content: 'Sidamo\n', attached: true });
  writeFileSync(project('one.md'), 'old');
  // In a project a second name is enough for the content to be withheld, as one name does not tell
  // where the other lies.
  linkSync(project('one.md'), project('two.md'));
  expect(await ask('readFile', project('one.md'))).toMatchObject({ kind: 'binary' });
});

test('a save goes through a link and spoils no foreign letters', async () => {
  writeFileSync(project('real.md'), 'old');
  symlinkSync('real.md', project('link.md'));
  expect(await ask('writeFile', project('link.md'), 'new')).toMatchObject({ ok: true });
  // The text goes to the file behind the link. A rename onto the link itself would have left a
  // plain file in its place and `real.md` unchanged.
  expect(lstatSync(project('link.md')).isSymbolicLink()).toBe(true);
  expect(readFileSync(project('real.md'), 'utf8')).toBe('new');

  // 0xd0 begins a letter of two bytes in UTF-8, and 0xd2 cannot be its second one, so these bytes
  // are no UTF-8.
  const koi8 = Buffer.from([0xd0, 0xd2, 0xc9]);
  writeFileSync(project('old.txt'), koi8);
  expect(await ask('readFile', project('old.txt'))).toMatchObject({ ok: true, kind: 'text' });
  expect(await ask('readFile', project('old.txt'))).toMatchObject({ notUtf8: true });
  const shown = async (bytes: Buffer) => {
    writeFileSync(project('export.csv'), bytes);
    return ask('readFile', project('export.csv'));
  };
  // "Дата;Ёж" as Russian office programs write it, and a UTF-8 text with one broken sign.
  expect(await shown(Buffer.from('c4e0f2e03ba8e6', 'hex'))).toMatchObject({ content: 'Дата;Ёж' });
  // The dash and the euro sign are single bytes that Windows-1252 has and Latin-1 does not.
  expect(await shown(Buffer.from('4dfc6c6c657220962039208020', 'hex'))).toMatchObject({
    content: 'Müller – 9 € ',
  });
  // One whole letter of two bytes, then the first half of another. The text stays UTF-8 and just
  // the broken half is replaced, rather than all of it being read in an older encoding.
  expect(await shown(Buffer.from('d0b4d0', 'hex'))).toMatchObject({ content: 'д\ufffd' });
  // A script has added a line of its own to what Excel saved.
  const grown = Buffer.concat([Buffer.from('Müller\r\n', 'latin1'), Buffer.from('Schäfer\r\n')]);
  // Each line is read in its own encoding: ü is one byte in the first, ä two in the second. A
  // single encoding for the whole file would spoil one of the names.
  expect(await shown(grown)).toMatchObject({ content: 'Müller\r\nSchäfer\r\n' });
  // What Excel calls "Unicode text"; a large one shows its beginning.
  const unicodeText = Buffer.from(`\ufeff${'Köln\t1\r\n'.repeat(200_000)}`, 'utf16le');
  // Both byte orders are tried. `swap16` works in place, so it gets a copy and leaves
  // `unicodeText` as it is.
  for (const bytes of [unicodeText, Buffer.from(unicodeText).swap16()])
    expect(await shown(bytes)).toMatchObject({
      content: expect.stringMatching(/^(Köln\t1\r\n)+Köln\t1\r\n?$/),
      truncated: true,
      notUtf8: true,
    });
  // The viewer has shown this file as text, but a save would write it anew as UTF-8, so it is
  // refused and the bytes stay.
  expect(await ask('writeFile', project('old.txt'), 'x')).toEqual({
    ok: false,
    error: t('main.files.notUtf8'),
  });
  expect(readFileSync(project('old.txt'))).toEqual(koi8);
});

test('the design store is saved, its neighbours are not, and a crash holds both', async () => {
  const design = join(dir, 'data', 'design', 'my.design.json');
  expect(await ask('writeFile', design, '{}')).toMatchObject({ ok: true });
  expect(await ask('writeFile', join(dir, 'data', 'storage.json'), '{}')).toMatchObject({ ok: false });
  // The link lies in the store and leads out of it, to a file that does not exist yet. A save
  // through it would create one there.
  symlinkSync(join(dir, 'outside', 'x'), join(dir, 'data', 'design', 'out'));
  expect(await ask('writeFile', join(dir, 'data', 'design', 'out'), '{}')).toMatchObject({ ok: false });
  setCrashHold(true);
  expect(await ask('writeFile', design, '[]')).toMatchObject({ ok: false });
  // The refused save has left the earlier text whole.
  expect(readFileSync(design, 'utf8')).toBe('{}');
});

test('attachments: a short text inside, the rest by its path, secrets named and left out', async () => {
  const png = Buffer.from('89504e470d0a1a0a0000000d', 'hex');
  const put = (name: string, content: string | Buffer) => {
    writeFileSync(project(name), content);
    return project(name);
  };
  // `put` runs first and makes the secret file; the link to it then bears the name of an ordinary
  // note.
  symlinkSync(put('.env', 'KEY=1'), project('notes.txt'));
  const outside = join(dir, 'outside', 'x.zip');
  writeFileSync(outside, 'zip');
  // 8,000 letters still go inside the message, and one more makes the file go by its path. The
  // last three are a link to a secret, a folder and a file outside the project.
  const paths = [
    put('a.md', 'я'.repeat(8000)),
    put('long.csv', 'я'.repeat(8001)),
    put('b.png', png),
    project('notes.txt'),
    project('sub'),
    outside,
  ];
  const records = (await ask('attachPaths', paths)) as { name: string; kind: string; path?: string }[];
  // The match demands the same length, so three of the six paths give no record at all.
  expect(records).toMatchObject([
    // The agent has to find it among others of its name.
    { name: 'project/a.md', kind: 'text', content: 'я'.repeat(8000), truncated: false },
    { name: 'long.csv', kind: 'file', path: project('long.csv') },
    { name: 'b.png', kind: 'image' },
  ]);
  expect(readFileSync(records[2]?.path ?? '')).toEqual(png);
  const pasted = (await ask('attachPasted', png)) as { kind: string; path: string }[];
  expect(pasted.map(({ kind, path }) => [kind, readFileSync(path)])).toEqual([['image', png]]);
  // An old version is to be put back as it was.
  const kept = join(dir, 'data/edit-backups/replaced/1798832073236_1_logo.png');
  mkdirSync(dirname(kept), { recursive: true });
  writeFileSync(kept, png);
  // The same bytes that became an image above are a plain file here, because of the folder they
  // lie in. The viewer still shows them as a picture.
  expect(await ask('attachPaths', [kept])).toMatchObject([{ name: basename(kept), kind: 'file' }]);
  expect(await ask('readFile', kept)).toMatchObject({ kind: 'image' });
  // A model by key gets the beginning, and its tools the whole.
  const [long] = (await ask('attachPaths', [project('long.csv')], { extractDocs: true })) as [
    { path: string },
  ];
  expect(long).toMatchObject({ kind: 'text', content: 'я'.repeat(8000), truncated: true });
  expect(readFileSync(long.path, 'utf8')).toBe('я'.repeat(8001));
  // The one message so far: the secret is named by its link, while the folder and the outside file
  // were left out silently.
  expect(told).toMatchObject([{ detail: 'notes.txt' }]);
  // What the person drops may lie outside the project, unlike a path given to `attachPaths`. A
  // folder gets a record with an error instead of vanishing.
  expect(await ask('attachDropped', [outside, project('sub')])).toMatchObject([
    { name: 'x.zip', kind: 'file' },
    { name: 'sub', kind: 'doc-error', error: t('main.doc.folder') },
  ]);

  // One byte above 100 MB, again without writing it all.
  truncateSync(outside, 100 * 1024 * 1024 + 1);
  expect(await ask('attachDropped', [outside])).toEqual([
    { name: 'x.zip', kind: 'doc-error', error: t('main.doc.overLimit', { mb: 100 }) },
  ]);

  const other = Buffer.concat([png, png]);
  writeFileSync(project('sub', 'b.png'), other);
  // Stops the clock, so two files of one name are attached at the very same moment. Their copies
  // must still get different names, or one would overwrite the other.
  const now = vi.spyOn(Date, 'now').mockReturnValue(1);
  const given = [project('b.png'), project('sub', 'b.png')].map((path) => ask('attachPaths', [path]));
  const copies = (await Promise.all(given)) as { path: string }[][];
  expect(copies.map(([copy]) => readFileSync(copy?.path ?? ''))).toEqual([png, other]);
  now.mockRestore();

  // Russian in the encoding of Windows.
  writeFileSync(project('cp1251.csv'), Buffer.from('cff0e8e2e5f2', 'hex'));
  const notUtf8 = (extractDocs: boolean) =>
    ask('attachPaths', [project('cp1251.csv')], { extractDocs }) as Promise<unknown>;
  expect(await notUtf8(false)).toMatchObject([{ kind: 'file', path: expect.stringContaining('cp1251.csv') }]);
  // A table's text is for the model, and the file for its scripts.
  const path = expect.stringContaining('cp1251.csv');
  expect(await notUtf8(true)).toMatchObject([{ kind: 'text', content: 'Привет', path }]);
  writeFileSync(project('cp1251.csv'), Buffer.from('\ufeffПривет', 'utf16le'));
  // The byte order mark tells the encoding here, and it is not part of the text.
  expect(await notUtf8(true)).toMatchObject([{ kind: 'text', content: 'Привет' }]);

  // It exists and can be opened, but it is a device and not a file, so it gives an error record.
  picked = ['/dev/null'];
  expect(await ask('attachFile', 'file')).toMatchObject([{ name: 'null', kind: 'doc-error' }]);
  // Two more than are taken at once. The same picture counts each time it is picked, and the two
  // left over come back as errors in their order.
  picked = [...Array(ATTACH_MAX_FILES).fill(project('b.png')), project('a.md'), project('long.csv')];
  for (const [extractDocs, error] of [
    [true, t('main.doc.atOnce', { n: ATTACH_MAX_FILES, rest: 2 })],
    // No more of them would fit into the message either.
    [false, t('attach.tooMany', { n: ATTS_MAX })],
  ] as const) {
    const taken = (await ask('attachFile', 'image', { extractDocs })) as { kind: string }[];
    expect(taken.filter(({ kind }) => kind === 'image')).toHaveLength(ATTACH_MAX_FILES);
    expect(taken.slice(ATTACH_MAX_FILES)).toEqual(
      ['a.md', 'long.csv'].map((name) => ({ name, kind: 'doc-error', error })),
    );
  }
  // Counts over the whole test: each picture of both rounds has a copy of its own, and nine
  // entries come from the steps before. A copy left behind for a refused file would raise the
  // number.
  expect(readdirSync(join(dir, 'data', 'uploads'))).toHaveLength(2 * ATTACH_MAX_FILES + 9);
});

test.each([
  ['Глава.docx', () => docxWith('Ледоход')],
  ['Глава.pdf', () => pdfWith('Ледоход')],
])("an attached %s has its text beside it, in its chat's folder too", async (name, make) => {
  // The original lies outside the project, so the agent depends on the copy.
  const path = join(dir, 'outside', name);
  writeFileSync(path, await make());
  const [copy] = (await ask('attachDropped', [path])) as { path: string }[];
  // Gives the chat its own name for the upload. The extracted text has to come along, since
  // `textOfUpload` looks for it from the new path.
  const own = giveToChat(copy?.path ?? '', 'claude', 'c1');
  expect(readFileSync(textOfUpload(own) ?? '', 'utf8')).toBe('Ледоход\n');
});

test('a model by key finds a long document and its whole text where its tools can read them', async () => {
  // A word and its space are 8 signs, so 9,000 of them without the last space make 71,999, too
  // many to go into the message.
  const [path, text] = [join(dir, 'outside', 'long.docx'), 'Ледоход '.repeat(9000).trim()];
  writeFileSync(path, await docxWith(text));
  const [record] = (await ask('attachDropped', [path], { extractDocs: true })) as { path: string }[];
  expect(record).toMatchObject({ name: 'long.docx', kind: 'text', truncated: true });
  // Takes the paths from the words the model is given and not from the record, so the test fails
  // if these words stop naming them.
  const told = record ? fileBlocks([record]).join() : '';
  const [, whole = '', itself = ''] = /whole of it lies at (\S+), .*itself lies at (\S+), /s.exec(told) ?? [];
  expect(readFileSync(whole, 'utf8') === `${text}\n`).toBe(true);
  // Besides the text, the model's tools get the document itself, byte for byte.
  expect(readFileSync(itself).equals(readFileSync(path))).toBe(true);
});

test('a model by key gets a copy of what it cannot read, too, for its commands', async () => {
  const [book, scan] = ['book.xlsx', 'scan.pdf'].map((name) => join(dir, 'outside', name)) as [
    string,
    string,
  ];
  // The smallest workbook that can be read: the sheet `June` points by `r1` to its file, which has
  // one cell.
  const parts = {
    'workbook.xml': '<workbook><sheets><sheet name="June" r:id="r1"/></sheets></workbook>',
    '_rels/workbook.xml.rels':
      '<Relationships><Relationship Id="r1" Target="worksheets/a.xml"/></Relationships>',
    'worksheets/a.xml': '<worksheet><row><c><v>7</v></c></row></worksheet>',
  };
  writeFileSync(book, await xlsxWith(parts));
  // Has the right ending and the wrong content, so reading it as a PDF fails.
  writeFileSync(scan, 'no PDF');
  const records = (await ask('attachDropped', [book, scan], { extractDocs: true })) as { path: string }[];
  expect(records).toMatchObject([
    { name: 'book.xlsx', kind: 'file', content: expect.stringContaining('June') },
    { name: 'scan.pdf', kind: 'doc-error', error: expect.stringContaining('PDF') },
  ]);
  // The one that failed has a path as well, and both copies equal their originals, so a command
  // can still try what the reader could not.
  expect(records.map(({ path }) => readFileSync(path))).toEqual(
    [book, scan].map((path) => readFileSync(path)),
  );
});
