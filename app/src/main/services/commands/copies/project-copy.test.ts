import { execFileSync } from 'node:child_process';
import {
  appendFileSync,
  chmodSync,
  copyFileSync,
  cpSync,
  mkdirSync,
  readdirSync,
  readlinkSync,
  realpathSync,
  rmSync,
  statSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { basename, join } from 'node:path';
import { beforeAll, describe, expect, onTestFinished, test, vi } from 'vitest';
import { canKillDisks, dyingShare } from '../../../../../test/dead-disk.ts';
import { tempFolder } from '../../../../../test/temp-folder.ts';
import type { CopyChange } from '../../actions/manifest.ts';
import { gitProject, writeTree } from '../../evidence/project/testing/project-folder.ts';
import { commandEnd } from '../../evidence/turn/workspace-answer.ts';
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
) {
  const places = turnPlaces(root);
  onTestFinished(places.close);
  const published: CopyChange[] = [];
  const publish = (changes: readonly CopyChange[]) => {
    published.push(...changes);
    for (const { path, content, operation, movedFrom, made } of changes) {
      if (operation === 'create_directory') mkdirSync(path);
      else if (made && !made.isGone) copyFileSync(made.at, path);
      else writeFileSync(path, content ?? '');
      if (movedFrom || made?.isGone) rmSync(movedFrom ?? path);
      if (basename(path) === 'guests.txt') appendFileSync(path, 'A guest books at the same moment\n');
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
  const run = {
    isLong: false,
    isCheck: onlyRuns,
    isTest: onlyRuns,
    onlyRuns,
    runsFirst: onlyRuns,
    programDirs: [],
    places,
  };
  const copy = await prepareCopy({ root, publish, named }, command, policy, () => {}, run);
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
      { changed: road === 'COPY' ? [] : ['dist', 'dist/a.js'], stdout: 'one\n' },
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
    test('what a script does where git ignores it reaches the project whole, or nothing of the run does', async () => {
      const root = project();
      writeTree(root, {
        '.gitignore': 'inbox/\nstate/\ncache/\ndist/\n.venv/\n',
        ...{ 'inbox/7.csv': 'day\n7\n', 'inbox/done/6.csv': 'day\n6\n', 'cache/seen.pkl': '\0' },
        ...{
          'dist/index.html': 'main.1a2B3c4d.js',
          'dist/main.1a2B3c4d.js': 'old()',
          'dist/plan.pdf': 'mine',
        },
        '.venv/pyvenv.cfg': '',
      });
      rmSync(join(root, '.env'));
      const ask = (line: string, ending = 'sh do.sh') => {
        writeTree(root, { 'do.sh': line });
        return runIn(root, ending, root);
      };
      const importing =
        'tail -n1 inbox/7.csv >> src/a.js; gzip -c inbox/7.csv > inbox/done/7.csv.gz; rm inbox/7.csv';
      expect(await ask(`${importing}; printf "\\0001" > cache/seen.pkl; echo > .venv/new`)).toMatchObject({
        appliedNames: ['cache/seen.pkl', 'src/a.js', 'inbox/done/7.csv.gz'],
        deletedNames: ['inbox/7.csv'],
      });
      const letters = 'mkdir -p state/new; for n in $(seq 300); do echo $n > state/new/$n.txt; done';
      expect((await ask(letters)).changed).toHaveLength(302);
      // A bundler gives its files new names, and clears away the old ones.
      const building =
        'rm -f dist/*.js; echo "new()" > dist/main.5e6F7a8b.js; echo main.5e6F7a8b.js > dist/index.html';
      expect(await ask(building)).toMatchObject({
        changed: ['dist/index.html', 'dist/main.5e6F7a8b.js', 'dist/main.1a2B3c4d.js'],
      });
      // The agent's own words take nothing that the person may have put there.
      const clearing = 'rm -r dist; sh do.sh';
      expect(await ask('mkdir dist; echo 1 > dist/index.html', clearing)).toMatchObject({
        ...{ changed: [], code: 'TASK_WORKCOPY_DELETE_UNSUPPORTED' },
        files: ['dist/plan.pdf'],
      });
      // Nor do they bring what nobody has judged, but for data.
      const adding = (name: string) => ask('true', `printf '\\0' > state/${name}; echo 4 > src/b.js`);
      expect(await adding('a.js')).toMatchObject({ changed: [], files: ['state/a.js (no UTF-8 text)'] });
      expect(await adding('a.pkl')).toMatchObject({ changed: ['src/b.js', 'state/a.pkl'] });
      const linking = `echo 5 > src/b.js; ln -sfn new state/latest; ln -s ${DATA} state/out`;
      expect(await ask(linking)).toMatchObject({ changed: ['src/b.js'], droppedFiles: ['state/out'] });
      expect(readlinkSync(join(root, 'state/latest'))).toBe('new');
      expect(await ask('echo 6 > src/b.js; ln -sf 1.txt state/new/2.txt')).toMatchObject({
        ...{ changed: [], files: ['state/new/2.txt (a link)'] },
      });
      expect(await ask('true', 'tar czf state/a.tar.gz src; sh do.sh')).toMatchObject({
        changed: ['state/a.tar.gz'],
      });
      // The next run takes in what is newer than this.
      utimesSync(join(root, 'state/new/1.txt'), 1, 1);
      expect(await ask('touch state/new/1.txt')).toMatchObject({ changed: [] });
      expect(statSync(join(root, 'state/new/1.txt')).mtimeMs).toBeGreaterThan(1000);
      expect(await ask('echo 7 > src/b.js; echo b7d2c19aa0f34e > state/token.json')).toMatchObject({
        ...{ changed: [], files: ['state/token.json (a file of secrets)'] },
      });
      expect(await ask('mv state/new letters')).toHaveProperty('outcome', 'SUCCEEDED');
      expect(readdirSync(join(root, 'state'))).toEqual(['a.pkl', 'a.tar.gz', 'latest']);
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

  test('a command runs the program that the person has built since an earlier one, and leaves it where it is', async () => {
    const root = project();
    writeTree(root, { 'gate/Cargo.toml': '', 'gate/.gitignore': 'target\n' });
    const ask = (line: string) => runIn(root, `cd gate; ${line}`);
    await ask(
      'mkdir -p target/release/deps; cd target/release; touch deps/library; echo old | tee app >tool',
    );
    writeTree(root, { 'gate/target/release/app': 'new', 'gate/target/release/deps/own': '' });
    const { stdout } = await ask('cat target/release/*; ls target/release/deps');
    // A copy holds nothing else of the person's own build.
    expect(stdout).toBe(`newold\nlibrary\n${road === 'COPY' ? '' : 'own\n'}`);
    expect(readdirSync(join(root, 'gate/target/release'))).toEqual(['app', 'deps']);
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

test('of a run of the tests only what the plan names reaches the project where git ignores it', async () => {
  await useRoad('OVERLAY');
  const root = project();
  const draw = 'mkdir -p dist && echo one | tee dist/chart.svg dist/log';
  const named = [join(root, 'dist/chart.svg')];
  expect(await runIn(root, draw, root, named, true)).toMatchObject({
    changed: ['dist', 'dist/chart.svg'],
    droppedFiles: ['dist/log'],
  });
  // The door of the plan judges them all together.
  expect(await runIn(root, draw, root, named)).toMatchObject({ changed: ['dist/log'] });
});

// Its shell may have ended well before what it had left running was stopped.
test('what a command has written counts as done, also where somebody else writes there at the same moment', async () => {
  const root = project();
  const line = 'echo Ann > guests.txt; echo Ben > call.txt';
  const answer = await runIn(root, line);
  expect(answer).toMatchObject({ code: 'TASK_WORKCOPY_APPLY_UNCONFIRMED', outcome: 'UNKNOWN' });
  expect(commandEnd(JSON.stringify({ ok: false, outcome: 'UNKNOWN', value: answer }), {})).toEqual({
    ...{ ok: true, outcome: 'SUCCEEDED', changed: 2 },
    changedNames: ['call.txt', 'guests.txt'],
  });
});

test('what a command wrote that was cut off is held, whatever its exit code', async () => {
  const edit = 'echo half > src/a.js';
  const cutOff = await runIn(project(), edit, undefined, [], false, { outcome: 'INTERRUPTED' });
  expect(cutOff).toMatchObject({ exitCode: 0, publication: 'NOT_APPLIED', changed: [] });
});

test('the lock file that cargo writes unasked holds nothing up, and comes only if the plan names it or it takes the place of others', async () => {
  await useRoad('OVERLAY');
  const root = project();
  writeFileSync(join(root, 'src/cargo'), 'echo 4 > Cargo.lock; echo new > src/a.js\n');
  const test = (...named: string[]) => runIn(root, 'sh src/cargo', root, named);
  expect(await test()).toMatchObject({ outcome: 'SUCCEEDED', changed: ['src/a.js'] });
  expect(await test(join(root, 'Cargo.lock'))).toMatchObject({ changed: ['Cargo.lock'] });
  rmSync(join(root, 'Cargo.lock'));
  writeTree(root, { 'Cargo.toml': '[package]\n', 'fuzz/targets/Cargo.lock': '4\n' });
  expect(await test()).toMatchObject({ changed: [] });
  // Two programs become one.
  writeTree(root, { 'Cargo.toml': '[workspace]\n' });
  expect(await test()).toMatchObject({ changed: ['Cargo.lock'] });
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
