// How lines end in the real sandbox, as one would see it in a terminal: has it worked, and is its change kept?
import { execFileSync } from 'node:child_process';
import { chmodSync } from 'node:fs';
import { join } from 'node:path';
import { beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { hasFailed, runsIn } from '../evidence/turn/run-codes.ts';
import { openCommands } from './testing/open-commands.ts';
import { useRealWorker } from './testing/real-worker.ts';

// Runs whole shell lines through the opened commands, each in a fresh git project, and compares
// three things: whether the answer is ok, whether the edit of `hours.txt` has reached the project,
// and which parts are reported as failed. The lines stand in three tables, one for each expected
// end: worked and kept, failed but kept, failed and lost. `endOf` sets up the project, runs one
// line and gathers the three facts, and the table test at the end pairs every line with its end.
// The worker and the temporary folder are set once, before the first line.
beforeAll(() => {
  useRealWorker();
  vi.stubEnv('TMPDIR', tempFolder());
});

/**
 * The files are made to succeed or fail in known ways, and the lines rely on their exact text.
 * `npm run release` writes only below `out/` before `shout.js` throws, so the edit beside it is
 * kept; `npm run sums` also writes a table there, and the edit is lost. `tools/half.py` always
 * exits with 1: called with `a` it writes nothing, called with `b` it first adds `half` to
 * `hours.txt`. That is why a loop over `a b` with it stands among the lost lines, and the same
 * loop with `none.py` among the kept ones.
 */
const TREE = {
  'hours.txt': 'friday 18:00\nsaturday 13:00\n',
  'pass.test.js': "require('node:test')('a', () => {});\n",
  'fail.test.js': "require('node:test')('a', () => { throw new Error('no'); });\n",
  'invoice.js': "console.log('Invoice ' + process.argv[2]);\n",
  'long.js': 'for (let n = 0; n < 50000; n++) console.log(n);\n',
  'invoices/R-1.txt': 'Invoice\n',
  'shout.js': "throw new Error('no');\n",
  'tools/none.py': "raise SystemExit('no price')\n",
  // With "a" it ends before it writes.
  'tools/half.py':
    "import sys\nif sys.argv[1:] != ['a']: open(__file__.replace('tools/half.py', 'hours.txt'), 'a').write('half')\nraise SystemExit('no price')\n",
  'package.json': JSON.stringify({
    scripts: {
      lint: 'node -e 1',
      invoice: 'node invoice.js',
      build: 'mkdir -p out/tools && cp shout.js out/release.js && cp tools/none.py out/tools/none.json',
      release: 'npm run build && node out/release.js',
      sums: 'npm run build && echo half > out/sums.csv && node out/release.js',
    },
  }),
  '.gitignore': 'out/\n',
  'tests/run.sh': 'echo "3 passed, 1 failed"; exit 1\n',
  'main.go': 'package main\n\nfunc main() {}\n',
};
/**
 * The change by which most lines are judged: Friday goes from 18:00 to 19:00 and Saturday stays. A
 * later `grep 18:00` therefore finds nothing and exits with 1, though all went well.
 */
const EDIT = "sed -i 's/18:00/19:00/' hours.txt";
/**
 * The shell takes the exit code of `tail` for the whole pipe, unless `pipefail` is set as in one
 * of the lines.
 */
const TESTS = 'node --test pass.test.js 2>&1 | tail -5';
/**
 * The check stands between reading and writing, so an `assert` that fails ends Python while
 * `hours.txt` is still untouched. The quotes around `PY` keep the shell from expanding anything in
 * the script.
 */
const pythonWith = (check: string) => `python3 - <<'PY'
import pathlib
p = pathlib.Path('hours.txt')
s = p.read_text()
${check}
p.write_text(s.replace('18:00', '19:00'))
PY`;

/**
 * Many of these lines end with a code other than 0, or hold a part that does, and still count as
 * worked. In the first one the last `grep -c .` gets no input, as no file holds `Job`: it prints 0
 * and exits with 1, which is the answer hoped for. `git diff --exit-code` gives 1 because the edit
 * is there, and `import missing_library` fails so that the part behind `||` runs. A new line
 * belongs here only if nothing in it should be reported as failed.
 */
const WORKED = [
  // What must be gone is gone.
  `${EDIT}; git diff hours.txt | grep '^[+-]'; npm run lint 2>&1 | tail -3; grep -rn Job *.js tools | grep -c .`,
  `${EDIT}; git diff package.json | grep '^[+-]'; npm run lint 2>&1 | grep error; ${TESTS}; grep -rn Job tools | grep -c .`,
  `${EDIT}; git diff hours.txt | grep '^[+-]'; grep -c TODO hours.txt`,
  `${EDIT} && npm run --silent invoice -- R-1 | tee invoices/R-1.txt; grep -c 18:00 hours.txt`,
  `${EDIT} && npm run --silent invoice -- R-1 > invoices/R-1.txt; cat invoices/R-1.txt; grep -c 85,50 invoices/R-1.txt`,
  // Python and Node
  `${pythonWith("assert 'friday' in s")}\n${TESTS}`,
  `${pythonWith("print('friday' in s)")}\ngrep -c 18:00 hours.txt`,
  `python3 -c "s = open('hours.txt').read(); open('hours.txt', 'w').write(s.replace('18:00', '19:00'))" && cat hours.txt`,
  `node -e "const fs = require('fs'); fs.writeFileSync('hours.txt', fs.readFileSync('hours.txt', 'utf8').replace('18:00', '19:00'))" && ${TESTS}`,
  `python3 -c "import missing_library" || ${EDIT}`,
  `if python3 -c "import missing_library" 2>/dev/null; then echo there; fi; ${EDIT}`,
  `perl -pi -e 's/18:00/19:00/' hours.txt; perl -ne 'print if /18:00/' hours.txt`,
  // Pipes whose reader leaves early, or that say no
  `${EDIT} && node long.js | head -2`,
  `${EDIT}; ${TESTS} | grep -E "^not ok|Error"`,
  `sort hours.txt | uniq -d | grep .; ${EDIT}; diff <(echo 18) <(echo 19)`,
  `${EDIT}; cat hours.txt | tee /tmp/hours.log | grep -q sunday`,
  // Git
  `git status --short; ${EDIT}; git diff --stat; git diff --exit-code`,
  `git diff hours.txt | grep '^[+-]'; git show HEAD:./hours.txt | sed 's/18:00/19:00/' > hours.txt; git diff HEAD~1 2>/dev/null | grep -c .`,
  `git log --oneline -3 | cat; ${EDIT}; git grep -n Saturday`,
  // Loops, subshells and tests
  `for f in *.txt; do sed -i 's/18:00/19:00/' "$f"; grep -q sunday "$f" && echo "$f"; done`,
  `while read -r day hour; do [ "$day" = monday ] && echo "$hour"; done < hours.txt; ${EDIT}`,
  `ls *.txt | while read -r f; do sed -i 's/18:00/19:00/' "$f"; done; [ -d build ] && ls build`,
  `set -euo pipefail; ${EDIT}; grep -q 19:00 hours.txt; ${TESTS}`,
  `(cd tools && sed -i 's/18:00/19:00/' ../hours.txt && ls) | tail -1`,
  `ls *.bak && rm *.bak; [ -d old ] && mv old new; cat missing.txt 2>/dev/null && rm missing.txt; ${EDIT}`,
  `mkdir -p tools; mkdir tools; rm missing.txt; ${EDIT}`,
  `tmp=$(mktemp); trap 'rm -f "$tmp"' EXIT; sed 's/18:00/19:00/' hours.txt > "$tmp" && cat "$tmp" > hours.txt`,
  `sleep 9 & ${EDIT}; kill $!; wait; command -v nothing-of-that-name`,
  // Many files
  `grep -l 18:00 *.txt | xargs sed -i 's/18:00/19:00/'; grep -l 18:00 *.txt`,
  `find . -name 'hours.txt' -exec sed -i 's/18:00/19:00/' {} + ; find . -name '*.bak' | grep .`,
];

/** The change is kept, and a part has failed that was no change. */
const KEPT: [line: string, failed: string[]][] = [
  [`${EDIT}; node --test fail.test.js 2>&1 | head -3`, ['node --test fail.test.js']],
  [
    `${EDIT} && node --test fail.test.js > /dev/null 2>&1 && echo ok || echo broken`,
    ['node --test fail.test.js'],
  ],
  [`${EDIT}; tests/run.sh`, ['tests/run.sh']],
  [`${EDIT}; pythonx mend.py; ls`, ['pythonx mend.py']],
  [`${EDIT}; git apply missing.diff; ls`, ['git apply missing.diff']],
  [
    `${EDIT}; jq 'map(' package.json > /tmp/p.json && mv /tmp/p.json package.json\n${TESTS}`,
    ["jq 'map(' package.json > /tmp/p.json"],
  ],
  [`${EDIT}; mkdir tools && cp hours.txt tools/; ls`, ['mkdir tools']],
  [
    `${EDIT}\ncd missing && { head -1 hours.txt; sort hours.txt; } > /tmp/h && cp /tmp/h hours.txt\nls`,
    ['cd missing'],
  ],
  [`${EDIT}; mv missing.txt tools/; ls`, ['mv missing.txt tools/']],
  [`${EDIT}; cat missing.txt`, []],
  [`${EDIT}; npm install nothing-of-that-name; ls`, ['npm install nothing-of-that-name']],
  // It has written nothing itself, or only what was built for it.
  [`${EDIT}; npm run release; ls`, ['npm run release']],
  [
    `${EDIT}; python3 -c "import json; json.load(open('missing.json'))"; echo done`,
    [`python3 -c "import json; json.load(open('missing.json'))"`],
  ],
  [`${EDIT} && ${TESTS}; node shout.js letter Ida | head -3`, ['node shout.js letter Ida']],
  [`${EDIT}; (cd tools && python3 none.py) | tail -1; ls`, ['python3 none.py']],
  [`${EDIT}; (python3 tools/none.py); ls`, ['python3 tools/none.py']],
  [`${EDIT}; for name in a b; do python3 tools/none.py $name; done; ls`, ['python3 tools/none.py $name']],
  [`${EDIT}; timeout 0.2 node -e "setTimeout(() => {}, 9000)"`, []],
  [`set -e; ${EDIT}; sed -i s/a/b/ missing.txt; echo never`, ['sed -i s/a/b/ missing.txt']],
  [`${EDIT}; echo 'if' > /tmp/a.sh; bash -n /tmp/a.sh; ls`, ['bash -n /tmp/a.sh']],
];

/** What failed may have left its files half done. */
const LOST: [line: string, failed: string[]][] = [
  [`${pythonWith("assert 'Friday' in s, 'Friday not found'")}\n${TESTS}`, ["python3 - <<'PY'"]],
  [`node - <<'JS'\nthrow new Error('price not found');\nJS\n${TESTS}`, ["node - <<'JS'"]],
  [
    `${EDIT}; node -e "\nconst fs = require('fs');\nfs.writeFileSync('a.txt', 'a');\nthrow new Error('x')"\n${TESTS}`,
    [`node -e "const fs = require('fs'); …"`],
  ],
  [
    `cat > /tmp/mend.py <<'PY'\nopen('invoices/R-1.txt', 'w').write('Half')\nraise ValueError(1)\nPY\n${EDIT}; python3 /tmp/mend.py; ${TESTS}`,
    ['python3 /tmp/mend.py'],
  ],
  // Beside a build, too, a table is somebody's work.
  [`${EDIT}; npm run sums; ls`, ['npm run sums']],
  // The shell has emptied the file by then.
  [`${EDIT}; node shout.js > invoices/R-1.txt; ls`, ['node shout.js > invoices/R-1.txt']],
  [`${EDIT}; (python3 tools/half.py); ls`, ['python3 tools/half.py']],
  [
    `${EDIT}; python3 -c "import os; os.remove('invoice.js'); exit(1)"; ls`,
    [`python3 -c "import os; os.remove('invoice.js'); exit(1)"`],
  ],
  [`${EDIT}; (cd tools && python3 half.py) | tail -1; ls`, ['python3 half.py']],
  [`${EDIT}; for name in a b; do python3 tools/half.py $name; done; ls`, ['python3 tools/half.py $name']],
  [`ls *.txt | xargs -n1 python3 tools/half.py; ${EDIT}; ls`, ['xargs -n1 python3 tools/half.py']],
];

async function endOf(line: string) {
  // Every line gets a project of its own, so an edit that was kept can't help or spoil the next
  // line.
  const { run, read, root, text, close } = openCommands(TREE, 'auto');
  // Registered before git or the command runs, so that the project is closed even if one of them
  // throws.
  onTestFinished(close);
  // Name and address are given with each call, because a commit fails on a machine where git knows
  // neither.
  const git = (...words: string[]) =>
    execFileSync('git', ['-c', 'user.name=a', '-c', 'user.email=a@b.c', ...words], { cwd: root });
  // Without this bit the shell could not start `tests/run.sh`, and the line would fail for want of
  // permission instead of by the script's own exit 1. It is set before the commit, so git shows no
  // change of mode later.
  chmodSync(join(root, 'tests/run.sh'), 0o755);
  git('add', '.');
  // One commit holds everything, so `git diff` shows just what a line has changed. There is no
  // `HEAD~1`, and the line that asks for it counts on that error.
  git('commit', '-qm', 'All');
  // Both files exist beforehand and are written to by lines of the tables, so they are read before
  // the line runs.
  for (const name of ['hours.txt', 'invoices/R-1.txt']) read(name);
  // The line goes to bash as one argument, with its quotes, line breaks and heredocs as they
  // stand.
  const answer = await run('bash', '-c', line);
  // The whole text of `hours.txt` is compared, so an edit with `half` added behind it would not
  // pass as kept.
  return {
    ok: answer.ok,
    isKept: text('hours.txt') === TREE['hours.txt'].replace('18:00', '19:00'),
    failed: runsIn(answer.value)
      .filter(hasFailed)
      .map(({ command }) => command),
  };
}

// The line itself is the name of its test. The lists of failed parts are compared in order and in
// full; an empty one beside `ok: false`, as for a last `cat missing.txt`, means that the answer
// failed without naming a part.
test.each([
  ...WORKED.map((line) => [line, { ok: true, isKept: true, failed: [] }] as const),
  ...KEPT.map(([line, failed]) => [line, { ok: false, isKept: true, failed }] as const),
  ...LOST.map(([line, failed]) => [line, { ok: false, isKept: false, failed }] as const),
])('%s', async (line, end) => expect(await endOf(line)).toEqual(end));
