/*
 * Feeds sample shell lines to the rules that choose a command's road and compares their answers
 * with the expected ones. For the rule about lines that only run something, real bash is a second
 * witness: the sample is executed in a temporary folder, and the verdict must agree with what was
 * left there. Several tests filter a list of samples down to those that break the rule, so a
 * failure shows the offending lines themselves.
 */
import { spawnSync } from 'node:child_process';
import { existsSync, readdirSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, test } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { configurePaidCalls, paidCardNote, paidClassOf } from './paid-call-facts.ts';
import {
  heldPartWord,
  launches,
  leavesNothing,
  lineOnlyMoves,
  lineOnlyRuns,
  lineRunsFirst,
  runKindOf,
} from './run-kind.ts';
import { shellParts } from './shell-parts.ts';
import { testCageNode } from './test-cage-node.ts';

/** Whether the line leaves a file behind in bash, where the test programs do nothing. */
function writesInBash(line: string): boolean {
  // `export -f` hands the two empty functions on to an inner `bash -c`, so `bash -c 'jest; touch
  // x'` leaves just `x`. The exit status is ignored: only files left in the folder count.
  const cwd = tempFolder();
  spawnSync('bash', ['-c', `npm() { :; }; jest() { :; }; export -f npm jest\n${line}`], { cwd, input: '' });
  return readdirSync(cwd).length > 0;
}

// `PIPESTATUS[0]` and `HOME` are plain variables, so their line is not misread, and the `#` in
// `a#b` stands inside a word and starts no comment. A build beside a test gives BUILD, the higher
// rank.
test.each([
  ['cd . && npm test; echo "exit $?"', 'TEST'],
  ['CI=1 npm test 2>&1 | tail -n 5', 'TEST'],
  ['(npm test)', 'TEST'],
  [`npm test | tail; echo "\${PIPESTATUS[0]} \${HOME}"`, 'TEST'],
  ["echo '$(touch x)' a#b; time npm test >&2", 'TEST'],
  ['npm run build && npm test', 'BUILD'],
  ["bash -c 'cd . && jest'", 'TEST'],
  ['timeout 60 npm -s test', 'TEST'],
])('%j is only runs', (line, kind) => {
  expect([lineOnlyRuns(line), runKindOf(line)]).toEqual([true, kind]);
  expect(writesInBash(line)).toBe(false);
});

// Some of these hide their write from a simple split. `>&1x` is no merge of streams, because a
// letter follows the digit: bash writes a file `1x`. `{-ox,/dev/null}` becomes the flag `-ox` only
// when bash expands the braces.
test.each([
  'npm test > log',
  'npm test >&1x',
  'echo "$(touch x)"; npm test',
  "npm test; echo $'\\''; touch x; echo \\'",
  "npm test # '\ntouch x # '",
  'npm test; touch x',
  `npm test; echo \${a:='$(touch x)'} \${a@P}`,
  "npm test; echo $['a[$(touch x)]']",
  "bash -c 'jest; touch x'",
  'jest () ( touch x ); jest',
  'npm test; sort {-ox,/dev/null}',
  'npm test; sort -\\\nox /dev/null',
])('%j does more than run', (line) => {
  expect(lineOnlyRuns(line)).toBe(false);
  expect(writesInBash(line)).toBe(true);
});

// The highest rank among a line's calls wins, so `npm run build && npm start` is BUILD. `tsc -b`
// counts as TEST until `--watch` is added, `cypress@13` is compared without its version, and an
// open quote yields no calls and so NONE.
test.each([
  ["printf 'a;npm test;b'", 'NONE'],
  ['npm test "', 'NONE'],
  ['npm install && npm test', 'OTHER'],
  ['npx playwright test', 'OTHER'],
  ['npm test -- --runner cypress@13', 'OTHER'],
  ['cd api && python3 -m pytest -q | tail', 'TEST'],
  ['npx tsc -b && npm test', 'TEST'],
  ['npx tsc -b --watch', 'BUILD'],
  ['npm start', 'LAUNCH'],
  ['kill $(lsof -ti :3000)', 'LAUNCH'],
  ['npm run build && npm start', 'BUILD'],
  ['cargo run -p shop & sleep 5; curl localhost:8080; kill %1', 'BUILT_LAUNCH'],
  ['./gradlew bootRun', 'BUILT_LAUNCH'],
  ['go run ./cmd/shop', 'LAUNCH'],
  ['timeout 5 grep test x', 'NONE'],
  [['/bin/bash', '-c', 'make && make test'], 'BUILD'],
])('the run kind of %j is %s', (line, kind) => expect(runKindOf(line)).toBe(kind));

// Unlike `runKindOf`, `launches` asks each call by itself, so the start in `npm run build && npm
// start` is not hidden by the higher rank of the build.
test('a line that also starts an application launches one, whatever it builds', () => {
  const lines = [
    'cargo run -- delete 7',
    'npm run build && npm start',
    'make && make test',
    'npm test | tail',
  ];
  expect(lines.map(launches)).toEqual([true, true, false, false]);
});

// The pair `''` must survive as an empty word, the file behind `<` stays among the words, and the
// empty piece between the two signs of `||` makes no part.
test('a line is split outside its quotes', () => {
  expect(shellParts(`a "b;c" '' d\\ e || f < g; \`h\``)).toEqual([
    { words: ['a', 'b;c', '', 'd e'], redirect: false, subst: false },
    { words: ['f', 'g'], redirect: true, subst: false },
    { words: ['`h`'], redirect: false, subst: true },
  ]);
  expect([shellParts("a 'b"), shellParts(7)]).toEqual([null, null]);
});

test("a step is paid when it may reach a keyed provider's host, as the registry stands now", () => {
  const provider = { apiUrl: 'https://api.paid.invalid/v1' };
  // The registry is passed as a function over a mutable object, so the new `apiUrl` set further
  // down must count without a second call of `configurePaidCalls`.
  configurePaidCalls(() => [provider, { local: true, apiUrl: 'https://local.invalid' }]);
  const paid = [
    'curl https://API.paid.invalid:443/x',
    'tool api.paid.invalid.',
    `${'a'.repeat(500_000)} ..api.paid.invalid`,
  ];
  // Neither a subdomain nor a longer name that merely begins with the host is the host, and a
  // local provider costs nothing.
  const free = ['x.api.paid.invalid', 'api.paid.invalid.org', 'local.invalid', '127.0.0.1'];
  expect([...paid, ...free].filter((text) => paidClassOf(text, true) === 'PAID')).toEqual(paid);
  expect(paidClassOf('grep api.paid.invalid', false)).toBe('NONE');
  provider.apiUrl = 'https://moved.invalid';
  expect(paidClassOf('curl moved.invalid', true)).toBe('PAID');
  expect(['NONE', 'PAID'].map(paidCardNote)).toEqual([null, expect.stringContaining('платному')]);
});

// Without a node, `dirname('')` gives `.`, and the test then looks for `npm` in the working folder
// instead of throwing.
test('the node of the cage has npm beside it', () => {
  expect(existsSync(join(dirname(testCageNode() ?? ''), 'npm'))).toBe(true);
});

test('a line that only moves files writes nothing else', () => {
  const lines = [
    'mv a b',
    '/usr/bin/mv -v a b',
    'mkdir -p x && mv *.rs x/; rmdir old',
    'cd src && mv "$f" b',
    'cp kept/old.csv list.csv',
  ];
  expect(lines.filter((line) => !lineOnlyMoves(line))).toEqual([]);
  // `mkdir x` moves nothing, since at least one `mv` or `cp` is required, and `./mv` is a program
  // of the project, not the machine's.
  const others = [
    'mkdir x',
    'mv a b && sed -i s/a/b/ b',
    'mv a b > c',
    './mv a b',
    'mv "$(touch x)" b',
    'mv() { touch x; }; mv a b',
  ];
  expect(others.filter(lineOnlyMoves)).toEqual([]);
});

test('the tests of a line saw the project as it is, unless the line may have changed something by then', () => {
  const lines = [
    'npm test && node chart.js > a.csv',
    'ls out; pytest -q tests; for y in 1 2; do python3 monthly.py $y; done; ls out',
  ];
  expect(lines.filter((line) => !lineRunsFirst(line))).toEqual([]);
  // What follows the last run is not examined, but a loop may come back to the test after a
  // change. `ls out` has no run at all, so there is nothing to vouch for.
  const others = [
    'node chart.js; npm test',
    'for y in 1 2; do python3 a.py $y; pytest; done',
    'for y in 1 2; do pytest; python3 a.py $y; done',
    'while pytest; do python3 a.py; done',
    'ls out',
  ];
  expect(others.filter(lineRunsFirst)).toEqual([]);
});

test.each([
  ['npx tsc --noEmit && npx vitest run', true],
  ['npx tsc -b && npx vitest run', false],
  ['npx tsc --outDir dist --noEmit false', false],
])("what `%s` leaves behind is nobody's wish: %s", (line, isSo) =>
  expect(leavesNothing('TEST', line)).toBe(isSo),
);

test('of a held line the one command is named that holds it up, and no lines of a script', () => {
  expect(heldPartWord('ls; rm a')).toContain('That is for `rm a`:');
  // `PIECE` marks where the sed script goes: the line with `'1,80p'` must come back with `-e
  // '1,80p' --` in its place, so that `$f` cannot be read as a flag.
  const loop = 'for f in $(rg -l fee src); do sed -n PIECE"$f"; done';
  expect(heldPartWord(loop.replace('PIECE', "'1,80p' "))).toContain(loop.replace('PIECE', "-e '1,80p' -- "));
  expect(heldPartWord("python3 - <<'P'\nimport csv\nprint(1)\nP")).toBe('');
});
