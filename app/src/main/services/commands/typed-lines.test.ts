// Lines as agents type them all day give in the workspace what they give in a plain shell: output, exit code, files.
import { execFileSync, spawnSync } from 'node:child_process';
import { cpSync, readFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { recordOf, textOf } from '../../../shared/values.ts';
import { openCommands } from './testing/open-commands.ts';
import { useRealWorker } from './testing/real-worker.ts';

/** An app in a subfolder, a Python package that imports its neighbour, and a build by make. */
const TREE = {
  '.gitignore': '__pycache__/\nbuild/\ndist/\n',
  'README.md': '# Shop\n\nTODO: say how to start it.\n',
  'web/package.json': JSON.stringify({
    scripts: { test: 'node --test --test-reporter=tap', build: 'mkdir -p dist && cp price.js dist/app.js' },
  }),
  'web/price.js': 'module.exports = (pieces) => pieces * 3;\n',
  'web/price.test.js':
    "const { test } = require('node:test');\ntest('price', () => require('node:assert').equal(require('./price.js')(2), 6));\n",
  'web/docs/deep/notes.md': 'old words, old habits\n',
  'stock/__init__.py': '',
  'stock/count.py': 'def count(items):\n    return len(items)\n',
  'stock/report.py':
    'from stock.count import count\n\nopen("report.txt", "w").write(f"{count([1, 2])} left\\n")\nprint("written")\n',
  'stock/test_count.py':
    'import unittest\nfrom stock.count import count\n\n\nclass TestCount(unittest.TestCase):\n    def test_two(self):\n        self.assertEqual(count("ab"), 2)\n',
  Makefile: 'all: build/all.txt\nbuild/all.txt: README.md\n\tmkdir -p build\n\tcat README.md > $@\n',
};

/** Each goes on with what the lines before it have left in the project, and in the command's own /tmp. */
const LINES = [
  'ls -A && pwd',
  'cd ROOT && git status --short && git log --oneline | wc -l',
  'git blame -s README.md | head -1; git show HEAD:README.md | tail -1; git stash list',
  "find . -name '*.md' -not -path './.git/*' | sort",
  'cd ROOT/web && npm test 2>&1 | grep "^# pass"',
  'npm --prefix web run -s test 2>/dev/null | grep -c "^ok"',
  'timeout 60 node --test web/price.test.js > TMP/test.log 2>&1; echo "exit $?"',
  'grep -c "price" TMP/test.log | head -c 1 | wc -c',
  'python3 -m unittest -q stock.test_count 2>&1 | tail -1',
  'python3 -m stock.report && cat report.txt',
  'grep -rl old web | xargs sed -i "s/old/new/g" && git diff --stat | tail -1',
  "sed -i 's/pieces/count/g' web/*.js && git diff --name-only",
  "for f in $(git ls-files '*.py'); do wc -l $f; done",
  "find stock -name '*.py' -exec sed -i 's/items/things/g' {} + && cat stock/count.py",
  "cat > CHANGES.md <<'EOF'\n# Changes\n\n- `count` in place of $pieces\nEOF\nwc -l < CHANGES.md",
  "node - <<'EOF'\nconst fs = require('fs');\nfor (const name of ['a', 'b', 'c']) fs.writeFileSync('web/docs/' + name + '.md', '# ' + name);\nconsole.log(fs.readdirSync('web/docs').join());\nEOF",
  'make 2>&1 | tail -1 && cat build/all.txt | head -1',
  'cd web && npm run -s build && node -p "require(\'./dist/app.js\')(5)"',
  'mkdir -p web/img/icons && echo "none yet" | tee web/img/icons/README.md',
  'git diff HEAD | grep "^[+-]" | sort | uniq -c | sort -rn | head -3',
  "sed -i 's/things/goods/g' stock/count.py && grep -rn things stock",
  'node -e "process.exit(3)"',
  'cat missing.txt',
];

/**
 * For one line in both shells together. It stands above the `timeout 60` that one of the lines
 * sets itself.
 */
const WAITS = 120_000;
/**
 * One project serves all the lines, so their order counts: the `grep` in `TMP/test.log` finds
 * nothing to read unless the line with `timeout 60` ran before it.
 */
let turn: ReturnType<typeof openCommands>;
/** The same project for the plain shell, and what is its /tmp. */
let twin: string;
let twinTmp: string;

/**
 * Tracked files and new ones, but not what `.gitignore` names: `report.txt` is compared, while
 * `build/all.txt` is seen only through the `cat` in its own line. A tracked file that a line
 * deleted would still be listed here, and reading it would then throw.
 */
const filesIn = (root: string): string[] =>
  execFileSync('git', ['ls-files', '-co', '--exclude-standard'], { cwd: root, encoding: 'utf8' })
    .trim()
    .split('\n')
    .sort();
/**
 * Keyed by path, so one comparison finds a file that is missing, one too many, and one with other
 * words in it.
 */
const textsIn = (root: string) =>
  Object.fromEntries(filesIn(root).map((name) => [name, readFileSync(join(root, name), 'utf8')]));

beforeAll(() => {
  useRealWorker();
  vi.stubEnv('TMPDIR', tempFolder());
  // Where the desktop's menu starts the workspace.
  vi.spyOn(process, 'cwd').mockReturnValue(homedir());
  turn = openCommands(TREE, 'auto');
  // The commit has to come before the copy. `git blame` prints its hash, which also depends on the
  // time, so a commit made in each project by itself could differ. Name and address are given with
  // `-c`, since the machine may have none set.
  for (const args of [
    ['add', '-A'],
    ['-c', 'user.name=Ann', '-c', 'user.email=ann@example.com', 'commit', '-qm', 'First'],
  ])
    execFileSync('git', args, { cwd: turn.root });
  // `shop` doesn't exist yet in its new folder; the copy creates it, and takes `.git` along with
  // the files.
  [twin, twinTmp] = [join(tempFolder(), 'shop'), tempFolder()];
  cpSync(turn.root, twin, { recursive: true });
});
// `turn` is still undefined when the preparation failed before it was opened.
afterAll(() => turn?.close());

describe('as in a plain shell', () => {
  test.each(LINES)('%s', { timeout: WAITS }, async (line) => {
    // What the doors say to an agent that hasn't read what it changes is tested elsewhere.
    turn.read(...filesIn(turn.root));
    // The places differ, the line doesn't: `> TMP/test.log` writes below `twinTmp` in the plain
    // shell, and to `/tmp/test.log` in the workspace.
    const typed = (root: string, tmp: string) => line.replaceAll('ROOT', root).replaceAll('TMP', tmp);
    // `spawnSync` doesn't throw when the command fails, and some lines are meant to fail:
    // `process.exit(3)` must give 3 on both sides.
    const plain = spawnSync('bash', ['-c', typed(twin, twinTmp)], { cwd: twin, encoding: 'utf8' });
    const { value } = await turn.run('bash', '-c', typed(turn.root, '/tmp'));
    // The other fields aren't compared. They go along as the message of a failed check, to show
    // why a command ended otherwise.
    const { exitCode, stdout, ...others } = recordOf(value);
    // `pwd` prints the project's own path, which differs between the two; it is exchanged before
    // the texts are compared.
    expect({ exitCode, stdout: textOf(stdout).replaceAll(turn.root, twin) }, JSON.stringify(others)).toEqual({
      exitCode: plain.status,
      stdout: plain.stdout,
    });
    // The whole project is compared after each line, and a difference stays for those that follow.
    // Of several failures, the first is the one to look into.
    expect(textsIn(turn.root), JSON.stringify(others)).toEqual(textsIn(twin));
  });
});
