/*
 * Drives the edit service against real files in temporary folders and compares the disk with what
 * should be there. A test proposes a change, takes its id with `idOf`, and passes that to `decide`
 * for one change or `decideBatch` for several. Many batch tests use the `assertCurrent` callback
 * as a hook: it counts the checks and at a chosen one throws, fills the disk or changes a file.
 * What a stopped batch leaves is a record under `transactions` in the backup folder, which the
 * recovery calls and `settleInterrupted` then work on. The crash tests kill a child process
 * instead, and share the counter `halfway`, so later ones start from the write that an earlier one
 * found.
 */
import { execFileSync, spawnSync } from 'node:child_process';
import {
  existsSync,
  linkSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { dirname, join } from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import { expect, onTestFinished, test, vi } from 'vitest';
import { buildChild } from '../../../../test/child-program.ts';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { sha256Hex } from '../../../control-core/records/digests.ts';
import { agent } from '../../core/i18n.ts';
import { namesIn } from '../../core/look-up.ts';
import { callHere, callWith } from '../../core/safe/patient-fs.ts';
import { chatUploadsDir, withoutShownPictures } from '../files/index.ts';
import { fillDisk } from '../files/testing/full-disk.ts';
import { behaveAsStick } from '../files/testing/stick.ts';
import { PENDING_MAX } from './proposal-table.ts';
import { pruneCompleted } from './provider-edit-batch.ts';
import { IDENTITY, idOf, openEdits } from './testing/edits-fixture.ts';

/**
 * Tests of undoing compare the whole folder with this object, so a leftover file fails them as
 * much as a wrong text does.
 */
const OLD = { 'a.md': 'one', 'b.md': 'two' };
/**
 * Serves as `canWrite`, where the answer counts, and also as `assertCurrent`, which stops a batch
 * by throwing and whose return value is not needed.
 */
const yes = () => true;

/**
 * Makes a fresh home with its own edit service, and writes the files directly, not through that
 * service. Only the project folder itself is created, so the keys must be plain names without a
 * subfolder. The files are executable so that a test can see whether a write keeps their mode.
 */
function project(files: Record<string, string | Buffer> = OLD) {
  const home = tempFolder();
  const opened = openEdits(home);
  const { at } = opened;
  mkdirSync(at(''));
  for (const [name, content] of Object.entries(files)) writeFileSync(at(name), content, { mode: 0o755 });
  // Reads each entry as a file, and reading a folder throws. A test that proposed a folder and can
  // still call this has therefore also shown that the folder is gone.
  const texts = () =>
    Object.fromEntries(readdirSync(at('')).map((name) => [name, readFileSync(at(name), 'utf8')]));
  return { ...opened, home, texts };
}

test('an edit lands literally, keeps the mode and the line ends, and leaves its backup', () => {
  const { edits, edit, at, backups, texts } = project({ Makefile: '\ufeffa\r\nb\r\nc\r\n' });
  // The agent quotes with a bare line feed, yet the piece has to match `a\r\nb`, and the line end
  // in the new text has to become `\r\n`. `$&` is what `String.replace` would expand to the
  // matched text, so it shows that the new text is put in as it stands.
  const id = idOf(edit('Makefile', 'a\nb', '$&\nx'));
  expect(edits.proposedChange(id)?.content).toBe('\ufeff$&\r\nx\r\nc\r\n');
  expect(edits.decide(id, true)).toEqual({ ok: true, status: 'accepted' });
  expect(texts()).toEqual({ Makefile: '\ufeff$&\r\nx\r\nc\r\n' });
  expect(statSync(at('Makefile')).mode & 0o777).toBe(0o755);
  expect(readdirSync(backups).map((name) => readFileSync(join(backups, name), 'utf8'))).toEqual([
    '\ufeffa\r\nb\r\nc\r\n',
  ]);
  // A decided proposal is no longer pending, so a second yes finds nothing and cannot write twice.
  expect(edits.decide(id, true)).toEqual({ ok: false, error: agent('main.pe.gone') });
});

// Each row holds a name, the text before, the quoted piece, its replacement and the text after. In
// `b\r\nb2\r\n` a plain `b` would stand twice, while `b\r` fits only the first line. In `a\r\nb\n`
// the ends are mixed, so there is no one kind to convert to and the new `\n` stays as given.
test.each([
  ['a new line takes the ends of its file', 'a\r\nb\r\n', 'b', 'b\nc', 'a\r\nb\r\nc\r\n'],
  ['a piece may begin with a line end', 'a\r\nb\r\n', '\nb', '', 'a\r\n'],
  [
    'so do those after a line that was quoted with its CR',
    'a\r\nb\r\n',
    'b\r',
    'b\r\nc\nd',
    'a\r\nb\r\nc\r\nd\r\n',
  ],
  ['and its CR tells such a line from a longer one', 'b\r\nb2\r\n', 'b\r', 'b\r\nc', 'b\r\nc\r\nb2\r\n'],
  ['whoever names a CR may take it away', 'a\r\n', 'a\r\n', 'a\n', 'a\n'],
  ['mixed ends are left to the agent', 'a\r\nb\n', 'b', 'b\nc', 'a\r\nb\nc\n'],
  ['an empty file can be filled', '', '', 'a\n', 'a\n'],
])('%s', (_name, before, from, to, after) => {
  const { edits, edit, texts } = project({ 'a.md': before });
  edits.decide(idOf(edit('a.md', from, to)), true);
  expect(texts()).toEqual({ 'a.md': after });
});

// These names have a rare ending, an invented one or none, so a list of known endings could not
// decide. The test below expects `cat.png` to be refused by its name.
test.each(['schema.prisma', 'app.csproj', 'deploy', 'main.tfvars', '.envrc.sample', 'view.hbs', 'x.unheard'])(
  '%s is text by its bytes, so it can be changed',
  (name) => {
    const { edits, edit, at } = project({ [name]: 'one\n' });
    expect(edits.decide(idOf(edit(name, 'one', 'two')), true)).toMatchObject({ ok: true });
    expect(readFileSync(at(name), 'utf8')).toBe('two\n');
  },
);

// Several rows, such as `.env` and `cat.png`, name files that are not created here. Their refusal
// must come from the path alone, ahead of the answer that there is no such file, which only
// `missing.md` gets.
test.each([
  ['../outside.md', 'a', agent('main.pe.outside')],
  ['.git/config.md', 'a', agent('main.pe.serviceFolder')],
  ['.env', 'a', agent('main.pe.secret')],
  ['Tools/Quality-baseline.json', 'a', agent('main.pe.measureRecord')],
  ['twin.md', 'a', agent('main.pe.hardlink')],
  ['cat.png', 'a', agent('main.pe.textOnly')],
  ['missing.md', 'a', agent('main.pe.noFile')],
  ['pipe.md', 'a', agent('main.pe.binary')],
  ['latin.md', 'a', agent('main.pe.binary')],
  ['large.csv', 'a', 'give them the line that runs it'],
  ['a.md', 'z', 'does not stand in the file'],
  ['a.ipynb', 'z', 'with cat'],
  ['a.md', 'a', 'stands in the file 3 times'],
  ['a.md', 'a'.repeat(8001), 'at most 8000 characters'],
])('an edit of %s is refused in words (%#)', (name, oldText, words) => {
  // In `latin.md` the byte 0xe9 would open a longer UTF-8 sequence that never follows, so the file
  // is not valid text. `a.md` holds the piece `a` three times, which makes an edit of it
  // ambiguous.
  const { edit, at, home } = project({
    'a.md': 'a a a',
    'a.ipynb': '{}',
    'latin.md': Buffer.from([0x61, 0xe9]),
    'large.csv': Buffer.alloc(3_000_000, 'a'),
    'twin.md': 'a',
  });
  // The second name lies outside the project, so writing to `twin.md` in place would also change a
  // file out there.
  linkSync(at('twin.md'), join(home, 'twin'));
  // Opening a pipe for reading waits until somebody writes to it. The refusal has to come without
  // such a read, or the test would hang.
  execFileSync('mkfifo', [at('pipe.md')]);
  expect(edit(name, oldText, 'b')).toEqual({ ok: false, text: expect.stringContaining(words) });
});

// The link points to `same.md`, which holds the very text the edit expects. Comparing texts alone
// would let that row through, so the kind of the file has to count as well.
test.each<[string, (path: string) => void]>([
  ['another text', (path) => writeFileSync(path, 'one more')],
  ['a link', (path) => symlinkSync('same.md', path)],
  ['a pipe', (path) => execFileSync('mkfifo', [path])],
])('%s put in place of the file while the person thought stops the write', (_name, swap) => {
  const { edits, edit, at, backups } = project({ 'a.md': 'one', 'same.md': 'one' });
  const id = idOf(edit('a.md', 'one', 'two'));
  rmSync(at('a.md'));
  swap(at('a.md'));
  expect(edits.decide(id, true)).toEqual({ ok: false, error: agent('main.pe.fileChanged') });
  // No backup folder means that the refusal came before anything was written, and `same.md` shows
  // that the write did not go through the link.
  expect([existsSync(backups), readFileSync(at('same.md'), 'utf8')]).toEqual([false, 'one']);
});

test('a new file does not bring back the folder of a project that was renamed while the person thought', () => {
  const { edits, at, home } = project();
  const waiting = idOf(edits.proposeCreate({ path: at('notes/new.md'), content: 'new' }));
  // Making the missing parents of `notes/new.md` would bring back the project's old folder with
  // nothing but the new file in it. So the root has to exist still when the yes comes.
  renameSync(at(''), join(home, 'away'));
  expect(edits.decide(waiting, true)).toMatchObject({ ok: false });
  expect(existsSync(at(''))).toBe(false);
});

test('a film edit is not written once the person has changed the film since the agent read it', () => {
  const { edits, at } = project({});
  const job = at('Видео/Задания/cut.json');
  // The id of the caption changes along with the version, so the range of the delete covers
  // something else in `b` than it did in `a`.
  const film = (version: string) =>
    writeFileSync(at('Видео/Шкала/timeline.json'), JSON.stringify({ version, texts: [{ id: version }] }));
  const propose = (version?: string) => {
    const content = JSON.stringify({ kind: 'timeline', version, ops: [{ op: 'delete', from: 1, to: 2 }] });
    return edits.proposeCreate({ path: job, content });
  };
  for (const folder of ['Задания', 'Шкала']) mkdirSync(at(`Видео/${folder}`), { recursive: true });
  film('a');
  // The edit fits the film when it is proposed and is outdated only when the yes comes, so the
  // check has to run again in `decide`.
  const waiting = idOf(propose('a'));
  film('b');
  const readAgain = expect.stringContaining('Read timeline.json again');
  expect(edits.decide(waiting, true)).toEqual({ ok: false, error: readAgain });
  // `JSON.stringify` drops a key whose value is undefined, so the second round proposes an edit
  // that names no version at all. That is refused too while the film has one.
  for (const version of ['a', undefined]) expect(propose(version)).toEqual({ ok: false, text: readAgain });
  expect(existsSync(job)).toBe(false);
  expect(edits.decide(idOf(propose('b')), true)).toMatchObject({ ok: true });
});

// The last column tells whether the edit may still land after only the text of the caption `title`
// has changed. The version differs in all rows, so what decides is whether the operation touches
// what changed.
test.each([
  ['a caption for the film as it is', { op: 'text', text: 'Sea', at: 1 }, true],
  ['a piece that is as it was', { op: 'audio', id: 'song', vol: 50 }, true],
  ['a caption that the person wrote anew', { op: 'text', id: 'title', text: 'Sea' }, false],
  ['a range that now has other captions', { op: 'delete', from: 1, to: 2 }, false],
])('who edits a caption while the card of a film edit waits can still allow %s: %#', (_name, op, isFine) => {
  const { edits, at } = project({});
  for (const folder of ['Задания', 'Шкала']) mkdirSync(at(`Видео/${folder}`), { recursive: true });
  const film = (version: string, text: string, end = 9) => {
    const clips = [{ n: 1, id: 'A', name: 'a.mp4', start: 0, end }];
    const music = [{ id: 'song', name: 'song.wav', at: 0 }];
    const snapshot = { version, clips, music, texts: [{ id: 'title', text, at: 0 }] };
    writeFileSync(at('Видео/Шкала/timeline.json'), JSON.stringify(snapshot));
  };
  const propose = (name: string, version: string) => {
    const content = JSON.stringify({ kind: 'timeline', version, ops: [op] });
    return edits.proposeCreate({ path: at(`Видео/Задания/${name}.json`), content });
  };
  film('a', 'Lake');
  // Both are proposed against version `a` before either is decided. The first is tried after a
  // changed caption, the second after a changed clip.
  const [first, second] = [idOf(propose('first', 'a')), idOf(propose('second', 'a'))];
  film('b', 'Our lake');
  expect(edits.decide(first, true).ok).toBe(isFine);
  // It isn't in the film yet.
  expect(propose('third', 'b').ok).toBe(!isFine);
  // The first edit must not hold up the second. `force` is needed because the file is not there in
  // the rows where the first was refused.
  rmSync(at('Видео/Задания/first.json'), { force: true });
  // The caption reads `Lake` again, so rewriting it fits once more, but the clip now ends at 8
  // instead of 9. Only the delete names a range of seconds, and only that one is refused.
  film('c', 'Lake', 8);
  expect(edits.decide(second, true).ok).toBe(op.op !== 'delete');
});

test('a film edit that names a file which the library no longer has is refused, with what is missing', () => {
  const { edits, at } = project({});
  const library = at('Студия/Медиатека проекта/Медиа');
  for (const folder of ['Видео', 'Звук']) mkdirSync(join(library, folder), { recursive: true });
  // The files are empty, because the check goes by name and place: videos and sounds have their
  // own folders, and the photo lies directly in the library.
  for (const name of ['Видео/new.mp4', 'Звук/song.mp3', 'us.jpg']) writeFileSync(join(library, name), '');
  const chat = at('Студия/Claude/Медиа/Видео');
  for (const folder of ['Задания', 'Шкала']) mkdirSync(join(chat, folder), { recursive: true });
  const film = {
    clips: [{ name: 'away.mp4' }],
    over: [{ id: 'face', name: 'old.jpg', image: true }],
    tracks: [{ items: [{ id: 'sea', name: 'old.mp4', src: 'video' }] }],
  };
  writeFileSync(join(chat, 'Шкала/timeline.json'), JSON.stringify(film));
  const propose = (...ops: object[]) =>
    edits.proposeCreate({
      path: join(chat, 'Задания/dance.json'),
      content: JSON.stringify({ kind: 'timeline', ops }),
    });
  const add = { op: 'add', name: 'new.mp4', from: 0, to: 4 };
  const song = { op: 'audio', track: 'music', name: 'song.mp3' };
  // One name is asked for as three kinds. The word in the refusal follows the operation, not the
  // ending, so `deleted.mp4` is called a photo when `image` is set.
  for (const [kind, op] of [
    ['video', { ...add, name: 'deleted.mp4' }],
    ['photo', { ...add, name: 'deleted.mp4', image: true }],
    ['sound', { ...song, name: 'deleted.mp4' }],
  ] as const) {
    const text = expect.stringContaining(`has no ${kind} "deleted.mp4"`);
    // The first operation is in order and only the second names a file that is gone, so the check
    // has to go through the whole list.
    expect(propose(add, op)).toEqual({ ok: false, text });
  }
  // What the film already holds may be away for a while, such as on another disk.
  const held = { op: 'over', name: 'away.mp4', at: 1 };
  expect(propose(add, { ...add, name: 'us.jpg', image: true }, song, held)).toMatchObject({ ok: true });
  // A piece that gets another file stays a photo, or the sound of a video.
  const photo = { op: 'over', id: 'face', name: 'us.jpg' };
  // Neither operation tells what kind of file it wants. It follows from the piece in the film:
  // `face` is an image, so `us.jpg` is looked for among the photos, and `sea` has `src: 'video'`,
  // so its sound may come from `new.mp4`.
  const sound = { op: 'audio', track: 'a3', id: 'sea', name: 'new.mp4' };
  expect(propose(photo, sound)).toMatchObject({ ok: true });
  // A whole montage lists its files under `clips` and `music` instead of in operations, and the
  // names there need the same look into the library.
  const whole = (clip: string, music: string) =>
    edits.proposeCreate({
      path: join(chat, 'Задания/whole.json'),
      content: JSON.stringify({ kind: 'montage', clips: [{ name: clip }], music: [{ name: music }] }),
    });
  const text = expect.stringContaining('has no sound "deleted.mp3"');
  expect(whole('new.mp4', 'deleted.mp3')).toEqual({ ok: false, text });
  expect(whole('new.mp4', 'song.mp3')).toMatchObject({ ok: true });
});

test('captions that make a film edit too long to be read are refused, and asked for in parts', () => {
  const { edits, at } = project({});
  // One caption is 10 characters times 25, so 250 characters or 450 bytes in UTF-8. Sixty of them
  // make 15,000 characters and thirty make 7,500, before the JSON around them. The limit lies
  // between the two.
  const write = (count: number) => {
    const ops = Array(count).fill({ op: 'text', text: 'Наше море '.repeat(25) });
    const content = JSON.stringify({ kind: 'timeline', ops });
    return edits.proposeCreate({ path: at('Видео/Задания/words.json'), content });
  };
  expect([write(60), write(30)]).toMatchObject([
    { ok: false, text: expect.stringContaining('Write the first part') },
    { ok: true },
  ]);
});

test('of two film edits written at once, the second waits until the first is in the film', () => {
  const { edits, at } = project({});
  for (const folder of ['Задания', 'Шкала']) mkdirSync(at(`Видео/${folder}`), { recursive: true });
  writeFileSync(at('Видео/Шкала/timeline.json'), '{"version":"a"}');
  const propose = (name: string) => {
    const content = JSON.stringify({
      kind: 'timeline',
      version: 'a',
      ops: [{ op: 'delete', from: 1, to: 2 }],
    });
    return edits.proposeCreate({ path: at(`Видео/Задания/${name}.json`), content });
  };
  // Both proposals are accepted for waiting, because no job file is on the disk yet. The clash
  // arises only once the first has landed.
  const [first, second] = [idOf(propose('corner')), idOf(propose('defence'))];
  expect(edits.decide(first, true)).toMatchObject({ ok: true });
  const isWaiting = expect.stringContaining('"corner.json" is not in the film yet');
  expect(edits.decide(second, true)).toEqual({ ok: false, error: isWaiting });
  expect(propose('defence')).toEqual({ ok: false, text: isWaiting });
  // Such as a new colour, which leaves the seconds as they are.
  writeFileSync(at('Видео/Задания/corner.json'), '{"kind":"timeline","version":"a","status":"applied"}');
  // The version is still `a`, so it is the status `applied` that lets the second go on. It has to
  // be proposed anew, because a failed `decide` closes its proposal.
  expect(edits.decide(idOf(propose('defence')), true)).toMatchObject({ ok: true });
});

test('photos of a chat outlive it once a text shows one of them, wherever that text goes', async () => {
  const { edits, edit, at, home } = project();
  // The variable holds for the whole process, so it is put back when the test ends, or later tests
  // would use a folder that belongs to this one.
  vi.stubEnv('VARNOLT_USER_DATA', join(home, 'data'));
  onTestFinished(() => void vi.unstubAllEnvs());
  const sent = (chat: string) =>
    ['photo.jpg', 'letter.pdf'].map((name) => join(chatUploadsDir('claude', chat), name));
  const link = (chat: string) => `![Field](${sent(chat)[0]})`;
  const create = idOf(edits.proposeCreate({ path: at('new.md'), content: link('c1') }));
  // The text with the link is only proposed here. A photo counts as shown once the text has
  // landed, so both uploads are still in the list.
  expect(withoutShownPictures('claude', 'c1', sent('c1'))).toEqual(sent('c1'));
  edits.decide(create, true);
  // The first chat's link lands through `decide` and this one through `decideBatch`, so both ways
  // of writing have to note the photo.
  await edits.decideBatch([idOf(edit('a.md', 'one', link('c2')))], IDENTITY, () => {}, yes);
  // The texts that show the photos are now gone, and the photos must still be held back. The
  // letter stays in the list, since no text shows it as a picture.
  rmSync(at(''), { recursive: true });
  for (const chat of ['c1', 'c2'])
    expect(withoutShownPictures('claude', chat, sent(chat))).toEqual([sent(chat)[1]]);
  expect(withoutShownPictures('claude', 'c3', sent('c3'))).toEqual(sent('c3'));
});

test('what the person saves while an edit is being written is not overwritten', () => {
  const { edits, edit, at, backups, texts } = project();
  const id = idOf(edit('a.md', 'one', '1'));
  // `decide` asks for this folder when it is about to back up the old text. Saving from inside the
  // call puts the person's text between the proposal and the write, a moment the test could not
  // hit from outside.
  edits.init({
    getBackupDir() {
      writeFileSync(at('a.md'), 'mine');
      return backups;
    },
  });
  expect(edits.decide(id, true)).toMatchObject({
    error: expect.stringContaining(agent('main.pe.fileChanged')),
  });
  expect(texts()).toEqual({ ...OLD, 'a.md': 'mine' });
});

test('without a backup no edit lands, and a new file never replaces one that appeared', () => {
  const { edits, at, texts, threeChanges } = project();
  const [edit = '', create = ''] = threeChanges();
  // Without `getBackupDir` the lookup of the folder throws, which stops the edit. The new file has
  // no old text to back up, so it gets further and fails only because `new.md` is there by now.
  edits.init({});
  writeFileSync(at('new.md'), 'theirs');
  expect(edits.decide(edit, true)).toMatchObject({
    error: expect.stringContaining(agent('main.pe.noBackupDir')),
  });
  expect(edits.decide(create, true)).toEqual({ ok: false, error: agent('main.pe.fileAppeared') });
  expect(texts()).toEqual({ ...OLD, 'new.md': 'theirs' });
});

test('one proposal too many waits until another is decided', () => {
  const { edits, edit } = project();
  // All of them ask for the same edit of the same file. Proposals are not merged, so each takes a
  // place of its own.
  const ids = Array.from({ length: PENDING_MAX }, () => idOf(edit('a.md', 'one', 'two')));
  expect(edit('a.md', 'one', 'two').ok).toBe(false);
  // A no frees the place as well as a yes does, for `decide` sets the status either way.
  edits.decide(ids[0] ?? '', false);
  expect(edit('a.md', 'one', 'two').ok).toBe(true);
});

test('a batch makes a folder with its exact mode and a file in it; old records and backups age out', async () => {
  const { edits, edit, at, backups } = project();
  // A usual umask of 022 would turn 0o777 into 0o755 when the folder is made, so the mode has to
  // be set explicitly afterwards.
  const folder = edits.proposeDirectory({ path: at('docs'), mode: 0o777 });
  const ids = [
    folder,
    edits.proposeCreate({ path: at('docs/a.md'), content: 'x' }),
    edit('a.md', 'one', '1'),
  ].map(idOf);
  mkdirSync(backups);
  writeFileSync(join(backups, 'old'), '');
  // One second after the start of 1970, which is old enough for the clearing that follows a batch.
  utimesSync(join(backups, 'old'), 1, 1);
  expect(await edits.decideBatch(ids, IDENTITY, yes, yes)).toMatchObject({
    ok: true,
    cleanup: { removed: 0, retained: 1 },
  });
  expect([statSync(at('docs')).mode & 0o777, readFileSync(at('docs/a.md'), 'utf8')]).toEqual([0o777, 'x']);
  expect(existsSync(join(backups, 'old'))).toBe(false);
  // The batch has ended, so its record may go, and a `maxCount` of 0 leaves no place for it.
  expect(await pruneCompleted(backups, { cutoff: 0, maxCount: 0 })).toEqual({
    removed: 1,
    retained: 0,
    errors: 0,
  });
});

test('a batch makes a folder and a file also on a stick, which keeps no rights', async () => {
  behaveAsStick();
  const { edits, at } = project({});
  const folder = edits.proposeDirectory({ path: at('docs'), mode: 0o777 });
  const file = edits.proposeCreate({ path: at('docs/run.sh'), content: 'x' }, 0o755);
  // The rights asked for cannot be kept on such a disk, so a mismatch in mode must not count as a
  // failed write. Only the result and the text are compared.
  expect(await edits.decideBatch([folder, file].map(idOf), IDENTITY, yes, yes)).toMatchObject({ ok: true });
  expect(readFileSync(at('docs/run.sh'), 'utf8')).toBe('x');
});

test('a batch that is stopped at any of its checks leaves the project as it was', async () => {
  // Each round gets a new project and stops one check later, so that the undo starts from a
  // different stage each time.
  for (let stopAt = 2; stopAt <= 8; stopAt += 1) {
    const { edits, at, texts, threeChanges } = project();
    const ids = [idOf(edits.proposeDirectory({ path: at('docs'), mode: 0o755 })), ...threeChanges()];
    let checks = 0;
    // With `stopAt` 3, the calls 1 and 2 pass and the third raises `checks` to 3 and throws. From
    // then on `canWrite` compares 3 < 3 and says no, yet the undo must still bring the files back.
    const assertCurrent = () => expect(++checks).not.toBe(stopAt);
    // A turn that was stopped may write nothing any more.
    const canWrite = () => checks < stopAt;
    expect(await edits.decideBatch(ids, IDENTITY, assertCurrent, canWrite)).toMatchObject({
      code: 'TASK_BATCH_ROLLED_BACK',
    });
    // A null plan means that no record lays claim to `a.md` any more, so later changes to it are
    // not blocked.
    expect([texts(), edits.recoveryPlan(at('a.md'))]).toEqual([OLD, null]);
  }
});

test.each([
  ['its record', 1],
  ['its new texts', 2],
])(
  'a batch that found no room for %s has changed nothing, says so, and gives its room back',
  async (_what, check) => {
    const { edits, at, home, texts, threeChanges, backups } = project();
    let checks = 0;
    // Fills the disk once and does not throw. The batch goes on and fails at its own next write,
    // which is the path that has to produce the message about room.
    const fillOnTheWay = () => void (++checks === check && fillDisk(home));
    expect(await edits.decideBatch(threeChanges(), IDENTITY, fillOnTheWay, yes)).toMatchObject({
      code: 'TASK_BATCH_ROLLED_BACK',
      error: expect.stringContaining(
        `${agent('main.pe.diskFull')} ${agent('main.pe.roomNeeded', { mb: 11 })}`,
      ),
    });
    expect([texts(), edits.recoveryPlan(at('a.md'))]).toEqual([OLD, null]);
    // An empty folder shows that the record went too, for on a full disk even that space counts.
    expect(namesIn(join(backups, 'transactions'))).toEqual([]);
  },
);

test('a change that makes long files short needs room for their old texts, and names it', async () => {
  const long = 'x'.repeat(1_900_000);
  // The new text has three characters, so nearly all of the room is for the 1,900,000 bytes of the
  // old one. The message therefore names 16 MB, against 11 for the short files above.
  const { edits, at, home } = project({ 'a.md': long });
  const change = { path: at('a.md'), content: 'one', beforeRevision: sha256Hex(long) };
  const id = idOf(edits.proposeReplacement(change));
  let checks = 0;
  const fillOnTheWay = () => void (++checks === 2 && fillDisk(home));
  expect(await edits.decideBatch([id], IDENTITY, fillOnTheWay, yes)).toMatchObject({
    error: expect.stringContaining(agent('main.pe.roomNeeded', { mb: 16 })),
  });
});

test('a batch whose files have all landed when the disk is full holds, and needs no note of that', async () => {
  const { edits, home, texts, threeChanges, backups } = project();
  let checks = 0;
  // Nothing is thrown at check 7, so the batch carries on with a full disk. The next test throws
  // at the same check and finds `b.md` still `two`, whereas here `TWO` is in place at the end.
  const fillAtLast = () => void (++checks === 7 && fillDisk(home));
  expect(await edits.decideBatch(threeChanges(), IDENTITY, fillAtLast, yes)).toMatchObject({ ok: true });
  expect(texts()).toEqual({ 'a.md': 'ONE', 'b.md': 'TWO', 'new.md': 'new' });
  expect(namesIn(join(backups, 'transactions'))).toEqual([]);
});

test('a full disk without room for an old text puts back none, and says that it is full', async () => {
  const { edits, home, texts, threeChanges } = project();
  let checks = 0;
  const stopFull = () => {
    // Six checks pass. The seventh fills the disk and throws, and so would any later one.
    if (++checks < 7) return;
    fillDisk(home);
    throw new Error('stopped');
  };
  expect(await edits.decideBatch(threeChanges(), IDENTITY, stopFull, yes)).toMatchObject({
    code: 'TASK_BATCH_RECOVERY_REQUIRED',
  });
  // The failed recovery reports the error of the disk itself and must not leave a half restored
  // project: the three files are just as the batch left them.
  await expect(edits.recoverOwn(IDENTITY, yes)).rejects.toMatchObject({ code: 'ENOSPC' });
  expect(texts()).toEqual({ 'a.md': 'ONE', 'b.md': 'two', 'new.md': 'new' });
  // Goes back to the plain file calls, which ends the full disk for this test.
  callWith(callHere);
  // `recoverOwn` rejects also when it has succeeded. The code `TASK_BATCH_ROLLED_BACK` tells its
  // caller that the task's change was undone.
  await expect(edits.recoverOwn(IDENTITY, yes)).rejects.toMatchObject({ code: 'TASK_BATCH_ROLLED_BACK' });
  expect(texts()).toEqual(OLD);
});

test('a picture that a command drew anew is the old one again when the rest of the change fails', async () => {
  const { edits, at, home, texts } = project();
  // With `latin1` each character becomes one byte. 0xff does not occur in valid UTF-8, so a copy
  // or a record that went through text would damage the picture.
  const [old, now] = ['old', 'new'].map((text) => Buffer.from(`\x89PNG\xff\x00${text}`, 'latin1')) as [
    Buffer,
    Buffer,
  ];
  const drawn = join(home, 'drawn');
  writeFileSync(at('chart.png'), old);
  writeFileSync(drawn, now);
  const made = { at: drawn, hash: sha256Hex(now), size: now.length };
  // A function, because a batch closes its proposals also when it fails, and the second attempt
  // needs new ones.
  const ids = () =>
    [
      edits.proposeMade({ path: at('chart.png'), beforeRevision: sha256Hex(old) }, made),
      edits.proposeCreate({ path: at('z.md'), content: 'x' }),
    ].map(idOf);
  // The new file is the last to be written, and the person has just made one of that name.
  const stop = () => readFileSync(at('chart.png')).equals(now) && writeFileSync(at('z.md'), 'theirs');
  expect(await edits.decideBatch(ids(), IDENTITY, stop, yes)).toMatchObject({
    code: 'TASK_BATCH_RECOVERY_REQUIRED',
  });
  // The picture is back although the batch asks for recovery: the file in the way of `z.md` keeps
  // the record open, not the restoring of the picture.
  expect(readFileSync(at('chart.png'))).toEqual(old);
  rmSync(at('z.md'));
  // Its record on the disk can be read, too.
  await expect(edits.recoverOwn(IDENTITY, yes)).rejects.toMatchObject({ code: 'TASK_BATCH_ROLLED_BACK' });
  expect(await edits.decideBatch(ids(), IDENTITY, yes, yes)).toMatchObject({ ok: true });
  expect(readFileSync(at('chart.png'))).toEqual(now);
  // `texts` also reads the picture as a text, so the comparison names only the files that matter.
  expect(texts()).toMatchObject({ ...OLD, 'z.md': 'x' });
});

test('a file whose name fills all that a folder takes can be edited, and brought back', async () => {
  // 126 letters of two bytes and the three of `.md` make 255 bytes, the usual limit for one name.
  // A temporary file or a backup named after the whole name plus a suffix could not be made.
  const longest = `${'я'.repeat(126)}.md`;
  const { edits, edit, texts } = project({ [longest]: 'one', 'a.md': 'one' });
  const changeBoth = (assertCurrent: () => void) =>
    edits.decideBatch(
      [longest, 'a.md'].map((name) => idOf(edit(name, 'one', 'two'))),
      IDENTITY,
      assertCurrent,
      yes,
    );
  // Throws as soon as the long name holds `two`, so the undo has to bring back just that file.
  const stopAfterTheFirst = () => expect(texts()[longest]).toBe('one');
  expect(await changeBoth(stopAfterTheFirst)).toMatchObject({ code: 'TASK_BATCH_ROLLED_BACK' });
  expect(texts()).toEqual({ [longest]: 'one', 'a.md': 'one' });
  expect(await changeBoth(() => {})).toMatchObject({ ok: true });
  expect(texts()).toEqual({ [longest]: 'two', 'a.md': 'two' });
});

test("a rollback leaves someone else's bytes alone, and the record then waits for its own task", async () => {
  const { edits, at, texts, threeChanges, backups } = project();
  // Does nothing until `new.md` is there, by which time `a.md` has been written. Then it moves the
  // batch's own `a.md` aside and puts a different file under its name.
  const assertCurrent = () => {
    if (!existsSync(at('new.md'))) return;
    renameSync(at('a.md'), at('../kept'));
    writeFileSync(at('a.md'), 'theirs');
    throw new Error('stopped');
  };
  expect(await edits.decideBatch(threeChanges(), IDENTITY, assertCurrent, yes)).toMatchObject({
    code: 'TASK_BATCH_RECOVERY_REQUIRED',
  });
  expect(texts()).toEqual({ 'a.md': 'theirs', 'b.md': 'two' });
  expect((await pruneCompleted(backups, { cutoff: 0, maxCount: 0 })).removed).toBe(0);

  // Taken before the attempts below, so that it is out of date by the time it is used.
  const reviewed = edits.recoveryPlan(at('b.md'));
  await expect(edits.recoverBatch({ ...IDENTITY, taskId: 'other' }, [at('b.md')], yes)).rejects.toThrow(
    'AUTHORITY_REQUIRED',
  );
  // The right task may recover, but `a.md` now holds what the batch did not write. The call names
  // only `b.md`, and still the whole batch is at stake.
  await expect(edits.recoverBatch(IDENTITY, [at('b.md')], yes)).rejects.toThrow(
    'TASK_BATCH_RECOVERY_CONFLICT',
  );
  // Recovery applies only to the plan that was seen, and this one no longer matches. If the plan
  // were null, `rejects` would fail for want of a promise, so the test cannot pass by accident.
  await expect(reviewed && edits.recoverExact(at('b.md'), reviewed, yes)).rejects.toThrow(
    'TASK_BATCH_RECOVERY_CHANGED',
  );
  // A rename brings back the same file that the batch wrote, where a copy would have been a new
  // one with equal text. After this the recovery can put back both files.
  renameSync(at('../kept'), at('a.md'));
  await edits.recoverBatch(IDENTITY, [at('b.md')], yes);
  expect(texts()).toEqual(OLD);
});

test('a file that was changed after a crash stays so, and is free again once the person has agreed to the restore', async () => {
  const { edits, edit, at, texts, threeChanges, backups } = project();
  await edits.decideBatch(threeChanges(), IDENTITY, yes, yes);
  const [id = ''] = readdirSync(join(backups, 'transactions'));
  const record = join(backups, 'transactions', id, 'state.json');
  // Changes a finished record into one that looks as if the process had died while writing, with
  // all three files already new.
  writeFileSync(record, readFileSync(record, 'utf8').replace('COMMITTED', 'COMMITTING'));
  // A start while the project's disk is unplugged decides nothing.
  renameSync(at(''), at('../away'));
  await edits.settleInterrupted();
  renameSync(at('../away'), at(''));
  // The person goes on from the new text, so `a.md` matches neither side of the batch from here
  // on.
  edits.decide(idOf(edit('a.md', 'ONE', 'mine')), true);
  // They may have built on the other files, too.
  await edits.settleInterrupted();
  expect(texts()).toEqual({ 'a.md': 'mine', 'b.md': 'TWO', 'new.md': 'new' });
  await expect(edits.recoverBatch(IDENTITY, [at('a.md')], yes)).rejects.toThrow(
    'TASK_BATCH_RECOVERY_CONFLICT',
  );
  // Agreeing to the plan restores what it can and still reports the conflict. `b.md` is `two`
  // again and `new.md` is gone, while `a.md` keeps `mine`; the record then counts as settled.
  const plan = edits.recoveryPlan(at('a.md'));
  await expect(plan && edits.recoverExact(at('a.md'), plan, yes)).rejects.toThrow(
    'TASK_BATCH_RECOVERY_CONFLICT',
  );
  expect([texts(), edits.recoveryPlan(at('a.md'))]).toEqual([{ 'a.md': 'mine', 'b.md': 'two' }, null]);

  // What is done with blocks nothing, even when its old texts are damaged. They stay for inspection.
  writeFileSync(record, readFileSync(record, 'utf8').replace('"one"', '"other"'));
  // Resolves although the stored text was altered just above, because a settled record is not
  // restored again. Pruning does notice it, and counts an error instead of removing the record.
  await edits.recoverBatch(IDENTITY, [at('a.md')], yes);
  expect(await pruneCompleted(backups, { cutoff: 0, maxCount: 0 })).toEqual({
    removed: 0,
    retained: 1,
    errors: 1,
  });
});

const MIX = { 'a.md': 'ONE', 'b.md': 'two' };
/** At which of its writes a batch has changed the first file. */
let halfway = 1;
/**
 * In seconds, as `utimesSync` takes them, while `Date.now()` gives milliseconds.
 */
const AN_HOUR_AGO = Date.now() / 1000 - 3600;

/**
 * Looks only at the two files of `OLD`. Unlike `texts` it copes with folders such as
 * `node_modules`, and it ignores a new or temporary file.
 */
const read = ({ at }: Pick<ReturnType<typeof project>, 'at'>) =>
  Object.fromEntries(Object.keys(OLD).map((name) => [name, readFileSync(at(name), 'utf8')]));

/** Since an hour. */
async function halfDone() {
  const script = await buildChild(import.meta.dirname, 'testing/killed-batch-child.ts');
  // This first project is untouched, so `a.md` reads `one` and the loop runs at least once.
  let cut = project();
  // Kills the child one write later each time until `a.md` has changed. If that first happens at
  // write 5, the loop leaves `halfway` at 6 and the line below it sets it back to 5. The next
  // caller then needs a single run.
  for (; read(cut)['a.md'] === 'one'; halfway += 1) {
    cut = project();
    spawnSync(process.execPath, [script, cut.home, String(halfway)]);
  }
  halfway -= 1;
  const { at, backups } = cut;
  const record = join(backups, 'transactions', namesIn(join(backups, 'transactions'))[0] ?? '', 'state.json');
  // The record and the files are dated back together, so that whatever a test writes afterwards is
  // clearly later than the crash.
  for (const file of [record, ...namesIn(at('')).map(at)]) utimesSync(file, AN_HOUR_AGO, AN_HOUR_AGO);
  return { ...cut, record };
}

test('a change that a crash left half done is undone also once its project lies elsewhere', async () => {
  const { home, at } = await halfDone();
  const elsewhere = join(tempFolder(), 'elsewhere');
  renameSync(home, elsewhere);
  const moved = openEdits(elsewhere);
  // Not awaited, for `settleInterrupted` queues behind it and so sees the new paths.
  void moved.edits.followProject(at('.'), moved.at('.'));
  expect(await moved.edits.settleInterrupted()).toHaveLength(1);
  expect(read(moved)).toEqual(OLD);
});

test.each([
  ['stays where the person went on in another file', 'later.md', MIX],
  ['stays where git has been at work since', '.git/logs/HEAD', MIX],
  ['is undone though something was installed since', 'node_modules/later.js', OLD],
  ['is undone on a stick that numbers its files anew', '', OLD],
])('a change that a crash left half done %s', async (_name, later, left) => {
  const cut = await halfDone();
  const { edits, at, record, backups } = cut;
  // Gives all files in the record the same inode number, which no longer fits those on the disk.
  // They have to be recognised by something else, or the undo would take them for someone else's.
  if (!later) writeFileSync(record, readFileSync(record, 'utf8').replaceAll(/"inode":"\d+"/g, '"inode":"7"'));
  // Writing the record has just given it a new time. Without this it would no longer be older than
  // what came after the crash.
  utimesSync(record, AN_HOUR_AGO, AN_HOUR_AGO);
  if (later) {
    mkdirSync(dirname(at(later)), { recursive: true });
    writeFileSync(at(later), '');
  }
  // `left` is the very constant from the table, so comparing by identity tells the rows that are
  // undone from those that stay.
  expect(await edits.settleInterrupted()).toHaveLength(left === OLD ? 1 : 0);
  expect(read(cut)).toEqual(left);
  // The disk may be full, and what is undone needs no copies.
  expect(namesIn(join(backups, 'replaced')).length > 0).toBe(left === MIX);
});

test('a change that a crash left half done blocks its files no longer than until the person decides, though they cleared away an old one', async () => {
  const cut = await halfDone();
  const { edits, at, backups } = cut;
  // Takes away the copies of the replaced files that the batch had kept, as if the person had
  // cleared that folder.
  rmSync(join(backups, 'replaced'), { recursive: true });
  expect(await edits.settleInterrupted()).toEqual([]);
  const plan = edits.recoveryPlan(at('a.md'));
  // The restore fails and the mix stays, but the decision still closes the record. Otherwise
  // `a.md` could never be changed again.
  await expect(plan && edits.recoverExact(at('a.md'), plan, yes)).rejects.toThrow('RECOVERY_CONFLICT');
  expect([read(cut), edits.recoveryPlan(at('a.md'))]).toEqual([MIX, null]);
});

test('after kill -9 at every write of a batch, the next start leaves no mix of old and new files', async () => {
  const script = await buildChild(import.meta.dirname, 'testing/killed-batch-child.ts');
  const NEW = { 'a.md': 'ONE', 'b.md': 'TWO', 'new.md': 'new' };
  async function killed(...moments: number[]) {
    // More than one moment means several runs of the child over the same home, each killed at its
    // own write.
    const { edits, at, texts, home, backups } = project();
    // A temporary file that got no receipt yet is nobody's to remove here.
    const left = () => Object.fromEntries(Object.entries(texts()).filter(([name]) => !name.endsWith('.tmp')));
    // The signal is null when the child came to its end by itself, which `isOver` uses to tell
    // that there are no more writes to hit.
    const signals = moments.map(
      (killAt) => spawnSync(process.execPath, [script, home, String(killAt)]).signal,
    );
    // As after a power cut.
    for (const id of namesIn(join(backups, 'transactions'))) {
      const record = join(backups, 'transactions', id, 'state.json');
      // A disk can get another device number after a restart, so the files must be recognised
      // without it. The kill may also have come before there was a record, hence the check.
      if (existsSync(record))
        writeFileSync(record, readFileSync(record, 'utf8').replaceAll(/"device":"\d+"/g, '"device":"7"'));
    }
    // Has to be measured before the recovery below, as it tells whether the kill itself left a
    // mix.
    const isWhole = [NEW, OLD].some((whole) => isDeepStrictEqual(left(), whole));
    await edits.settleInterrupted();
    expect(edits.recoveryPlan(at('a.md'))).toBeNull();
    const copies = namesIn(join(backups, 'replaced')).filter((name) => !name.endsWith('.tmp'));
    // Once all is old again, the kept copies would only repeat what the project holds.
    if (isDeepStrictEqual(left(), OLD)) expect(copies).toEqual([]);
    return { isOver: !signals.at(-1), isWhole, left: left() };
  }

  const ends: Awaited<ReturnType<typeof killed>>[] = [];
  // Kills at write 1, then 2 and so on, until a run ends unharmed. That covers all writes without
  // a fixed count.
  while (!ends.at(-1)?.isOver) ends.push(await killed(ends.length + 1));
  // A kill that left all files old or all new may end as either, but a mix has to go back to the
  // old texts.
  for (const { isWhole, left } of ends) expect(isWhole ? [NEW, OLD] : [OLD]).toContainEqual(left);
  // Turns the index into the number of the write, so the value can be passed to `killed` again.
  const halfDone = ends.flatMap(({ isWhole }, index) => (isWhole ? [] : index + 1));
  // Without real mixes among the results the loop above would prove nothing about undoing.
  expect(halfDone.length).toBeGreaterThan(1);

  // A second kill, while it is being undone.
  const undone: typeof ends = [];
  // The first kill is at the last write that left a mix. The second moves through 1, 4, 7 and so
  // on, which takes a third of the runs, until the second child ends by itself.
  while (!undone.at(-1)?.isOver) undone.push(await killed(halfDone.at(-1) ?? 0, undone.length * 3 + 1));
  for (const { left } of undone) expect(left).toEqual(OLD);
  // At least two of the second kills must have struck before the undo was complete.
  expect(undone.filter(({ isWhole }) => !isWhole).length).toBeGreaterThan(1);
});
