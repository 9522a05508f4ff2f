import { execSync } from 'node:child_process';
import {
  existsSync,
  mkdirSync,
  renameSync,
  rmSync,
  statSync,
  symlinkSync,
  truncateSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { userInfo } from 'node:os';
import { join, relative } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { canKillDisks, killDisk } from '../../../../test/dead-disk.ts';
import { ownDisk } from '../../../../test/own-disk.ts';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { gitLine } from '../../../shared/git-line.ts';
import { recordOf } from '../../../shared/values.ts';
import { t } from '../../core/i18n.ts';
import { namesIn } from '../../core/look-up.ts';
import { configureDocReaders, watchTree } from '../files/index.ts';
import { documentReaders } from '../files/testing/document-readers.ts';
import { docxWith } from '../files/testing/documents.ts';
import { PATHS_CAP } from './changed-paths.ts';
import { refuse } from './refusals.ts';
import { createRepoWatch } from './repo-watch.ts';
import { gitWindow } from './testing/git-window.ts';
import { repository } from './testing/repository.ts';

test('a window can name only an enabled project, exactly as it is listed', async () => {
  const { root } = repository();
  const page = gitWindow([root]);
  for (const folder of [`${root}/`, join(root, '.git'), repository().root, 7 as never])
    expect(await page.gitStatus(folder)).toEqual(refuse('main.git.badProject'));
  expect(await page.gitStatus()).toMatchObject({ isRepo: true, dir: root, count: 0 });

  const empty = gitWindow([]);
  expect(await empty.gitLog()).toEqual({ ok: true, isRepo: false, dir: null });
  expect(await empty.gitCommit('')).toEqual(refuse('main.git.commitNoDir'));
  expect(await empty.gitRevertUnsaved()).toEqual(refuse('main.git.chooseProject'));
});

test('the state of all projects holds real names inside each project, and never calls a failure clean', async () => {
  const large = repository({ 'top.md': '', 'site/old name.md': 'moved\n' });
  const names = ['a -> b', 'tab\there', 'line\nbreak', '"quoted"\\', '-dash', 'меню <b>.md'];
  large.git('mv', 'site/old name.md', 'site/new name.md');
  large.write({
    'top.md': 'x',
    'site/fresh/a': '',
    'site/fresh/b': '',
    ...Object.fromEntries(names.map((name) => [`site/${name}`, ''])),
  });
  large.git('remote', 'add', 'origin', 'git@github.com:ann/shop.git');
  const [broken, massive] = [repository(), repository()];
  broken.write({ '.git/index': 'damaged' });
  massive.write(Object.fromEntries(Array.from({ length: PATHS_CAP + 1 }, (_none, at) => [`f${at}`, ''])));
  const page = gitWindow([
    join(large.root, 'site'),
    broken.root,
    massive.root,
    '/no/such/folder',
    tempFolder(),
  ]);

  const answer = await page.gitStatusAll({ withRemote: true });
  const [site, failed, capped, gone, plain] = answer.ok ? answer.projects : [];
  // Each file of the new folder counts, as in the window of the changes.
  expect(site).toMatchObject({ count: 10, github: 'ann/shop' });
  expect(site?.paths?.toSorted()).toEqual([...names, 'fresh/a', 'fresh/b', 'new name.md'].sort());
  expect(failed).toMatchObject({ isRepo: true, error: expect.stringContaining('index'), github: null });
  expect([capped?.capped, capped?.paths]).toEqual([true, undefined]);
  expect([gone?.exists, plain?.exists, plain?.isRepo]).toEqual([false, true, false]);
  for (const read of [page.gitStatus, page.gitDiff, page.gitRevertUnsaved])
    expect((await read(broken.root)).ok).toBe(false);
});

test.runIf(canKillDisks())(
  'a disk that dies while its repository is sought holds up no other project',
  async () => {
    const [dead, other] = [repository().root, repository().root];
    const page = gitWindow([dead, other]);
    const answer = page.gitStatusAll({ changed: dead });
    killDisk(dead);
    expect(await answer).toEqual({ ok: true, projects: [] });
    expect(await page.gitStatusAll()).toMatchObject({
      projects: [
        { dir: dead, exists: false },
        { dir: other, exists: true },
      ],
    });
  },
);

test('a change asks only about the projects of its repository, and a commit from outside is heard there', async () => {
  const { root, git, write } = repository({ 'site/a.md': 'one\n', 'shop/b.md': 'one\n' });
  const other = repository();
  const [site, shop, tree] = [join(root, 'site'), join(root, 'shop'), join(tempFolder(), 'tree')];
  git('worktree', 'add', '-q', tree);
  write({ 'site/a.md': 'two\n' });
  const answer = await gitWindow([site, other.root, shop]).gitStatusAll({ changed: shop });
  expect(answer).toMatchObject({
    projects: [
      { dir: site, count: 1 },
      { dir: shop, paths: [] },
    ],
  });

  const heard: string[] = [];
  let tellRepository = (_project: string) => {};
  const watch = createRepoWatch({
    watchTree,
    onChange: (project) => heard.push(project),
    onRepository: (listener) => {
      tellRepository = listener;
    },
  });
  onTestFinished(() => watch([]));
  const later = tempFolder();
  watch([site, shop, tree, later]);
  git('init', '-q', later);
  tellRepository(later);
  expect(heard.splice(0)).toContain(later);
  for (const [cwd, project] of [
    [root, site],
    [tree, tree],
    [later, later],
  ] as const) {
    const isHeard = () => {
      git('-C', cwd, 'commit', '-q', '--allow-empty', '-m', 'from a terminal');
      return heard.includes(project);
    };
    await expect.poll(isHeard).toBe(true);
  }
  expect(heard).not.toContain(shop);
});

test('the first save works where git knows no author, and one off a branch stages nothing', async () => {
  const { root, git, write } = repository();
  rmSync(join(root, '.git'), { recursive: true });
  git('init', '-q');
  const page = gitWindow([root]);
  expect(await page.gitCommit('  ')).toEqual({ ok: true, committed: true });
  expect(git('log', '--format=%s %ae')).toBe(
    `${t('main.git.commitDefault')} ${userInfo().username}@localhost`,
  );
  expect(await page.gitCommit('again')).toEqual(refuse('main.git.noChanges'));

  git('checkout', '-q', '--detach');
  write({ 'b.md': '' });
  expect(await page.gitCommit('lost')).toEqual(refuse('main.git.commitDetached'));
  expect(git('status', '--porcelain')).toBe('?? b.md');
});

test('no version takes along the trash of a stick that is one repository, nor what the system and office programs lay beside files', async () => {
  const { root, git, write, read } = repository();
  const page = gitWindow([root]);
  const exclude = () => read('.git/info/exclude');
  write({ '.~lock.letter.docx#': '', 'post/~$tter.docx': '', 'post/.DS_Store': '' });
  expect(await page.gitStatus()).toMatchObject({ count: 0 });
  const deleted = '.Trash-1000/files/photo.jpg';
  write({ [deleted]: 'private', 'System Volume Information/x': '', '.trash/note.md': '', 'b.md': '' });
  expect(await page.gitStatus()).toMatchObject({ changes: [{ file: '.trash/note.md' }, { file: 'b.md' }] });
  const noted = exclude();
  expect(await page.gitCommit('')).toEqual({ ok: true, committed: true });
  expect([git('ls-files').split('\n'), exclude()]).toEqual([['.trash/note.md', 'a.md', 'b.md'], noted]);
  write({ 'a.md': 'two\n' });
  expect([await page.gitRevertUnsaved(), read(deleted)]).toEqual([{ ok: true, stashed: true }, 'private']);

  // A stranger's repository leads to a file of the person's, and nothing is added there.
  const theirs = join(root, 'a.md');
  rmSync(join(root, '.git/info/exclude'));
  symlinkSync(theirs, join(root, '.git/info/exclude'));
  expect([await page.gitStatus(), read('a.md')]).toMatchObject([{ ok: true }, 'one\n']);
});

test('installed libraries get into no version, unless git has them already', async () => {
  const { root, git, write, save } = repository();
  const page = gitWindow([join(root, 'scripts')]);
  save('an action that brings its libraries along', { 'node_modules/a.js': '' });
  write({ 'scripts/.venv/pyvenv.cfg': '', 'scripts/.venv/lib/pandas.py': '', 'scripts/.venv/own.py': '' });
  write({ 'scripts/node_modules/b.js': '', 'node_modules/b.js': '', 'environment/plan.md': '' });
  write({
    'scripts/sum.py': '',
    'scripts/lib/__pycache__/sum.pyc': '',
    'scripts/.pytest_cache/README.md': '',
  });
  expect(await page.gitCommit('')).toEqual({ ok: true, committed: true });
  expect(git('ls-files').split('\n')).toEqual([
    ...['a.md', 'environment/plan.md', 'node_modules/a.js', 'node_modules/b.js', 'scripts/.venv/own.py'],
    'scripts/sum.py',
  ]);
});

test('a file of secrets gets into no version by the button, and one that was added by hand stays', async () => {
  const { root, git, write } = repository();
  const page = gitWindow([join(root, 'site')]);
  write({ 'known/.env': 'A=1' });
  git('add', 'known/.env');
  write({ 'site/a.py': '', 'site/.env': 'PASSWORD=1', 'site/.env.example': '', 'api [1]/.env': '' });
  const files = 'api [1]/.env, site/.env';
  expect(await page.gitCommit('')).toEqual({
    ...{ ok: true, committed: true },
    note: `${t('versions.savedLocal')}\n${t('main.git.secretsLeft', { files })}`,
  });
  expect(git('ls-files').split('\n')).toEqual(['a.md', 'known/.env', 'site/.env.example', 'site/a.py']);
  expect(git('status', '--porcelain')).toBe('');
  write(Object.fromEntries(Array.from({ length: 60 }, (_none, at) => [`site/${at + 10}.key`, ''])));
  const first = Array.from({ length: 3 }, (_none, at) => `site/${at + 10}.key`).join(', ');
  const shown = `${first} ${t('main.control.afterRunMore', { n: 57 })}`;
  expect(await page.gitCommit('')).toEqual(refuse('main.git.secretsLeft', { files: shown }));
  // Where git's own list can't be written.
  rmSync(join(root, '.git/info/exclude'));
  symlinkSync(join(root, 'a.md'), join(root, '.git/info/exclude'));
  write({ 'site/b.py': '' });
  expect(await page.gitCommit('')).toMatchObject({ ok: true, note: expect.stringContaining('site/.env') });
  expect(git('ls-files', 'site').split('\n')).toEqual(['site/.env.example', 'site/a.py', 'site/b.py']);
});

test('a video that GitHub would refuse gets into no version, and sending goes on', async () => {
  const { root, git, write } = repository();
  const page = gitWindow([root]);
  // As git-lfs does, which puts a note of some lines in the place of a large file.
  git('config', 'filter.notes.clean', 'wc -c');
  write({ 'film/sea.mp4': '', 'film/short.mp4': '', 'b.md': '', 'a.psd': '' });
  write({ '.gitattributes': '*.psd filter=notes\n' });
  for (const name of ['film/sea.mp4', 'a.psd']) truncateSync(join(root, name), 100 * 1024 ** 2 + 1);
  const left = t('main.git.largeLeft', { files: 'film/sea.mp4' });
  expect(await page.gitCommit('')).toMatchObject({ ok: true, note: `${t('versions.savedLocal')}\n${left}` });
  expect([git('ls-files').split('\n'), git('status', '--porcelain')]).toEqual([
    ['.gitattributes', 'a.md', 'a.psd', 'b.md', 'film/short.mp4'],
    '',
  ]);
  expect(git('cat-file', '-p', ':a.psd')).toBe(`${100 * 1024 ** 2 + 1}`);
  expect(await page.gitCommit('')).toEqual(refuse('main.git.noChanges'));
});

test('both ways back tell which of their files another program still shows as they were', async () => {
  const { root, write, first, save } = repository();
  const page = gitWindow([root]);
  write({ '.~lock.a.md#': ',ann,desk,02.01.2027 03:45,;', 'a.md': 'two' });
  const besides = t('main.git.stillOpen', { files: 'a.md' });
  expect(await page.gitRevertUnsaved()).toEqual({ ok: true, stashed: true, besides });
  save('more', { 'a.md': 'two', 'b.md': '' });
  expect(await page.gitRestoreVersion(first)).toEqual({ ok: true, besides });
});

test('a new file of secrets stays where it is when all else that is unsaved goes into the reserve', async () => {
  const { root, git, read, write } = repository();
  write({ 'a.md': 'two', 'b.md': '', '.env': 'PASSWORD=1' });
  expect(await gitWindow([root]).gitRevertUnsaved(root)).toEqual({ ok: true, stashed: true });
  expect([read('.env'), read('a.md'), git('ls-tree', '-r', '--name-only', 'stash^3')]).toEqual([
    ...['PASSWORD=1', 'one\n', 'b.md'],
  ]);
});

test('a project whose rules take in a whole folder doesn’t mean the secrets there', async () => {
  const { root, git, write, read, first } = repository({ '.gitignore': '*\n!*/\n!src/**\n!.gitignore\n' });
  const page = gitWindow([root]);
  write({ 'src/.env': 'PASSWORD=1' });
  expect(await page.gitRevertUnsaved(root)).toEqual(refuse('main.git.noUnsaved'));
  write({ 'src/a.py': '1' });
  expect(await page.gitCommit('')).toMatchObject({ ok: true, note: expect.stringContaining('src/.env') });
  const shop = join(root, 'src/shop');
  write({ 'src/a.py': '2', 'src/shop/b.py': '', 'src/shop/.env': '' });
  expect(await gitWindow([shop]).gitRevertUnsaved(shop)).toEqual({ ok: true, stashed: true });
  expect(git('status', '--short').split('\n')).toEqual(['M src/a.py', '?? src/.env', '?? src/shop/']);
  expect(namesIn(shop)).toEqual(['.env']);
  expect(await page.gitRestoreVersion(first, root)).toEqual({ ok: true });
  expect([read('src/.env'), git('log', '--all', '--format=', '--name-only', '--', '**/.env')]).toEqual([
    ...['PASSWORD=1', ''],
  ]);
});

test('what only has the name of a secret file is saved, and so is one that the project’s own rules take in', async () => {
  const { root, git, write } = repository();
  const saved = {
    '.gitignore': '.env*\n!.env.défaut\n!.env*.web\n',
    '.env.défaut': 'PORT=80\n',
    '.env.web': 'PORT=80\n',
    '.npmrc': `save-exact=true\n//npm.example/:_authToken="\${NPM_TOKEN}"\n`,
    'chapter.asc': '= Keys\n',
    'de/auth.json':
      '{ "reset": "Passwort zurücksetzen", "mfa": "2-Faktor-Authentifizierung", "by": "GitHub-Anmeldung" }',
    'slides.key': 'PK\u0003\u0004',
  };
  const left = {
    '.env.json': '{}',
    'app/.npmrc': '//npm.example/:_authToken=abc\n',
    'auth.json': '{ "http-basic": { "a.example": { "username": "ann", "password": "abc" } } }',
    'codex/auth.json': '{ "access_token": "glpat-QwErTzUiOpAsDfGhJkLy" }',
    'me.asc': '-----BEGIN PGP PRIVATE KEY BLOCK-----\n',
    'server.key': 'abc\n',
  };
  write({ ...saved, ...left });
  expect(await gitWindow([root]).gitCommit('')).toMatchObject({ ok: true });
  expect(git('ls-files', '-z').split('\0').filter(Boolean)).toEqual(['a.md', ...Object.keys(saved)].sort());
});

test.each(['the first', 'a linked'])(
  'half a film, which a crash left in a studio, gets into no version of %s work tree',
  async (which) => {
    const { root, git } = repository();
    const tree = which === 'the first' ? root : join(tempFolder(), 'linked');
    if (tree !== root) git('worktree', 'add', '-q', tree);
    // The repository may hold several projects.
    const project = join(tree, 'shop');
    const film = join(project, 'Студия/Медиа/Видео');
    mkdirSync(film, { recursive: true });
    for (const name of ['.vnt-part-4711-ab.mp4', 'film.mp4']) writeFileSync(join(film, name), name);
    expect(await gitWindow([project]).gitCommit('')).toEqual({ ok: true, committed: true });
    expect(git('-C', tree, 'ls-files', '-z').split('\0')).toEqual([
      'a.md',
      relative(tree, join(film, 'film.mp4')),
      '',
    ]);
  },
);

test('the diff shows staged changes first and new files last, and discarding parks everything but ignored files', async () => {
  const { root, git, write, read } = repository({ 'a.md': 'one\n', 'z.md': 'one\n', '.gitignore': 'own\n' });
  const page = gitWindow([root]);
  write({ 'a.md': 'later\n', 'z.md': 'staged\n', 'new.md': 'untracked\n', own: 'mine' });
  git('add', 'z.md');
  expect(await page.gitDiff()).toMatchObject({
    changes: { length: 3 },
    diff: expect.stringMatching(/\+staged.*\+later\n.*b\/new\.md\n@@ -0,0 \+1 @@\n\+untracked\n$/s),
  });
  expect(await page.gitRevertUnsaved()).toEqual({ ok: true, stashed: true });
  expect([read('a.md'), read('own'), existsSync(join(root, 'new.md'))]).toEqual(['one\n', 'mine', false]);
  expect(await page.gitRevertUnsaved()).toEqual(refuse('main.git.noUnsaved'));
  // Git never parks a repository that lies inside this one.
  repository({ 'theirs.md': '' }, join(root, 'inner'));
  expect(await page.gitRevertUnsaved()).toEqual(refuse('main.git.ownRepository', { folder: 'inner/' }));
  git('stash', 'pop');
  expect(read('new.md')).toBe('untracked\n');
  const note = t('main.git.savedWithout', { folder: 'inner' });
  expect(await page.gitCommit('')).toEqual({ ok: true, committed: true, note });
  write({ 'a.md': 'next\n' });
  expect(await page.gitCommit('')).toEqual({ ok: true, committed: true });
  write({ 'a.md': 'last\n', 'inner/theirs.md': 'changed\n' });
  expect(await page.gitCommit('')).toEqual({ ok: true, committed: true, note });
  expect(await page.gitDiff()).toMatchObject({ changes: [], inside: 'inner' });
});

test('the diff of a table that was saved in an old encoding can be read on both sides', async () => {
  const { root, write } = repository({ 'ä.csv': 'L. Groß\nH. Müller\nSchäferei\n', 'b.md': '' });
  write({ 'b.md': 'Größe\n' });
  writeFileSync(join(root, 'ä.csv'), Buffer.from('L. Groß;Brückenstraße\n', 'latin1'));
  expect(await gitWindow([root]).gitDiff()).toMatchObject({
    diff: expect.stringMatching(
      /\+Größe\n.*b\/ä\.csv\n.*-H\. Müller\n-Schäferei\n\+L\. Groß;Brückenstraße\n/s,
    ),
  });
});

test('a moved file is one change, and a new folder shows its files; each can be read alone, and the index stays', async () => {
  const text = Array.from({ length: 20 }, (_none, at) => `line ${at}\n`).join('');
  const { root, git, write } = repository({ 'old name.md': text, 'b.md': 'one\n' });
  renameSync(join(root, 'old name.md'), join(root, 'moved.md'));
  write({
    'moved.md': `${text}last\n`,
    'b.md': 'two\n',
    'new/one.md': 'fresh\n',
    'new/big.md': 'x'.repeat(300_000),
  });
  const before = git('status', '--porcelain');
  const page = gitWindow([root]);
  const answer = await page.gitDiff(root, 0);
  const changes = answer.ok && answer.isRepo ? answer.changes.map(({ file }) => file) : [];
  expect(changes).toEqual(['b.md', '"old name.md" -> moved.md', 'new/one.md', 'new/big.md']);
  const lines = async (file?: string) => {
    const found = await page.gitDiff(root, 0, file);
    return found.ok && found.isRepo ? found.diff.match(/^[+-](?![+-]).*/gm) : undefined;
  };
  expect(await Promise.all(changes.map(lines))).toEqual([['-one', '+two'], ['+last'], ['+fresh'], null]);
  expect(git('status', '--porcelain')).toBe(before);
});

test('of a Word letter the window shows the words that came and went', async () => {
  configureDocReaders(documentReaders);
  const { root, git } = repository();
  const write = async (name: string, text: string) =>
    writeFileSync(join(root, name), await docxWith('Dear Ms Ott', text));
  await write('my letter.docx', 'It costs 7 euro.');
  const writeList = async (price: number) =>
    writeFileSync(
      join(root, 'list.docx'),
      await docxWith(
        ...Array.from({ length: 500 }, (_none, n) => `Item ${n} costs ${price} euro this year.`),
      ),
    );
  await writeList(7);
  await write('old.docx', 'It was here.');
  git('add', '.');
  git('commit', '-qm', 'letter');
  await write('my letter.docx', 'It costs 8 euro.');
  await write('new.docx', 'It is new.');
  const page = gitWindow([root]);
  const shown = async (file?: string) => {
    const answer = await page.gitDiff(root, 0, file);
    return (
      answer.ok &&
      answer.isRepo &&
      answer.diff.split('\n').filter((line) => /^(?!diff|index|new|deleted)./.test(line))
    );
  };
  expect(await shown('"my letter.docx"')).toEqual(['-It costs 7 euro.', '+It costs 8 euro.']);
  expect(await shown('new.docx')).toEqual(['+Dear Ms Ott', '+It is new.']);
  expect(await shown()).toEqual(Array(2).fill(t('main.git.documentDiff')));
  rmSync(join(root, 'old.docx'));
  expect(await shown('old.docx')).toEqual(['-Dear Ms Ott', '-It was here.']);
  await writeList(8);
  const list = await shown('list.docx');
  expect(list && [list.length, list.at(-1)]).toEqual([41, `… ${t('main.control.afterRunMore', { n: 480 })}`]);
});

test('photos that were put into a folder are moves, and none seems deleted', async () => {
  const photos = { 'lake.jpg': '\0lake'.repeat(9), 'sea.jpg': '\0sea'.repeat(100_000) };
  const { root, write } = repository({ 'a.md': 'one\n', ...photos });
  for (const [name, photo] of Object.entries(photos)) {
    write({ [`photos/${name}`]: photo });
    rmSync(join(root, name));
  }
  expect(await gitWindow([root]).gitDiff(root, 0)).toMatchObject({
    changes: [{ file: 'lake.jpg -> photos/lake.jpg' }, { file: 'sea.jpg -> photos/sea.jpg' }],
  });
});

test('a Word letter is no other one that only has the same styles', async () => {
  const letter = (name: string) => `\0${'style '.repeat(500)}${name}`;
  const { root, write } = repository({ 'cook.docx': letter('Seeon'), 'old.docx': letter('Altmühl') });
  for (const name of ['cook.docx', 'old.docx']) rmSync(join(root, name));
  write({ 'supplier.docx': letter('Kölbl'), 'new/old.docx': letter('Altmühl') });
  const answer = await gitWindow([root]).gitDiff(root, 0);
  const changes = answer.ok && answer.isRepo ? answer.changes.map(({ file }) => file) : [];
  expect(changes.sort()).toEqual(['cook.docx', 'old.docx -> new/old.docx', 'supplier.docx']);
});

test('a change within the second in which a version was saved shows, also when it keeps the length of the file', async () => {
  const { root, git, write, save } = repository();
  const setTime = (name: string) => utimesSync(join(root, name), 1e9, 1e9);
  git('config', 'core.trustctime', 'false');
  write({ 'a.md': 'old\n' });
  setTime('a.md');
  save('second');
  write({ 'a.md': 'two\n', 'new.md': '' });
  for (const name of ['a.md', '.git/index']) setTime(name);
  expect(git('--no-optional-locks', 'status', '--porcelain')).toContain('M a.md');
  expect(await gitWindow([root]).gitDiff()).toMatchObject({
    changes: [{ file: 'a.md' }, { file: 'new.md' }],
    diff: expect.stringContaining('+two'),
  });
});

test('the changes show also when the disk has no room for their preparation', async () => {
  const { root, write } = repository();
  const page = gitWindow([root]);
  write({ 'a.md': 'two\n', 'new.md': 'fresh\n' });
  vi.stubEnv('TMPDIR', join(root, 'none'));
  onTestFinished(() => void vi.unstubAllEnvs());
  expect(await page.gitDiff()).toMatchObject({
    changes: [{ file: 'a.md' }, { file: 'new.md' }],
    diff: expect.stringContaining('+two'),
  });
});

test('a new folder with very many files stays one line that counts them', async () => {
  const { root, write } = repository({ 'lib/a.md': '' });
  const many = Array.from({ length: 101 }, (_none, at) => [`lib/new parts/${at % 9}/${at}.js`, 'x\n']);
  write({ ...Object.fromEntries(many), 'b.md': 'one\n' });
  const page = gitWindow([root]);
  expect(await page.gitDiff()).toMatchObject({
    changes: [{ file: 'b.md' }, { file: '"lib/new parts/"', files: 101 }],
    diff: expect.not.stringContaining('new parts'),
  });
  expect(await page.gitStatus()).toMatchObject({ count: 102 });
});

test('a renamed folder with many files is moves and no deletions, and a repository of its own counts no files', async () => {
  const pages = Array.from({ length: 101 }, (_none, at) => [`docs/${at}.md`, `text of page ${at}\n`]);
  const { root } = repository(Object.fromEntries(pages));
  repository({ 'theirs.md': '' }, join(root, 'inner'));
  renameSync(join(root, 'docs'), join(root, 'pages'));
  const answer = await gitWindow([root]).gitDiff();
  const changes = answer.ok && answer.isRepo ? answer.changes : [];
  expect(changes).toHaveLength(102);
  expect(changes.filter(({ file, files }) => files || !file.includes(' -> '))).toEqual([
    { code: '??', file: 'inner/' },
  ]);
});

test('discarding takes back the code, leaves the pictures and documents of the studios, and names what has changed there', async () => {
  const studio = ['logo.svg', 'montage.json', 'plan.md'].map((name) => `Студия/Fair/${name}`);
  const inStudio = (text: string) => Object.fromEntries(studio.map((name) => [name, text]));
  const { root, git, write, read } = repository({ 'a.md': 'one\n', ...inStudio('one\n') });
  const page = gitWindow([root]);
  write({
    'a.md': 'two\n',
    'new.md': 'new',
    ...inStudio('two\n'),
    'Студия/Медиа/vase.jpg': 'paid',
    'site/Студия/Медиа/lake.jpg': 'of a project further down',
  });
  const besides = t('main.git.studioKept', { files: 'logo.svg, plan.md' });
  expect(await page.gitRevertUnsaved()).toEqual({ ok: true, stashed: true, besides });
  expect([read('a.md'), existsSync(join(root, 'new.md'))]).toEqual(['one\n', false]);
  expect([read('Студия/Fair/plan.md'), read('Студия/Медиа/vase.jpg')]).toEqual(['two\n', 'paid']);
  expect(existsSync(join(root, 'site/Студия/Медиа/lake.jpg'))).toBe(true);
  const error = `${t('main.git.studioStays')}\n${besides}`;
  expect(await page.gitRevertUnsaved()).toEqual({ ok: false, error });
  git('stash', 'pop');
  expect([read('a.md'), read('new.md')]).toEqual(['two\n', 'new']);
});

test('discarding one project leaves the others of its repository alone, and names what an unfinished merge holds', async () => {
  const { root, git, write, read, save } = repository({ 'site/a.md': 'one\n', 'shop/b.md': 'one\n' });
  const [site, shop, fresh] = ['site', 'shop', 'fresh'].map((name) => join(root, name));
  const page = gitWindow([site ?? '', shop ?? '', fresh ?? '']);
  write({ 'shop/b.md': 'a day of work\n', 'shop/new.md': 'new' });
  git('add', 'shop/b.md');
  expect(await page.gitRevertUnsaved(site)).toEqual(refuse('main.git.noUnsaved'));
  write({ 'site/a.md': 'two\n', 'site/new.md': 'new', 'fresh/c.md': 'new' });
  for (const project of [site, fresh])
    expect(await page.gitRevertUnsaved(project)).toEqual({ ok: true, stashed: true });
  expect(git('status', '--porcelain')).toBe('M  shop/b.md\n?? shop/new.md');
  expect([read('site/a.md'), existsSync(fresh ?? '')]).toEqual(['one\n', true]);

  git('checkout', '-qb', 'side');
  save('theirs', { 'shop/b.md': 'theirs\n' });
  git('checkout', '-q', 'main');
  save('ours', { 'shop/b.md': 'ours\n' });
  expect(() => git('merge', 'side')).toThrow();
  write({ 'site/a.md': 'two\n' });
  const hasMarks = gitLine(root, 'grep', '^<<<<<<< ');
  const goOn = (what: string) =>
    `! ${hasMarks} && ${gitLine(root, 'add', '-u')} && ${gitLine(root, what, '--continue')}`;
  const unfinished = (what: string) =>
    refuse('main.git.unfinished', { what, go: goOn(what), back: gitLine(root, what, '--abort') });
  expect(await page.gitRevertUnsaved(site)).toEqual(unfinished('merge'));
  git('merge', '--abort');
  git('checkout', '--', '.');
  expect(() => git('rebase', 'side')).toThrow();
  expect(await page.gitCommit('in the middle')).toEqual(unfinished('rebase'));
  const person = { GIT_EDITOR: 'true', GIT_COMMITTER_NAME: 'Ann', GIT_COMMITTER_EMAIL: 'ann@localhost' };
  const run = () => execSync(goOn('rebase'), { env: { ...process.env, ...person }, stdio: 'pipe' });
  expect(run).toThrow();
  write({ 'shop/b.md': 'both\n' });
  run();
  expect([git('log', '-1', '--format=%s'), read('shop/b.md')]).toEqual(['ours', 'both\n']);
});

test('the line that ends a rebase chooses no side of a photo, nor of a file that one side deleted', async () => {
  const { root, git, write, read, save } = repository({
    '.gitattributes': '*.svg binary',
    ...{ 'a.md': '1', 'b.md': '1', 'c [1].jpg': '\0', 'd.svg': '1' },
  });
  git('checkout', '-qb', 'side');
  git('rm', '-q', 'b.md');
  save('theirs', { 'a.md': '2', 'c [1].jpg': '\u00002', 'd.svg': '2' });
  git('checkout', '-q', 'main');
  save('ours', { 'a.md': '3', 'b.md': '3', 'c [1].jpg': '\u00003', 'd.svg': '3' });
  expect(() => git('rebase', 'side')).toThrow();
  const answer = await gitWindow([root]).gitCommit('');
  const [line = ''] = /! git .* rebase --continue/.exec(answer.ok ? '' : answer.error) ?? [];
  write({ 'a.md': 'both' });
  expect(() => execSync(line, { stdio: 'pipe' })).toThrow();
  const waiting = git('diff', '--name-only', '--diff-filter=U').split('\n');
  expect([read('a.md'), waiting]).toEqual(['both', ['b.md', 'c [1].jpg', 'd.svg']]);
});

test('going back keeps the history and what was unsaved', async () => {
  const { root, git, write, read, save, hook, first } = repository();
  git('checkout', '-qb', 'side');
  const aside = save('aside', { 'c.md': '' });
  git('checkout', '-q', 'main');
  const second = save('second', { 'site/b.md': 'two\n' });
  const page = gitWindow([join(root, 'site'), root]);
  // A version of one folder holds the whole repository, and the person hears so.
  const logs = [await page.gitLog(join(root, 'site')), await page.gitLog(root)];
  expect(logs.map((log) => recordOf(log).repository)).toEqual([root, undefined]);
  for (const bad of ['abc123', '--abort', 'f'.repeat(40), aside])
    expect(await page.gitRestoreVersion(bad)).toEqual(refuse('main.git.badVersion'));
  expect(await page.gitRestoreVersion(second.slice(0, 7).toUpperCase())).toEqual(
    refuse('main.git.currentVersion'),
  );

  hook('commit-msg', 'grep -q "^feat: " "$1"');
  write({ 'a.md': 'unsaved\n' });
  expect(await page.gitRestoreVersion(first)).toEqual({ ok: true });
  expect([read('a.md'), git('show', 'HEAD~:a.md')]).toEqual(['one\n', 'unsaved']);
  const subjects = [
    t('main.git.rollbackTo', { subject: 'first' }),
    t('main.git.pointBeforeRollback'),
    'second',
    'first',
  ];
  expect(await page.gitLog(root)).toMatchObject({ versions: subjects.map((subject) => ({ subject })) });

  expect(await page.gitRestoreVersion(first, root)).toEqual({ ok: true, note: t('main.git.alreadyThere') });
  expect(git('status')).not.toMatch(/revert/i);

  const tree = join(tempFolder(), 'tree');
  git('worktree', 'add', '-qb', 'aside', tree, second);
  rmSync(join(tree, 'a.md'));
  expect(await gitWindow([tree]).gitRestoreVersion(first)).toEqual({ ok: true });
});

test('going back and forth leaves the studios as they are, and brings one back only where none is left', async () => {
  const { root, git, write, read, save, first } = repository({
    'site/a.md': 'one\n',
    'site/Студия/Fair/plan.md': 'one\n',
    'site/Студия/Медиа/film.mp4': 'tracked then',
  });
  git('rm', '-q', '--cached', 'site/Студия/Медиа/film.mp4');
  const second = save('second', {
    '.gitignore': '*.mp4\n',
    'site/a.md': 'two\n',
    'site/Студия/Fair/plan.md': 'two\n',
    'site/Студия/Fair/made-since.md': '',
    'shop/Студия/Медиа/vase.jpg': 'paid',
  });
  write({ 'site/Студия/Медиа/film.mp4': 'ignored', 'site/Студия/Медиа/new.jpg': 'not yet saved' });
  const page = gitWindow([join(root, 'site')]);
  const studios = () =>
    ['site/Студия/Fair/plan.md', 'shop/Студия/Медиа/vase.jpg', 'site/Студия/Медиа/film.mp4']
      .concat('site/Студия/Медиа/new.jpg')
      .map((name) => [read(name), statSync(join(root, name)).ctimeMs]);
  const before = studios();
  expect(before.map(([text]) => text)).toEqual(['two\n', 'paid', 'ignored', 'not yet saved']);
  const besides = t('main.git.studioKept', { files: 'plan.md, film.mp4' });
  expect(await page.gitRestoreVersion(first)).toEqual({ ok: true, besides });
  expect([read('site/a.md'), studios()]).toEqual(['one\n', before]);
  expect(await page.gitRestoreVersion(second)).toEqual({ ok: true });
  expect([read('site/a.md'), studios()]).toEqual(['two\n', before]);
  expect(await page.gitRestoreVersion(second)).toEqual({ ok: true, note: t('main.git.studioStays') });

  for (const project of ['site', 'shop']) rmSync(join(root, project, 'Студия'), { recursive: true });
  write({ 'site/Студия/.prettierrc.yaml': 'rangeEnd: 0' });
  expect(await page.gitRestoreVersion(second)).toEqual({ ok: true });
  expect(read('shop/Студия/Медиа/vase.jpg')).toBe('paid');
});

test('a page that was moved out of a studio returns there when all else goes back, and is never in neither place', async () => {
  const [inStudio, outside] = ['site/Студия/Fair/Poster.html', 'site/own/Poster.html'];
  const poster = '<h1>Fair</h1>\n'.repeat(9);
  const { root, write, read, save, first } = repository({
    'site/a.md': 'one\n',
    'site/Студия/Fair/plan.md': 'one\n',
    [inStudio]: poster,
  });
  const page = gitWindow([join(root, 'site')]);
  const moveOut = () => {
    write({ [outside]: `${poster}<p>Room: $60</p>\n` });
    rmSync(join(root, inStudio));
  };
  const places = () => [inStudio, outside].map((name) => existsSync(join(root, name)));
  moveOut();
  expect(await page.gitRevertUnsaved()).toEqual({ ok: true, stashed: true });
  expect([read(inStudio), places()]).toEqual([poster, [true, false]]);

  save('second', { 'site/a.md': 'two\n', 'site/Студия/Fair/plan.md': 'two\n' });
  moveOut();
  const besides = t('main.git.studioKept', { files: 'plan.md' });
  expect(await page.gitRestoreVersion(first)).toEqual({ ok: true, besides });
  expect([read(inStudio), places()]).toEqual([poster, [true, false]]);
  expect([read('site/a.md'), read('site/Студия/Fair/plan.md')]).toEqual(['one\n', 'two\n']);
});

test('going back never removes a studio with its folder, where that was a file', async () => {
  const { root, git, read, save } = repository();
  const then = save('a file', { site: '' });
  git('rm', '-q', 'site');
  const file = 'site/Студия/Медиа/vase.jpg';
  save('a project', { 'a.md': 'two\n', [file]: 'paid' });
  const page = gitWindow([root]);
  expect(await page.gitRestoreVersion(then)).toEqual(refuse('main.git.restoreStudio', { file }));
  expect([read('a.md'), read(file)]).toEqual(['two\n', 'paid']);
});

test('a partial clone goes back to files that it has yet to fetch, and offline stays as it is', async () => {
  const far = repository();
  far.save('second', { 'a.md': 'two\n' });
  far.git('config', 'uploadpack.allowFilter', 'true');
  const { root, git, read } = repository();
  rmSync(root, { recursive: true });
  far.git('clone', '-q', '--filter=blob:none', `file://${far.root}`, root);
  const page = gitWindow([root]);
  renameSync(far.root, `${far.root}-offline`);
  expect(await page.gitRestoreVersion(far.first)).toEqual(refuse('main.git.revertConflict'));
  expect([read('a.md'), git('status', '--porcelain')]).toEqual(['two\n', '']);
  renameSync(`${far.root}-offline`, far.root);
  expect(await page.gitRestoreVersion(far.first)).toEqual({ ok: true });
  expect(read('a.md')).toBe('one\n');
});

test('the way back leads past a merge; a refused safety version or one of another branch leaves the files as they were', async () => {
  const { root, git, write, read, save, hook, first } = repository();
  git('checkout', '-qb', 'side');
  const side = save('side', { 'side.md': '' });
  git('checkout', '-q', 'main');
  git('merge', '-q', '--no-ff', 'side');
  write({ 'a.md': 'unsaved\n' });
  const changed = () => statSync(join(root, 'a.md')).ctimeMs;
  const last = changed();
  const page = gitWindow([root]);
  hook('pre-commit', 'echo "No semicolon"; exit 1');
  expect(await page.gitRestoreVersion(first)).toEqual({
    ok: false,
    error: `${t('main.git.pointRefused')}\nNo semicolon`,
  });
  hook('pre-commit', 'seq 99; echo "Begin it like feat:"; exit 1');
  const refusedWith = (error: string) =>
    refuse('main.git.checkRefused', { line: `git -C ${root} add -A && git -C ${root} commit`, error });
  expect(await page.gitCommit('x')).toEqual(refusedWith('95\n96\n97\n98\n99\nBegin it like feat:'));
  hook('pre-commit', 'echo "--- FAIL: TestTwice"; seq 99; exit 1');
  expect(await page.gitCommit('x')).toEqual(refusedWith('--- FAIL: TestTwice'));
  // Above what is wrong stands the file.
  hook('pre-commit', 'printf "src/a.ts format ━━━\\n\\n  × Not formatted\\n"; seq 99; exit 1');
  expect(await page.gitCommit('x')).toEqual(refusedWith('src/a.ts format\n  × Not formatted'));
  hook('pre-commit', 'echo "Checking formatting..."; echo "  × Not formatted"; exit 1');
  expect(await page.gitCommit('x')).toEqual(refusedWith('× Not formatted'));
  hook('pre-commit', 'exit 0');
  expect(await page.gitRestoreVersion(side)).toEqual(refuse('main.git.ofBranch'));
  // Not even for a moment: an agent may be at work in them. And what it is to mend stands among the changes.
  expect([read('a.md'), git('status', '--porcelain'), changed()]).toEqual(['unsaved\n', 'M a.md', last]);
  expect(await page.gitRestoreVersion(first)).toEqual({ ok: true });
  expect([read('a.md'), existsSync(join(root, 'side.md'))]).toEqual(['one\n', false]);
});

test('the way back leads to versions of a branch that was merged into another one and moved forward to that', async () => {
  const { root, git, read, save } = repository();
  git('checkout', '-qb', 'side');
  save('side', { 'side.md': '' });
  git('checkout', '-q', 'main');
  const second = save('second', { 'a.md': 'two\n' });
  save('third', { 'a.md': 'three\n' });
  git('checkout', '-q', 'side');
  git('merge', '-q', 'main');
  git('checkout', '-q', 'main');
  git('merge', '-q', '--ff-only', 'side');
  expect(await gitWindow([root]).gitRestoreVersion(second)).toEqual({ ok: true });
  expect(read('a.md')).toBe('two\n');
});

test('what only newer versions ignore stays on the disk and out of git on the way back and forward', async () => {
  const { root, git, read, save, write, first } = repository({ 'a.md': 'one\n', '.gitignore': 'out/\n' });
  const last = save('last', {
    'a.md': 'two\n',
    '.gitignore': 'out/\ncharts/\ndata/big*.csv\n',
    'data/a.csv': '',
  });
  write({ 'charts/1.png': 'chart', 'data/big [1].csv': 'counts', 'out/log': '' });
  const page = gitWindow([root]);
  const state = () => [
    read('a.md'),
    read('charts/1.png'),
    read('data/big [1].csv'),
    git('status', '--porcelain'),
  ];
  expect(await page.gitRestoreVersion(first)).toEqual({ ok: true });
  expect(state()).toEqual(['one\n', 'chart', 'counts', '']);
  write({ 'new.md': '' });
  expect(await page.gitRestoreVersion(last)).toEqual({ ok: true });
  expect(state()).toEqual(['two\n', 'chart', 'counts', '']);
  expect(git('log', '--all', '--format=%s', '--', 'charts', 'data/big*')).toBe('');
  expect(read('.git/info/exclude')).not.toContain('charts');
});

test('a way back that ends half-way, as on a full disk, takes back what it wrote, and works the next time', async () => {
  const { root, git, read, save } = repository({ '.gitattributes': '*.mp4 filter=disk', 'plan.md': 'old\n' });
  const film = save('film', { 'a.md': 'new\n', 'film/1.mp4': '1', 'film/2.mp4': '2', 'data/a.csv': 'Ann' });
  git('rm', '-qr', 'film');
  git('rm', '-qr', '--cached', 'data');
  save('without the film', { 'a.md': 'old\n', '.gitignore': 'data/\n' });
  // The person saves another file meanwhile.
  git('config', 'filter.disk.smudge', 'echo mine > plan.md; test %f != film/2.mp4 && cat');
  git('config', 'filter.disk.clean', 'cat');
  git('config', 'filter.disk.required', 'true');
  const page = gitWindow([root]);

  expect(await page.gitRestoreVersion(film)).toEqual(refuse('main.git.revertConflict'));
  expect([git('status', '--porcelain'), read('a.md'), read('plan.md'), read('data/a.csv')]).toEqual([
    'M plan.md',
    'old\n',
    'mine\n',
    'Ann',
  ]);

  git('config', 'filter.disk.smudge', 'cat');
  expect(await page.gitRestoreVersion(film)).toEqual({ ok: true });
  expect([git('status'), read('film/2.mp4')]).toEqual([
    expect.stringMatching(/^On branch main\nnothing to/),
    '2',
  ]);
});

test.runIf(canKillDisks())('a way back for which a full disk has no room leaves nothing begun', async () => {
  const folder = tempFolder();
  const disk = ownDisk(folder, '20M');
  onTestFinished(() => disk?.remove());
  // Git's index names each of them.
  const files = Object.fromEntries(Array.from({ length: 3000 }, (_none, at) => [`f${at}`, '']));
  const { root, git, read, save, first } = repository({ ...files, 'a.md': 'one\n' }, join(folder, 'shop'));
  save('second', { 'a.md': 'two\n' });
  const page = gitWindow([root]);
  disk?.fill(0.125);
  expect(await page.gitRestoreVersion(first)).toEqual(refuse('main.git.diskFull'));
  disk?.makeRoom();
  expect([git('status'), read('a.md')]).toEqual([
    expect.stringMatching(/^On branch main\nnothing to/),
    'two\n',
  ]);
});

test('a way back that a full disk left unfinished hinders no other one', async () => {
  const { root, git, read, save, first } = repository();
  save('second', { 'a.md': 'two\n' });
  git('revert', '--no-commit', `${first}..HEAD`);
  // Taken back, but for git's index.
  git('restore', '--source=HEAD', '--worktree', '.');
  expect(await gitWindow([root]).gitRestoreVersion(first)).toEqual({ ok: true });
  expect([read('a.md'), git('rev-list', '--count', 'HEAD')]).toEqual(['one\n', '3']);
});

test('a way back whose git was killed among the files says what is in the way, and after a power cut that it is half done', async () => {
  const { root, git, read, save, first } = repository({
    '.gitattributes': '*.md filter=cut',
    'a.md': 'old\n',
    'b.md': 'old\n',
  });
  save('second', { 'a.md': 'new\n', 'b.md': 'new\n' });
  git('config', 'filter.cut.smudge', 'test %f = a.md || kill -9 $PPID; cat');
  const page = gitWindow([root]);
  const lock = join(root, '.git/index.lock');
  expect(await page.gitRestoreVersion(first)).toEqual(refuse('main.git.locked', { lock }));
  expect(read('a.md')).toBe('old\n');
  const halfBack = async () => {
    const answer = await page.gitStatusAll();
    return answer.ok && answer.projects[0]?.isHalfBack;
  };
  expect(await halfBack()).toBeUndefined();

  utimesSync(lock, 0, 0);
  expect(await halfBack()).toBe(true);
  git('config', 'filter.cut.smudge', 'cat');
  expect(await page.gitRestoreVersion(first)).toEqual({ ok: true });
  expect([read('a.md'), read('b.md'), await halfBack()]).toEqual(['old\n', 'old\n', undefined]);
});

test.each([
  ['is saved at the next start', '.git', false, [t('main.git.rollbackTo', { subject: 'first' }), '']],
  ['is saved, too, where git’s folder is elsewhere', 'away', false, [expect.stringMatching('first'), '']],
  ['is not, once the person has prepared more', '.git', true, ['second', 'M  a.md\nA  mine.md']],
])('a way back that a crash cut off before its version was saved %s', async (_, place, hasMine, found) => {
  const { root, git, write, save, first } = repository();
  if (place !== '.git') git('init', '-q', '--separate-git-dir', join(tempFolder(), place));
  save('second', { 'a.md': 'two\n' });
  const old = git('commit-tree', '-m', first, `${first}^{tree}`);
  const step = git('commit-tree', '-m', first, '-p', old, 'HEAD^{tree}');
  git('revert', '--no-commit', `${old}..${step}`);
  if (hasMine) {
    write({ 'mine.md': '' });
    git('add', 'mine.md');
  }
  await gitWindow([root]).gitStatusAll();
  expect([git('log', '-1', '--format=%s'), git('status', '--porcelain')]).toEqual(found);
});

test('a merge is recorded only when its files are mended', async () => {
  const { root, git, write, read, save, first } = repository({ 'a.md': 'one\n', 'site/b.md': 'one\n' });
  git('checkout', '-qb', 'side');
  save('side', { 'a.md': 'theirs\n' });
  git('checkout', '-q', 'main');
  const head = save('main', { 'a.md': 'ours\n' });
  expect(() => git('merge', 'side')).toThrow();
  const conflicted = read('a.md');
  const status = git('status', '--porcelain');

  const page = gitWindow([join(root, 'site')]);
  const refusal = refuse('main.git.unsolvedConflict', { file: 'a.md' });
  expect([await page.gitCommit('merged'), await page.gitRestoreVersion(first)]).toEqual([refusal, refusal]);
  expect([read('a.md'), git('status', '--porcelain'), git('rev-parse', 'HEAD')]).toEqual([
    conflicted,
    status,
    head,
  ]);

  write({ 'a.md': 'both\n=======\n' });
  expect(await page.gitCommit('merged')).toEqual({ ok: true, committed: true });
  expect(git('log', '-1', '--format=%s %P').split(' ')).toEqual(['merged', head, git('rev-parse', 'side')]);
});

test.each([
  ['themselves', ''],
  ['as notes that stand for them', '*.jpg merge=lfs'],
])(
  'a merge is recorded only when somebody has chosen between two photos, kept in git %s',
  async (_how, rule) => {
    const photo = (text: string) => (rule ? text : `\0${text}`);
    const { root, git, read, save } = repository({
      ...{ '.gitattributes': rule, 'a b.jpg': photo(''), 'b.jpg': photo(''), 'gone.md': '' },
    });
    git('checkout', '-qb', 'side');
    git('rm', '-q', 'gone.md');
    const side = save('side', { 'a b.jpg': photo('theirs'), 'b.jpg': photo('theirs') });
    git('checkout', '-q', 'main');
    const head = save('main', { 'a b.jpg': photo('ours'), 'b.jpg': photo('ours'), 'gone.md': 'more' });
    expect(() => git('merge', 'side')).toThrow();
    const page = gitWindow([root]);
    for (const [file, choice] of [
      ['a b.jpg', 'take'],
      ['b.jpg', 'keep'],
    ] as const) {
      const line = (...words: string[]) => gitLine(root, ...words, '--', file);
      const keep = (rule ? `${line('checkout', '--ours')} && ` : '') + line('add');
      const lines = { keep, take: line('checkout', '--theirs') };
      expect(await page.gitCommit('')).toEqual(refuse('main.git.twoVersions', { file, ...lines }));
      execSync(lines[choice], { stdio: 'pipe' });
    }
    expect(await page.gitCommit('')).toEqual({ ok: true, committed: true });
    expect([read('a b.jpg'), read('b.jpg'), read('gone.md'), git('log', '-1', '--format=%P')]).toEqual([
      ...[photo('theirs'), photo('ours'), 'more', `${head} ${side}`],
    ]);
  },
);

test.each([
  ['in the old version', 'keys.txt', 'keys.txt', 'keys.txt'],
  ['in an ignored folder', 'out/keys.txt', 'out/keys.txt', 'out/keys.txt'],
  ['a file where a folder is today', 'out', 'out/keys.txt', 'out'],
  ['one of secrets, which no version takes along', 'app/.env', 'app/.env', 'app/.env'],
])('going back never writes over an ignored file: %s', async (_case, then, today, file) => {
  const { root, git, write, read, save, first } = repository();
  const tracked = save('tracked', { [then]: 'old' });
  git('rm', '-q', then);
  const head = save('ignored', { '.gitignore': 'keys.txt\nout/\n' });
  write({ [today]: 'precious', 'a.md': 'unsaved\n' });
  const page = gitWindow([root]);
  expect(await page.gitRestoreVersion(tracked)).toEqual(refuse('main.git.restoreIgnored', { file }));
  expect([read(today), git('rev-parse', 'HEAD')]).toEqual(['precious', head]);
  // A version between that held the file is passed by.
  expect(await page.gitRestoreVersion(first)).toEqual({ ok: true });
  expect(read(today)).toBe('precious');

  rmSync(join(root, today));
  if (then === today) expect(await page.gitRestoreVersion(tracked)).toEqual({ ok: true });
});

test('tables that git ignores since then hinder no way back where they are as they were, nor go on the way forward', async () => {
  const tables = { 'data/a b.csv': 'Ann,1\n', 'data/c.csv': 'Bob,2\n' };
  const { root, git, write, read, save } = repository();
  const tracked = save('tracked', { ...tables, 'data/gone.md': '' });
  git('rm', '-q', 'data/gone.md');
  git('rm', '-rq', '--cached', 'data');
  const ignored = save('ignored', { '.gitignore': 'data/*\n!*.md\n' });
  const page = gitWindow([root]);
  write({ 'data/a b.csv': 'Ann,3\n', 'data/c.csv': 'Bob,4\n' });
  expect(await page.gitRestoreVersion(tracked)).toEqual(refuse('main.git.restoreIgnored', { file: 'data' }));
  write(tables);
  for (const version of [tracked, ignored, tracked]) {
    expect(await page.gitRestoreVersion(version)).toEqual({ ok: true });
    expect(Object.keys(tables).map(read)).toEqual(Object.values(tables));
    expect(git('status', '--porcelain')).toBe('');
    expect(git('ls-files', 'data') === '').toBe(version === ignored);
  }
});

test('the portions of a long diff add up to the whole', async () => {
  const { root, write } = repository();
  write({ 'a.md': `${'a line\n'.repeat(20_000)}${'🙂'.repeat(60_000)}\n` });
  const page = gitWindow([root]);
  const portions: string[] = [];
  for (let from: number | undefined = 0; from !== undefined; ) {
    const answer = await page.gitDiff(root, from);
    if (!answer.ok || !answer.isRepo) break;
    portions.push(answer.diff);
    from = answer.next;
  }
  expect(portions.length).toBeGreaterThan(2);
  expect(await page.gitDiff()).toMatchObject({ diff: portions.join('') });
});
