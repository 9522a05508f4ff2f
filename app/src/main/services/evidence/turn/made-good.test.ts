import { renameSync, rmSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { expect, test } from 'vitest';
import { tempFolder } from '../../../../../test/temp-folder.ts';
import { configurePlaces } from '../../files/places.ts';
import { writeTree } from '../project/testing/project-folder.ts';
import { appAnswerOutcome, trialOutcome } from './claude-task-actions.ts';
import { madeGoodBy } from './made-good.ts';
import { testedProjects } from './tested-projects.ts';
import { createTurnSteps, type StepWord } from './turn-steps.ts';

const PASSED = '# pass 6\n# fail 0\n';
const OWN = 'mcp__varnolt_task_0123456789abcdef__varnolt_command';

type End = readonly [
  line: string,
  word: StepWord,
  output?: string,
  cwd?: string,
  appliedFiles?: number,
  codes?: Readonly<Record<string, number>>,
  exitCode?: number,
];

/** Runs the lines by the workspace's own command, and names those that count as made good at the end. */
function play(ends: readonly End[]): string[] {
  const turn = createTurnSteps();
  return ends.flatMap(([line, word, stdout = '', cwd = '/p', appliedFiles = 0, codes = {}, exitCode], at) => {
    const args = JSON.stringify({ executable: '/bin/bash', argv: ['-c', line], cwd });
    const runs = Object.entries(codes).map(([command, exitCode]) => ({ command, exitCode, folder: cwd }));
    const answer = JSON.stringify({ ok: true, value: { stdout, appliedFiles, runs, exitCode } });
    return madeGoodBy(turn, `${at}`, { name: OWN, args, target: cwd, word }, answer).madeGood ?? [];
  });
}

const HELD = 'npm test 2>&1 | tail -40; npm run check 2>&1 | head -20';
const COUNTED = "npm test 2>&1 | grep -E '^# (pass|fail)'; npm run check 2>&1 | tail -5";

const FAILING_CARGO = `cargo test --offline 2>&1 | tail -25; exit \${PIPESTATUS[0]}`;

test.each([
  ['npm test -w till', 'npm test --workspace=shop'],
  ['npm --prefix till test', 'npm --prefix shop test'],
  ['cargo test', 'cargo test till'],
  ['cargo test', 'cargo test -p till'],
  ['cargo test', 'cargo test --lib'],
  ['cargo test -p till', 'cargo test -p shop'],
  ['npx vitest run', 'npx vitest run --project unit'],
  ['python3 -m unittest', 'python3 -m unittest test_till'],
  ['npm test', 'npm run test:unit'],
  ['go test ./...', 'go test ./till/...'],
  ['./gradlew test', './gradlew :till:test'],
  ['ctest', 'ctest -R till'],
  ['cargo test', 'cargo test -- --skip till'],
  ['pytest', 'pytest --ignore=tests/till.py'],
  ['pytest', 'pytest --collectonly'],
  ['mvn test', 'mvn test -DskipTests'],
  ['npx playwright test', 'npx playwright test --list'],
  ['cargo build --release', 'cargo test'],
  ['npx eslint src', 'npx eslint src/till.ts'],
])('`%s` has not passed because `%s` has', (failed, passed) => {
  expect(
    play([
      [failed, 'FAILED'],
      [passed, 'SUCCEEDED', PASSED],
      [failed, 'SUCCEEDED', PASSED],
    ]),
  ).toEqual(['0']);
  expect(
    play([
      [failed, 'FAILED'],
      [passed, 'SUCCEEDED', PASSED],
    ]),
  ).toEqual([]);
});

test.each([
  ['cargo test -p till', 'cargo test --workspace'],
  ['cargo test --lib', 'cargo test --lib --test api'],
  ['cargo test', 'cargo test -- --include-ignored'],
  ['npm --prefix till test', 'cd till && npm test'],
  ['npx jest', 'npx jest -w 2 -c jest.config.js --collectCoverage'],
  ['python3 -m unittest', 'python3 -W error -m unittest'],
  ['pytest tests/till.py::test_sum', 'pytest tests/till.py'],
  ['go test ./till', 'go test ./till/...'],
  ['cargo build --offline', 'cargo test --offline'],
  ['go build ./...', 'go test ./...'],
  ['npx eslint src/till.ts', 'npx eslint src'],
  ['npx eslint src/till.ts', 'npm run lint'],
  ['npx tsc --noEmit', 'npx tsc --noEmit -p .'],
])('`%s` has passed with `%s`', (failed, passed) => {
  expect(
    play([
      [failed, 'FAILED'],
      [passed, 'SUCCEEDED', PASSED],
    ]),
  ).toEqual(['0']);
});

const LINTED = '> lint\n> node lint.js\n\nprice.js: 1 line is too long\n';
test.each([
  ['npm test', '# pass 1\n# fail 1\n', true],
  ['cd web && npm run lint 2>&1 | tail', LINTED, true],
  ['npx tsc --noEmit', "a.ts(3,1): error TS2322: Type 'a'.\n", true],
  // They never ran, or the line was to do more.
  ['npm test', 'npm error Missing script: "test"\n', undefined],
  ['npm run lint', 'sh: 1: eslint: not found\n', undefined],
  ['npm run build', 'a.ts(3,1): error TS2322: Type.\n', undefined],
  ['python3 fill.py && npm test', '# pass 1\n# fail 1\n', undefined],
])('whether `%s`, which failed, has found a fault: %j', (line, stdout, foundFaults) => {
  const args = JSON.stringify({ executable: 'bash', argv: ['-c', line], cwd: '/p' });
  const answer = JSON.stringify({ ok: false, value: { stdout, stderr: '' } });
  const call = { name: OWN, args, target: '/p', word: 'FAILED' } as const;
  expect(madeGoodBy(createTurnSteps(), 'a', call, answer).foundFaults).toBe(foundFaults);
});

test("a script that was run by the machine's Python, and not by the project's own, is no failed work", () => {
  const answer = JSON.stringify({ ok: false, value: { ownPython: ['.venv/bin/python'] } });
  const madeGood = (line: string) => {
    const args = JSON.stringify({ executable: 'sh', argv: ['-c', line], cwd: '/p' });
    return madeGoodBy(createTurnSteps(), 'a', { name: OWN, args, target: '/p', word: 'FAILED' }, answer)
      .madeGood;
  };
  expect(madeGood('cd tools && python3 sum.py')).toEqual(['a']);
  // The tests beside it may have failed by themselves.
  expect(madeGood('npm test; python3 sum.py')).toBeUndefined();
});

test.each([
  ['read_file', ['a']],
  ['Read', ['a']],
  ['WebFetch', undefined],
])('whether a %s that failed is no failed work: %s', (name, madeGood) => {
  const call = { name, args: '{}', target: undefined, word: 'FAILED' } as const;
  expect(madeGoodBy(createTurnSteps(), 'a', call, 'Too big').madeGood).toEqual(madeGood);
});

test.each([
  ['TASK_TOOL_CALL_LIMIT', { madeGood: ['a'] }],
  ['TASK_MESSAGE_ONLY_ASKS', { madeGood: ['a'] }],
  ['TASK_EXECUTION_DECLINED', { declined: true }],
])(
  'a call past the limit of a long job, beside a mere question, or whose card got no yes is no failed work (%s)',
  (code, end) => {
    const call = { name: OWN, args: '{}', target: '/p', word: 'FAILED' } as const;
    const answer = JSON.stringify({ ok: false, code });
    expect(madeGoodBy(createTurnSteps(), 'a', call, answer)).toEqual(end);
  },
);

const RENAME = 'grep -rl slot src | xargs sed -i s/slot/berth/';

test.each([
  ['cargo run -q -- bill 1044 May | tail && cargo test --test till', 'never'],
  ['cargo build && ./target/debug/till bill', 'never'],
  ['npm test; node bill.js May | head', 'never'],
  ['cargo fmt && git diff --stat', 'never'],
  [`${RENAME} && cargo test`, 'until a change'],
  ['sed -i s/slot/berth/ src/*.rs', 'until a change'],
  [`git mv src/slots.rs src/berths.rs && ${RENAME}`, 'until a change'],
  ['cargo test --test till && node send.js', 'always'],
  ['node remind.js', 'always'],
  ['node letters.js May', 'always'],
  ['cargo test --test till && git push', 'always'],
  ['python3 send.py May', 'always'],
  ['rm bill.js', 'always'],
  ['for n in a b; do rm -r out/$n; done', 'always'],
  ['tar czf /mnt/site.tgz .', 'always'],
  ['mv src/*.rs old', 'always'],
  ['sed -i s/May/June/ bill.js && cargo test', 'always'],
])('`%s`, which gave way to the next message, is missed %s', (line, missed) => {
  const folder = tempFolder();
  writeTree(folder, {
    'src/slots.rs': '',
    'bill.js': 'res.send(customer.mail); process.stdout.write(sum)',
    'remind.js': 'nodemailer',
    'letters.js': 'fs.writeFileSync(`letters/Ann.txt`, text)',
  });
  const turn = createTurnSteps();
  const end = (name: string, input: object, code = '') => {
    const call = { name, args: JSON.stringify(input), target: folder } as const;
    const word = code ? 'HELD_BY_DOOR' : 'SUCCEEDED';
    return madeGoodBy(turn, name, { ...call, word }, JSON.stringify({ ok: !code, code })).madeGood;
  };
  const run = (sent: string, code?: string) =>
    end(OWN, { executable: 'sh', argv: ['-c', sent], cwd: folder }, code);
  expect(run(line, 'TASK_SOURCE_RECEIPTS_PENDING')).toEqual(missed === 'never' ? [OWN] : undefined);
  expect(run('python3 send.py --help; cargo test')).toBeUndefined();
  renameSync(join(folder, 'src/slots.rs'), join(folder, 'src/moorings.rs'));
  const madeGood = end('varnolt_file_edit', { path: join(folder, 'src/moorings.rs') });
  expect(madeGood).toEqual(missed === 'until a change' ? [OWN] : undefined);
});

test.each(['FAILED', 'UNKNOWN'] as const)(
  'a mistake that an agent makes on purpose, to see its new test fail, is no failed work (%s)',
  (word) => {
    const args = JSON.stringify({
      executable: 'sh',
      argv: ['-c', 'sed -i s/7.0/7.5/ a.md; npm test'],
      cwd: '/p',
    });
    const answer = JSON.stringify({ ok: false, value: { onlyAsked: true, isChangeLost: true } });
    expect(
      madeGoodBy(createTurnSteps(), 'a', { name: OWN, args, target: '/p', word }, answer).madeGood,
    ).toEqual(['a']);
  },
);

test.each<[string, End[], string[]]>([
  [
    'a line that was sent over and ran in two, and tests that passed after the fix',
    [
      [HELD, 'HELD_BY_DOOR'],
      ['npm test 2>&1 | tail -40', 'FAILED'],
      ['npm run check 2>&1 | head -20', 'SUCCEEDED'],
      [COUNTED, 'SUCCEEDED', PASSED],
    ],
    ['0', '1'],
  ],
  [
    'the tests behind an edit that was kept',
    [
      ['sed -i s/3/4/ price.ts && npm test', 'FAILED', '', '/p', 1, { 'npm test': 1 }],
      ['sed -i s/3/4/ price.ts && npm test && node send.js', 'FAILED', '', '/p', 1, { 'npm test': 1 }],
      ['npm test', 'SUCCEEDED', PASSED],
    ],
    ['0'],
  ],
  [
    'tests whose failure was hidden, so that the script behind them ran',
    [
      ['npm test | tail -12 && node report.js 2', 'FAILED', '', '/p', 1, { 'npm test': 1 }, 0],
      ['npm test | tail -12; node send.js', 'FAILED', '', '/p', 1, { 'npm test': 1 }, 1],
      ['npm test', 'SUCCEEDED', PASSED],
    ],
    ['0'],
  ],
  [
    'a line in which only the types did not fit, and the tests before it, which pass there',
    [
      ['npx vitest run', 'FAILED'],
      [
        'npx vitest run | tail; npx tsc | head',
        'FAILED',
        ...(['', '/p', 0, { 'npx vitest run': 0, 'npx tsc': 2 }] as const),
      ],
      ['npx tsc | head', 'SUCCEEDED'],
    ],
    ['0', '1'],
  ],
  [
    'a linter behind an edit, by the check of all',
    [
      [
        'sed -i s/a/b/ x.ts\nln -s ../a node_modules/b && npx eslint . ; npx prettier --check .',
        'FAILED',
        ...(['', '/p', 1, { 'npx eslint .': 1, 'npx prettier --check .': 0 }] as const),
      ],
      ['npm run check 2>&1 | tail -5', 'SUCCEEDED'],
    ],
    ['0'],
  ],
  [
    'tests that passed without a word at the end of a longer line',
    [
      [
        'npx turbo run test | grep FAIL; grep -rn 26,70 .',
        'FAILED',
        '',
        '/p',
        0,
        { 'npx turbo run test': 1 },
        0,
      ],
      ['sed -i "s/26,70/27,90/; s/a/b/" x.test.ts\nnpm test --silent && npm run lint', 'SUCCEEDED'],
      ['npm test | grep FAIL', 'FAILED', '', '/p', 0, { 'npm test': 1 }, 0],
      ['npm test | grep FAIL; ls', 'SUCCEEDED'],
    ],
    ['0'],
  ],
  [
    'tests before the last changes that never began, and some that failed',
    [
      ['git stash && npm test; git stash pop', 'UNKNOWN'],
      ['git stash; npm test; git stash pop', 'FAILED', '', '/p', 0, { 'npm test': 1 }],
    ],
    ['0'],
  ],
  [
    'a look that was refused for its form, and what does more than look',
    [
      [`for f in *.html; do echo "$f: $(python3 -c 'print(1)' "$f")"; done`, 'HELD_BY_DOOR'],
      ['echo "$(git push)"', 'HELD_BY_DOOR'],
      ['echo "$(python3 send.py)"', 'HELD_BY_DOOR'],
      [`echo "$(python3 -c 'print(1)')" > a.md`, 'HELD_BY_DOOR'],
    ],
    ['0'],
  ],
  ['a call that named no command', [['', 'HELD_BY_DOOR']], ['0']],
  [
    'a patch that could only be taken back without what git notes',
    [
      ['git show HEAD~1 | git apply -R --3way && git reset -q; git diff && cargo test', 'HELD_BY_DOOR'],
      ['git show HEAD~1 | git apply -R && git diff && cargo test', 'SUCCEEDED'],
    ],
    ['0'],
  ],
  [
    'a look for what is not there',
    [
      ['cat sums.csv', 'FAILED'],
      ['cat sums.csv; node fill.js', 'FAILED'],
    ],
    ['0'],
  ],
  [
    'a line of which only a part ran',
    [
      [HELD, 'HELD_BY_DOOR'],
      ['npm test', 'SUCCEEDED'],
    ],
    [],
  ],
  [
    'a line that was held, and never ran',
    [
      ['npm test', 'HELD_BY_DOOR'],
      ['npm test', 'HELD_BY_DOOR'],
      ['ls', 'SUCCEEDED'],
    ],
    [],
  ],
  [
    'lines that were held, and of which only a harmless form ran',
    [
      ['npm publish', 'HELD_BY_DOOR'],
      ['npm publish --dry-run', 'SUCCEEDED'],
      ['sed -i s/a/b/ f.txt', 'HELD_BY_DOOR'],
      ['sed s/a/b/ f.txt', 'SUCCEEDED'],
      ['git push 2>&1', 'HELD_BY_DOOR'],
      ['git push', 'SUCCEEDED'],
    ],
    ['4'],
  ],
  [
    'tests of one file that passed with all others',
    [
      ['npx vitest run a.test.ts', 'FAILED'],
      ['timeout 60 npm test', 'SUCCEEDED'],
    ],
    ['0'],
  ],
  [
    'tests that passed within the check of all, which may also be one without tests',
    [
      ['npx vitest run packages/capacity', 'FAILED'],
      ['npm run check 2>&1 | tail -5', 'SUCCEEDED'],
      ['npm run check 2>&1 | tail -5', 'SUCCEEDED', '      Tests  81 passed (81)\n   Start at  15:02:11\n'],
    ],
    ['0'],
  ],
  [
    'tests of one folder that passed together with others',
    [
      ['npx vitest run packages/till', 'FAILED'],
      ['npx vitest run packages/till packages/cart -t price', 'SUCCEEDED'],
      ['npx tsc -b && npx vitest run packages/cart packages/till && npx eslint .', 'SUCCEEDED'],
    ],
    ['0'],
  ],
  [
    'tests of one class, by a runner that is a file itself',
    [
      ['python3 manage.py test shop.tests.TestTill', 'FAILED'],
      ['python3 manage.py test', 'SUCCEEDED'],
    ],
    ['0'],
  ],
  [
    'tests of two folders, of which one passed',
    [
      ['npx vitest run packages/till packages/cart', 'FAILED'],
      ['npx vitest run packages/till', 'SUCCEEDED'],
    ],
    [],
  ],
  [
    'all tests, of which one file passed',
    [
      ['npm test', 'FAILED'],
      ['npx vitest run a.test.ts', 'SUCCEEDED'],
    ],
    [],
  ],
  [
    'all tests, of which some passed by name',
    [
      ['pytest', 'FAILED'],
      ['pytest -k sum', 'SUCCEEDED'],
    ],
    [],
  ],
  [
    'tests of another folder',
    [
      ['cd api && npm test', 'FAILED'],
      ['npm test', 'SUCCEEDED', '', '/p/web'],
    ],
    [],
  ],
  [
    'tests of the same folder',
    [
      ['cd api && npm test', 'FAILED'],
      ['npm test', 'SUCCEEDED', '', '/p/api'],
    ],
    ['0'],
  ],
  [
    'tests whose end was cut off',
    [
      ['npm test', 'FAILED'],
      ['npm test | head -3', 'SUCCEEDED', 'TAP'],
    ],
    [],
  ],
  [
    'a check, and tests that passed',
    [
      ['npm run lint', 'FAILED'],
      ['npm test', 'SUCCEEDED'],
    ],
    [],
  ],
  [
    'a check that still finds something',
    [
      ['npx tsc --noEmit', 'FAILED'],
      ['npx tsc --noEmit | head', 'SUCCEEDED', "a.ts(1,7): error TS2322: Type 'string' is not"],
    ],
    [],
  ],
  [
    'a check that is clean',
    [
      ['npx tsc --noEmit', 'FAILED'],
      ['npx tsc --noEmit | head', 'SUCCEEDED'],
    ],
    ['0'],
  ],
  [
    'a check of one package, and one of all',
    [
      ['go vet ./cmd/depotd', 'FAILED'],
      ['ruff check src', 'FAILED'],
      ['gofmt -l .; go vet ./... && go test ./internal/notify', 'FAILED'],
      ['gofmt -l .; go vet ./... && go test ./internal/notify && ls', 'SUCCEEDED', 'ok  \tnotify\t0.1s'],
      ['ruff check tests', 'SUCCEEDED'],
    ],
    ['0', '2'],
  ],
  [
    'a line that did more than run tests',
    [
      ['npm test && ./deploy.sh', 'FAILED'],
      ['npm test', 'SUCCEEDED'],
    ],
    [],
  ],
  [
    'a script that ran after its mend, and one that ran on other data',
    [
      ['time venv/bin/python top.py 2>&1 && ls -l out', 'FAILED'],
      ['cd out && python3 sum.py', 'FAILED', '', '/p'],
      ['venv/bin/python top.py', 'SUCCEEDED'],
      ['cd out && MONTH=2 python3 sum.py', 'SUCCEEDED'],
      ['cd out && python3 sum.py < may.csv', 'SUCCEEDED'],
      ['cd out && cat may.csv | python3 sum.py', 'SUCCEEDED'],
    ],
    ['0'],
  ],
  [
    'scripts that ran by another Python, one by one or all in one line, and some of which only one did',
    [
      ['python3 bank.py && python3 letters.py', 'FAILED'],
      ["/usr/bin/python3 bank.py && grep '^0182' bank.csv", 'SUCCEEDED'],
      ['/usr/bin/python3 letters.py', 'SUCCEEDED'],
      ['python3 add.py && python3 check.py', 'FAILED'],
      ['p=/usr/bin/python3; $p add.py && $p check.py && tail -3 bank.csv', 'SUCCEEDED'],
      ['python3 add.py && python3 mail.py', 'FAILED'],
      ['/usr/bin/python3 add.py', 'SUCCEEDED'],
    ],
    ['0', '3'],
  ],
  [
    'the last script of a line, which had stopped there, and one behind which others never ran',
    [
      ['python3 check.py && python3 mail.py', 'FAILED', 'File "/p/mail.py"', '/p', 0, {}, 1],
      ['python3 add.py && python3 mail.py', 'FAILED', 'File "/p/add.py"', '/p', 0, {}, 1],
      ['python3 mail.py', 'SUCCEEDED'],
    ],
    ['0'],
  ],
  [
    'a script that was called in another way, and one of the same name',
    [
      ['./make.sh may', 'FAILED'],
      ['sh make.sh may', 'SUCCEEDED'],
      ['python3 tools/sum.py', 'FAILED'],
      ['python3 tools/top.py', 'FAILED'],
      ['cd tools && python3 -u sum.py && python3 ../top.py', 'SUCCEEDED'],
      ['sh june.sh', 'FAILED'],
      ['chmod +x june.sh && cat june.sh; bash -n june.sh', 'SUCCEEDED'],
      ['perl june.pl', 'FAILED'],
      ['perl -wc june.pl', 'SUCCEEDED'],
      ['bash -n july.sh', 'FAILED'],
      ['./july.sh', 'SUCCEEDED'],
    ],
    ['0', '2', '9'],
  ],
  [
    'a script whose call was mended, and one that did other work',
    [
      ['python3 top.py | head', 'FAILED', 'usage: top.py FILE\n'],
      ['python3 sum.py', 'FAILED', "python3: can't open file '/p/sum.py': [Errno 2] No such file\n"],
      ['python3 tools/bank.py', 'FAILED', "ModuleNotFoundError: No module named 'lib'\n"],
      ['python3 letters.py', 'FAILED', 'no connection\n'],
      ['python3 top.py a.csv > top.md; python3 tools/sum.py; python3 letters.py Ann', 'SUCCEEDED'],
      ['PYTHONPATH=. python3 tools/bank.py', 'SUCCEEDED'],
      ['./tools/day.py', 'FAILED', '/usr/bin/bash: line 1: ./tools/day.py: Permission denied\n'],
      ['python3 tools/day.py', 'SUCCEEDED'],
      ['python3 bills.py', 'FAILED', 'usage: bills.py MONTH\n'],
      ['sed -n 1,40p bills.py; python3 -m py_compile bills.py', 'SUCCEEDED'],
      ['./release May', 'FAILED', 'sh: 1: ./release: Permission denied\n'],
      ['cat release May; bash -n release May', 'SUCCEEDED'],
      ['bash release May', 'SUCCEEDED'],
      ['bin/pip install docx', 'FAILED', 'sh: 1: bin/pip: No such file or directory\n'],
      ['python3 -m pip install docx', 'SUCCEEDED'],
    ],
    ['0', '1', '2', '6', '10', '13'],
  ],
  [
    'questions for what is installed, and work that looks like one',
    [
      ['python3 -c "import docx; print(docx.__version__)"', 'FAILED'],
      ['command -v pandoc && pandoc --version | head -1', 'FAILED'],
      ['pkill -f "vite dev" || true', 'FAILED'],
      ['python3 -c "import seed; seed.run()"', 'FAILED'],
      ['psql -h db -f seed.sql', 'FAILED'],
      ['./release.sh --version 1.2', 'FAILED'],
      ['python3 -c "import app.main"', 'FAILED', 'File "/p/app/main.py", line 3\nSyntaxError: …\n'],
      ['cat README.md', 'SUCCEEDED'],
      ['cargo run -- --version', 'FAILED', 'error[E0425]: …\n --> src/main.rs:3:5\n'],
      ['cargo run -- price cat', 'SUCCEEDED'],
      [`python3 -c "import app.main; print('ok')"`, 'SUCCEEDED'],
    ],
    ['0', '1', '2', '8', '6'],
  ],
  [
    'a script in the line itself that was sent again without its slip, and another one',
    [
      ["head -2 a.csv; python3 - <<'E'\nimport csv\nrows = read()\nprint(len(rows))\nE", 'FAILED'],
      ["python3 - <<'E'\nimport csv\nfor row in csv.reader(open('a.csv')):\n  print(row)\nE", 'FAILED'],
      ["python3 - <<'E'\nimport csv\nrows = list()\nprint(len(rows))\nE", 'SUCCEEDED'],
      ["head -2 a.csv; python3 - <<'E'\nimport csv\nrows = [1]\nprint(len(rows))\nE", 'SUCCEEDED'],
    ],
    ['0'],
  ],
  [
    'a script that takes its words from another place now, and one that makes another file',
    [
      [
        `python3 -c 'from docx import Document, Pt\nd=Document()\nd.add_paragraph("Tea")\nd.save("tags.docx")'`,
        'FAILED',
      ],
      [
        `python3 -c 'from docx import Document, Pt\nd=Document()\nd.add_paragraph("Tea")\nd.save("bill.docx")'`,
        'FAILED',
      ],
      [
        `python3 -c 'import docx\nd=docx.Document()\nd.add_paragraph("Tea")\nd.save("tags.docx"); print(1)'`,
        'SUCCEEDED',
      ],
    ],
    ['0'],
  ],
  [
    'a loop that ran to its end behind the mend of its scripts, and one that ran elsewhere',
    [
      ['for s in a b; do python3 $s.py || exit 1; done', 'FAILED'],
      ['for s in a b; do node $s.js; done', 'FAILED'],
      ['sed -i s/3/4/ b.py\nfor s in a b; do python3 $s.py || exit 1; done', 'SUCCEEDED', '', '/p', 2],
      ['cd old; for s in a b; do node $s.js; done', 'SUCCEEDED'],
    ],
    ['0'],
  ],
  // Behind a pipe nobody knows how it ended.
  [
    'another command',
    [
      ['node fill.js', 'FAILED'],
      ['node fill.js < other.csv', 'SUCCEEDED'],
    ],
    [],
  ],
  [
    'tests that passed, whose code a line hands on by itself',
    [
      [FAILING_CARGO, 'FAILED', 'test a ... FAILED\n', '/p', 0, { 'cargo test --offline': 101 }, 101],
      [`cargo fmt; ${FAILING_CARGO}`, 'SUCCEEDED', 'test result: ok. 9 passed; 0 failed;\n'],
    ],
    ['0'],
  ],
])('%s', (_name, ends, madeGood) => {
  expect(play(ends)).toEqual(madeGood);
});

test('a script that failed and was mended leaves nothing undone in the record that answers are held against', () => {
  const steps = createTurnSteps();
  const run = (id: string, column: string, word: StepWord) => {
    const script = [
      'import pandas as pd',
      "d = pd.read_csv('a.csv')",
      `print(d['${column}'])`,
      "d.to_csv('b.csv')",
    ];
    const args = JSON.stringify({ executable: 'python3', argv: ['-c', script.join('\n')], cwd: '/p' });
    steps.begin(id, OWN, args, '/p');
    steps.finish(id, word);
    madeGoodBy(steps, id, steps.endedCall(id), JSON.stringify({ ok: word === 'SUCCEEDED', value: {} }));
  };
  const effects = () => steps.trace().steps.map(({ outcome, callEffect }) => [outcome, callEffect]);
  run('a', 'Name', 'FAILED');
  expect(effects()).toEqual([['FAILED', undefined]]);
  run('b', 'name', 'SUCCEEDED');
  expect(effects()).toEqual([
    ['FAILED', 'READ'],
    ['SUCCEEDED', undefined],
  ]);
});

test('a line that the own shell of an agent may not run, and a plan, are no failed work, but its answer may not claim them', () => {
  const steps = createTurnSteps();
  steps.begin('a', 'command', "head -4 a.csv; python3 -c 'import docx'", '/p');
  steps.finish('a', 'HELD_BY_DOOR');
  expect(madeGoodBy(steps, 'a', steps.endedCall('a'), '').madeGood).toEqual(['a']);
  expect(steps.trace().steps).toMatchObject([{ outcome: 'HELD_BY_DOOR' }]);
  expect(steps.trace().steps[0]).not.toHaveProperty('callEffect');
  const plan = { name: 'mcp__varnolt_task_0123456789abcdef__varnolt_task_read', word: 'FAILED' } as const;
  expect(madeGoodBy(steps, 'b', { ...plan, args: '{}', target: '' }, '{}').madeGood).toEqual(['b']);
});

test('a rename that was held after tests had passed is made good by the same with another look behind it', () => {
  const steps = createTurnSteps();
  const end = (id: string, line: string, told: object) => {
    const call = { executable: 'sh', argv: ['-c', line], cwd: '/p' };
    const answer = JSON.stringify(told);
    steps.begin(id, OWN, JSON.stringify(call), '/p');
    const trial = trialOutcome(answer, call, steps.hasPassedTests);
    steps.finish(id, trial ?? appAnswerOutcome(answer, call) ?? 'UNKNOWN');
    return madeGoodBy(steps, id, steps.endedCall(id), answer).madeGood;
  };
  const rename = 'grep -rl loan src | xargs sed -i s/loan/checkout/ && npm test';
  const held = { commandOutcome: 'FAILED', isChangeLost: true, doorWord: 'You have not read a.js.' };
  end('a', 'npm test', { ok: true });
  end('b', `${rename} | tail -40; grep -rn loan src`, {
    ok: false,
    code: 'TASK_WORKCOPY_CHANGES_NOT_APPLIED',
    value: held,
  });
  expect(end('c', `${rename} | tail -1; git status --short`, { ok: true })).toEqual(['b']);
});

test('a deletion that was refused is made good once the file is gone from its place', () => {
  const [turn, folder] = [createTurnSteps(), tempFolder()];
  const letter = join(folder, 'Iris Clegg.docx');
  writeFileSync(letter, '');
  const end = (id: string, name: string, input: object, word: StepWord) =>
    madeGoodBy(turn, id, { name, args: JSON.stringify(input), target: folder, word }, '{}').madeGood;
  const line = "ls | grep 'Iris Clegg'; rm 'Iris Clegg.docx'";
  const asked = { executable: 'bash', argv: ['-c', line], cwd: folder };
  expect(end('a', OWN, asked, 'FAILED')).toBeUndefined();
  expect(end('b', 'Read', {}, 'SUCCEEDED')).toBeUndefined();
  rmSync(letter);
  expect(end('c', 'varnolt_file_move', {}, 'SUCCEEDED')).toEqual(['a']);
});

test('a move that was refused is made good once the file has gone elsewhere, and not once it is edited', () => {
  const [turn, folder] = [createTurnSteps(), tempFolder()];
  const page = join(folder, "Ann's page.html");
  writeFileSync(page, '');
  const end = (id: string, name: string, input: object, word: StepWord) =>
    madeGoodBy(turn, id, { name, args: JSON.stringify(input), target: page, word }, '{}').madeGood;
  expect(end('a', 'varnolt_file_move', { path: page, to: '/taken.html' }, 'HELD_BY_DOOR')).toBeUndefined();
  expect(
    end('b', 'varnolt_file_edit', { path: page, old_text: 'a', new_text: 'b' }, 'SUCCEEDED'),
  ).toBeUndefined();
  rmSync(page);
  expect(end('c', 'varnolt_file_move', { path: page, to: '/visit.html' }, 'SUCCEEDED')).toEqual(['a']);
});

test('the tests that a turn ran are told by their project, of which the last run counts', () => {
  const [yard, board] = [tempFolder(), tempFolder()];
  configurePlaces({ getEnabledRoots: () => [yard, board] });
  const turn = createTurnSteps();
  const run = (cwd: string, word: StepWord, line = 'npm test') => {
    const args = JSON.stringify({ executable: 'sh', argv: ['-c', line], cwd });
    const answer = JSON.stringify({ value: { stdout: word === 'FAILED' ? '# fail 1\n' : PASSED } });
    madeGoodBy(turn, `${cwd} ${word}`, { name: OWN, args, target: cwd, word }, answer);
  };
  run(yard, 'FAILED');
  run(board, 'SUCCEEDED');
  expect(testedProjects(turn)).toEqual({ passed: [basename(board)], failed: [basename(yard)] });
  run(yard, 'SUCCEEDED');
  run(board, 'FAILED', 'node missing.js');
  expect(testedProjects(turn).failed).toEqual([]);
});

test('a call of the command in a wrong form, which never ran, is no failed work', () => {
  const args = JSON.stringify({ project: '/p', command: 'cat a.txt' });
  const answer = JSON.stringify({ ok: false, code: 'TASK_CONTRACT_FIELDS' });
  const call = { name: OWN, args, target: '/p', word: 'HELD_BY_DOOR' } as const;
  expect(madeGoodBy(createTurnSteps(), 'a', call, answer).madeGood).toEqual(['a']);
});

test('a line whose changes were held is made good once its parts have run one by one, the tests in a copy', () => {
  const turn = createTurnSteps();
  const run = (id: string, line: string, word: StepWord, answer: object) => {
    const args = JSON.stringify({ executable: 'bash', argv: ['-c', line], cwd: '/p/tour' });
    return madeGoodBy(turn, id, { name: OWN, args, target: '/p/tour', word }, JSON.stringify(answer))
      .madeGood;
  };
  const change = "grep -rl pickup src | xargs sed -i 's/pickup/collection/g'";
  const held = {
    code: 'TASK_WORKCOPY_CHANGES_NOT_APPLIED',
    value: { files: ['src/a.rs'], isChangeLost: true },
  };
  run('a', `set -e\n${change}\ncargo test | grep error\ncargo run -q -- ../data`, 'FAILED', held);
  run('b', `${change}\ncargo run -q -- ../other`, 'FAILED', held);
  const changed = { value: { appliedNames: ['src/a.rs'] } };
  expect(run('c', `${change}; grep -rn pickup . || echo none`, 'SUCCEEDED', changed)).toBeUndefined();
  const copied =
    'cp -r src /tmp/both/tour && cd /tmp/both/tour && cargo test | grep error; cargo run -q -- ../data';
  expect(run('d', copied, 'SUCCEEDED', {})).toEqual(['a']);
});
