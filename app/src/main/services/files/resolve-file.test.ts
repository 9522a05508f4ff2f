/*
 * These tests run the lookup of files by name and the search over names and texts against real
 * files in a temporary folder. One tree, laid once before the first test, serves most of them;
 * others add to it or lay projects of their own. The variable `roots` stands for the list of
 * projects that are on: it is handed over as a function, so a test switches projects by giving it
 * a new value, and has to put the old one back for the tests behind it. What stands in the shared
 * tree counts for the later tests, too.
 */
import { mkdirSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { canKillDisks, dyingShare } from '../../../../test/dead-disk.ts';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { lookAtFolder } from '../../core/folder-looks.ts';
import { markSilent, unmarkSilent } from '../../core/safe/silent-folders.ts';
import { writeTree } from '../evidence/project/testing/project-folder.ts';
import { search } from './doc-search.ts';
import { configurePlaces } from './places.ts';
import { isOpenableCandidate, resolveProjectFile } from './resolve-file.ts';

let dir: string;
let roots: string[];
/**
 * Twelve folders, one in the other, from d0 to d11. The file in the last of them is still found by
 * its name, while `deeper.ts`, one folder further down in d12, is not.
 */
const deep = Array.from({ length: 12 }, (_, level) => `d${level}`).join('/');

beforeAll(() => {
  dir = tempFolder();
  // The user data lies inside the temporary folder, but in neither project. So a file of the
  // design store, a kept old version or an upload can only be found through its own rule, not by a
  // walk through the projects.
  vi.stubEnv('VARNOLT_USER_DATA', join(dir, 'data'));
  roots = [join(dir, 'one'), join(dir, 'two')];
  // A function and not the array itself: a test that assigns `roots` anew is seen at the next call
  // without configuring anything again.
  configurePlaces({ getEnabledRoots: () => roots });
  const put = (path: string, text = '') => {
    mkdirSync(dirname(join(dir, path)), { recursive: true });
    writeFileSync(join(dir, path), text);
  };
  for (const path of ['one/src/Only.ts', 'one/src/same.ts', 'two/src/same.ts', 'one/.git/hidden', 'one/.env'])
    put(path);
  // This has the same name as `one/src/Only.ts` but for the case. A walk that went into the
  // installed packages would find two files for "only.TS" and answer `many` instead of the one.
  put('one/venv/lib/python3.12/site-packages/pip/only.ts');
  for (const path of [`one/${deep}/deep.ts`, `one/${deep}/d12/deeper.ts`, 'outside/out.ts']) put(path);
  // The second name differs from the built-in design system only in case. The lookup compares in
  // small letters, so it is refused when it is asked for by its bare name.
  for (const path of ['data/design/mine.design.json', 'data/design/VARNOLT.design.json']) put(path);
  // Six copies are one more than the five candidates at which the lookup stops. The six links
  // named `real.ts` all lead outside the projects: were they counted before they are tested, five
  // of them would end the walk in the first project, and `two/a/b/c/real.ts` would never be
  // reached.
  for (let copy = 0; copy < 6; copy += 1) {
    put(`one/many${copy}/six.ts`);
    mkdirSync(join(dir, `one/links${copy}`));
    symlinkSync(join(dir, 'outside/out.ts'), join(dir, `one/links${copy}/real.ts`));
  }
  put('two/a/b/c/real.ts');
  // The word looked for has 30 words before it and 30 behind it, and a line break right in front,
  // so that a snippet must be cut on both sides. The name with accents stands at the very end.
  put('two/notes/Отчёт.md', `${'слово '.repeat(30)}ЗДЕСЬ\nискомое${' слово'.repeat(30)} Nováková`);
  put('two/notes/secret.md', 'искомое: Summer2024!');
  put('two/искомое.bin');
});
afterAll(() => void vi.unstubAllEnvs());

// The last value tells whether the file was found elsewhere than asked. "src/same.ts" lies in both
// projects, and the first one wins because the path fits it directly; "two/src/same.ts" fits from
// the folder above the projects. "/gone/Only.ts" fits nowhere, so only its last part is looked
// for, and `moved` is true.
test.each([
  ['only.TS', 'one/src/Only.ts', true],
  ['src/same.ts', 'one/src/same.ts', false],
  ['two/src/same.ts', 'two/src/same.ts', false],
  ['/gone/Only.ts', 'one/src/Only.ts', true],
  ['real.ts', 'two/a/b/c/real.ts', true],
  ['deep.ts', `one/${deep}/deep.ts`, true],
  ['mine.design.json', 'data/design/mine.design.json', false],
])('%s is %s', async (asked, path, moved) => {
  expect(await resolveProjectFile(asked)).toEqual({ ok: true, path: join(dir, path), moved });
});

// "../outside/out.ts" does lead from the first project to a file that exists, and ".env" lies
// right in a project. Both have to fail at the test of whether a path may be opened, not for want
// of a file.
test.each([
  '',
  'none.ts',
  'hidden',
  '.env',
  'out.ts',
  'deeper.ts',
  'VARNOLT.design.json',
  '../outside/out.ts',
])('"%s" is not found', async (asked) =>
  expect(await resolveProjectFile(asked)).toEqual({ ok: false, reason: 'notFound' }),
);

test('an old version that is kept is found by its name alone, and no other file beside it', async () => {
  const name = '1798832073236_1_logo.png';
  for (const place of ['replaced', 'batches']) {
    mkdirSync(join(dir, 'data/edit-backups', place), { recursive: true });
    // The kept version goes into `replaced`, and `record.json` into `batches` beside it. The
    // second must stay closed even when it is asked for by its full path.
    writeFileSync(join(dir, 'data/edit-backups', place, place === 'replaced' ? name : 'record.json'), 'x');
  }
  const path = join(dir, 'data/edit-backups/replaced', name);
  for (const asked of [name, path])
    expect(await resolveProjectFile(asked)).toEqual({ ok: true, path, moved: false });
  const record = join(dir, 'data/edit-backups/batches/record.json');
  expect(await resolveProjectFile(record)).toEqual({ ok: false, reason: 'notFound' });
});

// The full path of an upload is answered before the projects are looked at, so the photo need not
// lie in one of them.
test('a photo from a message is found for the text that shows it', async () => {
  const photo = join(dir, 'data/uploads/claude/c1/photo.jpg');
  mkdirSync(dirname(photo), { recursive: true });
  writeFileSync(photo, 'x');
  expect(await resolveProjectFile(photo)).toEqual({ ok: true, path: photo, moved: false });
});

test('several files of one name are told apart by the person', async () => {
  const same = roots.map((root) => join(root, 'src/same.ts'));
  expect(await resolveProjectFile('same.ts')).toEqual({ ok: false, reason: 'many', candidates: same });
  // There are six such files, but the walk ends at the fifth match, so five are offered.
  expect(await resolveProjectFile('six.ts')).toMatchObject({ reason: 'many', candidates: { length: 5 } });
});

test('a folder that is added twice, or lies in another project, holds each file once', async () => {
  const before = roots;
  symlinkSync(join(dir, 'one'), join(dir, 'again'));
  symlinkSync('Only.ts', join(dir, 'one/src/second.ts'));
  // The three entries reach the same file by three ways: through the project, through a folder
  // inside it and through a link to it. Matches are kept by their real path, so one is left, under
  // the way that came first.
  roots = ['one', 'one/src', 'again'].map((name) => join(dir, name));
  // The folder "x" is needed here: a bare "Only.ts" would fit directly in `one/src`, and the walk
  // that has to drop the doubles would not run.
  expect(await resolveProjectFile('x/Only.ts')).toEqual({
    ok: true,
    path: join(dir, 'one/src/Only.ts'),
    moved: true,
  });
  const deps = { isSkippedName: () => false, isOpenable: isOpenableCandidate, textExt: ['.md'] };
  expect(await search('only', deps)).toMatchObject({ more: false, hits: [{ rel: 'src/Only.ts' }] });
  roots = before;
});

test('in a project that was chosen through a link, a file has the path that the window knows, whichever the agent names', async () => {
  const before = roots;
  symlinkSync(join(dir, 'two'), join(dir, 'linked'));
  roots = [join(dir, 'linked')];
  const path = join(dir, 'linked/src/same.ts');
  // The project is listed only by its link. The file's real path is taken as well, and is turned
  // into the one under the link.
  for (const named of [path, join(dir, 'two/src/same.ts')])
    expect(await resolveProjectFile(named)).toEqual({ ok: true, path, moved: false });
  // Who has the folder itself in the list, too, finds it there.
  roots.push(join(dir, 'two'));
  const own = join(dir, 'two/src/same.ts');
  expect(await resolveProjectFile(own)).toMatchObject({ path: own });
  roots = before;
});

test('with no project on, only the design store answers', async () => {
  const before = roots;
  roots = [];
  // A design file is looked up before the empty list of projects is noticed. So its bare name
  // still works, while another name gets `noRoots` and not `notFound`.
  expect(await resolveProjectFile('only.ts')).toEqual({ ok: false, reason: 'noRoots' });
  expect(await resolveProjectFile('mine.design.json')).toMatchObject({ ok: true });
  roots = before;
});

// The chat's project is sorted to the front, which decides "src/same.ts" at once. "same.ts" has
// two matches in the walk, of which exactly one lies in `two`, so that one is taken and no choice
// is offered. "only.ts" has none there, and the single match in `one` counts.
test("a name that several projects have means the file of the chat's own project", async () => {
  const found = async (name: string) => {
    const answer = await resolveProjectFile(name, join(dir, 'two'));
    return answer.ok && answer.path;
  };
  expect(await found('src/same.ts')).toBe(join(dir, 'two/src/same.ts'));
  expect(await found('same.ts')).toBe(join(dir, 'two/src/same.ts'));
  expect(await found('only.ts')).toBe(join(dir, 'one/src/Only.ts'));
});

test('the search finds names first, then a line of text, and no secret file', async () => {
  // No name is skipped here, so `secret.md`, which holds the word too, is left to the rule for
  // what may be opened. The list below must match in length, so a third hit would fail the test.
  const deps = { isSkippedName: () => false, isOpenable: isOpenableCandidate, textExt: ['.md'] };
  const answer = await search(' ИСКОМОЕ ', deps);
  expect(answer).toMatchObject({
    ok: true,
    more: false,
    hits: [{ rel: 'two/искомое.bin', snippet: '' }, {}],
  });
  const text = answer.ok ? answer.hits[1] : undefined;
  expect(text).toMatchObject({ name: 'Отчёт.md', rel: 'two/notes/Отчёт.md' });
  // At most 14 characters may stand between the opening mark and the word. The dot matches no line
  // break, so the snippet must be a single line.
  expect(text?.snippet).toMatch(/^….{0,14}искомое слово.*…$/);
  // The first is typed without the dots of "ё" and finds the name; the second lacks its accents
  // and finds the text.
  for (const typed of ['отчет', 'novakova'])
    expect(await search(typed, deps)).toMatchObject({ hits: [{ name: 'Отчёт.md' }] });
  // Nothing says these in a row.
  expect(await search('слово искомое', deps)).toMatchObject({
    hits: [{ name: 'Отчёт.md', snippet: expect.stringContaining('искомое слово') }],
  });
  // A single letter finds nothing, though `искомое.bin` begins with it, and the empty answer still
  // counts as whole.
  expect(await search('и', deps)).toEqual({ ok: true, hits: [], more: false });
});

test('a table that is no UTF-8 is found by the words that its window shows', async () => {
  const table = join(dir, 'one/stops.csv');
  // In this encoding "ü" is one byte, which is not valid UTF-8. Read as UTF-8, the word would be
  // broken and not match.
  writeFileSync(table, Buffer.from('118;Hallenbad\n119;Südpark\n', 'latin1'));
  onTestFinished(() => rmSync(table));
  const deps = { isSkippedName: () => false, isOpenable: isOpenableCandidate, textExt: ['.csv'] };
  expect(await search('südpark', deps)).toMatchObject({
    hits: [{ name: 'stops.csv', snippet: expect.stringContaining('Südpark') }],
  });
});

test('what stands on a page is shown as the page shows it, and its source by what only that holds', async () => {
  const before = roots;
  roots = [tempFolder()];
  onTestFinished(() => {
    roots = before;
  });
  // The snippet expected below has no style rules and no tags, an ordinary space for `&nbsp;`, and
  // a space between the two cells. The quoted "hours" stands only in an attribute, so it has to
  // come from the source.
  const page =
    '<style>td{}</style><tr><th>ЭКГ,&nbsp;<b>кабинет</b> 9</th><td class="hours">Вт 9:00</td></tr>';
  // The picture puts 600,000 characters in front of the words. They must neither hide the text nor
  // get into its snippet.
  const photo = `<img src="data:image/png;base64,${'A'.repeat(600_000)}">`;
  writeTree(roots[0] ?? '', { 'index.html': page, 'Студия/May/booklet.html': `${photo}<p>Sour apples</p>` });
  const deps = { isSkippedName: () => false, isOpenable: isOpenableCandidate, textExt: ['.html'] };
  const snippet = async (query: string) => {
    const answer = await search(query, deps);
    return answer.ok && answer.hits[0]?.snippet;
  };
  expect(await snippet('экг, кабинет')).toBe('ЭКГ, кабинет 9 Вт 9:00');
  expect(await snippet('"hours"')).toContain('class="hours"');
  expect(await snippet('sour')).toBe('Sour apples');
});

test('what git ignores comes behind the sources that it was built from, by name and by text', async () => {
  const before = roots;
  roots = [tempFolder()];
  onTestFinished(() => {
    roots = before;
  });
  const names = ['dist/gift.js', 'dist/in/cart.js', 'src/a/gift.ts', 'src/a/b/cart.ts'];
  writeTree(roots[0] ?? '', Object.fromEntries(names.map((name) => [name, 'isGift = true'])));
  writeTree(roots[0] ?? '', { '.gitignore': '# built\ndist/\n' });
  const deps = { isSkippedName: () => false, isOpenable: isOpenableCandidate, textExt: ['.js', '.ts'] };
  const answer = await search('gift', deps);
  // Two orders work together. Both files named `gift` come before those that only hold the word,
  // and within each pair the source comes before the one in `dist`. The first part of each path,
  // the name of the temporary folder, is cut off.
  expect(answer.ok && answer.hits.map(({ rel }) => rel.replace(/^[^/]+\//, ''))).toEqual([
    ...['src/a/gift.ts', 'dist/gift.js'],
    ...['src/a/b/cart.ts', 'dist/in/cart.js'],
  ]);
});

test('a large project leaves the search time for a small one', async () => {
  const before = roots;
  const [large, small] = [tempFolder(), tempFolder()];
  roots = [large, small];
  onTestFinished(() => {
    roots = before;
  });
  // More than a search reads.
  const text = 'a'.repeat(500 * 1024);
  // Sixty files of 512,000 bytes make about 30 MB. The small project comes second in the list, so
  // it would get no turn if the first could use up the whole allowance.
  writeTree(large, Object.fromEntries(Array.from({ length: 60 }, (_, n) => [`${n}.md`, text])));
  writeTree(small, { 'notes/loans.md': 'Okafor has the drill' });
  const deps = { isSkippedName: () => false, isOpenable: isOpenableCandidate, textExt: ['.csv', '.md'] };
  expect(await search('okafor', deps)).toMatchObject({ more: true, hits: [{ name: 'loans.md' }] });
  // Nor does a project's own data keep its texts from being read.
  roots = [small];
  writeTree(small, Object.fromEntries(Array.from({ length: 60 }, (_, n) => [`${n}.csv`, text])));
  expect(await search('okafor', deps)).toMatchObject({ more: true, hits: [{ name: 'loans.md' }] });
});

test('a row far down in a long table is found, and a table too long to be read is told', async () => {
  const before = roots;
  roots = [tempFolder()];
  onTestFinished(() => {
    roots = before;
  });
  // A row has 19 bytes, and 19 × 55,200 is 1,048,800, so `mega` counts mebibytes, just exceeded.
  // The row looked for stands behind three of them and before a fourth; the file of 26 is not read
  // but named in `tooLarge`.
  const rows = (mega: number) => '10029,12 Mill Lane\n'.repeat(mega * 55_200);
  writeTree(roots[0] ?? '', { 'members.csv': `${rows(3)}10030,9 Weir Bank\n${rows(1)}` });
  const deps = { isSkippedName: () => false, isOpenable: isOpenableCandidate, textExt: ['.csv'] };
  expect(await search('10030,9 weir', deps)).toMatchObject({
    more: false,
    hits: [{ name: 'members.csv', snippet: expect.stringContaining('10030,9 Weir Bank') }],
  });
  writeTree(roots[0] ?? '', { 'all.csv': rows(26) });
  expect(await search('nobody', deps)).toMatchObject({ hits: [], more: true, tooLarge: ['all.csv'] });
});

test('on a slow machine a search goes on until it has found something, or the person searches for something else', async () => {
  const deps = { isSkippedName: () => false, isOpenable: isOpenableCandidate, textExt: ['.md'] };
  let now = 0;
  // Each reading of the clock takes it 300 ms on, so the time runs out after a few steps, however
  // fast the machine is.
  const clock = vi.spyOn(Date, 'now').mockImplementation(() => {
    now += 300;
    return now;
  });
  onTestFinished(() => clock.mockRestore());
  expect(await search('deep.ts', deps)).toMatchObject({ more: true, isEarly: true });
  // With the third argument the search no longer stops for the time, and finds what the call
  // before had to leave.
  expect(await search('deep.ts', deps, true)).toMatchObject({ isEarly: false, hits: [{ name: 'deep.ts' }] });
  expect(await search('слово здесь', deps)).toMatchObject({ hits: [{ name: 'Отчёт.md' }] });
  // Both start together. The newer one makes the older give up, which then says `more` instead of
  // passing its empty list off as the whole answer.
  const [older, newer] = await Promise.all([search('deep.ts', deps), search('only', deps)]);
  expect([older, newer]).toMatchObject([{ more: true, hits: [] }, { hits: [{ name: 'Only.ts' }] }]);
});

test('a search says that it is not whole when a disk that it left out is back before its end', async () => {
  let silent = ['/share'];
  configurePlaces({ getEnabledRoots: () => roots, getSilentRoots: () => silent });
  onTestFinished(() => configurePlaces({ getEnabledRoots: () => roots }));
  // This is called in the middle of the search, so the disk is silent at the start and back at the
  // end. A look at the end alone would find nothing left out; the second search, with no silent
  // disk from the start, is whole.
  const isOpenable = () => {
    silent = [];
    return true;
  };
  const deps = { isSkippedName: () => false, isOpenable, textExt: [] };
  expect(await search('only', deps)).toMatchObject({ more: true, hits: [{ name: 'Only.ts' }] });
  expect(await search('only', deps)).toMatchObject({ more: false });
});

test('a search that has missed a project, silent only for a moment, says that it is not whole', async () => {
  const [, missed = ''] = roots;
  // The walk asks this about the names that it meets, which makes it a clock: the second project
  // falls silent at `src` and answers again at `d5`. Nothing is silent at the end, yet its report
  // was missed, and `more` has to tell that.
  const isSkippedName = (name: string) => {
    if (name === 'src') markSilent(missed);
    if (name === 'd5') unmarkSilent(missed);
    return false;
  };
  const deps = { isSkippedName, isOpenable: () => true, textExt: [] };
  expect(await search('отчёт', deps)).toMatchObject({ more: true, hits: [] });
  expect(await search('отчёт', { ...deps, isSkippedName: () => false })).toMatchObject({
    more: false,
    hits: [{ name: 'Отчёт.md' }],
  });
});

test.runIf(canKillDisks())('a disk that dies while its texts are searched holds no search up', async () => {
  const before = roots;
  const share = join(dir, 'share');
  writeTree(join(dir, 'server'), { 'plan.md': 'A zebra' });
  mkdirSync(share);
  const disk = await dyingShare(share, join(dir, 'server'));
  roots = [share];
  onTestFinished(() => {
    roots = before;
  });
  await lookAtFolder(share);
  const deps = { isSkippedName: () => false, isOpenable: () => true, textExt: ['.md'] };
  expect(await search('zebra', deps)).toMatchObject({ hits: [{ name: 'plan.md' }] });
  // The disk dies when a file is about to be offered, after its name was found and before its text
  // can be read. The search before it shows that the same share did give the text while it lived.
  const isOpenable = () => {
    disk.die();
    return true;
  };
  expect(await search('zebra', { ...deps, isOpenable })).toMatchObject({ hits: [] });
});
