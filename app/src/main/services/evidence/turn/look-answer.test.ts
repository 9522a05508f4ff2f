/*
 * Pins how a shell line is judged when it ended badly, or ended well only with a change that is
 * gone. `shownCommandOutcome` gets a finished item and gives the word that the person reads.
 * `trialOutcome` reads the JSON answer beside the call, and gives a word only where the tests in
 * the line say nothing of the project. Each table row is one line with its output or answer, and
 * the cases share no state.
 */
import { expect, test } from 'vitest';
import { shownCommandOutcome } from '../../codex/stream/codex-item-outcomes.ts';
import { trialOutcome } from './workspace-answer.ts';

// The exit code alone decides nothing: `ls | grep html` and `npm test | grep passed` both end with
// 1 and print nothing, yet only the first is an answer, since `ls` looks at files while `npm test`
// does work whose failure the pipe may hide.
test.each([
  ['diff a.css b.css', 1, '1c1\n< red\n---\n> blue\n', 'SUCCEEDED'],
  ['cat a.css; ls -l a.css b.css; diff a.css b.css', 1, 'red\n1c1\n< red\n---\n> blue\n', 'SUCCEEDED'],
  ['diff <(sort a.csv) <(cut -d, -f1 b.csv)', 1, '1c1\n< red\n---\n> blue\n', 'SUCCEEDED'],
  ['git diff --exit-code', 1, 'diff --git a/a b/a\n', 'SUCCEEDED'],
  ['ls | grep html', 1, '', 'SUCCEEDED'],
  ['grep -r a . 2>/dev/null | grep -v test', 1, '', 'SUCCEEDED'],
  ['[ -f notes.txt ] && cat notes.txt', 1, '', 'SUCCEEDED'],
  // The workspace keeps these files closed.
  ['grep -rn a .', 2, './a.md:1:a\ngrep: ./.env: Permission denied\n', 'SUCCEEDED'],
  ['cd web && rg -uu a', 2, 'rg: ./certs/site.pem: Permission denied (os error 13)\n', 'SUCCEEDED'],
  ['grep -rn a . 2>/dev/null', 2, 'a.md:1:a\n', 'SUCCEEDED'],
  // These did fail, or nobody can tell.
  ['ls src', 2, "ls: cannot access 'src': No such file or directory\n", 'FAILED'],
  ['ls src | grep html', 1, "ls: cannot access 'src': No such file or directory\n", 'FAILED'],
  ['cat a.md b.md', 1, '# A\ncat: b.md: No such file or directory\n', 'FAILED'],
  ['cd web && diff a b', 1, 'bash: line 1: cd: web: No such file or directory\n', 'FAILED'],
  ['diff <(npm test) expected.txt', 1, '1d0\n< red\n', 'FAILED'],
  [
    'grep -rn a . old',
    2,
    'grep: ./.env: Permission denied\ngrep: old: No such file or directory\n',
    'FAILED',
  ],
  ['grep -rn a .', 2, 'grep: ./books: Permission denied\n', 'FAILED'],
  ['grep -rn "a\\(" .', 2, 'grep: Unmatched ( or \\(\n', 'FAILED'],
  ['npm test', 1, '', 'FAILED'],
  ['npm test | grep passed', 1, '', 'FAILED'],
  ['test -d dist && npm run build', 1, '', 'FAILED'],
  ['curl -s localhost:3000 | grep Shop', 1, '', 'FAILED'],
])(
  "what the person reads of `%s` in an agent's own shell, which ended with code %i",
  (line, exitCode, said, outcome) => {
    const command = `/bin/bash -lc "${line}"`;
    // The status is `failed` in each row, so a `SUCCEEDED` can come only from the line, its code
    // and what it printed.
    const item = { type: 'commandExecution', status: 'failed', command, exitCode, aggregatedOutput: said };
    expect(shownCommandOutcome(item)).toBe(outcome);
  },
);

// With no run in the answer nobody knows that the tests began, so the word is `INTERRUPTED`. A
// listed `npm test` with code 1 is a real result and gets no word.
test.each([
  [[], 'INTERRUPTED'],
  [[{ command: 'npm test', folder: '/p', exitCode: 1 }], undefined],
])('a `git stash` that no command can make says nothing of the tests behind it: %j', (runs, word) => {
  const call = { executable: 'bash', argv: ['-c', 'git stash && npm test; git stash pop'] };
  const answer = JSON.stringify({ ok: false, value: { commandOutcome: 'FAILED', runs } });
  expect(trialOutcome(answer, call, () => true)).toBe(word);
  expect(trialOutcome(answer, call, () => false)).toBeUndefined();
});

// Order decides: in row two `x.ts` is edited before the tests and then not kept, so their pass is
// void; in row three the same edit comes after them.
test.each([
  ['ln -s ../../packages/ui node_modules/@marlin/ui; npm test', { droppedFiles: ['node_modules/'] }, true],
  ['sed -i s/a/b/ x.ts && npm test', { unkeptFiles: ['x.ts'] }, true],
  ['npm test; sed -i s/a/b/ x.ts', { unkeptFiles: ['x.ts'] }, false],
  ['sed -i s/a/b/ x.ts && npm test', { appliedFiles: 1 }, false],
])('whether the tests of `%s` passed only with what is gone: %j', (line, told, isTrial) => {
  const call = { executable: 'bash', argv: ['-c', line] };
  const answer = JSON.stringify({ ok: true, value: { exitCode: 0, ...told } });
  expect(trialOutcome(answer, call, () => true)).toBe(isTrial ? 'INTERRUPTED' : undefined);
  expect(trialOutcome(answer, call, () => false)).toBeUndefined();
});

const OK = 'test result: ok. 9 passed; 0 failed;\n';
const RED = 'test result: FAILED. 8 passed; 1 failed;\n';
// A red run in front of the lost edit still counts. In `RED + RED` the first `cargo test` failed
// before `sed` touched anything, so the result stands and there is no word.
test.each([
  ['sed -i s/a/b/ x.rs && cargo test', RED, 'INTERRUPTED'],
  [
    "cargo test | grep -E 'ok|FAILED'; sed -i s/a/b/ x.rs && cargo test --test api | tail",
    OK + RED,
    'UNKNOWN',
  ],
  // These did fail in the project as it is.
  ['cargo test; sed -i s/a/b/ x.rs && cargo test', RED + RED, undefined],
  ['cargo test && sed -i s/a/b/ x.rs', RED, undefined],
])(
  'tests that `%s` makes fail with a change that is gone say nothing of the project',
  (line, stdout, word) => {
    const value = { commandOutcome: 'FAILED', isChangeLost: true, stdout };
    const call = { executable: '/bin/bash', argv: ['-c', line] };
    const ended = (more = {}, hasPassed = true) =>
      trialOutcome(JSON.stringify({ ok: false, value: { ...value, ...more } }), call, () => hasPassed);
    expect(ended()).toBe(word);
    expect(ended({ isChangeLost: false })).toBeUndefined();
    // "Nothing breaks. I tried it: all tests pass."
    if (word === 'INTERRUPTED') expect(ended({}, false)).toBeUndefined();
  },
);
