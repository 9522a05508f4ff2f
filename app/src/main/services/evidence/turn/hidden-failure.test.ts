/*
 * Feeds shell lines, each with what it printed, to two opposite questions: whether a line that
 * ended well hides a failed run, and whether one that ended badly hides tests that passed. Neither
 * function is given an exit code, so the rows take it as known. The rows that expect false guard
 * against reading too much into the output.
 */
import { expect, test } from 'vitest';
import { hidesFailedRun, hidesPassedTests } from './hidden-failure.ts';

// Two ways lead to true. In `npm test 2>&1 | tail -n 30` the pipe makes the code that of `tail`,
// and `# fail  6` matches a summary of failure. `python3 -m unittest` needs no pipe, since `Ran 0
// tests` is looked for first; a `4 passed` beside a zero count undoes that. Summaries count only
// where their pattern is anchored, so `# fail 3` quoted inside an `ok` line is ignored.
test.each([
  ['npm test 2>&1 | tail -n 30', '# tests 748\n# pass  742\n# fail  6\n', true],
  [
    'npx vitest run | tail',
    '\x1b[2m      Tests \x1b[22m \x1b[31m3 failed\x1b[39m | 933 passed (936)\n',
    true,
  ],
  [
    "/bin/bash -lc 'cd /p && python3 -m pytest -q | tail -20'",
    '1 failed, 28 passed, 2 warnings in 1.55s',
    true,
  ],
  ['pytest || true', '=== 28 passed, 1 error in 0.2s ===\n', true],
  ['go test ./...; echo done', 'FAIL\texample.com/a\t0.01s\nFAIL\ndone\n', true],
  ['cd web && CI=1 timeout 120 npx vitest run 2>&1 | tail -40', ' Tests  1 failed | 4 passed (5)\n', true],
  ['cargo test 2>&1 | tail', 'error: could not compile `hub` (test "a") due to 1 previous error\n', true],
  ['cargo build 2>&1 | tail -20', 'error: could not compile `hub` (lib) due to 1 previous error\n', true],
  ['mvn -q test | tail', '[INFO] BUILD FAILURE\n[INFO] Total time:  2 s\n', true],
  ['./gradlew test | tail', 'BUILD FAILED in 3s\n', true],
  ['npm test || true', '\n Exception during run: /p/cart.js:1\nSyntaxError: Unexpected token\n', true],
  ['make test; echo done', 'cc: error\nmake: *** [Makefile:3: test] Error 1\ndone\n', true],
  ['pnpm test | grep -E "FAIL|Tests"', ' FAIL  src/a.test.ts\n Tests  54 passed (54)\n', true],
  ['npm run check | tail', 'Failed:    @a/jobs#test\n\n ERROR  run failed: command  exited (1)\n', true],
  [
    'npx playwright test | tail -4',
    '  1 failed\n    [chromium] › e2e/a.spec.ts:3:1 › opens ───\n  3 passed (2.1s)\n',
    true,
  ],
  ['npx cypress run | tail', '    ✖  1 of 2 failed (50%)       00:12        5        4\n', true],
  ['cargo test | tail', 'error: could not open a.csv\ntest result: ok. 2 passed; 0 failed\n', false],
  ['npm test | tail', 'ok 1 says "# fail 3" after 1 failed in 2s\n# pass 1\n# fail 0\n', false],
  ['pytest -q | tail', '28 passed, 1 xfailed in 0.2s\n', false],
  ['python3 -m unittest', 'Ran 0 tests in 0.000s\n\nOK\n', true],
  ['node --test', '# tests 0\n# pass 0\n# fail 0\n', true],
  ['npm test', '# tests 0\n# pass 0\n Tests  4 passed (4)\n', false],
  ['cat old.log', 'Ran 0 tests in 0.000s\n\nOK\n', false],
  ['npx vitest run | tail', 'No test files found, exiting with code 1\n\ninclude: **/*.test.ts\n', true],
  ['npm test | tail', '> echo "Error: no test specified" && exit 1\n\nError: no test specified\n', true],
  ['pytest -k sum | tail', '\n1 deselected in 0.80s\n', true],
  // Whose error it is that a line prints, nobody knows.
  ['npm run build; ls', 'error during build:\n  Error: Build failed with 1 error:\n\nsrc\n', false],
  ['npm test 2>&1 | grep -i error', 'Error: x\nerror: no connection\n', false],
  ['npm run build | tail', 'a.ts(1,7): error TS2322: Type\n✓ built in 107ms\n', false],
  ['make | tail', 'sh: 1: git: not found\ncc -Werror -c error.c\n', false],
  [
    'python3 -m unittest | tail',
    'cart: error: unrecognized arguments: --x\nRan 5 tests in 0.1s\n\nOK\n',
    false,
  ],
  // The code is the runner's own, or no test ran.
  ['npm test', '# fail 1\n', false],
  ['cat old.log | tail', '# fail 1\n', false],
])('%s that prints %j hides a failure: %s', (line, output, hides) =>
  expect(hidesFailedRun(line, output)).toBe(hides),
);

/**
 * Rows that expect true and rows that expect false share this output, so there the line alone
 * decides. No pattern in `PASSED_SUMMARIES` matches it: it counts as passed through
 * `passedSummary` of `claimPatterns()`.
 */
const PASSED = ' Test Files  1 passed (1)\n      Tests  4 passed (4)\n';

// The last command decides whose code it is. `npm test; rm -r tmp-x` leaves `rm -r tmp-x`, which
// is no run, while `cd web && npm test'` loses its closing quote and leaves `npm test`, hence
// false. Here `&&` separates commands too, as `rm` runs only after tests that passed.
test.each([
  ['npm test; rm -r tmp-x', `${PASSED}rm: cannot remove 'tmp-x': No such file or directory\n`, true],
  ["/bin/bash -lc 'npm test && rm -r tmp-x'", `${PASSED}rm: cannot remove 'tmp-x'\n`, true],
  ['pytest -q\nrmdir out', '28 passed in 0.2s\nrmdir: out: Directory not empty\n', true],
  [
    'npm test | grep "^# "; npx tsc && echo types ok; grep -rn old src',
    '# pass 15\n# fail 0\ntypes ok\n',
    true,
  ],
  ['npm test; rm -r tmp-x', ' Tests  1 failed | 3 passed (4)\nrm: cannot remove\n', false],
  ['npm test; rm -r tmp-x', 'Error: no test specified\nrm: cannot remove\n', false],
  // The code is the runner's own, or no test ran.
  ['npm test', PASSED, false],
  ["/bin/bash -lc 'cd web && npm test'", PASSED, false],
  ['cat old.log; rm -r tmp-x', PASSED, false],
])('%s that failed and prints %j hides a success: %s', (line, output, hides) =>
  expect(hidesPassedTests(line, output)).toBe(hides),
);
