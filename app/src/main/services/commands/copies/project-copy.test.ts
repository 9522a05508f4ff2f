import { execFileSync } from 'node:child_process';
import {
  chmodSync,
  cpSync,
  mkdirSync,
  readdirSync,
  realpathSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import { beforeAll, describe, expect, onTestFinished, test, vi } from 'vitest';
import { canKillDisks, dyingShare } from '../../../../../test/dead-disk.ts';
import { tempFolder } from '../../../../../test/temp-folder.ts';
import type { CopyChange } from '../../actions/manifest.ts';
import { gitProject, writeTree } from '../../evidence/project/testing/project-folder.ts';
import type { CommandRunResult } from '../sandbox/job-types.ts';
import { createSandboxCommandRunner } from '../sandbox-command-runner.ts';
import { useRealWorker } from '../testing/real-worker.ts';
import { openCopiedProject } from './copied-project.ts';
import { prepareCopy } from './prepare-copy.ts';
import { usableRoads, useRoad } from './project-layer.ts';
import { turnPlaces } from './turn-places.ts';

beforeAll(() => {
  useRealWorker();
  vi.stubEnv('TMPDIR', tempFolder());
  writeTree(DATA, {
    'keys.json': 's3cretword',
    'uploads/given.csv': 'a;b\n',
    'uploads/of-another-chat.csv': 's3cretword',
    'uploads/outbox-spool/q1-0.png': 's3cretword',
  });
  vi.stubEnv('VARNOLT_USER_DATA', DATA);
});

/** Where the workspace keeps its own things. */
const DATA = join(tempFolder(), 'data');

const TREE = {
  '.gitignore': 'dist/\n.env\nnode_modules\nvendor/\n',
  '.env.example': 'KEY=\n',
  'src/a.js': 'one\n',
  'src/b.js': 'two // TODO\n',
  'docs/deep/c.md': 'three\n',
  'package.json': '{"scripts":{"build":"mkdir -p dist && cp src/a.js dist/a.js"}}',
};

/** A committed project with libraries, a login in its git settings, and secrets that only the person has. */
function makeProject(): string {
  const root = gitProject(TREE);
  const git = (...args: string[]) =>
    execFileSync('git', ['-c', 'user.name=x', '-c', 'user.email=x@x', ...args], { cwd: root });
  git('add', '-A');
  git('commit', '-qm', 'First');
  git('init', '-q', 'vendor/lib');
  for (const repository of ['.', 'vendor/lib'])
    git('-C', repository, 'remote', 'add', 'origin', 'https://anna:s3cretword@example.org/a.git');
  writeTree(root, {
    '.env': 'A=s3cretword\n',
    'off/a.md': 's3cretword\n',
    'docs/deep/er/still/id_rsa': 's3cretword',
    'node_modules/lib/index.js': 'lib\n',
  });
  return root;
}

let made: string | undefined;
/** A copy of it, which costs a fraction of seven runs of git. */
function project(): string {
  made ??= makeProject();
  const root = tempFolder();
  cpSync(made, root, { recursive: true, preserveTimestamps: true });
  return root;
}

async function runIn(
  root: string,
  line: string,
  cwd = root,
  named: readonly string[] = [],
  onlyRuns = false,
  ending: Partial<CommandRunResult> = {},
  keepsResults = false,
) {
  const places = turnPlaces(root);
  onTestFinished(places.close);
  const published: CopyChange[] = [];
  const publish = (changes: readonly CopyChange[]) => {
    published.push(...changes);
    for (const { path, content, operation, movedFrom, made } of changes) {
      if (operation === 'create_directory') mkdirSync(path);
      else writeFileSync(path, content ?? '');
      if (movedFrom || made?.isGone) rmSync(movedFrom ?? path);
    }
    return true;
  };
  const policy = {
    readRoots: [root],
    writeRoots: [root],
    denyPaths: [join(root, 'off')],
    // Only a single copy of the uploads folder counts, whatever a chat names.
    attached: [
      'uploads/given.csv',
      'uploads/levels.dat',
      'uploads/outbox-spool',
      'uploads/outbox-spool/q1-0.png',
      'keys.json',
    ].map((name) => join(DATA, name)),
    timeoutMs: 60_000,
    maxOutputBytes: 65_536,
  };
  const command = { executable: '/bin/sh', argv: ['-c', line], cwd };
  const run = { isLong: false, isCheck: false, onlyRuns, runsFirst: onlyRuns, programDirs: [], places };
  const copy = await prepareCopy({ root, publish, named, keepsResults }, command, policy, () => {}, run);
  const lease = await createSandboxCommandRunner().prepare(
    copy.input,
    copy.policy,
    new AbortController().signal,
  );
  copy.begin();
  const { outcome, value, summary } = await copy.finish({ ...(await lease.dispatch()), ...ending });
  await copy.dispose();
  const changed = published.map(({ path }) => path.slice(root.length + 1));
  return { outcome, ...value, code: summary.code, changed } as Record<string, unknown>;
}

const roads = await usableRoads();

test('this machine can mount a layer', () => expect(roads.length).toBeGreaterThan(1));

describe.each(roads)('on the road %s', (road) => {
  beforeAll(() => useRoad(road));

  test.each<[line: string, answer: object]>([
    ['cat docs/deep/c.md', { stdout: 'three\n' }],
    ['cd ROOT && ls src', { stdout: 'a.js\nb.js\n' }],
    ["find . -name '*.md' -not -path './node_modules/*'", { stdout: './docs/deep/c.md\n' }],
    ['git status --short; git log --oneline | wc -l', { stdout: '1\n' }],
    ['cat node_modules/lib/index.js', { stdout: 'lib\n' }],
    [
      "grep -rl TODO src | xargs sed -i 's/TODO/done/' && git diff --stat | tail -1",
      { changed: ['src/b.js'], stdout: / 1 file changed/ },
    ],
    ["sed -i 's/$/;/' src/*.js", { changed: ['src/a.js', 'src/b.js'] }],
    [
      'for f in src/*.js; do tmp=$(mktemp); sed s/TODO/done/ "$f" > "$tmp" && mv "$tmp" "$f"; done',
      { changed: ['src/b.js'], outcome: 'SUCCEEDED' },
    ],
    [
      'echo two >> src/b.js; git -c tar.umask=0002 archive HEAD | tar x; sed -i s/TODO/done/ src/b.js',
      { changed: ['src/b.js'], outcome: 'SUCCEEDED' },
    ],
    ['mv docs notes', { changed: ['notes', 'notes/deep', 'notes/deep/c.md'] }],
    ['mkdir -p new/x && echo 1 > new/x/y', { changed: ['new', 'new/x', 'new/x/y'] }],
    [
      'mkdir dist && cp src/a.js dist && cat dist/a.js',
      { changed: [], droppedFiles: ['dist/'], stdout: 'one\n' },
    ],
    [
      'touch src/a.js; cat src/a.js > src/a.js.new && mv src/a.js.new src/a.js',
      { changed: [], outcome: 'SUCCEEDED' },
    ],
    // Nothing of the person's secrets, wherever they lie.
    [
      'grep -r s3cretword . ; cat .env; ls -A docs/deep; git remote -v',
      { stdout: /^c\.md\n(er\n)?origin\thttps:\/\/example\.org/ },
    ],
    [
      'ls off; mkdir -p off && echo 1 > off/a && cat off/a',
      { stdout: '1\n', changed: [], droppedFiles: ['off/'] },
    ],
    ['grep -c "processes  *4096" /proc/self/limits', { stdout: '1\n' }],
    ['cat /proc/self/oom_score_adj', { stdout: '1000\n' }],
    ['cat .env.example', { stdout: 'KEY=\n' }],
    ['cd DATA; ls . uploads; cat uploads/*', { stdout: '.:\nuploads\n\nuploads:\ngiven.csv\na;b\n' }],
    ['echo x > DATA/uploads/given.csv', { outcome: 'FAILED', stderr: /Read-only file system/ }],
    [
      'cd vendor/lib && git remote -v && touch .git/x',
      { stdout: /^origin\thttps:\/\/example\.org/, outcome: 'FAILED' },
    ],
    // What no publication can carry.
    ['rm src/a.js', { code: 'TASK_WORKCOPY_DELETE_UNSUPPORTED' }],
    ['rm -r docs && mkdir -p docs/deep', { code: 'TASK_WORKCOPY_DELETE_UNSUPPORTED' }],
    ['chmod +x src/a.js', { code: 'TASK_WORKCOPY_MODE_CHANGE' }],
    ['chmod 600 src/a.js', { code: 'TASK_WORKCOPY_MODE_CHANGE' }],
    ['ln -s a.js src/link.js', { code: 'TASK_WORKCOPY_UNSUPPORTED_CHANGE' }],
    ['git commit -am x', { outcome: 'FAILED', stderr: /Read-only file system/ }],
    ['rm -rf ROOT; mkdir closed; chmod 0 closed', { code: 'TASK_WORKCOPY_DELETE_UNSUPPORTED' }],
  ])('%s', async (line, answer) => {
    const root = project();
    const before = execFileSync('sh', ['-c', 'ls -lR . | md5sum; git status --short'], {
      cwd: root,
      encoding: 'utf8',
    });
    const ended = await runIn(root, line.replaceAll('ROOT', root).replaceAll('DATA', DATA));
    for (const [name, value] of Object.entries(answer))
      if (value instanceof RegExp) expect(ended[name]).toMatch(value);
      else expect(ended).toHaveProperty(name, value);
    if (ended.code)
      expect(
        execFileSync('sh', ['-c', 'ls -lR . | md5sum; git status --short'], { cwd: root, encoding: 'utf8' }),
      ).toBe(before);
  });

  test('a file that is closed to others can be rewritten by way of another one', async () => {
    const root = project();
    chmodSync(join(root, 'src/b.js'), 0o600);
    const line = 'sed s/TODO/done/ src/b.js > new.js && mv new.js src/b.js';
    expect(await runIn(root, line)).toMatchObject({ changed: ['src/b.js'], outcome: 'SUCCEEDED' });
  });

  if (road !== 'COPY')
    test('where the message is the plan, what a script draws or writes comes also into an ignored folder', async () => {
      const root = project();
      writeTree(root, { 'vendor/sales.csv': 'old', 'vendor/other.csv': 'old' });
      const line =
        'echo 1 > vendor/sales.csv; echo "# Sales" > vendor/report.md; mkdir dist; echo 1 > dist/a.';
      const ask = (ext: string, keeps?: boolean) => runIn(root, line + ext, root, [], false, {}, keeps);
      expect(await ask('js')).toMatchObject({ changed: [], droppedFiles: ['dist/', 'vendor/'] });
      // A build's page and its script belong together.
      expect(await ask('js; echo > dist/a.html', true)).toMatchObject({
        changed: ['vendor/report.md', 'vendor/sales.csv'],
        droppedFiles: ['dist/'],
      });
      writeTree(root, { 'vendor/levels.dat': 'a;b\n' });
      const move =
        'mkdir -p vendor/old archive && mv vendor/sales.csv archive && mv vendor/levels.dat vendor/old';
      expect(await runIn(root, move, root, [], false, {}, true)).toMatchObject({
        changed: ['archive', 'vendor/old', 'archive/sales.csv', 'vendor/old/levels.dat'],
      });
      writeTree(root, { 'dist/main.js': 'run()', 'dist/index.html': 'main.js', 'dist/copy.js': 'run()' });
      const rename = 'cd dist; rm copy.js; mv main.js main.7f.js';
      // The page that names the script stays as it was, so its script does, too.
      expect(
        await runIn(root, `${rename}; echo main.7f.js > index.html`, root, [], false, {}, true),
      ).toMatchObject({ changed: [], droppedFiles: ['dist/'] });
      expect(await runIn(root, rename, root, [], false, {}, true)).toMatchObject({
        changed: ['dist/main.7f.js'],
      });
      const long = 'seq 200000 > vendor/readings.md';
      expect(await runIn(root, long, root, [], false, {}, true)).toMatchObject({
        changed: [],
        leftFiles: ['vendor/readings.md'],
      });
      const letters =
        'mkdir -p vendor/cache; for n in $(seq 60); do echo > vendor/$n.txt; echo > vendor/cache/$n.txt; done';
      const { changed } = await runIn(root, letters, root, [], false, {}, true);
      expect(changed).toHaveLength(60);
      // Go would take the list of a library for all of it.
      expect(await ask('go; echo > dist/modules.txt', true)).toMatchObject({ droppedFiles: ['dist/'] });
      writeTree(DATA, { 'uploads/levels.dat': 'a;b\n'.repeat(600_000) });
      onTestFinished(() => rmSync(join(DATA, 'uploads/levels.dat')));
      const saved = await runIn(root, `cp ${DATA}/uploads/levels.dat vendor`, root, [], false, {}, true);
      expect(saved).toMatchObject({ changed: ['vendor/levels.dat'] });
    });

  if (road !== 'COPY')
    test('what a script deletes, moves or notes where git ignores it reaches the project whole', async () => {
      const root = project();
      writeTree(root, {
        '.gitignore': 'inbox/\nstate/\ndist/\nold/\n',
        ...{ 'inbox/7.csv': 'day\n7\n', 'inbox/done/6.csv': 'day\n6\n', 'state/last.json': '{"day":6}' },
        ...{
          'old/chart.svg': '<svg/>',
          'old/deep/levels.dat': 'a;b\n',
          'state/seen.pkl': '\0',
          'dist/a.js': '',
        },
      });
      const ask = (line: string) => {
        writeTree(root, { 'do.sh': line });
        return runIn(root, 'sh do.sh', root, [], false, {}, true);
      };
      const importing =
        'tail -n1 inbox/7.csv >> src/a.js; rm -r inbox dist; mkdir inbox; echo "{}" > state/last.json';
      // Without its own note of that, the next run would do it again.
      expect(await ask(`${importing}; printf "\\0001" > state/seen.pkl`)).toMatchObject({
        ...{
          changed: [],
          code: 'TASK_WORKCOPY_UNSUPPORTED_CHANGE',
          files: ['state/seen.pkl (no UTF-8 text)'],
        },
      });
      expect(await ask(importing)).toMatchObject({
        appliedNames: ['src/a.js', 'state/last.json'],
        deletedNames: ['inbox/7.csv', 'inbox/done/6.csv'],
      });
      symlinkSync('../src', join(root, 'inbox/latest'));
      expect(await ask('rm inbox/latest; echo 5 > src/b.js')).toMatchObject({ changed: ['src/b.js'] });
      expect(await ask('mv old new')).toMatchObject({
        changed: ['new', 'new/deep', 'new/chart.svg', 'new/deep/levels.dat'],
      });
      expect(readdirSync(root)).not.toContain('old');
      // Only a log that grows tells a script what it has done.
      writeTree(root, { 'state/all.log': '1\n', 'state/run.log': 'begun\n', 'inbox/8.csv': 'day\n8\n' });
      const noting = 'echo 2 >> state/all.log; echo again > state/run.log; rm inbox/8.csv';
      expect(await ask(noting)).toMatchObject({ changed: ['state/all.log', 'inbox/8.csv'] });
      writeTree(root, { 'inbox/8.csv': 'day\n8\n' });
      // The archive can't come, so the file that it took stays with all else.
      expect(await ask('echo 8 >> src/a.js; gzip inbox/8.csv')).toMatchObject({
        ...{ changed: [], code: 'TASK_WORKCOPY_UNSUPPORTED_CHANGE' },
        otherFiles: ['src/a.js', 'inbox/8.csv (deleted)'],
      });
      expect(await ask(`python3 -c "import os; os.rename('inbox', 'done')"`)).toMatchObject({
        ...{ outcome: 'FAILED', cageLimit: expect.stringContaining('mv') },
      });
      const undone = ['inbox/8.csv (deleted)', 'inbox/done/9.csv (deleted)'];
      writeTree(root, { 'inbox/done/9.csv': 'day\n9\n' });
      expect(await runIn(root, `${noting}; rm -r inbox`)).toMatchObject({
        // The door of the plan takes it, or all of the run is held.
        changed: ['state/all.log'],
        leftFiles: undone,
      });
      // In the agent's own words.
      writeTree(root, { 'do.sh': 'true' });
      expect(await runIn(root, 'rm -r inbox; sh do.sh', root, [], false, {}, true)).toMatchObject({
        leftFiles: undone,
      });
    });

  test('what a compiler keeps in ~/.cache is there in the next turn, for this project alone', async () => {
    const root = project();
    await runIn(root, 'echo compiled > ~/.cache/library');
    expect(await runIn(root, 'cat ~/.cache/library')).toMatchObject({ stdout: 'compiled\n' });
    expect(await runIn(project(), 'ls ~/.cache')).toMatchObject({ outcome: 'SUCCEEDED', stdout: '' });
  });

  test('cargo goes on from what an earlier command has compiled, but for what is made of discarded texts', async () => {
    const root = project();
    writeTree(root, { 'gate/Cargo.toml': '', 'gate/.gitignore': 'target\n', 'gate/target/own': 'own' });
    const ask = (line: string, onlyRuns = true) => runIn(root, `cd gate; ${line}`, root, [], onlyRuns);
    const compile = 'mkdir -p target; touch target/library target/dep-library';
    const fresh = 'find target -type f -newermt 2000-01-01 -name "*library" | sort';
    expect(await ask(compile)).toMatchObject({ outcome: 'SUCCEEDED', changed: [] });
    expect(await ask(fresh)).toMatchObject({ stdout: 'target/dep-library\ntarget/library\n', changed: [] });
    await ask(`echo changed > ../src/a.js; ${compile}; exit 1`, false);
    expect(await ask(fresh)).toMatchObject({ stdout: 'target/library\n' });
    expect(readdirSync(join(root, 'gate/target'))).toEqual(['own']);
  });

  test("turbo finds what it built in an earlier command, and the person's own store stays as it is", async () => {
    const root = project();
    writeTree(root, { 'turbo.json': '{}', '.gitignore': '.turbo\n', '.turbo/cache/own': 'own' });
    const built = await runIn(root, 'mkdir -p .turbo/cache; echo built > .turbo/cache/hash');
    expect(built.droppedFiles).toBeUndefined();
    expect(await runIn(root, 'cat .turbo/cache/hash')).toMatchObject({ stdout: 'built\n', changed: [] });
    expect(readdirSync(join(root, '.turbo/cache'))).toEqual(['own']);
  });

  test('no command can have a build put down in the project itself', async () => {
    const root = project();
    writeTree(root, { 'Cargo.toml': '' });
    const outside = encodeURIComponent(`${'../'.repeat(12)}${root.slice(1)}/target`);
    await runIn(root, `mkdir -p ~/.cache/kept-build-9/${outside}/debug`);
    await runIn(root, 'true');
    expect(readdirSync(root)).not.toContain('target');
  });
});

test.runIf(canKillDisks())(
  'a command works in a project that holds another disk, and reads what is there',
  async () => {
    await useRoad('OVERLAY');
    const [root, server] = [project(), tempFolder()];
    writeTree(server, { 'sales.csv': 'a;b\n' });
    mkdirSync(join(root, 'data'));
    await dyingShare(join(root, 'data'), server);
    expect(await runIn(root, 'cat data/sales.csv | tee src/b.js')).toMatchObject({
      stdout: 'a;b\n',
      changed: ['src/b.js'],
    });
    expect(await runIn(root, 'echo 1 > data/new')).toMatchObject({
      stderr: expect.stringContaining('Read-only'),
    });
  },
);

test("Python's libraries find their public certificates and lists, and a key among them stays closed", async () => {
  await useRoad('OVERLAY');
  const root = project();
  const pem = (label: string) => `-----BEGIN ${label}-----\nMIIB\n-----END ${label}-----\n`;
  writeTree(root, {
    'env/lib/site-packages/certifi/cacert.pem': `# A root\n${pem('CERTIFICATE').repeat(2)}`,
    'env/lib/site-packages/certifi/site.pem': pem('CERTIFICATE') + pem('PRIVATE KEY'),
    'env/lib/site-packages/django/common-passwords.txt': 'letmein\n',
    'env/passwords.txt': 's3cretword',
  });
  const read = 'cd env; ls; cd lib/site-packages; grep -c BEGIN certifi/*; cat django/*';
  expect(await runIn(root, read)).toMatchObject({ stdout: 'lib\n2\nletmein\n' });
});

test('what the plan names reaches the project though git ignores it, and nothing beside it', async () => {
  await useRoad('OVERLAY');
  const root = project();
  const draw = (what: string) =>
    runIn(root, `mkdir -p dist && echo ${what} | tee dist/chart.svg dist/log`, root, [
      join(root, 'dist/chart.svg'),
    ]);
  expect(await draw('one')).toMatchObject({
    changed: ['dist', 'dist/chart.svg'],
    droppedFiles: ['dist/log'],
  });
  expect(await draw('two')).toMatchObject({ changed: ['dist/chart.svg'], droppedFiles: ['dist/log'] });
  // A table between two steps is named as well, and is no text that could come back.
  const steps = `mkdir -p dist && printf '\\200\\000' > dist/sales.pkl && echo 3 > dist/chart.svg`;
  const named = ['dist/chart.svg', 'dist/sales.pkl'].map((name) => join(root, name));
  expect(await runIn(root, steps, root, named)).toMatchObject({
    changed: ['dist/chart.svg'],
    droppedFiles: ['dist/sales.pkl'],
  });
});

// Its shell may have ended well before what it had left running was stopped.
test('what a command wrote that was cut off is held, whatever its exit code', async () => {
  const edit = 'echo half > src/a.js';
  const cutOff = await runIn(project(), edit, undefined, [], false, { outcome: 'INTERRUPTED' });
  expect(cutOff).toMatchObject({ exitCode: 0, publication: 'NOT_APPLIED', changed: [] });
});

test('the lock file that cargo writes unasked holds nothing up, and comes only if the plan names it', async () => {
  await useRoad('OVERLAY');
  const root = project();
  writeFileSync(join(root, 'src/cargo'), 'echo 4 > Cargo.lock; echo new > src/a.js\n');
  const test = (...named: string[]) => runIn(root, 'sh src/cargo', root, named);
  expect(await test()).toMatchObject({ outcome: 'SUCCEEDED', changed: ['src/a.js'] });
  expect(await test(join(root, 'Cargo.lock'))).toMatchObject({ changed: ['Cargo.lock'] });
});

test('in a linked work tree a command reads the history of its repository', async () => {
  const root = project();
  const tree = join(realpathSync(tempFolder()), 'tree');
  execFileSync('git', ['worktree', 'add', '-q', tree], { cwd: root });
  expect(
    await runIn(tree, 'git log --format=%s; git status --short; git remote -v; git tag x'),
  ).toMatchObject({
    outcome: 'FAILED',
    stdout: expect.stringMatching(/^First\norigin\thttps:\/\/example\.org\/a\.git /),
    stderr: expect.stringContaining('Read-only file system'),
  });
});

test('on macOS a command works in a copy with a history of its own, and is told the paths there', async () => {
  const root = project();
  const places = turnPlaces(root);
  onTestFinished(places.close);
  const command = { executable: '/bin/sh', argv: ['-c', `cd ${root} && git log`], cwd: join(root, 'src') };
  const asked = { root, command, denied: [join(root, 'off')], alive: () => {}, places: await places.open() };
  const { input, movedTo = '', readOnly, collect, dispose } = await openCopiedProject(asked, 'darwin');
  onTestFinished(dispose);
  expect(input).toEqual({ ...command, argv: ['-c', `cd ${movedTo} && git log`], cwd: join(movedTo, 'src') });
  const git = (...args: string[]) => execFileSync('git', args, { cwd: input.cwd, encoding: 'utf8' });
  expect([git('status', '--short'), git('log', '--format=%s')]).toEqual(['', 'First\n']);
  expect(git('remote', '-v')).not.toContain('s3cretword');
  expect(readOnly).toEqual([join(root, 'node_modules'), join(movedTo, '../git')]);
  writeFileSync(join(input.cwd, 'a.js'), 'new\n');
  expect(await collect()).toMatchObject({ changes: [{ relative: 'src/a.js', content: 'new\n' }] });
});
