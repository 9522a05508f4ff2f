/*
 * Tests the git services mostly against real repositories in temporary folders, and judges them by
 * their answers and by what is left on disk. Hooks and filters set in a repository serve as
 * probes: they leave a trace when git runs them, hang, fail, or kill the git that started them.
 * Where the machine itself matters, a small script placed first in PATH stands in for ps or git.
 * File times are set by hand to make locks and leftovers look old or new. Fake timers and changed
 * environment variables are shared by the process, so they are undone after each test.
 */
import { execFileSync } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { t } from '../../core/i18n.ts';
import { repoRootOf, runGit, statusOf, withRepoLock } from './git.ts';
import { readLog } from './read-versions.ts';
import { failed, refuse } from './refusals.ts';
import { discardUnsaved, saveVersion } from './save-version.ts';
import { repository } from './testing/repository.ts';

// A test that fails halfway never reaches its own clean-up, and a false PATH, HOME or GIT_DIR
// would then mislead the git of the tests after it.
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
});

/**
 * The name and address are set in the repository itself, so that commits don't depend on the
 * settings of the machine.
 */
function twoFiles() {
  const made = repository({ 'a.md': 'one\n', 'b.md': 'same\n' });
  made.git('config', 'user.name', 'Ann');
  made.git('config', 'user.email', 'ann@localhost');
  return made;
}

test("the status leaves the index to the person's own git", async () => {
  const { root } = twoFiles();
  const index = () => readFileSync(join(root, '.git/index'));
  const before = index();
  // The new time makes the entry of a.md in the index out of date. An ordinary git status would
  // refresh it and write the index again; here the bytes must stay equal, and the count is 0
  // because the content is the same.
  utimesSync(join(root, 'a.md'), 1, 1);
  expect([(await statusOf(root)).count, index()]).toEqual([0, before]);
});

test('a repository of the whole home folder holds only those projects of which it has saved something', async () => {
  const { root: home, write } = repository({ '.bashrc': '', 'notes/a.md': '' });
  // This file is written but not committed, so the home repository tracks something in notes and
  // nothing in shop.
  write({ 'shop/a.md': '' });
  const [notes, shop] = [join(home, 'notes'), join(home, 'shop')];
  vi.stubEnv('HOME', home);
  const states = await Promise.all([home, notes, shop].map((dir) => statusOf(dir)));
  // The count is that of the whole repository: notes has 1 although nothing in it changed, because
  // shop/a.md is new. As shop counts as no repository, its lock root is the folder itself.
  expect(states).toMatchObject([{ count: 1 }, { count: 1 }, { isRepo: false }]);
  expect([await repoRootOf(notes), await repoRootOf(shop)]).toEqual([home, shop]);
});

// In such a repository git log ends with an error, which must not reach the reader as a failure.
test('a repository without a version has an empty list of them', async () => {
  const root = tempFolder();
  execFileSync('git', ['init', '-q', root]);
  expect(await readLog(root)).toMatchObject({ ok: true, versions: [] });
});

test('the status names moves and Cyrillic files plainly, whatever the environment says', async () => {
  const { root, git, write } = twoFiles();
  const copy = join(tempFolder(), 'copy');
  git('clone', '-q', root, copy);
  // An empty commit touches no file, so the copy has 0 changes and is 1 version ahead of the
  // repository it was cloned from.
  git('-C', copy, 'commit', '-q', '--allow-empty', '-m', 'not sent');
  expect(await statusOf(copy)).toMatchObject({ count: 0, ahead: 1 });
  git('mv', 'a.md', 'c.md');
  writeFileSync(join(root, 'план.md'), '');
  write({
    '.git/info/exclude': '*.csv',
    'new/May "1".md': '',
    'new/data.csv': '',
    'new/a/b.md': '',
  });
  // Git would take its repository from this variable rather than from the folder, so the status
  // must not let it through.
  vi.stubEnv('GIT_DIR', '/nowhere');
  // The move is one change with both names. New files are listed singly rather than as new/, and
  // the excluded data.csv is absent. Quotes in a name are still escaped, while Cyrillic letters
  // stay readable.
  expect(await statusOf(root)).toEqual({
    isRepo: true,
    count: 4,
    ahead: 0,
    changes: [
      { code: 'R ', file: 'a.md -> c.md' },
      { code: '??', file: String.raw`"new/May \"1\".md"` },
      { code: '??', file: 'new/a/b.md' },
      { code: '??', file: 'план.md' },
    ],
  });
  for (const dir of ['', join(root, '.git'), join(root, 'missing')])
    expect(await statusOf(dir)).toEqual({ isRepo: false, count: 0, ahead: 0 });
  // An index that can't be read must give an error, since a bare count of 0 would look like a
  // project without changes.
  writeFileSync(join(root, '.git/index'), 'broken');
  expect((await statusOf(root)).error).toContain('index');
  const line = 'git config --global --add safe.directory /disk';
  const stderr = `fatal: detected dubious ownership in repository at '/disk'\nTo add an exception, call:\n\n\t${line}\n`;
  // Takes the place of the real git run and answers as git does for a folder of another owner. The
  // command in the expected error is the one that stands in git's own text.
  const refused = async () => ({ code: 128, stdout: '', stderr });
  const error = t('main.git.foreign', { line });
  expect(await statusOf('/disk', refused)).toEqual({ isRepo: true, count: 0, ahead: 0, error });
});

test("reading starts none of a repository's programs; saving does", async () => {
  const { root, git, hook } = twoFiles();
  const trace = join(tempFolder(), 'ran');
  const program = (name: string) => `echo ${name} >> ${trace}; cat`;
  hook('post-index-change', `echo hook >> ${trace}`);
  // The filter's name holds an equals sign and a dot. Git splits a -c setting at its first equals
  // sign, so an override of this filter given that way would hit a wrong key.
  writeFileSync(join(root, '.gitattributes'), '*.md filter=a=b.c diff=x\n');
  git('config', 'filter.a=b.c.clean', program('filter'));
  // Git fails when a required filter is missing or fails, so merely emptying its command would
  // break the reading.
  git('config', 'filter.a=b.c.required', 'true');
  git('config', 'diff.x.textconv', program('textconv'));
  git('config', 'diff.external', program('external'));
  git('config', 'core.fsmonitor', `echo monitor >> ${trace}`);
  writeFileSync(join(root, 'a.md'), 'two\n');
  utimesSync(join(root, 'b.md'), 1, 1);

  // The two are a.md and the new .gitattributes. Only the time of b.md changed, which makes git
  // compare its content, and that is where a clean filter would run.
  expect((await statusOf(root)).count).toBe(2);
  expect((await runGit(['-c', 'core.quotepath=false', 'diff'], root)).stdout).toContain('+two');
  expect((await runGit(['log', '-p'], root)).stdout).toContain('+one');
  expect(existsSync(trace)).toBe(false);
  await runGit(['add', '-A'], root);
  // A set is compared because the filter runs once per file. It has no monitor in it, so the
  // fsmonitor program stays off even while saving.
  expect(new Set(readFileSync(trace, 'utf8').trim().split('\n'))).toEqual(new Set(['filter', 'hook']));
});

test.each([
  ['hook', ['commit', '--allow-empty', '-m', 'x']],
  ['filter', ['add', '-A']],
])('a hanging %s ends with its git at the ceiling, and no lock is left', async (_what, command) => {
  const { root, git, write, hook } = twoFiles();
  const pidFile = join(tempFolder(), 'pid');
  // The pid is written under another name and then moved, so the waiting loop can't find a
  // half-written file. With exec the sleep keeps the pid of the shell, so the number names the
  // process that hangs.
  const hang = `echo $$ > ${pidFile}.new; mv ${pidFile}.new ${pidFile}; exec sleep 600`;
  hook('pre-commit', hang);
  git('config', 'filter.slow.clean', `sh -c '${hang}'`);
  write({ '.gitattributes': 'new.md filter=slow\n', 'new.md': '' });
  // Only these two are faked: the loop below needs a real setImmediate to let git start.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const run = runGit(command, root);
  while (!existsSync(pidFile)) await new Promise((resolve) => setImmediate(resolve));
  // Two minutes, the ceiling named in the expected message. The clock moves only once the program
  // is known to hang, or git could be ended before it had started it.
  vi.advanceTimersByTime(120_000);
  vi.useRealTimers();
  expect(await run).toMatchObject({ code: 1, stderr: t('main.git.timeout', { min: 2 }) });
  expect(existsSync(join(root, '.git/index.lock'))).toBe(false);
  // The program must end too, not just its git. Nothing printed means that it is gone, and Z that
  // it is dead but not yet collected. Without the true, ps would fail for an unknown pid and throw
  // here.
  const state = `ps -o stat= -p ${readFileSync(pidFile, 'utf8').trim()} || true`;
  await vi.waitFor(() => expect(execFileSync('sh', ['-c', state]).toString()).toMatch(/^(Z|$)/), 30_000);
});

test('a git that works on its files is not stopped at the ceiling', async () => {
  const { root, git, write } = twoFiles();
  const [begun, go] = ['begun', 'go'].map((name) => join(tempFolder(), name)) as [string, string];
  // The empty loop uses processor time, unlike the sleep in the test before, and that is what
  // tells work from hanging.
  git('config', 'filter.long.clean', `sh -c 'echo $$ > ${begun}; while [ ! -e ${go} ]; do :; done; cat'`);
  write({ '.gitattributes': 'new.md filter=long\n', 'new.md': 'new\n' });
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const run = runGit(['add', '-A'], root);
  const worked = () => execFileSync('sh', ['-c', `ps -o time= -p $(cat ${begun}) 2>&1 || true`]).toString();
  // Waits until ps shows time used, such as 00:00:01. While the pid file is still missing, the
  // text is an error message and doesn't match.
  while (!/^ *[\d:]+[1-9]\s*$/.test(worked())) await new Promise((resolve) => setImmediate(resolve));
  vi.advanceTimersByTime(120_000);
  const looked = vi.getTimerCount();
  // A timer more than before means that the look at the ceiling has ended and a further wait has
  // begun. Only then may the filter finish, or the test would pass without that look.
  await vi.waitUntil(() => vi.getTimerCount() > looked);
  vi.useRealTimers();
  writeFileSync(go, '');
  expect(await run).toMatchObject({ code: 0 });
});

test('discarding that was ended while it cleared the folder is finished, or says where the changes are', async () => {
  const { root, git, write, read } = twoFiles();
  write({ '.gitattributes': '*.md filter=f\n' });
  git('add', '.');
  git('commit', '-qm', 'filter');
  const changed = { 'a.md': 'two\n', 'new/c.txt': 'new\n' };
  // Git runs the smudge filter while it writes files back, so the signal hits in the middle of
  // clearing. The file .git/ended makes this happen once, and a second try gets through.
  const end = (signal: string) =>
    git('config', 'filter.f.smudge', `test -e .git/ended || kill -${signal} $PPID; touch .git/ended; cat`);
  write(changed);
  // On this signal git can still remove its lock, so the discarding can be finished and answers as
  // if nothing had happened.
  end('TERM');
  expect(await discardUnsaved(root)).toEqual({ ok: true, stashed: true });
  expect([read('a.md'), existsSync(join(root, 'new')), git('status', '--porcelain')]).toEqual([
    'one\n',
    false,
    '',
  ]);
  // Brings back both the changed and the new file, which shows that the stash was whole although
  // its git was ended.
  git('stash', 'pop');
  expect(Object.keys(changed).map(read)).toEqual(Object.values(changed));

  // Lets the filter strike again, this time with a signal that leaves git no chance to remove
  // index.lock. The second try meets that lock, so the answer gives the command that fetches the
  // changes from the stash.
  rmSync(join(root, '.git/ended'));
  end('KILL');
  const answer = await discardUnsaved(root);
  const line = `git -C ${root} stash apply ${git('rev-parse', 'stash').slice(0, 12)}`;
  const error = t('main.git.locked', { lock: join(root, '.git/index.lock') });
  expect(answer).toEqual(refuse('main.git.revertHalf', { line, error }));
});

test('discarding that can’t clear the folder, as on a full disk, leaves it as it was', async () => {
  const { root, git, write, read } = twoFiles();
  write({ '.gitattributes': 'a.md filter=f\n', 'Студия/x/plan.md': 'old\n', 'gone.md': '' });
  git('add', '.');
  git('commit', '-qm', 'filter');
  // Only the saved text can't be written.
  git('config', 'filter.f.smudge', `sh -c 'read text; [ "$text" != one ] && echo "$text"'`);
  git('config', 'filter.f.clean', 'cat');
  git('config', 'filter.f.required', 'true');
  // Staged here and changed again below, the plan differs in the index and in the folder. Both
  // must come back, and the status shows whether they did.
  write({ 'Студия/x/plan.md': 'staged\n', 'b.md': 'staged\n' });
  git('add', '.');
  write({ 'Студия/x/plan.md': 'mine\n', 'a.md': 'two\n', 'new/c.txt': 'new\n' });
  rmSync(join(root, 'gone.md'));
  const state = () => [
    git('status', '--porcelain'),
    ...['a.md', 'b.md', 'new/c.txt', 'Студия/x/plan.md'].map(read),
  ];
  const before = state();
  // The changes are in the folder again, so a word about the stash would send the person to look
  // for them in the wrong place.
  expect(await discardUnsaved(root)).toEqual({ ok: false, error: expect.not.stringContaining('stash') });
  expect(state()).toEqual(before);
  git('config', 'filter.f.smudge', 'cat');
  expect(await discardUnsaved(root)).toMatchObject({ ok: true });
  // Git keeps the new files of a stash in its third parent, hence stash^3.
  expect([git('show', 'stash:a.md'), git('show', 'stash^3:new/c.txt')]).toEqual(['two', 'new']);
});

test('a save is on disk when it is told, and a lock that a power cut left is not in its way', async () => {
  const { root, write } = twoFiles();
  const lock = join(root, '.git/index.lock');
  const trace = join(tempFolder(), 'trace');
  write({ 'a.md': 'two\n' });
  writeFileSync(lock, '');
  // The lock was made just now, so it may belong to a git at work, and both saving and discarding
  // must leave it alone.
  expect(await saveVersion(root, '')).toEqual(refuse('main.git.locked', { lock }));
  expect(await discardUnsaved(root)).toEqual(refuse('main.git.locked', { lock }));
  // A time in 1970 makes the lock a leftover, which is then removed on the way.
  utimesSync(lock, 1, 1);
  expect(await discardUnsaved(root)).toEqual({ ok: true, stashed: true });
  write({ 'a.md': 'two\n' });
  writeFileSync(lock, '');
  utimesSync(lock, 1, 1);
  expect(await runGit(['add', '-A'], root, { GIT_TRACE2_EVENT: trace })).toMatchObject({ code: 0 });
  // Git notes in its trace that it asked the disk to flush. Without that, a version told as saved
  // could be lost with the power.
  expect(readFileSync(trace, 'utf8')).toContain('fsync/hardware-flush');
  expect(await saveVersion(root, '')).toEqual({ ok: true, committed: true });
});

// The first list has a git in it, given with its path. The second has only digit, which ends in
// the same letters and must not count as one.
test.each([
  ['bash\n/usr/bin/git\n', false],
  ['bash\ndigit\n', true],
])(
  'the old lock of a git that was killed is in the way only while one runs: %j',
  async (running, isSaved) => {
    const { root, write } = twoFiles();
    const bin = tempFolder();
    // Stands first in PATH, so the answer doesn't depend on what else runs on the machine.
    writeFileSync(join(bin, 'ps'), `#!/bin/sh\nprintf '%s' '${running}'\n`, { mode: 0o755 });
    vi.stubEnv('PATH', `${bin}:${process.env.PATH}`);
    const lock = join(root, '.git/index.lock');
    write({ 'a.md': 'two\n' });
    writeFileSync(lock, '');
    // In seconds, as utimesSync wants them. At this age the lock is judged by whether a git runs,
    // unlike the one made a moment ago in the test before.
    const threeMinutesAgo = Date.now() / 1000 - 180;
    utimesSync(lock, threeMinutesAgo, threeMinutesAgo);
    expect((await saveVersion(root, '')).ok).toBe(isSaved);
  },
);

test('a save for which the disk has no room leaves nothing there, nor does one that a power cut ended', async () => {
  const { root, write } = twoFiles();
  const objects = join(root, '.git/objects');
  const files = () => readdirSync(objects, { recursive: true, encoding: 'utf8' });
  // Another work tree of the repository is being saved.
  write({ '.git/objects/tmp_objdir_0/a': '' });
  // This time lies in the future, so the folder counts as new however slow the test is. It is set
  // after the file is written, because writing into a folder changes its time.
  utimesSync(join(objects, 'tmp_objdir_0'), 2e9, 2e9);
  // A fetch in a terminal is writing three hundred objects.
  write({ '.git/objects/pack/tmp_pack_0': 'PACK\0\0\0\x02\0\0\x01\x2c' });
  utimesSync(join(objects, 'pack/tmp_pack_0'), 2e9, 2e9);
  const before = files();
  // Gives 2.4 million characters, more than the limit of 2000 blocks below allows, whether the
  // shell counts 512 or 1024 bytes to a block.
  write({ 'film.mov': randomBytes(1_200_000).toString('hex') });
  const tools = tempFolder();
  // Looked up before PATH is changed, or the script would start itself over and over.
  const program = execFileSync('sh', ['-c', 'command -v git']).toString().trim();
  // A process over its file limit is normally ended by the signal XFSZ. With that ignored, the
  // write fails with an error instead, much as on a full disk, and git can report it.
  const small = `#!/bin/sh\ntrap '' XFSZ\nulimit -f 2000\nexec ${program} "$@"\n`;
  writeFileSync(join(tools, 'git'), small, { mode: 0o755 });
  vi.stubEnv('PATH', `${tools}:${process.env.PATH}`);
  expect(await saveVersion(root, '')).toMatchObject({
    ok: false,
    error: expect.stringContaining('too large'),
  });
  // What the failed save wrote is gone, and the unfinished files of the two others are still
  // there.
  expect(files()).toEqual(before);
  vi.unstubAllEnvs();

  for (const [name, at] of Object.entries({
    tmp_objdir_1: 1,
    'pack/tmp_pack_2': 1,
    'pack/tmp_pack_3': 2e9,
  })) {
    write({ [`.git/objects/${name}${name.includes('/') ? '' : '/a'}`]: '' });
    utimesSync(join(objects, name), at, at);
  }
  const lock = join(root, '.git/index.lock');
  writeFileSync(lock, '');
  utimesSync(lock, 1, 1);
  expect(await saveVersion(root, '')).toEqual({ ok: true, committed: true });
  // What has the late time stays: tmp_objdir_0, the file a in it, tmp_pack_0 and tmp_pack_3. Those
  // dated 1 are cleared away.
  expect(files().filter((name) => name.includes('tmp_'))).toHaveLength(4);
});

test('a small new file and a large one are saved together', async () => {
  const { root, git, write } = repository();
  // Puts b.mov with its 2.4 million characters above the threshold and a.mov below it, so one save
  // meets both of git's ways to store a file.
  git('config', 'core.bigFileThreshold', '1m');
  write({ 'a.mov': 'short', 'b.mov': randomBytes(1_200_000).toString('hex') });
  expect(await saveVersion(root, '')).toEqual({ ok: true, committed: true });
  expect(git('ls-files')).toContain('b.mov');
});

test('a film is saved as it is, without the long work of compressing it', async () => {
  const { root, git, write } = repository({ 'gone.mp4': '' });
  const text = 'the same words\n'.repeat(1000);
  // Brackets and a star are wildcards in git's paths, and the ending is in capitals; the film must
  // be found all the same. The dot at the end of the notes gives them other content, as equal
  // files would share one object.
  write({ 'films/[1] *.MOV': text, 'notes.md': `${text}.` });
  // A film that was deleted has nothing to store, yet its removal must be part of the version.
  rmSync(join(root, 'gone.mp4'));
  expect(await saveVersion(root, '')).toEqual({ ok: true, committed: true });
  expect(git('status', '--porcelain')).toBe('');
  const sizeOf = (file: string) => {
    const hash = git('rev-parse', `HEAD:${file}`);
    return statSync(join(root, '.git/objects', hash.slice(0, 2), hash.slice(2))).size;
  };
  // The text has 15,000 characters. Stored uncompressed, the film takes a little more than that
  // because of its header, while the notes must shrink below 1,500.
  expect(sizeOf('films/[1] *.MOV')).toBeGreaterThan(text.length);
  expect(sizeOf('notes.md')).toBeLessThan(text.length / 10);
});

test("what a server says while it takes a version removes no lock file of the project's packages", async () => {
  const { root, hook } = repository({ 'Cargo.lock': 'pinned\n' });
  const lock = join(root, 'Cargo.lock');
  utimesSync(lock, 1, 1);
  // The hook speaks in the words git uses for its own lock, and Cargo.lock is old enough to pass
  // for a leftover. Neither may lead to its removal.
  hook('pre-push', `echo "remote: Unable to create '${lock}': File exists" >&2; exit 1`);
  expect(await runGit(['push', root, 'main:other'], root)).toMatchObject({ code: 1 });
  expect(existsSync(lock)).toBe(true);
});

// The second text names index.lock but is about space, so it must not be taken for a lock in the
// way. The third gives no reason at all, only that a file couldn't be written.
test.each([
  'fatal: unable to write loose object file: No space left on device',
  "fatal: sha1 file '/disk/.git/index.lock' write error. Out of diskspace",
  'error: unable to write file film/1.mp4\nfatal: revert failed',
])('%s is told in plain words', (stderr) => {
  expect(failed({ code: 128, stdout: '', stderr }, 'main.git.addFail')).toEqual(refuse('main.git.diskFull'));
});

test('a file that may not be read is named as what keeps a version from being saved', () => {
  const stderr =
    'error: open("db.log"): Permission denied\nerror: unable to index file \'db.log\'\nfatal: adding files failed';
  expect(failed({ code: 128, stdout: '', stderr }, 'main.git.addFail')).toEqual(
    refuse('main.git.unreadable', { file: 'db.log' }),
  );
});

test('a missing git and endless output are neither a yes nor a no', async () => {
  const { root } = twoFiles();
  // Git can't be found in this PATH, so it never starts. The code -1 keeps that apart from the 1
  // with which git itself may answer no.
  expect(await runGit(['status'], root, { PATH: '/nowhere' })).toEqual({ code: -1, stdout: '', stderr: '' });
  const flood = await runGit(['-c', 'alias.flood=!yes', 'flood'], root);
  // The output is cut at 12 times 1024 times 1024 characters. What was read up to there is kept,
  // but the code says that it is no full answer.
  expect([flood.code, flood.stdout.length]).toEqual([-1, 12_582_912]);
});

test('every way into one repository waits in one queue, also behind a failure', async () => {
  const { root } = twoFiles();
  const link = join(tempFolder(), 'link');
  mkdirSync(join(root, 'sub'));
  symlinkSync(join(root, 'sub'), link);
  const order: string[] = [];
  let second: Promise<unknown> | undefined;
  const first = withRepoLock(root, async () => {
    // Asked for through a link to a folder inside the repository, while the first work holds the
    // lock. It isn't awaited here, because the two would then wait for each other.
    second = withRepoLock(link, async () => order.push('second'));
    // Another repository has its own queue, so this one runs at once, even inside the first.
    await withRepoLock(twoFiles().root, async () => order.push('other'));
    await runGit(['status'], root);
    order.push('first');
    throw new Error('failed');
  });
  await expect(first).rejects.toThrow('failed');
  // The second may run only after the first has failed, so the order is complete only once it has
  // ended.
  await second;
  expect(order).toEqual(['other', 'first', 'second']);
});
