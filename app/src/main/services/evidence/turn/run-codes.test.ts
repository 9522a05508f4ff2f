/*
 * Runs shell lines against small stub programs in temporary folders, once bare and once wrapped by
 * `withPartNotes`, and holds `endOfLine` to its verdict on each. The wrapped run's stderr goes
 * through `readPartNotes`, which splits the notes on the parts from what the programs said, and
 * both reach `endOfLine` with the exit code. Two further tests skip the shell and hand `endOfLine`
 * its parts or a lone exit code directly.
 */
import { spawnSync } from 'node:child_process';
import { mkdirSync, readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { tempFolder } from '../../../../../test/temp-folder.ts';
import { readPartNotes, withPartNotes } from './part-notes.ts';
import { endOfLine } from './run-codes.ts';

/** Their errors are longer than a pipe holds, and as with Node a reader that left is an error of its own. */
const PROGRAMS = {
  npx: `case "$*" in
*wrong*) seq 20000 | sed "s/$/: error TS4111/" >&2 || exit 9; exit 2;;
*) seq 20000 || exit 9;; esac`,
  npm: 'grep -q fixed state 2>/dev/null || { echo "# fail 1"; exit 1; }',
  pytest: 'echo "1 failed"; exit 1',
  make: 'exit 2',
  node: `case "$*" in
*usage*) echo "Usage: till ANIMAL"; exit 2;;
*crash*) echo "Node.js v20.1.0" >&2; exit 1;;
*send*) echo to Ann; echo no connection >&2; exit 1;;
*clock*) while echo tick; do sleep 0.1; done 2>&-; exit 1;; esac`,
};

/**
 * Many of these hide the failure from the exit code: in `npx tsc wrong | head -3` the line ends
 * with the 0 of `head`, while `npx` did not end with 0.
 */
const FAILED = [
  'npx tsc wrong 2>&1 | head -3',
  'npx tsc wrong | head -3',
  'npm run check 2>&1 | head -50',
  'npx tsc wrong 2>&1 | grep error | head',
  'npx tsc wrong 2>&1 | head -3; npx eslint . | tail -3',
  'npx eslint . | head; npx tsc wrong > log 2>&1; tail -1 log',
  'npm test; true',
  'npm test || true',
  'npm test || echo failed',
  'npm test && echo ok; ls',
  'if npm test; then echo ok; else echo no; fi',
  'out=$(npm test 2>&1); echo "$out" | tail -1',
  'for p in a b; do (cd $p && npx tsc wrong | head -1); done',
  '(cd a && npm test) | tee log | tail -1',
  'echo a b | xargs -n1 npx tsc wrong 2>&1 | head -1',
  'CI=1 timeout 60 npm test 2>&1 | tail -1',
  'npm test > log & npx eslint . > log2 & wait; cat log',
  'pytest -q | tail -1\nls',
  'make -C a 2>&1 | grep -v warning; ls',
  'set -eCu; npm test | tail -1; ls',
  `npm test | tail -1; echo "\${PIPESTATUS[0]}"`,
  'npm run validate | tail -3 # all; of them',
  'node send.js 2>&1 | tail -1',
  'node send.js may | head -1; node ok.js',
  'node send.js -v may || echo later',
  'for month in may june; do MONTH=$month node send.js $month; done; ls',
  'echo Ann | xargs node send.js | tail -1',
  'node crash.js; echo "exit: $?"',
  'node crash.js && echo taken || echo refused',
  'node send.js; echo "exit: $?"',
  'mv a/none b/none && echo moved || echo failed',
  'node send.js may && touch sent || echo later',
  'echo "throw 1" > send.js; node send.js; rm send.js',
  `node crash.js 2>&1 | tail -1; echo "\${PIPESTATUS[0]}"`,
];
/**
 * Tried only when the wrapping shell is bash: `time` before a pipeline is a keyword there, which a
 * plain `sh` may lack.
 */
const FAILED_IN_BASH = ['time npm test | tail -1', './a/pytest | head', 'a/pytest -q || a-b'];
/**
 * Near twins of failing lines: `node send.js dog; echo "exit: $?"` passes since `dog` is input to
 * be refused, while the same line without `dog` fails. In `npx tsc -b 2>&1 | head -3` the stub
 * would exit 9 once `head` has left, so that 9 must not come out as the part's code.
 */
const PASSED = [
  'npx tsc -b 2>&1 | head -3',
  'npx tsc -b 2>&1 | head -3; npx eslint . | grep -m1 9',
  'npx eslint . | grep error',
  'npx tsc wrong 2>&1 | grep src/a.ts',
  'npm test | tail; echo fixed > state; npm test | tail',
  'npm test || npx vitest',
  'npx cowsay --help wrong | head -1; npx tsc -b | head -1',
  'npx tsc "a  b" "it\'s" | head -1; ls',
  'npx tsc -b | head -1; if fi',
  'npm run build & kill $!; ls',
  'node clock.js 2>&1 | head -2',
  'if node send.js; then ls; else ls a; fi',
  'node send.js --dry || node ok.js',
  'node send.js & wait; ls',
  'make clean; ls',
  'node send.js dog; echo "exit: $?"',
  'timeout 9 node send.js dog; echo "exit: $?"',
  'echo dog | node send.js; echo "exit: $?"',
  'node send.js <<< dog; echo "exit: $?"',
  'node usage.js; echo "exit: $?"',
  'node send.js dog && echo taken || echo refused',
  'node send.js dog 2>&1 | grep -q "no connection" && echo refused',
  'if command -v b/pytest; then b/pytest; else npx tsc -b; fi | head -1',
];

/**
 * Each call makes a fresh folder, so a `state`, `log` or `sent` that one line writes can't change
 * the outcome of the next.
 */
function inFolder(shell: string) {
  const folder = tempFolder();
  for (const name of ['a', 'b', 'bin', 'tmp']) mkdirSync(join(folder, name));
  // `../a/pytest` is joined to `bin` and so lands in `a`, which must exist by then. There is no
  // `b/pytest`, which sends `command -v b/pytest` to its `else`.
  for (const [name, text] of Object.entries({ ...PROGRAMS, '../a/pytest': PROGRAMS.pytest }))
    writeFileSync(join(folder, 'bin', name), `#!/bin/bash\n${text}\n`, { mode: 0o755 });
  // `bin` comes first, so the stubs win over installed programs, while `head`, `grep` and `seq`
  // still come from the system.
  const env = { PATH: `${join(folder, 'bin')}:/usr/bin:/bin`, TMPDIR: join(folder, 'tmp') };
  return (line: string) => {
    const { status, stdout, stderr } = spawnSync(shell, ['-c', line], {
      cwd: folder,
      env,
      encoding: 'utf8',
      stdio: ['ignore', 'pipe', 'pipe'],
    });
    // Whatever the wrapping puts into the temporary folder has to be gone when the line ends.
    expect(readdirSync(env.TMPDIR)).toEqual([]);
    return { status, stdout, stderr };
  };
}

test.each(['bash', 'sh'])('%s tells which runs of a line failed, whatever stands around them', (shell) => {
  const hasFailed = (line: string) => {
    const { status, stdout, stderr } = inFolder(shell)(withPartNotes(line, shell));
    const told = readPartNotes(stderr);
    const { runs } = endOfLine(line, told.parts, status, `${told.stderr}\n${stdout}`);
    // `runs` is empty for a line that has worked, so one entry is enough to call it failed.
    return { status, stdout, isFailed: runs.length > 0 };
  };
  for (const line of shell === 'bash' ? [...FAILED, ...FAILED_IN_BASH] : FAILED) {
    // The bare line runs in bash even when the wrapped one runs in `sh`, so both shells must match
    // the same exit code and output.
    const { status, stdout } = inFolder('bash')(line);
    // The rest of the line notices nothing.
    expect(hasFailed(line), line).toEqual({ status, stdout, isFailed: true });
  }
  // Filtering first makes a failure list the wrongly blamed lines themselves.
  expect(PASSED.filter((line) => hasFailed(line).isFailed)).toEqual([]);
});

test.each([
  ['./gradlew test', 127, './gradlew: No such file or directory'],
  ['npx tsc -p web', 1, "error TS5057: Cannot find a tsconfig.json file at the specified directory: 'web'."],
  ['npm test', 1, 'npm error Missing script: "test"'],
  ['npx prettier --check src', 1, 'npm error code EAI_AGAIN'],
])('`%s` that could not start says nothing of the project', (line, exitCode, said) => {
  // Without noted parts `endOfLine` builds a single one from the line and its exit code, and keeps
  // it only if it never began. That is shown by the code 127, by a known message such as `Missing
  // script`, or for `prettier` by its absence from `node_modules/.bin`.
  const { runs } = endOfLine(line, [], exitCode, said);
  expect(runs).toEqual([{ command: line, folder: '', exitCode, neverBegan: true }]);
});

test.each([
  [0, { error: 'ValueError: no day' }],
  [1, {}],
])('an error is told as that of a script unless tests beside it have failed, too (%s)', (exitCode, told) => {
  // `pipe` is the command itself, so the two parts count as separate pipelines.
  const part = (command: string, exitCode: number) => ({
    ...{ command, exitCode, folder: '', pipe: command, words: command.split(' '), ran: [] },
  });
  const parts = [part('python3 fill.py', 1), part('npm test', exitCode)];
  // With `npm test` at 0 the script is the only failure and gets the `ValueError`. At 1 there are
  // two failures but one script, so the error is given to neither.
  const { runs } = endOfLine('python3 fill.py; npm test', parts, exitCode, 'ValueError: no day');
  expect(runs[0]).toEqual({ command: 'python3 fill.py', folder: '', exitCode: 1, isDeed: true, ...told });
});
