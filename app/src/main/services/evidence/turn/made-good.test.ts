/*
 * Plays whole turns of an agent's calls through `madeGoodBy` and checks what is still undone at
 * the end. A table row holds the expected items and the calls in order, which `leftBy` runs
 * against a small project folder. For each call it makes the file changes, builds the arguments
 * and the JSON answer, and applies the result to one map, so a later call can clear what an
 * earlier one left. The object from `createTurnSteps` carries the memory between calls, so their
 * order matters. Other tests call the same functions by hand, to check the trace of steps and the
 * tested projects.
 */
import { rmSync } from 'node:fs';
import { basename, join, relative } from 'node:path';
import { expect, test } from 'vitest';
import { tempFolder } from '../../../../../test/temp-folder.ts';
import type { LeftUndone } from '../../../../shared/turn-events.ts';
import { configurePlaces } from '../../files/places.ts';
import { projectFolder, type Tree, writeTree } from '../project/testing/project-folder.ts';
import { madeGoodBy, takePutOff, testedProjects } from './made-good.ts';
import { createTurnSteps, type StepWord } from './turn-steps.ts';

/**
 * Six passes and no failure, as the summary of node's test runner puts it. The rows use it behind
 * cargo, go and pytest too, so it stands for any green test run.
 */
const PASSED = '# pass 6\n# fail 0\n';
const OWN = 'mcp__varnolt_task_0123456789abcdef__varnolt_command';
const TRACEBACK = 'Traceback (most recent call last):\n';

/**
 * How a call ended, with each field optional. A row without it is a call that succeeded, printed
 * nothing, ran in the project's root and changed no file, so a row names just what differs from
 * that.
 */
interface Ended {
  readonly word?: StepWord;
  readonly code?: string;
  readonly said?: string;
  readonly cwd?: string;
  /** How its runs ended. */
  readonly codes?: Readonly<Record<string, number>>;
  /** The run that could not start. */
  readonly slip?: string;
  /**
   * Laid over the built answer as the last spread, so it can add a field such as `untouched` or
   * replace a whole one such as `runs`.
   */
  readonly value?: object;
  /** What it has changed in the project; with null, deleted. */
  readonly makes?: Readonly<Record<string, string | null>>;
}

/** A line for the workspace's command, or one of the workspace's tools with its file. */
type Call = readonly [line: string | readonly [tool: string, path: string, to?: string], ended?: Ended];

const FAILED = { word: 'FAILED' } as const;
const HELD = { word: 'HELD_BY_DOOR' } as const;
/** It gave way to the person's next message, before it ran or after. */
const PUT_OFF = { word: 'HELD_BY_DOOR', code: 'TASK_SOURCE_RECEIPTS_PENDING' } as const;
/**
 * The line itself ended with 0, but its change did not reach the project. Unlike `PUT_OFF` it
 * carries a `value`, so its answer tells outcome, output and runs, while the answer of `PUT_OFF`
 * holds nothing beside `ok` and its code.
 */
const RAN_IN_VAIN = {
  word: 'HELD_BY_DOOR',
  code: 'TASK_COMMAND_CONTEXT_CHANGED',
  value: { commandOutcome: 'SUCCEEDED', exitCode: 0, isChangeLost: true, publication: 'NOT_APPLIED' },
} as const;
const failed = (said: string) => ({ word: 'FAILED', said }) as const;
/**
 * Turns names into changes: `makes('a.md')` gives `{ makes: { 'a.md': 'new' } }`. The text differs
 * from what the trees put there, so the file on disk really changes.
 */
const makes = (...names: string[]) => ({ makes: Object.fromEntries(names.map((name) => [name, 'new'])) });

/** What stands in red below the answer of a turn with these calls, and what gave way to a message. */
function leftBy(tree: Tree, calls: readonly Call[]) {
  const root = projectFolder(tree);
  configurePlaces({ getEnabledRoots: () => [root] });
  const turn = createTurnSteps();
  const left = new Map<string, LeftUndone>();
  for (const [at, [asked, ended = {}]] of calls.entries()) {
    const { word = 'SUCCEEDED', code, said = '', cwd = '', codes = {}, value, makes = {} } = ended;
    const { slip } = ended;
    // The disk changes before `madeGoodBy` is asked, since after a real call the files are already
    // written. `rmSync` without `force` throws for a missing file, so a row can delete only what
    // the tree or an earlier call put there.
    for (const [name, text] of Object.entries(makes))
      if (text === null) rmSync(join(root, name));
      else writeTree(root, { [name]: text });
    const folder = join(root, cwd);
    const isLine = typeof asked === 'string';
    // For a line nothing is unpacked: `tool` stays undefined, so the name below falls back to
    // `OWN`. For a tool the tuple gives its name, its file and, for a move, the target.
    const [tool, path = '', to] = isLine ? [] : asked;
    const input = isLine
      ? { executable: 'bash', argv: ['-c', asked], cwd: folder }
      : { path: join(root, path), ...(to && { to: join(root, to) }) };
    // The keys of `codes` become runs in the order written. An object cannot hold the same command
    // twice, so a line that runs one check two times, as the linter row with codes 1 and then 0
    // does, gives its `runs` through `value` instead.
    const runs = [
      ...Object.entries(codes).map(([command, exitCode]) => ({ command, exitCode, folder })),
      ...(slip ? [{ command: slip, exitCode: 1, folder, neverBegan: true }] : []),
    ];
    const appliedNames = isLine ? Object.keys(makes) : [];
    const told = {
      stdout: said,
      runs,
      project: root,
      appliedNames,
      appliedFiles: appliedNames.length,
      ...value,
    };
    // The agent's own shell, here the tool `command`, gets the bare line, which the row holds in
    // the place of the path. The other calls get JSON.
    const args = tool === 'command' ? path : JSON.stringify(input);
    const call = { name: tool ?? OWN, args, target: folder, word };
    // `JSON.stringify` drops undefined fields, so a call with a code but no value is answered by
    // two fields: `PUT_OFF` gives `ok: false` and the code, with no runs, output or files to judge
    // by.
    const answer = JSON.stringify({
      ok: word === 'SUCCEEDED',
      code,
      value: code && !value ? undefined : told,
    });
    const end = madeGoodBy(turn, `${at}`, call, answer);
    // New rests go in before mended ids go out, so an id named in both ends up gone. Setting an id
    // that is already there replaces its entry, which lets a later call shrink what an earlier one
    // left to the part that is still undone.
    for (const [id, rest] of Object.entries(end.leftUndone ?? {})) left.set(id, rest);
    for (const id of end.madeGood ?? []) left.delete(id);
    // Nothing may vanish without a word: a call that did not succeed is either in the map or named
    // in its own `madeGood`. If a change to `madeGoodBy` forgets such a call, this fails even in
    // rows that expect an empty list.
    if (word !== 'SUCCEEDED') expect(left.has(`${at}`)).toBe(!end.madeGood?.includes(`${at}`));
  }
  // Sets the order that the expected lists rely on: calls as the map holds them, and within a call
  // changed and created files, deletions, runs and then tests. That is why a row expects `node
  // send.js` in front of `npm test` though its line runs them the other way round.
  const items = [...left.values()].flatMap(
    ({ changed = [], created = [], deleted = [], runs = [], tests = [] }) => [
      ...[...changed, ...created].map((path) => relative(root, path)),
      ...deleted.map((path) => `delete ${relative(root, path)}`),
      ...runs,
      ...tests,
    ],
  );
  // Read after the last call, since a later call can still make good what gave way. These items
  // come from the turn's own memory and not from the map above.
  const { files, runs } = takePutOff(turn.work);
  // The window names each once.
  return { red: [...new Set(items)], putOff: [...files.map((path) => relative(root, path)), ...runs] };
}

const red = (tree: Tree, calls: readonly Call[]) => leftBy(tree, calls).red;

// After `RAN_IN_VAIN`, a reverse `sed` that applies no file leaves `a.md` in the list, while the
// first `sed` sent again with `makes('a.md')` clears it. Of `npm test && git push` just the push
// is told, as the later `npm test` is green.
test.each<[name: string, putOff: string[], ...calls: Call[]]>([
  ['a change that never ran', ['a.md'], ['sed -i s/a/b/ a.md', PUT_OFF]],
  [
    'one that ran in vain, and is then taken back though it was never made',
    ['a.md'],
    ['sed -i s/a/b/ a.md && npm test', RAN_IN_VAIN],
    ['sed -i s/b/a/ a.md'],
  ],
  [
    'one of a file that was changed before',
    ['a.md'],
    ['sed -i s/a/b/ a.md', makes('a.md')],
    [['varnolt_file_edit', 'a.md'], PUT_OFF],
  ],
  ['one that was then made', [], ['sed -i s/a/b/ a.md', RAN_IN_VAIN], ['sed -i s/a/b/ a.md', makes('a.md')]],
  ['a push', ['git push'], ['npm test && git push', PUT_OFF], ['npm test', { said: PASSED }]],
  ['a push that came later', [], ['git push', PUT_OFF], ['git push -u origin main']],
])('what gave way to a message is never red, but told: %s', (_name, putOff, ...calls) => {
  expect(leftBy({ 'a.md': 'a' }, calls)).toEqual({ red: [], putOff });
});

// The second line is green but proves too little: it covers a part (`cargo test -p till`),
// something else (`--workspace=shop` after `-w till`), another folder, or runs no tests at all
// (`--list`, `-DskipTests`). Builds follow the same rule: `go test ./till` need not compile all of
// the `./...` that failed to build.
test.each([
  ['npm test -w till', 'npm test --workspace=shop'],
  ['npm --prefix till test', 'npm --prefix shop test'],
  ['cargo test', 'cargo test till'],
  ['cargo test', 'cargo test -p till'],
  ['cargo test', 'cargo test --lib'],
  ['cargo test -p till', 'cargo test -p shop'],
  ['npx vitest run', 'npx vitest run --project unit'],
  ['npx vitest run packages/till packages/cart', 'npx vitest run packages/till'],
  ['python3 -m unittest', 'python3 -m unittest test_till'],
  ['npm test', 'npx vitest run a.test.ts'],
  ['npm test', 'npm run test:unit'],
  ['cd api && npm test', 'npm test'],
  ['go test ./...', 'go test ./till/...'],
  ['./gradlew test', './gradlew :till:test'],
  ['ctest', 'ctest -R till'],
  ['cargo test', 'cargo test -- --skip till'],
  ['pytest', 'pytest -k sum'],
  ['pytest', 'pytest --ignore=tests/till.py'],
  ['pytest', 'pytest --collectonly'],
  ['mvn test', 'mvn test -DskipTests'],
  ['npx playwright test', 'npx playwright test --list'],
  ['go build ./...', 'go test ./till'],
  ['cargo build --release', 'cargo fmt --check'],
  ['cargo build --release', 'cargo test -p till'],
])('`%s` has not passed because `%s` has', (first, passed) => {
  // The count is checked and not the text, as an item need not read like its line: further down
  // `npx tsc --noEmit` stands as `npx tsc`.
  expect(
    red({}, [
      [first, FAILED],
      [passed, { said: PASSED }],
    ]),
  ).toHaveLength(1);
  // The counter-check: once the first line itself passes, the item goes. So it stayed above
  // because of what the second line covers, not because nothing could clear it.
  expect(
    red({}, [
      [first, FAILED],
      [passed, { said: PASSED }],
      [first, { said: PASSED }],
    ]),
  ).toEqual([]);
});

// Here the second line covers the first: the same tests reached in another way (`--prefix till`
// and `cd till`), a wider choice (`pytest tests/till.py` for one test in it), or tests that cannot
// run before the code is built, so `cargo test` answers for `cargo build --release`. Flags that
// narrow nothing, such as `-w 2` for jest, must not be taken for a choice of tests.
test.each([
  ['cargo test -p till', 'cargo test --workspace'],
  ['cargo test --lib', 'cargo test --lib --test api'],
  ['cargo test', 'cargo test -- --include-ignored'],
  ['npm --prefix till test', 'cd till && npm test'],
  ['npx vitest run a.test.ts', 'timeout 60 npm test'],
  [
    'npx vitest run packages/till',
    'npx tsc -b && npx vitest run packages/cart packages/till && npx eslint .',
  ],
  ['npx vitest run packages/till', 'npm run check 2>&1 | tail -5'],
  ['npx jest', 'npx jest -w 2 -c jest.config.js --collectCoverage'],
  ['python3 -m unittest', 'python3 -W error -m unittest'],
  ['python3 manage.py test shop.tests.TestTill', 'python3 manage.py test'],
  ['pytest tests/till.py::test_sum', 'pytest tests/till.py'],
  ['go test ./till', 'go test ./till/...'],
  ['cargo build --release', 'cargo test'],
  ['go build ./...', 'go test ./...'],
  ['go build ./till', 'go test ./till -run Sum'],
])('`%s` has passed with `%s`', (first, passed) => {
  // The name `npm run check` says nothing of vitest; the script behind it does. It runs `vitest
  // run` without a path, which takes in `packages/till`.
  const scripts = { check: 'eslint . && vitest run' };
  expect(
    red({ 'package.json': JSON.stringify({ scripts }) }, [
      [first, FAILED],
      [passed, { said: PASSED }],
    ]),
  ).toEqual([]);
});

/**
 * The exit code of this line hides the tests twice: by default a pipe ends with the code of
 * `tail`, and `;` runs the script whatever came before. With 0 for the whole line and 1 for `npm
 * test`, just the tests are red; with 1 for both runs, the script is red as well.
 */
const TEST_AND_SEND = 'npm test | tail -12; node send.js';

// Each row names what must still stand in red after its calls. A green `npm test` behind a `sed`
// with `notAppliedFiles: 1` does not clear the failed one, since the change it passed with is not
// in the project. When the failures lay in `packages/site` alone, a green run of that package
// clears them, but one of `packages/cart` does not. A failed `git push origin main` outlives a
// `--dry-run` and a push of `dev`. An empty list means that all was made good or did not count as
// undone work.
test.each<[name: string, red: string[], ...calls: Call[]]>([
  [
    'tests that were mended, of which a search showed the end',
    [],
    ['npm test 2>&1 | grep -A22 "^not ok"', FAILED],
    ['npm test 2>&1 | grep "^ok"', { said: 'ok 1 - sums' }],
  ],
  [
    'tests that passed only with a change that was not kept',
    ['npm test'],
    ['npm test', FAILED],
    [
      'sed -i s/a/b/ a.md && npm test',
      { said: PASSED, value: { exitCode: 0, notAppliedFiles: 1, unkeptFiles: ['a.md'] } },
    ],
  ],
  [
    'the checks of the project and its language, which a change has left red beside green tests',
    ['npm run lint', 'npx tsc', 'go vet ./...', 'npm run check'],
    [['varnolt_file_edit', 'a.md'], makes('a.md')],
    [
      'npm run lint; npx tsc --noEmit | tail -3; npm test',
      {
        ...FAILED,
        codes: { 'npm run lint': 1, 'npx tsc --noEmit': 2, 'npm test': 0 },
        value: { exitCode: 0 },
      },
    ],
    ['go vet ./...', FAILED],
    ['npm run check', FAILED],
    ['npm test', { said: PASSED }],
  ],
  [
    'all checks, of which each has passed by itself since',
    [],
    [['varnolt_file_edit', 'a.md'], makes('a.md')],
    ['npm run check 2>&1 | tail', FAILED],
    ['npm run lint'],
    ['npm test | tail', { said: PASSED }],
  ],
  [
    'a linter that has found something before the first change, and tests',
    ['npm test'],
    ['npm run lint', FAILED],
    ['npm test', FAILED],
    [['varnolt_file_edit', 'a.md'], makes('a.md')],
  ],
  [
    'linters that the project does not call so itself, and the types of a lone file',
    [],
    [['varnolt_file_edit', 'a.md'], makes('a.md')],
    ['npx prettier --check src; ruff check src', FAILED],
    ['npx eslint src', FAILED],
    ['npx tsc --noEmit a.ts', FAILED],
  ],
  [
    'a linter that is content at the end of its line',
    [],
    [
      'npm run lint; sed -i s/a/b/ a.md; npm run lint; npm test',
      {
        ...{ ...FAILED, ...makes('a.md') },
        value: {
          exitCode: 0,
          runs: [1, 0].map((exitCode) => ({ command: 'npm run lint', exitCode })),
        },
      },
    ],
  ],
  [
    'a new check',
    [],
    ['ls'],
    [['varnolt_file_edit', 'Makefile'], { makes: { Makefile: 'validate:\n\tsh validate.sh\n' } }],
    ['make validate', failed('a.md: a line is too long')],
  ],
  [
    'a build that failed, and then ran well in front of the tests',
    [],
    ['npm run build', FAILED],
    ['npm test 2>&1 | grep "^# [pf]a"', { said: PASSED }],
  ],
  [
    'a build behind tests that have failed',
    ['npm run build'],
    ['npm run build', FAILED],
    ['npm run all 2>&1 | grep "^# [pf]a"', { said: PASSED }],
  ],
  [
    'tests of a whole script, of which only some have passed since',
    ['npm test'],
    ['npm test', FAILED],
    ['npm run test:unit', { said: PASSED }],
  ],
  [
    'a script in a line that has made its change, and red tests behind it',
    ['python3 -m unittest'],
    [
      "python3 - <<'P'\nopen('a.md', 'w').write('b')\nP\npython3 -m unittest 2>&1 | tail -4",
      { ...FAILED, codes: { 'python3 -m unittest': 1 }, value: { exitCode: 0 }, ...makes('a.md') },
    ],
  ],
  [
    'tests of which those that had failed ran again',
    [],
    ['npm test | tail', failed(' FAIL  tests/a.test.ts > sums\n FAIL  tests/b.test.ts > names\n')],
    ['npx vitest run tests/a.test.ts tests/c.test.ts', { said: PASSED }],
    ['npx vitest run tests/b.test.ts', { said: PASSED }],
  ],
  [
    'tests of which only others ran again',
    ['npm test'],
    ['npm test | tail', failed(' FAIL  tests/a.test.ts > sums\n FAIL  tests/b.test.ts > names\n')],
    ['npx vitest run tests/a.test.ts tests/c.test.ts', { said: PASSED }],
  ],
  ...[
    'npx vitest run packages/site -u',
    'npm test -w packages/site',
    'npm test --workspace=@inn/site',
    'pnpm --filter site test',
    'cd packages/site && npm test',
  ].map((line): [string, string[], ...Call[]] => [
    `tests of which only those of one package had failed, and then passed with ${line}`,
    [],
    ['npm test | tail', failed(' FAIL  packages/site/test/a.test.ts > names')],
    [line, { said: PASSED }],
  ]),
  ...['npx vitest run packages/cart', 'npm test -w packages/cart -- -t names', 'cd test && npm test'].map(
    (line): [string, string[], ...Call[]] => [
      `tests of which one failed in a package that ${line} leaves out`,
      ['npm test'],
      ['npm test | tail', failed(' FAIL  packages/site/test/a.test.ts > names')],
      [line, { said: PASSED }],
    ],
  ),
  [
    'a check that could not start, behind tests that passed',
    [],
    ['npm test; npx tsc -p web | tail -3', { ...FAILED, codes: { 'npm test': 0 }, slip: 'npx tsc -p web' }],
  ],
  [
    'tests of code that could not be built, of which one passed since',
    [],
    ['cargo test | tail', failed('error: could not compile `till`')],
    ['cargo test dog | grep result', { said: 'test result: ok. 1 passed; 0 failed;' }],
  ],
  ['tests that were held', [], ['npm test', HELD]],
  ['tests that a question is about', [], ['npm test', { ...FAILED, value: { answersQuestion: true } }]],
  [
    'a build that the own shell of an agent could not start, which tells no ends',
    [],
    [['command', 'cargo add rand && cargo build'], failed('bash: line 1: cargo: command not found')],
  ],
  [
    'a line that the agent has put its tests in front of',
    ['node send.js'],
    ['npm test && node send.js', { ...FAILED, codes: { 'npm test': 1 }, value: { exitCode: 1 } }],
    ['npm test'],
  ],
  [
    'a script that ran behind tests whose failure was hidden',
    ['npm test'],
    [TEST_AND_SEND, { ...FAILED, codes: { 'npm test': 1 }, value: { exitCode: 0 } }],
  ],
  [
    'both, where the line itself ended badly, too',
    ['node send.js', 'npm test'],
    [TEST_AND_SEND, { ...FAILED, codes: { 'npm test': 1, 'node send.js': 1 }, value: { exitCode: 1 } }],
  ],
  [
    'tests behind an edit that was kept',
    ['npm test'],
    [
      'sed -i s/3/4/ a.md && npm test',
      { ...FAILED, codes: { 'npm test': 1 }, value: { exitCode: 1 }, ...makes('a.md') },
    ],
  ],
  [
    'tests before the last changes, which never began',
    [],
    ['git stash && npm test; git stash pop', { word: 'UNKNOWN' }],
  ],
  // What reaches others.
  ['a push', ['git push'], ['git push 2>&1', HELD], ['git push', FAILED], ['git status']],
  ['a push that then had its branch', [], ['git push', FAILED], ['git push -u origin main']],
  [
    'a push that was only tried',
    ['git push origin main'],
    ['git push origin main', FAILED],
    ['git push --dry-run'],
  ],
  [
    'the push of another branch',
    ['git push origin main'],
    ['git push origin main', FAILED],
    ['git push origin dev'],
  ],
  [
    'a page that was changed, but not uploaded',
    ['scp a.md me@host:/www'],
    ['scp a.md me@host:/www', FAILED],
    ['sed -i s/a/b/ a.md', makes('a.md')],
  ],
  ['a request to a server of this machine', [], ['curl -d a=1 http://localhost:3000/list', FAILED]],
  [
    'a letter to Ann, and one to Ben',
    ['python3 mail.py Ann'],
    ['python3 mail.py Ann', FAILED],
    ['python3 mail.py Ben'],
  ],
  [
    'letters that were then sent to all',
    [],
    ['python3 mail.py', failed('usage: mail.py NAME')],
    ['python3 mail.py Ann'],
  ],
  [
    'letters whose script was only looked at',
    ['./release.sh'],
    ['./release.sh', FAILED],
    ['cat release.sh; bash -n release.sh'],
  ],
  [
    'a new release script, which rightly refuses',
    [],
    [['varnolt_file_create', 'publish.sh'], makes('publish.sh')],
    ['bash publish.sh minor', failed('Save these changes first')],
  ],
  [
    'a new check, which finds what it is to find',
    [],
    [['varnolt_file_create', 'untested.js'], makes('untested.js')],
    ['npm run untested', failed("ENOENT: 'packages'\n\nNode.js v22.1.0")],
    ['npm run untested', failed('Without a test: types')],
  ],
  ['a release that was started in another way', [], ['./release.sh', FAILED], ['bash release.sh']],
  [
    'letters by the name that package.json has for them',
    [],
    ['npx tsx remind.ts', FAILED],
    ['npm run remind'],
  ],
  [
    'letters by a script in the line',
    ["python3 - <<'P'"],
    ["python3 - <<'P'\nimport smtplib\nP", FAILED],
    ['sed -i s/a/b/ a.md', makes('a.md')],
  ],
  [
    'a message by a tool of the person',
    [''],
    [['mcp__mail__send_message', ''], FAILED],
    [['mcp__mail__list', '']],
  ],
  // Files.
  ['a file that never was', [], ['sort a.md > list.md', HELD], [['varnolt_file_create', 'list.md'], HELD]],
  ['a file whose name the agent has mistaken', [], [['varnolt_file_edit', 'src/a.md'], FAILED]],
  ['a script for the agent itself', [], ['echo a > /tmp/a.py', HELD], [['Write', '../a.py'], HELD]],
  [
    'an edit that finds no place in a file which has changed in this turn',
    [],
    ['sed -i s/a/b/ a.md', makes('a.md')],
    [['varnolt_file_edit', 'a.md'], FAILED],
  ],
  [
    'an edit that found nothing to replace',
    ['a.md'],
    ['sed -i s/x/y/ a.md', { value: { untouched: ['a.md'] } }],
    ['npm test', { said: PASSED }],
  ],
  [
    'one that was sent to the wrong file, whatever its agent wrote into the right one',
    [],
    ['sed -i s/x/y/ a.md', { value: { untouched: ['a.md'] } }],
    [['varnolt_file_edit', 'b.md'], makes('b.md')],
  ],
  [
    'the same by a tool',
    [],
    [['varnolt_file_edit', 'a.md'], { ...HELD, code: 'TASK_FILE_PREFLIGHT_FAILED' }],
    ['sed -i s/x/y/ b.md', makes('b.md')],
  ],
  [
    'an edit of a file, and the push behind it',
    ['git push'],
    ['sed -i s/a/b/ a.md && git push', HELD],
    [['varnolt_file_edit', 'a.md'], makes('a.md')],
  ],
  [
    'one of two files',
    [],
    ["perl -pi -e 's/a/b/' a.md b.md", HELD],
    [['varnolt_file_edit', 'a.md'], makes('a.md')],
  ],
  [
    'a file that git was to take back',
    [],
    ['git diff a.md; git checkout a.md', HELD],
    ['git show HEAD:./a.md > a.md', makes('a.md')],
  ],
  ['a branch that git was to take', [], ['git checkout main', HELD]],
  [
    'a line that the own shell of an agent may not run, and then the person does not want',
    [],
    [['command', 'sed -i s/a/b/ a.md'], HELD],
    ['sed -i s/a/b/ a.md', { ...HELD, code: 'TASK_MESSAGE_ONLY_ASKS' }],
  ],
  ['a file that was to go', ['delete a.md'], ['rm a.md', HELD], ['cat a.md']],
  [
    'one that the own shell of an agent may not delete',
    ['delete a.md'],
    [['command', 'rm a.md && ls'], HELD],
    ['sed -i s/a/b/ b.md', makes('b.md')],
  ],
  ['one that was then to stay', [], ['rm a.md', HELD], ['git show HEAD:a.md > a.md']],
  [
    'a file that was then moved away',
    [],
    ['ls; rm a.md', HELD],
    [['varnolt_file_move', 'a.md', 'old/a.md'], { makes: { 'a.md': null, 'old/a.md': '' } }],
  ],
  ['a move that a tool has refused', ['b.md', 'delete a.md'], [['varnolt_file_move', 'a.md', 'b.md'], HELD]],
  [
    'a move that no command can make',
    ['delete a.md'],
    [
      'git mv a.md c.md',
      {
        ...HELD,
        code: 'TASK_WORKCOPY_DELETE_UNSUPPORTED',
        value: { commandOutcome: 'SUCCEEDED', files: ['a.md'], otherFiles: ['c.md'] },
      },
    ],
  ],
  [
    'a file that no command can delete, in a line of which only the rest was sent again',
    ['delete a.md'],
    [
      'rm a.md; sed -i s/a/c/ b.md; npm test | tail -4',
      {
        ...HELD,
        code: 'TASK_WORKCOPY_DELETE_UNSUPPORTED',
        value: {
          ...{ commandOutcome: 'SUCCEEDED', publication: 'NOT_APPLIED' },
          ...{ files: ['a.md'], otherFiles: ['b.md'] },
        },
      },
    ],
    ['sed -i s/a/c/ b.md; npm test | tail -4', makes('b.md')],
  ],
  [
    'a folder that no command can delete',
    ['b.md', 'delete site'],
    [
      'rm -rf site && sed -i s/a/b/ b.md && ls',
      {
        ...HELD,
        code: 'TASK_WORKCOPY_DELETE_UNSUPPORTED',
        value: {
          commandOutcome: 'SUCCEEDED',
          ...{ files: ['site/index.html', 'site/a/b.css'], otherFiles: ['b.md'] },
        },
      },
    ],
  ],
  ['a file on the way to another', ['a.md'], ['sort a.md > new.txt && mv new.txt a.md', HELD]],
  [
    'files that the line does not name',
    [],
    ['grep -rl a . | xargs sed -i s/a/b/', HELD],
    ['for n in a b; do rm $n.md; done', HELD],
  ],
  ['what a program prints beside its work', [], ['node a.js 2> errors.txt > run.log', HELD]],
  [
    'what a script has changed in vain',
    ['a.md'],
    ['node fill.js', { ...FAILED, value: { files: ['new', 'a.md', 'Cargo.lock'], exitCode: 1 } }],
  ],
  [
    'what a script has changed and the workspace could not take over',
    ['a.md'],
    [
      'node fill.js; npm test',
      { ...HELD, value: { files: ['a.md (too large)'], commandOutcome: 'SUCCEEDED' } },
    ],
  ],
  [
    'what a line was only to try',
    [],
    ['sed -i s/7.0/7.5/ a.md; npm test', { ...FAILED, value: { onlyAsked: true, isChangeLost: true } }],
  ],
  [
    'a line that did all its work, and whose last search rightly found nothing',
    [],
    [
      'sed -i s/a/b/ a.md && npm run --silent bill | tee bill.txt; grep -c a a.md',
      { ...FAILED, value: { exitCode: 1 }, ...makes('a.md', 'bill.txt') },
    ],
  ],
  [
    'a build that never began, since no command may install its library',
    [],
    [
      'cargo add rand && cargo build',
      { ...FAILED, codes: { 'cargo add rand': 101 }, value: { exitCode: 101 } },
    ],
  ],
  [
    'a move and its link in a line that was sent once more',
    [],
    ['mv a.md c.md && sed -i s/a.md/c.md/ b.md', { makes: { 'a.md': null, 'c.md': '', 'b.md': 'c.md' } }],
    [
      'mv a.md c.md && sed -i s/a.md/c.md/ b.md; ls',
      { ...FAILED, codes: { 'mv a.md c.md': 1 }, value: { exitCode: 0 } },
    ],
  ],
  [
    'a move that was made already',
    [],
    ['mv a.md c.md', { makes: { 'a.md': null, 'c.md': '' } }],
    ['mv a.md c.md', FAILED],
  ],
  ['a copy of what is not there', [], ['cp none.md c.md', FAILED]],
  [
    'two edits that were lost, and one of them sent again in vain',
    ['a.md', 'b.md'],
    [
      'sed -i s/a/c/ a.md && sed -i s/b/c/ b.md && node fill.js',
      { ...FAILED, value: { files: ['a.md', 'b.md'] } },
    ],
    ['sed -i s/x/c/ b.md; npm test'],
  ],
  [
    'an edit that was lost beside one that failed, of which only that is made again',
    ['b.md'],
    [
      "node - <<'JS'\nfs.writeFileSync('a.md', '');\nJS\necho Dogs >> b.md; npm test",
      { ...FAILED, codes: { 'node -': 1, 'npm test': 0 }, value: { files: ['a.md', 'b.md'], exitCode: 0 } },
    ],
    ['sed -i s/a/b/ a.md', makes('a.md')],
  ],
  // Scripts.
  [
    'a new script: its first try, a line that gave way to a message, and its run by a new name',
    [],
    ['npx tsx report.ts | tail -3; cat out/2026.md', failed("ENOENT: 'out'\n\nNode.js v22.1.0")],
    ['mkdir -p out && npx tsx report.ts | tail -3; cat out/2026.md', PUT_OFF],
    ['npm run report 2>&1 | tail -2', makes('out/2026.md')],
  ],
  [
    'a script that broke off',
    ['node fill.js May'],
    ['node fill.js May | tail -3', failed('Error: no\n\nNode.js v22.1.0')],
  ],
  ['one that refuses its input', [], ['node fill.js dog', failed('"dog" is no month')]],
  ['one that ran before', [], ['node fill.js May'], ['node fill.js dog', failed('\nNode.js v22.1.0')]],
  [
    'one that ran after its mend',
    [],
    ['node fill.js', failed('\nNode.js v22.1.0')],
    ['time node ./fill.js 2>&1 | tail'],
  ],
  [
    'one of which something has come',
    [],
    ['node fill.js', failed('\nNode.js v22.1.0')],
    ['sort a.md > list.md', makes('list.md')],
  ],
  [
    'one that the agent then mends and tries',
    [],
    ['node fill.js', failed('\nNode.js v22.1.0')],
    [['varnolt_file_edit', 'fill.js'], makes('fill.js')],
    ['node fill.js', failed('\nNode.js v22.1.0')],
  ],
  ['one that is not there and that node looks for', [], ['node sum.js', failed('\nNode.js v22.1.0')]],
  ['one that is not there', [], ['python3 sum.py', failed("python3: can't open file '/p/sum.py'")]],
  [
    'a program that can not be built',
    ['cargo run -q -- bill'],
    ['cargo run -q -- bill', failed('error: could not compile `till`')],
  ],
  [
    'a script in the line that was to find something out',
    [],
    [`python3 -c "import docx"`, failed(TRACEBACK)],
  ],
])('below the answer stands of %s: %j', (_name, items, ...calls) => {
  // The scripts decide several rows. npm runs `pretest` before `test` and stops if it fails, so a
  // green `npm test` also clears `npm run build`; `all` joins its parts with `;`, so its green
  // tests prove nothing of the build. `check` is lint and tests, so it is cleared once each has
  // passed by itself, and `test:unit` is just one half of `test`. `remind` and `report` let a
  // script run under a second name. The files count too: `node sum.js` leaves nothing, as it is
  // not in this tree, while `node fill.js May` is red.
  const tree = {
    ...{ 'a.md': 'a', 'b.md': 'b', 'fill.js': '', 'mail.py': '', 'release.sh': '', 'send.js': '' },
    'remind.ts': 'import nodemailer',
    ...{ 'report.ts': '', 'site/index.html': '', 'site/a/b.css': '' },
    'package.json': JSON.stringify({
      scripts: {
        ...{ remind: 'tsx remind.ts', report: 'tsx report.ts', untested: 'node untested.js' },
        ...{ pretest: 'npm run build --silent', test: 'npm run test:unit && node --test tests/' },
        ...{ 'test:unit': 'vitest run', all: 'npm run build; npm run test:unit' },
        ...{ lint: 'node lint.js', check: 'npm run lint && npm test' },
      },
    }),
  };
  expect(red(tree, calls)).toEqual(items);
});

// What a failed script meant to write is read from its text, through a variable, a `Path`, a loop
// over a list or a `save`. `Document('a.md')` followed by `save('b.md')` gives only `b.md`,
// because the first is merely opened. A name that is put together while the script runs, as in
// `letters/{n}.txt`, gives no file.
test.each([
  ["p = 'a.md'\ns = open(p).read()\nassert 'Friday' in s\nopen(p, 'w').write(s)", ['a.md']],
  ["from pathlib import Path\np = Path('a.md')\np.write_text(p.read_text())", ['a.md']],
  [
    "for p in ['a.md', 'b.md']:\n  s = open(p).read()\n  with open(p, 'w') as f: f.write(s)",
    ['a.md', 'b.md'],
  ],
  ["d = Document('a.md')\nd.save('b.md')", ['b.md']],
  [
    "const fs = require('fs');\nconst p = 'a.md';\nfs.writeFileSync(p, fs.readFileSync('b.md', 'utf8'));",
    ['a.md'],
  ],
  ["print(open('a.md', encoding='utf-8').read())", []],
  ["for n in names:\n  open(f'letters/{n}.txt', 'w').write(n)", []],
])('a script in a line that failed was to write: %s', (code, files) => {
  // The quotes around `PY` keep the shell from expanding the code. The JavaScript row goes through
  // the same `python3` line, so the text of the script counts here and not the program that is to
  // run it.
  const line = `python3 - <<'PY'\n${code}\nPY\nnpm test 2>&1 | tail -5`;
  // The whole line ended with 0, because `npm test` came behind the script and its pipe ended
  // well. The failure shows just in the run `python3 -` with code 1 and in the traceback.
  const ended = { ...failed(TRACEBACK), codes: { 'python3 -': 1, 'npm test': 0 }, value: { exitCode: 0 } };
  expect(red({ 'a.md': '', 'b.md': '' }, [[line, ended]])).toEqual(files);
});

// Looks such as `read_file` and calls turned away with these codes are closed at once: the call's
// own id comes back in `madeGood`. The declined one gets neither field. `leftBy` could not play
// that row, since its check wants a failed call in the map or in `madeGood`.
test.each([
  [{ name: 'read_file' }, {}, ['a']],
  [{ name: 'WebFetch' }, {}, ['a']],
  [{ name: OWN }, { code: 'TASK_CONTRACT_FIELDS' }, ['a']],
  [{ name: 'varnolt_file_create' }, { code: 'TASK_TOOL_CALL_LIMIT' }, ['a']],
  [{ name: 'varnolt_file_create' }, { code: 'TASK_MESSAGE_ONLY_ASKS' }, ['a']],
  // Its step keeps its mark, and the box is silent.
  [{ name: 'varnolt_file_create' }, { code: 'TASK_EXECUTION_DECLINED' }, undefined],
])('%j with %j has left nothing undone', (call, told, madeGood) => {
  const args = JSON.stringify({ path: '/p/a.md' });
  const ended = { ...call, args, target: '/p', word: 'FAILED' } as const;
  const answer = JSON.stringify({ ok: false, ...told });
  expect(madeGoodBy(createTurnSteps(), 'a', ended, answer)).toEqual(madeGood ? { madeGood } : {});
});

test('a try that failed speaks against "Done" until something else has worked, and a mere look never does', () => {
  const steps = createTurnSteps();
  // Keeps the order of a real call: begin, finish, then `madeGoodBy` with the ended call that the
  // steps hold. It returns the words of all steps so far and not of the last alone, because a
  // later call can change how an earlier one is told.
  const run = (id: string, line: string, word: StepWord) => {
    const input = line ? { executable: 'bash', argv: ['-c', line], cwd: '/p' } : { path: '/p/a.csv' };
    steps.begin(id, line ? OWN : 'varnolt_file_edit', JSON.stringify(input), '/p');
    steps.finish(id, word);
    madeGoodBy(steps, id, steps.endedCall(id), JSON.stringify({ ok: word === 'SUCCEEDED', value: {} }));
    return steps.trace().steps.map(({ outcome, callEffect }) => callEffect ?? outcome);
  };
  expect(run('a', `python3 -c "d.to_csv(name)"`, 'FAILED')).toEqual(['FAILED']);
  // A `cat` that fails is told as a look right away, and the good `cat` in the next call does not
  // excuse the failed script of step `a`.
  expect(run('b', 'cat b.csv', 'FAILED')).toEqual(['FAILED', 'READ']);
  expect(run('c', 'cat a.csv', 'SUCCEEDED')).toEqual(['FAILED', 'READ', 'SUCCEEDED']);
  // The first real work that succeeds turns step `a` from `FAILED` to `READ`. It need not be the
  // same script: `fill.py` is enough.
  expect(run('d', 'python3 fill.py', 'SUCCEEDED')).toEqual(['READ', 'READ', 'SUCCEEDED', 'SUCCEEDED']);
  // The pardon does not last: the same script failing anew counts again, until the edit by a tool
  // in the next call succeeds.
  expect(run('e', `python3 -c "d.to_csv(name)"`, 'FAILED').at(-1)).toBe('FAILED');
  expect(run('f', '', 'SUCCEEDED').slice(-2)).toEqual(['READ', 'SUCCEEDED']);
});

test('a line that the own shell of an agent may not run leaves nothing undone, but its answer may not claim it', () => {
  const steps = createTurnSteps();
  steps.begin('a', 'command', "head -4 a.csv; python3 -c 'import docx'", '/p');
  steps.finish('a', 'HELD_BY_DOOR');
  // The call is closed in `madeGood`, so nothing of it stands in red, and yet the trace below
  // keeps its `HELD_BY_DOOR`. The two are separate records, and clearing one must not clear the
  // other.
  expect(madeGoodBy(steps, 'a', steps.endedCall('a'), '').madeGood).toEqual(['a']);
  expect(steps.trace().steps).toMatchObject([{ outcome: 'HELD_BY_DOOR' }]);
  // `toMatchObject` lets extra fields pass, so the absence of `callEffect` needs a check of its
  // own.
  expect(steps.trace().steps[0]).not.toHaveProperty('callEffect');
});

test('the tests that a turn ran are told by their project, of which the last run counts', () => {
  const [yard, board] = [tempFolder(), tempFolder()];
  configurePlaces({ getEnabledRoots: () => [yard, board] });
  const turn = createTurnSteps();
  const run = (cwd: string, word: StepWord, line = 'npm test') => {
    const args = JSON.stringify({ executable: 'sh', argv: ['-c', line], cwd });
    const answer = JSON.stringify({ value: { stdout: word === 'FAILED' ? '# fail 1\n' : PASSED } });
    // The id is made of folder and word, a pair that differs in each of the four calls below. A
    // repeated pair would reuse an id within the turn.
    madeGoodBy(turn, `${cwd} ${word}`, { name: OWN, args, target: cwd, word }, answer);
  };
  run(yard, 'FAILED');
  run(board, 'SUCCEEDED');
  expect(testedProjects(turn)).toEqual({ passed: [basename(board)], failed: [basename(yard)] });
  run(yard, 'SUCCEEDED');
  run(board, 'FAILED', 'node missing.js');
  // `yard` has left the list, as its last test run was green. `board` does not enter it: its last
  // line failed and even printed `# fail 1`, but `node missing.js` is no test run.
  expect(testedProjects(turn).failed).toEqual([]);
});
