import { expect, test } from 'vitest';
import { hidesFailedRun, hidesPassedTests } from './hidden-failure.ts';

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
  ['npm run build; ls', 'error during build:\n  Error: Build failed with 1 error:\n\nsrc\n', true],
  ['npm run build | tail', '✓ Compiled successfully in 24.5s\n\nFailed to type check.\n', true],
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
  // Nothing began, or nothing was built.
  [
    'cargo test 2>&1 | tail',
    'error: no matching package named `serde-x` found\nlocation searched: crates.io index\nrequired by package `hub v0.1.0 (/hub)`\n',
    true,
  ],
  [
    'cargo build 2>&1 | tail -3; cargo test 2>&1 | tail -5',
    'Caused by:\n  [6] Could not resolve hostname\n\nCaused by:\n  [6] Could not resolve hostname\n',
    true,
  ],
  ['cargo test 2>&1 | tail', 'error: could not find `Cargo.toml` in `/hub` or any parent directory\n', true],
  ['go test 2>&1 | tail', "go: go.mod file not found in current directory; see 'go help modules'\n", true],
  ['go test | tail', 'a.go:2:8: no required module provides package ex.com/b; to add it:\n\tgo get\n', true],
  ['go build ./... | head', '# ex.com/a\n./a.go:2:23: cannot use "a" as int value in return\n', true],
  ['npm test 2>&1 | tail -3', 'npm error Missing script: "test"\nnpm error A complete log: /x.log\n', true],
  ['npm test | tail', '> a@1.0.0 test\n> vitest run\n\nsh: 1: vitest: not found\n', true],
  ['npm test | tail', '> echo "Error: no test specified" && exit 1\n\nError: no test specified\n', true],
  ['npm run build | tail', "> tsc && vite build\n\na.ts(1,7): error TS2322: Type 'string' is not\n", true],
  ['node test.js 2>&1 | tail -3', "  code: 'MODULE_NOT_FOUND',\n}\n\nNode.js v20.20.2\n", true],
  ['pytest | tail -2', '=== no tests ran in 0.95s ===\nERROR: file or directory not found: tests\n', true],
  ['pytest -k sum | tail', '\n1 deselected in 0.80s\n', true],
  [
    'pytest | tail',
    "ImportError while loading conftest '/p/conftest.py'.\nconftest.py:1: in <module>\n",
    true,
  ],
  [
    'ruff check .; pytest -q | tail',
    "All checks passed!\nImportError while loading conftest '/p/a.py'.\n",
    true,
  ],
  ['python3 -m pytest | tail', '/usr/bin/python3: No module named pytest\n', true],
  ['npm run build; ls', 'Error: no template\n    at a.js:1:7\n\nNode.js v20.20.2\na.js\n', true],
  ['pnpm test | tail -3', '# duration_ms 67.9\n\u2009ELIFECYCLE\u2009 Test failed. See above.\n', true],
  // `cmd` has no tests, and so no line of its own.
  [
    'go test ./... | tail',
    '# ex.com/a/cmd\ncmd/main.go:5:28: undefined: a.Sub\nok  \tex.com/a\t0.09s\n',
    true,
  ],
  ['npx vitest run | tail', 'No test files found, exiting with code 1\n\ninclude: **/*.test.ts\n', true],
  ['gcc a.c 2>&1 | tail', "a.c:1:20: error: expected ';' before '}' token\n", true],
  // All went well, whatever was printed beside it.
  [
    'go build -gcflags=-m . | head',
    '# ex.com/a\n./a.go:6:6: can inline add\n./a.go:8:11: p does not escape\n',
    false,
  ],
  ['cargo test 2>&1 | tail', 'error: unknown key `x`\n\ntest result: ok. 2 passed; 0 failed\n', false],
  [
    'pytest --cov | tail; pytest | tail',
    'ERROR: usage: pytest [options] [file_or_dir]\n2 passed in 0.2s\n',
    false,
  ],
  ['cargo test | tail; cargo fmt', 'test result: ok. 2 passed;\nerror: no such command: `fmt`\n', false],
  ['cargo test 2>&1 | head', 'running 2 tests\ntest parse_error ... ok\nerror: unknown key `x`\n', false],
  ['cargo build | tail', 'warning: unused `error`\n    Finished `dev` profile in 0.02s\n', false],
  ['go test -v ./... | tail', 'error: x\n    a_test.go:3: Error: b\nPASS\nok  \tex.com/a\t0.04s\n', false],
  ['npx vitest run 2>&1 | tail -3', 'Error: x\n   Start at  00:28:17\n   Duration  381ms\n', false],
  [
    'npm test | tail',
    '  build\nerror during build:\nFailed to compile.\n    ✔ says why\n\n  1 passing (9ms)\n',
    false,
  ],
  [
    'go test -v . | tail',
    '=== RUN   TestLint\n# ex.com/b\nb.go:3:4: undefined: x\n--- PASS: TestLint\nPASS\nok  \tex.com/a\t0.1s\n',
    false,
  ],
  ['npm run build | tail', '\n> a@1.0.0 build\n> node build.js\n\nNode.js v20.20.2\nCopied 3 files\n', false],
  ['npm test 2>&1 | grep -i error', 'Error: x\nerror: no connection\n', false],
  [
    'python3 -m unittest | tail',
    'cart: error: unrecognized arguments: --x\nRan 5 tests in 0.1s\n\nOK\n',
    false,
  ],
  ['node test.js | tail', 'refresh: the old page was not found\n', false],
  ['node test.js | tail', 'error: unknown key `x`\nAll is well\n', false],
  ['cargo build | tail -1; ./target/debug/hub x', '    Finished `dev`\nerror: no key `x`\n', false],
  ['make 2>&1 | tail -1; ./calc a.txt', 'cc calc.c -o calc\na.txt:1: error: no number\n', false],
  ['cd hub && cargo test 2>&1 | tail; echo $?', 'error: no package `x`\n0\n', true],
  ['make | tail', 'sh: 1: git: not found\ncc -Werror -c error.c\n', false],
  ['npm run build | tail', 'a.ts(1,7): error TS2322: Type\n✓ built in 107ms\n', false],
  [
    'pnpm format; pnpm build | tail',
    ' ELIFECYCLE  Command failed with exit code 1.\n> a@1.0.0 build /p\n> tsc\n\n',
    false,
  ],
  ['npm run lint | tail; npm run build | tail', 'npm error Missing script: "lint"\n> tsc\n', false],
  ['npx tsc -b | head', "old.ts(1,7): error TS2322: Type 'string' is not\n", false],
  // The code is the runner's own, or no test ran.
  ['npm test', '# fail 1\n', false],
  ['cat old.log | tail', '# fail 1\n', false],
])('%s that prints %j hides a failure: %s', (line, output, hides) =>
  expect(hidesFailedRun(line, output)).toBe(hides),
);

const GO_ERROR = './a.go:2:23: cannot use "a" as int value in return statement\n';
const VET = 'gofmt -l .; go vet ./... && go test ./... 2>&1 | tail -5; git status --short';
const GO = 'go build ./... && go test ./... | grep -v "^ok"; git status --short';
const TYPES = 'cd /p && npx tsc --noEmit && npm test --silent 2>&1 | tail -3; git status --short';
const NODE = 'npm run build && npm test --silent | tail -2; ls';
const PYTHON = 'python3 -m py_compile *.py && python3 -m pytest -q | tail -1; git status --short';
const SYNTAX = '  File "a.py", line 1\n    def (\n        ^\nSyntaxError: invalid syntax\n';
const RUST = 'cargo check -q && cargo test -q 2>&1 | tail -3; git status --short';
const MAKE = 'make && make test | tail -3; ls';

// In `a && b; c` a failed `a` keeps `b` from running, and the exit code is that of `c`.
test.each([
  [VET, `# ex.com/a\nvet: ${GO_ERROR} M a.go\n`, ' M a.go\nok  \tex.com/a\t(cached)\n'],
  [VET, '# ex.com/a\n./a.go:3:12: fmt.Printf format %d has arg "a"\n', '?   \tex.com/a\t[no test files]\n'],
  [VET, 'pattern ./...: directory prefix . does not contain main module\n', 'a.go\n'],
  [`/bin/bash -lc '${VET}'`, `# ex.com/a\nvet: ${GO_ERROR}`, ' M a.go\n'],
  [GO, `# ex.com/a\n${GO_ERROR} M a.go\n`, '# ex.com/a\n./a.go:5:10: warning: unused x\n M a.go\n'],
  [
    'go build ./... | tail && go vet ./... | tail; ls',
    `# a\n${GO_ERROR}# a\nvet: ${GO_ERROR}a.go\n`,
    'a.go\n',
  ],
  ['gofmt -l .; go build ./... 2>&1 | tail; ls', `# ex.com/a\n${GO_ERROR}a.go\n`, 'a.go\n'],
  [TYPES, "a.ts(1,7): error TS2322: Type 'string' is not\n M a.ts\n", ' M a.ts\n'],
  [TYPES, 'Found 2 errors in the same file, starting at: a.ts:1\n', 'error: unknown key `x`\n M a.ts\n'],
  [
    NODE,
    "  code: 'MODULE_NOT_FOUND',\n}\n\nNode.js v20.20.2\na.js\n",
    'SyntaxError: a.txt has no end\na.js\n',
  ],
  [
    NODE,
    'src/a.ts(1,7): error TS2322: Type\na.js\n',
    'old.ts(1,7): error TS2322: Type\n   Duration  381ms\na.js\n',
  ],
  [
    'npx turbo build && npm test | tail -3; git log --format=%s',
    'web:build: src/a.ts(1,7): error TS2322: Type\n',
    'fix(cart): error TS2322: wrong type\n',
  ],
  [
    'npm run lint && npm test | tail; ls',
    '✖ 3 problems (1 error, 2 warnings)\n',
    '✖ 2 problems (0 errors, 2 warnings)\n',
  ],
  [PYTHON, `${SYNTAX} M a.py\n`, `${SYNTAX} M a.py\n28 passed in 0.2s\n`],
  [PYTHON, "ImportError while loading conftest '/p/conftest.py'.\n M a.py\n", '3 passed in 0.2s\n M a.py\n'],
  [RUST, 'error: could not compile `hub` (lib) due to 1 previous error\n M a.rs\n', ' M a.rs\n'],
  [
    'cargo test 2>&1 | tail',
    "error: rustup could not choose a version of cargo to run, because one wasn't\n",
    '',
  ],
  [
    MAKE,
    'a.c:1:20: error: x\nmake: *** [Makefile:2: a] Error 1\na.c\n',
    'b.txt:1:3: error: no number\na.c\n',
  ],
  // A look also names what was wrong before, and of several runs nobody knows whose error it is.
  [
    'go build ./... && npm run lint | tail; ls',
    '# a\nvet: a.go:1:1: x\n',
    './a.go:3:12: exported X has no comment\n',
  ],
])('%s: %j is a failure, and %j is none', (line, failed, passed) =>
  expect([failed, passed].map((output) => hidesFailedRun(line, output))).toEqual([true, false]),
);

test.each([
  ['go build ./... && npx tsc --noEmit | head -5; ls', 'old.ts(1,7): error TS2322: Type\n'],
  ['go build ./... | head; go mod tidy; go build ./... && go test ./... | grep FAIL', `# a\n${GO_ERROR}`],
  ['go vet ./... | head; sed -i s/a/1/ a.go; go vet ./...; ls', `# a\nvet: ${GO_ERROR}`],
  ['go vet ./... | tail', '# a\n./a.go:3:12: fmt.Printf format %d has arg "a"\n'],
  ['npx tsc --noEmit | tail -3; npm test --silent; ls', 'old.ts(1,7): error TS2322: Type\n'],
  [
    'npm run build && npx jest | tail -2; grep -rn "error TS" src',
    `Time: 1 s\nsrc/a.test.ts:3:  expect(said).toBe('a.ts(1,7): error TS2322: Type');\n`,
  ],
  ['npm run lint && npm run build; git log --oneline', '05f97ff Fix error TS2322: wrong type in cart\n'],
])('%s that prints %j may have gone well', (line, output) =>
  expect(hidesFailedRun(line, output)).toBe(false),
);

const PASSED = ' Test Files  1 passed (1)\n      Tests  4 passed (4)\n';

test.each([
  ['npm test; rm -r tmp-x', `${PASSED}rm: cannot remove 'tmp-x': No such file or directory\n`, true],
  ["/bin/bash -lc 'npm test && rm -r tmp-x'", `${PASSED}rm: cannot remove 'tmp-x'\n`, true],
  ['pytest -q\nrmdir out', '28 passed in 0.2s\nrmdir: out: Directory not empty\n', true],
  [
    'npm test | grep "^# "; npx tsc && echo types ok; grep -rn old src',
    '# pass 15\n# fail 0\ntypes ok\n',
    true,
  ],
  ['npm test; npx tsc; grep -rn old src', `${PASSED}a.ts(1,7): error TS2322: Type\n`, false],
  [
    'npm test; npx tsc; grep -rn old src',
    `${PASSED}   This is not the tsc command you are looking for\n`,
    false,
  ],
  ['npm test; tsc; grep -rn old src', `${PASSED}sh: 1: tsc: not found\n`, false],
  ['npm test; npx tsc >log; grep -rn old src', PASSED, false],
  ['npm test; npm run build; grep -rn old src', PASSED, false],
  ['npm test; rm -r tmp-x', ' Tests  1 failed | 3 passed (4)\nrm: cannot remove\n', false],
  ['npm test; rm -r tmp-x', 'Error: no test specified\nrm: cannot remove\n', false],
  // The code is the runner's own, or no test ran.
  ['npm test', PASSED, false],
  ["/bin/bash -lc 'cd web && npm test'", PASSED, false],
  ['cat old.log; rm -r tmp-x', PASSED, false],
])('%s that failed and prints %j hides a success: %s', (line, output, hides) =>
  expect(hidesPassedTests(line, output)).toBe(hides),
);
