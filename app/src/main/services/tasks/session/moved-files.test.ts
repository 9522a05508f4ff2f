/*
 * Moves and renames files, once through the file tool and once through shell lines given to the
 * command tool, and then compares names, bytes, dates and answers on the disk. The first tests
 * share a guesthouse project in the mode 'edits' with answers queued beforehand; those from the
 * package rename on open a chat in the mode 'auto' and write their own small tree. Refusals are
 * checked as closely as successes: the old file must still be there, and the new name must not.
 * Some tests put a function in front of the file calls with `callWith`, which outlasts the test
 * unless `callHere` is set again.
 */
import {
  cpSync,
  existsSync,
  linkSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  statSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { dirname, join } from 'node:path';
import { beforeAll, expect, onTestFinished, test } from 'vitest';
import { tempFolder } from '../../../../../test/temp-folder.ts';
import { callHere, callWith } from '../../../core/safe/patient-fs.ts';
import { endCutMoves } from '../../actions/cut-move.ts';
import { useRealWorker } from '../../commands/testing/real-worker.ts';
import { backupDir } from '../../edits/provider-edits.ts';
import { openChat } from '../testing/turn.ts';

beforeAll(useRealWorker);

// All one word, as no real photo is: a pattern that takes words letter by letter runs out of room there.
const PHOTO = `<img src="data:image/jpeg;base64,${'QUJD'.repeat(1_500_000)}">`;
/**
 * The photo fills the third line alone, so the price stands in a short line that a `sed` or an
 * edit can change while 6,000,000 letters of base64 follow it.
 */
const POSTER = `<h1>Вечер у моря</h1>\n<p>Room: $80</p>\n${PHOTO}\n`;
/**
 * `Array.from` passes the value first and the index second, hence the unused parameter. Index 31
 * gives `2026-05-1;Комната 31;93`: the day is 31 % 30 and the price 31 * 3.
 */
const row = (_: unknown, n: number) => `2026-05-${n % 30};Комната ${n};${n * 3}\n`;
/**
 * It ends in a line break, so `TABLE.repeat(8)` starts each copy, header included, on a line of
 * its own: 8 * 20,001 = 160,008 lines.
 */
const TABLE = `day;room;price\n${Array.from({ length: 20_000 }, row).join('')}`;

/** A page of 6 MB, and a table of 5 MB. */
function openGuesthouse() {
  const chat = openChat('edits');
  const { at, root, startTurn, person } = chat;
  mkdirSync(at('Студия/The inn'), { recursive: true });
  writeFileSync(at('Студия/The inn/Poster 1.html'), POSTER);
  writeFileSync(at('Все гости.csv'), TABLE.repeat(8));
  // The answers are queued before the first call. `fill` puts one and the same object in all nine
  // places, so none of them may be altered alone.
  person.reactions.push(...Array(9).fill({ option: 0 }));
  const { call, tools } = startTurn('Tidy up this folder.', { commandTools: true });
  // The whole line is one argument of `sh -c`, so the shell resolves quotes, `&&` and `*.jpg`. Its
  // names are relative to the project, whereas `move` passes both paths through `at`.
  const run = (line: string) => call('command', { executable: 'sh', argv: ['-c', line], cwd: root });
  const move = (path: string, to: string) => call('file_move', { path: at(path), to: at(to) });
  return { ...chat, call, tools, run, move };
}

test('a small text keeps its date when the file tool gives it a new name', async () => {
  const { at, move } = openGuesthouse();
  // A date in whole seconds, long past, so that a file written anew during the test could not
  // carry it by chance.
  const then = new Date('2026-02-10T12:00:00Z');
  writeFileSync(at('guests.csv'), 'Ada\n');
  // It has to follow the write, which sets the time to now.
  utimesSync(at('guests.csv'), then, then);
  expect(await move('guests.csv', 'old-guests.csv')).toMatchObject({ ok: true });
  expect(statSync(at('old-guests.csv')).mtime).toEqual(then);
});

test.each(['the file tool', 'a command'])(
  'a page with a photo leaves the Studio folder by %s',
  async (way) => {
    const { at, root, page, call, run, move } = openGuesthouse();
    // Taken before the move, because afterwards nothing stands at this path.
    const { mode } = statSync(at('Студия/The inn/Poster 1.html'));
    if (way === 'a command') {
      // The table gets a new name and a new folder in one step, and `&&` keeps a later `mv` from
      // running after one that failed.
      const line = 'mkdir own && mv "Студия/The inn/Poster 1.html" own/ && mv "Все гости.csv" own/гости.csv';
      expect(await run(line)).toMatchObject({ ok: true });
    } else {
      expect(await call('file_mkdir', { path: at('own') })).toMatchObject({ ok: true });
      expect(await move('Студия/The inn/Poster 1.html', 'own/Poster 1.html')).toMatchObject({ ok: true });
      expect(await move('Все гости.csv', 'own/гости.csv')).toMatchObject({ ok: true });
    }
    expect([readdirSync(at('Студия/The inn')), readdirSync(at('own'))]).toEqual([
      [],
      ['Poster 1.html', 'гости.csv'],
    ]);
    // Compared with `===` first, so that a failure prints `false` and not a difference between two
    // texts of 6 MB.
    expect(page('own/Poster 1.html') === POSTER).toBe(true);
    expect(page('own/гости.csv') === TABLE.repeat(8)).toBe(true);
    expect(statSync(at('own/Poster 1.html')).mode).toBe(mode);
    expect(readdirSync(root)).not.toContain('Все гости.csv');
  },
);

test('a large file is judged by its text when it moves', async () => {
  const { at, root, call, run, move } = openGuesthouse();
  await call('file_mkdir', { path: at('own') });
  const names = Array.from({ length: 30_000 }, (_, n) => `Комната ${n}`);
  // Of two bytes to a letter, one of these has a letter where the look at its beginning ends.
  for (const first of ['a', 'ab']) {
    // The opening `["ab"` is one byte longer than `["a"`, which shifts all that follows by one. A
    // cut that falls between two Cyrillic letters in one file therefore splits a letter in the
    // other. Each file has about 0.7 MB.
    writeFileSync(at(`${first}.json`), JSON.stringify([first, ...names]));
    expect(await move(`${first}.json`, `own/${first}.json`)).toMatchObject({ ok: true });
  }
  // 20,000 lines are no matter under the name `.txt`, and far beyond 500 once the new name ends in
  // `.ts`. So it is the new kind of the name that holds the move.
  writeFileSync(at('steps.txt'), 'export const step = 1;\n'.repeat(20_000));
  const held = expect.stringContaining('beyond its measure of 500 lines');
  expect(await move('steps.txt', 'own/steps.ts')).toMatchObject({ ok: false, text: held });
  // The same reason comes in two places: the file tool gives it in `text`, a command in
  // `value.doorWord`.
  expect(await run('mv steps.txt own/steps.ts')).toMatchObject({ ok: false, value: { doorWord: held } });
  // Neither refused move has left a `steps.ts` here, not even an empty one.
  expect(readdirSync(at('own'))).toEqual(['a.json', 'ab.json']);
  expect(readdirSync(root)).toContain('steps.txt');
});

// The counterpart of the refusal above: 600 and 130,000 lines of code exceed the 500, and
// `{"rooms": [1, 2` is no whole JSON, but the ending stays the same, so none of them is held.
test.each([
  ['a list of 3 MB', 'guests.json', JSON.stringify(Array(300_000).fill('Комната'))],
  ['a list that was broken before', 'broken.json', '{"rooms": [1, 2'],
  ['code beyond its measure', 'prices.ts', 'export const step = 1;\n'.repeat(600)],
  ['code of 3 MB', 'tables.ts', 'export const step = 1;\n'.repeat(130_000)],
])('%s moves as it is under a name of the same kind', async (_, name, text) => {
  const { at, run, call, move } = openGuesthouse();
  writeFileSync(at(name), text);
  await call('file_mkdir', { path: at('own') });
  expect(await move(name, `own/${name}`)).toMatchObject({ ok: true });
  // The second move starts from the result of the first, so the one comparison below covers both
  // ways.
  expect(await run(`mv own/${name} old-${name}`)).toMatchObject({ ok: true });
  expect(readFileSync(at(`old-${name}`), 'utf8') === text).toBe(true);
});

test('a command that moves a photo to another disk says that it stayed, and what to do', async () => {
  const { at, root, run } = openGuesthouse();
  // The zero byte in front makes these files no plain text, and the name behind it keeps their
  // contents apart.
  for (const name of ['sea.jpg', 'sun.jpg']) writeFileSync(at(name), `\0${name}`);
  // The function sees the file calls of this process and not those of the shell's own `mv`. The
  // line itself therefore succeeds, and the failure comes when its result is brought into the
  // project.
  callWith((name, given) => {
    // `given[1]` is the new path, so `sun.jpg` still gets through. `EXDEV` is the code with which
    // a rename between two file systems fails.
    if (name === 'renameSync' && given[1] === at('stick/sea.jpg'))
      throw Object.assign(new Error('EXDEV'), { code: 'EXDEV' });
    return callHere(name, given);
  });
  const answer = await run('mkdir stick && mv sea.jpg stick/ && mv sun.jpg sunny.jpg');
  // Set back before the expectations, or a failed one would leave the function in place for the
  // tests that follow.
  callWith(callHere);
  // One move that fails does not take the others back: `sun.jpg` has its new name while `sea.jpg`
  // is where it was. The new folder stays, too, though empty.
  expect(readdirSync(root)).toEqual(expect.arrayContaining(['sea.jpg', 'sunny.jpg']));
  expect(readdirSync(at('stick'))).toEqual([]);
  expect(answer).toMatchObject({
    ok: false,
    word: expect.stringMatching(/stayed where they were.*sea\.jpg\. All else.* give the user the mv/),
  });
});

test('photos go into a folder by one command, and a film gets its date', async () => {
  const { at, run, move } = openGuesthouse();
  // The last byte is the number of the photo, so two photos that changed places would be noticed.
  const photo = (n: number) => Buffer.from([0xff, 0xd8, 0xff, 0xe0, 0, n]);
  for (const n of [1, 2, 3]) writeFileSync(at(`Фото с моря (${n}).JPG`), photo(n));
  writeFileSync(at('VID_0012.mp4'), Buffer.alloc(300_000, 'film\0'));
  // The folder is quoted because of its space, the pattern is not, since the shell must expand it.
  // Names that come out of a pattern need no quotes in spite of their spaces and brackets.
  expect(await run('mkdir "Фото 2026" && mv *.JPG "Фото 2026/"')).toMatchObject({ ok: true });
  expect(readdirSync(at('Фото 2026')).map((name) => readFileSync(at(`Фото 2026/${name}`)))).toEqual(
    [1, 2, 3].map(photo),
  );
  expect(await move('VID_0012.mp4', '2026-04-24 12.00.mp4')).toMatchObject({ ok: true });
  expect(readdirSync(at('.')).filter((name) => /JPG|mp4/.test(name))).toEqual(['2026-04-24 12.00.mp4']);
});

test('a folder gets its new name whole, with the empty folders in it', async () => {
  const { at, run } = openGuesthouse();
  // No file lies in `years/2027`, so a move that carried files alone would lose this folder.
  mkdirSync(at('Trip/years/2027'), { recursive: true });
  writeFileSync(at('Trip/sea.jpg'), '\0sea');
  expect(await run('mv Trip "Trip 2026"')).toMatchObject({ ok: true });
  expect([existsSync(at('Trip')), existsSync(at('Trip 2026/years/2027'))]).toEqual([false, true]);
});

test('a clip of the media library keeps the name by which films know it', async () => {
  const { at, run, move } = openGuesthouse();
  const clip = 'Студия/Медиатека проекта/Медиа/Видео/17.mp4';
  mkdirSync(dirname(at(clip)), { recursive: true });
  writeFileSync(at(clip), Buffer.alloc(9));
  const why = expect.stringContaining('belongs to the media library');
  expect(await move(clip, 'Sea.mp4')).toMatchObject({ ok: false, text: why });
  expect(await run(`mv "${clip}" Sea.mp4`)).toMatchObject({ ok: false, value: { doorWord: why } });
  expect(existsSync(at(clip))).toBe(true);
});

test('a photo that may no longer move when its turn comes leaves no empty one under the new name', async () => {
  const { at, run } = openGuesthouse();
  // `Buffer.alloc` repeats the name up to nine bytes, which gives each photo its own content.
  for (const name of ['a.jpg', 'b.jpg']) writeFileSync(at(name), Buffer.alloc(9, name));
  callWith((name, given) => {
    // At the moment when `a.jpg` is renamed, `b.jpg` gets a second hard link. It was an ordinary
    // file when the command ended and is another case when its own turn comes.
    if (name === 'renameSync' && given[0] === at('a.jpg')) linkSync(at('b.jpg'), at('same.jpg'));
    return callHere(name, given);
  });
  // The expectations run while the function is still in place, so it is set back by a hook that
  // runs even if one of them fails.
  onTestFinished(() => callWith(callHere));
  expect(await run('mkdir photos && mv *.jpg photos/')).toMatchObject({ ok: false });
  // What had moved before stays moved, and `photos` holds no empty `b.jpg`.
  expect([readdirSync(at('photos')), existsSync(at('b.jpg'))]).toEqual([['a.jpg'], true]);
});

test('a photo does not leave its place when a link to it gets a new name', async () => {
  const { at, move } = openGuesthouse();
  writeFileSync(at('sea.jpg'), Buffer.alloc(9));
  // The target is relative to the folder of the link. Following the link would move `sea.jpg`
  // itself, which the refusal prevents.
  symlinkSync('sea.jpg', at('cover.jpg'));
  expect(await move('cover.jpg', 'front.jpg')).toMatchObject({ code: 'TASK_MOVE_SOURCE_NOT_FILE' });
  expect([existsSync(at('sea.jpg')), existsSync(at('front.jpg'))]).toEqual([true, false]);
});

test('an agent hears which pages show a photo that has moved, and which have left theirs behind', async () => {
  const { at, run } = openGuesthouse();
  writeFileSync(at('sea 1.jpg'), Buffer.alloc(9));
  // Four kinds of link: one to the web, one to the photo with its space written as `%20`, one to a
  // file that never was there, and one that holds its picture itself. Two of them begin with a
  // line break.
  writeFileSync(
    at('стр.html'),
    '<a href="https://a.example"></a><img src="sea%201.jpg"><img src="\nnone.jpg"><img src="\ndata:image/png;base64,AA==\n">\n',
  );
  // The `$` ties the list to the end of the note, so one more link behind the expected ones would
  // fail the test.
  const note = (links: string) => ({
    value: { note: expect.stringMatching(new RegExp(`new name: ${links}$`)) },
  });
  // `none.jpg` is not named here, because this move has not broken that link.
  expect(await run('mkdir photos && mv *.jpg photos/')).toMatchObject(note('стр.html → sea 1.jpg'));
  expect(await run('mv photos/*.jpg . && rmdir photos')).toMatchObject({ ok: true });
  // Now the page moves, and its relative links are resolved from `own`. There `sea%201.jpg`
  // becomes `own/sea 1.jpg`, and the missing `none.jpg` is named as well; the web link and the
  // embedded picture are not.
  expect(await run('mkdir own && mv стр.html own/')).toMatchObject(
    note('own/стр.html → own/sea 1.jpg, own/стр.html → own/none.jpg'),
  );
});

test('photos and texts move together with the links to them; only a link to nothing is held', async () => {
  const { at, page, run } = openGuesthouse();
  const files = {
    'sea.jpg': '\0sea',
    'cut off.jpg': '',
    'rooms.md': '# Rooms\n\nAll of them look at the sea.\n',
  };
  for (const [name, text] of Object.entries(files)) writeFileSync(at(name), text);
  // `[Rooms](rooms)` leaves out the `.md`, and has to count as a link to `rooms.md`.
  writeFileSync(at('index.md'), '# The inn\n\n![](sea.jpg)\n[Rooms](rooms)\n');
  await run('ls -A; cat index.md');
  // `sed` replaces the first `](` of each line, and each link has its own line: `![](sea.jpg)`
  // becomes `![](own/sea.jpg)`.
  const tidy = (more: string) =>
    run(`mkdir own && mv *.jpg rooms.md own/ && sed -i 's/](/](own\\//' index.md${more}`);
  // The added `sed` turns `own/sea.jpg` into `own/lake.jpg`, which no file is called. That one
  // link holds the whole line, all moves included.
  expect(await tidy(' && sed -i "s/sea/lake/" index.md')).toMatchObject({
    value: { doorWord: expect.stringMatching(/lead nowhere: `index\.md → own\/lake\.jpg`\./) },
  });
  // `mkdir own` fails where the folder exists, so this success also shows that the held try has
  // left nothing behind.
  expect(await tidy('')).toMatchObject({ ok: true });
  expect(page('index.md')).toBe('# The inn\n\n![](own/sea.jpg)\n[Rooms](own/rooms)\n');
  expect(readdirSync(at('own'))).toEqual(['cut off.jpg', 'rooms.md', 'sea.jpg']);
});

test('a text may link to a page that the site builds from another text, also from one that comes with it', async () => {
  const { run, at } = openGuesthouse();
  mkdirSync(at('site'));
  writeFileSync(at('site/about.md'), '# About us\n');
  const link = (page: string) => `cat site/about.md; echo '[More](${page})' >> site/about.md`;
  // There is neither a `jobs.html` nor a `jobs.md`. The next line makes `site/jobs.md`, and from
  // then on a link to its page is accepted, even in a folder `public` that does not exist.
  expect(await run(link('jobs.html'))).toMatchObject({ ok: false });
  expect(await run(`echo '# Jobs' > site/jobs.md; ${link('jobs.html')}`)).toMatchObject({ ok: true });
  expect(await run(link('../public/jobs.html'))).toMatchObject({ ok: true });
});

test('a page with a photo is copied, and its price changed; so are all rows of a large table', async () => {
  const { at, page, call, tools, run } = openGuesthouse();
  writeFileSync(at('rooms.csv'), TABLE);
  // The order counts: the copy has to exist before it is looked at, and both files are looked at
  // before `sed` changes them.
  const lines = [
    'ls -A',
    'cp "Студия/The inn/Poster 1.html" winter.html',
    'head -2 winter.html; head -2 rooms.csv',
    "sed -i 's/80/60/' winter.html && sed -i 's/$/;EUR/' rooms.csv",
    "sed -i 's/jpeg/png/' winter.html",
  ];
  for (const line of lines) expect(await run(line)).toMatchObject({ ok: true, code: null });
  expect(page('winter.html') === POSTER.replace('80', '60').replace('jpeg', 'png')).toBe(true);
  // `sed` appends to each line, header included, and the table ends in a line break, so each break
  // gets exactly one `;EUR` in front: `1;3` at the end of a row becomes `1;3;EUR`.
  expect(page('rooms.csv') === TABLE.replaceAll('\n', ';EUR\n')).toBe(true);
  // By now the page says $60, so the old text is not found and the edit fails. What remains undone
  // is told by the words that the new text has and the old one has not.
  const edit = { path: at('winter.html'), old_text: 'Room: $70', new_text: 'Room with breakfast: $70' };
  expect(await call('file_edit', edit)).toMatchObject({ ok: false });
  expect(tools.undoneChanges()).toMatchObject([{ file: 'winter.html', words: ['with', 'breakfast'] }]);
});

test('a move of a large file that a crash cuts off ends at the next start', async () => {
  const { at, root, move } = openGuesthouse();
  const crashed = tempFolder();
  // Copies project and backups just before the rename is carried out, which is the state that a
  // crash at this point would leave. Then the call goes on as usual, so the move itself still
  // succeeds.
  callWith((name, given) => {
    if (name === 'renameSync' && given[0] === at('Все гости.csv')) {
      cpSync(root, join(crashed, 'project'), { recursive: true });
      cpSync(backupDir(), join(crashed, 'backups'), { recursive: true });
    }
    return callHere(name, given);
  });
  expect(await move('Все гости.csv', 'guests.csv')).toMatchObject({ ok: true });
  callWith(callHere);
  // Lays the earlier state over the finished one: the old name comes back, and the empty
  // `guests.csv` overwrites the full one.
  cpSync(join(crashed, 'project'), root, { recursive: true });
  cpSync(join(crashed, 'backups'), backupDir(), { recursive: true });
  const sizes = () =>
    readdirSync(root).flatMap((name) => (name.endsWith('.csv') ? [[name, statSync(at(name)).size]] : []));
  // Counted in bytes, as `statSync` does; `length` would count each Cyrillic letter once instead
  // of twice.
  const size = Buffer.byteLength(TABLE.repeat(8));
  // The new name is already taken by an empty file before the rename, so a cut-off move shows both
  // names.
  expect(sizes()).toEqual([
    ['guests.csv', 0],
    ['Все гости.csv', size],
  ]);
  await endCutMoves();
  expect(sizes()).toEqual([['guests.csv', size]]);
});

test('a package is renamed in one line, with its files, its name in them and all that imports it', async () => {
  const { at, root, write, startTurn, person } = openChat('auto');
  write({
    'packages/setting/package.json':
      '{\n  "name": "@inn/setting",\n  "private": true,\n  "type": "module",\n  "exports": "./index.ts"\n}\n',
    'packages/setting/index.ts': 'export const walls = 3;\n',
    'packages/setting/index.test.ts':
      "import { walls } from '@inn/setting';\n\nconsole.assert(walls === 3);\n",
    'packages/setting/notes.txt': 'Call the roofer.\n',
    'app.ts': "import { walls } from '@inn/setting';\n\nconsole.log(walls);\n",
  });
  const { call, readMap } = startTurn('Call the package "setting" resets everywhere.', {
    commandTools: true,
  });
  const run = (line: string) => call('command', { executable: 'sh', argv: ['-c', line], cwd: root });
  // Of all these files `app.ts` alone is noted as read; the line also changes files of the package
  // that are not.
  for (const name of ['app.ts']) readMap.noteReadOutput(at(name), readFileSync(at(name), 'utf8'));
  // `#` separates the parts of the `sed` order because the names contain slashes. `grep -rl` finds
  // `package.json`, the test and `app.ts`; `index.ts` and `notes.txt` move unchanged.
  const rename =
    "mv packages/setting packages/resets && grep -rl inn/setting . | xargs sed -i 's#inn/setting#inn/resets#'";
  // Of a text of which little is left nobody knows whether it is the same.
  expect(await run(`${rename}; echo Done > packages/resets/notes.txt`)).toMatchObject({ ok: false });
  // The same `mv` can work a second time because the refused line has left `packages/setting`
  // where it was.
  expect(await run(rename)).toMatchObject({ ok: true });
  expect([existsSync(at('packages/setting')), person.cards]).toEqual([false, []]);
  expect(readFileSync(at('packages/resets/package.json'), 'utf8')).toContain('@inn/resets');
  expect(readFileSync(at('app.ts'), 'utf8')).toContain('@inn/resets');
});

test('a script gets its new name in one line, and names itself by it', async () => {
  const { at, root, write, startTurn } = openChat('auto');
  // Twelve lines that the rename leaves alone, beside the single one in which the script names
  // itself. That is enough likeness to know it again.
  const lines = Array.from({ length: 12 }, (_none, at) => `print(${at})`);
  const script = (name: string) => `# Run it by: python3 ${name}.py\n${lines.join('\n')}\n`;
  write({ 'council.py': script('council'), 'weekly.py': 'import council\n', 'run.py': 'print(1)\n' });
  const { call, readMap } = startTurn('Call council.py report.py.', { commandTools: true });
  readMap.noteReadOutput(at('weekly.py'), 'import council\n');
  const run = (line: string) => call('command', { executable: 'sh', argv: ['-c', line], cwd: root });
  const rename = 'mv council.py report.py && grep -rl council . | xargs sed -i s/council/report/';
  // Of another script nobody can tell that it is the old one.
  expect(await run(`${rename}; echo 'print(1)' > report.py`)).toMatchObject({ ok: false });
  // One shared line, `print(1)`, does not make `sums.py` the successor of `run.py`, so this counts
  // as a deletion and is refused.
  expect(await run('rm run.py; printf "print(1)\\nprint(2)\\n" > sums.py')).toMatchObject({ ok: false });
  expect(await run(rename)).toMatchObject({ ok: true });
  expect([existsSync(at('council.py')), readFileSync(at('report.py'), 'utf8')]).toEqual([
    false,
    script('report'),
  ]);
  expect(readFileSync(at('weekly.py'), 'utf8')).toBe('import report\n');
});

const PARCEL = `use super::{Customer, Size};

pub type ParcelId = u64;

#[derive(Clone, Debug)]
pub struct Parcel {
    pub id: ParcelId,
    pub customer: Customer,
    pub size: Size,
}

impl Parcel {
    pub fn new(id: ParcelId, customer: Customer, size: Size) -> Self {
        Parcel { id, customer, size }
    }
}
`;
const PARCELS = `use crate::domain::{Parcel, ParcelId};

#[derive(Default)]
pub struct Parcels {
    all: BTreeMap<ParcelId, Parcel>,
}

impl Parcels {
    pub fn put(&mut self, parcel: Parcel) {
        self.all.insert(parcel.id, parcel);
    }
    pub fn get(&self, id: ParcelId) -> Option<&Parcel> {
        self.all.get(&id)
    }
}
`;
const CARD = `import './ParcelCard.css';
import type { Parcel } from '../parcel-list';

export function ParcelCard({ parcel }: { parcel: Parcel }) {
  return <li className="parcel-card">{parcel.id}</li>;
}
`;
/**
 * Serves for paths and texts alike and covers compounds: `ParcelId` becomes `ShipmentId`,
 * `parcels.rs` becomes `shipments.rs`. It must do the same as `WORDS`, as the expected files are
 * computed with it and the real ones with `sed` or `perl`.
 */
const asShipment = (text: string) => text.replaceAll('parcel', 'shipment').replaceAll('Parcel', 'Shipment');
const WORDS = 's/parcel/shipment/g; s/Parcel/Shipment/g';

test.each([
  [
    'modules',
    { 'src/domain/parcel.rs': PARCEL, 'src/store/parcels.rs': PARCELS },
    `mv src/domain/parcel.rs src/domain/shipment.rs && mv src/store/parcels.rs src/store/shipments.rs &&
      grep -rli parcel src | xargs sed -i '${WORDS}'`,
  ],
  [
    'a component with its folder',
    {
      'src/ParcelCard/ParcelCard.tsx': CARD,
      'src/ParcelCard/ParcelCard.css': '.parcel-card {\n  color: red;\n}\n',
      'src/ParcelCard/index.ts': "export * from './ParcelCard';\n",
      'docs/parcel-card.md': '# Parcel card\n\nIt shows a parcel.\n',
    },
    `mv src/ParcelCard src/ShipmentCard && cd src/ShipmentCard && mv ParcelCard.tsx ShipmentCard.tsx &&
      mv ParcelCard.css ShipmentCard.css && cd ../.. && mv docs/parcel-card.md docs/shipment-card.md &&
      find src docs -type f -exec sed -i '${WORDS}' {} +`,
  ],
  [
    'a script whose name has two words',
    { 'tools/parcel_list.py': 'class ParcelList:\n    parcels = []\n\n\nparcel_list = ParcelList()\n' },
    `mv tools/parcel_list.py tools/shipment_list.py && perl -pi -e '${WORDS}' tools/*.py`,
  ],
])('a word gets another name in one line, also where most lines say it: %s', async (_, files, line) => {
  const { at, root, write, startTurn, person } = openChat('auto');
  write(files);
  const { call } = startTurn('We say shipment now, not parcel. Rename it everywhere.', {
    commandTools: true,
  });
  const run = (argv: string) => call('command', { executable: 'sh', argv: ['-c', argv], cwd: root });
  // Keys keep the order in which they are written, so this is the first file of the row. Its new
  // path is then overwritten with two foreign lines.
  const [first = ''] = Object.keys(files);
  // What stands there in the end is another text.
  const other = `${line}; printf 'shipment();\\nsend(shipment);\\n' > ${asShipment(first)}`;
  // Without enough likeness the old file counts as deleted and not as moved, which the code of the
  // refusal shows.
  expect(await run(other)).toMatchObject({ ok: false, code: 'TASK_WORKCOPY_DELETE_UNSUPPORTED' });
  expect(await run(line)).toMatchObject({ ok: true });
  for (const [name, text] of Object.entries(files))
    expect([existsSync(at(name)), readFileSync(at(asShipment(name)), 'utf8')]).toEqual([
      false,
      asShipment(text),
    ]);
  expect(person.cards).toEqual([]);
});

test('a type gets another name together with its file, which is called otherwise', async () => {
  const { at, root, write, startTurn } = openChat('auto');
  // No line holds the type twice, so the `sed` below does without `g`. The file name goes from
  // `line` to `item` while the type goes from `OrderLine` to `Item`, so the two renames differ.
  const text = (type: string) =>
    `pub struct ${type} {\n    size: u32,\n}\n\nimpl ${type} {\n    pub fn new(size: u32) -> ${type} {\n        ${type} { size }\n    }\n}\n`;
  write({ 'line.rs': text('OrderLine') });
  const { call } = startTurn('Call OrderLine Item.', { commandTools: true });
  const run = (line: string) => call('command', { executable: 'sh', argv: ['-c', line], cwd: root });
  const rename = 'mv line.rs item.rs && sed -i s/OrderLine/Item/ item.rs';
  // A single foreign line at the end is enough to refuse what passes without it.
  expect(await run(`${rename}; echo 'fn other() {}' >> item.rs`)).toMatchObject({ ok: false });
  expect(await run(rename)).toMatchObject({ ok: true });
  expect([existsSync(at('line.rs')), readFileSync(at('item.rs'), 'utf8')]).toEqual([false, text('Item')]);
});

test('a letter for one month is not the one for the next, though only that word is another', async () => {
  const { at, root, write, startTurn } = openChat('auto');
  write({ 'rent-march.md': 'Dear Ada\n\nPlease pay 500 euros for March.\n' });
  const { call } = startTurn('Write the letter for April.', { commandTools: true });
  // File name and text change by the same word, as in the renames above, yet here the old letter
  // must stay: the result is a second letter.
  const line = 'mv rent-march.md rent-april.md; sed -i s/March/April/ rent-april.md';
  const ended = await call('command', { executable: 'sh', argv: ['-c', line], cwd: root });
  expect([ended.ok, existsSync(at('rent-march.md'))]).toEqual([false, true]);
});

// In the second pair just the braces and the empty line agree, which is the frame of any such
// function and proves no kinship.
test.each([
  ['pay();\n', 'other();\n'],
  ['function pay() {\n  send(1);\n}\n\n', 'function sum() {\n  count();\n}\n\n'],
])('a file whose place is taken by another of its name has not moved: %j and %j', async (old, now) => {
  const { at, root, write, startTurn } = openChat('auto');
  write({ 'lib/index.js': old });
  const { call } = startTurn('Write the new page.', { commandTools: true });
  // The new file has the same last name, `index.js`, and is there before the old one goes. This
  // looks like a move by name, so the text has to decide.
  const line = `mkdir new; printf '${now}' > new/index.js; rm lib/index.js`;
  const ended = await call('command', { executable: 'sh', argv: ['-c', line], cwd: root });
  expect([ended.ok, existsSync(at('lib/index.js'))]).toEqual([false, true]);
});
